#include "features/import/rules/kinds/pay/clockings.h"

#include "core/datamodel/employee/employee_access.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/events/call_outs.h"
#include "core/payroll/events/clocked_hours.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/dates.h"
#include "core/runtime/time_units.h"

#include <QScopedValueRollback>

namespace ravo {
namespace {

bool isDeNuit(const F_GHRSAL& heures)
{
    return heures.EV_HeureFin < heures.EV_HeureDebut;
}

// In minutes from the midnight before its day.
int finDuPoste(const F_GHRSAL& heures)
{
    return heures.EV_HeureFin + (isDeNuit(heures) || estFinDeNuit(heures) ? MinutesInADay : 0);
}

// The first may have been clocked in several parts, with time between them.
bool seRecouvrent(const F_GHRSAL& premieres, const F_GHRSAL& heures)
{
    const int debut = debutEnMinutes(premieres), fin = finDuPoste(premieres);
    constexpr double minutes = 60;
    return debut < fin && debutEnMinutes(heures) < fin && debut < finDuPoste(heures) &&
           !premieres.CT_Nombre.isCode() && premieres.CT_Nombre.value() == (fin - debut) / minutes;
}

bool isAvantOuApres(const F_GHRSAL& seconde, const F_GHRSAL& premiere)
{
    return seconde.EV_HeureDebut != seconde.EV_HeureFin && !premiere.CT_Nombre.isCode() &&
           !seconde.CT_Nombre.isCode() &&
           (debutEnMinutes(seconde) >= finDuPoste(premiere) ||
            finDuPoste(seconde) <= debutEnMinutes(premiere));
}

// The time between them is that of a night (article L3122-20), as after a call-out: one shift would
// have its break somewhere else.
bool sontSeparesParLaNuit(const F_GHRSAL& a, const F_GHRSAL& b)
{
    constexpr int finDeNuit = 6 * 60, debutDeNuit = 21 * 60;
    const int depart = std::min(finDuPoste(a), finDuPoste(b));
    const int retour = std::max(debutEnMinutes(a), debutEnMinutes(b));
    return depart < retour && (depart < finDeNuit || retour > debutDeNuit);
}

// Together, the end of one night and the start of the next would look like a day of work: they have
// more time between them than work.
bool estUnAutrePoste(const F_GHRSAL& a, const F_GHRSAL& b)
{
    constexpr double minutes = 60;
    const int duree =
        std::max(finDuPoste(a), finDuPoste(b)) - std::min(debutEnMinutes(a), debutEnMinutes(b));
    return isAvantOuApres(a, b) &&
           (isDeNuit(a) || isDeNuit(b) || sontSeparesParLaNuit(a, b) ||
            2 * minutes * (a.CT_Nombre.value() + b.CT_Nombre.value()) < duree);
}

std::vector<F_GHRSAL> heuresDuJour(const ContexteEvaluation& contexte, const F_GHRSAL& pointage)
{
    return evenementsDuJour(contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                            pointage.NE_CodeNature, pointage.EV_PeriodeDebut);
}

double sommeDe(const std::vector<F_GHRSAL>& evenements)
{
    double heures = 0;
    for (const F_GHRSAL& e : evenements)
        heures += e.CT_Nombre.value();
    return heures;
}

bool estImporte(const F_GHRSAL& e)
{
    return e.EV_FlagsControl.test(EtatEvenement::Importe);
}

// A day that comes again corrected has some of its times, and its call-outs.
bool estADAutresHeures(const std::vector<F_GHRSAL>& connues, const std::vector<F_GHRSAL>& heures)
{
    const auto isApart = [&](const F_GHRSAL& connue, auto& isOther) {
        return estImporte(connue) && connue.EV_HeureDebut != connue.EV_HeureFin &&
               std::ranges::all_of(heures, [&](const F_GHRSAL& each) {
                   return each.EV_HeureDebut != each.EV_HeureFin && isOther(each, connue);
               });
    };
    return sommeDe(connues) > 0 &&
           (std::ranges::all_of(connues,
                                [&](const F_GHRSAL& e) { return isApart(e, isAvantOuApres); }) ||
            std::ranges::any_of(
                connues, [&](const F_GHRSAL& e) { return isApart(e, sontSeparesParLaNuit); }));
}

} // namespace

void PointagesLus::take(const F_GHRSAL& pointage, bool horaires)
{
    lus_[{lu_.matricule, pointage.NE_CodeNature.text()}].push_back(
        {lu_.journal.ligne, pointage, horaires});
}

QStringList PointagesLus::matricules() const
{
    QStringList matricules;
    for (const auto& [cle, unused] : lus_)
        matricules << cle.first;
    matricules.removeDuplicates();
    return matricules;
}

FichierDePointages PointagesLus::fichier() const
{
    FichierDePointages fichier;
    for (const auto& [unused, lus] : lus_) {
        std::vector<F_GHRSAL> heures;
        for (const Pointage& each : lus) {
            heures.push_back(each.heures);
            fichier.dernier = std::max(fichier.dernier, each.heures.EV_PeriodeDebut.get());
        }
        fichier.dates += datesDesFinsDeNuit(heures);
    }
    return fichier;
}

void PointagesLus::add(std::vector<Pointage>& duJour, const Pointage& pointage)
{
    const F_GHRSAL& siennes = pointage.heures;
    const auto premier = std::ranges::find_if(duJour, [&](const Pointage& each) {
        return seRecouvrent(each.heures, siennes) ||
               (estDuMemeChantier(each.heures, siennes) && !estUnAutrePoste(siennes, each.heures));
    });
    if (premier == duJour.end()) {
        duJour.push_back(pointage);
        return;
    }
    F_GHRSAL& heures = premier->heures;
    if (!isAvantOuApres(siennes, heures)) {
        lu_.journal.ligne = pointage.ligne;
        lu_.journal.avertit(texteErreur(ErreurImportation::ValeurRemplacee).arg(premier->ligne));
        *premier = pointage;
        return;
    }
    heures.CT_Nombre =
        Operand::ofValue(heures.CT_Nombre.value() + siennes.CT_Nombre.value(), Operand::Entered);
    heures.EV_HeureDebut = std::min(heures.EV_HeureDebut.get(), siennes.EV_HeureDebut.get());
    if (finDuPoste(siennes) > finDuPoste(heures)) {
        heures.EV_PeriodeFin = siennes.EV_PeriodeFin;
        heures.EV_HeureFin = siennes.EV_HeureFin;
    }
}

bool PointagesLus::write(ContexteEvaluation& contexte, std::vector<F_GHRSAL>& saisis)
{
    if (!fichier_)
        fichier_ = fichier();
    if (const F_CUMSAL* repos = cumulNomme(contexte, "RC_PRIS");
        repos && repos->VB_.ElementCum.isTyped())
        repos_[lu_.matricule] = repos->VB_.ElementCum.value();
    std::set<Journee> siennes;
    for (const auto& [cle, lus] : lus_) {
        if (cle.first != lu_.matricule)
            continue;
        std::vector<F_GHRSAL> pointages;
        for (const Pointage& each : lus)
            pointages.push_back(each.heures);
        rattacheLesFinsDeNuit(contexte, pointages, *fichier_);
        const std::set<DayNumber> avecLaJournee =
            ajouteLesJourneesDesInterventions(contexte, pointages);
        for (std::size_t rang = 0; rang < pointages.size(); ++rang) {
            F_GHRSAL& heures = pointages[rang];
            const Pointage& lu = lus[std::min(rang, lus.size() - 1)];
            if (rang < lus.size() && lu.horaires)
                heures.CT_Nombre = Operand::ofValue(
                    heures.CT_Nombre.value() +
                        heureDeLHiver(*contexte.donnees, *contexte.fiche, heures.EV_PeriodeDebut,
                                      debutEnMinutes(heures), finEnMinutes(heures)),
                    Operand::Entered);
            const Journee journee{cle.first, cle.second, heures.EV_PeriodeDebut,
                                  dernierJourDuPoste(heures)};
            siennes.insert(journee);
            if (avecLaJournee.contains(heures.EV_PeriodeDebut)) {
                journees_[journee].push_back({lu.ligne, heures});
                interventions_.insert(journee);
            } else {
                add(journees_[journee], {lu.ligne, heures});
            }
        }
    }
    return std::ranges::all_of(siennes, [&](const Journee& journee) {
        std::vector<F_GHRSAL> heures;
        for (const Pointage& each : journees_.at(journee)) {
            lu_.journal.ligne = each.ligne;
            heures.push_back(each.heures);
        }
        const std::vector<F_GHRSAL> connues = heuresDuJour(contexte, heures.front());
        if (std::ranges::any_of(connues, estImporte))
            repetees_.insert(journee);
        if (!enregistreLesPointages(contexte, heures, saisis))
            return false;
        const double ensemble = sommeDe(heuresDuJour(contexte, heures.front()));
        if (!interventions_.contains(journee) && estADAutresHeures(connues, heures) &&
            ensemble < sommeDe(connues) + sommeDe(heures))
            ailleurs_.insert(journee);
        if (ensemble == sommeDe(connues))
            return true;
        if (estHorsDuContrat(contexte, heures.front()))
            lu_.journal.avertit(ErreurImportation::HorsDuContrat);
        else if (departDejaPaye(*contexte.fiche))
            lu_.journal.avertit(ErreurImportation::DepartDejaPaye);
        return true;
    });
}

void PointagesLus::avertit(int erreur, const QString& matricule, int ligne,
                           const std::set<DayNumber>& jours)
{
    QStringList dates;
    for (const DayNumber jour : jours)
        dates << FormateDate(jour);
    const QScopedValueRollback line(lu_.journal.ligne, ligne);
    const QScopedValueRollback key(lu_.journal.cle, matricule.trimmed());
    lu_.journal.avertit(texteErreur(erreur).arg(dates.join(", ")));
}

void PointagesLus::finish()
{
    std::map<std::pair<QString, QString>, Jours> parSalarie;
    for (const auto& [journee, pointages] : journees_) {
        const auto& [matricule, nature, debut, fin] = journee;
        Jours& jours = parSalarie[{matricule, nature}];
        jours.periode = {jours.donnes.empty() ? debut : jours.periode.debut, debut};
        jours.donnes.insert(debut);
        if (repetees_.contains(journee))
            jours.repetes.insert(debut);
        if (ailleurs_.contains(journee))
            jours.ailleurs.insert(debut);
        if (interventions_.contains(journee))
            jours.interventions.insert(debut);
        jours.ligne = pointages.back().ligne;
    }
    const auto salaries = openFile<F_SAL>();
    for (const auto& [cle, jours] : parSalarie) {
        if (!found(ChercheSalarie(salaries, cle.first)))
            continue;
        const std::vector<F_GHRSAL> evenements =
            evenementsDeLaPeriode(openFile<F_GHRSAL>(), salaries->SA_No_Salarie, jours.periode);
        std::set<DayNumber> disparus, prevus;
        double nonPointees = 0;
        for (const F_GHRSAL& e : evenements) {
            if (e.NE_CodeNature.text() != cle.second || e.EV_Valeur <= 0 || isCancelled(e) ||
                jours.donnes.contains(e.EV_PeriodeDebut))
                continue;
            if (estImporte(e))
                disparus.insert(e.EV_PeriodeDebut);
            else if (estCommePrevu(e))
                prevus.insert(e.EV_PeriodeDebut);
        }
        if (!jours.ailleurs.empty())
            avertit(ErreurImportation::PointageRemplace, cle.first, jours.ligne, jours.ailleurs);
        if (!jours.interventions.empty())
            avertit(ErreurImportation::Interventions, cle.first, jours.ligne, jours.interventions);
        // A few lines are a correction of these days alone, or the hours of some extra ones.
        if (!disparus.empty() && disparus.size() <= jours.repetes.size())
            avertit(ErreurImportation::PointageDisparu, cle.first, jours.ligne, disparus);
        std::erase_if(prevus, [&](DayNumber jour) {
            return std::ranges::any_of(evenements, [&](const F_GHRSAL& e) {
                const F_GHR* nature = lu_.donnees.nature(e.NE_CodeNature);
                return contient({e.EV_PeriodeDebut, e.EV_PeriodeFin}, jour) && !isCancelled(e) &&
                       nature &&
                       (estUneAbsence(lu_.donnees, e) ||
                        estPayeeCommeTravail(lu_.donnees, *nature));
            });
        });
        for (const F_GHRSAL& e : evenements)
            nonPointees += prevus.contains(e.EV_PeriodeDebut) ? valeurEvenement(e) : 0;
        constexpr double rounding = 0.01;
        if (nonPointees > repos_[cle.first] + rounding && 2 * prevus.size() <= jours.donnes.size())
            avertit(ErreurImportation::JourSansPointage, cle.first, jours.ligne, prevus);
    }
    nommeLesAbsents(parSalarie);
}

// Somebody whose days came with an earlier file, beside those that this one gives again.
void PointagesLus::nommeLesAbsents(const std::map<std::pair<QString, QString>, Jours>& parSalarie)
{
    std::set<DayNumber> repetes;
    std::set<QString> presents, corriges, natures;
    int ligne = 0;
    for (const auto& [cle, jours] : parSalarie) {
        presents.insert(cle.first);
        if (jours.repetes.empty())
            continue;
        corriges.insert(cle.first);
        natures.insert(cle.second);
        repetes.insert(jours.repetes.begin(), jours.repetes.end());
        ligne = std::max(ligne, jours.ligne);
    }
    if (repetes.empty())
        return;
    std::map<QString, std::set<DayNumber>> absents;
    const Periode periode{*repetes.begin(), *repetes.rbegin()};
    for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
        if (presents.contains(salarie.SA_Matricule.text()))
            continue;
        for (const F_GHRSAL& e :
             evenementsDeLaPeriode(openFile<F_GHRSAL>(), salarie.SA_No_Salarie, periode)) {
            if (estImporte(e) && e.EV_Valeur > 0 && !isCancelled(e) &&
                natures.contains(e.NE_CodeNature.text()) && repetes.contains(e.EV_PeriodeDebut))
                absents[salarie.SA_Matricule.text()].insert(e.EV_PeriodeDebut);
        }
    }
    // More of them have a file of their own.
    constexpr std::size_t fewerTimes = 3;
    if (fewerTimes * absents.size() > corriges.size())
        return;
    for (const auto& [matricule, jours] : absents)
        avertit(ErreurImportation::PointageDisparu, matricule, ligne, jours);
}

} // namespace ravo

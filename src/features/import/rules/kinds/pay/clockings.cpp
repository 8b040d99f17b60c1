#include "features/import/rules/kinds/pay/clockings.h"

#include "core/datamodel/employee/employee_access.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/entry/open_payslip.h"
#include "core/payroll/events/call_outs.h"
#include "core/payroll/events/clocked_hours.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/told_absence.h"
#include "core/payroll/events/unclocked_days.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/amounts.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"
#include "core/runtime/time_units.h"
#include "core/session/rights.h"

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
        heures += valeurEvenement(e);
    return heures;
}

// What somebody told of the day: a planning may change the rest by itself.
double heuresDites(std::vector<F_GHRSAL> evenements)
{
    std::erase_if(evenements, estCommePrevu);
    return sommeDe(evenements);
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
    if (estUneIntervention(heures.front())) // all that it has stays
        return false;
    return sommeDe(connues) > 0 &&
           (std::ranges::all_of(connues,
                                [&](const F_GHRSAL& e) { return isApart(e, isAvantOuApres); }) ||
            std::ranges::any_of(connues, [&](const F_GHRSAL& e) {
                return isApart(e, sontSeparesParLaNuit) && !estUneIntervention(e);
            }));
}

// What a shift lasts more or less than its times say, in the nights in which the clocks change. A
// night that was planned keeps its usual pay.
double changementDHeure(ContexteEvaluation& contexte, const F_GHRSAL& heures,
                        const std::vector<F_GHRSAL>& pointages)
{
    const double enMoins = heureDeLEte(*contexte.donnees, *contexte.fiche, heures.EV_PeriodeDebut,
                                       debutEnMinutes(heures), finEnMinutes(heures));
    return heureDeLHiver(*contexte.donnees, *contexte.fiche, heures, pointages) -
           (enMoins > 0 && estHorsDeSesHoraires(contexte, heures) ? enMoins : 0);
}

// A week or more is told by its first and last day.
QString datesDe(const std::set<DayNumber>& jours)
{
    constexpr int most = 2;
    QStringList dates;
    for (auto jour = jours.begin(); jour != jours.end();) {
        const DayNumber debut = *jour;
        DayNumber fin = debut;
        while (++jour != jours.end() && *jour == addDays(fin, 1))
            fin = *jour;
        if (daysBetween(debut, fin) >= most) {
            dates << programText(u"BULDU").arg(FormateDate(debut), FormateDate(fin));
            continue;
        }
        for (const DayNumber each : joursDe({debut, fin}))
            dates << FormateDate(each);
    }
    return dates.join(", ");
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
    const Partie partie{pointage.ligne, siennes};
    if (premier == duJour.end()) {
        duJour.push_back(pointage);
        duJour.back().parties = {partie};
        return;
    }
    // It takes the place of what it tells again, and of that alone.
    std::vector<Partie>& parties = premier->parties;
    const auto isToldAgain = [&](const Partie& each) {
        return !isAvantOuApres(siennes, each.heures) || !estDuMemeChantier(siennes, each.heures);
    };
    if (const auto redite = std::ranges::find_if(parties, isToldAgain); redite != parties.end()) {
        lu_.journal.ligne = pointage.ligne;
        lu_.journal.avertit(texteErreur(ErreurImportation::ValeurRemplacee).arg(redite->ligne));
        std::erase_if(parties, isToldAgain);
    }
    parties.push_back(partie);
    premier->ligne = parties.front().ligne;
    premier->heures = ensemble(parties);
}

F_GHRSAL PointagesLus::ensemble(const std::vector<Partie>& parties)
{
    F_GHRSAL heures = parties.front().heures;
    for (const auto& [ligne, autres] : parties | std::views::drop(1)) {
        heures.CT_Nombre =
            Operand::ofValue(heures.CT_Nombre.value() + autres.CT_Nombre.value(), Operand::Entered);
        heures.EV_HeureDebut = std::min(heures.EV_HeureDebut.get(), autres.EV_HeureDebut.get());
        if (finDuPoste(autres) > finDuPoste(heures)) {
            heures.EV_PeriodeFin = autres.EV_PeriodeFin;
            heures.EV_HeureFin = autres.EV_HeureFin;
        }
    }
    heures.EV_DebutPause = debutDeLaPause(parties);
    return heures;
}

// The longest one; 0 without any.
int PointagesLus::debutDeLaPause(std::vector<Partie> parties)
{
    std::ranges::sort(parties, {}, [](const Partie& each) { return debutEnMinutes(each.heures); });
    int debut = 0, longest = 0;
    for (std::size_t rang = 1; rang < parties.size(); ++rang) {
        const int fin = finDuPoste(parties[rang - 1].heures);
        const int duree = debutEnMinutes(parties[rang].heures) - fin;
        if (duree > longest)
            std::tie(debut, longest) = std::pair(fin, duree);
    }
    return debut;
}

bool PointagesLus::write(ContexteEvaluation& contexte, std::vector<F_GHRSAL>& saisis)
{
    if (!fichier_)
        fichier_ = fichier();
    std::set<Journee> siennes;
    for (const auto& [cle, lus] : lus_) {
        if (cle.first != lu_.matricule)
            continue;
        std::vector<F_GHRSAL> pointages;
        for (const Pointage& each : lus)
            pointages.push_back(each.heures);
        rattacheLesFinsDeNuit(contexte, pointages, *fichier_);
        const JoursDIntervention interventions = reconnaitLesInterventions(contexte, pointages);
        for (std::size_t rang = 0; rang < pointages.size(); ++rang) {
            F_GHRSAL& heures = pointages[rang];
            const Pointage& lu = lus[std::min(rang, lus.size() - 1)];
            if (rang < lus.size() && lu.horaires)
                heures.CT_Nombre = Operand::ofValue(
                    heures.CT_Nombre.value() + changementDHeure(contexte, heures, pointages),
                    Operand::Entered);
            const Journee journee{cle.first, cle.second, heures.EV_PeriodeDebut,
                                  dernierJourDuPoste(heures)};
            siennes.insert(journee);
            if (interventions.enPlus.contains(heures.EV_PeriodeDebut))
                interventions_.insert(journee);
            if (interventions.aLeurPlace.contains(heures.EV_PeriodeDebut))
                autresPostes_.insert(journee);
            if (estUneIntervention(heures))
                journees_[journee].push_back({lu.ligne, heures});
            else
                add(journees_[journee], {lu.ligne, heures});
        }
    }
    return std::ranges::all_of(siennes, [&](const Journee& journee) {
        std::vector<F_GHRSAL> heures;
        for (const Pointage& each : journees_.at(journee)) {
            lu_.journal.ligne = each.ligne;
            heures.push_back(each.heures);
        }
        const std::vector<F_GHRSAL> connues = heuresDuJour(contexte, heures.front());
        const std::vector<F_GHRSAL> gardees = interventionsGardees(contexte, heures);
        if (!gardees.empty())
            gardees_.insert(journee);
        // The sheet that gave those is another one, which this file doesn't repeat.
        const auto isGardee = [&](const F_GHRSAL& connue) {
            return estUneIntervention(connue) &&
                   std::ranges::any_of(gardees, [&](const F_GHRSAL& gardee) {
                       return ontDesHeuresCommunes(gardee, connue);
                   });
        };
        for (const F_GHRSAL& connue : connues) {
            if (!estImporte(connue) || isGardee(connue))
                continue;
            repetees_.insert(journee);
            precedent_.note(connue);
        }
        const FaitDit fait = faitDe(contexte, journee);
        if (estCorrigee(fait, journee, connues))
            return true;
        if (!enregistreLaJournee(contexte, heures, saisis))
            return false;
        const double ensemble = sommeDe(heuresDuJour(contexte, heures.front()));
        ecrites_.push_back({fait, heures.front()});
        if (estADAutresHeures(connues, heures) && ensemble < sommeDe(connues) + sommeDe(heures))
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

bool PointagesLus::retiens(const ContexteEvaluation& contexte)
{
    return std::ranges::all_of(std::exchange(ecrites_, {}), [&](const auto& ecrite) {
        const auto& [fait, heures] = ecrite;
        return lu_.avant.note(fait, formatAmount(heuresDites(heuresDuJour(contexte, heures))));
    });
}

FaitDit PointagesLus::faitDe(const ContexteEvaluation& contexte, const Journee& journee) const
{
    const auto& [matricule, nature, debut, fin] = journee;
    QStringList heures;
    for (const Pointage& each : journees_.at(journee)) {
        const F_GHRSAL& e = each.heures;
        heures << QString("%1 %2 %3 %4 %5")
                      .arg(texteDe(e.CT_Nombre))
                      .arg(e.EV_HeureDebut.get())
                      .arg(e.EV_HeureFin.get())
                      .arg(e.EV_DebutPause.get())
                      .arg(e.GT_Affectation1.text() + e.GT_Affectation2.text() +
                           e.GT_Affectation3.text() + e.GT_Affection4.text());
    }
    return {.genre = FaitDit::Pointage,
            .salarie = contexte.salarie->SA_No_Salarie,
            .quoi = nature + FormateDate(fin),
            .dit = heures.join('\n'),
            .jours = {debut, fin}};
}

// Somebody typed other hours since the last file said these: they stay.
bool PointagesLus::estCorrigee(const FaitDit& fait, const Journee& journee,
                               const std::vector<F_GHRSAL>& connues)
{
    const std::vector<Pointage>& pointages = journees_.at(journee);
    double dites = 0;
    for (const Pointage& each : pointages)
        dites += each.heures.CT_Nombre.value();
    constexpr double rounding = 0.01;
    if (std::abs(dites - sommeDe(connues)) < rounding ||
        !lu_.avant.estCorrige(fait, formatAmount(heuresDites(connues))))
        return false;
    const QString texte =
        programText(u"IMDCOP").arg(FormateDate(fait.jours.debut), formatAmount(sommeDe(connues)));
    for (const Pointage& each : pointages) {
        lu_.journal.ligne = each.ligne;
        lu_.journal.refuse(texte);
    }
    return true;
}

void PointagesLus::avertit(int erreur, const QString& matricule, int ligne,
                           const std::set<DayNumber>& jours)
{
    const QScopedValueRollback line(lu_.journal.ligne, ligne);
    const QScopedValueRollback key(lu_.journal.cle, matricule.trimmed());
    lu_.journal.avertit(texteErreur(erreur).arg(datesDe(jours)));
}

void PointagesLus::finish()
{
    JoursParSalarie parSalarie;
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
        if (autresPostes_.contains(journee))
            jours.autresPostes.insert(debut);
        if (gardees_.contains(journee))
            jours.gardes.insert(debut);
        jours.ligne = pointages.back().ligne;
    }
    for (const auto& [cle, jours] : parSalarie) {
        if (!jours.ailleurs.empty())
            avertit(ErreurImportation::PointageRemplace, cle.first, jours.ligne, jours.ailleurs);
        if (!jours.interventions.empty())
            avertit(ErreurImportation::Interventions, cle.first, jours.ligne, jours.interventions);
        if (!jours.autresPostes.empty())
            avertit(ErreurImportation::AutrePoste, cle.first, jours.ligne, jours.autresPostes);
        if (!jours.gardes.empty())
            avertit(ErreurImportation::InterventionsGardees, cle.first, jours.ligne, jours.gardes);
    }
    nommeLesDisparus(parSalarie, nommeLesOublies(parSalarie));
}

Periode PointagesLus::joursDuFichier() const
{
    Periode jours{DateSansFin, 0};
    for (const auto& [journee, pointages] : journees_) {
        // The first morning may end a night of the month before.
        const DayNumber jour = std::get<2>(journee);
        if (!std::ranges::all_of(pointages, estFinDeNuit, &Pointage::heures))
            jours = {std::min(jours.debut, jour), std::max(jours.fin, jour)};
    }
    return jours;
}

// The file has everybody from its first day to its last. The list of who was called out has only
// these hours, and so has that of work on days off.
std::set<QString> PointagesLus::nommeLesOublies(const JoursParSalarie& parSalarie)
{
    const Periode duFichier = joursDuFichier();
    std::map<QString, Jours> presents;
    for (const auto& [cle, jours] : parSalarie) {
        Jours& siens = presents[cle.first];
        siens.ligne = std::max(siens.ligne, jours.ligne);
        siens.donnes.insert(jours.donnes.begin(), jours.donnes.end());
        siens.interventions.insert(jours.interventions.begin(), jours.interventions.end());
    }
    std::set<QString> reguliers;
    for (const auto& [matricule, siens] : presents) {
        if (!siens.interventions.empty() || !found(ChercheSalarie(lu_.salarie, matricule)) ||
            !LIRE_SAL(lu_.owner.files(), lu_.salarie->SA_No_Salarie, LireSal::Tout))
            continue;
        ContexteEvaluation contexte(lu_.owner);
        if (std::ranges::none_of(siens.donnes,
                                 [&](DayNumber jour) { return heuresPrevues(contexte, jour) > 0; }))
            continue;
        reguliers.insert(matricule);
        std::set<DayNumber> oublies = joursPayesSansPointage(contexte, duFichier);
        // One that was paid as this file has it is stored no more.
        std::erase_if(oublies, [&](DayNumber jour) { return siens.donnes.contains(jour); });
        if (!oublies.empty())
            avertit(ErreurImportation::JourSansPointage, matricule, siens.ligne, oublies);
    }
    constexpr int aWeek = DaysInAWeek - 2;
    if (daysBetween(duFichier.debut, duFichier.fin) + 1 >= aWeek)
        nommeLesAbsents(reguliers, presents, duFichier);
    return reguliers;
}

// Whose last days came in one file with those of people whom this one has, and who isn't in it. He
// may have been away for months in between.
void PointagesLus::nommeLesAbsents(const std::set<QString>& reguliers,
                                   const std::map<QString, Jours>& presents, Periode duFichier)
{
    const auto evenements = openFile<F_GHRSAL>();
    std::vector<int> siens;                         // numbers of those whom the file has
    std::map<DayNumber, std::vector<F_SAL>> autres; // by their last day
    for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
        const QString matricule = salarie.SA_Matricule;
        if (reguliers.contains(matricule))
            siens.push_back(salarie.SA_No_Salarie);
        if (presents.contains(matricule) || !hasOpenBulletin(salarie) ||
            !UFILED_FonctionAutorisee(importerSalarie, salarie.SA_Confidentialite))
            continue;
        const DayNumber dernier =
            dernierJourPointe(evenements, salarie.SA_No_Salarie, duFichier.debut);
        if (dernier != 0)
            autres[dernier].push_back(salarie);
    }
    QStringList absents;
    for (const auto& [dernier, salaries] : autres) {
        const Periode semaine{addDays(dernier, 1 - DaysInAWeek), dernier};
        const auto pointages = [&](int salarie) {
            auto lesSiens = evenementsDeLaPeriode(evenements, salarie, semaine);
            std::erase_if(lesSiens, [](const F_GHRSAL& e) { return !estUnJourPointe(e); });
            return lesSiens;
        };
        ImportRepete ensemble;
        for (const int salarie : siens) {
            for (const F_GHRSAL& e : pointages(salarie))
                ensemble.note(e);
        }
        for (const F_SAL& salarie : salaries) {
            if (std::ranges::none_of(pointages(salarie.SA_No_Salarie),
                                     [&](const F_GHRSAL& e) { return ensemble.avaitDonne(e); }) ||
                !found(ChercheSalarie(lu_.salarie, salarie.SA_Matricule)) ||
                !LIRE_SAL(lu_.owner.files(), salarie.SA_No_Salarie, LireSal::Tout))
                continue;
            ContexteEvaluation contexte(lu_.owner);
            if (!joursPayesSansPointage(contexte, duFichier).empty())
                absents << salarie.SA_Matricule.text().trimmed();
        }
    }
    absents.sort();
    if (!absents.empty() && std::size_t(absents.size()) <= reguliers.size())
        lu_.journal.noteEnsemble(programText(u"IMDGAP"), presents.rbegin()->second.ligne, absents,
                                 LigneImportation::Autres);
}

// Those that the earlier file gave him, and that still count: not typed away, nor in an absence.
std::set<DayNumber> PointagesLus::joursDisparus(int salarie, const std::set<QString>& natures,
                                                const Periode& periode,
                                                const std::set<DayNumber>& donnes) const
{
    std::map<DayNumber, double> heures;
    std::set<DayNumber> importes, absents;
    const DonneesPartagees donnees = donneesDePaie(lu_.owner);
    for (const F_GHRSAL& e : evenementsDeLaPeriode(openFile<F_GHRSAL>(), salarie, periode)) {
        const DayNumber jour = e.EV_PeriodeDebut;
        if (!isCancelled(e) && !e.CT_Nombre.isEntered() && e.EV_HeureDebut == e.EV_HeureFin &&
            estUneAbsence(*donnees, e))
            std::ranges::copy(joursDe({jour, e.EV_PeriodeFin}),
                              std::inserter(absents, absents.end()));
        if (isCancelled(e) || !natures.contains(e.NE_CodeNature.text()) || donnes.contains(jour) ||
            !contient(periode, jour))
            continue;
        heures[jour] += e.EV_Valeur;
        if (estImporte(e) && precedent_.avaitDonne(e))
            importes.insert(jour);
    }
    constexpr double rounding = 0.01;
    std::erase_if(importes, [&](int j) { return heures[j] < rounding || absents.contains(j); });
    return importes;
}

// Call-outs, and work on days off.
bool PointagesLus::sontHorsDeSonPlanning(const F_SAL& salarie, const std::set<DayNumber>& jours)
{
    if (!found(ChercheSalarie(lu_.salarie, salarie.SA_Matricule)) ||
        !LIRE_SAL(lu_.owner.files(), salarie.SA_No_Salarie, LireSal::Tout))
        return false;
    ContexteEvaluation contexte(lu_.owner);
    return std::ranges::all_of(jours, [&](DayNumber jour) {
        const auto siens = evenementsDuJour(openFile<F_GHRSAL>(), salarie.SA_No_Salarie,
                                            parametresTemps().NatureHTrav, jour);
        return heuresPrevues(contexte, jour) <= 0 || std::ranges::any_of(siens, estUneIntervention);
    });
}

// A file that repeats days of an earlier one corrects it. With those of several people, and more of
// them than it leaves out, it takes its place, for everybody and from its first day to its last.
// Otherwise it has the days of some people, or a few corrections.
// That of a time clock never gave the call-outs of somebody whom it doesn't have.
void PointagesLus::nommeLesDisparus(const JoursParSalarie& parSalarie,
                                    const std::set<QString>& reguliers)
{
    struct Siens {
        Periode periode;
        std::set<DayNumber> donnes;
        std::size_t repetes = 0;
        int ligne = 0;
    };
    std::map<QString, Siens> presents;
    std::set<QString> natures;
    Siens tous{.periode = {DateSansFin, 0}};
    for (const auto& [cle, jours] : parSalarie) {
        Siens& siens =
            presents.try_emplace(cle.first, Siens{.periode = jours.periode}).first->second;
        for (Siens* each : {&siens, &tous}) {
            each->periode = {std::min(each->periode.debut, jours.periode.debut),
                             std::max(each->periode.fin, jours.periode.fin)};
            each->repetes += jours.repetes.size();
            each->ligne = std::max(each->ligne, jours.ligne);
        }
        siens.donnes.insert(jours.donnes.begin(), jours.donnes.end());
        if (!jours.repetes.empty())
            natures.insert(cle.second);
    }
    if (tous.repetes == 0)
        return;
    std::map<QString, std::set<DayNumber>> disparus;
    std::size_t nombre = 0;
    for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
        if (!UFILED_FonctionAutorisee(importerSalarie, salarie.SA_Confidentialite))
            continue;
        const QString matricule = salarie.SA_Matricule;
        auto jours =
            joursDisparus(salarie.SA_No_Salarie, natures, tous.periode, presents[matricule].donnes);
        if (jours.empty() || (!reguliers.empty() && presents[matricule].donnes.empty() &&
                              sontHorsDeSonPlanning(salarie, jours)))
            continue;
        nombre += jours.size();
        disparus[matricule] = std::move(jours);
    }
    const auto people = std::ranges::count_if(
        presents, [](const auto& present) { return present.second.repetes > 0; });
    const bool isWholeFile = people > 1 && nombre <= tous.repetes;
    for (auto& [matricule, jours] : disparus) {
        const Siens& siens = presents[matricule];
        if (!isWholeFile)
            std::erase_if(jours, [&](DayNumber jour) { return !contient(siens.periode, jour); });
        if (!jours.empty() && (isWholeFile || jours.size() <= siens.repetes))
            avertit(ErreurImportation::PointageDisparu, matricule,
                    siens.ligne != 0 ? siens.ligne : tous.ligne, jours);
    }
}

} // namespace ravo

#include "features/import/rules/kinds/pay/clockings.h"

#include "core/datamodel/employee/employee_access.h"
#include "core/payroll/calculation/planned_premiums.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/events/call_outs.h"
#include "core/payroll/events/clocked_hours.h"
#include "core/payroll/events/day_table.h"
#include "core/payroll/events/hours_by_day.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/shift_times.h"
#include "core/payroll/events/told_absence.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/amounts.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"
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

// The first may have a break in it, in which he was elsewhere.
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

// Of two lines of a day that have hours in common, the second corrects the first. Without times,
// only those of one site tell the same.
bool redit(const F_GHRSAL& seconde, const F_GHRSAL& premiere)
{
    return seconde.EV_PeriodeDebut == premiere.EV_PeriodeDebut &&
           dernierJourDuPoste(seconde) == dernierJourDuPoste(premiere) &&
           !estUneIntervention(seconde) &&
           (estDuMemeChantier(seconde, premiere) ? !isAvantOuApres(seconde, premiere)
                                                 : seRecouvrent(premiere, seconde));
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

// Of two lines that have some hours in common, one corrects the other. But one that begins within a
// longer one and ends after it, or the other way round, goes on with it, as a call-out does. A
// shift of no hours has none in common: he came at these times instead.
bool continueDApres(const F_GHRSAL& heures, const F_GHRSAL& autres)
{
    constexpr double most = 0.75;
    if (heures.EV_PeriodeDebut != autres.EV_PeriodeDebut || heures.CT_Nombre.isCode() ||
        heures.EV_HeureDebut == heures.EV_HeureFin || autres.EV_HeureDebut == autres.EV_HeureFin ||
        (!autres.CT_Nombre.isCode() && autres.CT_Nombre.value() == 0))
        return false;
    const int debut = debutEnMinutes(heures), fin = finEnMinutes(heures);
    const int autreDebut = debutEnMinutes(autres), autreFin = finEnMinutes(autres);
    const int communes = std::min(fin, autreFin) - std::max(debut, autreDebut);
    return communes > 0 && fin - debut <= autreFin - autreDebut &&
           communes < most * (autreFin - autreDebut) && debut != autreDebut && fin != autreFin &&
           (debut < autreDebut) == (fin < autreFin);
}

// A line that begins or ends with one before it, and has all of it, tells the whole day again.
bool reditLaJournee(const F_GHRSAL& heures, std::span<const F_GHRSAL> avant)
{
    const int debut = debutEnMinutes(heures), fin = finEnMinutes(heures);
    return std::ranges::any_of(avant, [&](const F_GHRSAL& e) {
        const int sonDebut = debutEnMinutes(e), saFin = finEnMinutes(e);
        return e.EV_PeriodeDebut == heures.EV_PeriodeDebut && sonDebut < saFin &&
               sonDebut >= debut && saFin <= fin && (sonDebut == debut || saFin == fin);
    });
}

void oteLesHeuresCommunes(std::vector<F_GHRSAL>& pointages)
{
    for (std::size_t rang = 0; rang < pointages.size(); ++rang) {
        const std::vector<F_GHRSAL> lus = pointages;
        for (std::size_t autre = 0; autre < lus.size(); ++autre) {
            if (continueDApres(pointages[rang], lus[autre]) &&
                !(rang < autre && reditLaJournee(lus[autre], std::span(lus).first(autre))))
                pointages[rang] = horsDe(pointages[rang], travailDe(lus[autre], {})).front();
        }
    }
}

// What the night, or the day, has beyond those that were planned.
double heuresEnPlus(ContexteEvaluation& contexte, const F_GHRSAL& heures,
                    const std::vector<F_GHRSAL>& pointages)
{
    if (estHorsDeSesHoraires(contexte, heures))
        return heures.CT_Nombre.value();
    double pointees = 0;
    for (const F_GHRSAL& e : pointages) {
        if (e.EV_PeriodeDebut == heures.EV_PeriodeDebut && !estUneIntervention(e))
            pointees += e.CT_Nombre.value();
    }
    return std::max(0.0, pointees - heuresPrevues(contexte, heures.EV_PeriodeDebut));
}

// What a shift lasts more or less than its times say, in the nights in which the clocks change. A
// night that was planned keeps its usual pay.
double changementDHeure(ContexteEvaluation& contexte, const F_GHRSAL& heures,
                        const std::vector<F_GHRSAL>& pointages)
{
    const double enMoins = heureDeLEte(*contexte.donnees, *contexte.fiche, heures.EV_PeriodeDebut,
                                       debutEnMinutes(heures), finEnMinutes(heures));
    return heureDeLHiver(*contexte.donnees, *contexte.fiche, heures, pointages) -
           (enMoins > 0 ? std::min(enMoins, heuresEnPlus(contexte, heures, pointages)) : 0);
}

// A sheet of call-outs has those of a day off that the clock had too: it doesn't correct its file.
bool estAussiSurUneAutreFeuille(ContexteEvaluation& contexte, const F_GHRSAL& connue,
                                const F_GHRSAL& heures)
{
    const bool isTheSame = debutEnMinutes(connue) == debutEnMinutes(heures) &&
                           finEnMinutes(connue) == finEnMinutes(heures);
    return (isTheSame || ditUnePartieDe(connue, heures)) && estHorsDeSesHoraires(contexte, heures);
}

// The days that he clocked in one go, from before the break of his planning until after it. But who
// has two lines on another day has a clock that knows his breaks. Where the file says how many
// hours he worked, the usual week of the others tells nothing of his.
std::set<DayNumber> joursSansPause(ContexteEvaluation& contexte,
                                   const std::vector<F_GHRSAL>& pointages,
                                   const std::set<DayNumber>& nombresDonnes)
{
    std::map<DayNumber, int> lignes;
    for (const F_GHRSAL& e : pointages) {
        if (!estUneIntervention(e) && ++lignes[e.EV_PeriodeDebut] > 1)
            return {};
    }
    if (lignes.empty())
        return {};
    const HeuresPrevues prevues(contexte, {lignes.begin()->first, lignes.rbegin()->first});
    std::set<DayNumber> jours;
    for (const F_GHRSAL& e : pointages) {
        const DayNumber jour = e.EV_PeriodeDebut;
        const THorairesJour horaires = prevues.jourModele(jour).horaires;
        if (estUneIntervention(e) || e.CT_Nombre.isCode() || !aUnePause(horaires) ||
            prevues.employe(jour) <= 0 ||
            (nombresDonnes.contains(jour) && prevues.selonLeContrat(jour)))
            continue;
        constexpr double minutes = 60;
        const TravailDuJour travail = travailDe(horaires);
        const int debut = debutEnMinutes(e), fin = finEnMinutes(e);
        const double entier =
            fin - debut + minutes * heureDeLHiver(*contexte.donnees, *contexte.fiche, e, pointages);
        if (debut < travail.pause && fin > travail.reprise &&
            std::lround(e.CT_Nombre.value() * minutes) == std::lround(entier))
            jours.insert(jour);
    }
    return jours;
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

// What a day is worth, with its premiums.
double heuresDues(ContexteEvaluation& contexte, DayNumber jour, PostesConnus connus)
{
    const Periode siens{jour, jour};
    return somme(toutesSesHeures(contexte, siens, connus)) +
           heuresDeMajoration(contexte, siens, connus);
}

// Whether it is worth something else than `avant`, and than its closed payslip has paid: planned
// hours are often clocked once it is closed.
bool resteARegler(ContexteEvaluation& contexte, DayNumber jour, double avant)
{
    constexpr double rounding = 0.01;
    const double dues = heuresDues(contexte, jour, PostesConnus::Aujourdhui);
    return std::abs(dues - avant) > rounding &&
           std::abs(dues - heuresDues(contexte, jour, PostesConnus::QuandPayes)) > rounding;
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
        return estDuMemeChantier(each.heures, siennes) && !estUnAutrePoste(siennes, each.heures);
    });
    const Partie partie{pointage.ligne, siennes};
    if (premier == duJour.end()) {
        duJour.push_back(pointage);
        duJour.back().parties = {partie};
        return;
    }
    premier->parties.push_back(partie);
    premier->heures = ensemble(premier->parties);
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

// The longest one; 0 without any. A shift has one break, as long as all of them: those before it
// come off the work before it, so that the evening keeps its own hours.
int PointagesLus::debutDeLaPause(std::vector<Partie> parties)
{
    std::ranges::sort(parties, {}, [](const Partie& each) { return debutEnMinutes(each.heures); });
    int debut = 0, longest = 0, avant = 0;
    for (std::size_t rang = 1; rang < parties.size(); ++rang) {
        const int fin = finDuPoste(parties[rang - 1].heures);
        const int duree = debutEnMinutes(parties[rang].heures) - fin;
        if (duree > longest)
            std::tie(debut, longest) =
                std::pair(std::max(fin - avant, debutEnMinutes(parties.front().heures) + 1), duree);
        avant += std::max(0, duree);
    }
    return debut;
}

// A shift knows the longest of its breaks. What he did outside his times, as a meeting in the
// evening, is a shift of its own when he was away for longer before it: its times stay known.
std::vector<F_GHRSAL> PointagesLus::postes(ContexteEvaluation& contexte, const Pointage& duJour)
{
    std::vector<std::vector<Partie>> suites;
    std::vector<Partie> parties = duJour.parties;
    std::ranges::sort(parties, {}, [](const Partie& each) { return debutEnMinutes(each.heures); });
    int fin = -1;
    for (const Partie& partie : parties) {
        if (debutEnMinutes(partie.heures) > fin)
            suites.emplace_back();
        suites.back().push_back(partie);
        fin = finDuPoste(partie.heures);
    }
    constexpr std::size_t withOneBreak = 2;
    if (suites.size() <= withOneBreak)
        return {duJour.heures};
    std::vector<Partie> siennes;
    std::vector<F_GHRSAL> postes;
    for (const std::vector<Partie>& suite : suites) {
        const F_GHRSAL heures = ensemble(suite);
        if (estHorsDeSesHoraires(contexte, heures))
            postes.push_back(heures);
        else
            std::ranges::copy(suite, std::back_inserter(siennes));
    }
    if (siennes.empty() || postes.empty() || debutDeLaPause(siennes) == duJour.heures.EV_DebutPause)
        return {duJour.heures};
    postes.insert(postes.begin(), ensemble(siennes));
    return postes;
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
        oteLesHeuresCommunes(pointages);
        const JoursDIntervention interventions = reconnaitLesInterventions(contexte, pointages);
        std::set<DayNumber> nombresDonnes;
        for (std::size_t rang = 0; rang < std::min(pointages.size(), lus.size()); ++rang) {
            F_GHRSAL& heures = pointages[rang];
            if (lus[rang].horaires)
                heures.CT_Nombre = Operand::ofValue(
                    heures.CT_Nombre.value() + changementDHeure(contexte, heures, pointages),
                    Operand::Entered);
            else
                nombresDonnes.insert(heures.EV_PeriodeDebut);
        }
        const std::set<DayNumber> sansPause = joursSansPause(contexte, pointages, nombresDonnes);
        for (std::size_t rang = 0; rang < pointages.size(); ++rang) {
            const F_GHRSAL& heures = pointages[rang];
            const Pointage& lu = lus[std::min(rang, lus.size() - 1)];
            const Journee journee{cle.first, cle.second, heures.EV_PeriodeDebut,
                                  dernierJourDuPoste(heures)};
            siennes.insert(journee);
            if (interventions.enPlus.contains(heures.EV_PeriodeDebut))
                interventions_.insert(journee);
            if (interventions.aLeurPlace.contains(heures.EV_PeriodeDebut))
                autresPostes_.insert(journee);
            if (interventions.dejaPayes.contains(heures.EV_PeriodeDebut))
                dejaPayees_.insert(journee);
            if (sansPause.contains(heures.EV_PeriodeDebut))
                sansPause_.insert(journee);
            if (estUneIntervention(heures)) {
                journees_[journee].push_back({lu.ligne, heures});
                continue;
            }
            const auto seconde =
                std::find_if(pointages.begin() + std::ptrdiff_t(rang) + 1, pointages.end(),
                             [&](const F_GHRSAL& each) { return redit(each, heures); });
            if (seconde == pointages.end()) {
                add(journees_[journee], {lu.ligne, heures});
                continue;
            }
            const auto autre = std::size_t(seconde - pointages.begin());
            lu_.journal.ligne = lus[std::min(autre, lus.size() - 1)].ligne;
            lu_.journal.avertit(texteErreur(ErreurImportation::ValeurRemplacee).arg(lu.ligne));
        }
    }
    ImportRepete corrige;
    for (const Journee& journee : siennes) {
        for (const Pointage& each : journees_.at(journee)) {
            for (const F_GHRSAL& connue : heuresDuJour(contexte, each.heures)) {
                if (estImporte(connue) && estLeMemePoste(connue, each.heures) &&
                    !estAussiSurUneAutreFeuille(contexte, connue, each.heures) &&
                    estUneIntervention(connue) == estUneIntervention(each.heures))
                    corrige.note(connue);
            }
        }
    }
    return std::ranges::all_of(siennes, [&](const Journee& journee) {
        std::vector<F_GHRSAL> heures;
        for (const Pointage& each : journees_.at(journee)) {
            lu_.journal.ligne = each.ligne;
            std::ranges::copy(postes(contexte, each), std::back_inserter(heures));
        }
        const std::vector<F_GHRSAL> connues = heuresDuJour(contexte, heures.front());
        std::vector<F_GHRSAL> gardees = interventionsGardees(contexte, heures);
        if (!estUneIntervention(heures.front())) // a clock that comes again without them
            std::erase_if(gardees, [&](const F_GHRSAL& e) { return corrige.avaitDonne(e); });
        const std::vector<F_GHRSAL> interventions = gardees;
        std::vector<F_GHRSAL> duJour = heures;
        for (const F_GHRSAL& autre : autresHeuresDuRepos(contexte, heures)) {
            if (corrige.avaitDonne(autre)) // this file has them at another time
                continue;
            gardees.push_back(autre);
            std::erase_if(duJour, [&](const F_GHRSAL& e) { return ditUnePartieDe(autre, e); });
            duJour.insert(duJour.begin(), autre); // first, as it is known
        }
        if (!gardees.empty())
            gardees_.insert(journee);
        // The sheet that gave those is another one, which this file doesn't repeat.
        const auto isGardee = [&](const F_GHRSAL& connue) {
            return std::ranges::any_of(gardees, [&](const F_GHRSAL& gardee) {
                return estUneIntervention(gardee) == estUneIntervention(connue) &&
                       ontDesHeuresCommunes(gardee, connue);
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
        const DayNumber jour = heures.front().EV_PeriodeDebut;
        const bool estParti = departDejaPaye(*contexte.fiche);
        const double avant = estParti ? heuresDues(contexte, jour, PostesConnus::Aujourdhui) : 0;
        if (!enregistreLaJournee(contexte, duJour, interventions, saisis))
            return false;
        const double ensemble = sommeDe(heuresDuJour(contexte, heures.front()));
        ecrites_.push_back({fait, heures.front()});
        if (estADAutresHeures(connues, heures) && ensemble < sommeDe(connues) + sommeDe(heures))
            ailleurs_.insert(journee);
        const bool change = ensemble != sommeDe(connues);
        if (change)
            changees_.insert(journee);
        if (change && estHorsDuContrat(contexte, heures.front()))
            lu_.journal.avertit(ErreurImportation::HorsDuContrat);
        else if (estParti && resteARegler(contexte, jour, avant))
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
    const QScopedValueRollback key(lu_.journal.cle, CleDeLigne{matricule.trimmed(), true});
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
        if (repetees_.contains(journee) && !changees_.contains(journee))
            jours.memes.insert(debut);
        if (ailleurs_.contains(journee))
            jours.ailleurs.insert(debut);
        if (interventions_.contains(journee))
            jours.interventions.insert(debut);
        if (autresPostes_.contains(journee))
            jours.autresPostes.insert(debut);
        if (gardees_.contains(journee))
            jours.gardes.insert(debut);
        if (dejaPayees_.contains(journee))
            jours.dejaPayes.insert(debut);
        if (sansPause_.contains(journee))
            jours.sansPause.insert(debut);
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
        if (!jours.dejaPayes.empty())
            avertit(ErreurImportation::InterventionPayee, cle.first, jours.ligne, jours.dejaPayes);
        if (!jours.sansPause.empty())
            avertit(ErreurImportation::PausePayee, cle.first, jours.ligne, jours.sansPause);
    }
    nommeLesDisparus(parSalarie, nommeLesOublies(parSalarie));
}

} // namespace ravo

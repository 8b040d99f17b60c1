#include "core/payroll/events/day_table.h"

#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/helpers/date_texts.h"
#include "core/datamodel/records/F_EVTPOS.h"
#include "core/datamodel/records/F_GHRTAB.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/events/company_calendar.h"
#include "core/payroll/events/dated_extra_hours.h"
#include "core/payroll/events/days_given_back.h"
#include "core/payroll/events/event_split.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/stored_weeks.h"
#include "core/payroll/events/uneven_year.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/calendar.h"
#include "core/runtime/time_units.h"

#include <algorithm>
#include <map>
#include <optional>
#include <set>

namespace ravo {

namespace {

constexpr int LongestRest = 31;     // in days
constexpr int LongestBreak = 100;   // that of a school's summer
constexpr int FurthestCount = 3650; // in days

// The rows that may concern the period, in the order in which they apply.
std::vector<F_GHRCAL> rowsOf(const File<F_GHRCAL>& calendriers, int type, int key, Periode periode)
{
    std::vector<F_GHRCAL> rows;
    for (const int criterion : {CriterePeriode, CritereJour}) {
        PrepareCleCalendrier(*calendriers, type, key, periode.debut, criterion);
        for (const F_GHRCAL& row : recordsOf(calendriers, 1, &F_GHRCAL::CL_TypeCalendrier,
                                             &F_GHRCAL::SA_No_Salarie, &F_GHRCAL::CL_NoCritere)) {
            if (criterion == CritereJour && row.CL_PeriodeDebut > periode.fin)
                break;
            rows.push_back(row);
        }
    }
    std::ranges::stable_partition(rows, [](auto& row) { return row.CL_PeriodeFin == DateSansFin; });
    return rows;
}

bool isPublicHoliday(DayNumber jour)
{
    return std::ranges::binary_search(joursFeries(DateDepuisJour(jour).annee), jour);
}

void apply(const F_GHRCAL& row, DayNumber jour, JourCalendrier& entry)
{
    const bool inRange = row.CL_PeriodeFin == DateSansFin ||
                         contient({row.CL_PeriodeDebut, row.CL_PeriodeFin}, jour);
    if (!inRange || (row.CL_TypeJour != 0 && row.CL_TypeJour != JourDeLaSemaine(jour) + 1))
        return;
    entry.duSalarie = row.CL_TypeCalendrier != TypeCalendrier::Societe;
    entry.modeleDeLaLigne = lowByte(row.CL_Critere_.ModJournalier);
    if (row.CL_TypeParametre & DonneLeModele)
        entry.modele = entry.modeleDeLaLigne;
    if (row.CL_TypeParametre & DonneLEtat) {
        entry.etat = row.CL_Critere_.EtatJour;
        if (row.CL_PeriodeFin == DateSansFin)
            entry.etatHabituel = *entry.etat;
        else // closing on a public holiday may have replaced its row
            entry.ferie = entry.etat == JourFerie ||
                          (entry.etat == JourFerme && (entry.ferie || isPublicHoliday(jour)));
        entry.aSaDate = row.CL_PeriodeFin != DateSansFin;
    }
}

bool isOfCompany(FonctionDate fonction)
{
    return fonction >= FonctionDate::JoursOuvrablesSociete &&
           fonction <= FonctionDate::HeuresSociete;
}

TableJours tableFor(ContexteEvaluation& contexte, FonctionDate fonction, Periode periode)
{
    return CALCCST_ConstruitTableJours(
        contexte.donnees->file<F_GHRCAL>(), periode,
        isOfCompany(fonction) ? std::nullopt : std::optional<int>(contexte.fiche->SA_No_Salarie));
}

bool isCounted(FonctionDate fonction, int etat)
{
    using enum FonctionDate;
    const bool countsClosedDays = fonction == JoursOuvrables || fonction == JoursOuvrablesSociete ||
                                  fonction == PlusJoursOuvrables ||
                                  fonction == PlusJoursOuvrablesSociete;
    return etat == JourOuvre || (countsClosedDays && etat == JourFerme);
}

bool isDayOff(int etat)
{
    return etat == JourFerie || etat == JourFerme;
}

} // namespace

void chomeSelonSesHeures(F_PARFOR_GHR_PSEM& modele)
{
    auto& semaine = modele.GS_.P_;
    if (semaine.Jour_Ferie && semaine.Jours_[Dimanche].HTrav > 0)
        semaine.Jour_Ferie = ChomesAUneDate;
    if (semaine.Jour_Ferme && semaine.Jours_[Samedi].HTrav > 0)
        semaine.Jour_Ferme = ChomesAUneDate;
}

bool estChome(const F_PARFOR_GHR_PSEM& modele, const JourCalendrier& jour)
{
    const auto& semaine = modele.GS_.P_;
    const int etat = jour.etat.value_or(JourOuvre);
    int chomes = Travailles;
    if (jour.ferie || etat == JourFerie)
        chomes = semaine.Jour_Ferie;
    // Who works on public holidays is off on one when his company is closed.
    if (chomes == Travailles && etat == JourFerme)
        chomes = semaine.Jour_Ferme;
    return jour.arrete || chomes == Chomes || (chomes == ChomesAUneDate && jour.aSaDate);
}

bool estChomeChaqueSemaine(const F_PARFOR_GHR_PSEM& modele, const JourCalendrier& jour)
{
    return estChome(modele, {.etat = jour.etatHabituel});
}

JourCalendrier TableJours::operator[](DayNumber jour) const
{
    const std::size_t index = daysBetween(debut_, jour);
    return index < jours_.size() ? jours_[index] : JourCalendrier();
}

int TableJours::GHR_DonneCodeJour(DayNumber jour, int defaut) const
{
    return (*this)[jour].etat.value_or(defaut);
}

int TableJours::GHR_DonneModeleJour(DayNumber jour, int defaut) const
{
    return (*this)[jour].modele.value_or(defaut);
}

void TableJours::arrete(DayNumber jour)
{
    if (const std::size_t index = daysBetween(debut_, jour); index < jours_.size())
        jours_[index].arrete = true;
}

TableJours CALCCST_ConstruitTableJours(const File<F_GHRCAL>& calendriers, Periode periode,
                                       std::optional<int> salarie)
{
    std::vector<F_GHRCAL> rows = rowsOf(calendriers, TypeCalendrier::Societe, 0, periode);
    if (salarie)
        std::ranges::copy(rowsOf(calendriers, TypeCalendrier::Salarie, *salarie, periode),
                          std::back_inserter(rows));

    std::vector<JourCalendrier> jours(std::max(daysBetween(periode.debut, periode.fin) + 1, 0));
    for (const F_GHRCAL& row : rows) {
        for (int index = 0; index < int(jours.size()); ++index)
            apply(row, addDays(periode.debut, index), jours[index]);
    }
    return {periode.debut, std::move(jours)};
}

DayNumber prochainJourTravaille(ContexteEvaluation& contexte, DayNumber jour)
{
    for (const int rest : {LongestRest, LongestBreak}) {
        const DayNumber last = addDays(jour, rest);
        const HeuresPrevues prevues(contexte, {jour, last});
        for (DayNumber each = jour; each != 0 && each <= last; each = addDays(each, 1)) {
            if (prevues(each, HeuresPrevues::MemeFermee) > 0)
                return each;
        }
    }
    // Nothing says when he works: as his company does.
    return addDays(CALCCST_AjouteJours(contexte, FonctionDate::PlusJoursOuvres, jour, 1), -1);
}

namespace {

// Those of which some hours were typed or clocked, or entered as extra ones. Whoever is called out
// isn't back.
std::set<DayNumber> joursFaits(ContexteEvaluation& contexte, Periode jours)
{
    const auto isWork = [&](const F_GHRSAL& e) {
        return (e.NE_CodeNature == parametresTemps().NatureHTrav && !estCommePrevu(e) &&
                !estUneIntervention(e)) ||
               (e.EV_PeriodeDebut == e.EV_PeriodeFin && estSaisieEnPlus(*contexte.donnees, e));
    };
    std::map<DayNumber, double> heures;
    for (const F_GHRSAL& e : evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(),
                                                   contexte.salarie->SA_No_Salarie, jours)) {
        if (e.EV_PeriodeDebut >= jours.debut && isWork(e))
            heures[e.EV_PeriodeDebut] += valeurEvenement(e);
    }
    std::set<DayNumber> faits;
    for (const auto& [jour, duJour] : heures) {
        if (duJour > 0)
            faits.insert(jour);
    }
    return faits;
}

// He may have worked on one of his days off before that day, and was back then.
DayNumber repriseAvant(ContexteEvaluation& contexte, const F_GHRSAL& absence, DayNumber reprise)
{
    DayNumber repos = reprise;
    const HeuresPrevues prevues(contexte, {absence.EV_PeriodeDebut, reprise});
    while (repos > absence.EV_PeriodeDebut &&
           prevues(addDays(repos, -1), HeuresPrevues::MemeFermee) <= 0)
        repos = addDays(repos, -1);
    const std::set<DayNumber> faits =
        repos == reprise ? std::set<DayNumber>() : joursFaits(contexte, {repos, reprise});
    const bool goesOn = !faits.empty() &&
                        std::ranges::any_of(evenementsDeLaPeriode(
                                                contexte.donnees->file<F_GHRSAL>(),
                                                contexte.salarie->SA_No_Salarie, {repos, reprise}),
                                            [&](const F_GHRSAL& e) {
                                                return e.NE_CodeNature == absence.NE_CodeNature &&
                                                       e.EV_PeriodeDebut > absence.EV_PeriodeFin;
                                            });
    return faits.empty() || goesOn ? reprise : *faits.begin();
}

} // namespace

DayNumber jourDeReprise(ContexteEvaluation& contexte, const F_GHRSAL& absence)
{
    // A fixed-term contract ends on its term, until something else is known.
    const F_RENSSAL& fiche = *contexte.fiche;
    const DayNumber depart = fiche.FP_Societe_.DateDepart != 0 ? fiche.FP_Societe_.DateDepart
                                                               : fiche.FP_Contrat_.DateFint;
    const DayNumber reprise = repriseAvant(
        contexte, absence, prochainJourTravaille(contexte, addDays(absence.EV_PeriodeFin, 1)));
    return depart != 0 && absence.EV_PeriodeFin <= depart ? std::min(reprise, addDays(depart, 1))
                                                          : reprise;
}

namespace {

// Sunday, by the company's calendar. Who works on that of a week rests on another day off of it:
// the last one that is no public holiday. A new planning doesn't move that of a week whose leave
// was paid before it, and the days before his contract are as its own. A Sunday on which the shop
// opens stays the rest of who doesn't work on it.
bool estReposHebdomadaire(const HeuresPrevues& prevues, const TableJours& jours, DayNumber embauche,
                          DayNumber jour, bool dejaPaye)
{
    const DayNumber lundi = DonneLundiDeLaSemaine(jour);
    const DayNumber premier = std::max(lundi, embauche);
    const auto travaille = [&](DayNumber day) {
        return (day >= premier && prevues(day, HeuresPrevues::CommeLesAutresJours) > 0) ||
               ((day < premier || dejaPaye) && prevues.selonLePlanDu(premier, day) > 0);
    };
    const DayNumber dimanche = DonneDimancheDeLaSemaine(jour);
    if (jours[dimanche].etatHabituel != JourFerie || !travaille(dimanche))
        return jours[jour].etatHabituel == JourFerie;
    DayNumber repos = dimanche;
    for (DayNumber day = dimanche; day >= lundi; day = addDays(day, -1)) {
        if (travaille(day))
            continue;
        repos = day;
        if (!jours[day].ferie)
            break;
    }
    return jour == repos;
}

// A public holiday that leaves this leave no day of work in its week takes the days off after it,
// as work would. Other payslips may have had, or have, some of its days.
bool estSeulDansLaSemaine(ContexteEvaluation& contexte, const HeuresPrevues& prevues,
                          const F_GHRSAL& conge, Periode periode, DayNumber ferie)
{
    const Periode semaine{DonneLundiDeLaSemaine(ferie), DonneDimancheDeLaSemaine(ferie)};
    std::vector<DayNumber> autres;
    for (const DayNumber jour : joursDe(semaine)) {
        if (prevues(jour, HeuresPrevues::MemeFermee) <= 0)
            continue;
        if (contient(periode, jour))
            return false;
        autres.push_back(jour);
    }
    if (autres.empty())
        return true;
    const std::vector<F_GHRSAL> evenements = evenementsDeLaPeriode(
        contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie, semaine);
    return std::ranges::none_of(evenements, [&](const F_GHRSAL& e) {
        return e.NE_CodeNature == conge.NE_CodeNature && valeurEvenement(e) >= 0 &&
               std::ranges::any_of(autres, [&](DayNumber jour) {
                   return contient({e.EV_PeriodeDebut, e.EV_PeriodeFin}, jour);
               });
    });
}

// `dejaPaye`: an earlier payslip has paid some of that leave.
int joursOuvrables(ContexteEvaluation& contexte, const F_GHRSAL& conge, Periode periode,
                   bool dejaPaye)
{
    const auto [debut, fin] = periode;
    if (fin < debut)
        return 0;
    const Periode semaines{DonneLundiDeLaSemaine(debut), DonneDimancheDeLaSemaine(fin)};
    const TableJours jours = tableFor(contexte, FonctionDate::HeuresTheoriques, semaines);
    const HeuresPrevues prevues(contexte, semaines);
    const DayNumber embauche = contexte.fiche->FP_Societe_.DateDEmbauche;
    const std::set<DayNumber> faits = joursFaits(contexte, periode);
    std::optional<bool> decoupee; // hardly anybody has a week without hours
    bool suitUneFete = false;
    int count = 0;
    for (int rang = debut; rang <= fin; ++rang) {
        const auto jour = DayNumber(rang);
        // Days off belong to the days of work before them.
        const bool travaille = prevues(jour, HeuresPrevues::MemeFermee) > 0;
        const bool sien = travaille || prevues(jour, HeuresPrevues::CommeLesAutresJours) > 0;
        suitUneFete =
            !travaille && (suitUneFete ||
                           (sien && estSeulDansLaSemaine(contexte, prevues, conge, periode, jour)));
        if (suitUneFete || (!sien && faits.contains(jour)))
            continue;
        if (estSansHeures(prevues, jour)) {
            if (!decoupee)
                decoupee = aUneAnneeDecoupee(contexte, debut);
            if (*decoupee)
                continue;
        }
        // Whose week works on public holidays takes one off like any other day, his days off too.
        count += !estReposHebdomadaire(prevues, jours, embauche, jour, dejaPaye) &&
                 (!jours[jour].ferie || travaille || prevues.jourModele(jour).travaille);
    }
    return count;
}

// The eve of his return, or of the stoppage that starts before it: ill, he is on leave no more.
DayNumber dernierJourDuConge(ContexteEvaluation& contexte, const F_GHRSAL& conge)
{
    DonneesDePaie& donnees = *contexte.donnees;
    const DayNumber lendemain = addDays(conge.EV_PeriodeFin, 1);
    const DayNumber reprise = jourDeReprise(contexte, conge);
    DayNumber fin = addDays(reprise, -1);
    // That of a former stay ends with it.
    if (conge.EV_PeriodeFin < contexte.fiche->FP_Societe_.DateDEmbauche) {
        for (const TPresenceSociete& sejour :
             presencesDe(*contexte.fiche, {conge.EV_PeriodeFin, conge.EV_PeriodeFin}))
            fin = std::min(fin, sejour.DateDepart.get());
    }
    if (fin < lendemain)
        return fin;
    std::vector<F_GHRSAL> arrets = evenementsDeLaPeriode(
        donnees.file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie, {lendemain, reprise});
    std::erase_if(arrets, [&](const F_GHRSAL& e) {
        const F_GHR* nature = donnees.nature(e.NE_CodeNature);
        return isCancelled(e) || !nature || nature->NE_ArretsDeTravail == 0;
    });
    for (const F_GHRSAL& arret : arrets) {
        // Only a day with hours tells whether they were given back.
        const DayNumber debut = std::max(arret.EV_PeriodeDebut.get(), lendemain);
        if (debut <= fin && !estRendu(contexte, arrets, arret.NE_CodeNature, reprise))
            fin = addDays(debut, -1);
    }
    return fin;
}

int joursOuvrables(ContexteEvaluation& contexte, const F_GHRSAL& conge, DayNumber debut,
                   bool dejaPaye)
{
    const DayNumber fin = conge.EV_ApresMidi || conge.EV_Matin
                              ? conge.EV_PeriodeFin.get()
                              : dernierJourDuConge(contexte, conge);
    return joursOuvrables(contexte, conge, {debut, fin}, dejaPaye);
}

// What goes on after an earlier payslip starts where that one stopped counting: on the eve of the
// day on which he would have come back by the week that he had then, or on its own last day when
// the leave started at noon.
DayNumber premierJourDuConge(ContexteEvaluation& contexte, const F_GHRSAL& conge,
                             const PartiesDAbsence& avant)
{
    const DayNumber travaille = prochainJourTravaille(contexte, conge.EV_PeriodeDebut);
    if (avant.empty() || !isValued(avant.back()))
        return travaille;
    if (avant.back().EV_ApresMidi)
        return conge.EV_PeriodeDebut;
    const F_GHRSAL& paye = avant.back();
    const DayNumber debutPaye =
        premierJourDuConge(contexte, paye, {avant.begin(), std::prev(avant.end())});
    if (joursOuvrables(contexte, paye, debutPaye, true) == paye.EV_Valeur)
        return travaille;
    double pris = avant.front().EV_ApresMidi / 2.0;
    for (const F_GHRSAL& partie : avant)
        pris += partie.EV_Valeur;
    pris -= joursOuvrables(
        contexte, conge, {avant.front().EV_PeriodeDebut, addDays(conge.EV_PeriodeDebut, -1)}, true);
    DayNumber debut = conge.EV_PeriodeDebut;
    const DayNumber last = addDays(debut, LongestRest);
    for (; pris > 0 && debut <= last; debut = addDays(debut, 1))
        pris -= joursOuvrables(contexte, conge, {debut, debut}, true);
    return debut;
}

// Another planning was told since a payslip paid the start of that leave: what goes on has the rest
// of the days that all of it has by now.
std::optional<int> resteDuCongeReplanifie(ContexteEvaluation& contexte, const F_GHRSAL& conge,
                                          const PartiesDAbsence& avant)
{
    if (avant.empty() || contexte.commeConnuAlors)
        return std::nullopt;
    const DayNumber depuis = joursReplanifies(contexte).debut, dernier = avant.back().EV_PeriodeFin;
    const auto isCounted = [](const F_GHRSAL& e) { return isValued(e) && e.CT_Nombre.isCode(); };
    const bool isPlannedSince = depuis != 0
                                    ? depuis <= dernier
                                    : dernier == contexte.fiche->FP_Salaire_.DateDeCloture &&
                                          aUneSemaineDiteApresLaCloture(contexte);
    if (!isPlannedSince || !std::ranges::all_of(avant, isCounted))
        return std::nullopt;
    double payes = avant.front().EV_ApresMidi / 2.0;
    for (const F_GHRSAL& partie : avant)
        payes += partie.EV_Valeur;
    const DayNumber debut = premierJourDuConge(contexte, avant.front(), {});
    return std::max(0, joursOuvrables(contexte, conge, debut, false) - qRound(payes));
}

} // namespace

int joursOuvrablesDuConge(ContexteEvaluation& contexte, const F_GHRSAL& dit)
{
    const PartiesDAbsence avant = partiesDAvant(contexte, dit);
    F_GHRSAL conge = dit;
    // A closure is told for all, and may have begun before his contract.
    const DayNumber embauche = contexte.fiche->FP_Societe_.DateDEmbauche;
    const DayNumber veille = std::min(dit.EV_PeriodeFin.get(), addDays(embauche, -1));
    if (dit.EV_PeriodeDebut < embauche &&
        presencesDe(*contexte.fiche, {dit.EV_PeriodeDebut, veille}).empty()) {
        if (dit.EV_PeriodeFin < embauche)
            return 0;
        conge.EV_PeriodeDebut = embauche;
        conge.EV_ApresMidi = 0;
    }
    if (const std::optional<int> reste = resteDuCongeReplanifie(contexte, conge, avant))
        return *reste;
    return joursOuvrables(contexte, conge, premierJourDuConge(contexte, conge, avant),
                          !avant.empty());
}

std::array<int, 6> horairesDuJour(const THorairesJour& h)
{
    return {h.Debut, h.DebutTrav, h.DebutDej, h.FinDej, h.FinTrav, h.Fin};
}

bool aUnePause(const THorairesJour& h)
{
    const bool isNight = h.FinTrav < h.DebutTrav;
    return isNight ? h.DebutDej != h.FinDej : h.DebutDej != 0 && h.FinDej != 0;
}

int minutesTravaillees(const THorairesJour& h)
{
    const auto span = [](int from, int to) { return to - from + (to < from ? MinutesInADay : 0); };
    if (!aUnePause(h))
        return span(h.DebutTrav, h.FinTrav);
    return span(h.DebutTrav, h.DebutDej) + span(h.FinDej, h.FinTrav);
}

int CALCCST_CompteJours(ContexteEvaluation& contexte, FonctionDate fonction, Periode periode)
{
    const TableJours jours = tableFor(contexte, fonction, periode);
    int count = 0;
    for (int offset = 0; offset <= daysBetween(periode.debut, periode.fin); ++offset)
        count += isCounted(fonction, jours.GHR_DonneCodeJour(addDays(periode.debut, offset)));
    return count;
}

DayNumber CALCCST_AjouteJours(ContexteEvaluation& contexte, FonctionDate fonction, DayNumber depart,
                              int nombre)
{
    const int step = nombre < 0 ? -1 : 1;
    const int reach = std::min(7 * std::abs(nombre), FurthestCount);
    const DayNumber bound = addDays(depart, step * reach);
    if (bound == 0)
        return 0;
    const TableJours jours =
        tableFor(contexte, fonction, step > 0 ? Periode{depart, bound} : Periode{bound, depart});

    int walked = 0;
    for (int counted = 0; counted < std::abs(nombre) && walked <= reach; ++walked)
        counted += isCounted(fonction, jours.GHR_DonneCodeJour(addDays(depart, step * walked)));
    return addDays(depart, step * walked);
}

double CALCCST_CompteHeures(ContexteEvaluation& contexte, FonctionDate fonction, Periode periode)
{
    const TableJours jours = tableFor(contexte, fonction, periode);
    std::map<int, F_PARFOR_GHR_PSEM> modeles;
    int minutes = 0;
    for (int offset = 0; offset <= daysBetween(periode.debut, periode.fin); ++offset) {
        const DayNumber jour = addDays(periode.debut, offset);
        const std::optional<int> numero = jours[jour].modeleDeLaLigne;
        if (!numero || (fonction == FonctionDate::HeuresTravaillees &&
                        isDayOff(jours.GHR_DonneCodeJour(jour))))
            continue;
        if (!modeles.contains(*numero))
            Get_PARFOR(*numero, modeles[*numero]);
        minutes += minutesTravaillees(modeles[*numero].GS_.P_.JoursH_[JourDeLaSemaine(jour)]);
    }
    return minutes / 60.0;
}

} // namespace ravo

#include "core/payroll/events/day_table.h"

#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/helpers/date_texts.h"
#include "core/datamodel/records/F_EVTPOS.h"
#include "core/datamodel/records/F_GHRTAB.h"
#include "core/datamodel/records/F_PARFOR_GHR_TCOEF.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/events/absence_prices.h"
#include "core/payroll/events/company_calendar.h"
#include "core/payroll/events/days_given_back.h"
#include "core/payroll/events/event_records.h"
#include "core/payroll/events/event_split.h"
#include "core/payroll/events/fund_leave.h"
#include "core/payroll/events/planned_hours.h"
#include "core/runtime/calendar.h"

#include <QScopedValueRollback>

#include <algorithm>

namespace ravo {

namespace {

constexpr int MinutesInADay = 1440;
constexpr int LongestRest = 31;     // in days
constexpr int FurthestCount = 3650; // in days
constexpr int Bands = 6;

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

// The weights of a day's bands: before its start, then between each of its six times and the next.
std::array<Operand, Bands + 1> weightsOf(const F_PARFOR_GHR_TCOEF& table, const TableJours& jours,
                                         DayNumber jour)
{
    const auto rowOf = [&](DayNumber day) {
        const int etat = jours.GHR_DonneCodeJour(day);
        const TPonderationJour& p =
            table.GP_.Coef_.Jours_TH_[isDayOff(etat) ? Vendredi + etat : JourDeLaSemaine(day)];
        return std::array{p.FJ_DJ, p.DJ_DT, p.DT_DD, p.DD_FD, p.FD_FT, p.FT_FJ, p.FJ_DJ};
    };
    auto weights = rowOf(jour);

    // A day off spreads over the first bands of the next day and the last ones of the day before.
    const int after = std::min<int>(parametresTemps().LendemainFete, Bands + 1);
    if (const DayNumber before = addDays(jour, -1); isDayOff(jours.GHR_DonneCodeJour(before)))
        std::copy_n(rowOf(before).begin(), after, weights.begin());
    const int eve = parametresTemps().VeilleFete;
    if (const DayNumber next = addDays(jour, 1);
        eve >= 1 && eve <= Bands && isDayOff(jours.GHR_DonneCodeJour(next))) {
        const auto row = rowOf(next);
        std::copy(row.begin() + eve, row.end(), weights.begin() + eve);
    }
    return weights;
}

int orMidnight(int time)
{
    return time <= 0 ? MinutesInADay : time;
}

// Where the bands of a day end. Work after midnight belongs to the day on which it started, and the
// day has started when work has, whatever was typed for it.
std::array<int, Bands> limitsOfBands(const THorairesJour& h)
{
    std::array<int, Bands> limits = horairesDuJour(h);
    std::ranges::transform(limits, limits.begin(), orMidnight);
    if (minutesTravaillees(h) == 0)
        return limits;
    const auto following = [](int time, int previous) {
        return time < previous ? time + MinutesInADay : time;
    };
    const bool hasBreak = h.DebutDej != 0 && h.FinDej != 0;
    auto& [debut, debutTrav, debutDej, finDej, finTrav, fin] = limits;
    debutTrav = h.DebutTrav;
    debut = std::min(debut, debutTrav);
    debutDej = following(hasBreak ? h.DebutDej : h.FinTrav, debutTrav);
    finDej = hasBreak ? following(h.FinDej, debutDej) : debutDej;
    finTrav = following(h.FinTrav, finDej);
    fin = std::max(fin, finTrav);
    return limits;
}

// Where its two halves part: at the break, or in the middle of the work when there is none.
int noonOf(const std::array<int, Bands>& limits)
{
    const auto& [debut, debutTrav, debutDej, finDej, finTrav, fin] = limits;
    return debutDej < finTrav ? debutDej : (debutTrav + finTrav) / 2;
}

// Without times, a day has the hours that are planned for it, which need not be those of its model,
// or half a day its part of them. A public holiday inside an absence is not paid either: the
// weights say what it counts for. What comes after a departure is cut off elsewhere: it is still
// needed to share a number.
double CALCCST_HeuresJour(ContexteEvaluation& contexte, const F_PARFOR_GHR_TCOEF& table,
                          const TableJours& jours, const HeuresPrevues& prevues,
                          const F_GHRSAL& evenement, DayNumber jour)
{
    const bool isFirst = jour == evenement.EV_PeriodeDebut;
    const bool isLast = jour == evenement.EV_PeriodeFin;
    const bool fromNoon = isFirst && evenement.EV_ApresMidi;
    const bool untilNoon = isLast && evenement.EV_Matin;
    int start = isFirst ? evenement.EV_HeureDebut.get() : 0;
    int last = isLast ? std::min(orMidnight(evenement.EV_HeureFin), MinutesInADay) : MinutesInADay;
    const bool whole = start == 0 && last == MinutesInADay;
    const bool hired =
        jour >= contexte.fiche->FP_Societe_.DateDEmbauche || prevues.dansUnAncienSejour(jour);
    const double planned = hired ? prevues(jour, HeuresPrevues::CommeLesAutresJours) : 0;
    F_PARFOR_GHR_PSEM modele;
    if ((whole && planned == 0) || !Get_PARFOR(prevues.jourModele(jour).modele, modele))
        return 0;
    const THorairesJour& horaires = modele.GS_.P_.JoursH_[JourDeLaSemaine(jour)];
    const int worked = minutesTravaillees(horaires);
    if (whole && worked == 0)
        return planned * (1 - (fromNoon + untilNoon) / 2.0);
    const std::array<int, Bands> limits = limitsOfBands(horaires);
    if (whole)
        last = std::max(last, limits.back());
    if (fromNoon)
        start = std::max(start, noonOf(limits));
    if (untilNoon)
        last = std::min(last, noonOf(limits));
    const auto weights = weightsOf(table, jours, jour);

    double minutes = 0;
    for (int band = 0; band <= Bands; ++band) {
        const int end = band < Bands ? std::min(limits[band], last) : last;
        if (end <= start)
            continue;
        minutes += (end - start) * CALCCST_CalculUneConstante(contexte, weights[band]);
        start = end;
    }
    // The times of the model are not his when only his contract says how long he works.
    const F_GHR* nature = contexte.donnees->nature(evenement.NE_CodeNature);
    const bool limited =
        nature && nature->NE_TypeNombre == TypeNature::Absences && prevues.selonLeContrat(jour);
    if (whole || (limited && worked != 0 && minutes >= worked))
        return minutes * planned / worked;
    return limited ? std::min(minutes / 60, planned) : minutes / 60;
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
    return chomes == Chomes || (chomes == ChomesAUneDate && jour.aSaDate);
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
    const DayNumber last = addDays(jour, LongestRest);
    const HeuresPrevues prevues(contexte, {jour, last});
    for (DayNumber each = jour; each != 0 && each <= last; each = addDays(each, 1)) {
        if (prevues(each, HeuresPrevues::MemeFermee) > 0)
            return each;
    }
    // Nothing says when he works: as his company does.
    return addDays(CALCCST_AjouteJours(contexte, FonctionDate::PlusJoursOuvres, jour, 1), -1);
}

DayNumber jourDeReprise(ContexteEvaluation& contexte, const F_GHRSAL& absence)
{
    // A fixed-term contract ends on its term, until something else is known.
    const F_RENSSAL& fiche = *contexte.fiche;
    const DayNumber depart = fiche.FP_Societe_.DateDepart != 0 ? fiche.FP_Societe_.DateDepart
                                                               : fiche.FP_Contrat_.DateFint;
    const DayNumber reprise = prochainJourTravaille(contexte, addDays(absence.EV_PeriodeFin, 1));
    return depart != 0 && absence.EV_PeriodeFin <= depart ? std::min(reprise, addDays(depart, 1))
                                                          : reprise;
}

namespace {

// Sunday, by the company's calendar. Who works on that of a week rests on another day off of it:
// the last one that is no public holiday. A new planning doesn't move that of a week whose leave
// was paid before it, and the days before his contract are as its own.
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
        return jours[jour].etatHabituel == JourFerie && jours[jour].etat != JourOuvre;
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

// `dejaPaye`: an earlier payslip has paid some of that leave.
int joursOuvrables(ContexteEvaluation& contexte, Periode periode, bool dejaPaye)
{
    const auto [debut, fin] = periode;
    if (fin < debut)
        return 0;
    const DayNumber veille = addDays(debut, -1);
    const Periode semaines{DonneLundiDeLaSemaine(veille), DonneDimancheDeLaSemaine(fin)};
    const TableJours jours = tableFor(contexte, FonctionDate::HeuresTheoriques, semaines);
    const HeuresPrevues prevues(contexte, semaines);
    const DayNumber embauche = contexte.fiche->FP_Societe_.DateDEmbauche;
    std::optional<bool> decoupee; // hardly anybody has a week without hours
    bool veilleSienne = prevues(veille, HeuresPrevues::CommeLesAutresJours) > 0;
    bool suitUneFete = false;
    int count = 0;
    for (int rang = debut; rang <= fin; ++rang) {
        const auto jour = DayNumber(rang);
        // Days off belong to the days of work before them. A holiday alone there takes them from
        // the leave, as work would: the week after it, of who works on Saturdays only.
        const bool travaille = prevues(jour, HeuresPrevues::MemeFermee) > 0;
        const bool sien = travaille || prevues(jour, HeuresPrevues::CommeLesAutresJours) > 0;
        suitUneFete = !travaille && (suitUneFete || (sien && !veilleSienne));
        veilleSienne = sien;
        if (suitUneFete)
            continue;
        if (estSansHeures(prevues, jour)) {
            if (!decoupee)
                decoupee = aUneAnneeDecoupee(contexte, debut);
            if (*decoupee)
                continue;
        }
        // Who works on a public holiday takes it off like any other day.
        count += !estReposHebdomadaire(prevues, jours, embauche, jour, dejaPaye) &&
                 (!jours[jour].ferie || travaille);
    }
    return count;
}

int joursOuvrables(ContexteEvaluation& contexte, const F_GHRSAL& conge, DayNumber debut,
                   bool dejaPaye)
{
    const DayNumber fin = conge.EV_ApresMidi || conge.EV_Matin
                              ? conge.EV_PeriodeFin.get()
                              : addDays(jourDeReprise(contexte, conge), -1);
    return joursOuvrables(contexte, {debut, fin}, dejaPaye);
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
        contexte, {avant.front().EV_PeriodeDebut, addDays(conge.EV_PeriodeDebut, -1)}, true);
    DayNumber debut = conge.EV_PeriodeDebut;
    const DayNumber last = addDays(debut, LongestRest);
    for (; pris > 0 && debut <= last; debut = addDays(debut, 1))
        pris -= joursOuvrables(contexte, {debut, debut}, true);
    return debut;
}

} // namespace

int joursOuvrablesDuConge(ContexteEvaluation& contexte, const F_GHRSAL& conge)
{
    const PartiesDAbsence avant = partiesDAvant(contexte, conge);
    return joursOuvrables(contexte, conge, premierJourDuConge(contexte, conge, avant),
                          !avant.empty());
}

std::array<int, 6> horairesDuJour(const THorairesJour& h)
{
    return {h.Debut, h.DebutTrav, h.DebutDej, h.FinDej, h.FinTrav, h.Fin};
}

int minutesTravaillees(const THorairesJour& h)
{
    const auto span = [](int from, int to) { return to - from + (to < from ? MinutesInADay : 0); };
    if (h.DebutDej == 0 || h.FinDej == 0)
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

double CALCCST_HeuresEvenement(ContexteEvaluation& contexte, int ponderation)
{
    const F_GHRSAL* evenement = contexte.evenements.evenement;
    F_PARFOR_GHR_TCOEF table;
    if (!evenement || !Get_PARFOR(ponderation, table))
        return 0;
    const DayNumber debut = evenement->EV_PeriodeDebut;
    const int lastDay = daysBetween(debut, evenement->EV_PeriodeFin);
    const TableJours jours = tableFor(contexte, FonctionDate::HeuresPonderees,
                                      {addDays(debut, -1), addDays(debut, lastDay + 1)});
    const HeuresPrevues prevues(contexte, {debut, evenement->EV_PeriodeFin});
    double hours = 0, ofMonth = 0;
    DayNumber first = debut;
    for (int day = 0; day <= lastDay; ++day) {
        const DayNumber jour = addDays(debut, day);
        ofMonth += CALCCST_HeuresJour(contexte, table, jours, prevues, *evenement, jour);
        if (day != lastDay && jour != DonneFinDeMois(jour))
            continue;
        hours += ofMonth != 0 ? ofMonth : heuresSansPlanning(contexte, {first, jour});
        first = addDays(jour, 1);
        ofMonth = 0;
    }
    return hours;
}

double heuresDeSesJours(ContexteEvaluation& contexte)
{
    if (!contexte.evenements.evenement)
        return 0;
    F_GHRSAL entier = *contexte.evenements.evenement;
    entier.EV_HeureDebut = entier.EV_HeureFin = 0;
    entier.EV_ApresMidi = entier.EV_Matin = 0;
    const F_GHR* nature = contexte.donnees->nature(entier.NE_CodeNature);
    if (nature && estPayeParLaCaisse(*contexte.donnees, *nature))
        return heuresDuConge(contexte, entier);
    constexpr int unweighted = 0;
    const QScopedValueRollback seen(contexte.evenements.evenement, &std::as_const(entier));
    return CALCCST_HeuresEvenement(contexte, unweighted);
}

} // namespace ravo

#include "core/payroll/events/weighted_hours.h"

#include "core/datamodel/records/F_PARFOR_GHR_TCOEF.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/datamodel/tables/categories.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/predefined_value.h"
#include "core/payroll/constants/whole_minutes.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/events/absence_prices.h"
#include "core/payroll/events/clocked_hours.h"
#include "core/payroll/events/corrected_months.h"
#include "core/payroll/events/counted_absence.h"
#include "core/payroll/events/dated_extra_hours.h"
#include "core/payroll/events/day_bands.h"
#include "core/payroll/events/fund_leave.h"
#include "core/payroll/events/late_hours.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/shift_times.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/payroll/events/worked_while_away.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/time_units.h"

#include <QScopedValueRollback>

#include <algorithm>
#include <numeric>
#include <vector>

namespace ravo {
namespace {

constexpr int HourDecimals = 2, unweighted = 0;

// --- The weights

// A weekday is one whatever the company's calendar says of it each week: the row of public holidays
// and that of closed days are for dates.
int ligneDe(const TableJours& jours, DayNumber jour)
{
    const JourCalendrier calendrier = jours[jour];
    const int etat = calendrier.ferie ? JourFerie : calendrier.etat.value_or(JourOuvre);
    return calendrier.aSaDate && etat != JourOuvre ? Vendredi + etat : JourDeLaSemaine(jour);
}

class Ponderation {
public:
    // Whether a day off spreads over the end of its eve and the start of its morrow, as the
    // company's parameters say of the events that are entered.
    enum Fetes { DansLeurJour, Etalees };

    Ponderation(ContexteEvaluation& contexte, const F_PARFOR_GHR_TCOEF& table, Periode jours,
                Fetes fetes)
        : contexte_(contexte), lignes_(table.GP_.Coef_.Jours_TH_), fetes_(fetes),
          jours_(CALCCST_ConstruitTableJours(contexte.donnees->file<F_GHRCAL>(),
                                             {addDays(jours.debut, -1), addDays(jours.fin, 2)},
                                             contexte.fiche->SA_No_Salarie))
    {
    }

    double operator()(DayNumber jour, Bande bande) const
    {
        return de(ligneDe(jours_, jourDe(jour, bande)), jour, bande);
    }

    // As if it were no public holiday.
    double sansFete(DayNumber jour, Bande bande) const
    {
        return de(JourDeLaSemaine(jour), jour, bande);
    }

private:
    double de(int ligne, DayNumber jour, Bande bande) const
    {
        const TPonderationJour& p = lignes_[ligne];
        const std::array poids{p.FJ_DJ, p.DJ_DT, p.DT_DD, p.DD_FD, p.FD_FT, p.FT_FJ, p.FJ_DJ};
        if (!poids[bande].isCode())
            return poids[bande].value();
        // It may depend on that day, whose bands follow each other.
        if (evalue_.jour == jour && evalue_.poids == poids[bande])
            return evalue_.valeur;
        F_GHRSAL ceJour;
        ceJour.EV_PeriodeDebut = ceJour.EV_PeriodeFin = jour;
        const QScopedValueRollback seen(contexte_.evenements.evenement,
                                        contexte_.evenements.evenement
                                            ? contexte_.evenements.evenement
                                            : &std::as_const(ceJour));
        const QScopedValueRollback ofOtherDays(contexte_.evaluees, {});
        evalue_ = {jour, poids[bande], CALCCST_CalculUneConstante(contexte_, poids[bande])};
        return evalue_.valeur;
    }

    bool estChome(DayNumber jour) const { return ligneDe(jours_, jour) > Vendredi; }

    // Whose weight that band of the day has.
    DayNumber jourDe(DayNumber jour, Bande bande) const
    {
        if (fetes_ == DansLeurJour)
            return jour;
        const int eve = parametresTemps().VeilleFete, after = parametresTemps().LendemainFete;
        if (const DayNumber next = addDays(jour, 1);
            eve >= AvantLArrivee && eve <= Nuit && bande >= eve && estChome(next))
            return next;
        const DayNumber before = addDays(jour, -1);
        return bande < after && estChome(before) ? before : jour;
    }

    ContexteEvaluation& contexte_;
    const decltype(F_PARFOR_GHR_TCOEF::GP_.Coef_.Jours_TH_)& lignes_;
    const Fetes fetes_;
    const TableJours jours_;

    struct Evalue {
        DayNumber jour = 0;
        Operand poids = {};
        double valeur = 0;
    };
    mutable Evalue evalue_;
};

// --- The hours of an event

bool isAbsence(const ContexteEvaluation& contexte, const F_GHRSAL& evenement)
{
    const F_GHR* nature = contexte.donnees->nature(evenement.NE_CodeNature);
    return nature && nature->NE_TypeNombre == TypeNature::Absences;
}

// Without times, a day has the hours that are planned for it, which need not be those of its model,
// or half a day its part of them. A public holiday inside an absence is not paid either: the
// weights say what it counts for. What comes after a departure is cut off elsewhere: it is still
// needed to share a number.
double CALCCST_HeuresJour(ContexteEvaluation& contexte, const Ponderation& ponderation,
                          const HeuresPrevues& prevues, const F_GHRSAL& evenement, DayNumber jour,
                          bool heuresDeTravail)
{
    const bool isFirst = jour == evenement.EV_PeriodeDebut;
    const bool isLast = jour == evenement.EV_PeriodeFin;
    const bool fromNoon = isFirst && evenement.EV_ApresMidi;
    const bool untilNoon = isLast && evenement.EV_Matin;
    int start = isFirst ? evenement.EV_HeureDebut.get() : 0;
    int last = isLast ? std::min(orMidnight(evenement.EV_HeureFin), MinutesInADay) : MinutesInADay;
    if (isFirst && isLast && last <= start)
        last += MinutesInADay;
    const bool whole = start == 0 && last == MinutesInADay;
    const bool hired =
        jour >= contexte.fiche->FP_Societe_.DateDEmbauche || prevues.dansUnAncienSejour(jour);
    const double planned =
        hired ? heuresDuPrix(prevues(jour, HeuresPrevues::CommeLesAutresJours)) : 0;
    F_PARFOR_GHR_PSEM modele;
    if ((whole && planned == 0) || !Get_PARFOR(prevues.jourModele(jour).modele, modele))
        return 0;
    const THorairesJour& horaires = modele.GS_.P_.JoursH_[JourDeLaSemaine(jour)];
    const int worked = minutesTravaillees(horaires);
    if (whole && worked == 0)
        return planned * (1 - (fromNoon + untilNoon) / 2.0);
    const Journee journee =
        heuresDeTravail ? Journee::deTravail(horaires) : Journee::dAbsence(horaires);
    const TravailDuJour travail = travailDe(horaires);
    if (whole && heuresDeTravail)
        std::tie(start, last) = std::pair(travail.debut, travail.fin);
    else if (whole)
        last = std::max(last, journee.fin());
    if (fromNoon)
        start = std::max(start, midiDe(travail));
    if (untilNoon)
        last = std::min(last, midiDe(travail));

    // An absence belongs to the day on which its work starts.
    const double minutes =
        minutesPesees(journee, start, std::max(start, last), [&](int minute, Bande bande) {
            return ponderation(heuresDeTravail ? addDays(jour, minute / MinutesInADay) : jour,
                               bande);
        });
    // The times of the model are not his when only his contract says how long he works.
    const bool limited = isAbsence(contexte, evenement) && prevues.selonLeContrat(jour);
    if (whole || (limited && worked != 0 && minutes >= worked))
        return minutes * planned / worked;
    return limited ? std::min(minutes / 60, planned) : minutes / 60;
}

// --- The hours worked

// An extra day has the times of the day before it that has some, in the same week.
THorairesJour horairesDe(const HeuresPrevues::JourModele& modele, DayNumber jour)
{
    F_PARFOR_GHR_PSEM semaine;
    if (minutesTravaillees(modele.horaires) != 0 || !Get_PARFOR(modele.modele, semaine))
        return modele.horaires;
    const auto& jours = semaine.GS_.P_.JoursH_;
    for (int avant = 1; avant < int(jours.size()); ++avant) {
        const THorairesJour& autre = jours[JourDeLaSemaine(addDays(jour, -avant))];
        if (minutesTravaillees(autre) != 0)
            return autre;
    }
    return modele.horaires;
}

// A model may count more hours than its times hold, as those of a night in the house: nobody knows
// when they are.
double partAUneHeureConnue(const HeuresPrevues::JourModele& modele)
{
    const double prevues = modele.pleinTemps != 0 ? modele.pleinTemps : modele.heures.HTrav.get();
    const double connues = minutesTravaillees(modele.horaires) / 60.0;
    return connues > 0 && prevues > connues ? connues / prevues : 1;
}

// The hour more that the clocks give in October, when his hours have it. A break may end, or begin,
// within it.
double heureComptee(ContexteEvaluation& contexte, const Poste& poste, const TravailDuJour& prevu)
{
    constexpr int anHour = 60;
    const int minutesPrevues = minutesDeTravail(prevu, prevu.debut, prevu.fin);
    const auto deLaNuit = [&](int debut, int fin) {
        return heureDeLHiver(*contexte.donnees, *contexte.fiche, poste.jour, debut - anHour,
                             fin + anHour);
    };
    if (poste.fin == poste.debut) // a total, of the night that was planned
        return poste.heures * anHour < minutesPrevues + anHour - 1
                   ? 0
                   : deLaNuit(prevu.debut, prevu.fin);
    return poste.pointees * anHour <= poste.fin - poste.debut ? 0
                                                              : deLaNuit(poste.debut, poste.fin);
}

bool aSesHoraires(const Poste& poste)
{
    return (poste.debut != 0 || poste.fin != 0) && !poste.commePrevu;
}

// Those of a day whose times nobody told are one.
std::vector<Poste> unSeulSansHoraires(std::vector<Poste> postes)
{
    std::map<DayNumber, std::size_t> premiers;
    for (std::size_t rang = 0; rang < postes.size(); ++rang) {
        if (aSesHoraires(postes[rang]))
            continue;
        const auto [premier, estLePremier] = premiers.emplace(postes[rang].jour, rang);
        if (!estLePremier)
            postes[premier->second].heures += std::exchange(postes[rang].heures, 0);
    }
    std::erase_if(postes, [](const Poste& poste) { return poste.heures == 0; });
    return postes;
}

struct Tranche {
    int debut, fin;
};

// When he worked that many minutes whose times nobody told: from the planned start on, but for
// other hours and absences whose times are known. Who has fewer than planned left earlier, who has
// more stayed longer.
std::vector<Tranche> tranchesSupposees(const std::vector<Poste>& postes, const Poste& poste,
                                       const TravailDuJour& prevu, int minutes)
{
    std::vector<Tranche> connues;
    if (poste.absentA > poste.absentDe)
        connues.push_back({poste.absentDe, poste.absentA});
    for (const Poste& autre : postes) {
        if (autre.jour == poste.jour && aSesHoraires(autre))
            connues.push_back({autre.debut, autre.fin});
    }
    std::ranges::sort(connues, {}, &Tranche::debut);
    connues.push_back({3 * MinutesInADay, 3 * MinutesInADay});
    std::vector<Tranche> tranches;
    int debut = prevu.debut;
    for (const Tranche& connue : connues) {
        const int fin = std::min(finDuTravail(prevu, debut, minutes), connue.debut);
        if (minutes > 0 && fin > debut) {
            tranches.push_back({debut, fin});
            minutes -= minutesDeTravail(prevu, debut, fin);
        }
        debut = std::max(debut, connue.fin);
    }
    return tranches;
}

// The times of a post, and of its hours among them.
struct HorairesDuPoste {
    TravailDuJour travail;
    std::vector<Tranche> tranches;
};

HorairesDuPoste horairesDuPoste(const std::vector<Poste>& postes, const Poste& poste,
                                const TravailDuJour& prevu, double heures)
{
    TravailDuJour travail = aSesHoraires(poste) ? travailDuPoste(poste, prevu) : prevu;
    const int prevues = minutesDeTravail(prevu, prevu.debut, prevu.fin);
    const int faites = qRound(heures * 60);
    if (aSesHoraires(poste) || prevues == 0 || faites <= 0 || faites == prevues)
        return {travail, {{travail.debut, travail.fin}}};
    const std::vector<Tranche> tranches = tranchesSupposees(postes, poste, prevu, faites);
    travail.fin = std::max(travail.fin, tranches.back().fin);
    return {travail, tranches};
}

// `poids` says what an hour of a day counts for, by the band of that day.
template <typename Poids>
double heuresPesees(ContexteEvaluation& contexte, const std::vector<Poste>& tous, Periode jours,
                    const Poids& poids)
{
    const HeuresPrevues prevues(contexte, jours);
    const std::vector<Poste> postes = unSeulSansHoraires(tous);
    double heures = 0;
    for (const Poste& poste : postes) {
        const HeuresPrevues::JourModele modele = prevues.jourModele(poste.jour);
        const TravailDuJour prevu = travailDe(horairesDe(modele, poste.jour));
        const double deLHiver = heureComptee(contexte, poste, prevu);
        const double siennes =
            (poste.heures - deLHiver) * (aSesHoraires(poste) ? 1 : partAUneHeureConnue(modele));
        const auto [travail, tranches] = horairesDuPoste(postes, poste, prevu, siennes);
        // His clock may tell when he comes: the night stays that of his weekly model.
        const THorairesJour nuits =
            horairesDe({modele.modele, prevues.horairesDuModele(poste.jour)}, poste.jour);
        const Journee journee = Journee::deTravail(nuits, travail);
        const auto ofMinute = [&](int minute, Bande bande) {
            return poids(addDays(poste.jour, minute / MinutesInADay), bande);
        };
        if (deLHiver != 0) {
            const int minute = (JourDeLaSemaine(poste.jour) == Dimanche ? 0 : MinutesInADay) + 120;
            heures += deLHiver * ofMinute(minute, journee(minute));
        }
        double pesees = 0;
        int minutes = 0;
        for (const Tranche& tranche : tranches) {
            pesees += minutesPesees(journee, tranche.debut, tranche.fin, ofMinute);
            minutes += minutesDeTravail(travail, tranche.debut, tranche.fin);
        }
        heures += siennes * (minutes == 0 ? ofMinute(0, Matin) : pesees / minutes);
    }
    return heures;
}

} // namespace

double heuresPesees(ContexteEvaluation& contexte, int table, Periode jours, PostesConnus connus)
{
    const auto planning = planningConnu(contexte, connus);
    F_PARFOR_GHR_TCOEF fiche;
    std::vector<Poste> postes = postesTravailles(contexte, jours, connus);
    std::ranges::copy(postesPayesChezLui(contexte, jours, postes, connus),
                      std::back_inserter(postes));
    const std::vector<Poste> feries = feriesChomes(contexte, jours, connus);
    if ((postes.empty() && feries.empty()) || !Get_PARFOR(table, fiche))
        return 0;
    const Ponderation poids(contexte, fiche, jours, Ponderation::DansLeurJour);
    return heuresPesees(contexte, postes, jours, poids) +
           heuresPesees(contexte, feries, jours,
                        [&](DayNumber jour, Bande bande) { return poids.sansFete(jour, bande); });
}

namespace {

// `sansLesFaites`: an absence leaves the hours that he worked on its days.
double heuresDeLEvenement(ContexteEvaluation& contexte, int ponderation, bool sansLesFaites,
                          bool sansFetes = false)
{
    const F_GHRSAL* evenement = contexte.evenements.evenement;
    F_PARFOR_GHR_TCOEF table;
    if (!evenement || !Get_PARFOR(ponderation, table))
        return 0;
    const F_GHR* nature = contexte.donnees->nature(evenement->NE_CodeNature);
    sansLesFaites &=
        ponderation == unweighted && nature && laisseLesHeuresFaites(*contexte.donnees, *nature);
    const Periode jours{evenement->EV_PeriodeDebut, evenement->EV_PeriodeFin};
    const Ponderation poids(contexte, table, jours, Ponderation::Etalees);
    const HeuresPrevues prevues(contexte, jours);
    const bool heuresDeTravail = ponderation != unweighted && !isAbsence(contexte, *evenement);
    sansFetes |= estChomee(*contexte.donnees, *evenement);
    double hours = 0, ofMonth = 0, worked = 0;
    DayNumber first = jours.debut;
    for (const DayNumber jour : joursDe(jours)) {
        if (!sansFetes || !prevues.estFerieChome(jour)) {
            const double duJour =
                CALCCST_HeuresJour(contexte, poids, prevues, *evenement, jour, heuresDeTravail);
            ofMonth += duJour;
            worked += sansLesFaites ? heuresFaitesSur(contexte, jour, duJour) : 0;
        }
        if (jour != jours.fin && jour != DonneFinDeMois(jour))
            continue;
        hours += ofMonth != 0 ? ofMonth - worked : heuresSansPlanning(contexte, {first, jour});
        first = addDays(jour, 1);
        ofMonth = worked = 0;
    }
    return hours;
}

} // namespace

double CALCCST_HeuresEvenement(ContexteEvaluation& contexte, int ponderation)
{
    return heuresDeLEvenement(contexte, ponderation, true);
}

double heuresPrevuesDeLEvenement(ContexteEvaluation& contexte)
{
    return heuresDeLEvenement(contexte, unweighted, false);
}

double heuresDeSesJours(ContexteEvaluation& contexte, bool selonLeNombre)
{
    if (!contexte.evenements.evenement)
        return 0;
    F_GHRSAL entier = *contexte.evenements.evenement;
    entier.EV_HeureDebut = entier.EV_HeureFin = 0;
    entier.EV_ApresMidi = entier.EV_Matin = 0;
    const F_GHR* nature = contexte.donnees->nature(entier.NE_CodeNature);
    if (nature && estPayeParLaCaisse(*contexte.donnees, *nature))
        return heuresDuConge(contexte, entier);
    const bool sansFetes =
        selonLeNombre && !entier.CT_Nombre.isCode() && Absence(contexte, entier).laisseLesFetes();
    const QScopedValueRollback seen(contexte.evenements.evenement, &std::as_const(entier));
    return heuresDeLEvenement(contexte, unweighted, false, sansFetes);
}

namespace {

// Nobody tells the absences of whoever has his hours typed: by his planning alone he may seem to
// have worked more Sundays than hours.
double partDesHeuresTapees(ContexteEvaluation& contexte, Periode jours, double pesees)
{
    const F_CUMSAL* total = CSAL_X_Lire_Cum_sal(*contexte.cumuls, Cumul::HeuresPeriode);
    if (contexte.fiche->FP_Salaire_.Type != TypeSalaire::Horaire || !total ||
        !total->VB_.ElementCum.isTyped() || pesees <= total->VB_.ElementCum.value() ||
        std::ranges::any_of(joursDe(jours),
                            [&](DayNumber jour) { return aDesHeuresNotees(contexte, jour); }))
        return 1;
    double prevues = 0;
    for (const Poste& poste : postesTravailles(contexte, jours))
        prevues += poste.heures;
    return std::clamp(total->VB_.ElementCum.value() / prevues, 0.0, 1.0);
}

} // namespace

double heuresPesees(ContexteEvaluation& contexte, int ponderation)
{
    const Periode jours = joursDuBulletin(contexte);
    const double heures = heuresPesees(contexte, ponderation, jours, PostesConnus::Aujourdhui);
    return ArrondiDecimales(HourDecimals, heures * partDesHeuresTapees(contexte, jours, heures));
}

double heuresPeseesEnRetard(ContexteEvaluation& contexte, int ponderation)
{
    const Periode jours = joursApprisTard(contexte);
    if (jours.debut == 0)
        return 0;
    return ArrondiDecimales(
        HourDecimals, heuresPesees(contexte, ponderation, jours, PostesConnus::Aujourdhui) -
                          heuresPesees(contexte, ponderation, jours, PostesConnus::QuandPayes));
}

HeuresParJour heuresPeseesParContrat(ContexteEvaluation& contexte, int ponderation, Jours jours)
{
    HeuresParJour heures;
    const auto add = [&](Periode tous, bool enRetard) {
        for (DayNumber debut = tous.debut; debut != 0 && debut <= tous.fin;) {
            // A month may have had two payslips or two contracts, each with its own price.
            const Periode siens{debut, std::min({tous.fin, DonneFinDeMois(debut),
                                                 contratConvenu(contexte, debut).jours.fin})};
            heures[debut] =
                heuresPesees(contexte, ponderation, siens, PostesConnus::Aujourdhui) -
                (enRetard ? heuresPesees(contexte, ponderation, siens, PostesConnus::QuandPayes)
                          : 0);
            debut = addDays(siens.fin, 1);
        }
    };
    add(joursApprisTard(contexte), true);
    if (jours == Jours::Tous)
        add(joursDuBulletin(contexte), false);
    return heures;
}

double premieresHeuresEnRetard(ContexteEvaluation& contexte, int ponderation)
{
    const auto connues = [&] {
        const QScopedValueRollback planning(contexte.planningPaye, true);
        return ArrondiDecimales(HourDecimals, heuresPesees(contexte, ponderation,
                                                           moisDesLignesDejaPayees(contexte),
                                                           PostesConnus::QuandPayes));
    }();
    return connues != 0 ? 0 : heuresPeseesEnRetard(contexte, ponderation);
}

int postesAvec(ContexteEvaluation& contexte, int ponderation, double heures, Periode jours,
               PostesConnus connus)
{
    const auto planning = planningConnu(contexte, connus);
    constexpr double rounding = 0.01;
    F_PARFOR_GHR_TCOEF fiche;
    if (jours.debut == 0 || jours.fin < jours.debut || !Get_PARFOR(ponderation, fiche))
        return 0;
    const Ponderation poids(contexte, fiche, {jours.debut, addDays(jours.fin, 1)},
                            Ponderation::DansLeurJour);
    std::map<DayNumber, std::vector<Poste>> parJour;
    for (const Poste& poste : postesTravailles(contexte, jours, connus))
        parJour[poste.jour].push_back(poste);
    const std::set<DayNumber> chezLui = joursPayesChezLui(contexte, jours, connus);
    return int(std::ranges::count_if(parJour, [&](const auto& duJour) {
        return !chezLui.contains(duJour.first) &&
               heuresPesees(contexte, duJour.second, jours, poids) > heures - rounding;
    }));
}

double heuresDansLaJournee(ContexteEvaluation& contexte, DayNumber jour, PostesConnus connus)
{
    const Periode jours{addDays(jour, -1), jour};
    return ArrondiDecimales(HourDecimals,
                            heuresPesees(contexte, postesTravailles(contexte, jours, connus), jours,
                                         [=](DayNumber autre, Bande bande) {
                                             return autre == jour && bande != Pause ? 1 : 0;
                                         }));
}

bool aDesHeuresNotees(ContexteEvaluation& contexte, DayNumber jour)
{
    const std::vector<F_GHRSAL> evenements =
        evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                              {addDays(jour, -1), jour});
    const auto isOfThatDay = [=](const F_GHRSAL& e) {
        return addDays(e.EV_PeriodeDebut, (finEnMinutes(e) - 1) / MinutesInADay) >= jour;
    };
    return std::ranges::any_of(
               evenements,
               [&](const F_GHRSAL& e) {
                   const F_GHR* nature = contexte.donnees->nature(e.NE_CodeNature);
                   return nature && nature->NE_BaseDeCalcul.test(OptionNature::BaseHeuresSup) &&
                          !isCancelled(e) && !estCommePrevu(e) && isOfThatDay(e);
               }) ||
           std::ranges::any_of(heuresEnPlusDatees(*contexte.donnees, evenements), isOfThatDay);
}

double heuresDuPremierMai(ContexteEvaluation& contexte)
{
    constexpr int mai = 5;
    const Periode jours = joursDuBulletin(contexte);
    const DayNumber premier = JourDepuisDate(1, mai, DateDepuisJour(jours.fin).annee);
    if (jours.debut == 0 || jours.fin < premier)
        return 0;
    const auto notees = [&] {
        return aDesHeuresNotees(contexte, premier) ? heuresDansLaJournee(contexte, premier) : 0;
    };
    if (jours.debut <= premier)
        return notees();
    const Periode appris = joursApprisTard(contexte);
    if (appris.debut == 0 || appris.debut > premier || appris.fin < addDays(premier, -1))
        return 0;
    HistoriqueDePaie paie;
    const Periode mois{premier, DonneFinDeMois(premier)};
    paie.readEarlier(*contexte.salarie, mois);
    const double payees = paie.rubrique(Rubrique::MajorationDesFeries, int(Element::Nombre), mois);
    return notees() -
           std::min(payees, heuresDansLaJournee(contexte, premier, PostesConnus::QuandPayes));
}

double heuresApresMinuit(ContexteEvaluation& contexte, DayNumber jour, PostesConnus connus)
{
    const std::vector<Poste> postes = postesTravailles(contexte, {jour, jour}, connus);
    return heuresPesees(contexte, postes, {jour, jour}, [=](DayNumber autre, Bande bande) {
        return autre != jour && bande != Pause ? 1 : 0;
    });
}

} // namespace ravo

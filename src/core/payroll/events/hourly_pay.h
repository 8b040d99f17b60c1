// What somebody is paid for whose pay is that of his hours: seasonal workers, and those who are
// hired by the day or for their holidays, have no monthly wage (article L3242-1). The hours that
// the month proposes are those of his contract; what his time clock gives takes their place, unless
// other ones are typed.
#pragma once

#include "core/payroll/events/late_hours.h"
#include "core/payroll/events/planned_hours.h"

namespace ravo {

class DonneesDePaie;

bool estOccasionnel(DonneesDePaie& donnees, const F_RENSSAL& fiche);
// These, and who alternates weeks with work and without (article L3123-33): the hours of his
// contract are a mean that no month has.
bool estPayeDeSesSeulesHeures(DonneesDePaie& donnees, const F_RENSSAL& fiche);
// Of these, who is called for some hours or days.
bool estUnExtra(DonneesDePaie& donnees, const F_RENSSAL& fiche);
// Whether he is paid a public holiday that he has off: the 1st of May, and the others after three
// months (articles L3133-3 and L3133-5).
bool luiPaieSesFeries(const F_RENSSAL& fiche, DayNumber jour);
// The hours of such a day, as planned; usual_days.h has those of whoever has no planning.
double heuresDuFeriePaye(const F_RENSSAL& fiche, const HeuresPrevues& prevues, DayNumber jour);
// The same of a night that stopped at midnight, after these hours, as the next day is such a
// holiday. The planned hours go up to that day.
double heuresDeNuitFeriees(ContexteEvaluation& contexte, const HeuresPrevues& prevues,
                           DayNumber jour, double faites, PostesConnus connus);

// Whether the hours of the payslip are his own, typed or clocked, and not those of his contract. An
// extra without any hasn't come.
bool aDesHeuresASoi(ContexteEvaluation& contexte);
// Whether he is paid so, and his time clock knows each week of this payslip in which he was to
// work.
bool estPayeAuPointage(ContexteEvaluation& contexte);
// And nobody typed the hours of the period.
bool prendSesPointages(ContexteEvaluation& contexte);
// What it gives to pay, with public holidays and what was clocked late. Those that have a premium
// are among them.
double heuresPointeesAPayer(ContexteEvaluation& contexte);
// What those that were clocked late cost more than at the rate of the open payslip: they have that
// of their day.
double ecartDesHeuresTardives(ContexteEvaluation& contexte);
// Of some days of the open payslip, those without a premium.
double heuresAuTaux(ContexteEvaluation& contexte, Periode jours);

// Those that he worked on the days of the payslip, by what is known, with his public holidays.
double heuresDuBulletin(ContexteEvaluation& contexte);

// What closed payslips of these months paid beyond the hours that his clock gives for them, where
// they proposed those of his contract: for a departure that was learnt late. Nothing for whoever
// isn't paid by his clock.
std::optional<double> heuresPayeesEnTrop(ContexteEvaluation& contexte, Periode mois);
// Overtime and extra hours of that closed month that the open payslip gives, or takes back, with
// their premium: the total that it paid has no others in their place.
double heuresMajoreesReglees(ContexteEvaluation& contexte, Periode mois);

// Those that closed payslips paid by the hour, and that he turns out not to have worked: he was
// away, on leave, or clocked fewer. Below 0 when they owe him some. None if the typed hours of the
// open payslip have settled it; without such, its lines of absences and leave have.
double absencesPayees(ContexteEvaluation& contexte);
// Of them, those of the closed days of one month.
double absencesPayees(ContexteEvaluation& contexte, Periode mois);
// What they cost, at the rates of their days.
double salaireDesAbsencesPayees(ContexteEvaluation& contexte);
// What closed payslips lack of the hours without a premium of contracts that paid him by the hour
// before another one, by a day of theirs: below 0 for those that he didn't work.
HeuresParJour heuresDAnciensContrats(ContexteEvaluation& contexte);

} // namespace ravo

// What a month brings beside the salary of its hours: benefits in kind, bonuses that follow the
// salary, premiums for Sundays, public holidays and nights. Daily allowances, and the certificates
// that they are worked out from, count a month as if he had been there for all of it (articles
// R323-8 and R433-6 of the social security code).
#pragma once

#include "core/payroll/calculation/item_totals.h"
#include "core/payroll/constants/paid_history.h"

#include <functional>
#include <map>
#include <optional>

namespace ravo {

class DonneesDePaie;
struct ContexteEvaluation;
struct F_RENSSAL;

struct AutresGains {
    double avantages = 0;
    double primes = 0;

    double total() const { return avantages + primes; }
};

// Visits the lines of that payslip whose item has this element of that declaration, with its sign.
void pourChaqueGain(ContexteEvaluation& contexte, const BulletinPaye& bulletin, int element,
                    const std::function<void(const LignePayee& ligne, int sens)>& visit,
                    Declaration ensemble = Declaration::Divers2);

// The meals of such parts of days, as that payslip values them.
double repasDesParts(ContexteEvaluation& contexte, const BulletinPaye& bulletin,
                     const std::map<DayNumber, double>& parts);

// What absences took of them from that payslip. For this and the next function it has those of its
// own days alone (absences_by_month.h).
AutresGains gainsPerdus(ContexteEvaluation& contexte, const BulletinPaye& bulletin);

// What it would have paid without its absences, overtime included, as the certificates count it.
// What comes once a year, or each quarter, isn't in it.
double sansSesAbsences(ContexteEvaluation& contexte, const BulletinPaye& bulletin);

// Those of these days by his planning, whether he was there or not: a payslip of that month tells
// what a day brings him, and the contract of a day what an hour is worth.
AutresGains gainsDeCesJours(ContexteEvaluation& contexte, const BulletinPaye& bulletin,
                            const Periode& jours, DayNumber contrat);
// Of the whole month of that day, with what was typed for it.
AutresGains gainsDuMois(ContexteEvaluation& contexte, const BulletinPaye& bulletin,
                        DayNumber contrat);

// His days before he came, in the month of that day; none when he was there from its start, or had
// another stay in it.
std::optional<Periode> joursAvantEmbauche(const F_RENSSAL& fiche, DayNumber mois);

} // namespace ravo

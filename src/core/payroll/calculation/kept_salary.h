// The part of his salary that the law has the employer keep during a stoppage (articles L1226-1 and
// D1226-1 to D1226-8 of the labour code). Collective agreements may ask for more.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/payroll/calculation/forgotten_salary.h"

#include <map>
#include <optional>
#include <vector>

namespace ravo {

class DonneesDePaie;
struct ArretConnu;
struct BulletinPaye;
struct ContexteEvaluation;
struct F_GHRSAL;
struct F_RUB;

// The item that pays the salary which is kept during a stoppage; null without any.
const F_RUB* rubriqueDuMaintien(DonneesDePaie& donnees);

struct MaintienLegal {
    DayNumber arret = 0;              // the first day of the stoppage; 0 when nothing is due
    int jours = 0;                    // of the payslip's days, those that it is due for
    double salaire = 0;               // what he is to have for these days,
    MaintienOublie oublie = {};       // with what closed payslips forgot,
    double majorations = 0;           // these premiums and commissions in it,
    double manqueAuxIndemnites = 0;   // which count what allowances pay beyond it,
    std::optional<double> indemnites; // of which the daily allowances pay that much, if it's known
    bool enPartie = false; // he works some hours of these days: their allowances aren't counted
    double indemnitesEnPartie = 0; // but may come to that much
    bool desLePremierJour = false; // of the stoppage, as after an accident at work
    // The whole stoppage has more than its allowances: a payslip may have no more than a weekend.
    bool estDu = false;
    std::vector<DayNumber> sansRien = {}; // the first days of those that have no more

    double primesParEuro = 0; // monthly bonuses, which their own line keeps as the salary is

    // What the employer owes himself.
    double dues() const
    {
        return salaire + (salaire - majorations) * primesParEuro - indemnites.value_or(0);
    }
    // Typed on the line of the salary, it brings its bonuses.
    double complement() const { return dues() / (1 + primesParEuro); }
};

// What a closed payslip kept of its stoppages, or what it should have, now that all their days are
// known: one may have been too short for more than its allowances by then.
enum class MaintienPaye { Alors, Depuis };

// What the law has the employer pay of each day that a closed payslip withheld by these events.
std::map<DayNumber, double> maintienParJour(ContexteEvaluation& contexte, const BulletinPaye& paye,
                                            const std::vector<F_GHRSAL>& evenements,
                                            MaintienPaye quand = MaintienPaye::Alors);

// Of the payslip of this period.
MaintienLegal maintienLegal(ContexteEvaluation& contexte, Periode periode);

// The first day of that stoppage for which it is due; 0 when it never is.
DayNumber debutDuMaintienLegal(ContexteEvaluation& contexte, const ArretConnu& arret);
// The last one, on whatever payslip: the days of the law are over, or their allowances are above
// what it asks for. 0 when it never is due.
DayNumber finDuMaintienLegal(ContexteEvaluation& contexte, const ArretConnu& arret);

// The least that is kept, with its bonuses, when somebody types the allowances of a payslip on
// whose days of illness he works some hours: they come off what the employer keeps, never off the
// hours worked (article L1226-1). What goes beyond all that these days may have is of others, whose
// salary was kept.
double maintienDesIndemnitesTapees(ContexteEvaluation& contexte);

// What the line of that item has by itself: what the law has the employer keep, if the payslip has
// the line of allowances that go with a part of the salary, or all of it, if earlier payslips kept
// it whole. What was kept for days that it gives back comes off.
double maintienDeLaLoi(ContexteEvaluation& contexte);

// The estimated allowances of stoppages that take nothing from the payslip, whose nature names that
// item: a salary that was kept whole stays so while their reason changes, and on days of rest.
double indemnitesSansPerte(ContexteEvaluation& contexte, int rubrique);

// All that the stoppages of the payslip took, with the premiums of their days.
double salaireEntier(ContexteEvaluation& contexte);
// What payslip entry proposes for it: all that the stoppage took, or the same part of it.
double maintienPropose(ContexteEvaluation& contexte);

// What that line has beyond the salary itself, unless its amount was typed: premiums for Sundays,
// public holidays and nights, and commissions. It follows allowances that pay more than it, as
// those of days of rest may: `Gagnees` leaves that out.
enum class Maintenues { Toutes, Gagnees };
double majorationsMaintenues(ContexteEvaluation& contexte, Maintenues lesquelles);

// The estimated allowances of the payslip's stoppages. Of several it may keep the salary of some
// alone: then theirs.
double indemnitesDesArretsGardes(ContexteEvaluation& contexte, int rubrique);

// The allowances of the days that the law keeps the salary for, or of all those of the payslip when
// it does not, once a salary was typed or proposed there: it may be kept for other reasons.
double indemnitesDuMaintien(ContexteEvaluation& contexte, int rubrique);

} // namespace ravo

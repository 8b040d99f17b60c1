// The overtime that his planning has. It is paid apart: his salary pays the other hours alone. An
// hour that he misses is lost once, and overtime counts none that he didn't work (article
// L3121-28): an absence withholds what it leaves below the hours of his salary (article L1331-2).
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

#include <map>
#include <memory>

namespace ravo {

class HeuresPrevues;
struct ContexteEvaluation;
struct F_GHRSAL;
struct F_RENSSAL;

class HeuresSupPrevues {
public:
    // A whole month of salary has all of its weeks; who comes or leaves works those of his stay.
    enum Semaines { Entieres, DeSonSejour };
    // Of the weeks that these days of one month are in.
    HeuresSupPrevues(ContexteEvaluation& contexte, Periode jours, Semaines semaines = DeSonSejour);
    ~HeuresSupPrevues();

    // What these days have of it: their part of each week.
    double somme(Periode jours) const;

    // Weeks that are counted together, one usually, and have some.
    struct Comptees {
        Periode jours;
        double prevues = 0;
        double heuresSup = 0;
    };
    const std::vector<Comptees>& semaines() const { return comptees_; }
    // Those of a public holiday too that he has off at no cost (holiday_overtime.h).
    double prevuesLe(DayNumber jour) const;

private:
    const F_RENSSAL& fiche_;
    const Semaines lesquelles_;
    std::unique_ptr<HeuresPrevues> prevues_;
    // Closed days have another planning since: payslips knew the next days by that of the last one.
    DayNumber dernierConnu_ = 0;
    std::vector<Periode> deuxPlannings_; // that have more together than either
    std::vector<Comptees> comptees_;
};

// What an absence takes of it on each of these days, or gives back: the first hours that he misses
// in a week, by the order in which payslips settle them.
std::map<DayNumber, double> heuresSupManquees(ContexteEvaluation& contexte, const F_GHRSAL& absence,
                                              Periode jours);
// As many hours as cost what these would have been paid: the last ones of a week have the highest
// premium.
double heuresSupMajorees(ContexteEvaluation& contexte, const F_GHRSAL& absence, Periode jours);
double heuresSupDeLAbsence(ContexteEvaluation& contexte, const F_GHRSAL& absence, Periode jours);
// What all absences take of these days, of one month.
double heuresSupManquees(ContexteEvaluation& contexte, Periode jours);
// Of days beside his stay, what a month that was paid whole had, and his own days have no more: a
// week that his stay cuts may have none left.
std::map<DayNumber, double> heuresSupHorsDuSejour(ContexteEvaluation& contexte, Periode jours);
// What closed absences took of it on these days.
double heuresSupDesAbsencesPayees(ContexteEvaluation& contexte, Periode jours);

} // namespace ravo

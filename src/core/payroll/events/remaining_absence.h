// What is left of an absence once others have taken some of its days, or of its halves of days.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_GHRSAL.h"

#include <vector>

namespace ravo {

struct ContexteEvaluation;
struct F_GHR;

// Each day has two halves.
struct Demies {
    int debut;
    int fin;

    bool touche(const Demies& autre) const { return debut <= autre.fin && autre.debut <= fin; }
    bool operator==(const Demies&) const = default;
};

Demies demiesDe(const F_GHRSAL& e);
void setDemies(F_GHRSAL& e, Demies demies);

// Its parts that payslips haven't taken with these, each with its share of the number.
std::vector<F_GHRSAL> partiesRestantes(ContexteEvaluation& contexte, const F_GHRSAL& dite,
                                       const std::vector<F_GHRSAL>& payees);
// The parts of an absence that have no day of these others.
std::vector<F_GHRSAL> resteDeLAbsence(ContexteEvaluation& contexte, const F_GHRSAL& absence,
                                      const std::vector<F_GHRSAL>& autres);

// Whether one that starts then has most days of the known one: its dates were mistaken.
bool repeteSurtout(Periode connue, DayNumber debut);
// Whether what is told from that day on is the rest of a known one, which closed payslips have
// counted until `paye`: a list of one month has its part alone, and an illness has a certificate
// for each prolongation.
bool ditLaSuite(const F_GHR& nature, Periode connue, DayNumber paye, DayNumber debut);

} // namespace ravo

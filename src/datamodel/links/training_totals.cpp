// The totals of a trainee over the years of his training agreement.
#include "datamodel/links/training_totals.h"

namespace ravo {
namespace {

double total(int participant, const File<F_PARTICCONVENTIONS>& conventions,
             Real F_PARTICCONVENTIONS::*field)
{
    if (!conventions)
        return 0;
    double sum = 0;
    PrepareCleConventionParticipant(conventions, participant, 0, 0);
    for (const F_PARTICCONVENTIONS& convention : recordsFromKey(conventions, 1)) {
        if (convention.PA_IdPartic != participant)
            break;
        sum += convention.*field;
    }
    return sum;
}

} // namespace

double SommeJoursConventions(int participant, const File<F_PARTICCONVENTIONS>& conventions)
{
    return total(participant, conventions, &F_PARTICCONVENTIONS::PTC_NbJours);
}

double SommeHeuresConventions(int participant, const File<F_PARTICCONVENTIONS>& conventions)
{
    return total(participant, conventions, &F_PARTICCONVENTIONS::PTC_NbHeures);
}

double SommeHeuresAbsenceConventions(int participant, const File<F_PARTICCONVENTIONS>& conventions)
{
    return total(participant, conventions, &F_PARTICCONVENTIONS::PTC_NbHeuresAbsenceSociete);
}

} // namespace ravo

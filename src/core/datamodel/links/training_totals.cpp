#include "core/datamodel/links/training_totals.h"

namespace ravo {
namespace {

double total(int participant, const File<F_PARTICCONVENTIONS>& conventions,
             Real F_PARTICCONVENTIONS::*field)
{
    if (!conventions)
        return 0;
    double sum = 0;
    PrepareCleConventionParticipant(conventions, participant, 0, 0);
    for (const F_PARTICCONVENTIONS& convention :
         recordsOf(conventions, 1, &F_PARTICCONVENTIONS::PA_IdPartic))
        sum += convention.*field;
    return sum;
}

double conventionTotal(const F_FORMATION& formation, Real F_FORMATION::T_FO_::*column)
{
    double total = 0;
    for (const auto& line : formation.FO_)
        total += line.*column;
    return total;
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

double TotalHeuresConvention(const F_FORMATION& formation)
{
    return conventionTotal(formation, &F_FORMATION::T_FO_::Heures);
}

double TotalJoursConvention(const F_FORMATION& formation)
{
    return conventionTotal(formation, &F_FORMATION::T_FO_::Jours);
}

double TotalHeuresAbsenceConvention(const F_FORMATION& formation)
{
    return conventionTotal(formation, &F_FORMATION::T_FO_::HeuresAbsenceSociete);
}

} // namespace ravo

#include "core/datamodel/lines/cumuls.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/helpers/failure_reports.h"

namespace ravo {
namespace {

constexpr int firstRequest = 104; // then one for each file

int partOfCumul(int numero)
{
    using namespace NumeroCumul;
    if (numero >= PremierAcompte && numero <= DernierAcompte)
        return 1;
    if (numero == Participation)
        return 2;
    if (numero >= PremierCompteur && numero <= DernierCompteur)
        return 3;
    if (numero >= PremierPlan && numero <= DernierPlan)
        return 4;
    return 0;
}

const TableDescription& tableOfPart(int part)
{
    static const std::array tables = {&F_CUMSAL::table(), &F_CUM2SAL::table(),
                                      &F_CUMPARTSAL::table(), &F_CUMCOMPTEURSAL::table(),
                                      &F_CUMPLANANALYTIQUESAL::table()};
    return *tables[part];
}

} // namespace

const TableDescription& cumulTable(int numero)
{
    return tableOfPart(partOfCumul(numero));
}

Class_CumulSalarie::Class_CumulSalarie(const TDescripteurBase* bases)
    : Class_BulletinRubrique({{&tableOfPart(0), firstRequest},
                              {&tableOfPart(1), firstRequest + 1},
                              {&tableOfPart(2), firstRequest + 2},
                              {&tableOfPart(3), firstRequest + 3},
                              {&tableOfPart(4), firstRequest + 4}},
                             bases)
{
}

Class_BulletinRubrique::Capacities Class_CumulSalarie::capacities() const
{
    return {parametres().PP_MaxiCumul, parametres().PP_MaxiCumul2};
}

int Class_CumulSalarie::partOfCode(int, int code) const
{
    return partOfCumul(code);
}

void Class_CumulSalarie::reportFull(int numero) const
{
    reportFailure(bases(), Echec::TableDesCumulsPleine,
                  QStringLiteral("Cumul %1 du salarié n° %2").arg(numero).arg(key()));
}

Class_CumulSalarie& Get_PCumulSalarie(TBaseF& set)
{
    return attachedLineTable<Class_CumulSalarie>(set);
}

Class_CumulSalarie& Get_PCumulSalarie(FileOwner& owner)
{
    return attachedLineTable<Class_CumulSalarie>(owner);
}

} // namespace ravo

#include "payroll/selection/sort_requests.h"

#include "database/sql/sql_verbs.h"
#include "datamodel/company/company.h"
#include "datamodel/company/pay_calendar.h"
#include "payroll/owner_files.h"
#include "payroll/selection/generator_selection.h"
#include "payroll/selection/user_selections.h"
#include "payroll/selection/work_file.h"

namespace ravo {
namespace {

constexpr int runRequest = 195;
constexpr int listRequest = 196;

// Each is followed by those of the four other levels.
constexpr int firstPastBoundsRequest = 2000;
constexpr int firstPastJoinRequest = 2010;
constexpr int firstBoundsRequest = 2020;
constexpr int firstJoinRequest = 2030;
constexpr int levelCount = 5;

struct Procedure {
    int standard;
    int oracle;
};
constexpr Procedure loadPeriodProcedure{199, 132};
constexpr Procedure loadSelectionProcedure{197, 131};

// A blank sorts before every code, and some servers take an empty text for NULL.
QString lowerBound(const QString& bound)
{
    return bound.isEmpty() ? QStringLiteral(" ") : bound;
}

SqlFragment between(const QString& from, const QString& to)
{
    return {"? AND ?", {lowerBound(from), to}};
}

SqlFragment rangeOf(const F_SEL& selection)
{
    const Critere last = dernierCritere(selection);
    return between(last.BorneInf, last.BorneSup);
}

// The conditions of the five levels; empty for a level that no criterion names.
SqlArguments levelBounds(const F_SEL& selection, int firstRequest)
{
    SqlArguments bounds(levelCount, SqlFragment());
    for (const Critere& critere : criteresDe(selection)) {
        if (estCritereDAffectation(critere.No))
            bounds[critere.No - 1] =
                GSOC_ChargeRequeteStockee(nullptr, firstRequest + critere.No - 1,
                                          {lowerBound(critere.BorneInf), critere.BorneSup});
    }
    return bounds;
}

std::vector<int> levelsInUse(const F_SEL& selection, const SelectionGA* generator)
{
    std::vector<int> kinds;
    if (!generator) {
        for (const Critere& critere : criteresDe(selection))
            kinds.push_back(critere.No);
        return kinds;
    }
    kinds = affectationKinds(generator->conditions());
    if (const auto tris = generator->tris(); !tris.empty())
        std::ranges::copy(affectationKinds(tris.first(tris.size() - 1)), std::back_inserter(kinds));
    return kinds;
}

QVariant dateOrNull(DayNumber day)
{
    return day == 0 ? QVariant(QMetaType::fromType<QDate>()) : QVariant(toQDate(day));
}

void runProcedure(FileOwner& owner, Procedure procedure, const SqlArguments& arguments)
{
    const SqlRequest call = GSOC_ChargeRequeteStockee(
        nullptr, usesOracleSyntax() ? procedure.oracle : procedure.standard, arguments);
    if (!call.isEmpty())
        SPROCEDURESTOCKEE(ownerFile<F_SAL>(owner), call);
}

} // namespace

bool selectsOnServer()
{
    return !GSOC_ChargeRequeteStockee(nullptr, listRequest).isEmpty();
}

F_SEL TClasseTriStandard::selection() const
{
    return *ownerFile<F_SEL>(owner_);
}

void TClasseTriStandard::AppliqueRequete(const SqlRequest& request)
{
    if (request.isEmpty())
        return;
    if (fichiers.empty())
        SPREPARER(ownerFile<F_SAL>(owner_), request);
    else
        SPREPARERBATCH(std::exchange(fichiers, {}), request);
}

TClasseTriPourTraitement::TClasseTriPourTraitement(FileOwner& owner)
    : TClasseTriStandard(owner, runRequest)
{
}

void TClasseTriPourTraitement::Initialise()
{
    if (parPeriode)
        ChargeSalariesPeriode();
    Reinitialise();
}

void TClasseTriPourTraitement::Execute(bool bornesDonnees)
{
    if (parPeriode) {
        ChargeSalariesPeriode();
        ChargeSelection();
    } else if (bornesDonnees) {
        AppliqueRequete(ConstruitRequete(true));
    }
}

SqlRequest TClasseTriPourTraitement::ConstruitRequete(bool parCodes) const
{
    if (!selectsOnServer())
        return {};
    const F_SEL criteres = selection();
    const SelectionGA* generator = selectionGACourante();

    SqlArguments arguments = levelBounds(generator || parCodes ? F_SEL() : criteres,
                                         parPeriode ? firstPastBoundsRequest : firstBoundsRequest);
    arguments.insert(arguments.begin(), parCodes ? between(codeDebut, codeFin) : rangeOf(criteres));

    const std::vector<int> used = levelsInUse(criteres, generator);
    const bool joinsAll = completion || (parPeriode && !generator);
    for (int level = 0; level < levelCount; ++level) {
        const bool inUse = std::ranges::find(used, level + 1) != used.end();
        const int request = (inUse && parPeriode ? firstPastJoinRequest : firstJoinRequest) + level;
        arguments.emplace_back(inUse || joinsAll ? GSOC_ChargeRequeteStockee(nullptr, request)
                                                 : SqlFragment());
    }
    return GSOC_ChargeRequeteStockee(nullptr, numeroRequete, arguments);
}

void TClasseTriPourTraitement::ChargeSalariesPeriode()
{
    if (!selectsOnServer())
        return;
    const Critere last = dernierCritere(selection());
    const bool byCodes = !codeDebut.isEmpty() || !codeFin.isEmpty();
    const SqlFragment list{"?, ?, ?, ?, 0, ?, ?",
                           {int(periode.debut != 0 && periode.fin != 0), dateOrNull(periode.debut),
                            dateOrNull(periode.fin), dateOrNull(DonneDateReference()),
                            lowerBound(byCodes ? codeDebut : last.BorneInf.text()),
                            byCodes ? codeFin : last.BorneSup.text()}};
    runProcedure(owner_, loadPeriodProcedure, {list});
}

void TClasseTriPourTraitement::ChargeSelection()
{
    runProcedure(owner_, loadSelectionProcedure, {int(optionChargement), int(DonneModePeriode())});
}

bool TClasseTriPourTraitement::DonneModePeriode() const
{
    return EstDansMoisDePaie(periode.debut, periode.fin);
}

DayNumber TClasseTriPourTraitement::DonneDateReference() const
{
    if (!EstDansMoisDePaie(periode.debut, periode.fin))
        return 0;
    return std::min(periode.fin, SocieteCourante->DonnePAI().DonneMoisDePaie().fin);
}

TClasseTriSurListe::TClasseTriSurListe(FileOwner& owner) : TClasseTriStandard(owner, listRequest) {}

void TClasseTriSurListe::Initialise()
{
    if (!selectsOnServer())
        return;
    const RecordFile model = createWorkFile(selection());
    std::vector<int> fieldNumbers;
    for (const KeySegment& segment : model.table().indexes[IndexSelection::Tri - 1].segments)
        fieldNumbers.push_back(segment.field + 1);

    const RecordFile salaries = ownerFile<F_SAL>(owner_);
    SDELETEINDEX(salaries, indexDeTriSQL);
    Reinitialise();
    SADDINDEX(salaries, fieldNumbers);
}

SqlRequest TClasseTriSurListe::ConstruitRequete(bool) const
{
    const F_SEL criteres = selection();
    SqlArguments arguments = levelBounds(criteres, firstBoundsRequest);
    arguments.insert(arguments.begin(), rangeOf(criteres));
    return GSOC_ChargeRequeteStockee(nullptr, numeroRequete, arguments);
}

} // namespace ravo

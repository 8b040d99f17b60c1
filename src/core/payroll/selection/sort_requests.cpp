#include "core/payroll/selection/sort_requests.h"

#include "core/database/company/bases.h"
#include "core/database/sql/sql_verbs.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/pay_calendar.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/payroll/constants/owner_files.h"
#include "core/payroll/selection/generator_selection.h"
#include "core/runtime/text_forms.h"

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

struct RequestByDialect {
    int standard;
    int oracle;
};
constexpr RequestByDialect historyRequest{199, 132};
constexpr RequestByDialect placesRequest{197, 131};

SqlRequest load(RequestByDialect request, const SqlArguments& arguments)
{
    return GSOC_ChargeRequeteStockee(
        nullptr, usesOracleSyntax() ? request.oracle : request.standard, arguments);
}

// As the requests' Folded() gives a code: some servers take an empty text for NULL.
QString bound(const QString& code)
{
    return code.isEmpty() ? QStringLiteral(" ") : foldText(code);
}

using Range = std::pair<QString, QString>;

SqlFragment between(const Range& range)
{
    return {"? AND ?", {bound(range.first), bound(range.second)}};
}

Range rangeOf(const F_SEL& selection, const SelectionGA* generator)
{
    const QString aboveEveryCode(QChar::ReplacementCharacter);
    const std::optional<Critere> range = bornesDesMatricules(selection, generator);
    return range ? Range(range->BorneInf.text(), borneSuperieure(*range))
                 : Range({}, aboveEveryCode);
}

// The conditions of the five levels; empty for a level that no criterion names.
SqlArguments levelBounds(const F_SEL& selection, int firstRequest)
{
    SqlArguments bounds(levelCount, SqlFragment());
    for (const Critere& critere : criteresDe(selection)) {
        if (isCritereDAffectation(critere.No))
            bounds[critere.No - 1] = GSOC_ChargeRequeteStockee(
                nullptr, firstRequest + critere.No - 1,
                {bound(critere.BorneInf), bound(borneSuperieure(critere))});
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

// Were its rows to follow what other workstations write, each commit would load them all again.
template <typename R>
File<R> snapshotVariable()
{
    const File<R> file = openFile<R>();
    if (file)
        SMODEACCES(file, LoadMode::Whole);
    return file;
}

} // namespace

F_SEL TClasseTriStandard::selection() const
{
    return *ownerFile<F_SEL>(owner_);
}

void TClasseTriStandard::AppliqueRequete(const SqlRequest& request)
{
    candidats.salaries = request.isEmpty() ? File<F_SAL>() : snapshotVariable<F_SAL>();
    if (!candidats.salaries)
        return;
    fichiers.push_back(candidats.salaries);
    SPREPARERBATCH(std::exchange(fichiers, {}), request);
}

TClasseTriPourTraitement::TClasseTriPourTraitement(FileOwner& owner)
    : TClasseTriStandard(owner, runRequest)
{
}

void TClasseTriPourTraitement::Initialise()
{
    candidats.affectations = {};
    if (parPeriode)
        ChargeSalariesPeriode();
    Reinitialise();
}

void TClasseTriPourTraitement::Execute(bool bornesDonnees)
{
    if (parPeriode)
        ChargeSalariesPeriode();
    else if (bornesDonnees)
        AppliqueRequete(ConstruitRequete(true));
}

SqlRequest TClasseTriPourTraitement::ConstruitRequete(bool parCodes) const
{
    if (!GSOC_ModeSQL())
        return {};
    const F_SEL criteres = selection();
    const SelectionGA* generator = selectionGACourante();

    SqlArguments arguments = levelBounds(generator || parCodes ? F_SEL() : criteres,
                                         parPeriode ? firstPastBoundsRequest : firstBoundsRequest);
    arguments.insert(arguments.begin(),
                     between(parCodes ? Range(codeDebut, codeFin) : rangeOf(criteres, generator)));

    const std::vector<int> used = levelsInUse(criteres, generator);
    const bool joinsAll = completion || (parPeriode && !generator);
    for (int level = 0; level < levelCount; ++level) {
        const bool inUse = std::ranges::find(used, level + 1) != used.end();
        const int request = (inUse && parPeriode ? firstPastJoinRequest : firstJoinRequest) + level;
        arguments.emplace_back(inUse || joinsAll ? GSOC_ChargeRequeteStockee(nullptr, request)
                                                 : SqlFragment());
    }
    arguments.emplace_back(parPeriode ? ChargeSelection() : SqlFragment());

    // A run may name a narrower request of its own, which the installation need not have.
    const SqlRequest own = GSOC_ChargeRequeteStockee(nullptr, numeroRequete, arguments);
    return own.isEmpty() ? GSOC_ChargeRequeteStockee(nullptr, runRequest, arguments) : own;
}

void TClasseTriPourTraitement::ChargeSalariesPeriode()
{
    if (!GSOC_ModeSQL())
        return;
    const bool byCodes = !codeDebut.isEmpty() || !codeFin.isEmpty();
    const Range range =
        byCodes ? Range(codeDebut, codeFin) : rangeOf(selection(), selectionGACourante());
    const SqlFragment list{"?, CAST(? AS date), CAST(? AS date), CAST(? AS date), 0, ?, ?",
                           {int(periode.debut != 0 && periode.fin != 0), dateOrNull(periode.debut),
                            dateOrNull(periode.fin), dateOrNull(DonneDateReference()),
                            bound(range.first), bound(range.second)}};
    const SqlRequest request = load(historyRequest, {list});
    candidats.affectations = request.isEmpty() ? File<F_HAFF>() : snapshotVariable<F_HAFF>();
    if (candidats.affectations)
        SPREPARER(candidats.affectations, request);
}

SqlFragment TClasseTriPourTraitement::ChargeSelection() const
{
    return load(placesRequest, {int(optionChargement), int(DonneModePeriode()),
                                toQDate(periode.debut), toQDate(periode.fin)});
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

SqlRequest TClasseTriSurListe::ConstruitRequete(bool) const
{
    const F_SEL criteres = selection();
    SqlArguments arguments = levelBounds(criteres, firstBoundsRequest);
    arguments.insert(arguments.begin(), between(rangeOf(criteres, nullptr)));
    return GSOC_ChargeRequeteStockee(nullptr, numeroRequete, arguments);
}

} // namespace ravo

#include "core/payroll/plan/plan_writer.h"

#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/platform/paths.h"

namespace ravo {

namespace {

// In the order of Element.
const QStringList ElementNames{"nombre",           "base",   "taux", "montant", "taux-patronal",
                               "montant-patronal", "plafond"};

} // namespace

std::vector<PlanEntry> PlanWriter::entries(const QString& fileName) const
{
    return readPlanFile(withFinalSlash(folder_) + fileName);
}

Operand PlanWriter::value(const PlanClause& clause, int index)
{
    const Operand operand = clause.value(index);
    if (operand.isCode())
        constants_.push_back({clause, index});
    return operand;
}

int PlanWriter::item(const PlanClause& clause, int index)
{
    const int code = clause.integer(index, 1, LargestCode);
    items_.push_back({clause, index});
    return code;
}

void PlanWriter::checkReferences()
{
    for (const auto& [clause, index] : constants_) {
        BSEL_D_PoseCleConstante(*file<F_CST>(), clause.word(index), 0);
        if (!found(SCHERCHER(file<F_CST>(), 1)))
            clause.refuse("constante inconnue : " + clause.word(index));
    }
    for (const auto& [clause, index] : items_) {
        PrepareCleRubrique(*file<F_RUB>(), clause.word(index).toShort());
        if (!found(SCHERCHER(file<F_RUB>(), 2)))
            clause.refuse("rubrique inconnue : " + clause.word(index));
    }
}

std::optional<Element> elementNamed(const QString& word)
{
    const auto position = ElementNames.indexOf(word);
    return position < 0 ? std::nullopt : std::optional(Element(position));
}

Element elementAt(const PlanClause& clause, int index)
{
    return Element(clause.choice(index, ElementNames));
}

std::vector<std::pair<int, int>> signedNumbers(const PlanClause& clause)
{
    std::vector<std::pair<int, int>> numbers;
    for (int index = 0; index < clause.words.size(); ++index) {
        const int number = clause.integer(index, -LargestCode, LargestCode);
        numbers.emplace_back(std::abs(number), number < 0 ? -1 : 1);
    }
    return numbers;
}

} // namespace ravo

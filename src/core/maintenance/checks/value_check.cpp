#include "core/maintenance/checks/value_check.h"

#include "core/datamodel/records/F_RUB.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/texts.h"

#include <cmath>

namespace ravo {
namespace {

bool isInList(const DescripteurChamp& champ)
{
    // The annual declaration's rate of an item may be left out.
    constexpr int dasRate = 31;
    const int value = int(champ.donnee.integer());
    return (value == 0 && champ.CodeFile == F_RUB::table().number() &&
            champ.CodeChamp == dasRate) ||
           hasProgramText(textKey(u"S", champ.CodeMulti, 4) + codeLetter(value + 1));
}

} // namespace

bool valeurPossible(const DescripteurChamp& champ)
{
    constexpr double largest = 9'000'000'000;
    switch (champ.TypeChamp) {
    case FieldKind::Text: // only a damaged record has control characters
        return std::ranges::all_of(champ.donnee.text(),
                                   [](QChar character) { return character.isPrint(); });
    case FieldKind::Single:
    case FieldKind::Double:
        return std::abs(champ.donnee.number()) <= largest;
    case FieldKind::Boolean:
        return champ.donnee.integer() == 0 || champ.donnee.integer() == 1;
    case FieldKind::Enumeration:
        return isInList(champ);
    default:
        return true;
    }
}

} // namespace ravo

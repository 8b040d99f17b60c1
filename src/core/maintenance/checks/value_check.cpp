#include "core/maintenance/checks/value_check.h"

#include "core/datamodel/records/F_RUB.h"
#include "core/platform/code_pages.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/texts.h"

#include <cmath>

namespace ravo {
namespace {

// The set was drawn up in code page 850, which lacks some characters of our texts.
bool isAllowed(QChar character)
{
    constexpr std::pair<int, int> ranges[] = {{0x20, 0x3F}, {0x41, 0x5A}, {0x61, 0x7F},
                                              {0x80, 0x85}, {0x87, 0x8E}, {0x90, 0x9A},
                                              {0xF8, 0xF8}};
    const QByteArray byte = toCp850(QStringView(&character, 1));
    if (fromCp850(byte) != character)
        return false;
    const int code = std::uint8_t(byte.front());
    return std::ranges::any_of(
        ranges, [code](const auto& range) { return code >= range.first && code <= range.second; });
}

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
    case FieldKind::Text:
        return std::ranges::all_of(champ.donnee.text(), isAllowed);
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

#include "core/runtime/stored_types.h"

#include "core/platform/code_pages.h"

#include <algorithm>

namespace ravo {

std::size_t detail::storeText(QStringView text, char* characters, std::size_t capacity, char fill)
{
    const std::size_t length = std::min(std::size_t(text.size()), capacity);
    for (std::size_t i = 0; i < length; ++i) {
        const QChar character = text[qsizetype(i)];
        characters[i] = character < QChar(0x80) ? char(character.unicode()) : toCp1252(character);
    }
    std::fill(characters + length, characters + capacity, fill);
    return length;
}

QString detail::loadText(std::string_view bytes)
{
    return fromCp1252(bytes);
}

Operand Operand::ofValue(double value, Byte flags)
{
    Operand operand{flags};
    operand.setValue(value);
    return operand;
}

Operand Operand::ofCode(QStringView code, Byte flags)
{
    Operand operand{flags};
    FixedText<10> text;
    text.assign(code);
    operand.setCode(text);
    return operand;
}

void Operand::setValue(double value)
{
    *this = Operand{flags, Literal};
    std::memcpy(data, &value, sizeof value);
}

void Operand::setCode(const FixedText<10>& code)
{
    kind = Code;
    code.bytes().copy(data, sizeof data);
}

} // namespace ravo

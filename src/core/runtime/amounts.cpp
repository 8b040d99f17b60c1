#include "core/runtime/amounts.h"

#include "core/platform/settings.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace ravo {
namespace {

constexpr int exactDecimals = 6;
constexpr long long powersOfTen[] = {1, 10, 100, 1'000, 10'000, 100'000, 1'000'000};

QChar separator(const char* key, QChar standard)
{
    const QString text = userSettings().value(key).toString();
    return text.isEmpty() || text[0].isSpace() || text[0].isNull() ? standard : text[0];
}

QString amountText(double value, int decimals, bool withSign, bool withSeparators)
{
    if (!std::isfinite(value)) {
        value = 0;
        decimals = 1;
    }
    // to_chars rounds the exact binary value, ties to even.
    char digits[600];
    const char* end = std::to_chars(digits, std::end(digits), std::abs(value),
                                    std::chars_format::fixed, std::clamp(decimals, 0, 255))
                          .ptr;
    QString text = QString::fromLatin1(digits, end - digits);
    const qsizetype point = decimals > 0 ? text.indexOf('.') : text.size();
    if (decimals > 0)
        text[point] = SeparateurDecimal();
    for (qsizetype position = point - 3; withSeparators && position > 0; position -= 3)
        text.insert(position, SeparateurMilliers());
    return withSign && value < 0 ? '-' + text : text;
}

} // namespace

double ArrondiDecimales(int decimals, double value)
{
    // Beyond this a double no longer holds millionths.
    if (!(std::abs(value) < 9e12))
        return value;
    if (value == 0) // as many are
        return 0;
    decimals = std::clamp(decimals, 0, exactDecimals);
    // As llround(), which costs a payslip more than the rest of its rounding.
    const double exact = std::abs(value) * 1e6;
    const auto whole = static_cast<long long>(exact);
    const long long millionths = whole + (exact - double(whole) >= 0.5);
    const long long step = powersOfTen[exactDecimals - decimals];
    const long long units = (millionths + step / 2) / step;
    return double(value < 0 ? -units : units) / double(powersOfTen[decimals]);
}

double roundingStep(int decimals)
{
    return 1.0 / double(powersOfTen[std::clamp(decimals, 0, exactDecimals)]);
}

QChar SeparateurDecimal()
{
    static const QChar character = separator("intl/sdecimal", ',');
    return character;
}

QChar SeparateurMilliers()
{
    static const QChar character = separator("intl/sThousand", ' ');
    return character;
}

QString FormatMontant(int width, int decimals, bool withSign, double value, bool withSeparators)
{
    QString text = amountText(value, decimals, withSign, withSeparators);
    if (text.size() > width && withSeparators)
        text = amountText(value, decimals, withSign, false);
    return text.size() > width ? '*' + text.right(width) : text.rightJustified(width);
}

QString formatAmount(double value, int decimals, bool withSeparators)
{
    return amountText(value, decimals, true, withSeparators);
}

} // namespace ravo

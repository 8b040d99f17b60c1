#include "payroll/constants/constant_rules.h"

#include "runtime/amounts.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

namespace ravo {

namespace {

constexpr double Tolerance = 0.00001;

double quotient(double dividend, double divisor, int decimals)
{
    return std::abs(divisor) >= roundingStep(decimals) ? dividend / divisor : 0;
}

} // namespace

int wholePart(double value, int limit)
{
    return std::isnan(value) ? 0 : int(std::clamp<double>(value, -limit, limit));
}

QStringView symbolOf(Operateur operateur)
{
    static constexpr std::array<QStringView, 7> symbols{u"",   u"+ ",   u"- ",  u"* ",
                                                        u"/ ", u"Div ", u"Mod "};
    return std::size_t(operateur) < symbols.size() ? symbols[int(operateur)] : QStringView();
}

QStringView symbolOf(Comparaison comparaison)
{
    static constexpr std::array<QStringView, 6> symbols{u"< ",  u"<= ", u"> ",
                                                        u">= ", u"= ",  u"<> "};
    const std::size_t index = int(comparaison) - int(Comparaison::Inferieur);
    return index < symbols.size() ? symbols[index] : QStringView();
}

double applyOperator(Operateur operateur, double left, double right, int decimals)
{
    switch (operateur) {
    case Operateur::Plus:
        return left + right;
    case Operateur::Moins:
        return left - right;
    case Operateur::Fois:
        return left * right;
    case Operateur::Divise:
        return quotient(left, right, decimals);
    case Operateur::Div: {
        const double exact = quotient(left, right, decimals);
        return std::trunc(decimals == 0 ? exact : ArrondiDecimales(decimals, exact));
    }
    case Operateur::Mod:
        return left - std::trunc(quotient(left, right, decimals)) * right;
    default:
        return left;
    }
}

bool holds(Comparaison comparaison, double left, double right)
{
    const bool below = right - left >= Tolerance;
    const bool above = left - right >= Tolerance;
    switch (comparaison) {
    case Comparaison::Inferieur:
        return below;
    case Comparaison::InferieurOuEgal:
        return !above;
    case Comparaison::Superieur:
        return above;
    case Comparaison::SuperieurOuEgal:
        return !below;
    case Comparaison::Egal:
        return !below && !above;
    case Comparaison::Different:
        return below || above;
    }
    return false;
}

double montantTranche(int tranche, const Assiette& assiette)
{
    // The first and last bracket that each number covers.
    static constexpr std::array<std::pair<int, int>, 9> spans{
        {{1, 1}, {2, 2}, {3, 3}, {4, 4}, {1, 2}, {2, 3}, {1, 3}, {3, 4}, {2, 4}}};
    const std::array<double, 5> limits{0, assiette.plafond, assiette.plafondB, assiette.plafondC,
                                       std::numeric_limits<double>::infinity()};

    const auto [first, last] = spans.at(tranche - 1);
    const double capped = std::min(assiette.base, limits[last]);
    // A negative base, as in a month that takes pay back, belongs to the first bracket.
    return first == 1 ? capped : std::max(capped - limits[first - 1], 0.0);
}

} // namespace ravo

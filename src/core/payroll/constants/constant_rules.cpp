#include "core/payroll/constants/constant_rules.h"

#include "core/runtime/amounts.h"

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

// 22.2 / 7.4 falls just short of 3 in binary.
bool isWholeButForNoise(double value)
{
    constexpr double RelativeNoise = 1e-14;
    return value != 0 && std::abs(value - std::round(value)) <= std::abs(value) * RelativeNoise;
}

// The first and last bracket that each number covers.
constexpr std::array<std::pair<int, int>, 9> Spans{
    {{1, 1}, {2, 2}, {3, 3}, {4, 4}, {1, 2}, {2, 3}, {1, 3}, {3, 4}, {2, 4}}};

// What the base has between the bottom of one bracket and the top of another.
double partBetween(int first, int last, const Assiette& assiette)
{
    const std::array<double, 5> limits{0, assiette.plafond, assiette.plafondB, assiette.plafondC,
                                       std::numeric_limits<double>::infinity()};
    const double bottom = limits[first - 1];
    return first == 1 || assiette.base > bottom ? std::min(assiette.base, limits[last]) - bottom
                                                : 0;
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
        if (isWholeButForNoise(exact))
            return std::round(exact);
        return std::trunc(decimals == 0 ? exact : ArrondiDecimales(decimals, exact));
    }
    case Operateur::Mod: {
        const double exact = quotient(left, right, decimals);
        return isWholeButForNoise(exact) ? 0 : left - std::trunc(exact) * right;
    }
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
    const auto [first, last] = Spans.at(tranche - 1);
    double sum = 0;
    for (int bracket = first; bracket <= last; ++bracket) {
        const double part = partBetween(bracket, bracket, assiette);
        // A negative base, as in a month that takes pay back, belongs to the first bracket.
        sum += bracket == 1 ? part : std::max(part, 0.0);
    }
    return sum;
}

double montantTrancheCumulee(int tranche, const Assiette& assiette)
{
    const auto [first, last] = Spans.at(tranche - 1);
    return partBetween(first, last, assiette);
}

} // namespace ravo

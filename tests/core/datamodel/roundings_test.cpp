// The roundings that constants and declarations choose by number.
#include "core/datamodel/helpers/roundings.h"

#include <gtest/gtest.h>

#include <cmath>

namespace ravo::test {
namespace {

TEST(Roundings, APowerOfTenIgnoresBinaryNoise)
{
    struct {
        int pas, methode;
        double valeur, expected;
    } const cases[] = {
        {3, 1, 2.679, 2.67}, {3, 2, 2.671, 2.68}, {3, 1, -12.341, -12.35}, {3, 1, 1.15, 1.15},
        {3, 2, 1.1, 1.1},    {1, 0, 2.5, 3},      {1, 0, -2.5, -3},        {3, 3, 2.675, 2.68},
        {0, 1, 2.5, 2.5},    {6, 1, 2.5, 2.5},    {5, 1, 1e300, 1e300},
    };
    for (const auto& [pas, methode, valeur, expected] : cases)
        EXPECT_EQ(ArrondiPuissanceDix(pas, methode, valeur), expected) << valeur;
    EXPECT_FALSE(std::signbit(ArrondiPuissanceDix(1, MethodeArrondi::Superieur, -0.4)));
}

TEST(Roundings, TheNextWholeNumber)
{
    for (const auto& [valeur, expected] : {std::pair{2.1, 3}, {-2.5, -1}, {4, 4}, {1.1 * 100, 110}})
        EXPECT_EQ(ArrondiSelonType(valeur, TypeArrondi::EntierSuivant, 0), expected);
}

} // namespace
} // namespace ravo::test

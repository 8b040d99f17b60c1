#include "core/runtime/amounts.h"
#include "core/runtime/text_forms.h"

#include "core/platform/code_pages.h"
#include "support/core/sandbox.h"

namespace ravo {
namespace {

TEST(Amounts, PayrollRoundingIgnoresBinaryNoiseAndGoesAwayFromZero)
{
    const std::pair<double, double> cases[] = {
        {2.675, 2.68}, {1.005, 1.01},   {83.475, 83.48},   {-2.675, -2.68},
        {0.125, 0.13}, {2.67499, 2.67}, {2.6749996, 2.68}, {1e9 + 0.005, 1'000'000'000.01}};
    for (const auto& [value, rounded] : cases)
        EXPECT_EQ(ArrondiDecimales(2, value), rounded) << value;
    EXPECT_FALSE(std::signbit(ArrondiDecimales(2, -0.004)));
}

TEST(Amounts, Display)
{
    EXPECT_EQ(FormatMontant(12, 2, true, 1234567.5, true), "1 234 567,50");
    EXPECT_EQ(FormatMontant(12, 2, true, -1234567.5, true), " -1234567,50");
    EXPECT_EQ(FormatMontant(3, 0, false, 12345, false), "*345");
    EXPECT_EQ(FormatMontant(1, 0, false, -2.5, false), "2");
    EXPECT_EQ(FormatMontant(1, 0, false, 3.5, false), "4");
    EXPECT_EQ(formatAmount(-123456), "-123 456,00");
}

TEST(Text, CaseAndAccents)
{
    EXPECT_EQ(ConvertitCasse(u"Hélène d'Arc", Casse::MajusculesSansApostrophe), "HELENE D ARC");
    EXPECT_EQ(ConvertitCasse(u"éCOLE", Casse::Initiale), "Ecole");
    EXPECT_EQ(ConvertitCasse(u"ÈÀÉ"), "ÈÀE");
    EXPECT_EQ(ConvertitCasse(u"Lecœur, João, Duško"), "LECŒUR, JOAO, DUSKO");
    EXPECT_EQ(ConvertitCasse(u"Lefèvre-Traoré", Casse::MajusculesAccentuees), "LEFÈVRE-TRAORÉ");
    EXPECT_EQ(foldText(u"Èàçÿ œ"), "EACY Œ");
}

TEST(Text, FrenchMarksAndAmountsStayWhole)
{
    const QString text = avecEspacesInsecables("Tapez « Primes » : 5 %, ou 3 € ; sinon rien !");
    EXPECT_EQ(text.split(' '), (QStringList{"Tapez", "«\u00A0Primes\u00A0»\u00A0:", "5\u00A0%,",
                                            "ou", "3\u00A0€\u00A0;", "sinon", "rien\u00A0!"}));
    EXPECT_EQ(avecEspacesInsecables("de 1 234 567,89 en 2026 pour 0002 0003").split(' '),
              (QStringList{"de", "1\u00A0234\u00A0567,89", "en", "2026", "pour", "0002", "0003"}));
}

TEST(Text, CodePages)
{
    EXPECT_EQ(toCp1252(u"é€→"), "\xE9\x80?");
    EXPECT_EQ(toCp850(u"éÉ"), "\x82\x90");
    for (int code = 0; code < 256; ++code)
        EXPECT_EQ(toCp1252(fromCp1252(char(code))), char(code));
}

} // namespace
} // namespace ravo

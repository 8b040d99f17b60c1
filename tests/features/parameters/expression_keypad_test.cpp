#include "features/parameters/constants/expression_keypad.h"

#include <gtest/gtest.h>

namespace ravo::test {
namespace {

TEST(ExpressionKeypad, KeepsToTheGrammar)
{
    EXPECT_FALSE(FORMCALC_Erreur("&SMIC*1,5+#3:2"));
    for (const QString& text : QStringList{"", "&smic", "&1A", "&ABCDEFGHIJK", "#0", "#3:", "1,2,3",
                                           "+1", "1+", "1 +2", QString("1+").repeated(40) + "x"})
        EXPECT_TRUE(FORMCALC_Erreur(text)) << qPrintable(text);

    QString text, state;
    ClavierExpression keypad(text, state, {.capacite = 9, .chooseReference = [] { return "3"; }});
    for (const int key : {222, 211, 220, 220, 215, 224, 224, 206, 220, 228, 210})
        keypad.execute(key);
    EXPECT_EQ(text + state, "1,5*#3:E");
    for (const int key : {212, 212, 212})
        keypad.execute(key);
    EXPECT_EQ(text + state, "1,5*#3:22 ");
    keypad.execute(227);
    EXPECT_EQ(text, "1,5*");
}

} // namespace
} // namespace ravo::test

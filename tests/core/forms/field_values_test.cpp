#include "core/forms/character_sets.h"
#include "core/forms/decimals.h"
#include "core/forms/field_input.h"
#include "core/forms/field_text.h"
#include "core/forms/key_texts.h"
#include "core/forms/typing.h"
#include "core/forms/valeur.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"
#include "support/core/sandbox.h"

namespace ravo {
namespace {

DescripteurChamp fieldOf(FieldKind type, int length, int decimals = 0, bool withSign = false)
{
    DescripteurChamp field;
    field.TypeChamp = type;
    field.LG = length;
    field.Decimales = decimals;
    field.Signe = withSign;
    return field;
}

bool typeInto(const DescripteurChamp& field, const QString& text, const ValueRef& target)
{
    return storeTypedText(field, text, target, MASQUE_Lit(field.Numero));
}

class WithTexts {
public:
    explicit WithTexts(KeyedTexts texts) { installProgramTexts(std::move(texts)); }
    ~WithTexts() { installProgramTexts(before_); }

private:
    KeyedTexts before_ = programTexts();
};

TEST(InputMasks, CompleteTheTypedText)
{
    const struct {
        const char *form, *typed;
        int justification;
        bool maximum;
        const char* completed;
    } cases[] = {
        {"EEEE", "12", 1, false, "0012"},
        {"EEEE", "12", 0, false, "1200"},
        {"AA-EEEE", "AB-12", 1, false, "AB-0012"},
        {"AA-EEEE", "A", 1, false, "_A-0000"},
        {"EEEE", "12", 0, true, "1299"},
        {"EEEE", "12", 1, true, "0012"},
        {"LAB", "", 1, true, "ZZ?"},
        {"EE", "1234", 1, false, "1234"},
    };
    for (const auto& c : cases) {
        MASQUE_Definit(3, c.form, u'_', u'0', u' ', c.justification);
        EXPECT_EQ(MASQUE_Applique(3, c.maximum, c.typed), c.completed) << c.form << ' ' << c.typed;
    }
    MASQUE_Definit(11, "EEEE");
    EXPECT_EQ(MASQUE_Applique(11, false, "1"), "1");
}

TEST(InputMasks, CheckStoredAndTypedCodes)
{
    MASQUE_Definit(3, "LA-EE");
    EXPECT_TRUE(MASQUE_Verifie(3, u"a1-0"));
    for (const char* wrong : {"11-00", "A1+00", "A1-A0", "A1-000"})
        EXPECT_FALSE(MASQUE_Verifie(3, QString(wrong))) << wrong;

    const MasqueSaisie mask = MASQUE_Lit(3);
    EXPECT_EQ(mask.arrange(u"AB12"), "AB-12");
    EXPECT_EQ(mask.arrange(u"A-12"), "A1-2") << "after a deletion before the literal";
    EXPECT_FALSE(mask.arrange(u"ABC"));
    EXPECT_FALSE(mask.arrange(u"A²"));

    DescripteurChamp field = fieldOf(FieldKind::Mask, 7);
    field.Numero = 3;
    field.MinMaj = 1;
    MASQUE_Definit(3, "AA-EEEE", u' ', u'0', u' ', 1);
    ShortString<7> code;
    ASSERT_TRUE(typeInto(field, " ab12 ", code));
    EXPECT_EQ(code.text(), "AB-0012");
    ASSERT_TRUE(typeInto(field, " ", code));
    EXPECT_TRUE(code.isEmpty());
}

TEST(TypedNumbers, StayWithinTheFieldAndItsValue)
{
    const struct {
        FieldKind type;
        int length;
        bool withSign;
        const char *accepted, *refused;
    } cases[] = {
        {FieldKind::LongInt, 5, true, "-99 999", "100000"},
        {FieldKind::LongInt, 10, false, "2147483647", "2147483648"},
        {FieldKind::LongInt, 12, true, "-2147483648", "1,5"},
        {FieldKind::SmallInt, 5, false, "32767", "-1"},
        {FieldKind::Word, 5, true, "65535", "-1"},
        {FieldKind::Byte, 2, false, "99", "100"},
        {FieldKind::Byte, 3, false, "255", "300"},
        {FieldKind::Double, 9, false, "9999999.99", "10000000"},
        {FieldKind::Real48, 9, true, "-,5", "12a"},
    };
    for (const auto& c : cases) {
        const DescripteurChamp field = fieldOf(c.type, c.length, 2, c.withSign);
        double value = 0;
        EXPECT_TRUE(typeInto(field, c.accepted, value)) << c.accepted;
        EXPECT_FALSE(typeInto(field, c.refused, value)) << c.refused;
        EXPECT_EQ(value, parseNumber(QString(c.accepted)));
    }
    Byte small = 7;
    EXPECT_FALSE(typeInto(fieldOf(FieldKind::LongInt, 6), "256", small));
    EXPECT_EQ(parseNumber(u"-1 234,5"), -1234.5);
}

TEST(TypedNumbers, GroupThousandsAsPeopleDo)
{
    const DescripteurChamp amount = fieldOf(FieldKind::Double, 12, 2);
    const DescripteurChamp whole = fieldOf(FieldKind::LongInt, 9);
    const DescripteurChamp constant = fieldOf(FieldKind::Constant, 10, 2);
    const struct {
        const char* text;
        std::optional<double> amount, whole;
    } cases[] = {
        {"1.250,50", 1250.5, {}},        {"1,250.50", 1250.5, {}}, {"1.250.50", 1250.5, {}},
        {"1.250.000", 1250000, 1250000}, {"12,345", {}, 12345},    {"1250.5", 1250.5, {}},
        {"1.250", 1250, 1250},           {"1,000", {}, 1000},      {"12.50,5", {}, {}},
        {"1 250 000,5", 1250000.5, {}},  {"12 34", {}, {}},        {"1 250", 1250, 1250},
    };
    for (const auto& c : cases) {
        double typed = -1;
        EXPECT_EQ(typeInto(amount, c.text, typed), c.amount.has_value()) << c.text;
        EXPECT_EQ(typed, c.amount.value_or(-1)) << c.text;
        Operand operand = Operand::ofValue(-1);
        typeInto(constant, c.text, operand);
        EXPECT_TRUE(VALEUR_Egale(operand, Operand::ofValue(c.amount.value_or(-1)))) << c.text;
        double number = -1;
        typeInto(whole, c.text, number);
        EXPECT_EQ(number, c.whole.value_or(-1)) << c.text;
    }
    const DescripteurChamp rate = fieldOf(FieldKind::Double, 9, 3);
    double typed = 7;
    EXPECT_FALSE(typeInto(rate, "1.250", typed));
    EXPECT_THAT(whyRefused(rate, "1.250", 0).toStdString(), testing::HasSubstr("1250 ou 1,25"));
}

TEST(TypedDates, HaveTheirTrueCentury)
{
    for (const char* text : {"15/01/26", "15/01/2026", "150126", "15012026", "15.1.26"})
        EXPECT_EQ(parseDate(QString(text)), JourDepuisDate(15, 1, 2026)) << text;
    EXPECT_EQ(parseDate(u"15/03/1962"), JourDepuisDate(15, 3, 1962));
    EXPECT_EQ(parseDate(u" "), 0);
    for (const char* text :
         {"31/02/2026", "01/01/2070", "31/12/1919", "01/13/07", "15/01/202", "15/01"})
        EXPECT_FALSE(parseDate(QString(text))) << text;

    setAnneeDesDates([] { return 2031; });
    Day typed = 0;
    for (const char* text : {"7/7", "07/07/", "7.7"}) {
        EXPECT_TRUE(typeInto(fieldOf(FieldKind::Date, 10), text, typed)) << text;
        EXPECT_EQ(typed, JourDepuisDate(7, 7, 2031)) << text;
    }
    EXPECT_FALSE(typeInto(fieldOf(FieldKind::Date, 10), "29/2", typed));
    setAnneeDesDates({});

    EXPECT_EQ(parseTime(u"13:45"), 825);
    EXPECT_EQ(parseTime(u"830"), 510);
    EXPECT_EQ(parseTime(u"8h"), 480);
    EXPECT_FALSE(parseTime(u"24:10"));
    EXPECT_FALSE(parseTime(u"10:60"));
}

TEST(Keystrokes, AreShapedOrRefusedOneByOne)
{
    const struct {
        DescripteurChamp field;
        const char *keys, *shown;
    } cases[] = {
        {fieldOf(FieldKind::Date, 10), "15012026", "15/01/2026"},
        {fieldOf(FieldKind::Date, 10), "1/1.26", "01/01/26"},
        {fieldOf(FieldKind::Date, 10), "321/132x20267", "31/12/2026"},
        {fieldOf(FieldKind::Date, 10), "5/2/2026", "05/02/2026"},
        {fieldOf(FieldKind::Time, 5), "253045", "23:04"},
        {fieldOf(FieldKind::Time, 5), "930", "09:30"},
        {fieldOf(FieldKind::Double, 5, 2, true), "-1a234.5678", "-123.567"},
        {fieldOf(FieldKind::Double, 9, 2), "1.250,50", "1.250,50"},
        {fieldOf(FieldKind::Byte, 3), "-2565", "255"},
        {fieldOf(FieldKind::Constant, 10), "smic", "SMIC"},
    };
    for (const auto& c : cases) {
        QString text;
        for (const QChar key : QString(c.keys))
            text = shapeTypedText(c.field, {}, text + key, true).value_or(text);
        EXPECT_EQ(text, c.shown) << c.keys;
    }
}

TEST(Keystrokes, StepOnePartOfADateOrTime)
{
    using enum SteppedPart;
    EXPECT_EQ(stepDate(JourDepuisDate(1, 1, 2007), First, -1), JourDepuisDate(31, 1, 2007));
    EXPECT_EQ(stepDate(JourDepuisDate(1, 1, 2007), Whole, -1), JourDepuisDate(31, 12, 2006));
    EXPECT_EQ(stepDate(JourDepuisDate(31, 3, 2007), Second, 1), JourDepuisDate(30, 4, 2007));
    EXPECT_EQ(stepDate(JourDepuisDate(5, 12, 2007), Second, 1), JourDepuisDate(5, 1, 2007));
    EXPECT_EQ(stepDate(DernierJour, Third, 1), DernierJour);
    EXPECT_EQ(stepTime(HEURE_Compose(10, 0), Second, -1), HEURE_Compose(10, 59));
    EXPECT_EQ(stepTime(HEURE_Compose(0, 30), First, -1), HEURE_Compose(23, 30));
    EXPECT_EQ(stepTime(HEURE_Compose(23, 59), Whole, 1), 0);
}

TEST(TypedConstants, AreMarkedAsEnteredAndKeepTheirOtherFlags)
{
    const DescripteurChamp field = fieldOf(FieldKind::Constant, 10, 2);
    Operand value = Operand::ofCode(u"SMIC", 0x04);
    ASSERT_TRUE(typeInto(field, "1 234,567", value));
    EXPECT_EQ(value, Operand::ofValue(1234.57, 0x84));
    ASSERT_TRUE(typeInto(field, "plafond", value));
    EXPECT_EQ(value, Operand::ofCode(u"PLAFOND", 0x84));
    for (const char* mistyped : {"12,5,0", "12:30", "100 %", "12\t13"})
        EXPECT_FALSE(typeInto(field, mistyped, value)) << mistyped;
    EXPECT_TRUE(VALEUR_Egale(value, Operand::ofCode(u"PLAFOND")));
    EXPECT_FALSE(VALEUR_Egale(Operand::ofValue(1), Operand::ofValue(2)));
}

TEST(ImportedText, IsConvertedByType)
{
    using enum ImportError;
    constexpr double unchanged = -7;
    const double day = JourDepuisDate(15, 3, 2026);
    const struct {
        FieldKind type;
        int layout;
        const char* text;
        ImportError error;
        double value;
    } cases[] = {
        {FieldKind::Byte, 0, " 12 ", None, 12},
        {FieldKind::Byte, 0, " 1 2", NotANumber, unchanged},
        {FieldKind::Byte, 0, "300", TooLarge, unchanged},
        {FieldKind::Byte, 0, "12a", NotANumber, unchanged},
        {FieldKind::SmallInt, 0, "70000", TooLarge, unchanged},
        {FieldKind::LongInt, 0, "1,5", NotANumber, unchanged},
        {FieldKind::Double, 0, "-1 234,5", None, -1234.5},
        {FieldKind::Double, 0, "    ", None, unchanged},
        {FieldKind::Boolean, 0, " o", None, 1},
        {FieldKind::Boolean, 0, "x", NotYesOrNo, unchanged},
        {FieldKind::Enumeration, 0, "1 2", NotANumber, unchanged},
        {FieldKind::Date, 0, "15-03-26", None, day},
        {FieldKind::Date, 0, "31/02/05", Date, unchanged},
        {FieldKind::Date, 0, "00/00/00", None, 0},
        {FieldKind::Date, 1, " 0 0 0", None, 0},
        {FieldKind::Date, 6, "20260315", None, day},
        {FieldKind::Date, 8, "260315", None, day},
        {FieldKind::Date, 7, "15/03/1926", None, double(JourDepuisDate(15, 3, 1926))},
        {FieldKind::Date, 2, "03/26", Date, unchanged},
        {FieldKind::Time, 0, "13h45", None, 825},
        {FieldKind::Time, 0, "2400", Time, unchanged},
    };
    for (const auto& c : cases) {
        DescripteurChamp field = fieldOf(c.type, 10);
        field.FormatS = c.layout;
        double value = unchanged;
        EXPECT_EQ(storeImportedText(field, c.text, value), c.error) << c.text;
        EXPECT_EQ(value, c.value) << c.text;
    }
}

TEST(FieldText, FixedColumnsAndScreensDiffer)
{
    SAISVARS_FixeNbDecimales(GenreDecimales::Taux, 3);
    DescripteurChamp rate = fieldOf(FieldKind::Double, 12, GenreDecimales::Taux);
    rate.Millier = 1;
    double value = -1234.5;
    EXPECT_EQ(fieldText(rate, value), "   1 234,500");
    for (const auto& [number, shown] : std::initializer_list<std::pair<double, const char*>>{
             {-1234.5, "-1 234,50"}, {0.016, "0,016"}, {125, "125,00"}, {-0.0001, "0,00"}}) {
        value = number;
        EXPECT_EQ(displayText(rate, value), shown);
    }

    Day day(JourDepuisDate(15, 1, 2026));
    EXPECT_EQ(fieldText(fieldOf(FieldKind::Date, 8), day), "15/01/26");
    EXPECT_EQ(displayText(fieldOf(FieldKind::Date, 8), day), "15/01/2026");

    int minutes = 0;
    EXPECT_EQ(fieldText(fieldOf(FieldKind::Time, 5), minutes), "00:00");
    EXPECT_EQ(displayText(fieldOf(FieldKind::Time, 5), minutes), "");
    EXPECT_EQ(HEURE_Formate(1440), "00:00");
    EXPECT_EQ(HEURE_Formate(75, 4), "01:1");

    QString secret = "abc";
    EXPECT_EQ(displayText(fieldOf(FieldKind::Password, 8), secret), "");
}

TEST(FieldText, ChoicesComeFromTheirCodeTable)
{
    const WithTexts texts({{"S9001 ", "Jours"}, {"S9001A", "Lund"}, {"S9001C", "Merc"}});
    DescripteurChamp field = fieldOf(FieldKind::Enumeration, 3);
    field.CodeMulti = 9001;
    Byte choice = 2;
    EXPECT_EQ(displayText(field, choice), "Merc");

    field.TypeChamp = FieldKind::Set;
    BitSet<32> days;
    days.set('A');
    days.set('C');
    EXPECT_EQ(fieldText(field, days), "Lund;");
    EXPECT_EQ(displayText(field, days), "Lund, Merc");
    field.GereEcran = 10;
    EXPECT_EQ(fieldText(field, days), "0;2;");
}

TEST(KeyedTables, GiveCharacterSetsAndButtonKeys)
{
    const WithTexts texts({{"CAR05 ", ";A;48..57;x1;300"},
                           {"ACCL  ", "63=F5;"},
                           {"MESS  ", "7=81;7=63;"},
                           {"MESSC ", "111=16;"}});
    const JeuCaracteres set = SUNT_JeuCaracteres(5);
    EXPECT_TRUE(set.contains(u'z') && set.contains(u'9'));
    EXPECT_FALSE(set.contains(u'-') || set.contains(u'é'));
    EXPECT_TRUE(SUNT_JeuCaracteres(0).contains(u'€'));
    EXPECT_FALSE(SUNT_JeuCaracteres(0).contains(u'ł')) << "records could not hold it";

    EXPECT_EQ(STRACCEL_NomTouche(STRACCEL_Touche(7)), "F5");
    EXPECT_EQ(keyCombination(STRACCEL_Touche(7)), QKeyCombination(Qt::Key_F5));
    EXPECT_EQ(keyCombination(STRACCEL_Touche(111)), Qt::CTRL | Qt::Key_P);
    EXPECT_EQ(keyCombination(STRACCEL_Touche(8)).key(), Qt::Key_unknown);
}

} // namespace
} // namespace ravo

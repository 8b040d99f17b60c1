#include "core/forms/input_masks.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "support/ui/opened_addresses.h"
#include "toolkit/fields/addresses.h"
#include "toolkit/fields/choices/choice_fields.h"
#include "toolkit/fields/displays/chart.h"
#include "toolkit/fields/displays/picture.h"
#include "toolkit/fields/displays/rich_text.h"
#include "toolkit/fields/field_screen.h"
#include "toolkit/windows/frame.h"
#include "toolkit/windows/hint.h"
#include "toolkit/windows/screen_services.h"

#include <QApplication>
#include <QBuffer>
#include <QCheckBox>
#include <QDir>
#include <QGraphicsView>
#include <QLineEdit>
#include <QMenuBar>
#include <QRadioButton>
#include <QTextBlock>
#include <QTextBrowser>

namespace ravo::test {
namespace {

using Fields = FieldScreen;

TEST_F(Fields, AChartFollowsItsWindow)
{
    Scenario user;
    open(user, "<Champ TypeChamp='graphique'/>");
    const TGraph2& chart = *user.screen().find<TGraph2>();
    const auto& view = *static_cast<QGraphicsView*>(chart.editor());
    for (const QSize size : {QSize(500, 300), QSize(800, 400)}) {
        user.run([&] { user.screen().window()->resize(size); });
        const QRectF extents = chart.scene().sceneRect();
        EXPECT_EQ(extents.height(), 1000);
        const QPoint corner = view.mapFromScene(extents.bottomRight());
        EXPECT_NEAR(corner.x(), chart.width(), 1);
        EXPECT_NEAR(corner.y(), chart.height(), 1);
    }
}

TEST_F(Fields, TabbingThroughEveryTypeChangesNoByte)
{
    struct {
        FixedText<6> fixed =
            std::bit_cast<FixedText<6>>(std::array{'a', 'b', '\0', '\0', ' ', ' '});
        ShortString<10> text = "été  ", password = "secret", code = "  7", path = "dossier";
        ShortString<30> memo = "un\r\ndeux\r\n", mail = "a@b.fr", url = "www.b.fr";
        Byte byte = 250, check = 7, choice = 2, radio = 9;
        Int16 small = -5, time = 1440;
        Int32 large = 123456789;
        Real real = 1.23456789;
        Real4 single = 0.1f;
        Day day{Jour31Decembre1979};
        Operand constant = Operand::ofValue(2.71828, 0x04);
        BitSet<4> set{{0xF3, 1, 2, 3}};
    } record;
    const auto before = record;
    bind({record.fixed,  record.text,   record.password, record.code,     record.path,
          record.memo,   record.mail,   record.url,      record.byte,     record.check,
          record.choice, record.radio,  record.small,    record.time,     record.large,
          record.real,   record.single, record.day,      record.constant, record.set});
    int validated = 0;
    context->onValidate(1, [&](FieldCall&) { return ++validated, Answer::Yes; });
    MASQUE_Definit(9, "EEEEE", u' ', u'0', u' ', 1);

    QByteArray fields;
    for (int number = 1; const QByteArray type : {"'texte-fixe'",
                                                  "'texte' MinMaj='1'",
                                                  "'mot-de-passe'",
                                                  "'masque' Numero='9'",
                                                  "'chemin'",
                                                  "'memo' Lignes='2'",
                                                  "'mel'",
                                                  "'url'",
                                                  "'octet' LG='2'",
                                                  "'case'",
                                                  "'choix' CodeMulti='9901'",
                                                  "'radio' CodeMulti='9901'",
                                                  "'entier'",
                                                  "'heure'",
                                                  "'long'",
                                                  "'reel'",
                                                  "'simple'",
                                                  "'date'",
                                                  "'constante' Decimales='2'",
                                                  "'ensemble' CodeMulti='9901' ParLigne='3'"}) {
        const QByteArray n = QByteArray::number(number++);
        fields += "<Champ Label='C" + n + "' NoFonction='1' n='" + n + "' TypeChamp=" + type + "/>";
    }
    Scenario user;
    open(user, fields);
    for (int tab = 0; tab < 20; ++tab)
        user.press(Qt::Key_Tab);

    EXPECT_EQ(validated, 20);
    EXPECT_EQ(user.beeps(), 0);
    EXPECT_EQ(std::memcmp(&record, &before, sizeof record), 0);

    user.fill("C19", "12,5");
    EXPECT_EQ(record.constant, Operand::ofValue(12.5, 0x84));
    user.fill("C19", "2 100 €");
    EXPECT_EQ(record.constant, Operand::ofValue(2100, 0x84));
}

TEST_F(Fields, ARefusedValueKeepsTheFocusHoweverTheFieldIsLeft)
{
    Int16 age = 30;
    bool checked = false;
    bind({age, checked});
    int boxes = 0;
    context->onValidate(1, [&](FieldCall& call) {
        if (call.value.integer() < 100)
            return Answer::Yes;
        ++boxes;
        MAIN_AfficheBoite(Boite::Information, "Trop grand");
        return Answer::No;
    });
    Scenario user;
    open(user, "<Onglets><Page Title='Un'>"
               "<Champ Label='Âge' TypeChamp='entier' NoFonction='1' n='1'/>"
               "<Champ Label='Cadre' TypeChamp='case' n='2'/>"
               "</Page><Page Title='Deux'><Champ Label='Suite'/></Page></Onglets>");
    const std::function<void()> waysOut[] = {[&] { user.press(Qt::Key_Tab); },
                                             [&] { user.click("Cadre"); },
                                             [&] { user.click("Deux"); }};

    for (const auto& leave : waysOut) {
        boxes = 0;
        user.type("200");
        leave();
        EXPECT_THAT(user.boxText(), Says("Trop grand"));
        user.press(Qt::Key_Return);
        EXPECT_EQ(boxes, 1);
        EXPECT_EQ(user.focusedLabel(), "Âge");
        EXPECT_EQ(user.text("Âge"), "30");
    }
    EXPECT_EQ(age, 30);
    EXPECT_EQ(user.text("Cadre"), "0");
    EXPECT_FALSE(user.shows("Suite"));
}

TEST_F(Fields, ADateKeepsItsCenturyOrIsRefused)
{
    Day day;
    bind({day});
    Scenario user;
    open(user, "<Champ Label='Le' TypeChamp='date' n='1'/><Champ Label='Suite'/>");

    user.fill("Le", "15/01/26");
    EXPECT_EQ(user.text("Le"), "15/01/2026");
    user.fill("Le", "15031962");
    EXPECT_EQ(day, JourDepuisDate(15, 3, 1962));
    for (const char* wrong : {"31/02/2026", "01/01/2070"}) {
        user.fill("Le", wrong);
        EXPECT_EQ(user.focusedLabel(), "Le");
        EXPECT_EQ(day, JourDepuisDate(15, 3, 1962));
    }
    EXPECT_EQ(user.beeps(), 2);

    user.press(Qt::Key_Home);
    user.type("2104");
    user.press(Qt::Key_Up);
    EXPECT_EQ(user.text("Le"), "21/05/1962") << "digits overwrite, Up steps the part at the caret";

    user.press(Qt::Key_F2);
    user.press(Qt::Key_Right);
    EXPECT_EQ(user.text("Le"), "22/05/1962");
    user.press(Qt::Key_Escape);
    EXPECT_EQ(user.text("Le"), "21/05/1962");
    user.press(Qt::Key_F2);
    user.press(Qt::Key_Down);
    user.press(Qt::Key_Return);
    user.press(Qt::Key_Tab);
    EXPECT_EQ(day, JourDepuisDate(28, 5, 1962));
}

TEST_F(Fields, ARefusedTextOrKeySaysWhy)
{
    Day day;
    Real amount;
    Byte count = 0;
    ShortString<3> code;
    bind({day, amount, count, code});
    Scenario user;
    open(user, "<Champ Label='Le' TypeChamp='date' n='1'/>"
               "<Champ Label='Montant' TypeChamp='reel' Signe='0' n='2'/>"
               "<Champ Label='Parts' TypeChamp='octet' n='3'/>"
               "<Champ Label='Code' CarPermis='3' n='4'/>");

    const std::array<const char*, 3> cases[] = {
        {"Le", "31/02/26", "« 31/02/26 » n'est pas une date"},
        {"Montant", "-", "négatif"},
        {"Montant", "1,234", "2 décimales"},
        {"Parts", "1,5", "entier"},
        {"Parts", "300", "trop grand"},
        {"Code", "1234", "3 caractères"},
        {"Code", "a", "pas admis"}};
    for (const auto& [label, typed, reason] : cases) {
        user.fill(label, typed);
        user.press(Qt::Key_Tab);
        EXPECT_THAT(shownHint(), Says(reason));
    }
}

TEST_F(Fields, ARefusedKeyNeverLeavesAnotherNumber)
{
    Day day;
    Real amount = 8;
    Byte count = 1;
    bind({day, amount, count});
    Scenario user;
    open(user, "<Champ Label='Le' TypeChamp='date' n='1'/>"
               "<Champ Label='Montant' TypeChamp='reel' Signe='0' n='2'/>"
               "<Champ Label='Parts' TypeChamp='octet' n='3'/>");

    const std::array<const char*, 2> cases[] = {{"Le", "15/13/26"},  {"Montant", "-4"},
                                                {"Montant", "7h30"}, {"Montant", "12:30"},
                                                {"Parts", "2,5"},    {"Parts", "1234"}};
    for (const auto& [label, typed] : cases) {
        user.fill(label, typed);
        EXPECT_EQ(user.focusedLabel(), label) << typed;
    }
    EXPECT_EQ(day, 0);
    EXPECT_EQ(amount, 8);
    EXPECT_EQ(count, 1);

    user.fill("Montant", "12%");
    EXPECT_EQ(amount, 12);
}

TEST_F(Fields, AClickSelectsAnAmountAndASecondOnePlacesTheCaret)
{
    Real amount = 7;
    bind({amount});
    Scenario user;
    open(user, "<Champ Label='Nom'/><Champ Label='Montant' TypeChamp='reel' n='1'/>");
    QWidget& editor = *user.field("Montant").editor();
    const QPoint beforeTheDigits(8, editor.height() / 2);

    user.click(editor, beforeTheDigits);
    user.type("12");
    user.press(Qt::Key_Tab);
    EXPECT_EQ(amount, 12);

    user.click(editor, beforeTheDigits);
    user.click(editor, beforeTheDigits);
    user.type("3");
    user.press(Qt::Key_Tab);
    EXPECT_EQ(amount, 312);
}

TEST_F(Fields, AButtonKeepsTheAccessKeyThatItSharesWithTheMenuBar)
{
    int pressed = 0;
    context->onRequest(1, [&](ScreenCall&) { return ++pressed, ScreenAnswer::Stay; });
    Scenario user;
    user.frame().menuBar()->addMenu("&Aide")->addAction("Guide");
    user.defineScreen(screenNumber, "<Ecran Title='Essai'><Champ Label='Nom'/>"
                                    "<Bouton Label='&amp;Ajouter' Message='30'/></Ecran>");
    user.open(screenNumber, context, {.workspace = true});

    user.press(Qt::Key_A, Qt::AltModifier);
    user.press(Qt::Key_A, Qt::AltModifier);
    EXPECT_EQ(pressed, 2);
}

TEST_F(Fields, TextsAreKeptToWhatTheirValueHolds)
{
    FixedText<5> fixed;
    ShortString<8> name, memo, folder;
    bind({fixed, name, memo, folder});
    Scenario user;
    open(user, "<Champ Label='Fixe' TypeChamp='texte-fixe' CarPermis='3' n='1'/>"
               "<Champ Label='Nom' LG='30' MinMaj='1' n='2'/>"
               "<Champ Label='Note' TypeChamp='memo' n='3'/>"
               "<Champ Label='Dossier' TypeChamp='chemin' n='4'/>");

    user.fill("Fixe", "1a2");
    EXPECT_EQ(fixed.bytes(), "12   ");
    user.fill("Nom", "hélène  dupont");
    EXPECT_EQ(name.text(), "HELENE");
    user.type("ab");
    user.press(Qt::Key_Return);
    user.type("cdefgh");
    user.press(Qt::Key_Tab);
    EXPECT_EQ(memo.text(), "ab\r\ncdef");
    EXPECT_THAT(shownHint(), Says("au plus 8 caractères"));

    user.fill("Dossier", "/tmp/Été");
    EXPECT_TRUE(folder.isEmpty()) << "with its final separator it would be cut";
    user.file = "/Été";
    user.press(Qt::Key_F5);
    EXPECT_EQ(folder.text(), "/Été/");
}

TEST_F(Fields, AMaskIsCopiedWhenTheFieldIsFormatted)
{
    ShortString<7> code;
    bind({code});
    MASQUE_Definit(9, "LL-EEEE", u' ', u'0', u' ', 1);
    Scenario user;
    open(user, "<Champ Label='Code' TypeChamp='masque' Numero='9' MinMaj='1' n='1'/>");

    MASQUE_Definit(9, "EEE", u' ', u' ', u' ', 1);
    user.fill("Code", "ab1x2");
    EXPECT_EQ(code.text(), "AB-0012");
    user.run([&] { ReformateChamp(user.field("Code").descripteur()); });
    user.fill("Code", "7");
    EXPECT_EQ(code.text(), "  7");
    EXPECT_EQ(user.text("Code"), "7");
}

TEST_F(Fields, ZoomAndExtendedStatesReachTheUser)
{
    ShortString<5> code;
    Operand amount;
    bind({code, amount});
    QStringList asked;
    context->onValidate(1, [&](FieldCall& call) {
        if (!call.zoom())
            return Answer::Yes;
        asked << call.value.text();
        call.value.setText(u"URS");
        return Answer::YesRedisplay;
    });
    context->onField(2,
                     [&](FieldCall&) { return code.isEmpty() ? Answer::Yes : Answer::Calculated; });
    Scenario user;
    open(user, "<Champ Label='Caisse' Zoom='1' NoFonction='1' n='1'/>"
               "<Champ Label='Montant' TypeChamp='constante' NoFonction='2' n='2'/>");

    user.type("U");
    user.press(Qt::Key_F5);
    user.press(Qt::Key_F10);
    user.click(*user.field("Caisse").findChild<QAbstractButton*>());
    EXPECT_EQ(asked, (QStringList{"U", "URS", "URS"}));
    EXPECT_EQ(user.text("Montant"), "(Calculé)");
    EXPECT_FALSE(user.enabled("Montant"));
}

TEST_F(Fields, ChoicesAreValidatedAtOnceAndMappedByLetter)
{
    Byte combo = 0, radio = 0;
    BitSet<2> bits{{0x01, 0x80}}, set;
    bind({combo, radio, bits, set});
    context->onValidate(1, [](FieldCall& call) { return yesIf(call.value.integer() != 1); });
    Scenario user;
    open(user, "<Champ Label='Combo' TypeChamp='choix' CodeMulti='9901' NoFonction='1' n='1'/>"
               "<Champ Label='Radio' TypeChamp='radio' CodeMulti='9901' NoFonction='1' n='2'/>"
               "<Champ TypeChamp='membre' CodeMulti='9901' Valeur='3' n='3'/>"
               "<Champ Label='Set' TypeChamp='ensemble' CodeMulti='9901' n='4'/>");

    user.choose("Combo", "Année");
    EXPECT_EQ(combo, 3);
    user.choose("Combo", "Trimestre");
    EXPECT_EQ(user.text("Combo"), "Année");

    auto& list = static_cast<TListChamps&>(user.field("Combo"));
    list.RetireCodes(0b1001);
    EXPECT_EQ(user.text("Combo"), "");
    user.press(Qt::Key_Tab);
    EXPECT_EQ(combo, 3) << "with no current choice the stored one stays";
    list.AjouteTousCodes();
    EXPECT_EQ(list.choices(), choicesOf(9901));

    user.press(Qt::Key_Right);
    EXPECT_EQ(user.text("Radio"), "Mois") << "refused";
    user.run([&] {
        ActiveChoixGroupe(user.field("Radio").descripteur(), 1, false);
        user.screen().Reaffiche();
    });
    user.press(Qt::Key_Right);
    EXPECT_EQ(radio, 3);

    user.press(Qt::Key_Tab);
    user.press(Qt::Key_Space);
    EXPECT_EQ(bits, (BitSet<2>{{0x09, 0x80}}));
    user.click(*user.field("Set").findChildren<QCheckBox*>().last());
    EXPECT_EQ(set, (BitSet<2>{{0x08, 0}})) << "a choice has the same bit in both";
}

TEST_F(Fields, ButtonsSendTheirNumberToTheScreenOrToTheField)
{
    std::vector<int> toField, toScreen;
    context->onValidate(
        1, [&](FieldCall& call) { return toField.push_back(call.command), Answer::Yes; });
    context->onRequest(1, [&](ScreenCall& call) {
        toScreen.push_back(call.request);
        return ScreenAnswer::Nothing;
    });
    Scenario user;
    open(user, "<Champ Label='Nom' NoFonction='1'/><Bouton Ttype='1' Message='113'/>"
               "<Bouton Message='111'/>");

    user.click("Créer");
    user.click("Imprimer");
    user.press(Qt::Key_P, Qt::ControlModifier);
    EXPECT_EQ(toField, (std::vector{113, 0, 0}));
    EXPECT_EQ(toScreen, (std::vector{111, 111}));
    EXPECT_EQ(user.focusedLabel(), "Nom");
}

TEST_F(Fields, PicturesAndDocumentsAreShownFromTheirFiles)
{
    QImage photo(20, 30, QImage::Format_RGB32);
    photo.fill(Qt::red);
    QDir().mkdir("photos");
    photo.save("photos/a.bmp");
    writeFile("aide.rtf",
              R"({\rtf1\ansi{\fonttbl{\f0 Arial;}}{\colortbl;\red255\green0\blue0;}{\*\x caché})"
              R"(\qc\b\cf1 Pay\'e9\b0  10\u8364?\par\pard Voir HPLNK\{le guide,GUIDE.PDF\} )"
              R"(HPLNK\{ ,x\}}}\')");
    QString picture = ".\\PHOTOS\\A.BMP", document = ".\\AIDE.RTF";
    bind({picture, document});
    Scenario user;
    open(user, "<Champ Label='Photo' TypeChamp='image' n='1'/>"
               "<Champ Label='Aide' TypeChamp='texte-riche' n='2'/>");

    const auto& shown = static_cast<TPicture&>(user.field("Photo"));
    EXPECT_EQ(shown.picture().size(), photo.size());
    const QTextDocument& text = *user.field("Aide").findChild<QTextBrowser*>()->document();
    EXPECT_THAT(text.toPlainText().toStdString(),
                testing::StartsWith("Payé 10€\nVoir le guide HPLNK{ ,x}"));
    EXPECT_EQ(text.find("Pay").charFormat().fontWeight(), QFont::Bold);
    EXPECT_EQ(text.find("Pay").charFormat().foreground().color(), Qt::red);
    EXPECT_EQ(text.firstBlock().blockFormat().alignment(), Qt::AlignHCenter);
    EXPECT_TRUE(text.find("guide").charFormat().isAnchor());
    EXPECT_FALSE(text.find("Voir").charFormat().isAnchor());

    writeFile("notes.txt", "\xe9t\xe9");
    picture = "absent.jpg";
    document = "notes.txt";
    user.run([&] { user.screen().Reaffiche(); });
    EXPECT_TRUE(shown.picture().isNull());
    EXPECT_EQ(text.toPlainText(), "été");
}

TEST(Pictures, OnlyTheBeginningOfAFileIsNoPicture)
{
    QImage photo(60, 40, QImage::Format_RGB32);
    photo.fill(Qt::red);
    for (const char* format : {"BMP", "JPG", "PNG"}) {
        QBuffer file;
        ASSERT_TRUE(photo.save(&file, format));
        EXPECT_EQ(readWholePicture(file.data()).size(), photo.size()) << format;
        EXPECT_TRUE(readWholePicture(file.data().left(file.data().size() * 2 / 3)).isNull())
            << format;
    }
}

TEST(Addresses, OnlyOpenWhatTheyClaimToBe)
{
    OpenedAddresses desktop;
    writeFile("run.sh", "#!/bin/sh\n");
    QFile::setPermissions("run.sh", QFile::ReadOwner | QFile::ExeOwner);

    EXPECT_TRUE(openWebAddress(" www.urssaf.fr/taux "));
    EXPECT_TRUE(MAPI_EnvoieMail("a@b.fr?attach=/etc/passwd"));
    EXPECT_FALSE(openWebAddress("file:///bin/sh"));
    EXPECT_FALSE(openWebAddress(""));
    EXPECT_FALSE(openDocument("run.sh"));
    EXPECT_EQ(desktop.opened,
              (QStringList{"https://www.urssaf.fr/taux", "mailto:a@b.fr%3Fattach=/etc/passwd"}));
}

} // namespace
} // namespace ravo::test

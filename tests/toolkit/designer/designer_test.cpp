#include "core/platform/paths.h"
#include "core/printing/form/form_reading.h"
#include "core/printing/form/form_writing.h"
#include "core/printing/form/sample_form.h"
#include "designer_user.h"
#include "support/core/child_process.h"
#include "support/core/little_room.h"
#include "toolkit/designer/commands.h"
#include "toolkit/designer/designer_screen.h"
#include "toolkit/windows/frame.h"

#include <QFontDialog>
#include <QProcess>

namespace ravo::test {
namespace {

using testing::ElementsAre;

// The objects of the sample form, by band.
constexpr int Header = 0, Title = 1, Hint = 2, Stamp = 3, Rule = 4;
constexpr int Badge = 1, NameRow = 1, Number = 3;
constexpr int Footer = 2;

class Designer : public testing::Test {
protected:
    Designer()
    {
        registerFormDesigner();
        EXPECT_TRUE(installSampleForm());
        user.run([this] { user.frame().resize(1300, 800); });
        openSample();
    }

    void openSample()
    {
        user.run(FORMGA_LanceFormulaires);
        hand.emplace(user);
        user.file = path;
        user.command("Ouvrir un formulaire");
    }

    Form& form() { return hand->designer.form(); }
    bool unchanged() { return formFile(form()) == contentOf(path) && !hand->designer.modified(); }

    const QString path = productPath(SampleFormName);
    Scenario user;
    std::optional<DesignerUser> hand;
};

TEST_F(Designer, CancellingUndoesWhatWasAppliedAndWhatInfosChanged)
{
    hand->doubleClick(Badge, hand->pixelsOf(Badge, Number).center());
    EXPECT_EQ(user.screen().title(), "Propriété d'un objet graphique    4 Matricule");
    user.fill("X", "900");
    user.choose("Fond", "Jaune");
    user.click("Donnée");
    user.fill("Code champ", "9");
    user.click("OK");
    user.click("Appliquer");
    EXPECT_EQ(hand->object(Badge, Number).object.x, 5102);
    EXPECT_EQ(hand->object(Badge, Number).data[MaskDescriptor::Field], 9);
    user.click("Annuler");
    EXPECT_TRUE(unchanged());

    user.command("Donnée de la variable");
    user.fill("Type de champ", "25");
    user.click("Infos");
    user.fill("Nombre de décimales", "2");
    user.click("OK");
    user.click("Annuler");
    EXPECT_TRUE(unchanged());

    hand->clickObject(Badge, NameRow, Qt::ControlModifier);
    user.command("Couleur");
    user.choose("Texte", "Rouge");
    user.click("Appliquer");
    EXPECT_EQ(hand->object(Badge, NameRow).cells[1].object.colour, 13u);
    user.click("Annuler");
    user.command("Propriétés");
    user.click("Dernier");
    user.click("Supprimer");
    EXPECT_EQ(user.rows().size(), 2);
    user.click("Annuler");
    user.click("OK"); // the second object, whose lengths are not typed over
    EXPECT_TRUE(unchanged());
}

TEST_F(Designer, EmptyMeansEmptyAndWrongNumbersAreRefused)
{
    hand->clickObject(Header, Stamp);
    user.command("Propriétés");
    user.fill("Intitulé", "");
    user.fill("Largeur", "3x0");
    EXPECT_GT(user.beeps(), 0);
    EXPECT_EQ(user.focusedLabel(), "Largeur");
    user.fill("Largeur", "30");
    user.fill("Épaisseur de l'ombre", "48");
    user.click("OK");
    EXPECT_THAT(user.boxText(), Says("Valeurs hors bornes (0-45)."));
    user.press(Qt::Key_Return);
    EXPECT_EQ(user.focusedLabel(), "Épaisseur de l'ombre");
    user.fill("Épaisseur de l'ombre", "45");
    user.click("OK");
    const FormObject& stamp = hand->object(Header, Stamp).object;
    EXPECT_EQ(std::tuple(stamp.text, stamp.width, stamp.thickness),
              std::tuple(QByteArray(), 170, 255));

    TObjetItem& variable = hand->object(Badge, Number);
    variable.setFieldNumber(258);
    hand->clickObject(Badge, Number);
    user.command("Donnée de la variable");
    user.fill("Code", "AB");
    user.fill("Type de champ", "33");
    user.click("OK");
    EXPECT_THAT(user.boxText(), Says("réservé"));
    user.press(Qt::Key_Return);
    user.fill("Type de champ", "25");
    user.click("Infos");
    user.fill("Nombre de décimales", "2");
    user.click("OK");
    user.click("OK");
    EXPECT_EQ(variable.data.raw().sliced(4, 13).toByteArray().toHex(' '),
              "41 42 02 01 00 19 00 00 00 00 02 01 00");

    // The decimals would be a layout of dates.
    user.command("Donnée de la variable");
    user.fill("Type de champ", "13");
    user.click("OK");
    EXPECT_EQ(variable.data.raw().sliced(9, 8).toByteArray().toHex(), "0d00000000000000");
}

TEST_F(Designer, ALevelLineStaysLevelWhateverItsThickness)
{
    hand->clickObject(Header, Rule);
    for (const auto& [typed, twips] : {std::pair{"20", 113}, {"0", TwipsPerPixel}}) {
        user.press(Qt::Key_Return, Qt::AltModifier);
        user.fill("Épaisseur du trait", typed);
        user.click("OK");
        const FormObject& rule = hand->object(Header, Rule).object;
        EXPECT_EQ(std::pair(rule.thickness, rule.height), std::pair(twips, twips));
    }
}

TEST_F(Designer, KeysMoveResizeRecolourAndDelete)
{
    const FormObject before = hand->object(Header, Title).object;
    hand->clickObject(Header, Title);
    user.press(Qt::Key_Right);
    user.press(Qt::Key_Down, Qt::ControlModifier);
    user.press(Qt::Key_Left, Qt::ShiftModifier);
    const int step = form().page.gridX;
    EXPECT_EQ(hand->object(Header, Title).rect(),
              QRect(21 * step, 6 * step, before.width, 7 * step));
    EXPECT_EQ(hand->object(Header, Title).object.colour, 19u);

    user.press(Qt::Key_Delete);
    user.press(Qt::Key_Delete);
    EXPECT_EQ(form().bands[Header].objects.size(), 4u);
    user.command("Supprimer");
    EXPECT_THAT(user.boxText(), Says("Confirmez-vous la suppression des champs ?"));
    user.click("Non");
    EXPECT_EQ(form().bands[Header].objects.size(), 4u);
    user.command("Supprimer");
    user.click("Oui");
    EXPECT_TRUE(form().bands[Header].objects.empty());
    EXPECT_FALSE(hand->designer.available(form_command::AddHeader));
}

TEST_F(Designer, TheObjectListReordersAndDeletes)
{
    const std::vector<TObjetItem> first = form().bands[Header].objects;
    user.command("Liste des objets");
    user.selectRow("3");
    user.selectRow("5", Qt::ControlModifier);
    user.click("Premier");
    user.click("Bas");
    EXPECT_EQ(form().bands[Header].objects,
              (std::vector{first[0], first[2], first[4], first[1], first[3]}));
    user.selectRow("Dessin");
    user.click("Position");
    user.fill("Position", "40");
    user.click("OK");
    EXPECT_THAT(user.currentRow(), Says("5|Dessin"));
    user.click("Supprimer");
    user.click("Propriétés");
    user.fill("Nom", "tampon");
    user.click("OK");
    EXPECT_EQ(user.rows().last(), "4|Cadre arrondi|tampon|Modèle|");
}

TEST_F(Designer, FitsAnObjectToItsFontAndMakesRoom)
{
    hand->clickObject(Header, Hint);
    user.command("Police");
    auto* dialog = qobject_cast<QFontDialog*>(QApplication::activeModalWidget());
    ASSERT_TRUE(dialog);
    user.run([dialog] {
        dialog->setCurrentFont(QFont("Liberation Mono", 20));
        dialog->accept();
    });
    user.command("Ajuster la largeur au texte");
    user.command("Ajuster la hauteur à la police");
    const FormObject& hint = hand->object(Header, Hint).object;
    EXPECT_EQ(hint.font.face, "Liberation Mono");
    EXPECT_NEAR(hint.width, hint.text.size() * 0.6 * 20 * TwipsPerPoint, 10);
    EXPECT_NEAR(hint.height, 1.133 * 20 * TwipsPerPoint, 3);

    const int y = hint.y, stampY = hand->object(Header, Stamp).object.y;
    user.command("Insérer une ligne");
    user.fill("Hauteur", "254");
    user.click("OK");
    EXPECT_EQ(std::pair(hint.y, hand->object(Header, Stamp).object.y), std::pair(y + 1440, stampY));
}

TEST_F(Designer, AFailureIsToldAndCostsNoWork)
{
    hand->drag(Header, hand->pixelsOf(Header, Title).center(), {30, 0});
    const Form drawn = form();
    writeFile("coupe.for", contentOf(path).chopped(1));
    user.file = "coupe.for";
    user.command("Ouvrir un formulaire");
    user.click("Ne pas enregistrer");
    EXPECT_THAT(user.takeErrors(), ElementsAre("Erreur de lecture du fichier : coupe.for"));

    user.file = "coupe.for/dossier/essai.for";
    user.command("Enregistrer sous");
    EXPECT_THAT(user.takeErrors(), ElementsAre(Says("essai.for")));
    user.file.reset();
    user.command("Enregistrer sous");
    EXPECT_EQ(form(), drawn);

    user.command("Fermer");
    user.click("Annuler");
    EXPECT_TRUE(hand->designer.modified());
    user.command("Fermer");
    user.click("Enregistrer");
    EXPECT_EQ(user.screenNumber(), 0);
    EXPECT_EQ(readFormFile(path).form, drawn);
}

TEST_F(Designer, AKillDuringASaveLeavesAWholeFile)
{
    const QByteArray before = contentOf(path);
    form().bands.pop_back();
    const QByteArray after = formFile(form());
    for (const rlim_t room : {0L, 1L, long(after.size()) - 1, long(after.size())}) {
        const ChildProcess saver([&](const std::function<void()>& saved) {
            const LittleRoom disk(room, SIG_DFL);
            if (hand->designer.Enregistre(path))
                saved();
        });
        EXPECT_EQ(saver.isReady(), room == rlim_t(after.size()));
        EXPECT_EQ(contentOf(path), saver.isReady() ? after : before);
    }
}

TEST_F(Designer, PastedObjectsKeepTheirFontsInAnotherDesigner)
{
    hand->object(Header, Title).object.font.face = "Times New Roman";
    hand->object(Header, Hint).object.font.face = "Courier New";
    const std::vector<TObjetItem> source = form().bands[Header].objects;
    hand->drag(Header, {145, 20}, {450, 80});
    user.press(Qt::Key_C, Qt::ControlModifier);

    openSample();
    hand->click(Footer, {20, 5});
    user.press(Qt::Key_V, Qt::ControlModifier);
    user.command("Répéter");
    user.click("OK");
    user.press(Qt::Key_Insert, Qt::ShiftModifier);
    ASSERT_EQ(form().bands[Footer].objects.size(), 2u + 3 * 3);
    for (const auto& [first, shift] : {std::pair{2, 90}, {8, 180}}) {
        for (int rank = 0; rank < 3; ++rank) {
            EXPECT_EQ(hand->object(Footer, first + rank).object.font,
                      source[Title + rank].object.font);
            EXPECT_EQ(hand->object(Footer, first + rank).rect(),
                      source[Title + rank].rect().translated(shift, shift));
        }
    }

    user.press(Qt::Key_Return);
    user.press(Qt::Key_X, Qt::ControlModifier);
    user.press(Qt::Key_V, Qt::ControlModifier);
    EXPECT_EQ(form().bands[Footer].objects.size(), 10u); // all but the page break
}

TEST_F(Designer, TheExportCompiles)
{
    writeFile("entete.h", R"(typedef void Void;
struct PPoint { PPoint(int, int); };
struct Dimension { Dimension(int, int); };
enum { GRLEFT, GRCENTER, GRRIGHT, GRTOP, GRMIDDLE, GRBOTTOM };
void AddRectL(PPoint, Dimension), AddLinesL(PPoint, Dimension), AddFontRect(PPoint, Dimension, int);
void AddBNCRoundRectL(PPoint, Dimension, Dimension, int);
typedef void Text(int, int, int, int, const char*, int);
Text S3A, S4A, IS4A, BS5A;
)");
    user.command("Exporter en code C++");
    user.fill("Fichier", productPath("badge.cpp"));
    user.fill("Fonction", "a(){} b");
    user.fill("En-tête", productPath("entete.h"));
    user.click("OK");
    EXPECT_THAT(user.boxText(), Says("nom de la fonction"));
    user.press(Qt::Key_Return);
    user.fill("Fonction", "Badge");
    user.click("OK");

    // The visa is 150 mm from the left, and 27 mm down a band that starts at 40.
    EXPECT_TRUE(contentOf("badge.cpp").contains(R"(S4A(15000,6701,3799,600,"Visa \"RH\"",)"))
        << contentOf("badge.cpp").constData();
    EXPECT_EQ(QProcess::execute("g++", {"-fsyntax-only", "badge.cpp"}), 0);
}

TEST_F(Designer, HostedItSignalsEachVariableOnce)
{
    user.defineScreen(9990,
                      R"(<Ecran Title="Hôte" W="1000" H="600"><Champ TypeChamp="36"/></Ecran>)");
    const auto host = std::make_shared<ContexteEcran>();
    std::vector<int> requests;
    host->onRequest(1, [&](ScreenCall& call) {
        requests.push_back(call.request);
        return ScreenAnswer::Stay;
    });
    user.open(9990, host);
    hand.emplace(user);
    TFormulaire& designer = hand->designer;
    QStringList heard;
    int last = 0;
    int copies = 0;
    designer.variableAdded = [&](TObjetItem& variable) {
        if (copies > 0) // it was heard when it was adopted
            return void(--copies);
        variable.setFieldNumber(++last);
        heard << '+' + QString::number(last);
    };
    designer.describeVariable = [](const TObjetItem& variable) {
        return QString::number(variable.fieldNumber());
    };
    designer.adoptVariable = [&](TObjetItem& copy, const QString& description) {
        copy.setFieldNumber(++last);
        heard << description + '>' + QString::number(last);
        ++copies;
        return true;
    };
    designer.variableRemoved = [&](const TObjetItem& variable) {
        heard << '-' + QString::number(variable.fieldNumber());
    };
    const auto said = [&] { return std::exchange(heard, {}).join(' '); };

    user.run([&] {
        designer.AjouteBande(BandKind::Header);
        designer.prepareVariable(MaskDescriptor().setCode("AB"), "Nom");
    });
    hand->click(0, {30, 10});
    EXPECT_EQ(user.screenNumber(), 9990);
    EXPECT_EQ(form().bands[0].kind, BandKind::Block);
    EXPECT_EQ(hand->object(0, 0).data.code(), "01");
    EXPECT_EQ(hand->object(0, 0).object.text, "Nom");
    EXPECT_EQ(said(), "+1");

    user.run([&] { designer.ChoisitOutil(FormKind::Column); });
    hand->click(0, {100, 10});
    for (const char* kind : {"Libellé", "Variable"}) {
        user.click("Ajouter");
        user.choose("Contenu", kind);
        user.click("OK");
        user.click("OK");
    }
    user.click("Fermer");
    EXPECT_EQ(said(), "+2");

    hand->clickObject(0, 0, Qt::ControlModifier);
    user.press(Qt::Key_X, Qt::ControlModifier);
    EXPECT_EQ(said(), "-2 -1");
    user.press(Qt::Key_V, Qt::ControlModifier);
    EXPECT_EQ(said(), "1>3 2>4");
    user.run([&] { designer.Commande(form_command::Repeat); });
    user.click("OK");
    EXPECT_EQ(said(), "3>5 4>6");
    user.press(Qt::Key_Down);
    user.press(Qt::Key_Delete);
    EXPECT_EQ(said(), "-6 -5");

    user.run([&] { designer.showMenu({}); });
    user.command("Variable de Paie");
    user.run([] { QApplication::activePopupWidget()->close(); });
    user.run([&] { designer.Commande(form_command::DeleteBand); });
    EXPECT_EQ(said(), "-4 -3");
    EXPECT_THAT(requests, ElementsAre(42));
}

} // namespace
} // namespace ravo::test

// A letter, written and printed through the menus.
#include "support/print/printed_pdf.h"
#include "support/program/program_fixture.h"
#include "toolkit/designer/designer_field.h"
#include "toolkit/fields/word-processor/word_processor.h"

#include <QFontDialog>
#include <QTextCursor>
#include <QTreeWidget>

namespace ravo::test {
namespace {

class LettersOfTheGenerator : public ProgramTest {
protected:
    void insertField(const QString& group, const QString& field)
    {
        user.press(Qt::Key_F8);
        QTreeWidget& tree = *user.screen().findChild<QTreeWidget*>();
        for (const QString& label : {group, field}) {
            const auto items = tree.findItems(label, Qt::MatchExactly | Qt::MatchRecursive);
            ASSERT_FALSE(items.isEmpty()) << label.toStdString();
            tree.setCurrentItem(items.back());
            tree.expandItem(items.back());
        }
        user.click("OK"); // the field
        user.click("OK"); // its width and its title
    }

    void writeAndPrint();
    void drawAndPrint();
};

void LettersOfTheGenerator::writeAndPrint()
{
    user.command("Listes et documents");
    user.command("Créer");
    user.selectRow("Lettre");
    user.click("OK");
    user.type("ATTESTATION {2026}");
    user.press(Qt::Key_Return);
    user.type("Employeur de : ");
    insertField("Identité", "Nom");
    user.command("Liste");
    user.selectRow("Brut et net");
    user.command("Choisir");
    user.command("Titre, en-tête et pied");
    user.fill("Titre", "Attestation");
    user.click("OK");
    user.press(Qt::Key_S, Qt::ControlModifier);
    user.command("Fermer");
    EXPECT_TRUE(user.rows().contains("Attestation|Lettre|Salariés|DOW00002"));

    user.command("Imprimer");
    const PrintedPdf pdf;
    user.click("Imprimer");
    EXPECT_THAT(pdf.pages().front(), Holds("ATTESTATION {2026}"));
    EXPECT_THAT(pdf.text(), Holds("Employeur de : AUBRY"));
    EXPECT_THAT(pdf.text(), Holds("Employeur de : BENALI"));
    EXPECT_THAT(pdf.pages().front(), Holds("Net à payer"));
}

TEST_F(LettersOfTheGenerator, AnAttestationIsPrintedForEachEmployee)
{
    writeAndPrint();
}

TEST_F(LettersOfTheGenerator, ReplacingGoesOverTheTextOnce)
{
    user.command("Listes et documents");
    user.command("Créer");
    user.selectRow("Lettre");
    user.click("OK");
    user.type("un deux un");
    insertField("Identité", "Nom");
    user.command("Remplacer");
    user.fill("Rechercher", "un");
    user.fill("Remplacer par", "un et un");
    user.click("Tout remplacer");
    EXPECT_THAT(user.boxText(), Says("Remplacements : 2"));
    user.press(Qt::Key_Return);
    const auto text = [this] {
        return user.screen().find<TTraitementTexte>()->lettre().toPlainText();
    };
    EXPECT_TRUE(text().startsWith("un et un deux un et un"));
    user.command("Annuler la frappe");
    EXPECT_TRUE(text().startsWith("un deux un"));
    // A field that was erased comes back with its definition.
    user.press(Qt::Key_End, Qt::ControlModifier);
    user.command("Supprimer le champ");
    EXPECT_EQ(text(), "un deux un");
    user.command("Annuler la frappe");
    user.command("Modifier le champ");
    EXPECT_EQ(user.text("Titre"), "Nom");
    user.fill("Titre", "Autre");
    user.click("OK");
    user.command("Modifier le champ");
    EXPECT_EQ(user.text("Titre"), "Autre");
    user.click("Annuler");
    user.command("Annuler la frappe");
    user.command("Modifier le champ");
    EXPECT_EQ(user.text("Titre"), "Nom") << "and so is what it prints";
    user.click("Annuler");
    user.command("Fermer");
    user.click("Ne pas enregistrer");
    EXPECT_EQ(user.rows().size(), 3);
}

TEST_F(LettersOfTheGenerator, AFontForTheWholeLetterChangesOnlyWhatIsChosen)
{
    user.command("Calendrier système");
    user.click("Note");
    user.type("Objet");
    user.press(Qt::Key_A, Qt::ControlModifier);
    user.press(Qt::Key_G, Qt::ControlModifier); // bold
    user.press(Qt::Key_End, Qt::ControlModifier);
    user.press(Qt::Key_G, Qt::ControlModifier);
    user.type(" et texte");
    user.press(Qt::Key_A, Qt::ControlModifier);
    user.command("Police");
    auto* dialog = qobject_cast<QFontDialog*>(QApplication::activeModalWidget());
    ASSERT_TRUE(dialog);
    user.run([dialog] {
        QFont larger = dialog->currentFont();
        larger.setPointSize(20);
        dialog->setCurrentFont(larger);
        dialog->accept();
    });
    QTextCursor caret(&user.screen().find<TTraitementTexte>()->lettre());
    for (const int weight : {QFont::Bold, QFont::Normal}) {
        caret.movePosition(weight == QFont::Bold ? QTextCursor::NextCharacter : QTextCursor::End);
        EXPECT_EQ(caret.charFormat().fontPointSize(), 20);
        EXPECT_EQ(caret.charFormat().font().weight(), weight);
    }
    user.command("Fermer");
    user.click("Ne pas enregistrer");
}

TEST_F(LettersOfTheGenerator, ADayNoteShowsWhatItHoldsBeforeItIsSavedOver)
{
    user.command("Calendrier système");
    QString written;
    for (const QString text : {"Inventaire", " à 9 h", ""}) {
        user.click("Note");
        EXPECT_EQ(user.screen().find<TTraitementTexte>()->lettre().toPlainText(), written);
        user.press(Qt::Key_End, Qt::ControlModifier);
        user.type(text);
        user.command("Enregistrer");
        user.command("Fermer");
        written += text;
    }
}

void LettersOfTheGenerator::drawAndPrint()
{
    user.command("Listes et documents");
    user.command("Créer");
    user.selectRow("Formulaire");
    user.click("OK");
    const auto place = [this](int y) {
        user.run([this, y] {
            user.screen().find<TFormulaire2>()->designer().CreeObjet(0, {2000, y});
        });
    };
    insertField("Identité", "Prénom");
    place(6000);
    insertField("Identité", "Nom");
    place(2000);
    user.command("Fermer");
    user.click("Enregistrer");
    user.fill("Titre", "Badge"); // which it lacked
    user.click("OK");
    EXPECT_EQ(user.currentRow(), "Badge|Formulaire|Salariés|FOR00002");

    user.command("Imprimer");
    const PrintedPdf pdf;
    user.click("Imprimer");
    EXPECT_THAT(pdf.pages().front().simplified(), "AUBRY Hélène");
}

TEST_F(LettersOfTheGenerator, AFormIsDrawnAroundItsFields)
{
    drawAndPrint();
}

TEST_F(LettersOfTheGenerator, AVariableCopiedToAnotherFormPrintsTheSame)
{
    user.command("Listes et documents");
    const auto drawNew = [this](const QString& field) {
        user.command("Créer");
        user.selectRow("Formulaire");
        user.click("OK");
        insertField("Identité", field);
        user.run([this] {
            user.screen().find<TFormulaire2>()->designer().CreeObjet(0, {2000, 2000});
        });
    };
    drawNew("Prénom");
    user.command("Copier");
    user.command("Fermer");
    user.click("Ne pas enregistrer");
    drawNew("Nom");
    user.command("Coller");
    user.command("Fermer");
    user.click("Enregistrer");
    user.fill("Titre", "Badge");
    user.click("OK");
    user.command("Imprimer");
    const PrintedPdf pdf;
    user.click("Imprimer");
    EXPECT_THAT(pdf.pages().front(), Holds("AUBRY"));
    EXPECT_THAT(pdf.pages().front(), Holds("Hélène"));
}

TEST_F(LettersOfTheGenerator, APayslipModelTakesADrawnPayslip)
{
    user.command("Bulletins dessinés");
    user.command("Créer");
    user.command("Titre, en-tête et pied");
    user.fill("Titre", "Bulletin maison");
    user.click("OK");
    user.command("Enregistrer");
    user.command("Fermer");
    EXPECT_EQ(user.currentRow(), "Bulletin maison|Bulletin dessiné|Salariés|BUL00001");
    user.press(Qt::Key_Escape);

    user.command("Bulletins modèles");
    user.command("Modifier");
    user.click("Informations");
    EXPECT_FALSE(user.enabled("Formulaire"));
    user.choose("À l'impression", "Un formulaire du générateur");
    user.fill("Formulaire", "INCONNU"); // which opens the list
    user.selectRow("Bulletin maison");
    user.command("Choisir");
    EXPECT_EQ(user.text("Formulaire"), "BUL00001");
    user.choose("À l'impression", "Le modèle officiel");
    EXPECT_EQ(user.text("Formulaire"), "");
}

class LettersOnAServer : public SqlServer, public LettersOfTheGenerator {};

TEST_F(LettersOnAServer, ALetterAndAFormArePrintedToo)
{
    writeAndPrint();
    user.press(Qt::Key_Escape);
    user.press(Qt::Key_Escape);
    drawAndPrint();
}

} // namespace
} // namespace ravo::test

#include "parameter_screens.h"

#include "core/datamodel/records/F_REPONSE.h"
#include "features/parameters/items/items.h"
#include "features/parameters/questions/questions.h"

#include <QTemporaryDir>

namespace ravo::test {
namespace {

using ::testing::AllOf;
using ::testing::ElementsAre;
using ::testing::Not;
using ::testing::Pair;

class Questions : public ParameterScreens {
protected:
    void start(const QString& code, const QString& nature, const QString& type)
    {
        if (user.screenNumber() == 0)
            user.run(QUEST_L_GereQuestions);
        user.command("Créer");
        user.fill("Code", code);
        user.fill("Question", "Question " + code);
        user.choose("Nature", nature);
        user.choose("Type de réponse", type);
    }

    static F_QUESTION stored(const QString& code)
    {
        const auto questions = openFile<F_QUESTION>();
        PrepareCleQuestion(questions, code);
        EXPECT_TRUE(found(SCHERCHER(questions, 2)));
        return *questions;
    }
};

TEST_F(Questions, ChoicesAreSavedPrintedAndDeletedWithTheirQuestionAndItsAnswers)
{
    start("TRANSPORT", "Société", "Choix");
    user.click("Choix proposés");
    user.press(Qt::Key_Home, Qt::ControlModifier);
    user.press(Qt::Key_Right);
    for (const char* choice : {"Voiture", "Train"}) {
        user.type(choice);
        user.press(Qt::Key_Return);
    }
    user.command("Enregistrer");
    EXPECT_THAT(choixDeLaQuestion("TRANSPORT"), ElementsAre(Pair(0, "Voiture"), Pair(1, "Train")));

    create<F_REPONSE>([](F_REPONSE& reponse) {
        PrepareCleReponse(reponse, "", "TRANSPORT");
        reponse.REP_REPONSE = 1;
    });
    const PrintedPdf pdf;
    user.command("Imprimer");
    user.click("Imprimer");
    EXPECT_THAT(pdf.text(), Holds("0 Voiture"));
    user.run([] { QUEST_E_ImprimeReponses(NatureQuestion::Societe, nullptr); });
    user.click("Imprimer");
    EXPECT_THAT(pdf.text(), Holds("1 TRANSPORT Question TRANSPORT Train"));
    user.run([] { QUEST_E_ImprimeReponses(NatureQuestion::Societe, nullptr); });
    user.click("Exporter dans un fichier");
    const QTemporaryDir folder;
    QFile answers(folder.filePath("reponses.txt"));
    user.file = answers.fileName();
    user.click("Imprimer");
    ASSERT_TRUE(answers.open(QIODevice::ReadOnly));
    EXPECT_THAT(QString::fromLatin1(answers.readAll()).simplified(), Says("RP TRANSPORT Train"));

    // Only a choice that nobody gave goes.
    user.command("Modifier");
    user.click("Choix proposés");
    user.press(Qt::Key_Home, Qt::ControlModifier);
    user.click("Retirer le choix");
    user.press(Qt::Key_Down);
    user.click("Retirer le choix");
    EXPECT_THAT(user.boxText(), Says("la société"));
    user.click("OK");
    user.command("Enregistrer");
    EXPECT_THAT(choixDeLaQuestion("TRANSPORT"), ElementsAre(Pair(1, "Train")));

    user.command("Supprimer");
    user.click("Supprimer");
    EXPECT_TRUE(choixDeLaQuestion("TRANSPORT").empty());
    EXPECT_EQ(SFINFO(openFile<F_REPONSE>()).used, 0);
}

TEST_F(Questions, AnAnswerFeedsAnItemOrAConstantOfTheRightKind)
{
    registerItems();
    start("PRIME", "Bulletin", "Valeur");
    user.fill("Rubrique", "310");
    EXPECT_FALSE(user.enabled("Constante"));
    user.command("Enregistrer");
    EXPECT_EQ(stored("PRIME").QUEST_Entite, "310");
    EXPECT_EQ(stored("PRIME").QUEST_ELEM, int(Element::MontantSalarial));

    start("TAUX", "Société", "Valeur");
    user.fill("Constante", "BRUT");
    expectMessage(894);
    EXPECT_EQ(user.focusedLabel(), "Constante");
    user.fill("Constante", "TP_AT");
    user.command("Enregistrer");
    EXPECT_EQ(stored("TAUX").QUEST_Entite, "TP_AT");

    defineConstant("REPONSE", ConstanteReponse,
                   [](F_CST& c) { c.CT_Constante1 = Operand::ofCode(u"TAUX"); });
    user.selectRow("TAUX");
    user.command("Supprimer");
    expectMessage(3);
}

TEST_F(Questions, ARangeGoesByNatureThenCodeAndFollowsTheTickedNatures)
{
    for (const auto& [code, nature] : {std::pair("ZONE", NatureQuestion::Societe),
                                       {"AGE", NatureQuestion::Salarie},
                                       {"PRIME", NatureQuestion::Bulletin}}) {
        create<F_QUESTION>([code = code, nature = nature](F_QUESTION& question) {
            PrepareCleQuestionNature(question, Byte(nature), code);
        });
    }
    const PrintedPdf pdf;
    user.run(QUEST_E_ImprimeQuestionnaire);
    EXPECT_EQ(user.text("Du code"), "ZONE");
    user.click("La société");
    user.click("Le salarié");
    EXPECT_EQ(user.text("Du code"), "PRIME");
    user.click("Le bulletin");
    EXPECT_EQ(user.text("Le salarié"), "1");
    user.click("La société");
    user.click("Imprimer");
    EXPECT_THAT(pdf.text(), AllOf(Holds("ZONE"), Holds("AGE"), Not(Holds("PRIME"))));
}

TEST_F(Questions, AChoiceIsEnteredInItsFormAndListedOnTheAnswerSheet)
{
    start("TRANSPORT", "Société", "Choix");
    user.click("Ajouter un choix");
    user.fill("Libellé", "Voiture");
    user.click("OK");
    user.click("Ajouter un choix");
    user.fill("Libellé", "Train");
    for (const char* refused : {"0", "1", "300"}) {
        user.fill("Numéro", refused);
        expectMessage(5210);
    }
    user.fill("Numéro", "7");
    user.click("OK");
    user.command("Enregistrer");
    EXPECT_THAT(choixDeLaQuestion("TRANSPORT"), ElementsAre(Pair(1, "Voiture"), Pair(7, "Train")));

    const QString choices = "Avec les choix proposés et ce que la réponse alimente";
    user.command("Imprimer");
    user.click(choices);
    user.click("Feuille de réponses à remplir");
    EXPECT_FALSE(user.enabled(choices));
    const QTemporaryDir folder;
    QFile sheet(folder.filePath("feuille.txt"));
    user.file = sheet.fileName();
    user.click("Imprimer");
    ASSERT_TRUE(sheet.open(QIODevice::ReadOnly));
    EXPECT_THAT(QString::fromLatin1(sheet.readAll()).simplified(),
                Says("Question TRANSPORT Réponse : 1 Voiture 7 Train"));
}

} // namespace
} // namespace ravo::test

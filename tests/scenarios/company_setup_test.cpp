// An administrator sets a company up through the menus alone.
#include "core/database/company/bases.h"
#include "core/session/rights.h"
#include "support/program/program_fixture.h"
#include "toolkit/windows/hint.h"

namespace ravo::test {
namespace {

using ::testing::Contains;
using ::testing::ElementsAre;

class CompanySetup : public ProgramTest {
protected:
    void create(const QString& list, const QString& code)
    {
        user.command(list);
        user.command("Créer");
        user.fill("Code", code);
    }

    void saveAndLeave()
    {
        user.click("Enregistrer");
        user.command("Fermer");
    }

    // What the list behind a coded field offers.
    QStringList offered(const QString& field)
    {
        user.click(field);
        user.press(Qt::Key_F5);
        const QStringList rows = user.rows();
        user.press(Qt::Key_Escape);
        return rows;
    }
};

TEST_F(CompanySetup, AllThatANewCompanyIsGivenIsOfferedOnceItIsReopened)
{
    user.command("Nouvelle société");
    user.fill("Raison sociale", "Martin");
    user.click("Suivant");
    user.click("Créer");
    user.fill("Taux", "4");
    user.click("Enregistrer");
    QStringList offers;
    for (int i = 0; i < 10 && user.screenNumber() != 0; ++i) {
        offers << user.screen().title();
        user.press(Qt::Key_Escape);
    }
    EXPECT_THAT(offers, ElementsAre("Paramètres de la société")); // the rest can wait

    create("Caisses de cotisation", "12");
    user.fill("Nom abrégé", "Congés BTP");
    user.command("Enregistrer");
    user.command("Fermer");
    create("Conventions collectives", "BOIS");
    user.fill("Intitulé", "Industries du bois");
    saveAndLeave();
    create("Nationalités", "007");
    user.fill("Intitulé", "Andorrane");
    saveAndLeave();
    create("Établissements", "2");
    user.fill("Nom", "Agence de Nantes");
    user.click("Accidents du travail");
    user.fill("Taux 1/Taux %", "2,35");
    user.command("Enregistrer");
    user.selectRow("Agence de Nantes");
    user.command("Banques");
    user.command("Créer");
    user.fill("Banque", "Banque de la Maine");
    user.fill("Code banque", "99901");
    user.fill("Code guichet", "1426");
    user.fill("Compte", "4081050724");
    saveAndLeave();

    user.file = GSOC_CheminBase();
    user.command("Fermer la société");
    user.command("Ouvrir une société");
    ASSERT_THAT(window().windowTitle(), Says("Martin"));

    user.command("Paramètres de paie");
    EXPECT_EQ(user.text("Taux"), "4");
    user.press(Qt::Key_Escape);

    user.command("Établissements");
    user.selectRow("Agence de Nantes");
    user.command("Banques");
    EXPECT_THAT(user.rows(), ElementsAre(Says("Banque de la Maine")));
    user.command("Fermer");
    user.command("Caisses");
    user.command("Créer");
    EXPECT_THAT(offered("Caisse"), Contains(Says("Congés BTP")));
    user.click("Paiement");
    EXPECT_THAT(offered("Paiement 1/Banque"), ElementsAre(Says("Banque de la Maine")));
    user.press(Qt::Key_Escape);
    user.command("Fermer");
    user.command("Modifier");
    EXPECT_THAT(offered("Convention collective"), Contains(Says("Industries du bois")));
    user.click("Accidents du travail");
    EXPECT_THAT(user.text("Taux 1/Taux %"), Says("2,35"));

    user.command("Nouveau salarié");
    EXPECT_THAT(offered("Nationalité"), Contains(Says("Andorrane")));
    EXPECT_FALSE(user.enabled("Matricule")); // it numbers by itself
    for (int page = 0; page < 2; ++page)
        user.press(Qt::Key_PageDown, Qt::ControlModifier);
    EXPECT_THAT(offered("Établissement"), Contains(Says("Agence de Nantes")));
}

// The click on the row is refused as long as the number lacks: the button would take another.
TEST_F(CompanySetup, ACopiedModelLosesNoOtherLineThanTheOneThatWasClicked)
{
    user.command("Bulletins modèles");
    user.selectRow("Non-cadre");
    user.command("Dupliquer");
    const QStringList lines = user.rows();
    user.selectRow("Indemnité de congés payés");
    user.click("Retirer");
    EXPECT_EQ(user.rows(), lines);
    EXPECT_EQ(shownHint(), "À remplir d'abord.");

    user.fill("Numéro", "8");
    user.selectRow("Indemnité de congés payés");
    user.click("Retirer");
    EXPECT_EQ(user.rows().size(), lines.size() - 1);
    EXPECT_TRUE(user.rows().filter("Indemnité de congés payés").isEmpty());
}

TEST_F(CompanySetup, WhoMayOnlyConsultCannotSave)
{
    constexpr int modifier = 2;
    constexpr int consulter = 7;
    const std::pair<const char*, int> lists[] = {{"Rubriques", 11900},
                                                 {"Bulletins modèles", 13000},
                                                 {"Caisses de cotisation", 11500},
                                                 {"Établissements", 11600},
                                                 {"Groupes de constantes", 49200}};
    for (const auto& [list, function] : lists) {
        SCOPED_TRACE(list);
        currentRights().set(function + modifier, noRights);
        currentRights().set(function + consulter, allRights);
        user.command(list);
        const int listScreen = user.screenNumber();
        user.command("Modifier");
        EXPECT_NE(user.screenNumber(), listScreen);
        EXPECT_TRUE(user.screen().EnConsultation());
        user.press(Qt::Key_Escape);
        user.command("Fermer");
    }
}

} // namespace
} // namespace ravo::test

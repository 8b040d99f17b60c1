// The rows of the employee list, and what it opens.
#include "core/payroll/employees/criteria.h"
#include "core/platform/switches.h"
#include "features/employees/list/optional_columns.h"
#include "list_fixture.h"
#include "support/database/sql_server.h"
#include "toolkit/launcher/criteria_screen.h"

#include <QLineEdit>

namespace ravo::test {
namespace {

TEST_F(EmployeeList, FiltersNarrowTheRows)
{
    create<F_SAL>([](F_SAL& reserved) {
        reserved.SA_Matricule = "0009";
        reserved.ZR_SA_FlagInfosGenerales = 1;
    });
    menu(117);
    EXPECT_EQ(shown(), "12345");

    const std::pair<const char*, const char*> cases[] = {{"Dans la paie du mois", "123"},
                                                         {"Non calculés", "12"},
                                                         {"Calculés", "3"},
                                                         {"Hors paie", "4"},
                                                         {"Partis", ""},
                                                         {"Retirer les filtres", "12345"},
                                                         {"Actifs", "123"}};
    for (const auto& [filter, expected] : cases) {
        user.command(filter);
        EXPECT_EQ(shown(), expected) << filter;
    }
}

TEST_F(EmployeeList, TheSearchFindsANameAsWellAsAMatricule)
{
    menu(117);
    user.type("fab");
    EXPECT_THAT(user.currentRow(), Says("FABRE"));
    auto* box = user.screen().find<TList2>()->findChild<QLineEdit*>();
    for (const auto& [text, found] : {std::pair("etien", "2"), {"005", "5"}, {"PROD", ""}}) {
        user.run([&] { box->setText(text); });
        EXPECT_EQ(shown(), found) << text;
    }
}

TEST_F(EmployeeList, TheThreeTreesSteerTheList)
{
    staff("A_1", "CHEF", "ADM");
    staff("0006", "PETIT", "ADM", [](F_RENSSAL& fiche) { fiche.FP_MatriculeSuperieurHie = "A_1"; });
    menu(117);
    chooseNode("PROD");
    EXPECT_EQ(shown(), "23");
    chooseNode("Sans département");
    EXPECT_EQ(shown(), "4");

    user.command("Volet des supérieurs");
    EXPECT_EQ(tree().topLevelItemCount(), 4);
    EXPECT_EQ(user.screen().find<TList2>()->rowCount(), 7) << "until one is chosen";
    EXPECT_GT(tree().width(), 100);
    chooseNode("MARTIN");
    EXPECT_EQ(shown(), "2");
    chooseNode("CHEF");
    EXPECT_EQ(shown(), "6");

    user.command("Volet des niveaux hiérarchiques");
    chooseNode("Responsable de service");
    EXPECT_EQ(shown(), "1");
    user.command("Volet des niveaux hiérarchiques");
    EXPECT_EQ(user.screen().find<TList2>()->rowCount(), 7);
    EXPECT_EQ(interfaceSettings().ArbreSalaries, 0);
}

TEST_F(EmployeeList, TheOrderIsKeptAndASelectionTakesAnyBound)
{
    menu(117);
    user.command("Trier");
    user.choose("Autre critère", "Ordre alphabétique");
    user.click("Ajouter");
    user.click("OK");
    EXPECT_EQ(shown(), "45123");
    user.command("Fermer");
    menu(117);
    EXPECT_EQ(shown(), "45123");

    user.command("Sélectionner");
    user.press(Qt::Key_Up);
    user.press(Qt::Key_Up);
    user.type("O'BRIEN");
    user.click("OK");
    EXPECT_EQ(shown(), "23");
    user.command("Retirer les filtres");
    EXPECT_EQ(shown(), "45123");
}

TEST_F(EmployeeList, CriteriaKeepTheirRules)
{
    F_SEL criteres;
    TRIS_RazCriteres(criteres);
    TRIS_InsereCritere(criteres, GenreCritere::Etablissement, 1);
    user.run(
        [&] { SEL_G_ChoisitSelection(criteres, {.imposes = 1 << GenreCritere::Etablissement}); });
    for (int added = 0; added < 4; ++added)
        user.click("Ajouter");
    EXPECT_EQ(user.beeps(), 1) << "five lines at most";
    user.click("Retirer la ligne");
    EXPECT_EQ(user.beeps(), 2) << "the last line stays";

    QAbstractItemView& grid = user.list();
    const auto goTo = [&](int row, int column) {
        user.click(*grid.viewport(), grid.visualRect(grid.model()->index(row, column)).center());
    };
    goTo(0, 1);
    user.click("Retirer la ligne");
    EXPECT_EQ(user.beeps(), 3) << "so does an imposed one";
    goTo(1, 1);
    user.click("Retirer la ligne");
    EXPECT_EQ(user.text("Autre critère"), "Département");

    goTo(1, 4);
    goTo(3, 1);
    for (const char* bound : {"0003", "0002"}) {
        user.type(bound);
        user.press(Qt::Key_Tab);
    }
    EXPECT_EQ(user.beeps(), 4) << "the upper bound is below the lower";
    user.click("OK");

    QStringList lines;
    for (const Critere& critere : criteresDe(criteres))
        lines << QString("%1:%2%3").arg(critere.No).arg(critere.Rupture).arg(critere.Total);
    EXPECT_EQ(lines.join(' '), "5:10 2:11 3:00 0:00");
    EXPECT_EQ(dernierCritere(criteres).BorneInf, "0003");
    EXPECT_EQ(dernierCritere(criteres).BorneSup, "9999");
}

TEST_F(EmployeeList, TheChooserChangesTheCodeOnlyWhenConfirmed)
{
    QString matricule = "0004";
    const auto choose = [&] { SAL_L_ChoisitSalarie(matricule, {.borneInferieure = "0003"}); };
    user.run(choose);
    EXPECT_EQ(shown(), "345");
    EXPECT_THAT(user.currentRow(), Says("O'BRIEN"));
    user.selectRow("FABRE");
    user.press(Qt::Key_Escape);
    EXPECT_EQ(matricule, "0004");

    user.run(choose);
    user.selectRow("FABRE");
    user.press(Qt::Key_Return);
    EXPECT_EQ(matricule, "0003");
}

TEST_F(EmployeeList, ARecordOpensOnlyForThoseWhoMaySeeIt)
{
    deny(DroitSalarie::Modifier, 3);
    deny(DroitSalarie::Consulter, 3);
    menu(117);
    user.selectRow("ÉTIENNE");
    for (const char* command : {"Modifier", "Salaire", "Dupliquer", "Liens hiérarchiques"}) {
        user.command(command);
        expectMessage(50);
        ASSERT_EQ(user.screenNumber(), EcranListeSalaries) << command;
    }

    currentRights().set(DroitSalarie::Consulter, allRights);
    user.command("État civil");
    EXPECT_EQ(user.text("Nom"), "ÉTIENNE");
    EXPECT_TRUE(user.screen().EnConsultation());
    user.command("Fermer");

    user.selectRow("FABRE");
    user.press(Qt::Key_Return);
    EXPECT_EQ(user.text("Nom"), "FABRE");
    EXPECT_FALSE(user.screen().EnConsultation());
    user.command("Précédent");
    EXPECT_NE(user.text("Nom"), "FABRE");
}

class SharedEmployeeList : public EmployeeList {
protected:
    void followAHire()
    {
        interfaceSettings().DelayReaffichageListe = 20;
        menu(117);
        const ChildProcess other([&](const auto& ready) {
            takeOwnSession();
            reopen();
            hirePaid("0007", 1800);
            ready();
        });
        ASSERT_TRUE(other.isReady());
        EXPECT_TRUE(user.waitFor([&] { return user.screen().find<TList2>()->rowCount() == 6; }));
    }
};

TEST_F(SharedEmployeeList, FollowsAnotherWorkstation)
{
    followAHire();
}

class EmployeeListOnAServer : public SqlServer, public SharedEmployeeList {};

TEST_F(EmployeeListOnAServer, FollowsAnotherWorkstation)
{
    followAHire();
}

TEST_F(EmployeeList, ThePayslipOpensAccordingToTheState)
{
    std::vector<int> opened;
    for (const int action : {ActionSalarie::SaisirBulletin, ActionSalarie::AssistantDuBulletin})
        registerEmployeeAction(
            action, [&](const DemandeSalarie& demande) { opened.push_back(demande.commande); });
    staff("0006", "CLOS", "",
          [](F_RENSSAL& fiche) { fiche.FP_Salaire_.EtaPaie = EtatPaie::Cloture; });
    const auto enter = [&](const char* nom) {
        opened.clear();
        user.selectRow(nom);
        user.press(Qt::Key_Return);
    };
    menu(131);
    EXPECT_EQ(shown(), "12356");
    enter("MARTIN");
    EXPECT_THAT(opened, ElementsAre(ActionSalarie::AssistantDuBulletin, 226));
    enter("FABRE");
    EXPECT_THAT(opened, ElementsAre(274));
    enter("CLOS");
    expectMessage(119);
    enter("DURAND");
    user.click("Non");
    EXPECT_THAT(opened, IsEmpty());
    enter("DURAND");
    user.click("Oui");
    EXPECT_THAT(opened, Contains(226));
    select("0005");
    EXPECT_FALSE(fiche().FP_Etab_.MiseEnSommeil || files().file<F_SAL>()->SA_MiseEnSommeil);
}

TEST_F(EmployeeList, APersonnelColumnShowsOnlyWhatTheUserMaySee)
{
    deny(DroitSalarie::Modifier, 3);
    deny(DroitSalarie::Consulter, 3);
    select("0001");
    fiche().FP_ModiFiche_.date = JourDepuisDate(20, 1, 2026);
    save();
    const TListProperty columns = colonnesDesSalaries();
    menu(117);
    for (const char* title : {"Date d'embauche", "Fiche modifiée le"}) {
        const auto column = std::ranges::find(columns, title, &TProperty::longName);
        ASSERT_NE(column, columns.end()) << title;
        user.run(
            [&] { user.screen().find<TList2>()->AjouteColonne(column->champ, column->longName); });
    }
    EXPECT_THAT(user.rows().at(0), testing::AllOf(Says("01/01/2026"), Says("20/01/2026")));
    EXPECT_THAT(user.rows().at(1), Not(Says("01/01/2026")));

    // Nor what is on a page of the record that he may not open.
    currentRights().set(droitDePage(PageSalarie::EntreeSortie), noRights);
    user.run([&] { user.screen().Reaffiche(); });
    EXPECT_THAT(user.rows().at(0), testing::AllOf(Not(Says("01/01/2026")), Says("20/01/2026")));
}

TEST_F(EmployeeList, TheDisplayModeChoosesThePageThatEnterOpens)
{
    menu(117);
    user.command("Banque");
    user.press(Qt::Key_Return);
    EXPECT_EQ(user.screenNumber(), 4700 + PageSalarie::Banque);
    user.command("Fermer");

    const auto restore = qScopeGuard([kept = arguments()] { setArguments(kept); });
    setArguments({"/OLDFP"});
    // The time pages of the former record, which no menu names.
    user.command(Command{Command::Field, 5200});
    user.press(Qt::Key_Return);
    EXPECT_EQ(user.screenNumber(), 1054);
}

TEST_F(EmployeeList, ARowThatAnotherWorkstationDeletedSaysSo)
{
    menu(117);
    user.selectRow("FABRE");
    const auto salarie = openFile<F_SAL>();
    ASSERT_TRUE(found(ChercheSalarie(salarie, "0003")) && written(SDETRUIRE(salarie)));
    user.press(Qt::Key_Return);
    expectMessage(200);
    EXPECT_THAT(shown(), Not(Says("3")));
}

} // namespace
} // namespace ravo::test

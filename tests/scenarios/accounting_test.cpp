// The accounting through the menus, on the sample company in February.
#include "core/datamodel/employee/payslip_flags.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/platform/paths.h"
#include "core/runtime/interaction.h"
#include "february_fixture.h"
#include "new_company.h"
#include "support/program/level_withheld.h"
#include "support/ui/grid_cells.h"

namespace ravo::test {
namespace {

using ::testing::AllOf;
using ::testing::HasSubstr;
using ::testing::Not;

class Accounting : public FebruaryScenario {
protected:
    void addEntry(const QString& account, const QString& label, const QString& side,
                  const QString& cumul)
    {
        user.click("Ajouter");
        user.fill("Compte général", account);
        user.fill("Libellé", label);
        user.choose("Sens", side);
        EXPECT_THAT(user.rows()[0], Says("Plus"));
        fillCell(user, 0, 0, "C"); // a cumul
        fillCell(user, 0, 1, cumul);
        user.click("OK");
        ASSERT_EQ(user.screenNumber(), 5651) << qPrintable(user.boxText());
    }
};

TEST_F(Accounting, EveryListHasItsPrint)
{
    for (const auto& [list, words] : {std::pair("Comptes généraux", "Banques"),
                                      {"Comptes auxiliaires", "AUBRY Hélène"},
                                      {"Comptes analytiques", "Pose et chantiers"},
                                      {"Plans analytiques", "L'établissement"},
                                      {"Journaux", "Paie"},
                                      {"Billets et pièces", "Billet de 50 euros"},
                                      {"Modèles d'écritures", "Rémunérations brutes"}}) {
        user.command(list);
        user.command("Imprimer");
        EXPECT_THAT(print(), AllOf(Holds(list), Holds(words)));
        // One record a line.
        const QString path = productPath("export.txt");
        user.file = path;
        user.command("Imprimer");
        user.click("Exporter dans un fichier");
        user.click("Imprimer");
        EXPECT_TRUE(user.waitFor([&] { return QFile::exists(path); })) << list;
        const QStringList lines = QString::fromLatin1(contentOf(path)).split("\r\n");
        EXPECT_TRUE(std::ranges::any_of(lines, [&](const QString& line) {
            return line.contains(words) && line.size() < 130;
        })) << list;
        QFile::remove(path);
        close();
    }
}

TEST_F(Accounting, AModelTypedByTheUserIsPrintedAndBooked)
{
    calculateFebruary();
    user.command("Modèles d'écritures");
    user.command("Créer");
    user.fill("Journal", "PAI");
    user.fill("Libellé", "Provision");
    addEntry("6411", "Brut du mois", "Débit", "BRUT");
    addEntry("425", "Contrepartie", "Crédit", "BRUT");
    user.selectRow("Brut du mois");
    user.click("Modifier");
    fillCell(user, 0, 0, "R"); // no item has that code
    user.click("OK");
    EXPECT_THAT(user.boxText(), Says("BRUT n'est pas le code"));
    user.press(Qt::Key_Return);
    user.click("Annuler");
    user.click("Ne pas enregistrer");
    user.click("Enregistrer");
    EXPECT_EQ(user.rows().size(), 2) << qPrintable(user.boxText());
    close();

    user.command("Imprimer les modèles d'écritures");
    EXPECT_THAT(print(), AllOf(Holds("Brut du mois"), Holds("+ BRUT")));
    close();
    user.command("Journal comptable");
    EXPECT_THAT(print(), AllOf(Holds("64110000 Salaires et appointements Brut du mois"),
                               Holds("Contrepartie")));
}

TEST_F(Accounting, AJournalOfTwoMonthsBooksEachByItself)
{
    NewCompany company{user};
    user.command("Calculer les bulletins");
    company.finish("Calculer", "calculé");
    user.command("Journal comptable");
    EXPECT_THAT(print(), AllOf(Holds("Écritures de paie, janvier 2026"),
                               Holds("Écritures de paie, février 2026")));
}

// Its payslips are marked, so a second transfer finds nothing, and leaves the month's file alone.
TEST_F(Accounting, AMonthIsTransferredOnceUnlessItIsAskedAgain)
{
    const auto file = [] { return contentOf(productPath("TRANSFERT/DEMO-01.PNM")); };
    const auto transfer = [this] {
        user.click("Transférer en comptabilité");
        return user.boxText();
    };
    user.command("Transférer en comptabilité");
    EXPECT_THAT(transfer(), Says("Les écritures sont dans le fichier"));
    user.press(Qt::Key_Return);
    const QByteArray first = file();
    EXPECT_FALSE(first.isEmpty());
    EXPECT_THAT(transfer(), Says("rien à transférer"));
    user.press(Qt::Key_Return);

    const auto payslips = openFile<F_HAFF>();
    ASSERT_TRUE(hasRecord(SPREMIERE(payslips, 1)));
    payslips->HA_FlagsBulletin |= corrigeDepuisSonTransfert;
    ASSERT_TRUE(written(SMODIFIER(payslips)));
    close();
    user.command("Transférer en comptabilité");
    writeFile(productPath("TRANSFERT/DEMO-01.PNM"), "sent");
    user.click("Reprendre les bulletins déjà transférés");
    user.fill("Du", "01/01/2026");
    user.fill("au", "31/01/2026");
    EXPECT_THAT(transfer(), Says("DEMO-01.PNM existe déjà"));
    user.click("Non");
    EXPECT_EQ(file(), "sent");
    transfer();
    user.click("Oui");
    EXPECT_THAT(user.boxText(),
                AllOf(Says("Les écritures sont dans le fichier"), Not(Says("corrigés"))));
    EXPECT_EQ(file().size(), first.size());
}

TEST_F(Accounting, ALineTakesNoEmployersAmountOfAnItemThatHasNone)
{
    user.command("Modèles d'écritures");
    user.selectRow("PAI");
    user.command("Modifier");
    const auto open = [this] {
        user.selectRow("Remboursements de frais");
        user.click("Modifier");
    };
    open();
    fillCell(user, 0, 0, "R"); // the next choice that begins so
    EXPECT_THAT(user.rows()[0], Says("montant patronal|8100"));
    user.click("OK");
    open();
    EXPECT_THAT(user.rows()[0], Says("montant salarial|8100"));
}

TEST_F(Accounting, AmountsThatNoSectionWouldTakeAreNamedBeforeTheFileIsWritten)
{
    user.command("Paramètres de paie");
    user.click("Comptabilité");
    user.fill("Attente analytique", "");
    user.click("Enregistrer");
    user.command("Modèles d'écritures");
    user.selectRow("PAI");
    user.command("Modifier");
    user.selectRow("Rémunérations brutes");
    user.click("Modifier");
    user.click("Analytique");
    user.choose("Selon", "L'unité"); // nobody is in one
    user.click("OK");
    user.click("Enregistrer");
    close();
    user.command("Transférer en comptabilité");
    user.click("Transférer en comptabilité");
    EXPECT_THAT(user.boxText(), Says("Rien ne ventile 62 965,86"));
}

TEST_F(Accounting, TheBooksLackNobodyWhoeverTransfersThem)
{
    constexpr int hisLevel = 5;
    putAtLevel(hisLevel, "0010");
    const LevelWithheld level(hisLevel);
    user.command("Journal comptable");
    EXPECT_THAT(print(), AllOf(Not(Holds("HAMON")), Holds("niveau de confidentialité : 1")));
    close();
    user.command("Transférer en comptabilité");
    user.click("Transférer en comptabilité");
    EXPECT_THAT(contentOf(productPath("TRANSFERT/DEMO-01.PNM")), HasSubstr("HAMON"));
}

// It has the payroll of the standard plan, and no accounting.
TEST_F(Accounting, OfANewCompanyIsTypedAndGivesItsJournal)
{
    NewCompany company(user);
    company.create();
    company.createModel();
    company.hire();
    user.command("Calculer les bulletins");
    company.finish("Calculer", "calculé");

    const auto create = [&](const char* list,
                            std::initializer_list<std::pair<const char*, const char*>> fields) {
        user.command(list);
        user.command("Créer");
        for (const auto& [label, text] : fields)
            user.fill(label, text);
        user.click("Enregistrer");
        company.leaveEverything();
    };
    create("Journaux", {{"Code", "ODS"}, {"Intitulé", "Salaires"}});
    create("Comptes généraux", {{"Compte", "6419"}, {"Intitulé", "Salaires des ateliers"}});
    create("Comptes généraux", {{"Compte", "4280"}, {"Intitulé", "À payer"}});
    create("Plans analytiques", {{"Intitulé", "Ateliers"}, {"Forme des comptes", "LEE"}});
    create("Comptes analytiques", {{"Plan", "1"}, {"Compte", "F01"}, {"Intitulé", "Fonderie"}});
    create("Comptes analytiques", {{"Plan", "1"}, {"Compte", "P02"}, {"Intitulé", "Peinture"}});
    user.command("Axes analytiques");
    user.press(Qt::Key_Down); // to axis 1
    user.command("Modifier");
    user.fill("Intitulé", "Par atelier");
    user.click("Actif");
    user.fill("Nombre de plans", "1");
    fillCell(user, 0, 0, "1");
    user.click("Enregistrer");
    company.leaveEverything();

    user.command("Établissements");
    user.command("Ventilation analytique");
    user.fill("Plan ou axe", "1");
    fillCell(user, 0, 0, "F01");
    fillCell(user, 0, 2, "40");
    fillCell(user, 1, 0, "P02");
    fillCell(user, 1, 2, "60");
    user.click("OK");
    company.leaveEverything();

    user.command("Modèles d'écritures");
    user.command("Créer");
    user.fill("Journal", "ODS");
    user.fill("Libellé", "Ateliers");
    addEntry("6419", "Brut des ateliers", "Débit", "BRUT");
    addEntry("4280", "Contrepartie", "Crédit", "BRUT");
    user.selectRow("Brut des ateliers");
    user.click("Modifier");
    user.click("Salariés");
    user.fill("Du matricule", "1"); // the company pads it
    user.fill("au matricule", "1");
    user.click("Analytique");
    user.click("Ventiler cette ligne");
    user.choose("Selon", "L'établissement");
    user.click("0");
    user.click("1");
    user.click("OK");
    user.click("Enregistrer");
    company.leaveEverything();

    user.command("Imprimer les modèles d'écritures");
    EXPECT_THAT(print(), AllOf(Holds("Brut des ateliers"), Holds("Axes 1")));
    close();
    user.command("Journal comptable");
    EXPECT_THAT(print(),
                AllOf(Holds("64190000 Salaires des ateliers Brut des ateliers 2 500,00"),
                      Holds("Axe 1 F01 Fonderie 1 000,00"), Holds("Axe 1 P02 Peinture 1 500,00"),
                      Holds("42800000 À payer Contrepartie 2 500,00")));
}

TEST_F(Accounting, ABreakdownIsKept)
{
    const auto open = [this] {
        user.command("Liste des salariés");
        user.selectRow("AUBRY");
        user.command("Ventilation analytique");
    };
    open();
    fillCell(user, 0, 0, "VENTES");
    fillCell(user, 0, 2, "40");
    fillCell(user, 1, 0, "DIRECTIO");
    fillCell(user, 1, 2, "50");
    user.click("OK");
    EXPECT_THAT(user.boxText(), Says("90,000 % et non 100 %"));
    user.click("Non");
    fillCell(user, 1, 2, "60");
    EXPECT_EQ(user.text("Total des parts"), "100");
    user.click("OK");
    close();
    open();
    EXPECT_EQ(user.text("Total des parts"), "100");
    close();
}

// On an axis of several plans an account is made of a section of each, or leaves one open.
TEST_F(Accounting, TheSectionsOfAnAxisAreLookedUp)
{
    user.command("Rubriques");
    user.command("Ventilation analytique");
    user.fill("Plan ou axe", "1");
    fillCell(user, 0, 0, "PRODXYZ");
    EXPECT_THAT(user.boxText(), Says("n'existe pas"));
    user.press(Qt::Key_Return);
    fillCell(user, 0, 0, "PRODANG");
    EXPECT_THAT(user.rows()[0], Says("Production / Angers"));
    fillCell(user, 0, 0, "VENT");
    EXPECT_THAT(user.rows()[0], Says("VENT???"));
    user.press(Qt::Key_Escape);
    user.click("Ne pas enregistrer");
    close();
}

TEST_F(Accounting, AnEmployeesNewAccountTakesHisName)
{
    EmployeeScenario::open(PageSalarie::Salaire);
    user.fill("Compte auxiliaire", "AUBRY");
    EXPECT_THAT(user.boxText(), Says("n'existe pas"));
    user.click("Créer");
    EXPECT_EQ(user.text("Compte"), "AUBRY");
    EXPECT_EQ(user.text("Intitulé"), "AUBRY Hélène");
    EXPECT_EQ(user.text("Compte collectif"), "42100000");
    user.click("Enregistrer");
    EXPECT_EQ(user.text("Compte auxiliaire"), "AUBRY");
}

TEST_F(Accounting, WhatIsUsedIsNotDeleted)
{
    for (const auto& [list, row] : {std::pair("Comptes généraux", "64110000"),
                                    {"Journaux", "PAI"},
                                    {"Plans analytiques", "Activité"}}) {
        user.command(list);
        const qsizetype rows = user.rows().size();
        user.selectRow(row);
        user.command("Supprimer");
        if (user.screenNumber() == Boite::Question)
            user.click("Oui");
        EXPECT_NE(user.boxText(), "") << list;
        user.press(Qt::Key_Return);
        EXPECT_EQ(user.rows().size(), rows) << list;
        close();
    }
    user.command("Plans analytiques");
    user.selectRow("Activité");
    user.command("Modifier");
    EXPECT_FALSE(user.enabled("Forme des comptes")) << "it has accounts";
    close();
}

} // namespace
} // namespace ravo::test

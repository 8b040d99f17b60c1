// The pay rules of the sample company, exported to files of fixed widths.
#include "features/employees/provident/provident_screens.h"
#include "features/funds/funds.h"
#include "features/parameters/constants/constant_print.h"
#include "features/parameters/constants/groups/constant_groups.h"
#include "features/parameters/items/items.h"
#include "support/print/printed_pdf.h"
#include "support/program/program_fixture.h"

namespace ravo::test {
namespace {

using Exports = ProgramTest;

TEST_F(Exports, HoldOneLineForEachRecordAndNoHeading)
{
    const std::pair<std::function<void()>, QString> cases[] = {
        {KES_E_EditeCaisses, "CS 1      URSSAF"},
        {RUB_E_EditeRubriques, " Salaire de base "},
        {[] { CST_E_ImprimeConstantes(); }, "CET_BASE   Si TRANCHE_12 > TRANCHE_1"},
        {[] { ImprimeCumulsGroupes(); }, " BRUT "},
        {PREVOYANCE_EditeContrats, "01/01/"},
    };
    for (const auto& [print, line] : cases) {
        user.run(print);
        user.click("Exporter dans un fichier");
        user.file = "export.txt";
        user.click("Imprimer");
        QFile file("export.txt");
        ASSERT_TRUE(file.open(QIODevice::ReadOnly));
        const QString text = QString::fromLatin1(file.readAll());
        EXPECT_THAT(text, Holds(line));
        EXPECT_THAT(text, testing::Not(Holds("Intitulé")));
        file.remove();
    }
}

TEST_F(Exports, EachListOfTheAccountingPrintsItsOwnRecords)
{
    const std::pair<QString, QString> cases[] = {
        {"Comptes généraux", "Prêts au personnel"},
        {"Comptes auxiliaires", "AUBRY Hélène"},
        {"Comptes analytiques", "Administration"},
        {"Plans analytiques", "Plan analytique"},
        {"Journaux", "Banque"},
        {"Modèles d'écritures", "Écritures de paie"},
        {"Billets et pièces", "Billet de 500"},
    };
    const PrintedPdf pdf;
    for (const auto& [list, line] : cases) {
        user.command(list);
        user.command("Imprimer");
        user.click("Imprimer");
        EXPECT_THAT(pdf.text(), Holds(line)) << list.toStdString();
        while (user.screenNumber() != 0)
            user.press(Qt::Key_Escape);
    }
}

} // namespace
} // namespace ravo::test

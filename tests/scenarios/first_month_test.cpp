// A new user's first month, through the menus alone: from no company to a reprinted payslip.
#include "database/company/bases.h"
#include "datamodel/company/company.h"
#include "datamodel/employee/payroll_state.h"
#include "datamodel/records/F_SAL.h"
#include "support/database/sql_server.h"
#include "support/print/printed_pdf.h"
#include "support/program/program_fixture.h"
#include "ui/fields/grids/list_grid.h"
#include "ui/screens/bars/explorer_bar.h"

#include <QRegularExpression>
#include <QTableView>

namespace ravo::test {
namespace {

// A non-cadre's gross of 2,650.00 in tests/payroll/reference/payslips-2026-01.csv, whose lines are
// not rounded as a payslip's are.
constexpr double referenceNet = 2075.79;
constexpr double roundingOfTheLines = 0.035;

double netOf(const QString& payslip)
{
    static const QRegularExpression net(R"(NET À PAYER\s+(\d[\d\s]*),(\d\d))",
                                        QRegularExpression::UseUnicodePropertiesOption);
    const auto match = net.match(payslip);
    return (match.captured(1).simplified().remove(' ') + '.' + match.captured(2)).toDouble();
}

// Of the only employee.
int payState()
{
    const auto salarie = openFile<F_SAL>();
    SPREMIERE(salarie, 1);
    return salarie->SA_Etat_Paie;
}

class FirstMonth : public ProgramTest {
protected:
    void play()
    {
        createCompany();
        createModel();
        hire();
        enterBonus();
        EXPECT_EQ(payState(), EtatPaie::ACalculer);

        user.command("Calculer les bulletins");
        finish("Calculer", "calculé");
        EXPECT_EQ(payState(), EtatPaie::Calcule);
        const QString payslip = print();
        EXPECT_EQ(payState(), EtatPaie::ACloturer);
        EXPECT_THAT(payslip, Holds("Ateliers Martin"));
        EXPECT_THAT(payslip, Holds("Prime exceptionnelle 150,00"));
        EXPECT_THAT(payslip, ::testing::Not(Holds("Sécurité sociale"))); // none was entered
        EXPECT_NEAR(netOf(payslip), referenceNet, roundingOfTheLines) << payslip.toStdString();

        user.command("Clôturer le mois");
        user.choose("Compte rendu", "Aucun");
        finish("Clôturer", "janvier 2026 est clôturée");
        EXPECT_EQ(payState(), EtatPaie::Cloture);
        user.command("Ouvrir le mois");
        finish("Ouvrir", "février 2026 est ouverte");
        EXPECT_EQ(payState(), EtatPaie::ACalculer);

        const QString duplicate = reprint();
        EXPECT_THAT(duplicate, Holds("DUPLICATA"));
        EXPECT_EQ(netOf(duplicate), netOf(payslip));
    }

private:
    void createCompany()
    {
        user.command("Fermer la société");
        user.click("Créer une société");
        user.fill("Raison sociale", "Ateliers Martin");
        user.click("Suivant");
        user.click("Créer");

        user.fill("Année", "2026");
        user.choose("Mois en cours", "janvier");
        user.click("Enregistrer");
        user.fill("Commune", "Angers");
        user.click("Enregistrer");
        leaveEverything();
    }

    void createModel()
    {
        user.command("Bulletins modèles");
        user.command("Créer");
        user.fill("Numéro", "1");
        user.fill("Intitulé", "Employés");
        user.click("Ajouter des rubriques");
        for (const char* item :
             {"100", "310", "2200", "2210", "4100", "5100", "5200", "6200", "7100", "7110"}) {
            user.selectRow(item);
            user.press(Qt::Key_Plus);
        }
        user.command("Choisir");
        user.command("Enregistrer");
        leaveEverything();
    }

    void turnTo(const QString& label)
    {
        for (int page = 0; page < 12 && !user.shows(label); ++page)
            user.run([this] { user.screen().find<TQNExplorerBar>()->Navigue(true, false); });
    }

    void hire()
    {
        user.command("Nouveau salarié");
        user.fill("Matricule", "1");
        user.fill("Nom", "Roux");
        user.fill("Prénom", "Paul");
        turnTo("Date d'embauche");
        user.fill("Date d'embauche", "01/01/2026");
        turnTo("Bulletin modèle");
        user.fill("Bulletin modèle", "1");
        user.fill("Salaire mensuel", "2500");
        user.command("Enregistrer");
        leaveEverything();
    }

    void enterBonus()
    {
        constexpr int bonusRow = 1;
        constexpr int gainColumn = 5;
        user.command("Saisie des bulletins");
        user.selectRow("ROUX");
        user.press(Qt::Key_Return);
        const auto* grid = user.screen().find<TTableurL>();
        ASSERT_TRUE(grid) << user.screenNumber() << user.boxText().toStdString();
        const QModelIndex cell = grid->view().model()->index(bonusRow, gainColumn);
        user.click(*grid->view().viewport(), grid->view().visualRect(cell).center());
        user.type("150");
        user.press(Qt::Key_Return);
        user.command("Enregistrer");
        leaveEverything();
    }

    QString print()
    {
        user.command("Éditer les bulletins");
        user.choose("Sortie", "Un fichier PDF par salarié");
        user.fill("Dossier des PDF", QDir::current().filePath("pdf"));
        finish("Lancer", "1 bulletin");
        return pdfPages("pdf/" + QDir("pdf").entryList(QDir::Files).value(0))
            .join(' ')
            .simplified();
    }

    QString reprint()
    {
        const PrintedPdf pdf;
        user.command("Duplicatas");
        user.selectRow("ROUX");
        user.press(Qt::Key_Return);
        user.click("Réimprimer");
        return pdf.text().simplified();
    }

    // Starts a batch, and reads its last word.
    void finish(const QString& button, const QString& words)
    {
        constexpr int informationBox = 124;
        user.click(button);
        ASSERT_TRUE(user.waitFor([this] { return user.screenNumber() == informationBox; }, 60000))
            << user.screenNumber() << user.boxText().toStdString();
        EXPECT_THAT(user.boxText(), Says(words));
        user.press(Qt::Key_Return);
    }

    void leaveEverything()
    {
        for (int depth = 0; depth < 4 && user.screenNumber() != 0; ++depth)
            user.press(Qt::Key_Escape);
        ASSERT_EQ(user.screenNumber(), 0) << user.boxText().toStdString();
    }
};

TEST_F(FirstMonth, EndsWithTheRightNetOnThePayslipAndItsDuplicate)
{
    play();
}

class FirstMonthOnAServer : public SqlServer, public FirstMonth {};

TEST_F(FirstMonthOnAServer, EndsTheSame)
{
    play();
    EXPECT_TRUE(GSOC_ModeSQL());
}

} // namespace
} // namespace ravo::test

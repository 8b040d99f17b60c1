// A new user's first month, through the menus alone: from no company to a reprinted payslip.
#include "new_company.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_SAL.h"
#include "support/database/sql_server.h"
#include "support/print/printed_pdf.h"
#include "support/ui/grid_cells.h"

#include <QRegularExpression>

namespace ravo::test {
namespace {

// A non-cadre's gross of 2,650.00 in tests/core/payroll/reference/payslips-2026-01.csv, whose lines
// are not rounded as a payslip's are.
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
    NewCompany company{user};

    void play()
    {
        company.create();
        company.createModel();
        company.hire();
        enterBonus();
        EXPECT_EQ(payState(), EtatPaie::ACalculer);

        user.command("Déclarations aux caisses"); // too early
        user.command("Calculer les déclarations");
        user.click("Éditer un compte rendu");
        company.finish("Calculer", "restent à calculer");
        company.leaveEverything();

        user.command("Calculer les bulletins");
        company.finish("Calculer", "calculé");
        EXPECT_EQ(payState(), EtatPaie::Calcule);
        const QString payslip = print();
        EXPECT_EQ(payState(), EtatPaie::ACloturer);
        EXPECT_THAT(payslip, Holds("Ateliers Martin"));
        EXPECT_THAT(payslip, Holds("Prime exceptionnelle 150,00"));
        EXPECT_THAT(payslip, ::testing::Not(Holds("Sécurité sociale"))); // none was entered
        EXPECT_NEAR(netOf(payslip), referenceNet, roundingOfTheLines) << payslip.toStdString();

        user.command("Clôturer le mois");
        user.choose("Compte rendu", "Aucun");
        company.finish("Clôturer", "janvier 2026 est clôturée");
        EXPECT_EQ(payState(), EtatPaie::Cloture);
        user.command("Ouvrir le mois");
        company.finish("Ouvrir", "février 2026 est ouverte");
        EXPECT_EQ(payState(), EtatPaie::ACalculer);

        const QString duplicate = reprint();
        EXPECT_THAT(duplicate, Holds("DUPLICATA"));
        EXPECT_EQ(netOf(duplicate), netOf(payslip));
    }

private:
    void enterBonus()
    {
        constexpr int bonusRow = 1;
        constexpr int gainColumn = 5;
        user.command("Saisie des bulletins");
        user.selectRow("ROUX");
        user.press(Qt::Key_Return);
        fillCell(user, bonusRow, gainColumn, "150");
        user.command("Enregistrer");
        company.leaveEverything();
    }

    QString print()
    {
        user.command("Éditer les bulletins");
        user.choose("Sortie", "Un fichier PDF par salarié");
        user.fill("Dossier des PDF", QDir::current().filePath("pdf"));
        company.finish("Lancer", "1 bulletin");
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
};

TEST_F(FirstMonth, EndsWithTheRightNetOnThePayslipAndItsDuplicate)
{
    play();
}

class FirstMonthOnAServer : public SqlServer, public FirstMonth {};

// As its list shows it; what no row is called leaves the choice to the user.
TEST_F(FirstMonth, ANameDoesInPlaceOfACode)
{
    company.create();
    user.command("Nouveau salarié");
    company.turnTo("Nature");
    user.fill("Nature", "Contrat à durée indéterminée");
    EXPECT_EQ(user.text("Nature"), "CDI");
    company.turnTo("Bulletin modèle");
    user.fill("Bulletin modèle", "non cadre");
    EXPECT_EQ(user.text("Bulletin modèle"), "1");
    user.fill("Bulletin modèle", "Directeur");
    EXPECT_EQ(user.rows().size(), 5);
    user.press(Qt::Key_Escape);
    EXPECT_EQ(user.text("Bulletin modèle"), "1");
}

TEST_F(FirstMonthOnAServer, EndsTheSame)
{
    play();
    EXPECT_TRUE(GSOC_ModeSQL());
}

} // namespace
} // namespace ravo::test

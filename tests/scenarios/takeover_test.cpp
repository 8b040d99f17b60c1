// The road of somebody whose company comes from another program in July, through the menus alone:
// the values that every payslip needs, the staff with its leave, what the first calculation asks
// for. That the rest of the year is paid to the cent is in
// tests/features/import/rules/takeover_test.cpp.
#include "new_company.h"

#include "core/datamodel/records/F_RENSSAL.h"
#include "core/payroll/employees/salary_values.h"
#include "employee_fixture.h"

namespace ravo::test {
namespace {

class TakeoverRoad : public ProgramTest {
protected:
    void import(const QString& content, const char* rows, const QString& outcome)
    {
        QFile sheet("reprise.csv");
        ASSERT_TRUE(sheet.open(QIODevice::WriteOnly));
        sheet.write(rows);
        sheet.close();
        user.command("Importer des données");
        user.fill("Fichier", QDir::current().filePath(sheet.fileName()));
        user.choose("Contenu du classeur", content);
        company.finish("OK", outcome);
        company.leaveEverything();
    }

    NewCompany company{user};
};

TEST_F(TakeoverRoad, AsksForThePastOfWhoHasOne)
{
    company.create("juillet");
    user.command("Valeurs des constantes");
    user.fill("Effectif de la société", "16");
    user.fill("Versement mobilité", "2");
    user.click("Enregistrer");

    import("Salariés",
           "Matricule;Nom;Prénom;Date d'embauche;Modèle de bulletin;Salaire;Horaire mensuel\n"
           "0001;ROUX;Anne;01/03/2021;1;2200;151,67\n",
           "1 fiche(s) créée(s)");
    // Lists that complete somebody change him without being told to.
    import("Salariés : dates, congés et absences",
           "Matricule;Congés restant à prendre;Brut de l'année précédente\n0001;12;26400\n",
           "0 refusée");

    user.command("Liste des salariés");
    user.selectRow("ROUX");
    user.command("Modifier");
    company.turnTo("Taux d'impôt");
    EXPECT_EQ(user.text("Taux d'impôt"), "PAS_DEFAUT");
    user.fill("Taux d'impôt", "7,5");
    user.command("Enregistrer");
    company.leaveEverything();

    user.command("Saisie des bulletins");
    user.selectRow("ROUX");
    user.press(Qt::Key_Return);
    user.press(Qt::Key_F9);
    EXPECT_THAT(user.boxText(), Says("sa paie depuis le 01/01/2026"));
    EXPECT_THAT(user.boxText(), ::testing::Not(Says("congés restants")));
    company.leaveEverything();

    OnFile roux("0001");
    EXPECT_EQ(roux.fiche->FP_Conges_.ResteAPrendre, 12);
    EXPECT_EQ(roux.cumul(cumulTauxImpot).VB_.ElementCum.value(), 7.5);
}

} // namespace
} // namespace ravo::test

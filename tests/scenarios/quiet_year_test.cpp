// Four people live a year in which every step is done, a year with leave, an apprentice, a
// part-timer and funds that are declared each month or each quarter once the next month is open. No
// run has anything to say beside its counts.
#include "core/payroll/constants/payroll_data.h"
#include "core/runtime/calendar.h"
#include "starting_company.h"
#include "support/ui/grid_cells.h"

namespace ravo::test {
namespace {

using ::testing::MatchesRegex;

class QuietYear : public StartingCompany {
protected:
    void hireAll()
    {
        const auto someone = [](const char* matricule, const char* name, const char* model,
                                const char* pay, const char* hours, const char* contract) {
            return Row{{"Matricule", matricule},
                       {"Nom", name},
                       {"Date d'embauche", "01/01/2026"},
                       {"Modèle de bulletin", model},
                       {"Salaire", pay},
                       {"Horaire mensuel", hours},
                       {"Nature du contrat", contract},
                       {"Taux d'impôt", "5"},
                       {"IBAN", accountOf(QString(matricule).toInt())},
                       {"BIC", "AGRIFRPPXXX"}};
        };
        import("Salariés", {someone("0001", "ROUX", "1", "2500", "151,67", "CDI"),
                            someone("0002", "BONNET", "2", "7500", "151,67", "CDI"),
                            someone("0003", "MERCIER", "1", "1320", "104", "CDI"),
                            someone("0004", "PETIT", "3", "1200", "151,67", "APPRENTI")});
    }

    void giveAccount()
    {
        user.command("Établissements");
        user.click("Banques");
        user.command("Créer");
        user.click("Saisir l'IBAN plutôt que le RIB");
        user.fill("IBAN", "FR7630006000011234567890189");
        user.fill("BIC", "AGRIFRPPXXX");
        user.click("Enregistrer");
        company.leaveEverything();
    }

    void takeLeave(const char* name, const char* from, const char* to)
    {
        user.command("Saisie des bulletins");
        user.selectRow(name);
        user.press(Qt::Key_Return);
        user.click("Absences et heures");
        fillCell(user, 0, 0, "0200");
        fillCell(user, 0, 2, from);
        fillCell(user, 0, 3, to);
        user.click("Enregistrer");
        company.leaveEverything();
    }

    // The last word of a run.
    std::string end(const QString& button)
    {
        user.click(button);
        EXPECT_TRUE(
            user.waitFor([this] { return user.screenNumber() == Boite::Information; }, 60000));
        const std::string said = user.boxText().toStdString();
        user.press(Qt::Key_Return);
        return said;
    }

    void payMonth(DayNumber payday)
    {
        EXPECT_EQ(calculate(), "Bulletins calculés : 4.");
        user.command("Éditer les bulletins");
        user.choose("Sortie", "Un fichier PDF par salarié");
        user.fill("Dossier des PDF", QDir::current().filePath("pdf"));
        EXPECT_THAT(end("Lancer"), MatchesRegex("4 bulletins sont édités et prêts à être clôturés."
                                                "\nLes fichiers PDF sont dans [^\n]*"));
        company.leaveEverything();
        user.command("Virements");
        user.fill("Date de paiement", FormateDate(payday));
        user.click("Créer le fichier de virements");
        user.file = QDir::current().filePath("virements.xml");
        EXPECT_THAT(end("Créer le fichier"),
                    MatchesRegex("Vos virements sont prêts [^\n]*\n"
                                 "[^\n]*4 paiements,[^\n]*\n[^\n]*virements.xml"));
        company.leaveEverything();
        user.command("Clôturer le mois");
        user.choose("Compte rendu", "Aucun");
        EXPECT_THAT(end("Clôturer"),
                    MatchesRegex("Bulletins clôturés : 4.\nLa paie d[^\n]* est clôturée."));
        user.command("Ouvrir le mois");
        EXPECT_THAT(end("Ouvrir"), MatchesRegex("La paie d[^\n]* est ouverte."));
        company.leaveEverything();
    }

    // Of the month that has just been closed.
    void bookAndDeclare()
    {
        constexpr int declarations = 717;
        user.command("Transférer en comptabilité");
        EXPECT_THAT(end("Transférer en comptabilité"),
                    MatchesRegex("Les écritures sont dans le fichier [^\n]*"));
        company.leaveEverything();
        user.command("Déclarations aux caisses");
        user.command("Calculer les déclarations");
        user.choose("Forme", "Papier");
        user.click("Éditer un compte rendu");
        user.click("Calculer");
        EXPECT_TRUE(user.waitFor([this] { return user.screenNumber() != 725; }, 60000));
        EXPECT_EQ(user.screenNumber(), declarations) << user.boxText().toStdString();
        company.leaveEverything();
    }
};

TEST_F(QuietYear, HasNoRemarkFromItsFirstDayToItsLast)
{
    create("janvier");
    giveAccount();
    company.giveAffiliationNumbers();
    hireAll();
    for (int month = 1; month <= 12; ++month) {
        SCOPED_TRACE(month);
        if (month == 4) // in advance
            takeLeave("ROUX", "13/04/2026", "17/04/2026");
        if (month == 8)
            takeLeave("BONNET", "03/08/2026", "14/08/2026");
        payMonth(DonneFinDeMois(JourDepuisDate(1, month, 2026)));
        bookAndDeclare();
    }
    EXPECT_EQ(calculate(), "Bulletins calculés : 4."); // everybody has an income-tax rate
    // A year's own figures are known by the day that they were given.
    user.command("Valeurs des constantes");
    user.fill("Plafond mensuel", "4100");
    user.fill("SMIC horaire", "12,20");
    user.click("Enregistrer");
    company.leaveEverything();
    DonneesDePaie donnees;
    for (const char* code : {"PLAFOND", "SMIC"})
        EXPECT_EQ(donnees.BSEL_D_LitConstante(code)->CT_DateModification, DonneDateDuJour());
}

} // namespace
} // namespace ravo::test

// The road of a company whose people are all new, from its welcome page to the papers of the first
// who leaves. Each value is typed once.
#include "starting_company.h"

namespace ravo::test {
namespace {

using ::testing::AllOf;
using ::testing::Not;

using Newcomer = StartingCompany;

TEST_F(Newcomer, IsPaidByTheLawFromTheFirstPayslipToTheLastPapers)
{
    create("février");
    // As it is installed: three people who are hired on Monday, February 2nd.
    import("Salariés", modelWorkbook("Salariés"), "3 fiches créées");
    import("Valeurs des bulletins",
           {{ {"Matricule", "0101"},
              {"Élément", "3"},
              {"Rubrique ou constante", "310"},
              { "Valeur",
                "450" } }});
    import("Absences",
           {{ {"Matricule", "0102"},
              {"Nature", "0100"},
              {"Du", "10/02/2026"},
              {"Au", "10/02/2026"},
              { "Nombre",
                "7" } }});

    constexpr double since2nd = 27. / 28;
    constexpr double hour = 13.85, hours = 151.67, away = 7; // Mercier is paid by the hour
    LawfulYear roux({accidents, mobility, 7.5});
    LawfulYear mercier({accidents, mobility});
    LawfulYear bonnet({accidents, mobility});
    EXPECT_EQ(calculate(), "Bulletins calculés : 3.");
    expectPaid("0101", roux.pay(2450.5 + 450, since2nd));
    expectPaid("0102", mercier.pay(cents(hour * hours) - hour * away, since2nd, 1 - away / hours));
    expectPaid("0103", bonnet.pay(2800, since2nd));
    closeMonth("mars 2026 est ouverte");

    lend("ROUX", "600", "31/03/2026");
    leave("BONNET", "31/03/2026");
    // What she has not taken of her leave, 5 days, is a tenth of her pay.
    constexpr double ofLeave = (2800 + 2800) / 10.;
    const MonthOfPay last = bonnet.pay(2800 + ofLeave);
    expectPaid("0103", last);
    EXPECT_THAT(
        paper("Solde de tout compte"),
        AllOf(Holds("Salaire 2 800,00"), Holds("Congés payés 560,00"), Holds("Martin Lise")));
    EXPECT_THAT(paper("Certificat de travail"),
                AllOf(Holds("Mme BONNET Anne"), Holds("du 02/02/2026 au 31/03/2026")));
    EXPECT_THAT(paper("Attestation pour l'assurance chômage"),
                AllOf(Holds("02/02/2026 28/02/2026"), Holds("01/03/2026 31/03/2026"),
                      Holds("Indemnité de congés payés 560,00")));
    company.leaveEverything();
    EXPECT_EQ(calculate(), "Bulletins calculés : 3.");
    expectPaid("0101", roux.pay(2450.5), 100);
    expectPaid("0102", mercier.pay(cents(hour * hours)));
    expectPaid("0103", last);
}

// What it asks for has been asked before, or is known.
TEST_F(Newcomer, HasNothingToCorrectInItsFirstAnnualDeclaration)
{
    create("décembre");
    import("Salariés",
           {{ {"Matricule", "0001"},
              {"Nom", "ROUX"},
              {"Prénom", "Anne"},
              {"Date de naissance", "21/03/1985"},
              {"Numéro de sécurité sociale", "2850375114092"},
              {"Rue", "8 place Neuve"},
              {"Code postal", "49000"},
              {"Commune", "Angers"},
              {"Date d'embauche", "01/12/2026"},
              {"Emploi", "Comptable"},
              {"Nature du contrat", "CDI"},
              {"Modèle de bulletin", "1"},
              {"Salaire", "2200"},
              { "Code PCS",
                "543b" } }});
    EXPECT_EQ(calculate(), "Bulletins calculés : 1.");
    user.command("Déclarations DADS-U");
    user.press(Qt::Key_Return); // what has replaced them
    user.command("Préparer");
    user.choose("Période", "A0 - Année en cours");
    company.finish("Lancer", "est prête");
    user.command("Contrôler");
    EXPECT_THAT(user.boxText(), Says("Aucune anomalie")) << user.rows().join('\n').toStdString();
}

// The wrong first month, and past pay that was imported into it, once people are there
TEST_F(Newcomer, PutsRightWhatWasChosenOnTheFirstDay)
{
    create("janvier");
    import("Salariés", modelWorkbook("Salariés"), "3 fiches créées");
    EXPECT_THAT(calculate(), Not(Says("Bulletins calculés : 3")));
    user.command("Paramètres de paie");
    user.choose("Mois en cours", "février");
    user.click("Enregistrer");
    company.leaveEverything();
    EXPECT_EQ(calculate(), "Bulletins calculés : 3.");

    import("Historique des cumuls",
           {{ {"Matricule", "0103"},
              {"Date", "05/02/2026"},
              {"Constante", "BRUT"},
              { "Valeur",
                "2800" } }});
    EXPECT_THAT(calculate(), Says("Un bulletin importé est daté du 05/02/2026"));
    user.command("Historique des bulletins");
    user.click("Continuer");
    user.selectRow("BONNET");
    user.press(Qt::Key_Return);
    user.click("Supprimer la paie reprise");
    user.click("Oui");
    company.leaveEverything();
    EXPECT_EQ(calculate(), "Bulletins calculés : 3.");
}

// Nobody is stopped: each calculation says what is still to do, with the way there.
TEST_F(Newcomer, IsToldOfEachStepThatWasLeftOut)
{
    company.create("février");
    welcome("Société");
    user.fill("SIRET", "");
    user.click("Enregistrer");
    company.leaveEverything();
    std::vector<Row> staff;
    for (int number = 1; number <= 11; ++number)
        staff.push_back({{"Matricule", QString("%1").arg(number, 4, 10, QChar('0'))},
                         {"Nom", "ROUX"},
                         {"Date d'embauche", "02/02/2026"},
                         {"Modèle de bulletin", "1"},
                         {"Salaire", "2200"}});
    import("Salariés", staff);

    EXPECT_THAT(calculate(), AllOf(Says("SIRET"), Says("accidents du travail"), Says("effectif"),
                                   Says("convention collective")));
    typeAgreement();
    typeConstants();
    EXPECT_THAT(calculate(), AllOf(Says("accidents du travail"), Not(Says("effectif")),
                                   Not(Says("convention collective"))));
    typeAccidents();
    EXPECT_THAT(calculate(), AllOf(Says("SIRET"), Not(Says("accidents du travail"))));
    welcome("Société");
    user.fill("SIRET", "73282932000074");
    user.click("Enregistrer");
    company.leaveEverything();
    EXPECT_EQ(calculate(), "Bulletins calculés : 11.");
}

} // namespace
} // namespace ravo::test

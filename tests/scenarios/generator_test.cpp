// A selection and a list, made and printed through the menus.
#include "core/database/company/bases.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/history_sums.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "support/print/printed_pdf.h"
#include "support/program/program_fixture.h"

#include <QLabel>
#include <QTreeWidget>

namespace ravo::test {
namespace {

class ReportGenerator : public ProgramTest {
protected:
    void pick(const QString& group, const QString& field)
    {
        QTreeWidget& tree = *user.screen().findChild<QTreeWidget*>();
        const auto goTo = [&](const QString& label) {
            const auto items = tree.findItems(label, Qt::MatchExactly | Qt::MatchRecursive);
            if (items.isEmpty())
                throw std::runtime_error("no such node: " + label.toStdString());
            tree.setCurrentItem(items.back());
        };
        goTo(group);
        if (!tree.currentItem()->isExpanded())
            user.press(Qt::Key_Return);
        goTo(field);
        user.click("OK");
    }
};

TEST_F(ReportGenerator, ADocumentIsNotPrintedWithoutACompany)
{
    user.command("Fermer la société");
    user.command("Listes et documents");
    for (const char* document : {"Brut et net", "Attestation d'emploi", "Fiche du salarié"}) {
        user.selectRow(document);
        user.click("Imprimer");
        EXPECT_THAT(user.boxText(), Holds("Aucune société n'est choisie"));
        user.click("OK");
    }
}

TEST_F(ReportGenerator, EverybodysLeaveIsPrintedFromTheMenuByAListThatIsMadeOnce)
{
    const PrintedPdf pdf;
    for (int time = 0; time < 2; ++time) {
        user.command("Soldes de congés");
        user.click("Imprimer");
        EXPECT_THAT(pdf.text(), Holds("MARCHAND Claire 10,00 20,00"));
        user.press(Qt::Key_Escape);
    }
    user.command("Listes et documents");
    EXPECT_EQ(user.rows().filter("Soldes de congés").size(), 1);
}

TEST_F(ReportGenerator, AListIsPrintedForTheEmployeesOfASelection)
{
    user.command("Sélections de salariés");
    user.command("Créer");
    user.fill("Code", "DEBUT");
    user.fill("Intitulé", "De A à C");
    user.click("Conditions/Ajouter");
    pick("Identité", "Nom");
    user.fill("À", "C");
    user.click("OK");
    user.click("OK");
    EXPECT_TRUE(user.rows().contains("DEBUT|De A à C"));
    user.press(Qt::Key_Escape);

    user.command("Listes et documents");
    user.command("Créer");
    user.selectRow("Liste");
    user.click("OK");
    user.fill("Titre", "Salaires de base");
    // From the list of columns, another field is asked for until the user gives up.
    user.click("Colonnes");
    user.click("Échanger"); // there is nothing to exchange
    user.click("Ajouter un champ");
    pick("Identité", "Nom");
    user.click("OK");
    pick("Rubriques du bulletin", "Montant salarial");
    user.fill("Rubrique", "100");
    user.choose("Période", "Un mois");
    user.choose("Mois", "Janvier");
    user.click("OK");
    user.press(Qt::Key_Escape);
    user.click("OK");
    user.command("Imprimer");
    user.click("Sélection");
    user.selectRow("DEBUT");
    user.command("Choisir");
    const PrintedPdf pdf;
    user.click("Imprimer");
    EXPECT_THAT(pdf.text(), Holds("Nom Salaire de base"));
    EXPECT_THAT(pdf.text(), Holds("AUBRY 7 800,00"));
    EXPECT_THAT(pdf.text(), Holds("BENALI 4 900,00"));
    EXPECT_THAT(pdf.text(), testing::Not(Holds("CHARPENTIER")));

    // Conditions for this print alone, which the list of selections does not keep.
    user.click("Sélection");
    user.click("Pour cette fois");
    user.click("Conditions/Ajouter");
    pick("Identité", "Nom");
    user.fill("À", "B");
    user.click("OK");
    user.click("OK");
    user.click("Imprimer");
    EXPECT_THAT(pdf.text(), Holds("AUBRY"));
    EXPECT_THAT(pdf.text(), testing::Not(Holds("BENALI")));
}

// An empty bound is no limit, and whoever has no date isn't meant.
TEST_F(ReportGenerator, AConditionSaysSinceWhenOrUntilWhen)
{
    user.command("Sélections de salariés");
    user.command("Créer");
    user.click("Conditions/Ajouter");
    pick("Affectation et contrat", "Fin du contrat");
    user.fill("Au", "30/06/2026");
    user.click("OK");
    user.click("Conditions/Ajouter");
    pick("Présence", "Date d'embauche");
    const QString today = user.text("Au");
    for (const QString since : {"01/01/2026", "", "01/02/2026"}) {
        user.fill("Du", since);
        EXPECT_EQ(user.text("Au"), since.isEmpty() ? today : QString());
    }
    user.click("OK");
    EXPECT_THAT(user.rows(), testing::ElementsAre("Fin du contrat|jusqu'à 30/06/2026",
                                                  "Date d'embauche|à partir de 01/02/2026"));
}

// Nobody has a payslip for February yet, and a raise of low pay would be for all.
TEST_F(ReportGenerator, ASelectionOnPayAsksWhileThePayslipsAreToCalculate)
{
    user.command("Augmentation des salaires");
    user.click("Sélection");
    user.click("Pour cette fois");
    user.click("Conditions/Ajouter");
    pick("Constantes et cumuls", "Valeur");
    user.fill("Constante", "BRUT");
    user.fill("À", "2200");
    user.click("OK");
    user.click("OK");
    user.fill("Taux", "2");
    user.click("Lancer");
    EXPECT_THAT(user.boxText(), testing::AllOf(Holds("0001 AUBRY"), Holds("1 mois avant")));
}

// Their pay is missing from every total: the screen says so before, and the page after.
TEST_F(ReportGenerator, TheFieldChosenLastIsReadyToBeChosenAgain)
{
    user.command("Listes et documents");
    user.command("Créer");
    user.click("OK");
    user.click("Ajouter un champ");
    pick("Rubriques du bulletin", "Montant salarial");
    user.fill("Rubrique", "100");
    user.click("OK");
    user.click("Ajouter un champ");
    user.click("OK");
    EXPECT_TRUE(user.shows("Rubrique"));
}

TEST_F(ReportGenerator, TheFieldsOfTheSampleFormAreCopied)
{
    user.command("Listes et documents");
    user.selectRow("Fiche du salarié");
    user.command("Modifier");
    const int form = user.screenNumber();
    user.press(Qt::Key_C, Qt::ControlModifier);
    user.press(Qt::Key_V, Qt::ControlModifier);
    EXPECT_EQ(user.screenNumber(), form) << user.boxText().toStdString();
}

TEST_F(ReportGenerator, WhoeverIsStillToBeCalculatedIsNamed)
{
    const auto salaries = openFile<F_SAL>();
    for (F_SAL& salarie : records(salaries, 1)) {
        salarie.SA_Etat_Paie =
            salarie.SA_Matricule == "0003" ? EtatPaie::ACalculer : EtatPaie::Calcule;
        ASSERT_TRUE(written(SMODIFIER(salaries)));
    }
    user.command("Imprimer une liste");
    user.selectRow("Brut et net");
    user.command("Choisir");
    EXPECT_TRUE(std::ranges::any_of(user.screen().findChildren<QLabel*>(), [](const QLabel* label) {
        return label->isVisible() && label->text() == "Non calculés : 0003 CHARPENTIER";
    }));
    const PrintedPdf pdf;
    user.click("Imprimer");
    EXPECT_THAT(pdf.text(), Holds("Non calculés : 0003 CHARPENTIER"));
    user.click("Sélection");
    user.selectRow("CADRES");
    user.command("Choisir");
    user.click("Imprimer");
    EXPECT_THAT(pdf.text(), testing::Not(Holds("Non calculés"))) << "she is not among them";
    user.press(Qt::Key_Escape);
    user.command("Statistiques");
    user.click("Imprimer");
    EXPECT_THAT(pdf.text(), Holds("Non calculés : 0003 CHARPENTIER"));
}

// The sample list, with the sample selection that totals it.
TEST_F(ReportGenerator, EachEstablishmentHasTheTotalsOfItsPayslips)
{
    std::map<QString, double> gross;
    double all = 0;
    for (const F_HCUM& line : records(openFile<F_HCUM>(), 1)) {
        if (line.HU_Constante == Cumul::Brut)
            all += line.HU_ValeurCumul;
    }
    user.command("Imprimer une liste");
    user.selectRow("Brut et net");
    user.command("Choisir");
    user.choose("Période", "De date à date");
    user.fill("Du", "01/01/2026");
    user.fill("au", "31/01/2026");
    user.click("Sélection");
    user.selectRow("PARETAB");
    user.command("Choisir");
    const PrintedPdf pdf;
    user.click("Imprimer");
    EXPECT_THAT(pdf.text(), Holds("Total général (20) " + formatAmount(all)));
    EXPECT_THAT(pdf.text(), Holds("Total 2 Agence de Nantes (6)"));
    EXPECT_THAT(pdf.text(), testing::Not(Holds("Janvier 2026 Établissement"))); // it has both
    if (qEnvironmentVariableIsSet("RAVO_PICTURES"))
        pdf.picture().save(qEnvironmentVariable("RAVO_PICTURES") + "/list.png");

    // One of them was hired in February.
    user.click("Seulement les salariés payés pendant la période");
    user.click("Imprimer");
    EXPECT_THAT(pdf.text(), Holds("Total général (19) " + formatAmount(all)));
}

TEST_F(ReportGenerator, AListOfEventsHasALineForEachDay)
{
    user.command("Listes et documents");
    user.command("Créer");
    user.selectRow("Liste");
    user.click("OK");
    user.fill("Titre", "Jours d'absence");
    user.choose("Une ligne par", "Événement");
    user.click("Lesquelles");
    user.choose("Classement", "Par jour");
    user.click("OK");
    user.click("Colonnes");
    for (const char* field : {"Nature", "Début", "Valeur"}) {
        user.click("Ajouter un champ");
        pick("Événement de la ligne", field);
        user.click("OK");
        user.press(Qt::Key_Escape);
    }
    user.click("OK");
    user.command("Imprimer");
    user.choose("Période", "Mois en cours");
    const PrintedPdf pdf;
    user.click("Imprimer");
    EXPECT_THAT(pdf.text(), Holds("0010 HAMON Yannick\n0110 09/02/2026 7,00\n"
                                  "0110 10/02/2026 7,00\n0110 11/02/2026 7,00\n"
                                  "0110 12/02/2026 7,00\n0110 13/02/2026 7,00"));
    EXPECT_THAT(pdf.text(), Holds("0110 35,00")); // in all
}

// Two ranges of one field and an amount: the same employees in a list and on paper.
TEST_F(ReportGenerator, AListAndThePayslipsHaveTheSameEmployees)
{
    user.command("Sélections de salariés");
    user.command("Créer");
    user.fill("Code", "PLAGES");
    user.fill("Intitulé", "Deux plages");
    for (const auto& [from, to] : {std::pair("0001", "0004"), {"0010", "0014"}}) {
        user.click("Conditions/Ajouter");
        pick("Identité", "Matricule");
        user.fill("De", from);
        user.fill("À", to);
        user.click("OK");
    }
    user.click("Conditions/Ajouter");
    pick("Rubriques du bulletin", "Montant salarial");
    user.fill("Rubrique", "100");
    user.choose("Période", "Un mois");
    user.choose("Mois", "Janvier");
    user.fill("De", "2500");
    user.click("OK");
    user.click("OK");
    user.press(Qt::Key_Escape);

    QStringList chosen;
    FileOwner owner;
    for (const F_SAL& salarie : records(owner.files().add<F_SAL>(), 1)) {
        const QString code = salarie.SA_Matricule.text().trimmed();
        const bool inRange =
            (code >= "0001" && code <= "0004") || (code >= "0010" && code <= "0014");
        const double base = UTILGA_CumulRubriquePeriode(
            owner, salarie, 100, ColonneRubrique::MontantGlobal,
            {.periode = {JourDepuisDate(1, 1, 2026), JourDepuisDate(31, 1, 2026)}});
        if (inRange && base >= 2500)
            chosen << salarie.SA_Nom.text();
    }
    ASSERT_GT(chosen.size(), 2);

    const auto choose = [this] {
        user.click("Sélection");
        user.selectRow("PLAGES");
        user.command("Choisir");
    };
    QString list;
    {
        user.command("Imprimer une liste");
        user.selectRow("Brut et net");
        user.command("Choisir");
        choose();
        const PrintedPdf pdf;
        user.click("Imprimer");
        list = pdf.text();
        user.press(Qt::Key_Escape);
    }
    EXPECT_THAT(list, Holds(QString("(%1)").arg(chosen.size())));
    user.command("Éditer les bulletins");
    user.click("Calculer d'abord ceux qui sont à calculer");
    user.choose("Sortie", "Un fichier PDF par salarié");
    user.fill("Dossier des PDF", QDir::current().filePath("pdf"));
    choose();
    user.click("Lancer");
    ASSERT_TRUE(user.waitFor([&] { return user.screenNumber() == 124; }, 60000));
    const QStringList payslips = QDir("pdf").entryList(QDir::Files);
    EXPECT_EQ(payslips.size(), chosen.size());
    for (const QString& name : chosen) {
        EXPECT_THAT(list, Holds(name));
        EXPECT_EQ(payslips.filter(name.section(u' ', -1), Qt::CaseInsensitive).size(), 1)
            << qPrintable(name);
    }
}

TEST_F(ReportGenerator, ATotalThatIsGivenUpTakesThoseBelowWithIt)
{
    user.command("Sélections de salariés");
    user.command("Créer");
    for (const QString field : {"Prénom", "Nom"}) {
        user.click("Ordre et totaux/Ajouter");
        pick("Identité", field);
        user.click("Imprimer un total");
        user.click("OK");
    }
    const auto totals = [this] {
        user.click(*user.screen().ChampListe(2));
        return user.rows().filter("Total").size();
    };
    EXPECT_EQ(totals(), 2);
    user.selectRow("Nom");
    user.click("Ordre et totaux/Modifier");
    user.click("Imprimer un total");
    user.click("OK");
    EXPECT_EQ(totals(), 0);
}

TEST_F(ReportGenerator, ADocumentIsDuplicatedShownAndDeleted)
{
    user.command("Listes et documents");
    user.selectRow("Brut et net");
    user.command("Dupliquer");
    EXPECT_TRUE(user.rows().contains("Brut et net*|Liste|Salariés|LST00002"));
    const PrintedPdf pdf;
    user.command("Spécimen");
    EXPECT_THAT(pdf.text(), Holds("XXXXXXXXXX"));
    user.selectRow("Brut et net*");
    user.command("Supprimer");
    user.click("Oui");
    EXPECT_FALSE(user.rows().contains("Brut et net*|Liste|Salariés|LST00002"));
    EXPECT_FALSE(QFile::exists("GA/LST00002.TXT"));
    user.press(Qt::Key_Escape);

    user.command("Autres documents"); // which nothing prints
    user.selectRow("Liste de publipostage");
    user.click("OK");
    user.selectRow("Valeurs pour les lettres");
    EXPECT_ANY_THROW(user.command("Imprimer"));
}

} // namespace
} // namespace ravo::test

// What a workbook says of the company's parameters has the effects of what is typed on their
// screens.
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_MOD.h"
#include "core/payroll/parameters/model_groups.h"
#include "support/core/sandbox.h"
#include "support/import/import_lines.h"
#include "support/import/workbooks.h"
#include "support/payroll/month_fixture.h"

namespace ravo::test {
namespace {

using ::testing::HasSubstr;

class AsOnScreen : public MonthTest {
protected:
    AsOnScreen()
    {
        EXPECT_TRUE(installImportFormats());
        parametres.fichierImport = "données.txt";
        parametres.fichierDefinition = "STANDARD";
        parametres.mode = ModeImportation::Remplace;
        parametres.valeurConfirmation = &report;
        parametres.procRapport = [](void* to, const LigneImportation& line) {
            *static_cast<QStringList*>(to) << line.message;
        };
    }

    int import(const QByteArray& lines)
    {
        writeFile("données.txt", lines);
        report.clear();
        return importeDonnees(parametres);
    }

    QStringList report;
    TParamImportation parametres;
};

TEST_F(AsOnScreen, TheEmployeesOfAModelTakeTheLinesOfItsWorkbook)
{
    constexpr int panier = 8130, mutuelle = 6110;
    hirePaid("0001", 2000);
    hirePaid("0002", 2000, ModeleCadre);
    calculateAll();
    const QString rows = QString("Modèle;Rubrique\n1;777\n1;%1\n1;%2\n").arg(panier).arg(mutuelle);
    const QString said = importWorkbook("ML", rows, " 1 refusée");
    EXPECT_THAT(said.toStdString(), HasSubstr("Cette rubrique est inconnue"));
    ASSERT_NE(select("0001"), 0);
    EXPECT_TRUE(line(panier).estActive() && line(mutuelle).estActive());
    EXPECT_EQ(stateOf("0001"), EtatPaie::ACalculer);
    EXPECT_NE(stateOf("0002"), EtatPaie::ACalculer);

    // Again, it changes nothing; another amount is calculated.
    calculateAll();
    importWorkbook("ML", rows, " 1 refusée");
    EXPECT_NE(stateOf("0001"), EtatPaie::ACalculer);
    importWorkbook("ML", "Modèle;Rubrique;Montant salarial\n1;8130;50\n");
    EXPECT_EQ(stateOf("0001"), EtatPaie::ACalculer);
    calculateAll();
    select("0001");
    EXPECT_EQ(value(panier), 50);
}

TEST_F(AsOnScreen, ANewItemIsBookedAndANewModelHasHours)
{
    ASSERT_EQ(import(importLine("RU", {{"Code", "6999"},
                                       {"Intitulé", "Essai"},
                                       {"Type", "2"},
                                       {"Formule", "1"},
                                       {"Caisse", "1"},
                                       {"En activité", "1"}}) +
                     importLine("MO", {{"Code", "9"}, {"Intitulé", "Saisonniers"}})),
              0);
    EXPECT_EQ(report.size(), 1) << report.join('\n').toStdString();
    const std::vector<F_MOD> amounts = all<F_MOD>();
    EXPECT_TRUE(std::ranges::any_of(
        amounts, [](const F_MOD& amount) { return amount.MO_CodeElement.text() == u"6999"; }));
    const F_BMOD model = all<F_BMOD>().back();
    ASSERT_EQ(model.BM_Code, 9);
    EXPECT_EQ(model.BM_HoraireStandard.code(), "HORAISOC");
    EXPECT_EQ(groupesDuModele(9).size(), groupesParDefaut().size());

    ASSERT_EQ(import(importLine("MG", {{"Modèle", "9"}, {"Groupe", "ABSENCE"}})), 0);
    EXPECT_EQ(groupesDuModele(9).size(), 1u);
}

// A late absence of a paid day is withheld for the hours that it had, whatever came of its week.
TEST_F(AsOnScreen, PaidWeeksKeepTheHoursThatTheyHad)
{
    static int asked = 0;
    asked = 0;
    weeksThatArePaid = [](void*, const char* modeles) {
        EXPECT_THAT(modeles, HasSubstr("Matin"));
        return ++asked > 1;
    };
    const auto restore = qScopeGuard([] { weeksThatArePaid = nullptr; });
    const auto hours = [](const char* numero, double perDay) {
        return QString("Numéro;Intitulé;Heures du lundi;Heures du mardi;Heures du mercredi\n"
                       "%1;Matin;%2;%2;%2\n")
            .arg(numero)
            .arg(perDay)
            .replace('.', ',');
    };
    const auto weekOf = [](DayNumber day) {
        SocieteCourante->ChargeParametres();
        const PlanningAnnuel planning{
            .modeleHebdomadaire = modeleDuPlanning(openFile<F_GHRTAB>(), "0020").value_or(0),
            .code = "0020"};
        for (const SemaineCalendrier& week :
             GHR_ConstruitCalendrierAnnuel(openFile<F_GHRCAL>(), planning)) {
            if (week.debut <= day && day <= week.fin)
                return heuresDuModele(week.modele);
        }
        return 0.0;
    };
    hirePaid("0001", 2000);
    importWorkbook("MS", hours("20", 7));
    importWorkbook("MS", hours("21", 8));
    importWorkbook("MS", hours("20", 7.5));
    EXPECT_EQ(asked, 0) << "nothing is paid yet";
    runMonths(1);
    const DayNumber january = JourDepuisDate(14, 1, 2026), march = JourDepuisDate(11, 3, 2026);
    importWorkbook("PL", "Code;Intitulé;Semaine\n0020;Matin;21\n");
    EXPECT_EQ(weekOf(january), 22.5);
    EXPECT_EQ(weekOf(march), 24);

    importWorkbook("MS", hours("20", 7.5));
    EXPECT_EQ(asked, 0) << "it changes nothing";
    importWorkbook("MS", hours("20", 6), "arrêtée");
    EXPECT_EQ(weekOf(january), 22.5);
    importWorkbook("MS", hours("20", 6));
    EXPECT_EQ(asked, 2);
    EXPECT_EQ(weekOf(january), 18);
}

// Each cell in turn names nothing that exists.
TEST_F(AsOnScreen, AWrongCellCostsItsLineAlone)
{
    hirePaid("0001", 2500);
    const auto lines = linesOfACompany();
    QByteArray company;
    for (const auto& [list, cells] : lines)
        company += importLine(list, cells);
    ASSERT_EQ(import(company), 0);
    for (const ListeImport& list : readImportFormat(dataFolder() + "imports/STANDARD.txt")) {
        const auto known = std::ranges::find(lines, list.code, &std::pair<QString, Cells>::first);
        if (known == lines.end())
            continue;
        QByteArray wrongLines;
        for (const auto& [title, field] : list.champs) {
            for (const char* wrong : {"8", "98", "ZZ", ""}) {
                Cells changed = known->second;
                changed[title] = wrong;
                if (field.TypeChamp != FieldKind::None)
                    wrongLines += importLine(list.code, changed);
            }
        }
        EXPECT_EQ(import(wrongLines), 0) << list.code.toStdString() << '\n'
                                         << report.join('\n').toStdString();
    }
}

} // namespace
} // namespace ravo::test

// The prints of the prepared DAS against its file.
#include "features/das/screens/das/das_reports.h"

#include "core/database/company/bases.h"
#include "core/datamodel/records/F_DAS0.h"
#include "core/report-objects/report_kinds.h"
#include "core/runtime/text_forms.h"
#include "features/das/rules/das_file.h"
#include "features/das/rules/das_preparation.h"
#include "features/das/screens/registration.h"
#include "support/core/recorded_interaction.h"
#include "support/features/report_sheet.h"
#include "support/sample/sample_fixture.h"

#include <gmock/gmock.h>

namespace ravo::test {
namespace {

using namespace GenreEdition;

class DasReports : public ::testing::Test {
protected:
    DasReports() { registerAnnualDeclarations(); }

    static void prepare()
    {
        ASSERT_EQ(DAS_X2_PrepareDeclaration({.deposant = "   1"}).issue, BilanDAS::Preparee);
    }

    // The totals that a report prints last, by label.
    static std::map<QString, double> lastTotals(int genre)
    {
        std::map<QString, double> totals;
        for (const QStringList& row : sheetOf(*createEdition(genre))) {
            for (int cell = 0; cell + 1 < row.size(); ++cell) {
                if (!row[cell].isEmpty() && !row[cell + 1].isEmpty() &&
                    QChar(row[cell + 1].back()).isDigit())
                    totals[row[cell]] = amountOf(row[cell + 1]);
            }
        }
        return totals;
    }

    OpenSample sample{SampleCompany::Annual};
    RecordedInteraction user;
};

TEST_F(DasReports, AddUpToTheFile)
{
    prepare();
    const FichierDAS file =
        BDAS_G_ConstruitFichier({.siret = "12345678900012", .nom = "AUBRY", .prenom = "Élodie"});
    ASSERT_EQ(file.refus, "");
    const Sheet people = sheetOf(*createEdition(DasSalaries));

    EXPECT_EQ(people.rows("0015").size(), 2);       // he moved
    std::vector<std::pair<QString, QString>> order; // by establishment, then as they are named
    for (const QStringList& row : people) {
        if (row.value(0).startsWith("00"))
            order.emplace_back(row[2], foldText(row[1]));
    }
    EXPECT_EQ(order.size(), 21);
    EXPECT_TRUE(std::ranges::is_sorted(order));
    EXPECT_EQ(amountOf(people.row("Total de 21")[3]), file.totaux.baseBrute);

    for (const int genre : {DasSociete, DasSocieteEtablissement}) {
        std::map<QString, double> totals = lastTotals(genre);
        EXPECT_EQ(totals["Base brute de Sécurité sociale"], file.totaux.baseBrute) << genre;
        EXPECT_EQ(totals["Base de la CSG"], file.totaux.baseCsg) << genre;
        EXPECT_EQ(totals["Effectif en fin de période"], 19) << genre;
    }
}

TEST_F(DasReports, FollowTheEstablishmentDeclaredAndShowNegativeAmountsApart)
{
    EXPECT_EQ(createEdition(DasSalaries)->execute(), ResultatEdition::NonLancee);
    EXPECT_THAT(user.messageNumbers(), ::testing::ElementsAre(6610));
    prepare();
    const auto das = openFile<F_DAS>();
    QString angers;
    for (F_DAS& each : records(das, 1)) {
        if (each.SA_Matricule != "0002")
            continue;
        each.DS_BaseCsg = -120;
        angers = each.ET_Etablissement;
        ASSERT_TRUE(written(SMODIFIER(das)));
        break;
    }
    const auto edition = createEdition(DasSalaries);
    Critere& lieu = edition->traitement.criteres().SE_Ventil[0];
    lieu.BorneInf = lieu.BorneSup = angers;
    edition->selectionModifiee();
    const Sheet people = sheetOf(*edition);
    EXPECT_EQ(people.rows("0015").size(), 1);
    EXPECT_EQ(people.row("0002")[5], "");
    EXPECT_EQ(amountOf(people.row("Montants négatifs")[5]), -120);
}

} // namespace
} // namespace ravo::test

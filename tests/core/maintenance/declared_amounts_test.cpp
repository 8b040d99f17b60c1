#include "core/payroll/parameters/declared_amounts.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company_opening.h"
#include "core/datamodel/records/F_MONTANT.h"
#include "core/datamodel/records/F_MONTANTDEF.h"
#include "core/datamodel/tables/user_amounts.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/platform/paths.h"
#include "support/core/recorded_interaction.h"
#include "support/database/write_faults.h"
#include "support/sample/sample_fixture.h"

#include <QDir>
#include <gmock/gmock.h>

namespace ravo::test {
namespace {

struct DeclaredAmounts : ::testing::Test {
    template <typename R>
    static std::vector<R> all()
    {
        std::vector<R> found;
        for (const R& each : records(openFile<R>(), 1))
            found.push_back(each);
        return found;
    }
    static std::vector<F_MONTANTDEF> linesOf(const QString& code)
    {
        auto lines = all<F_MONTANTDEF>();
        std::erase_if(lines, [&](const F_MONTANTDEF& l) { return l.MDF_CodeMontant != code; });
        return lines;
    }

    RecordedInteraction user;
    const OpenSample sample;
};

TEST_F(DeclaredAmounts, AreDefinedOnceHoweverOftenTheListIsRead)
{
    ASSERT_EQ(TCreationDesVariables(), "");
    const std::size_t amounts = all<F_MONTANT>().size();
    const std::size_t lines = all<F_MONTANTDEF>().size();
    ASSERT_EQ(TCreationDesVariables(), "");
    EXPECT_EQ(all<F_MONTANT>().size(), amounts);
    EXPECT_EQ(all<F_MONTANTDEF>().size(), lines);

    const auto taxable = linesOf("NET_IMPOSABLE");
    ASSERT_EQ(taxable.size(), 1u);
    EXPECT_TRUE(
        BSEL_D_CumulDansEnsemble(taxable[0].MDF_EnsConstantesPlus.Ensembles, Cumul::NetImposable));
    const auto gross = linesOf("BASE_BRUTE");
    ASSERT_EQ(gross.size(), 1u) << "the base is declared by one item";
    EXPECT_EQ(gross[0].MDF_CodeRubrique, 2200);
    EXPECT_EQ(gross[0].MDF_Element, 1);
    EXPECT_EQ(all<F_MONTANT>()[0].MT_Intitule.isBlank(), false);
}

TEST_F(DeclaredAmounts, ThatTheUserChangedStayUnlessHeAgrees)
{
    ASSERT_EQ(TCreationDesVariables(), "");
    const auto lines = openFile<F_MONTANTDEF>();
    *lines = linesOf("NET_IMPOSABLE").at(0);
    lines->NoEnreg = {};
    lines->IdMontantDef = 0;
    lines->MDF_TypeDeDonnee = DonneeDeMontant::Rubrique;
    lines->MDF_CodeRubrique = 310;
    ASSERT_TRUE(written(SCREER(lines)));

    QStringList asked;
    const auto refresh = [&](bool replaces) {
        return TCreationDesVariables([&](const QStringList& codes) {
            asked << codes;
            return replaces;
        });
    };
    EXPECT_EQ(refresh(false), "");
    EXPECT_EQ(linesOf("NET_IMPOSABLE").size(), 2u);
    EXPECT_EQ(refresh(true), "");
    EXPECT_EQ(linesOf("NET_IMPOSABLE").size(), 1u);
    EXPECT_EQ(refresh(true), "");
    EXPECT_EQ(asked, QStringList({"NET_IMPOSABLE", "NET_IMPOSABLE"}));
}

TEST_F(DeclaredAmounts, AreAllWrittenOrNone)
{
    const std::size_t before = all<F_MONTANT>().size();
    {
        const FailingWrite broken(9);
        EXPECT_NE(TCreationDesVariables(), "");
    }
    EXPECT_EQ(all<F_MONTANT>().size(), before);
    QDir().mkpath(productPath("RSC/csv"));
    QFile(productPath("RSC/csv/ChampsKelmPaie-N4DS.csv")).open(QIODevice::WriteOnly);
    EXPECT_THAT(TCreationDesVariables().toStdString(), ::testing::HasSubstr("vide"));
}

} // namespace
} // namespace ravo::test

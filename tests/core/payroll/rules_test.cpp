// The arithmetic that needs no company.
#include "core/payroll/calculation/reverse_search.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/formulas.h"
#include "core/payroll/constants/journal.h"

#include <cmath>

namespace ravo {
namespace {

TEST(Formulas, CombineNumberBaseAndRate)
{
    const double expected[] = {50, 2, 10, 1, 2, 50, 10, 25, 0.4, 250, 0.04, 0.02, 0.004, 0.1};
    for (int formule = 1; formule <= 14; ++formule)
        EXPECT_DOUBLE_EQ(*applyFormula(formule, 10, 5, 20, {}), expected[formule - 1]) << formule;
}

TEST(Formulas, RefuseADivisorThatRoundsToZeroAtItsOwnDecimals)
{
    EXPECT_FALSE(applyFormula(5, 10, 0.004, 0, {}));
    EXPECT_TRUE(applyFormula(6, 10, 0, 0.004, {}));
}

TEST(Formulas, TakeEventsOnlyOnElementsThatTheyUse)
{
    EXPECT_FALSE(acceptsEvents(RubriqueBrut, 2, Element::Base));
    EXPECT_FALSE(acceptsEvents(RubriqueBrut, 4, Element::TauxPatronal));
    EXPECT_FALSE(acceptsEvents(RubriqueCotisation, 4, Element::Assiette));
    EXPECT_TRUE(acceptsEvents(RubriqueCotisation, 15, Element::BaseCotisation));
    EXPECT_TRUE(acceptsEvents(RubriqueBrut, 16, Element::MontantSalarial));
}

TEST(ConstantRules, DivideTowardsZeroAndNeverByLessThanTheStep)
{
    EXPECT_EQ(applyOperator(Operateur::Divise, 10, 0.004, 2), 0);
    EXPECT_EQ(applyOperator(Operateur::Div, -7, 2, 2), -3);
    EXPECT_EQ(applyOperator(Operateur::Div, 0.3, 0.1, 2), 3);
    EXPECT_EQ(applyOperator(Operateur::Mod, -7, 2, 2), -1);
    EXPECT_EQ(applyOperator(Operateur::Mod, 22.2, 7.4, 3), 0);
    EXPECT_EQ(applyOperator(Operateur::Div, 22.2, 7.4, 0), 3);
    EXPECT_NEAR(applyOperator(Operateur::Mod, 2.9999999, 1, 3), 0.9999999, 1e-12);
    EXPECT_EQ(applyOperator(Operateur::Mod, 10, 0, 2), 10);
    EXPECT_TRUE(holds(Comparaison::Egal, 1.000004, 1));
    EXPECT_TRUE(holds(Comparaison::Superieur, 1.00002, 1));
}

TEST(ConstantRules, CutABaseIntoBrackets)
{
    const double expected[] = {100, 300, 400, 200, 400, 700, 800, 600, 900};
    for (int tranche = 1; tranche <= 9; ++tranche) {
        EXPECT_EQ(montantTranche(tranche, {1000, 100, 400, 800}), expected[tranche - 1]);
        EXPECT_EQ(montantTrancheCumulee(tranche, {1000, 100, 400, 800}), expected[tranche - 1]);
    }
    EXPECT_EQ(montantTranche(1, {-50, 100, 400, 800}), -50);
    EXPECT_EQ(montantTranche(6, {-50, 100, 400, 800}), 0);
    EXPECT_EQ(montantTrancheCumulee(6, {99, 100, 400, 800}), 0);
}

TEST(ConstantRules, AUnionOfBracketsKeepsThoseThatAreNotEmpty)
{
    const Assiette withoutC{1000, 100, 400, 0};
    EXPECT_EQ(montantTranche(6, withoutC), 300);
    EXPECT_EQ(montantTranche(7, withoutC), 400);
    EXPECT_EQ(montantTranche(5, {1000, 100, 4, 8}), 100);
}

TEST(CumulNumbers, BelongToASetOnlyWithinTheThreeRanges)
{
    EnsembleCumuls ensemble{};
    for (const int numero : {0, 255, 256, 999, 1000, 1256, 10255, 10256})
        BSEL_D_AjouteCumulEnsemble(ensemble, numero);
    std::vector<int> members;
    for (int numero = -5; numero < 11000; ++numero) {
        if (BSEL_D_CumulDansEnsemble(ensemble, numero))
            members.push_back(numero);
    }
    EXPECT_THAT(members, testing::ElementsAre(255, 1000, 10255));
}

TEST(ReverseSearch, FindsANetThatBisectionStepsOver)
{
    // Two cents up at the crossing; the target is met only in a dip a little further on.
    const auto net = [](double amount) {
        const long cents = std::lround(amount * 100);
        return double(cents < 5000 ? cents : cents == 5007 ? 5000 : cents + 1) / 100;
    };
    const SearchResult result = searchAmount(net, 50, true, 2);
    EXPECT_EQ(result.outcome, SearchResult::Outcome::Exact);
    EXPECT_DOUBLE_EQ(result.amount, 50.07);
}

TEST(ReverseSearch, SaysWhenItCanOnlyComeNearOrNotAtAll)
{
    const SearchResult doubled =
        searchAmount([](double a) { return 100 - 2 * a; }, 10.01, false, 2);
    EXPECT_EQ(doubled.outcome, SearchResult::Outcome::Nearest);
    EXPECT_NEAR(doubled.net, 10.01, 0.0101);
    EXPECT_EQ(searchAmount([](double) { return 5.0; }, 0, true, 2).outcome,
              SearchResult::Outcome::Unreachable);
}

TEST(Journal, CutsWhatDoesNotFitOnALine)
{
    Journal journal(nullptr);
    EXPECT_EQ(journal.CALCCST_FormeLigne(1, QString(80, 'x')), "    " + QString(70, 'x'));
    EXPECT_EQ(journal.CALCCST_FormeLigne(34, "x"), QString(132, ' '));
}

} // namespace
} // namespace ravo

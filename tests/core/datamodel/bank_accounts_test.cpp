// The key of a bank account, and an establishment's accounts.
#include "core/datamodel/tables/bank_accounts.h"
#include "support/company/company_fixture.h"

namespace ravo::test {
namespace {

class BankAccounts : public CompanyTest {};

TEST_F(BankAccounts, TheKeyOfABankAccount)
{
    TRibCFONB rib{"20041", "01005", "0500013M026", "06"};
    EXPECT_TRUE(CleRibValide(rib));

    rib.Cle = "07";
    EXPECT_FALSE(ControleRib(rib, false, true));
    EXPECT_EQ(rib.Cle, "07");
    user.answers = {Reponse::Oui};
    EXPECT_TRUE(ControleRib(rib, false, true));
    EXPECT_EQ(rib.Cle, "06");

    TRibCFONB multiple{"00000", "00000", "00000000097", "00"};
    EXPECT_TRUE(ControleRib(multiple, false, false));
    EXPECT_EQ(multiple.Cle, "97");
}

TEST_F(BankAccounts, OnlyOneEstablishmentsAccountsAreDeleted)
{
    for (const auto& [code, numero] : {std::pair{"1", 2}, {"1", 5}, {"2", 1}})
        create<F_RIB>([&](F_RIB& rib) { PrepareCleRib(rib, ribEtablissement, code, numero); });

    EXPECT_TRUE(SupprimeRibs(openFile<F_RIB>(), ribEtablissement, "1"));

    ASSERT_EQ(all<F_RIB>().size(), 1u);
    EXPECT_EQ(all<F_RIB>()[0].ET_Code, "2");
}

} // namespace
} // namespace ravo::test

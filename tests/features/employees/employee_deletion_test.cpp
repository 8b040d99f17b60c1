// Deleting an employee from the list.
#include "core/datamodel/employee/employee_deletion.h"
#include "core/datamodel/records/F_AMORTIS.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_PRET.h"
#include "core/datamodel/records/F_SALIV_E.h"
#include "core/platform/switches.h"
#include "list_fixture.h"
#include "support/database/write_faults.h"

namespace ravo::test {
namespace {

TEST_F(EmployeeList, OnlyAnEmployeeWhoWasNeverPaidIsDeleted)
{
    staff("0006", "ANCIEN", "", [](F_RENSSAL& fiche) {
        fiche.FP_Salaire_.EtaPaie = EtatPaie::Parti;
        fiche.FP_Salaire_.Clot = IndicateurCloture::DejaCloture;
    });
    staff("0007", "ÉDITÉ", "",
          [](F_RENSSAL& fiche) { fiche.FP_Salaire_.EtaPaie = EtatPaie::ACloturer; });
    const int ancien = select("0006");
    create<F_HBNS>([&](F_HBNS& ligne) { ligne.SA_No_Salarie = ancien; });
    const int numero = select("0004");
    create<F_SALIV_E>([&](F_SALIV_E& declaration) { declaration.SA_No_Salarie = numero; });
    create<F_AMORTIS>([](F_AMORTIS& echeance) { echeance.PR_NoPret = 7; });
    create<F_PRET>([](F_PRET& pret) {
        pret.PR_NoPret = 7;
        pret.SA_Matricule = "0004";
    });

    menu(117);
    for (const char* nom : {"ÉDITÉ", "ANCIEN"}) {
        user.selectRow(nom);
        user.command("Supprimer");
        expectMessage(3);
    }
    // One who is to be paid may have been typed twice.
    for (const char* nom : {"O'BRIEN", "MARTIN"}) {
        user.selectRow(nom);
        user.command("Supprimer");
        user.click("Supprimer");
    }
    EXPECT_EQ(shown(), "23567");
    EXPECT_EQ(all<F_RENSSAL>().size(), 5u);
    EXPECT_THAT(all<F_PRET>(), IsEmpty());
    EXPECT_THAT(all<F_AMORTIS>(), IsEmpty());
    EXPECT_EQ(all<F_SALIV_E>().size(), 1u);

    setArguments({"/ASSISTANCE"});
    user.selectRow("ANCIEN");
    user.command("Supprimer");
    user.click("Supprimer");
    EXPECT_EQ(shown(), "2357");
    EXPECT_THAT(all<F_HBNS>(), IsEmpty());
}

TEST_F(EmployeeList, WhoseAdvanceWasPaidIsNotDeleted)
{
    select("0004");
    const F_SAL salarie = files().file<F_SAL>();
    Acompte acompte = acompteASaisir(files(), 263);
    acompte.ElementAVerser = Operand::ofValue(100);
    ASSERT_TRUE(SAL_L_EcritAcompte(files(), 263, acompte) &&
                payAcompte(files(), 263, 100, JourDepuisDate(5, 1, 2026)));
    save();
    EXPECT_EQ(refusDeSuppression(files(), salarie), RefusSuppression::AcompteEnCours);
}

TEST_F(EmployeeList, AReleasedLoanKeepsHimAndAFailedDeletionLeavesHimWhole)
{
    select("0004");
    const F_SAL salarie = files().file<F_SAL>();
    create<F_PRET>([](F_PRET& pret) {
        pret.PR_NoPret = 1;
        pret.SA_Matricule = "0004";
        pret.PR_Pretdebloque = 1;
    });
    EXPECT_EQ(refusDeSuppression(files(), salarie), RefusSuppression::PretDebloque);

    const RecordedInteraction quiet;
    const std::size_t cumuls = all<F_CUMSAL>().size();
    failEachWrite([&] { return SupprimeSalarie(files(), salarie); },
                  [&] {
                      ASSERT_EQ(all<F_PRET>().size(), 1u);
                      ASSERT_EQ(all<F_SAL>().size(), 5u);
                      ASSERT_EQ(all<F_CUMSAL>().size(), cumuls);
                  });
}

TEST_F(EmployeeList, AKilledDeletionLeavesHimWhole)
{
    select("0004");
    const F_SAL salarie = files().file<F_SAL>();
    const auto counts = [&] {
        return std::array{all<F_SAL>().size(), all<F_RENSSAL>().size(), all<F_CUMSAL>().size()};
    };
    const auto before = counts();
    EXPECT_GT(killAtEachWrite([&] { return SupprimeSalarie(files(), salarie); },
                              [&] { ASSERT_EQ(counts(), before); }, Writes::Disk),
              3);
    EXPECT_EQ(counts()[0], before[0] - 1);
}

} // namespace
} // namespace ravo::test

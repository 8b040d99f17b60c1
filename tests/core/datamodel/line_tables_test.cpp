// The lines of payslips, cumuls and models: their capacity, and which of them are written.
#include "core/database/transaction.h"
#include "core/datamodel/lines/local_line_files.h"
#include "core/datamodel/lines/model_lines.h"
#include "core/runtime/files.h"
#include "employee_fixture.h"
#include "support/database/write_faults.h"

namespace ravo::test {
namespace {

class LineTables : public EmployeeTest {};

TEST_F(LineTables, CapacityOnlyRefusesNewLines)
{
    hireWithLines("0001");
    setParameters([](F_PAI& pai) {
        pai.PP_MaxiBNSSal = 1;
        pai.PP_MaxiCumul2 = 4;
    });
    select("0001");
    setGain(20, 175);
    ASSERT_TRUE(save());
    EXPECT_THAT(storedGains(), ElementsAre(10, 20));
    EXPECT_FALSE(BSal_x_Free_rub_sal<F_BNSSAL>(bulletin(), 30));
    EXPECT_TRUE(BSal_x_Free_rub_sal<F_COTSAL>(bulletin(), 3100));

    Transaction transaction;
    EXPECT_FALSE(CSAL_X_Free_Cum2_Sal<F_CUM2SAL>(cumuls(), 263));
    EXPECT_TRUE(user.errors.isEmpty()) << "no dialog inside a transaction";
    transaction.rollback();
    EXPECT_EQ(user.errors.size(), 1);
}

TEST_F(LineTables, AnInactiveLineStaysOnlyForItsPastAmounts)
{
    hireWithLines("0001");
    deactivate<F_COTSAL>(3000, &F_COTSAL::CB_Rub_);
    deactivate<F_BNSSAL>(20, &F_BNSSAL::RB_Rub_); // added and written, never read
    ASSERT_TRUE(save());

    EXPECT_THAT(storedGains(), ElementsAre(10));
    F_COTSAL::T_CB_Rub_ pastOnly;
    pastOnly.Montantsal_.Annee = 12.5;
    EXPECT_EQ(all<F_COTSAL>().at(0).CB_Rub_, pastOnly);
}

TEST_F(LineTables, OnlyMarkedLinesThatChangedAreWritten)
{
    const int numero = hireWithLines("0001");
    select("0001");
    bulletin().LireLigne<F_BNSSAL>(10)->RB_Rub_.Valeur_Nombre = 9;
    setGain(20, 150);
    const FailingWrite anyWrite(1);
    EXPECT_TRUE(ecrire_Sal_0(files(), numero, LireSal::Bulletin | LireSal::Cumuls));
    EXPECT_FALSE(anyWrite.reached());
}

TEST_F(LineTables, LinesReadInATransactionThatRolledBackAreWrittenAnew)
{
    const int numero = hire("0001");
    {
        const Transaction undone;
        setGain(10, 2500);
        ASSERT_TRUE(save());
        LIRE_SAL(files(), numero, LireSal::Bulletin);
    }
    bulletin().markAllModified();
    ASSERT_TRUE(save());
    EXPECT_THAT(storedGains(), ElementsAre(10));
}

TEST_F(LineTables, ASavedPayslipComesBackWithItsUnwrittenChanges)
{
    const int other = hireWithLines("0001");
    const int numero = hireWithLines("0002");
    setGain(30, 7);
    deactivate<F_BNSSAL>(10, &F_BNSSAL::RB_Rub_);
    const auto copy = bulletin().save();
    LIRE_SAL(files(), other, LireSal::Bulletin);

    bulletin().restore(copy);
    ASSERT_TRUE(ecrire_Sal_0(files(), numero, LireSal::Bulletin));
    EXPECT_THAT(storedGains(), ElementsAre(10, 20, 20, 30));
}

TEST_F(LineTables, CumulsGoThroughAFlatFileIntoTheirFiveFiles)
{
    hireWithLines("0001");
    const auto layout = localBlockLayout(FamilleLignes::Cumuls, parametresPaie());
    SystemFile file;
    const std::vector<std::uint8_t> block = cumuls().block(layout);
    ASSERT_TRUE(file.create("RVO54.OLD") &&
                file.writeAt(layout.size(), block.data(), layout.size()));
    EXPECT_EQ(file.size(), 2 * (650 * 54 + 20 * 60));

    const int numero = hire("0002");
    ASSERT_TRUE(readLocalLines(file, layout, layout, 2, cumuls()) && save());
    EXPECT_EQ(all<F_CUMPARTSAL>().at(1).SA_No_Salarie, numero);
    EXPECT_EQ(all<F_CUMPARTSAL>().at(1).PB_Cumul_.Verrouille, 3);
    EXPECT_EQ(all<F_CUMSAL>().at(1).VB_Numero, 10001);
    EXPECT_FALSE(readLocalLines(file, layout, layout, 3, cumuls()));
}

TEST_F(LineTables, AModelIsCopiedUnderAnotherCounterAndDeletedAlone)
{
    Class_BulletinModele& modele = Get_PBulletinModele(files());
    BMOD_X_Free_rub_Mod<F_BNSMOD>(modele, 10)->RM_Rubrique_.ModeActive = 1;
    BMOD_X_Free_rub_Mod<F_COTMOD>(modele, 3000)->CM_Rubrique_.ModeActive = 1;
    BMOD_X_Ecr_rub_Mod(modele, *BMOD_X_Free_rub_Mod<F_BNSMOD>(modele, 20));
    ASSERT_TRUE(Ecrire_Mod_0(files(), 1) && Lire_Mod_0(files(), 1));
    modele.markAllModified();
    ASSERT_TRUE(Ecrire_Mod_0(files(), 2) && Detruire_Mod_0(files(), 1));

    ASSERT_EQ(all<F_BNSMOD>().size(), 1U);
    EXPECT_EQ(all<F_BNSMOD>()[0].RM_NumMod, 2);
    ASSERT_EQ(all<F_COTMOD>().size(), 1U);
    EXPECT_EQ(all<F_COTMOD>()[0].CM_NumMod, 2);
}

} // namespace
} // namespace ravo::test

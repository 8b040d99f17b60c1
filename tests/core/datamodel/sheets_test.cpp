// The parameter sheets and analytic axes of a company.
#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_AXE.h"
#include "core/datamodel/records/F_FORMATION.h"
#include "core/datamodel/records/F_GHRTAB.h"
#include "core/datamodel/records/F_PARFOR_GHR_CCTRL.h"
#include "core/datamodel/records/F_PARFOR_GHR_PRC.h"
#include "core/datamodel/records/F_PARFOR_GHR_PSEM.h"
#include "core/datamodel/records/F_PARFOR_GHR_TST.h"
#include "core/datamodel/records/F_PARFOR_PER.h"
#include "core/datamodel/records/F_PLAN.h"
#include "core/datamodel/sheets/default_sheets.h"
#include "core/datamodel/sheets/general_sheets.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/runtime/calendar.h"
#include "support/company/company_fixture.h"
#include "support/database/write_faults.h"

namespace ravo {
namespace {

class Sheets : public test::CompanyTest {};

TEST_F(Sheets, ANewCompanyHasItsDefaults)
{
    reopen();

    const auto axes = all<F_AXE>();
    ASSERT_EQ(axes.size(), 11u);
    EXPECT_EQ(axes[0].AXE_Intitule, "Axe principal");
    EXPECT_EQ(std::ranges::count(axes, 1, &F_AXE::AXE_AxeActif), 1);
    EXPECT_EQ(all<F_PLAN>().at(0).PLAN_Format_.Forme, "AAAAAAAA");
    EXPECT_EQ(all<F_PARFOR_GHR_TST>().size(), 10u);
    EXPECT_EQ(all<F_PARFOR_GHR_CCTRL>().size(), 4u);
    EXPECT_EQ(all<F_GHRTAB>().at(0).GT_Code, "0000");
    EXPECT_EQ(SocieteCourante->DonneParforPG().DonneFinExercice(), JourDepuisDate(31, 12, 2026));
    EXPECT_EQ(SocieteCourante->DonneParforGHR().DonneImpactDirectSurBulletin(), 1);

    F_PARFOR_GHR_PSEM semaine;
    ASSERT_TRUE(Get_PARFOR(0, semaine));
    EXPECT_EQ(semaine.GS_.P_.Jours_[Jeudi].HTrav, 8);
    EXPECT_EQ(semaine.GS_.P_.JoursH_[Vendredi].FinTrav, 1020);
}

TEST_F(Sheets, TrainingStartsInThePayrollYearAndFollowsItUntilThereIsASession)
{
    const auto period = [] {
        F_PARFOR_PER stored;
        EXPECT_TRUE(Get_PARFOR(SocieteCourante->DonneParforPG().DonnePeriodeRef(), stored));
        return Periode{stored.FT_.FORM_.DateDebutPeriode, stored.FT_.FORM_.DateFinPeriode};
    };
    EXPECT_EQ(period(), periodOfMonths(1, 2026, 12));
    ASSERT_TRUE(PARFOR_SuitPremiereAnnee(2027));
    EXPECT_EQ(period(), periodOfMonths(1, 2027, 12));
    EXPECT_EQ(SocieteCourante->DonneParforPG().DonneEnCours(), 2027);

    const auto sessions = openFile<F_FORMATION>();
    sessions->FO_Code = "SEC1";
    ASSERT_TRUE(written(SCREER(sessions)));
    ASSERT_TRUE(PARFOR_SuitPremiereAnnee(2026));
    EXPECT_EQ(SocieteCourante->DonneParforPG().DonneEnCours(), 2027);
}

TEST_F(Sheets, RunningTheDefaultsAgainWritesNothing)
{
    const test::FailingWrite anyWrite(1);

    EXPECT_TRUE(createDefaultSheets());
    EXPECT_TRUE(CreePlanAnalytiqueParDefaut(false));
    EXPECT_FALSE(anyWrite.reached());
}

TEST_F(Sheets, AMissingSheetIsNeitherReadNorCreated)
{
    F_PARFOR_GHR_CCTRL controles;
    controles.GC_.CumulControle_.Cumul[0].Actif = 1;

    EXPECT_FALSE(Set_PARFOR(0, controles));
    EXPECT_FALSE(Get_PARFOR(0, controles)); // sheet 1 follows it
    EXPECT_EQ(controles, F_PARFOR_GHR_CCTRL());
    EXPECT_EQ(all<F_PARFOR_GHR_CCTRL>().size(), 4u);
}

TEST_F(Sheets, SettingASheetReplacesItsDataOrReportsTheFailure)
{
    const auto journee = [] {
        F_PARFOR_GHR_PRC stored;
        EXPECT_TRUE(Get_PARFOR(0, stored));
        return stored.GR_.RC_.Journee.value();
    };
    F_PARFOR_GHR_PRC repos;
    repos.GR_.RC_.Journee.setValue(7);

    test::failEachWrite([&] { return Set_PARFOR(0, repos); }, [&] { EXPECT_EQ(journee(), 8); });

    EXPECT_EQ(journee(), 7);
}

TEST_F(Sheets, APlainSkillMaskStartsWithATextPositionButIsStoredPlain)
{
    Class_Parfor_GCC_PG& competences = SocieteCourante->DonneParforGCC();
    EXPECT_EQ(competences.DonneMasqueCompetence().Forme, "TAAAAA");
    ASSERT_TRUE(competences.Sauve());
    EXPECT_EQ(all<F_PARFOR_GCC>().at(0).PGCC_.GCC_.MasqueComp.Forme, "AAAAAA");

    competences->PGCC_.GCC_.MasqueComp.Justification = 1;
    ASSERT_TRUE(competences.Sauve());
    competences.Charge();
    EXPECT_EQ(competences.DonneMasqueCompetence().Forme, "AAAAAA");
}

TEST_F(Sheets, SavingTheTrainingParametersKeepsTheAbsenceNatures)
{
    const auto file = openFile<F_PARFOR_PG>();
    SPREMIERE(file, 1);
    file->PF_.FORM_.AbsenceCIF = "0700";
    ASSERT_TRUE(written(SMODIFIER(file)));

    ASSERT_TRUE(SocieteCourante->DonneParforPG().DonneAdresseChamp(24).setNumber(1));
    ASSERT_TRUE(SocieteCourante->DonneParforPG().Sauve());

    const auto stored = all<F_PARFOR_PG>().at(0).PF_.FORM_;
    EXPECT_EQ(stored.AbsenceCIF, "0700");
    EXPECT_EQ(stored.Dossiers[1].FormationInterne, 1);
}

} // namespace
} // namespace ravo

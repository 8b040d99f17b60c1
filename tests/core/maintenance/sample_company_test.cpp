// The sample companies.
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/maintenance/upgrade/structure_upgrade.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/history_sums.h"
#include "core/payroll/periods/period_opening.h"
#include "core/runtime/dates.h"
#include "support/core/recorded_interaction.h"
#include "support/sample/sample_fixture.h"

#include <QDir>

namespace ravo::test {
namespace {

double grossOf2026(const QString& matricule)
{
    FileOwner owner;
    const auto salarie = owner.files().add<F_SAL>();
    EXPECT_TRUE(found(ChercheSalarie(salarie, matricule))) << matricule.toStdString();
    EXPECT_TRUE(LIRE_SAL(owner.files(), salarie->SA_No_Salarie, LireSal::Tout));
    return UTILGA_CumulCumulPeriode(
        owner, *salarie, Cumul::Brut,
        {.periode = {JourDepuisDate(1, 1, 2026), JourDepuisDate(31, 12, 2026)},
         .sansBulletinEnCours = true});
}

TEST(AnnualSample, HasTwelveClosedMonthsAndKeepsItsLeaverIntoJanuary)
{
    RecordedInteraction user;
    const OpenSample sample(SampleCompany::Annual);
    EXPECT_EQ(parametresPaie().PP_Mois_Ouvert, 0);
    EXPECT_EQ(SocieteCourante->DonnePAI().DonneMoisDePaie().fin, JourDepuisDate(31, 12, 2026));
    EXPECT_NEAR(grossOf2026("0002"), 12 * 4900, 0.005);

    const double leaver = grossOf2026("0018");
    EXPECT_GE(leaver, 2180);
    const BilanOuverture opening = openNextMonth();
    ASSERT_TRUE(opening);
    EXPECT_TRUE(opening.nouvelleAnnee);
    EXPECT_EQ(grossOf2026("0018"), leaver);
}

TEST(Sample, OpensWithNoUpgrade)
{
    RecordedInteraction user;
    const OpenSample sample;
    EXPECT_EQ(VER_X_MiseAJourStructure(), ResultatMiseAJour::RienAFaire);
    EXPECT_EQ(QDir().entryList({"*.BAK", "*.upgrade*", "*_MAJ370.TXT"}), QStringList());
    EXPECT_TRUE(user.messages.empty());
}

} // namespace
} // namespace ravo::test

// Somebody who declares to the funds as the program proposes, and does nothing else about it, has
// declared and sent at the end all that the payslips owe, once.
#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/helpers/quarters.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/payroll/calculation/batch_calculation.h"
#include "core/payroll/employees/employee_edit.h"
#include "core/payroll/periods/period_closing.h"
#include "core/payroll/periods/period_opening.h"
#include "core/runtime/dates.h"
#include "features/ducs/rules/ducs_computation.h"
#include "features/ducs/rules/ducs_output.h"
#include "features/ducs/rules/ducs_records.h"
#include "support/core/recorded_interaction.h"
#include "support/payroll/mark_printed.h"
#include "support/sample/sample_fixture.h"

namespace ravo::test {
namespace {

enum Fund { Urssaf = 1, Pensions, Provident, Health };
const QString angers = "   1", nantes = "   2";

void calculateMonth()
{
    FileOwner owner;
    ContexteLot lot;
    CalculParLot calcul(owner, lot);
    for ([[maybe_unused]] const F_SAL& salarie : records(owner.files().add<F_SAL>(), 1))
        calcul.BCAL_G_CalculeSalarie();
    ASSERT_TRUE(calcul.finish().echecs.isEmpty());
    markAllPrinted();
}

void worksAt(const QString& matricule, const QString& site)
{
    FileOwner owner;
    const auto salaries = owner.files().add<F_SAL>();
    ASSERT_TRUE(found(ChercheSalarie(salaries, matricule)));
    SaisieSalarie saisie(owner);
    ASSERT_TRUE(saisie.load());
    saisie.fiche.FP_Etab_.Code = site;
    ASSERT_FALSE(saisie.prepare());
    ASSERT_TRUE(saisie.write(salaries.recordNumber()));
    saisie.finish();
}

class AsProposed : public ::testing::TestWithParam<bool> {
protected:
    AsProposed()
    {
        const auto attachments = openFile<F_ETC>();
        for (F_ETC& each : records(attachments, 1)) {
            constexpr Byte toTheCent = 3;
            auto& rules = each.EC_PDUCS_;
            rules.Periodicite = each.EC_NoCaisse == Urssaf   ? PeriodiciteDUCS::Mois
                                : each.EC_NoCaisse == Health ? PeriodiciteDUCS::Annee
                                                             : PeriodiciteDUCS::Trimestre;
            rules.Base.Arrondi = rules.Montant.Arrondi = toTheCent;
            EXPECT_TRUE(written(SMODIFIER(attachments)));
        }
    }

    BilanDUCS declare()
    {
        const BilanDUCS bilan = DUCS_E_LanceCalcul({.plage = PlageDUCS::entiere(), .edi = true});
        EXPECT_NE(bilan.issue, BilanDUCS::Echec);
        EXPECT_EQ(bilan.suivantes.size(), 0u) << "nothing is ever late";
        EXPECT_EQ(bilan.autres, QStringList()) << parametresPaie().PP_MoisEnCours;
        return bilan;
    }

    // The file, with the dates that its screen has.
    void send()
    {
        const Class_PAI& paie = SocieteCourante->DonnePAI();
        const SelectionDUCS file{
            .plage = PlageDUCS::entiere(),
            .periode = {paie.DonneDatesPeriode(-1).debut, paie.DonneDatesPeriode().fin},
            .sortie = SelectionDUCS::EDI};
        std::vector<F_DUCS1> sent;
        for (const DeclarationDUCS& declaration : declarationsRetenues(file)) {
            sent_[declaration.entete().EC_Caisse] += declaration.aPayer;
            for (const PartieDUCS& partie : declaration.parties)
                sent.push_back(partie.entete);
        }
        ASSERT_TRUE(markTransmises(sent));
    }

    static std::map<int, double> owed(DayNumber monthlyUntil, DayNumber othersUntil)
    {
        const TablesDUCS tables;
        std::map<int, int> funds;
        for (const F_RUB& item : tables.cotisations)
            funds[item.RU_Rubrique] = item.RU_Caisse;
        std::map<int, double> sums;
        for (const F_HCOT& line : records(openFile<F_HCOT>(), 1)) {
            const auto fund = funds.find(line.HC_Rubrique);
            if (fund != funds.end() &&
                line.HC_Date <= (fund->second == Urssaf ? monthlyUntil : othersUntil))
                sums[fund->second] += line.HC_Montant_Salarial + line.HC_Montant_Patronal;
        }
        return sums;
    }

    // Everybody works in one place for a quarter.
    void moveStaff(int month)
    {
        if (month == 4) {
            for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
                if (salarie.ET_Etablissement == nantes)
                    moved_ << salarie.SA_Matricule;
            }
        }
        for (const QString& matricule : month == 4 || month == 7 ? moved_ : QStringList())
            worksAt(matricule, month == 4 ? angers : nantes);
    }

    RecordedInteraction user;
    const OpenSample sample; // January 2026 is closed
    std::map<int, double> sent_;
    QStringList moved_;
};

TEST_P(AsProposed, AllThatThePayslipsOweIsDeclaredAndSentOnce)
{
    const bool opensFirst = GetParam();
    const DayNumber lastYear = JourDepuisDate(31, 12, 2026), end = JourDepuisDate(31, 1, 2027);
    for (;;) {
        const Periode month = SocieteCourante->DonnePAI().DonneMoisDePaie();
        if (opensFirst) { // last month is declared by now
            declare();
            send();
        }
        if (isBefore(end, month.debut))
            break;
        moveStaff(DateDepuisJour(month.debut).mois);
        calculateMonth();
        if (!opensFirst) {
            for (int twice = 0; twice < 2; ++twice) {
                declare();
                send();
            }
        }
        if (month.debut > lastYear) {
            EXPECT_GT(purgeDUCS(lastYear).value_or(0), 0);
        }
        ASSERT_TRUE(closeMois().moisCloture);
        ASSERT_TRUE(openNextMonth());
    }

    const std::map<int, double> due = owed(end, lastYear);
    ASSERT_EQ(due.size(), 4u);
    for (const auto& [fund, amount] : due)
        EXPECT_NEAR(sent_[fund], amount, 3) << fund;
}

// February was forgotten, then March is corrected after it was sent.
TEST(NextPeriod, IsTheOldestOneAndComesBackUntilTheUserHasSeenItsPayslipsChange)
{
    RecordedInteraction user;
    const OpenSample sample;
    const auto declare = [](const AccordDUCS& accord = {}) {
        OptionsDUCS monthly{.plage = PlageDUCS::entiere()};
        monthly.plage.derniereCaisse = Urssaf;
        return DUCS_E_LanceCalcul(monthly, {}, accord);
    };
    const auto closeMonth = [] {
        calculateMonth();
        ASSERT_TRUE(closeMois().moisCloture && openNextMonth());
    };
    ASSERT_EQ(declare().issue, BilanDUCS::Calculee); // January
    closeMonth();
    closeMonth();
    const BilanDUCS february = declare();
    EXPECT_EQ(february.periode, periodOfMonths(2, 2026, 1));
    EXPECT_EQ(february.suivantes.size(), 2u) << "March";
    EXPECT_EQ(declare().periode, periodOfMonths(3, 2026, 1));

    std::vector<F_DUCS1> sent;
    for (const F_DUCS1& entete : records(openFile<F_DUCS1>(), 1))
        sent.push_back(entete);
    ASSERT_TRUE(markTransmises(sent));
    const auto lines = openFile<F_HCOT>();
    for (F_HCOT& line : records(lines, 1)) {
        if (line.HC_Rubrique == 2200 && line.HC_Date == JourDepuisDate(31, 3, 2026)) {
            line.HC_Montant_Salarial += 100;
            ASSERT_TRUE(written(SMODIFIER(lines)));
            break;
        }
    }
    QStringList asked;
    const auto refuses = [&](const QStringList& declarations) {
        asked = declarations;
        return false;
    };
    EXPECT_EQ(declare(refuses).periode, periodOfMonths(3, 2026, 1));
    EXPECT_EQ(asked.size(), 1);
    EXPECT_EQ(declare(refuses).toutDeclare, JourDepuisDate(31, 3, 2026)) << "he has decided";
    calculateMonth();
    EXPECT_EQ(declare(refuses).periode.debut, JourDepuisDate(1, 4, 2026));
}

INSTANTIATE_TEST_SUITE_P(TheNextMonthIsOpenedFirstOrNot, AsProposed, ::testing::Bool());

} // namespace
} // namespace ravo::test

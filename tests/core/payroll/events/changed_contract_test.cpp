// A salary, or its hours, that change within a month: one payslip pays what two would.
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/employees/salary_values.h"
#include "support/payroll/hands.h"
#include "support/payroll/month_fixture.h"

#include <gmock/gmock.h>

namespace ravo::test {
namespace {

using ::testing::HasSubstr;
using ::testing::Not;

DayNumber feb(int jour)
{
    return JourDepuisDate(jour, 2, 2026);
}

class ChangedContract : public MonthTest {
protected:
    double grossOfTheMonth(const QString& matricule)
    {
        const TValeursPeriodes brut = totalsOf(matricule, Cumul::Brut);
        return brut.Mois + brut.Intermediaire;
    }
};

struct Contrat {
    double heures, salaire;
};

Geste amendedOn(DayNumber jour, Contrat contrat)
{
    return edited([=](SaisieSalarie& saisie) {
        saisie.fiche.FP_Affectation_.DateEntree = jour;
        saisie.valeurs.salaire.SalaireBase = Operand::ofValue(contrat.salaire, Operand::Entered);
        saisie.valeurs.salaire.HoraireBase = Operand::ofValue(contrat.heures, Operand::Entered);
    });
}

TEST_F(ChangedContract, OnePayslipPaysWhatTwoWould)
{
    const struct {
        Contrat avant, apres;
        int jour;
    } lives[] = {{{104, 1352}, {130, 1690}, 12},
                 {{130, 1690}, {104, 1352}, 16},
                 {{151.67, 2000}, {151.67, 2300}, 10},
                 {{151.67, 2000}, {169, 2300}, 17},
                 {{121.33, 1600}, {151.67, 2000}, 24}};
    // In the first days of the month, in the last ones, or both.
    const struct {
        const char* nature;
        int premier, dernier;
        std::optional<double> nombre = {};
    } facts[] = {{nullptr, 0, 0},     {"0100", 3, 4},       {"0100", 26, 27}, {"0110", 2, 9},
                 {"0110", 24, 28},    {"0120", 3, 6},       {"0200", 2, 7},   {"0200", 25, 26},
                 {"0300", 6, 6, 3.0}, {"0300", 27, 27, 3.0}};
    struct Told {
        QString text, once, twice;
    };
    std::vector<Told> all;
    for (const auto& life : lives) {
        for (const auto& [nature, premier, dernier, nombre] : facts) {
            const QString numero = QString::number(100 + all.size());
            const QString text = QString("%1 to %2 hours on %3, %4 from %5 to %6")
                                     .arg(life.avant.heures)
                                     .arg(life.apres.heures)
                                     .arg(life.jour)
                                     .arg(nature ? nature : "nothing")
                                     .arg(premier)
                                     .arg(dernier);
            all.push_back({text, numero + 'o', numero + 't'});
            for (const QString& matricule : {all.back().once, all.back().twice}) {
                hirePaid(matricule, life.avant.salaire);
                hireDateIs(JourDepuisDate(1, 3, 2022))(matricule);
                hoursAre(life.avant.heures, life.avant.salaire)(matricule);
            }
        }
    }
    runMonths(1);
    auto told = all.begin();
    for (const auto& life : lives) {
        for (const auto& [nature, premier, dernier, nombre] : facts) {
            const auto& [text, once, twice] = *told++;
            amendedOn(feb(life.jour), life.apres)(once);
            if (nature) {
                isAbsent(once, nature, {feb(premier), feb(dernier)}, nombre);
                isAbsent(twice, nature, {feb(premier), feb(dernier)}, nombre);
            }
            periodIs({feb(1), feb(life.jour - 1)})(twice);
            closesAloneOn(twice, 0);
            hoursAre(life.apres.heures, life.apres.salaire)(twice);
        }
    }
    calculateAll();
    for (const auto& [text, once, twice] : all)
        EXPECT_NEAR(grossOfTheMonth(once), grossOfTheMonth(twice), 0.05) << text.toStdString();
}

TEST_F(ChangedContract, WhoHasNoClosedMonthHereIsPaidBothToo)
{
    hirePaid("0001", 1500);
    amendedOn(JourDepuisDate(16, 1, 2026), {151.67, 2000})("0001");
    calculateAll();
    EXPECT_GT(grossOfTheMonth("0001"), 1700);
    EXPECT_LT(grossOfTheMonth("0001"), 1800);
}

TEST_F(ChangedContract, ArrearsOfAClosedMonthAreNamedUntilTheyArePaid)
{
    hirePaid("0001", 1500);
    runMonths(2);
    FileOwner owner;
    const auto salaries = owner.files().add<F_SAL>();
    ASSERT_TRUE(found(ChercheSalarie(salaries, "0001")));
    SaisieSalarie saisie(owner);
    ASSERT_TRUE(saisie.load());
    saisie.valeurs.salaire.SalaireBase = Operand::ofValue(1700, Operand::Entered);
    ASSERT_FALSE(saisie.prepare());
    saisie.situation()->setDateEffet(JourDepuisDate(31, 1, 2026));
    ASSERT_TRUE(saisie.write(salaries.recordNumber()));
    saisie.finish();
    EXPECT_THAT(remarksOfAll().toStdString(), HasSubstr("tapez 200,00 sur « Rappel de salaire »"));
    typed(Rubrique::RappelDeSalaire, Element::MontantSalarial, 200)("0001");
    EXPECT_THAT(remarksOfAll().toStdString(), Not(HasSubstr("Son salaire a changé")));
}

} // namespace
} // namespace ravo::test

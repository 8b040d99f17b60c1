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
                 {{151.67, 2000}, {151.67, 2300}, 5},
                 {{151.67, 2000}, {169, 2300}, 17},
                 {{121.33, 1600}, {151.67, 2000}, 26}};
    int numero = 10;
    for (const auto& life : lives) {
        for (const char* told : {"once", "twice"}) {
            const QString matricule = QString::number(numero) + told[0];
            hirePaid(matricule, life.avant.salaire);
            hoursAre(life.avant.heures, life.avant.salaire)(matricule);
        }
        ++numero;
    }
    runMonths(1);
    numero = 10;
    for (const auto& life : lives) {
        const QString once = QString::number(numero) + 'o', twice = QString::number(numero++) + 't';
        amendedOn(feb(life.jour), life.apres)(once);
        periodIs({feb(1), feb(life.jour - 1)})(twice);
        closesAloneOn(twice, 0);
        hoursAre(life.apres.heures, life.apres.salaire)(twice);
    }
    calculateAll();
    numero = 10;
    for (const auto& life : lives) {
        const QString once = QString::number(numero) + 'o', twice = QString::number(numero++) + 't';
        EXPECT_NEAR(grossOfTheMonth(once), grossOfTheMonth(twice), 0.02)
            << life.avant.heures << " to " << life.apres.heures << " hours on " << life.jour;
        EXPECT_NE(grossOfTheMonth(once), life.apres.salaire);
    }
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

// Arrears that somebody typed as the calculation told him, before another fact changed them.
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/periods/pay_arrears.h"
#include "core/payroll/periods/salary_raise.h"
#include "core/runtime/calendar.h"
#include "support/payroll/hands.h"
#include "support/payroll/month_fixture.h"

#include <QScopedValueRollback>
#include <gmock/gmock.h>

namespace ravo::test {
namespace {

DayNumber jan(int jour)
{
    return JourDepuisDate(jour, 1, 2026);
}

Geste salarySince(int jour, double salaire, double heures = 0, int finAvenant = 0)
{
    return edited(
        [=](SaisieSalarie& saisie) {
            saisie.valeurs.salaire.SalaireBase = Operand::ofValue(salaire, Operand::Entered);
            if (heures != 0) {
                saisie.valeurs.salaire.HoraireBase = Operand::ofValue(heures, Operand::Entered);
                saisie.proposeExercice(saisie.valeurs.salaire.HoraireBase);
            }
            if (finAvenant != 0)
                saisie.finAvenant = jan(finAvenant);
        },
        jan(jour));
}

Geste isOff(int first, int last)
{
    return [=](const QString& him) { isAbsent(him, "0100", {jan(first), jan(last)}, {}); };
}

class ToldArrears : public MonthTest {
protected:
    double arrearsOf(const QString& him)
    {
        select(him);
        return value(Rubrique::RappelDeSalaire);
    }

private:
    const QScopedValueRollback<CalculDuRappel> program_{calculDuRappel(), rappelDeSalaire};
};

// Two people learn the same of January: one pays what he is told after each fact, the other once.
TEST_F(ToldArrears, FollowEachFactThatIsLearntOnceTheyAreTyped)
{
    const struct {
        const char* name;
        Geste first, then;
    } lives[] = {
        {"a raise was lower", salarySince(5, 2700), salarySince(5, 2600)},
        {"a raise was higher", salarySince(5, 2600), salarySince(5, 2700)},
        {"a raise was none", salarySince(5, 2700), salarySince(5, 2500)},
        {"unpaid days", salarySince(5, 2700), isOff(12, 16)},
        {"more hours for two weeks", salarySince(5, 2900, 160), salarySince(19, 2500, 151.67)},
    };
    forEachPair(lives, [&](const auto&, const QString& twice, const QString& once) {
        for (const QString& him : {twice, once}) {
            hirePaid(him, 2500);
            hireDateIs(jan(1))(him);
        }
    });
    runMonths(1);
    forEachPair(lives,
                [&](const auto& life, const QString& twice, const QString&) { life.first(twice); });
    EXPECT_EQ(payNamedArrears().size(), std::size(lives));
    EXPECT_EQ(remarksOfAll().toStdString(), "");
    forEachPair(lives, [&](const auto& life, const QString& twice, const QString& once) {
        life.then(twice);
        life.first(once);
        life.then(once);
    });
    payNamedArrears();
    EXPECT_EQ(remarksOfAll().toStdString(), "");
    forEachPair(lives, [&](const auto& life, const QString& twice, const QString& once) {
        EXPECT_NEAR(arrearsOf(twice), arrearsOf(once), 0.05) << life.name;
    });
}

TEST_F(ToldArrears, AreHisOwnWhenHeTypedAnotherSum)
{
    const QString before = "1", after = "2";
    for (const QString& him : {before, after}) {
        hirePaid(him, 2500);
        hireDateIs(jan(1))(him);
    }
    runMonths(1);
    const Geste bonus = typed(Rubrique::RappelDeSalaire, Element::MontantSalarial, 150);
    bonus(before);
    for (const QString& him : {before, after})
        salarySince(5, 2700)(him);
    EXPECT_NE(remarksOfAll().toStdString(), "");
    bonus(after);
    EXPECT_EQ(remarksOfAll().toStdString(), "");
    for (const QString& him : {before, after})
        salarySince(5, 2600)(him);
    EXPECT_EQ(remarksOfAll().toStdString(), "");
}

// A raise of 8 % has typed them by itself, and it was of 4 %.
TEST_F(ToldArrears, OfARaiseFollowItsCorrection)
{
    const QString him = "1";
    hirePaid(him, 2500);
    hireDateIs(jan(1))(him);
    runMonths(1);
    {
        FileOwner owner;
        ASSERT_TRUE(found(ChercheSalarie(owner.files().add<F_SAL>(), him)));
        AugmentationDesSalaires raises(owner, {.taux = Operand::ofValue(8), .avecRappel = true},
                                       {.simulation = false, .dateEffet = jan(0)});
        ASSERT_TRUE(raises.augmente(GenreSalaire::Mensuel).rappelSaisi);
        ASSERT_TRUE(raises.commit());
    }
    EXPECT_EQ(remarksOfAll().toStdString(), "");
    EXPECT_EQ(arrearsOf(him), 200);
    salarySince(1, 2600)(him);
    EXPECT_EQ(payNamedArrears(), (std::map<QString, double>{{him, 100}}));
    EXPECT_EQ(remarksOfAll().toStdString(), "");
}

// It would count until the end of January, though it ended before: his former hours come first.
TEST_F(ToldArrears, OfAnAmendmentThatIsOverAreNamedOnceItEnds)
{
    const QString him = "1";
    hirePaid(him, 1085.75);
    hireDateIs(jan(1))(him);
    hoursAre(86.67, 1085.75)(him);
    runMonths(1);
    salarySince(5, 1628.63, 130, 18)(him);
    EXPECT_EQ(payNamedArrears().size(), 0U);
    EXPECT_THAT(remarksOfAll().toStdString(), ::testing::HasSubstr("Son avenant a pris fin"));
    salarySince(19, 1085.75, 86.67)(him);
    payNamedArrears();
    EXPECT_EQ(remarksOfAll().toStdString(), "");
    EXPECT_NEAR(arrearsOf(him), (1628.63 - 1085.75) * 10 / 22, 0.02);
}

} // namespace
} // namespace ravo::test

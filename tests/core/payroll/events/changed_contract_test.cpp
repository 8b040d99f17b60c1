// A salary, or its hours, that change within a month: one payslip pays what two would.
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/tables/categories.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/employees/salary_values.h"
#include "core/runtime/amounts.h"
#include "support/payroll/hands.h"
#include "support/payroll/month_fixture.h"

#include <algorithm>
#include <array>
#include <gmock/gmock.h>
#include <map>

namespace ravo::test {
namespace {

using ::testing::HasSubstr;
using ::testing::Not;

DayNumber june(int jour)
{
    return JourDepuisDate(jour, 6, 2026);
}

class ChangedContract : public MonthTest {};

double ofTheMonth(MonthCompany& company, const QString& matricule, int cumul)
{
    const TValeursPeriodes valeurs = company.totalsOf(matricule, cumul);
    return valeurs.Mois + valeurs.Intermediaire;
}

// June begins on a Monday: no closed payslip has a day of its first week.
class ChangedInJune : public ::testing::Test, public MonthCompany {
protected:
    ChangedInJune() : MonthCompany(2026, 5) {}

    RecordedInteraction user;
};

struct Contrat {
    double heures, salaire;
    bool plein = false; // though it has fewer hours than the legal ones
};

Geste worksFullTime()
{
    return edited([](SaisieSalarie& saisie) { changeExerciceDuTravail(saisie.fiche, 0); });
}

Geste amendedOn(DayNumber jour, Contrat contrat)
{
    return edited([=](SaisieSalarie& saisie) {
        saisie.fiche.FP_Affectation_.DateEntree = jour;
        saisie.valeurs.salaire.SalaireBase = Operand::ofValue(contrat.salaire, Operand::Entered);
        saisie.valeurs.salaire.HoraireBase = Operand::ofValue(contrat.heures, Operand::Entered);
        saisie.proposeExercice(saisie.valeurs.salaire.HoraireBase);
        if (contrat.plein)
            changeExerciceDuTravail(saisie.fiche, 0);
    });
}

TEST_F(ChangedInJune, OnePayslipPaysWhatTwoWould)
{
    const struct {
        Contrat avant, apres;
        int jour;
    } lives[] = {{{104, 1352}, {130, 1690}, 12},
                 {{130, 1690}, {104, 1352}, 16},
                 {{151.67, 2000}, {151.67, 2300}, 10},
                 {{151.67, 2000}, {169, 2300}, 17},
                 {{121.33, 1600}, {151.67, 2000}, 24},
                 {{104, 1352}, {169, 2400}, 8}, // the mean of both is a full time
                 {{169, 2400}, {104, 1352}, 16},
                 {{72.8, 1000}, {145.6, 2000, true}, 10}, // by an agreement
                 {{145.6, 2000, true}, {104, 1430}, 17}};
    constexpr char clocked[] = "1000";
    // In the first days of the month, in the last ones, or both.
    const struct {
        const char* nature;
        int premier, dernier;
        std::optional<double> nombre = {};
    } facts[] = {{nullptr, 0, 0},     {"0100", 3, 4},        {"0100", 26, 27}, {"0110", 2, 9},
                 {"0110", 24, 28},    {"0120", 3, 6},        {"0200", 2, 7},   {"0200", 25, 26},
                 {"0300", 5, 5, 3.0}, {"0300", 26, 26, 3.0}, {clocked, 4, 4},  {"0160", 25, 25}};
    const auto happens = [&](const QString& matricule, const auto& fact) {
        if (fact.nature == clocked)
            test::clocked({{june(fact.premier), 8 * 60, 20 * 60}})(matricule);
        else if (fact.nature)
            isAbsent(matricule, fact.nature, {june(fact.premier), june(fact.dernier)}, fact.nombre);
    };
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
                if (life.avant.plein)
                    worksFullTime()(matricule);
            }
        }
    }
    runMonths(1);
    auto told = all.begin();
    for (const auto& life : lives) {
        for (const auto& fact : facts) {
            const auto& [text, once, twice] = *told++;
            amendedOn(june(life.jour), life.apres)(once);
            happens(once, fact);
            happens(twice, fact);
            periodIs({june(1), june(life.jour - 1)})(twice);
            closesAloneOn(twice, 0);
            hoursAre(life.apres.heures, life.apres.salaire)(twice);
        }
    }
    calculateAll();
    for (const auto& [text, once, twice] : all) {
        for (const int cumul : {Cumul::Brut, Cumul::NetAPayer, Cumul::NetImposable})
            EXPECT_NEAR(ofTheMonth(*this, once, cumul), ofTheMonth(*this, twice, cumul), 0.15)
                << "cumul " << cumul << ", " << text.toStdString();
    }
}

TEST_F(ChangedContract, WhoHasNoClosedMonthHereIsPaidBothToo)
{
    hirePaid("0001", 1500);
    amendedOn(JourDepuisDate(16, 1, 2026), {151.67, 2000})("0001");
    calculateAll();
    EXPECT_GT(ofTheMonth(*this, "0001", Cumul::Brut), 1700);
    EXPECT_LT(ofTheMonth(*this, "0001", Cumul::Brut), 1800);
}

// What an hour was worth when it was worked.
TEST_F(ChangedInJune, HoursThatAreLearntLateHaveThePriceOfTheirMonth)
{
    const struct {
        Contrat avant, apres;
    } lives[] = {{{151.67, 2000}, {151.67, 2300}}, {{151.67, 2000}, {104, 1500}}};
    constexpr DayNumber (*may)(int) = [](int jour) { return JourDepuisDate(jour, 5, 2026); };
    const struct {
        const char* nature;
        DayNumber jour;
        double heures;
    } facts[] = {{"0300", may(13), 3}, {"0320", may(29), 3}, {"0150", may(13), 4}};
    const auto forEach = [&](const auto& tell) {
        int numero = 100;
        for (const auto& life : lives) {
            for (const auto& fact : facts)
                tell(life, QString::number(++numero), [&](const QString& matricule) {
                    enterPayslip(matricule, [](BulletinEnSaisie& bulletin) {
                        bulletin.addRubrique(itemOf(Rubrique::ChomageIntemperies));
                    });
                    isAbsent(matricule, fact.nature, {fact.jour, fact.jour}, fact.heures);
                });
        }
    };
    forEach([&](const auto& life, const QString& numero, const auto& happens) {
        for (const char* way : {"intime", "late"}) {
            hirePaid(numero + way, life.avant.salaire);
            hireDateIs(JourDepuisDate(1, 3, 2022))(numero + way);
        }
        happens(numero + "intime");
    });
    runMonths(1);
    forEach([&](const auto& life, const QString& numero, const auto& happens) {
        for (const char* way : {"intime", "late"})
            hoursAre(life.apres.heures, life.apres.salaire)(numero + way);
        happens(numero + "late");
    });
    runMonths(1);
    std::map<QString, double> paid;
    for (const F_HBNS& line : records(openFile<F_HBNS>(), 1)) {
        constexpr std::array items{Rubrique::HeuresSup25, Rubrique::HeuresCompl10,
                                   Rubrique::HeuresCompl25, Rubrique::ChomageIntemperies};
        if (std::ranges::count(items, int(line.HB_Rubrique)) != 0)
            paid[line.SA_Matricule.text()] += line.HB_Montant;
    }
    forEach([&](const auto&, const QString& numero, const auto&) {
        EXPECT_GT(paid[numero + "intime"], 0);
        EXPECT_NEAR(paid[numero + "late"], paid[numero + "intime"], 0.001) << numero.toStdString();
    });
}

// The remark names what the closed payslip would have paid more. What else is learnt of its days
// has their contract.
TEST_F(ChangedInJune, AChangeThatIsLearntLateIsPaidAsThatOfItsDay)
{
    const struct {
        Contrat avant, apres;
        int jour;
    } lives[] = {{{104, 1310}, {151.67, 1920}, 16},
                 {{151.67, 2000}, {151.67, 2300}, 10},
                 {{151.67, 2000}, {151.67, 2300}, 1},
                 {{151.67, 2000}, {121.33, 1600}, 16},
                 {{121.33, 1600}, {130, 1800}, 24}};
    const struct {
        const char* nature;
        int premier, dernier;
        std::optional<double> nombre = {};
    } facts[] = {{nullptr, 0, 0},       {"0100", 25, 26},    {"0100", 3, 4},
                 {"0110", 8, 26},       {"0200", 22, 26},    {"0200", 2, 5},
                 {"0150", 25, 25, 4.0}, {"0300", 5, 5, 3.0}, {"0300", 26, 26, 3.0}};
    const auto forEach = [&](const auto& tell) {
        int numero = 100;
        for (const auto& life : lives) {
            for (const auto& fact : facts)
                tell(life, fact, QString::number(++numero));
        }
    };
    const auto gross = [&](const QString& matricule) {
        return totalsOf(matricule, Cumul::Brut).Annee;
    };
    forEach([&](const auto& life, const auto&, const QString& numero) {
        for (const char* way : {"intime", "late"}) {
            hirePaid(numero + way, life.avant.salaire);
            hireDateIs(JourDepuisDate(1, 3, 2022))(numero + way);
            hoursAre(life.avant.heures, life.avant.salaire)(numero + way);
            select(numero + way);
            fiche().FP_Conges_.ResteAPrendre = 20;
            save();
        }
    });
    runMonths(1);
    forEach([&](const auto& life, const auto&, const QString& numero) {
        amendedOn(june(life.jour), life.apres)(numero + "intime");
    });
    runMonths(1);
    forEach([&](const auto& life, const auto&, const QString& numero) {
        amendedOn(june(life.jour), life.apres)(numero + "late");
    });
    const std::string remarks = remarksOfAll().toStdString();
    forEach([&](const auto&, const auto& fact, const QString& numero) {
        const double due = gross(numero + "intime") - gross(numero + "late");
        EXPECT_THAT(remarks, HasSubstr("tapez " + formatAmount(due).toStdString() + " sur"));
        typed(Rubrique::RappelDeSalaire, Element::MontantSalarial, due)(numero + "late");
        for (const char* way : {"intime", "late"}) {
            if (fact.nature)
                isAbsent(numero + way, fact.nature, {june(fact.premier), june(fact.dernier)},
                         fact.nombre);
        }
    });
    runMonths(1);
    forEach([&](const auto& life, const auto& fact, const QString& numero) {
        constexpr double rounding = 0.03;
        EXPECT_NEAR(gross(numero + "late"), gross(numero + "intime"), rounding)
            << life.avant.heures << " to " << life.apres.heures << " hours on " << life.jour << ", "
            << (fact.nature ? fact.nature : "nothing") << " from " << fact.premier;
    });
}

TEST_F(ChangedInJune, ExtraHoursLearntLateAreThoseOfTheContractOfTheirDay)
{
    constexpr int extraHours = 92;
    hirePaid("1", 1352);
    hireDateIs(JourDepuisDate(1, 3, 2022))("1");
    hoursAre(104, 1352)("1");
    runMonths(1);
    amendedOn(june(16), {151.67, 2000})("1");
    runMonths(1);
    const auto isOvertime = HasSubstr("3,00 heures complémentaires sont des heures supp");
    isAbsent("1", "0320", {june(10), june(10)}, 3);
    EXPECT_THAT(remarksOfAll().toStdString(), Not(isOvertime));
    select("1");
    EXPECT_EQ(cumul(extraHours), 3);
    isAbsent("1", "0320", {june(24), june(24)}, 3);
    EXPECT_THAT(remarksOfAll().toStdString(), isOvertime);
}

// 39 hours a week until the end of May. What is kept of his salary keeps its part of the overtime.
TEST_F(ChangedInJune, AnIllnessOfFormerOvertimeHasTheSameNetWheneverItIsTold)
{
    constexpr std::array told{"intime", "late"};
    const auto isIll = [](const char* him) {
        isAbsent(him, "0110", {JourDepuisDate(4, 5, 2026), JourDepuisDate(24, 5, 2026)}, {});
    };
    for (const char* him : told) {
        hirePaid(him, 2228.5);
        hireDateIs(JourDepuisDate(1, 3, 2017))(him);
        hoursAre(169, 2228.5)(him);
        select(him);
        for (const int item : {420, 435, 8210})
            line(item);
        save();
    }
    isIll(told[0]);
    runMonths(1);
    for (const char* him : told)
        hoursAre(151.67, 1950)(him);
    isIll(told[1]);
    runMonths(1);
    for (const int cumul : {Cumul::Brut, Cumul::NetAPayer}) {
        std::vector<double> paid;
        for (const char* him : told) {
            select(him);
            HistoriqueDePaie paie;
            const Periode months{JourDepuisDate(1, 5, 2026), june(30)};
            paie.readEarlier(*files().file<F_SAL>(), months);
            paid.push_back(paie.cumul(cumul, months));
        }
        EXPECT_NEAR(paid[1], paid[0], 0.05) << cumul;
    }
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

// Each life is lived twice: with the raise from the first day, and with its news some months later.
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/links/stoppages.h"
#include "core/datamodel/records/F_ArretDeTravail.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/payroll/events/stoppage_entry.h"
#include "core/payroll/events/time_generation.h"
#include "core/payroll/payslips/closed_payslips.h"
#include "core/payroll/periods/salary_raise.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "support/payroll/hands.h"
#include "support/payroll/month_fixture.h"

#include <QRegularExpression>
#include <QScopedValueRollback>
#include <gmock/gmock.h>

namespace ravo::test {
namespace {

class LateRaise : public ::testing::TestWithParam<int>, public MonthCompany {
protected:
    LateRaise() : MonthCompany(2026, GetParam()) {}

    double grossOf(const QString& matricule)
    {
        select(matricule);
        DonneesDePaie donnees;
        double sum = 0;
        for (const F_HAFF& bulletin : bulletinsClotures(donnees, fiche().SA_No_Salarie))
            sum += cumulDuBulletin(donnees, bulletin, Cumul::Brut);
        return sum;
    }

    // Those on overtime, for him and his employer, the general one, and an apprentice's.
    std::array<double, 5> reliefsOf(const QString& matricule)
    {
        select(matricule);
        const Periode jours{JourDepuisDate(1, GetParam(), 2026), DateSansFin - 1};
        HistoriqueDePaie paie;
        paie.readEarlier(*files().file<F_SAL>(), jours);
        return {paie.rubrique(7500, int(Element::MontantSalarial), jours),
                paie.rubrique(Rubrique::DeductionHeuresSup, int(Element::MontantPatronal), jours),
                paie.rubrique(Rubrique::ReductionGenerale, int(Element::MontantPatronal), jours) +
                    paie.rubrique(Rubrique::ReductionGeneraleRetraite,
                                  int(Element::MontantPatronal), jours),
                paie.rubrique(Rubrique::ExonerationApprenti, int(Element::MontantSalarial), jours),
                paie.rubrique(Rubrique::CsgDeductible, int(Element::MontantSalarial), jours)};
    }

    Geste has(const std::vector<int>& items)
    {
        return [=, this](const QString& matricule) {
            select(matricule);
            for (const int item : items)
                line(item);
            save();
        };
    }

    RecordedInteraction user;

    void expectSameReliefs(const QString& late, const QString& inTime, const std::string& whose)
    {
        constexpr double rounding = 0.1;
        const auto expected = reliefsOf(inTime), got = reliefsOf(late);
        for (std::size_t rang = 0; rang < got.size(); ++rang)
            EXPECT_NEAR(got[rang], expected[rang], rounding) << whose << ", relief " << rang;
    }
};

// The second two are of different years.
INSTANTIATE_TEST_SUITE_P(Months, LateRaise, ::testing::Values(1, 4, 12));

TEST_P(LateRaise, PaysWhatTheClosedMonthsWouldHavePaid)
{
    const auto on = [](int jour) { return addDays(JourDepuisDate(1, GetParam(), 2026), jour - 1); };
    const auto away = [](const char* nature, Periode jours) -> Geste {
        return [=](const QString& matricule) { isAbsent(matricule, nature, jours, {}); };
    };
    const Periode ill{on(12), on(37)};
    const struct {
        const char* name;
        std::vector<Geste> facts;
        bool byTheHour = false;
    } lives[] = {
        {"ordinary months", {}},
        {"overtime", {typed(90, 8), typed(91, 3)}},
        {"overtime beside sales", {typed(90, 8), typed(190, Element::MontantSalarial, 300)}},
        {"Sundays and nights", {typed(306, Element::Nombre, 7), typed(308, Element::Nombre, 12.5)}},
        {"bonuses", {typed(310, Element::MontantSalarial, 150), typed(300, Element::Base, 80)}},
        {"an unpaid absence", {away("0100", {on(13), on(15)})}},
        {"leave", {away("0200", {on(19), on(23)})}},
        {"leave at the price of a better year",
         {edited([](SaisieSalarie& saisie) {
              saisie.fiche.FP_Conges_.CumulsBrutPrecedent = 29000;
              saisie.fiche.FP_Conges_.AcquisPrecedent = 30;
          }),
          away("0200", {on(19), on(23)})}},
        {"an illness over the month's end", {away("0110", ill)}},
        {"the same with his pay",
         {has({420, 430, 8200}), typed(430, Element::MontantSalarial, 400), away("0110", ill)}},
        {"two payslips in a month",
         {[&](const QString& matricule) { closesAloneOn(matricule, on(15)); }}},
        {"by the hour", {typed(Cumul::HeuresPeriode, 120)}, true},
        {"by the hour, with overtime", {typed(Cumul::HeuresPeriode, 160), typed(90, 4)}, true},
    };
    int numero = 10;
    for (const auto& life : lives) {
        for (const double salaire : {2200, 2000}) {
            const QString matricule = QString::number(++numero);
            hirePaid(matricule, salaire);
            fiche().FP_Conges_.ResteAPrendre = 20;
            if (life.byTheHour) {
                fiche().FP_Salaire_.Type = TypeSalaire::Horaire;
                enterCumul(Cumul::SalaireHoraire, salaire / 100);
            }
            save();
            for (const Geste& fact : life.facts)
                fact(matricule);
        }
    }
    // What was typed for his salary, or paid for hours without work, isn't known to follow it.
    const std::pair<QString, Geste> unknown[] = {
        {"98", typed(100, Element::MontantSalarial, 2100)},
        {"99", typed(551, Element::Nombre, 7)},
    };
    for (const auto& [matricule, fact] : unknown) {
        hirePaid(matricule, 2000);
        fact(matricule);
    }
    // The last one is to have a further payslip.
    const std::pair<QString, double> leavers[] = {{"95", 2200}, {"96", 2000}, {"97", 2000}};
    for (const auto& [matricule, salaire] : leavers) {
        hirePaid(matricule, salaire);
        leavesOn(on(45))(matricule);
    }
    const auto hasLeave = [](double gross) {
        return edited([=](SaisieSalarie& saisie) {
            saisie.fiche.FP_Conges_.ResteAPrendre = 12;
            saisie.fiche.FP_Conges_.AcquisPrecedent = 30;
            saisie.fiche.FP_Conges_.CumulsBrutPrecedent = gross;
        });
    };
    const std::pair<const char*, std::vector<Geste>> departures[] = {
        {"leave of the year before", {hasLeave(24000)}},
        {"leave at the price of a better year", {hasLeave(32000)}},
        {"leave taken as well", {hasLeave(24000), away("0200", {on(33), on(37)})}},
        {"leave taken as well, of a better year",
         {hasLeave(32000), away("0200", {on(33), on(37)})}},
        {"a premium", {typed(310, Element::MontantSalarial, 150)}},
        {"an indemnity", {[&](const QString& matricule) {
             closesAloneOn(matricule, on(15));
             has({535})(matricule);
             typed(535, Element::MontantSalarial, 4000)(matricule);
         }}},
        {"an illness", {away("0110", {on(19), on(37)})}},
    };
    for (const auto& [name, facts] : departures) {
        for (const double salaire : {2200, 2000}) {
            const QString matricule = QString::number(++numero);
            hirePaid(matricule, salaire);
            for (const Geste& fact : facts)
                fact(matricule);
            leavesOn(on(45))(matricule);
        }
    }
    runMonths(2);
    furtherPayslip(true)(leavers[2].first);
    calculateAndPrint();
    const QStringList closed = closedPayslips();
    const RegleAugmentation tenPercent{
        .taux = Operand::ofValue(10), .arrondi = ArrondiAugmentation::Aucun, .avecRappel = true};
    AugmentationDesSalaires lot(owner(), tenPercent, {.simulation = false, .dateEffet = on(0)});
    numero = 10;
    for (const auto& life : lives) {
        const double inTime = grossOf(QString::number(++numero));
        const double late = grossOf(QString::number(++numero));
        const Augmentation result =
            lot.augmente(life.byTheHour ? GenreSalaire::Horaire : GenreSalaire::Mensuel);
        EXPECT_EQ(result.issue, Augmentation::Augmente) << life.name;
        EXPECT_TRUE(result.rappel.inconnus.empty()) << life.name;
        EXPECT_NEAR(result.rappel.brut, inTime - late, 0.005) << life.name;
    }
    for (const auto& [matricule, fact] : unknown) {
        select(matricule);
        const RappelDeSalaire rappel = lot.augmente(GenreSalaire::Mensuel).rappel;
        EXPECT_EQ(rappel.inconnus, (std::vector<Periode>{{on(1), DonneFinDeMois(on(1))}}));
        EXPECT_EQ(rappel.brut, 200);
    }
    for (const auto& [name, facts] : departures) {
        const double inTime = grossOf(QString::number(++numero));
        const double late = grossOf(QString::number(++numero));
        const Augmentation due = lot.augmente(GenreSalaire::Mensuel);
        EXPECT_TRUE(due.rappel.inconnus.empty()) << name;
        constexpr double rounding = 0.015; // only amounts tell the price of a day of leave
        EXPECT_NEAR(due.rappel.brut, inTime - late, rounding) << name;
        EXPECT_EQ(due.rappel.indemnites, name == std::string("an indemnity") ? 4000 : 0);
    }
    const double inTime = grossOf(leavers[0].first), late = grossOf(leavers[1].first);
    const Augmentation leaver = lot.augmente(GenreSalaire::Mensuel);
    EXPECT_EQ(leaver.issue, Augmentation::Parti);
    EXPECT_NEAR(leaver.rappel.brut, inTime - late, 0.005);
    select(leavers[2].first);
    EXPECT_TRUE(lot.augmente(GenreSalaire::Mensuel).rappelSaisi);
    ASSERT_TRUE(lot.commit());
    EXPECT_EQ(closedPayslips(), closed);
    EXPECT_EQ(stateOf("12"), EtatPaie::ACalculer);
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(110), 400);
    EXPECT_EQ(value(100), 2200);
    select(leavers[2].first);
    ASSERT_TRUE(calculate());
    EXPECT_NEAR(cumul(Cumul::Brut), inTime - late, 0.005);
    // What the raise has typed is what a remark would have asked for.
    const QScopedValueRollback<CalculDuRappel> program(calculDuRappel(), rappelDeSalaire);
    EXPECT_THAT(remarksOfAll().toStdString(),
                ::testing::Not(::testing::HasSubstr("Un autre fait")));
}

// A fact of the first month is learnt late as well, before the raise or after it.
TEST_P(LateRaise, GivesWhatIsLearntLateThePriceOfItsDay)
{
    const QScopedValueRollback<CalculDuRappel> program(calculDuRappel(), rappelDeSalaire);
    const auto on = [](int jour) { return addDays(JourDepuisDate(1, GetParam(), 2026), jour - 1); };
    const auto away = [=](const char* nature, int premier, int dernier,
                          std::optional<double> nombre = {}) -> Geste {
        return [=](const QString& matricule) {
            isAbsent(matricule, nature, {on(premier), on(dernier)}, nombre);
        };
    };
    constexpr int saturday = 17;
    const DayNumber sunday = DonneDimancheDeLaSemaine(on(saturday));
    const struct {
        const char* name;
        Geste fact;
        Geste before = {}; // in time
        double hours = 151.67;
    } facts[] = {
        {"an illness", away("0110", 12, 23)},
        {"an unpaid absence", away("0100", 13, 14)},
        {"an absence that didn't happen", away("0100", 13, 13, -7), away("0100", 13, 13)},
        {"leave", away("0200", 12, 16)},
        {"overtime", away("0300", 14, 14, 3)},
        {"overtime taken back", away("0300", 14, 14, -3), away("0300", 14, 14, 3)},
        {"a part-timer's hours", away("0320", 14, 14, 3), {}, 104},
        {"a Sunday", clocked({{sunday, 8 * 60, 15 * 60}})},
        {"a night", clocked({{on(14), 20 * 60, 4 * 60}})},
        {"a call-out", clocked({{on(14), 2 * 60, 5 * 60}}, true)},
        {"a call-out on leave", clocked({{on(14), 2 * 60, 5 * 60}}, true), away("0200", 12, 16)},
    };
    const struct {
        const char* name;
        int fact, raise; // the months in which they are learnt
        bool raiseFirst = false;
        int from = 1; // the first day of the new salary
    } orders[] = {{"the fact, then the raise", 2, 2},
                  {"the raise, then the fact", 2, 2, true},
                  {"the fact, and the raise a month later", 2, 3},
                  {"the raise, and the fact a month later", 3, 2},
                  {"the fact, and a raise from the second day", 2, 2, false, 2},
                  {"the fact in time, and a raise in mid-month", 1, 2, false, 16},
                  {"the fact, and a raise in mid-month", 2, 2, false, 16},
                  {"the fact, and a month later a raise in mid-month", 2, 3, false, 16},
                  {"a raise in mid-month, and the fact a month later", 3, 2, false, 16}};
    const auto forEach = [&](const auto& tell) {
        int numero = 100;
        for (const auto& order : orders) {
            for (const auto& fact : facts) {
                tell(order, fact, QString::number(numero), QString::number(numero + 1));
                numero += 2;
            }
        }
    };
    for (const char* premium : {"TX_DIMANCH", "TX_FERIE", "TX_NUIT"})
        constantIs(premium, 25);
    for (const char* isCounted : {"DIM_COMPTE", "FER_COMPTE", "NUI_COMPTE"})
        constantIs(isCounted, 1);
    forEach([&](const auto& order, const auto& fact, const QString& inTime, const QString& late) {
        const int raised = order.from == 1 ? 2200 : 2000;
        for (const auto& [matricule, salaire] : {std::pair(inTime, raised), {late, 2000}}) {
            hirePaid(matricule, salaire);
            if (!order.raiseFirst) // the others may be raised from their first day
                hireDateIs(JourDepuisDate(1, 3, 2022))(matricule);
            hoursAre(fact.hours, salaire)(matricule);
            select(matricule);
            fiche().FP_Conges_.ResteAPrendre = 20;
            save();
            if (fact.before)
                fact.before(matricule);
        }
        if (order.from != 1)
            edited([&](SaisieSalarie& saisie) {
                saisie.fiche.FP_Affectation_.DateEntree = on(order.from);
                saisie.valeurs.salaire.SalaireBase = Operand::ofValue(2200, Operand::Entered);
            })(inTime);
    });
    for (int month = 1; month <= 3; ++month) {
        const auto happens = [&](bool raiseFirst) {
            forEach([&](const auto& order, const auto& fact, const QString& inTime,
                        const QString& late) {
                if (order.fact == month && order.raiseFirst == raiseFirst) {
                    fact.fact(inTime);
                    fact.fact(late);
                }
            });
        };
        happens(false);
        for (const int from : {1, 2, 16}) {
            const RegleAugmentation tenPercent{.taux = Operand::ofValue(10),
                                               .arrondi = ArrondiAugmentation::Aucun,
                                               .avecRappel = true};
            AugmentationDesSalaires lot(owner(), tenPercent,
                                        {.simulation = false, .dateEffet = on(from - 1)});
            forEach([&](const auto& order, const auto& fact, const QString&, const QString& late) {
                if (order.raise != month || order.from != from)
                    return;
                select(late);
                EXPECT_TRUE(lot.augmente(GenreSalaire::Mensuel).rappel.inconnus.empty())
                    << order.name << ": " << fact.name;
            });
            ASSERT_TRUE(lot.commit());
        }
        happens(true);
        runMonths(1);
    }
    runMonths(1);
    forEach([&](const auto& order, const auto& fact, const QString& inTime, const QString& late) {
        constexpr double rounding = 0.03;
        EXPECT_NEAR(grossOf(late), grossOf(inTime), rounding) << order.name << ": " << fact.name;
        if (GetParam() != 12) // what is paid in a year counts in its own
            expectSameReliefs(late, inTime, std::string(order.name) + ": " + fact.name);
    });
}

// Closed payslips keep his salary for days that he turns out to have worked.
TEST_P(LateRaise, HasAStoppageOnceThatWasShortenedAfterItsClosing)
{
    const auto on = [](int jour) { return addDays(JourDepuisDate(1, GetParam(), 2026), jour - 1); };
    const auto stopsUntil = [&](const QString& matricule, const char* nature, DayNumber fin) {
        onTime(matricule, [&](ContexteEvaluation& contexte) {
            F_ArretDeTravail arret;
            arret.SA_NumeroSal = contexte.salarie->SA_No_Salarie;
            for (const F_ArretDeTravail& known : records(openFile<F_ArretDeTravail>(), 1)) {
                if (known.SA_NumeroSal == arret.SA_NumeroSal)
                    arret = known;
            }
            arret.NE_CodeNature = nature;
            arret.ARR_DateDeDebut = on(13);
            arret.ARR_DateDeFin = fin;
            proposeJours(arret, contexte.donnees->nature(arret.NE_CodeNature));
            return saveArret(contexte, arret, {});
        });
    };
    const DayNumber told = on(54), real = on(50);
    // The last ones are put right in the month that pays the arrears.
    const std::pair<QString, const char*> lives[] = {{"10", "0110"}, {"11", "0110"}, {"12", "0120"},
                                                     {"13", "0120"}, {"20", "0110"}, {"21", "0110"},
                                                     {"22", "0120"}, {"23", "0120"}};
    const auto isPutRightWithThem = [](const QString& matricule) {
        return matricule.front() == '2';
    };
    for (const auto& [matricule, nature] : lives) {
        hirePaid(matricule, 2080);
        hireDateIs(JourDepuisDate(1, 3, 2019))(matricule);
        select(matricule);
        for (const int item : {420, 435, 8210})
            line(item);
        save();
        stopsUntil(matricule, nature, matricule.toInt() % 2 == 0 ? real : told);
    }
    const auto putRight = [&](bool withThem) {
        for (const auto& [matricule, nature] : lives) {
            if (isPutRightWithThem(matricule) == withThem)
                stopsUntil(matricule, nature, real);
        }
    };
    runMonths(2);
    putRight(false);
    runMonths(1);
    putRight(true);
    const RegleAugmentation twoPercent{
        .taux = Operand::ofValue(2), .arrondi = ArrondiAugmentation::Aucun, .avecRappel = true};
    AugmentationDesSalaires lot(owner(), twoPercent, {.simulation = false, .dateEffet = on(0)});
    std::vector<double> dus;
    for (const auto& [matricule, nature] : lives) {
        select(matricule);
        const RappelDeSalaire rappel = lot.augmente(GenreSalaire::Mensuel).rappel;
        EXPECT_TRUE(rappel.inconnus.empty()) << matricule.toStdString();
        dus.push_back(rappel.brut);
    }
    EXPECT_NEAR(dus[1], dus[0], 0.02);
    EXPECT_NEAR(dus[3], dus[2], 0.02);
    runMonths(1);
    for (std::size_t rang = 0; rang < std::size(lives); rang += 2)
        EXPECT_NEAR(grossOf(lives[rang + 1].first), grossOf(lives[rang].first), 0.06) << rang;
}

// Told in his record or by a workbook, it is a remark that says what to type.
TEST_P(LateRaise, IsNamedWithAllThatItIsOwed)
{
    const QScopedValueRollback<CalculDuRappel> program(calculDuRappel(), rappelDeSalaire);
    const auto on = [](int mois) {
        return AjouteMois(JourDepuisDate(1, GetParam(), 2026), mois - 1);
    };
    const auto raisedOn = [](DayNumber jour, double salaire) {
        return edited([=](SaisieSalarie& saisie) {
            saisie.fiche.FP_Affectation_.DateEntree = jour;
            saisie.valeurs.salaire.SalaireBase = Operand::ofValue(salaire, Operand::Entered);
        });
    };
    const Geste facts[] = {
        [](const QString&) {}, typed(90, 8), typed(308, Element::Nombre, 40),
        [=](const QString& matricule) {
            isAbsent(matricule, "0100", {addDays(on(1), 12), addDays(on(1), 13)}, {});
        }};
    const std::vector<double> raises[] = {{2200}, {2200, 2350}}; // one a month
    const auto forEach = [&](const auto& tell) {
        int numero = 10;
        for (const Geste& fact : facts) {
            for (const std::vector<double>& salaires : raises) {
                tell(fact, salaires, QString::number(numero), QString::number(numero + 1));
                numero += 2;
            }
        }
    };
    forEach([&](const Geste& fact, const auto&, const QString& inTime, const QString& late) {
        for (const QString& matricule : {inTime, late}) {
            hirePaid(matricule, 2000);
            hireDateIs(JourDepuisDate(1, 3, 2022))(matricule);
            fact(matricule);
        }
    });
    for (std::size_t mois = 1; mois <= 2; ++mois) {
        forEach([&](const Geste&, const auto& salaires, const QString& inTime, const QString&) {
            if (mois <= salaires.size())
                raisedOn(on(int(mois)), salaires[mois - 1])(inTime);
        });
        runMonths(1);
    }
    forEach([&](const Geste&, const auto& salaires, const QString&, const QString& late) {
        for (std::size_t mois = 1; mois <= salaires.size(); ++mois)
            raisedOn(on(int(mois)), salaires[mois - 1])(late);
    });
    const std::string remarks = remarksOfAll().toStdString();
    forEach([&](const Geste&, const auto&, const QString& inTime, const QString& late) {
        const double due = grossOf(inTime) - grossOf(late);
        EXPECT_THAT(remarks, ::testing::HasSubstr("tapez " + formatAmount(due).toStdString() +
                                                  " sur « Rappel de salaire », ou 0"))
            << late.toStdString();
    });
}

// Hours that his contract has since an earlier day may have been paid as extra ones meanwhile.
TEST_P(LateRaise, PaysEachHourOfAnotherContractOnce)
{
    const QScopedValueRollback<CalculDuRappel> program(calculDuRappel(), rappelDeSalaire);
    const DayNumber debut = JourDepuisDate(1, GetParam(), 2026);
    const auto clockedEachDay = [=](int minutes) {
        std::vector<ClockedLine> lines;
        const DayNumber lundi = DonneLundiDeLaSemaine(addDays(debut, 6));
        for (const DayNumber jour : joursDe(Periode{lundi, DonneFinDeMois(debut)})) {
            if (JourDeLaSemaine(jour) >= Lundi)
                lines.push_back({jour, 8 * 60, 8 * 60 + minutes});
        }
        return clocked(lines);
    };
    const Geste nothing = [](const QString&) {};
    const Geste learnsSince2025 = edited([](SaisieSalarie& saisie) {
        saisie.fiche.FP_Contrat_.DateDebutt = JourDepuisDate(1, 9, 2025);
    });
    struct Contrat {
        double heures, salaire; // below 100, for an hour
    };
    constexpr Contrat h26{112.67, 1500}, h30{130, 1750}, h35{151.67, 2000}, h39{169, 2300};
    constexpr Contrat raised{151.67, 2100};
    const DayNumber midMonth = DonneLundiDeLaSemaine(addDays(debut, 13));
    const Geste saturday = clocked({{addDays(midMonth, 5), 9 * 60, 15 * 60}});
    const Geste saturdayAndLeaves = [=](const QString& matricule) {
        saturday(matricule);
        if (GetParam() != 4) // his leave year would end in between
            leavesOn(DonneFinDeMois(AjouteMois(debut, 2)))(matricule);
    };
    const struct {
        const char* name;
        Contrat avant, depuis;
        Geste inTime, late; // what happens in the first month
        int jour = 1;
        Geste toldLast = {}; // once his closed payslips, and not the arrears, have to pay it
        int modele = 1;
    } lives[] = {
        {"39 hours, of which nothing was paid", h35, h39, nothing, nothing},
        {"39 hours, clocked", h35, h39, clockedEachDay(468), clockedEachDay(468)},
        {"39 hours, and more was clocked", h35, h39, clockedEachDay(540), clockedEachDay(540)},
        {"39 hours, typed as overtime", h35, h39, typed(90, 2.67), typed(90, 20)},
        {"39 hours in mid-month, clocked", h35, h39, clockedEachDay(468), clockedEachDay(468), 15},
        {"30 hours, clocked", h26, h30, clockedEachDay(360), clockedEachDay(360)},
        {"30 hours, and more was clocked", h26, h30, clockedEachDay(384), clockedEachDay(384)},
        {"30 hours, typed as extra hours", h26, h30, typed(92, 2.67), typed(92, 20)},
        {"full time, clocked", h30, h35, clockedEachDay(420), clockedEachDay(420)},
        {"30 hours, by the hour", {112.67, 14}, {130, 14}, nothing, nothing},
        {"30 hours and a raise, by the hour", {112.67, 14}, {130, 15}, nothing, nothing},
        {"by the month, no longer by the hour", {151.67, 14}, {151.67, 2300}, nothing, nothing},
        {"by the hour, no longer by the month", h35, {151.67, 14}, nothing, nothing},
        {"30 hours, by the hour and clocked",
         {112.67, 14},
         {130, 14},
         clockedEachDay(360),
         clockedEachDay(360)},
        {"by the month, and clocked",
         {112.67, 14},
         {130, 1900},
         clockedEachDay(360),
         clockedEachDay(360)},
        {"35 hours, but 39 clocked", h39, h35, clockedEachDay(468), clockedEachDay(468)},
        {"a raise, and a Saturday that is told with it", h35, raised, saturday, nothing, 1,
         saturday},
        {"the same with his departure", h35, raised, saturdayAndLeaves, nothing, 1,
         saturdayAndLeaves},
        {"an apprentice's raise",
         {151.67, 504},
         {151.67, 800},
         nothing,
         nothing,
         1,
         {},
         ModeleApprenti},
        {"an apprentice's raise above half a minimum wage, which bears the CSG",
         {151.67, 800},
         {151.67, 1000},
         learnsSince2025,
         learnsSince2025,
         1,
         {},
         ModeleApprenti},
    };
    const auto has = [](const Contrat& contrat, DayNumber depuis = 0) {
        return edited([=](SaisieSalarie& saisie) {
            const bool isByTheHour = contrat.salaire < 100;
            saisie.fiche.FP_Salaire_.Type =
                isByTheHour ? TypeSalaire::Horaire : TypeSalaire::Mensuel;
            if (depuis != 0)
                saisie.fiche.FP_Affectation_.DateEntree = depuis;
            auto& valeurs = saisie.valeurs.salaire;
            (isByTheHour ? valeurs.SalaireHoraire : valeurs.SalaireBase) =
                Operand::ofValue(contrat.salaire, Operand::Entered);
            valeurs.HoraireBase = Operand::ofValue(contrat.heures, Operand::Entered);
            saisie.proposeExercice(valeurs.HoraireBase);
        });
    };
    const auto changes = [=](const auto& life) {
        return has(life.depuis, addDays(debut, life.jour - 1));
    };
    const auto forEach = [&](const auto& tell) { forEachPair(lives, tell); };
    forEach([&](const auto& life, const QString& inTime, const QString& late) {
        for (const QString& matricule : {inTime, late}) {
            hirePaid(matricule, 2000, life.modele);
            hireDateIs(JourDepuisDate(1, 3, 2022))(matricule);
            has(life.avant)(matricule);
        }
        changes(life)(inTime);
        life.inTime(inTime);
        life.late(late);
    });
    runMonths(2);
    forEach([&](const auto& life, const QString&, const QString& late) {
        changes(life)(late);
        if (life.toldLast)
            life.toldLast(late);
    });
    const std::string remarks = remarksOfAll().toStdString();
    forEach([&](const auto& life, const QString& inTime, const QString& late) {
        const double due = life.toldLast ? 2 * (life.depuis.salaire - life.avant.salaire)
                                         : grossOf(inTime) - grossOf(late);
        EXPECT_THAT(remarks, ::testing::HasSubstr("tapez " + formatAmount(due).toStdString() +
                                                  " sur « Rappel de salaire », ou 0"))
            << life.name << ' ' << late.toStdString();
        typed(Rubrique::RappelDeSalaire, Element::MontantSalarial, due)(late);
    });
    runMonths(1);
    if (GetParam() == 12) // what is paid in a year counts in its own
        return;
    forEach([&](const auto& life, const QString& inTime, const QString& late) {
        expectSameReliefs(late, inTime, life.name);
    });
}

// The open payslip has the kept salary of a stoppage and its allowances, both as the raise has
// them.
TEST_P(LateRaise, CountsTheAllowancesOfAStoppageThatIsToldWithIt)
{
    const QScopedValueRollback<CalculDuRappel> program(calculDuRappel(), rappelDeSalaire);
    const DayNumber debut = AjouteMois(JourDepuisDate(1, GetParam(), 2026), 1);
    const auto away = [=](const char* nature, int premier, int dernier) -> Geste {
        return [=](const QString& matricule) {
            isAbsent(matricule, nature, {addDays(debut, premier - 1), addDays(debut, dernier - 1)},
                     {});
        };
    };
    const Geste nothing = [](const QString&) {};
    const Geste typedAllowances = [=](const QString& matricule) {
        away("0120", 3, 10)(matricule);
        typed(Rubrique::IndemnitesBrutes, Element::MontantSalarial, 300)(matricule);
    };
    const Geste inPart = has({420, 435, 8210}), whole = has({420, 430, 8200});
    const struct {
        Geste lines, known, late;
    } lives[] = {
        {inPart, nothing, away("0120", 4, 13)},
        {whole, nothing, away("0120", 4, 13)},
        {inPart, nothing, away("0110", 4, 22)},
        {inPart, away("0120", 4, 13), nothing},
        {inPart, away("0120", 4, 13), away("0100", 18, 19)},
        {inPart, away("0120", 3, 10), away("0120", 16, 25)},
        {whole, typedAllowances, away("0120", 17, 20)},
    };
    const auto forEach = [&](const auto& tell) { forEachPair(lives, tell); };
    const Geste raised = edited([=](SaisieSalarie& saisie) {
        saisie.fiche.FP_Affectation_.DateEntree = debut;
        saisie.valeurs.salaire.SalaireBase = Operand::ofValue(2100, Operand::Entered);
    });
    forEach([&](const auto& life, const QString& inTime, const QString& late) {
        for (const QString& matricule : {inTime, late}) {
            hirePaid(matricule, 2000);
            hireDateIs(JourDepuisDate(1, 3, 2019))(matricule);
            life.lines(matricule);
        }
    });
    runMonths(1);
    forEach([&](const auto& life, const QString& inTime, const QString& late) {
        raised(inTime);
        for (const QString& matricule : {inTime, late})
            life.known(matricule);
    });
    runMonths(1);
    forEach([&](const auto& life, const QString& inTime, const QString& late) {
        raised(late);
        for (const QString& matricule : {inTime, late})
            life.late(matricule);
    });
    const QString remarks = remarksOfAll();
    const auto soFar = [&](const QString& matricule) {
        const double closed = grossOf(matricule);
        return closed + cumul(Cumul::Brut);
    };
    std::vector<double> named, due; // of each life, in their order
    static const QRegularExpression amount("tapez (\\d+),(\\d+) sur « Rappel");
    for (auto each = amount.globalMatch(remarks); each.hasNext();) {
        const auto match = each.next();
        named.push_back((match.captured(1) + '.' + match.captured(2)).toDouble());
    }
    forEach([&](const auto&, const QString& inTime, const QString& late) {
        due.push_back(soFar(inTime) - soFar(late));
    });
    constexpr double rounding = 0.015;
    EXPECT_THAT(named, ::testing::Pointwise(::testing::DoubleNear(rounding), due));
}

// Its day was another one, which is learnt once a payslip has paid it.
TEST_P(LateRaise, IsPutRightOnceItIsPaid)
{
    const QScopedValueRollback<CalculDuRappel> program(calculDuRappel(), rappelDeSalaire);
    const DayNumber debut = JourDepuisDate(1, GetParam() % 12 + 1, 2026 + GetParam() / 12);
    struct Avenant {
        double heures, salaire;
        int jour = 0;
    };
    const struct {
        const char* name;
        Avenant avant, dit, vrai;
        const char* absence = nullptr; // each day has the price of its contract
    } lives[] = {
        {"a part time later", {130, 1670.76}, {104, 1336.61, 1}, {104, 1336.61, 15}},
        {"a raise later", {151.67, 2000}, {151.67, 2200, 1}, {151.67, 2200, 15}},
        {"a raise earlier", {151.67, 2000}, {151.67, 2210, 15}, {151.67, 2210, 1}},
        {"beside leave", {151.67, 2000}, {151.67, 2200, 15}, {151.67, 2200, 1}, "0200"},
        {"beside an illness", {151.67, 2000}, {151.67, 2220, 15}, {151.67, 2220, 1}, "0110"},
        {"beside unpaid days", {151.67, 2000}, {151.67, 2230, 15}, {151.67, 2230, 1}, "0100"},
    };
    const auto has = [=](const Avenant& avenant) {
        return edited([=](SaisieSalarie& saisie) {
            if (avenant.jour != 0)
                saisie.fiche.FP_Affectation_.DateEntree = addDays(debut, avenant.jour - 1);
            auto& valeurs = saisie.valeurs.salaire;
            valeurs.SalaireBase = Operand::ofValue(avenant.salaire, Operand::Entered);
            valeurs.HoraireBase = Operand::ofValue(avenant.heures, Operand::Entered);
            saisie.proposeExercice(valeurs.HoraireBase);
        });
    };
    const auto forEach = [&](const auto& tell) { forEachPair(lives, tell); };
    forEach([&](const auto& life, const QString& inTime, const QString& late) {
        for (const QString& matricule : {inTime, late}) {
            hirePaid(matricule, 2000);
            hireDateIs(JourDepuisDate(1, 3, 2022))(matricule);
            has(life.avant)(matricule);
        }
    });
    runMonths(1);
    forEach([&](const auto& life, const QString& inTime, const QString& late) {
        has(life.vrai)(inTime);
        has(life.dit)(late);
        for (const QString& matricule : {inTime, late}) {
            if (life.absence)
                isAbsent(matricule, life.absence, {addDays(debut, 8), addDays(debut, 11)}, {});
        }
    });
    EXPECT_THAT(remarksOfAll().toStdString(), ::testing::Not(::testing::HasSubstr("corrigé")));
    runMonths(1);
    EXPECT_THAT(remarksOfAll().toStdString(), ::testing::Not(::testing::HasSubstr("corrigé")));
    forEach([&](const auto& life, const QString&, const QString& late) { has(life.vrai)(late); });
    std::map<QString, double> dus;
    forEach([&](const auto&, const QString& inTime, const QString& late) {
        dus[late] = grossOf(inTime) - grossOf(late);
    });
    const auto areNamed = [&] {
        const std::string remarks = remarksOfAll().toStdString();
        forEach([&](const auto& life, const QString&, const QString& late) {
            const double due = dus[late];
            const auto isNamed = [](double amount) {
                return ::testing::HasSubstr("tapez " + formatAmount(amount).toStdString() +
                                            " sur « Rappel de salaire », ou 0");
            };
            EXPECT_NE(due, 0) << life.name;
            constexpr double cent = 0.01; // each part of the month is rounded
            EXPECT_THAT(remarks,
                        ::testing::AnyOf(isNamed(due), isNamed(due - cent), isNamed(due + cent)))
                << life.name;
        });
    };
    areNamed();
    runMonths(1);
    areNamed(); // nobody has answered
    forEach([&](const auto&, const QString&, const QString& late) {
        typed(Rubrique::RappelDeSalaire, Element::MontantSalarial,
              late == "10" ? 0 : dus[late])(late);
    });
    runMonths(1);
    EXPECT_THAT(remarksOfAll().toStdString(), ::testing::Not(::testing::HasSubstr("corrigé")));
}

// His clock sheet of those days is corrected once the arrears are typed.
TEST_P(LateRaise, IsNamedAgainOnceItsHoursChangeIt)
{
    const QScopedValueRollback<CalculDuRappel> program(calculDuRappel(), rappelDeSalaire);
    const DayNumber debut = JourDepuisDate(1, GetParam() % 12 + 1, 2026 + GetParam() / 12);
    const DayNumber fin = DonneFinDeMois(debut);
    const auto clockedEachDay = [=](int hours) {
        std::vector<ClockedLine> lines;
        for (const DayNumber jour : joursDe(Periode{addDays(debut, 14), fin})) {
            if (JourDeLaSemaine(jour) >= Lundi)
                lines.push_back({jour, 8 * 60, (8 + hours) * 60});
        }
        return clocked(lines);
    };
    const Geste has30Hours = edited([=](SaisieSalarie& saisie) {
        saisie.fiche.FP_Affectation_.DateEntree = addDays(debut, 14);
        auto& valeurs = saisie.valeurs.salaire;
        valeurs.SalaireBase = Operand::ofValue(1750, Operand::Entered);
        valeurs.HoraireBase = Operand::ofValue(130, Operand::Entered);
        saisie.proposeExercice(valeurs.HoraireBase);
    });
    const auto named = [&] {
        static const QRegularExpression amount(
            "tapez (-?[0-9\\s\u00a0\u202f]+,[0-9]{2}) sur « Rappel");
        const auto match = amount.match(remarksOfAll());
        return match.captured(1).remove(QRegularExpression("\\s")).replace(',', '.').toDouble();
    };
    const QString inTime = "10", late = "11";
    for (const QString& matricule : {inTime, late}) {
        hirePaid(matricule, 2000);
        hireDateIs(JourDepuisDate(1, 3, 2022))(matricule);
    }
    runMonths(1);
    has30Hours(inTime);
    clockedEachDay(6)(inTime);
    clockedEachDay(7)(late);
    runMonths(1);
    has30Hours(late);
    const auto types = [&](double amount) {
        typed(Rubrique::RappelDeSalaire, Element::MontantSalarial, amount)(late);
    };
    types(named());
    EXPECT_EQ(named(), 0);
    clockedEachDay(6)(late);
    if (const double other = named(); other != 0)
        types(other);
    EXPECT_EQ(named(), 0);
    runMonths(1);
    constexpr double rounding = 0.03;
    EXPECT_NEAR(grossOf(late), grossOf(inTime), rounding);
}

// A day has one contract, whoever told it and in what order.
TEST_P(LateRaise, CountsEachDayByItsContractHoweverItWasTold)
{
    const QScopedValueRollback<CalculDuRappel> program(calculDuRappel(), rappelDeSalaire);
    struct Accord {
        int mois, jour; // its first day
        double salaire, heures = 151.67;
        bool late = true;
    };
    const struct {
        const char* name;
        std::vector<Accord> accords; // as they are told late
    } lives[] = {
        {"an amendment from mid-month, and its end", {{1, 12, 2500, 130}, {2, 10, 2000, 104}}},
        {"a raise in mid-month, and another", {{1, 16, 2200}, {2, 1, 2350}}},
        {"the last raise first", {{2, 17, 2350}, {1, 16, 2200}}},
        {"the last amendment first", {{2, 1, 2300, 151.67}, {1, 12, 1800, 130}}},
        {"an amendment that ended earlier", {{1, 5, 2500, 130, false}, {1, 19, 2000, 104}}},
    };
    const auto tells = [](const QString& matricule, const Accord& accord) {
        const DayNumber mois = AjouteMois(JourDepuisDate(1, GetParam(), 2026), accord.mois - 1);
        edited([&](SaisieSalarie& saisie) {
            saisie.fiche.FP_Affectation_.DateEntree = addDays(mois, accord.jour - 1);
            saisie.valeurs.salaire.SalaireBase = Operand::ofValue(accord.salaire, Operand::Entered);
            saisie.valeurs.salaire.HoraireBase = Operand::ofValue(accord.heures, Operand::Entered);
        })(matricule);
    };
    const auto forEach = [&](const auto& tell) { forEachPair(lives, tell); };
    forEach([&](const auto& life, const QString& inTime, const QString& late) {
        const bool isPartTime = life.accords.back().heures == 104;
        for (const QString& matricule : {inTime, late}) {
            hirePaid(matricule, 2000);
            hireDateIs(JourDepuisDate(1, 3, 2022))(matricule);
            if (isPartTime)
                hoursAre(104, 2000)(matricule);
        }
    });
    for (int mois = 1; mois <= 2; ++mois) {
        forEach([&](const auto& life, const QString& inTime, const QString& late) {
            for (const Accord& accord : life.accords) {
                if (accord.mois == mois)
                    tells(inTime, accord);
                if (accord.mois == mois && !accord.late)
                    tells(late, accord);
            }
        });
        runMonths(1);
    }
    forEach([&](const auto& life, const QString&, const QString& late) {
        for (const Accord& accord : life.accords) {
            if (accord.late)
                tells(late, accord);
        }
    });
    const std::string remarks = remarksOfAll().toStdString();
    std::vector<double> dus;
    forEach([&](const auto& life, const QString& inTime, const QString& late) {
        dus.push_back(grossOf(inTime) - grossOf(late));
        EXPECT_THAT(remarks,
                    ::testing::HasSubstr("tapez " + formatAmount(dus.back()).toStdString() +
                                         " sur « Rappel de salaire », ou 0"))
            << life.name;
    });
    runMonths(1);
    std::size_t rang = 0;
    forEach([&](const auto& life, const QString& inTime, const QString& late) {
        EXPECT_NEAR(grossOf(inTime) - grossOf(late), dus[rang++], 0.005) << life.name;
    });
}

// Without a planning, generated days have the hours of the contract that was known then.
TEST_P(LateRaise, OfOtherHoursIsTheSameBesideGeneratedDays)
{
    const QScopedValueRollback<CalculDuRappel> program(calculDuRappel(), rappelDeSalaire);
    constexpr auto inTime = "0001", late = "0002";
    const DayNumber first = AjouteMois(JourDepuisDate(1, GetParam(), 2026), 1);
    const DayNumber next = AjouteMois(first, 1);
    const auto worksLongerFrom = [](DayNumber jour) {
        return edited([=](SaisieSalarie& saisie) {
            saisie.fiche.FP_Affectation_.DateEntree = jour;
            saisie.valeurs.salaire.SalaireBase = Operand::ofValue(2285, Operand::Entered);
            saisie.valeurs.salaire.HoraireBase = Operand::ofValue(169, Operand::Entered);
        });
    };
    const auto generates = [](const QString& matricule, DayNumber mois) {
        onTime(matricule, [=](ContexteEvaluation& contexte) {
            GHR_GenereEtValoriseTemps(contexte, {.periode = {mois, DonneFinDeMois(mois)},
                                                 .automatique = true,
                                                 .valoriserTemps = true});
            return true;
        });
    };
    for (const char* matricule : {inTime, late}) {
        hirePaid(matricule, 1600);
        hireDateIs(JourDepuisDate(1, 3, 2022))(matricule);
        hoursAre(121.33, 1600)(matricule);
    }
    runMonths(1);
    worksLongerFrom(first)(late);
    for (const char* matricule : {inTime, late})
        generates(matricule, first);
    runMonths(1);
    for (const char* matricule : {inTime, late}) {
        worksLongerFrom(next)(matricule);
        generates(matricule, next);
    }
    const double du = grossOf(inTime) - grossOf(late);
    EXPECT_LT(du, 0);
    EXPECT_THAT(remarksOfAll().toStdString(),
                ::testing::HasSubstr("tapez " + formatAmount(du).toStdString() +
                                     " sur « Rappel de salaire », ou 0"));
}

} // namespace
} // namespace ravo::test

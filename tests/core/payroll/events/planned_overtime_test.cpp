// Absences in weeks that are planned above his contract: six days of eight hours, for a salary of
// 35 hours. Their overtime is paid apart. In 2026 June has no public holiday and starts on a
// Monday.
#include "core/datamodel/records/F_GHRTAB.h"
#include "core/datamodel/records/F_PARFOR_GHR_PHS.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/documents/salary_certificates.h"
#include "core/payroll/events/company_calendar.h"
#include "core/payroll/events/overtime.h"
#include "core/payroll/events/time_generation.h"
#include "core/payroll/events/time_tables.h"
#include "core/payroll/events/week_grid.h"
#include "core/runtime/calendar.h"
#include "support/payroll/hands.h"
#include "support/payroll/month_fixture.h"

namespace ravo::test {
namespace {

using ::testing::HasSubstr;
using ::testing::Not;

constexpr double salary = 2400, anHour = 15.82, legal = 35, dayOfWork = 8;
constexpr int inPairs = 1; // parameters of overtime
// The cumul of the minimum wages that the general reduction compares with his gross pay
constexpr int minimumWages = 128;

// The 31st is the 1st of July.
DayNumber june(int day)
{
    return addDays(JourDepuisDate(1, 6, 2026), day - 1);
}

class PlannedOvertime : public ::testing::Test, public MonthCompany {
protected:
    PlannedOvertime() : MonthCompany(2026, 6)
    {
        EXPECT_TRUE(GHRCAL_VerifieCalendrier(true));
        countInPairs();
        createPlanning(byWeek, 0);
        createPlanning(byPairs, inPairs);
    }

    enum Planning { byWeek = 11, byPairs };

    void hire(const QString& him, Planning planning)
    {
        hirePaid(him, salary);
        edited([=](SaisieSalarie& saisie) {
            saisie.changeEmbauche(JourDepuisDate(3, 2, 2025));
            saisie.fiche.FP_GHR_CodePAM = codeDuPlanning(planning);
        })(him);
    }

    static void generate(const QString& him, Periode days)
    {
        onTime(him, [=](ContexteEvaluation& contexte) {
            GHR_GenereEtValoriseTemps(contexte, {.periode = days, .automatique = true});
            return true;
        });
    }

    // In Calculer les heures supplémentaires.
    static void countOvertime(const QString& him)
    {
        onTime(him, [](ContexteEvaluation& contexte) {
            const ParametresHeuresSup rules =
                parametresHeuresSup(*contexte.donnees, *contexte.fiche);
            GHR_TraiteHSSalarie(contexte, rules, periodeDesHeuresSup(*contexte.fiche, rules, 0));
            return true;
        });
    }

    // Of all closed payslips. A net below 0 isn't paid: the next ones take it back.
    double total(const QString& him, int cumul)
    {
        HistoriqueDePaie paie;
        read(paie, him);
        double sum = 0;
        for (DayNumber month = days.debut; month <= days.fin; month = AjouteMois(month, 1)) {
            const double its = paie.cumul(cumul, {month, DonneFinDeMois(month)});
            sum += cumul == Cumul::NetAPayer ? std::max(0.0, its) : its;
        }
        return sum;
    }

    double totalOfItem(const QString& him, int item)
    {
        HistoriqueDePaie paie;
        read(paie, him);
        return paie.rubrique(item, int(Element::MontantSalarial), days);
    }

    // The three months before a stoppage in September, as its certificate has them.
    double restored(const QString& him)
    {
        select(him);
        DossierSalarie dossier(*files().file<F_SAL>());
        AttestationMaladie certificate(dossier);
        certificate.corrige({.dernierJour = JourDepuisDate(10, 9, 2026)});
        certificate.proposePeriodes();
        certificate.compute(true);
        double sum = 0;
        for (const auto& month : certificate.image.FM_.AM_)
            sum += month.SalBrutRetabli;
        return sum;
    }

    RecordedInteraction user;

private:
    const Periode days{june(1), JourDepuisDate(31, 12, 2026)};

    void read(HistoriqueDePaie& paie, const QString& him)
    {
        select(him);
        paie.readEarlier(*files().file<F_SAL>(), days);
    }

    static void countInPairs()
    {
        const auto groups = openFile<F_PARFOR_GHR_PHS>();
        PARFOR_PrepareCleGHRPHS(*groups, 0);
        ASSERT_TRUE(found(SCHERCHER(groups, 1)));
        groups->GH_IndiceFiche = inPairs;
        auto& rules = groups->GH_.GHR_ParametresHS_;
        rules.NbSemaines = 2;
        for (auto& threshold : rules.Seuils_) {
            threshold.SeuilMini.setValue(2 * threshold.SeuilMini.value());
            threshold.SeuilMaxi.setValue(2 * threshold.SeuilMaxi.value());
        }
        ASSERT_TRUE(written(SCREER(groups)));
    }

    static void createPlanning(int number, int overtime)
    {
        F_PARFOR_GHR_PSEM model;
        PARFOR_PrepareCleGHRPSEM(model, number);
        model.GS_.P_.Jour_Ferie = model.GS_.P_.Jour_Ferme = true;
        constexpr Int16 start = 8 * 60, end = 16 * 60;
        for (const JourSemaine day : {Lundi, Mardi, Mercredi, Jeudi, Vendredi, Samedi}) {
            model.GS_.P_.JoursH_[day] = {start, start, start, start, end, end};
            model.GS_.P_.Jours_[day] = heuresDesHoraires(model.GS_.P_.JoursH_[day]);
        }
        chomeSelonSesHeures(model);
        const auto models = openFile<F_PARFOR_GHR_PSEM>();
        *models = model;
        ASSERT_TRUE(written(SCREER(models)) && accordePlanningDuModele(model, true));
        const auto plannings = openFile<F_GHRTAB>();
        PrepareCleTableEvenement(*plannings, TableTemps::Plannings, codeDuPlanning(number));
        ASSERT_TRUE(found(SCHERCHER(plannings, 1)));
        plannings->GT_ParametreHS = overtime;
        ASSERT_TRUE(written(SMODIFIER(plannings)));
    }
};

// June has 26 days of work, of which overtime takes the same part as of a week.
constexpr double week = 6 * dayOfWork, hoursOfJune = 26 * dayOfWork;

// Of weeks that are counted together.
double overtime(int weeks, double hours)
{
    const double more = std::max(0.0, hours - weeks * legal), first = std::min(more, weeks * 8.0);
    return anHour * (first * 1.25 + (more - first) * 1.5);
}

struct Away {
    const char* name;
    std::vector<Periode> days;
    double hours = dayOfWork; // of each day
    bool allMonth = false;

    double on(DayNumber day) const
    {
        const bool isAway =
            std::ranges::any_of(days, [=](Periode each) { return contient(each, day); });
        return isAway && JourDeLaSemaine(day) != Dimanche ? hours : 0;
    }

    // What it takes of his pay: overtime, then hours of his salary.
    double lost(int weeks) const
    {
        double overtimes = 0, hoursOfTheSalary = 0;
        for (int first = 1; first <= 35; first += 7 * weeks) {
            double worked = weeks * week;
            for (int day = first; day < first + 7 * weeks; ++day)
                worked -= on(june(day));
            overtimes += overtime(weeks, weeks * week) - overtime(weeks, worked);
            hoursOfTheSalary += std::max(0.0, weeks * legal - worked);
        }
        return overtimes +
               (allMonth ? salary : salary * hoursOfTheSalary / (hoursOfJune * legal / week));
    }
};

TEST_F(PlannedOvertime, IsAllThatAnAbsenceTakesUntilItTakesLegalHours)
{
    enum Way { InTime, Late, ByDay, Clocked, ClockedLate, ways };
    const Away cases[] = {
        {"a day", {{june(9), june(9)}}},
        {"half a day", {{june(9), june(9)}}, 4},
        {"two days apart", {{june(9), june(9)}, {june(12), june(12)}}},
        {"a week", {{june(8), june(13)}}},
        {"days of two weeks", {{june(9), june(9)}, {june(22), june(24)}}},
        {"a week of two months", {{june(30), june(31)}}, 6},
        {"a month", {{june(1), june(30)}}, dayOfWork, true},
    };
    struct Life {
        QString him;
        const Away& away;
        const char* nature;
        int weeks; // that are counted together
        Way way;
    };
    std::vector<Life> lives;
    for (const Away& away : cases) {
        for (const char* nature : {"0100", "0110"}) {
            for (const int weeks : {1, 2}) {
                for (int way = 0; way < ways; ++way)
                    lives.push_back(
                        {QString::number(1000 + lives.size()), away, nature, weeks, Way(way)});
            }
        }
    }
    const Away never{"never", {}};
    for (const int weeks : {1, 2})
        lives.push_back({QString::number(weeks), never, "", weeks, InTime});
    for (const Life& life : lives)
        hire(life.him, life.weeks == 1 ? byWeek : byPairs);
    const auto isAway = [](const Life& life) {
        for (const Periode& days : life.away.days) {
            const int step = life.way == ByDay ? 1 : daysBetween(days.debut, days.fin) + 1;
            for (DayNumber day = days.debut; day <= days.fin; day = addDays(day, step)) {
                const Periode told{day, addDays(day, step - 1)};
                double hours = 0;
                for (const DayNumber each : joursDe(told))
                    hours += life.away.on(each);
                if (hours > 0)
                    isAbsent(life.him, life.nature, told, hours);
            }
        }
    };
    const auto clocksJune = [](const Life& life) {
        std::vector<ClockedLine> lines;
        for (int day = 1; day <= 30; ++day) {
            const int start = 60 * int(8 + life.away.on(june(day)));
            if (start < 16 * 60 && JourDeLaSemaine(june(day)) != Dimanche)
                lines.push_back({june(day), start, 16 * 60});
        }
        if (!lines.empty())
            clocked(lines)(life.him);
    };
    constexpr int months = 3;
    for (int month = 0; month < months; ++month) {
        const DayNumber first = AjouteMois(june(1), month);
        for (const Life& life : lives) {
            const bool isClocked = month == 0 && (life.way == Clocked || life.way == ClockedLate);
            if (isClocked)
                clocksJune(life);
            else
                generate(life.him, {first, DonneFinDeMois(first)});
            if (month == (life.way == Late || life.way == ClockedLate))
                isAway(life);
            if (!isClocked) // a payslip counts what was clocked
                countOvertime(life.him);
        }
        runMonths(1);
    }
    constexpr double rounding = 0.05;
    double net = 0, wages = 0;
    for (const Life& life : lives) {
        const std::string which = QString("%1 %2, by %3 weeks, told %4")
                                      .arg(life.away.name, life.nature)
                                      .arg(life.weeks)
                                      .arg(life.way)
                                      .toStdString();
        EXPECT_NEAR(total(QString::number(life.weeks), Cumul::Brut) - total(life.him, Cumul::Brut),
                    life.away.lost(life.weeks), rounding)
            << which;
        if (life.way == InTime) {
            net = total(life.him, Cumul::NetAPayer);
            wages = total(life.him, minimumWages);
        }
        EXPECT_NEAR(total(life.him, Cumul::NetAPayer), net, rounding) << which;
        EXPECT_NEAR(total(life.him, minimumWages), wages, rounding) << which;
    }
}

// He is due 90 % of what he would have earned, from the first day of an accident at work (articles
// D1226-1 and D1226-3), with the overtime that the firm goes on working (article D1226-7).
// Daily allowances count the months before a stoppage as if he had been there for all of them
// (article R323-8 of the social security code).
TEST_F(PlannedOvertime, IsKeptAndCertifiedDuringAStoppage)
{
    constexpr int months = 4, kept = 420, benefits = 435;
    constexpr double part = 0.9, roundedPrices = 1;
    const char* const never = "1";
    struct Life {
        const char* him;
        Periode away;
        int told;
    };
    const Life lives[] = {{"2", {june(3), june(28)}, 0},
                          {"3", {june(3), june(28)}, 1},
                          {"4", {june(17), june(76)}, 0}, // all July
                          {"5", {june(17), june(45)}, 1}};
    hire(never, byWeek);
    for (const Life& life : lives) {
        hire(life.him, byWeek);
        edited([](SaisieSalarie& saisie) {
            saisie.fiche.FP_Societe_.DateAnciennete = JourDepuisDate(1, 1, 1990);
            saisie.fiche.FP_Conges_.AncienneteSociete = 36 * 12;
        })(life.him);
        enterPayslip(life.him, [=](BulletinEnSaisie& payslip) {
            for (const int item : {kept, benefits})
                EXPECT_TRUE(payslip.addRubrique(itemOf(item)));
        });
    }
    for (int month = 0; month < months; ++month) {
        const DayNumber first = AjouteMois(june(1), month);
        const auto work = [=](const char* him) {
            generate(him, {first, DonneFinDeMois(first)});
            countOvertime(him);
        };
        for (const Life& life : lives) {
            if (month == life.told)
                isAbsent(life.him, "0120", life.away, {});
            work(life.him);
        }
        work(never);
        runMonths(1);
    }
    for (const Life& life : lives) {
        const double his = totalOfItem(life.him, kept);
        const double worked = total(life.him, Cumul::Brut) - his + totalOfItem(life.him, benefits);
        EXPECT_GT(his, 0);
        EXPECT_NEAR(his, part * (total(never, Cumul::Brut) - worked), roundedPrices) << life.him;
        EXPECT_NEAR(restored(life.him), restored(never), roundedPrices) << life.him;
    }
}

// A departure, or a hiring put off, that is learnt once its month is closed.
TEST_F(PlannedOvertime, LeavesAPartOfAMonthTheSameSalaryWheneverItIsKnown)
{
    struct Life {
        const char* him;
        Geste change;
        int known;
        bool isGone = true;
    };
    const Life lives[] = {
        {"1", leavesOn(june(12)), 0},          {"2", leavesOn(june(12)), 1},
        {"3", leavesOn(june(20)), 0},          {"4", leavesOn(june(20)), 1},
        {"5", hireDateIs(june(10)), 0, false}, {"6", hireDateIs(june(10)), 1, false}};
    for (const Life& life : lives)
        hire(life.him, byWeek);
    for (int month = 0; month < 2; ++month) {
        const DayNumber first = AjouteMois(june(1), month);
        for (const Life& life : lives) {
            if (month == life.known)
                life.change(life.him);
            if (month == 1 && life.known == 1 && life.isGone)
                furtherPayslip(true)(life.him);
            generate(life.him, {first, DonneFinDeMois(first)});
            countOvertime(life.him);
        }
        runMonths(1);
    }
    for (std::size_t rank = 0; rank < std::size(lives); rank += 2)
        EXPECT_NEAR(total(lives[rank].him, Cumul::Brut), total(lives[rank + 1].him, Cumul::Brut),
                    0.05)
            << lives[rank].him;
}

// Rest may make up for it: then his salary pays all hours of the planning.
TEST_F(PlannedOvertime, IsNoneWhileNobodyHasItPaid)
{
    for (const char* him : {"1", "2"}) {
        hire(him, byWeek);
        generate(him, {june(1), june(30)});
    }
    isAbsent("2", "0100", {june(9), june(9)}, {});
    runMonths(1);
    EXPECT_EQ(total("1", Cumul::Brut), salary);
    EXPECT_NEAR(total("2", Cumul::Brut), salary * (1 - dayOfWork / hoursOfJune), 0.05);
}

// Days of a week that somebody typed as not worked, without an absence: his salary pays the legal
// hours that it lacks, and no others.
TEST_F(PlannedOvertime, IsNoHourThatTheSalaryPaysForNothing)
{
    hire("1", byWeek);
    generate("1", {june(1), june(30)});
    const auto isOff = [](DayNumber day) {
        onTime("1", [=](ContexteEvaluation& contexte) {
            constexpr int hoursWorked = 1;
            GrilleHebdomadaire grid(GrilleHebdomadaire::Reelle);
            grid.load(contexte, day);
            grid.enter(contexte, hoursWorked, daysBetween(grid.semaine().debut, day), 0);
            return grid.save(contexte);
        });
    };
    isOff(june(13));
    EXPECT_THAT(remarksOfAll().toStdString(), Not(HasSubstr("de moins que son planning")));
    isOff(june(12));
    EXPECT_THAT(remarksOfAll().toStdString(), HasSubstr("sont 3,00 de moins que son planning"));
}

} // namespace
} // namespace ravo::test

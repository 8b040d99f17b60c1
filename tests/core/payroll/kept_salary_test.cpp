// The salary that is kept during a stoppage: payslip entry proposes what the stoppage withheld, to
// whoever adds its item or types the benefits that come with it.
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/payroll/calculation/daily_allowances.h"
#include "core/payroll/calculation/legal_indemnity.h"
#include "core/payroll/calculation/salary_kept_before.h"
#include "core/payroll/documents/salary_certificates.h"
#include "core/payroll/events/company_calendar.h"
#include "core/payroll/events/stoppage_entry.h"
#include "core/payroll/events/time_tables.h"
#include "support/payroll/hands.h"
#include "support/payroll/month_fixture.h"

namespace ravo::test {
namespace {

constexpr auto him = "0001";
constexpr int kept = 420, benefits = 430, benefitsOfAPart = 435, netOfAPart = 8210, meals = 8130;
constexpr Element amount = Element::MontantSalarial;
constexpr int daysKept = 133; // the cumul
constexpr double hoursLost = 70, wage = 14.5;

class KeptSalary : public MonthTest {
protected:
    static DayNumber day(int jour) { return JourDepuisDate(jour, 1, 2026); }

    KeptSalary()
    {
        isHiredByTheHour(him);
        isAbsent(him, "0110", {day(12), day(23)}, std::nullopt);
    }

    static void isHiredByTheHour(const char* matricule)
    {
        hired(day(1))(matricule);
        edited([](SaisieSalarie& saisie) {
            saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
            saisie.valeurs.salaire.SalaireHoraire = Operand::ofValue(wage, Operand::Entered);
        })(matricule);
    }

    static void hasBeenThereFor(int years, const QString& who = him)
    {
        edited([=](SaisieSalarie& saisie) {
            saisie.fiche.FP_Societe_.DateAnciennete = JourDepuisDate(1, 1, Int16(2026 - years));
            saisie.fiche.FP_Conges_.AncienneteSociete = 12 * years;
        })(who);
    }

    void adds(int item)
    {
        enterPayslip(him, [=](BulletinEnSaisie& b) { EXPECT_TRUE(b.addRubrique(itemOf(item))); });
    }

    double paid(int item)
    {
        calculateAll();
        select(him);
        return value(item);
    }

    // Enters his only stoppage, or corrects it.
    static void stops(const QString& who, const char* nature, const Periode& jours,
                      bool isAnother = false)
    {
        onTime(who, [=](ContexteEvaluation& contexte) {
            F_ArretDeTravail arret;
            arret.SA_NumeroSal = contexte.salarie->SA_No_Salarie;
            for (const F_ArretDeTravail& known : records(openFile<F_ArretDeTravail>(), 1)) {
                if (known.SA_NumeroSal == arret.SA_NumeroSal && !isAnother)
                    arret = known;
            }
            arret.NE_CodeNature = nature;
            arret.ARR_DateDeDebut = jours.debut;
            arret.ARR_DateDeFin = jours.fin;
            proposeJours(arret, contexte.donnees->nature(arret.NE_CodeNature));
            return saveArret(contexte, arret, {}) && recompteLaSuite(contexte, arret);
        });
    }

    // As in a company whose plan is older than this constant.
    static void removes(const char* code)
    {
        const auto constants = openFile<F_CST>();
        BSEL_D_PoseCleConstante(*constants, code, 0);
        ASSERT_TRUE(found(SCHERCHER(constants, 1)) && written(SDETRUIRE(constants)));
    }

    // All that these people were paid so far, with what the open payslip has.
    std::map<QString, std::vector<double>> sums;

    void joins(const QString& who, const std::array<int, 3>& items)
    {
        hired(day(1))(who);
        hasBeenThereFor(6, who);
        enterPayslip(who, [&](BulletinEnSaisie& b) {
            for (const int item : items)
                EXPECT_TRUE(b.addRubrique(itemOf(item)));
            EXPECT_TRUE(b.addRubrique(itemOf(meals)));
        });
        constantIs("PAN_PRIX", 10);
        sums[who];
    }

    void pay()
    {
        calculateAll();
        for (auto& [who, his] : sums) {
            select(who);
            his.resize(10);
            int rank = 0;
            for (const int item : {kept, benefits, benefitsOfAPart, 8200, netOfAPart, meals})
                his[rank++] += value(item);
            for (const int total : {Cumul::Brut, Cumul::NetImposable, Cumul::CongesAcquis})
                his[rank++] += cumul(total);
            his[rank++] += constant("PAS_BASE");
        }
    }

    void expectSame(const QString& late, const QString& known, const std::string& what)
    {
        for (std::size_t total = 0; total < sums[late].size(); ++total)
            EXPECT_NEAR(sums[late][total], sums[known][total], 0.03) << what << ", total " << total;
    }
};

constexpr std::array inPart{kept, benefitsOfAPart, netOfAPart}, whole{kept, benefits, 8200};

// Hours that are typed leave out those of the stoppage.
TEST_F(KeptSalary, IsTheSameWhetherTheHoursOfThePeriodAreTypedOrNot)
{
    adds(kept);
    EXPECT_EQ(paid(kept), hoursLost * wage);
    const double gross = cumul(Cumul::Brut), net = cumul(Cumul::NetAPayer);
    typed(Cumul::HeuresPeriode, 151.67 - hoursLost)(him);
    EXPECT_EQ(paid(kept), hoursLost * wage);
    EXPECT_NEAR(cumul(Cumul::Brut), gross, 0.01);
    EXPECT_NEAR(cumul(Cumul::NetAPayer), net, 0.01);
}

// Who works half of his contract's hours lost half of those of the stoppage.
TEST_F(KeptSalary, HasDaysInTheHistoryWhereItWasPaid)
{
    constexpr auto other = "0002";
    isHiredByTheHour(other);
    isAbsent(other, "0110", {day(12), day(23)}, std::nullopt);
    adds(kept);
    calculateAll();
    runMonths(1);
    std::vector<double> days;
    for (const F_HCUM& cumul : all<F_HCUM>()) {
        if (cumul.HU_Constante == daysKept)
            days.push_back(cumul.HU_ValeurCumul);
    }
    EXPECT_EQ(days, std::vector{12.});
}

TEST_F(KeptSalary, FollowsTheHoursThatHeWorksOnAverage)
{
    constexpr auto her = "0002";
    isHiredByTheHour(her);
    typed(Cumul::HeuresPeriode, 77)(her); // of 154
    runMonths(1);
    isAbsent(her, "0110", {JourDepuisDate(9, 2, 2026), JourDepuisDate(20, 2, 2026)}, std::nullopt);
    typed(Cumul::HeuresPeriode, 40)(her);
    enterPayslip(her, [](BulletinEnSaisie& b) { b.addRubrique(itemOf(kept)); });
    calculateAll();
    select(her);
    EXPECT_NEAR(value(kept), hoursLost / 2 * wage, 0.05);
}

TEST_F(KeptSalary, LeavesTheCeilingWholeWhenALongerMonthLearnsOfIt)
{
    constexpr auto her = "0002";
    hired(day(1))(her);
    runMonths(4);
    isAbsent(her, "0110", {JourDepuisDate(6, 4, 2026), JourDepuisDate(17, 4, 2026)}, std::nullopt);
    typed(kept, amount, 900)(her);
    calculateAll();
    select(her);
    EXPECT_DOUBLE_EQ(cumul(Cumul::PlafondSalarie), constant("PLAF_MOIS"));
}

TEST_F(KeptSalary, IsTakenBackWithTheBenefitsThatBroughtItAndNoOther)
{
    adds(benefits);
    adds(kept);
    enterPayslip(him, [](BulletinEnSaisie& b) {
        const F_RUB own = itemOf(kept), theirs = itemOf(benefits);
        const auto types = [&](double value) {
            b.enter(theirs, amount, Operand::ofValue(value, Operand::Entered));
        };
        types(300);
        types(0);
        EXPECT_TRUE(b.saisi(own, amount).isEntered()) << "due without them";

        b.enter(own, amount, {});
        types(300);
        EXPECT_TRUE(b.saisi(own, amount).isEntered());
        types(0);
        EXPECT_FALSE(b.saisi(own, amount).isEntered());

        types(300);
        b.enter(own, amount, Operand::ofValue(500, Operand::Entered));
        b.removeRubrique(theirs);
        EXPECT_EQ(b.saisi(own, amount).value(), 500) << "typed";
    });
}

// The days after the first week, at 90 % (article D1226-1). The lines of a whole salary may have
// stayed.
TEST_F(KeptSalary, IsWhatTheLawAsksForBesideTheBenefitsOfAPart)
{
    hasBeenThereFor(6);
    for (const int item : {kept, benefits, benefitsOfAPart})
        adds(item);
    EXPECT_NEAR(paid(kept), 5 * 7 * wage * 0.9, 0.01);
    const double received = value(benefitsOfAPart);
    EXPECT_GT(received, 0);
    EXPECT_EQ(value(benefits), 0);
    typed(kept, amount, 500)(him);
    paid(kept);
    EXPECT_EQ(value(benefitsOfAPart), received);
    EXPECT_EQ(value(benefits), 0);
}

// However many seasons make his six years (article L1226-1).
TEST_F(KeptSalary, IsNotAskedForASeasonalWorker)
{
    hasBeenThereFor(6);
    edited([](SaisieSalarie& saisie) { saisie.fiche.FP_Contrat_.Nature = "SAISON"; })(him);
    for (const int item : inPart)
        adds(item);
    EXPECT_EQ(paid(kept), 0);
    EXPECT_EQ(value(benefitsOfAPart), 0);
}

// An accident on the way to work is kept as an illness is (article D1226-3), though another one
// stands on the same payslip. Its allowances are those of an accident.
TEST_F(KeptSalary, WaitsForAWeekAfterAnAccidentOnTheWayToWork)
{
    constexpr auto atWork = "0002", onTheWay = "0003", both = "0004";
    const auto isAwayFrom = [](const char* who, const char* nature, int from, int to) {
        isAbsent(who, nature, {day(from), day(to)}, std::nullopt);
    };
    for (const char* who : {atWork, onTheWay, both}) {
        isHiredByTheHour(who);
        hasBeenThereFor(6, who);
        enterPayslip(who, [](BulletinEnSaisie& b) {
            for (const int item : {kept, benefitsOfAPart, netOfAPart})
                EXPECT_TRUE(b.addRubrique(itemOf(item)));
        });
    }
    isAwayFrom(atWork, "0120", 12, 23);
    isAwayFrom(onTheWay, "0125", 12, 23);
    isAwayFrom(both, "0120", 5, 6);
    isAwayFrom(both, "0125", 12, 23);
    const auto of = [&](const char* who) {
        calculateAll();
        select(who);
        return std::pair(value(kept), value(benefitsOfAPart));
    };
    const auto [salary, allowances] = of(atWork);
    EXPECT_NEAR(salary, 10 * 7 * wage * 0.9, 0.01);
    EXPECT_NEAR(of(onTheWay).first, 5 * 7 * wage * 0.9, 0.01);
    EXPECT_NEAR(of(onTheWay).second, allowances * 5 / 12, 0.01);
    EXPECT_NEAR(of(both).first, 7 * 7 * wage * 0.9, 0.01);

    // A salary that is kept for some days has their allowances.
    typed(kept, amount, 500)(atWork);
    typed(133, 3)(atWork);
    EXPECT_NEAR(of(atWork).second, allowances * 3 / 12, 0.01);
}

// Ill for two weeks, then at half-time: the allowances of those days depend on what he earns.
TEST_F(KeptSalary, CountsTheHoursThatAHalfTimeTakesOfEachDay)
{
    hasBeenThereFor(6);
    for (const int item : {kept, benefitsOfAPart})
        adds(item);
    paid(kept);
    const double received = value(benefitsOfAPart);
    EXPECT_GT(received, 0);
    isAbsent(him, "0110", {day(24), day(30)}, 17.5);
    EXPECT_NEAR(paid(kept), (5 * 7 + 17.5) * wage * 0.9, 0.01);
    EXPECT_EQ(value(benefitsOfAPart), received);
}

// From the month after, however it is entered, the half-time has its part of what the law asks for.
TEST_F(KeptSalary, GoesOnWithAHalfTimeOverTheEndOfAMonth)
{
    hasBeenThereFor(6);
    for (const int item : {kept, benefitsOfAPart})
        adds(item);
    isAbsent(him, "0110", {day(24), day(30)}, 17.5);
    runMonths(1);
    isAbsent(him, "0110", {day(31), JourDepuisDate(28, 2, 2026)}, 70);
    // Forty days from the 19th are at 90 %, up to 27 February.
    EXPECT_NEAR(paid(kept), 70 * wage * 0.9, 0.01);
    EXPECT_EQ(value(benefitsOfAPart), 0) << "they follow what he earns";
}

// They come off what the employer keeps, never off the hours that he works (article L1226-1): not
// either when that is less, or nothing any more, while earlier payslips kept more.
TEST_F(KeptSalary, HasNoLessThanTheAllowancesTypedForAHalfTime)
{
    hasBeenThereFor(2);
    for (const int item : {kept, benefitsOfAPart, netOfAPart})
        adds(item);
    isAbsent(him, "0120", {day(1), day(31)}, std::nullopt);
    runMonths(1);
    isAbsent(him, "0120", {JourDepuisDate(1, 2, 2026), JourDepuisDate(28, 2, 2026)}, 70);
    const double ofTheLaw = paid(kept);
    const double more = ofTheLaw + 50;
    typed(benefitsOfAPart, amount, more)(him);
    EXPECT_NEAR(paid(kept), more, 0.01);
    typed(benefitsOfAPart, amount, 10)(him);
    EXPECT_NEAR(paid(kept), ofTheLaw, 0.01);
    // With those of earlier months, whose salary was kept, no more than these days may have.
    typed(benefitsOfAPart, amount, 9000)(him);
    EXPECT_LT(paid(kept), 2000);
    typed(benefitsOfAPart, amount, more)(him);
    runMonths(1);
    // The sixty days of the law end on 1 March.
    isAbsent(him, "0120", {JourDepuisDate(2, 3, 2026), JourDepuisDate(31, 3, 2026)}, 77);
    EXPECT_EQ(paid(kept), 0);
    typed(benefitsOfAPart, amount, 400)(him);
    EXPECT_NEAR(paid(kept), 400, 0.01);
    typed(kept, amount, 100)(him);
    EXPECT_THAT(remarksOfAll().toStdString(), ::testing::HasSubstr("dépassent de 300,00"));
}

// The fund pays him more for the hours that he doesn't work than the law has anybody keep of them.
TEST_F(KeptSalary, IsNotAskedForAHalfTimeWhoseAllowancesAreHigher)
{
    const auto isAsked = ::testing::HasSubstr("D1226-1");
    hasBeenThereFor(2);
    isAbsent(him, "0120", {day(1), day(31)}, std::nullopt);
    calculateAll();
    EXPECT_THAT(remarksOfAll().toStdString(), isAsked);
    runMonths(1);
    isAbsent(him, "0120", {JourDepuisDate(1, 2, 2026), JourDepuisDate(28, 2, 2026)}, 70);
    calculateAll();
    EXPECT_THAT(remarksOfAll().toStdString(), ::testing::Not(isAsked));
}

// Thirty days after an accident, two thirds of the salary are less than its allowances. Nothing of
// that comes off what is due for the days before.
TEST_F(KeptSalary, OfDaysAtNinetyPercentIsDueWhateverFollowsThem)
{
    constexpr auto back = "0002", away = "0003";
    const auto february = [](int jour) { return JourDepuisDate(jour, 2, 2026); };
    for (const char* who : {back, away}) {
        isHiredByTheHour(who);
        hasBeenThereFor(2, who);
        isAbsent(who, "0120", {day(12), day(31)}, std::nullopt);
        enterPayslip(who, [](BulletinEnSaisie& b) {
            for (const int item : {kept, benefitsOfAPart, netOfAPart})
                EXPECT_TRUE(b.addRubrique(itemOf(item)));
        });
    }
    runMonths(1);
    isAbsent(back, "0120", {february(1), february(10)}, std::nullopt);
    isAbsent(away, "0120", {february(1), february(28)}, std::nullopt);
    const auto of = [&](const char* who) {
        calculateAll();
        select(who);
        return std::pair(value(kept), value(benefitsOfAPart));
    };
    const auto due = of(back);
    EXPECT_NEAR(due.first, 7 * 7 * wage * 0.9, 0.01);
    EXPECT_GT(due.first, due.second);
    // Who is away for all of the month's 140 hours loses the 151.67 of his contract.
    const auto his = of(away);
    EXPECT_NEAR(his.first, due.first * 151.67 / 140, 0.01);
    EXPECT_EQ(his.second, due.second);
    typed(kept, amount, his.first)(away);
    EXPECT_EQ(of(away), his);
    enterPayslip(away, [](BulletinEnSaisie& b) { b.enter(itemOf(kept), amount, {}); });
    runMonths(1);
    isAbsent(away, "0120", {JourDepuisDate(1, 3, 2026), JourDepuisDate(6, 3, 2026)}, std::nullopt);
    EXPECT_EQ(of(away), std::pair(0.0, 0.0));
    EXPECT_EQ(remarksOfAll(), "");

    // He had come back for the last week of February, for which nothing was kept.
    isAbsent(away, "0120", {february(23), february(28)}, -35);
    EXPECT_EQ(of(away), std::pair(0.0, 0.0));
}

// Back on the 21st, and said to be ill until the 23rd: what was paid for these days goes back, as
// if January had known it.
TEST_F(KeptSalary, GoesBackForDaysThatHeWorked)
{
    constexpr double threeDays = 21;
    for (const auto& items : {inPart, whole}) {
        const QString late = items == inPart ? "0011" : "0021",
                      known = late == "0011" ? "0012" : "0022";
        for (const QString& who : {late, known}) {
            isHiredByTheHour(who.toUtf8());
            hasBeenThereFor(6, who);
            enterPayslip(who, [&](BulletinEnSaisie& b) {
                for (const int item : items)
                    EXPECT_TRUE(b.addRubrique(itemOf(item)));
            });
        }
        isAbsent(late, "0110", {day(12), day(23)}, std::nullopt);
        isAbsent(known, "0110", {day(12), day(20)}, std::nullopt);
    }
    const auto pay = [&] {
        calculateAll();
        for (const QString who : {"0011", "0012", "0021", "0022"}) {
            select(who);
            std::vector<double>& his = sums[who];
            his.resize(7);
            int rank = 0;
            for (const int item : {kept, benefits, benefitsOfAPart, 8200, netOfAPart})
                his[rank++] += value(item);
            his[rank++] += cumul(Cumul::Brut);
            his[rank++] += cumul(Cumul::NetImposable);
        }
    };
    pay();
    runMonths(1);
    for (const QString who : {"0011", "0021"})
        isAbsent(who, "0110", {day(21), day(23)}, -threeDays);
    pay();
    for (const auto& [late, known] : {std::pair("0011", "0012"), {"0021", "0022"}}) {
        for (std::size_t rank = 0; rank < sums[late].size(); ++rank)
            EXPECT_NEAR(sums[late][rank], sums[known][rank], 0.03) << late << ' ' << rank;
    }
    EXPECT_GT(sums["0012"][0], 0);

    // Without the line, the remark tells its amount.
    enterPayslip("0011", [](BulletinEnSaisie& b) { b.removeRubrique(itemOf(kept)); });
    calculateAll();
    EXPECT_THAT(remarksOfAll().toStdString(), ::testing::HasSubstr("qu'il a travaillés"));
}

// The insurance says in February what January's stoppage was. The year has the same pay as if
// January had known it.
TEST_F(KeptSalary, FollowsAStoppageThatTurnsOutToBeAnother)
{
    constexpr const char *illness = "0110", *accident = "0120", *onTheWay = "0125",
                         *maternity = "0130";
    const struct {
        std::array<int, 3> items;
        const char* said;
        const char* fact;
    } cases[] = {{inPart, accident, illness},   {inPart, illness, accident},
                 {inPart, accident, maternity}, {inPart, accident, onTheWay},
                 {inPart, onTheWay, accident},  {whole, accident, illness},
                 {whole, illness, accident},    {whole, illness, maternity}};
    const Periode jours{day(10), day(25)}; // from a Saturday on
    const auto late = [](std::size_t rank) { return QString::number(100 + rank); };
    const auto known = [](std::size_t rank) { return QString::number(200 + rank); };
    for (std::size_t rank = 0; rank < std::size(cases); ++rank) {
        for (const QString& who : {late(rank), known(rank)})
            joins(who, cases[rank].items);
        stops(late(rank), cases[rank].said, jours);
        stops(known(rank), cases[rank].fact, jours);
    }
    pay();
    runMonths(1);
    for (std::size_t rank = 0; rank < std::size(cases); ++rank)
        stops(late(rank), cases[rank].fact, jours);
    pay();
    for (std::size_t rank = 0; rank < std::size(cases); ++rank)
        expectSame(late(rank), known(rank),
                   std::string(cases[rank].said) + " is " + cases[rank].fact +
                       (cases[rank].items == whole ? ", whole" : ""));
    EXPECT_EQ(remarksOfAll(), "");
}

// The law keeps nothing of an illness in his first year, and his company keeps all of a paternity,
// as if it stood alone: on the payslip that has both, and on the one after it.
TEST_F(KeptSalary, IsWholeForAPaternityWhateverElseItsPayslipHas)
{
    const Periode paternity{day(26), JourDepuisDate(18, 2, 2026)};
    for (const char* who : {"100", "101", "102"}) {
        joins(who, whole);
        edited([](SaisieSalarie& saisie) {
            saisie.fiche.FP_Societe_.DateAnciennete = day(1);
            saisie.fiche.FP_Conges_.AncienneteSociete = 0;
        })(who);
        enterPayslip(who, [](BulletinEnSaisie& b) { b.enter(itemOf(kept), amount, {}); });
        stops(who, "0140", paternity);
    }
    stops("101", "0110", {day(7), day(16)}, true);
    for (int month = 0; month < 2; ++month) {
        pay();
        EXPECT_EQ(remarksOfAll().toStdString(), "") << month;
        for (const int total : {0, 1, 3}) {
            EXPECT_GT(sums["100"][total], 0);
            EXPECT_NEAR(sums["101"][total], sums["100"][total], 0.03) << month << ", " << total;
        }
        runMonths(1);
    }
}

// Told once January is closed, or corrected once February is too, it has the pay that it would have
// had at once. February has fewer hours than January, which cost more.
TEST_F(KeptSalary, IsTheSameOverTheEndOfAMonthWheneverItIsLearnt)
{
    const auto february = [](int jour) { return JourDepuisDate(jour, 2, 2026); };
    const Periode fact{day(26), february(11)}, said{day(26), february(15)};
    const Periode beforeTheWeekend{day(26), february(13)};
    for (const auto& [items, first] : {std::pair(inPart, 100), {whole, 200}}) {
        const auto who = [=](int rank) { return QString::number(first + rank); };
        for (int rank = 0; rank < 5; ++rank)
            joins(who(rank), items);
        stops(who(3), "0110", beforeTheWeekend);
        stops(who(4), "0110", said);
        stops(who(0), "0110", fact);
        stops(who(2), "0110", said);
    }
    pay();
    runMonths(1);
    stops("101", "0110", fact);
    pay();
    runMonths(1);
    for (const QString who : {"102", "202"})
        stops(who, "0110", fact);
    for (const QString who : {"104", "204"})
        stops(who, "0110", beforeTheWeekend);
    pay();
    EXPECT_GT(sums["100"][0], 0);
    expectSame("104", "103", "without its last weekend");
    expectSame("204", "203", "without its last weekend, kept whole");
    expectSame("101", "100", "learnt late");
    expectSame("102", "100", "ended earlier");
    expectSame("202", "200", "ended earlier, kept whole");
}

// Each closed month may have counted it otherwise: the open one has what is due by now, less what
// they gave.
TEST_F(KeptSalary, IsTheSameHoweverOftenItsStoppageIsCorrected)
{
    struct Told {
        const char* nature;
        Periode jours;
    };
    const auto february = [](int jour) { return JourDepuisDate(jour, 2, 2026); };
    const DayNumber march = JourDepuisDate(10, 3, 2026);
    const std::vector<Told> lives[] = {
        {{"0110", {day(12), day(23)}}, {"0110", {day(14), day(23)}}},
        {{"0110", {day(12), day(23)}}, {"0110", {day(5), day(23)}}},
        {{"0110", {day(12), day(23)}}, {"0120", {day(12), day(30)}}},
        {{"0110", {day(10), february(9)}},
         {"0125", {day(10), february(4)}},
         {"0125", {day(13), february(4)}}},
        {{"0125", {day(14), day(26)}}, {"0110", {day(14), day(19)}}, {"0110", {day(8), day(19)}}},
        {{"0125", {day(5), day(9)}}, {"0110", {day(5), february(2)}}},
        // The allowances of an accident rise after four weeks.
        {{"0120", {day(28), march}}, {"0120", {day(28), march}}, {"0120", {day(27), march}}},
        // Its first days alone have more allowances than the law keeps of their salary.
        {{"0110", {day(23), february(1)}}, {"0110", {day(23), february(10)}}}};
    const auto late = [](int rank) { return QString::number(100 + 2 * rank); };
    const auto known = [](int rank) { return QString::number(101 + 2 * rank); };
    const int count = 2 * std::size(lives);
    for (int rank = 0; rank < count; ++rank) {
        for (const QString& who : {late(rank), known(rank)})
            joins(who, rank % 2 ? whole : inPart);
        const Told& fact = lives[rank / 2].back();
        stops(known(rank), fact.nature, fact.jours);
    }
    for (std::size_t month = 0; month < 4; ++month) {
        for (int rank = 0; rank < count; ++rank) {
            if (const auto& life = lives[rank / 2]; month < life.size())
                stops(late(rank), life[month].nature, life[month].jours);
        }
        pay();
        EXPECT_EQ(remarksOfAll(), "") << month;
        if (month < 3)
            runMonths(1);
    }
    for (int rank = 0; rank < count; ++rank)
        expectSame(late(rank), known(rank), "life " + std::to_string(rank / 2));
}

// His waiting days were over a week earlier than January's payslip knew.
TEST_F(KeptSalary, CountsFromACertificateThatCameAfterTheOthers)
{
    const Periode first{day(12), day(18)}, second{day(19), day(30)};
    for (const char* who : {"100", "101"}) {
        joins(who, inPart);
        stops(who, "0110", second);
    }
    stops("100", "0110", first, true);
    pay();
    runMonths(1);
    stops("101", "0110", first, true);
    pay();
    EXPECT_GT(sums["100"][0], 0);
    expectSame("101", "100", "the law's part");
    EXPECT_EQ(remarksOfAll(), "");
}

// Nobody sells while he is ill: what he lost is the same whether commissions are none of his pay, a
// part of it or all. A monthly bonus follows the salary alone.
TEST_F(KeptSalary, HasTheCommissionsOfTheYearBefore)
{
    constexpr int commissions = 190, bonus = 300;
    constexpr double pay = 2500;
    const struct {
        const char* who;
        double salary;
        int allowances;
    } people[] = {{"0101", pay, benefitsOfAPart}, {"0102", 2000, benefitsOfAPart},
                  {"0103", 0, benefitsOfAPart},   {"0201", pay, benefits},
                  {"0202", 2000, benefits},       {"0203", 0, benefits}};
    for (const auto& [who, salary, allowances] : people) {
        hired(day(1), 5, salary == 0 ? pay : salary)(who);
        if (salary == 0)
            edited([](SaisieSalarie& saisie) { saisie.changeTypeDeSalaire(TypeSalaire::Aucun); })(
                who);
        hasBeenThereFor(6, who);
        enterPayslip(who, [](BulletinEnSaisie& b) { b.addRubrique(itemOf(commissions)); });
        typed(commissions, amount, pay - salary)(who);
    }
    runMonths(1);
    for (const auto& [who, salary, allowances] : people) {
        isAbsent(who, "0110", {JourDepuisDate(2, 2, 2026), JourDepuisDate(20, 2, 2026)},
                 std::nullopt);
        enterPayslip(who, [=](BulletinEnSaisie& b) {
            for (const int item : {allowances, kept})
                EXPECT_TRUE(b.addRubrique(itemOf(item)));
        });
        typed(bonus, Element::Base, 100)(who);
    }
    calculateAll();
    std::map<int, double> lost, ofBonus;
    for (const auto& [who, salary, allowances] : people) {
        select(who);
        if (salary == pay) {
            lost[allowances] = value(kept);
            ofBonus[allowances] = value(bonus);
        }
        if (salary != 0) {
            EXPECT_NEAR(value(bonus), ofBonus[allowances], 0.02) << who;
        }
        EXPECT_GT(value(kept), 500) << who;
        EXPECT_NEAR(value(kept), lost[allowances], 0.5) << who;
    }
}

// Those of the month in which he was ill don't count, whenever that is learnt.
TEST_F(KeptSalary, HasTheCommissionsOfTheMonthsBeforeTheStoppage)
{
    constexpr auto known = "0011", late = "0012", wholeKnown = "0013", wholeLate = "0014";
    constexpr int commissions = 190;
    for (const QString who : {known, late, wholeKnown, wholeLate}) {
        joins(who, who == known || who == late ? inPart : whole);
        enterPayslip(who, [](BulletinEnSaisie& b) { b.addRubrique(itemOf(commissions)); });
    }
    const auto february = [](int jour) { return JourDepuisDate(jour, 2, 2026); };
    for (int month = 1; month <= 3; ++month) {
        for (const auto& [who, his] : sums)
            typed(commissions, amount, month == 1 ? 400 : 0)(who);
        for (const char* who : {known, wholeKnown}) {
            if (month == 2)
                stops(who, "0110", {february(2), february(25)});
        }
        for (const char* who : {late, wholeLate}) {
            if (month == 3)
                stops(who, "0110", {february(2), february(25)});
        }
        pay();
        if (month < 3)
            runMonths(1);
    }
    expectSame(late, known, "kept in part");
    expectSame(wholeLate, wholeKnown, "kept whole");
}

// Her leave is no incapacity: the illness that follows has its own week and its own sixty days.
TEST_F(KeptSalary, OfAnIllnessAfterABirthIsThatOfAnyOther)
{
    constexpr auto mother = "0011", ill = "0012";
    const auto on = [](int jour, int mois) { return JourDepuisDate(jour, mois, 2026); };
    for (const QString who : {mother, ill})
        joins(who, inPart);
    stops(mother, "0130", {on(5, 1), on(1, 3)});
    stops(mother, "0110", {on(2, 3), on(10, 4)}, true);
    stops(ill, "0110", {on(2, 3), on(10, 4)});
    runMonths(2);
    for (int month = 3; month <= 4; ++month) {
        calculateAll();
        std::map<QString, double> salary, allowances;
        for (const QString who : {mother, ill}) {
            select(who);
            salary[who] = value(kept);
            allowances[who] = value(benefitsOfAPart);
        }
        EXPECT_GT(salary[ill], 0);
        EXPECT_NEAR(salary[mother], salary[ill], 0.01) << month;
        EXPECT_NEAR(allowances[mother], allowances[ill], 0.01) << month;
        runMonths(1);
    }
}

// His bonuses raise the allowances almost up to two thirds of the salary. An hour of June, which
// has more of them than his contract, is worth less, and takes none of them from him.
TEST_F(KeptSalary, IsComparedWithTheAllowancesByTheSalaryOfAMonth)
{
    constexpr auto her = "0002";
    constexpr int bonus = 305;
    hired(day(1))(her);
    salaryIs(1925)(her);
    hasBeenThereFor(2, her);
    enterPayslip(her, [](BulletinEnSaisie& b) {
        for (const int item : inPart)
            EXPECT_TRUE(b.addRubrique(itemOf(item)));
    });
    for (int months = 0; months < 3; ++months) {
        typed(bonus, amount, 700)(her);
        runMonths(1);
    }
    stops(her, "0110", {JourDepuisDate(1, 4, 2026), JourDepuisDate(30, 6, 2026)});
    const auto received = [&] {
        calculateAll();
        select(her);
        return value(benefitsOfAPart);
    };
    runMonths(1);
    const double ofMay = received();
    runMonths(1);
    constexpr double daysOfMay = 31, daysOfJune = 6; // the sixty days of the law end then
    EXPECT_GT(ofMay, 0);
    EXPECT_NEAR(received(), ofMay * daysOfJune / daysOfMay, 0.01);
}

// The lines stay, and the clerk has nothing more to type; a 0 means that nothing is kept.
TEST_F(KeptSalary, GoesOnWithAStoppageOverTheEndOfAMonth)
{
    hasBeenThereFor(6);
    for (const int item : {kept, benefitsOfAPart, netOfAPart})
        adds(item);
    runMonths(1);
    EXPECT_EQ(paid(kept), 0) << "he is back";
    isAbsent(him, "0110", {JourDepuisDate(23, 2, 2026), JourDepuisDate(13, 3, 2026)}, std::nullopt);
    EXPECT_EQ(paid(kept), 0) << "the law has him wait a week";
    runMonths(1);
    EXPECT_NEAR(paid(kept), 10 * 7 * wage * 0.9, 0.01);
    EXPECT_GT(value(benefitsOfAPart), 0);
    EXPECT_EQ(remarksOfAll(), "");
    typed(kept, amount, 0)(him);
    EXPECT_EQ(paid(kept), 0);
    EXPECT_EQ(value(benefitsOfAPart), 0);
}

// Whoever has the lines a month late has by then what the others had, and so has whoever is typed
// the employer's part alone, as the remark asks.
TEST_F(KeptSalary, HasWhatItsFirstMonthForgot)
{
    const auto march = [](int jour) { return JourDepuisDate(jour, 3, 2026); };
    const auto remarkOnThePast = ::testing::HasSubstr("ses bulletins d'avant");
    constexpr auto known = "0011", forgotten = "0012", withoutAllowances = "0013";
    for (const QString who : {known, forgotten, withoutAllowances}) {
        joins(who, inPart);
        stops(who, "0110", {day(12), march(15)});
    }
    for (const QString who : {forgotten, withoutAllowances}) {
        enterPayslip(who, [](BulletinEnSaisie& b) {
            for (const int item : inPart)
                b.removeRubrique(itemOf(item));
        });
    }
    pay();
    runMonths(1);
    EXPECT_THAT(remarksOfAll().toStdString(), remarkOnThePast);
    enterPayslip(forgotten, [](BulletinEnSaisie& b) {
        for (const int item : inPart)
            EXPECT_TRUE(b.addRubrique(itemOf(item)));
    });
    pay();
    expectSame(forgotten, known, "by February");
    enterPayslip(withoutAllowances,
                 [](BulletinEnSaisie& b) { EXPECT_TRUE(b.addRubrique(itemOf(kept))); });
    typed(kept, amount, sums[known][0] - sums[known][2])(withoutAllowances);
    calculateAll();
    EXPECT_THAT(remarksOfAll().toStdString(), Not(remarkOnThePast));
    runMonths(1);
    pay();
    expectSame(forgotten, known, "by March");
    EXPECT_THAT(remarksOfAll().toStdString(), Not(remarkOnThePast));
}

// It brings its week, that the law asks for or not.
TEST_F(KeptSalary, StaysWholeForACertificateThatCameAfterTheOthers)
{
    constexpr auto known = "0011", late = "0012";
    for (const char* who : {known, late})
        joins(who, whole);
    stops(known, "0110", {day(12), day(30)});
    stops(late, "0110", {day(19), day(30)});
    pay();
    runMonths(1);
    stops(late, "0110", {day(12), day(18)}, true);
    pay();
    expectSame(late, known, "its first certificate comes last");
    EXPECT_EQ(remarksOfAll(), "");
}

// Nobody knows how much of it the company would have kept.
TEST_F(KeptSalary, NamesTheFirstDaysThatWereForgottenOnceItIsKeptWhole)
{
    constexpr auto forgotten = "0011";
    const auto remark = ::testing::HasSubstr("Rien n'a été gardé");
    joins(forgotten, whole);
    stops(forgotten, "0110", {day(12), JourDepuisDate(15, 3, 2026)});
    const auto changes = [=](bool adds) {
        enterPayslip(forgotten, [=](BulletinEnSaisie& b) {
            for (const int item : whole)
                adds ? void(b.addRubrique(itemOf(item))) : b.removeRubrique(itemOf(item));
        });
    };
    changes(false);
    runMonths(1);
    changes(true);
    calculateAll();
    EXPECT_THAT(remarksOfAll().toStdString(), remark);
    const double january = 0.9 * 2500 / 22 * 10;
    select(forgotten);
    typed(kept, amount, value(kept) + january)(forgotten);
    calculateAll();
    EXPECT_THAT(remarksOfAll().toStdString(), Not(remark));
    runMonths(1);
    calculateAll();
    EXPECT_THAT(remarksOfAll().toStdString(), Not(remark));
}

// The second month has all that the stoppage takes, as the first. With an older plan it is typed,
// and the remark asks for it.
TEST_F(KeptSalary, StaysWholeOverTheEndOfAMonthUnlessThePlanIsOlder)
{
    constexpr auto her = "0011";
    joins(her, whole);
    isAbsent(her, "0110", {day(19), JourDepuisDate(13, 2, 2026)}, std::nullopt);
    pay();
    runMonths(1);
    calculateAll();
    select(her);
    EXPECT_NEAR(value(kept), value(410) - value(415), 0.01);
    EXPECT_GT(value(kept), 0);
    EXPECT_EQ(remarksOfAll(), "");

    removes("MAINT_VENT");
    calculateAll();
    select(her);
    EXPECT_EQ(value(kept), 0);
    EXPECT_THAT(remarksOfAll().toStdString(), ::testing::HasSubstr("était payé le mois dernier"));
}

// The allowances of January's last days come with February's: the guarantee takes back the pay of
// both months.
TEST_F(KeptSalary, HasTheSameNetWhicheverMonthLearnsOfAMaternity)
{
    const Periode illness{day(5), day(24)}, maternity{day(25), day(136)};
    for (const char* who : {"0101", "0102"})
        joins(who, whole);
    stops("0101", "0110", illness);
    pay();
    runMonths(1);
    stops("0102", "0110", illness);
    for (const char* who : {"0101", "0102"})
        stops(who, "0130", maternity, true);
    pay();
    expectSame("0101", "0102", "learnt late");
}

// The lines of his first stoppage have stayed, and the next one may have another cause.
TEST_F(KeptSalary, IsWholeAtEachLaterStoppageWhateverItsCause)
{
    const std::tuple<const char*, const char*, const char*> people[] = {{"0011", "0110", "0110"},
                                                                        {"0012", "0110", "0120"},
                                                                        {"0013", "0120", "0110"},
                                                                        {"0014", "0110", "0125"},
                                                                        {"0015", "0110", "0140"}};
    for (const auto& [who, first, next] : people) {
        joins(who, whole);
        isAbsent(who, first, {day(12), day(23)}, std::nullopt);
    }
    runMonths(1);
    for (const auto& [who, first, next] : people)
        isAbsent(who, next, {JourDepuisDate(9, 2, 2026), JourDepuisDate(20, 2, 2026)},
                 std::nullopt);
    EXPECT_EQ(remarksOfAll(), "");
    for (const auto& [who, first, next] : people) {
        select(who);
        EXPECT_GT(value(410), 0) << who;
        EXPECT_NEAR(value(kept), value(410), 0.01) << who;
        EXPECT_GT(value(benefits), 0) << who;
    }
}

// Some hours of illness, or a half-time, were kept whole on the payslip that lacks the stoppage.
TEST_F(KeptSalary, IsWholeForAStoppageLearntLateWhateverElseItsMonthKept)
{
    const std::pair<Periode, double> others[] = {{{day(7), day(7)}, 3.5}, {{day(5), day(9)}, 17.5}};
    int numero = 100;
    for (const auto& [jours, heures] : others) {
        for (const QString& who : {QString::number(numero), QString::number(numero + 1)}) {
            joins(who, whole);
            isAbsent(who, "0110", jours, heures);
        }
        stops(QString::number(numero), "0110", {day(14), day(30)});
        numero += 10;
    }
    pay();
    runMonths(1);
    for (const char* late : {"101", "111"})
        stops(late, "0110", {day(14), day(30)});
    pay();
    EXPECT_EQ(remarksOfAll(), "");
    for (const char* known : {"100", "110"}) {
        EXPECT_GT(sums[known][0], 1000);
        EXPECT_NEAR(sums[QString::number(QString(known).toInt() + 1)][0], sums[known][0], 0.03);
    }
}

// Who goes home ill has worked that day: the law counts from the next one.
TEST_F(KeptSalary, CountsFromTheFirstWholeDay)
{
    for (const char* who : {"100", "101", "102"}) {
        joins(who, inPart);
        stops(who, "0110", {day(13), day(30)});
    }
    isAbsent("101", "0110", {day(12), day(12)}, 3.5);
    isAbsent("102", "0110", {day(5), day(9)}, 17.5);
    pay();
    EXPECT_GT(sums["100"][0], 500);
    for (const char* who : {"101", "102"}) {
        EXPECT_NEAR(sums[who][0], sums["100"][0], 0.03) << who;
        EXPECT_NEAR(sums[who][2], sums["100"][2], 0.03) << who;
    }
}

// He was on leave or ill all month, and more of it turns out to have been illness.
TEST_F(KeptSalary, OfDaysThatWereLeaveGivesAllThatThisTook)
{
    const DayNumber last = JourDepuisDate(27, 2, 2026);
    constexpr double gross = 30000, unknown = 0; // of the year before
    const std::tuple<const char*, DayNumber, DayNumber, double> people[] = {
        {"100", day(10), day(12), gross},
        {"101", day(17), day(19), gross},
        {"102", day(10), day(12), unknown},
        {"103", day(17), day(19), unknown}};
    ASSERT_TRUE(GHRCAL_VerifieCalendrier(true)); // which tells the days of a leave
    for (const auto& [who, leave, ill, yearBefore] : people) {
        joins(who, whole);
        edited([=](SaisieSalarie& saisie) {
            auto& conges = saisie.fiche.FP_Conges_;
            conges.ResteAPrendre = conges.AcquisPrecedent = 30;
            conges.CumulsBrutPrecedent = yearBefore;
        })(who);
        isAbsent(who, "0200", {day(2), leave}, std::nullopt);
        stops(who, "0110", {ill, last});
    }
    pay();
    runMonths(1);
    for (const char* who : {"101", "103"})
        stops(who, "0110", {day(12), last});
    pay();
    expectSame("101", "100", "its first days were leave");
    expectSame("103", "102", "the same without a gross pay of the year before");
}

// Allowances are due for days on which he loses nothing, and these don't tell what is kept. The
// 31st of January is a Saturday.
TEST_F(KeptSalary, CountsTheDaysOfRestThatAPayslipHasAlone)
{
    const Periode overTheEnd{day(31), JourDepuisDate(13, 2, 2026)};
    for (const auto& [items, first] : {std::pair(inPart, 100), {whole, 200}}) {
        const auto who = [=](int rank) { return QString::number(first + rank); };
        for (int rank = 0; rank < 6; ++rank)
            joins(who(rank), items);
        isAbsent(who(4), "0120", {day(14), day(18)}, std::nullopt);
        isAbsent(who(5), "0120", {day(14), day(16)}, std::nullopt);
        isAbsent(who(0), "0110", {day(12), day(25)}, std::nullopt);
        isAbsent(who(1), "0110", {day(12), day(23)}, std::nullopt);
        isAbsent(who(2), "0120", overTheEnd, std::nullopt);
    }
    pay();
    runMonths(1);
    for (const QString first : {"10", "20"}) {
        isAbsent(first + "1", "0110", {day(24), day(25)}, std::nullopt);
        isAbsent(first + "3", "0120", overTheEnd, std::nullopt);
        isAbsent(first + "5", "0120", {day(17), day(18)}, std::nullopt);
    }
    pay();
    for (const std::string first : {"10", "20"}) {
        const QString who = QString::fromStdString(first);
        EXPECT_GT(sums[who + "0"][0], 0);
        EXPECT_GT(sums[who + "2"][0], 0);
        expectSame(who + "1", who + "0", first + ": a weekend learnt late");
        expectSame(who + "3", who + "2", first + ": a weekend that the month cuts off");
        expectSame(who + "5", who + "4", first + ": a weekend after three days");
    }
}

// Of ten days the law keeps the last three, which end with a weekend. Their allowances are more
// than 90 % of the one that he would have worked, also when the month ends between them.
TEST_F(KeptSalary, IsComparedWithTheAllowancesOfTheWholeStoppage)
{
    const auto february = [](int jour) { return JourDepuisDate(jour, 2, 2026); };
    const Periode withinTheMonth{day(16), day(25)}, overItsEnd{day(23), february(1)};
    const struct {
        const char *late, *known, *nature;
        DayNumber debut, fin, prolonged;
    } prolongations[] = {{"110", "111", "0120", day(30), day(31), february(3)},
                         {"120", "121", "0110", day(24), day(31), february(13)},
                         {"130", "131", "0110", day(20), day(30), february(6)},
                         {"140", "141", "0120", day(16), day(18), day(20)}};
    joins("100", inPart);
    joins("101", inPart);
    stops("100", "0110", withinTheMonth);
    stops("101", "0110", overItsEnd);
    for (const auto& [late, known, nature, debut, fin, prolonged] : prolongations) {
        joins(late, inPart);
        joins(known, inPart);
        stops(late, nature, {debut, fin});
        stops(known, nature, {debut, prolonged});
    }
    pay();
    EXPECT_EQ(remarksOfAll().toStdString(), "");
    runMonths(1);
    for (const auto& [late, known, nature, debut, fin, prolonged] : prolongations)
        stops(late, nature, {addDays(fin, 1), prolonged}, true);
    pay();
    EXPECT_EQ(remarksOfAll().toStdString(), "");
    for (const auto& each : prolongations) {
        EXPECT_GT(sums[each.known][0], 0);
        expectSame(each.late, each.known, each.known);
    }
    for (const char* who : {"100", "101"}) {
        for (const int total : {0, 2, 4})
            EXPECT_EQ(sums[who][total], 0) << who << ", total " << total;
    }
}

// A school that is closed for four weeks: its salaries are the same all year, and an illness takes
// nothing of them then. The allowances of all its days are more than 90 % of the one that it
// worked.
TEST_F(KeptSalary, IsNotDueForWeeksWithoutHoursAlone)
{
    constexpr int term = 41, closed = 42;
    const auto create = [](int number, double hours) {
        F_PARFOR_GHR_PSEM week;
        PARFOR_PrepareCleGHRPSEM(week, number);
        for (const JourSemaine day : {Lundi, Mardi, Mercredi, Jeudi, Vendredi})
            week.GS_.P_.Jours_[day].HTrav = hours;
        const auto weeks = openFile<F_PARFOR_GHR_PSEM>();
        *weeks = week;
        ASSERT_TRUE(written(SCREER(weeks)) && accordePlanningDuModele(week, true));
    };
    create(term, 7);
    create(closed, 0);
    const auto isAtSchool = [](ContexteEvaluation& contexte) {
        const PlanningAnnuel his{.type = TypeCalendrier::PlanningSalarie,
                                 .modeleHebdomadaire = term,
                                 .code = codeDuPlanning(term),
                                 .salarie = contexte.salarie->SA_No_Salarie};
        const auto calendriers = openFile<F_GHRCAL>();
        CalendrierAnnuel semaines = GHR_ConstruitCalendrierAnnuel(calendriers, his);
        for (SemaineCalendrier& semaine : semaines) {
            semaine.saisie = contient({day(12), JourDepuisDate(8, 2, 2026)}, semaine.debut);
            semaine.modele = semaine.saisie ? closed : term;
        }
        return GHR_EnregistreCalendrier(calendriers, his, semaines);
    };
    const struct {
        const char* who;
        Periode ill;
        bool isDue;
    } illnesses[] = {{"100", {day(5), day(31)}, false},
                     {"101", {day(2), day(31)}, false},
                     {"102", {day(2), JourDepuisDate(31, 3, 2026)}, true}};
    for (const auto& [who, ill, isDue] : illnesses) {
        joins(who, inPart);
        edited([](SaisieSalarie& s) { s.fiche.FP_GHR_CodePAM = codeDuPlanning(term); })(who);
        onTime(who, isAtSchool);
        stops(who, "0110", ill);
    }
    pay();
    for (const auto& [who, ill, isDue] : illnesses) {
        for (const int total : {0, 2, 4})
            EXPECT_EQ(sums[who][total] != 0, isDue) << who << ", total " << total;
    }
}

// Nothing is kept of its first week, which has the former one.
TEST_F(KeptSalary, IsThatOfItsDaysInAMonthOfTwoSalaries)
{
    const std::pair<const char*, int> raises[] = {{"100", 15}, {"110", 22}};
    const auto late = [](const QString& known) { return QString::number(known.toInt() + 1); };
    for (const auto& [known, from] : raises) {
        for (const QString& who : {QString(known), late(known)}) {
            joins(who, inPart);
            edited([=](SaisieSalarie& saisie) {
                saisie.fiche.FP_Affectation_.DateEntree = day(from);
                saisie.valeurs.salaire.SalaireBase = Operand::ofValue(2900, Operand::Entered);
            })(who);
        }
        stops(known, "0110", {day(9), day(30)});
    }
    pay();
    runMonths(1);
    for (const auto& raise : raises)
        stops(late(raise.first), "0110", {day(9), day(30)});
    pay();
    for (const auto& raise : raises) {
        EXPECT_GT(sums[raise.first][0], 0);
        expectSame(late(raise.first), raise.first, raise.first);
    }
}

// Their allowances pay more than the law has kept, once all their days are known: what the employer
// added goes back, and the allowances that he has advanced stay.
TEST_F(KeptSalary, OfAFewDaysGoesBackOnceTheirAllowancesPayMore)
{
    const auto february = [](int jour) { return JourDepuisDate(jour, 2, 2026); };
    const struct {
        const char *late, *known, *nature;
        DayNumber debut, told, fin;
    } stoppages[] = {{"100", "101", "0110", day(23), day(30), february(1)},
                     {"110", "111", "0120", day(30), february(4), february(1)}};
    for (const auto& [late, known, nature, debut, told, fin] : stoppages) {
        joins(late, inPart);
        joins(known, inPart);
        stops(late, nature, {debut, told});
        stops(known, nature, {debut, fin});
    }
    pay();
    std::map<QString, double> advanced;
    for (const auto& each : stoppages)
        advanced[each.late] = sums[each.late][2];
    runMonths(1);
    for (const auto& [late, known, nature, debut, told, fin] : stoppages) {
        if (told < fin)
            stops(late, nature, {addDays(told, 1), fin}, true);
        else
            stops(late, nature, {debut, fin});
    }
    for (int month = 2; month <= 3; ++month) {
        pay();
        EXPECT_EQ(remarksOfAll().toStdString(), "");
        runMonths(1);
    }
    for (const auto& each : stoppages) {
        EXPECT_GT(advanced[each.late], 0);
        EXPECT_EQ(sums[each.known][0], 0);
        EXPECT_NEAR(sums[each.late][0], advanced[each.late], 0.01) << each.late;
        EXPECT_NEAR(sums[each.late][2], advanced[each.late], 0.01) << each.late;
        for (const int total : {6, 7})
            EXPECT_NEAR(sums[each.late][total], sums[each.known][total], 0.03) << each.late;
    }
}

// The law keeps nothing after a birth, and all that it keeps of the illness before it, also on the
// payslip that has both.
TEST_F(KeptSalary, IsThatOfTheIllnessAloneWhenAMaternityFollowsIt)
{
    const Periode illness{day(12), JourDepuisDate(3, 2, 2026)};
    for (const char* who : {"100", "101"}) {
        joins(who, inPart);
        isAbsent(who, "0110", illness, std::nullopt);
    }
    isAbsent("100", "0130", {JourDepuisDate(4, 2, 2026), JourDepuisDate(26, 5, 2026)},
             std::nullopt);
    pay();
    runMonths(1);
    pay();
    for (const int total : {0, 2, 4}) {
        EXPECT_GT(sums["101"][total], 0);
        EXPECT_NEAR(sums["100"][total], sums["101"][total], 0.01) << total;
    }
}

// The allowances count it, so what the law keeps does too.
TEST_F(KeptSalary, IsAsMuchWithAMonthlyBonusAsWithoutAny)
{
    constexpr int bonus = 300;
    const std::pair<const char*, double> people[] = {{"0011", 2100}, {"0012", 1400}};
    double gross = 0;
    for (const auto& [who, salary] : people) {
        hired(day(1), 5, salary)(who);
        hasBeenThereFor(6, who);
        typed(bonus, Element::Base, 2100 - salary)(who);
    }
    runMonths(1);
    for (const auto& [who, salary] : people) {
        enterPayslip(who, [](BulletinEnSaisie& b) {
            for (const int item : inPart)
                EXPECT_TRUE(b.addRubrique(itemOf(item)));
        });
        isAbsent(who, "0120", {JourDepuisDate(9, 2, 2026), JourDepuisDate(20, 2, 2026)},
                 std::nullopt);
    }
    calculateAll();
    for (const auto& [who, salary] : people) {
        select(who);
        EXPECT_GT(value(kept), 0) << who;
        EXPECT_GT(value(benefitsOfAPart), 0) << who;
        gross = gross == 0 ? cumul(Cumul::Brut) : gross;
        EXPECT_NEAR(cumul(Cumul::Brut), gross, 0.05) << who;
    }
}

// The first plans to propose a salary knew the whole one alone: the allowances that go with a part
// of it came with a typed one.
TEST_F(KeptSalary, HasNoAllowancesOfAPartWhereAnOlderPlanProposesAll)
{
    hasBeenThereFor(6);
    for (const int item : inPart)
        adds(item);
    enterPayslip(him, [](BulletinEnSaisie& b) {
        b.enter(itemOf(kept), amount, Operand::ofCode(u"MAINT_PERD", Operand::Entered));
    });
    removes("MAINT_DU");
    EXPECT_EQ(paid(kept), hoursLost * wage);
    EXPECT_EQ(value(benefitsOfAPart), 0);
}

// Whoever types what the law asks for isn't asked for more once its days are over.
TEST_F(KeptSalary, EndsWithTheDaysOfTheLawThoughItIsTyped)
{
    constexpr auto her = "0011";
    hired(day(1))(her);
    hasBeenThereFor(1, her);
    enterPayslip(her, [](BulletinEnSaisie& b) { EXPECT_TRUE(b.addRubrique(itemOf(kept))); });
    isAbsent(her, "0110", {day(5), JourDepuisDate(30, 4, 2026)}, std::nullopt);
    const auto types = [&](double salary, int days) {
        typed(kept, amount, salary)(her);
        typed(daysKept, days)(her);
    };
    types(500, 20);
    runMonths(1);
    types(500, 28);
    runMonths(1);
    types(100, 12);
    runMonths(1);
    EXPECT_FALSE(remarksOfAll().contains("Maintien de salaire"));
}

// The payslip is calculated twice, to hold its net.
TEST_F(KeptSalary, SaysOnceWhatItsPayslipCannotWithhold)
{
    constexpr int net = 8200, garnishment = 8560;
    for (const int item : {kept, net})
        adds(item);
    typed(benefits, amount, 300)(him);
    typed(garnishment, amount, 5000)(him);
    select(him);
    QStringList printed;
    lot.imprime = [&](const QString& line) {
        printed << line;
        return true;
    };
    EXPECT_EQ(calculate().anomalies.size(), 1);
    EXPECT_GT(value(net), 0);
    EXPECT_EQ(printed.filter("retient ce mois").size(), 1) << printed.join('\n').toStdString();
}

// The days of the law are counted over twelve months, whoever paid them.
TEST_F(KeptSalary, AsksForAStoppageThatAnotherProgramPaid)
{
    hasBeenThereFor(3);
    adds(kept);
    select(him);
    const DayNumber paidOn = JourDepuisDate(30, 11, 2025);
    const auto payslips = openFile<F_HAFF>();
    const auto lines = openFile<F_HBNS>();
    PrepareCleHistoAffectation(*payslips, fiche().SA_No_Salarie, paidOn, 0);
    PrepareCleHistoRubrique(*lines, fiche().SA_No_Salarie, kept, paidOn, 0);
    lines->HB_Montant = 800;
    ASSERT_TRUE(written(SCREER(payslips)) && written(SCREER(lines)));
    const auto asks = [&] { return remarksOfAll().contains("bulletin repris du 30/11/2025"); };
    EXPECT_TRUE(asks());
    stops(him, "0110", {JourDepuisDate(3, 11, 2025), JourDepuisDate(28, 11, 2025)});
    EXPECT_FALSE(asks());
}

// What February gives back of January is no pay of its own: his next certificates, the allowances
// of that stoppage and the indemnity of a dismissal are those of who was never away.
TEST_F(KeptSalary, LeavesThePayOfTheMonthThatSettlesItAsItIs)
{
    constexpr int realBenefits = 223;
    constexpr double salary = 2500; // as hired() has it
    constexpr auto never = "0010", anotherKind = "0011", wasThere = "0012", lessBenefits = "0013";
    const auto march = [](int jour) { return JourDepuisDate(jour, 3, 2026); };
    for (const char* who : {never, anotherKind, wasThere, lessBenefits})
        joins(who, whole);
    stops(anotherKind, "0120", {day(12), day(25)});
    stops(lessBenefits, "0110", {day(12), day(25)});
    isAbsent(wasThere, "0100", {day(12), day(16)}, std::nullopt);
    runMonths(1);
    stops(anotherKind, "0110", {day(12), day(25)});
    isAbsent(wasThere, "0100", {day(12), day(16)}, -35);
    typed(realBenefits, 100)(lessBenefits);
    runMonths(1);
    std::map<QString, double> due;
    for (const char* who : {never, anotherKind, wasThere, lessBenefits}) {
        SCOPED_TRACE(who);
        select(who);
        DossierSalarie dossier(*files().file<F_SAL>());
        AttestationMaladie maladie(dossier);
        maladie.corrige({.dernierJour = march(8)});
        maladie.proposePeriodes();
        maladie.compute(true);
        EXPECT_EQ(maladie.image.FM_.AM_.back().MontantSoumis, salary);
        EXPECT_EQ(maladie.image.FM_.AM_.back().SalBrutRetabli, salary);
        AttestationAccident accident(dossier);
        accident.corrige({.dernierJour = march(8)});
        accident.proposeReference();
        accident.compute(true);
        EXPECT_EQ(accident.paie(), salary);
        EXPECT_EQ(accident.image.AAT_.AAT_TabPerRefNAcc_[0].MtBrut, 0);
        ContexteEvaluation contexte(owner());
        due[who] =
            indemnitesJournalieres(contexte, CauseDArret::Maladie, march(9), {march(12), march(22)})
                .value_or(0);
        EXPECT_EQ(due[who], due[never]);
    }
    runMonths(2); // the last three months begin with February
    for (const auto& [who, benefits] : due)
        leavesOn(JourDepuisDate(31, 5, 2026), "LIC")(who);
    calculateAll();
    for (const auto& [who, benefits] : due) {
        select(who);
        ContexteEvaluation contexte(owner());
        EXPECT_NEAR(indemniteDeLaLoi(contexte).montant, salary * 77 / 48, 0.01)
            << who.toStdString();
    }
}

// A company may have given the items numbers of its own.
TEST_F(KeptSalary, IsProposedOnTheItemsThatThePlanSumsAsSuch)
{
    constexpr int own = 425;
    F_RUB copy = itemOf(kept);
    copy.RU_Rubrique = own;
    const auto items = openFile<F_RUB>();
    *items = copy;
    ASSERT_TRUE(written(SCREER(items)));
    DonneesDePaie plan;
    const auto sums = openFile<F_CST_RUBRIQUE>();
    *sums = plan.rubriquesSommees("ABS_MAINTI").at(0);
    ASSERT_TRUE(found(SCHERCHER(sums, 1)));
    sums->CRB_CodeRubrique = own;
    ASSERT_TRUE(written(SMODIFIER(sums)));
    adds(own);
    EXPECT_EQ(paid(own), hoursLost * wage);
}

} // namespace
} // namespace ravo::test

// Whose salary is kept while he is ill has the same, and the same allowances, whether his month
// knew how long that lasted, what it was and when he left, or a later one learns it. Stoppages are
// drawn from a seed; no model says what they are due. By hand:
//     RAVO_SEED=7 test_law       draws others
//     RAVO_LIVES=100 test_law    draws so many
//     RAVO_SHIFTS=7003 test_law  takes the one of that number, as a difference prints it
#include "law/dice.h"
#include "law/told_shifts.h"
#include "law/workbooks.h"

#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/payroll/calculation/daily_allowances.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/law_figures.h"
#include "core/payroll/documents/certified_stoppage.h"
#include "core/payroll/events/company_calendar.h"
#include "core/runtime/calendar.h"
#include "core/runtime/time_units.h"
#include "support/payroll/told_lives.h"

#include <algorithm>
#include <gtest/gtest.h>

namespace ravo::law {
namespace {

using test::Geste;
using test::Recit;

constexpr int months = 6;
// Items of the standard plan. The days of untaken leave are rounded, and what keeps his net pay at
// its usual amount follows the rates of its payslip.
constexpr int untakenLeave = 520, netOfAllowances = 900, contributions = 1000;
constexpr std::array inPart{420, 435, 8210}, whole{420, 430, 8200};

DayNumber firstDayOf(int month)
{
    return JourDepuisDate(1, month, 2026);
}

int monthOf(DayNumber day)
{
    return DateDepuisJour(day).mois;
}

struct Stoppage {
    const char* nature = nullptr;
    Periode days = {};
};

struct Story {
    int seed = 0;
    double salary = 0;
    bool isWhole = false;
    bool isClocked = false;     // the days that he works, each month in time
    std::vector<Stoppage> told; // the last one is the truth, and each is told a month after another
    DayNumber left = 0;         // which is learnt a month later
    Periode halfTime = {};      // after his stoppage, which was said to go on
    Stoppage next = {};         // another one, soon after it
    DayNumber nextEnd = 0;      // its last day as its own month knew it
    bool goesOn = false;        // with no day of work between, and the first is learnt last
    const Post* post = nullptr; // by whose shifts he works
    int raised = 0;             // the month of a raise by a tenth, told in time

    const Stoppage& fact() const { return told.back(); }
    int firstTold() const { return monthOf(told.front().days.debut); }
};

Story drawn(int seed)
{
    Dice dice(seed);
    Story story{.seed = seed, .salary = 100.0 * dice.between(19, 38)};
    story.isWhole = dice.percent(35);
    story.isClocked = dice.percent(50);
    const char* nature = dice.oneOf({"0110", "0110", "0120", "0125"});
    const DayNumber first = addDays(firstDayOf(2), dice.between(0, 55));
    const auto lasts = [&] {
        return addDays(first, dice.oneOf({4, 9, 13, 18, 25, 32, 40}) + dice.between(-2, 2));
    };
    story.told = {{nature, {first, lasts()}}};
    if (dice.percent(75))
        story.told.insert(story.told.begin(), {nature, {first, lasts()}});
    if (story.told.size() > 1 && dice.percent(25))
        story.told.insert(story.told.begin(), {nature, {first, lasts()}});
    if (story.told.size() == 1 || dice.percent(20)) {
        story.left = addDays(first, dice.between(1, daysBetween(first, story.fact().days.fin)));
    }
    const DayNumber end = story.fact().days.fin;
    if (!story.isClocked && story.left == 0 && story.told.size() == 2 && dice.percent(40)) {
        story.halfTime = {addDays(end, 1), addDays(end, dice.between(5, 20))};
        story.told.front().days.fin = story.halfTime.fin;
    }
    if (story.left == 0 && !story.isClocked && dice.percent(40))
        story.raised = story.firstTold() + 1;
    return story;
}

// Two that one payslip has when both are learnt late.
Story drawnPair(int seed)
{
    Dice dice(seed);
    Story story{.seed = seed, .salary = 100.0 * dice.between(19, 38)};
    story.isWhole = dice.percent(20);
    const auto from = [&](DayNumber first) {
        return Stoppage{dice.oneOf({"0110", "0120", "0125", "0130"}),
                        {first, addDays(first, dice.oneOf({2, 3, 7, 8, 9, 10, 16}))}};
    };
    story.told = {from(addDays(firstDayOf(2), dice.between(0, 40)))};
    story.next = from(addDays(story.fact().days.fin, dice.between(3, 9)));
    if (dice.percent(40)) {
        story.nextEnd = story.next.days.fin;
        story.next.days.fin = addDays(story.nextEnd, dice.between(3, 30));
    } else if (dice.percent(40)) {
        const int apart = daysBetween(story.fact().days.fin, story.next.days.debut) - 1;
        story.next.days = {addDays(story.next.days.debut, -apart),
                           addDays(story.next.days.fin, -apart)};
        story.goesOn = true;
    }
    return story;
}

// Nights and Sundays, whose premiums his allowances count. One of these may be longer than the law
// keeps his salary.
Story drawnInShifts(int seed)
{
    Dice dice(seed);
    const Post& post = posts[dice.oneOf({3, 4, 5, 6, 8, 11, 12})];
    Story story{
        .seed = seed, .salary = std::ceil(post.hours * dice.between(13, 24)), .post = &post};
    story.isWhole = dice.percent(20);
    const char* nature = dice.oneOf({"0110", "0120", "0120", "0125"});
    const DayNumber first = addDays(firstDayOf(2), dice.between(0, 45));
    const auto until = [&] {
        return addDays(first, dice.oneOf({5, 10, 18, 32, 45, 62, 75, 95}) + dice.between(-2, 2));
    };
    story.told = {{nature, {first, until()}}};
    if (dice.percent(60))
        story.told.insert(
            story.told.begin(),
            {dice.percent(75) ? nature : dice.oneOf({"0110", "0120"}), {first, until()}});
    return story;
}

QString textOf(const Story& story)
{
    QStringList told;
    for (const Stoppage& each : story.told)
        told << QString("%1 %2-%3")
                    .arg(each.nature, FormateDate(each.days.debut), FormateDate(each.days.fin));
    if (story.next.nature)
        told << QString("and %1 %2-%3, told until %4")
                    .arg(story.next.nature, FormateDate(story.next.days.debut),
                         FormateDate(story.next.days.fin), FormateDate(story.nextEnd));
    return QString("%1: %2, kept %3%4, %5%6")
        .arg(story.seed)
        .arg(story.salary)
        .arg(story.isWhole ? "whole" : "in part",
             (story.post        ? QString(", ") + story.post->name
              : story.isClocked ? QString(", clocked")
                                : QString()) +
                 (story.raised != 0 ? ", raised" : ""),
             told.join(", then "),
             (story.halfTime.debut == 0 ? QString()
                                        : ", half-time until " + FormateDate(story.halfTime.fin)) +
                 (story.left == 0 ? QString() : ", left " + FormateDate(story.left)));
}

Geste hired(const Story& story)
{
    return [=](const QString& who) {
        test::hired(JourDepuisDate(1, 3, 2020), 5, story.salary)(who);
        test::edited([=](SaisieSalarie& saisie) {
            saisie.fiche.FP_Societe_.DateAnciennete = JourDepuisDate(1, 3, 2020);
            saisie.fiche.FP_Conges_.AncienneteSociete = 70;
            if (!story.post)
                return;
            saisie.fiche.FP_GHR_CodePAM =
                codeDuPlanning(firstPlanning + int(story.post - posts.data()));
            saisie.valeurs.salaire.HoraireBase =
                Operand::ofValue(story.post->hours, Operand::Entered);
        })(who);
        test::enterPayslip(who, [&](BulletinEnSaisie& payslip) {
            for (const int item : story.isWhole ? whole : inPart)
                EXPECT_TRUE(payslip.addRubrique(test::itemOf(item)));
        });
    };
}

using Reports = std::map<QString, QStringList>;

// In a workbook, as payroll is told.
Geste stops(const Stoppage& stoppage, Reports& reports)
{
    return [=, &reports](const QString& who) {
        Workbooks workbooks(Told::ByHand);
        workbooks.import("AT", QString("Matricule;Nature;Du;Au\n%1;%2;%3;%4\n")
                                   .arg(who, stoppage.nature, FormateDate(stoppage.days.debut),
                                        FormateDate(stoppage.days.fin)));
        const QStringList reported = workbooks.reportedOf(who);
        if (!reported.isEmpty())
            reports[who] << reported;
    };
}

bool isWorked(DayNumber day)
{
    static const std::vector<DayNumber> holidays = joursFeries(2026);
    const int weekday = JourDeLaSemaine(day);
    return weekday != Samedi && weekday != Dimanche && std::ranges::count(holidays, day) == 0;
}

// His doctor lets him come for half of each day.
Geste worksHalfTime(const Story& story)
{
    constexpr double hours = 3.5;
    double lost = 0;
    for (DayNumber day = story.halfTime.debut; day <= story.halfTime.fin; day = addDays(day, 1))
        lost += isWorked(day) ? hours : 0;
    return
        [=](const QString& who) { test::isAbsent(who, story.fact().nature, story.halfTime, lost); };
}

Geste clocksIn(const Story& story, int month)
{
    constexpr int start = 9 * 60, end = 16 * 60;
    std::vector<test::ClockedLine> lines;
    for (DayNumber day = firstDayOf(month); day < firstDayOf(month + 1); day = addDays(day, 1)) {
        if (isWorked(day) && (story.left == 0 || day <= story.left) &&
            !contient(story.fact().days, day))
            lines.push_back({day, start, end});
    }
    return test::clocked(lines);
}

enum class Learnt { InTime, Late };

Recit tell(const Story& story, Learnt learnt, Reports& reports)
{
    Recit recit{{1, hired(story)}};
    const int month = story.firstTold();
    const auto isTold = [&](const Stoppage& stoppage, int told) {
        recit.push_back({told, stops(stoppage, reports)});
    };
    const bool isLate = learnt == Learnt::Late;
    if (story.raised != 0)
        recit.push_back({story.raised, test::edited([=](SaisieSalarie& saisie) {
                             saisie.valeurs.salaire.SalaireBase =
                                 Operand::ofValue(1.1 * story.salary, Operand::Entered);
                         })});
    if (story.left != 0) {
        const int last = monthOf(story.left) + isLate;
        recit.push_back({last, test::leavesOn(story.left)});
        if (isLate) {
            recit.push_back({last, test::furtherPayslip(true)});
            recit.push_back({last + 1, test::furtherPayslip(false)});
        }
    }
    if (isLate) {
        for (std::size_t rank = 0; rank < story.told.size(); ++rank)
            isTold(story.told[rank], month + int(rank));
    } else {
        isTold(story.fact(), month);
    }
    if (story.next.nature) {
        const int last = monthOf(story.next.days.debut);
        if (isLate && story.nextEnd != 0)
            isTold({story.next.nature, {story.next.days.debut, story.nextEnd}}, last);
        else if (isLate)
            recit.back().mois = (story.goesOn ? monthOf(story.next.days.fin) : last) + 1;
        isTold(story.next, isLate && !story.goesOn ? last + 1 : last);
    }
    if (story.halfTime.debut != 0)
        recit.push_back({isLate ? month + 1 : month, worksHalfTime(story)});
    for (int each = 1; story.isClocked && each < months; ++each) {
        if (story.left == 0 || each <= monthOf(story.left))
            recit.push_back({each, clocksIn(story, each)});
    }
    return recit;
}

struct Paid {
    std::map<int, double> items;
    QStringList lines; // month by month
    double gross = 0;
    double certified = 0;        // the allowances that his certificate has the employer receive
    Periode received = {};       // by it
    double takenFromHisWork = 0; // by allowances beyond what a payslip kept
    double leave = 0;            // days earned
    double minimumWages = 0;     // that the general reduction compares with his gross pay
    double ceiling = 0;          // of his contributions
    QStringList remarks;
    QStringList reported; // of the lines of his workbooks
};

double amountOf(const Paid& paid, int item)
{
    const auto line = paid.items.find(item);
    return line == paid.items.end() ? 0 : line->second;
}

QString difference(const Story& story, const Paid& known, const Paid& late)
{
    constexpr double cents = 0.1;
    QStringList found;
    const auto compare = [&](const QString& what, double his, double due) {
        if (std::abs(his - due) > cents)
            found << QString("%1 is %2 for %3").arg(what).arg(his).arg(due);
    };
    for (const int item : story.isWhole ? whole : inPart)
        compare(QString::number(item), amountOf(late, item), amountOf(known, item));
    compare("gross pay", late.gross, known.gross);
    compare("ceiling", late.ceiling, known.ceiling);
    if (story.left == 0) {
        compare("leave", late.leave, known.leave);
        compare("minimum wages", late.minimumWages, known.minimumWages);
    }
    return found.join(", ");
}

// By the days that the certificate of his last stoppage names.
void certify(const QString& who, Paid& paid)
{
    const auto salaries = openFile<F_SAL>();
    ASSERT_TRUE(found(ChercheSalarie(salaries, who)));
    DossierSalarie dossier(*salaries);
    const std::optional<ArretConnu> stoppage = dernierArret(dossier);
    if (!stoppage || !avanceLesIndemnites(dossier, stoppage->jours))
        return;
    paid.received = joursAvances(dossier, stoppage->jours);
    ContexteEvaluation contexte(dossier);
    const CauseDArret cause = causeDeLArret(*contexte.donnees, stoppage->motif);
    const DayNumber first = stoppage->jours.debut;
    const int wait = cause == CauseDArret::Maladie ? Loi::joursDeCarence : 0;
    paid.certified = indemnitesJournalieres(
                         contexte, cause, first,
                         {std::max(paid.received.debut, addDays(first, wait)), paid.received.fin})
                         .value_or(0);
}

// Each story as it was known in time, and then as it was learnt.
std::vector<Paid> pay(const std::vector<Story>& stories)
{
    test::ToldLives company;
    const Transaction undone; // nothing has to outlive this company
    if (stories.front().post) {
        countPremiums();
        createPlannings();
    }
    std::vector<Recit> tellings;
    Reports reports;
    for (const Story& story : stories) {
        for (const Learnt learnt : {Learnt::InTime, Learnt::Late})
            tellings.push_back(tell(story, learnt, reports));
    }
    std::vector<test::Employe> people;
    for (const Recit& telling : tellings)
        people.push_back({QString::number(people.size() + 1).rightJustified(4, '0'), telling});
    company.play(people, months);
    std::vector<Paid> paid;
    for (const test::Employe& his : people)
        paid.push_back({.remarks = his.remarques, .reported = reports[his.matricule]});
    const auto of = [&](const auto& line) -> Paid& {
        return paid[line.SA_Matricule.text().toInt() - 1];
    };
    std::map<std::pair<Paid*, int>, double> keptOf; // a month, less its allowances
    for (const F_HBNS& line : records(openFile<F_HBNS>(), 1)) {
        of(line).items[line.HB_Rubrique] += line.HB_Montant;
        if (line.HB_Rubrique == inPart[0] || line.HB_Rubrique == inPart[1])
            keptOf[{&of(line), monthOf(line.HB_Date)}] +=
                (line.HB_Rubrique == inPart[0] ? 1 : -1) * line.HB_Montant;
        if (line.HB_Rubrique < contributions && line.HB_Montant != 0)
            of(line).lines << QString("%1: %2 has %3")
                                  .arg(monthOf(line.HB_Date))
                                  .arg(line.HB_Rubrique)
                                  .arg(line.HB_Montant);
    }
    for (const F_HCUM& line : records(openFile<F_HCUM>(), 1)) {
        if (line.HU_Constante == Cumul::Brut)
            of(line).gross += line.HU_ValeurCumul;
        if (line.HU_Constante == Cumul::CongesAcquis)
            of(line).leave += line.HU_ValeurCumul;
        if (line.HU_Constante == Cumul::PlafondSalarie)
            of(line).ceiling += line.HU_ValeurCumul;
        if (line.HU_Constante == minimumWagesOfReduction)
            of(line).minimumWages += line.HU_ValeurCumul;
    }
    for (const auto& [whose, kept] : keptOf)
        whose.first->takenFromHisWork = std::max(whose.first->takenFromHisWork, -kept);
    for (std::size_t rank = 0; stories.front().post && rank < paid.size(); ++rank)
        certify(people[rank].matricule, paid[rank]);
    for (Paid& his : paid) {
        his.gross -= his.items[untakenLeave] + his.items[netOfAllowances];
        his.lines.sort();
    }
    return paid;
}

std::vector<Story> asked(Story (*drawn)(int), int usual = 40)
{
    constexpr int ofASeed = 1000;
    if (const int number = qEnvironmentVariableIntValue("RAVO_SHIFTS"); number != 0)
        return {drawn(number)};
    const int count = qEnvironmentVariableIntValue("RAVO_LIVES");
    const int first = ofASeed * qEnvironmentVariableIntValue("RAVO_SEED");
    std::vector<Story> stories;
    for (int rank = 0; rank < (count != 0 ? count : usual); ++rank)
        stories.push_back(drawn(first + rank));
    return stories;
}

struct Compared {
    std::size_t kept = 0, named = 0;
};

Compared compareBothTellings(const std::vector<Story>& stories, const std::vector<Paid>& paid)
{
    Compared compared;
    for (std::size_t rank = 0; rank < stories.size(); ++rank) {
        const Paid &known = paid[2 * rank], &late = paid[2 * rank + 1];
        compared.kept += known.items.contains(inPart.front());
        const QString found = difference(stories[rank], known, late);
        if (found.isEmpty())
            continue;
        if (!late.reported.isEmpty()) { // the workbook's report tells its user what to do
            ++compared.named;
            continue;
        }
        ADD_FAILURE() << textOf(stories[rank]).toStdString() << "\n"
                      << found.toStdString() << "\n"
                      << known.lines.join('\n').toStdString() << "\n---\n"
                      << late.lines.join('\n').toStdString() << "\n"
                      << late.remarks.join('\n').toStdString();
    }
    return compared;
}

TEST(DrawnStoppages, AreKeptTheSameWheneverTheyAreLearnt)
{
    constexpr int workedAllOfAProlongation = 5127;
    std::vector<Story> stories = asked(drawn);
    stories.push_back(drawn(workedAllOfAProlongation));
    const Compared compared = compareBothTellings(stories, pay(stories));
    EXPECT_GE(2 * compared.kept, stories.size());
    EXPECT_LE(10 * compared.named, stories.size());
}

// The employer receives the allowances that his payslips take off. None takes more off than it
// keeps, unless it gives days back.
TEST(DrawnStoppages, InShiftsHaveTheAllowancesThatTheirCertificateSays)
{
    constexpr int usual = 20;
    constexpr double cents = 0.1;
    const std::vector<Story> stories = asked(drawnInShifts, usual);
    const std::vector<Paid> paid = pay(stories);
    EXPECT_LE(10 * compareBothTellings(stories, paid).named, stories.size());
    for (std::size_t rank = 0; rank < paid.size(); ++rank) {
        const Paid& his = paid[rank];
        const double taken = amountOf(his, Rubrique::IndemnitesBrutes) +
                             amountOf(his, Rubrique::IndemnitesBrutesEnPartie);
        const bool isKnown = rank % 2 == 0;
        if (std::abs(taken - his.certified) > cents || (isKnown && his.takenFromHisWork > cents))
            ADD_FAILURE() << textOf(stories[rank / 2]).toStdString()
                          << (isKnown ? "" : ", learnt late") << "\nhas " << taken << " for "
                          << his.certified << ", until "
                          << FormateDate(his.received.fin).toStdString() << ", "
                          << his.takenFromHisWork << " beyond what was kept\n"
                          << his.lines.join('\n').toStdString();
    }
}

TEST(DrawnStoppages, OfOnePayslipAreKeptEachForItself)
{
    const std::vector<Story> stories = asked(drawnPair);
    EXPECT_LE(10 * compareBothTellings(stories, pay(stories)).named, stories.size());
}

} // namespace
} // namespace ravo::law

// A workbook of the month is corrected and imported again: whoever was taken out of it keeps what
// its former version gave him, so he is named, and nobody else is.
#include "core/datamodel/records/F_DITPARFICHIER.h"
#include "core/datamodel/records/F_HST_CHANGEMENT.h"
#include "core/datamodel/records/F_HST_DADSU.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/events/time_generation.h"
#include "core/payroll/periods/pay_arrears.h"
#include "core/printing/import/format_source.h"
#include "core/runtime/calendar.h"
#include "features/import/rules/import_run.h"
#include "support/import/workbooks.h"
#include "support/payroll/hands.h"
#include "support/payroll/month_fixture.h"

#include <QScopedValueRollback>

namespace ravo::test {
namespace {

using ::testing::AllOf;
using ::testing::ElementsAre;
using ::testing::HasSubstr;
using ::testing::Not;

class CorrectedWorkbook : public MonthTest {
protected:
    CorrectedWorkbook()
    {
        EXPECT_TRUE(installImportFormats());
        for (const char* matricule : {"0001", "0002", "0003"})
            hirePaid(matricule, 2500);
    }

    // The same bonus for each.
    static std::string bonuses(const QStringList& people, const char* amount = "200")
    {
        QString rows = "Matricule;Élément;Rubrique ou constante;Valeur\n";
        for (const QString& person : people)
            rows += person + ";Montant;310;" + amount + '\n';
        return importWorkbook("VALEURS", rows).toStdString();
    }

    static std::string stoppages(const QStringList& lines)
    {
        return importWorkbook("AT", "Matricule;Nature;Du;Au\n" + lines.join('\n') + '\n')
            .toStdString();
    }

    static std::string absences(const QStringList& lines, const char* outcome = " 0 refusée")
    {
        return importWorkbook("ABSENCES",
                              "Matricule;Nature;Du;Au;Nombre\n" + lines.join('\n') + '\n', outcome)
            .toStdString();
    }
};

TEST_F(CorrectedWorkbook, NamesWhoKeepsABonus)
{
    EXPECT_THAT(bonuses({"0001", "0002", "0003"}), Not(HasSubstr("répète")));
    EXPECT_THAT(bonuses({"0001", "0002", "0003"}), Not(HasSubstr("répète")));
    EXPECT_THAT(bonuses({"0001", "0002"}), HasSubstr("répète des valeurs"));
    typed(310, Element::MontantSalarial, 0)("0003");
    EXPECT_THAT(bonuses({"0001", "0002"}), Not(HasSubstr("répète")));
    EXPECT_THAT(bonuses({"0003"}, "150"), Not(HasSubstr("répète"))) << "a workbook of its own";
}

// A bonus has no date. One that comes each month has the same workbook, and so may one that is the
// same for all.
TEST_F(CorrectedWorkbook, SaysThatTheValuesAreThoseOfLastMonth)
{
    const auto isLastMonths = HasSubstr("déjà payé toutes ces valeurs");
    const auto brings = [](const QStringList& people, bool differ = true) {
        QString rows = "Matricule;Élément;Rubrique ou constante;Valeur\n";
        for (const QString& person : people)
            rows += person + ";Montant;310;" + (differ ? person.right(1) + "50" : "200") + '\n';
        return importWorkbook("VALEURS", rows).toStdString();
    };
    EXPECT_THAT(brings({"0001", "0002"}), Not(isLastMonths));
    runMonths(1);
    EXPECT_THAT(brings({"0001", "0002", "0003"}), Not(isLastMonths));
    const auto asBefore = [](const std::vector<const char*>& people) {
        for (const char* person : people)
            typed(310, Element::MontantSalarial, 0)(person);
        const auto said = openFile<F_DITPARFICHIER>();
        EXPECT_TRUE(deleteAllRecords(said));
    };
    asBefore({"0001", "0002", "0003"});
    EXPECT_THAT(brings({"0001"}), Not(isLastMonths)) << "it may be his each month";
    asBefore({"0001"});
    EXPECT_THAT(brings({"0001", "0002"}), isLastMonths);
    runMonths(1);
    EXPECT_THAT(brings({"0001", "0002"}), Not(isLastMonths));
    brings({"0001", "0002"}, false);
    runMonths(1);
    EXPECT_THAT(brings({"0001", "0002"}, false), Not(isLastMonths)) << "a week on call each";
}

// Corrected after the closing, it would pay again whom it doesn't correct. Hours follow from the
// calendar: two months may have the same.
TEST_F(CorrectedWorkbook, SaysThatMostValuesAreThoseOfLastMonth)
{
    const auto brings = [](const char* place, const std::vector<int>& values) {
        QString rows = "Matricule;Élément;Rubrique ou constante;Valeur\n";
        for (int rang = 0; rang < std::ssize(values); ++rang)
            rows += QString("000%1;%2;%3\n").arg(rang + 1).arg(place).arg(values[rang]);
        return importWorkbook("VALEURS", rows).toStdString();
    };
    const auto isLastMonths = HasSubstr("déjà payé");
    const char *bonus = "Montant;310", *hours = "Cumul;H_PERIODE";
    brings(bonus, {80, 60, 70});
    brings(hours, {28, 14, 21});
    runMonths(1);
    EXPECT_THAT(brings(hours, {28, 14, 21}), Not(isLastMonths));
    EXPECT_THAT(brings(bonus, {90, 65, 70}), Not(isLastMonths));
    runMonths(1);
    EXPECT_THAT(brings(bonus, {120, 65, 70}), Not(isLastMonths)) << "70 each month tells nothing";
    runMonths(1);
    EXPECT_THAT(brings(bonus, {120, 80, 0}), Not(isLastMonths));
    runMonths(1);
    brings(bonus, {80, 60, 75});
    runMonths(1);
    EXPECT_THAT(brings(bonus, {120, 60, 75}),
                AllOf(HasSubstr("la plupart de ces valeurs"), HasSubstr("Salariés : 0002, 0003")));
}

// Payslip entry shows HORAIRE beside them, for those that nobody typed too.
TEST_F(CorrectedWorkbook, TakesTheHoursOfThePeriodByTheirDefault)
{
    for (int run = 0; run < 2; ++run)
        EXPECT_THAT(importWorkbook("VALEURS", "Matricule;Élément;Rubrique ou constante;Valeur\n"
                                              "0001;Cumul;HORAIRE;120\n")
                        .toStdString(),
                    Not(HasSubstr("répète")));
    select("0001");
    ASSERT_TRUE(calculate());
    EXPECT_EQ(cumul(Cumul::HeuresPeriode), 120);
}

// The payslip and payslip entry have the same title for an item and for the variable that it pays.
TEST_F(CorrectedWorkbook, TakesATitleThatTheItemShares)
{
    const char* titles = "Matricule;Élément;Rubrique ou constante;Valeur\n";
    const auto paid = [&](const char* person, const char* said, const char* value) {
        importWorkbook("VALEURS", QString("%1%2;%3;%4\n").arg(titles, person, said, value));
        EXPECT_NE(select(person), 0);
        EXPECT_TRUE(calculate());
        return cumul(Cumul::Brut);
    };
    const double hours = paid("0001", "Nombre;200", "3");
    EXPECT_GT(hours, 2500);
    EXPECT_EQ(paid("0002", "Nombre;Heures supplémentaires à 25 %", "3"), hours);
    EXPECT_EQ(paid("0003", "Cumul;Heures supplémentaires à 25 %", "3"), hours);
    EXPECT_EQ(paid("0001", "Nombre;H_SUP25", "0"), 2500);
    EXPECT_EQ(paid("0002", "Montant;Heures supplémentaires à 25 %", "10"), 2510);

    const auto rubriques = openFile<F_RUB>();
    for (const int item : {300, 310}) {
        PrepareCleRubrique(*rubriques, item);
        ASSERT_TRUE(found(SCHERCHER(rubriques, 2)));
        rubriques->RU_Intitule = "Prime";
        ASSERT_TRUE(written(SMODIFIER(rubriques)));
    }
    EXPECT_THAT(importWorkbook("VALEURS", QString(titles) + "0001;Montant;Prime;3\n", "1 refusée")
                    .toStdString(),
                HasSubstr("« Prime » désigne à la fois 300, 310"));
}

// What the next month keeps is not that of a former workbook.
TEST_F(CorrectedWorkbook, SaysNothingOfABonusOfEveryMonth)
{
    const auto give = [](const char* person) {
        return importWorkbook("VALEURS", QString("Matricule;Élément;Rubrique ou constante;Valeur\n"
                                                 "%1;Montant;300;80\n")
                                             .arg(person))
            .toStdString();
    };
    give("0002");
    for (int month = 0; month < 2; ++month) {
        EXPECT_THAT(give("0001"), Not(HasSubstr("répète")));
        runMonths(1);
    }
}

TEST_F(CorrectedWorkbook, NamesWhoKeepsAnAbsence)
{
    const QString roux = "0001;0100;12/01/2026;12/01/2026;7";
    const QString petit = "0002;0100;13/01/2026;13/01/2026;7";
    EXPECT_THAT(absences({roux, petit}), Not(HasSubstr("absences")));
    EXPECT_THAT(absences({roux}, " 1 déjà connue"), HasSubstr("répète des absences"));
    EXPECT_THAT(absences({roux, "0001;0200;20/01/2026;20/01/2026;1"}, " 1 déjà connue"),
                Not(HasSubstr("répète")))
        << "his correction alone";
    EXPECT_THAT(absences({"0003;0100;14/01/2026;14/01/2026;7"}), Not(HasSubstr("répète")));
    // Nor is his that of this workbook when another one brought it, on another day.
    for (const F_GHRSAL& event : all<F_GHRSAL>()) {
        const auto file = openFile<F_GHRSAL>();
        ASSERT_TRUE(found(readRecord(file, event.NoEnreg)));
        if (file->EV_PeriodeDebut != JourDepuisDate(12, 1, 2026))
            file->EV_DateCreation = addDays(file->EV_DateCreation, -20);
        ASSERT_TRUE(written(SMODIFIER(file)));
    }
    EXPECT_THAT(absences({roux}), Not(HasSubstr("répète")));
}

// The sites send theirs, the office all the others.
TEST_F(CorrectedWorkbook, KnowsTheDaysOfBadWeatherApart)
{
    const auto weather = [](const char* line) {
        return importWorkbook(
                   "ABSENCES",
                   QString("Matricule;Nature;Du;Au;Nombre;Motif\n%1;PARTIELLE\n").arg(line))
            .toStdString();
    };
    absences({"0001;0100;12/01/2026;12/01/2026;7"});
    EXPECT_THAT(weather("0001;0100;13/01/2026;13/01/2026;7"), Not(HasSubstr("n'est plus")));
    EXPECT_THAT(weather("0001;0100;14/01/2026;14/01/2026;7"),
                HasSubstr("du 13/01/2026 au 13/01/2026 n'est plus dans ce fichier"));
}

TEST_F(CorrectedWorkbook, NamesWhoKeepsHoursOfTheClock)
{
    hirePaid("0004", 2500);
    const auto clock = [](const QStringList& people, const QList<int>& days) {
        QString rows = "Matricule;Nature;Du;De;Au;À\n";
        for (const QString& person : people) {
            for (const int day : days)
                rows += QString("%1;1000;%2/01/2026;09:00;%2/01/2026;16:00\n").arg(person).arg(day);
        }
        return importWorkbook("PT", rows).toStdString();
    };
    const QStringList all{"0001", "0002", "0003", "0004"};
    EXPECT_THAT(clock(all, {17}), Not(HasSubstr("comptent")));
    EXPECT_THAT(clock({"0001"}, {17}), Not(HasSubstr("comptent"))) << "his correction alone";
    EXPECT_THAT(clock({"0001", "0002", "0003"}, {17}), HasSubstr("comptent toujours (17/01/2026)"));
    isAbsent("0004", "0110", {JourDepuisDate(16, 1, 2026), JourDepuisDate(18, 1, 2026)}, {});
    EXPECT_THAT(clock({"0001", "0002", "0003"}, {17}), Not(HasSubstr("comptent")));

    // He worked on Saturday in place of Tuesday.
    onTime("0001", [](ContexteEvaluation& contexte) {
        GHR_GenereEtValoriseTemps(contexte,
                                  {.periode = periodOfMonths(1, 2026, 1), .automatique = true});
        return true;
    });
    EXPECT_THAT(clock({"0001"}, {19, 21, 22, 23, 24}),
                HasSubstr("comptent comme prévu (20/01/2026)"));
    // Rest is typed in hours, without its date.
    constexpr int restTaken = 54;
    typed(restTaken, 7)("0001");
    EXPECT_THAT(clock({"0001"}, {19, 21, 22, 23, 24}), Not(HasSubstr("comme prévu")));
    typed(restTaken, 0)("0001");
    isAbsent("0001", "0100", {JourDepuisDate(20, 1, 2026), JourDepuisDate(20, 1, 2026)}, {});
    EXPECT_THAT(clock({"0001"}, {19, 21, 22, 23, 24}), Not(HasSubstr("comme prévu")));
}

// All his days went as planned until then. Who has the hours that differ from his planning alone in
// the file has no clock.
TEST_F(CorrectedWorkbook, NamesTheDaysSinceAClockBrokeDown)
{
    const auto clock = [](const QString& person, int hours) {
        const DayNumber lastDay = JourDepuisDate(13, 1, 2026);
        QString rows = "Matricule;Nature;Du;Au;Nombre\n0002;1000;30/01/2026;30/01/2026;7\n";
        for (const DayNumber day : joursDe({JourDepuisDate(5, 1, 2026), lastDay})) {
            if (JourDeLaSemaine(day) != Samedi && JourDeLaSemaine(day) != Dimanche)
                rows += QString("%1;1000;%2;%2;%3\n").arg(person, FormateDate(day)).arg(hours);
        }
        return importWorkbook("PT", rows).toStdString();
    };
    EXPECT_THAT(clock("0001", 7), HasSubstr("comptent comme prévu (du 14/01/2026 au 16/01/2026"));
    EXPECT_THAT(clock("0003", 9), Not(HasSubstr("comptent comme prévu")));
}

// The file has everybody up to its last day, and whoever was in the last one.
TEST_F(CorrectedWorkbook, NamesPlannedDaysThatNobodyClocked)
{
    const auto clock = [](const std::map<QString, QList<int>>& days) {
        QString rows = "Matricule;Du;De;Au;À\n";
        for (const auto& [person, his] : days) {
            for (const int day : his)
                rows += QString("%1;%2/01/2026;09:00;%2/01/2026;16:00\n")
                            .arg(person)
                            .arg(day, 2, 10, QChar('0'));
        }
        return importWorkbook("PT", rows).toStdString();
    };
    const QList<int> first{5, 6, 7, 8, 9}, second{12, 13, 14, 15, 16}, third{19, 20, 21, 22, 23};
    EXPECT_THAT(clock({{"0001", first}, {"0002", {5, 6, 7, 8, 10}}, {"0003", first}}),
                AllOf(HasSubstr("comme prévu (09/01/2026)"), Not(HasSubstr("précédent"))));
    isAbsent("0001", "0100", {JourDepuisDate(15, 1, 2026), JourDepuisDate(16, 1, 2026)}, {});
    EXPECT_THAT(clock({{"0001", {12, 13, 14}}, {"0002", second}}),
                AllOf(HasSubstr("fichier de pointages précédent les avait"),
                      Not(HasSubstr("comme prévu ("))));
    EXPECT_THAT(clock({{"0002", {17}}, {"0003", {24}}}), Not(HasSubstr("comme prévu")))
        << "work on days off alone";
    const std::map<QString, QList<int>> untilTheSecond{{"0001", third}, {"0003", first + second}};
    EXPECT_THAT(clock(untilTheSecond), HasSubstr("comme prévu (du 19/01/2026 au 23/01/2026)"));
    fixedTermUntil(JourDepuisDate(18, 1, 2026))("0003"); // his departure is still to be typed
    EXPECT_THAT(clock(untilTheSecond), Not(HasSubstr("comme prévu")));
}

// Where nobody is clocked, the file has what differs from the planning, some days a month.
TEST_F(CorrectedWorkbook, LeavesTheOtherDaysOfAFewExceptionsAsPlanned)
{
    for (const int day : {7, 14, 20}) {
        const QString row = "%1;%2/01/2026;09:00;%2/01/2026;18:00\n";
        const QString rows = row.arg("0001").arg(day, 2, 10, QChar('0')) +
                             row.arg("0002").arg(day + 1, 2, 10, QChar('0'));
        EXPECT_THAT(importWorkbook("PT", "Matricule;Du;De;Au;À\n" + rows).toStdString(),
                    Not(HasSubstr("comme prévu")))
            << day;
    }
}

// His certificate may be late after weeks in which no clock could know him.
TEST_F(CorrectedWorkbook, NamesWhoIsNotBackAfterALongAbsence)
{
    const auto clock = [](const QStringList& people, DayNumber monday) {
        QString rows = "Matricule;Du;De;Au;À\n";
        for (const QString& person : people) {
            for (const DayNumber jour : joursDe({monday, addDays(monday, 4)}))
                rows += QString("%1;%2;09:00;%2;16:00\n").arg(person, FormateDate(jour));
        }
        return importWorkbook("PT", rows).toStdString();
    };
    for (const int day : {5, 12, 19})
        clock({"0001", "0002"}, JourDepuisDate(day, 1, 2026));
    isAbsent("0001", "0110", {JourDepuisDate(26, 1, 2026), JourDepuisDate(13, 3, 2026)}, {});
    EXPECT_THAT(clock({"0002"}, JourDepuisDate(9, 3, 2026)), Not(HasSubstr("précédent les avait")));
    EXPECT_THAT(clock({"0002"}, JourDepuisDate(16, 3, 2026)), HasSubstr("précédent les avait"));
}

// He was called back from leave: one of both is to be put right. Who went home ill at noon is paid
// his morning, also when it is learnt late.
TEST_F(CorrectedWorkbook, NamesHoursClockedOnADayOfAbsence)
{
    const auto clock = [](const char* person, const char* day) {
        return importWorkbook(
                   "PT", QString("Matricule;Du;De;Au;À\n%1;%2;09:00;%2;13:00\n").arg(person, day))
            .toStdString();
    };
    absences({"0001;0200;12/01/2026;17/01/2026;", "0002;0110;14/01/2026;18/01/2026;",
              "0003;0100;14/01/2026;14/01/2026;3"});
    EXPECT_THAT(clock("0001", "16/01/2026"), HasSubstr("4,00 h pointées ou tapées le 16/01/2026"));
    EXPECT_THAT(clock("0003", "14/01/2026"), Not(HasSubstr("h pointées"))) << "a part of the day";
    EXPECT_THAT(clock("0002", "14/01/2026"), Not(HasSubstr("h pointées")));
    EXPECT_EQ(remarksOfAll().count("h pointées"), 1);
    runMonths(1);
    EXPECT_THAT(clock("0002", "15/01/2026"), Not(HasSubstr("h pointées")));
    EXPECT_THAT(clock("0001", "15/01/2026"),
                HasSubstr("8,00 h pointées ou tapées le 15/01/2026, 16/01/2026"));
}

// As many hours as were planned prove it too.
TEST_F(CorrectedWorkbook, NamesAnAbsenceThatALateClockContradicts)
{
    const auto clock = [](std::initializer_list<int> days) {
        QString rows = "Matricule;Du;De;Au;À\n";
        for (const int day : days)
            rows += QString("0001;%1/01/2026;09:00;%1/01/2026;16:00\n").arg(day);
        return importWorkbook("PT", rows).toStdString();
    };
    absences({"0001;0100;14/01/2026;14/01/2026;"});
    clock({12, 13, 15, 16});
    runMonths(1);
    EXPECT_THAT(clock({14}), HasSubstr("7,00 h pointées ou tapées le 14/01/2026"));
}

// He had left before the hours that the corrected sheet no longer has: they count for nothing.
TEST_F(CorrectedWorkbook, NamesNoHoursAfterADeparture)
{
    const auto clock = [](int last) {
        QString rows = "Matricule;Nature;Du;Au;De;À\n";
        for (const auto& [matricule, until] : {std::pair("0001", 23), std::pair("0002", last)}) {
            for (int jour = 19; jour <= until; ++jour)
                rows +=
                    QString("%1;1000;%2/01/2026;%2/01/2026;09:00;16:00\n").arg(matricule).arg(jour);
        }
        return importWorkbook("PT", rows).toStdString();
    };
    const auto isGone = HasSubstr("ne sont plus dans ce fichier");
    clock(23);
    EXPECT_THAT(clock(21), isGone);
    leavesOn(JourDepuisDate(21, 1, 2026))("0002");
    EXPECT_THAT(clock(21), Not(isGone));
}

// The month's clock brings one day of the last month with it: it says nothing of those between.
TEST_F(CorrectedWorkbook, ACorrectedDayOfTheMonthBeforeLeavesTheOthers)
{
    const auto clock = [](Periode jours, const QString& corrected = {}) {
        QString rows = "Matricule;Nature;Du;Au;De;À\n" + corrected;
        for (const DayNumber jour : joursDe(jours))
            rows += QString("0001;1000;%1;%1;09:00;16:00\n").arg(FormateDate(jour));
        return importWorkbook("PT", rows).toStdString();
    };
    const auto january = [](int jour) { return JourDepuisDate(jour, 1, 2026); };
    const auto isGone = HasSubstr("ne sont plus dans ce fichier");
    clock({january(26), january(30)});
    runMonths(1);
    const Periode next{JourDepuisDate(2, 2, 2026), JourDepuisDate(6, 2, 2026)};
    EXPECT_THAT(clock(next, "0001;1000;29/01/2026;29/01/2026;09:00;18:00\n"), Not(isGone));
    EXPECT_THAT(clock({january(26), january(29)}, "0001;1000;02/02/2026;02/02/2026;09:00;16:00\n"),
                AllOf(isGone, HasSubstr("(30/01/2026)")));
}

// That sheet has call-outs on days of work and of rest.
TEST_F(CorrectedWorkbook, ATimeClockThatComesAgainLeavesTheCallOutsOfAnotherSheet)
{
    const auto clock = [] {
        QString rows = "Matricule;Nature;Du;Au;De;À\n";
        for (const char* matricule : {"0001", "0002"}) {
            for (int jour = 12; jour <= 23; ++jour) {
                if (jour != 17 && jour != 18)
                    rows += QString("%1;1000;%2/01/2026;%2/01/2026;09:00;16:00\n")
                                .arg(matricule)
                                .arg(jour);
            }
        }
        return importWorkbook("PT", rows).toStdString();
    };
    const auto isGone = HasSubstr("ne sont plus dans ce fichier");
    clock();
    // She has never been in the other file.
    importWorkbook("PT", "Matricule;Nature;Du;Au;De;À\n"
                         "0003;1000;14/01/2026;14/01/2026;20:00;22:30\n"
                         "0003;1000;18/01/2026;18/01/2026;09:00;12:00\n");
    EXPECT_THAT(clock(), Not(isGone));
    importWorkbook("PT", "Matricule;Nature;Du;Au;De;À\n"
                         "0001;1000;14/01/2026;14/01/2026;20:00;22:00\n"
                         "0002;1000;17/01/2026;17/01/2026;09:00;12:00\n");
    EXPECT_THAT(clock(), AllOf(HasSubstr("elles restent (14/01/2026)"), Not(isGone)));
    // The day of one of them is put right.
    EXPECT_THAT(importWorkbook("PT", "Matricule;Nature;Du;Au;Nombre\n"
                                     "0001;1000;19/01/2026;19/01/2026;0\n")
                    .toStdString(),
                Not(isGone));
}

// One person is on call each day: who is taken out of the list takes his day with him. Hours that
// another workbook gave are none of it.
TEST_F(CorrectedWorkbook, NamesCallOutsThatAreGoneFromTheirList)
{
    const auto list = [](const QStringList& calls) {
        QString rows = "Matricule;Nature;Du;De;Au;À\n";
        for (const QString& call : calls)
            rows += call.left(5) + "1000;" + call.mid(5, 2) + "/01/2026;19:00;" + call.mid(5, 2) +
                    "/01/2026;21:00\n";
        return importWorkbook("PT", rows).toStdString();
    };
    list({"0003;15"});
    EXPECT_THAT(list({"0001;13", "0001;20", "0002;15", "0002;22", "0003;19", "0001;26"}),
                Not(HasSubstr("ne sont plus")));
    EXPECT_THAT(list({"0001;13", "0001;20", "0002;15", "0001;26"}),
                AllOf(HasSubstr("ne sont plus dans ce fichier, et comptent toujours (22/01/2026)"),
                      HasSubstr("comptent toujours (19/01/2026)"),
                      Not(HasSubstr("toujours (15/01/2026)"))));
}

// It can't be deleted any more, and what is said of it goes away once it is given back.
TEST_F(CorrectedWorkbook, SaysHowToGiveBackAPaidAbsenceThatIsGone)
{
    const QString first = "0001;0100;13/01/2026;13/01/2026;",
                  second = "0001;0100;19/01/2026;20/01/2026;";
    const auto isGone = HasSubstr("importez-la avec -14,00 dans « Nombre »");
    absences({first, second});
    runMonths(1);
    EXPECT_THAT(absences({first}), isGone);
    absences({second + "-14"});
    EXPECT_THAT(absences({first}), Not(HasSubstr("n'est plus dans ce fichier")));
}

TEST_F(CorrectedWorkbook, NamesWhoKeepsAnAdvance)
{
    const auto list = [](const char* advances) {
        return importWorkbook("AO", QString("Matricule;Acompte (0 à 4);À verser\n") + advances)
            .toStdString();
    };
    const auto isKept = HasSubstr("répète des acomptes");
    EXPECT_THAT(list("0001;0;350\n0002;0;100\n"), Not(isKept));
    EXPECT_THAT(list("0003;0;200\n"), Not(isKept)) << "one more";
    EXPECT_THAT(list("0001;0;300\n0003;0;200\n"), isKept);
    EXPECT_THAT(list("0001;0;300\n0002;0;0\n0003;0;200\n"), Not(isKept));
    EXPECT_THAT(list("0001;0;300\n0003;0;200\n"), Not(isKept));
}

// A sick leave that was told by mistake withholds pay as long as it stands.
TEST_F(CorrectedWorkbook, NamesStoppagesThatAreGone)
{
    const QString first = "0001;0110;12/01/2026;16/01/2026", second = "0002;0110;19/01/2026;",
                  third = "0003;0110;08/01/2026;09/01/2026";
    const auto isGone = HasSubstr("Un arrêt importé du 08/01/2026 au 09/01/2026 n'est plus");
    EXPECT_THAT(stoppages({third}), Not(HasSubstr("n'est plus")));
    EXPECT_THAT(stoppages({second + "23/01/2026"}), Not(HasSubstr("n'est plus")))
        << "it brings more";
    EXPECT_THAT(stoppages({second + "26/01/2026"}), Not(HasSubstr("n'est plus"))) << "it goes on";
    EXPECT_THAT(stoppages({first, second + "26/01/2026", third}), Not(HasSubstr("n'est plus")));
    EXPECT_THAT(stoppages({first, second + "30/01/2026"}), isGone);
    EXPECT_THAT(stoppages({first, second + "30/01/2026", third}), Not(HasSubstr("n'est plus")));
    runMonths(1);
    EXPECT_THAT(stoppages({first, second + "06/02/2026"}), Not(HasSubstr("n'est plus")))
        << "it is over";
    EXPECT_THAT(stoppages({first, "0002;0110;07/02/2026;13/02/2026"}), Not(HasSubstr("n'est plus")))
        << "it is prolonged";
}

// The list of each month has what is new in it, and is imported again as well.
TEST_F(CorrectedWorkbook, NamesNoStoppageThatAnEarlierListHad)
{
    const QString leave = "0001;0140;26/01/2026;13/02/2026",
                  illness = "0002;0110;28/01/2026;20/02/2026",
                  news = "0003;0110;09/02/2026;11/02/2026",
                  others = "0003;0110;23/02/2026;24/02/2026";
    stoppages({leave, illness});
    runMonths(1);
    for (int time = 0; time < 2; ++time)
        EXPECT_THAT(stoppages({news, others}), Not(HasSubstr("n'est plus")));
    EXPECT_THAT(stoppages({illness, news, others}),
                HasSubstr("Un arrêt importé du 26/01/2026 au 13/02/2026 n'est plus"))
        << "it has those of before too";
}

// The first line, said again, doesn't tell whether the file is an old one.
TEST_F(CorrectedWorkbook, NamesAPaidProlongationThatIsGone)
{
    const auto until = [](const QString& end) {
        return importWorkbook("AT", "Matricule;Nature;Du;Au\n0001;0110;26/01/2026;" + end + '\n')
            .toStdString();
    };
    const auto isGone = HasSubstr("Un arrêt importé du 31/01/2026 au 06/02/2026 n'est plus");
    EXPECT_THAT(until("30/01/2026"), Not(isGone));
    runMonths(1);
    EXPECT_THAT(until("06/02/2026"), Not(isGone));
    runMonths(1);
    EXPECT_THAT(until("06/02/2026"), Not(isGone));
    EXPECT_THAT(until("30/01/2026"), isGone);
    absences({"0001;0110;31/01/2026;06/02/2026;-35"}); // as the report asks
    select("0001");
    calculate();
    EXPECT_LT(constant("ABS_RETENU"), 0);
    EXPECT_EQ(constant("H_MALADIE"), -35);
}

// The line of the right day comes alone, once the wrong one is paid.
TEST_F(CorrectedWorkbook, NamesAPaidAbsenceThatWasOnAnotherDay)
{
    absences({"0001;0100;12/01/2026;12/01/2026;", "0002;0200;19/01/2026;19/01/2026;",
              "0003;0100;12/01/2026;12/01/2026;"});
    runMonths(1);
    const QStringList right{"0001;0100;13/01/2026;13/01/2026;", "0002;0200;21/01/2026;21/01/2026;",
                            "0003;0100;26/01/2026;27/01/2026;"};
    const std::string said = absences(right);
    EXPECT_THAT(said, AllOf(HasSubstr("importez-la avec -7,00"), HasSubstr("avec -1,00")));
    EXPECT_EQ(QString::fromStdString(said).count("n'est plus dans ce fichier"), 2)
        << "the third was forgotten";
    EXPECT_THAT(absences({"0001;0100;12/01/2026;12/01/2026;-7"}), Not(HasSubstr("n'est plus")));
    EXPECT_THAT(absences(right, " 3 déjà connues"), Not(HasSubstr("n'est plus")));
}

// The leave that a paid absence was counts once a line of the same file gives that one back.
TEST_F(CorrectedWorkbook, TakesTheTwoLinesOfACorrectionInAnyOrder)
{
    const QString unpaid = ";0100;14/01/2026;14/01/2026;", leave = ";0200;14/01/2026;14/01/2026;";
    absences({"0001" + unpaid, "0002" + unpaid, "0003" + unpaid});
    runMonths(1);
    const std::string said = absences({"0001" + leave, "0002" + unpaid + "-7", "0003" + leave,
                                       "0002" + leave, "0001" + unpaid + "-7"});
    EXPECT_EQ(QString::fromStdString(said).count("Date de validité"), 1) << said;
    const auto taken = [&](const char* matricule) {
        select(matricule);
        calculate();
        return cumul(Cumul::CongesPris);
    };
    EXPECT_EQ(taken("0001"), 1);
    EXPECT_EQ(taken("0002"), 1);
    EXPECT_EQ(taken("0003"), 0);
}

TEST_F(CorrectedWorkbook, NamesTheOnlyAbsenceOfItsNature)
{
    const QString leave = "0001;0200;12/01/2026;13/01/2026;2",
                  other = "0002;0200;15/01/2026;15/01/2026;1",
                  unpaid = "0001;0100;14/01/2026;14/01/2026;7";
    absences({leave, unpaid, other});
    EXPECT_THAT(absences({leave, other}, " 2 déjà connues"),
                HasSubstr("du 14/01/2026 au 14/01/2026 n'est plus dans ce fichier"));
}

// February's leave that goes on into March was in the workbook of February.
TEST_F(CorrectedWorkbook, DoesNotMissWhatBeganInAnEarlierMonth)
{
    absences({"0001;0200;26/01/2026;06/02/2026;11"});
    runMonths(1);
    EXPECT_THAT(absences({"0001;0200;16/02/2026;18/02/2026;3"}), Not(HasSubstr("n'est plus")));
    EXPECT_THAT(absences({"0001;0200;23/02/2026;24/02/2026;2"}), HasSubstr("n'est plus"));
}

// An illness of January took some days of it, and left the others to February.
TEST_F(CorrectedWorkbook, DoesNotMissTheRestOfALeaveThatAnIllnessInterrupted)
{
    absences({"0001;0200;19/01/2026;07/02/2026;", "0002;0200;26/01/2026;07/02/2026;"});
    importWorkbook("AT", "Matricule;Nature;Du;Au\n0001;0110;26/01/2026;31/01/2026\n"
                         "0002;0110;26/01/2026;31/01/2026\n");
    runMonths(1);
    const QStringList next{"0001;0200;16/02/2026;18/02/2026;", "0002;0200;16/02/2026;18/02/2026;"};
    EXPECT_THAT(absences(next), Not(HasSubstr("n'est plus")));
    EXPECT_THAT(absences({"0001;0200;23/02/2026;24/02/2026;"}), HasSubstr("du 16/02/2026"));
}

TEST_F(CorrectedWorkbook, SaysNothingOfAClosedMonthWhenWhatItForgotComesTwice)
{
    absences({"0001;0100;12/01/2026;13/01/2026;14", "0001;0200;26/01/2026;06/02/2026;11"});
    for (const F_GHRSAL& event : all<F_GHRSAL>()) {
        const auto file = openFile<F_GHRSAL>();
        ASSERT_TRUE(found(readRecord(file, event.NoEnreg)));
        file->EV_DateCreation = addDays(file->EV_DateCreation, -20);
        ASSERT_TRUE(written(SMODIFIER(file)));
    }
    runMonths(1);
    const QStringList late{"0001;0100;12/01/2026;13/01/2026;-14",
                           "0001;0200;12/01/2026;13/01/2026;2"};
    for (const char* outcome : {"2 prises en compte", "2 déjà connues"})
        EXPECT_THAT(absences(late, outcome), Not(HasSubstr("n'est plus")));
}

TEST_F(CorrectedWorkbook, SaysWhatAPayslipClosedAloneHasPaid)
{
    bonuses({"0001", "0002"});
    closesAloneOn("0001", JourDepuisDate(15, 1, 2026));
    EXPECT_THAT(bonuses({"0001", "0002"}),
                AllOf(HasSubstr("a compté 200,00"), HasSubstr("s'y ajoute")));
    EXPECT_THAT(bonuses({"0002"}), Not(HasSubstr("s'y ajoute")));
}

// An extra comes for another evening of the month.
TEST_F(CorrectedWorkbook, SaysNothingOfWhatAFormerContractPaid)
{
    importWorkbook("SALARIES", "Matricule;Date de départ;Motif de départ\n0001;15/01/2026;FIN\n");
    bonuses({"0001"});
    closesAloneOn("0001", JourDepuisDate(15, 1, 2026));
    importWorkbook("SALARIES", "Matricule;Date d'embauche;Date de départ;Motif de départ\n"
                               "0001;22/01/2026;22/01/2026;FIN\n");
    EXPECT_THAT(bonuses({"0001"}), Not(HasSubstr("s'y ajoute")));
}

// All of a month's contracts come in one workbook, and each is paid by itself.
TEST_F(CorrectedWorkbook, KnowsAContractThatItsPayslipHasPaid)
{
    const QString columns = "Matricule;Date d'embauche;Date de départ;Motif de départ\n";
    const QString first = "0009;12/01/2026;12/01/2026;FIN\n";
    const QString second = "0009;20/01/2026;20/01/2026;FIN\n";
    hired(JourDepuisDate(6, 1, 2026))("0009");
    leavesOn(JourDepuisDate(6, 1, 2026), "FIN")("0009");
    closesAloneOn("0009", 0);
    for (const QString& contract : {second, first}) {
        importWorkbook("SALARIES", columns + contract);
        closesAloneOn("0009", 0);
    }
    EXPECT_THAT(
        importWorkbook("SALARIES", columns + first + second, " 1 déjà connue").toStdString(),
        Not(HasSubstr("pour lui payer")));
    select("0009");
    EXPECT_EQ(fiche().FP_Societe_.DateDEmbauche, JourDepuisDate(12, 1, 2026));
}

// Lists of replacements come again in any order, with some of the columns. The contract that is to
// be paid stays in his record whatever they tell.
TEST_F(CorrectedWorkbook, NoFormerContractTakesThePlaceOfOneThatIsToBePaid)
{
    const auto day = [](int number) { return JourDepuisDate(number, 1, 2026); };
    const auto tells = [](const char* columns, const char* values, const char* outcome) {
        return importWorkbook("SALARIES", QString("Matricule;%1\n0009;%2\n").arg(columns, values),
                              outcome)
            .toStdString();
    };
    const char *whole = "Date d'embauche;Date de départ;Motif de départ",
               *hires = "Date d'embauche;Fin du contrat", *ends = "Fin du contrat;Date de départ";
    const auto expectHis = [this, day](int first, int last) {
        select("0009");
        EXPECT_EQ(fiche().FP_Societe_.DateDEmbauche, day(first));
        EXPECT_EQ(fiche().FP_Societe_.DateDepart, day(last));
    };
    hired(day(6))("0009");
    fixedTermUntil(day(7))("0009");
    leavesOn(day(7), "FIN")("0009");
    closesAloneOn("0009", 0);
    tells(whole, "20/01/2026;21/01/2026;FIN", " 0 refusée");
    for (const bool calculated : {false, true}) {
        if (calculated)
            calculateAll();
        for (const auto& [columns, values] : {std::pair(whole, "06/01/2026;07/01/2026;FIN"),
                                              {hires, "06/01/2026;07/01/2026"},
                                              {"Date d'embauche", "06/01/2026"},
                                              {ends, "07/01/2026;07/01/2026"}})
            tells(columns, values, " 1 déjà connue");
        for (const auto& [columns, values] : {std::pair(whole, "12/01/2026;13/01/2026;FIN"),
                                              {hires, "12/01/2026;13/01/2026"},
                                              {"Date d'embauche", "12/01/2026"},
                                              {ends, "13/01/2026;13/01/2026"}})
            tells(columns, values, " 1 refusée");
        expectHis(20, 21);
    }
    tells(hires, "19/01/2026;21/01/2026", " 0 refusée"); // it ends on the same day
    expectHis(19, 21);
    closesAloneOn("0009", 0);
    tells(hires, "12/01/2026;13/01/2026", " 0 refusée");
    expectHis(12, 13);
    tells(hires, "15/01/2026;15/01/2026", " 1 refusée"); // the last closing was of a later one
    closesAloneOn("0009", 0);
    tells(hires, "15/01/2026;15/01/2026", " 0 refusée");
}

TEST_F(CorrectedWorkbook, ADepartureOfAClosedMonthHasItsFurtherPayslip)
{
    runMonths(1);
    EXPECT_THAT(importWorkbook("SALARIES",
                               "Matricule;Date de départ;Motif de départ\n0001;15/01/2026;DEM\n")
                    .toStdString(),
                HasSubstr("un bulletin complémentaire lui paiera ce qui reste dû"));
    // Whose papers come with the end of his contract was never paid. Another program paid others.
    const auto isHired = [](const char* matricule, const char* days) {
        return importWorkbook("SALARIES",
                              QString("Matricule;Nom;Modèle de bulletin;Salaire;Date d'embauche;"
                                      "Date de départ;Motif de départ\n%1;%1;1;1900;%2;FIN\n")
                                  .arg(matricule, days))
            .toStdString();
    };
    EXPECT_THAT(isHired("0008", "15/12/2025;19/12/2025"), Not(HasSubstr("complémentaire")));
    EXPECT_THAT(isHired("0009", "19/01/2026;23/01/2026"),
                HasSubstr("Aucun bulletin n'a payé son contrat"));
    EXPECT_THAT(remarksOfAll().toStdString(), HasSubstr("« Du » 19/01/2026 et « Au » 23/01/2026"));
    runMonths(1);
    select("0001");
    EXPECT_DOUBLE_EQ(line(100).totaux(Element::MontantSalarial)->annee, 1250);
}

// What the further payslip of his first stay paid is neither that of the second nor missing in it.
TEST_F(CorrectedWorkbook, WhoIsBackInTheMonthOfAFurtherPayslipHasAnotherToCome)
{
    const auto tells = [](const char* columns, const char* values) {
        return importWorkbook("SALARIES", QString("Matricule;%1\n0001;%2\n").arg(columns, values))
            .toStdString();
    };
    runMonths(1);
    EXPECT_THAT(tells("Date de départ;Motif de départ", "23/01/2026;FIN"),
                HasSubstr("bulletin complémentaire"));
    isAbsent("0001", "0300", {JourDepuisDate(22, 1, 2026), JourDepuisDate(22, 1, 2026)}, 2);
    calculateAll();
    closesAloneOn("0001", JourDepuisDate(28, 2, 2026));
    tells("Date d'embauche;Date de départ", "09/02/2026;");
    EXPECT_THAT(tells("Date de départ;Motif de départ", "13/02/2026;FIN"),
                Not(HasSubstr("bulletin complémentaire")));
    EXPECT_THAT(remarksOfAll().toStdString(), Not(HasSubstr("non compté")));
}

// The payslip to come tells what the closed ones lack. A first salary may be wrong from its first
// day on.
TEST_F(CorrectedWorkbook, ARaiseOfAClosedMonthHasTheDayOfItsPost)
{
    hireDateIs(JourDepuisDate(5, 1, 2026))("0002");
    for (const char* who : {"0001", "0002", "0003"}) {
        select(who);
        fiche().FP_Affectation_.DateEntree = fiche().FP_Societe_.DateDEmbauche;
        save();
    }
    leavesOn(JourDepuisDate(9, 1, 2026), "FIN")("0003");
    closesAloneOn("0003", 0);
    hireDateIs(JourDepuisDate(12, 1, 2026))("0003"); // for another season
    runMonths(1);
    for (const auto& [who, since] :
         {std::pair("0001", "16/01/2026"), {"0002", "05/01/2026"}, {"0003", "12/01/2026"}}) {
        const auto raise = [&, who = who, since = since](const char* salary) {
            return importWorkbook("SALARIES", QString("Matricule;Salaire;Entrée dans le poste\n"
                                                      "%1;%2;%3\n")
                                                  .arg(who, salary, since))
                .toStdString();
        };
        const std::string dated = std::string("date du ") + since;
        EXPECT_THAT(raise("2700"), HasSubstr(dated));
        EXPECT_THAT(remarksOfAll().toStdString(), HasSubstr("de 2 500,00 à 2 700,00"));
        EXPECT_THAT(raise("2600"), HasSubstr(dated)) << "it was mistyped";
        EXPECT_THAT(remarksOfAll().toStdString(), HasSubstr("de 2 500,00 à 2 600,00"));
        EXPECT_THAT(raise("2500"), Not(HasSubstr("date du"))) << who;
        EXPECT_THAT(remarksOfAll().toStdString(), Not(HasSubstr("Son salaire a changé"))) << who;
    }
}

// The annual declaration splits the year on each of them.
TEST_F(CorrectedWorkbook, OtherHoursKeepTheirDayUntilItIsCorrected)
{
    using Days = std::vector<std::pair<int, int>>;
    const struct {
        const char* told;
        Days days;
    } steps[] = {{"1563,33;121,33;16/02/2026", {{16, 2}}},
                 {"1563,33;121,33;09/02/2026", {{9, 2}}},
                 {"1563,33;121,33;12/02/2026", {{12, 2}}},
                 {"", {{12, 2}}}, // a closed month
                 {"1340;104;02/03/2026", {{12, 2}, {2, 3}}},
                 {"1340;104;02/03/2026", {{12, 2}, {2, 3}}},
                 {"1340;104;09/03/2026", {{12, 2}, {9, 3}}},
                 {"1400;104;16/03/2026", {{12, 2}, {9, 3}}}, // a raise
                 {"", {{12, 2}, {9, 3}}},
                 {"1675;130;01/04/2026", {{12, 2}, {9, 3}, {1, 4}}}};
    importWorkbook("SALARIES", "Matricule;Salaire;Horaire mensuel\n0001;1340;104\n");
    runMonths(1);
    for (const auto& [told, days] : steps) {
        if (*told == '\0')
            runMonths(1);
        else
            importWorkbook("SALARIES",
                           QString("Matricule;Salaire;Horaire mensuel;Entrée dans le poste\n"
                                   "0001;%1\n")
                               .arg(told));
        Days known;
        for (const F_HST_CHANGEMENT& each : all<F_HST_CHANGEMENT>()) {
            const QDate day = toQDate(each.ACH_Date);
            if (each.ACH_CodeMotifDADSU == "902")
                known.emplace_back(day.day(), day.month());
        }
        EXPECT_EQ(known, days) << told;
    }
    runMonths(1);
    importWorkbook("SALARIES", "Matricule;Coefficient;Entrée dans le poste\n0001;210;11/05/2026\n");
    EXPECT_THAT(remarksOfAll().toStdString(), Not(HasSubstr("Son salaire depuis")));
}

TEST_F(CorrectedWorkbook, WhatHeIsDeclaredAsHasTheCorrectedDayOfHisPost)
{
    const struct {
        const char *who, *columns, *former, *present;
    } changes[] = {{"0001", "Salaire;Horaire mensuel;Exercice du travail", "1340;104;Temps partiel",
                    "2000;151,67;Temps plein"},
                   {"0002", "Emploi;Code PCS", "Monteuse;675a", "Cheffe d'atelier;484a"}};
    const auto tell = [](const char* who, const QString& columns, const QString& values) {
        importWorkbook("SALARIES", "Matricule;" + columns + '\n' + who + ';' + values + '\n');
    };
    for (const auto& [who, columns, former, present] : changes)
        tell(who, columns, former);
    for (const QDate& since : {QDate(2026, 2, 1), QDate(2026, 3, 1), QDate(2026, 2, 9)}) {
        if (since.day() == 1)
            runMonths(1);
        for (const auto& [who, columns, former, present] : changes) {
            tell(who, QString(columns) + ";Entrée dans le poste",
                 QString(present) + since.toString(";dd/MM/yyyy"));
            std::vector<QDate> ends;
            for (const F_HST_DADSU& each : all<F_HST_DADSU>()) {
                if (each.SA_Matricule == who)
                    ends.push_back(toQDate(each.ADU_Date));
            }
            EXPECT_THAT(ends, ElementsAre(since.addDays(-1))) << who;
        }
    }
}

// The first workbook had forgotten the day.
TEST_F(CorrectedWorkbook, ARaiseThatWasToldWithoutItsDayTakesIt)
{
    hirePaid("0004", 2500);
    for (const char* who : {"0001", "0002", "0003", "0004"}) {
        hireDateIs(JourDepuisDate(1, 9, 2019))(who);
        select(who);
        fiche().FP_Affectation_.DateEntree = fiche().FP_Societe_.DateDEmbauche;
        save();
    }
    runMonths(2);
    importWorkbook("SALARIES", "Matricule;Salaire\n0001;2600\n0003;2600\n");
    importWorkbook("SALARIES", "Matricule;Salaire;Entrée dans le poste\n"
                               "0001;2600;16/03/2026\n0002;2600;16/03/2026\n"
                               "0003;2600;16/02/2026\n0004;2600;16/02/2026\n");
    const auto grossOf = [&](const char* who) {
        select(who);
        EXPECT_TRUE(calculate());
        return cumul(Cumul::Brut);
    };
    EXPECT_LT(grossOf("0002"), 2600);
    EXPECT_EQ(grossOf("0001"), grossOf("0002"));
    EXPECT_EQ(grossOf("0003"), grossOf("0004"));
    EXPECT_EQ(remarksOfAll().count("de 2 500,00 à 2 600,00"), 2);
}

// The user answers that their former situation was wrong: his first payslips had it.
TEST_F(CorrectedWorkbook, ACorrectedSituationCountsFromTheFirstDayOfWhoHasJustCome)
{
    const QScopedValueRollback since(
        situationSince, +[](void*, const char*, DayNumber& depuis) {
            depuis = 0;
            return true;
        });
    hireDateIs(JourDepuisDate(1, 9, 2022))("0001");
    hireDateIs(JourDepuisDate(5, 1, 2026))("0002");
    runMonths(1);
    importWorkbook("SALARIES", "Matricule;Salaire;Horaire mensuel\n"
                               "0001;2600;130\n0002;2700;130\n");
    const std::string said = remarksOfAll().toStdString();
    EXPECT_THAT(said, HasSubstr("changé le 05/01/2026, de 2 500,00 à 2 700,00"));
    EXPECT_THAT(said, Not(HasSubstr("à 2 600,00")));
}

// The user gives one day for all of a list. Some were hired since then.
TEST_F(CorrectedWorkbook, OtherHoursCountFromHisFirstDayIfHeCameLater)
{
    const QScopedValueRollback since(
        situationSince, +[](void*, const char*, DayNumber& depuis) {
            depuis = JourDepuisDate(5, 1, 2026);
            return true;
        });
    hireDateIs(JourDepuisDate(5, 1, 2026))("0002");
    hireDateIs(JourDepuisDate(12, 1, 2026))("0003");
    runMonths(1);
    importWorkbook("SALARIES", "Matricule;Salaire;Horaire mensuel\n"
                               "0001;2600;130\n0002;2600;130\n0003;2600;130\n");
    const std::string said = remarksOfAll().toStdString();
    EXPECT_THAT(said, HasSubstr("changé le 05/01/2026, de 2 500,00 à 2 600,00"));
    EXPECT_THAT(said, HasSubstr("changé le 12/01/2026, de 2 500,00 à 2 600,00"));
}

// January pays both salaries, so its payslip has neither: the next raise corrects nothing.
TEST_F(CorrectedWorkbook, ASalaryHasTheDayOfItsPostInAnotherPlaceToo)
{
    const auto sites = openFile<F_ETA>();
    *sites = all<F_ETA>().front();
    sites->ET_Code = "0009";
    ASSERT_TRUE(written(SCREER(sites)));
    importWorkbook("SALARIES", "Matricule;Établissement;Salaire;Entrée dans le poste\n"
                               "0001;0009;2700;16/01/2026\n");
    calculateAll();
    select("0001");
    EXPECT_GT(value(100), 2550);
    EXPECT_LT(value(100), 2650);
    runMonths(1);
    importWorkbook("SALARIES", "Matricule;Salaire\n0001;2750\n");
    EXPECT_THAT(remarksOfAll().toStdString(), Not(HasSubstr("Rappel de salaire")));
}

TEST_F(CorrectedWorkbook, ARaiseThatWasPaidIsCorrectedByTheNextList)
{
    const QScopedValueRollback<CalculDuRappel> program(calculDuRappel(), rappelDeSalaire);
    runMonths(1);
    const auto raised = [](const char* salary, const char* day) {
        return importWorkbook("SALARIES", QString("Matricule;Salaire;Entrée dans le poste\n"
                                                  "0001;%1;%2\n")
                                              .arg(salary, day))
            .toStdString();
    };
    const auto expectOwed = [&](const char* amount) {
        EXPECT_THAT(remarksOfAll().toStdString(),
                    HasSubstr("tapez " + std::string(amount) + " sur « Rappel de salaire »"));
    };
    raised("2700", "01/02/2026");
    runMonths(1);
    EXPECT_THAT(raised("2700", "15/02/2026"), HasSubstr("date du 15/02/2026"));
    expectOwed("-100,00");
    raised("2700", "01/02/2026"); // which was right
    EXPECT_THAT(remarksOfAll().toStdString(), Not(HasSubstr("Rappel de salaire")));
    raised("2650", "01/02/2026");
    expectOwed("-50,00");
    raised("2500", "01/02/2026"); // he had none
    expectOwed("-200,00");
    raised("2700", "01/02/2026");
    runMonths(1);
    raised("2700", "01/03/2026");
    expectOwed("-200,00");
    runMonths(1);
    expectOwed("-200,00"); // until it is answered
    typed(Rubrique::RappelDeSalaire, Element::MontantSalarial, -200)("0001");
    runMonths(1);
    EXPECT_THAT(remarksOfAll().toStdString(), Not(HasSubstr("Rappel de salaire")));
    const auto paidBy = [](const char* type, const char* salary) {
        importWorkbook("SALARIES",
                       QString("Matricule;Type de salaire;Salaire;Entrée dans le poste\n"
                               "0001;%1;%2;01/06/2026\n")
                           .arg(type, salary));
    };
    paidBy("Horaire", "18");
    runMonths(1);
    paidBy("Mensuel", "2700"); // as before
    expectOwed("-30,06");
}

// The first month that a company is paid here keeps no former salary.
TEST_F(CorrectedWorkbook, ARaiseOfTheFirstMonthIsCorrectedByTheNextList)
{
    const QScopedValueRollback<CalculDuRappel> program(calculDuRappel(), rappelDeSalaire);
    hireDateIs(JourDepuisDate(1, 9, 2022))("0001");
    const auto owed = [this](const char* salary) {
        importWorkbook("SALARIES", QString("Matricule;Salaire;Entrée dans le poste\n"
                                           "0001;%1;01/01/2026\n")
                                       .arg(salary));
        return remarksOfAll().toStdString();
    };
    EXPECT_THAT(owed("2600"), Not(HasSubstr("Rappel de salaire")));
    runMonths(1);
    EXPECT_THAT(owed("2500"), HasSubstr("tapez -100,00 sur « Rappel de salaire »"));
    EXPECT_THAT(owed("2700"), HasSubstr("tapez 100,00 sur « Rappel de salaire »"));
    EXPECT_THAT(owed("2600"), Not(HasSubstr("Rappel de salaire")));
}

// Agreements may be signed late, when somebody has been promoted or has left since.
TEST_F(CorrectedWorkbook, ARaiseOfFormerDaysCountsUntilWhatCameSince)
{
    const QScopedValueRollback<CalculDuRappel> program(calculDuRappel(), rappelDeSalaire);
    for (const char* who : {"0001", "0002"}) {
        select(who);
        fiche().FP_Affectation_.DateEntree = fiche().FP_Societe_.DateDEmbauche;
        save();
    }
    leavesOn(JourDepuisDate(30, 1, 2026))("0002");
    runMonths(1);
    const std::string said = importWorkbook("SALARIES", "Matricule;Salaire;Entrée dans le poste\n"
                                                        "0001;2700;16/02/2026\n"
                                                        "0001;2600;12/01/2026\n"
                                                        "0002;2600;02/01/2026\n")
                                 .toStdString();
    EXPECT_THAT(said, HasSubstr("depuis le 16/02/2026, et le garde"));
    EXPECT_THAT(said, HasSubstr("Il est parti. Son nouveau salaire date du 02/01/2026"));
    EXPECT_THAT(said, Not(HasSubstr("celle-ci la remplace")));
    EXPECT_THAT(remarksOfAll().toStdString(), HasSubstr("tapez 68,18 sur « Rappel de salaire »"));
    select("0001");
    EXPECT_NEAR(line(100).valeur(Element::MontantSalarial), 2650, 0.01); // half of the month
}

TEST_F(CorrectedWorkbook, NamesHoursAndWagesThatCannotBe)
{
    auto hired = [number = 10](const char* type, const char* pay, const char* hours) mutable {
        return importWorkbook("SALARIES",
                              QString("Matricule;Nom;Date d'embauche;Modèle de bulletin;"
                                      "Type de salaire;Salaire;Horaire mensuel\n"
                                      "00%1;N%1;05/01/2026;1;%2;%3;%4\n")
                                  .arg(number++)
                                  .arg(type, pay, hours))
            .toStdString();
    };
    EXPECT_THAT(hired("Mensuel", "1400", "24"), HasSubstr("donnez-en 104,00"));
    EXPECT_THAT(hired("Mensuel", "1900", "35"),
                HasSubstr("Son horaire est pris pour 35,00 h par mois"));
    EXPECT_THAT(hired("Horaire", "1900", "151,67"), HasSubstr("« Mensuel »"));
    for (const auto& [type, pay, hours] : {std::tuple("Mensuel", "400", "24"),
                                           {"Mensuel", "1400", "104"},
                                           {"Mensuel", "9000", "151,67"},
                                           {"Horaire", "45", "20"}})
        EXPECT_THAT(hired(type, pay, hours), Not(HasSubstr("heure")));
}

// The clock of his last week comes once his last payslip is closed, which paid it as planned.
TEST_F(CorrectedWorkbook, NamesALeaverWhomHisLastDaysOweSomething)
{
    const auto clocked = [](const char* person, const char* hours) {
        QString rows = "Matricule;Nature;Du;Au;Nombre\n";
        for (int day = 26; day <= 30; ++day)
            rows += QString("%1;1000;%2/01/2026;%2/01/2026;%3\n")
                        .arg(person, QString::number(day), day == 30 ? hours : "7");
        return importWorkbook("PT", rows).toStdString();
    };
    for (const char* leaver : {"0001", "0002"})
        leavesOn(JourDepuisDate(30, 1, 2026))(leaver);
    runMonths(1);
    const auto isOwed = HasSubstr("Le mois de ce départ est clôturé");
    EXPECT_THAT(clocked("0001", "7"), Not(isOwed));
    EXPECT_THAT(clocked("0002", "10"), isOwed);
}

} // namespace
} // namespace ravo::test

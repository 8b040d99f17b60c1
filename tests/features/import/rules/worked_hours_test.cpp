// Hours worked reach the payslip by many roads: the weekly grid, the time sheet, a time clock, a
// file of events. Whatever the order, the final hours give the pay.
#include "core/database/transaction.h"
#include "core/datamodel/records/F_DITPARFICHIER.h"
#include "core/datamodel/records/F_EVTPOS.h"
#include "core/datamodel/records/F_VALEURSGHRSAL.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/event_entry.h"
#include "core/payroll/events/event_run.h"
#include "core/payroll/events/overtime.h"
#include "core/payroll/events/time_batch.h"
#include "core/payroll/events/time_generation.h"
#include "core/payroll/events/week_grid.h"
#include "core/payroll/remarks/payslip_remarks.h"
#include "core/runtime/calendar.h"
#include "features/import/rules/import_run.h"
#include "support/core/sandbox.h"
#include "support/import/import_lines.h"
#include "support/payroll/payroll_fixture.h"

#include <random>

namespace ravo::test {
namespace {

// Of January 2026, whose 5th is a Monday.
DayNumber jan(int jour)
{
    return JourDepuisDate(jour, 1, 2026);
}

class WorkedHours : public PayrollTest {
protected:
    WorkedHours()
    {
        hirePaid("0001", 3033.40); // 20 an hour
        EXPECT_TRUE(installImportFormats());
        parametres.fichierImport = "heures.txt";
        parametres.fichierDefinition = "STANDARD";
        parametres.mode = ModeImportation::Remplace;
    }

    void work(const TravailDeTemps& travail)
    {
        select("0001");
        ASSERT_TRUE(editTemps(owner(), travail));
    }

    void type(DayNumber jour, double heures)
    {
        work([=](ContexteEvaluation& c) {
            enum { HeuresTravaillees = 1 };
            GrilleHebdomadaire grille(GrilleHebdomadaire::Reelle);
            grille.load(c, jour);
            grille.enter(c, HeuresTravaillees, daysBetween(grille.semaine().debut, jour), heures);
            return grille.save(c);
        });
    }

    void enterEvent(const char* nature, Periode jours, double nombre)
    {
        work([=](ContexteEvaluation& c) {
            F_GHRSAL saisi;
            giveNatureTo(saisi, *c.donnees->nature(ShortString<4>(nature)));
            saisi.EV_PeriodeDebut = jours.debut;
            saisi.EV_PeriodeFin = saisi.EV_DateValidite = jours.fin;
            saisi.CT_Nombre = Operand::ofValue(nombre, Operand::Entered);
            return createEvenementSaisi(c, saisi, true) && finishSaisie(c, {&saisi, 1});
        });
    }

    void cancel(const char* nature, DayNumber jour)
    {
        work([=](ContexteEvaluation& c) {
            const auto events =
                evenementsDuJour(c.donnees->file<F_GHRSAL>(), c.salarie->SA_No_Salarie,
                                 ShortString<4>(nature), jour);
            return std::ranges::all_of(events, [&](const F_GHRSAL& e) {
                return cancelEvenement(c, e) && recomputeHeures(c, {&e, 1});
            });
        });
    }

    void import(const QString& list, Cells cells)
    {
        cells["Matricule"] = "0001";
        writeFile("heures.txt", importLine(list, cells));
        ASSERT_EQ(importeDonnees(parametres), 0);
    }
    void punch(const QString& jour, const QString& from, const QString& to)
    {
        import("PT", {{"Nature", "1000"}, {"Du", jour}, {"Au", jour}, {"De", from}, { "À", to }});
    }

    void overtime()
    {
        work([](ContexteEvaluation& c) {
            const ParametresHeuresSup groupe = parametresHeuresSup(*c.donnees, *c.fiche);
            GHR_TraiteHSSalarie(c, groupe, periodeDesHeuresSup(*c.fiche, groupe, 0));
            return true;
        });
    }

    // Overtime at 25 % and at 50 %, hours of absence, overtime of the year.
    std::vector<double> paid()
    {
        overtime();
        select("0001");
        EXPECT_TRUE(calculate());
        return {value(200, Element::Nombre), value(210, Element::Nombre),
                value(400, Element::Nombre), fiche().FP_GHR_ContingentHSEnCours};
    }

    template <typename R>
    void forgetAll()
    {
        const auto file = openFile<R>();
        while (hasRecord(SPREMIERE(file, 1)))
            ASSERT_TRUE(written(SDETRUIRE(file)));
    }

    // And what files said of them: they weren't corrected.
    void forgetHours()
    {
        forgetAll<F_GHRSAL>();
        forgetAll<F_DITPARFICHIER>();
    }

    TParamImportation parametres;
};

TEST_F(WorkedHours, TheFinalHoursGiveThePayWhateverTheRoadAndTheOrder)
{
    // 9, 9, 9, 7 and 6 hours: 5 above 35. Then 7 hours of absence the next Monday.
    const std::vector<std::function<void()>> steps = {
        [this] { type(jan(5), 9); },
        [this] {
            enterEvent("1000", {jan(6), jan(6)}, 9);
        },
        [this] { punch("07/01/2026", "08:00", "17:00"); },
        [this] {
            enterEvent("1000", {jan(8), jan(8)}, 12);
            cancel("1000", jan(8));
        },
        [this] { type(jan(9), 9); },
        [this] {
            enterEvent("1100", {jan(9), jan(9)}, 3);
        },
        [this] {
            import("EV", {{"Nature", "0100"}, {"Du", "12/01/2026"}, {"Au", "12/01/2026"}, {
                              "Nombre",
                              "7"
                          }});
        }};
    std::vector<std::size_t> order(steps.size());
    std::iota(order.begin(), order.end(), 0);
    std::mt19937 random(7);
    for (int pass = 0; pass < 12; ++pass) {
        forgetHours();
        forgetAll<F_VALEURSGHRSAL>();
        forgetAll<F_EVTPOS>();
        std::string trace = pass % 2 ? "planned" : "not planned";
        if (pass % 2)
            work([](ContexteEvaluation& c) {
                GHR_GenereEtValoriseTemps(c, {.periode = {jan(1), jan(31)}, .automatique = true});
                return true;
            });
        for (const std::size_t step : order) {
            steps[step]();
            trace += ' ' + std::to_string(step);
            if (random() % 4 == 0) {
                paid();
                trace += " paid";
            }
        }
        SCOPED_TRACE(trace);
        const std::vector<double> first = paid();
        EXPECT_THAT(first, testing::ElementsAre(5, 0, 10, testing::_));
        EXPECT_EQ(paid(), first);
        std::ranges::shuffle(order, random);
    }
}

// Two more on Monday and a Saturday, in the week of two days of leave.
TEST_F(WorkedHours, OvertimeBesideLeaveIsPaidOnceWhoeverPaysTheLeave)
{
    for (const Byte fund : {0, 1}) {
        SCOPED_TRACE(int(fund));
        select("0001");
        fiche().FP_CodeCaisseDeCongesPayes = fund;
        save();
        if (fund == 0)
            enterEvent("0200", {jan(13), jan(14)}, 2);
        type(jan(12), 9);
        type(jan(17), 4);
        EXPECT_EQ(paid()[0], 6);
        EXPECT_EQ(remarquesDuBulletin(owner(), {jan(1), jan(31)}), QStringList());
    }
}

// Of the 5th.
QByteArray part(const char* from, const char* to)
{
    return importLine("PT", {{"Matricule", "0001"},
                             {"Nature", "1000"},
                             {"Du", "05/01/2026"},
                             {"Au", "05/01/2026"},
                             {"De", from},
                             {"À", to}});
}

TEST_F(WorkedHours, ADayClockedInTwoPartsHasTheHoursOfBoth)
{
    writeFile("heures.txt", part("08:00", "12:00") + part("13:00", "19:00"));
    for (int pass = 0; pass < 2; ++pass) {
        ASSERT_EQ(importeDonnees(parametres), 0);
        EXPECT_EQ(paid().front(), 3); // 10 hours, and 28 as planned
    }
    // What the clock says was worked: an absence takes nothing off it.
    enterEvent("1100", {jan(5), jan(5)}, 2);
    EXPECT_EQ(paid().front(), 3);
}

// Nights are counted from 21:00.
TEST_F(WorkedHours, ABreakTakesNightHoursWhereItWasClocked)
{
    const struct {
        const char *leaves, *isBack;
        double nights;
    } breaks[] = {{"18:00", "19:00", 2},
                  {"21:00", "22:00", 1},
                  {"20:30", "21:30", 1.5},
                  {"18:00", "18:30", 2}};
    for (const auto& pause : breaks) {
        writeFile("heures.txt", part("15:00", pause.leaves) + part(pause.isBack, "23:00"));
        ASSERT_EQ(importeDonnees(parametres), 0);
        select("0001");
        EXPECT_DOUBLE_EQ(constant("NUI_ICI"), pause.nights) << pause.leaves;
    }
}

// A time clock writes the lines of everybody in turn, and an electrician may work on two sites. The
// file may also come again, corrected.
TEST_F(WorkedHours, ADayCountsWholeWhateverStandsBetweenItsLines)
{
    hirePaid("0002", 3033.40);
    writeFile("heures.txt", importLine("A1", {{"Code", "PONT"}, {"Intitulé", "Pont"}}) +
                                importLine("A1", {{"Code", "GARE"}, {"Intitulé", "Gare"}}));
    ASSERT_EQ(importeDonnees(parametres), 0);
    const auto line = [](const char* person, const char* from, const char* to, const char* site) {
        return importLine("PT", {{"Matricule", person},
                                 {"Nature", "1000"},
                                 {"Du", "05/01/2026"},
                                 {"Au", "05/01/2026"},
                                 {"De", from},
                                 {"À", to},
                                 {"Affectation 1", site}});
    };
    const auto hours = [&](const char* person) {
        select(person);
        std::map<std::string, double> bySite;
        for (const F_GHRSAL& e : all<F_GHRSAL>()) {
            if (e.SA_No_Salarie == fiche().SA_No_Salarie && e.NE_CodeNature == "1000" &&
                e.EV_PeriodeDebut == jan(5))
                bySite[e.GT_Affectation1.text().trimmed().toStdString()] += e.EV_Valeur;
        }
        return bySite;
    };
    using Hours = std::map<std::string, double>;
    const struct {
        QByteArray lines;
        Hours first, second;
    } cases[] = {
        {line("0001", "08:00", "12:00", "PONT") + line("0002", "08:00", "12:00", "PONT") +
             line("0001", "13:00", "15:00", "GARE") + line("0002", "13:00", "17:00", "PONT") +
             line("0001", "15:00", "19:00", "PONT"),
         {{"PONT", 8}, {"GARE", 2}},
         {{"PONT", 8}}},
        {line("0001", "08:00", "12:00", "GARE") + line("0002", "08:00", "12:00", "PONT") +
             line("0001", "13:00", "19:00", "GARE"),
         {{"GARE", 10}},
         {{"PONT", 4}}},
        // A line that stands twice, and one that is put right.
        {line("0001", "08:00", "12:00", "GARE") + line("0001", "13:00", "19:00", "GARE") +
             line("0002", "08:00", "12:00", "PONT") + line("0002", "13:00", "17:00", "PONT") +
             line("0001", "08:00", "12:00", "GARE") + line("0002", "13:00", "15:00", "PONT"),
         {{"GARE", 10}},
         {{"PONT", 6}}},
        // An evening that didn't go on after midnight, and an afternoon on another site.
        {line("0001", "14:00", "18:00", "GARE") + line("0001", "19:00", "02:00", "GARE") +
             line("0002", "08:00", "12:00", "PONT") + line("0002", "13:00", "17:00", "PONT") +
             line("0001", "12:00", "18:00", "GARE") + line("0001", "19:00", "23:00", "GARE") +
             line("0002", "13:00", "17:00", "GARE"),
         {{"GARE", 10}},
         {{"PONT", 4}, {"GARE", 4}}},
        // One that ended earlier, told again in one line.
        {line("0001", "13:00", "17:00", "GARE") + line("0001", "18:00", "01:00", "GARE") +
             line("0002", "08:00", "12:00", "PONT") + line("0001", "13:00", "23:00", "GARE"),
         {{"GARE", 10}},
         {{"PONT", 4}}}};
    for (const auto& c : cases) {
        for (int pass = 0; pass < 2; ++pass) {
            writeFile("heures.txt", c.lines);
            ASSERT_EQ(importeDonnees(parametres), 0);
            EXPECT_EQ(hours("0001"), c.first);
            EXPECT_EQ(hours("0002"), c.second);
            EXPECT_EQ(paid().front(), 3); // 10 hours, and 28 as planned
        }
    }
}

// Whether its line gives the day on which it ends or not, it takes the place of the planned hours,
// and a Sunday night belongs to the week that ends.
TEST_F(WorkedHours, ANightBelongsToTheDayOnWhichItStarts)
{
    const auto night = [](const char* from, const char* to, const char* start, const char* end) {
        return importLine("PT", {{"Matricule", "0001"},
                                 {"Nature", "1000"},
                                 {"Du", from},
                                 {"Au", to},
                                 {"De", start},
                                 {"À", end}});
    };
    for (const bool dated : {false, true}) {
        const auto fin = [=](const char* same, const char* next) { return dated ? next : same; };
        forgetHours();
        forgetAll<F_VALEURSGHRSAL>();
        for (int jour = 5; jour <= 9; ++jour)
            type(jan(jour), 7);
        // The end of one night and the start of the next are both work of the 6th.
        writeFile("heures.txt",
                  night("05/01/2026", fin("05/01/2026", "06/01/2026"), "21:00", "06:00") +
                      night("06/01/2026", "06/01/2026", "07:00", "09:00") +
                      night("06/01/2026", fin("06/01/2026", "07/01/2026"), "22:00", "05:00") +
                      night("11/01/2026", fin("11/01/2026", "12/01/2026"), "21:00", "01:00"));
        for (int pass = 0; pass < 2; ++pass) {
            ASSERT_EQ(importeDonnees(parametres), 0);
            // 9, 9, 7, 7, 7 and 4 hours.
            EXPECT_EQ(paid().front(), 8) << dated << pass;
            EXPECT_EQ(paid().at(1), 0) << dated << pass;
        }
    }
}

// 8 hours instead of 7. The clock gives the date of the morning, repeats a line, or sees a pause.
TEST_F(WorkedHours, ANightIsOfTheDayThatItBegins)
{
    const auto night = [](const char* until, const char* from, const char* to,
                          const char* nature = "1000") {
        return importLine("PT", {{"Matricule", "0001"},
                                 {"Nature", nature},
                                 {"Du", "05/01/2026"},
                                 {"Au", until},
                                 {"De", from},
                                 {"À", to}});
    };
    const QByteArray whole = night("06/01/2026", "22:00", "06:00");
    for (const QByteArray& lines :
         {whole, whole + whole, night("05/01/2026", "22:00", "06:00") + whole,
          night("05/01/2026", "20:00", "22:00") + night("06/01/2026", "23:00", "05:00"),
          night("06/01/2026", "16:00", "00:00"), night("06/01/2026", "22:00", "06:00", "")}) {
        SCOPED_TRACE(lines.toStdString());
        forgetHours();
        writeFile("heures.txt", lines);
        ASSERT_EQ(importeDonnees(parametres), 0);
        EXPECT_EQ(paid().front(), 1);
    }
}

// Between it and the day's shift lie hours of the night that he didn't work.
TEST_F(WorkedHours, ACallOutInTheNightIsAShiftOfItsOwn)
{
    const struct {
        const char *from, *to;
        std::vector<double> shifts;
    } calls[] = {{"02:00", "04:00", {2, 7}},
                 {"22:00", "23:30", {7, 1.5}},
                 {"17:00", "22:00", {12}}}; // he stayed on
    for (const auto& [from, to, shifts] : calls) {
        forgetHours();
        forgetAll<F_VALEURSGHRSAL>();
        QByteArray lines;
        const std::map<QString, QString> clocked{
            {from, to}, {"08:30", "12:00"}, {"13:00", "16:30"}};
        for (const auto& [start, end] : clocked)
            lines += importLine("PT", {{"Matricule", "0001"},
                                       {"Nature", "1000"},
                                       {"Du", "05/01/2026"},
                                       {"Au", "05/01/2026"},
                                       {"De", start},
                                       {"À", end}});
        writeFile("heures.txt", lines);
        ASSERT_EQ(importeDonnees(parametres), 0);
        std::map<int, double> heures;
        for (const F_GHRSAL& e : records(openFile<F_GHRSAL>(), 1)) {
            if (e.EV_PeriodeDebut == jan(5) && e.NE_CodeNature == ShortString<4>("1000"))
                heures[e.EV_HeureDebut] += e.EV_Valeur;
        }
        std::vector<double> found;
        for (const auto& [debut, valeur] : heures)
            found.push_back(valeur);
        EXPECT_EQ(found, shifts) << from;
    }
}

// Before and after its break, each with its own date: no day of work from 1:00 to 23:00.
TEST_F(WorkedHours, ANightClockedInTwoPartsHasAllItsHours)
{
    const auto part = [](const char* day, const char* from, const char* to) {
        return importLine("PT", {{"Matricule", "0001"},
                                 {"Nature", "1000"},
                                 {"Du", day},
                                 {"Au", day},
                                 {"De", from},
                                 {"À", to}});
    };
    const QByteArray nights =
        part("05/01/2026", "20:00", "23:00") + part("06/01/2026", "01:00", "05:00") +
        part("06/01/2026", "20:00", "23:00") + part("07/01/2026", "01:00", "05:00") +
        part("07/01/2026", "14:00", "20:00");
    const QByteArray evening = part("08/01/2026", "21:00", "23:00");
    const QByteArray last = part("09/01/2026", "09:00", "16:00");
    const auto said = [this](const QByteArray& lines) {
        QStringList report;
        parametres.valeurConfirmation = &report;
        parametres.procRapport = [](void* to, const LigneImportation& line) {
            *static_cast<QStringList*>(to) << line.message;
        };
        writeFile("heures.txt", lines);
        EXPECT_EQ(importeDonnees(parametres), 0);
        select("0001");
        return report.join('\n').toStdString();
    };
    const auto isGone = testing::HasSubstr("ne sont plus dans ce fichier");
    EXPECT_THAT(said(nights + evening + last), Not(isGone));
    EXPECT_EQ(constant("NUI_ICI"), 2 * 6 + 2);
    // The clock was corrected; or a few of its lines are.
    EXPECT_THAT(said(nights + last), testing::AllOf(isGone, testing::HasSubstr("(08/01/2026)")));
    EXPECT_THAT(said(part("05/01/2026", "20:00", "23:00") + last), Not(isGone));

    // The next file begins with the evening after a night, whose end it doesn't have.
    forgetHours();
    said(nights);
    const QByteArray next = part("07/01/2026", "20:00", "23:00");
    EXPECT_THAT(said(next + part("08/01/2026", "01:00", "05:00")), Not(isGone));
    EXPECT_EQ(constant("NUI_ICI"), 3 * 6);
    said(part("06/01/2026", "20:00", "23:00") + next);
    EXPECT_EQ(constant("NUI_ICI"), 3 * 6 - 4) << "that night was shorter";
}

// Three nights, of which the second stops at its break. A file gives both parts the date of the
// night, or each its own, and another one may go on with the last night.
TEST_F(WorkedHours, ANightInTwoPartsHasItsHoursHoweverTheFileDatesThem)
{
    const auto evening = [](int day) {
        return importLine("PT", {{"Matricule", "0001"},
                                 {"Du", QString("%1/01/2026").arg(day, 2, 10, QChar('0'))},
                                 {"De", "19:00"},
                                 {"À", "01:00"}});
    };
    const auto morning = [](int day) {
        return importLine("PT", {{"Matricule", "0001"},
                                 {"Du", QString("%1/01/2026").arg(day, 2, 10, QChar('0'))},
                                 {"De", "01:20"},
                                 {"À", "07:00"}});
    };
    const QByteArray first = evening(5) + morning(6) + evening(6) + evening(7);
    const QByteArray byNight = evening(5) + morning(5) + evening(6) + evening(7) + morning(7);
    const std::vector<QByteArray> tellings[] = {
        {byNight},
        {byNight, byNight},
        {first + morning(8)},
        {morning(8) + evening(7) + evening(6) + morning(6) + evening(5)},
        {first, morning(8)},
        {first, morning(8), first},
        {morning(8), first + morning(8)},
        {evening(5) + morning(5) + evening(6) + morning(6) + evening(7) + morning(7), byNight}};
    for (const std::vector<QByteArray>& files : tellings) {
        SCOPED_TRACE(&files - tellings);
        forgetHours();
        for (const QByteArray& lines : files) {
            writeFile("heures.txt", lines);
            ASSERT_EQ(importeDonnees(parametres), 0);
        }
        std::map<int, double> hours;
        for (const F_GHRSAL& e : records(openFile<F_GHRSAL>(), 1)) {
            if (e.EV_PeriodeDebut <= jan(7))
                hours[e.EV_PeriodeDebut - jan(0)] += e.EV_Valeur;
        }
        EXPECT_THAT(hours,
                    testing::ElementsAre(testing::Pair(5, testing::DoubleNear(11.67, 0.01)),
                                         testing::Pair(6, 6),
                                         testing::Pair(7, testing::DoubleNear(11.67, 0.01))));
    }
}

// The clock of another site has its own file. A day that comes again corrected has some of its
// former times.
TEST_F(WorkedHours, ADayOfAnotherFileThatIsReplacedIsNamed)
{
    const auto said = [this](const char* from, const char* to) {
        QStringList report;
        parametres.valeurConfirmation = &report;
        parametres.procRapport = [](void* lines, const LigneImportation& line) {
            *static_cast<QStringList*>(lines) << line.message;
        };
        punch("05/01/2026", from, to);
        parametres.procRapport = {};
        return report.join('\n').toStdString();
    };
    const auto isNamed = testing::HasSubstr("sont remplacées (05/01/2026)");
    EXPECT_THAT(said("05:00", "12:30"), Not(isNamed));
    EXPECT_THAT(said("05:00", "13:00"), Not(isNamed));
    EXPECT_THAT(said("14:00", "17:00"), isNamed);
}

TEST_F(WorkedHours, ADayWithoutItsArrivalOrItsDepartureIsNotCounted)
{
    punch("05/01/2026", "", "12:00");
    punch("06/01/2026", "08:00", "");
    EXPECT_EQ(paid().front(), 0);
    punch("06/01/2026", "00:00", "08:00"); // 28 hours as planned
    EXPECT_EQ(paid().front(), 1);
}

TEST_F(WorkedHours, TheHoursOfAWeekEnteredAtOnceAreThoseOfItsDays)
{
    enterEvent("1000", {jan(5), jan(11)}, 45);
    EXPECT_THAT(paid(), testing::ElementsAre(8, 2, 0, testing::_));
    type(jan(5), 7);
    EXPECT_EQ(paid().front(), 8);
}

} // namespace
} // namespace ravo::test

// An absence is one thing, wherever it is typed and wherever it is changed. Each way of entering it
// meets each change that each other way allows: at the end everything is as if its last state alone
// had been entered, or the user has been told. A new way is a line of the table; so is a new
// change.
#include "core/database/transaction.h"
#include "core/datamodel/records/FWF_CONGE.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/entry/absence_table.h"
#include "core/payroll/events/absence_checks.h"
#include "core/payroll/events/event_entry.h"
#include "core/payroll/events/leave_requests.h"
#include "core/payroll/events/recording.h"
#include "core/payroll/events/stoppage_entry.h"
#include "core/payroll/events/time_batch.h"
#include "core/runtime/calendar.h"
#include "features/import/rules/import_run.h"
#include "support/core/sandbox.h"
#include "support/import/import_lines.h"
#include "support/import/workbooks.h"
#include "support/payroll/month_fixture.h"

#include <random>

namespace ravo::test {
namespace {

constexpr Periode none{};

DayNumber date(int jour, int mois)
{
    return JourDepuisDate(jour, mois, 2026);
}

// What the program says of it; whoever is asked says no. Cases run in a transaction that is undone.
class Said : public RecordedInteraction {
public:
    int showMessage(const BoxMessage& message) override
    {
        texts << message.text();
        return Reponse::Non;
    }
    QStringList texts;
};

// Typed with the number of the hours that it takes, where the others count for themselves.
const QString typedNature = "0100";
// What the leave of a member of a leave fund becomes.
const QString parLaCaisse = "0250";

double hoursOf(Periode jours)
{
    double hours = 0;
    for (int jour = jours.debut; jour <= jours.fin; ++jour) {
        const JourSemaine rang = JourDeLaSemaine(DayNumber(jour));
        hours += rang == Samedi || rang == Dimanche ? 0 : 7;
    }
    return hours;
}

bool overlap(Periode a, Periode b)
{
    return a.debut <= b.fin && b.debut <= a.fin;
}

struct Way {
    const char* name;
    QStringList natures;
    bool corrects = false; // any absence that no stoppage made, without a question
    // From one state to another; `none` is before it is entered, or once it is cancelled. Answers
    // false when this way has no such change.
    std::function<bool(const QString& nature, Periode from, Periode to)> change;
};

class AbsenceWays : public ::testing::Test, public MonthCompany {
protected:
    AbsenceWays()
    {
        hirePaid("0001", 3033.40); // 20 an hour
        EXPECT_TRUE(installImportFormats());
        parametres.fichierImport = "absences.txt";
        parametres.fichierDefinition = "STANDARD";
        parametres.mode = ModeImportation::Remplace;
        parametres.valeurConfirmation = &said;
        parametres.procRapport = [](void* self, const LigneImportation& line) {
            if (line.numero != 0)
                static_cast<Said*>(self)->texts << line.message;
        };
    }

    // --- The ways

    bool onThePayslip(const QString& nature, Periode from, Periode to)
    {
        select("0001");
        TTabABS table(owner(), OptionNature::AbsenceReelle);
        table.TABABS_ChargeAbsences();
        int row = 0;
        while (from != none && table.ligne(row).EV_PeriodeDebut != from.debut)
            ++row;
        if (from != none && table.vientDUnArret(row)) {
            said.texts << "where to go";
            return true;
        }
        if (from == none)
            table.setNature(row = table.count() - 1, *table.nature(ShortString<4>(nature)));
        if (from == none && nature == typedNature)
            table.setNombre(row, Operand::ofValue(hoursOf(to)));
        if (to == none) {
            table.TABABS_SupprimeLigne(row);
        } else {
            table.setDebut(row, to.debut);
            table.setFin(row, to.fin);
        }
        if (table.confirme()) {
            EXPECT_TRUE(table.TABABS_EnregistreAbsences() && table.valorise(owner()));
        }
        save();
        return true;
    }

    bool work(const TravailDeTemps& travail)
    {
        select("0001");
        return editTemps(owner(), travail);
    }

    // The user opens the row of one of its parts: the first, or the last.
    bool inTheTimeSheet(bool last, const QString& nature, Periode from, Periode to)
    {
        std::optional<F_GHRSAL> row;
        for (const F_GHRSAL& e : all<F_GHRSAL>()) {
            const bool isOfIt = e.NE_CodeNature == nature || e.NE_CodeNature == parLaCaisse;
            if (isOfIt && !isCancelled(e) &&
                (last ? e.EV_PeriodeFin == from.fin : e.EV_PeriodeDebut == from.debut))
                row = e;
        }
        F_GHRSAL seen, typed;
        bool wanted = true;
        select("0001");
        {
            ContexteEvaluation contexte(owner());
            if (from == none)
                giveNatureTo(typed, *contexte.donnees->nature(ShortString<4>(nature)));
            else
                typed = seen = evenementAMontrer(contexte, *row);
            typed.EV_PeriodeDebut = to.debut;
            typed.EV_PeriodeFin = to.fin;
            if (from == none && nature == typedNature)
                typed.CT_Nombre = Operand::ofValue(hoursOf(to), Operand::Entered);
            F_GHRSAL next = typed;
            prepareSaisie(contexte, seen, next);
            wanted = to == none || confirmeLesAbsences(contexte, {&next, 1});
        }
        if (!wanted)
            return true;
        work([&](ContexteEvaluation& c) {
            if (to == none)
                return cancelEvenement(c, seen);
            return (from == none ? createEvenementSaisi(c, typed, false)
                                 : editEvenementSaisi(c, seen, typed)) &&
                   finishSaisie(c, {&typed, 1});
        });
        return true;
    }

    bool inTheStoppages(const QString& nature, Periode from, Periode to)
    {
        F_ArretDeTravail arret;
        for (const F_ArretDeTravail& each : all<F_ArretDeTravail>()) {
            if (each.ARR_DateDeDebut == from.debut)
                arret = each;
        }
        // On other days it is another absence.
        if (arret.IdArretDeTravail == 0 && from != none && !overlap(from, to))
            return false;
        if (to == none) {
            return work([&](ContexteEvaluation& c) { return deleteArret(c, arret); });
        }
        select("0001");
        arret.SA_NumeroSal = fiche().SA_No_Salarie;
        arret.NE_CodeNature = nature;
        arret.ARR_DateDeDebut = to.debut;
        arret.ARR_DateDeFin = to.fin;
        if (confirmeArret(owner(), arret, {}))
            work([&](ContexteEvaluation& c) { return saveArret(c, arret, {}); });
        return true;
    }

    // A request cannot be changed: the employee asks again.
    bool byRequest(const QString& nature, Periode from, Periode to)
    {
        if (to == none || (from != none && !overlap(from, to)))
            return false;
        create<FWF_CONGE>([&](FWF_CONGE& demande) {
            demande.SA_Matricule = "0001";
            demande.NE_Code = nature;
            demande.CON_DateDebut = to.debut;
            demande.CON_DateFin = to.fin;
        });
        select("0001");
        LotDeTemps lot(owner());
        const auto transfer = [](ContexteEvaluation& c) {
            return GHR_DeverseConges(c, DateSansFin);
        };
        EXPECT_EQ(lot.process(transfer), IssueTemps::Fait);
        said.texts << lot.anomalies();
        lot.commit();
        return true;
    }

    bool byImport(const QString& nature, Periode from, Periode to)
    {
        const bool imported = std::ranges::any_of(all<F_GHRSAL>(), [](const F_GHRSAL& e) {
            return e.EV_FlagsControl.test(EtatEvenement::Importe);
        });
        if (to == none || (from != none && !imported && !overlap(from, to)))
            return false;
        const auto text = [](DayNumber jour) { return FormateDate(jour); };
        writeFile("absences.txt",
                  importLine(
                      "ABSENCES",
                      {{"Matricule", "0001"},
                       {"Nature", nature},
                       {"Nombre", nature == typedNature ? QString::number(hoursOf(to)) : QString()},
                       {"Du", text(to.debut)},
                       {"Au", text(to.fin)}}));
        EXPECT_EQ(importeDonnees(parametres), 0);
        return true;
    }

    int playChanges(const QStringList& natures);

    // --- What it comes to

    // Plays these months, and answers all that the payslips hold.
    QStringList outcome(int months = 3)
    {
        runMonths(months);
        return closedPayslips();
    }

    static std::string difference(const QStringList& now, const QStringList& expected)
    {
        QStringList lines;
        for (const QString& line : now)
            lines << (expected.contains(line) ? QString() : "\n  + " + line);
        for (const QString& line : expected)
            lines << (now.contains(line) ? QString() : "\n  - " + line);
        return lines.join("").toStdString();
    }

    Said said;
    TParamImportation parametres;

    const std::vector<Way> ways{
        {"the payslip",
         {"0100", "0110", "0200"},
         true,
         std::bind_front(&AbsenceWays::onThePayslip, this)},
        {"the time sheet",
         {"0100", "0110", "0200"},
         true,
         std::bind_front(&AbsenceWays::inTheTimeSheet, this, false)},
        {"the calendar",
         {"0100", "0110", "0200"},
         true,
         std::bind_front(&AbsenceWays::inTheTimeSheet, this, true)},
        {"the stoppages", {"0110"}, false, std::bind_front(&AbsenceWays::inTheStoppages, this)},
        {"a request", {"0200"}, false, std::bind_front(&AbsenceWays::byRequest, this)},
        {"an import",
         {"0100", "0110", "0200"},
         false,
         std::bind_front(&AbsenceWays::byImport, this)},
    };
};

// Answers how many changes it played.
int AbsenceWays::playChanges(const QStringList& natures)
{
    const Periode first{date(26, 1), date(6, 2)};
    const std::pair<const char*, Periode> changes[] = {
        {"shortened to one month", {date(26, 1), date(28, 1)}},
        {"shortened", {date(26, 1), date(3, 2)}},
        {"lengthened", {date(22, 1), date(10, 2)}},
        {"moved", {date(16, 2), date(20, 2)}},
        {"cancelled", none},
        {"entered again", first},
    };
    int played = 0;
    for (const QString& nature : natures) {
        std::map<std::pair<DayNumber, DayNumber>, QStringList> alone;
        const auto isAlone = [&](Periode state) -> const QStringList& {
            const std::pair key(state.debut, state.fin);
            if (!alone.contains(key)) {
                reopen();
                const Transaction undone;
                if (state != none)
                    inTheTimeSheet(false, nature, none, state);
                alone[key] = outcome();
            }
            return alone[key];
        };
        for (const Way& enter : ways) {
            for (const Way& change : ways) {
                if (!enter.natures.contains(nature) || !change.natures.contains(nature))
                    continue;
                for (const auto& [name, state] : changes) {
                    const QStringList expected = isAlone(state);
                    const QStringList before = isAlone(first);
                    reopen();
                    const Transaction undone;
                    EXPECT_TRUE(enter.change(nature, none, first));
                    said.texts.clear();
                    const bool again = state == first;
                    if (!change.change(nature, again ? none : first, state))
                        continue;
                    const QStringList told = said.texts;
                    const QStringList now = outcome();
                    ++played;
                    const bool silent =
                        change.corrects && !again && QByteArray(enter.name) != "the stoppages";
                    EXPECT_TRUE(now == expected || (!silent && !told.isEmpty()))
                        << nature.toStdString() << " entered by " << enter.name << ", " << name
                        << " by " << change.name << difference(now, expected);
                    // Whoever was asked said no.
                    if (!told.isEmpty() && QByteArray(change.name) != "an import") {
                        EXPECT_TRUE(now == expected || now == before)
                            << nature.toStdString() << " entered by " << enter.name << ", " << name
                            << " by " << change.name << ": " << told.join('|').toStdString();
                    }
                }
            }
        }
    }
    return played;
}

TEST_F(AbsenceWays, TheLastStateAloneCountsOrTheUserIsTold)
{
    EXPECT_GT(playChanges({"0100", "0110", "0200"}), 150);
}

TEST_F(AbsenceWays, TheLeaveThatAFundPaysFollowsThemToo)
{
    fiche().FP_CodeCaisseDeCongesPayes = 1;
    save();
    EXPECT_GT(playChanges({"0200"}), 50);
}

// Also when it is told a month or two late. These days have no public holiday, which he would be
// paid.
TEST_F(AbsenceWays, TheLeaveThatAFundPaysIsAnUnpaidAbsence)
{
    fiche().FP_CodeCaisseDeCongesPayes = 1;
    save();
    std::mt19937 random(1);
    for (int story = 0; story < 12; ++story) {
        const DayNumber start = addDays(date(5, 1), int(random() % 40));
        const Periode jours{start, addDays(start, 2 + int(random() % 40))};
        const auto play = [&](const QString& nature) {
            reopen();
            const Transaction undone;
            runMonths(story % 3);
            inTheTimeSheet(false, nature, none, jours);
            // But for the hours that earn no leave: only the unpaid ones do that.
            QStringList lines = outcome(4 - story % 3);
            lines.removeIf([](const QString& line) { return line.contains("cumul 148:"); });
            return lines;
        };
        const QStringList leave = play("0200"), unpaid = play("0100");
        EXPECT_EQ(leave, unpaid) << story << ": " << FormateDate(jours.debut).toStdString()
                                 << " to " << FormateDate(jours.fin).toStdString()
                                 << difference(leave, unpaid);
    }
}

// A number of days stands for its share of the dates, by each one's own hours: a whole week has
// six, of which he works five.
TEST_F(AbsenceWays, TheLeaveOfAFundHasTheHoursOfItsDaysTakenOrGivenBack)
{
    const std::pair<const char*, double> people[] = {{"0001", 7}, {"0002", 7.8}, {"0003", 4.8}};
    for (const auto& [person, contract] : {std::pair("0002", 169), {"0003", 104}}) {
        hirePaid(person, 2600);
        enterCumul(Cumul::HoraireContrat, contract);
        save();
    }
    const auto enter = [&](const char* days, const char* number) {
        QString rows = "Matricule;Nature;Du;Au;Nombre\n";
        for (const auto& [person, hours] : people)
            rows += QString("%1;0200;%2;%3\n").arg(person, days, number);
        importWorkbook("ABSENCES", rows);
    };
    const auto expectDays = [&](const QString& days, double number) {
        const DayNumber start = date(days.left(2).toInt(), days.mid(3, 2).toInt());
        for (const auto& [person, hours] : people) {
            select(person);
            const int salarie = fiche().SA_No_Salarie;
            const auto stored = all<F_GHRSAL>();
            const auto last =
                std::ranges::find_if(stored.rbegin(), stored.rend(), [&](const F_GHRSAL& e) {
                    return e.SA_No_Salarie == salarie && e.EV_PeriodeDebut == start;
                });
            ASSERT_NE(last, stored.rend());
            EXPECT_EQ(last->NE_CodeNature.text(), parLaCaisse);
            EXPECT_NEAR(last->EV_Valeur, number * hours, 0.01)
                << person << " on " << days.toStdString();
        }
    };
    for (const auto& [person, hours] : people) {
        select(person);
        fiche().FP_CodeCaisseDeCongesPayes = 1;
        save();
    }
    const struct {
        const char *days, *number;
        double worked;
    } taken[] = {{"05/01/2026;10/01/2026", "6", 5},
                 {"12/01/2026;24/01/2026", "6", 5},
                 {"26/01/2026;26/01/2026", "0,5", 0.5}},
      back[] = {{"05/01/2026;10/01/2026", "-6", -5}, {"15/01/2026;17/01/2026", "-3", -2}};
    for (const auto& c : taken) {
        enter(c.days, c.number);
        expectDays(c.days, c.worked);
    }
    runMonths(1);
    for (const auto& c : back) {
        enter(c.days, c.number);
        expectDays(c.days, c.worked);
    }
}

// He became a member after it.
TEST_F(AbsenceWays, LeaveThatTheEmployerPaidIsGivenBackToHim)
{
    const char* days = "Matricule;Nature;Du;Au;Nombre\n0001;0200;05/01/2026;10/01/2026;%1\n";
    importWorkbook("ABSENCES", QString(days).arg(6));
    runMonths(1);
    const double paid = totalsOf("0001", Cumul::Brut).Annee;
    fiche().FP_CodeCaisseDeCongesPayes = 1;
    save();
    importWorkbook("ABSENCES", QString(days).arg(-6));
    select("0001");
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(400), 0);
    EXPECT_NEAR(paid + cumul(Cumul::Brut), 2 * 3033.40, 0.01);
}

// On any days, by whoever may correct it without a question; the same in each test.
TEST_F(AbsenceWays, SeveralChangesInARowEndAsTheLastStateAlone)
{
    const std::span correcting = std::span(ways).first(3);
    for (unsigned seed = 1; seed <= 20; ++seed) {
        std::mt19937 random(seed);
        const auto upTo = [&random](int limit) { return int(random() % unsigned(limit)); };
        const QString nature = upTo(2) == 0 ? "0110" : "0200";
        Periode state = none;
        QString story = nature;
        const auto play = [&](const auto& act) {
            reopen();
            const Transaction undone;
            act();
            return outcome();
        };
        const QStringList now = play([&] {
            for (int change = 0; change < 5; ++change) {
                const Way& way = correcting[std::size_t(upTo(3))];
                const DayNumber start = addDays(date(10, 1), upTo(40));
                const bool cancels = state != none && upTo(5) == 0;
                // A weekend alone has a question.
                const Periode next = cancels ? none : Periode{start, addDays(start, 2 + upTo(30))};
                way.change(nature, state, next);
                state = next;
                story += QString("\n  by %1: %2 to %3")
                             .arg(way.name, FormateDate(next.debut), FormateDate(next.fin));
            }
        });
        const QStringList alone = play([&] {
            if (state != none)
                inTheTimeSheet(false, nature, none, state);
        });
        EXPECT_TRUE(now == alone && said.texts.isEmpty())
            << story.toStdString() << difference(now, alone) << said.texts.join('|').toStdString();
    }
}

// January is closed with the days that it withheld: only the others may still change.
TEST_F(AbsenceWays, WhatAClosedMonthHasWithheldStaysAndTheRestFollows)
{
    const Periode first{date(26, 1), date(6, 2)};
    const Periode open{date(1, 2), date(6, 2)};
    const std::tuple<const char*, Periode, Periode> changes[] = {
        {"shortened", {date(1, 2), date(3, 2)}, {date(26, 1), date(3, 2)}},
        {"lengthened", {date(1, 2), date(10, 2)}, {date(26, 1), date(10, 2)}},
        {"cancelled", none, {date(26, 1), date(31, 1)}},
    };
    for (const QString nature : {"0100", "0110", "0200"}) {
        for (const Way& enter : ways) {
            for (const Way& change : std::span(ways).first(3)) {
                if (!enter.natures.contains(nature))
                    continue;
                for (const auto& [name, state, whole] : changes) {
                    QStringList expected, before, now, told;
                    const auto play = [&](QStringList& outcome, const auto& act) {
                        reopen();
                        const Transaction undone;
                        act();
                        outcome = this->outcome(2);
                    };
                    play(expected, [&] {
                        inTheTimeSheet(false, nature, none, whole);
                        runMonths(1);
                    });
                    play(before, [&] {
                        enter.change(nature, none, first);
                        runMonths(1);
                    });
                    play(now, [&] {
                        enter.change(nature, none, first);
                        runMonths(1);
                        said.texts.clear();
                        change.change(nature, open, state);
                        told = said.texts;
                    });
                    const bool silent = QByteArray(enter.name) != "the stoppages";
                    EXPECT_TRUE(now == expected || (!silent && now == before && !told.isEmpty()))
                        << nature.toStdString() << " entered by " << enter.name << ", " << name
                        << " by " << change.name << difference(now, expected);
                }
            }
        }
    }
}

} // namespace
} // namespace ravo::test

// What a workbook tells again changes nothing, and what it corrects replaces what a former one
// gave, as far as no payslip has paid it. Each story is told in two ways, which end with the same
// payslips.
#include "core/datamodel/records/F_PARFOR_GHR_PSEM.h"
#include "core/datamodel/records/F_PER.h"
#include "core/datamodel/records/F_VAN.h"
#include "core/payroll/entry/absence_table.h"
#include "core/payroll/events/company_calendar.h"
#include "core/payroll/events/stoppage_entry.h"
#include "core/payroll/events/time_generation.h"
#include "core/payroll/events/time_tables.h"
#include "core/payroll/events/week_grid.h"
#include "core/payroll/events/worked_shifts.h"
#include "core/payroll/loans/advances.h"
#include "core/printing/import/format_source.h"
#include "core/runtime/calendar.h"
#include "support/import/workbooks.h"
#include "support/payroll/hands.h"
#include "support/payroll/month_fixture.h"

namespace ravo::test {
namespace {

using ::testing::AllOf;
using ::testing::HasSubstr;
using ::testing::Not;

DayNumber day(int jour, int mois)
{
    return JourDepuisDate(jour, mois, 2026);
}

class ToldAgain : public MonthTest {
protected:
    ToldAgain()
    {
        EXPECT_TRUE(installImportFormats());
        hirePaid("0001", 3033.40); // 20 an hour
    }

    using Story = std::function<void()>;

    // "0200;26/01/2026;06/02/2026;" of the employee.
    std::string absence(const QString& row)
    {
        return importWorkbook("ABSENCES",
                              "Matricule;Nature;Du;Au;Nombre;Après-midi seulement le premier jour;"
                              "Matin seulement le dernier jour\n0001;" +
                                  row + '\n',
                              "")
            .toStdString();
    }
    static void stoppage(const QString& days)
    {
        importWorkbook("AT", "Matricule;Nature;Du;Au\n0001;0110;" + days + '\n', " 0 refusée");
    }
    static void typed(const char* nature, Periode jours, std::optional<double> nombre = {})
    {
        isAbsent("0001", nature, jours, nombre);
    }
    static void clocked(const QString& jour, const char* hours)
    {
        importWorkbook(
            "PT", QString("Matricule;Nature;Du;Au;Nombre\n0001;1000;%1;%1;%2\n").arg(jour, hours),
            "");
    }

    void ofALeaveFund()
    {
        select("0001");
        fiche().FP_CodeCaisseDeCongesPayes = 1;
        save();
    }

    QStringList after(const Story& story, int months = 3)
    {
        reopen();
        const Transaction undone;
        story();
        while (SocieteCourante->DonnePAI().DonneMoisDePaie().debut < day(1, 1 + months))
            runMonths(1);
        return closedPayslips();
    }
};

TEST_F(ToldAgain, AnAbsenceIsOneThingHoweverOftenItIsTold)
{
    const Periode leave{day(26, 1), day(6, 2)}, illness{day(19, 1), day(13, 2)};
    const auto month = [this] { runMonths(1); };
    const std::tuple<const char*, Story, Story> stories[] = {
        {"over a month's end, twice",
         [&] {
             absence("0200;26/01/2026;06/02/2026;");
             absence("0200;26/01/2026;06/02/2026;");
         },
         [&] { typed("0200", leave); }},
        {"typed first",
         [&] {
             typed("0200", leave);
             absence("0200;26/01/2026;06/02/2026;");
         },
         [&] { typed("0200", leave); }},
        {"as a stoppage first",
         [&] {
             stoppage("19/01/2026;13/02/2026");
             absence("0110;19/01/2026;13/02/2026;");
         },
         [&] { stoppage("19/01/2026;13/02/2026"); }},
        {"again once its first month is closed",
         [&] {
             absence("0200;26/01/2026;06/02/2026;");
             month();
             absence("0200;26/01/2026;06/02/2026;");
         },
         [&] { typed("0200", leave); }},
        {"corrected",
         [&] {
             absence("0200;12/01/2026;16/01/2026;");
             absence("0200;12/01/2026;15/01/2026;");
         },
         [&] {
             typed("0200", {day(12, 1), day(15, 1)});
         }},
        {"corrected once its first month is closed",
         [&] {
             absence("0200;26/01/2026;06/02/2026;");
             month();
             absence("0200;26/01/2026;04/02/2026;");
         },
         [&] {
             typed("0200", {day(26, 1), day(4, 2)});
         }},
        {"going on after a closed month",
         [&] {
             absence("0110;19/01/2026;31/01/2026;");
             month();
             absence("0110;19/01/2026;13/02/2026;");
         },
         [&] { typed("0110", illness); }},
        {"a stoppage of which each list has its month's part, told whole first",
         [&] {
             stoppage("21/01/2026;13/02/2026");
             month();
             stoppage("01/02/2026;13/02/2026");
             stoppage("01/02/2026;13/02/2026");
         },
         [&] { stoppage("21/01/2026;13/02/2026"); }},
        {"the same, which ended earlier",
         [&] {
             stoppage("21/01/2026;13/02/2026");
             month();
             stoppage("01/02/2026;06/02/2026");
         },
         [&] { stoppage("21/01/2026;06/02/2026"); }},
        {"the same, which ended later",
         [&] {
             stoppage("21/01/2026;13/02/2026");
             month();
             stoppage("01/02/2026;20/02/2026");
         },
         [&] { stoppage("21/01/2026;20/02/2026"); }},
        {"a prolongation that is told whole, then as its own certificate",
         [&] {
             stoppage("14/01/2026;01/02/2026");
             month();
             stoppage("14/01/2026;08/02/2026");
             stoppage("02/02/2026;08/02/2026");
         },
         [&] { stoppage("14/01/2026;08/02/2026"); }},
        {"a stoppage that is told whole each month",
         [&] {
             stoppage("19/01/2026;31/01/2026");
             month();
             stoppage("19/01/2026;13/02/2026");
             stoppage("19/01/2026;28/02/2026");
             stoppage("19/01/2026;28/02/2026");
             month();
             stoppage("19/01/2026;28/02/2026");
             stoppage("19/01/2026;06/03/2026");
         },
         [&] { stoppage("19/01/2026;06/03/2026"); }},
        {"a stoppage whose first certificate comes last, alone or with the whole",
         [&] {
             stoppage("19/01/2026;30/01/2026");
             month();
             stoppage("12/01/2026;30/01/2026");
             stoppage("12/01/2026;30/01/2026");
         },
         [&] {
             stoppage("19/01/2026;30/01/2026");
             month();
             stoppage("12/01/2026;18/01/2026");
         }},
        {"a stoppage that was made shorter by mistake, and is as long again",
         [&] {
             stoppage("12/01/2026;25/01/2026");
             month();
             stoppage("12/01/2026;18/01/2026");
             month();
             stoppage("12/01/2026;25/01/2026");
         },
         [&] {
             stoppage("12/01/2026;25/01/2026");
             month();
             stoppage("12/01/2026;18/01/2026");
             month();
             stoppage("19/01/2026;25/01/2026");
         }},
        {"a stoppage that was prolonged, and ends earlier after all",
         [&] {
             stoppage("12/01/2026;18/01/2026");
             month();
             stoppage("12/01/2026;30/01/2026");
             month();
             stoppage("12/01/2026;25/01/2026");
             stoppage("12/01/2026;25/01/2026");
         },
         [&] {
             stoppage("12/01/2026;18/01/2026");
             month();
             stoppage("19/01/2026;30/01/2026");
             month();
             stoppage("19/01/2026;25/01/2026");
         }},
        {"a stoppage told whole each month, whose end always passes the next payslip",
         [&] {
             stoppage("19/01/2026;31/01/2026");
             month();
             stoppage("19/01/2026;13/03/2026");
             month();
             stoppage("19/01/2026;30/04/2026");
             stoppage("19/01/2026;30/04/2026");
             stoppage("19/01/2026;20/03/2026");
         },
         [&] {
             stoppage("19/01/2026;31/01/2026");
             month();
             stoppage("01/02/2026;13/03/2026");
             month();
             stoppage("14/03/2026;20/03/2026");
         }},
        {"going on, with its hours",
         [&] {
             absence("0100;19/01/2026;31/01/2026;70");
             month();
             absence("0100;19/01/2026;13/02/2026;140");
         },
         [&] { typed("0100", illness, 140); }},
        {"forgotten until its month is closed",
         [&] {
             month();
             absence("0100;19/01/2026;20/01/2026;");
         },
         [&] {
             month();
             typed("0100", {day(19, 1), day(20, 1)});
         }},
        {"of another nature",
         [&] {
             absence("0100;12/01/2026;14/01/2026;");
             absence("0200;12/01/2026;16/01/2026;");
         },
         [&] {
             typed("0200", {day(12, 1), day(16, 1)});
         }},
        {"some hours that were the whole day, which is learnt once they are paid",
         [&] {
             absence("0100;14/01/2026;14/01/2026;3");
             month();
             absence("0100;14/01/2026;14/01/2026;");
             absence("0100;14/01/2026;14/01/2026;");
             month();
             absence("0100;14/01/2026;14/01/2026;7");
         },
         [&] {
             typed("0100", {day(14, 1), day(14, 1)}, 3);
             month();
             typed("0100", {day(14, 1), day(14, 1)}, 4);
         }},
        {"shorter, longer and shorter again, once it is paid",
         [&] {
             absence("0200;12/01/2026;15/01/2026;");
             month();
             absence("0200;12/01/2026;13/01/2026;");
             absence("0200;12/01/2026;15/01/2026;");
             absence("0200;12/01/2026;15/01/2026;");
             absence("0200;12/01/2026;14/01/2026;");
             absence("0200;12/01/2026;14/01/2026;");
         },
         [&] {
             typed("0200", {day(12, 1), day(15, 1)});
             month();
             typed("0200", {day(15, 1), day(15, 1)}, -1);
         }},
        {"a day of leave that is given back, with another number once it is corrected",
         [&] {
             absence("0200;12/01/2026;16/01/2026;");
             month();
             absence("0200;16/01/2026;16/01/2026;-1");
             absence("0200;16/01/2026;16/01/2026;-2");
             absence("0200;16/01/2026;16/01/2026;-2");
         },
         [&] {
             typed("0200", {day(12, 1), day(16, 1)});
             month();
             typed("0200", {day(16, 1), day(16, 1)}, -2);
         }},
        {"made longer, and as short as before, each time once it is paid",
         [&] {
             absence("0100;12/01/2026;14/01/2026;");
             month();
             absence("0100;12/01/2026;16/01/2026;");
             month();
             absence("0100;12/01/2026;14/01/2026;");
         },
         [&] {
             typed("0100", {day(12, 1), day(14, 1)});
             month();
             typed("0100", {day(15, 1), day(16, 1)});
             month();
             typed("0100", {day(15, 1), day(16, 1)}, -14);
         }},
        {"a day later, learnt once it is paid",
         [&] {
             absence("0100;13/01/2026;15/01/2026;");
             month();
             absence("0100;14/01/2026;16/01/2026;");
             absence("0100;14/01/2026;16/01/2026;");
             month();
             absence("0100;14/01/2026;16/01/2026;");
         },
         [&] {
             typed("0100", {day(13, 1), day(15, 1)});
             month();
             typed("0100", {day(16, 1), day(16, 1)});
             typed("0100", {day(13, 1), day(13, 1)}, -7);
         }},
        {"a leave that was a day earlier, learnt once it is paid",
         [&] {
             absence("0200;13/01/2026;15/01/2026;");
             month();
             absence("0200;12/01/2026;14/01/2026;");
             absence("0200;12/01/2026;14/01/2026;");
         },
         [&] {
             typed("0200", {day(13, 1), day(15, 1)});
             month();
             typed("0200", {day(12, 1), day(12, 1)});
             typed("0200", {day(15, 1), day(15, 1)}, -1);
         }},
        {"a part time on doctor's orders that ends early, with other hours",
         [&] {
             absence("0110;12/01/2026;27/02/2026;140");
             month();
             absence("0110;12/01/2026;31/01/2026;50");
             absence("0110;12/01/2026;31/01/2026;50");
         },
         [&] {
             typed("0110", {day(12, 1), day(31, 1)}, 60);
             month();
             typed("0110", {day(12, 1), day(31, 1)}, -10);
         }},
        {"overtime of another number, once it is paid",
         [&] {
             absence("0300;14/01/2026;14/01/2026;3");
             month();
             absence("0300;14/01/2026;14/01/2026;4");
             absence("0300;14/01/2026;14/01/2026;4");
             month();
             absence("0300;14/01/2026;14/01/2026;1");
             absence("0300;14/01/2026;14/01/2026;1");
         },
         [&] {
             typed("0300", {day(14, 1), day(14, 1)}, 3);
             month();
             typed("0300", {day(14, 1), day(14, 1)}, 1);
             month();
             typed("0300", {day(14, 1), day(14, 1)}, -3);
         }},
        {"a leave in which he was ill, whichever came first",
         [&] {
             stoppage("14/01/2026;15/01/2026");
             absence("0200;12/01/2026;23/01/2026;");
         },
         [&] {
             absence("0200;12/01/2026;23/01/2026;");
             stoppage("14/01/2026;15/01/2026");
             absence("0200;12/01/2026;23/01/2026;");
         }},
        {"a leave in which he was ill, learnt once it is paid",
         [&] {
             absence("0200;12/01/2026;23/01/2026;");
             month();
             stoppage("14/01/2026;15/01/2026");
             absence("0200;12/01/2026;23/01/2026;");
         },
         [&] {
             typed("0200", {day(12, 1), day(23, 1)});
             month();
             typed("0200", {day(14, 1), day(15, 1)}, -2);
             stoppage("14/01/2026;15/01/2026");
         }},
        {"the same of whom a leave fund pays",
         [&] {
             ofALeaveFund();
             absence("0200;12/01/2026;23/01/2026;");
             importWorkbook("AT", "Matricule;Nature;Du;Au\n0001;0110;14/01/2026;15/01/2026\n");
         },
         [&] {
             ofALeaveFund();
             typed("0200", {day(12, 1), day(13, 1)});
             typed("0200", {day(16, 1), day(23, 1)});
             importWorkbook("AT", "Matricule;Nature;Du;Au\n0001;0110;14/01/2026;15/01/2026\n");
         }},
        {"the same, learnt once it is paid",
         [&] {
             ofALeaveFund();
             absence("0200;12/01/2026;23/01/2026;");
             month();
             importWorkbook("AT", "Matricule;Nature;Du;Au\n0001;0110;14/01/2026;15/01/2026\n");
         },
         [&] {
             ofALeaveFund();
             typed("0200", {day(12, 1), day(23, 1)});
             month();
             typed("0200", {day(14, 1), day(15, 1)}, -2);
             importWorkbook("AT", "Matricule;Nature;Du;Au\n0001;0110;14/01/2026;15/01/2026\n");
         }},
        {"a leave that ended on a Sunday, the first of a month, and he was ill: learnt late",
         [&] {
             absence("0200;26/01/2026;01/02/2026;");
             month();
             month();
             importWorkbook("AT", "Matricule;Nature;Du;Au\n0001;0110;28/01/2026;01/02/2026\n");
         },
         [&] {
             typed("0200", {day(26, 1), day(1, 2)});
             month();
             month();
             typed("0200", {day(28, 1), day(31, 1)}, -5);
             importWorkbook("AT", "Matricule;Nature;Du;Au\n0001;0110;28/01/2026;01/02/2026\n");
         }},
        {"a half-time, which an illness of some of its days leaves to be corrected",
         [&] {
             absence("0110;05/01/2026;30/01/2026;70");
             importWorkbook("AT", "Matricule;Nature;Du;Au\n0001;0110;12/01/2026;16/01/2026\n",
                            "1 refusée");
         },
         [&] { absence("0110;05/01/2026;30/01/2026;70"); }},
        {"an illness of which a closed payslip has the first weekend alone",
         [&] {
             stoppage("17/01/2026;18/01/2026");
             month();
             stoppage("17/01/2026;23/01/2026");
         },
         [&] {
             stoppage("17/01/2026;18/01/2026");
             month();
             stoppage("19/01/2026;23/01/2026");
         }},
        {"an accident, told whole each month, that was an illness",
         [&] {
             importWorkbook("AT", "Matricule;Nature;Du;Au\n0001;0120;19/01/2026;31/01/2026\n");
             month();
             importWorkbook("AT", "Matricule;Nature;Du;Au\n0001;0120;19/01/2026;13/02/2026\n");
             month();
             stoppage("19/01/2026;11/02/2026");
         },
         [&] {
             importWorkbook("AT", "Matricule;Nature;Du;Au\n0001;0120;19/01/2026;31/01/2026\n"
                                  "0001;0120;01/02/2026;13/02/2026\n");
             month();
             month();
             importWorkbook("AT", "Matricule;Nature;Du;Au\n0001;0110;19/01/2026;31/01/2026\n"
                                  "0001;0110;01/02/2026;11/02/2026\n");
         }},
        {"an unpaid absence that was paid, then an unpaid one after all",
         [&] {
             absence("0100;14/01/2026;14/01/2026;");
             absence("0510;14/01/2026;14/01/2026;");
             absence("0510;21/01/2026;21/01/2026;");
             absence("0100;21/01/2026;21/01/2026;");
         },
         [&] {
             typed("0100", {day(21, 1), day(21, 1)});
         }},
        {"an unpaid absence whose end was a leave, which the file says before it gives it back",
         [&] {
             absence("0100;12/01/2026;16/01/2026;");
             month();
             absence("0200;15/01/2026;16/01/2026;;;\n0001;0100;15/01/2026;16/01/2026;-14");
         },
         [&] {
             typed("0100", {day(12, 1), day(16, 1)});
             month();
             typed("0100", {day(15, 1), day(16, 1)}, -14);
             typed("0200", {day(15, 1), day(16, 1)});
         }},
        {"a morning, then the afternoon",
         [&] {
             absence("0200;12/01/2026;12/01/2026;;;Oui");
             absence("0200;12/01/2026;12/01/2026;;Oui;");
         },
         [&] {
             typed("0200", {day(12, 1), day(12, 1)});
         }},
    };
    const QStringList never = after([] {});
    for (const auto& [name, told, expected] : stories) {
        const QStringList alone = after(expected);
        EXPECT_EQ(after(told), alone) << name;
        EXPECT_NE(alone, never) << name;
    }
}

// The clock told it before his certificate did: of January's payslip nothing is left to withhold.
TEST_F(ToldAgain, AnIllnessThatEndedAsHisClockSaidIsNoSecondAbsence)
{
    stoppage("12/01/2026;30/01/2026");
    clocked("30/01/2026", "7");
    runMonths(1);
    EXPECT_THAT(
        importWorkbook("AT", "Matricule;Nature;Du;Au\n0001;0110;12/01/2026;29/01/2026\n", "")
            .toStdString(),
        Not(HasSubstr("jours communs")));
    calculateAll();
    EXPECT_THAT(remarksOfAll().toStdString(), Not(HasSubstr("jours communs")));
}

// The firm was closed on the 16th. Whoever typed his hours knew it.
TEST_F(ToldAgain, APlannedDayWithoutAClockCountsUnlessTheTypedHoursLeaveItOut)
{
    edited([](SaisieSalarie& saisie) {
        saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
        saisie.valeurs.salaire.SalaireHoraire = Operand::ofValue(20, Operand::Entered);
    })("0001");
    QString lines = "Matricule;Nature;Du;Au;Nombre\n";
    double heures = 0;
    for (const DayNumber jour : joursDe(Periode{day(2, 1), day(31, 1)})) {
        const JourSemaine weekday = JourDeLaSemaine(jour);
        if (weekday == Samedi || weekday == Dimanche || jour == day(16, 1))
            continue;
        lines += QString("0001;1000;%1;%1;7\n").arg(FormateDate(jour));
        heures += 7;
    }
    const auto told = [&] { return importWorkbook("PT", lines, "").toStdString(); };
    EXPECT_THAT(told(), HasSubstr("comptent comme prévu (16/01/2026)"));
    test::typed(Cumul::HeuresPeriode, heures)("0001");
    EXPECT_THAT(told(), Not(HasSubstr("comptent comme prévu")));
}

// Nobody generated a planning, so that nothing is kept of the Friday.
TEST_F(ToldAgain, ADaySwappedWithASaturdayIsNoOvertimeOnceItIsPaid)
{
    const QStringList never = after([] {});
    const auto saturday = [] { clocked("24/01/2026", "7"); };
    const auto friday = [] { clocked("23/01/2026", "0"); };
    const auto told = [&](const std::vector<Story>& files) {
        return after([&, this] {
            runMonths(1);
            for (const Story& file : files)
                file();
        });
    };
    EXPECT_EQ(told({friday, saturday}), never);
    EXPECT_EQ(told({saturday, friday, friday}), never);
    EXPECT_NE(told({saturday}), never);
}

// The sheet of whoever is on call has his call-outs alone; his time clock has another file.
TEST_F(ToldAgain, ACallOutIsPaidBesideItsDayWhateverElseTellsOfIt)
{
    const auto brings = [](const QString& lines) {
        QString rows = "Matricule;Nature;Du;De;Au;À\n";
        for (const QString& line : lines.split(','))
            rows += "0001;1000;" + line + '\n';
        importWorkbook("PT", rows);
    };
    const auto called = [=](const char* until = "22:00") {
        brings(QString("06/01/2026;20:00;06/01/2026;") + until);
    };
    const auto comes = [=] {
        QStringList week;
        for (int jour = 5; jour <= 9; ++jour) {
            const QString date = QString("0%1/01/2026").arg(jour);
            week << QString("%1;09:00;%1;12:00").arg(date)
                 << QString("%1;13:00;%1;17:00").arg(date);
        }
        brings(week.join(','));
    };
    const auto overtime = [](double hours) { typed("0300", {day(6, 1), day(6, 1)}, hours); };
    const std::tuple<const char*, Story, double> stories[] = {
        {"alone", [&] { called(); }, 2},
        {"twice, with another day",
         [&] {
             called();
             brings("06/01/2026;20:00;06/01/2026;22:00,10/01/2026;09:00;10/01/2026;10:00");
         },
         3},
        {"corrected",
         [&] {
             called("23:00");
             called();
         },
         2},
        {"twice that day, with a sheet for each",
         [&] {
             called();
             brings("06/01/2026;23:00;06/01/2026;23:30");
         },
         2.5},
        {"before the time clock",
         [&] {
             called();
             comes();
             comes();
         },
         2},
        {"after it",
         [&] {
             comes();
             called();
             called();
         },
         2},
        {"from just before he leaves", [&] { brings("06/01/2026;16:45;06/01/2026;19:00"); }, 2},
        {"into his day, before the time clock",
         [&] {
             brings("06/01/2026;07:00;06/01/2026;10:00");
             comes();
         },
         2},
        {"out of it, and after the clock",
         [&] {
             comes();
             brings("06/01/2026;15:30;06/01/2026;19:00");
         },
         2},
        {"in his lunch break, and the evening before",
         [&] {
             brings("05/01/2026;20:00;05/01/2026;21:00,06/01/2026;11:30;06/01/2026;13:00");
             comes();
         },
         2},
        {"and at his usual hours on another day",
         [&] { brings("06/01/2026;20:00;06/01/2026;22:00,07/01/2026;10:00;07/01/2026;12:00"); }, 2},
        {"before a clock that has the total of his day",
         [&] {
             called();
             clocked("06/01/2026", "7");
         },
         2},
        {"in a file that has another day, whose hours were others",
         [&] {
             brings("06/01/2026;20:00;06/01/2026;22:00,13/01/2026;09:00;13/01/2026;12:00,"
                    "13/01/2026;14:00;13/01/2026;18:00");
         },
         2},
        {"on a day of training",
         [&] {
             called();
             absence("0500;06/01/2026;06/01/2026;7");
         },
         2},
        {"and a day of training told first",
         [&] {
             absence("0500;06/01/2026;06/01/2026;7");
             called();
         },
         2},
        {"another shift, which takes the place of the day",
         [&] { brings("06/01/2026;14:00;06/01/2026;21:00"); }, 0},
        {"the same, once the day was clocked as planned",
         [&] {
             brings("06/01/2026;17:00;07/01/2026;00:00");
             comes();
         },
         0},
    };
    for (const auto& [name, told, hours] : stories)
        EXPECT_EQ(after(told, 1), after([=] { overtime(hours); }, 1)) << name;
    // Six hours a day, swapped for the evening.
    const auto partTime = [] { hoursAre(130, 1700)("0001"); };
    const auto swaps = [&] {
        partTime();
        brings("06/01/2026;17:00;06/01/2026;23:00");
    };
    EXPECT_EQ(after(swaps, 1), after(partTime, 1));

    // His clock has the morning of a Saturday on which he is called in the evening.
    const QString morning = "10/01/2026;09:00;10/01/2026;12:00",
                  evening = "10/01/2026;19:00;10/01/2026;21:00";
    const auto bringsBoth = [&](const QString& first, const QString& second) {
        return after(
            [&] {
                comes();
                brings(first);
                brings(second);
                brings(first);
            },
            1);
    };
    const QStringList together = after([&] { brings(morning + ',' + evening); }, 1);
    EXPECT_EQ(bringsBoth(morning, evening), together);
    EXPECT_EQ(bringsBoth(evening, morning), together);

    // A Thursday that is off with pay, as the Saturday after it is without; clocked days change
    // nothing of that.
    const QString week = "12/01/2026;09:00;12/01/2026;16:00,13/01/2026;09:00;13/01/2026;16:00,"
                         "14/01/2026;09:00;14/01/2026;16:00,16/01/2026;09:00;16/01/2026;16:00,";
    for (const QString& others : {QString(), week}) {
        const auto onHoliday = [&](const QString& call) {
            return after(
                [&] {
                    ASSERT_TRUE(GHRCAL_MarqueJour(openFile<F_GHRCAL>(), 0, day(15, 1), JourFerie));
                    if (!call.isEmpty())
                        brings(others + call);
                },
                1);
        };
        const QStringList paid = onHoliday("15/01/2026;22:00;16/01/2026;01:00");
        EXPECT_EQ(paid, onHoliday("17/01/2026;22:00;18/01/2026;01:00"));
        EXPECT_NE(paid, onHoliday(""));
        // Who comes for a part of its day has worked less than it pays, at whatever time he begins.
        EXPECT_EQ(onHoliday("15/01/2026;07:00;15/01/2026;11:00"),
                  onHoliday("15/01/2026;09:00;15/01/2026;12:00,"
                            "15/01/2026;13:00;15/01/2026;14:00"));
    }

    const auto isLate = [&](const Story& story, int closed) {
        return after(
            [&] {
                runMonths(closed);
                story();
            },
            closed + 1);
    };
    EXPECT_EQ(isLate([&] { called(); }, 1), isLate([&] { overtime(2); }, 1));
    // That night the clocks go from 2:00 to 3:00.
    const auto inMarch = [&](const Story& story) { return isLate(story, 2); };
    EXPECT_EQ(inMarch([&] { brings("29/03/2026;01:00;29/03/2026;04:00"); }), inMarch([] {
                  typed("0300", {day(29, 3), day(29, 3)}, 2);
              }));
    // Who stays an hour longer in a planned night has its hours.
    const auto worksOnSaturdayNights = [] {
        const auto modeles = openFile<F_PARFOR_GHR_PSEM>();
        SPREMIERE(modeles, 1);
        constexpr Int16 debut = 22 * 60, fin = 5 * 60;
        auto& semaine = modeles->GS_.P_;
        semaine.JoursH_[Lundi] = {};
        semaine.Jours_[Lundi] = {};
        semaine.JoursH_[Samedi] = {debut, debut, debut, debut, fin, fin};
        semaine.Jours_[Samedi] = heuresDesHoraires(semaine.JoursH_[Samedi]);
        ASSERT_TRUE(written(SMODIFIER(modeles)));
    };
    EXPECT_EQ(inMarch([&] {
                  worksOnSaturdayNights();
                  brings("28/03/2026;22:00;29/03/2026;06:00");
              }),
              inMarch(worksOnSaturdayNights));
}

// Whatever else happens on that day, before its sheet comes or after.
TEST_F(ToldAgain, ACallOutTakesNothingFromItsDay)
{
    const Periode january{day(1, 1), day(31, 1)};
    const DayNumber tuesday = day(6, 1);
    const auto week = [=](GrilleHebdomadaire::Variante variante, double hours) {
        onTime("0001", [=](ContexteEvaluation& contexte) {
            const int worked = variante == GrilleHebdomadaire::Planning ? 0 : 1;
            GrilleHebdomadaire semaine(variante);
            semaine.load(contexte, tuesday);
            semaine.enter(contexte, worked, 1, hours);
            return semaine.save(contexte);
        });
    };
    const auto called = [] {
        importWorkbook("PT", "Matricule;Nature;Du;De;Au;À\n"
                             "0001;1000;06/01/2026;20:00;06/01/2026;22:00\n");
    };
    const std::pair<const char*, Story> others[] = {
        {"some hours of absence",
         [&] {
             typed("0100", {tuesday, tuesday}, 2);
         }},
        {"a whole day of it",
         [&] {
             typed("0100", {tuesday, tuesday});
         }},
        {"half a day of leave",
         [&] {
             typed("0200", {tuesday, tuesday}, 0.5);
         }},
        {"leave",
         [&] {
             typed("0200", {tuesday, tuesday});
         }},
        {"extra hours",
         [&] {
             typed("0300", {tuesday, tuesday}, 1);
         }},
        {"another planning",
         [&] {
             onTime("0001", [=](ContexteEvaluation& contexte) {
                 GHR_GenereEtValoriseTemps(contexte, {.periode = january, .automatique = true});
                 return true;
             });
             week(GrilleHebdomadaire::Planning, 9);
         }},
    };
    for (const auto& [name, other] : others) {
        const auto both = [&](const Story& first, const Story& second) {
            return after(
                [&] {
                    first();
                    second();
                },
                1);
        };
        const QStringList paid = both(called, other);
        EXPECT_EQ(paid, both(other, called)) << name;
        EXPECT_NE(paid, after(other, 1)) << name;
    }
    // The total that is typed for the day has them.
    const auto isTyped = [&](double hours, int before, int after = 0) {
        return this->after(
            [&] {
                for (; before > 0; --before)
                    called();
                week(GrilleHebdomadaire::Reelle, hours);
                for (; after > 0; --after)
                    called();
            },
            1);
    };
    EXPECT_EQ(isTyped(7, 1), after([] {}, 1));
    EXPECT_EQ(isTyped(9, 1), after(called, 1));
    EXPECT_EQ(isTyped(10, 1), isTyped(10, 0));
    EXPECT_EQ(isTyped(10, 0, 2), isTyped(10, 0));
}

TEST_F(ToldAgain, TwoHalvesOfADayHaveNothingInCommon)
{
    const auto both = [](const QString& morning, const QString& afternoon) {
        return importWorkbook("ABSENCES",
                              "Matricule;Nature;Du;Au;Nombre;Après-midi seulement le premier jour;"
                              "Matin seulement le dernier jour\n0001;" +
                                  morning + "\n0001;" + afternoon + '\n')
            .toStdString();
    };
    EXPECT_THAT(both("0200;12/01/2026;12/01/2026;;;Oui", "0200;12/01/2026;12/01/2026;;Oui;"),
                Not(HasSubstr("12/01/2026")));
    EXPECT_THAT(both("0200;14/01/2026;14/01/2026;;;Oui", "0110;14/01/2026;14/01/2026;4;Oui;"),
                Not(HasSubstr("14/01/2026")));
    EXPECT_THAT(both("0200;15/01/2026;15/01/2026;0,5;;", "0110;15/01/2026;15/01/2026;4;;"),
                Not(HasSubstr("15/01/2026")));
    EXPECT_THAT(both("0200;13/01/2026;13/01/2026;0,5;;", "0200;13/01/2026;13/01/2026;0,5;;"),
                Not(HasSubstr("13/01/2026")));
    EXPECT_THAT(both("0200;16/01/2026;16/01/2026;1;;", "0110;16/01/2026;16/01/2026;4;;"),
                HasSubstr("16/01/2026"));
}

// One day of it, an hour beside it, or an illness: these are other absences.
TEST_F(ToldAgain, AnotherNatureOnlyReplacesWhatItCovers)
{
    const std::string replaced = "Elle remplace";
    absence("0200;12/01/2026;16/01/2026;");
    EXPECT_THAT(absence("0100;14/01/2026;14/01/2026;"),
                AllOf(HasSubstr("ont des jours communs"), Not(HasSubstr(replaced))));
    absence("0100;19/01/2026;19/01/2026;2");
    EXPECT_THAT(absence("0200;19/01/2026;19/01/2026;0,5"), Not(HasSubstr(replaced)));
    absence("0110;20/01/2026;20/01/2026;");
    EXPECT_THAT(absence("0200;20/01/2026;20/01/2026;"),
                AllOf(HasSubstr("ont des jours communs"), Not(HasSubstr(replaced))));
}

// It is the one that was paid that is to be given back, whichever came first.
TEST_F(ToldAgain, AnAbsenceThatBecomesAnotherOnceItIsPaidIsGivenBack)
{
    ASSERT_TRUE(GHRCAL_VerifieCalendrier(true)); // whose Sundays no leave takes
    absence("0100;14/01/2026;14/01/2026;");
    absence("0200;19/01/2026;23/01/2026;");
    runMonths(1);
    EXPECT_THAT(absence("0200;14/01/2026;14/01/2026;"),
                AllOf(HasSubstr("Date de validité"), HasSubstr("le nombre -7,00")));
    EXPECT_THAT(absence("0110;22/01/2026;23/01/2026;"), HasSubstr("le nombre -3,00"))
        << "with the Saturday";
}

// What is paid as work has no line of its own on a payslip, and still says that he lost nothing. A
// training has its meals.
TEST_F(ToldAgain, AnAbsenceThatWasPaidAfterAllIsGivenBackAndWasADayOfWork)
{
    const Periode january{day(1, 1), day(31, 1)};
    const auto meals = [&] {
        select("0001");
        ContexteEvaluation contexte(owner());
        return joursAvecRepas(contexte, january);
    };
    const int usual = meals();
    absence("0100;14/01/2026;15/01/2026;");
    stoppage("20/01/2026;21/01/2026");
    absence("0100;28/01/2026;28/01/2026;");
    runMonths(1);
    EXPECT_THAT(absence("0510;14/01/2026;15/01/2026;"), HasSubstr("le nombre -14,00"));
    EXPECT_THAT(absence("0510;20/01/2026;21/01/2026;"),
                AllOf(HasSubstr("le nombre -14,00"), HasSubstr("annulez-le")));
    EXPECT_THAT(absence("0500;26/01/2026;30/01/2026;"), Not(HasSubstr("le nombre")))
        << "a day of it that he missed";
    EXPECT_THAT(absence("0100;14/01/2026;15/01/2026;-14"), Not(HasSubstr("jours communs")));
    EXPECT_EQ(meals(), usual - 5);
    EXPECT_THAT(absence("0100;14/01/2026;15/01/2026;"), HasSubstr("Si elle a bien eu lieu"));
    EXPECT_THAT(absence("0100;28/01/2026;28/01/2026;"), Not(HasSubstr("Si elle a bien eu lieu")));
    absence("0500;14/01/2026;15/01/2026;");
    EXPECT_EQ(meals(), usual - 3);
}

// The open payslip gives them back, once.
TEST_F(ToldAgain, ASecondCertificateHasNoWaitingDaysOfItsOwn)
{
    importWorkbook("AT", "Matricule;Nature;Du;Au\n0001;0110;12/01/2026;16/01/2026\n"
                         "0001;0110;19/01/2026;30/01/2026\n0001;0110;17/02/2026;20/02/2026\n");
    std::vector<std::pair<int, DayNumber>> stoppages;
    for (const F_ArretDeTravail& arret : all<F_ArretDeTravail>())
        stoppages.emplace_back(arret.ARR_JoursDeCarence, arret.ARR_DateDeDebutArretInitial);
    EXPECT_THAT(stoppages, testing::ElementsAre(testing::Pair(3, 0), testing::Pair(0, day(12, 1)),
                                                testing::Pair(3, 0)));
}

// Whichever of its ends was wrong, over a weekend, a public holiday and the end of a month. A list
// of one month has its part alone of what began before it.
TEST_F(ToldAgain, WhoseDatesAreCorrectedOnceTheyArePaidEndsAsIfTheyHadBeenRight)
{
    const auto at = [](int jour) { return FormateDate(addDays(day(1, 1), jour - 1)); };
    // Without the holiday
    const auto hours = [](const Periode& jours) {
        int worked = 0;
        for (DayNumber jour = jours.debut; jour <= jours.fin; ++jour) {
            const JourSemaine weekday = JourDeLaSemaine(addDays(day(1, 1), jour - 1));
            worked += jour != 14 && weekday != Samedi && weekday != Dimanche;
        }
        return QString::number(7 * worked);
    };
    const auto paid = [&](const char* nature, const std::vector<Periode>& tellings,
                          bool areTyped = false) {
        reopen();
        const Transaction undone;
        EXPECT_TRUE(GHRCAL_MarqueJour(openFile<F_GHRCAL>(), 0, day(14, 1), JourFerie));
        for (const Periode& jours : tellings) {
            if (jours != tellings.front())
                runMonths(1);
            absence(QString("%1;%2;%3;").arg(nature, at(jours.debut), at(jours.fin)) +
                    (areTyped ? hours(jours) : QString()));
        }
        while (SocieteCourante->DonnePAI().DonneMoisDePaie().debut < day(1, 4))
            runMonths(1);
        const double gross = totalsOf("0001", Cumul::Brut).Annee;
        return std::pair(gross, fiche().FP_Conges_.AcquisEnCours.get());
    };
    const std::pair<Periode, Periode> corrections[] = {
        {{20, 23}, {21, 22}}, {{14, 17}, {15, 17}}, {{14, 17}, {15, 16}}, {{12, 23}, {16, 16}},
        {{13, 19}, {15, 21}}, {{13, 15}, {12, 14}}, {{26, 34}, {28, 34}}, {{26, 34}, {28, 29}},
    };
    constexpr double rounding = 0.011;
    for (const char* nature : {"0100", "0200", "0110"}) {
        for (const auto& [wrong, right] : corrections) {
            const auto [gross, leave] = paid(nature, {wrong, right});
            const auto [itsGross, itsLeave] = paid(nature, {right});
            EXPECT_NEAR(gross, itsGross, rounding) << nature << " from " << wrong.debut;
            EXPECT_NEAR(leave, itsLeave, rounding) << nature << " from " << wrong.debut;
        }
    }
    const auto gross = [&](const std::vector<Periode>& tellings, bool areTyped) {
        return paid("0100", tellings, areTyped).first;
    };
    EXPECT_NEAR(gross({{26, 34}, {32, 34}}, false), gross({{26, 34}}, false), rounding);
    for (const auto& [wrong, right] :
         {std::pair(Periode{12, 16}, Periode{13, 15}), std::pair(Periode{13, 15}, Periode{12, 16})})
        EXPECT_NEAR(gross({wrong, right}, true), gross({right}, true), rounding) << wrong.debut;
}

TEST_F(ToldAgain, ADayThatWasHalfADayIsGivenBackInHours)
{
    const auto again = [this] { return absence("0100;14/01/2026;14/01/2026;3"); };
    const std::string given = "a compté 4,00 de trop";
    absence("0100;14/01/2026;14/01/2026;");
    runMonths(1);
    EXPECT_THAT(again(), HasSubstr(given));
    EXPECT_THAT(again(), Not(HasSubstr(given)));
    select("0001");
    ASSERT_TRUE(calculate());
    EXPECT_GT(cumul(Cumul::Brut), 3033.40 + 70);
}

TEST_F(ToldAgain, WhatSomebodyTypedIsHisToCorrect)
{
    typed("0200", {day(12, 1), day(16, 1)});
    EXPECT_THAT(absence("0200;12/01/2026;15/01/2026;"),
                HasSubstr("a été saisie du 12/01/2026 au 16/01/2026"));
    absence("0200;19/01/2026;21/01/2026;");
    select("0001");
    TTabABS table(owner(), OptionNature::AbsenceReelle);
    table.TABABS_ChargeAbsences();
    ASSERT_EQ(table.ligne(1).EV_PeriodeDebut, day(19, 1));
    ASSERT_TRUE(table.setFin(1, day(20, 1)) && table.TABABS_EnregistreAbsences());
    save();
    EXPECT_THAT(absence("0200;19/01/2026;21/01/2026;"), HasSubstr("a été saisie"));
}

TEST_F(ToldAgain, ThePayslipScreenLeavesOutTheDaysThatAClosedOneHas)
{
    typed("0110", {day(19, 1), day(31, 1)});
    runMonths(1);
    select("0001");
    TTabABS table(owner(), OptionNature::AbsenceReelle);
    table.TABABS_ChargeAbsences();
    const int row = table.count() - 1;
    table.setNature(row, *table.nature(ShortString<4>("0110")));
    table.setDebut(row, day(19, 1));
    ASSERT_TRUE(table.setFin(row, day(13, 2)));
    EXPECT_EQ(table.ligne(row).EV_PeriodeDebut, day(1, 2));
    EXPECT_EQ(table.nombreAffiche(row).value(), 70);
    EXPECT_EQ(table.joursPayes(row), (Periode{day(19, 1), day(31, 1)}));
    table.setDebut(row, day(19, 1)); // to be given back
    EXPECT_EQ(table.ligne(row).EV_PeriodeDebut, day(19, 1));
}

// 26 January is a Monday: February pays the overtime of that week.
TEST_F(ToldAgain, ADayOfTheLastWeekIsPaidOnceMoreThanItWasClocked)
{
    const auto overtime = [this](const Story& story) {
        return after(story, 2).filter("item 200:");
    };
    const auto month = [this] { runMonths(1); };
    const QStringList eleven = overtime([] { clocked("26/01/2026", "11"); });
    ASSERT_FALSE(eleven.isEmpty());
    EXPECT_EQ(overtime([&] {
                  clocked("26/01/2026", "9");
                  month();
                  clocked("26/01/2026", "11");
              }),
              eleven);
    EXPECT_EQ(overtime([&] {
                  month();
                  clocked("26/01/2026", "11");
                  clocked("26/01/2026", "11");
              }),
              eleven);
}

// He worked on a Saturday in the place of a Wednesday, which no time clock knew before.
TEST_F(ToldAgain, ADaySwappedForAnotherMakesNoOvertimeOnceItIsPaid)
{
    const auto overtime = [this](const char* saturday, const std::vector<const char*>& wednesday) {
        const Story story = [&] {
            runMonths(1);
            clocked("17/01/2026", saturday);
            for (const char* hours : wednesday)
                clocked("14/01/2026", hours);
        };
        return after(story, 2).filter("item 200:");
    };
    const QStringList none = overtime("0", {}), seven = overtime("7", {});
    EXPECT_NE(seven, none);
    EXPECT_EQ(overtime("7", {"0"}), none);
    EXPECT_EQ(overtime("7", {"0", "0"}), none);
    EXPECT_EQ(overtime("7", {"7", "0"}), none);
    EXPECT_EQ(overtime("7", {"0", "7"}), seven);
}

// A time clock dates the end of a night on its second day.
TEST_F(ToldAgain, AClockedNightTakesThePlaceOfWhatItsDayWasToHave)
{
    const auto nights = [] {
        QString rows = "Matricule;Nature;Du;De;Au;À\n";
        for (int jour = 12; jour <= 16; ++jour)
            rows +=
                QString("0001;1000;%1/01/2026;21:00;%2/01/2026;05:00\n").arg(jour).arg(jour + 1);
        importWorkbook("PT", rows, "");
    };
    const auto planned = [] {
        onTime("0001", [](ContexteEvaluation& contexte) {
            GHR_GenereEtValoriseTemps(
                contexte,
                {.periode = {day(1, 1), day(31, 1)}, .automatique = true, .valoriserTemps = true});
            return true;
        });
    };
    const QStringList payslips = after(nights, 1);
    ASSERT_THAT(payslips.filter("item 200:").join('\n').toStdString(), HasSubstr("5"));
    EXPECT_EQ(after(
                  [&] {
                      planned();
                      nights();
                      nights();
                  },
                  1),
              payslips);
}

TEST_F(ToldAgain, OvertimeThatWasTypedByDateIsNotWorkedOutAgain)
{
    typed("0300", {day(5, 1), day(11, 1)}, 3);
    clocked("05/01/2026", "10");
    clocked("15/01/2026", "10");
    enterPayslip("0001", [](BulletinEnSaisie& payslip) { EXPECT_TRUE(payslip.compute()); });
    select("0001");
    EXPECT_EQ(value(200, Element::Nombre), 6);
}

// Hours that were forgotten are owed as those that are typed on the payslip, once.
TEST_F(ToldAgain, OvertimeOfAClosedMonthIsPaidByTheOpenPayslip)
{
    runMonths(1);
    const auto tell = [this] { return absence("0300;14/01/2026;14/01/2026;2;;"); };
    EXPECT_THAT(tell(), HasSubstr("c'est le bulletin ouvert qui le compte"));
    EXPECT_THAT(tell(), HasSubstr("est déjà enregistré"));
    enterPayslip("0001", [](BulletinEnSaisie& payslip) { EXPECT_TRUE(payslip.compute()); });
    select("0001");
    EXPECT_EQ(value(200, Element::Nombre), 2);
}

// The teams had swapped: four long days instead of five, and a Saturday.
TEST_F(ToldAgain, OtherHoursOfAClosedWeekMayHaveAsMuchOvertime)
{
    runMonths(1);
    clocked("17/01/2026", "5");
    remarksOfAll();
    for (const char* day : {"12/01/2026", "13/01/2026", "14/01/2026", "15/01/2026"})
        clocked(day, "8,75");
    clocked("16/01/2026", "0");
    EXPECT_THAT(remarksOfAll().toStdString(), Not(HasSubstr("refaites-le")));
    select("0001");
    EXPECT_EQ(value(200, Element::Nombre), 5);
}

TEST_F(ToldAgain, AnAdvanceIsPaidOnce)
{
    const auto advance = [](const char* amount, const char* slot = "") {
        return importWorkbook(
                   "AO",
                   QString("Matricule;Acompte (0 à 4);À verser\n0001;%1;%2\n").arg(slot, amount),
                   "")
            .toStdString();
    };
    const auto owed = [this] {
        select("0001");
        return Get_PCumulSalarie(files())
            .LireLigne<F_CUM2SAL>(NumeroCumul::PremierAcompte)
            ->VC_Cumul_.ElementAVerser.value();
    };
    const auto withhold = [this] {
        ASSERT_TRUE(payAcompte(files(), NumeroCumul::PremierAcompte, 200, day(15, 1)));
        save();
        DonneesDePaie donnees;
        SalarieEnPaie salarie(owner(), donnees);
        ASSERT_EQ(integreAcomptes(salarie, itemOf(8500), 1, day(15, 1)).total, 200);
    };
    advance("200");
    EXPECT_EQ(owed(), 200);
    withhold();
    EXPECT_THAT(advance("200"), HasSubstr("retient déjà cet acompte"));
    EXPECT_EQ(owed(), 0);
    EXPECT_THAT(advance("150"), HasSubstr("celui-ci s'y ajoute"));
    EXPECT_EQ(owed(), 150);
    advance("0");
    runMonths(1);
    EXPECT_THAT(advance("200"), Not(HasSubstr("déjà")));
    EXPECT_EQ(owed(), 200);
}

TEST_F(ToldAgain, ABadgeIsWhoseItWasOnThatDay)
{
    hirePaid("0002", 2500);
    importWorkbook("SALARIES", "Matricule;Date de départ;Motif de départ\n0001;15/01/2026;DEM\n");
    importWorkbook("SALARIES", "Matricule;Date d'embauche\n0002;16/01/2026\n");
    importWorkbook("S1", "Matricule;Badge\n0001;77\n0002;77\n");
    importWorkbook("PB", "Badge;Nature;Du;Au;Nombre\n77;1000;12/01/2026;12/01/2026;9\n"
                         "77;1000;19/01/2026;19/01/2026;8\n");
    std::map<DayNumber, int> hours;
    for (const F_GHRSAL& e : all<F_GHRSAL>()) {
        if (e.CT_Nombre.isEntered())
            hours[e.EV_PeriodeDebut] = e.SA_No_Salarie;
    }
    select("0001");
    EXPECT_EQ(hours[day(12, 1)], fiche().SA_No_Salarie);
    select("0002");
    EXPECT_EQ(hours[day(19, 1)], fiche().SA_No_Salarie);
}

TEST_F(ToldAgain, ALateBonusOfALeaverSaysWhatHelps)
{
    leavesOn(day(31, 1))("0001");
    runMonths(1);
    EXPECT_THAT(importWorkbook("VALEURS",
                               "Matricule;Élément;Rubrique ou constante;Valeur\n"
                               "0001;Montant;310;100\n",
                               "")
                    .toStdString(),
                HasSubstr("Un bulletin complémentaire suivra"));
    const auto clocked = [] {
        return importWorkbook(
                   "PT", "Matricule;Nature;Du;Au;Nombre\n0001;HR;13/01/2026;13/01/2026;10\n", "")
            .toStdString();
    };
    EXPECT_THAT(clocked(), HasSubstr("Un bulletin complémentaire suivra"));
    EXPECT_THAT(clocked(), Not(HasSubstr("Un bulletin complémentaire suivra")));
    EXPECT_THAT(absence("0300;14/01/2026;14/01/2026;2;;"),
                HasSubstr("Un bulletin complémentaire suivra"));
}

TEST_F(ToldAgain, HoursAfterADepartureAreNamed)
{
    leavesOn(day(14, 1))("0001");
    const auto clock = [](const char* jour) {
        return importWorkbook("PT",
                              QString("Matricule;Nature;Du;Nombre\n0001;1000;%1;9\n").arg(jour))
            .toStdString();
    };
    EXPECT_THAT(clock("14/01/2026"), Not(HasSubstr("hors de son contrat")));
    EXPECT_THAT(clock("15/01/2026"), HasSubstr("hors de son contrat"));
    EXPECT_THAT(absence("0200;15/01/2026;16/01/2026;"), HasSubstr("hors de son contrat"));
}

TEST_F(ToldAgain, ANameOfSeveralIsNotGuessed)
{
    hirePaid("0002", 2500);
    importWorkbook("SALARIES", "Matricule;Nom;Prénom\n0001;HAMON;Julie\n0002;HAMON;Yann\n");
    const auto bonus = [](const char* name, const char* outcome) {
        return importWorkbook("VALEURS",
                              QString("Matricule;Élément;Rubrique ou constante;Valeur\n"
                                      "%1;Montant;310;100\n")
                                  .arg(name),
                              outcome)
            .toStdString();
    };
    EXPECT_THAT(bonus("Hamon", " 1 refusée"), HasSubstr("à la fois 0001, 0002"));
    EXPECT_THAT(bonus("Hamon Yves-Marie", " 1 refusée"), HasSubstr("Aucun salarié"));
    bonus("Hamon Yann", " 0 refusée");
    importWorkbook("SALARIES", "Matricule;Nom;Emploi\n0002;HAMON Yann;Soudeur\n");
    select("0002");
    EXPECT_EQ(fiche().FP_Identite_.Nom, "HAMON") << "his first name only tells who he is";
}

// Items are numbers, which a workbook may also name.
TEST_F(ToldAgain, AnItemIsFoundByItsNumberAndByItsTitle)
{
    importWorkbook("CA", "Plan;Section;Intitulé\n0;VENTES;Ventes\n");
    importWorkbook("AR", "Rubrique;Axe;Section;Part\n100;0;VENTES;100\n"
                         "Prime exceptionnelle;0;VENTES;100\n");
    std::set<int> items;
    for (const F_VAN& part : all<F_VAN>())
        items.insert(part.RU_Rubrique);
    EXPECT_THAT(items, testing::IsSupersetOf({100, 310}));
}

TEST_F(ToldAgain, ChildrenWhoAreDescribedAreCounted)
{
    importWorkbook("E1", "Salarié;Numéro;Prénom\n0001;1;Léo\n0001;2;Zoé\n");
    select("0001");
    EXPECT_EQ(fiche().FP_Famille_.NbEnfants, 2);
}

// The screen numbers them, and starts each with what it usually has.
TEST_F(ToldAgain, ChildrenAndLicencesNeedNoNumber)
{
    const char* children = "Salarié;Prénom;Date de naissance\n0001;Léo;02/03/2019\n"
                           "0001;Zoé;05/06/2021\n";
    importWorkbook("E1", children);
    importWorkbook("E1", children, " 2 déjà connue");
    EXPECT_THAT(importWorkbook("E1", "Salarié;Prénom;Date de naissance\n0001;Léo;02/03/2018\n",
                               " 1 refusée")
                    .toStdString(),
                HasSubstr("donnez son « Numéro »"));
    importWorkbook("E3", "Salarié;Catégorie\n0001;B\n");
    select("0001");
    EXPECT_EQ(fiche().FP_Famille_.NbEnfants, 2);
    EXPECT_EQ(all<F_PER>().front().PE_NbPoint, 12);
}

} // namespace
} // namespace ravo::test

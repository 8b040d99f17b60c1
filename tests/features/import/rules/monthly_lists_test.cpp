// A clerk brings the list of each month: an absence that goes over the end of one is cut there,
// told whole, prolonged or corrected by the next list, and a list comes twice. It ends with the
// same pay and leave as if it had been told at once, with its dates.
#include "core/printing/import/format_source.h"
#include "core/runtime/calendar.h"
#include "support/import/workbooks.h"
#include "support/payroll/month_fixture.h"

namespace ravo::test {
namespace {

using namespace Qt::StringLiterals;

DayNumber on(int jour, int mois)
{
    return JourDepuisDate(jour, mois, 2026);
}

// The lines of a list, and the lists of a month.
using Liste = std::vector<Periode>;
using Mois = std::vector<Liste>;

struct Road {
    const char* list;
    const char* nature;
};

class MonthlyLists : public MonthTest {
protected:
    MonthlyLists()
    {
        EXPECT_TRUE(installImportFormats());
        hirePaid("0001", 3033.40); // 20 an hour
    }

    struct Paid {
        double gross;
        double leave;
    };
    Paid paid(const Road& road, const std::vector<Mois>& months)
    {
        reopen();
        const Transaction undone;
        for (int month = 0; month < 4; ++month) {
            for (const Liste& list : month < std::ssize(months) ? months[month] : Mois()) {
                QString rows = "Matricule;Nature;Du;Au\n";
                for (const Periode& jours : list)
                    rows += QString("0001;%1;%2;%3\n")
                                .arg(road.nature, FormateDate(jours.debut), FormateDate(jours.fin));
                importWorkbook(road.list, rows, "");
            }
            runMonths(1);
        }
        const double gross = totalsOf("0001", Cumul::Brut).Annee;
        return {gross, fiche().FP_Conges_.AcquisEnCours.get()};
    }
};

// Its days in the month of that rank.
Periode partOf(Periode jours, int month)
{
    return {std::max(jours.debut, on(1, 1 + month)),
            std::min(jours.fin, DonneFinDeMois(on(1, 1 + month)))};
}

std::vector<Mois> each(Periode jours, const std::function<Mois(int month, Periode part)>& lists)
{
    std::vector<Mois> months;
    for (int month = 0; month < 3; ++month) {
        const Periode part = partOf(jours, month);
        months.push_back(part.debut <= part.fin ? lists(month, part) : Mois());
    }
    return months;
}

TEST_F(MonthlyLists, EndAsIfTheAbsenceHadBeenToldAtOnce)
{
    using Telling = std::function<std::vector<Mois>(Periode)>;
    const std::pair<const char*, Telling> tellings[] = {
        {"cut at each month's ends",
         [](Periode jours) { return each(jours, [](int, Periode part) { return Mois{{part}}; }); }},
        {"each list comes twice, and again the month after",
         [](Periode jours) {
             return each(jours, [=](int month, Periode part) {
                 Mois lists{{part}, {part}};
                 if (const Periode before = partOf(jours, month - 1);
                     month > 0 && before.debut <= before.fin)
                     lists.insert(lists.begin(), {before});
                 return lists;
             });
         }},
        {"whole each month",
         [](Periode jours) { return each(jours, [=](int, Periode) { return Mois{{jours}}; }); }},
        {"whole, then what is left of it",
         [](Periode jours) {
             return each(jours, [=](int, Periode part) {
                 return Mois{{{part.debut, jours.fin}}, {{part.debut, jours.fin}}};
             });
         }},
        {"whole, then cut",
         [](Periode jours) {
             return each(jours, [=](int, Periode part) {
                 return part.debut == jours.debut ? Mois{{jours}, {part}} : Mois{{part}};
             });
         }},
        {"until later, which the next list corrects",
         [](Periode jours) {
             return each(jours, [=](int, Periode part) {
                 return part.debut == jours.debut ? Mois{{{jours.debut, addDays(jours.fin, 5)}}}
                                                  : Mois{{{part.debut, jours.fin}}};
             });
         }},
        {"until earlier, which the next list corrects",
         [](Periode jours) {
             return each(jours, [=](int, Periode part) {
                 return part.debut == jours.debut ? Mois{{{jours.debut, addDays(jours.fin, -2)}}}
                                                  : Mois{{{part.debut, jours.fin}}};
             });
         }},
        {"prolonged by the certificate of its last month",
         [](Periode jours) {
             return each(jours, [=](int, Periode part) {
                 const DayNumber last = addDays(DonneDebutDeMois(jours.fin), 2);
                 return part.fin == jours.fin ? Mois{{{last, jours.fin}}}
                                              : Mois{{{jours.debut, addDays(last, -1)}}};
             });
         }},
        {"the same certificate, once the whole was told",
         [](Periode jours) {
             return each(jours, [=](int, Periode part) {
                 const DayNumber last = addDays(DonneDebutDeMois(jours.fin), 2);
                 const Liste certificate{{last, jours.fin}};
                 return part.fin == jours.fin ? Mois{{jours}, certificate, certificate}
                                              : Mois{{{jours.debut, addDays(last, -1)}}};
             });
         }},
    };
    const Road roads[] = {{"AT", "0110"},
                          {"AT", "0120"},
                          {"ABSENCES", "0100"},
                          {"ABSENCES", "0200"},
                          {"ABSENCES", "0110"}};
    const Periode lives[] = {{on(21, 1), on(13, 2)}, {on(26, 1), on(6, 2)}, {on(12, 1), on(10, 3)}};
    constexpr double rounding = 0.021;
    for (const Road& road : roads) {
        for (const Periode& jours : lives) {
            const Paid right = paid(road, {{{jours}}});
            for (const auto& [name, telling] : tellings) {
                const bool byCertificate = QLatin1StringView(name).contains("certificate"_L1);
                if (byCertificate && road.nature != "0110"_L1 && road.nature != "0120"_L1)
                    continue;
                const Paid told = paid(road, telling(jours));
                const std::string where = std::string(road.list) + ' ' + road.nature + " until " +
                                          FormateDate(jours.fin).toStdString() + ", " + name;
                EXPECT_NEAR(told.gross, right.gross, rounding) << where;
                EXPECT_NEAR(told.leave, right.leave, rounding) << where;
            }
        }
    }
}

} // namespace
} // namespace ravo::test

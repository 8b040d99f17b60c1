// Whoever is paid by the hour is paid each hour that he was clocked for once, whoever told his
// total and at whatever time of day he comes: in time, a month late, too long at first, or on a day
// too many.
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/tables/categories.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/printing/import/format_source.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "support/import/workbooks.h"
#include "support/payroll/hands.h"
#include "support/payroll/month_fixture.h"

#include <map>

namespace ravo::test {
namespace {

constexpr int complementaires = 92, january = 1, february = 2, march = 3;
constexpr double perEvening = 4, price = 16.5;

enum class Told { InTime, Late, TooLong, ADayTooMany, AnHourMore, AnHourMoreAsExtra };
constexpr Told ways[] = {Told::InTime, Told::Late, Told::TooLong, Told::ADayTooMany};

struct Contract {
    const char* name;
    bool isIntermittent;
    bool isTyped;   // the hours of the period
    bool isApart;   // what he does beyond his contract is typed as such
    double hours;   // in a month
    int emptyMonth; // has no work, and 0 typed
    const char* nature = "";
};
constexpr Contract contracts[] = {
    {"intermittent", true, false, false, 52, 0},
    {"intermittent, with a month without work", true, false, false, 52, february},
    {"typed", false, true, false, 51, 0},
    {"typed, once as many as his contract has", false, true, false, 52, 0},
    {"typed, extra hours apart", false, true, true, 52, 0},
    {"an extra, for fewer hours than he was asked for", false, false, false, 151.67, 0, "USAGE"},
};

class HoursByTheClock : public MonthTest {
protected:
    HoursByTheClock() { EXPECT_TRUE(installImportFormats()); }

    void clocks(int month, const QString& him, DayNumber day, int start, double hours)
    {
        const auto time = [](int hour) {
            return QString("%1:00").arg(hour % 24, 2, 10, QChar('0'));
        };
        const int end = start + int(hours);
        rows_[month] += QString("%1;%2;%3;%4;%5;%6\n")
                            .arg(him, FormateDate(day), hours == 0 ? "" : time(start),
                                 FormateDate(addDays(day, end / 24)), hours == 0 ? "" : time(end))
                            .arg(hours);
    }

    void live(const QString& him, const Contract& contract, int start, Told way,
              int specialDay = 21)
    {
        hired(JourDepuisDate(5, january, 2026))(him);
        edited([&](SaisieSalarie& saisie) {
            saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
            saisie.valeurs.salaire.SalaireHoraire = Operand::ofValue(price, Operand::Entered);
            saisie.valeurs.salaire.HoraireBase = Operand::ofValue(contract.hours, Operand::Entered);
            saisie.fiche.FP_GHR_CodePAM = "";
            if (*contract.nature != 0)
                saisie.fiche.FP_Contrat_.Nature =
                    codeDeTableComplet(TypeTable::NatureContrat, contract.nature);
            if (contract.isIntermittent)
                changeExerciceDuTravail(saisie.fiche, 2);
        })(him);
        const DayNumber special = JourDepuisDate(specialDay, january, 2026),
                        extra = addDays(special, -1);
        for (int month = january; month <= march; ++month) {
            double total = 0, beyond = 0;
            const DayNumber first = JourDepuisDate(month == january ? 5 : 1, month, 2026);
            for (const DayNumber day : joursDe({first, DonneFinDeMois(first)})) {
                const JourSemaine weekday = JourDeLaSemaine(day);
                if (month == contract.emptyMonth ||
                    (weekday != Lundi && weekday != Mercredi && weekday != Vendredi))
                    continue;
                if (day == special && way == Told::Late)
                    continue;
                const double more = day == special && way == Told::TooLong ? 1 : 0;
                clocks(month, him, day, start, perEvening + more);
                total += perEvening;
                beyond += more;
            }
            if (month == january && way == Told::ADayTooMany) {
                clocks(january, him, extra, start, perEvening);
                clocks(february, him, extra, start, 0);
                beyond += perEvening;
            }
            if (contract.isTyped || month == contract.emptyMonth)
                typed_[month].emplace_back(him, contract.isApart ? total : total + beyond,
                                           contract.isApart ? beyond : 0);
        }
        if (way == Told::Late || way == Told::TooLong)
            clocks(february, him, special, start, perEvening);
        if (way == Told::AnHourMore) {
            clocks(february, him, special, start, perEvening + 1);
            typed_[february].back().beyond = 1;
        }
        if (way == Told::AnHourMoreAsExtra)
            extras_ += QString("%1;0320;%2;%2;1\n").arg(him, FormateDate(addDays(special, 1)));
    }

    std::map<QString, double> paid()
    {
        for (int month = january; month <= march; ++month) {
            importWorkbook("PT", "Matricule;Du;De;Au;À;Nombre\n" + rows_[month]);
            if (month == february && !extras_.isEmpty())
                importWorkbook("ABSENCES", "Matricule;Nature;Du;Au;Nombre\n" + extras_);
            for (const auto& [him, total, beyond] : typed_[month]) {
                typed(Cumul::HeuresPeriode, total)(him);
                if (beyond != 0)
                    typed(complementaires, beyond)(him);
            }
            runMonths(1);
        }
        std::map<QString, double> gross;
        for (const F_HCUM& line : records(openFile<F_HCUM>(), 1)) {
            if (line.HU_Constante == Cumul::Brut)
                gross[line.SA_Matricule.text().trimmed()] += line.HU_ValeurCumul;
        }
        return gross;
    }

private:
    struct Typed {
        QString him;
        double total, beyond;
    };
    std::map<int, QString> rows_;
    QString extras_;
    std::map<int, std::vector<Typed>> typed_;
};

TEST_F(HoursByTheClock, ArePaidOnceWheneverTheyAreTold)
{
    constexpr int afternoon = 13, evening = 17, night = 21, firstNumber = 1000;
    int number = firstNumber;
    for (const Contract& contract : contracts) {
        for (const int start : {afternoon, evening, night}) {
            for (const Told way : ways)
                live(QString::number(number++), contract, start, way);
        }
    }
    const std::map<QString, double> gross = paid();
    number = firstNumber;
    for (const Contract& contract : contracts) {
        const int evenings = contract.emptyMonth == february ? 25 : 37; // from 5 January
        for (const int start : {afternoon, evening, night}) {
            for (const Told way : ways)
                EXPECT_NEAR(gross.at(QString::number(number++)), evenings * perEvening * price,
                            0.05)
                    << contract.name << " from " << start << ", told " << int(way);
        }
    }
}

// Typed apart from the total, as the guide asks, or told with its day: its own line pays it.
TEST_F(HoursByTheClock, AnHourMoreOfAClosedMonthIsPaidOnceWithItsPremium)
{
    constexpr int afternoon = 13, evenings = 37;
    constexpr double premium = 1.1;
    constexpr Contract contract{"typed", false, true, true, 51, 0};
    live("1000", contract, afternoon, Told::AnHourMore);
    live("1001", contract, afternoon, Told::AnHourMoreAsExtra);
    live("1002", contract, afternoon, Told::AnHourMore, 30); // in a week that February ends
    for (const auto& [him, gross] : paid())
        EXPECT_NEAR(gross, (evenings * perEvening + premium) * price, 0.05) << him.toStdString();
}

} // namespace
} // namespace ravo::test

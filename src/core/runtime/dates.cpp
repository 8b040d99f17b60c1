#include "core/runtime/dates.h"

#include <QDate>

#include <chrono>

namespace ravo {
namespace {

using namespace std::chrono;

constexpr sys_days dayZero = 1979y / December / 31;

} // namespace

DayNumber JourDepuisDate(int jour, int mois, int annee)
{
    const long long monthCount = 12LL * annee + mois - 1;
    if (monthCount < 0 || monthCount > 12 * 9999)
        return 0;
    const sys_days first = year(int(monthCount / 12)) / month(unsigned(monthCount % 12) + 1) / 1;
    return dayOfRank((first - dayZero).count() + jour - 1LL);
}

std::optional<DayNumber> checkedDay(int jour, int mois, int annee)
{
    const DayNumber number = JourDepuisDate(jour, mois, annee);
    if (number == 0 || DateDepuisJour(number) != CalendarDate{jour, mois, annee})
        return std::nullopt;
    return number;
}

CalendarDate DateDepuisJour(DayNumber number)
{
    const year_month_day date(dayZero + days(dayRank(number)));
    return {int(unsigned(date.day())), int(unsigned(date.month())), int(date.year())};
}

QDate toQDate(DayNumber number)
{
    const auto [jour, mois, annee] = DateDepuisJour(number);
    return number == 0 ? QDate() : QDate(annee, mois, jour);
}

DayNumber fromQDate(QDate date)
{
    return date.isValid() ? JourDepuisDate(date.day(), date.month(), date.year()) : 0;
}

int widenYear(int typed)
{
    if (typed < 0 || typed >= 100)
        return typed;
    const int earliest = QDate::currentDate().year() - 80;
    return earliest + (typed - earliest % 100 + 100) % 100;
}

QString FormateDate(DayNumber number, DispositionDate layout)
{
    static constexpr QStringView patterns[] = {u"dd/MM/yy", u"ddMMyy",     u"MM/yy",
                                               u"MM/yy",    u"dd",         u"ddMMyyyy",
                                               u"yyyyMMdd", u"dd/MM/yyyy", u"yyMMdd"};
    const auto index = std::size_t(layout);
    return index < std::size(patterns) ? toQDate(number).toString(patterns[index]) : QString();
}

QString FormateDate(DayNumber number, int width, DispositionDate layout)
{
    return FormateDate(number, layout).rightJustified(width, ' ', true);
}

} // namespace ravo

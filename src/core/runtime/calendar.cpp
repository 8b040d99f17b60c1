#include "core/runtime/calendar.h"

#include <QDateTime>

#include <cmath>

namespace ravo {
namespace {

int daysSinceMonday(DayNumber day)
{
    return (JourDeLaSemaine(day) - Lundi + 7) % 7;
}

} // namespace

DayNumber DonneDateDuJour()
{
    return fromQDate(QDate::currentDate());
}

int DonneHeureCentiemes()
{
    return QTime::currentTime().msecsSinceStartOfDay() / 10;
}

int DonneAnneeSurQuatreChiffres(DayNumber day)
{
    return day == 0 ? 0 : DateDepuisJour(day).annee;
}

JourSemaine JourDeLaSemaine(DayNumber day)
{
    return JourSemaine(((dayRank(day) + 2) % 7 + 7) % 7);
}

DayNumber DonneLundiDeLaSemaine(DayNumber day)
{
    return addDays(day, -daysSinceMonday(day));
}

DayNumber DonneDimancheDeLaSemaine(DayNumber day)
{
    return addDays(day, 6 - daysSinceMonday(day));
}

int DonneNumeroSemaine(DayNumber day)
{
    // A week belongs to the year of its Sunday.
    return (toQDate(dayOfRank(dayRank(day))).addDays(6 - daysSinceMonday(day)).dayOfYear() - 1) /
               7 +
           1;
}

DayNumber DonneDebutDeMois(DayNumber day)
{
    return day == 0 ? 0 : addDays(day, 1 - DateDepuisJour(day).jour);
}

DayNumber DonneFinDeMois(DayNumber day)
{
    if (day == 0)
        return 0;
    const CalendarDate date = DateDepuisJour(day);
    const DayNumber last = JourDepuisDate(0, date.mois + 1, date.annee);
    return last == 0 ? DernierJour : last;
}

DayNumber AjouteMois(DayNumber day, int months)
{
    const CalendarDate date = DateDepuisJour(day);
    return day == 0 ? 0 : JourDepuisDate(date.jour, date.mois + months, date.annee);
}

int MoisEcart(DayNumber date, DayNumber reference)
{
    const CalendarDate a = DateDepuisJour(date);
    const CalendarDate b = DateDepuisJour(reference);
    return 12 * (b.annee - a.annee) + b.mois - a.mois + 1;
}

int DernierMoisDePeriode(int firstMonth, int months)
{
    const int last = firstMonth + months - 1;
    return last > 12 ? last - 12 : last;
}

int NombreDeMoisEntre(int firstMonth, int lastMonth)
{
    return lastMonth - firstMonth + (lastMonth < firstMonth ? 13 : 1);
}

std::optional<DayNumber> ConvertitNombreEnDate(double number)
{
    const bool sixDigits = number >= 100'000 && number < 1'000'000;
    if (!sixDigits && !(number >= 19'200'000 && number < 20'700'000))
        return std::nullopt;
    const int digits = int(std::lround(number));
    int year = digits / 10'000;
    if (sixDigits)
        year += year < 20 ? 2000 : 1900;
    const DayNumber day = JourDepuisDate(digits % 100, digits / 100 % 100, year);
    return day == 0 ? std::nullopt : std::optional(day);
}

double dateNumber(DayNumber day, bool alwaysEightDigits)
{
    if (day == 0)
        return 0;
    const auto [jour, mois, annee] = DateDepuisJour(day);
    return jour + 100 * mois + 10'000 * (annee < 2000 && !alwaysEightDigits ? annee % 100 : annee);
}

} // namespace ravo

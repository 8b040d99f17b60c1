#include "core/datamodel/helpers/date_texts.h"

#include "core/runtime/choice_tables.h"
#include "core/runtime/texts.h"
#include "core/runtime/time_units.h"

namespace ravo {
namespace {

constexpr int monthNamesTable = 193; // January is code 2

} // namespace

int TFSSDates::NombreJoursDeLaSemaine(JourSemaine jour, DayNumber debut, DayNumber fin)
{
    const int untilFirst = (jour - JourDeLaSemaine(debut) + DaysInAWeek) % DaysInAWeek;
    const int fromFirst = daysBetween(debut, fin) - untilFirst;
    return fromFirst < 0 ? 0 : fromFirst / DaysInAWeek + 1;
}

int TFSSDates::CorrigeSiecle(int annee)
{
    return widenYear(annee);
}

QString TFSSDates::FormateDateAMJ(DayNumber date)
{
    return FormateDate(date, DispositionDate::AAAAMMJJ);
}

QString TFSSDates::FormateDateAAAAMMJJ(DayNumber date, QChar separateur)
{
    return date == 0 ? QString() : FormateDateAMJ(date).insert(6, separateur).insert(4, separateur);
}

QString TFSSDates::FormateDateJJMMAAAA(DayNumber date, QChar separateur)
{
    return FormateDate(date, DispositionDate::JJ_MM_AAAA).replace(u'/', separateur);
}

QString TFSSDates::FormateJourDuMois(DayNumber date)
{
    return FormateDate(date, DispositionDate::JJ);
}

QString TFSSDates::FormateDateEnLettres(DayNumber date)
{
    if (date == 0)
        return {};
    const CalendarDate parts = DateDepuisJour(date);
    return QStringLiteral("%1 %2 %3")
        .arg(FormateJourDuMois(date), LibelleCodeTable(monthNamesTable, parts.mois + 1))
        .arg(parts.annee);
}

DayNumber DonneFinMoisPrecedent(DayNumber date, int jours)
{
    return addDays(DonneDebutDeMois(addDays(date, jours - 1)), -1);
}

QString FormateDateSQL(DayNumber date)
{
    return u'\'' + FormateDate(date == 0 ? Jour31Decembre1979 : date) + u'\'';
}

QString anneesEtMois(int mois)
{
    const int years = mois / 12, rest = mois % 12;
    QStringList parts;
    if (years != 0)
        parts << programText(years > 1 ? u"DURANS" : u"DURAN").arg(years);
    if (rest != 0 || years == 0)
        parts << programText(u"DURMOI").arg(rest);
    return parts.join(' ');
}

QString DonneGUIDVide()
{
    return QStringLiteral("{11111111-1111-1111-1111-111111111111}");
}

} // namespace ravo

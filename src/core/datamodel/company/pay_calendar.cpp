#include "core/datamodel/company/pay_calendar.h"

#include "core/datamodel/company/company.h"

namespace ravo {
namespace {

int firstMonth(bool civil)
{
    return civil ? 1 : int(parametresPaie().PP_DebutAnnee);
}

// 0 for the first month of the year.
int rankInYear(int mois, bool civil)
{
    return (mois - firstMonth(civil) + 12) % 12;
}

DayNumber latestStart(int monthsIntoYear, int mois, int annee)
{
    const int premierMois = (firstMonth(false) - 1 + monthsIntoYear) % 12 + 1;
    return JourDepuisDate(1, premierMois, mois < premierMois ? annee - 1 : annee);
}

} // namespace

int TObjetDates::DonneNumeroTrimestre(int mois, bool civil)
{
    return rankInYear(mois, civil) / 3 + 1;
}

int TObjetDates::DonneNumeroSemestre(int mois, bool civil)
{
    return rankInYear(mois, civil) / 6 + 1;
}

DayNumber TObjetDates::DonneDebutTrimestre(int numero, int mois, int annee)
{
    return latestStart(3 * (numero - 1), mois, annee);
}

DayNumber TObjetDates::DonneDebutSemestre(int numero, int mois, int annee)
{
    return latestStart(6 * (numero - 1), mois, annee);
}

DayNumber TObjetDates::DonneDebutMoisTrimestre(int annee, int trimestre, int mois)
{
    return JourDepuisDate(1, 3 * (std::max(trimestre, 1) - 1) + std::max(mois, 1), annee);
}

Periode TObjetDates::DonneBornesPeriode(TypePeriode type, DayNumber date, bool civil)
{
    constexpr std::array lengths = {1, 3, 6, 12};
    if (std::size_t(type) >= lengths.size())
        return {};
    const int months = lengths[std::size_t(type)];
    const CalendarDate parts = DateDepuisJour(date);
    return periodOfMonths(parts.mois - rankInYear(parts.mois, civil) % months, parts.annee, months);
}

bool EstDansMoisDePaie(DayNumber debut, DayNumber fin)
{
    const Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
    return !isBefore(fin, mois.debut) && !isBefore(mois.fin, debut);
}

DayNumber dernierJourClos()
{
    const Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
    return parametresPaie().PP_Mois_Ouvert ? addDays(mois.debut, -1) : mois.fin;
}

Periode anneeClose()
{
    const Class_PAI& paie = SocieteCourante->DonnePAI();
    return paie.DonneDatesPeriode(isBefore(dernierJourClos(), paie.DonneDatesPeriode().debut) ? -1
                                                                                              : 0);
}

double DonneDateEnNombre(DayNumber date)
{
    return dateNumber(date, parametresPaie().PP_FormatAAAAMMJJ);
}

} // namespace ravo

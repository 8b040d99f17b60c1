// Quarters of the company's year, and the periods that contribution returns cover.
#include "core/datamodel/helpers/quarters.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/pay_calendar.h"
#include "core/datamodel/records/F_DUCS1.h"
#include "core/runtime/calendar.h"

namespace ravo {
namespace {

// `dernierMois` may be counted past December: the year stays.
Periode monthsEndingWith(int count, int dernierMois, int annee)
{
    const int mois = (dernierMois + 11) % 12 + 1;
    return {JourDepuisDate(1, mois - count + 1, annee), JourDepuisDate(0, mois + 1, annee)};
}

bool marqueARevoir(const TDescripteurBase* bases, const std::function<bool(const Periode&)>& takes)
{
    const auto declarations = openFile<F_DUCS1>(bases);
    for (const F_DUCS1& declaration : records(declarations, 1)) {
        if (!takes(PeriodeDUCS(declaration)))
            continue;
        declarations->ZR_D1_FlagInfosGenerales |= bulletinsARevoir;
        if (!written(SMODIFIER(declarations)))
            return false;
    }
    return true;
}

} // namespace

int NumeroTrimestre(int mois, bool civil)
{
    return TObjetDates::DonneNumeroTrimestre(mois, civil);
}

int MoisDansTrimestre(int mois, bool civil)
{
    const int premierMois = civil ? 1 : parametresPaie().PP_DebutAnnee.get();
    return (mois - premierMois + 12) % 3 + 1;
}

Periode PeriodeDUCS(const F_DUCS1& declaration)
{
    const int premierMois = parametresPaie().PP_DebutAnnee;
    const int annee = widenYear(declaration.D1_Annee);
    const int finTrimestre = premierMois - 1 + 3 * declaration.D1_Trimestre;

    if (declaration.D1_Mois != 0)
        return monthsEndingWith(1, finTrimestre - 3 + declaration.D1_Mois, annee);
    if (declaration.D1_Trimestre == 0)
        return monthsEndingWith(12, premierMois - 1, annee);
    // A quarter that spans the new year bears the year in which it starts.
    const bool spansNewYear = finTrimestre == 13 || finTrimestre == 14;
    return monthsEndingWith(3, finTrimestre, annee + spansNewYear);
}

DayNumber bulletinsComptesJusquAu(const F_DUCS1& declaration)
{
    return declaration.D1_BulletinsJusquAu != 0   ? declaration.D1_BulletinsJusquAu.get()
           : declaration.D1_.DateDeclaration != 0 ? declaration.D1_.DateDeclaration.get()
                                                  : PeriodeDUCS(declaration).fin;
}

bool marqueBulletinsARevoir(DayNumber jour)
{
    return marqueARevoir(nullptr, [=](const Periode& periode) {
        return !isBefore(jour, periode.debut) && !isBefore(periode.fin, jour);
    });
}

bool marqueTousBulletinsARevoir(const TDescripteurBase* bases)
{
    return marqueARevoir(bases, [](const Periode&) { return true; });
}

int NombreDeJoursDuMois(DayNumber jour)
{
    return DateDepuisJour(DonneFinDeMois(jour)).jour;
}

} // namespace ravo

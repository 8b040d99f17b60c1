#include "core/payroll/events/period_rules.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/helpers/date_texts.h"
#include "core/datamodel/records/F_PARFOR_GHR_PHS.h"
#include "core/datamodel/records/F_PARFOR_GHR_PRC.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/payroll/constants/event_records.h"
#include "core/runtime/calendar.h"
#include "core/runtime/interaction.h"

#include <algorithm>

namespace ravo {

namespace {

constexpr int MessageIncompletePeriod = 379;

// PeriodeEditionCalendrier.
enum CalendarPeriod { OwnPayPeriod = 0, CurrentMonth, PreviousMonth };

DayNumber lastOnOrBefore(DayNumber day, int weekday)
{
    return addDays(day, -((JourDeLaSemaine(day) + 7 - weekday) % 7));
}

// The end of the last period that is over by `limit`, the first one starting on `start`.
DayNumber lastWholePeriod(const DescripteurPeriodicite& periodicite, int weekday, DayNumber start,
                          DayNumber limit)
{
    const bool weekly = periodicite.periodicite == Periodicite::Semaine;
    if (!weekly && periodicite.periodicite != Periodicite::Mois)
        return limit;

    DayNumber end = start;
    for (DayNumber next = start; end != 0 && end < limit; next = addDays(end, 1))
        end = EVT_FinDePeriode(next, periodicite, weekday);
    if (end <= limit)
        return end;
    return weekly ? addDays(end, -7 * std::max(periodicite.nbSemaines, 1))
                  : DonneFinMoisPrecedent(end, 1);
}

DescripteurPeriodicite daily(int regle, int rang)
{
    return {.regle = RegleDeFin(regle), .rang = rang};
}

} // namespace

int EVT_DernierRang(RegleDeFin regle)
{
    constexpr int weeks = 4, days = 31;
    return regle == RegleDeFin::NiemeFinDeSemaine ? weeks
           : regle == RegleDeFin::JourDuMois      ? days
                                                  : 0;
}

int EVT_ConvertitRang(int rang, RegleDeFin ancienne, RegleDeFin nouvelle)
{
    constexpr int jours = 7;
    const int dernier = EVT_DernierRang(nouvelle);
    const int converti = dernier > EVT_DernierRang(ancienne) ? rang * jours : rang / jours;
    return std::min(std::max(converti, 1), dernier);
}

DescripteurPeriodicite periodiciteDe(const F_PARFOR_GHR_PHS& heuresSup)
{
    const auto& p = heuresSup.GH_.GHR_ParametresHS_;
    return {Periodicite(p.PeriodiciteDeCalcul), p.NbSemaines, RegleDeFin(p.DateFinCalcul),
            p.JourSemaineCalcul};
}

DescripteurPeriodicite periodiciteDe(const F_PARFOR_GHR_PRC& repos)
{
    const auto& p = repos.GR_.RC_;
    return {Periodicite(p.PeriodiciteCalcul), p.NbSemaines, RegleDeFin(p.DateFinCalcul),
            p.JSemaineCalcul};
}

bool estUneMoyenneSurUnAn(const DescripteurPeriodicite& periodicite)
{
    constexpr int weeksOfAYear = 52;
    return periodicite.periodicite == Periodicite::Semaine &&
           periodicite.nbSemaines >= weeksOfAYear;
}

int dernierJourDeSemaine()
{
    // DebutSemaine counts from Monday.
    return (Lundi + parametresTemps().DebutSemaine + 6) % 7;
}

DayNumber EVT_DebutDePeriode(Periodicite periodicite, DayNumber jour)
{
    if (periodicite == Periodicite::Semaine)
        return lastOnOrBefore(jour, (dernierJourDeSemaine() + 1) % 7);
    return periodicite == Periodicite::Mois ? DonneDebutDeMois(jour) : jour;
}

DayNumber EVT_FinDePeriode(DayNumber debut, const DescripteurPeriodicite& periodicite,
                           int jourDeSemaine)
{
    switch (periodicite.periodicite) {
    case Periodicite::Semaine: {
        const DayNumber fin = addDays(debut, 7 * std::max(periodicite.nbSemaines, 1) - 1);
        return jourDeSemaine == ToutJour || fin == 0 ? fin : lastOnOrBefore(fin, jourDeSemaine);
    }
    case Periodicite::Mois:
        return DonneFinDeMois(debut);
    default:
        return debut;
    }
}

DayNumber EVT_DateFinSelonRegle(const DescripteurPeriodicite& periodicite, int mois, int annee,
                                int jourDeSemaine, DayNumber premierDebut)
{
    const DayNumber first = JourDepuisDate(1, mois, annee);
    const DayNumber last = DonneFinDeMois(first);
    switch (periodicite.regle) {
    case RegleDeFin::NiemeFinDeSemaine:
        return lastOnOrBefore(addDays(first, 7 * periodicite.rang - 1), jourDeSemaine % 7);
    case RegleDeFin::JourDuMois: {
        const DayNumber day = addDays(first, periodicite.rang - 1);
        return lastWholePeriod(periodicite, jourDeSemaine, premierDebut,
                               contient({first, last}, day) ? day : last);
    }
    case RegleDeFin::FinDuMois:
        return lastWholePeriod(periodicite, jourDeSemaine, premierDebut, last);
    case RegleDeFin::DerniereFinDeSemaine:
        return lastOnOrBefore(last, jourDeSemaine % 7);
    }
    return 0;
}

Periode EVT_PeriodeEnregistrement()
{
    const DescripteurPeriodicite regle =
        daily(parametresTemps().DateFinEnregistrement, parametresTemps().JSemaineEnregistrement);
    const DayNumber debut = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    const CalendarDate date = DateDepuisJour(debut);
    const auto endOf = [&](int mois) {
        return EVT_DateFinSelonRegle(regle, mois, date.annee, dernierJourDeSemaine(), debut);
    };
    return {debut, endOf(date.mois) < debut ? endOf(date.mois + 1) : endOf(date.mois)};
}

Periode EVT_PeriodeHeuresSup(const DescripteurPeriodicite& periodicite, DayNumber jour)
{
    const DayNumber first =
        jour != 0 ? DonneDebutDeMois(jour) : SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    const CalendarDate date = DateDepuisJour(first);
    const int weekday = dernierJourDeSemaine();
    const DayNumber debut = EVT_DebutDePeriode(periodicite.periodicite, first);
    const DayNumber fin = EVT_DateFinSelonRegle(periodicite, date.mois, date.annee, weekday, debut);
    return {debut,
            jour != 0 && fin > jour ? lastWholePeriod(periodicite, weekday, debut, jour) : fin};
}

std::optional<PeriodesDuRepos> EVT_PeriodeReposCompensateur(const F_PARFOR_GHR_PHS& heuresSup,
                                                            const F_PARFOR_GHR_PRC& repos,
                                                            DayNumber jour, bool message)
{
    const Periode a = EVT_PeriodeHeuresSup(periodiciteDe(heuresSup), jour);
    const Periode b = EVT_PeriodeHeuresSup(periodiciteDe(repos), jour);
    if (a.debut != 0 && a.fin != 0 && b.debut != 0 && b.fin != 0)
        return PeriodesDuRepos{a, b, JourDepuisDate(31, 12, DateDepuisJour(b.debut).annee)};
    bip_erreur();
    if (message)
        MAIN_AfficheMessage(Boite::Information, MessageIncompletePeriod);
    return std::nullopt;
}

DayNumber CALCUL_FinPeriodeCalendrier(int mois, int annee)
{
    const ParametresTemps& temps = parametresTemps();
    return EVT_DateFinSelonRegle(
        daily(temps.FinPeriodeEditionCalendrier, temps.JrFinPerEditionCalendrier), mois, annee,
        dernierJourDeSemaine(), 0);
}

Periode CALCUL_PeriodeCalendrier(const F_RENSSAL& fiche)
{
    const int choice = parametresTemps().PeriodeEditionCalendrier;
    if (choice != CurrentMonth && choice != PreviousMonth)
        return {fiche.FP_Salaire_.DebutPeriodePaie, fiche.FP_Salaire_.FinPeriodePaie};

    const int mois = parametresPaie().PP_MoisEnCours - (choice == PreviousMonth ? 1 : 0);
    const int annee = parametresPaie().PP_AnneeEnCours;
    const DayNumber debut = addDays(CALCUL_FinPeriodeCalendrier(mois - 1, annee), 1);
    const DayNumber fin = CALCUL_FinPeriodeCalendrier(mois, annee);
    return {debut, fin < debut ? CALCUL_FinPeriodeCalendrier(mois + 1, annee) : fin};
}

DayNumber CALCUL_DebutTempsPaie(const F_RENSSAL& fiche, DayNumber debutPaie)
{
    const DayNumber unrecorded = parametresTemps().ImpactDirectSurBulletin
                                     ? debutPaie
                                     : addDays(fiche.FP_GHR_DateDerEnreg, 1);
    return std::min({CALCUL_PeriodeCalendrier(fiche).debut, debutPaie, unrecorded});
}

} // namespace ravo

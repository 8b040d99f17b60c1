// Where the periods of working time end: those of the recording of events, of overtime, of
// compensatory rest, and of the calendar printed on the payslip.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

namespace ravo {

struct F_PARFOR_GHR_PHS;
struct F_PARFOR_GHR_PRC;
struct F_RENSSAL;

enum class Periodicite { Jour = 0, Semaine, Mois, Autre };

enum class RegleDeFin {
    NiemeFinDeSemaine = 0,
    JourDuMois,
    FinDuMois,
    DerniereFinDeSemaine,
};

// The greatest week, or day of the month, that the rule takes; 0 when it takes none.
int EVT_DernierRang(RegleDeFin regle);
// The week of a day of the month, or its last day, when the rule changes from one to the other.
int EVT_ConvertitRang(int rang, RegleDeFin ancienne, RegleDeFin nouvelle);

struct DescripteurPeriodicite {
    Periodicite periodicite = Periodicite::Jour;
    int nbSemaines = 1; // 0 is one week too
    RegleDeFin regle = RegleDeFin::FinDuMois;
    int rang = 0; // the rule's week, or its day of the month
};

DescripteurPeriodicite periodiciteDe(const F_PARFOR_GHR_PHS& heuresSup);
DescripteurPeriodicite periodiciteDe(const F_PARFOR_GHR_PRC& repos);

// Over a year, leave and public holidays are off the hours beyond which there is overtime (article
// L3121-41). The average of some weeks counts them as worked.
bool estUneMoyenneSurUnAn(const DescripteurPeriodicite& periodicite);

// As a weekday: weeks may end on any day.
constexpr int ToutJour = 7;
// The weekday that ends the company's week.
int dernierJourDeSemaine();

// The start of the company's week, or of the month, that holds the day.
DayNumber EVT_DebutDePeriode(Periodicite periodicite, DayNumber jour);

// The end of the period that starts on `debut`.
DayNumber EVT_FinDePeriode(DayNumber debut, const DescripteurPeriodicite& periodicite,
                           int jourDeSemaine);

// The end that the rule gives for a month, which may be 0 or 13. With a day of the month as the
// rule, it is the end of the last whole period, counted from `premierDebut`. 0 for an unknown rule.
DayNumber EVT_DateFinSelonRegle(const DescripteurPeriodicite& periodicite, int mois, int annee,
                                int jourDeSemaine, DayNumber premierDebut);

// The days of the current pay month whose events are recorded in it.
Periode EVT_PeriodeEnregistrement();

// For the month of `jour` and no further than it, or for the current pay month when it is 0.
Periode EVT_PeriodeHeuresSup(const DescripteurPeriodicite& periodicite, DayNumber jour = 0);

struct PeriodesDuRepos {
    Periode heuresSup;
    Periode repos;
    DayNumber finDAnnee = 0; // 31 December of the year in which the rest period starts
};
// Nothing when a date is missing: a beep, and with `message` the reason.
std::optional<PeriodesDuRepos> EVT_PeriodeReposCompensateur(const F_PARFOR_GHR_PHS& heuresSup,
                                                            const F_PARFOR_GHR_PRC& repos,
                                                            DayNumber jour, bool message);

// The period of the calendar on the employee's payslip.
DayNumber CALCUL_FinPeriodeCalendrier(int mois, int annee);
Periode CALCUL_PeriodeCalendrier(const F_RENSSAL& fiche);

// The first day of working time that the payslip starting on `debutPaie` looks at.
DayNumber CALCUL_DebutTempsPaie(const F_RENSSAL& fiche, DayNumber debutPaie);

} // namespace ravo

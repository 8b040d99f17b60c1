// The events that the program works out from the others: overtime by thresholds, the compensatory
// rest that it earns, and the natures that are generated once a period.
//
// Each worker first removes what an earlier run made, so running it again changes nothing. A period
// whose own events a closed payslip has paid is left as it is. The caller holds the transaction.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_PARFOR_GHR_PHS.h"
#include "core/datamodel/records/F_PARFOR_GHR_PRC.h"

#include <QStringList>

#include <array>
#include <span>
#include <vector>

namespace ravo {

class DonneesDePaie;
struct ContexteEvaluation;
struct F_GHRSAL;
struct F_RENSSAL;

// The cumuls of the plan that hold overtime, from the lowest premium to the highest.
inline constexpr std::array cumulsDHeuresSup{"H_SUP10", "H_SUP25", "H_SUP50"};

// Of a planning that he followed until that day.
struct RegleAncienne {
    DayNumber fin = 0;
    F_PARFOR_GHR_PHS heuresSup;
};
struct ParametresHeuresSup {
    F_PARFOR_GHR_PHS heuresSup;
    F_PARFOR_GHR_PRC repos;
    DayNumber premiereSemaine = 0; // a day on which a period of several weeks starts
    std::vector<RegleAncienne> anciennes;
    // Closed days of another planning that was told since the last closing.
    std::vector<Periode> convenus;
};
// The group that the employee's model planning names, or group 0.
ParametresHeuresSup parametresHeuresSup(DonneesDePaie& donnees, const F_RENSSAL& fiche);

// The whole periods that are not recorded yet, up to `jour`, or to the end of the pay month for 0.
// Those of a leaver go on to the one that holds his last day.
Periode periodeDesHeuresSup(const F_RENSSAL& fiche, const ParametresHeuresSup& groupe,
                            DayNumber jour);
Periode periodeDuRepos(const F_RENSSAL& fiche, const ParametresHeuresSup& groupe, DayNumber jour);

// Moves the date of the last recording, forwards or back. Those of overtime and of rest follow by
// whole periods, so that the week across two months is counted once, and whole.
void setDateEnregistrement(F_RENSSAL& fiche, const ParametresHeuresSup& groupe, DayNumber date);

// Takes back what a run made, so that the period of its hours is counted again.
void laisseACompter(ContexteEvaluation& contexte, const F_GHRSAL& heures);

// Both leave their counts in the context's personnel record. `dues`: of the period, only these
// weeks are worked out, and the others are counted as they are.
void GHR_TraiteHSSalarie(ContexteEvaluation& contexte, const ParametresHeuresSup& groupe,
                         Periode periode, std::span<const Periode> dues = {});
void GHR_TraiteRCSalarie(ContexteEvaluation& contexte, const ParametresHeuresSup& groupe,
                         Periode periode);

// The yearly count of overtime once the periods of rest within `periode` are added to it, or with
// `sens` -1 taken from it.
double GHR_RecalculeCumulAnnuelHS(ContexteEvaluation& contexte, const ParametresHeuresSup& groupe,
                                  Periode periode, double cumul, int sens);
// The hours of rest that those periods earned, less those that became days.
double resteDeRepos(ContexteEvaluation& contexte, const ParametresHeuresSup& groupe,
                    Periode periode);
// The periods up to that date are settled: their overtime joins the yearly count, and the hours of
// rest that are left the balance, from which the next ones start.
void advanceCounts(ContexteEvaluation& contexte, const ParametresHeuresSup& groupe, DayNumber date);

} // namespace ravo

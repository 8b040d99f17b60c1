// What somebody worked in a period, what his salary pays of it, and where overtime begins.
#pragma once

#include "core/datamodel/records/F_PARFOR_GHR_PHS.h"
#include "core/payroll/events/computed_events.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/payroll/events/worked_shifts.h"

#include <functional>
#include <set>

namespace ravo {

struct F_RENSSAL;
struct ParametresHeuresSup;

// Those of the days of his stays: what was planned after a departure, or before a hire, isn't
// worked, nor are the planned days of an extra who is clocked. The others follow them.
Events deSesSejours(ContexteEvaluation& contexte, Events evenements);

using Seuil = std::remove_cvref_t<decltype(F_PARFOR_GHR_PHS().GH_.GHR_ParametresHS_.Seuils_[0])>;

// The hours worked in a period, and those that his salary pays of it, overtime or not.
struct HeuresDeLaPeriode {
    double total = 0;
    double payees = 0;
    double part = 1;    // of its weeks, those in which he is employed
    double arrondi = 0; // what their days may have by being rounded one by one
};

// What his contract has beyond the legal hours is in his salary: a threshold starts after it. Of a
// week in which it changed, each salary pays its part, and the planned hours at least.
double heuresDuContrat(ContexteEvaluation& contexte, const F_PARFOR_GHR_PHS& heuresSup,
                       Periode jours);
// Of the weeks that go together, those in which he is employed on some of these days.
double partDeLaPeriode(ContexteEvaluation& contexte, const F_PARFOR_GHR_PHS& heuresSup,
                       Periode worked);
// Whether he is employed on each day of the weeks that go together, or they are counted one by one.
bool estEntiere(ContexteEvaluation& contexte, const F_PARFOR_GHR_PHS& heuresSup, Periode periode);
// Whoever comes, leaves or changes team within weeks that go together has each of his by itself
// (article D3121-28): calls `step` on these, or on the whole period, with their events.
void forEachCountedPart(ContexteEvaluation& contexte, const F_PARFOR_GHR_PHS& heuresSup,
                        Periode periode, Events evenements,
                        const std::function<void(Periode, Events)>& step);
double heuresDuSeuil(ContexteEvaluation& contexte, const Seuil& seuil,
                     HeuresDeLaPeriode heuresFaites);
bool isOfThresholds(const F_PARFOR_GHR_PHS& heuresSup, const F_GHRSAL& evenement);
// The overtime that somebody entered for days of which nothing else is noted: the period has it
// besides. Entered otherwise, it is all that the period has: then there is no answer.
std::optional<double> heuresSupDatees(ContexteEvaluation& contexte,
                                      const F_PARFOR_GHR_PHS& heuresSup,
                                      std::span<const F_GHRSAL> evenements);
// From there on they are overtime.
double heuresLegales(ContexteEvaluation& contexte, const F_PARFOR_GHR_PHS& heuresSup);
// The overtime that his salary pays counts towards the quota as well, where he worked it: from the
// legal hours on.
double heuresSupDuSalaire(ContexteEvaluation& contexte, const F_PARFOR_GHR_PHS& heuresSup,
                          Periode periode);
// Of the periods of which some hours worked are known.
double heuresSupDuSalaire(ContexteEvaluation& contexte, const F_PARFOR_GHR_PHS& heuresSup,
                          Events evenements);
// Beyond the legal hours of a week, those that he worked of his contract: a week with a day of
// leave, an absence or a public holiday off has fewer of them, or none (article L3121-30). Of the
// weeks that end on these days.
double heuresSupFaitesDuContrat(ContexteEvaluation& contexte, const ParametresHeuresSup& groupe,
                                Periode jours);
bool countsAsWork(ContexteEvaluation& contexte, const F_GHRSAL& evenement);

// Those that a run counts, and marks.
class EvenementsACompter {
public:
    EvenementsACompter(ContexteEvaluation& contexte, Periode periode)
        : contexte_(contexte),
          retenus_(joursRetenus(contexte,
                                evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(),
                                                      contexte.salarie->SA_No_Salarie, periode),
                                periode))
    {
    }

    bool contains(const F_GHRSAL& evenement) const
    {
        return isValued(evenement) && countsAsWork(contexte_, evenement) &&
               !(estCommePrevu(evenement) && retenus_.contains(evenement.EV_PeriodeDebut));
    }

    // Whether the last run counted the same ones.
    bool sontMarques(Events evenements) const
    {
        return std::ranges::all_of(evenements, [this](const F_GHRSAL& e) {
            return contains(e) == e.EV_FlagsControl.test(EtatEvenement::CompteEnHeuresSup);
        });
    }

private:
    ContexteEvaluation& contexte_;
    const std::set<DayNumber> retenus_;
};

// The planned days of the period that these events tell nothing of, as a generated planning has
// them.
std::vector<F_GHRSAL> joursCommePrevu(ContexteEvaluation& contexte, Events travail,
                                      Periode periode);

// Whether he worked beyond midnight from that day on, which nobody had planned.
bool aUneNuitEnPlus(std::span<const F_GHRSAL> evenements, DayNumber jour);

struct HeuresFaites {
    double total = 0;
    double arrondi = 0; // what their days may have by being rounded one by one
};

// With leave as the planning has it, and without the hours that he was away.
HeuresFaites heuresTravaillees(ContexteEvaluation& contexte, Events base, Periode periode,
                               PostesConnus connus = PostesConnus::Aujourdhui);
// Of a week that he has of several, his salary pays what was planned if it is more:
// remarkPartOfAPeriod() tells what the rest of the law gives. Nobody has told here how he worked in
// the weeks before the first month paid here: they are taken to make the average, so that overtime
// is what he works beyond his planning since then.
HeuresDeLaPeriode heuresDeLaPeriode(ContexteEvaluation& contexte, const F_PARFOR_GHR_PHS& heuresSup,
                                    Periode worked, Events base);

// What each threshold gives of a period, less the overtime that heuresSupDatees() has.
struct HeuresDues {
    std::vector<std::pair<ShortString<4>, double>> parSeuil; // by the nature that pays it
    double arrondi = 0;                                      // as HeuresDeLaPeriode has it

    bool dontHeuresSup() const;
};
HeuresDues heuresDues(ContexteEvaluation& contexte, const F_PARFOR_GHR_PHS& heuresSup,
                      Periode worked, Events base);

} // namespace ravo

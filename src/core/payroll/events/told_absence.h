// An absence that is told again: a workbook comes twice or corrected, and one that goes on is told
// from its first day each month. What is on file of its days says what is left to enter.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_GHRSAL.h"

#include <functional>
#include <span>
#include <vector>

namespace ravo {

struct ContexteEvaluation;
struct F_GHR;

struct AbsenceDite {
    enum Issue {
        AEntrer,
        DejaEnregistree,
        DejaPayee, // closed payslips have taken all its days
        Saisie,    // another one was typed on its days: it is the user's to correct
    };
    Issue issue = AEntrer;
    // What no payslip has taken of it, with its share of the number.
    std::vector<F_GHRSAL> reste = {};
    // What former files gave for some of its days, and what never counted: they make way for it.
    std::vector<F_GHRSAL> remplacees = {};
    std::vector<F_GHRSAL> sansEffet = {};
    // The one on file that decides, in its parts.
    std::vector<F_GHRSAL> connue = {};
    // What closed payslips have counted beyond it: the open one gives it back.
    std::vector<F_GHRSAL> rendues = {};
    // The same, which is to be said: a stoppage has its own record, or it isn't sure.
    Periode enTrop = {};
};

// Without a date of validity, it counts from its last day, or on the open payslip when it is late.
// Only what passes `estAvant` was there before: the lines of one file stand beside each other, as
// do half-days, and what gives days back. Those beside it may tell what it does not.
AbsenceDite confronteLAbsence(ContexteEvaluation& contexte, const F_GHRSAL& dite,
                              const std::function<bool(const F_GHRSAL&)>& estAvant,
                              std::span<const F_GHRSAL> voisines = {});

// What gives back the days of a paid absence that are among these, unless it was given back since.
std::vector<F_GHRSAL> joursARendre(ContexteEvaluation& contexte, const F_GHRSAL& payee,
                                   Periode jours);

// Whether what is told from that day on is the rest of a known one, which closed payslips have
// counted until `paye`: a list of one month has its part alone, and an illness has a certificate
// for each prolongation.
bool ditLaSuite(const F_GHR& nature, Periode connue, DayNumber paye, DayNumber debut);

// Whether a file that came corrected made it, of what closed payslips had counted.
bool estUneCorrection(const F_GHRSAL& evenement);

// Takes away what makes way for it. False when a write failed.
[[nodiscard]] bool retireLesRemplacees(ContexteEvaluation& contexte, const AbsenceDite& dite);

// Whether a closed payslip has counted it. One that came too late for its own counts nowhere.
bool estPaye(ContexteEvaluation& contexte, const F_GHRSAL& partie);

// Whether they share half a day, or some time when both say from when to when.
bool ontDesHeuresCommunes(const F_GHRSAL& a, const F_GHRSAL& b);

// A new absence that goes on after days which closed payslips have taken starts after them.
void commenceApresLesJoursPris(ContexteEvaluation& contexte, F_GHRSAL& absence);

} // namespace ravo

// Which days an employee's closed payslips have paid, and so which are still to be paid. A payslip
// has the period of its employee when it was closed; the day of the closing says nothing of that.
#pragma once

#include "core/database/record_file.h"
#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/employee/payslip_flags.h"
#include "core/datamodel/records/F_HAFF.h"

#include <functional>
#include <optional>
#include <vector>

namespace ravo {

struct F_RENSSAL;

class JoursPayes {
public:
    // Reads the payslips that may have paid a day from `depuis` on, and no others.
    JoursPayes(const File<F_HAFF>& historique, int salarie, DayNumber depuis);

    // In the order of their closings.
    const std::vector<F_HAFF>& bulletins() const { return bulletins_; }
    // The days of `jours` that none of them paid, in stretches.
    std::vector<Periode> manquants(Periode jours) const;
    // The last paid day of those that begin by `fin`; 0 without any.
    DayNumber dernier(DayNumber fin) const;

private:
    std::vector<F_HAFF> bulletins_;
};

// It paid nothing of the stay that began with that hiring, though it may be closed later: it ended
// the one before.
bool estDUnAncienSejour(const F_HAFF& bulletin, DayNumber embauche);

// Those on which his contract was suspended (« Salarié mis en sommeil »), and that nobody paid.
std::vector<Periode> joursSuspendus(const F_RENSSAL& fiche);
// The stretches of these days between those.
std::vector<Periode> sansLesJoursSuspendus(const F_RENSSAL& fiche, Periode jours);

// The last day of the closed payslips that his period follows or overlaps; 0 when there is none.
DayNumber dernierJourPaye(const F_RENSSAL& fiche);

// His last closed payslip settled his weeks by these days of his, whatever was learnt since;
// nothing when it kept none, or is that of another stay.
std::optional<Periode> sejourConnu(const F_RENSSAL& fiche);

// From there on he may be given another planning: the pay month, less what a payslip that was
// closed alone has paid of it.
DayNumber premierJourAPlanifier(const F_RENSSAL& fiche);

// What a payslip of that period pays: the first stretch of it that nobody has paid, up to his
// departure. When nothing is left, the end comes before the start.
Periode joursAPayer(const File<F_HAFF>& historique, const F_RENSSAL& fiche, Periode periode);

// What his employment and the payslips closed so far disagree on.
struct JoursARegler {
    std::vector<Periode> impayes; // worked before the payslip, and paid by none
    std::vector<Periode> enTrop;  // paid, and not worked
    std::vector<Periode> aRendre; // paid, taken back since, and worked after all
};

// Whether he works on one of these days, by his own planning.
using JoursDeTravail = std::function<bool(const Periode&)>;

// A further payslip that is closed before its month has already taken back what others paid after
// his departure. The month's own closing counts those days all the same.
enum class ReprisCeMois { Exclus, Comptes };

// Left out are days that another program paid, those of a dormant employee, days off alone, and
// what was already so when a payslip of an earlier month was closed.
JoursARegler joursARegler(const File<F_HAFF>& historique, const F_RENSSAL& fiche,
                          DayNumber debutDuBulletin, const JoursDeTravail& hasWorkingDay,
                          ReprisCeMois repris = ReprisCeMois::Exclus);

// Each day counts as its part of its month.
double moisDe(const std::vector<Periode>& periodes);

} // namespace ravo

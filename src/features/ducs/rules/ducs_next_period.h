// Which period of a fund comes next: the oldest that has ended by a day, and that no declaration
// holds with every payslip. Only what the payslips owe is asked for, and nothing that is older than
// the fund's first declaration here.
#pragma once

#include "features/ducs/rules/ducs_periods.h"

#include <map>
#include <optional>
#include <vector>

namespace ravo {

class RegistreDUCS;

// What the payslips of a month owe a fund. The sum may be nothing although something is declared.
struct DuAuxCaisses {
    double total = 0;
    bool declare = false;
};
using DusParMois = std::map<DayNumber, DuAuxCaisses>; // by the first day of the month

struct PeriodesADeclarer {
    std::optional<F_DUCS1> prochaine;
    std::vector<F_DUCS1> suivantes;
    // Of the year, and of before the first declaration: they may have been made elsewhere.
    std::vector<F_DUCS1> anterieures;
    // Declared, and found again to hold what their payslips owe.
    std::vector<F_DUCS1> confirmees;
};
// For the establishment, fund and group of `source`, whose periods are of that kind.
PeriodesADeclarer periodesADeclarer(const F_DUCS1& source, GenreDUCS genre, const DusParMois& dus,
                                    DayNumber jusquAu, const RegistreDUCS& registre);

// The first month whose payslips may change that answer.
DayNumber premierMoisADeclarer(const F_DUCS1& source, GenreDUCS genre,
                               const RegistreDUCS& registre);

// The first day that was declared to the fund here, at any establishment; 0 without any. What comes
// before was another program's to declare, or was purged. A summary of the year tells nothing of
// it.
DayNumber premiereDeclaration(int caisse, const RegistreDUCS& registre);

// The last period of that kind whose months are all closed.
Periode dernierePeriodeFinie(GenreDUCS genre);

// Its payslips may owe another amount than it counted.
bool estARevoir(const F_DUCS1& entete);
// It counts every payslip of its period.
bool estComplete(const F_DUCS1& entete);
// The service has it, or a file that was made for it. Older versions didn't note the files: theirs
// are taken to have gone once the next period is over.
bool estEnvoyee(const F_DUCS1& entete);
// The fund may have it, from a file or on paper: it changes only when somebody agrees.
bool estRemise(const F_DUCS1& entete);

} // namespace ravo

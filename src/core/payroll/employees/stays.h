// Who was here on a day, and as what. Whoever left and came back has several stays: his record has
// the dates of the last one that was told, and his history what he was in the others. Payslips read
// his record; a report, a paper or a declaration that tells of a day asks these.
//
// His contract, post, establishment and hours are those of then. His name, address, nationality and
// numbers are those of today.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/runtime/dates.h"

#include <optional>
#include <vector>

namespace ravo {

// His record in the stay that the day belongs to, at its end or as it is now. The days after a
// departure belong to the stay that it ended, since papers and payslips may follow it. Before his
// first stay there is none, and the record then has no hiring date.
F_RENSSAL sejourDu(const F_RENSSAL& fiche, DayNumber jour);
// The same as he was on that day, with what is known since of the departure that ended the stay.
F_RENSSAL ficheAuJour(const F_RENSSAL& fiche, DayNumber jour);
// Each stay that has a day of the period, the first one first, as he was on its last one there.
std::vector<F_RENSSAL> sejoursEntre(const F_RENSSAL& fiche, Periode jours);

// The one that the papers of a departure are about: the last that he has left, or this one while
// he has left none.
F_RENSSAL sejourQuitte(const F_RENSSAL& fiche);

// When his employment of that stay began: a contract that was transferred to the company goes on
// (article L1224-1), and his papers have the day on which its first employer took him.
DayNumber entreeDuSejour(const F_RENSSAL& fiche, const F_RENSSAL& sejour);

// Their dates alone: of all his stays, or of those that have a day of the period.
std::vector<TPresenceSociete> presencesDe(const F_RENSSAL& fiche,
                                          Periode jours = {PremierJour, DernierJour});
// The last one, when these days have it whole: up to his departure, or to the end that his contract
// has.
std::optional<Periode> sejourEntier(const F_RENSSAL& fiche, Periode jours);
// Whether he is there that day. His first and his last one count.
bool estPresent(const TPresenceSociete& presence, DayNumber jour);
bool estPresent(const TPresenceSociete& presence, Periode jours); // on one of these

// He leaves, or left, at the end of a fixed-term contract that now has a later one: it was
// prolonged, and one of the two dates forgotten.
bool estProlongeDepuisSonDepart(const F_RENSSAL& fiche);

// Whether he has left the company: most letters say that he belongs to it.
bool estParti(const F_RENSSAL& fiche);
// "fait partie de notre personnel depuis le…", or from when to when he did.
QString presenceEnMots(const F_RENSSAL& fiche);

} // namespace ravo

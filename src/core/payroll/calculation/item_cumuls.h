// The cumuls that an item can feed, and where it keeps the bit that says so.
#pragma once

namespace ravo {

struct F_RUB;

// +1 when the item adds to the cumul, -1 when it subtracts, 0 when it does neither, or both.
int sensDuCumul(const F_RUB& rubrique, int cumul);

// False when no item can feed that cumul.
bool setSensDuCumul(F_RUB& rubrique, int cumul, int sens);

// A gross line that neither the gross pay nor the net has: it says what another holds already, and
// no total adds it.
bool estDansUneAutre(const F_RUB& rubrique);

// The same among all that is paid or withheld: an amount that serves another rule stands there
// alone.
bool estHorsDesTotaux(const F_RUB& rubrique);

// The type of the lines among which a payslip prints it, and adds it up. An indemnity may come with
// the gross pay, for contributions to read it, and be no part of it.
int sectionOf(const F_RUB& rubrique);

// What a new item of its type starts with: gain or deduction, the usual cumuls, and for a
// contribution its ceilings and base. A total or a comment feeds no cumul.
void setDefautsDuType(F_RUB& rubrique);

// These take the employer's amount, and so only from contributions; the others the employee's.
bool isCumulPatronal(int cumul);

} // namespace ravo

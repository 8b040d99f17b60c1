// Checks and labels that the screens about employees have in common. A check that refuses has told
// the user why.
#pragma once

#include "core/forms/handlers.h"
#include "core/payroll/employees/employee_dates.h"

#include <optional>

namespace ravo {

struct F_RENSSAL;

inline DayNumber typedDate(const FieldCall& call)
{
    return DayNumber(call.value.integer());
}

inline Answer redisplayIfChanged(const FieldCall& call)
{
    return call.changed() ? Answer::YesRedisplay : Answer::Yes;
}

// An empty date is always in order, and so is any date against an empty bound.
bool dateInOrder(DayNumber date, DayNumber earliest, DayNumber latest = 0);
bool dateInOrder(const std::optional<DateHorsOrdre>& faute);

// The dates of a payslip that is calculated or entered.
struct DatesDeBulletin {
    Day& debut;
    Day& fin;
    Day& dateDePaie;
    // The end that was chosen, while a later start pushes it; else 0.
    Day& finChoisie;
};
Answer validateDateDeBulletin(FieldCall& call, const DatesDeBulletin& dates);

// For a code that has no list to pick from: accepted when it is empty, unchanged or `exists`.
Answer checkCode(const FieldCall& call, const std::function<bool()>& exists);

// Offers the key of that social security number in place of `cle`; true when the user took it.
bool proposeCleSecu(const QString& numero, QString& cle);

// The record holds the nationality as a number, and the table as a code.
QString codeNationalite(const F_RENSSAL& fiche);

// None when there is no such code.
std::optional<QString> titreDuModele(int numero);
// Name, then first name.
std::optional<QString> nomDuSalarie(const QString& matricule);

} // namespace ravo

// What an employee brings from before the company's first month here: the leave that he has left,
// and the pay of the year so far. It is typed or imported, so a part of it may be missing.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

#include <QStringList>

namespace ravo {

struct ContexteEvaluation;
struct F_HAFF;
struct F_RENSSAL;

// A payslip that another program closed: it has no number of a closing.
bool isRepris(const F_HAFF& bulletin);

// No month has been closed here yet. Purging the old payslips doesn't bring that time back.
bool isPremierMois();

// Whether the company has brought payslips of months before its first one here. All that are on
// file are read.
bool hasMoisRepris();

// How many payroll years ago is the one that annual reports are about: the last that is over, if it
// was paid here, until the current one reaches its last month.
int anneesAvantADeclarer();

// What is missing of somebody who was hired before that month, with the way there; empty if
// nothing.
QString passeManquant(ContexteEvaluation& contexte);
// The same of who has just been entered, before any payslip: his record alone tells it.
QString passeADonner(const F_RENSSAL& fiche, double brutConges);

// Where the pay that was imported for him is incomplete, or contradicts itself. One text for each.
QStringList defautsDuPasse(ContexteEvaluation& contexte);

// Whether he was there before the first month, as the payslips on file tell it, and has had no
// leave but what these have earned.
bool manqueDesCongesDAvant(ContexteEvaluation& contexte);

// The first day that this company pays him for itself, as far as the payslips on file tell it; else
// 0. Absences of earlier days were settled elsewhere.
DayNumber premierJourRegleIci(const F_RENSSAL& fiche);

// The days of the period that he was employed, and that no payslip on file tells of: they precede
// the company's first month, or their payslips were purged. The end comes before the start when
// there are none.
Periode joursSansBulletin(const F_RENSSAL& fiche, const Periode& periode);

} // namespace ravo

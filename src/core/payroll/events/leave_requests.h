// The leave that employees asked for: it becomes events, their counters follow, and what is old
// goes. Each is the work of a LotDeTemps, and says in its report what it did.
#pragma once

#include "core/database/record_file.h"
#include "core/datamodel/records/FWF_CONGE.h"

#include <vector>

namespace ravo {

struct ContexteEvaluation;

// Whether the company offers leave requests to its employees.
bool congesEnLigne();

// His requests that end by that day; those that are in the events already, or those that are not.
std::vector<FWF_CONGE> demandesDeConge(const File<FWF_CONGE>& demandes, const QString& matricule,
                                       bool deversees, DayNumber fin);

// Gives each request its event, values them, and marks them transferred. One whose nature does not
// exist, or whose days he is absent on already, is named and stays.
bool GHR_DeverseConges(ContexteEvaluation& contexte, DayNumber fin);

// The day that the event of a request will count from, and what it will count: the number of its
// nature, for each day when that is its unit.
DayNumber GHR_ValiditeDuConge(const ContexteEvaluation& contexte, const FWF_CONGE& demande);
double GHR_NombreADeverser(ContexteEvaluation& contexte, const FWF_CONGE& demande);

// Deletes the transferred requests.
DayNumber GHR_DatePurgeDesConges();
bool GHR_PurgeConges(ContexteEvaluation& contexte, DayNumber fin);

// The balances of each nature of leave, and what is taken or asked for against them.
bool GHR_MetAJourCompteurs(ContexteEvaluation& contexte);

} // namespace ravo

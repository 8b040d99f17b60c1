// What the declarations say of a category of employees follows from its conventional type, and what
// they say of an employee from his category and from his working time.
#pragma once

#include "core/runtime/stored_types.h"

#include <QString>

#include <optional>

namespace ravo {

struct F_ORG;
struct F_RENSSAL;

// OR_CategorielConvention
namespace TypeCategorie {
enum : int { Artisan, AgentPublic, CadreDirigeant, AutreCadre, Intermediaire, Employe, Ouvrier };
} // namespace TypeCategorie

// A worker, an employee or in between, by the PCS code of his job. Whether he is an executive, his
// contributions tell, so other codes give nothing.
std::optional<int> typeSelonPCS(const QString& code);

// What his job is on papers, from 0 in choice list 171: by the type of his category, and by his PCS
// code where that says more.
Byte qualificationDe(const F_RENSSAL& fiche);

void setTypeDeCategorie(F_ORG& categorie, int type);
// Whether he was taken for an employee until his PCS code was typed, which says what he is.
bool statutConnuParSonPCS(const F_RENSSAL& ancienne, const F_RENSSAL& nouvelle);
// What an employee is by his category.
void takeCategorie(F_RENSSAL& fiche, const F_ORG& categorie);
// The statuses that he has, as a category would give them.
F_ORG statutsDe(const F_RENSSAL& fiche);

// Two declarations name his working time in their own ways: the second follows the first, until it
// is typed apart.
void changeExerciceDuTravail(F_RENSSAL& fiche, Byte exercice);

// In the DADS-U a year of days takes the place of full time, until it is typed apart.
void changeModaliteDeLActivite(F_RENSSAL& fiche, Byte modalite);

// Whether he is paid for so much work a year, whatever his hours.
bool estAuForfait(const F_RENSSAL& fiche);

// A representative, who has no hours and no minimum wage.
bool estRepresentant(const F_RENSSAL& fiche);

// Whether he works some weeks of the year and not others (article L3123-33). His contract counts
// the hours of the year, and those of a month aren't beyond it.
bool estIntermittent(const F_RENSSAL& fiche);

// Whether a contract has fewer hours a month than the legal ones. It may be a full time by an
// agreement: core/payroll/employees/working_time.h tells.
bool estSousLesHeuresLegales(double heures);

} // namespace ravo

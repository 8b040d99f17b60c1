// What letters and record sheets say of an employee, in words: SALFICHE_Nom, SALEMPLOI_Emploi...
// docs/letters.md lists the values. Any constant of the payroll is one too, as SALINDIV_<code>.
#pragma once

#include "core/payroll/documents/employee_dossier.h"
#include "core/payroll/letters/data_collection.h"

namespace ravo {

// An entity and its values, in order; the repeated ones take a number, as Diplome_2.
struct EntiteSalarie {
    QString nom;
    QStringList champs;
};
const std::vector<EntiteSalarie>& entitesSalarie();

// The value of "SALFICHE_Nom" for the employee in the dossier; valeurInconnue when there is none.
QString valeurSalarie(DossierSalarie& dossier, const QString& champ);

// Whether it is an amount of the current payslip, whatever the period of the letters.
bool litLeBulletin(const QString& champ);

// All of them, on whoever the dossier holds when a record is written.
void addEntitesSalarie(TDataCollection& collection, DossierSalarie& dossier);

} // namespace ravo

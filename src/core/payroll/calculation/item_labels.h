// The comments that follow an item on a payslip. "&CODE" in one stands for the value of a constant.
#pragma once

#include "core/database/record_file.h"
#include "core/datamodel/records/F_HCOM.h"

#include <map>

namespace ravo {

struct ContexteEvaluation;
struct F_SAL;

// A value that would make the label longer than `longueur` shows as "*".
QString CALCUL_RemplaceVariablesLibelle(ContexteEvaluation& contexte, QString libelle,
                                        int longueur = 30);

// The comments entered for the open payslip of the context's employee, by item.
std::map<int, F_HCOM> libellesSaisis(ContexteEvaluation& contexte);

// Enters the texts of `saisi` for an item of the employee's open payslip, in place of those that it
// had; blank ones leave none.
[[nodiscard]] bool replaceLibelles(const File<F_HCOM>& commentaires, const F_SAL& salarie,
                                   int rubrique, const F_HCOM& saisi);

// Removes the computed comments of the items that have none any more.
void dropLibellesCalcules(ContexteEvaluation& contexte, const std::map<int, F_HCOM>& libelles);

// Stores the computed twin of a comment.
void CALCUL_EcritLibellesRubrique(ContexteEvaluation& contexte, const F_HCOM& saisi);

} // namespace ravo

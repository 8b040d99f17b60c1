// The comments that follow an item on a payslip. "&CODE" in one stands for the value of a constant.
#pragma once

#include "core/datamodel/records/F_HCOM.h"

#include <map>

namespace ravo {

struct ContexteEvaluation;

// A value that would make the label longer than `longueur` shows as "*".
QString CALCUL_RemplaceVariablesLibelle(ContexteEvaluation& contexte, QString libelle,
                                        int longueur = 30);

// The comments entered for the open payslip of the context's employee, by item.
std::map<int, F_HCOM> libellesSaisis(ContexteEvaluation& contexte);

// Stores the computed twin of an entered comment.
void CALCUL_EcritLibellesRubrique(ContexteEvaluation& contexte, const F_HCOM& saisi);

} // namespace ravo

// The last step of a declaration's lines: they are rounded, and those of one code that share their
// base, then those that share their rate, become one line. Apart from the flat codes, an amount is
// then the rounded base times the rate.
#pragma once

#include "features/ducs/rules/ducs_tables.h"

#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_DUCS2.h"

#include <set>

namespace ravo {

// A rate index of 255 is none: the line belongs to no family with an accident rate.
constexpr Byte sansIndice = 255;

// A line while it is being gathered.
struct LigneDUCS {
    F_DUCS2 fiche;
    // Of an accident line, which declares a rate alone.
    double baseAT = 0;
    double montantAT = 0;
    // What it is made of.
    std::set<int> rubriques = {};
    std::set<std::pair<int, int>> bulletins = {}; // an employee, and the rank of his payslip
    Periode periode = {};

    void couvre(const Periode& part);
    void absorbe(const LigneDUCS& autre);
};

// Rounds base and amount as the attachment says; the amount keeps its sign.
void DUCS_E_RecalculeLigne(F_DUCS2& ligne, bool forfait, const TParametresDUCS& arrondis);

// `edi`: the line that follows an accident line shows the accident rate, and that line goes.
// Answers the accident lines whose rate no line could carry.
std::vector<LigneDUCS> DUCS_E_RegroupeLignes(std::vector<LigneDUCS>& lignes,
                                             const TablesDUCS& tables, int racine,
                                             const TParametresDUCS& arrondis, bool edi);

} // namespace ravo

// What a line gives of an employee's open payslip: a whole line of it with its comments, his
// advances, his free counters, his profit sharing.
#pragma once

#include "core/payroll/loans/entered_amounts.h"
#include "features/import/rules/kinds/pay/employee_lines.h"
#include "features/import/rules/kinds/records/field_checks.h"
#include "features/import/rules/kinds/records/record_import.h"

namespace ravo {

// By the check of the employee's key.
namespace FicheDePaie {
enum : int { Ligne = 21, Acompte = 137, Compteurs = 138, Participation = 139 };
} // namespace FicheDePaie

// An advance of the context's employee, by the number of its cumul. Answers an error, or 0;
// AcompteEnPlus only warns.
int saisitAcompte(ContexteEvaluation& contexte, int numero, const Acompte& saisi, DitAvant& avant);

class ImportFichesDePaie {
public:
    // `montants`: TParamImportation::montants.
    ImportFichesDePaie(ImportFiches& fiches, bool montants) : fiches_(fiches), montants_(montants)
    {
    }

    void declare();
    void commence(int genre);
    // The line is accepted: what it asks for is done with the rest of the employee's.
    void take(LignesDesSalaries& lignes);

private:
    bool compteurSuivant(const ChampLu& champ);

    ImportFiches& fiches_;
    const bool montants_;
    int genre_ = 0;
    int compteur_ = 0;                    // the one being read
    std::vector<LigneDeFiche> compteurs_; // those before it in the line
};

} // namespace ravo

// The employee sort: from the criteria of a selection record, the work file of the employees that a
// run or a list goes through.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/payroll/employees/criteria.h"

#include <functional>
#include <optional>

namespace ravo {

class EnsembleMarques;
class FileOwner;
struct SelectionGA;

// The owner's F_SAL stands on the employee. An empty filter accepts everybody.
using FiltreSalarie = std::function<bool(const F_SAL&)>;

// What a server's requests have found; a closed variable stands for the whole file.
struct CandidatsTri {
    File<F_SAL> salaries = {};
    RecordFile affectations = {};
};

struct DemandeTri {
    // It says whose employees the user may see: see NiveauxVisibles.
    int fonction = 0;
    FiltreSalarie filtre = {};
    // With both days, the employees who were paid between them, once for each place where they then
    // worked.
    Periode periode = {};
    // Receives the F_SAL record numbers of the selected employees.
    EnsembleMarques* marques = nullptr;
    // Its conditions and sort fields take the place of the criteria.
    const SelectionGA* selectionGA = nullptr;
    CandidatsTri candidats = {};
    // Receives how many would be selected but for their level of confidentiality. The generator's
    // conditions do not count: they could tell a salary.
    int* horsNiveau = nullptr;
};

// The criterion whose bounds are those of the matricules; none when they have no bounds.
std::optional<Critere> bornesDesMatricules(const F_SEL& selection, const SelectionGA* generator);

// Walks the candidates, or the owner's F_SAL. The answer is a work file (work_file.h), or a closed
// variable when the employees could not be read.
RecordFile TRIS_TrieSalaries(FileOwner& owner, const F_SEL& selection,
                             const DemandeTri& demande = {});

// The copy of an employee that a work file in this order holds: under her birth name, for a married
// woman, when the selection asks for it.
F_SAL copyTri(FileOwner& owner, const F_SAL& salarie, const F_SEL& selection);

} // namespace ravo

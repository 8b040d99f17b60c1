// What a report keeps for the length of one run. Only the files of TObjetEditionGA include it.
#pragma once

#include "core/database/read_guard.h"
#include "core/database/steady_reads.h"
#include "core/payroll/constants/evaluator.h"
#include "core/report-objects/employee_report.h"

namespace ravo {

struct TObjetEditionGA::Run {
    ReadGuard reads;
    SteadyReads steady;
    LecteurDePaie paie;
    TBaseF labels; // cursors that no report moves
    std::optional<ContexteEvaluation> evaluation;

    std::size_t next = 0;                         // the first row that no column has taken
    std::map<QString, F_SAL> stored;              // the employees' own records, by matricule
    std::vector<std::vector<Colonne>> openGroups; // for each level, those that await their totals
    std::deque<Colonne> endedGroups;              // whose totals print next
    std::size_t changedLevel = 0;                 // the outermost whose code the next row changes
    bool companyTotal = false;
    bool afterBreak = true;
    bool breakStartsPage = false;  // the one that follows this pass
    bool breakStartedPage = false; // the one before it

    std::optional<QString> missingPay; // what the report lacks

    bool headingDue = true;
    std::set<std::tuple<int, int, int, QString, QString>> fieldsSeen; // on this record
};

} // namespace ravo

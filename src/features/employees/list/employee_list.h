// The employee list: the one way to reach employees, whatever the work to be done on them, and the
// employee chooser of every other screen.
#pragma once

#include "toolkit/common/employee_numbers.h"

#include <QString>

#include <functional>

namespace ravo {

class EnsembleMarques;
struct F_SAL;

constexpr int EcranChoixSalarie = 188;
constexpr int EcranChoixSalaries = 1376;
constexpr int EcranListeHistoriqueCumuls = 378;

// In the workspace. Screen 0 is the usual one of that kind. A list that shows more of its employee
// may begin with one.
void SAL_L_OuvreListe(GenreListe genre, int ecran = 0, const QString& matricule = {});

struct ChoixSalarie {
    int ecran = EcranChoixSalarie;
    GenreListe genre = GenreListe::Fiches;
    QString borneInferieure = {}; // the matricules before it are not offered
    // For a choice of several, with GenreListe::ChoixMultiple: receives their F_SAL records.
    EnsembleMarques* marques = nullptr;
    std::function<bool(const F_SAL&)> accepte = {}; // a further test of the rows
};

// Modal. The list opens on `matricule`, which changes only when the user confirms a row.
// A field that holds a matricule uses controlCode(call, NatureCode::Salarie).
bool SAL_L_ChoisitSalarie(QString& matricule, const ChoixSalarie& choix = {});

void registerEmployeeList();

} // namespace ravo

// Payslip models: which items a payslip carries, and the values that replace the items' own.
#pragma once

#include <QString>

#include <functional>
#include <set>

namespace ravo {

class EnsembleMarques;
struct OptionsFiche;

constexpr int EcranModele = 302;
constexpr int EcranEditionModeles = 228;

// In a payroll plan the list has ticks, which stay for as long as that plan is open.
void BMOD_L_GereModeles();
EnsembleMarques& modelesMarques();

// Modal. The list opens on `code`, which becomes the chosen one, and leaves out the codes below
// `depart`. `marques` takes the F_BMOD record numbers that the user ticks.
bool BMOD_L_ChoisitModele(int& code, int depart = 0, EnsembleMarques* marques = nullptr);

// From the list.
void BMOD_G_GereBulletinModele(const OptionsFiche& options);
// Creates one, modally, starting from `code`; it becomes the one that was written, if any was.
void BMOD_G_CreeBulletinModele(int& code);

// Asks before values typed on payslips are lost with these items; true at once when there is none.
bool confirmeLeRetrait(const std::set<int>& modeles, const std::set<int>& rubriques);

// Asks before `ajoutees` declare a base that another of these items of one model declares already.
bool confirmeLesBases(const std::set<int>& rubriques, const std::set<int>& ajoutees);

// Asks whether the payslips that are calculated must be again; true at once when none is.
bool confirmeLeRecalcul();

void BMOD_E_EditeBulletinsModeles();

void registerModels();

} // namespace ravo

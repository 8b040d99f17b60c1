// The coded tables of working time: the four assignments, the groups of natures and the model
// plannings. `genre` is a TableTemps, or the rank of an assignment.
#pragma once

#include <QString>

namespace ravo {

// Changes `code` and answers true when the user confirms a row.
bool GHRTAB_M_ChoisitTable(int genre, QString& code);

void GHRTAB_M_LanceEdition(int genre);
// Each planning with the days of the pay month, and those who follow it.
void GHRTAB_M_ImprimePlanningsModeles();

// As the company names it.
QString titreTableTemps(int genre);

void registerTimeTables();

} // namespace ravo

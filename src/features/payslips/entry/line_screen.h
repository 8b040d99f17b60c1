// One line of a payslip in full: every element, as a number or a constant, and its comments.
#pragma once

#include "core/database/record_file.h"
#include "core/datamodel/records/F_RUB.h"

#include <functional>
#include <optional>
#include <vector>

namespace ravo {

class BulletinEnSaisie;
struct F_SAL;

// Changes the payslip in memory. False when the user gave up.
bool editLigne(BulletinEnSaisie& bulletin, F_RUB rubrique);
// From a screen that is open for consultation.
void consulteLigne(BulletinEnSaisie& bulletin, const F_RUB& rubrique);

// Lets the user choose an item and set it up on the payslip of that record of F_SAL, then stores
// it. The others whom `accepte` lets through get what he typed, and the rest are named.
void BRUB_G_RubriquesSalarie(RecordNumber salarie, const std::vector<RecordNumber>& autres = {},
                             const std::function<bool(const F_SAL&)>& accepte = {});

std::optional<F_RUB> chooseRubrique(int code, const std::function<bool(const F_RUB&)>& filtre);
// Says so when the payslip is full.
bool addToBulletin(BulletinEnSaisie& bulletin, const F_RUB& rubrique);

} // namespace ravo

// The batches of the pay cycle, and the other processings of the same menus.
#pragma once

#include <functional>

namespace ravo {

class EnsembleMarques;
struct TDescripteurBase;
enum class ModeCloture;

void registerPeriodic();

void BCAL_G_LanceCalculBulletins();
void BCLO_G_LanceCloture(ModeCloture mode);
void BOUV_G_LanceOuverture();
void BAUG_G_LanceAugmentation();
void BAUG_G_LanceModification();
void BAUG_G_LanceRemiseACalculer();
// Integrates the advances.
void BAUG_G_LanceTraitement();
void CST_GS_Lance();
void PAI_E_LanceEdition();

enum class ModePurge {
    Historiques = 0,
    // After a new payroll year has opened: all but the year just closed, without asking; or up to a
    // date of that year.
    AnneesAnciennes = 1,
    AuChoix = 2,
    Duplicatas = 255,
};
void EMS_G_LanceEcran(ModePurge mode);

// The memo codes are the message records "Q<code>". The user ticks some, and the constants and
// items of `plan` (null: the open company) that bear them are handed to the slot, with the plan.
bool hasMemoCodes();
void QST_L_LanceQuestionnaire(const TDescripteurBase* plan = nullptr);
// The screen that brings them into the payslip models; while it is empty, so is the list's button.
extern std::function<void(const TDescripteurBase* plan, const EnsembleMarques& constantes,
                          const EnsembleMarques& rubriques)>
    TraitementDesModeles;

// The sub-screens that only open from one of those, for the gallery.
void declareCalculationSamples();
void declareOpeningSamples();

} // namespace ravo

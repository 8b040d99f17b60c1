// The batches of working time.
#pragma once

namespace ravo {

struct F_SAL;

void GHR_LanceValorisation();
void GHR_LanceCloture();
void GHR_LanceDesenregistrement();
void GHR_LanceGenerationAuto();
void GHR_LancePurge();
void GHR_LanceHeuresSupplementaires();
void GHR_LanceReposCompensateur();
void GHR_LancePlanning();
void GHR_DeverseLesConges(int etape = 0); // the first of its three screens
void GHR_PurgeLesConges();
void GHR_CompteLesConges();

enum class ControleDuTemps { Evenements, Planning };
// Of one employee, when he is given.
void GHR_LanceControleFeuilleTemps(ControleDuTemps controle, const F_SAL* seul = nullptr);

void declareControlSamples();
void registerTimeBatches();

} // namespace ravo

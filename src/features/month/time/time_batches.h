// The batches of working time.
#pragma once

namespace ravo {

void GHR_LanceValorisation();
void GHR_LanceCloture();
void GHR_LanceDesenregistrement();
void GHR_LanceGenerationAuto();
void GHR_LancePurge();
void GHR_LanceHeuresSupplementaires();
void GHR_LanceReposCompensateur();
void GHR_LancePlanning();
void GHR_DeverseLesConges();
void GHR_PurgeLesConges();
void GHR_CompteLesConges();

enum class ControleDuTemps { Evenements, Planning };
void GHR_LanceControleFeuilleTemps(ControleDuTemps controle);

void declareControlSamples();
void registerTimeBatches();

} // namespace ravo

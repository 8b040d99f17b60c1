// The forms of the declarations, and their electronic file.
#pragma once

namespace ravo {

enum class GenerationDUCS { Formulaires, Controle, EDI };

void DUCS_X1_LanceGenerationDUCS(GenerationDUCS genre);

void declareDucsGenerationSamples();

} // namespace ravo

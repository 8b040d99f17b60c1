// The declaration of the electors of the labour court.
#pragma once

namespace ravo {

void PRUD_LanceDeclaration();
void declareElectorSamples();

} // namespace ravo

// The assistant that makes a full company of one of the reduced edition.
#pragma once

namespace ravo {

// Whether the open company may be used from now on; the user may also leave it as it is.
bool CONVLUMANE_OuvreAssistant();

void declareReducedEditionSamples();

} // namespace ravo

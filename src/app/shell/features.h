// The one place that knows every feature.
#pragma once

namespace ravo {

// Starts the screen toolkit and the company dictionary, then lets each feature register its
// commands, its choosers, its slots and the samples of its screens.
void registerFeatures();

} // namespace ravo

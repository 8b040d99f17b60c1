#pragma once

namespace ravo {

void registerTraining();

} // namespace ravo

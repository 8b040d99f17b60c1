#pragma once

namespace ravo {

void registerReportGenerator();

} // namespace ravo

#pragma once

namespace ravo {

void registerStaffReports();

} // namespace ravo

// Brings into the open company what the standard plan has and it lacks. What the company already
// has stays as it is, but for the labels of the official code tables. Each answers false when a
// write fails, and is meant to run in its caller's transaction.
#pragma once

namespace ravo {

struct TDescripteurBase;

[[nodiscard]] bool PLAN_ReporteConstantes(const TDescripteurBase& plan);

// The code tables.
[[nodiscard]] bool VER_X_ReporteTablesPlan(const TDescripteurBase& plan);
// These, with constants, groups with their questions and labels, and natures of events.
[[nodiscard]] bool VER_X_ReportePlan(const TDescripteurBase& plan);

} // namespace ravo

// The employees of the sample company and what hangs on them, one entry of data/sample at a time.
#pragma once

namespace ravo {
class PlanWriter;
struct Periode;
struct PlanEntry;
} // namespace ravo

namespace ravo::sample {

// Does nothing for one who arrives outside that period.
void hire(PlanWriter& writer, const PlanEntry& entry, const Periode& arrivals);
// Puts the employee whose matricule is the entry's code in the writer's files.
void readEmployee(PlanWriter& writer, const PlanEntry& entry, int what);

void addChild(PlanWriter& writer, const PlanEntry& entry);
void addDiploma(PlanWriter& writer, const PlanEntry& entry);
void addLicence(PlanWriter& writer, const PlanEntry& entry);
void addHistory(PlanWriter& writer, const PlanEntry& entry);
// With a copy for each employee whom it covers.
void writeProvidentContract(PlanWriter& writer, const PlanEntry& entry);

} // namespace ravo::sample

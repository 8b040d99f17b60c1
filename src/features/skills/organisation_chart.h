// The print of the organisation chart.
#pragma once

#include <QString>

namespace ravo {

// `depart` is the post that it proposes to start from.
void ImprimeOrganigrammePostes(const QString& depart = {});

void registerOrganisationChart();

} // namespace ravo

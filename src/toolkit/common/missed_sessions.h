// Whoever leaves the company before a training session that he is enrolled in.
#pragma once

#include <QStringList>

namespace ravo {

// Once the departures of these employees are saved: names the sessions that they will miss, and
// takes them out of these if the user agrees.
void proposeDeRetirerDesSessions(const QStringList& matricules);

} // namespace ravo

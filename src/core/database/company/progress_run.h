// A long run over numbered items, shown to the user.
#pragma once

#include <QString>

#include <functional>

namespace ravo {

// Calls `item` with 1, 2... while it answers 0, and shows the progress. Answers the first other
// value, 1 when all the items ran, and progressFailed when the user stopped the run.
inline constexpr int progressFailed = 2;
int ExecuteAvecProgression(int resultWhenEmpty, int count, const QString& label,
                           const std::function<int(int number)>& item);

} // namespace ravo

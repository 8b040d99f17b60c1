#include "core/database/company/progress_run.h"

#include "core/runtime/interaction.h"

namespace ravo {

int ExecuteAvecProgression(int resultWhenEmpty, int count, const QString& label,
                           const std::function<int(int)>& item)
{
    if (count == 0)
        return resultWhenEmpty;
    Progress progress(label, count);
    for (int number = 1; number <= count; ++number) {
        if (const int answer = item(number))
            return answer;
        if (!progress.step() && number < count)
            return progressFailed;
    }
    return 1;
}

} // namespace ravo

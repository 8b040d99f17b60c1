// What is copied from the sample company to others.
#include "core/maintenance/sample/sample_steps.h"

namespace ravo::sample {

void addExchange(Build& build)
{
    if (build.moment != Moment::Parameters)
        return;
    build.writeAll("exchange/cumuls.txt", writeCumul);
    build.writeAll("exchange/montants.txt", writeAmount);
}

} // namespace ravo::sample

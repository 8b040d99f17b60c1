#include "ui/screens/toolkit.h"

#include <utility>

namespace ravo {

void initialiseToolkit()
{
    static bool initialised = false;
    if (std::exchange(initialised, true))
        return;
}

} // namespace ravo

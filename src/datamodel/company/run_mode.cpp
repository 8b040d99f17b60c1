#include "datamodel/company/run_mode.h"

namespace ravo {
namespace {

ModeExecution currentMode = ModeExecution::Interactif;

} // namespace

ModeExecution modeExecution()
{
    return currentMode;
}

void setModeExecution(ModeExecution mode)
{
    currentMode = mode;
}

} // namespace ravo

#include "core/datamodel/company/run_mode.h"

namespace ravo {
namespace {

ModeTraitement currentMode = ModeTraitement::Interactif;

} // namespace

ModeTraitement modeTraitement()
{
    return currentMode;
}

void setModeTraitement(ModeTraitement mode)
{
    currentMode = mode;
}

} // namespace ravo

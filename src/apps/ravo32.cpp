// Ravo32 [COMPANY] [SWITCH...]: the payroll program.
#include "runtime/program.h"
#include "shell/program.h"
#include "shell/start/fatal_box.h"
#include "shell/start/installation_conversion.h"
#include "shell/start/interruptions.h"
#include "shell/start/logo.h"
#include "ui/windows/application.h"
#include "ui/windows/boxes.h"

int main(int argc, char** argv)
{
    using namespace ravo;

    if (runFatalBox(argc, argv))
        return 1;
    NPRG_Initialise(argc, argv);
    TQNApplication application(argc, argv);
    WindowInteraction windows;
    const InteractionScope interaction(windows);
    showFatalErrors();
    leaveOnInterruption();
    NPRG_AfficheLogo();
    convertitInstallation();
    Program program;
    return program.start() ? application.exec() : 0;
}

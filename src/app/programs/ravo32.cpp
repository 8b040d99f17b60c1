// Ravo32 [COMPANY] [SWITCH...]: the payroll program.
#include "app/programs/counted_memory.h"
#include "app/shell/program.h"
#include "app/shell/start/fatal_box.h"
#include "app/shell/start/installation_conversion.h"
#include "app/shell/start/interruptions.h"
#include "app/shell/start/logo.h"
#include "core/platform/switches.h"
#include "core/runtime/program.h"
#include "core/runtime/trace.h"
#include "toolkit/windows/application.h"
#include "toolkit/windows/boxes.h"

int main(int argc, char** argv)
{
    using namespace ravo;

    if (runFatalBox(argc, argv))
        return 1;
    NPRG_Initialise(argc, argv);
    if (ParametrePresent(u"/QNMM"))
        DEBUGW_CompteMemoire();
    TQNApplication application(argc, argv);
    WindowInteraction windows;
    const InteractionScope interaction(windows);
    showFatalErrors();
    for (const QString& argument : ModeDeveloppeur() ? arguments() : QStringList())
        windows.showError("ParamStr ", argument);
    leaveOnInterruption();
    NPRG_AfficheLogo();
    convertInstallation();
    Program program;
    return program.start() ? application.exec() : 0;
}

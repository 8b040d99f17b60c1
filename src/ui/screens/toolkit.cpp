#include "ui/screens/toolkit.h"

#include "ui/fields/lists/list_field.h"
#include "ui/fields/standard_fields.h"
#include "ui/screens/bars/screen_bars.h"
#include "ui/screens/standard/standard_context.h"
#include "ui/screens/waiting_screen.h"

#include <utility>

namespace ravo {

void initialiseToolkit()
{
    static bool initialised = false;
    if (std::exchange(initialised, true))
        return;
    registerStandardFields();
    registerListFields(); // after the standard fields, whose grids it keeps
    installScreenBars();
    FIN_STD_Initialise();
    installScreenBars();
    installWaitingScreen();
}

} // namespace ravo

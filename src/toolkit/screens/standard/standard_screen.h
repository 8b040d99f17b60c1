// Opens a modal screen around a context that the caller already has: a sub-screen on the same
// edited record, or the dialog of a report.
#pragma once

#include "toolkit/windows/open_screen.h"

namespace ravo {

// The screen uses the context's values and field handlers; `options.init` may declare more, which
// end with it. Unless its file gives an ExitEcran, any button closes it and is the answer.
// Screens nested more than ten deep are refused with a beep.
int WINSTD_OuvreEcranStandard(ContexteEcran& contexte, int numero, ScreenOptions options = {});

// The same with no context: `options.binder` gives the values.
int WINSTD_OuvreEcranStandard(int numero, ScreenOptions options = {});

void WINSTD_FixeTitreEcranActif(const QString& texte);
void WINSTD_CompleteTitreEcranActif(const QString& texte, int count);

} // namespace ravo

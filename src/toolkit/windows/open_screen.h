// Opens screens by number, modally or in the workspace.
#pragma once

#include "core/forms/screen_context.h"

#include <memory>

namespace ravo {

struct ScreenOptions {
    JeuModes modes = {0, 1};
    // A window of the workspace instead of a modal one; impossible over a modal screen.
    bool workspace = false;
    // Asked before the context's own bindings.
    FieldBinder binder = {};
    // After the context's init, and before its done.
    std::function<void()> init = {};
    std::function<void()> done = {};
    std::function<void(bool suspended)> suspend = {};
    // The context belongs to another screen or to a processing: this screen uses its values and
    // handlers, and calls neither init, done, suspend nor release on it.
    bool sharedContext = false;
    // A box or a waiting screen: modal even inside MAIN_ExecuteEcranMDI.
    bool alwaysModal = false;
    // False leaves the calling screen unsuspended; the new one then inherits its consultation.
    bool suspendCaller = true;
};

// Answers the command that closed a modal screen. Answers resultatNonModal at once for a workspace
// screen, for a null context, and for a screen whose file cannot be read (which the user is told).
// Keep a pointer to the context to read what a modal screen leaves in it.
int OuvreEcran(int numero, std::shared_ptr<ContexteEcran> contexte, ScreenOptions options = {});

// Runs an entry procedure; the first screen that it opens goes to the workspace.
bool MAIN_ExecuteEcranMDI(const std::function<void()>& entry);

// Whether the running screen is modal.
bool MAIN_EcranEstModal();

// Goes up each time a modal screen opens.
int modalOpenings();

} // namespace ravo

// The root of the report objects. Like the context of a screen it holds files, bound values and
// field handlers, but it needs no window.
#pragma once

#include "core/forms/screen_context.h"

namespace ravo {

struct F_SAL;

class TObjetTraitement : public ContexteEcran {
public:
    // A command of the options screen, before its usual meaning; true when it was handled.
    virtual bool EvenementCommande(int /*commande*/) { return false; }
    // Whether an employee may be selected. It runs any number of times, so it writes and counts
    // nothing. With `force` the user asked for this very employee, and may be told why not.
    virtual bool ValideEvenement(const F_SAL& /*candidat*/, bool /*force*/) { return true; }
    // Whether the row of the selection that was just reached is printed.
    virtual bool Accepte() { return true; }
    // The options screen closes.
    virtual void Termine() {}
};

} // namespace ravo

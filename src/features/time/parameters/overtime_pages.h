// The pages of overtime and of compensatory rest, which the record of a group and the general
// parameters both include (time/heures-sup.xml and repos.xml).
#pragma once

#include "core/forms/screen_context.h"
#include "core/payroll/events/overtime.h"
#include "toolkit/screens/lists/memory_rows.h"

namespace ravo {

// Declares the fields of a RegleDeFin and of its week or its day of the month.
void declareRegleDeFin(ContexteEcran& contexte, Byte& regle, Byte& rang);
// False, once the user is told, when that week or day is out of range.
bool checkRegleDeFin(int regle, int rang);

class PagesHeuresSup {
public:
    PagesHeuresSup(ContexteEcran& contexte, F_PARFOR_GHR_PHS& heuresSup, F_PARFOR_GHR_PRC& repos);

    // False once the user is told what is wrong.
    bool completes() const;

private:
    void declareThresholds(ContexteEcran& contexte);
    void declareRest(ContexteEcran& contexte);
    bool hasSeveralWeeks() const;
    bool tellsItsWeeks() const;

    decltype(F_PARFOR_GHR_PHS::GH_.GHR_ParametresHS_)& heures_;
    decltype(F_PARFOR_GHR_PRC::GR_.RC_)& repos_;
    MemoryRows seuils_;
    QString nature_;
};

} // namespace ravo

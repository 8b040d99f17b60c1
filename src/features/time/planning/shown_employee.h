// The employee whose time a screen shows, and the way to his neighbours in the list that opened it.
//
//     SalarieMontre montre_{*this, demande};
//     montre_.change = [this] { lit(); };              // another one is shown
//     montre_.peutQuitter = [this] { return ... };     // may ask to save
//     montre_.avecContexte([&](ContexteEvaluation& c) { grille_.load(c, jour); });
#pragma once

#include "core/datamodel/records/F_RENSSAL.h"
#include "core/forms/marks/marked_set.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/payroll/events/time_batch.h"
#include "toolkit/common/employee_actions.h"
#include "toolkit/screens/standard/standard_context.h"

namespace ravo {

class SalarieMontre {
public:
    // Declares the commands that step, and the one that closes.
    SalarieMontre(ContexteStandard& ecran, const DemandeSalarie& demande);

    const File<F_SAL> salarie;
    const File<F_RENSSAL> fiche;
    const bool consultation;

    std::function<void()> change;
    std::function<bool()> peutQuitter;

    const F_GHR* nature(const ShortString<4>& code) const;
    // The day after his last recording, or an earlier one for a nature that waits for none: its
    // events are still to pay.
    DayNumber premierJourMontre(const ShortString<4>& nature) const;
    // Constants see him as he is stored.
    void avecContexte(const std::function<void(ContexteEvaluation&)>& lecture);
    // Changes his time; the user has been told unless it answers true.
    bool travaille(const TravailDeTemps& travail);
    void reread();
    // The other employees that the list had marked, if the user means them too: a closure is that
    // of many.
    EnsembleMarques autresMarques(int boite, QStringView question) const;
    // For the screen's init(): the user may come back from a window where he changed the natures or
    // the constants.
    void rereadPlan();

private:
    ScreenAnswer avance(bool suivant);

    ContexteStandard& ecran_;
    std::function<bool(const F_SAL&)> accepte_;
    EnsembleMarques marques_; // as the list had them
    std::optional<BSEL_D_ChargeConstantesLocales> partage_;
    std::shared_ptr<DonneesDePaie> plan_;
};

// The question before changes are lost: saves, gives them up, or answers false.
bool askBeforeLosing(const std::function<bool()>& enregistre);

// Does the work on each marked employee, then says how many were done and why others were not.
void handleMarques(const EnsembleMarques& marques, const TravailDeTemps& travail);

} // namespace ravo

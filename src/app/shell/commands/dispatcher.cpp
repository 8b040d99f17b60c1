#include "app/shell/commands/dispatcher.h"

#include "app/shell/commands/command_checks.h"
#include "core/database/engine_errors.h"
#include "core/runtime/trace.h"
#include "core/session/rights.h"
#include "toolkit/windows/frame.h"
#include "toolkit/windows/screen_window.h"

#include <algorithm>
#include <map>

namespace ravo {
namespace {

constexpr int leastFreeKilobytes = 100;

// The workspace window that each command opened.
std::map<int, QPointer<TMyMDIChild>> windows;

bool PRGROOT_ActiveEcranOuvert(int commande)
{
    TMyMDIChild* ecran = windows[commande];
    if (!ecran || ecran->closed())
        return false;
    ecran->bringForward();
    return true;
}

bool satisfied(Prealable prealable)
{
    switch (prealable) {
    case Prealable::FermerTout:
        return !TMDIWindow::instance() || TMDIWindow::instance()->FermeEnfants();
    case Prealable::Societe:
        return PRGROOT_SocieteDisponible();
    case Prealable::Periode:
        return PRGROOT_PeriodeOuverte();
    case Prealable::EspaceDisque:
        return PRGROOT_EspaceDisquePour(leastFreeKilobytes);
    }
    return false;
}

// A window that the command leaves open keeps its reservation.
void runAndNoteWindow(const MainCommand& command, const std::shared_ptr<Reservation>& reservation)
{
    // Otherwise the window would belong to the one that happens to be active, and close with it.
    const RunningScreen program(nullptr);
    std::vector<QPointer<TMyMDIChild>> before;
    std::ranges::copy(TMyMDIChild::openScreens(), std::back_inserter(before));
    command.run();
    for (TMyMDIChild* ecran : TMyMDIChild::openScreens()) {
        const bool isNew =
            std::ranges::find(before, ecran, &QPointer<TMyMDIChild>::data) == before.end();
        if (isNew && !ecran->modal()) {
            windows[command.numero] = ecran;
            ecran->hold(reservation);
        }
    }
}

} // namespace

void PRGROOT_ExecuteCommande(const MainCommand& command)
{
    ErreurMoteur().Vide();
    DEBUGW_EcritTraceEntiers(u" >>>>>>>>>>>>>>>>>>> PRGROOT <<<<<<<<<< ", command.numero);
    if (etatCommande(command.numero) != EtatCommande::Active)
        return reportMissingRight();
    if (PRGROOT_ActiveEcranOuvert(command.numero) || !PRGROOT_DroitCommande(command.numero))
        return;
    const auto reservation = std::make_shared<Reservation>(reserveCommande(command.numero));
    if (*reservation && std::ranges::all_of(command.prealables, satisfied))
        runAndNoteWindow(command, reservation);
}

int commandeOuverte()
{
    for (TMDIChildDeBase* ecran = TMyMDIChild::active(); ecran; ecran = ecran->EcranParent()) {
        const auto opened = std::ranges::find(
            windows, ecran, [](const auto& entry) { return entry.second.data(); });
        if (opened != windows.end())
            return opened->first;
    }
    return 0;
}

int commandOfRightCode(int code)
{
    return code % 100 == 0 ? code / 100 : code;
}

} // namespace ravo

#include "app/shell/start/delivered_plans.h"

#include "core/maintenance/company/company_creation.h"
#include "core/maintenance/company/company_lists.h"
#include "core/platform/paths.h"
#include "core/runtime/file_names.h"
#include "core/runtime/interaction.h"
#include "core/session/processings.h"
#include "core/session/records/F_INSTANCE.h"

#include <QFile>

namespace ravo {
namespace {

constexpr int reservationInstallation = 2502;
constexpr int errorNotInstalled = 53;

constexpr std::pair<const char*, const char*> deliveries[] = {{"RIRUZUZ.SPP", "DOZUDEZI.SPP"},
                                                              {"NEWBTP.SPP", "PLANBTP.SPP"}};

Reservation reserveIfAlone()
{
    const auto rule = [](const F_INSTANCE& wanted, const F_INSTANCE& held) {
        return wanted.IN_Utilisateur == held.IN_Utilisateur ? Verdict::Compatible
                                                            : Verdict::Conflit;
    };
    return PRCI_DebutTraitement(
        {.numero = reservationInstallation, .compatibilite = rule, .general = true});
}

} // namespace

void installDeliveredPlans()
{
    const QString folder = DOS_DecoupeChemin(cheminPlanStandard()).folder;
    for (const auto& [delivered, plan] : deliveries) {
        const QString newer = resolvePath(delivered, folder);
        if (!QFile::exists(newer))
            continue;
        const Reservation alone = reserveIfAlone();
        if (alone && !swapPlan(newer, resolvePath(plan, folder)))
            MERREUR(errorNotInstalled, newer); // the former one goes on serving
    }
}

} // namespace ravo

#include "features/month/registration.h"

#include "core/datamodel/company/company.h"
#include "core/payroll/events/leave_requests.h"
#include "core/payroll/periods/period_closing.h"
#include "core/session/commands.h"
#include "features/month/time/time_batches.h"
#include "toolkit/screens/screen_audit.h"

namespace ravo {

namespace {

// The leave counters follow the balances that a closing has moved.
void closeTheMonth()
{
    BCLO_G_LanceCloture(ModeCloture::Mensuelle);
    if (!parametresPaie().PP_Mois_Ouvert && congesEnLigne())
        GHR_CompteLesConges();
}

} // namespace

void registerPeriodic()
{
    using enum Prealable;
    const struct {
        int commande;
        int ecran;
        std::vector<Prealable> prealables;
        std::function<void()> run;
    } entries[] = {
        {52, 366, {FermerTout}, [] { EMS_G_LanceEcran(ModePurge::Historiques); }},
        {128, 198, {}, PAI_E_LanceEdition},
        {129, 234, {}, CST_GS_Lance},
        {138, 289, {FermerTout, Periode}, [] { BCLO_G_LanceCloture(ModeCloture::Individuelle); }},
        {139, 290, {Periode, FermerTout}, closeTheMonth},
        {140, 312, {FermerTout, Periode}, BCAL_G_LanceCalculBulletins},
        {141, 291, {FermerTout}, BOUV_G_LanceOuverture},
        {144, 402, {FermerTout, Societe}, BAUG_G_LanceTraitement},
        {170, 333, {FermerTout, Societe}, BAUG_G_LanceAugmentation},
        {456, 1158, {FermerTout, Societe}, BAUG_G_LanceModification},
        {495, 1178, {FermerTout, Societe}, BAUG_G_LanceRemiseACalculer},
    };
    for (const auto& entry : entries) {
        registerCommand(
            {.numero = entry.commande, .prealables = entry.prealables, .run = entry.run});
        declareScreenSample(entry.ecran, entry.run);
    }
    registerCommand({.numero = 57, .prealables = {FermerTout}, .run = [] {
                         EMS_G_LanceEcran(ModePurge::Duplicatas);
                     }});
    declareScreenSample(398, [] { QST_L_LanceQuestionnaire(); });
    declareCalculationSamples();
    declareOpeningSamples();
}

} // namespace ravo

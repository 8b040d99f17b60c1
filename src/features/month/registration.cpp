#include "features/month/registration.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/payroll/events/leave_requests.h"
#include "core/payroll/periods/period_closing.h"
#include "core/session/commands.h"
#include "core/session/run_mode.h"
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
    using enum Travail;
    const auto add = [](int ecran, const MainCommand& command) {
        registerCommand(command);
        declareScreenSample(ecran, command.run);
    };
    add(366, {.numero = 52,
              .prealables = {FermerTout},
              .besoin = Besoin::SocieteSeule,
              .travaux = {Seul},
              .run = [] { EMS_G_LanceEcran(ModePurge::Historiques); },
              .droit = 5200});
    add(198,
        {.numero = 128, .besoin = Besoin::SocieteSeule, .run = PAI_E_LanceEdition, .droit = 12800});
    add(234, {.numero = 129, .run = CST_GS_Lance});
    add(289, {.numero = 138, .prealables = {FermerTout, Periode}, .run = [] {
                  BCLO_G_LanceCloture(ModeCloture::Individuelle);
              }});
    add(290, {.numero = 139, .prealables = {Periode, FermerTout}, .run = closeTheMonth});
    add(312, {.numero = 140,
              .prealables = {FermerTout, Periode},
              .travaux = {Bulletins, LectureDuPlan},
              .run = BCAL_G_LanceCalculBulletins});
    add(291, {.numero = 141,
              .prealables = {FermerTout},
              .run = BOUV_G_LanceOuverture,
              // A plan has no month of its own: it opens those of its companies.
              .etat = [] {
                  return retireeSauf(!GSOC_BasesOuvertes() ||
                                     modeExecution() != ModeExecution::Normal ||
                                     !parametresPaie().PP_Mois_Ouvert);
              }});
    add(402, {.numero = 144,
              .prealables = {FermerTout, Societe},
              .periodeOuverte = true,
              .travaux = {Seul},
              .run = BAUG_G_LanceTraitement});
    add(333, {.numero = 170,
              .prealables = {FermerTout, Societe},
              .travaux = {Bulletins, LectureDuPlan},
              .run = BAUG_G_LanceAugmentation});
    add(1158, {.numero = 456,
               .prealables = {FermerTout, Societe},
               .travaux = {UneFois, Bulletins, LectureDuPlan},
               .run = BAUG_G_LanceModification});
    add(1178,
        {.numero = 495, .prealables = {FermerTout, Societe}, .run = BAUG_G_LanceRemiseACalculer});
    registerCommand({.numero = 57,
                     .prealables = {FermerTout},
                     .travaux = {Seul},
                     .run = [] { EMS_G_LanceEcran(ModePurge::Duplicatas); },
                     .droit = 5700});
    declareScreenSample(398, [] { QST_L_LanceQuestionnaire(); });
    declareCalculationSamples();
    declareOpeningSamples();
}

} // namespace ravo

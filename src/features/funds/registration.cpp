#include "features/funds/registration.h"

#include "core/database/file_set.h"
#include "core/session/choosers.h"
#include "core/session/commands.h"
#include "features/funds/attachments.h"
#include "features/funds/fund_record.h"
#include "features/funds/funds.h"

namespace ravo {

void registerFunds()
{
    registerCommand(
        {.numero = traitementCaisses, .besoin = Besoin::SocieteOuPlan, .run = KES_L_GereCaisses});
    registerChooser(
        NatureCode::Caisse,
        {.cherche =
             [](const DemandeCode& demande) {
                 const auto caisses = demande.owner.files().add<F_KES>();
                 PoseCleNumero(*caisses, int(demande.code.integer()));
                 return found(SCHERCHER(caisses, 1));
             },
         .choisit = onNumberCode([](int& code, int) { return KES_L_ChoisitCaisse(code); }),
         .cree = onNumberCode([](int& code, int) { KES_G_GereCaisse(code); }),
         .droitCreation = [](int) { return planEnLectureSeule() ? -1 : 11501; },
         .messageInconnu = 101});

    declareFundSamples();
    declareFundAttachmentSamples();
}

} // namespace ravo

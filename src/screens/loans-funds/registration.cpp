#include "screens/loans-funds/registration.h"

#include "database/file_set.h"
#include "screens/loans-funds/alerts/alert_screens.h"
#include "screens/loans-funds/funds/attachments.h"
#include "screens/loans-funds/funds/fund_record.h"
#include "screens/loans-funds/funds/funds.h"
#include "screens/loans-funds/loans/loan_reports.h"
#include "screens/loans-funds/loans/loans.h"
#include "screens/loans-funds/stoppages/stoppages.h"
#include "session/choosers.h"
#include "session/commands.h"

namespace ravo {

void registerFunds()
{
    registerLoans();
    registerLoanReports();
    registerStoppages();
    registerAlerts();
    registerCommand({.numero = traitementCaisses, .run = KES_L_GereCaisses});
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

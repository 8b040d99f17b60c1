#include "features/payslips/registration.h"

#include "core/database/company/bases.h"
#include "core/payroll/constants/owner_files.h"
#include "core/session/commands.h"
#include "features/payslips/history/duplicate_printing.h"
#include "features/payslips/history/history_screen.h"
#include "features/payslips/printing/document_output.h"
#include "features/payslips/printing/payslip_printing.h"
#include "features/payslips/printing/staff_reports.h"
#include "features/payslips/verification/verification_screen.h"
#include "toolkit/common/employee_actions.h"
#include "toolkit/common/record_extensions.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_screen.h"

namespace ravo {

namespace {

constexpr int commandeVerificationBulletins = 189;

constexpr int commandeVisualiserEdition = 1029;

void registerMainCommands()
{
    registerCommand({.numero = commandeEditionBulletins,
                     .prealables = {Prealable::FermerTout, Prealable::Periode},
                     .travaux = {Travail::Bulletins, Travail::LectureDuPlan},
                     .run = [] { BCUM_E_ImprimeBulletinObjets(); }});
    registerCommand({.numero = commandeVerificationCumuls,
                     .prealables = {Prealable::FermerTout},
                     .besoin = Besoin::SocieteSeule,
                     .run = VERIFCUM_Lance});
    registerCommand({.numero = commandeVerificationBulletins,
                     .prealables = {Prealable::FermerTout, Prealable::Societe},
                     .travaux = {Travail::Seul},
                     .run = VERIFCUM_Lance,
                     .droit = commandeVerificationBulletins * 100});
    registerCommand({.numero = commandeVisualiserEdition, .besoin = Besoin::Rien, .run = [] {
                         TQNViewerSPO();
                     }});
}

void registerEmployeeOutputs()
{
    using namespace ActionSalarie;
    for (const auto& edition : {std::pair(ImprimerBulletins, GenreEdition::Bulletins),
                                std::pair(ImprimerProvisoires, GenreEdition::Provisoires),
                                std::pair(ImprimerCumuls, GenreEdition::Cumuls),
                                std::pair(ImprimerAcomptes, GenreEdition::Acomptes)}) {
        registerEmployeeAction(edition.first, [genre = edition.second](const DemandeSalarie&) {
            BCUM_E_ImprimeBulletinObjets(genre);
        });
    }
    registerEmployeeAction(ImprimerBulletin, [](const DemandeSalarie& demande) {
        FileOwner owner;
        if (found(readRecord(ownerFile<F_SAL>(owner), demande.salarie.recordNumber())))
            BCUM_E_ImprimeBulletinSelon(owner);
    });
    for (const int action : {HistoriqueBulletins, HistoriqueCumuls}) {
        registerEmployeeAction(action, [=](const DemandeSalarie& demande) {
            BULLETIN_GereBulletinsSalarie(*demande.salarie,
                                          {action != HistoriqueBulletins, demande.consultation,
                                           demande.accepte, demande.readOnly});
        });
    }
    registerEmployeeAction(Duplicatas, [](const DemandeSalarie&) { SALIV_L_ReimprimeDuplicata(); });
    registerEmployeeAction(VerifierCumuls, [](const DemandeSalarie& demande) {
        VERIFCUM_VerifieSalarie(*demande.salarie);
    });

    registerEmployeeModule(
        {PageSalarie::Duplicatas},
        {.ecran = [](int) { return ecranDuplicatas; },
         .cree =
             [](const DemandeModule& demande) {
                 return createHistoriqueBulletins(demande.salarie, {true, demande.consultation});
             }});
}

F_SAL firstEmployee()
{
    const auto salaries = openFile<F_SAL>();
    SPREMIERE(salaries, 1);
    return *salaries;
}

void declareOutputSamples()
{
    declareScreenSample(ecranEditionBulletins, [] { BCUM_E_ImprimeBulletinObjets(); });
    declareScreenSample(ecranBulletinsProvisoires,
                        [] { BCUM_E_ImprimeBulletinObjets(GenreEdition::Provisoires); });
    declareScreenSample(ecranEditionCumuls, startEditionDesCumuls);
    declareScreenSample(ecranEditionAcomptes, startEditionDesAcomptes);
    declareScreenSample(ecranReimpression, SALIV_L_ReimprimeDuplicata);
    declareScreenSample(ecranVerificationCumuls, VERIFCUM_Lance);
    declareScreenSample(ecranHistoriqueBulletins,
                        [] { BULLETIN_GereBulletinsSalarie(firstEmployee()); });
    declareScreenSample(ecranDuplicatas, [] {
        BULLETIN_GereBulletinsSalarie(firstEmployee(), {.duplicatas = true});
    });
    declareScreenSample(ecranCorrectionHistorique, [] {
        WINSTD_OuvreEcranStandard(*createHistoriqueBulletins(firstEmployee(), {}),
                                  ecranCorrectionHistorique);
    });
}

} // namespace

void registerPayslips()
{
    registerMainCommands();
    registerEmployeeOutputs();
    declareOutputSamples();
}

} // namespace ravo

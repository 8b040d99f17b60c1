#include "features/payslips/entry/registration.h"

#include "core/payroll/entry/open_payslip.h"
#include "core/session/commands.h"
#include "features/payslips/entry/assistant/assistant.h"
#include "features/payslips/entry/calculation_screens.h"
#include "features/payslips/entry/line_screen.h"
#include "features/payslips/entry/payslip_grids.h"
#include "features/payslips/entry/payslip_screen.h"
#include "toolkit/common/employee_actions.h"
#include "toolkit/screens/screen_audit.h"

namespace ravo {

namespace {

constexpr int commandeAssistantDePaie = 378;

void registerListActions()
{
    registerEmployeeAction(ActionSalarie::SaisirBulletin, [](const DemandeSalarie& d) {
        BSAL_G_SaisitBulletin({d.salarie.recordNumber(), d.commande, d.consultation, d.accepte});
    });
    registerEmployeeAction(ActionSalarie::AssistantDuBulletin, [](const DemandeSalarie& d) {
        ASSIST_LanceAssistantPaie(d.salarie.recordNumber(), true);
    });
    registerEmployeeAction(ActionSalarie::AssistantDeDepart, [](const DemandeSalarie& d) {
        startAssistantDeDepart(d.salarie.recordNumber());
    });
    registerEmployeeAction(
        ActionSalarie::AssistantDePaie,
        [](const DemandeSalarie& d) {
            ASSIST_LanceAssistant({NiveauReponses::Salarie, d.salarie.recordNumber(), d.accepte});
        },
        [] { return hasQuestions(NiveauReponses::Salarie); });
    registerEmployeeAction(ActionSalarie::RubriquesDuSalarie, [](const DemandeSalarie& d) {
        BRUB_G_RubriquesSalarie(d.salarie.recordNumber(), d.autres, d.accepte);
    });
}

RecordNumber firstEmployee()
{
    FileOwner owner;
    const auto salarie = owner.files().add<F_SAL>();
    return hasRecord(SPREMIERE(salarie, 1)) ? salarie.recordNumber() : 0;
}

void declareSamples()
{
    const auto onPayslip = [](std::function<void(BulletinEnSaisie&)> open) {
        return [open] {
            BulletinEnSaisie bulletin;
            if (bulletin.load(firstEmployee()) && !bulletin.rubriques().empty())
                open(bulletin);
        };
    };
    for (const int ecran : {EcranBulletin::Saisie, EcranBulletin::Variables})
        declareScreenSample(ecran, [=] { BSAL_G_SaisitBulletin({firstEmployee(), ecran}); });
    declareScreenSample(311, onPayslip([](auto& b) { SUPERCAL_CalculEnversEcran(b, nullptr); }));
    declareScreenSample(4500, onPayslip([](auto& b) { editLigne(b, b.rubriques().at(1)); }));
    declareAssistantSamples(firstEmployee);
    declareDepartureSamples(firstEmployee);
    declareScreenSample(940, [] { ASSIST_LanceAssistant(); });
    for (const auto& [ecran, niveau] :
         {std::pair{941, NiveauReponses::Salarie}, std::pair{944, NiveauReponses::Bulletin}})
        declareScreenSample(ecran, [n = niveau] { ASSIST_LanceAssistant({n, firstEmployee()}); });
}

} // namespace

void registerPayslipEntry()
{
    installCalculationScreens();
    registerListActions();
    registerQuestionnairePage();
    registerCommand({.numero = commandeAssistantDePaie,
                     .prealables = {Prealable::Societe},
                     .besoin = Besoin::SocieteSeule,
                     .travaux = {Travail::Seul},
                     .run = [] { ASSIST_LanceAssistant(); },
                     .droit = commandeAssistantDePaie * 100,
                     .libelle =
                         [] {
                             return hasQuestions(NiveauReponses::Societe)
                                        ? QString("Assis&tant de paie…")
                                        : QString();
                         }});
    declareSamples();
}

} // namespace ravo

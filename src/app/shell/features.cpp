#include "app/shell/features.h"

#include "app/shell/company/company_password.h"
#include "app/shell/company/company_session.h"
#include "app/shell/company/plan_installation.h"
#include "app/shell/home/greeting.h"
#include "app/shell/home/portal.h"
#include "app/shell/home/widget_panel.h"
#include "app/shell/root/registration.h"
#include "app/shell/root/root_window.h"
#include "app/shell/start/sql_password_screen.h"
#include "app/shell/users/registration.h"
#include "core/database/company/bases.h"
#include "core/datamodel/company/company_opening.h"
#include "core/maintenance/company/company_lists.h"
#include "core/payroll/periods/late_contributions.h"
#include "core/payroll/periods/pay_arrears.h"
#include "core/runtime/interaction.h"
#include "core/session/rights.h"
#include "core/session/start_up.h"
#include "core/workstation/generator_files.h"
#include "features/address-books/address_books.h"
#include "features/alerts/alert_screens.h"
#include "features/care/registration.h"
#include "features/company/parameters/parameter_screens.h"
#include "features/company/registration.h"
#include "features/dadsu/screens/registration.h"
#include "features/das/screens/registration.h"
#include "features/documents/employee_prints.h"
#include "features/ducs/screens/registration.h"
#include "features/employees/registration.h"
#include "features/exchange/screens/exchange_screens.h"
#include "features/funds/registration.h"
#include "features/generator/registration.h"
#include "features/generator/samples.h"
#include "features/import/screens/registration.h"
#include "features/loans/loan_reports.h"
#include "features/loans/loans.h"
#include "features/month/registration.h"
#include "features/month/time/time_batches.h"
#include "features/parameters/constants/constant_list.h"
#include "features/parameters/indicators/indicators.h"
#include "features/parameters/items/items.h"
#include "features/parameters/models/models.h"
#include "features/parameters/questions/questions.h"
#include "features/parameters/transfer/transfer_screens.h"
#include "features/payments/registration.h"
#include "features/payslips/entry/assistant/assistant.h"
#include "features/payslips/entry/registration.h"
#include "features/payslips/registration.h"
#include "features/skills/registration.h"
#include "features/stoppages/stoppages.h"
#include "features/time/parameters/registration.h"
#include "features/time/planning/working_time.h"
#include "features/training/registration.h"
#include "toolkit/designer/designer_screen.h"
#include "toolkit/launcher/registration.h"
#include "toolkit/preview/printing.h"
#include "toolkit/screens/toolkit.h"

namespace ravo {

namespace {

// To a company that lacks some of the plan's items.
void offerMemoCodes()
{
    if (!hasMemoCodes())
        return;
    ScopedBases plan(FileType::StandardPlan);
    if (!openPlanStandard(plan))
        return bip_erreur();
    const auto own = openFile<F_RUB>();
    for (const F_RUB& rubrique : records(openFile<F_RUB>(&plan), 1)) {
        PrepareCleRubrique(*own, rubrique.RU_Rubrique);
        if (!found(SCHERCHER(own, 2)))
            return QST_L_LanceQuestionnaire(&plan);
    }
}

void bringFromPlan(const TDescripteurBase* plan, const EnsembleMarques& constantes,
                   const EnsembleMarques& rubriques)
{
    if (!plan)
        return bip_erreur();
    DemandeTransfert demande;
    demande.marques(GenreTransfert::Constantes) = constantes;
    demande.marques(GenreTransfert::Rubriques) = rubriques;
    TRANSFERT_LanceDepuisLePlan(*plan, demande);
}

} // namespace

void registerFeatures()
{
    initialiseToolkit();
    initialiseDatamodel();
    installPrinting();
    registerFormDesigner();
    initialiseSqlInstallation();

    registerRoot();
    setCreationSteps({[] { PAI_G_AfficheParametresPaie(ModeParametres::Creation); },
                      PSC_G_AfficheParametresSociete, offerMemoCodes, startAssistantDeCreation});
    registerCompanyScreens();
    registerFunds();
    registerLoans();
    registerLoanReports();
    registerStoppages();
    registerAlerts();
    registerItems();
    registerModels();
    registerQuestions();
    registerTransfer();
    DemandeAccesSociete = [](Class_PSC& societe) { return ROOTUNIT_MotDePasseSociete(societe); };
    TraitementDesModeles = bringFromPlan;
    registerPlanInstallation();
    registerIndicators();
    registerUsers();
    registerConstantScreens();
    registerEmployees();
    registerEmployeePrints();
    registerAddressBooks();
    registerSkills();
    registerTraining();
    registerWorkingTimeParameters();
    registerWorkingTime();
    registerReportLauncher();
    AtStartUp::run();
    registerPayments();
    registerReportGenerator();
    InstalleExemplesGA = installExemplesGA;
    registerAnnualDeclarations();
    registerDadsu();
    registerImport();
    registerPeriodic();
    registerTimeBatches();
    registerDucs();
    registerExchange();
    registerCare(
        {[](Class_PSC& societe) { return ROOTUNIT_MotDePasseSociete(societe); },
         [](const std::function<void()>& work) { RootWindow::instance()->horsSociete(work); }});
    registerPayslips();
    registerPayslipEntry();
    calculDuRappel() = rappelDeSalaire;
    calculDesCotisations() = cotisationsEnRetard;
    registerGreeting();
    registerWidgets();
    declareWidgetSamples();
    declarePortalSample();
}

} // namespace ravo

#include "shell/features.h"

#include "database/company/bases.h"
#include "datamodel/company/company_opening.h"
#include "declarations/dadsu/registration.h"
#include "declarations/das-crc/screens/registration.h"
#include "declarations/documents/employee_prints.h"
#include "declarations/ducs/screens/registration.h"
#include "declarations/exchange/screens/exchange_screens.h"
#include "hr/reports/registration.h"
#include "hr/skills/registration.h"
#include "hr/training/registration.h"
#include "hr/working-time-parameters/registration.h"
#include "hr/working-time/working_time.h"
#include "maintenance/company/company_lists.h"
#include "payslips/entry/assistant/assistant.h"
#include "payslips/entry/registration.h"
#include "payslips/registration.h"
#include "periodic/registration.h"
#include "periodic/time/time_batches.h"
#include "print/designer/designer_screen.h"
#include "print/view/printing.h"
#include "reports/framework/registration.h"
#include "reports/generator/registration.h"
#include "reports/generator/samples.h"
#include "reports/payroll/registration.h"
#include "runtime/interaction.h"
#include "screens/address-books/address_books.h"
#include "screens/company/parameters/parameter_screens.h"
#include "screens/company/registration.h"
#include "screens/employees/registration.h"
#include "screens/import/registration.h"
#include "screens/loans-funds/registration.h"
#include "screens/payroll-parameters/constants/constant_list.h"
#include "screens/payroll-parameters/indicators/indicators.h"
#include "screens/payroll-parameters/items/items.h"
#include "screens/payroll-parameters/models/models.h"
#include "screens/payroll-parameters/questions/questions.h"
#include "screens/payroll-parameters/transfer/transfer_screens.h"
#include "shell/company/company_password.h"
#include "shell/company/plan_installation.h"
#include "shell/home/greeting.h"
#include "shell/home/portal.h"
#include "shell/home/widget_panel.h"
#include "shell/root/registration.h"
#include "shell/root/root_window.h"
#include "shell/start/sql_password_screen.h"
#include "shell/users/registration.h"
#include "ui/screens/toolkit.h"
#include "workstation/generator_files.h"

namespace ravo {

namespace {

void offerMemoCodes()
{
    if (!aDesCodesMemo())
        return;
    ScopedBases plan(FileType::StandardPlan);
    if (ouvrePlanStandard(plan))
        QST_L_LanceQuestionnaire(&plan);
    else
        bip_erreur();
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
    addCreationStep([] { PAI_G_AfficheParametresPaie(ModeParametres::Creation); });
    addCreationStep(PSC_G_AfficheParametresSociete);
    registerCompanyScreens();
    registerFunds();
    registerItems();
    registerModels();
    registerQuestions();
    registerTransfer();
    MotDePasseSociete = [](Class_PSC& societe) { return ROOTUNIT_MotDePasseSociete(societe); };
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
    registerPayrollReports();
    registerReportGenerator();
    InstalleExemplesGA = installeExemplesGA;
    registerStaffReports();
    registerAnnualDeclarations();
    registerDadsu();
    registerImport();
    registerPeriodic();
    registerTimeBatches();
    registerDucs();
    registerExchange();
    addCreationStep(offerMemoCodes);
    registerPayslips();
    registerPayslipEntry();
    addCreationStep(lanceAssistantDeCreation);
    registerGreeting();
    registerWidgets();
    declareWidgetSamples();
    declarePortalSample();
}

} // namespace ravo

#include "app/shell/root/root_window.h"

#include "app/shell/company/company_session.h"
#include "app/shell/company/old_companies.h"
#include "app/shell/company/template_screens.h"
#include "app/shell/home/alert_icon.h"
#include "app/shell/home/greeting.h"
#include "app/shell/home/portal.h"
#include "app/shell/home/widget_panel.h"
#include "app/shell/main_window.h"
#include "app/shell/root/companies_screens.h"
#include "app/shell/root/opening_options.h"
#include "app/shell/root/root_screens.h"
#include "core/database/company/announcements.h"
#include "core/database/company/catalogue.h"
#include "core/database/sql/sql_database.h"
#include "core/datamodel/company/company.h"
#include "core/maintenance/company/company_lists.h"
#include "core/platform/paths.h"
#include "core/platform/switches.h"
#include "core/runtime/interaction.h"
#include "core/session/commands.h"
#include "core/session/company_paths.h"
#include "core/session/database_errors.h"
#include "core/session/installation_settings.h"
#include "core/session/rights.h"
#include "core/session/run_mode.h"
#include "toolkit/screens/bars/status_bar.h"
#include "toolkit/windows/screen_services.h"
#include "toolkit/windows/screen_window.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QMdiArea>
#include <QScopedValueRollback>

#include <ranges>
#include <set>

namespace ravo {
namespace {

constexpr int paneCompany = 5;
constexpr int messagePlanIntrouvable = 162;

RootWindow* root = nullptr;
std::vector<std::function<void()>> creationSteps;

bool serverIsLost()
{
    const std::shared_ptr<SqlDatabase> server = sqlDatabase(GSOC_ConnexionADO());
    return server && !server->answers();
}

// A company whose server was lost is there to be opened again.
bool isOpen(const QString& path)
{
    return GSOC_BasesOuvertes() && QFileInfo(path) == QFileInfo(GSOC_CheminBase()) &&
           !serverIsLost();
}

void greetInCompany()
{
    if (modeExecution() == ModeExecution::Normal)
        accueilleUtilisateur(AssistantAccueil::Demarrage);
}

void runStartCommand()
{
    const int commande = arguments().value(0).toInt();
    if (std::set{72, 104, 251, 254}.contains(commande))
        runCommand(commande);
    // A shortcut may open the company on one of its screens.
    else if (const auto shown = switchValue(u"/OUVRE="))
        runCommand(shown->toInt());
}

} // namespace

RootWindow::RootWindow(MainWindow& window)
    : window_(window), previousReporter_(FixeErreurMoteur(std::make_unique<PRG_X_Erreur>()))
{
    root = this;
    installWidgets(window_);
    window_.workspace().installEventFilter(this);
    window_.setCloseGuard([this] { return confirmQuit(); });
    setTitleDisplay({.showInStatusBar = [this](const QString& name) {
        window_.status().setText(paneCompany, name);
    }});
    QMetaObject::invokeMethod(
        this, [this] { ROOTUNIT_SocieteLigneCommande(); }, Qt::QueuedConnection);
}

RootWindow::~RootWindow()
{
    const std::vector<TMyMDIChild*> screens = TMyMDIChild::openScreens();
    for (TMyMDIChild* ecran : screens | std::views::reverse)
        ecran->FermeEcran(resultatNonModal);
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    leave();
    setTitleDisplay({});
    window_.setCloseGuard({});
    FixeErreurMoteur(std::move(previousReporter_));
    root = nullptr;
}

RootWindow* RootWindow::instance()
{
    return root;
}

void RootWindow::ROOTUNIT_SocieteLigneCommande()
{
    const QString argument = arguments().value(0);
    if (DIALOPEN_EstNomDeBase(argument) && !argument.section('/', 1, 1).contains('=')) {
        const QString here = resolvePath(argument, RepertoireCourant());
        const QString path = QFile::exists(here) ? here : productPath(argument);
        if (QFile::exists(path))
            ROOTUNIT_OuvreSociete(path);
        else
            chooseCompany();
    }
    companyChanged();
}

RootWindow::Visit RootWindow::leave()
{
    if (!company_)
        return {};
    const Visit visit{GSOC_CheminBase(), SocieteCourante->DonnePSC().DonneMotPasse()};
    noteCompanyName(visit.path, parametresSociete().PS_Raison);
    company_.reset();
    return visit;
}

bool RootWindow::enter(const Visit& visit)
{
    if (!visit.path.isEmpty())
        company_ = CompanySession::open(visit.path, visit.motDePasse);
    if (company_ && modeExecution() != ModeExecution::PlanStandard)
        recent_.add(GSOC_CheminBase());
    if (company_)
        noteCompanyName(GSOC_CheminBase(), parametresSociete().PS_Raison);
    return company_ != nullptr;
}

bool RootWindow::switchTo(const std::function<bool()>& open)
{
    bool opened = false;
    {
        const QScopedValueRollback busy(switching_, true);
        const bool wasInPlan = modeExecution() != ModeExecution::Normal;
        const bool wasLost = serverIsLost();
        const Visit previous = leave();
        reportAlertes(window_); // the alerts' icon would take clicks under a message
        opened = open();
        if (!opened && !wasLost)
            enter(previous);
        else if (opened && !wasInPlan)
            beforePlan_ = previous;
    }
    companyChanged();
    return opened;
}

bool RootWindow::ROOTUNIT_OuvreSociete(const QString& path)
{
    if (!confirmeFichierCopie(path, recent_) || !switchTo([&] { return enter({path, {}}); }))
        return false;
    greetInCompany();
    return true;
}

void RootWindow::ROOTUNIT_FermeSociete()
{
    leave();
    beforePlan_ = {};
    companyChanged();
}

void RootWindow::ROOTUNIT_CreeSociete()
{
    const std::optional<CreationSociete> creation = askCreation();
    const auto create = [&] { return createSociete(*creation) && enter({creation->path, {}}); };
    if (!creation || !switchTo(create) || modeExecution() != ModeExecution::Normal)
        return;
    for (const auto& step : creationSteps)
        step();
    greetInCompany();
}

void RootWindow::takeOldCompany(FormatAncien format)
{
    const std::optional<RepriseChoisie> choix = MOULV3_ChoisitSocieteAncienne(format);
    const auto take = [&] {
        return MOULV3_ImporteAncienneVersion(choix->societe, choix->format, choix->path) &&
               enter({choix->path, {}});
    };
    if (choix && switchTo(take))
        greetInCompany();
}

void RootWindow::chooseCompany()
{
    if (!typesAutorises())
        return reportMissingRight();
    DIALOPEN_FixeFiltreParDefaut(FileType::Company);
    const QString folder = company_ && modeExecution() == ModeExecution::Normal
                               ? GSOC_DossierBase()
                               : dossierDesSocietes();
    const QString path = DialOpen(true, typesAutorises(), {}, folder, "RVB").fullName;
    if (!path.isEmpty())
        ROOTUNIT_OuvreSociete(path);
}

void RootWindow::openListed(const QString& path)
{
    if (isOpen(path) || !window_.FermeEnfants())
        return;
    if (QFile::exists(path)) {
        ROOTUNIT_OuvreSociete(path);
        return;
    }
    const QString moved = askEmplacement(path);
    if (!moved.isEmpty() && ROOTUNIT_OuvreSociete(moved))
        recent_.remove(path);
}

void RootWindow::openStandardPlan()
{
    const QString path = cheminPlanStandard();
    if (QFile::exists(path))
        ROOTUNIT_OuvreSociete(path);
    else
        MAIN_AfficheMessage(Boite::Information, messagePlanIntrouvable);
}

void RootWindow::leavePlan()
{
    const Visit company = beforePlan_;
    // Meanwhile it may have been deleted.
    if (!QFile::exists(company.path))
        return ROOTUNIT_FermeSociete();
    switchTo([&] { return enter(company); });
}

void RootWindow::manageCompanies()
{
    ROOTUNIT_ChoisitSociete(recent_);
    companyChanged();
}

void RootWindow::horsSociete(const std::function<void()>& work)
{
    switchTo([&] {
        work();
        return false;
    });
}

// The welcome screen opens after the command, which would otherwise be taken for its owner.
void RootWindow::companyChanged()
{
    if (company_ && welcome_)
        std::exchange(welcome_, nullptr)->FermeEcran(resultatNonModal);
    window_.refresh();
    reportAlertes(window_);
    if (TObjWidgetApplication* widgets = TObjWidgetApplication::Instance())
        widgets->FixeConnexion();
    if (company_ && !std::exchange(startCommandSent_, true))
        QMetaObject::invokeMethod(this, runStartCommand, Qt::QueuedConnection);
    QMetaObject::invokeMethod(
        this, [this] { showWelcome(); }, Qt::QueuedConnection);
}

void RootWindow::showWelcome()
{
    if (company_ || switching_)
        return;
    if (welcome_)
        return welcome_->Reaffiche();
    welcome_ = modePortail()
                   ? openPortail(recent_)
                   : openAccueil(recent_, [this](const QString& path) { openListed(path); });
    window_.setRootScreen(welcome_);
    // It stands in the middle of the workspace, and only an opened company closes it.
    if (QWidget* frame = welcome_ ? welcome_->parentWidget() : nullptr) {
        frame->setWindowFlags(Qt::SubWindow | Qt::CustomizeWindowHint | Qt::WindowTitleHint);
        centreWelcome();
        frame->show();
    }
}

void RootWindow::centreWelcome()
{
    if (QWidget* frame = welcome_ ? welcome_->parentWidget() : nullptr) {
        const QSize room = (window_.workspace().size() - frame->size()).expandedTo({0, 0});
        frame->move(room.width() / 2, room.height() / 3);
    }
}

bool RootWindow::eventFilter(QObject*, QEvent* event)
{
    if (event->type() == QEvent::Resize)
        centreWelcome();
    return false;
}

bool RootWindow::confirmQuit()
{
    if (SUNT_OuvreEcranSimple(GSOC_Entete(LettreEcran::Quitter)) != commandeValider)
        return false;
    QMetaObject::invokeMethod(qApp, &QCoreApplication::quit, Qt::QueuedConnection);
    return true;
}

void setCreationSteps(std::vector<std::function<void()>> steps)
{
    creationSteps = std::move(steps);
}

} // namespace ravo

#include "app/shell/main_window.h"

#include "app/shell/backdrop.h"
#include "app/shell/commands/command_checks.h"
#include "app/shell/commands/dispatcher.h"
#include "app/shell/commands/main_menu.h"
#include "app/shell/commands/navigation_chooser.h"
#include "app/shell/commands/navigation_defaults.h"
#include "app/shell/home/portal.h"
#include "app/shell/root/root_window.h"
#include "app/shell/window_list.h"
#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/program.h"
#include "core/session/users.h"
#include "core/workstation/program_files.h"
#include "toolkit/fields/lists/list_field.h"
#include "toolkit/screens/bars/navigation_bar.h"
#include "toolkit/screens/bars/screen_bars.h"
#include "toolkit/screens/bars/status_bar.h"
#include "toolkit/windows/hint.h"
#include "toolkit/windows/screen_window.h"

#include <QMenu>

namespace ravo {
namespace {

enum Pane { Version = 2, MoisDePaie = 6, Date = 7, Utilisateur = 8 };
enum ViewCommand {
    BarreVerticale = 22,
    FermerTout = 188,
    EnMosaique = 7952,
    EnCascade = 7953,
    Colonnes = 8037
};

TQNOutLookBar::Services navigationServices()
{
    return {[] { return PRGROOT_RemplitBarreNavigation(); }, PRGROOT_EcranElementsBarre,
            [](int code) { return etatCommande(commandOfRightCode(code)) == EtatCommande::Active; },
            [](int code) { runCommand(commandOfRightCode(code)); },
            [](int code) { return commandOfRightCode(code) == commandeOuverte(); }};
}

QString companyTitle()
{
    if (!SocieteCourante)
        return "Ravo";
    const QString name = parametresSociete().PS_Raison.text().trimmed();
    return (name.isEmpty() ? GSOC_NomBase() : name) + " — Ravo";
}

// For the list that has the keyboard, as a right click on its titles does.
void chooseColonnes()
{
    const TMyMDIChild* ecran = TMyMDIChild::active();
    auto* liste = ecran ? dynamic_cast<TList2*>(ecran->focusedField()) : nullptr;
    if (liste && liste->parametrable())
        return liste->ChoisitParametrage();
    bip_erreur();
    if (liste)
        showHint(*liste, "Les colonnes de cette liste ne se choisissent pas.");
}

} // namespace

MainWindow::MainWindow()
    : navigation_(new TQNOutLookBar(navigationServices(), this)),
      status_(new TQNStatusBar(barDefinition("principale").panes, this)),
      backdrop_(new Backdrop(workspace()))
{
    registerViewCommands();
    menu_ = new MainMenu(*this);
    menu_->action(BarreVerticale)->setCheckable(true);
    listWindowsIn(*menu_->menuOf(FermerTout), workspace());
    mergeScreenMenus(*this, workspace());
    setStatusBar(status_);
    setContextMenuPolicy(Qt::NoContextMenu);
    addDockWidget(Qt::LeftDockWidgetArea, navigation_);
    navigation_->Charge();
    connect(navigation_, &QDockWidget::visibilityChanged, menu_,
            [this] { menu_->action(BarreVerticale)->setChecked(!navigation_->isHidden()); });

    // The last window to close may have created the first employee, or changed what the menus
    // offer.
    onActiveScreenChanged([this](const TMyMDIChild* ecran) {
        navigation_->MontreOuverte();
        if (!ecran)
            QMetaObject::invokeMethod(
                this, [this] { refresh(); }, Qt::QueuedConnection);
    });

    setCommandDispatcher([](const MainCommand& command) {
        PRGROOT_ExecuteCommande(command);
        refreshMainWindow();
    });
    refresh();
}

MainWindow::~MainWindow()
{
    disconnect(navigation_, nullptr, menu_, nullptr);
    setCommandDispatcher({});
}

void MainWindow::registerViewCommands()
{
    registerCommand(
        {.numero = BarreVerticale, .besoin = Besoin::Rien, .portee = Portee::Aucune, .run = [this] {
             navigation_->Affiche(navigation_->isHidden());
         }});
    registerCommand({.numero = FermerTout,
                     .besoin = Besoin::Rien,
                     .portee = Portee::Aucune,
                     .run = [this] { FermeEnfants(); },
                     .droit = FermerTout * 100});
    registerCommand(
        {.numero = EnMosaique, .portee = Portee::Aucune, .run = [this] { Mosaique(); }});
    registerCommand({.numero = EnCascade, .portee = Portee::Aucune, .run = [this] { Cascade(); }});
    registerCommand({.numero = Colonnes, .portee = Portee::Aucune, .run = chooseColonnes});
}

void MainWindow::refresh()
{
    // The events that run under a message of the opening find a company that can't be read yet.
    if (const RootWindow* root = RootWindow::instance(); root && root->switching())
        return;
    if (SocieteCourante)
        SocieteCourante->ChargeParametres();
    menu_->refresh();
    navigation_->RafraichitEtats();
    setWindowTitle(companyTitle());
    backdrop_->refresh();
    PRGROOT_LigneEtat();
    // The home page greets the user by his name, which he may have corrected.
    for (TMyMDIChild* ecran : TMyMDIChild::openScreens()) {
        if (ecran->NumeroEcran() == EcranPortail && ecran->idle())
            ecran->Reaffiche();
    }
}

void MainWindow::PRGROOT_LigneEtat()
{
    const std::optional<F_USER> user = findUser(currentUserCode());
    status_->setText(Version, 'V' + VersionProgramme.trimmed().toString());
    status_->setText(MoisDePaie, periodText());
    status_->setText(Date, FormateDate(DonneDateDeTravail()));
    status_->setText(Utilisateur, user ? user->US_Nom.text() : "Erreur utilisateur Paie");
}

void refreshMainWindow()
{
    if (auto* window = dynamic_cast<MainWindow*>(TMDIWindow::instance()))
        window->refresh();
}

} // namespace ravo

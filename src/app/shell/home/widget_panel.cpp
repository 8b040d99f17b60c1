#include "app/shell/home/widget_panel.h"

#include "app/shell/main_window.h"
#include "core/database/company/announcements.h"
#include "core/database/company/bases.h"
#include "core/database/sql/server/installation.h"
#include "core/database/sql/write_count.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/platform/settings.h"
#include "core/runtime/program.h"
#include "core/session/commands.h"
#include "core/session/installation_settings.h"
#include "core/session/rights.h"
#include "core/session/widgets/widget_filter.h"
#include "features/employees/record/employee_entry.h"
#include "features/payslips/entry/payslip_screen.h"
#include "toolkit/fields/web/browser.h"
#include "toolkit/windows/icons.h"

#include <QPushButton>
#include <QScrollArea>
#include <QTimer>
#include <QVBoxLayout>

namespace ravo {
namespace {

constexpr int largeur = 290;
constexpr int intervalleMs = 2000;
constexpr int commandeVolet = 520;
constexpr int droitSalaries = 11700;
const QString cleVisible = "Widgets Window/Visible";

enum LienDeWidget { Parametres = 100, Actualiser, Ouvrir, Detacher, DernierDuVolet = 254 };

TObjWidgetApplication* panel = nullptr;

RecordNumber employeeOf(int compteur)
{
    constexpr int byCounter = 2;
    const auto salaries = openFile<F_SAL>();
    salaries->SA_CompteurNumero = compteur;
    return found(SCHERCHER(salaries, byCounter)) ? salaries.recordNumber() : 0;
}

void openRecord(RecordNumber salarie, int page)
{
    const int commande = page != 0 ? commandeDePage(page) : 0;
    if (page != 0 && !pagePresente(commande))
        reportMissingRight();
    else
        openFicheSalarie({.record = salarie, .commande = commande});
}

// A code is a screen times 1000, plus a page of it; the key is an employee's counter.
void PRGROOT_CommandeWidget(int code, int salarie)
{
    constexpr int pages = 1000;
    constexpr int commandes = 100;
    constexpr int bulletin = 13102;
    constexpr int fiche = 11702;
    const int screen = code / pages;
    const RecordNumber record = salarie > 0 ? employeeOf(salarie) : 0;
    if (screen % commandes == 0)
        runCommand(screen / commandes);
    else if (record != 0 && screen == bulletin)
        BSAL_G_SaisitBulletin({.salarie = record});
    else if (record != 0 && screen == fiche)
        openRecord(record, code % pages);
}

} // namespace

TObjWidgetApplication::TObjWidgetApplication(MainWindow& window)
    : QDockWidget("Encadrés", &window), widgets_(userFileTag(), [](int niveau) {
          return UFILED_FonctionAutorisee(droitSalaries, niveau);
      })
{
    panel = this;
    setWidgetsCourants(&widgets_);
    setObjectName("widgets");
    auto* content = new QWidget;
    auto* column = new QVBoxLayout(content);
    auto* choose = new QPushButton(icon("list-add"), "Choisir les encadrés…");
    connect(choose, &QPushButton::clicked, this, [this] {
        if (ChoixWidgets(widgets_))
            Charge();
    });
    column->addWidget(choose);
    colonne_ = new QVBoxLayout;
    column->addLayout(colonne_);
    column->addStretch();
    auto* scroll = new QScrollArea;
    scroll->setWidgetResizable(true);
    scroll->setFrameShape(QFrame::NoFrame);
    scroll->setWidget(content);
    scroll->setMinimumWidth(largeur);
    setWidget(scroll);
    window.addDockWidget(Qt::RightDockWidgetArea, this);
    GSOC_FixeFinConnexion([this] {
        widgets_.connecte({});
        societe_.reset();
    });
    // The main window offers this action of its own, besides the command.
    connect(toggleViewAction(), &QAction::triggered, this, &TObjWidgetApplication::Affiche);
    setVisible(userSettings().value(cleVisible, true).toBool());
    Charge();
    veille_ = new QTimer(this);
    connect(veille_, &QTimer::timeout, this, &TObjWidgetApplication::suisLesEcritures);
    veille_->start(intervalleMs);
}

TObjWidgetApplication::~TObjWidgetApplication()
{
    GSOC_FixeFinConnexion({});
    setWidgetsCourants(nullptr);
    panel = nullptr;
}

TObjWidgetApplication* TObjWidgetApplication::Instance()
{
    return panel;
}

void TObjWidgetApplication::Affiche(bool visible)
{
    QSettings settings = userSettings();
    settings.setValue(cleVisible, visible);
    setVisible(visible);
    if (visible)
        FixeConnexion();
}

void TObjWidgetApplication::closeEvent(QCloseEvent*)
{
    Affiche(false);
}

void TObjWidgetApplication::FixeConnexion()
{
    const QString company = SocieteCourante ? GSOC_CheminBase() : QString();
    // A company that has gone to a server keeps its path.
    const QString base = company.isEmpty() ? company : company + '\n' + GSOC_CatalogueBase();
    if (!montre() || std::exchange(societe_, base) == base)
        return;
    widgets_.connecte(company.isEmpty() ? std::nullopt : serverOfCompany(company));
    for (int shown = 0; shown < widgets_.nombre(); ++shown)
        ActualiseWidget(shown);
}

bool TObjWidgetApplication::montre() const
{
    return !isHidden() || std::ranges::any_of(pages_, &QWidget::isWindow);
}

// What the user has just calculated or entered shows by itself, once he has stopped writing.
void TObjWidgetApplication::suisLesEcritures()
{
    const std::uint64_t ecritures = serverWrites();
    const bool writing = std::exchange(vues_, ecritures) != ecritures;
    if (writing || ecritures == montrees_ || !SocieteCourante || !montre())
        return;
    montrees_ = ecritures;
    for (int shown = 0; shown < widgets_.nombre(); ++shown)
        ActualiseWidget(shown);
}

void TObjWidgetApplication::Charge()
{
    for (TOLEWebBrowser* page : std::exchange(pages_, {}))
        delete page;
    for (int shown = 0; shown < widgets_.nombre(); ++shown) {
        auto* page = new TOLEWebBrowser;
        page->setFixedHeight(widgets_.Hauteur(shown));
        page->FixeSurAvantNavigation(
            [this, shown](const QUrl& link) { return suisLien(shown, link); });
        page->setWindowTitle(widgets_.widget(shown)->nom);
        page->installEventFilter(this);
        colonne_->addWidget(page);
        pages_.push_back(page);
        ActualiseWidget(shown);
    }
}

void TObjWidgetApplication::ActualiseWidget(int montre)
{
    const QString address = widgets_.Actualise(montre);
    if (!address.isEmpty()) {
        pages_[montre]->FixeAdresse(address);
        pages_[montre]->Navigue();
    }
    notifieWidget(montre);
}

// Answers whether the browser follows the link itself. What the link does may replace the page that
// is asking, so it waits until that is done.
bool TObjWidgetApplication::suisLien(int montre, const QUrl& lien)
{
    const int command = parametreDuLien(lien, "M");
    if (command == 0)
        return true;
    const int key = parametreDuLien(lien, "CLE");
    QMetaObject::invokeMethod(
        this,
        [=, this] {
            if (command > DernierDuVolet)
                PRGROOT_CommandeWidget(command, key);
            else if (command == Actualiser)
                ActualiseWidget(montre);
            else if (command == Parametres)
                setUp(montre);
            else if (command == Detacher)
                Flotte(montre, !pages_[montre]->isWindow());
            else if (command == Ouvrir && widgets_.widget(montre)->commande != 0)
                PRGROOT_CommandeWidget(widgets_.widget(montre)->commande, 0);
        },
        Qt::QueuedConnection);
    return false;
}

void TObjWidgetApplication::Flotte(int montre, bool flotte)
{
    TOLEWebBrowser* page = pages_[montre];
    const QPoint place = page->mapToGlobal(QPoint());
    if (flotte) {
        page->setParent(window(), Qt::Tool);
        page->move(place);
    } else {
        const auto before = std::span(pages_).first(montre);
        const auto docked = std::ranges::count_if(
            before, [](const TOLEWebBrowser* each) { return !each->isWindow(); });
        colonne_->insertWidget(int(docked), page);
    }
    page->show();
}

// One that floats goes back to its place when it is closed.
bool TObjWidgetApplication::eventFilter(QObject* watched, QEvent* event)
{
    const auto page = std::ranges::find(pages_, watched);
    if (event->type() != QEvent::Close || page == pages_.end() || !(*page)->isWindow())
        return QDockWidget::eventFilter(watched, event);
    event->ignore();
    Flotte(int(page - pages_.begin()), false);
    return true;
}

void TObjWidgetApplication::setUp(int montre)
{
    const int height = widgets_.Hauteur(montre);
    if (!ParametresWidget(widgets_, widgets_.Indice(montre)))
        return;
    if (widgets_.Hauteur(montre) != height)
        pages_[montre]->setFixedHeight(widgets_.Hauteur(montre));
    ActualiseWidget(montre);
}

void installWidgets(MainWindow& window)
{
    if (modePortail())
        new TObjWidgetApplication(window);
}

void registerWidgets()
{
    if (!modePortail())
        return;
    registerCommand({.numero = commandeVolet, .run = [] {
                         if (panel)
                             panel->Affiche(panel->isHidden());
                     }});
}

} // namespace ravo

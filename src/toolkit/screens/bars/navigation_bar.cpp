#include "toolkit/screens/bars/navigation_bar.h"

#include "core/forms/user_settings.h"
#include "core/runtime/interaction.h"
#include "toolkit/windows/icons.h"
#include "toolkit/windows/look/colours.h"

#include <QDesktopServices>
#include <QFileIconProvider>
#include <QFileInfo>
#include <QInputDialog>
#include <QListWidget>
#include <QLocale>
#include <QMenu>
#include <QTimer>
#include <QToolBox>
#include <QUrl>

namespace ravo {
namespace {

const char* const visibleKey = "Barre verticale/Visible";
constexpr int widthInCharacters = 24;

bool confirmed(const QString& line1, const QString& line2 = {})
{
    return MAIN_AfficheBoite(Boite::Question, line1, line2) == Reponse::Oui;
}

void showProperties(const QString& path)
{
    const QFileInfo file(path);
    const QLocale french(QLocale::French);
    MAIN_AfficheBoite(Boite::Information, path,
                      file.exists() ? french.formattedDataSize(file.size()) : "Fichier introuvable",
                      french.toString(file.lastModified(), QLocale::ShortFormat));
}

class ShortcutView : public QListWidget {
public:
    explicit ShortcutView(bool largeIcons)
    {
        setFrameShape(QFrame::NoFrame);
        setSelectionMode(NoSelection);
        setFocusPolicy(Qt::NoFocus);
        setWordWrap(true);
        setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        setIconSize(largeIcons ? QSize(32, 32) : QSize(22, 22));
        setContextMenuPolicy(Qt::CustomContextMenu);
        // Without a border of its own an item loses its padding until it is hovered.
        setStyleSheet(QString("QListView::item { border: none; padding: 7px 4px 7px 9px; }"
                              "QListView::item:hover:enabled { background: %1; }")
                          .arg(Colour::accentWash.name()));
    }

    QSize sizeHint() const override
    {
        return {fontMetrics().averageCharWidth() * widthInCharacters, 100};
    }
};

} // namespace

TQNOutLookBar::TQNOutLookBar(Services services, QWidget* parent)
    : QDockWidget("Barre verticale", parent), services_(std::move(services))
{
    setObjectName("navigation");
    setFeatures(NoDockWidgetFeatures);
    setTitleBarWidget(new QWidget);
    setMinimumWidth(140);
}

void TQNOutLookBar::Charge()
{
    groups_ = readNavigationGroups(configurationFile());
    if (groups_.empty())
        groups_ = services_.defaultGroups();
    rebuild(0);
    setVisible(configurationFile().value(visibleKey).toString() != "Non");
}

void TQNOutLookBar::Affiche(bool shown)
{
    configurationFile().setValue(visibleKey, shown ? "Oui" : "Non");
    setVisible(shown);
}

void TQNOutLookBar::commit(int current)
{
    writeNavigationGroups(configurationFile(), groups_);
    rebuild(current);
}

void TQNOutLookBar::rebuild(int current)
{
    if (box_) {
        box_->hide();
        box_->deleteLater(); // one of its views may be showing the menu
    }
    box_ = new QToolBox;
    box_->layout()->setSpacing(0);
    box_->setStyleSheet(
        QString("QToolBox::tab { font-weight: bold; color: %1; background: palette(window);"
                " border-bottom: 1px solid %2; padding-left: 6px; }"
                "QToolBox::tab:hover:!selected { background: %3; }"
                "QToolBoxButton { min-height: 35px; }")
            .arg(Colour::heading.name(), Colour::rule.name(), Colour::accentWash.name()));
    connect(box_, &QToolBox::currentChanged, box_, [box = box_](int open) {
        for (int group = 0; group < box->count(); ++group)
            box->setItemIcon(group, icon(group == open ? "arrow-down" : "arrow-right"));
    });
    for (int group = 0; group < std::ssize(groups_); ++group)
        box_->addItem(makeView(group), icon("arrow-right"),
                      QString(groups_[group].name).replace('&', "&&"));
    box_->setCurrentIndex(std::min(current, box_->count() - 1));
    box_->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(box_, &QWidget::customContextMenuRequested, this, [this](const QPoint& point) {
        // A group's title is a button of the box, in the order of the groups.
        const auto titles = box_->findChildren<QAbstractButton*>(Qt::FindDirectChildrenOnly);
        const auto clicked = titles.indexOf(qobject_cast<QAbstractButton*>(box_->childAt(point)));
        showMenu(clicked < 0 ? box_->currentIndex() : int(clicked), -1, box_->mapToGlobal(point));
    });
    setWidget(box_);
    RafraichitEtats();
}

QListWidget* TQNOutLookBar::makeView(int group)
{
    auto* view = new ShortcutView(groups_[group].largeIcons);
    for (const NavigationItem& item : groups_[group].items) {
        const QIcon picture =
            item.path.isEmpty() ? icon(item.icon) : QFileIconProvider().icon(QFileInfo(item.path));
        new QListWidgetItem(picture, item.name, view);
    }
    connect(view, &QListWidget::clicked, this, [this, group](const QModelIndex& index) {
        // The command may rebuild the bar, so it runs once the click is over.
        QTimer::singleShot(0, this,
                           [this, item = groups_[group].items[index.row()]] { activate(item); });
    });
    connect(view, &QWidget::customContextMenuRequested, this, [=, this](const QPoint& point) {
        showMenu(group, view->indexAt(point).row(), view->mapToGlobal(point));
    });
    return view;
}

void TQNOutLookBar::RafraichitEtats()
{
    for (int group = 0; group < std::ssize(groups_); ++group) {
        auto* view = static_cast<QListWidget*>(box_->widget(group));
        for (int row = 0; const NavigationItem& item : groups_[group].items) {
            const bool enabled = !item.path.isEmpty() || services_.isEnabled(item.command);
            view->item(row++)->setFlags(enabled ? Qt::ItemIsEnabled : Qt::NoItemFlags);
        }
    }
    MontreOuverte();
}

void TQNOutLookBar::MontreOuverte()
{
    for (int group = 0; group < std::ssize(groups_); ++group) {
        auto* view = static_cast<QListWidget*>(box_->widget(group));
        for (int row = 0; const NavigationItem& item : groups_[group].items) {
            const bool open =
                item.path.isEmpty() && services_.isOpen && services_.isOpen(item.command);
            QListWidgetItem& shown = *view->item(row++);
            QFont font = view->font();
            font.setBold(open);
            shown.setFont(font);
            shown.setBackground(open ? Colour::accentWash : QBrush());
        }
    }
}

void TQNOutLookBar::activate(const NavigationItem& item)
{
    if (item.path.isEmpty())
        services_.run(item.command);
    else if (!QDesktopServices::openUrl(QUrl::fromLocalFile(item.path)))
        showProperties(item.path);
}

void TQNOutLookBar::showMenu(int group, int item, const QPoint& where)
{
    if (group < 0)
        return;
    QMenu menu;
    if (item < 0)
        fillGroupMenu(menu, group);
    else
        fillItemMenu(menu, group, item);
    menu.exec(where);
}

bool TQNOutLookBar::askName(const QString& title, QString& name)
{
    for (QString typed = name;;) {
        bool accepted = false;
        typed = QInputDialog::getText(this, title, "Nom :", QLineEdit::Normal, typed, &accepted);
        if (!accepted || typed.trimmed().isEmpty())
            return false;
        if (isValidNavigationName(typed)) {
            name = typed.simplified();
            return true;
        }
        MAIN_AfficheBoite(Boite::Information, "Un nom ne peut pas contenir de point-virgule.");
    }
}

// `change` answers whether it changed the groups; `current` is then the one to show.
void TQNOutLookBar::addChange(QMenu& menu, const QString& text, bool enabled, int current,
                              std::function<bool()> change)
{
    menu.addAction(text, this,
                   [=, this] {
                       if (change())
                           commit(current);
                   })
        ->setEnabled(enabled);
}

void TQNOutLookBar::fillGroupMenu(QMenu& menu, int group)
{
    const int count = int(groups_.size());
    NavigationGroup* const shown = &groups_[group];
    for (const bool large : {true, false}) {
        addChange(menu, large ? "Grandes Icônes" : "Petites Icônes", true, group,
                  [=] { return std::exchange(shown->largeIcons, large) != large; });
        menu.actions().back()->setCheckable(true);
        menu.actions().back()->setChecked(shown->largeIcons == large);
    }
    menu.addSeparator();
    addChange(menu, "Nouveau groupe", true, count, [this] {
        NavigationGroup added{"Nouveau Groupe", true};
        if (!askName("Nouveau groupe", added.name))
            return false;
        groups_.push_back(added);
        return true;
    });
    addChange(menu, "Enlever un groupe", count > 1, std::max(group - 1, 0), [=, this] {
        if (!confirmed("Etes-vous sûr de vouloir supprimer le groupe spécifié ?", shown->name))
            return false;
        groups_.erase(groups_.begin() + group);
        return true;
    });
    addChange(menu, "Renommer un groupe", true, group,
              [=, this] { return askName("Renommer un groupe", shown->name); });
    menu.addSeparator();
    addChange(menu, "Ajouter une fonction…", bool(services_.chooseFunction), group, [=, this] {
        const std::optional<NavigationItem> chosen = services_.chooseFunction();
        if (chosen)
            shown->items.push_back(*chosen);
        return chosen.has_value();
    });
    addChange(menu, "Ajouter un raccourci…", true, group, [=] {
        const auto path = interaction().chooseFile(
            {.title = "Ajouter un raccourci", .filter = "Tous les fichiers (*)"});
        if (path)
            shown->items.push_back(
                {.name = QFileInfo(*path).fileName().remove(';'), .path = *path});
        return path.has_value();
    });
    menu.addSeparator();
    menu.addAction("Masquer la barre", this, [this] { Affiche(false); });
    menu.addAction("Réinitialiser la barre", this, [this] {
        if (!confirmed("Attention, tous vos paramètres personnels vont être supprimés !",
                       "Confirmez-vous la réinitialisation de la barre verticale ?"))
            return;
        writeNavigationGroups(configurationFile(), {});
        Charge();
    });
    menu.addSeparator();
    for (const int target : {group - 1, group + 1}) {
        addChange(menu, target < group ? "Vers le haut" : "Vers le bas",
                  target >= 0 && target < count, target, [=, this] {
                      std::swap(*shown, groups_[target]);
                      return true;
                  });
    }
}

void TQNOutLookBar::fillItemMenu(QMenu& menu, int group, int item)
{
    auto* const items = &groups_[group].items;
    addChange(menu, "Supprimer de la barre verticale", true, group, [=] {
        items->erase(items->begin() + item);
        return true;
    });
    menu.addSeparator();
    addChange(menu, "Renommer la fonction", true, group,
              [=, this] { return askName("Renommer la fonction", items->at(item).name); });
    menu.addSeparator();
    const QString path = items->at(item).path;
    menu.addAction("Propriétés…", [path] { showProperties(path); })->setEnabled(!path.isEmpty());
    menu.addSeparator();
    for (const int target : {item - 1, item + 1}) {
        addChange(menu, target < item ? "Vers le haut" : "Vers le bas",
                  target >= 0 && target < std::ssize(*items), group, [=] {
                      std::swap(items->at(item), items->at(target));
                      return true;
                  });
    }
}

} // namespace ravo

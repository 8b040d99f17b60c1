// The right-click menu with which the user personalises a screen, and its small dialogs.
#include "core/forms/user_settings.h"
#include "toolkit/windows/layout/containers.h"
#include "toolkit/windows/layout/pages.h"
#include "toolkit/windows/layout/screen_body.h"
#include "toolkit/windows/personalisation.h"
#include "toolkit/windows/screen_window.h"

#include <QCheckBox>
#include <QColorDialog>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QInputDialog>
#include <QListWidget>
#include <QMenu>
#include <QMouseEvent>
#include <QRubberBand>
#include <QTabBar>

namespace ravo {

namespace {

constexpr int longestCaption = 90;

// The outline that follows the mouse until a click drops the element.
class Mover : public QRubberBand {
public:
    explicit Mover(const ElementEcran& element)
        : QRubberBand(Rectangle, element.ecran->body().areaOf(*element.widget)), element_(element)
    {
        setAttribute(Qt::WA_TransparentForMouseEvents, false);
        setMouseTracking(true);
        setGeometry({element.widget->mapTo(parentWidget(), QPoint()), element.widget->size()});
        show();
        QCursor::setPos(mapToGlobal(rect().center()));
        grabMouse(Qt::SizeAllCursor);
    }

protected:
    void mouseMoveEvent(QMouseEvent* event) override
    {
        move(mapToParent(event->pos()) - rect().center());
    }

    void mousePressEvent(QMouseEvent*) override
    {
        releaseMouse();
        if (parentWidget()->rect().contains(geometry())) {
            TInfosPersonnalisation infos = personalisationOf(element_);
            infos.place = geometry();
            personalise(element_, infos);
        }
        deleteLater();
    }

private:
    const ElementEcran element_;
};

bool confirmed(QDialog& dialog, const QString& title)
{
    dialog.setWindowTitle(title);
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    QObject::connect(buttons, &QDialogButtonBox::accepted, &dialog, &QDialog::accept);
    QObject::connect(buttons, &QDialogButtonBox::rejected, &dialog, &QDialog::reject);
    dialog.layout()->addWidget(buttons);
    return dialog.exec() == QDialog::Accepted;
}

void chooseShownFields(TMyMDIChild& ecran)
{
    QDialog dialog(&ecran);
    auto* list = new QListWidget;
    auto* column = new QVBoxLayout(&dialog);
    column->addWidget(new QLabel("Cochez les champs à afficher."));
    column->addWidget(list);

    std::vector<ElementEcran> elements = elementsOf(ecran);
    std::erase_if(elements, [&](const ElementEcran& element) {
        return (element.field() && !ecran.body().isLive(*element.field())) ||
               (element.name.isEmpty() && !personalisationOf(element).hidden);
    });
    for (const ElementEcran& element : elements) {
        (new QListWidgetItem(element.name.isEmpty() ? "(sans libellé)" : element.name, list))
            ->setCheckState(personalisationOf(element).hidden ? Qt::Unchecked : Qt::Checked);
    }
    if (!confirmed(dialog, "Liste des champs"))
        return;

    for (int row = 0; row < list->count(); ++row) {
        TInfosPersonnalisation infos = personalisationOf(elements[row]);
        const bool hidden = list->item(row)->checkState() == Qt::Unchecked;
        if (std::exchange(infos.hidden, hidden) != hidden)
            personalise(elements[row], infos);
    }
}

void askTabNames(TMyMDIChild& ecran, TCustomOngletFP& tabs)
{
    QDialog dialog(&ecran);
    auto* form = new QFormLayout(&dialog);
    form->addRow(new QLabel("Un nom effacé rend à l'onglet celui du programme."));
    std::vector<QLineEdit*> editors;
    for (int index = 0; index < tabs.NombreOnglets(); ++index)
        form->addRow(QString("Onglet %1").arg(index + 1),
                     editors.emplace_back(new QLineEdit(tabs.TexteOnglet(index))));
    if (!confirmed(dialog, "Noms des onglets"))
        return;

    QStringList names;
    for (const QLineEdit* editor : editors)
        names << editor->text().remove(';').trimmed();
    renameTabs(ecran, tabs, names);
}

void addCommands(QMenu& menu, const ElementEcran& element)
{
    const auto change = [element](const std::function<void(TInfosPersonnalisation&)>& edit) {
        return [element, edit] {
            TInfosPersonnalisation infos = personalisationOf(element);
            edit(infos);
            personalise(element, infos);
        };
    };
    const auto rename = [element](TInfosPersonnalisation& infos) {
        QInputDialog dialog(element.widget);
        dialog.setWindowTitle("Modifier le texte");
        dialog.setLabelText("Libellé (vide : celui du programme)");
        dialog.setTextEchoMode(QLineEdit::Normal);
        dialog.findChild<QLineEdit*>()->setMaxLength(longestCaption);
        dialog.setTextValue(element.field() ? element.field()->caption() : element.name);
        if (dialog.exec() == QDialog::Accepted)
            infos.text = dialog.textValue().remove(';').trimmed();
    };
    const auto recolour = [widget = element.widget](TInfosPersonnalisation& infos) {
        const QColor colour =
            QColorDialog::getColor(infos.colour.isValid() ? infos.colour : Qt::black, widget);
        if (colour.isValid())
            infos.colour = colour;
    };

    menu.addAction("&Déplacer", [element] { new Mover(element); });
    menu.addAction("&Masquer", change([](TInfosPersonnalisation& infos) { infos.hidden = true; }));
    const auto* sentence = dynamic_cast<TStatic2*>(element.widget);
    if (element.field() || (sentence && !sentence->item().champ.asksForValue()))
        menu.addAction("Modifier le &Texte", change(rename))->setEnabled(!element.name.isEmpty());
    if (dynamic_cast<TCustomOngletFP*>(element.widget))
        return; // tabs have the colours of the theme
    const bool picture =
        element.field() && element.field()->descripteur().TypeChamp == FieldKind::Picture;
    menu.addAction("Changer la &Couleur", change(recolour))->setEnabled(!picture);
}

TEditChamps* fieldAt(const TMyMDIChild& ecran, QWidget& clicked)
{
    for (TEditChamps* field : ecran.fields()) {
        if (field->label() == &clicked)
            return field;
    }
    TEditChamps* field = TEditChamps::containing(&clicked);
    // Lists and grids have a menu of their own.
    const bool hasOwnMenu = field && (field->descripteur().TypeChamp == FieldKind::List ||
                                      field->descripteur().TypeChamp == FieldKind::Grid);
    return hasOwnMenu ? nullptr : field;
}

} // namespace

bool offerPersonalisation(TMyMDIChild& ecran, QWidget& clicked, const QPoint& globalPosition)
{
    if (!interfaceSettings().PopupChamp || !ecran.Entete().EcranPersonalisable)
        return false;

    QMenu menu(&ecran);
    if (auto* tabs = dynamic_cast<TCustomOngletFP*>(clicked.parentWidget());
        tabs && &clicked == &tabs->bar()) {
        addCommands(menu, {ecran, *tabs});
        menu.addAction("Modifier les noms d'onglet", [&, tabs] { askTabNames(ecran, *tabs); });
    } else if (auto* sentence = dynamic_cast<TStatic2*>(&clicked)) {
        addCommands(menu, {ecran, *sentence});
    } else if (TEditChamps* field = fieldAt(ecran, clicked);
               field && field->item().flag("ChampPersonalisable", true)) {
        addCommands(menu, *field);
    } else if (std::ranges::none_of(
                   elementsOf(ecran),
                   [](const ElementEcran& element) { return personalisationOf(element).hidden; }) ||
               TEditChamps::containing(&clicked)) {
        // The background offers the list when something is hidden: nothing else may be left.
        return false;
    }

    for (QAction* action : menu.actions())
        action->setEnabled(action->isEnabled() && interfaceSettings().EcranPerso);
    menu.addSeparator();
    menu.addAction("&Liste des champs", [&] { chooseShownFields(ecran); });
    menu.exec(globalPosition);
    return true;
}

} // namespace ravo

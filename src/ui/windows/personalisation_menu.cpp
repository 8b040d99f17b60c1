// The right-click menu with which the user personalises a screen, and its small dialogs.
#include "forms/user_settings.h"
#include "ui/windows/layout/pages.h"
#include "ui/windows/layout/screen_body.h"
#include "ui/windows/personalisation.h"
#include "ui/windows/screen_window.h"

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

// The outline that follows the mouse until a click drops the field.
class FieldMover : public QRubberBand {
public:
    explicit FieldMover(TEditChamps& field)
        : QRubberBand(Rectangle, field.ecran().body().areaOf(field)), field_(field)
    {
        setAttribute(Qt::WA_TransparentForMouseEvents, false);
        setMouseTracking(true);
        setGeometry({field.mapTo(parentWidget(), QPoint()), field.size()});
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
            TInfosPersonnalisation infos = personalisationOf(field_);
            infos.place = geometry();
            personalise(field_, infos);
        }
        deleteLater();
    }

private:
    TEditChamps& field_;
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

    std::vector<TEditChamps*> fields = ecran.fields();
    std::erase_if(fields, [](const TEditChamps* field) {
        return isInvisible(field->descripteur().TypeChamp) ||
               (field->caption().isEmpty() && !field->hiddenByUser());
    });
    for (const TEditChamps* field : fields) {
        const QString name =
            field->caption().isEmpty() ? "(sans libellé)" : field->caption().remove('&');
        (new QListWidgetItem(name, list))
            ->setCheckState(field->hiddenByUser() ? Qt::Unchecked : Qt::Checked);
    }
    if (!confirmed(dialog, "Liste des champs"))
        return;

    for (int row = 0; row < list->count(); ++row) {
        TInfosPersonnalisation infos = personalisationOf(*fields[row]);
        infos.hidden = list->item(row)->checkState() == Qt::Unchecked;
        if (infos.hidden != fields[row]->hiddenByUser())
            personalise(*fields[row], infos);
    }
}

void askTabNames(TMyMDIChild& ecran, TCustomOngletFP& tabs)
{
    QDialog dialog(&ecran);
    auto* form = new QFormLayout(&dialog);
    std::vector<QLineEdit*> editors;
    for (int index = 0; index < tabs.NombreOnglets(); ++index)
        form->addRow(QString("Onglet %1").arg(index + 1),
                     editors.emplace_back(new QLineEdit(tabs.TexteOnglet(index))));
    if (!confirmed(dialog, "Noms des onglets"))
        return;

    QStringList names;
    for (const QLineEdit* editor : editors)
        names << editor->text().remove(';');
    renameTabs(ecran, tabs, names);
}

void addFieldCommands(QMenu& menu, TEditChamps& field)
{
    const auto change = [&field](const std::function<void(TInfosPersonnalisation&)>& edit) {
        return [&field, edit] {
            TInfosPersonnalisation infos = personalisationOf(field);
            edit(infos);
            personalise(field, infos);
        };
    };
    const auto rename = [&field](TInfosPersonnalisation& infos) {
        QString text = QInputDialog::getText(&field, "Modifier le texte", "Libellé",
                                             QLineEdit::Normal, field.caption());
        if (!text.isEmpty())
            infos.text = text.remove(';').left(longestCaption);
    };
    const auto recolour = [&field](TInfosPersonnalisation& infos) {
        const QColor colour =
            QColorDialog::getColor(infos.colour.isValid() ? infos.colour : Qt::black, &field);
        if (colour.isValid())
            infos.colour = colour;
    };

    menu.addAction("&Déplacer", [&field] { new FieldMover(field); });
    menu.addAction("&Masquer", change([](TInfosPersonnalisation& infos) { infos.hidden = true; }));
    menu.addAction("Modifier le &Texte", change(rename))->setEnabled(!field.caption().isEmpty());
    menu.addAction("Changer la &Couleur", change(recolour));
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
        tabs && &clicked == &tabs->bar())
        menu.addAction("Modifier les noms d'onglet", [&] { askTabNames(ecran, *tabs); });
    else if (TEditChamps* field = fieldAt(ecran, clicked);
             field && field->item().flag("ChampPersonalisable", true))
        addFieldCommands(menu, *field);
    else
        return false;

    for (QAction* action : menu.actions())
        action->setEnabled(action->isEnabled() && interfaceSettings().EcranPerso);
    menu.addSeparator();
    menu.addAction("&Liste des champs", [&] { chooseShownFields(ecran); });
    menu.exec(globalPosition);
    return true;
}

} // namespace ravo

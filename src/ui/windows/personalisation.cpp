#include "ui/windows/personalisation.h"

#include "forms/user_settings.h"
#include "ui/windows/layout/pages.h"
#include "ui/windows/layout/screen_body.h"
#include "ui/windows/screen_window.h"

#include <QLabel>
#include <QLayout>

namespace ravo {

namespace {

constexpr uint noColour = 0xFFFFFFFF;
constexpr int longestEntry = 150;
const QString hiddenMark = "$M;";

QString keyOf(const TEditChamps& field)
{
    return QString("ECRAN%1_CHAMPS/%2").arg(field.ecran().NumeroEcran()).arg(field.item().id);
}

QString keyOf(const TMyMDIChild& ecran, const TCustomOngletFP& tabs, int index)
{
    return QString("ECRAN%1_ONGLET%2/TAB_%3")
        .arg(ecran.NumeroEcran())
        .arg(tabs.item().id)
        .arg(index);
}

// The label follows at its place on the left.
void moveOutOfLayout(TEditChamps& field, const QRect& place)
{
    QWidget* area = field.ecran().body().areaOf(field);
    for (QWidget* widget : std::initializer_list<QWidget*>{&field, field.label()}) {
        if (!widget)
            continue;
        if (QLayout* layout = widget->parentWidget()->layout())
            layout->removeWidget(widget);
        widget->setParent(area);
        widget->raise();
    }
    field.setGeometry(place);
    if (QLabel* label = field.label()) {
        const int width = label->sizeHint().width() + 10;
        label->setGeometry(place.left() - width, place.top(), width, place.height());
    }
    area->setMinimumSize(
        area->minimumSizeHint().expandedTo({place.right() + 1, place.bottom() + 1}));
}

void apply(TEditChamps& field, const TInfosPersonnalisation& infos)
{
    if (!infos.text.isEmpty())
        field.setCaption(infos.text);
    if (!infos.place.isEmpty())
        moveOutOfLayout(field, infos.place);
    if (infos.colour.isValid()) {
        for (QWidget* widget : std::initializer_list<QWidget*>{&field, field.label()}) {
            if (!widget)
                continue;
            QPalette palette = widget->palette();
            palette.setColor(QPalette::Text, infos.colour);
            palette.setColor(QPalette::WindowText, infos.colour);
            widget->setPalette(palette);
        }
    }

    field.setHiddenByUser(infos.hidden);
    const int labelLink = field.item().number("Fils");
    for (TEditChamps* other : field.ecran().body().allFields()) {
        if (labelLink != 0 && other->item().number("Pere") == labelLink)
            other->setHiddenByUser(infos.hidden);
    }
}

} // namespace

QString TInfosPersonnalisation::toText() const
{
    const uint reference = colour.isValid()
                               ? uint(colour.blue() << 16 | colour.green() << 8 | colour.red())
                               : noColour;
    QString entry = QString("%1;%2;%3;%4;")
                        .arg(place.x())
                        .arg(place.y())
                        .arg(place.width())
                        .arg(place.height());
    entry += (hidden ? hiddenMark : QString()) + QString::number(reference) + ';';
    if (!text.isEmpty())
        entry += text + ';';
    return entry.left(longestEntry);
}

std::optional<TInfosPersonnalisation> TInfosPersonnalisation::fromText(QString entry)
{
    QStringList parts = entry.split(';');
    std::array<int, 4> numbers{};
    for (int& number : numbers) {
        bool isNumber = false;
        number = parts.isEmpty() ? 0 : parts.takeFirst().toInt(&isNumber);
        if (!isNumber)
            return std::nullopt;
    }

    TInfosPersonnalisation infos;
    infos.place = QRect(numbers[0], numbers[1], numbers[2], numbers[3]);
    infos.hidden = parts.value(0) + ';' == hiddenMark;
    if (infos.hidden)
        parts.removeFirst();
    bool hasColour = false;
    if (const uint reference = parts.value(0).toUInt(&hasColour);
        hasColour && reference != noColour)
        infos.colour = QColor(reference & 0xFF, reference >> 8 & 0xFF, reference >> 16 & 0xFF);
    infos.text = parts.value(1);
    return infos;
}

TInfosPersonnalisation personalisationOf(const TEditChamps& field)
{
    const QString entry = screenSettingsFile().value(keyOf(field)).toString();
    return TInfosPersonnalisation::fromText(entry).value_or(TInfosPersonnalisation());
}

void personalise(TEditChamps& field, const TInfosPersonnalisation& infos)
{
    if (!interfaceSettings().EcranPerso)
        return;
    screenSettingsFile().setValue(keyOf(field), infos.toText());
    apply(field, infos);
    field.ecran().body().refresh();
}

void renameTabs(TMyMDIChild& ecran, TCustomOngletFP& tabs, const QStringList& names)
{
    for (int index = 0; index < std::min<int>(names.size(), tabs.NombreOnglets()); ++index) {
        if (names[index].isEmpty())
            continue;
        tabs.FixeTexteOnglet(index, names[index]);
        screenSettingsFile().setValue(keyOf(ecran, tabs, index), names[index] + ';');
    }
}

void applyPersonalisation(TMyMDIChild& ecran)
{
    if (!interfaceSettings().EcranPerso || !ecran.Entete().EcranPersonalisable)
        return;
    for (TEditChamps* field : ecran.body().allFields()) {
        if (screenSettingsFile().contains(keyOf(*field)) &&
            !isInvisible(field->descripteur().TypeChamp))
            apply(*field, personalisationOf(*field));
    }
    for (TCustomOngletFP* tabs : ecran.body().allTabs()) {
        for (int index = 0; index < tabs->NombreOnglets(); ++index) {
            const QString name = screenSettingsFile()
                                     .value(keyOf(ecran, *tabs, index))
                                     .toString()
                                     .section(';', 0, 0);
            if (!name.isEmpty())
                tabs->FixeTexteOnglet(index, name);
        }
    }
}

} // namespace ravo

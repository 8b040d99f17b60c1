#include "toolkit/windows/personalisation.h"

#include "core/forms/user_settings.h"
#include "toolkit/windows/layout/containers.h"
#include "toolkit/windows/layout/pages.h"
#include "toolkit/windows/layout/screen_body.h"
#include "toolkit/windows/screen_window.h"

#include <QLabel>
#include <QLayout>
#include <QTabBar>

namespace ravo {

namespace {

constexpr uint noColour = 0xFFFFFFFF;
constexpr int longestEntry = 150;
const QString hiddenMark = "$M;";

QString keyOf(const ElementEcran& element)
{
    return QString("ECRAN%1_CHAMPS/%2").arg(element.ecran->NumeroEcran()).arg(element.id);
}

QString keyOf(const TMyMDIChild& ecran, const TCustomOngletFP& tabs, int index)
{
    return QString("ECRAN%1_ONGLET%2/TAB_%3")
        .arg(ecran.NumeroEcran())
        .arg(tabs.item().id)
        .arg(index);
}

QLabel* labelOf(const ElementEcran& element)
{
    return element.field() ? element.field()->label() : nullptr;
}

// The label follows at its place on the left.
void moveOutOfLayout(const ElementEcran& element, const QRect& place)
{
    QWidget* area = element.ecran->body().areaOf(*element.widget);
    for (QWidget* widget : std::initializer_list<QWidget*>{element.widget, labelOf(element)}) {
        if (!widget)
            continue;
        if (QLayout* layout = widget->parentWidget()->layout())
            layout->removeWidget(widget);
        widget->setParent(area);
        widget->raise();
    }
    element.widget->setGeometry(place);
    if (QLabel* label = labelOf(element)) {
        const int width = label->sizeHint().width() + 10;
        label->setGeometry(place.left() - width, place.top(), width, place.height());
    }
    area->setMinimumSize(
        area->minimumSizeHint().expandedTo({place.right() + 1, place.bottom() + 1}));
}

void colour(const ElementEcran& element, const QColor& colour)
{
    const auto* tabs = dynamic_cast<TCustomOngletFP*>(element.widget);
    for (QWidget* widget :
         std::initializer_list<QWidget*>{tabs ? &tabs->bar() : element.widget, labelOf(element)}) {
        if (!widget)
            continue;
        QPalette palette = widget->palette();
        palette.setColor(QPalette::Text, colour);
        palette.setColor(QPalette::WindowText, colour);
        widget->setPalette(palette);
    }
}

void hide(const ElementEcran& element, bool hidden)
{
    const std::vector<TEditChamps*>& fields = element.ecran->body().allFields();
    if (TEditChamps* field = element.field()) {
        field->setHiddenByUser(hidden);
        const int labelLink = field->item().number("Fils");
        for (TEditChamps* other : fields) {
            if (labelLink != 0 && other->item().number("Pere") == labelLink)
                other->setHiddenByUser(hidden);
        }
    } else if (auto* sentence = dynamic_cast<TStatic2*>(element.widget)) {
        sentence->hiddenByUser = hidden;
    } else {
        // The focus must not go into the tabs either.
        for (TEditChamps* inside : fields) {
            if (element.widget->isAncestorOf(inside) &&
                !isInvisible(inside->descripteur().TypeChamp))
                inside->setHiddenByUser(hidden || personalisationOf(*inside).hidden);
        }
        element.widget->setHidden(hidden);
    }
}

void apply(const ElementEcran& element, const TInfosPersonnalisation& infos)
{
    if (!infos.text.isEmpty() && element.field())
        element.field()->setCaption(infos.text);
    else if (auto* sentence = dynamic_cast<TStatic2*>(element.widget);
             sentence && !infos.text.isEmpty())
        sentence->setText(infos.text);
    if (!infos.place.isEmpty())
        moveOutOfLayout(element, infos.place);
    if (infos.colour.isValid())
        colour(element, infos.colour);
    hide(element, infos.hidden);
}

// The screen's own, in place of the user's.
void giveTextBack(const ElementEcran& element)
{
    if (TEditChamps* field = element.field())
        field->setCaption(field->item().text);
    else if (auto* sentence = dynamic_cast<TStatic2*>(element.widget))
        sentence->setText(sentence->item().text);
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

ElementEcran::ElementEcran(TEditChamps& field)
    : ecran(&field.ecran()), widget(&field), id(field.item().id), name(field.caption().remove('&'))
{
}

ElementEcran::ElementEcran(TMyMDIChild& screen, TStatic2& sentence)
    : ecran(&screen), widget(&sentence), id(sentence.item().id), name(sentence.text())
{
}

ElementEcran::ElementEcran(TMyMDIChild& screen, TCustomOngletFP& tabs)
    : ecran(&screen), widget(&tabs), id(tabs.item().id),
      name("Onglets " + tabs.TexteOnglet(0) + "…")
{
}

TEditChamps* ElementEcran::field() const
{
    return dynamic_cast<TEditChamps*>(widget);
}

std::vector<ElementEcran> elementsOf(TMyMDIChild& ecran)
{
    std::vector<ElementEcran> elements;
    for (TEditChamps* field : ecran.body().allFields()) {
        if (!isInvisible(field->descripteur().TypeChamp))
            elements.emplace_back(*field);
    }
    for (TStatic2* sentence : ecran.body().sentences())
        elements.emplace_back(ecran, *sentence);
    for (TCustomOngletFP* tabs : ecran.body().allTabs())
        elements.emplace_back(ecran, *tabs);
    return elements;
}

TInfosPersonnalisation personalisationOf(const ElementEcran& element)
{
    const QString entry = screenSettingsFile().value(keyOf(element)).toString();
    return TInfosPersonnalisation::fromText(entry).value_or(TInfosPersonnalisation());
}

void personalise(const ElementEcran& element, const TInfosPersonnalisation& infos)
{
    if (!interfaceSettings().EcranPerso)
        return;
    if (infos.hidden && !element.ecran->leaveField())
        return; // what was typed in it would be lost
    if (infos.text.isEmpty() && !personalisationOf(element).text.isEmpty())
        giveTextBack(element);
    screenSettingsFile().setValue(keyOf(element), infos.toText());
    apply(element, infos);
    element.ecran->body().refresh();
}

void renameTabs(TMyMDIChild& ecran, TCustomOngletFP& tabs, const QStringList& names)
{
    for (int index = 0; index < std::min<int>(names.size(), tabs.NombreOnglets()); ++index) {
        if (names[index] == tabs.TexteOnglet(index))
            continue;
        tabs.RenommeOnglet(index, names[index]);
        if (names[index].isEmpty())
            screenSettingsFile().remove(keyOf(ecran, tabs, index));
        else
            screenSettingsFile().setValue(keyOf(ecran, tabs, index), names[index] + ';');
    }
}

void applyPersonalisation(TMyMDIChild& ecran)
{
    if (!interfaceSettings().EcranPerso || !ecran.Entete().EcranPersonalisable)
        return;
    for (const ElementEcran& element : elementsOf(ecran)) {
        if (screenSettingsFile().contains(keyOf(element)))
            apply(element, personalisationOf(element));
    }
    for (TCustomOngletFP* tabs : ecran.body().allTabs()) {
        for (int index = 0; index < tabs->NombreOnglets(); ++index) {
            const QString name = screenSettingsFile()
                                     .value(keyOf(ecran, *tabs, index))
                                     .toString()
                                     .section(';', 0, 0);
            if (!name.isEmpty())
                tabs->RenommeOnglet(index, name);
        }
    }
}

} // namespace ravo

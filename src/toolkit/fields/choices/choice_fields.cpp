#include "toolkit/fields/choices/choice_fields.h"

#include "core/forms/field_text.h"
#include "core/runtime/choice_tables.h"

#include <QButtonGroup>
#include <QComboBox>
#include <QGridLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QListWidget>
#include <QRadioButton>

#include <algorithm>

namespace ravo {
namespace {

constexpr int commandeActivation = 114;
constexpr int maxVisibleChoices = 26;
constexpr int pictureSize = 16;

bool inMask(std::uint32_t mask, int value)
{
    return value >= 0 && value < 32 && (mask >> value & 1);
}

int choicesPerLine(const ScreenItem& item)
{
    const QString title = codeTable(item.champ.CodeMulti).title;
    const int inTitle = title.section(";NL", 1).section(u';', 0, 0).toInt();
    return std::max(item.number("ParLigne", inTitle), 1);
}

// A value must not change because the user scrolls with the pointer over it.
class Combo : public QComboBox {
protected:
    void wheelEvent(QWheelEvent* event) override { event->ignore(); }
};

} // namespace

TListChamps::TListChamps(TMyMDIChild& ecran, const ScreenItem& item)
    : TEditChamps(ecran, item), choices_(choicesOf(item.champ.CodeMulti))
{
}

void TListChamps::AfficheDonnee()
{
    FixeSelection(rowOf(int(donnee().integer())));
}

bool TListChamps::TransferOut(const ValueRef& candidate)
{
    const std::optional<int> value = chosenValue();
    return !value || candidate.setNumber(*value);
}

void TListChamps::FixeEtat(Answer state)
{
    TEditChamps::FixeEtat(state);
    if (state == Answer::CurrentItemDisabled)
        FixeSelection(-1);
}

void TListChamps::RetireCode(int value)
{
    std::vector<Choice> kept = choices_;
    std::erase_if(kept, [=](const Choice& choice) { return choice.value == value; });
    setChoices(std::move(kept));
}

void TListChamps::RetireCodes(std::uint32_t mask)
{
    std::vector<Choice> kept = choices_;
    std::erase_if(kept, [=](const Choice& choice) { return inMask(mask, choice.value); });
    setChoices(std::move(kept));
}

void TListChamps::AjouteCodes(std::uint32_t mask)
{
    for (const Choice& choice : choicesOf(descripteur().CodeMulti)) {
        if (inMask(mask, choice.value))
            AjouteCodeTexte(choice.value, choice.text);
    }
}

void TListChamps::AjouteCodeTexte(int value, const QString& text)
{
    if (rowOf(value) >= 0)
        return;
    std::vector<Choice> choices = choices_;
    choices.insert(std::ranges::lower_bound(choices, value, {}, &Choice::value), {value, text});
    setChoices(std::move(choices));
}

void TListChamps::setChoices(std::vector<Choice> choices)
{
    if (choices == choices_)
        return;
    const int current = chosenValue().value_or(int(donnee().integer()));
    choices_ = std::move(choices);
    showChoices();
    FixeSelection(rowOf(current));
}

std::optional<int> TListChamps::chosenValue() const
{
    const int row = Selection();
    return row >= 0 && row < NombreElements() ? std::optional(choices_[row].value) : std::nullopt;
}

int TListChamps::rowOf(int value) const
{
    const auto found = std::ranges::find(choices_, value, &Choice::value);
    return found == choices_.end() ? -1 : int(found - choices_.begin());
}

TCombo2::TCombo2(TMyMDIChild& ecran, const ScreenItem& item)
    : TListChamps(ecran, item), combo_(new Combo)
{
    combo_->setMaxVisibleItems(maxVisibleChoices);
    combo_->setSizeAdjustPolicy(item.champ.LG > 0 ? QComboBox::AdjustToMinimumContentsLengthWithIcon
                                                  : QComboBox::AdjustToContents);
    combo_->setMinimumContentsLength(item.champ.LG);
    combo_->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    TCombo2::showChoices();
    setEditor(combo_);
    connect(combo_, &QComboBox::activated, this, [this] { commit(); });
}

void TCombo2::showChoices()
{
    combo_->clear();
    for (const Choice& choice : choices())
        combo_->addItem(choiceIcon(item(), choice.value), choice.text);
    combo_->setCurrentIndex(-1);
}

int TCombo2::Selection() const
{
    return combo_->currentIndex();
}

void TCombo2::FixeSelection(int row)
{
    combo_->setCurrentIndex(row);
}

TComboSimple::TComboSimple(TMyMDIChild& ecran, const ScreenItem& item) : TCombo2(ecran, item)
{
    Vide();
}

void TComboSimple::FixeLignes(const QStringList& texts)
{
    std::vector<Choice> rows;
    for (const QString& text : texts)
        rows.push_back({int(rows.size()), text});
    setChoices(std::move(rows));
}

TListBoxChamps::TListBoxChamps(TMyMDIChild& ecran, const ScreenItem& item)
    : TListChamps(ecran, item), list_(new QListWidget)
{
    TListBoxChamps::showChoices();
    setEditor(list_);
    // Qt also makes a row current when the list gets the focus, but does not select it.
    connect(list_, &QListWidget::itemSelectionChanged, this, [this] { commit(); });
    connect(list_, &QListWidget::itemDoubleClicked, this, [this] { commit(commandeActivation); });
}

void TListBoxChamps::showChoices()
{
    const QSignalBlocker notChosen(list_);
    list_->clear();
    for (const Choice& choice : choices())
        new QListWidgetItem(choiceIcon(item(), choice.value), choice.text, list_);
}

int TListBoxChamps::Selection() const
{
    return list_->row(list_->selectedItems().value(0));
}

void TListBoxChamps::FixeSelection(int row)
{
    const QSignalBlocker notChosen(list_);
    list_->setCurrentRow(row, QItemSelectionModel::ClearAndSelect);
}

TGroupEnum::TGroupEnum(TMyMDIChild& ecran, const ScreenItem& item)
    : TListChamps(ecran, item), group_(new QButtonGroup(this)), grid_(new QGridLayout)
{
    auto* box = new QWidget;
    box->setLayout(grid_);
    box->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    grid_->setContentsMargins(0, 2, 0, 2);
    grid_->setHorizontalSpacing(16);
    grid_->setVerticalSpacing(4);
    TGroupEnum::showChoices();
    if (item.champ.FinFen > 0 && item.champ.FinFen < NombreElements())
        setChoices({choices().begin(), choices().begin() + item.champ.FinFen});
    setEditor(box);
    connect(group_, &QButtonGroup::idClicked, this, [this] {
        commit();
        if (editor()->isAncestorOf(window()->focusWidget()))
            PrendFocus(); // after a refusal, back on the choice that stays
    });
}

void TGroupEnum::showChoices()
{
    // Later: the choices may be changing because one of them was just clicked.
    for (QAbstractButton* radio : group_->buttons()) {
        group_->removeButton(radio);
        grid_->removeWidget(radio);
        radio->hide();
        radio->deleteLater();
    }
    const int perLine = choicesPerLine(item());
    for (int row = 0; const Choice& choice : choices()) {
        auto* radio = new QRadioButton(withoutMnemonic(choice.text));
        radio->setAutoExclusive(false); // the group sees to it
        radio->setEnabled(!greyed_.contains(choice.value));
        radio->installEventFilter(this);
        group_->addButton(radio, row);
        grid_->addWidget(radio, row / perLine, row % perLine);
        ++row;
    }
}

int TGroupEnum::Selection() const
{
    return group_->checkedId();
}

void TGroupEnum::FixeSelection(int row)
{
    if (QAbstractButton* radio = group_->button(row)) {
        radio->setChecked(true);
    } else if (QAbstractButton* checked = group_->checkedButton()) {
        group_->setExclusive(false);
        checked->setChecked(false);
        group_->setExclusive(true);
    }
}

void TGroupEnum::PrendFocus()
{
    QList<QAbstractButton*> radios = group_->buttons();
    if (group_->checkedButton())
        radios.prepend(group_->checkedButton());
    const auto usable = std::ranges::find_if(radios, &QWidget::isEnabled);
    if (usable != radios.end())
        (*usable)->setFocus(Qt::TabFocusReason);
}

void TGroupEnum::FixeActivation(int value, bool enabled)
{
    if (enabled)
        greyed_.erase(value);
    else
        greyed_.insert(value);
    for (int row = 0; const Choice& choice : choices())
        group_->button(row++)->setEnabled(!greyed_.contains(choice.value));
}

// Qt's own arrows check a radio without clicking it, so nothing would be validated.
bool TGroupEnum::eventFilter(QObject* watched, QEvent* event)
{
    const int key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(event)->key() : 0;
    const bool back = key == Qt::Key_Up || key == Qt::Key_Left;
    if (!back && key != Qt::Key_Down && key != Qt::Key_Right)
        return TListChamps::eventFilter(watched, event);
    chooseNeighbour(back ? -1 : 1);
    return true;
}

void TGroupEnum::chooseNeighbour(int direction)
{
    for (int row = Selection() + direction; row >= 0 && row < NombreElements(); row += direction) {
        if (group_->button(row)->isEnabled())
            return group_->button(row)->click();
    }
}

TListChampsBitMap0::TListChampsBitMap0(TMyMDIChild& ecran, const ScreenItem& item)
    : TEditChamps(ecran, item), picture_(new QLabel)
{
    picture_->setFixedSize(pictureSize, pictureSize);
    setEditor(picture_);
}

void TListChampsBitMap0::AfficheDonnee()
{
    picture_->setPixmap(choiceIcon(item(), int(donnee().integer())).pixmap(pictureSize));
    picture_->setToolTip(displayText(descripteur(), donnee()));
}

void RetireCodes(const DescripteurChamp& champ, std::uint32_t mask)
{
    if (auto* list = dynamic_cast<TListChamps*>(champ.controle))
        list->RetireCodes(mask);
}

void AjouteCodes(const DescripteurChamp& champ, std::uint32_t mask)
{
    if (auto* list = dynamic_cast<TListChamps*>(champ.controle))
        list->AjouteCodes(mask);
}

void ActiveChoixGroupe(const DescripteurChamp& champ, int value, bool enabled)
{
    if (auto* group = dynamic_cast<TGroupEnum*>(champ.controle))
        group->FixeActivation(value, enabled);
}

void FixeLignesCombo(const DescripteurChamp& champ, const QStringList& texts)
{
    if (auto* combo = dynamic_cast<TComboSimple*>(champ.controle))
        combo->FixeLignes(texts);
}

} // namespace ravo

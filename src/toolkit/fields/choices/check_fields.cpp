#include "toolkit/fields/choices/check_fields.h"

#include "core/forms/field_text.h"
#include "core/runtime/choice_tables.h"
#include "toolkit/fields/choices/choices.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QGridLayout>

namespace ravo {

TCheckBoolean::TCheckBoolean(TMyMDIChild& ecran, const ScreenItem& item)
    : TEditChamps(ecran, item), box_(new QCheckBox(item.text))
{
    box_->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    setEditor(box_);
    connect(box_, &QCheckBox::clicked, this, [this] { commit(); });
}

void TCheckBoolean::AfficheDonnee()
{
    box_->setChecked(isSet(donnee()));
}

bool TCheckBoolean::TransferOut(const ValueRef& candidate)
{
    if (box_->isChecked() != isSet(candidate))
        set(candidate, box_->isChecked());
    return true;
}

void TCheckBoolean::setCaption(const QString& caption)
{
    TEditChamps::setCaption(caption);
    box_->setText(caption);
}

TCheckBox3::TCheckBox3(TMyMDIChild& ecran, const ScreenItem& item) : TCheckBoolean(ecran, item)
{
    if (item.text.isEmpty() && item.champ.CodeMulti != 0)
        setCaption(withoutMnemonic(
            LibelleCodeTable(item.champ.CodeMulti, item.champ.Valeur + 1).trimmed()));
}

bool TCheckBox3::isSet(const ValueRef& value) const
{
    return value.testBit(descripteur().Valeur);
}

void TCheckBox3::set(const ValueRef& value, bool on) const
{
    value.setBit(descripteur().Valeur, on);
}

TEnsembleChamps::TEnsembleChamps(TMyMDIChild& ecran, const ScreenItem& item)
    : TEditChamps(ecran, item), boxes_(new QButtonGroup(this)), partials_(item.number("Partiels"))
{
    auto* panel = new QWidget;
    auto* grid = new QGridLayout(panel);
    grid->setContentsMargins(0, 2, 0, 2);
    panel->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    boxes_->setExclusive(false);

    const int perLine = std::max(item.number("ParLigne"), 1);
    for (int rank = 0; const Choice& choice : choicesOf(item.champ.CodeMulti)) {
        auto* box = new QCheckBox(withoutMnemonic(choice.text));
        boxes_->addButton(box, choice.value + 1);
        grid->addWidget(box, rank / perLine, rank % perLine);
        ++rank;
    }
    setEditor(panel);
    connect(boxes_, &QButtonGroup::idClicked, this, [this] { commit(); });
}

void TEnsembleChamps::AfficheDonnee()
{
    for (QAbstractButton* button : boxes_->buttons()) {
        auto* box = static_cast<QCheckBox*>(button);
        const int member = setMember(donnee(), boxes_->id(box));
        const bool partial = partials_ != 0 && donnee().testBit(member + partials_);
        const Qt::CheckState state = partial                    ? Qt::PartiallyChecked
                                     : donnee().testBit(member) ? Qt::Checked
                                                                : Qt::Unchecked;
        if (box->checkState() != state) // else the user's own click, which he may take back
            box->setTristate(partial);
        box->setCheckState(state);
    }
}

bool TEnsembleChamps::TransferOut(const ValueRef& candidate)
{
    for (QAbstractButton* button : boxes_->buttons()) {
        const Qt::CheckState state = static_cast<QCheckBox*>(button)->checkState();
        const int member = setMember(candidate, boxes_->id(button));
        candidate.setBit(member, state == Qt::Checked);
        if (partials_ != 0)
            candidate.setBit(member + partials_, state == Qt::PartiallyChecked);
    }
    return true;
}

// The arrows then go from box to box.
void TEnsembleChamps::PrendFocus()
{
    if (!boxes_->buttons().isEmpty() && !editor()->isAncestorOf(window()->focusWidget()))
        boxes_->buttons().first()->setFocus(Qt::TabFocusReason);
}

} // namespace ravo

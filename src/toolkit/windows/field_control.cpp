#include "toolkit/windows/field_control.h"

#include "core/forms/field_input.h"
#include "core/forms/typing.h"
#include "core/runtime/exceptions.h"
#include "core/runtime/interaction.h"
#include "toolkit/windows/hint.h"
#include "toolkit/windows/screen_window.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>

namespace ravo {

namespace {

constexpr int longestText = 255;

// An erased number reads as a zero, which a handler could not tell from a typed one, and a value
// that is typed again as one that nobody touched. 0 for that.
int keyOf(const QWidget* editor)
{
    const auto* edit = qobject_cast<const QLineEdit*>(editor);
    if (!edit || !edit->isModified())
        return 0;
    return edit->text().trimmed().isEmpty() ? Qt::Key_Delete : Qt::Key_Insert;
}

template <class T>
ValueCopy blank()
{
    T value{};
    return ValueCopy(ValueRef(value));
}

ValueCopy ownValueOf(const ScreenItem& item)
{
    switch (item.champ.TypeChamp) {
    case FieldKind::Boolean:
        return blank<bool>();
    case FieldKind::Byte:
    case FieldKind::Enumeration:
    case FieldKind::Radio:
        return blank<Byte>();
    case FieldKind::SmallInt:
    case FieldKind::Time:
        return blank<Int16>();
    case FieldKind::Word:
        return blank<UInt16>();
    case FieldKind::LongInt:
        return blank<Int32>();
    case FieldKind::Real48:
    case FieldKind::Single:
    case FieldKind::Double:
    case FieldKind::Extended:
        return blank<Real>();
    case FieldKind::Date:
        return blank<Day>();
    case FieldKind::Constant:
        return blank<Operand>();
    case FieldKind::Set:
    case FieldKind::SetMember:
        return blank<BitSet<32>>();
    default:
        QString text = item.attribute("Text");
        return ValueCopy(ValueRef(text));
    }
}

class TChampsSaisieOnly : public TEditChamps {
public:
    using TEditChamps::TEditChamps;
    bool AccepteFocus() const override { return false; }
    bool showsOwnCaption() const override { return true; }
};

std::array<FieldFactory, fieldKindCount> factories;

} // namespace

bool isInvisible(FieldKind type)
{
    constexpr std::array invisible = {FieldKind::None,  FieldKind(17), FieldKind(18),
                                      FieldKind::Batch, FieldKind(22), FieldKind::NetworkWait};
    return std::ranges::find(invisible, type) != invisible.end();
}

FieldFactory SAISVARS_FixeFabriqueType(FieldKind type, FieldFactory factory)
{
    return std::exchange(factories.at(std::size_t(type)), std::move(factory));
}

TEditChamps* createField(TMyMDIChild& ecran, const ScreenItem& item)
{
    const FieldKind type = item.champ.TypeChamp;
    if (const FieldFactory& factory = factories.at(std::size_t(type)))
        return factory(ecran, item);
    return isInvisible(type) ? new TChampsSaisieOnly(ecran, item) : nullptr;
}

TEditChamps::TEditChamps(TMyMDIChild& ecran, const ScreenItem& item)
    : ecran_(ecran), item_(item), descripteur_(item.champ), ownValue_(ownValueOf(item)),
      caption_(item.text)
{
    descripteur_.controle = this;
    descripteur_.donnee = ownValue_.ref();
    setToolTip(item.attribute("Aide"));
    setAccessibleName(item.text);
}

TEditChamps::~TEditChamps() = default;

TEditChamps* TEditChamps::containing(QWidget* widget)
{
    TEditChamps* outermost = nullptr;
    for (; widget && !widget->isWindow(); widget = widget->parentWidget()) {
        if (auto* field = dynamic_cast<TEditChamps*>(widget))
            outermost = field;
    }
    return outermost;
}

void TEditChamps::setEditor(QWidget* editor)
{
    editor_ = editor;
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins({});
    row->setSpacing(3);
    row->addWidget(editor, 1);
    setSizePolicy(editor->sizePolicy());
    setFocusProxy(editor);
    editor->setAccessibleName(item_.text);
}

void TEditChamps::addAccessory(QWidget* accessory)
{
    accessory->setFocusPolicy(Qt::NoFocus);
    layout()->addWidget(accessory);
}

void TEditChamps::setEditable(bool editable)
{
    for (QWidget* child : findChildren<QWidget*>(Qt::FindDirectChildrenOnly))
        child->setEnabled(editable);
}

void TEditChamps::setCaption(const QString& caption)
{
    caption_ = caption;
    if (label_)
        label_->setText(caption);
}

void TEditChamps::setShown(bool shown)
{
    shown_ = shown;
    applyVisibility();
}

void TEditChamps::setHiddenByUser(bool hidden)
{
    hiddenByUser_ = hidden;
    applyVisibility();
}

void TEditChamps::applyVisibility()
{
    const bool hidden = !shown() || isInvisible(descripteur_.TypeChamp);
    if (!parentWidget())
        return;
    setHidden(hidden);
    if (label_)
        label_->setHidden(hidden);
}

void TEditChamps::Lie()
{
    bound_ = ecran_.bind(descripteur_);
    if (!bound_)
        descripteur_.donnee = ownValue_.ref();
    else if (descripteur_.LG == 0 && donnee().isText())
        descripteur_.LG = std::min(donnee().capacity(), longestText);
}

bool TEditChamps::TransferOut(const ValueRef&)
{
    return true;
}

void TEditChamps::TransferIn(const ValueRef& accepted)
{
    ValueCopy(accepted).storeInto(donnee());
}

bool TEditChamps::edited()
{
    ValueCopy candidate(donnee());
    return !TransferOut(candidate.ref()) || candidate != ValueCopy(donnee());
}

bool TEditChamps::lockedByConsultation() const
{
    return ecran_.EnConsultation() && !AccepteFocus();
}

void TEditChamps::FixeEtat(Answer state)
{
    const Answer plain = plainAnswer(state);
    if (hides(plain))
        setShown(false);
    const bool disabled = plain == Answer::Disabled || plain == Answer::CurrentItemDisabled;
    editable_ = descripteur_.has(FieldFlag::Input) && !disabled && !lockedByConsultation();
    setEditable(editable_);
    if (label_)
        label_->setEnabled(!disabled && descripteur_.has(FieldFlag::Enabled));
    AfficheDonnee();
}

bool TEditChamps::AccepteFocus() const
{
    return !ecran_.EnConsultation();
}

void TEditChamps::PrendFocus()
{
    setFocus(Qt::TabFocusReason);
}

Answer TEditChamps::AppelleProcedure(FieldCall& call)
{
    if (ecran_.closed())
        return Answer::No;
    const RunningScreen running(&ecran_);
    try {
        return ecran_.handlers().callField(call);
    } catch (const EQNBase&) {
        throw;
    } catch (const std::exception& failure) {
        const auto close = [ecran = &ecran_] { ecran->FermeEcran(resultatNonModal); };
        throw EQNTabControl(QString::fromUtf8(failure.what()), close, call.field.NoFonction,
                            call.field.CodeFile, call.field.CodeChamp);
    }
}

Answer TEditChamps::AppelleProcedure(FieldEvent event, int command)
{
    FieldCall call{event, descripteur_, donnee(), command};
    return AppelleProcedure(call);
}

Answer TEditChamps::ValideSaisie()
{
    return plainAnswer(AppelleProcedure(FieldEvent::Enter));
}

Answer TEditChamps::PeutQuitter(int command)
{
    ValueCopy candidate(donnee());
    if (!TransferOut(candidate.ref())) {
        bip_erreur();
        if (const auto* edit = qobject_cast<const QLineEdit*>(editor_))
            showHint(*edit, whyRefused(descripteur_, edit->text(),
                                       maxTypedLength(descripteur_, donnee())));
        AfficheDonnee();
        return Answer::No;
    }

    FieldCall call{FieldEvent::Validate, descripteur_, candidate.ref(), command};
    call.key = keyOf(editor_);
    const Answer answer = plainAnswer(AppelleProcedure(call));
    if (ecran_.closed())
        return Answer::No;
    if (accepts(answer))
        TransferIn(call.value);
    AfficheDonnee();
    return answer;
}

Answer TEditChamps::commit(int command)
{
    return ecran_.fieldCommand(*this, command);
}

} // namespace ravo

#include "toolkit/fields/edits/edit_fields.h"

#include "core/forms/field_input.h"
#include "core/forms/field_text.h"
#include "core/forms/lists/typed_name.h"
#include "core/forms/typing.h"
#include "core/platform/paths.h"
#include "core/runtime/interaction.h"
#include "toolkit/fields/addresses.h"
#include "toolkit/fields/edits/value_edit.h"
#include "toolkit/windows/hint.h"
#include "toolkit/windows/icons.h"

#include <QAction>
#include <QDir>
#include <QFileInfo>
#include <QKeyEvent>
#include <QPlainTextEdit>
#include <QScopedValueRollback>
#include <QToolButton>

namespace ravo {
namespace {

constexpr int usualMemoLines = 4;

// As high as its lines, where QPlainTextEdit asks for a large square.
class MemoEdit : public QPlainTextEdit {
public:
    explicit MemoEdit(int lines) : lines_(lines) {}

    QSize sizeHint() const override
    {
        return {QPlainTextEdit::sizeHint().width(), heightOf(lines_)};
    }
    QSize minimumSizeHint() const override
    {
        return {QPlainTextEdit::minimumSizeHint().width(), heightOf(std::min(lines_, 2))};
    }

private:
    int heightOf(int lines) const
    {
        const int margins = 2 * (frameWidth() + int(document()->documentMargin()) + 1);
        return lines * fontMetrics().lineSpacing() + margins;
    }

    int lines_;
};

} // namespace

bool hasZoom(const ScreenItem& item)
{
    // On a field that can be typed in, this flag asks for the zoom.
    return item.flag("Zoom") ||
           (item.champ.has(FieldFlag::Input) && item.champ.has(FieldFlag::StaticText));
}

bool isZoomKey(const QKeyEvent& event)
{
    return (event.key() == Qt::Key_F5 || event.key() == Qt::Key_F10) &&
           event.modifiers() == Qt::NoModifier;
}

QToolButton* accessoryButton(const QString& iconName, const QString& tip)
{
    auto* button = new QToolButton;
    button->setIcon(icon(iconName));
    button->setText("…");
    button->setToolTip(tip);
    button->setAutoRaise(true);
    button->setFocusPolicy(Qt::NoFocus);
    return button;
}

QToolButton* zoomButton()
{
    return accessoryButton("edit-find", "Choisir dans la liste (F5)");
}

TEdit2::TEdit2(TMyMDIChild& ecran, const ScreenItem& item)
    : TEdit2(ecran, item, hasZoom(item) ? zoomButton() : nullptr)
{
    edit_->setNamed(hasZoom(item));
}

TEdit2::TEdit2(TMyMDIChild& ecran, const ScreenItem& item, Bouton button)
    : TEdit2(ecran, item, accessoryButton(button.icon, button.tip))
{
}

TEdit2::TEdit2(TMyMDIChild& ecran, const ScreenItem& item, QToolButton* button)
    : TEditChamps(ecran, item), edit_(new ValueEdit), button_(button)
{
    if (item.champ.TypeChamp == FieldKind::Date && item.champ.has(FieldFlag::Input)) {
        QAction* calendar = edit_->addAction(icon("view-calendar"), QLineEdit::TrailingPosition);
        calendar->setToolTip("Calendrier (F2)");
        connect(calendar, &QAction::triggered, edit_, &ValueEdit::openCalendar);
    }
    edit_->setFormat(descripteur());
    edit_->setPlaceholderText(item.attribute("Vide"));
    edit_->setContinued(item.flag("Suite"));
    edit_->setUnit(item.attribute("Unite"));
    edit_->installEventFilter(this);
    setEditor(edit_);
    if (button_) {
        addAccessory(button_);
        connect(button_, &QToolButton::clicked, this, [this] { Action(); });
    }
}

void TEdit2::FixeFormat()
{
    edit_->setFormat(descripteur());
}

void TEdit2::AfficheDonnee()
{
    const Operand* operand = donnee().operand();
    const bool sansZero = item().flag("SansZero");
    const bool nothing =
        operand ? !operand->isCode() && (sansZero ? operand->value() == 0 : !operand->isEntered())
                : !donnee().isText() && donnee().number() == 0;
    const QString shown = edit_->hasFocus() ? QString() : textOfCode();
    edit_->setToolTip(shown.isEmpty() ? QString() : worth_.first);
    if (!shown.isEmpty())
        edit_->showText(shown);
    else if (nothing && (sansZero || item().has("Vide")))
        edit_->showText({});
    else
        edit_->showValue(donnee());
}

QString TEdit2::textOfCode() const
{
    const Operand* operand = donnee().operand();
    const bool same = operand && operand->isCode() && operand->code().text() == worth_.first;
    return same ? worth_.second : QString();
}

void TEdit2::showInPlaceOf(const QString& code, const QString& text)
{
    worth_ = {code, text};
}

bool TEdit2::TransferOut(const ValueRef& candidate)
{
    return edit_->read(candidate);
}

// A name in place of the code is looked for in the list that the zoom opens.
Answer TEdit2::PeutQuitter(int command)
{
    ValueCopy candidate(donnee());
    if (!edit_->holdsName() || edit_->read(candidate.ref()) ||
        (command != 0 && command != commandeZoom))
        return TEditChamps::PeutQuitter(command);
    const QString typed = edit_->text();
    const QScopedValueRollback name(typedName(), std::optional(TypedName{typed}));
    AfficheDonnee();
    const Answer answer = TEditChamps::PeutQuitter(commandeZoom);
    if (answer == Answer::No)
        showHint(*edit_, QString("« %1 » n'est pas dans la liste.").arg(typed));
    return answer;
}

void TEdit2::FixeEtat(Answer state)
{
    TEditChamps::FixeEtat(state);
    if (state == Answer::Totalled || state == Answer::Calculated)
        edit_->showText(*stateText(descripteur(), state));
}

void TEdit2::PrendFocus()
{
    TEditChamps::PrendFocus();
    edit_->selectAll();
}

bool TEdit2::usesKey(const QKeyEvent& event) const
{
    return event.key() == Qt::Key_Delete || (button_ && isZoomKey(event));
}

QString TEdit2::LitTexte() const
{
    return edit_->text();
}

void TEdit2::EcritTexte(const QString& text)
{
    edit_->setTypedText(text);
}

void TEdit2::FixeLongueurMax(int length)
{
    descripteur().LG = length;
    FixeFormat();
}

void TEdit2::Action()
{
    commit(commandeZoom);
    edit_->selectAll();
}

bool TEdit2::eventFilter(QObject* watched, QEvent* event)
{
    const bool moved = event->type() == QEvent::FocusIn || event->type() == QEvent::FocusOut;
    if (moved && !edit_->typed() && !textOfCode().isEmpty())
        AfficheDonnee();
    if (event->type() != QEvent::KeyPress || !button_ ||
        !isZoomKey(*static_cast<QKeyEvent*>(event)))
        return TEditChamps::eventFilter(watched, event);
    Action();
    return true;
}

TEditEMail::TEditEMail(TMyMDIChild& ecran, const ScreenItem& item)
    : TEdit2(ecran, item, Bouton{"mail-message-new", "Écrire à cette adresse (F5)"})
{
}

void TEditEMail::Action()
{
    if (!MAPI_EnvoieMail(LitTexte()))
        bip_erreur();
}

TEditUrl::TEditUrl(TMyMDIChild& ecran, const ScreenItem& item)
    : TEdit2(ecran, item, Bouton{"globe", "Ouvrir cette adresse (F5)"})
{
}

void TEditUrl::Action()
{
    if (!openWebAddress(LitTexte()))
        bip_erreur();
}

TEditVolume::TEditVolume(TMyMDIChild& ecran, const ScreenItem& item)
    : TEdit2(ecran, item, Bouton{"document-open-folder", "Parcourir… (F5)"})
{
}

QString TEditVolume::normalised(const QString& path) const
{
    const QString trimmed = path.trimmed();
    return trimmed.isEmpty() || item().has("Filtre") ? trimmed : withFinalSlash(trimmed);
}

bool TEditVolume::TransferOut(const ValueRef& candidate)
{
    if (!static_cast<ValueEdit*>(editor())->typed())
        return true;
    // A path that was cut would name another place.
    QString path = normalised(LitTexte());
    // Wherever the program was started, a name alone takes the place of the one proposed.
    if (!path.isEmpty() && QDir::isRelativePath(path)) {
        const QString proposed = QDir::cleanPath(candidate.text());
        const QString folder =
            QDir::isAbsolutePath(proposed) ? QFileInfo(proposed).path() : QDir::homePath();
        path = normalised(QDir(folder).filePath(path));
    }
    return path.size() <= maxTypedLength(descripteur(), candidate) && candidate.setText(path);
}

Answer TEditVolume::Parcourir()
{
    const FileRequest::Kind fileKind =
        item().flag("Nouveau") ? FileRequest::Save : FileRequest::Open;
    const std::optional<QString> chosen =
        interaction().chooseFile({.kind = item().has("Filtre") ? fileKind : FileRequest::Folder,
                                  .title = QString(caption()).remove(u'&'),
                                  .start = normalised(LitTexte()),
                                  .filter = item().attribute("Filtre")});
    if (!chosen)
        return Answer::No;
    EcritTexte(*chosen);
    return commit();
}

TMemoChampsInputpro::TMemoChampsInputpro(TMyMDIChild& ecran, const ScreenItem& item)
    : TEditChamps(ecran, item), edit_(new MemoEdit(item.number("Lignes", usualMemoLines)))
{
    if (item.has("Lignes"))
        edit_->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    setEditor(edit_);
    connect(edit_, &QPlainTextEdit::textChanged, this, [this] { dropExcess(); });
}

void TMemoChampsInputpro::AfficheDonnee()
{
    const QSignalBlocker notTyped(edit_);
    if (typedText() != donnee().text())
        edit_->setPlainText(donnee().text());
    edit_->document()->setModified(false);
}

bool TMemoChampsInputpro::TransferOut(const ValueRef& candidate)
{
    return !edit_->document()->isModified() ||
           storeTypedText(descripteur(), typedText(), candidate, {});
}

bool TMemoChampsInputpro::usesKey(const QKeyEvent& event) const
{
    const int key = event.key();
    return key == Qt::Key_Return || key == Qt::Key_Enter || key == Qt::Key_Delete;
}

// A long text must still scroll when it cannot be changed.
void TMemoChampsInputpro::setEditable(bool editable)
{
    edit_->setReadOnly(!editable);
    edit_->viewport()->setBackgroundRole(editable ? QPalette::Base : QPalette::Window);
}

// Records keep line ends as CR LF.
QString TMemoChampsInputpro::typedText() const
{
    QString text = edit_->toPlainText();
    return donnee().type() == ValueRef::Type::Text ? text : text.replace(u'\n', "\r\n");
}

// What does not fit is taken back from before the caret, where it was just typed or pasted.
void TMemoChampsInputpro::dropExcess()
{
    const int limit = maxTypedLength(descripteur(), donnee());
    if (typedText().size() <= limit)
        return;
    const QSignalBlocker notTyped(edit_);
    QTextCursor caret = edit_->textCursor();
    while (typedText().size() > limit && !caret.atStart())
        caret.deletePreviousChar();
    bip_erreur();
    showHint(*edit_, whyRefused(descripteur(), typedText() + ' ', limit));
}

} // namespace ravo

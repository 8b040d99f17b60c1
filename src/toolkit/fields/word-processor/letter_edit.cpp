#include "toolkit/fields/word-processor/letter_edit.h"

#include "core/runtime/interaction.h"

#include <QAbstractTextDocumentLayout>
#include <QKeyEvent>
#include <QMimeData>
#include <QMouseEvent>
#include <QPainter>
#include <QPointer>
#include <QScrollBar>
#include <QTextBlock>
#include <QTextDocumentFragment>

namespace ravo {

namespace {

const QString LetterFormat = "application/x-ravo-lettre";

} // namespace

TexteDeLettre::TexteDeLettre()
{
    constexpr int Padding = 12;
    setViewportMargins(Padding, Padding / 2, Padding, 0);
    viewport()->setBackgroundRole(QPalette::Base);
    setLineWrapMode(FixedPixelWidth);
    setLineWrapColumnOrWidth(LargeurLettre / TwipsParPoint);
    setWordWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    display(nouvelleLettre());
}

void TexteDeLettre::display(std::unique_ptr<QTextDocument> lettre)
{
    layOutPage(*lettre, largeurDuTexte() * TwipsParPoint);
    lettre->setParent(this);
    const QPointer former = document();
    setDocument(lettre.release()); // deletes the first one, which Qt had made
    if (former && former->parent() == this)
        former->deleteLater();
}

QTextCursor
TexteDeLettre::objectAtCaret(const std::function<bool(const QTextCharFormat&)>& wanted) const
{
    const QTextCursor caret = textCursor();
    const int start = caret.selectionStart();
    // The character after the caret, then the one before it.
    for (const int position : {start, start - 1}) {
        if (position < 0 || document()->characterAt(position) != QChar::ObjectReplacementCharacter)
            continue;
        QTextCursor object(document());
        object.setPosition(position);
        object.setPosition(position + 1, QTextCursor::KeepAnchor);
        if (wanted(object.charFormat()))
            return object;
    }
    return {};
}

QTextCursor TexteDeLettre::markAtCursor() const
{
    return objectAtCaret([](const QTextCharFormat& format) { return markOf(format).has_value(); });
}

QTextCursor TexteDeLettre::imageAuCurseur() const
{
    return objectAtCaret([](const QTextCharFormat& format) { return format.isImageFormat(); });
}

void TexteDeLettre::insertMarque(const MarqueChamp& marque)
{
    QTextCursor caret = textCursor();
    const QTextCharFormat around = currentCharFormat();
    caret.insertText(QString(QChar::ObjectReplacementCharacter), formatDeMarque(marque, around));
    setTextCursor(caret);
    setCurrentCharFormat(around);
}

QMimeData* TexteDeLettre::createMimeDataFromSelection() const
{
    const std::unique_ptr<QTextDocument> part = nouvelleLettre();
    QTextCursor(part.get()).insertFragment(textCursor().selection());
    copyImages(*document(), *part);
    auto* data = new QMimeData;
    data->setData(LetterFormat, writeLettre(*part));
    fillMarques(*part, [](const MarqueChamp&) { return QString(); });
    data->setText(part->toPlainText());
    return data;
}

bool TexteDeLettre::canInsertFromMimeData(const QMimeData* source) const
{
    return source->hasFormat(LetterFormat) || source->hasText();
}

// Text from elsewhere brings no format: some could not be printed as it shows.
void TexteDeLettre::insertFromMimeData(const QMimeData* source)
{
    if (const std::unique_ptr<QTextDocument> part = readLettre(source->data(LetterFormat)))
        insertLettre(*part);
    else
        textCursor().insertText(source->text());
    ensureCursorVisible();
}

void TexteDeLettre::insertLettre(QTextDocument& lettre)
{
    QTextCursor caret = textCursor();
    caret.beginEditBlock();
    caret.removeSelectedText(); // it may hold the very marks that come back
    visiteMarques(lettre, [this](QTextCursor& selection, const MarqueChamp& mark) {
        if (const auto adopted = adopteMarque ? adopteMarque(mark) : std::nullopt)
            selection.setCharFormat(formatDeMarque(*adopted, selection.charFormat()));
        else
            selection.removeSelectedText();
    });
    copyImages(lettre, *document());
    QTextCursor whole(&lettre);
    whole.select(QTextCursor::Document);
    caret.insertFragment(whole.selection());
    caret.endEditBlock();
}

void TexteDeLettre::mouseDoubleClickEvent(QMouseEvent* event)
{
    const QTextCursor caret = cursorForPosition(event->position().toPoint());
    const auto opens = [&](const std::function<void()>& open, const QTextCursor& object) {
        if (!open || object.isNull())
            return false;
        open();
        return true;
    };
    setTextCursor(caret);
    if (!opens(marqueOuverte, markAtCursor()) && !opens(imageOuverte, imageAuCurseur()))
        QTextEdit::mouseDoubleClickEvent(event);
}

// The paragraph that Return begins stays on the page.
void TexteDeLettre::keyPressEvent(QKeyEvent* event)
{
    const int before = document()->blockCount();
    QTextEdit::keyPressEvent(event);
    QTextCursor caret = textCursor();
    QTextBlockFormat format = caret.blockFormat();
    if (document()->blockCount() <= before ||
        format.pageBreakPolicy() == QTextFormat::PageBreak_Auto)
        return;
    format.clearProperty(QTextFormat::PageBreakPolicy);
    caret.joinPreviousEditBlock();
    caret.setBlockFormat(format);
    caret.endEditBlock();
}

// A dashed line over each paragraph that starts a page.
void TexteDeLettre::paintEvent(QPaintEvent* event)
{
    QTextEdit::paintEvent(event);
    QPainter painter(viewport());
    painter.setPen(QPen(palette().color(QPalette::Mid), 1, Qt::DashLine));
    painter.translate(-horizontalScrollBar()->value(), -verticalScrollBar()->value());
    for (QTextBlock block = document()->begin(); block.isValid(); block = block.next()) {
        if (!(block.blockFormat().pageBreakPolicy() & QTextFormat::PageBreak_AlwaysBefore))
            continue;
        const double y = document()->documentLayout()->blockBoundingRect(block).top() - 1;
        painter.drawLine(QPointF(0, y), QPointF(largeurDuTexte(), y));
    }
}

} // namespace ravo

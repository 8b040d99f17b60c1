#include "toolkit/fields/displays/rich_text.h"

#include "core/platform/code_pages.h"
#include "core/platform/paths.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "toolkit/fields/addresses.h"
#include "toolkit/fields/displays/rtf_reader.h"
#include "toolkit/windows/look/colours.h"

#include <QFile>
#include <QFileInfo>
#include <QRegularExpression>
#include <QStringDecoder>
#include <QTextBlock>
#include <QTextBrowser>

namespace ravo {
namespace {

constexpr QStringView filePrefix = u"HTTP://FILE:";
constexpr QStringView mailPrefix = u"mailto:";

QString plainText(const QByteArray& bytes)
{
    QStringDecoder utf8(QStringDecoder::Utf8, QStringDecoder::Flag::Stateless);
    const QString text = utf8(bytes);
    return utf8.hasError() ? fromCp1252(bytes) : text;
}

// As the titles of other screens.
void colourTitles(const QTextDocument& document)
{
    QTextCharFormat title;
    title.setForeground(Colour::heading);
    for (QTextBlock block = document.begin(); block.isValid(); block = block.next()) {
        if (block.blockFormat().headingLevel() == 0)
            continue;
        QTextCursor words(block);
        words.movePosition(QTextCursor::EndOfBlock, QTextCursor::KeepAnchor);
        words.mergeCharFormat(title);
    }
}

} // namespace

TQNRichEdit::TQNRichEdit(TMyMDIChild& ecran, const ScreenItem& item)
    : TEditChamps(ecran, item), browser_(new QTextBrowser)
{
    browser_->setOpenLinks(false);
    browser_->document()->setDocumentMargin(10);
    setEditor(browser_);
    connect(browser_, &QTextBrowser::anchorClicked, this,
            [this](const QUrl& link) { openLink(targets_.value(link.fragment().toInt())); });
}

void TQNRichEdit::AfficheDonnee()
{
    QString name = donnee().text().trimmed();
    if (name.startsWith(".\\"))
        name = name.mid(2);
    const QString file = name.isEmpty() ? name : productPath(name);
    // Loading again would scroll back to the top at each redisplay.
    if (std::exchange(file_, file) != file)
        load();
}

void TQNRichEdit::load()
{
    browser_->clear();
    browser_->setPlaceholderText({});
    targets_.clear();
    if (file_.isEmpty())
        return;
    QFile file(file_);
    if (!file.open(QIODevice::ReadOnly))
        return browser_->setPlaceholderText("Erreur au chargement du flux");

    const QByteArray bytes = file.readAll();
    if (isRtf(bytes))
        readRtf(bytes, *browser_->document());
    else if (file_.endsWith(".md", Qt::CaseInsensitive))
        browser_->setMarkdown(QString::fromUtf8(bytes));
    else
        browser_->setPlainText(plainText(bytes));
    colourTitles(*browser_->document());
    makeLinks();
    browser_->moveCursor(QTextCursor::Start);
}

void TQNRichEdit::makeLinks()
{
    static const QRegularExpression link(
        R"(HPLNK\{([^,}]*),([^}]*)\}|\b(?:https?://|www\.)[^\s<>"]*[^\s<>".,;:)])");
    QTextDocument& document = *browser_->document();
    for (QTextCursor found = document.find(link, 0, QTextDocument::FindCaseSensitively);
         !found.isNull(); found = document.find(link, found, QTextDocument::FindCaseSensitively)) {
        const QRegularExpressionMatch parts = link.match(found.selectedText());
        const bool marker = parts.hasCaptured(1);
        const QString words = parts.captured(marker ? 1 : 0);
        if (words.trimmed().isEmpty())
            continue;

        QTextCharFormat format = found.charFormat();
        format.setAnchor(true);
        format.setAnchorHref('#' + QString::number(targets_.size()));
        format.setForeground(palette().link());
        format.setFontUnderline(true);
        targets_ << parts.captured(marker ? 2 : 0).trimmed();
        found.insertText(words, format);
    }
}

void TQNRichEdit::openLink(const QString& target)
{
    const bool prefixed = target.startsWith(filePrefix, Qt::CaseInsensitive);
    const QString beside = resolvePath(prefixed ? target.mid(filePrefix.size()) : target,
                                       withFinalSlash(QFileInfo(file_).absolutePath()));
    bool opened = false;
    if (prefixed || QFileInfo(beside).isFile())
        opened = openDocument(beside);
    else if (target.startsWith(mailPrefix, Qt::CaseInsensitive))
        opened = MAPI_EnvoieMail(target.mid(mailPrefix.size()));
    else if (target.contains("://") || target.startsWith("www.", Qt::CaseInsensitive))
        opened = openWebAddress(target);
    if (!opened)
        MAIN_AfficheBoite(Boite::Information, programText(u"LIEABS").arg(target));
}

} // namespace ravo

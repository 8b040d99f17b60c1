#include "app/shell/tools/help_window.h"

#include "core/platform/paths.h"
#include "toolkit/windows/frame.h"
#include "toolkit/windows/look/colours.h"

#include <QFileInfo>
#include <QPainter>
#include <QShortcut>
#include <QTextBlock>
#include <QTextBrowser>
#include <QTextTable>

namespace ravo {
namespace {

constexpr QSize windowSize(860, 680);
constexpr int margin = 24;
constexpr int pictureWidth = 780;
constexpr int paragraphGap = 8;

void styleTable(QTextTable& table)
{
    QTextTableFormat format = table.format();
    format.setBorder(0);
    format.setCellSpacing(0);
    format.setCellPadding(paragraphGap / 2);
    table.setFormat(format);
}

QImage framed(QImage picture)
{
    if (picture.width() > pictureWidth)
        picture = picture.scaledToWidth(pictureWidth, Qt::SmoothTransformation);
    picture.convertTo(QImage::Format_RGB32);
    QPainter painter(&picture);
    painter.setPen(Colour::outline);
    painter.drawRect(picture.rect().adjusted(0, 0, -1, -1));
    painter.end();
    return picture;
}

class GuideWindow : public QTextBrowser {
public:
    explicit GuideWindow(QWidget* frame) : QTextBrowser(frame)
    {
        setWindowFlag(Qt::Window);
        setAttribute(Qt::WA_DeleteOnClose);
        setWindowTitle("Aide de Ravo");
        setFrameShape(NoFrame);
        resize(windowSize);
        setSource(contents_);
        new QShortcut(QKeySequence::Back, this, this, &QTextBrowser::backward);
        new QShortcut(Qt::Key_Escape, this, this, &QWidget::close);
    }

protected:
    // Each chapter is a file of its own, reached by a link.
    void doSetSource(const QUrl& name, QTextDocument::ResourceType) override
    {
        page_ = page_.resolved(name);
        QTextBrowser::doSetSource(page_, QTextDocument::MarkdownResource);
        document()->setDocumentMargin(margin);
        styleParagraphs();
    }

    QVariant loadResource(int type, const QUrl& name) override
    {
        if (type == QTextDocument::MarkdownResource && page_ != contents_)
            return "[‹ Sommaire](" + contents_.toEncoded() + ")\n\n" +
                   QTextBrowser::loadResource(type, name).toByteArray();
        if (type != QTextDocument::ImageResource)
            return QTextBrowser::loadResource(type, name);
        const QImage picture(page_.resolved(name).toLocalFile());
        return picture.isNull() ? QVariant() : framed(picture);
    }

private:
    void styleParagraphs()
    {
        QTextCharFormat heading;
        heading.setForeground(Colour::heading);
        for (QTextBlock block = document()->begin(); block.isValid(); block = block.next()) {
            QTextCursor cursor(block);
            if (QTextTable* table = cursor.currentTable()) {
                styleTable(*table);
                continue;
            }
            QTextBlockFormat format = block.blockFormat();
            const bool isHeading = format.headingLevel() > 0;
            format.setTopMargin(isHeading ? margin : paragraphGap);
            cursor.setBlockFormat(format);
            cursor.movePosition(QTextCursor::EndOfBlock, QTextCursor::KeepAnchor);
            if (isHeading)
                cursor.mergeCharFormat(heading);
        }
    }

    const QUrl contents_ = QUrl::fromLocalFile(guideFile());
    QUrl page_;
};

} // namespace

QString guideFile()
{
    return QFileInfo(programFolder() + "../share/doc/ravo/guide.md").absoluteFilePath();
}

void showGuide()
{
    static QPointer<GuideWindow> window;
    if (!window)
        window = new GuideWindow(TMDIWindow::instance());
    window->home();
    window->show();
    window->raise();
    window->activateWindow();
}

} // namespace ravo

#include "app/shell/tools/help_window.h"

#include "app/shell/tools/guide_search.h"
#include "core/forms/screen_reader.h"
#include "core/platform/paths.h"
#include "toolkit/windows/frame.h"
#include "toolkit/windows/look/colours.h"
#include "toolkit/windows/screen_window.h"

#include <QAbstractTextDocumentLayout>
#include <QApplication>
#include <QFileInfo>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPainter>
#include <QScrollBar>
#include <QShortcut>
#include <QTextBlock>
#include <QTextBrowser>
#include <QTextTable>
#include <QVBoxLayout>

#include <algorithm>

namespace ravo {
namespace {

constexpr QSize windowSize(860, 680);
constexpr int margin = 24;
constexpr int pictureWidth = 760;
constexpr int paragraphGap = 8;

// By the start of the screen's file in data/screens/; the first that fits counts.
constexpr std::pair<const char*, const char*> chapters[] = {
    {"reports/payroll/394", "comptabilite"},
    {"payments/5663", "comptabilite"},
    {"company/accounting/", "comptabilite"},
    {"payments/", "paiements"},
    {"payslips/", "mois"},
    {"month/", "mois"},
    {"time/", "temps"},
    {"employees/documents/", "documents"},
    {"employees/list/3", "mois"}, // payslips, and those of before
    {"employees/list/400", "paiements"},
    {"employees/list/543", "paiements"},
    {"employees/", "fiche-salarie"},
    {"documents/", "documents"},
    {"funds/", "caisses"},
    {"ducs/", "caisses"},
    {"company/4105", "caisses"},
    {"company/4106", "caisses"},
    {"company/", "societe"},
    {"shell/home/", "accueil"},
    {"shell/", "societe"},
    {"parameters/", "plan"},
    {"reports/", "etats"},
    {"generator/", "generateur"},
    {"designer/", "formulaires"},
    {"import/", "importation"},
    {"exchange/", "transferts"},
    {"dadsu/", "dadsu"},
    {"das/", "das"},
    {"loans/", "prets"},
    {"training/", "formation"},
    {"skills/", "carrieres"},
    {"care/", "controles"},
};

// The other lists of employees are one screen, by what they are for.
constexpr int employeeList = 174;
constexpr std::pair<int, const char*> listChapters[] = {
    {12, "prets"},  {223, "temps"}, {260, "formation"}, {282, "formation"}, {299, "temps"},
    {362, "temps"}, {363, "temps"}, {372, "temps"},     {400, "carrieres"}, {408, "carrieres"},
};

const char* chapterOf(const TMyMDIChild& ecran)
{
    const auto* list =
        std::ranges::find(listChapters, ecran.ContexteAide(), &std::pair<int, const char*>::first);
    if (ecran.NumeroEcran() == employeeList && list != std::end(listChapters))
        return list->second;
    const QString file = screenFiles().value(ecran.NumeroEcran()).section("/screens/", -1);
    const auto* found = std::ranges::find_if(
        chapters, [&](const auto& chapter) { return file.startsWith(chapter.first); });
    return found == std::end(chapters) ? nullptr : found->second;
}

// Of the front screen; a box has that of the screen under it.
QString chapterInSight()
{
    const std::vector<TMyMDIChild*> screens = TMyMDIChild::openScreens();
    std::vector<TMyMDIChild*> front(screens.rbegin(), screens.rend());
    if (TMyMDIChild::active())
        front.insert(front.begin(), TMyMDIChild::active());
    for (const TMyMDIChild* ecran : front) {
        if (const char* chapter = chapterOf(*ecran))
            return QString("guide/%1.md").arg(chapter);
    }
    return {};
}

// A modal screen keeps the keys of the main menu from the program.
class HelpKey : public QObject {
    bool eventFilter(QObject*, QEvent* event) override
    {
        const bool asked = event->type() == QEvent::KeyPress &&
                           static_cast<QKeyEvent*>(event)->key() == Qt::Key_F1 &&
                           QApplication::activeModalWidget();
        if (asked)
            showGuide();
        return asked;
    }
};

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

class GuidePage : public QTextBrowser {
public:
    explicit GuidePage(QWidget* window) : QTextBrowser(window) { setFrameShape(NoFrame); }

    // A chapter, or the contents.
    void show(const QString& chapter)
    {
        setSource(chapter.isEmpty() ? contents_ : contents_.resolved(QUrl(chapter)));
    }

    void find(const QString& words)
    {
        QUrl answers = contents_.resolved(QUrl("guide/mots.md"));
        answers.setQuery(words, QUrl::DecodedMode);
        setSource(words.isEmpty() ? contents_ : answers);
    }

protected:
    // Each chapter is a file of its own, reached by a link.
    void doSetSource(const QUrl& name, QTextDocument::ResourceType) override
    {
        page_ = page_.resolved(name);
        QTextBrowser::doSetSource(page_, QTextDocument::MarkdownResource);
        document()->setDocumentMargin(margin);
        styleParagraphs();
        const QString place = page_.fragment(QUrl::FullyDecoded);
        scrollTo(place.section('/', 0, 0), place.section('/', 1));
    }

    QVariant loadResource(int type, const QUrl& name) override
    {
        if (type == QTextDocument::MarkdownResource) {
            const QString text = page_.hasQuery()
                                     ? paragraphsAbout(page_.query(QUrl::FullyDecoded), guideFile())
                                     : QTextBrowser::loadResource(type, name).toByteArray();
            const QString back = "[‹ Sommaire](" + contents_.toEncoded() + ")\n\n";
            return ((page_ == contents_ ? "" : back) + withNamedLinks(text)).toUtf8();
        }
        if (type != QTextDocument::ImageResource)
            return QTextBrowser::loadResource(type, name);
        const QImage picture(page_.resolved(name).toLocalFile());
        return picture.isNull() ? QVariant() : framed(picture);
    }

private:
    // The paragraph of that section, or of the whole chapter, that begins with the link's words.
    void scrollTo(const QString& section, const QString& words)
    {
        QTextBlock place;
        bool isInside = section.isEmpty();
        for (QTextBlock block = document()->begin(); block.isValid(); block = block.next()) {
            const int level = block.blockFormat().headingLevel();
            const QString name = placeName(block.text());
            if (level > 0 && !section.isEmpty()) {
                if (isInside)
                    break;
                isInside = name == section;
                if (isInside)
                    place = block;
            } else if (isInside && level != 1 && !words.isEmpty() && name.startsWith(words)) {
                place = block;
                break;
            }
        }
        if (place.isValid())
            verticalScrollBar()->setValue(
                int(document()->documentLayout()->blockBoundingRect(place).top()));
    }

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

class GuideWindow : public QWidget {
public:
    explicit GuideWindow(QWidget* frame) : QWidget(frame, Qt::Window)
    {
        setAttribute(Qt::WA_DeleteOnClose);
        setWindowTitle("Aide de Ravo");
        resize(windowSize);
        words_->setPlaceholderText("Chercher un mot : acompte, panier, nuit…");
        words_->setClearButtonEnabled(true);
        auto* rows = new QVBoxLayout(this);
        rows->addWidget(words_);
        rows->addWidget(page_);
        connect(words_, &QLineEdit::returnPressed, this, [this] { page_->find(words_->text()); });
        new QShortcut(QKeySequence::Find, words_, [this] {
            words_->setFocus();
            words_->selectAll();
        });
        new QShortcut(QKeySequence::Back, this, page_, &QTextBrowser::backward);
        new QShortcut(Qt::Key_Escape, this, this, &QWidget::close);
    }

    void show(const QString& chapter)
    {
        QWidget::show();
        page_->show(chapter);
        words_->setFocus();
        raise();
        activateWindow();
    }

protected:
    // The field that has the focus leaves these keys to the page.
    void keyPressEvent(QKeyEvent* event) override
    {
        static const std::map<int, QAbstractSlider::SliderAction> moves{
            {Qt::Key_Up, QAbstractSlider::SliderSingleStepSub},
            {Qt::Key_Down, QAbstractSlider::SliderSingleStepAdd},
            {Qt::Key_PageUp, QAbstractSlider::SliderPageStepSub},
            {Qt::Key_PageDown, QAbstractSlider::SliderPageStepAdd}};
        if (const auto move = moves.find(event->key()); move != moves.end())
            page_->verticalScrollBar()->triggerAction(move->second);
        else
            QWidget::keyPressEvent(event);
    }

private:
    QLineEdit* words_ = new QLineEdit(this);
    GuidePage* page_ = new GuidePage(this);
};

} // namespace

QString guideFile()
{
    return QFileInfo(programFolder() + "../share/doc/ravo/guide.md").absoluteFilePath();
}

void showGuide()
{
    showGuide(chapterInSight());
}

void showGuide(const QString& chapter)
{
    static QPointer<GuideWindow> window;
    // A modal screen lets the user read only what is its own.
    QWidget* modal = QApplication::activeModalWidget();
    QWidget* owner = modal ? modal : TMDIWindow::instance();
    if (window && window->parentWidget() != owner)
        delete window;
    if (!window)
        window = new GuideWindow(owner);
    window->show(chapter);
}

void listenForHelpKey()
{
    static HelpKey key;
    qApp->installEventFilter(&key);
}

} // namespace ravo

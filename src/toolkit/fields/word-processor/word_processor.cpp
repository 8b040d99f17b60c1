#include "toolkit/fields/word-processor/word_processor.h"

#include "core/platform/code_pages.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "toolkit/fields/displays/rtf_reader.h"
#include "toolkit/fields/word-processor/ruler.h"
#include "toolkit/windows/icons.h"
#include "toolkit/windows/screen_window.h"

#include <QAction>
#include <QColorDialog>
#include <QComboBox>
#include <QFile>
#include <QFontComboBox>
#include <QFontDialog>
#include <QKeyEvent>
#include <QLabel>
#include <QRegularExpression>
#include <QScrollBar>
#include <QTextBlock>
#include <QTimer>
#include <QToolBar>
#include <QVBoxLayout>

namespace ravo {

namespace {

namespace commande = commande_lettre;

template <QTextCharFormat::VerticalAlignment Position>
void setPosition(QTextCharFormat& format, bool on)
{
    format.setVerticalAlignment(on ? Position : QTextCharFormat::AlignNormal);
}

template <QTextCharFormat::VerticalAlignment Position>
bool hasPosition(const QTextCharFormat& format)
{
    return format.verticalAlignment() == Position;
}

QTextCursor nextMatch(const QTextDocument& letter, const TexteCherche& wanted,
                      const QTextCursor& from)
{
    QTextDocument::FindFlags flags;
    flags.setFlag(QTextDocument::FindCaseSensitively, wanted.casse);
    flags.setFlag(QTextDocument::FindWholeWords, wanted.motEntier);
    return letter.find(wanted.texte, from, flags);
}

// Nothing when the user gives up, or after a message.
std::optional<QByteArray> chooseFichier(QStringView title, QStringView filter)
{
    constexpr qint64 Largest = 64 << 20;
    const auto name =
        interaction().chooseFile({FileRequest::Open, programText(title), {}, programText(filter)});
    if (!name)
        return std::nullopt;
    QFile file(*name);
    if (file.open(QIODevice::ReadOnly))
        return file.read(Largest);
    MAIN_AfficheBoite(Boite::Information, programText(u"TTXILL"), *name);
    return std::nullopt;
}

} // namespace

struct TTraitementTexte::Tool {
    QString icon;
    QStringView text; // its key among the program's texts
    QKeySequence key{};
};

TTraitementTexte::TTraitementTexte(TMyMDIChild& ecran, const ScreenItem& item)
    : TEditChamps(ecran, item), texte_(new TexteDeLettre),
      regle_(new RegleDeLettre(texte_->largeurDuTexte())), barre_(new QToolBar), etat_(new QLabel),
      repos_(new QTimer(this))
{
    auto* whole = new QWidget;
    auto* column = new QVBoxLayout(whole);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(2);
    for (QWidget* part : {static_cast<QWidget*>(barre_), static_cast<QWidget*>(regle_),
                          static_cast<QWidget*>(texte_), static_cast<QWidget*>(etat_)})
        column->addWidget(part);
    column->setStretchFactor(texte_, 1);
    whole->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    whole->setMinimumSize(760, 380);
    setEditor(whole);
    whole->setFocusProxy(texte_);

    buildBar();
    regle_->formatChange = [this](const QTextBlockFormat& changes) { changeParagraphs(changes); };
    regle_->doubleClic = [this] { changeParagraphe(); };
    texte_->imageOuverte = [this] { changeImage(); };
    repos_->setSingleShot(true);
    repos_->setInterval(200);
    connect(repos_, &QTimer::timeout, this, [this] { showStatus(); });
    connect(texte_, &QTextEdit::cursorPositionChanged, this, [this] { follow(); });
    connect(texte_, &QTextEdit::currentCharFormatChanged, this, [this] { follow(); });
    connect(texte_, &QTextEdit::textChanged, repos_, qOverload<>(&QTimer::start));
    connect(texte_->horizontalScrollBar(), &QScrollBar::valueChanged, this, [this] { follow(); });
    follow();
    showStatus();
}

void TTraitementTexte::display(std::unique_ptr<QTextDocument> lettre)
{
    texte_->display(std::move(lettre));
    follow();
    showStatus();
}

bool TTraitementTexte::usesKey(const QKeyEvent& event) const
{
    const int key = event.key();
    const bool functionKey = key >= Qt::Key_F1 && key <= Qt::Key_F35;
    const bool letter = key >= Qt::Key_A && key <= Qt::Key_Z;
    const bool newLine = key == Qt::Key_Return || key == Qt::Key_Enter;
    const bool control = event.modifiers() & Qt::ControlModifier;
    // The menus come first: F8, Ctrl+S, Ctrl+Return...
    return key != Qt::Key_Escape && !functionKey && !(control && (letter || newLine));
}

void TTraitementTexte::setEditable(bool editable)
{
    texte_->setReadOnly(!editable);
    barre_->setEnabled(editable);
    regle_->setEnabled(editable);
}

// --- Tools

void TTraitementTexte::buildBar()
{
    barre_->setIconSize({18, 18});
    addFonts();
    barre_->addSeparator();
    addCharacterTools();
    barre_->addSeparator();
    addAlignments();
}

void TTraitementTexte::addFonts()
{
    auto* fonts = new QFontComboBox;
    fonts->setMaximumWidth(190);
    barre_->addWidget(fonts);
    connect(fonts, &QFontComboBox::textActivated, this, [this](const QString& family) {
        QTextCharFormat changes;
        changes.setFontFamilies({family});
        changeText(changes);
    });
    auto* sizes = new QComboBox;
    sizes->setEditable(true);
    for (const int points : {8, 9, 10, 11, 12, 14, 16, 18, 20, 24, 28, 36, 48})
        sizes->addItem(QString::number(points));
    barre_->addWidget(sizes);
    connect(sizes, &QComboBox::textActivated, this, [this](const QString& typed) {
        bool number = false;
        const double points = QString(typed).replace(u',', u'.').toDouble(&number);
        if (!number)
            return follow();
        QTextCharFormat changes;
        changes.setFontPointSize(std::clamp(points, 4., 96.));
        changeText(changes);
    });
    suivis_.push_back([this, fonts, sizes] {
        const QFont font = texte_->currentCharFormat().font().resolve(lettre().defaultFont());
        fonts->setCurrentFont(font);
        sizes->setEditText(QString::number(font.pointSizeF()));
    });
}

void TTraitementTexte::addTool(const Tool& tool, const std::function<void(bool)>& run,
                               const std::function<bool()>& shown)
{
    QAction* action = barre_->addAction(icon(tool.icon), programText(tool.text));
    if (!tool.key.isEmpty()) {
        action->setShortcut(tool.key);
        action->setShortcutContext(Qt::WidgetWithChildrenShortcut);
        action->setToolTip(action->text() + " (" + tool.key.toString(QKeySequence::NativeText) +
                           ')');
        addAction(action);
    }
    action->setCheckable(bool(shown));
    connect(action, &QAction::triggered, this, [this, run](bool on) {
        run(on);
        texte_->setFocus();
    });
    if (shown)
        suivis_.push_back([action, shown] { action->setChecked(shown()); });
}

void TTraitementTexte::addCharacterTools()
{
    using Format = QTextCharFormat;
    const std::tuple<Tool, void (*)(Format&, bool), bool (*)(const Format&)> switches[]{
        {{"format-text-bold", u"TTXGRA", Qt::CTRL | Qt::Key_G},
         [](Format& f, bool on) { f.setFontWeight(on ? QFont::Bold : QFont::Normal); },
         [](const Format& f) { return f.fontWeight() > QFont::Medium; }},
        {{"format-text-italic", u"TTXITA", Qt::CTRL | Qt::Key_I},
         [](Format& f, bool on) { f.setFontItalic(on); },
         [](const Format& f) { return f.fontItalic(); }},
        {{"format-text-underline", u"TTXSOU", Qt::CTRL | Qt::Key_U},
         [](Format& f, bool on) { f.setFontUnderline(on); },
         [](const Format& f) { return f.fontUnderline(); }},
        {{"format-text-superscript", u"TTXEXP"},
         setPosition<Format::AlignSuperScript>,
         hasPosition<Format::AlignSuperScript>},
        {{"format-text-subscript", u"TTXIND"},
         setPosition<Format::AlignSubScript>,
         hasPosition<Format::AlignSubScript>}};
    for (const auto& [tool, set, isSet] : switches) {
        addTool(
            tool,
            [this, set = set](bool on) {
                Format changes;
                set(changes, on);
                changeText(changes);
            },
            [this, isSet = isSet] { return isSet(texte_->currentCharFormat()); });
    }
    addTool({"format-text-color", u"TTXCOU"}, [this](bool) {
        const QColor former = texte_->textColor();
        const QColor chosen = QColorDialog::getColor(former, texte_);
        Format changes;
        changes.setForeground(chosen);
        if (chosen.isValid())
            changeText(changes);
    });
}

void TTraitementTexte::addAlignments()
{
    const std::tuple<Tool, Qt::Alignment> alignments[]{
        {{"format-justify-left", u"TTXALG"}, Qt::AlignLeft},
        {{"format-justify-center", u"TTXALC"}, Qt::AlignHCenter},
        {{"format-justify-right", u"TTXALD"}, Qt::AlignRight},
        {{"format-justify-fill", u"TTXALJ"}, Qt::AlignJustify}};
    for (const auto& [tool, alignment] : alignments) {
        addTool(
            tool,
            [this, alignment = alignment](bool) {
                QTextBlockFormat changes;
                changes.setAlignment(alignment);
                changeParagraphs(changes);
            },
            [this, alignment = alignment] { return bool(texte_->alignment() & alignment); });
    }
}

void TTraitementTexte::follow()
{
    for (const auto& each : suivis_)
        each();
    const int origin = texte_->viewport()->mapTo(texte_->parentWidget(), QPoint()).x() -
                       regle_->x() - texte_->horizontalScrollBar()->value();
    regle_->display(texte_->textCursor().blockFormat(), origin);
    repos_->start();
}

void TTraitementTexte::showStatus()
{
    const std::vector<PageDeLettre> pages = pagesDeLettre(lettre(), HauteurLettre);
    const QTextCursor caret = texte_->textCursor();
    const int paragraph = caret.blockNumber() + 1;
    const QTextLine current = caret.block().layout()->lineForTextPosition(caret.positionInBlock());
    const int line = current.isValid() ? current.lineNumber() : 0;
    const auto page = std::ranges::find_if(pages, [&](const PageDeLettre& each) {
        return paragraph < each.dernier || (paragraph == each.dernier &&
                                            (each.derniereLigne == 0 || line < each.derniereLigne));
    });
    int lines = line + 1;
    for (QTextBlock block = lettre().begin(); block != caret.block(); block = block.next())
        lines += std::max(block.layout()->lineCount(), 1);
    const int column = caret.positionInBlock() - (current.isValid() ? current.textStart() : 0) + 1;
    etat_->setText(programText(u"TTXETA")
                       .arg(lines)
                       .arg(column)
                       .arg(std::min<std::ptrdiff_t>(page - pages.begin() + 1, std::ssize(pages)))
                       .arg(pages.size()));
}

void TTraitementTexte::changeText(const QTextCharFormat& changes)
{
    texte_->mergeCurrentCharFormat(changes);
    texte_->setFocus();
    follow();
}

void TTraitementTexte::changeParagraphs(const QTextBlockFormat& changes)
{
    texte_->textCursor().mergeBlockFormat(changes);
    follow();
}

// --- Commands

std::vector<int> TTraitementTexte::commandes()
{
    using namespace commande_lettre;
    return {Couper,           Copier,     Coller,       SautDePage, Marques, Police,
            ToutSelectionner, SansFormat, Image,        Paragraphe, Ajouter, Refrappe,
            Chercher,         Remplacer,  Informations, Suivant,    Annuler};
}

std::optional<bool> TTraitementTexte::cochee(int numero) const
{
    if (numero == commande::Refrappe)
        return texte_->overwriteMode();
    if (numero == commande::Marques)
        return bool(lettre().defaultTextOption().flags() & QTextOption::ShowTabsAndSpaces);
    return std::nullopt;
}

void TTraitementTexte::Commande(int numero)
{
    switch (numero) {
    case commande::Couper:
        return texte_->cut();
    case commande::Copier:
        return texte_->copy();
    case commande::Coller:
        return texte_->paste();
    case commande::Annuler:
        return texte_->undo();
    case commande::ToutSelectionner:
        return texte_->selectAll();
    case commande::Refrappe:
        return texte_->setOverwriteMode(!texte_->overwriteMode());
    case commande::Police:
        return choosePolice();
    case commande::Paragraphe:
        return changeParagraphe();
    case commande::Informations:
        return showInformations();
    case commande::Image:
        return changeImage();
    case commande::Ajouter:
        return addFichier();
    case commande::Remplacer:
        return replace();
    case commande::Suivant:
        if (!cherche_.texte.isEmpty()) {
            findNext();
            return;
        }
        [[fallthrough]];
    case commande::Chercher:
        proposeSelection();
        if (enterRecherche(cherche_))
            findNext();
        return;
    case commande::SautDePage: {
        QTextCursor caret = texte_->textCursor();
        QTextBlockFormat format = caret.blockFormat();
        const bool atStart = caret.atBlockStart() && caret.blockNumber() > 0;
        const bool broken = format.pageBreakPolicy() & QTextFormat::PageBreak_AlwaysBefore;
        format.setPageBreakPolicy(atStart && broken ? QTextFormat::PageBreak_Auto
                                                    : QTextFormat::PageBreak_AlwaysBefore);
        if (atStart)
            caret.setBlockFormat(format);
        else
            caret.insertBlock(format);
        texte_->viewport()->update();
        return;
    }
    case commande::Marques: {
        QTextOption option = lettre().defaultTextOption();
        option.setFlags(option.flags() ^ (QTextOption::ShowTabsAndSpaces |
                                          QTextOption::ShowLineAndParagraphSeparators));
        return lettre().setDefaultTextOption(option);
    }
    case commande::SansFormat: {
        QTextCursor caret = texte_->textCursor();
        caret.beginEditBlock();
        const QTextBlock last = lettre().findBlock(caret.selectionEnd());
        for (QTextBlock block = lettre().findBlock(caret.selectionStart());; block = block.next()) {
            QTextCursor(block).setBlockFormat({});
            if (block == last)
                break;
        }
        caret.endEditBlock();
        return follow();
    }
    default:
        return;
    }
}

// Only what he changes in the dialog: the rest may differ from one word to the next.
void TTraitementTexte::choosePolice()
{
    const auto formatOf = [](const QFont& font) {
        QTextCharFormat format;
        format.setFontFamilies({font.family()});
        format.setFontPointSize(font.pointSizeF());
        format.setFontWeight(font.weight());
        format.setFontItalic(font.italic());
        format.setFontUnderline(font.underline());
        format.setFontStrikeOut(font.strikeOut());
        return format;
    };
    QFontDialog dialog(texte_->currentCharFormat().font().resolve(lettre().defaultFont()), texte_);
    const QTextCharFormat shown = formatOf(dialog.currentFont());
    if (dialog.exec() != QDialog::Accepted)
        return;
    QTextCharFormat changes = formatOf(dialog.selectedFont());
    for (const auto& [property, value] : shown.properties().asKeyValueRange()) {
        if (changes.property(property) == value)
            changes.clearProperty(property);
    }
    changeText(changes);
}

void TTraitementTexte::changeParagraphe()
{
    QTextBlockFormat format = texte_->textCursor().blockFormat();
    if (enterParagraphe(format))
        changeParagraphs(format);
}

void TTraitementTexte::showInformations()
{
    static const QRegularExpression word("\\S+");
    const QString text = lettre().toPlainText();
    int words = 0;
    for (auto match = word.globalMatch(text); match.hasNext(); match.next())
        ++words;
    const auto line = [](QStringView key, auto number) { return programText(key).arg(number); };
    MAIN_AfficheBoite(Boite::Information,
                      line(u"TTXINP", pagesDeLettre(lettre(), HauteurLettre).size()),
                      line(u"TTXINM", words), line(u"TTXINC", champsDeLaLettre(lettre()).size()));
}

void TTraitementTexte::changeImage()
{
    if (const QTextCursor picture = texte_->imageAuCurseur(); !picture.isNull()) {
        PlaceImage place = *placeDeLImage(lettre(), picture.charFormat());
        double width = picture.charFormat().toImageFormat().width();
        if (enterImage(place, width))
            moveImage(picture, place, width);
        return;
    }
    const std::optional<QByteArray> file = chooseFichier(u"TTXIMA", u"TTXFIM");
    if (file && !insereImage(texte_->textCursor(), *file, PlaceImage::DansLaLigne))
        MAIN_AfficheBoite(Boite::Information, programText(u"TTXILL"));
}

void TTraitementTexte::addFichier()
{
    const std::optional<QByteArray> file = chooseFichier(u"TTXAJO", u"TTXFIL");
    if (!file)
        return;
    if (file->contains('\0')) { // a workbook, a picture...
        MAIN_AfficheBoite(Boite::Information, programText(u"TTXILL"));
        return;
    }
    std::unique_ptr<QTextDocument> added = readLettre(*file);
    if (!added) {
        added = nouvelleLettre();
        if (isRtf(*file))
            readRtf(*file, *added);
        else
            added->setPlainText(QByteArrayView(*file).isValidUtf8() ? QString::fromUtf8(*file)
                                                                    : fromCp1252(*file));
    }
    texte_->insertLettre(*added);
}

// --- Search

// What is selected is usually what one looks for.
void TTraitementTexte::proposeSelection()
{
    const QString selected = texte_->textCursor().selectedText();
    if (!selected.isEmpty() && !selected.contains(QChar::ParagraphSeparator))
        cherche_.texte = selected;
}

bool TTraitementTexte::findNext()
{
    QTextCursor found = nextMatch(lettre(), cherche_, texte_->textCursor());
    if (found.isNull())
        found = nextMatch(lettre(), cherche_, QTextCursor(&lettre()));
    if (found.isNull()) {
        MAIN_AfficheBoite(Boite::Information, programText(u"TTXNTR"), cherche_.texte);
        return false;
    }
    texte_->setTextCursor(found);
    return true;
}

// One by one, from the caret to the end.
void TTraitementTexte::replace()
{
    proposeSelection();
    const Remplacement wanted = enterRemplacement(cherche_);
    if (wanted == Remplacement::Tout)
        return remplaceTout();
    if (wanted == Remplacement::Aucun || !findNext())
        return;
    for (QTextCursor found = texte_->textCursor(); !found.isNull();
         found = nextMatch(lettre(), cherche_, found)) {
        texte_->setTextCursor(found);
        const int answer = askWhetherToReplace();
        if (answer == toutRemplacer)
            return remplaceTout();
        if (answer == Reponse::Oui)
            found.insertText(cherche_.remplacement);
        else if (answer != Reponse::Non)
            return;
    }
}

// Each search goes on after the text just written, which may hold the one that is looked for.
void TTraitementTexte::remplaceTout()
{
    int count = 0;
    QTextCursor edit(&lettre());
    edit.beginEditBlock();
    for (QTextCursor found = nextMatch(lettre(), cherche_, edit); !found.isNull();
         found = nextMatch(lettre(), cherche_, found)) {
        found.insertText(cherche_.remplacement);
        ++count;
    }
    edit.endEditBlock();
    MAIN_AfficheBoite(Boite::Information,
                      count == 0 ? programText(u"TTXNTR") : programText(u"TTXNBR").arg(count));
}

} // namespace ravo

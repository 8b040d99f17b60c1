#include "toolkit/fields/word-processor/letter_document.h"

#include "toolkit/fields/displays/picture.h"

#include <QAbstractTextDocumentLayout>
#include <QCryptographicHash>
#include <QFontMetricsF>
#include <QGuiApplication>
#include <QImage>
#include <QPainter>
#include <QScreen>
#include <QTextBlock>
#include <QTextDocumentFragment>
#include <QTextFrame>
#include <QTextObjectInterface>
#include <QXmlStreamReader>
#include <QXmlStreamWriter>

namespace ravo {

namespace {

constexpr int MarkObject = QTextFormat::UserObject + 1;
enum MarkProperty { Number = QTextFormat::UserProperty + 1, Label, Source, Anchor };

constexpr int DocumentDpi = 96;
constexpr qsizetype LargestPicture = 8 << 20;
constexpr int LargestLength = 20 * 1440;

// The resolution that every letter is laid out for, whatever the screen or the printer.
QImage* referenceDevice()
{
    static QImage device = [] {
        QImage image(1, 1, QImage::Format_Mono);
        image.setDotsPerMeterX(qRound(DocumentDpi / 0.0254));
        image.setDotsPerMeterY(image.dotsPerMeterX());
        return image;
    }();
    return &device;
}

// How a mark looks while the letter is written: its label in a grey box.
class MarkPainter : public QObject, public QTextObjectInterface {
public:
    using QObject::QObject;

    void* qt_metacast(const char* name) override
    {
        return std::strcmp(name, qobject_interface_iid<QTextObjectInterface*>()) == 0
                   ? static_cast<QTextObjectInterface*>(this)
                   : QObject::qt_metacast(name);
    }

    QSizeF intrinsicSize(QTextDocument* letter, int, const QTextFormat& format) override
    {
        const QFontMetricsF metrics(fontOf(*letter, format));
        return {metrics.horizontalAdvance(labelOf(format)) + 2 * Padding, metrics.ascent()};
    }

    void drawObject(QPainter* painter, const QRectF& box, QTextDocument* letter, int,
                    const QTextFormat& format) override
    {
        const QTextCharFormat text = format.toCharFormat();
        const QFont font = fontOf(*letter, format);
        const QFontMetricsF metrics(font);
        painter->save();
        painter->setFont(font);
        painter->setPen(Qt::NoPen);
        painter->setBrush(QColor(0xE3, 0xEA, 0xF2));
        painter->drawRoundedRect(box.adjusted(0.5, 0, -0.5, metrics.descent()), 2, 2);
        painter->setPen(text.hasProperty(QTextFormat::ForegroundBrush) ? text.foreground().color()
                                                                       : QColor(0x1F, 0x3A, 0x5F));
        painter->drawText(QPointF(box.left() + Padding, box.bottom()), labelOf(format));
        painter->restore();
    }

private:
    static constexpr double Padding = 3;
    // Of the same size whatever it is drawn on, as the text around it.
    static QFont fontOf(const QTextDocument& letter, const QTextFormat& format)
    {
        constexpr double PointsPerInch = 72;
        QFont font = format.toCharFormat().font().resolve(letter.defaultFont());
        font.setPixelSize(qRound(font.pointSizeF() * DocumentDpi / PointsPerInch));
        return font;
    }
    static QString labelOf(const QTextFormat& format) { return format.stringProperty(Label); }
};

void registerMarks(QTextDocument& letter)
{
    QAbstractTextDocumentLayout* layout = letter.documentLayout();
    layout->registerHandler(MarkObject, new MarkPainter(layout));
}

template <typename Visit> // (position, format) of each character that stands for an object
void visitObjects(const QTextDocument& letter, Visit visit)
{
    for (QTextBlock block = letter.begin(); block.isValid(); block = block.next()) {
        for (auto part = block.begin(); !part.atEnd(); ++part) {
            const QTextFragment fragment = part.fragment();
            if (!fragment.text().startsWith(QChar::ObjectReplacementCharacter))
                continue;
            for (int rank = 0; rank < fragment.length(); ++rank)
                visit(fragment.position() + rank, fragment.charFormat());
        }
    }
}

// --- The file

struct TextAttribute {
    const char* name;
    int property;
};
constexpr TextAttribute switches[]{
    {"italique", QTextFormat::FontItalic},
    {"souligne", QTextFormat::TextUnderlineStyle},
    {"barre", QTextFormat::FontStrikeOut},
};
constexpr TextAttribute lengths[]{{"gauche", QTextFormat::BlockLeftMargin},
                                  {"droite", QTextFormat::BlockRightMargin},
                                  {"premiere", QTextFormat::TextIndent},
                                  {"avant", QTextFormat::BlockTopMargin},
                                  {"apres", QTextFormat::BlockBottomMargin}};
const std::pair<const char*, Qt::Alignment> alignments[]{
    {"centre", Qt::AlignHCenter}, {"droite", Qt::AlignRight}, {"justifie", Qt::AlignJustify}};
constexpr std::pair<char, QTextOption::TabType> tabKinds[]{
    {'d', QTextOption::RightTab}, {'c', QTextOption::CenterTab}, {'v', QTextOption::DelimiterTab}};
constexpr const char* places[]{"", "gauche", "droite"};

QString twips(double pixels)
{
    return QString::number(qRound(pixels * TwipsParPoint));
}

void writeTextFormat(QXmlStreamWriter& xml, const QTextCharFormat& format)
{
    if (const QStringList families = format.fontFamilies().toStringList(); !families.isEmpty())
        xml.writeAttribute("police", families.front());
    if (format.fontPointSize() > 0)
        xml.writeAttribute("taille", QString::number(format.fontPointSize()));
    if (format.fontWeight() > QFont::Medium)
        xml.writeAttribute("gras", "1");
    for (const auto& [name, property] : switches) {
        if (format.property(property).toInt() != 0)
            xml.writeAttribute(name, "1");
    }
    if (format.hasProperty(QTextFormat::ForegroundBrush))
        xml.writeAttribute("couleur", format.foreground().color().name());
    if (format.hasProperty(QTextFormat::BackgroundBrush))
        xml.writeAttribute("fond", format.background().color().name());
    if (format.verticalAlignment() == QTextCharFormat::AlignSuperScript)
        xml.writeAttribute("position", "exposant");
    else if (format.verticalAlignment() == QTextCharFormat::AlignSubScript)
        xml.writeAttribute("position", "indice");
}

QTextCharFormat readTextFormat(const QXmlStreamAttributes& attributes)
{
    QTextCharFormat format;
    if (attributes.hasAttribute("police"))
        format.setFontFamilies({attributes.value("police").toString()});
    if (const double size = attributes.value("taille").toDouble(); size >= 1 && size <= 400)
        format.setFontPointSize(size);
    if (attributes.value("gras") == u"1")
        format.setFontWeight(QFont::Bold);
    for (const auto& [name, property] : switches) {
        if (attributes.value(QLatin1String(name)) != u"1")
            continue;
        if (property == QTextFormat::TextUnderlineStyle)
            format.setFontUnderline(true);
        else
            format.setProperty(property, true);
    }
    const auto colour = [&](const char* name) {
        return QColor::fromString(attributes.value(QLatin1String(name)));
    };
    if (colour("couleur").isValid())
        format.setForeground(colour("couleur"));
    if (colour("fond").isValid())
        format.setBackground(colour("fond"));
    if (const auto position = attributes.value("position"); position == u"exposant")
        format.setVerticalAlignment(QTextCharFormat::AlignSuperScript);
    else if (position == u"indice")
        format.setVerticalAlignment(QTextCharFormat::AlignSubScript);
    return format;
}

void writeParagraphFormat(QXmlStreamWriter& xml, const QTextBlockFormat& format)
{
    for (const auto& [name, alignment] : alignments) {
        if (format.alignment() & alignment)
            xml.writeAttribute("alignement", name);
    }
    for (const auto& [name, property] : lengths) {
        if (const double length = format.doubleProperty(property); length != 0)
            xml.writeAttribute(name, twips(length));
    }
    if (format.lineHeightType() == QTextBlockFormat::ProportionalHeight)
        xml.writeAttribute("interligne", QString::number(qRound(format.lineHeight())));
    if (format.pageBreakPolicy() & QTextFormat::PageBreak_AlwaysBefore)
        xml.writeAttribute("saut", "1");
    QStringList tabs;
    for (const QTextOption::Tab& tab : format.tabPositions()) {
        QString kind;
        for (const auto& [letter, type] : tabKinds) {
            if (tab.type == type)
                kind = QLatin1Char(letter);
        }
        tabs << twips(tab.position) + kind;
    }
    if (!tabs.isEmpty())
        xml.writeAttribute("tabulations", tabs.join(u';'));
}

double pixels(QStringView text)
{
    return double(std::clamp(text.toInt(), -LargestLength, LargestLength)) / TwipsParPoint;
}

QTextBlockFormat readParagraphFormat(const QXmlStreamAttributes& attributes)
{
    QTextBlockFormat format;
    for (const auto& [name, alignment] : alignments) {
        if (attributes.value("alignement") == QLatin1String(name))
            format.setAlignment(alignment);
    }
    for (const auto& [name, property] : lengths) {
        if (const auto value = attributes.value(QLatin1String(name)); !value.isEmpty())
            format.setProperty(property, pixels(value));
    }
    if (const int height = attributes.value("interligne").toInt(); height >= 50 && height <= 500)
        format.setLineHeight(height, QTextBlockFormat::ProportionalHeight);
    if (attributes.value("saut") == u"1")
        format.setPageBreakPolicy(QTextFormat::PageBreak_AlwaysBefore);
    QList<QTextOption::Tab> tabs;
    for (QString text :
         attributes.value("tabulations").toString().split(u';', Qt::SkipEmptyParts)) {
        QTextOption::Tab tab;
        for (const auto& [letter, type] : tabKinds) {
            if (text.endsWith(QLatin1Char(letter))) {
                tab.type = type;
                text.chop(1);
            }
        }
        tab.delimiter = tab.type == QTextOption::DelimiterTab ? u',' : QChar();
        tab.position = pixels(text);
        tabs << tab;
    }
    if (!tabs.isEmpty())
        format.setTabPositions(tabs);
    return format;
}

class Writer {
public:
    Writer(const QTextDocument& letter, const std::map<int, int>& numbers)
        : letter_(letter), numbers_(numbers)
    {
    }

    QByteArray write()
    {
        xml_.writeStartDocument();
        xml_.writeStartElement("lettre");
        xml_.writeAttribute("version", "1");
        for (QTextBlock block = letter_.begin(); block.isValid(); block = block.next()) {
            xml_.writeCharacters("\n");
            xml_.writeStartElement("p");
            writeParagraphFormat(xml_, block.blockFormat());
            writeTextFormat(xml_, block.charFormat());
            for (auto part = block.begin(); !part.atEnd(); ++part)
                writeFragment(part.fragment());
            xml_.writeEndElement();
        }
        xml_.writeCharacters("\n");
        xml_.writeEndDocument();
        return bytes_;
    }

private:
    void writeFragment(const QTextFragment& fragment)
    {
        const QTextCharFormat format = fragment.charFormat();
        QString text = fragment.text();
        if (text.startsWith(QChar::ObjectReplacementCharacter)) {
            for (qsizetype rank = 0; rank < text.size(); ++rank)
                writeObject(format);
            return;
        }
        text.removeIf([](QChar each) { return each < u' ' && each != u'\t'; });
        xml_.writeStartElement("t");
        writeTextFormat(xml_, format);
        xml_.writeCharacters(text);
        xml_.writeEndElement();
    }

    void writeObject(const QTextCharFormat& format)
    {
        if (const std::optional<MarqueChamp> mark = markOf(format)) {
            const auto number = numbers_.find(mark->numero);
            xml_.writeStartElement("champ");
            xml_.writeAttribute(
                "n", QString::number(number == numbers_.end() ? mark->numero : number->second));
            xml_.writeAttribute("repere", QString::number(mark->repere));
            xml_.writeAttribute("libelle", mark->libelle);
            xml_.writeAttribute("source", mark->source);
            writeTextFormat(xml_, format);
            xml_.writeEndElement();
        } else if (const auto place = placeDeLImage(letter_, format)) {
            const QTextImageFormat picture = format.toImageFormat();
            xml_.writeStartElement("image");
            xml_.writeAttribute("largeur", twips(picture.width()));
            xml_.writeAttribute("hauteur", twips(picture.height()));
            xml_.writeAttribute("place", places[int(*place)]);
            xml_.writeCharacters(
                QString::fromLatin1(letter_.resource(QTextDocument::ImageResource, picture.name())
                                        .toByteArray()
                                        .toBase64()));
            xml_.writeEndElement();
        }
    }

    const QTextDocument& letter_;
    const std::map<int, int>& numbers_;
    QByteArray bytes_;
    QXmlStreamWriter xml_{&bytes_};
};

void insertPicture(QTextCursor cursor, const QByteArray& file, QSizeF size, PlaceImage place)
{
    const QString name =
        "image:" +
        QString::fromLatin1(QCryptographicHash::hash(file, QCryptographicHash::Sha1).toHex());
    cursor.document()->addResource(QTextDocument::ImageResource, name, file);
    // No line is wider than the column, nor higher than a page.
    const QSizeF most = QSizeF(LargeurLettre, HauteurLettre) / TwipsParPoint;
    if (size.width() > most.width() || size.height() > most.height())
        size.scale(most, Qt::KeepAspectRatio);
    QTextImageFormat picture;
    picture.setName(name);
    picture.setWidth(size.width());
    picture.setHeight(size.height());
    if (place == PlaceImage::DansLaLigne)
        cursor.insertImage(picture);
    else
        cursor.insertImage(picture, place == PlaceImage::AGauche ? QTextFrameFormat::FloatLeft
                                                                 : QTextFrameFormat::FloatRight);
}

// False where the file is no longer that of a letter.
bool readParagraph(QXmlStreamReader& xml, QTextCursor& cursor)
{
    while (xml.readNextStartElement()) {
        const QXmlStreamAttributes attributes = xml.attributes();
        const QTextCharFormat format = readTextFormat(attributes);
        if (xml.name() == u"t") {
            cursor.insertText(xml.readElementText().remove(u'\n').remove(u'\r'), format);
        } else if (xml.name() == u"champ") {
            const MarqueChamp mark{
                attributes.value("n").toInt(), attributes.value("libelle").toString(),
                attributes.value("source").toString(), attributes.value("repere").toInt()};
            if (mark.numero <= 0)
                return false;
            cursor.insertText(QString(QChar::ObjectReplacementCharacter),
                              formatDeMarque(mark, format));
            xml.skipCurrentElement();
        } else if (xml.name() == u"image") {
            const auto place = std::ranges::find_if(places, [&](const char* name) {
                return attributes.value("place") == QLatin1String(name);
            });
            const QSizeF size(pixels(attributes.value("largeur")),
                              pixels(attributes.value("hauteur")));
            const QByteArray file = QByteArray::fromBase64(xml.readElementText().toLatin1());
            if (place == std::end(places) || size.isEmpty() || file.size() > LargestPicture)
                return false;
            insertPicture(cursor, file, size, PlaceImage(place - std::begin(places)));
        } else {
            return false;
        }
    }
    return !xml.hasError();
}

} // namespace

std::optional<MarqueChamp> markOf(const QTextCharFormat& format)
{
    if (format.objectType() != MarkObject)
        return std::nullopt;
    return MarqueChamp{format.intProperty(Number), format.stringProperty(Label),
                       format.stringProperty(Source), format.intProperty(Anchor)};
}

QTextCharFormat formatDeMarque(const MarqueChamp& marque, const QTextCharFormat& format)
{
    QTextCharFormat mark = format;
    mark.setObjectType(MarkObject);
    mark.setProperty(Number, marque.numero);
    mark.setProperty(Label, marque.libelle);
    mark.setProperty(Source, marque.source);
    mark.setProperty(Anchor, marque.repere != 0 ? marque.repere : marque.numero);
    return mark;
}

void visiteMarques(QTextDocument& lettre,
                   const std::function<void(QTextCursor&, const MarqueChamp&)>& visit)
{
    std::vector<std::pair<QTextCursor, MarqueChamp>> marks;
    visitObjects(lettre, [&](int position, const QTextCharFormat& format) {
        if (const std::optional<MarqueChamp> mark = markOf(format)) {
            QTextCursor selection(&lettre);
            selection.setPosition(position);
            selection.setPosition(position + 1, QTextCursor::KeepAnchor);
            marks.emplace_back(selection, *mark);
        }
    });
    for (auto& [selection, mark] : marks)
        visit(selection, mark);
}

std::vector<int> champsDeLaLettre(const QTextDocument& lettre)
{
    std::vector<int> numbers;
    visitObjects(lettre, [&](int, const QTextCharFormat& format) {
        const std::optional<MarqueChamp> mark = markOf(format);
        if (mark && std::ranges::find(numbers, mark->numero) == numbers.end())
            numbers.push_back(mark->numero);
    });
    return numbers;
}

std::unique_ptr<QTextDocument> nouvelleLettre()
{
    constexpr double UsualPoints = 11;
    auto letter = std::make_unique<QTextDocument>();
    QFont font("Liberation Sans");
    font.setPointSizeF(UsualPoints);
    letter->setDefaultFont(font);
    letter->setDocumentMargin(0);
    registerMarks(*letter);
    return letter;
}

std::unique_ptr<QTextDocument> readLettre(const QByteArray& fichier)
{
    QXmlStreamReader xml(fichier);
    if (!xml.readNextStartElement() || xml.name() != u"lettre" ||
        xml.attributes().value("version") != u"1")
        return nullptr;
    std::unique_ptr<QTextDocument> letter = nouvelleLettre();
    letter->setUndoRedoEnabled(false);
    QTextCursor cursor(letter.get());
    bool first = true;
    while (xml.readNextStartElement()) {
        const QTextBlockFormat paragraph = readParagraphFormat(xml.attributes());
        const QTextCharFormat text = readTextFormat(xml.attributes());
        if (std::exchange(first, false)) {
            cursor.setBlockFormat(paragraph);
            cursor.setBlockCharFormat(text);
        } else {
            cursor.insertBlock(paragraph, text);
        }
        if (xml.name() != u"p" || !readParagraph(xml, cursor))
            return nullptr;
    }
    // A file that was cut has no end.
    while (!xml.atEnd())
        xml.readNext();
    if (xml.hasError())
        return nullptr;
    letter->setUndoRedoEnabled(true);
    letter->setModified(false);
    return letter;
}

QByteArray writeLettre(const QTextDocument& lettre, const std::map<int, int>& numeros)
{
    return Writer(lettre, numeros).write();
}

bool insereImage(QTextCursor cursor, const QByteArray& fichier, PlaceImage place)
{
    const QImage picture = readWholePicture(fichier);
    if (picture.isNull() || fichier.size() > LargestPicture)
        return false;
    const double perInch =
        picture.dotsPerMeterX() > 0 ? picture.dotsPerMeterX() * 0.0254 : double(DocumentDpi);
    insertPicture(cursor, fichier, QSizeF(picture.size()) * DocumentDpi / perInch, place);
    return true;
}

std::optional<PlaceImage> placeDeLImage(const QTextDocument& lettre, const QTextCharFormat& format)
{
    if (!format.isImageFormat())
        return std::nullopt;
    const auto* frame = qobject_cast<QTextFrame*>(lettre.objectForFormat(format));
    const auto position = frame ? frame->frameFormat().position() : QTextFrameFormat::InFlow;
    return position == QTextFrameFormat::FloatLeft    ? PlaceImage::AGauche
           : position == QTextFrameFormat::FloatRight ? PlaceImage::ADroite
                                                      : PlaceImage::DansLaLigne;
}

void moveImage(QTextCursor selection, PlaceImage place, double largeur)
{
    const QTextImageFormat picture = selection.charFormat().toImageFormat();
    const QByteArray file =
        selection.document()->resource(QTextDocument::ImageResource, picture.name()).toByteArray();
    selection.beginEditBlock();
    selection.removeSelectedText();
    insertPicture(selection, file, {largeur, picture.height() * largeur / picture.width()}, place);
    selection.endEditBlock();
}

void copyImages(const QTextDocument& de, QTextDocument& vers)
{
    for (const QTextFormat& format : de.allFormats()) {
        const QString name = format.toImageFormat().name();
        if (format.isImageFormat())
            vers.addResource(QTextDocument::ImageResource, name,
                             de.resource(QTextDocument::ImageResource, name));
    }
}

void layOutPage(QTextDocument& lettre, double largeur)
{
    lettre.documentLayout()->setPaintDevice(referenceDevice());
    lettre.setUseDesignMetrics(true);
    // Half an inch, which the layout counts in pixels of the user's screen.
    const QScreen* screen = QGuiApplication::primaryScreen();
    QTextOption option = lettre.defaultTextOption();
    option.setTabStopDistance(screen ? screen->logicalDotsPerInchY() / 2 : DocumentDpi / 2.0);
    lettre.setDefaultTextOption(option);
    lettre.setTextWidth(largeur / TwipsParPoint);
}

std::unique_ptr<QTextDocument> extraitDeLettre(const QTextDocument& lettre, int premier,
                                               int dernier)
{
    const QTextBlock first = lettre.findBlockByNumber(premier - 1);
    const QTextBlock last = lettre.findBlockByNumber(std::min(dernier, lettre.blockCount()) - 1);
    if (!first.isValid() || !last.isValid() || last.blockNumber() < first.blockNumber())
        return nullptr;
    const std::unique_ptr<QTextDocument> whole(lettre.clone());
    whole->setUndoRedoEnabled(false);
    QTextCursor selection(whole.get());
    selection.setPosition(first.position());
    selection.setPosition(last.position() + last.length() - 1, QTextCursor::KeepAnchor);

    std::unique_ptr<QTextDocument> part = nouvelleLettre();
    part->setUndoRedoEnabled(false);
    QTextCursor cursor(part.get());
    cursor.insertFragment(QTextDocumentFragment(selection));
    cursor.movePosition(QTextCursor::Start);
    // A fragment leaves out the format of its first paragraph.
    QTextBlockFormat format = first.blockFormat();
    format.clearProperty(QTextFormat::PageBreakPolicy);
    cursor.setBlockFormat(format);
    cursor.setBlockCharFormat(first.charFormat());
    copyImages(lettre, *part);
    return part;
}

void fillMarques(QTextDocument& lettre,
                 const std::function<QString(const MarqueChamp& marque)>& valeur)
{
    QTextCursor edit(&lettre);
    edit.beginEditBlock(); // the text is laid out once
    visiteMarques(lettre, [&](QTextCursor& selection, const MarqueChamp& mark) {
        QTextCharFormat format = selection.charFormat();
        for (const int property :
             {int(QTextFormat::ObjectType), int(Number), int(Label), int(Source), int(Anchor)})
            format.clearProperty(property);
        selection.insertText(valeur(mark).replace(u'\n', QChar::LineSeparator), format);
    });
    edit.endEditBlock();
}

double hautDeLigne(const QTextDocument& lettre, int paragraphe, int ligne)
{
    const QTextBlock block = lettre.findBlockByNumber(paragraphe - 1);
    const QRectF box = lettre.documentLayout()->blockBoundingRect(block);
    const QTextLayout& lines = *block.layout();
    return ligne < lines.lineCount() ? box.top() + lines.lineAt(ligne).y() : box.bottom();
}

std::vector<PageDeLettre> pagesDeLettre(const QTextDocument& lettre, double hauteur)
{
    const double room = hauteur / TwipsParPoint;
    std::vector<PageDeLettre> pages{{}};
    double top = 0;
    const auto begin = [&](int paragraph, int line, double from) {
        pages.push_back({.premier = paragraph, .premiereLigne = line});
        top = from;
    };
    for (QTextBlock block = lettre.begin(); block.isValid(); block = block.next()) {
        const int paragraph = block.blockNumber() + 1;
        const QRectF box = lettre.documentLayout()->blockBoundingRect(block);
        // It keeps the room above it, even at the top of a page.
        const double start = box.top() - block.blockFormat().topMargin();
        const bool wanted =
            block.blockFormat().pageBreakPolicy() & QTextFormat::PageBreak_AlwaysBefore;
        if (paragraph > 1 && (wanted || box.bottom() - top > room))
            begin(paragraph, 0, start);
        const QTextLayout& lines = *block.layout();
        for (int line = 1; line < lines.lineCount() && box.bottom() - top > room; ++line) {
            const QTextLine next = lines.lineAt(line);
            if (box.top() + next.y() + next.height() - top <= room)
                continue;
            pages.back().dernier = paragraph;
            pages.back().derniereLigne = line;
            pages.back().hauteur = (box.top() + next.y() - top) * TwipsParPoint;
            begin(paragraph, line, box.top() + next.y());
        }
        pages.back().dernier = paragraph;
        pages.back().hauteur = std::min((box.bottom() - top) * TwipsParPoint, hauteur);
    }
    return pages;
}

} // namespace ravo

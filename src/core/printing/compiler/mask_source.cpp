// Reads the statements of a mask source into levels and bands, and lays its rows out.
#include "core/printing/compiler/mask_source.h"

#include "core/datamodel/records/dictionary.h"
#include "core/platform/code_pages.h"
#include "core/platform/paths.h"
#include "core/printing/compiler/source_words.h"
#include "core/printing/form/form_reading.h"
#include "core/printing/import/format_source.h"

#include <QFile>
#include <QRegularExpression>
#include <QScopedValueRollback>

#include <cmath>

namespace ravo::mask_source {

namespace {

struct Column {
    int x = 0;
    int width = 0;
    Align align = Align::Natural;
};
using Columns = std::vector<Column>;

int naturalHeight(const Style& style)
{
    constexpr double LinePitch = 1.2, Air = 0.35;
    return int(std::lround(style.points * TwipsPerPoint * (style.lines * LinePitch + Air)));
}

class Parser {
public:
    Mask parse(const QString& source, const QString& fileName)
    {
        const Place start{fileName, 1};
        include("common/styles.inc", start);
        run(source, fileName);
        if (levels_.size() > 1)
            levels_.back()->heading.place.refuse("this level has no \"end\"");
        if (mask_.root.blocks.empty())
            start.refuse("the mask has no block");
        if (titled_ && mask_.footer.elements.empty()) {
            band_ = &mask_.footer;
            include("common/footer.inc", start);
        }
        mask_.fieldNames = definitions_.fieldNames;
        return std::move(mask_);
    }

private:
    using Reader = void (Parser::*)(Statement&);

    void run(const QString& source, const QString& fileName)
    {
        static const QHash<QString, Reader> Readers{
            {"forms", &Parser::readForms},      {"landscape", &Parser::readLandscape},
            {"margins", &Parser::readMargins},  {"include", &Parser::readInclude},
            {"style", &Parser::readStyle},      {"field", &Parser::readFieldName},
            {"title", &Parser::readTitle},      {"columns", &Parser::readColumns},
            {"heading", &Parser::readSection},  {"summary", &Parser::readSection},
            {"overflow", &Parser::readSection}, {"footer", &Parser::readSection},
            {"block", &Parser::readBlock},      {"level", &Parser::readLevel},
            {"end", &Parser::readEnd},          {"row", &Parser::readRow},
            {"space", &Parser::readSpace},      {"at", &Parser::readAt},
            {"text", &Parser::readText},        {"frame", &Parser::readFrame},
            {"rule", &Parser::readRule},        {"picture", &Parser::readPicture},
            {"line", &Parser::readLine},        {"part", &Parser::readLine},
            {"call", &Parser::readCall},        {"form", &Parser::readForm},
            {"letter", &Parser::readLetter},    {"page", &Parser::readPageEnd},
        };
        for (Statement& statement : splitStatements(source, fileName)) {
            keyword_ = statement.words.takeFirst();
            if (!Readers.contains(keyword_))
                statement.place.refuse(QString("unknown statement \"%1\"").arg(keyword_));
            (this->*Readers[keyword_])(statement);
        }
    }

    void include(const QString& name, const Place& from, const QString& title = {})
    {
        constexpr int DeepestInclusion = 8;
        if (++inclusions_ > DeepestInclusion)
            from.refuse("includes itself");
        const QString path = dataFolder() + "/masks/" + name;
        QString source = readSource(path, from);
        if (!title.isNull())
            source.replace("%TITLE%", title);
        run(source,
            title.isNull() ? path : QString("%1:%2: %3").arg(from.file).arg(from.line).arg(name));
        --inclusions_;
    }

    QString take(Statement& statement) const
    {
        if (statement.words.isEmpty())
            statement.place.refuse(QString("\"%1\" lacks an argument").arg(keyword_));
        return statement.words.takeFirst();
    }

    int takeLength(Statement& statement) const
    {
        return readLength(take(statement), statement.place);
    }

    int bodyWidth() const { return sheetWidth(mask_.orientation) - mask_.left - mask_.right; }

    void requireNoLayoutYet(const Statement& statement) const
    {
        if (band_ || !columns_.empty())
            statement.place.refuse(QString("\"%1\" must come before the layout").arg(keyword_));
    }

    void readForms(Statement& statement)
    {
        static const QHash<QString, MaskForm> Forms{
            {"page", MaskForm::Page}, {"text", MaskForm::Text}, {"sheet", MaskForm::Sheet}};
        requireNoLayoutYet(statement);
        mask_.forms.clear();
        do {
            const QString form = take(statement);
            if (!Forms.contains(form))
                statement.place.refuse("the forms are page, text and sheet");
            mask_.forms.insert(Forms[form]);
        } while (!statement.words.isEmpty());
    }

    void readLandscape(Statement& statement)
    {
        requireNoLayoutYet(statement);
        mask_.orientation = Orientation::Paysage;
    }

    void readMargins(Statement& statement)
    {
        requireNoLayoutYet(statement);
        for (int* margin : {&mask_.left, &mask_.top, &mask_.right, &mask_.bottom})
            *margin = takeLength(statement);
    }

    void readInclude(Statement& statement)
    {
        const QString name = take(statement);
        const QScopedValueRollback kept(unbroken_);
        unbroken_ |= statement.words.contains("unbroken");
        include(name, statement.place);
    }

    void readStyle(Statement& statement)
    {
        const QString name = take(statement);
        Style checked;
        definitions_.apply(statement.words, checked, statement.place);
        // Spelt out now, so that a style may extend its own former definition.
        QStringList options;
        for (const QString& word : statement.words)
            options += definitions_.styles.value(word, {word});
        options.removeAll(name);
        definitions_.styles[name] = options;
    }

    void readFieldName(Statement& statement)
    {
        const QString name = take(statement);
        definitions_.readField(statement.words, statement.place);
        definitions_.fields[name] = statement.words;
    }

    void readTitle(Statement& statement)
    {
        if (band_)
            statement.place.refuse("\"title\" must come before the sections");
        const Columns kept = columns_;
        band_ = &mask_.root.heading;
        include("common/title.inc", statement.place, take(statement));
        columns_ = kept;
        titled_ = true;
    }

    void readColumns(Statement& statement)
    {
        const QString first = statement.words.value(0);
        if (statement.words.size() == 1 && namedColumns_.contains(first)) {
            columns_ = namedColumns_[first];
            return;
        }
        const QString name = first.endsWith(u':') ? take(statement).chopped(1) : QString();
        columns_ = layOutColumns(statement);
        if (!name.isEmpty())
            namedColumns_[name] = columns_;
    }

    Columns layOutColumns(const Statement& statement) const
    {
        constexpr int Shared = -1, Rounding = 12;
        Columns columns;
        int x = 0;
        std::optional<int> width;
        for (QString word : statement.words) {
            if (word.startsWith("x=")) {
                x = readLength(word.section(u'=', 1), statement.place);
            } else if (word.startsWith("width=")) {
                width = readLength(word.section(u'=', 1), statement.place);
            } else {
                Column column;
                if (word.endsWith(u'r') || word.endsWith(u'c')) {
                    column.align = word.endsWith(u'r') ? Align::Right : Align::Centre;
                    word.chop(1);
                }
                column.width = word == "*" ? Shared : readLength(word, statement.place);
                columns.push_back(column);
            }
        }
        int spare = width.value_or(bodyWidth() - x);
        for (const Column& column : columns)
            spare -= std::max(column.width, 0);
        const auto sharers = std::ranges::count(columns, Shared, &Column::width);
        if (columns.empty() || spare < (sharers ? 1 : -Rounding))
            statement.place.refuse("the columns do not fit between the margins");
        for (Column& column : columns) {
            column.x = x;
            if (column.width == Shared)
                column.width = spare / int(sharers);
            x += column.width;
        }
        return columns;
    }

    void openBand(Band& band, const Statement& statement)
    {
        band.place = statement.place;
        band_ = &band;
        for (const QString& word : statement.words) {
            const QString key = word.section(u'=', 0, 0);
            const auto length = [&] { return readLength(word.section(u'=', 1), statement.place); };
            const bool block = keyword_ == "block";
            if (key == "height")
                band.givenHeight = length();
            else if (key == "at" && keyword_ != "heading" && keyword_ != "footer")
                band.at = length();
            else if (key == "keep" && block)
                band.keep = length();
            else if (key == "until" && block)
                band.until = length();
            else if (key == "hidden" && block)
                band.hidden = true;
            else if (key == "alone" && block)
                band.alone = true;
            else
                statement.place.refuse(
                    QString("\"%1\" is not an option of %2").arg(word, keyword_));
        }
    }

    void readSection(Statement& statement)
    {
        Level& level = *levels_.back();
        if (keyword_ == "footer" && levels_.size() > 1)
            statement.place.refuse("the footer belongs to the page, not to a level");
        openBand(keyword_ == "heading"   ? level.heading
                 : keyword_ == "summary" ? level.summary
                 : keyword_ == "footer"  ? mask_.footer
                                         : level.overflow,
                 statement);
    }

    void readBlock(Statement& statement)
    {
        Band& block = levels_.back()->blocks.emplace_back();
        block.number = readInteger(take(statement), 0, MaskBlocks - 1, statement.place);
        openBand(block, statement);
    }

    void readLevel(Statement& statement)
    {
        auto& blocks = levels_.back()->blocks;
        if (blocks.empty() || band_ != &blocks.back())
            statement.place.refuse("a level is entered from a block");
        const int number = readInteger(take(statement), 1, MaskLevels - 1, statement.place);
        if (!usedLevels_.insert(number).second)
            statement.place.refuse(QString("level %1 is already used").arg(number));
        band_->child = std::make_unique<Level>();
        levels_.push_back(band_->child.get());
        levels_.back()->number = number;
        levels_.back()->heading.place = statement.place;
        band_ = nullptr;
    }

    void readEnd(Statement& statement)
    {
        if (levels_.size() == 1)
            statement.place.refuse("no level to end");
        if (levels_.back()->blocks.empty())
            statement.place.refuse("the level has no block");
        levels_.pop_back();
        band_ = nullptr;
    }

    Band& band(const Statement& statement) const
    {
        if (!band_)
            statement.place.refuse(QString("\"%1\" must be inside a section").arg(keyword_));
        return *band_;
    }

    Element styled(Element::Kind kind, const Statement& statement) const
    {
        Element element{.kind = kind, .place = statement.place};
        definitions_.apply({"base"}, element.style, statement.place);
        definitions_.apply(statement.words, element.style, statement.place);
        return element;
    }

    Element placed(Element::Kind kind, Statement& statement) const
    {
        std::array<int, 4> box{};
        for (int& length : box)
            length = takeLength(statement);
        Element element = styled(kind, statement);
        std::tie(element.x, element.y, element.width, element.height) = std::tuple_cat(box);
        return element;
    }

    void add(Element element, const Statement& statement)
    {
        Band& target = band(statement);
        if (!target.pageEnded)
            target.extent = std::max(target.extent, element.y + element.height);
        target.elements.push_back(std::move(element));
    }

    void addInFlow(Element element, const Statement& statement)
    {
        element.y = band(statement).cursor;
        band_->cursor += element.height;
        add(std::move(element), statement);
    }

    void readRow(Statement& statement)
    {
        const Columns columns = columns_.empty() ? Columns{{0, bodyWidth()}} : columns_;
        Element row = styled(Element::Row, statement);
        row.x = columns.front().x;
        row.width = columns.back().x + columns.back().width - row.x;
        row.height = naturalHeight(row.style);

        // A lone cell takes the whole row; other rows are completed with empty cells.
        const bool lone = statement.cells.size() <= 1;
        std::size_t next = 0;
        for (qsizetype i = 0; i < statement.cells.size() || next < columns.size(); ++i) {
            Cell cell = definitions_.readCell(statement.cells.value(i), row.style, row.place);
            if (lone)
                cell.style.span = int(columns.size());
            const std::size_t last = next + cell.style.span - 1;
            if (last >= columns.size())
                row.place.refuse("the row has more cells than there are columns");
            cell.x = columns[next].x;
            cell.width = columns[last].x + columns[last].width - cell.x;
            if (cell.style.align == Align::Natural && next == last)
                cell.style.align = columns[next].align;
            row.height = std::max(row.height, naturalHeight(cell.style));
            row.cells.push_back(std::move(cell));
            next = last + 1;
        }
        if (row.style.height)
            row.height = std::max(row.style.height, row.style.lines > 1 ? row.height : 0);
        addInFlow(std::move(row), statement);
    }

    void readSpace(Statement& statement)
    {
        addInFlow({.kind = Element::Space, .height = takeLength(statement)}, statement);
    }

    void readAt(Statement& statement) { band(statement).cursor = takeLength(statement); }

    void addWithContent(Element element, const Statement& statement)
    {
        if (statement.cells.size() != 1)
            statement.place.refuse(QString("\"%1\" takes one cell").arg(keyword_));
        Cell cell = definitions_.readCell(statement.cells.front(), element.style, element.place);
        cell.x = element.x;
        cell.width = element.width;
        element.cells.push_back(std::move(cell));
        add(std::move(element), statement);
    }

    void readText(Statement& statement)
    {
        addWithContent(placed(Element::Row, statement), statement);
    }

    void readPicture(Statement& statement)
    {
        addWithContent(placed(Element::Picture, statement), statement);
    }

    void readFrame(Statement& statement) { add(placed(Element::Frame, statement), statement); }

    void readRule(Statement& statement) { add(placed(Element::Rule, statement), statement); }

    void readLine(Statement& statement)
    {
        if (mask_.forms.contains(MaskForm::Page))
            statement.place.refuse("a line of characters needs \"forms text\" or \"forms sheet\"");
        Element line{.kind = keyword_ == "line" && !unbroken_ ? Element::Line : Element::Part,
                     .place = statement.place};
        line.cells.emplace_back().pieces = definitions_.readPieces(
            withOtherColumns(statement.words.value(0), line.place), line.place);
        for (const Piece& piece : line.cells.front().pieces) {
            if (piece.field && !piece.widthGiven)
                line.place.refuse("a field on a line of characters needs its width");
        }
        add(std::move(line), statement);
    }

    // " {F_COL.*}" stands for the columns that an import of the record takes by itself, each after
    // that blank or tab, and as wide.
    static QString withOtherColumns(QString line, const Place& place)
    {
        static const QRegularExpression others(R"(( |\\t)\{(F_\w+)\.\*\})");
        for (auto match = others.match(line); match.hasMatch(); match = others.match(line)) {
            const std::string record = match.captured(2).toStdString();
            const TableDescription* table = companyDictionary().byName(record);
            if (!table)
                place.refuse("a record is expected before \".*\"");
            QString fields;
            for (const ListeImport::Champ& column : autresColonnes(*table)) {
                const DescripteurChamp& field = column.descripteur;
                fields += QString("%1{%2 %3 %4}")
                              .arg(match.captured(1), field.NomDonnee, typeOf(field.TypeChamp))
                              .arg(field.LG);
            }
            line.replace(match.capturedStart(), match.capturedLength(), fields);
        }
        return line;
    }

    static QString typeOf(FieldKind kind)
    {
        switch (kind) {
        case FieldKind::Text:
            return "text";
        case FieldKind::Date:
            return "date";
        case FieldKind::LongInt:
            return "integer plain";
        case FieldKind::Constant:
            return "constant plain dec=4";
        default:
            return "amount plain dec=4";
        }
    }

    void readCall(Statement& statement)
    {
        const QString handler = "handler=" + take(statement);
        if (statement.words.isEmpty())
            statement.words << "0.0";
        if (statement.words.front().endsWith(".*"))
            return callForEachField(statement, handler);
        if (statement.words.size() == 1)
            statement.words << "text";
        addCall(statement.words << handler, statement);
    }

    void addCall(const QStringList& field, const Statement& statement)
    {
        Piece call = definitions_.readField(field, statement.place);
        call.field->set(MaskDescriptor::Width, call.field->type());
        call.field->set(MaskDescriptor::Kind, MaskKind::Call);
        Element element{.kind = Element::Call, .place = statement.place};
        element.cells.emplace_back().pieces = {call};
        add(std::move(element), statement);
    }

    // "F_SAL.* except NAME...": the texts and the reals, but those whose name starts like that.
    void callForEachField(const Statement& statement, const QString& handler)
    {
        const QString record = statement.words.front().chopped(2);
        const TableDescription* table = companyDictionary().byName(record.toStdString());
        if (!table || (statement.words.size() > 1 && statement.words[1] != "except"))
            statement.place.refuse("a record is expected, then \"except\" and names");
        const QStringList exceptions = statement.words.mid(2);
        for (const FieldDescription& field : table->fields) {
            const QString name = QString::fromUtf8(field.name);
            const bool text = isShortString(field.type);
            const bool real = field.type == FieldType::Real || field.type == FieldType::Single;
            const bool excepted = std::ranges::any_of(
                exceptions, [&](const QString& start) { return name.startsWith(start); });
            if (!excepted && (text || real))
                addCall({record + '.' + name, text ? "text" : "amount", handler}, statement);
        }
    }

    bool canEndPage() const
    {
        const auto& blocks = levels_.back()->blocks;
        return levels_.size() == 1 && !blocks.empty() && band_ == &blocks.back();
    }

    void readPageEnd(Statement& statement)
    {
        if (!canEndPage())
            statement.place.refuse("a page ends in a block of the first level");
        add({.kind = Element::PageEnd, .place = statement.place}, statement);
        band_->pageEnded = true;
        band_->cursor = mask_.top;
    }

    // The cells are its variables, in the order in which they print. Outside a block, its pages
    // follow each other.
    void readForm(Statement& statement)
    {
        const QString name = take(statement);
        const FormReading reading = readFormFile(name);
        if (!reading)
            statement.place.refuse("cannot read the form " + name);
        qsizetype variables = 0;
        bool first = true;
        for (const FormSheet& sheet : printedSheets(reading.form)) {
            if (!std::exchange(first, false) && canEndPage()) {
                readPageEnd(statement);
                band_->cursor = 0;
            }
            const int top = band(statement).cursor;
            for (const TObjetItem& item : sheet.objects) {
                Element element{.kind = Element::Drawn, .place = statement.place, .y = top};
                element.drawn = item.object;
                element.style.align = Align::Left; // the object has its own
                if (item.is(FormKind::Variable))
                    element.cells.push_back(definitions_.readCell(
                        statement.cells.value(variables++), element.style, element.place));
                band_->elements.push_back(std::move(element));
            }
            // What goes beyond the sheet is cut, as the designer shows it.
            const int room = sheetHeight(mask_.orientation) - mask_.top - mask_.bottom - top - 1;
            addInFlow({.kind = Element::Space, .height = std::min(sheet.height, room)}, statement);
        }
        if (variables != statement.cells.size())
            statement.place.refuse(QString("the form has %1 variables").arg(variables));
    }

    // A paragraph's number, and how many of its lines: "3" or "3:5".
    QByteArrayList takeParagraph(Statement& statement) const
    {
        const QStringList parts = take(statement).split(u':');
        const auto digits = [&](qsizetype part, int lowest) {
            return QByteArray::number(
                readInteger(parts.value(part, "0"), lowest, 99999, statement.place));
        };
        return {digits(0, 1).rightJustified(5, '0'), digits(1, 0)};
    }

    // Each cell is the number of a field mark, then its value.
    void readLetter(Statement& statement)
    {
        const QByteArray name = toCp1252(take(statement));
        const QByteArrayList first = takeParagraph(statement), last = takeParagraph(statement);
        Element letter{
            .kind = Element::Letter, .place = statement.place, .height = takeLength(statement)};
        letter.width = bodyWidth();
        letter.paragraphs = "#F" + name + ';' + first[0] + ';' + last[0] + ';';
        if (first[1] != "0" || last[1] != "0")
            letter.paragraphs += first[1] + ';' + last[1] + ';';
        for (const auto& source : statement.cells) {
            Cell cell = definitions_.readCell(source, letter.style, letter.place);
            if (cell.pieces.size() != 2 || cell.pieces[0].field || !cell.pieces[1].field)
                statement.place.refuse("a cell is the number of a field, then its value");
            letter.cells.push_back(std::move(cell));
        }
        addInFlow(std::move(letter), statement);
    }

    Mask mask_;
    Definitions definitions_;
    std::vector<Level*> levels_{&mask_.root};
    std::set<int> usedLevels_;
    Band* band_ = nullptr;
    Columns columns_;
    QHash<QString, Columns> namedColumns_;
    QString keyword_;
    int inclusions_ = 0;
    bool titled_ = false;
    bool unbroken_ = false; // the lines of an included file have no ends
};

} // namespace

void Place::refuse(const QString& reason) const
{
    throw SourceError(file, line, reason);
}

const MaskDescriptor* Cell::soleField() const
{
    return pieces.size() == 1 && pieces.front().field ? &*pieces.front().field : nullptr;
}

Align Cell::alignment() const
{
    if (style.align != Align::Natural)
        return style.align;
    return soleField() && isNumber(*soleField()) ? Align::Right : Align::Left;
}

bool isNumber(const MaskDescriptor& field)
{
    const PrintedType type = field.type();
    return type == PrintedType::Int32 || type == PrintedType::Real || type == PrintedType::Constant;
}

void alignField(MaskDescriptor& field, Align align)
{
    const auto set = [&](auto left, auto centre, auto right) {
        field.set(MaskDescriptor::Alignment, align == Align::Left     ? left
                                             : align == Align::Centre ? centre
                                                                      : right);
    };
    if (field.type() == PrintedType::Int32 || field.type() == PrintedType::Real)
        set(NumberAlignment::Left, NumberAlignment::Centre, NumberAlignment::Right);
    else if (field.type() == PrintedType::Text || field.kind() == MaskKind::System)
        set(TextAlignment::Left, TextAlignment::Centre, TextAlignment::Right);
}

QString readSource(const QString& path, const Place& from)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        from.refuse("cannot read " + path);
    return QString::fromUtf8(file.readAll());
}

Mask parse(const QString& source, const QString& fileName)
{
    return Parser().parse(source, fileName);
}

} // namespace ravo::mask_source

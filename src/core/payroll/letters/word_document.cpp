#include "core/payroll/letters/word_document.h"

#include "core/payroll/letters/data_collection.h"
#include "core/payroll/letters/merge_fields.h"
#include "core/payroll/letters/xml_tree.h"
#include "core/payroll/letters/zip_archive.h"
#include "core/platform/paths.h"
#include "core/platform/staged_file.h"
#include "core/runtime/texts.h"

#include <QFileInfo>
#include <QRegularExpression>

namespace ravo {
namespace {

const QString mainPart = "word/document.xml";
const QString mainRelations = "word/_rels/document.xml.rels";

QString marked(const QString& instruction)
{
    return fieldStart + instruction.simplified() + fieldEnd;
}

// A run with the formatting of another one.
XmlNode runLike(const XmlNode* model, const QString& element, const QString& text)
{
    XmlNode run{.name = "w:r"};
    if (const XmlNode* format = model ? model->child("w:rPr") : nullptr)
        run.children.push_back(*format);
    XmlNode holder{.name = element, .attributes = {{"xml:space", "preserve"}}};
    holder.children.push_back({.text = text});
    run.children.push_back(std::move(holder));
    return run;
}

// Some programs write a whole field in one run.
void splitRuns(std::vector<XmlNode>& nodes)
{
    std::vector<XmlNode> split;
    for (XmlNode& node : nodes) {
        const bool ofField =
            node.name == "w:r" && (node.child("w:fldChar") || node.child("w:instrText"));
        if (!ofField) {
            split.push_back(std::move(node));
            continue;
        }
        const XmlNode* format = node.child("w:rPr");
        for (const XmlNode& child : node.children) {
            if (child.name.isEmpty() || child.name == "w:rPr")
                continue;
            XmlNode run{.name = node.name, .attributes = node.attributes};
            if (format)
                run.children.push_back(*format);
            run.children.push_back(child);
            split.push_back(std::move(run));
        }
    }
    nodes = std::move(split);
}

// A word processor fetches what such a field names as it opens the document: a value in that
// address would leave with the request.
bool fetchesItsAddress(const QString& instruction)
{
    static const QRegularExpression pattern(
        R"(^\s*(INCLUDE(PICTURE|TEXT)?|IMPORT|LINK|DDE(AUTO)?)\b)",
        QRegularExpression::CaseInsensitiveOption);
    return instruction.contains(pattern);
}

void markFields(std::vector<XmlNode>& nodes, QStringList& refused);

// Replaces the fields that depend on the merge among the nodes that it is given, and inside them,
// by their mark. Those that cannot be worked out go to `refused`.
class FieldMarker {
public:
    explicit FieldMarker(QStringList& refused) : refused_(refused) {}

    void add(XmlNode node)
    {
        markFields(node.children, refused_);
        if (node.name == "w:fldSimple" && replaceSimpleField(node))
            return;
        const XmlNode* mark = node.name == "w:r" ? node.child("w:fldChar") : nullptr;
        const QString type = mark ? mark->attribute("w:fldCharType") : QString();
        if (type == "begin")
            open_.push_back({kept_.size()});
        else if (type == "separate" && !open_.empty())
            open_.back().showsResult = true;
        else if (type.isEmpty() && node.name == "w:r" && !open_.empty())
            continueField(open_.back(), node);
        kept_.push_back(std::move(node));
        if (type == "end" && !open_.empty())
            endField();
    }

    std::vector<XmlNode> finish()
    {
        // One that goes on in the next paragraph.
        for (const OpenField& field : open_) {
            if (kindOfField(field.instruction) != MergeKind::None)
                refused_ << field.instruction;
        }
        return std::move(kept_);
    }

private:
    struct OpenField {
        std::size_t first = 0;
        QString instruction;
        std::optional<std::size_t> result; // the first run of what it showed
        bool showsResult = false;
        bool isText = true; // the instruction, with no other field in it than those of the merge
    };

    bool replaceSimpleField(const XmlNode& node)
    {
        const QString instruction = node.attribute("w:instr");
        const MergeKind kind = kindOfField(instruction);
        if (kind == MergeKind::Unknown)
            refused_ << instruction;
        if (kind != MergeKind::Value)
            return false;
        kept_.push_back(runLike(node.child("w:r"), "w:t", marked(instruction)));
        return true;
    }

    void continueField(OpenField& field, const XmlNode& run) const
    {
        if (field.showsResult && !field.result)
            field.result = kept_.size();
        if (const XmlNode* code = run.child("w:instrText"))
            field.instruction += code->content();
        else
            field.isText &= field.showsResult;
    }

    void endField()
    {
        const OpenField ended = std::move(open_.back());
        open_.pop_back();
        const bool inAddress = std::ranges::any_of(open_, [](const OpenField& outer) {
            return !outer.showsResult && fetchesItsAddress(outer.instruction);
        });
        if (inAddress)
            return;
        // Inside the instruction of another field, such as a condition, it is an operand.
        const bool operand = !open_.empty() && !open_.back().showsResult;
        const MergeKind kind =
            fetchesItsAddress(ended.instruction) ? MergeKind::None : kindOfField(ended.instruction);
        if (kind == MergeKind::Unknown || (kind == MergeKind::Value && !ended.isText))
            refused_ << ended.instruction;
        else if (kind == MergeKind::Value)
            replaceField(ended, operand);
        else if (operand)
            open_.back().isText = false;
    }

    void replaceField(const OpenField& ended, bool operand)
    {
        XmlNode run = runLike(&kept_[ended.result.value_or(ended.first)],
                              operand ? "w:instrText" : "w:t", marked(ended.instruction));
        kept_.resize(ended.first);
        kept_.push_back(std::move(run));
        if (operand)
            open_.back().instruction += marked(ended.instruction);
    }

    QStringList& refused_;
    std::vector<XmlNode> kept_;
    std::vector<OpenField> open_;
};

void markFields(std::vector<XmlNode>& nodes, QStringList& refused)
{
    splitRuns(nodes);
    FieldMarker marker(refused);
    for (XmlNode& node : nodes)
        marker.add(std::move(node));
    nodes = marker.finish();
}

// A paragraph that only held values, which are all empty, goes: an address has no blank line. Its
// neighbour is another one, since a cell or a page needs one at least. `empty` stands for such a
// value.
QString withoutBlankLines(QString text, QChar empty)
{
    static const QRegularExpression start("<w:p[ >]");
    static const QRegularExpression next("^<w:p[ />]");
    static const QRegularExpression visible(
        R"(<w:(tab/>|tab>|(drawing|pict|object|br|cr|ptab|sym|fldChar|fldSimple|sectPr)\b))");
    static const QRegularExpression tags("<[^>]*>");
    const QString end = "</w:p>";
    for (qsizetype at; (at = text.lastIndexOf(empty)) >= 0;) {
        const qsizetype from = text.lastIndexOf(start, at);
        const qsizetype to = text.indexOf(end, at) + end.size();
        const QString paragraph = from < 0 ? QString() : text.mid(from, to - from);
        const bool isAlone = !QStringView(text).first(std::max<qsizetype>(from, 0)).endsWith(end) &&
                             !next.match(text.mid(to, 5)).hasMatch();
        const bool isWhole = paragraph.count(start) == 1 && paragraph.count(end) == 1;
        QString shown = paragraph;
        shown.remove(tags).remove(empty);
        if (isWhole && !isAlone && !paragraph.contains(visible) && shown.trimmed().isEmpty())
            text.remove(from, to - from);
        else
            text.remove(at, 1);
    }
    return text;
}

// As it was before it was written in a part.
QString unescaped(QString text)
{
    for (const auto& [code, character] :
         {std::pair("&lt;", "<"), {"&gt;", ">"}, {"&quot;", "\""}, {"&apos;", "'"}, {"&amp;", "&"}})
        text.replace(QLatin1String(code), QLatin1String(character));
    return text;
}

// An instruction as its author knows it.
QString withoutMarks(QString instruction)
{
    return instruction.replace(fieldStart, u'{').replace(fieldEnd, u'}').simplified().left(80);
}

void removeElements(XmlNode& node, const QString& name)
{
    std::erase_if(node.children, [&](const XmlNode& child) { return child.name == name; });
    for (XmlNode& child : node.children)
        removeElements(child, name);
}

// The parts that a section names, and those of the copies made for the next records.
QString numbered(const QString& name, std::size_t record)
{
    return record == 0 ? name : name + "r" + QString::number(record);
}

} // namespace

QString TQNOLEWord::fill(const Part& part, const Record& record) const
{
    const auto value = [&](const QString& name) { return record.value(champs_.indexOf(name)); };
    QString text = part.pieces.front();
    for (std::size_t i = 0; i < part.fields.size(); ++i) {
        const QString shown = evaluateField(part.fields[i], value);
        text += (shown.isEmpty() ? QString(fieldEnd) : shown.toHtmlEscaped()) + part.pieces[i + 1];
    }
    return withoutBlankLines(text, fieldEnd);
}

bool TQNOLEWord::fails(const char* key, const QString& parameter)
{
    erreur_ = programText(QString::fromLatin1(key)).replace("%1", parameter);
    return false;
}

TQNOLEWord::Part TQNOLEWord::cut(const QString& text)
{
    Part part;
    qsizetype from = 0;
    for (qsizetype start; (start = text.indexOf(fieldStart, from)) >= 0;) {
        const qsizetype end = endOfMark(text, start);
        part.pieces.push_back(text.mid(from, start - from));
        part.fields.push_back(unescaped(text.mid(start + 1, end - start - 1)));
        for (const QString& name : namesInField(part.fields.back())) {
            if (!champs_.contains(name))
                champs_ << name;
        }
        from = end + 1;
    }
    part.pieces.push_back(text.mid(from));
    return part;
}

bool TQNOLEWord::addPart(const QString& name, const QByteArray& content)
{
    std::optional<XmlNode> root = readXml(content);
    if (!root)
        return fails("LETILL", modele_);
    QStringList refused;
    markFields(root->children, refused);
    if (!refused.isEmpty())
        return fails("LETCHP", withoutMarks(refused.front()));
    Part part = cut(writeXml(*root));
    if (part.fields.empty() && name != mainPart)
        files_[name] = content;
    else
        parts_[name] = std::move(part);
    return true;
}

bool TQNOLEWord::Ouvre(const QString& modele)
{
    files_.clear();
    parts_.clear();
    champs_.clear();
    modele_ = modele;
    const auto files = readArchive(modele);
    if (!files || !files->contains(mainPart) || !files->contains(mainRelations))
        return fails(modele.endsWith(".doc", Qt::CaseInsensitive) ? "LETDOC" : "LETILL", modele);

    static const QRegularExpression text("^word/(document|header\\d*|footer\\d*)\\.xml$");
    // The text first: the fields are listed in its order.
    QStringList names = files->keys();
    names.removeOne(mainPart);
    names.prepend(mainPart);
    for (const QString& name : names) {
        const QByteArray& content = files->find(name).value();
        if (text.match(name).hasMatch()) {
            if (!addPart(name, content))
                return false;
        } else if (name == "word/settings.xml") {
            std::optional<XmlNode> settings = readXml(content);
            if (!settings)
                return fails("LETILL", modele);
            removeElements(*settings, "w:mailMerge");
            files_[name] = writeXml(*settings).toUtf8();
        } else if (name != "word/_rels/settings.xml.rels" || !content.contains("mailMerge")) {
            files_[name] = content;
        }
    }
    return !champs_.isEmpty() || fails("LETSSC", modele);
}

bool TQNOLEWord::readRecords(const QString& donnees, std::vector<Record>& records)
{
    const std::optional<std::vector<QStringList>> lines = readFichierDeFusion(donnees);
    if (!lines || lines->size() < 2)
        return fails("LETDON", donnees);
    // A value is found by its name: the file may come from elsewhere.
    const QStringList& header = lines->front();
    for (std::size_t line = 1; line < lines->size(); ++line) {
        Record record;
        for (const QString& champ : champs_)
            record << (*lines)[line].value(header.indexOf(champ)).trimmed();
        records.push_back(record);
    }
    return true;
}

// The records follow each other, each in a section that has the template's page and its own
// headers.
QString TQNOLEWord::body(const std::vector<Record>& records, QMap<QString, QByteArray>& files) const
{
    const Part& text = parts_[mainPart];
    if (records.size() == 1)
        return fill(text, records[0]);

    static const QRegularExpression lastSection("<w:sectPr(?:(?!<w:sectPr).)*</w:body>",
                                                QRegularExpression::DotMatchesEverythingOption);
    QString relations = QString::fromUtf8(files[mainRelations]);
    QString types = QString::fromUtf8(files["[Content_Types].xml"]);
    QString all;
    for (std::size_t rank = 0; rank < records.size(); ++rank) {
        QString page = fill(text, records[rank]);
        for (auto part = parts_.begin(); rank > 0 && part != parts_.end(); ++part) {
            if (part.key() == mainPart)
                continue;
            // A header of its own, under a relation of its own.
            const QString target = part.key().section('/', -1);
            const QString copy = numbered(target.section('.', 0, 0), rank) + ".xml";
            const QRegularExpression relation("<Relationship [^>]*Target=\"" + target +
                                              "\"[^>]*>(</Relationship>)?");
            const QString line = relation.match(relations).captured();
            static const QRegularExpression identifier("Id=\"([^\"]+)\"");
            const QString id = identifier.match(line).captured(1);
            relations.replace("</Relationships>",
                              QString(line)
                                      .replace('"' + target + '"', '"' + copy + '"')
                                      .replace('"' + id + '"', '"' + numbered(id, rank) + '"') +
                                  "</Relationships>");
            const QRegularExpression type("<Override [^>]*PartName=\"/word/" + target +
                                          "\"[^>]*>(</Override>)?");
            types.replace("</Types>",
                          type.match(types).captured().replace(target, copy) + "</Types>");
            files["word/" + copy] = fill(*part, records[rank]).toUtf8();
            page.replace("r:id=\"" + id + '"', "r:id=\"" + numbered(id, rank) + '"');
        }
        const qsizetype start = page.indexOf("<w:body>") + 8;
        const qsizetype end = page.indexOf("</w:body>");
        if (rank == 0)
            all = page.left(start);
        if (rank + 1 == records.size()) {
            all += page.mid(start);
            break;
        }
        const QString section = lastSection.match(page).captured().chopped(9);
        all += page.mid(start, end - start - section.size());
        all += "<w:p><w:pPr>" + section + "</w:pPr></w:p>";
    }
    files[mainRelations] = relations.toUtf8();
    files["[Content_Types].xml"] = types.toUtf8();
    return all;
}

bool TQNOLEWord::write(const QString& document, const std::vector<Record>& records)
{
    QMap<QString, QByteArray> files = files_;
    for (auto part = parts_.begin(); part != parts_.end(); ++part) {
        if (part.key() != mainPart)
            files[part.key()] = fill(*part, records[0]).toUtf8();
    }
    files[mainPart] = body(records, files).toUtf8();
    const QByteArray content = makeArchive(files);
    StagedFile file(document, content);
    return (!content.isEmpty() && file.publish()) || fails("LETECR", document);
}

bool TQNOLEWord::Fusionne(const QString& donnees, const QString& document)
{
    std::vector<Record> records;
    return readRecords(donnees, records) && write(document, records);
}

bool TQNOLEWord::FusionneSepares(const QString& donnees, const QStringList& documents)
{
    std::vector<Record> records;
    if (!readRecords(donnees, records))
        return false;
    const QString folder = documents.value(0).section('/', 0, -2);
    for (std::size_t rank = 0; rank < records.size(); ++rank) {
        const QString name = int(rank) < documents.size()
                                 ? documents[int(rank)]
                                 : folder + '/' + QString::number(rank + 1) + ".docx";
        if (!write(name, {records[rank]}))
            return false;
    }
    return true;
}

QString nomDeCourrier(const QString& nom, const QString& dossier, const QStringList& pris)
{
    constexpr int longest = 100;
    QString safe = nom.simplified().left(longest);
    for (QChar& c : safe) {
        if (QStringView(u"\\/:*?\"<>|").contains(c) || c.category() == QChar::Other_Control)
            c = '-';
    }
    const QString base = (dossier.isEmpty() ? productPath("UTIL") : dossier) + '/' + safe;
    QString path = base + ".docx";
    for (int number = 2; QFileInfo::exists(path) || pris.contains(path); ++number)
        path = base + " (" + QString::number(number) + ").docx";
    return path;
}

} // namespace ravo

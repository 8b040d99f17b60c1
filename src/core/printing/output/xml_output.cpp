#include "core/printing/output/xml_output.h"

#include "core/platform/paths.h"
#include "core/platform/staged_file.h"
#include "core/runtime/exceptions.h"
#include "core/runtime/texts.h"

#include <QDirIterator>
#include <QFileInfo>

#include <list>

namespace ravo {

namespace {

const QString modelExtension = ".modele.XML";

QString withExtension(const QString& path, const QString& extension)
{
    const QString suffix = QFileInfo(path).suffix();
    // Another spelling of the same extension would be another file.
    if (extension.compare('.' + suffix, Qt::CaseInsensitive) == 0)
        return path;
    return (suffix.isEmpty() ? path : path.chopped(suffix.size() + 1)) + extension;
}

QByteArray contentOf(const QString& path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        throw Error(programText(u"XMLLIT").arg(path));
    return file.readAll();
}

// --- The definition

enum class Kind : char { Block = 'B', Content = 'C', Attribute = 'A', Text = 'T', Empty = 'K' };

struct TItemElementFileRXM {
    Kind kind = Kind::Block;
    int block = 0;
    int node = 0;
    int parent = 0;
    int firstKey = 0;
    int secondKey = 0;
    QByteArray name;

    bool opensBlock() const { return kind == Kind::Block && firstKey == 0 && secondKey == 0; }
};

// By block number.
using TFileRXM = std::map<int, std::vector<TItemElementFileRXM>>;

// The fields that a line leaves out keep the values of the line before.
bool readFields(const QByteArrayList& fields, TItemElementFileRXM& line)
{
    if (!fields[0].isEmpty() && QByteArrayView("BCATK").contains(fields[0].front()))
        line.kind = Kind(fields[0].front());
    const std::array numbers{&line.block, &line.node, &line.parent, &line.firstKey,
                             &line.secondKey};
    bool valid = true;
    for (qsizetype rank = 1; valid && rank < fields.size(); ++rank) {
        if (rank <= std::ssize(numbers))
            *numbers[rank - 1] = fields[rank].trimmed().toInt(&valid);
        else if (rank == std::ssize(numbers) + 1)
            line.name = fields[rank];
    }
    return valid;
}

TFileRXM Charge(const QString& path)
{
    TFileRXM blocks;
    TItemElementFileRXM line;
    int number = 0;
    for (const QByteArray& text : contentOf(path).split('\n')) {
        ++number;
        QByteArrayList fields = text.split('|');
        fields.removeLast();
        if (fields.isEmpty())
            continue;
        if (!readFields(fields, line))
            throw Error(programText(u"XMLDEF").arg(path).arg(number));
        if (line.kind != Kind::Block && !blocks.contains(line.block))
            continue;
        TItemElementFileRXM& stored = blocks[line.block].emplace_back(line);
        if (line.kind == Kind::Block)
            stored.node = line.block;
        else if (line.parent == 0)
            stored.parent = line.block;
    }
    return blocks;
}

// --- The document

// An element holds only what is not written yet.
struct TBalise {
    QByteArray name;
    QByteArray text = {};
    std::vector<std::pair<QByteArray, QByteArray>> attributes = {};
    std::list<TBalise> children = {};
    bool opened = false;

    void setAttribute(const QByteArray& key, const QByteArray& value)
    {
        const auto same = std::ranges::find(attributes, key, [](const auto& a) { return a.first; });
        if (same == attributes.end())
            attributes.emplace_back(key, value);
        else
            same->second = value;
    }

    // Writes all that precedes its last child, which may still grow.
    void open(QIODevice& file)
    {
        if (!std::exchange(opened, true) && !name.isEmpty()) {
            QByteArray tag = '<' + name;
            for (const auto& [key, value] : attributes)
                tag += ' ' + key + "=\"" + value + '"';
            file.write(tag + '>' + (children.empty() ? text : QByteArray()));
        }
        for (; children.size() > 1; children.pop_front())
            children.front().close(file);
    }

    void close(QIODevice& file)
    {
        open(file);
        if (!children.empty())
            children.front().close(file);
        if (!name.isEmpty())
            file.write("</" + name + '>');
    }
};

class TImpressXML : public XmlOutput {
public:
    TImpressXML(const QString& definition, const QString& output)
        : blocks_(Charge(definition)), path_(withExtension(productPath(output), ".XML"))
    {
        const QString model = resolvePath(withExtension(definition, modelExtension));
        if (!QFile::exists(model))
            return;
        const QByteArray text = contentOf(model);
        const qsizetype end = text.contains("</") ? text.indexOf("</") : text.size();
        head_ = text.left(end);
        tail_ = text.mid(end);
        tail_.chop(tail_.endsWith("\r\n") ? 2 : tail_.endsWith('\n') ? 1 : 0);
    }

    void record() override { OuvreRacine(); }

    void block(int number) override
    {
        OuvreRacine();
        const TItemElementFileRXM* line = number == 0 ? nullptr : startOf(number);
        if (line && appendUnder(*line, {}))
            registerNode(*line);
    }

    void value(int block, int file, int field, const QString& text) override
    {
        const auto lines = blocks_.find(block);
        if (lines == blocks_.end())
            return;
        const auto line = std::ranges::find_if(lines->second, [&](const TItemElementFileRXM& l) {
            return l.firstKey == file && l.secondKey == field;
        });
        if (line != lines->second.end())
            TraiteChamp(*line, EchappeXML(trimmed(text)));
    }

    void nextDocument(const QString& output) override
    {
        if (holdsData_)
            Termine();
        path_ = withExtension(productPath(output), ".XML");
    }

    QString fileName() const override { return path_; }

    void secure() override
    {
        if (holdsData_ || finished_.empty())
            Termine();
        for (const auto& [path, file] : finished_)
            check(file->secure(), path, *file);
    }

    void publish() override
    {
        for (const auto& [path, file] : finished_)
            check(file->publish(), path, *file);
    }

private:
    struct TQNItemNode {
        int number;
        TBalise* element;
    };

    static QString trimmed(QString text)
    {
        const auto blank = [](QChar character) { return character <= u' '; };
        while (!text.isEmpty() && blank(text.back()))
            text.chop(1);
        return text.mid(std::ranges::find_if_not(text, blank) - text.begin());
    }

    static void check(bool written, const QString& path, const StagedFile& file)
    {
        if (!written)
            throw Error(programText(u"XMLECR").arg(path, file.failure()));
    }

    void OuvreRacine()
    {
        if (!nodes_.empty())
            return;
        const TItemElementFileRXM* root = startOf(0);
        root_ = {root ? root->name : QByteArray()};
        nodes_.push_back({0, &root_});
    }

    // A block that may hang under several nodes takes the one that was opened last.
    const TItemElementFileRXM* startOf(int block) const
    {
        const auto lines = blocks_.find(block);
        if (lines == blocks_.end())
            return nullptr;
        for (const TQNItemNode& node : nodes_ | std::views::reverse) {
            for (const TItemElementFileRXM& line : lines->second) {
                if (line.opensBlock() && line.parent == node.number)
                    return &line;
            }
        }
        const auto first = std::ranges::find_if(lines->second, &TItemElementFileRXM::opensBlock);
        return first == lines->second.end() ? nullptr : &*first;
    }

    std::vector<TQNItemNode>::iterator nodeOf(int number)
    {
        return std::ranges::find(nodes_, number, &TQNItemNode::number);
    }

    bool appendUnder(const TItemElementFileRXM& line, const QByteArray& text)
    {
        const auto parent = nodeOf(line.parent);
        if (parent == nodes_.end() || line.name.isEmpty())
            return false;
        parent->element->children.push_back({line.name, text});
        return holdsData_ = true;
    }

    // The last child of the line's parent becomes its node, which ends all the nodes opened since.
    void registerNode(const TItemElementFileRXM& line)
    {
        const auto parent = nodeOf(line.parent);
        TBalise& element = *parent->element;
        nodes_.erase(parent + 1, nodes_.end());
        element.open(file());
        nodes_.push_back({line.node, &element.children.back()});
    }

    void TraiteChamp(const TItemElementFileRXM& line, const QByteArray& text)
    {
        const auto parent = nodeOf(line.parent);
        if (parent == nodes_.end() || (text.isEmpty() && line.kind != Kind::Empty))
            return;
        if (line.kind == Kind::Attribute)
            parent->element->setAttribute(line.name, text);
        else if (line.kind == Kind::Text)
            parent->element->text = text;
        else if (line.kind != Kind::Block &&
                 appendUnder(line, line.kind == Kind::Empty ? QByteArray() : text) &&
                 line.node != 0)
            registerNode(line);
    }

    // Made at the first write, so that the document may be named until then.
    StagedFile& file()
    {
        if (!file_) {
            file_ = std::make_unique<StagedFile>(path_);
            file_->write(head_);
        }
        return *file_;
    }

    void Termine()
    {
        OuvreRacine();
        root_.close(file());
        file().write(tail_);
        finished_.emplace_back(path_, std::move(file_));
        nodes_.clear();
        holdsData_ = false;
    }

    const TFileRXM blocks_;
    QString path_;
    QByteArray head_ = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\r\n";
    QByteArray tail_;

    TBalise root_;
    std::vector<TQNItemNode> nodes_; // the open branch, from the root
    bool holdsData_ = false;
    std::unique_ptr<StagedFile> file_;
    std::vector<std::pair<QString, std::unique_ptr<StagedFile>>> finished_;
};

} // namespace

std::unique_ptr<XmlOutput> makeXmlOutput(const QString& definition, const QString& output)
{
    return std::make_unique<TImpressXML>(definition, output);
}

QByteArray EchappeXML(const QString& texte)
{
    return texte.toHtmlEscaped().replace(u'\'', "&apos;").toUtf8();
}

bool installXmlModels()
{
    QDirIterator sources(dataFolder() + "masks", {"*.RXM", '*' + modelExtension}, QDir::Files,
                         QDirIterator::Subdirectories);
    while (sources.hasNext()) {
        const QByteArray content = contentOf(sources.next());
        if (!QDir().mkpath(productPath("etats")) ||
            !StagedFile(productPath("etats/" + sources.fileName()), content).publish())
            return false;
    }
    return true;
}

} // namespace ravo

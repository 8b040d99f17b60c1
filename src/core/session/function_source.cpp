#include "core/session/function_source.h"

#include "core/runtime/exceptions.h"

#include <QDir>
#include <QRegularExpression>

#include <map>

namespace ravo {
namespace {

constexpr int indentWidth = 4;
constexpr int root = 0;
constexpr int firstHeading = 65000;
const QString firstFile = "functions.txt";

// The commands of a standard list, by the sub-code of their right.
const char* const listOptions[] = {"Créer",    "Modifier",  "Supprimer", "Imprimer",
                                   "Importer", "Dupliquer", "Consulter"};

struct Function {
    QString label;
    QString options;
    QString markers;
    std::vector<int> children;
};

class FunctionTree {
public:
    void read(const QString& path)
    {
        QFile file(path);
        if (!file.open(QIODevice::ReadOnly))
            throw SourceError(path, 0, file.errorString());
        ancestors_ = {root};
        int lineNumber = 0;
        for (const QString& line : QString::fromUtf8(file.readAll()).split('\n')) {
            ++lineNumber;
            if (line.trimmed().isEmpty() || line.trimmed().startsWith('#'))
                continue;
            if (const QString mistake = readLine(line); !mistake.isEmpty())
                throw SourceError(path, lineNumber, mistake);
        }
    }

    KeyedTexts records()
    {
        records_.clear();
        writeChildren(root, {});
        return records_;
    }

private:
    // Answers what is wrong with the line.
    QString readLine(const QString& line)
    {
        if (const int continued = line.toInt(); continued != root) {
            ancestors_ = {root, continued};
            return functions_.contains(continued) ? "" : line + " is not listed yet";
        }
        static const QRegularExpression form(
            R"(^( *)(\d+) ([^;\[]+?)((?: \[\w+\])*)(?: *;(.*))?$)");
        const auto match = form.match(line);
        const qsizetype depth = match.capturedLength(1) / indentWidth;
        const int number = match.captured(2).toInt();
        if (!match.hasMatch() || depth >= ancestors_.size() || number < 1 || number > 0xFFFF)
            return "expected \"number label [options];markers\"";
        const Function function{match.captured(3), match.captured(4), match.captured(5)};
        if (!functions_.emplace(number, function).second)
            return match.captured(2) + " is already listed";
        functions_[ancestors_[depth]].children.push_back(number);
        ancestors_.resize(depth + 1);
        ancestors_ << number;
        return {};
    }

    void writeChildren(int parent, const QString& parentKey)
    {
        for (const int number : functions_[parent].children) {
            const Function& function = functions_.at(number);
            if (number >= firstHeading && function.children.empty())
                continue;
            const bool isList = function.options.contains("[liste]");
            const QString levels = QString(function.options.contains("[niveaux]") ? "X;" : "") +
                                   (function.options.contains("[fiche]") ? "F;" : "") +
                                   (function.options.contains("[tous]") ? "U;" : "");
            const QString key = write(number, function.label, parentKey,
                                      (isList ? "SI;" : "") + levels + function.markers);
            if (isList)
                writeListOptions(number, key, levels);
            writeChildren(number, key);
        }
    }

    // A right that the user's file does not know yet starts as its list's.
    void writeListOptions(int number, const QString& list, const QString& markers)
    {
        int subCode = 0;
        for (const char* label : listOptions) {
            const bool last = ++subCode == std::ssize(listOptions);
            write(number + subCode, label, list, "P;" + markers + (last ? "D;" : ""));
        }
    }

    QString write(int number, const QString& label, const QString& parent, const QString& markers)
    {
        const QString key = textKey(u"F", int(records_.size()) + 1, 5);
        records_[key] = label + ";M" + QString::number(number) + ';' +
                        (parent.isEmpty() ? "" : 'L' + parent + ';') + markers;
        return key;
    }

    std::map<int, Function> functions_;
    QList<int> ancestors_;
    KeyedTexts records_;
};

} // namespace

KeyedTexts readFunctionSource(const QString& folder)
{
    const QDir files(folder);
    FunctionTree tree;
    tree.read(files.filePath(firstFile));
    for (const QString& name : files.entryList({"*.txt"}, QDir::Files, QDir::Name)) {
        if (name != firstFile)
            tree.read(files.filePath(name));
    }
    return tree.records();
}

} // namespace ravo

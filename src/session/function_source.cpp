#include "session/function_source.h"

#include "runtime/exceptions.h"

#include <QFile>
#include <QRegularExpression>

#include <set>

namespace ravo {
namespace {

constexpr int indentWidth = 4;

// The commands of a standard list, by the sub-code of their right.
const char* const listOptions[] = {"Créer",    "Modifier",  "Supprimer", "Imprimer",
                                   "Importer", "Dupliquer", "Consulter"};

class FunctionWriter {
public:
    KeyedTexts records;

    QString add(int number, const QString& label, const QString& parent, const QString& markers)
    {
        const QString key = textKey(u"F", int(records.size()) + 1, 5);
        records[key] = label + ";M" + QString::number(number) + ';' +
                       (parent.isEmpty() ? "" : 'L' + parent + ';') + markers;
        return key;
    }

    // A right that the user's file does not know yet starts as its list's.
    void addListOptions(int number, const QString& list, const QString& markers)
    {
        int subCode = 0;
        for (const char* label : listOptions) {
            const bool last = ++subCode == std::ssize(listOptions);
            add(number + subCode, label, list, "P;" + markers + (last ? "D;" : ""));
        }
    }
};

} // namespace

KeyedTexts readFunctionSource(const QString& path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        throw SourceError(path, 0, file.errorString());

    static const QRegularExpression form(R"(^( *)(\d+) ([^;\[]+?)((?: \[\w+\])*)(?: *;(.*))?$)");
    FunctionWriter writer;
    QStringList ancestors;
    std::set<int> numbers;
    int lineNumber = 0;
    for (const QString& line : QString::fromUtf8(file.readAll()).split('\n')) {
        ++lineNumber;
        if (line.trimmed().isEmpty() || line.trimmed().startsWith('#'))
            continue;
        const auto match = form.match(line);
        const qsizetype depth = match.capturedLength(1) / indentWidth;
        const int number = match.captured(2).toInt();
        if (!match.hasMatch() || depth > ancestors.size() || number < 1 || number > 0xFFFF)
            throw SourceError(path, lineNumber, "expected \"number label [options];markers\"");
        if (!numbers.insert(number).second)
            throw SourceError(path, lineNumber, match.captured(2) + " is already listed");

        const bool isList = match.captured(4).contains("[liste]");
        const QString levels = match.captured(4).contains("[niveaux]") ? "X;" : "";
        ancestors.resize(depth);
        ancestors << writer.add(number, match.captured(3), ancestors.value(depth - 1),
                                (isList ? "SI;" : "") + levels + match.captured(5));
        if (isList)
            writer.addListOptions(number, ancestors.back(), levels);
    }
    return writer.records;
}

} // namespace ravo

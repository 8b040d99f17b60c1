#include "core/forms/lists/column_definitions.h"

#include "core/database/own-format/own_files.h"
#include "core/forms/lists/list_properties.h"
#include "core/platform/paths.h"
#include "core/runtime/interaction.h"
#include "core/runtime/text_forms.h"

#include <QFile>
#include <QtEndian>

#include <map>

namespace ravo {

namespace {

constexpr int countOffset = 48;
constexpr int countDigits = 5;
constexpr int linesOffset = 63;
constexpr int unitsPerCharacter = 3;

// The heads of the two kinds of record.
struct TemplateLine {
    RecordPosition position;
    Int16 line;
    Byte unused1[2];
    Byte length;
    Byte unused2[14];
    Byte codeFile;
    Byte codeChamp;
    Int16 width;
    Byte unused3[4];
    ShortString<50> title;
};
static_assert(offsetof(TemplateLine, codeFile) == 23 && offsetof(TemplateLine, title) == 31);

struct ColumnCode {
    RecordPosition position;
    Byte group;
    ShortString<4> code;
};

// What the record lacks reads as zero.
template <class Head>
Head headOf(const RecordFile& file)
{
    std::array<Byte, sizeof(Head)> bytes{};
    std::ranges::copy(file.buffer().first(std::min(bytes.size(), file.buffer().size())),
                      bytes.begin());
    return std::bit_cast<Head>(bytes);
}

bool openOnFirst(const RecordFile& file, const QString& name)
{
    return opened(SOUVRIR(file, productPath(name))) && hasRecord(SPREMIERE(file, 1));
}

std::vector<int> lineNumbers(const QString& name)
{
    QFile file(productPath(name));
    if (!file.open(QIODevice::ReadOnly))
        return {};
    const QByteArray bytes = file.read(linesOffset + 2 * maxListColumns);
    bool isNumber = false;
    const int count =
        std::min(bytes.mid(countOffset, countDigits).trimmed().toInt(&isNumber), maxListColumns);
    if (!isNumber || bytes.size() < linesOffset + 2 * count) {
        bip_erreur();
        return {};
    }
    std::vector<int> lines;
    for (int rank = 0; rank < count; ++rank)
        lines.push_back(qFromLittleEndian<qint16>(bytes.constData() + linesOffset + 2 * rank));
    return lines;
}

} // namespace

FieldDictionary& fieldDictionary()
{
    static FieldDictionary dictionary{[](int, int) { return std::nullopt; },
                                      [](int, const QString&) { return std::nullopt; }};
    return dictionary;
}

std::optional<std::vector<DefinedColumn>> ChargeParametrage(int numero)
{
    const QString name = "GA/SCR" + zeroPadded(numero, 5);
    const RecordFile file;
    if (!openOnFirst(file, name + ".TGA"))
        return std::nullopt;
    std::map<int, TemplateLine> lines;
    do {
        const auto line = headOf<TemplateLine>(file);
        lines.emplace(line.line, line);
    } while (hasRecord(SAVANCER(file, 1)));

    std::vector<DefinedColumn> columns;
    for (const int number : lineNumbers(name + ".TXT")) {
        if (!lines.contains(number)) {
            bip_erreur();
            continue;
        }
        const TemplateLine& line = lines.at(number);
        if (line.title.isEmpty())
            continue;
        auto column = fieldDictionary().byNumber(line.codeFile, line.codeChamp);
        if (!column) {
            bip_erreur();
            continue;
        }
        column->title = line.title;
        column->champ.colonne =
            line.width != 0 ? line.width / unitsPerCharacter : line.length * unitsPerCharacter;
        columns.push_back(*column);
    }
    return columns;
}

std::optional<std::vector<DefinedColumn>> ChargeColonnesVariables(int numero)
{
    const RecordFile file;
    if (!openOnFirst(file, QString("COL/LST%1.DEF").arg(numero)))
        return std::nullopt;
    std::vector<DefinedColumn> columns;
    do {
        const auto record = headOf<ColumnCode>(file);
        if (auto column = fieldDictionary().byCode(record.group, record.code)) {
            column->champ.colonne = column->champ.LG * unitsPerCharacter;
            columns.push_back(*column);
        } else {
            bip_erreur();
        }
    } while (columns.size() < maxListColumns && hasRecord(SAVANCER(file, 1)));
    return columns;
}

} // namespace ravo

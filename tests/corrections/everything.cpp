#include "everything.h"

#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/records/dictionary.h"

#include <QRegularExpression>

namespace ravo::test {
namespace {

// Who wrote a record, when, and where it came from.
bool isStamp(std::string_view name)
{
    static const QRegularExpression stamps(
        "ModiFiche|Modif$|ModifStatut|DerniereModif|Date_Dern|Heure_Dern|DateHeure|_DH|"
        "DateCreation|"
        "HeureCreation|_Utilisateur|NumeroSQL|NoLot|DateModification|^IdGHrSal|GenerationDate|"
        "DerNoPret|CompteurCloture|DateDeDeclaration");
    return stamps.match(QString::fromLatin1(name.data(), qsizetype(name.size()))).hasMatch();
}

QString textOf(ValueRef value)
{
    if (const Operand* operand = value.operand())
        return QString("%1%2%3")
            .arg(operand->flags, 0, 16)
            .arg(operand->isCode() ? ":" + operand->code().text().trimmed()
                                   : "=" + QString::number(operand->value(), 'g', 10));
    if (value.isText())
        return value.text().trimmed();
    // Sums that were made in another order.
    if (value.isReal())
        return QString::number(std::round(value.number() * 1e6) / 1e6 + 0.0, 'g', 12);
    if (value.type() == ValueRef::Type::Bytes) {
        const std::span<Byte> bytes = value.bytes();
        return QByteArray(reinterpret_cast<const char*>(bytes.data()), qsizetype(bytes.size()))
            .toHex();
    }
    return QString::number(value.integer());
}

bool isEmpty(ValueRef value)
{
    const std::span<Byte> bytes = value.bytes();
    return value.isText() ? value.text().trimmed().isEmpty()
                          : std::ranges::all_of(bytes, [](Byte byte) { return byte == 0; });
}

} // namespace

void Everything::readFiles(const TDescripteurBase* bases)
{
    if (counters_.empty()) {
        for (const Reference& reference : companyDictionaryReferences()) {
            const TableDescription* target = companyDictionary().byStructure(reference.to);
            for (const ReferencePart& part : reference.parts) {
                if (part.field >= 0 && part.target >= 0 && target->fields[part.target].counter)
                    counters_.emplace(reference.from, part.field);
            }
        }
        for (const F_SAL& salarie : records(openFile<F_SAL>(), 1))
            employees_[salarie.SA_No_Salarie] = salarie.SA_Matricule;
    }
    for (const TableDescription* table : GSOC_Dictionnaire(bases)->tables) {
        const RecordFile file;
        if (table->name == "F_MAILRES" || !openTable(bases, file, *table))
            continue;
        QStringList& lines = lines_[QString::fromLatin1(table->name.data())];
        for (Status status = SPREMIERE(file, 0); hasRecord(status); status = SAVANCER(file, 0))
            lines << lineOf(file);
        lines.sort();
    }
}

void Everything::add(const QString& heading, const QStringList& lines)
{
    lines_[heading] += lines;
}

bool Everything::isHowItCame(const TableDescription& table, int field) const
{
    const FieldDescription& description = table.fields[field];
    return description.counter || isStamp(description.name) ||
           counters_.contains({table.structure, field});
}

QString Everything::lineOf(const RecordFile& file) const
{
    const TableDescription& table = file.table();
    QStringList texts;
    for (int field = 0; field < std::ssize(table.fields); ++field) {
        const FieldDescription& description = table.fields[field];
        const ValueRef value = fieldValue(file.buffer(), description);
        if (isEmpty(value) || isHowItCame(table, field))
            continue;
        QString text = textOf(value);
        if (description.type == FieldType::EmployeeNumber) {
            const auto employee = employees_.find(int(value.integer()));
            text = employee == employees_.end() ? "?" : employee->second;
        }
        texts << QString::fromLatin1(description.name.data(), qsizetype(description.name.size())) +
                     '=' + text;
    }
    return texts.join(' ');
}

QString Everything::differencesFrom(const Everything& other) const
{
    constexpr qsizetype shown = 3;
    QStringList differences;
    // Two sorted lists, so that a line which is there twice counts twice.
    const auto missing = [&](const QString& heading, QStringList all, QStringList from,
                             QChar sign) {
        all.sort();
        from.sort();
        QStringList lines;
        std::ranges::set_difference(all, from, std::back_inserter(lines));
        for (const QString& line : lines.first(std::min(shown, lines.size())))
            differences << sign + heading + ": " + line;
        if (lines.size() > shown)
            differences
                << QString("%1%2: and %3 more").arg(sign).arg(heading).arg(lines.size() - shown);
    };
    std::set<QString> headings;
    for (const auto* each : {this, &other}) {
        for (const auto& [heading, lines] : each->lines_)
            headings.insert(heading);
    }
    for (const QString& heading : headings) {
        const auto linesOf = [&](const Everything& each) {
            const auto found = each.lines_.find(heading);
            return found == each.lines_.end() ? QStringList() : found->second;
        };
        missing(heading, linesOf(*this), linesOf(other), u'+');
        missing(heading, linesOf(other), linesOf(*this), u'-');
    }
    return differences.join('\n');
}

} // namespace ravo::test

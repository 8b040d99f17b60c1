#include "everything.h"

#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/records/dictionary.h"
#include "core/payroll/calculation/calculation_context.h"
#include "core/payroll/constants/constant_rules.h"

#include <QRegularExpression>

namespace ravo::test {
namespace {

// Who wrote a record, when, and where it came from.
bool isStamp(std::string_view name)
{
    static const QRegularExpression stamps(
        "ModiFiche|Modif$|ModifStatut|DerniereModif|Date_Dern|Heure_Dern|DateHeure|_DH|"
        "DateCreation|"
        "HeureCreation|_Utilisateur|NumeroSQL|NoLot|DateModification|GenerationDate|"
        "DerNoPret|ReferenceEnvoi|CompteurCloture|DateDeDeclaration|MinuteCreation|^TDU_"
        "Declaration|^Id[A-Z]");
    return stamps.match(QString::fromLatin1(name.data(), qsizetype(name.size()))).hasMatch();
}

QString textOf(ValueRef value)
{
    if (const Operand* operand = value.operand())
        return operand->isCode() ? operand->code().text().trimmed()
                                 : QString::number(operand->value(), 'g', 10);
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

constexpr QChar separator(0x1f);
constexpr qsizetype shownLines = 4;

// A line that changed is known by its beginning, and shows only what changed.
QStringList describe(const QStringList& added, QStringList gone)
{
    QStringList described;
    const auto common = [](const QStringList& a, const QStringList& b) {
        return std::ranges::count_if(a, [&](const QString& cell) { return b.contains(cell); });
    };
    for (const QString& line : added) {
        const QStringList cells = line.split(separator);
        const auto nearest = std::ranges::max_element(
            gone, {}, [&](const QString& other) { return common(cells, other.split(separator)); });
        if (nearest == gone.end() || 2 * common(cells, nearest->split(separator)) < cells.size()) {
            described << "+ " + cells.join(' ');
            continue;
        }
        const QStringList former = nearest->split(separator);
        QStringList changes = cells.first(std::min<qsizetype>(2, cells.size()));
        for (const QString& cell : cells) {
            if (!former.contains(cell))
                changes << "+" + cell;
        }
        for (const QString& cell : former) {
            if (!cells.contains(cell))
                changes << "-" + cell;
        }
        described << changes.join(' ');
        gone.erase(nearest);
    }
    for (QString line : gone)
        described << "- " + line.replace(separator, u' ');
    return described;
}

QString afterFirst(const QString& line)
{
    return line.mid(line.indexOf(separator) + 1);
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
    std::set<QString> workedOut;
    for (const F_CST& each : records(openFile<F_CST>(), 1)) {
        if (each.CT_TypeCst == ConstanteCumul && isWorkedOutLast(each))
            workedOut.insert(QString("VB_Numero=%1%2VB_ElementCum=%3")
                                 .arg(int(each.CT_Operande1))
                                 .arg(separator)
                                 .arg(each.CT_Constante1.code().text().trimmed()));
    }
    for (const TableDescription* table : GSOC_Dictionnaire(bases)->tables) {
        const RecordFile file;
        if (table->name == "F_MAILRES" || !openTable(bases, file, *table))
            continue;
        QStringList& lines = lines_[QString::fromLatin1(table->name.data())];
        for (Status status = SPREMIERE(file, 0); hasRecord(status); status = SAVANCER(file, 0)) {
            const QString line = lineOf(file);
            // A cumul that adds up to nothing is none: all that is left is whose and which, and
            // what works it out anew each time.
            const bool isCumul = table->name == "F_CUMSAL" || table->name == "F_CUM2SAL";
            if (!isCumul || (line.count(separator) > 1 && !workedOut.contains(afterFirst(line))))
                lines << line;
        }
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
        if (description.type == FieldType::EmployeeNumber || description.name == "NumeroSalarie") {
            const auto employee = employees_.find(int(value.integer()));
            text = employee == employees_.end() ? "?" : employee->second;
        }
        texts << QString::fromLatin1(description.name.data(), qsizetype(description.name.size())) +
                     '=' + text;
    }
    return texts.join(separator);
}

QString Everything::differencesFrom(const Everything& other) const
{
    std::set<QString> headings;
    for (const auto* each : {this, &other}) {
        for (const auto& [heading, lines] : each->lines_)
            headings.insert(heading);
    }
    const auto sorted = [](const Everything& each, const QString& heading) {
        const auto found = each.lines_.find(heading);
        QStringList lines = found == each.lines_.end() ? QStringList() : found->second;
        lines.sort();
        return lines;
    };
    QStringList differences;
    for (const QString& heading : headings) {
        const QStringList here = sorted(*this, heading);
        const QStringList there = sorted(other, heading);
        QStringList added, gone;
        std::ranges::set_difference(here, there, std::back_inserter(added));
        std::ranges::set_difference(there, here, std::back_inserter(gone));
        QStringList shown = describe(added, gone);
        if (shown.size() > shownLines)
            shown = shown.first(shownLines)
                    << QString("and %1 more").arg(shown.size() - shownLines);
        for (const QString& line : shown)
            differences << heading + ": " + line;
    }
    return differences.join('\n');
}

} // namespace ravo::test

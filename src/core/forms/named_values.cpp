#include "core/forms/named_values.h"

#include "core/database/generated.h"

#include <QRegularExpression>

namespace ravo {
namespace {

// An array of bytes is a single field of the dictionary.
std::optional<FieldDescription> byteOf(const FieldDescription& array, int index)
{
    if (array.type != FieldType::Bytes || index >= array.count)
        return std::nullopt;
    return FieldDescription{.name = array.name,
                            .type = FieldType::Code,
                            .offset = std::uint16_t(array.offset + index),
                            .size = 1};
}

} // namespace

// The dictionary joins the steps of a path, and counts repetitions from "01".
std::optional<FieldDescription> fieldOfName(const TableDescription& table, const QString& name)
{
    static const QRegularExpression stepForm(R"(^(\w+)(?:\[(\d{1,4})\])?$)");
    QString array;
    QString joined;
    std::optional<int> index;
    for (const QString& step : name.section(u'.', 1).split(u'.')) {
        const QRegularExpressionMatch match = stepForm.match(step);
        if (!match.hasMatch())
            return std::nullopt;
        array = joined + match.captured(1);
        index = match.hasCaptured(2) ? std::optional(match.captured(2).toInt()) : std::nullopt;
        joined = index ? array + QString::number(*index + 1).rightJustified(2, u'0') : array;
    }
    if (const FieldDescription* field = table.field(joined.toStdString()))
        return *field;
    const FieldDescription* bytes = index ? table.field(array.toStdString()) : nullptr;
    return bytes ? byteOf(*bytes, *index) : std::nullopt;
}

QString recordOfName(const QString& name)
{
    return name.left(std::max<qsizetype>(name.indexOf(u'.'), 0));
}

void NamedValues::add(const QString& name, Record record)
{
    records_[name.isEmpty() ? QString::fromLatin1(record.table->name) : name] = record;
    fieldsFound_.clear();
}

ValueRef NamedValues::operator()(const DescripteurChamp& champ) const
{
    const QString& name = champ.NomDonnee;
    if (const auto value = values_.constFind(name); value != values_.cend())
        return *value;
    if (const auto value = fieldsFound_.constFind(name); value != fieldsFound_.cend())
        return *value;
    const Record record = records_.value(recordOfName(name));
    const auto field = record.table ? fieldOfName(*record.table, name) : std::nullopt;
    return fieldsFound_[name] = field ? fieldValue(record.bytes, *field) : ValueRef();
}

} // namespace ravo

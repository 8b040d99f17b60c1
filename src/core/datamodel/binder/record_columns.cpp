#include "core/datamodel/binder/record_columns.h"

#include "core/datamodel/binder/standard_binder.h"
#include "core/datamodel/records/dictionary.h"
#include "core/forms/decimals.h"
#include "core/forms/field_text.h"
#include "core/forms/lists/list_properties.h"

namespace ravo {

std::vector<RecordColumn> columnsOf(const TableDescription& table)
{
    const auto all = companyDictionaryNotes();
    const auto own = std::ranges::find(all, &table, [](auto* notes) { return &notes->table; });
    std::vector<RecordColumn> columns;
    if (own == all.end())
        return columns;
    const QString record = QString::fromUtf8(table.name) + '.';
    for (const std::uint16_t position :
         companyDictionaryColumns()[std::size_t(own - all.begin())]) {
        const FieldDescription& field = table.fields[position];
        columns.push_back({&field, record + QString::fromUtf8(field.name), (*own)->titleOf(field)});
    }
    return columns;
}

namespace {

// None for a byte: most are the rank of a choice, which only its screen can word.
FieldKind kindOf(const FieldDescription& field)
{
    if (isShortString(field.type) || field.type == FieldType::Characters)
        return FieldKind::Text;
    switch (field.type) {
    case FieldType::Date:
        return FieldKind::Date;
    case FieldType::Real:
        return FieldKind::Double;
    case FieldType::Single:
        return FieldKind::Single;
    case FieldType::Operand:
        return FieldKind::Constant;
    case FieldType::Integer:
        return FieldKind::LongInt;
    case FieldType::Code:
        return field.size == 1 ? FieldKind::None : FieldKind::SmallInt;
    default:
        return FieldKind::None;
    }
}

TListProperty propertiesOf(const TableDescription& table)
{
    TListProperty properties;
    for (const RecordColumn& column : columnsOf(table)) {
        const FieldKind kind = kindOf(*column.field);
        if (kind == FieldKind::None)
            continue;
        const NamedField& named = namedField(column.name);
        TProperty& property = properties.emplace_back();
        property.name = column.name;
        property.longName = column.title;
        DescripteurChamp& champ = property.champ;
        champ.TypeChamp = kind;
        champ.EtatChamp = FieldFlag::InList;
        champ.NomDonnee = column.name;
        champ.CodeFile = named.groupe;
        champ.CodeChamp = named.numero;
        champ.Decimales = int(GenreDecimales::Montants);
        champ.Signe = true;
        champ.Millier = isRealType(kind);
    }
    return properties;
}

} // namespace

void declareRecordColumns()
{
    for (const TableDescription* table : companyDictionary().tables)
        declareListProperties(QString::fromUtf8(table->name),
                              [table] { return propertiesOf(*table); });
}

} // namespace ravo

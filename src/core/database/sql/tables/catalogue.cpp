#include "core/database/sql/tables/catalogue.h"

namespace ravo {

namespace {

using enum ColumnType;

constexpr int mainTable = 1;
constexpr int furtherTable = 2;
constexpr int integerTypeCode = 56;

} // namespace

TableCatalogue::TableCatalogue(const std::vector<TableLayout>& files)
    : fields_{"T_CORRESP",
              {nameColumn("NomFicKQA"),
               nameColumn("NomChampKQA"),
               nameColumn("NomTableSQL"),
               nameColumn("NomChampSQL"),
               nameColumn("FonctionSet"),
               nameColumn("FonctionGet"),
               {"NullSiVide", SmallInteger},
               nameColumn("ValeurNulle"),
               {"Indice", SmallInteger},
               {"Niveau", SmallInteger}}},
      from_{"T_CORRESPFROM", {nameColumn("NomFicKQA"), nameColumn("FromAssocie")}},
      identities_{"T_CORRESPIDENTITY",
                  {nameColumn("TableSQL"), nameColumn("Colonne"), nameColumn("NomSequence")}},
      keys_{"T_CORRESPPK",
            {nameColumn("TableSQL"),
             nameColumn("Colonne"),
             {"NoOrdre", SmallInteger},
             {"Longueur", SmallInteger},
             {"Type", SmallInteger},
             {"Compteur", SmallInteger}}},
      links_{"T_CORRESPTABLE",
             {nameColumn("NomFicKQA"), nameColumn("NomTableSQL"), nameColumn("CleKQA"),
              nameColumn("CleSQL")}}
{
    for (const TableLayout& layout : files) {
        const QString file = nameText(layout.table().name);
        from_.add({file, layout.sqlName()});
        const QStringList parts = layout.mapping().ListeFichiersKQA();
        for (const QString& part : parts.isEmpty() ? QStringList(file) : parts)
            addTable(layout, part, layout.mapping().NomTableSQL(part));
        for (const TableLayout::CurrentTable& current : layout.currentTables())
            addCurrentRow(layout, current);
    }
}

void TableCatalogue::addTable(const TableLayout& layout, const QString& file, const QString& table)
{
    const auto fields = layout.table().fields;
    for (std::size_t i = 0; i < fields.size(); ++i)
        addField(file, fields[i], table, layout.storedColumns()[1 + i], mainTable);

    if (const SharedRow* row = layout.asGuest())
        return links_.add({file, table, nameText(row->guest.link().name), layout.hostLink().name});
    const QString& number = TableLayout::numberColumn;
    identities_.add({table, number, counterKey(layout.table(), {})});
    keys_.add({table, number, 1, int(sizeof(RecordNumber)), integerTypeCode, 1});
    links_.add({file, table, number, number});
}

void TableCatalogue::addCurrentRow(const TableLayout& layout,
                                   const TableLayout::CurrentTable& current)
{
    const QString file = nameText(layout.table().name);
    for (std::size_t i = 0; i < current.fields.size(); ++i)
        addField(file, layout.table().fields[current.fields[i]], current.name, current.columns[i],
                 furtherTable);
    links_.add({file, current.name, nameText(layout.asGuest()->guest.link().name),
                TableLayout::ownerColumn.name});
}

void TableCatalogue::addField(const QString& file, const FieldDescription& field,
                              const QString& table, const SqlColumn& column, int level)
{
    static const QVariant none = "";
    fields_.add({file, nameText(field.name), table, column.name, none, none,
                 int(column.type == Date), none, 0, level});
}

QByteArray TableCatalogue::summary() const
{
    constexpr int namingColumns = 4;
    QString text;
    for (const QVariantList& column : std::span(fields_.values).first(namingColumns)) {
        for (const QVariant& name : column)
            text += name.toString() + ' ';
    }
    return text.toUtf8();
}

std::set<FieldPlacement> TableCatalogue::placements() const
{
    std::set<FieldPlacement> lines;
    for (qsizetype row = 0; row < fields_.count(); ++row) {
        const auto name = [&](int column) { return fields_.values[column][row].toString(); };
        lines.insert({name(0), name(1), name(2), name(3)});
    }
    return lines;
}

std::strong_ordering FieldPlacement::operator<=>(const FieldPlacement& other) const
{
    for (const auto name : {&FieldPlacement::file, &FieldPlacement::field, &FieldPlacement::table,
                            &FieldPlacement::column}) {
        if (const int order = (this->*name).compare(other.*name))
            return order <=> 0;
    }
    return std::strong_ordering::equal;
}

SqlColumn nameColumn(const QString& name)
{
    constexpr int longestName = 255;
    return {name, Text, longestName};
}

QString counterKey(const TableDescription& table, std::string_view field)
{
    return nameText(table.name) + '.' +
           (field.empty() ? TableLayout::numberColumn : nameText(field));
}

} // namespace ravo

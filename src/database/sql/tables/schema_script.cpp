#include "database/sql/tables/schema_script.h"

#include "database/engine/stored_dictionary.h"
#include "database/generated.h"
#include "database/sequences.h"
#include "database/sql/tables/table_layout.h"
#include "runtime/program.h"

#include <QCryptographicHash>
#include <QMap>

namespace ravo {

namespace {

using enum ColumnType;

QString textOf(std::string_view name)
{
    return QString::fromLatin1(QByteArrayView(name));
}

SqlColumn nameColumn(const QString& name)
{
    constexpr int longestName = 255;
    return {name, Text, longestName};
}

// The tables that tell reporting tools which column holds which field, and the counters.
struct Catalogue {
    SqlRows fields{"T_CORRESP",
                   {nameColumn("NomFicKQA"),
                    nameColumn("NomChampKQA"),
                    nameColumn("NomTableSQL"),
                    nameColumn("NomChampSQL"),
                    nameColumn("FonctionSet"),
                    nameColumn("FonctionGet"),
                    {"NullSiVide", SmallInteger},
                    nameColumn("ValeurNulle"),
                    {"Indice", SmallInteger},
                    {"Niveau", SmallInteger}}};
    SqlRows from{"T_CORRESPFROM", {nameColumn("NomFicKQA"), nameColumn("FromAssocie")}};
    SqlRows identities{"T_CORRESPIDENTITY",
                       {nameColumn("TableSQL"), nameColumn("Colonne"), nameColumn("NomSequence")}};
    SqlRows primaryKeys{"T_CORRESPPK",
                        {nameColumn("TableSQL"),
                         nameColumn("Colonne"),
                         {"NoOrdre", SmallInteger},
                         {"Longueur", SmallInteger},
                         {"Type", SmallInteger},
                         {"Compteur", SmallInteger}}};
    SqlRows keys{"T_CORRESPTABLE",
                 {nameColumn("NomFicKQA"), nameColumn("NomTableSQL"), nameColumn("CleKQA"),
                  nameColumn("CleSQL")}};
    SqlRows counters{"T_COMPTEURS", {nameColumn("Compteur"), {"Dernier", BigInteger}}};

    void describe(const TableLayout& layout);
};

void Catalogue::describe(const TableLayout& layout)
{
    constexpr int integerTypeCode = 56;
    const TableDescription& table = layout.table();
    const QString file = textOf(table.name);
    const QString& name = layout.sqlName();

    for (std::size_t i = 0; i < table.fields.size(); ++i) {
        const SqlColumn& column = layout.fieldColumn(i);
        fields.add({file, textOf(table.fields[i].name), name, column.name, "", "",
                    int(column.type == Date), "", 0, 1});
    }
    from.add({file, name});
    identities.add({name, TableLayout::numberColumn, counterKey(table, {})});
    primaryKeys.add(
        {name, TableLayout::numberColumn, 1, int(sizeof(RecordNumber)), integerTypeCode, 1});
    if (!table.indexes.empty()) {
        for (const KeySegment segment : table.indexes.front().segments)
            keys.add({file, name, textOf(table.fields[segment.field].name),
                      layout.fieldColumn(segment.field).name});
    }
    for (const Sequences::Sequence& sequence : Sequences(table))
        counters.add({counterKey(table, sequence.name()), 0});
}

QString conditionOf(const SqlShare& share, const TableLayout& layout, const SqlDialect& dialect)
{
    const auto fields = layout.table().fields;
    QStringList terms;
    for (const SqlShare::Test& test : share.tests) {
        const auto field = std::ranges::find(fields, test.offset, &FieldDescription::offset);
        if (field != fields.end())
            terms << dialect.name(layout.fieldColumn(field - fields.begin()).name) + " = " +
                         QString::number(test.value);
    }
    return terms.join(" AND ");
}

QStringList fileCreation(const TableLayout& layout, const SqlDialect& dialect)
{
    const QString table = dialect.name(layout.sqlName());
    QStringList statements{dialect.tableCreation(layout.sqlName(), layout.columns(), true)};
    for (int index = 1; index <= int(layout.table().indexes.size()); ++index) {
        const QString& column = layout.indexColumn(index).name;
        statements << "CREATE UNIQUE INDEX " + dialect.name(layout.sqlName() + '_' + column) +
                          " ON " + table + " (" + dialect.name(column) + ')';
    }
    QMap<QString, QStringList> views;
    for (const SqlShare& share : layout.mapping().shares())
        views[textOf(share.table)] << conditionOf(share, layout, dialect);
    for (const auto& [view, conditions] : views.asKeyValueRange())
        statements << "CREATE VIEW " + dialect.name(view) + " AS SELECT * FROM " + table +
                          " WHERE " + conditions.join(" OR ");
    return statements;
}

} // namespace

SqlScript creationScript(const Dictionary& dictionary, const SqlDialect& dialect)
{
    SqlScript script;
    Catalogue catalogue;
    for (const TableDescription* table : dictionary.tables) {
        const TableLayout layout(*table);
        catalogue.describe(layout);
        for (const QString& statement : fileCreation(layout, dialect))
            script.push_back({statement, {}});
    }

    SqlRows base{"T_BASE", {nameColumn("Empreinte"), {"Generation", BigInteger}}};
    base.add({layoutDigest(dictionary), 0});
    const SqlRows history{
        "T_INFOBASE", {nameColumn("CodeUser"), nameColumn("Information"), nameColumn("Detail")}};
    const SqlRows duplicates{"T_DUPLICATA",
                             {{"NumSalarie"}, {"NumCloture"}, {"Duplicata", Binary}}};
    for (const SqlRows& rows :
         {base, history, duplicates, changeLogRows(), catalogue.counters, catalogue.fields,
          catalogue.from, catalogue.identities, catalogue.primaryKeys, catalogue.keys}) {
        script.push_back({dialect.tableCreation(rows.table, rows.columns, false), {}});
        std::ranges::move(dialect.insertion(rows), std::back_inserter(script));
    }
    script.push_back(
        {"CREATE UNIQUE INDEX T_DUPLICATA_Cle ON T_DUPLICATA (NumSalarie, NumCloture)", {}});
    script.push_back(InsertionInfoBase(currentUserCode(), "Base créée",
                                       QDate::currentDate().toString(Qt::ISODate)));
    return script;
}

QString layoutDigest(const Dictionary& dictionary)
{
    const std::string description = std::string(dictionary.tag) + describeTables(dictionary);
    return QCryptographicHash::hash(description, QCryptographicHash::Sha256).toHex();
}

SqlRequest InsertionInfoBase(const QString& user, const QString& information, const QString& detail)
{
    return {"INSERT INTO T_INFOBASE (CodeUser, Information, Detail) VALUES (?, ?, ?)",
            {user, information, detail}};
}

SqlRequest MiseAJourServeurInfoBase(const QString& detail)
{
    return {"UPDATE T_INFOBASE SET Detail = ? WHERE Information = 'ServeurPath'", {detail}};
}

QString counterKey(const TableDescription& table, std::string_view field)
{
    return textOf(table.name) + '.' + (field.empty() ? TableLayout::numberColumn : textOf(field));
}

SqlRows changeLogRows()
{
    return {"T_CHANGEMENTS",
            {{"Generation", BigInteger},
             {"Origine", BigInteger},
             {"Fichier", Integer},
             {"Nature", SmallInteger},
             {"NoEnreg", Integer}}};
}

} // namespace ravo

#include "core/database/sql/tables/schema_script.h"

#include "core/database/engine/stored_dictionary.h"
#include "core/database/sequences.h"
#include "core/database/sql/scripts.h"
#include "core/database/sql/tables/catalogue.h"
#include "core/runtime/program.h"

#include <QCryptographicHash>

namespace ravo {

namespace {

using enum ColumnType;

const QStringList rewrittenByEachBatch{"T_SAL", "T_BNSSAL", "T_COTSAL", "T_CUMSAL"};

// The tables of the files, which several files may add columns to, then what rests on them.
class FileTables {
public:
    FileTables(const std::vector<TableLayout>& files, const SqlDialect& dialect) : dialect_(dialect)
    {
        for (const TableLayout& file : files) {
            if (!file.asGuest())
                add(file);
        }
        for (const TableLayout& file : files) {
            if (file.asGuest())
                add(file);
        }
    }

    SqlScript script() const
    {
        SqlScript script;
        for (const QString& table : order_)
            script.push_back({dialect_.tableCreation(table, columns_.at(table), true), {}});
        for (const QString& statement : rest_)
            script.push_back({statement, {}});
        return script;
    }

private:
    void add(const TableLayout& file)
    {
        const auto indexes = std::span(file.storedColumns()).last(file.table().indexes.size());
        for (const QString& table : file.tables()) {
            addColumns(file, table, file.storedColumns());
            for (const SqlColumn& index : indexes)
                rest_ << dialect_.uniqueIndex(table, index.name);
        }
        if (rewrittenByEachBatch.contains(file.sqlName()))
            rest_ << dialect_.roomForRewrites(file.sqlName());
        if (file.asGuest())
            addGuest(file, file.tables().front());
        if (file.isView())
            rest_ << view(file);
        if (const FieldDescription* code = file.mapping().numberedCode())
            rest_ << dialect_.numberingFunction(file.sqlName(),
                                                file.mapping().NomColonneSQL(*code));
    }

    void addColumns(const TableLayout& file, const QString& table, std::vector<SqlColumn> columns)
    {
        std::vector<SqlMark> marks;
        file.mapping().AvantEcriture(SqlStatement::Create, marks, table);
        for (const SqlMark& mark : marks)
            columns.push_back({mark.column, SmallInteger});
        if (!columns_.contains(table))
            order_ << table;
        std::ranges::move(columns, std::back_inserter(columns_[table]));
    }

    void addGuest(const TableLayout& file, const QString& host)
    {
        const QString& link = file.hostLink().name;
        const QString& owner = TableLayout::ownerColumn.name;
        rest_ << dialect_.uniqueIndex(host, file.storedColumns().front().name)
              << "ALTER TABLE " + dialect_.name(host) + " ADD UNIQUE (" + dialect_.name(link) + ')';
        for (const TableLayout::CurrentTable& current : file.currentTables()) {
            addColumns(file, current.name, {TableLayout::ownerColumn});
            rest_ << dialect_.uniqueIndex(current.name, owner)
                  << dialect_.ownership(current.name, owner, host, link);
        }
    }

    QString view(const TableLayout& file) const
    {
        const QString condition =
            file.asGuest()
                ? " WHERE " + dialect_.name(file.storedColumns().front().name) + " IS NOT NULL"
                : QString();
        QStringList parts;
        for (const QString& table : file.tables())
            parts << "SELECT " + dialect_.names(file.storedColumns()) + " FROM " +
                         dialect_.name(table) + condition;
        return "CREATE VIEW " + dialect_.name(file.sqlName()) + " (" +
               dialect_.names(file.columns()) + ") AS " + parts.join(" UNION ALL ");
    }

    const SqlDialect& dialect_;
    QStringList order_;
    std::map<QString, std::vector<SqlColumn>> columns_;
    QStringList rest_;
};

SqlRows counterRows()
{
    return {"T_COMPTEURS", {nameColumn("Compteur"), {"Dernier", BigInteger}}};
}

SqlRows dictionaryRows(const Dictionary& dictionary)
{
    SqlRows rows{"T_DICTIONNAIRE",
                 {{"Identifiant", Integer}, {"Version", BigInteger}, {"Description", Text}}};
    rows.add({dictionary.id, qint64(dictionary.version),
              QString::fromStdString(describeTables(dictionary))});
    return rows;
}

void addTable(SqlScript& script, const SqlRows& rows, const SqlDialect& dialect)
{
    script.push_back({dialect.tableCreation(rows.table, rows.columns, false), {}});
    std::ranges::move(dialect.insertion(rows), std::back_inserter(script));
}

std::vector<SqlRows> ownTables(const Dictionary& dictionary)
{
    SqlRows base{"T_BASE", {nameColumn("Empreinte"), {"Generation", BigInteger}}};
    base.add({layoutDigest(dictionary), 0});
    SqlRows counters = counterRows();
    for (const TableDescription* table : dictionary.tables) {
        for (const Sequences::Sequence& sequence : Sequences(*table))
            counters.add({counterKey(*table, sequence.name()), 0});
    }
    return {base,
            dictionaryRows(dictionary),
            counters,
            changeLogRows(),
            reservationRows(),
            {"T_INFOBASE", {nameColumn("CodeUser"), nameColumn("Information"), {"Detail", Text}}},
            {"T_DUPLICATA", {{"NumSalarie"}, {"NumCloture"}, {"Duplicata", Binary}}}};
}

} // namespace

SqlScript creationScript(const Dictionary& dictionary, const SqlDialect& dialect)
{
    const std::vector<TableLayout> files = layoutsOf(dictionary);
    SqlScript script = FileTables(files, dialect).script();
    for (const auto& tables : {ownTables(dictionary), TableCatalogue(files).tables()}) {
        for (const SqlRows& rows : tables)
            addTable(script, rows, dialect);
    }
    script.push_back(
        {"CREATE UNIQUE INDEX T_DUPLICATA_Cle ON T_DUPLICATA (NumSalarie, NumCloture)", {}});
    script.push_back(InsertionInfoBase(currentUserCode(), "Base créée",
                                       QDate::currentDate().toString(Qt::ISODate)));
    script.push_back(InsertionInfoBase(currentUserCode(), "ServeurPath", scriptFolder()));
    return script;
}

std::vector<TableLayout> layoutsOf(const Dictionary& dictionary)
{
    std::vector<TableLayout> layouts;
    for (const TableDescription* table : dictionary.tables)
        layouts.emplace_back(*table);
    return layouts;
}

SqlScript renewalScript(const Dictionary& dictionary, const std::vector<TableLayout>& rebuilt,
                        const CounterValues& counters, const SqlDialect& dialect)
{
    SqlScript script = FileTables(rebuilt, dialect).script();
    std::vector<SqlRows> tables = TableCatalogue(layoutsOf(dictionary)).tables();
    tables.push_back(counterRows());
    for (const auto& [counter, last] : counters)
        tables.back().add({counter, last});
    for (const SqlRows& rows : tables) {
        script.push_back({"DELETE FROM " + rows.table, {}});
        std::ranges::move(dialect.insertion(rows), std::back_inserter(script));
    }
    script.push_back({"DROP TABLE IF EXISTS T_DICTIONNAIRE", {}});
    addTable(script, dictionaryRows(dictionary), dialect);
    script.push_back({"UPDATE T_BASE SET Empreinte = ?", {layoutDigest(dictionary)}});
    script.push_back(InsertionInfoBase(currentUserCode(), "Structure mise à jour",
                                       QDate::currentDate().toString(Qt::ISODate)));
    return script;
}

QString layoutDigest(const Dictionary& dictionary)
{
    QCryptographicHash hash(QCryptographicHash::Sha256);
    hash.addData(std::string(dictionary.tag) + describeTables(dictionary));
    hash.addData(TableCatalogue(layoutsOf(dictionary)).summary());
    hash.addData(reservationRows().table.toLatin1());
    return hash.result().toHex();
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

SqlRows reservationRows()
{
    constexpr int longestEntry = 255;
    return {"T_RESERVATIONS",
            {{"NoEnreg", Integer}, {"Poste", BigInteger}, {"Entree", Binary, longestEntry}}};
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

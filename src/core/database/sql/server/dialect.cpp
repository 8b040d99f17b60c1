// What the dialects have in common.
#include "core/database/sql/server/dialect.h"

#include "core/database/sql/server/connection_string.h"
#include "core/platform/code_pages.h"
#include "core/runtime/text_forms.h"

#include <QRegularExpression>

namespace ravo {

namespace {

// With `keyLast`, the first column is bound after the others, for a WHERE.
SqlScript forEachRow(const QString& text, const SqlRows& rows, bool keyLast)
{
    SqlScript script;
    for (qsizetype row = 0; row < rows.count(); ++row) {
        QVariantList values;
        for (const QVariantList& column : rows.values)
            values << column[std::min(row, column.size() - 1)];
        if (keyLast)
            values << values.takeFirst();
        script.push_back({text, values});
    }
    return script;
}

// The characters of the code page that folding changes.
QString foldedLetters()
{
    QString letters;
    for (int byte = ' '; byte < 256; ++byte)
        letters += fromCp1252(char(byte));
    return letters.removeIf([](QChar letter) { return foldCharacter(letter) == letter; });
}

} // namespace

void SqlRows::add(const QVariantList& row)
{
    for (qsizetype column = 0; column < row.size(); ++column)
        values[column] << row[column];
}

const SqlDialect* SqlDialect::of(const TStringConnection& items)
{
    const QString provider = items.value(ConnectionKey::Provider).toUpper();
    if (provider.startsWith("POSTGRES"))
        return &postgres();
    if (provider.contains("ORA"))
        return &oracle();
    return provider.contains("SQL") ? &sqlServer() : nullptr;
}

QString SqlDialect::quoted(QString text, QChar open, QChar close)
{
    return open + text.replace(close, QString(2, close)) + close;
}

QString SqlDialect::standardised(QString request, const QString& firstNotNull)
{
    constexpr auto anyCase = QRegularExpression::CaseInsensitiveOption;
    // A quoted text is passed over.
    static const QRegularExpression isNull(R"('[^']*'(*SKIP)(*FAIL)|\bIsNull(?=\s*\())", anyCase);
    static const QRegularExpression noRows(R"(^\s*SELECT\s+(DISTINCT\s+)?TOP\s+0\s)", anyCase);
    request.replace(isNull, firstNotNull);
    if (!request.contains(noRows))
        return request;
    return "SELECT * FROM (" + request.replace(noRows, "SELECT ") + "\n) structure WHERE 1 = 0";
}

QString SqlDialect::expandFunctions(QString request) const
{
    static const QRegularExpression call(
        R"('[^']*'(*SKIP)(*FAIL)|\b(Folded|BitOf|EmployeeKey)\(([^(),]*)(?:, *(\d+))?\))");
    static const QString letters = foldedLetters();
    static const QString from = quoted(letters, '\'', '\'');
    static const QString to = quoted(foldText(letters), '\'', '\'');

    for (auto match = call.match(request); match.hasMatch();) {
        const QString function = match.captured(1), argument = match.captured(2);
        const QString text = function == "Folded"  ? folded(argument, from, to)
                             : function == "BitOf" ? bitOf(argument, match.captured(3).toInt())
                                                   : employeeKey(argument);
        const qsizetype start = match.capturedStart();
        request.replace(start, match.capturedLength(), text);
        match = call.match(request, start + text.size());
    }
    return request;
}

QString SqlDialect::databaseRemoval(const QString& catalog) const
{
    return "DROP DATABASE " + quoted(catalog);
}

QString SqlDialect::names(const std::vector<SqlColumn>& columns) const
{
    QStringList list;
    for (const SqlColumn& column : columns)
        list << name(column.name);
    return list.join(", ");
}

QString SqlDialect::tableCreation(const QString& table, const std::vector<SqlColumn>& columns,
                                  bool keyed) const
{
    QStringList definitions;
    for (const SqlColumn& column : columns) {
        const QString rule = keyed && definitions.isEmpty()      ? " PRIMARY KEY"
                             : column.nullable                   ? ""
                             : column.type == ColumnType::Date   ? ""
                             : column.type == ColumnType::Text   ? " DEFAULT ''"
                             : column.type == ColumnType::Binary ? " DEFAULT " + emptyBinary()
                                                                 : " DEFAULT 0";
        definitions << name(column.name) + ' ' + typeOf(column) + rule;
    }
    return "CREATE TABLE " + name(table) + " (" + definitions.join(", ") + ')';
}

QString SqlDialect::uniqueIndex(const QString& table, const QString& column) const
{
    return "CREATE UNIQUE INDEX " + name(table + '_' + column) + " ON " + name(table) + " (" +
           name(column) + ')';
}

QString SqlDialect::ownership(const QString& table, const QString& column, const QString& owner,
                              const QString& key) const
{
    return "ALTER TABLE " + name(table) + " ADD FOREIGN KEY (" + name(column) + ") REFERENCES " +
           name(owner) + " (" + name(key) + ") ON DELETE CASCADE DEFERRABLE";
}

SqlScript SqlDialect::insertion(const SqlRows& rows) const
{
    const QStringList marks(qsizetype(rows.columns.size()), "?");
    return forEachRow("INSERT INTO " + name(rows.table) + " (" + names(rows.columns) +
                          ") VALUES (" + marks.join(", ") + ')',
                      rows, false);
}

SqlScript SqlDialect::update(const SqlRows& rows) const
{
    QStringList terms;
    for (const SqlColumn& column : rows.columns)
        terms << name(column.name) + " = ?";
    const QString key = terms.takeFirst();
    return forEachRow("UPDATE " + name(rows.table) + " SET " + terms.join(", ") + " WHERE " + key,
                      rows, true);
}

SqlScript SqlDialect::deletion(const SqlRows& rows) const
{
    return forEachRow("DELETE FROM " + name(rows.table) + " WHERE " + names(rows.columns) + " = ?",
                      rows, false);
}

QString SqlDialect::stagedLoad(const QString& table, const std::vector<SqlColumn>& columns,
                               const QString& copy,
                               const std::function<QString(const SqlColumn&)>& conversion) const
{
    std::vector<SqlColumn> texts;
    QStringList values;
    for (const SqlColumn& column : columns) {
        texts.push_back({column.name, ColumnType::Text});
        values << conversion(column);
    }
    texts.push_back({"FinDeLigne", ColumnType::Text});
    return tableCreation("T_CHARGEMENT", texts, false) + ";\n" + copy + "\nINSERT INTO " +
           name(table) + " (" + names(columns) + ") SELECT " + values.join(", ") +
           " FROM T_CHARGEMENT;\nDROP TABLE T_CHARGEMENT;\n";
}

QString SqlDialect::readIfFree(const QString& column, const QString& table) const
{
    return "SELECT " + column + " FROM " + table + " FOR UPDATE SKIP LOCKED";
}

QString SqlDialect::savepoint(int depth) const
{
    return "SAVEPOINT niveau" + QString::number(depth);
}

QString SqlDialect::rollbackTo(int depth) const
{
    return "ROLLBACK TO " + savepoint(depth);
}

} // namespace ravo

#include "core/database/sql/tables/table_export.h"

#include "core/database/read_guard.h"
#include "core/database/sql/tables/column_values.h"
#include "core/platform/paths.h"
#include "core/platform/staged_file.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"

#include <QDir>
#include <QLocale>

namespace ravo {

namespace {

const QString lineEnd = "\r\n";

QString exportedText(const QVariant& value, const SqlColumn& column)
{
    switch (column.type) {
    case ColumnType::Date:
        return value.toDate().toString(Qt::ISODate);
    case ColumnType::Real:
        return QString::number(value.toDouble(), 'g', QLocale::FloatingPointShortest);
    case ColumnType::Binary:
        return value.toByteArray().leftJustified(column.size, '\0').toHex().toUpper();
    default:
        QString text = value.toString();
        for (qsizetype i = 0; i < reservedInExports.size(); ++i)
            text.replace(reservedInExports[i], exportEscapes[i]);
        return text;
    }
}

bool put(QIODevice& file, const QString& text)
{
    const QByteArray bytes = text.toUtf8();
    return file.write(bytes) == bytes.size();
}

// The columns beyond those of the fields come first.
bool writeData(const QString& path, const RecordFile& file, const std::vector<SqlColumn>& columns)
{
    const std::size_t numbers = columns.size() - file.table().fields.size();
    StagedFile data(path);
    QString header;
    for (const SqlColumn& column : columns)
        header += column.name + '|';
    if (!put(data, header + lineEnd))
        return false;

    for (SPREMIERE(file, 0); hasRecord(file.status()); SAVANCER(file, 0)) {
        QString line = numbers == 0 ? QString() : QString::number(file.recordNumber()) + '|';
        for (std::size_t i = numbers; i < columns.size(); ++i) {
            const QVariant value = ConvertFieldKQAtoSQL(file.table().fields[i - numbers],
                                                        columns[i].type, file.buffer());
            line += exportedText(value, columns[i]) + '|';
        }
        if (!put(data, line + lineEnd))
            return false;
    }
    return file.status() != Status::Failed && data.publish();
}

bool writeText(const QString& path, const QString& text, bool replace)
{
    if (replace)
        return StagedFile(path, text.toUtf8()).publish();
    QFile file(path);
    return file.open(QIODevice::Append) && put(file, text) && file.flush();
}

QString definitionOf(const QString& table, const std::vector<SqlColumn>& columns,
                     const SqlDialect& dialect, bool keyed)
{
    QStringList lines;
    for (const SqlColumn& column : columns)
        lines << dialect.name(column.name) + ' ' + dialect.typeOf(column);
    if (keyed)
        lines.front() += " PRIMARY KEY";
    return QStringList{"CREATE TABLE " + dialect.name(table) + " ( ", lines.join(',' + lineEnd),
                       " )", dialect.separator(), lineEnd}
        .join(lineEnd);
}

} // namespace

bool SExporteTableSQL(const QString& table, const RecordFile& file, const SqlDialect& dialect,
                      bool newScript, const QString& dataPath, bool numbered)
{
    std::vector<SqlColumn> columns;
    if (numbered)
        columns.push_back({"NOENREG"});
    for (const FieldDescription& field : file.table().fields)
        columns.push_back(
            columnFor(field, QString::fromLatin1(QByteArrayView(field.name)).toUpper()));

    const ReadGuard reads;
    const QFileInfo data(productPath(dataPath));
    const QString path = data.absoluteFilePath();
    // A line end in the path would start a command of its own in the control file.
    const bool exported = !path.contains('\n') && writeData(path, file, columns) &&
                          writeText(data.dir().filePath(data.completeBaseName() + ".CTL"),
                                    dialect.GenereFichierCTL(table, columns, path), true) &&
                          writeText(data.dir().filePath("CREATEDATABASE.SQL"),
                                    definitionOf(table, columns, dialect, numbered), newScript);
    if (!exported && !reads.failed())
        MAIN_AfficheBoite(Boite::Information, programText(u"SQLEXP").arg(table), path);
    return exported;
}

} // namespace ravo

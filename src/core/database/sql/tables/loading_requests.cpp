#include "core/database/sql/tables/loading_requests.h"

#include "core/database/sql/tables/column_values.h"
#include "core/platform/paths.h"

#include <QDir>
#include <QRegularExpression>

namespace ravo {

namespace {

const QString filesFolder = "FILES/";
const QString indexFolder = "INDEX/";

QString selectiveName(const TableDescription& table, int index)
{
    return filesFolder + nameText(table.name) + '_' + QString::number(index);
}

// The column and the value that the record gives it, which the mapping notes as the loaded one.
std::pair<QString, SqlFragment> selectionOf(TQNUFMapping& mapping, RecordView record, int index)
{
    const FieldDescription& field = *mapping.selectionColumn(index);
    const SqlColumn column = columnFor(field, mapping.NomColonneSQL(field));
    mapping.MemoriseSelection(record, index);
    return {column.name, {"?", {ConvertFieldKQAtoSQL(field, column.type, record)}}};
}

} // namespace

LoadingRequests::LoadingRequests()
{
    for (const QString& folder : {filesFolder, indexFolder}) {
        const QDir requests(productPath("REQUETES/" + folder));
        for (const QFileInfo& file : requests.entryInfoList({"*.SQL"}, QDir::Files))
            texts_[folder + file.completeBaseName().toUpper()] =
                TClassRequete::ChargeTexte(file.absoluteFilePath());
    }
}

bool LoadingRequests::existFor(const TableDescription& table) const
{
    if (texts_.empty())
        return false;
    QStringList names{filesFolder + nameText(table.name), indexFolder + nameText(table.name)};
    for (int index = 1; index <= int(table.indexes.size()); ++index)
        names << selectiveName(table, index);
    return std::ranges::any_of(
        names, [&](const QString& name) { return texts_.contains(name.toUpper()); });
}

QString LoadingRequests::text(const QString& name) const
{
    const auto request = texts_.find(name.toUpper());
    return request == texts_.end() ? QString() : request->second;
}

SqlRequest LoadingRequests::ChargeFileDepannageRequete(TQNUFMapping& mapping, LoadMode& mode,
                                                       RecordView record, int index,
                                                       bool searching) const
{
    using enum LoadMode;
    const QString file = nameText(mapping.table().name);
    const bool selects = searching && mapping.selectionColumn(index);
    TClassRequete request;

    switch (mode) {
    case None:
    case Whole:
        return {};
    case Minimal:
        return {text(filesFolder + file)
                    .replace(QRegularExpression(R"(\A\s*SELECT\s)",
                                                QRegularExpression::CaseInsensitiveOption),
                             "SELECT TOP 0 "),
                {}};
    case Index:
    case Import:
        return {text(indexFolder + file), {}};
    case Selective:
    case ImportSelective:
        request.setText(text(selectiveName(mapping.table(), index)));
        if (request.text().isEmpty())
            break;
        if (!selects)
            return {};
        request.RemplaceParametre("%1", selectionOf(mapping, record, index).second);
        return request.request();
    case SelectiveMultiLine: {
        const QString whole = text(filesFolder + file);
        if (whole.isEmpty() || !selects)
            return {};
        const auto [column, value] = selectionOf(mapping, record, index);
        return {"SELECT * FROM (" + whole + "\n) lignes WHERE " + column + " = ?", value.values};
    }
    case Complete:
        break;
    }
    mode = Complete;
    return {text(filesFolder + file), {}};
}

} // namespace ravo

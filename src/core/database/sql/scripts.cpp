#include "core/database/sql/scripts.h"

#include "core/database/company/bases.h"
#include "core/database/sql/sql_database.h"
#include "core/database/sql/tables/schema_script.h"
#include "core/platform/paths.h"
#include "core/runtime/files.h"
#include "core/runtime/interaction.h"

#include <QDir>
#include <QFileInfo>
#include <QRegularExpression>

namespace ravo {

namespace {

constexpr int messageNoScripts = 415;
const QString installedFolder = "REQUETES/";
// The requests as they last shipped: what tells a copy that was changed from one that is only old.
const QString pristineFolder = "REQUETES/ORIGINE/";

std::optional<QByteArray> contentOf(const QString& path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? std::optional(file.readAll()) : std::nullopt;
}

} // namespace

QStringList statementsOf(const QString& name)
{
    static const QRegularExpression separator(R"(^\s*GO\s*$)",
                                              QRegularExpression::MultilineOption |
                                                  QRegularExpression::CaseInsensitiveOption);
    QStringList statements = TClassRequete::ChargeTexte(requestPath(name)).split(separator);
    statements.removeIf([](const QString& statement) { return statement.trimmed().isEmpty(); });
    if (statements.isEmpty())
        MAIN_AfficheMessage(Boite::Information, messageNoScripts);
    return statements;
}

QString scriptFolder()
{
    return dataFolder() + "/requests";
}

QString requestPath(const QString& name)
{
    const QFileInfo installed(productPath(installedFolder + name));
    return installed.exists() ? installed.absoluteFilePath() : scriptFolder() + '/' + name;
}

std::optional<QStringList> installStoredRequests()
{
    if (!QDir().mkpath(productPath(pristineFolder)))
        return std::nullopt;
    QStringList kept;
    for (const QFileInfo& file : QDir(scriptFolder()).entryInfoList({"SQL*.TXT"})) {
        const QString installedName = installedFolder + file.fileName();
        const QString pristineName = pristineFolder + file.fileName();
        const std::optional<QByteArray> shipped = contentOf(file.filePath());
        const std::optional<QByteArray> installed = contentOf(productPath(installedName));
        const bool changed = QFile::exists(productPath(installedName)) && installed != shipped &&
                             (!installed || installed != contentOf(productPath(pristineName)));
        if (changed)
            kept << file.fileName();
        if (!shipped || !(changed || replaceFile(installedName, *shipped)) ||
            !replaceFile(pristineName, *shipped))
            return std::nullopt;
    }
    return kept;
}

QString withoutComments(QString sql)
{
    static const QRegularExpression comment(R"('[^']*'(*SKIP)(*FAIL)|--[^\n]*)");
    return sql.remove(comment);
}

bool GSOC_ControleRepertoireServeur()
{
    return !statementsOf(scriptDesactiveFK).isEmpty() && !statementsOf(scriptActiveFK).isEmpty();
}

bool EXEC_ScriptSQL(const QString& name, const QStringList& values)
{
    const auto base = sqlDatabase(GSOC_ConnexionADO());
    if (!base)
        return true;
    QStringList statements = statementsOf(name);
    for (int rank = values.size(); rank > 0; --rank) {
        const QString value = QString(values[rank - 1]).replace('\'', "''");
        statements.replaceInStrings('%' + QString::number(rank), value);
    }
    const auto run = [&](const QString& text) { return base->execute({text, {}}).has_value(); };
    return !statements.isEmpty() && std::ranges::all_of(statements, run) &&
           base->execute(MiseAJourServeurInfoBase(QFileInfo(requestPath(name)).path()));
}

} // namespace ravo

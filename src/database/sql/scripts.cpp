#include "database/sql/scripts.h"

#include "database/company/bases.h"
#include "database/sql/sql_database.h"
#include "database/sql/tables/schema_script.h"
#include "platform/paths.h"
#include "runtime/interaction.h"

#include <QFileInfo>
#include <QRegularExpression>

namespace ravo {

namespace {

constexpr int messageNoScripts = 415;

QString scriptPath(const QString& name)
{
    const QFileInfo installed(productPath("REQUETES/" + name));
    return installed.exists() ? installed.absoluteFilePath() : scriptFolder() + '/' + name;
}

// None, and the user is told, when the script is missing or empty.
QStringList statementsOf(const QString& name)
{
    static const QRegularExpression separator(R"(^\s*GO\s*$)",
                                              QRegularExpression::MultilineOption |
                                                  QRegularExpression::CaseInsensitiveOption);
    QStringList statements = TClassRequete::ChargeTexte(scriptPath(name)).split(separator);
    statements.removeIf([](const QString& statement) { return statement.trimmed().isEmpty(); });
    if (statements.isEmpty())
        MAIN_AfficheMessage(Boite::Information, messageNoScripts);
    return statements;
}

} // namespace

QString scriptFolder()
{
    return dataFolder() + "/requests";
}

bool GSOC_ControleRepertoireServeur()
{
    return !statementsOf(scriptDesactiveFK).isEmpty() && !statementsOf(scriptActiveFK).isEmpty();
}

bool EXEC_ScriptSQL(const QString& name)
{
    const auto base = sqlDatabase(GSOC_ConnexionADO());
    if (!base)
        return true;
    const QStringList statements = statementsOf(name);
    const auto run = [&](const QString& text) { return base->execute({text, {}}).has_value(); };
    return !statements.isEmpty() && std::ranges::all_of(statements, run) &&
           base->execute(MiseAJourServeurInfoBase(QFileInfo(scriptPath(name)).path()));
}

} // namespace ravo

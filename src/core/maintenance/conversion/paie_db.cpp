#include "core/maintenance/conversion/paie_db.h"

#include "core/runtime/file_names.h"
#include "core/runtime/texts.h"
#include "core/runtime/trace.h"

#include <QThread>

namespace ravo {

namespace {

// The sessions of a killed program end a moment after it.
constexpr int tries = 50;
constexpr int pauseMs = 200;

} // namespace

QString GetDataBaseNameFromRvb(const QString& path)
{
    DEBUGW_EcritTrace(u" debut GetDataBaseNameFromRvb");
    const QString file = fileNameOf(path);
    DEBUGW_EcritTrace(" 1 : " + file);
    const qsizetype point = file.lastIndexOf('.');
    QString name = point < 0 ? file : file.left(file.indexOf(file.mid(point)));
    while (name.endsWith(' '))
        name.chop(1);
    DEBUGW_EcritTrace(" 2  : " + name + "**");
    DEBUGW_EcritTrace(" fin GetDataBaseNameFromRvb : " + name);
    return name;
}

TPaieDBSQL::TPaieDBSQL(SqlConnection& server, const TStringConnection& account, const QString& name)
    : server_(server), name_(name), items_(account)
{
    items_.set(ConnectionKey::Catalog, name);
}

// A kill may fall between the creation and the mark.
bool TPaieDBSQL::isAbandoned(const QString& mark)
{
    const auto tables =
        session_.value({"SELECT COUNT(*) FROM information_schema.tables"
                        " WHERE table_schema NOT IN ('pg_catalog', 'information_schema')",
                        {}});
    if (!tables || tables->toInt() == 0)
        return tables.has_value();
    const auto marks = session_.value({"SELECT COUNT(*) FROM T_INFOBASE WHERE Detail = ?", {mark}});
    return marks && marks->toInt() > 0;
}

std::optional<QString> TPaieDBSQL::DeleteDatabase()
{
    for (int attempt = 1; !server_.execute({{server_.dialect().databaseRemoval(name_), {}}});
         ++attempt) {
        if (attempt == tries)
            return server_.errorText();
        QThread::msleep(pauseMs);
    }
    return std::nullopt;
}

std::optional<QString> TPaieDBSQL::CreateDatabase(const QString& mark, bool replaceable)
{
    if (session_.open(items_)) {
        const bool abandoned = replaceable && isAbandoned(mark);
        session_.close();
        if (!abandoned)
            return programText(u"CNVEXI");
        if (const auto failure = DeleteDatabase())
            return failure;
    }
    for (const QString& step : server_.dialect().databaseCreation(name_)) {
        if (!server_.execute(SqlRequest{step, {}}))
            return server_.errorText();
    }
    return session_.open(items_) ? std::nullopt : std::optional(session_.errorText());
}

} // namespace ravo

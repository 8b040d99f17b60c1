#include "core/database/company/work_base.h"

#include "core/database/company/set_record.h"
#include "core/database/company/whole_copy.h"
#include "core/database/engine/engine_database.h"
#include "core/database/engine_errors.h"
#include "core/database/sql/tables/schema_script.h"
#include "core/database/sql/tables/server_database.h"
#include "core/database/sql/tables/server_upgrade.h"
#include "core/database/transaction.h"

#include <QFileInfo>

namespace ravo {

namespace {

// Another workstation may have been quicker, which the next connection shows.
void createTables(const TStringConnection& server, const Dictionary& dictionary)
{
    SqlConnection session;
    if (!session.open(server))
        return;
    const SqlDialect& dialect = session.dialect();
    const QString schema = dialect.schemaCreation(server.value(ConnectionKey::Schema));
    if (!session.begin() || !session.execute(SqlRequest{schema, {}}) ||
        !session.execute(creationScript(dictionary, dialect)) || !session.commit())
        session.rollback();
}

// The file goes once its records are on the server. A base that has been written to has its own.
bool takeIn(const QString& path, ServerDatabase& base)
{
    const auto generation = base.queryValue({"SELECT Generation FROM T_BASE", {}});
    if (!generation || generation->toInt() != 0)
        return generation.has_value();
    std::shared_ptr<EngineDatabase> file;
    if (TIREX_ControleRetour(EngineDatabase::open(path, base.dictionary(), file)) != 0 ||
        TIREX_ControleRetour(file->claimExclusiveUse()) != 0)
        return false;
    Transaction transaction(base);
    const bool taken = std::ranges::all_of(base.dictionary().tables,
                                           [&](const TableDescription* table) {
                                               return copyAsItIs(*file, base, table->structure);
                                           }) &&
                       transaction.commit();
    file->close();
    if (taken)
        EngineDatabase::remove(path);
    return taken;
}

} // namespace

BaseDeTravail::BaseDeTravail(const Dictionary& dictionary)
{
    GSOC_EnregistreDictionnaire(dictionary);
    set_.nombre = 1;
    TEntreeBase& entry = set_.bases[0];
    entry.utilisee = 1;
    entry.dictionnaire = std::int16_t(dictionary.id);
}

BaseDeTravail::BaseDeTravail(const QString& path, const Dictionary& dictionary,
                             TStringConnection server, const QString& schema)
    : BaseDeTravail(dictionary)
{
    server.set(ConnectionKey::Schema, schema);
    const auto base = std::make_shared<ServerDatabase>(path, dictionary);
    int error = base->connect(server);
    if (error == EngineError::StatementRefused) {
        createTables(server, dictionary);
        error = base->connect(server);
    }
    if (TIREX_ControleRetour(error) != 0 ||
        (&base->dictionary() != &dictionary && !upgradeServerBase(*base, copyAsItIs)) ||
        (QFileInfo(path).isFile() && !takeIn(path, *base)))
        return;
    set_.connexion = std::uint32_t(base->handle());
    set_.bases[0].chemin = path;
    keepOpen(set_.bases[0], base);
}

BaseDeTravail::BaseDeTravail(const QString& path, const Dictionary& dictionary)
    : BaseDeTravail(dictionary)
{
    TEntreeBase& entry = set_.bases[0];
    if (!QFileInfo::exists(path) &&
        TIREX_ControleRetour(EngineDatabase::create(path, dictionary)) != 0)
        return;
    std::shared_ptr<EngineDatabase> base;
    const auto open = [&] {
        return TIREX_ControleRetour(EngineDatabase::open(path, dictionary, base)) == 0;
    };
    if (!open())
        return;
    if (&base->dictionary() != &dictionary) {
        const bool upgraded = upgradeWorkBase(*base, dictionary);
        base->close();
        if (!upgraded || !open())
            return;
    }
    entry.chemin = path;
    keepOpen(entry, std::move(base));
}

BaseDeTravail::~BaseDeTravail()
{
    closeEntry(set_.bases[0]);
}

} // namespace ravo

#include "core/database/company/whole_copy.h"

#include "core/database/company/progress_run.h"
#include "core/database/company/record_converter.h"
#include "core/database/engine/engine_database.h"
#include "core/database/engine/engine_table.h"
#include "core/database/engine_errors.h"
#include "core/database/sql/tables/server_database.h"
#include "core/database/sql/tables/server_table.h"
#include "core/database/transaction.h"
#include "core/runtime/files.h"
#include "core/runtime/texts.h"

#include <QFile>

namespace ravo {

namespace {

// Calls `use` with the table of either kind of base.
auto withTable(Database& base, const TableDescription& layout, auto use)
{
    if (auto* server = dynamic_cast<ServerDatabase*>(&base))
        return use(server->table(layout));
    return use(static_cast<EngineDatabase&>(base).table(layout));
}

// Stores records under their own numbers. A refusal is a failure here.
class Loader {
public:
    Loader(Database& base, const TableDescription& layout) : base_(base), layout_(layout) {}

    // The record is in `buffer()`.
    bool add()
    {
        auto* server = dynamic_cast<ServerDatabase*>(&base_);
        if (!server) {
            auto& table = static_cast<EngineDatabase&>(base_).table(layout_);
            return told(table.create(bytesToFill(image_), true) == EngineTable::Outcome::Done);
        }
        images_.push_back(image_);
        constexpr std::size_t batchBytes = 4 * 1024 * 1024;
        return images_.size() * layout_.bufferSize < batchBytes || flush();
    }

    bool flush()
    {
        auto* server = dynamic_cast<ServerDatabase*>(&base_);
        return !server || images_.empty() ||
               told(server->table(layout_).append(std::exchange(images_, {})));
    }

    RecordBytes buffer() { return bytesToFill(image_); }

private:
    bool told(bool stored)
    {
        if (!stored && !base_.transactionFailed())
            base_.fail(EngineError::DuplicateKey);
        return stored;
    }

    Database& base_;
    const TableDescription& layout_;
    RecordImage image_ = RecordImage(qsizetype(layout_.bufferSize), '\0');
    std::vector<RecordImage> images_;
};

} // namespace

bool GSOC_CopieStructure(Database& from, Database& to, int structure,
                         const RecordCompletion& complete)
{
    const TableDescription* oldLayout = from.dictionary().byStructure(structure);
    const TableDescription* newLayout = to.dictionary().byStructure(structure);
    if (!oldLayout || !newLayout)
        return true;
    const RecordFile source;
    if (!opened(SOUVRIRSTRUCTURE(source, structure, from)))
        return false;

    // An inner level on a server would remember every record.
    std::optional<Transaction> transaction;
    if (!to.isSql() || !to.inTransaction())
        transaction.emplace(to);
    const RecordConverter converter(*oldLayout, *newLayout);
    Loader target(to, *newLayout);
    for (SPREMIERE(source, 0); hasRecord(source.status()); SAVANCER(source, 0)) {
        converter.convert(source.buffer(), target.buffer());
        if (complete)
            complete(*oldLayout, source.buffer(), target.buffer());
        if (!target.add())
            return false;
    }
    const auto numbering =
        withTable(from, *oldLayout, [](auto& table) { return table.sequences(); });
    return source.status() != Status::Failed && target.flush() && numbering &&
           withTable(to, *newLayout,
                     [&](auto& table) { return table.continueSequences(*numbering); }) &&
           (!transaction || transaction->commit());
}

bool fillNewBase(Database& from, const QString& path, const Dictionary& dictionary,
                 const QString& label, FileCopy copy)
{
    std::shared_ptr<EngineDatabase> base;
    if (TIREX_ControleRetour(EngineDatabase::create(path, dictionary)) != 0 ||
        TIREX_ControleRetour(EngineDatabase::open(path, dictionary, base)) != 0)
        return false;

    const auto tables = from.dictionary().tables;
    Transaction transaction(*base);
    const int outcome = ExecuteAvecProgression(1, int(tables.size()), label, [&](int n) {
        return copy(from, *base, tables[n - 1]->structure) ? 0 : progressFailed;
    });
    const bool filled = outcome != progressFailed && transaction.commit();
    transaction.rollback();
    base->close();
    return filled;
}

// No company can have the name that it is written under.
CopieDeSociete::CopieDeSociete(const QString& path, const TDescripteurBase* set)
    : path_(path), aside_(aside(path))
{
    Database* base = databaseOf(set);
    complete_ =
        base &&
        fillNewBase(*base, aside_, *GSOC_Dictionnaire(set), programText(u"BASCOP"), copyAsItIs) &&
        QFile::setPermissions(aside_, QFile::permissions(base->path()));
}

CopieDeSociete::~CopieDeSociete()
{
    EngineDatabase::remove(aside_);
}

bool CopieDeSociete::publish()
{
    return complete_ && TIREX_ControleRetour(EngineDatabase::rename(aside_, path_)) == 0;
}

} // namespace ravo

#include "core/database/sql/tables/server_upgrade.h"

#include "core/database/company/progress_run.h"
#include "core/database/engine/engine_database.h"
#include "core/database/engine/engine_table.h"
#include "core/database/engine_errors.h"
#include "core/database/record_backend.h"
#include "core/database/sequences.h"
#include "core/database/sql/tables/catalogue.h"
#include "core/database/sql/tables/schema_script.h"
#include "core/database/sql/tables/server_database.h"
#include "core/database/transaction.h"
#include "core/runtime/texts.h"

#include <QTemporaryDir>
#include <QThread>

namespace ravo {

namespace {

constexpr int rowsAtATime = 2000;
// A server still counts a session for a moment after it has ended.
constexpr int looksForOthers = 20;
constexpr int pauseMs = 100;

QStringList tablesOf(const TableLayout& file)
{
    QStringList tables = file.tables();
    for (const TableLayout::CurrentTable& current : file.currentTables())
        tables << current.name;
    return tables;
}

class ServerUpgrade {
public:
    explicit ServerUpgrade(ServerDatabase& base)
        : base_(base), old_(base.dictionary()), new_(base.programDictionary())
    {
    }

    bool run(const RefillFile& refill)
    {
        if (!claimExclusiveUse() || !readCatalogue())
            return false;
        chooseTables();
        return openCopy() && forEachOldFile([this](const auto& table) { return save(table); }) &&
               base_.takeProgramLayout() && base_.change(removalScript(), std::nullopt) &&
               base_.change(renewalScript(new_, rebuilt_, carriedCounters(), dialect()),
                            std::nullopt) &&
               forEachOldFile(
                   [&](const auto& table) { return refill(*copy_, base_, table.structure); });
    }

private:
    const SqlDialect& dialect() const { return base_.dialect(); }

    bool refuse(int code)
    {
        base_.fail(code);
        return false;
    }

    bool claimExclusiveUse()
    {
        const QStringList statements = dialect().exclusiveUse("T_BASE");
        if (statements.isEmpty())
            return refuse(EngineError::NoServerUpgrade);
        for (int look = 0; look < looksForOthers; ++look, QThread::msleep(pauseMs)) {
            int others = 0;
            for (const QString& statement : statements) {
                if (!read(statement, [&](const QSqlQuery& row) { others = row.value(0).toInt(); }))
                    return false;
            }
            if (others == 0)
                return true;
        }
        return refuse(EngineError::OthersConnected);
    }

    bool read(const QString& query, const SqlConnection::RowReader& reader)
    {
        return base_.read({query, {}}, reader);
    }

    bool readCatalogue()
    {
        const auto text = [](const QSqlQuery& row, int n) { return row.value(n).toString(); };
        return read(
                   "SELECT NomFicKQA, NomChampKQA, NomTableSQL, NomChampSQL FROM T_CORRESP",
                   [&](const QSqlQuery& row) {
                       placements_.insert({text(row, 0), text(row, 1), text(row, 2), text(row, 3)});
                       oldTables_.insert(text(row, 2));
                   }) &&
               read("SELECT NomFicKQA, FromAssocie FROM T_CORRESPFROM",
                    [&](const QSqlQuery& row) { sources_[text(row, 0)] = text(row, 1); }) &&
               read("SELECT Compteur, Dernier FROM T_COMPTEURS", [&](const QSqlQuery& row) {
                   counters_[text(row, 0)] = row.value(1).toLongLong();
               });
    }

    QString sourceOf(const TableDescription& old) { return sources_[nameText(old.name)]; }

    void markStale(const TableLayout& file)
    {
        for (const QString& table : tablesOf(file))
            stale_.insert(table);
    }

    bool isStale(const TableLayout& file) const
    {
        return std::ranges::any_of(tablesOf(file),
                                   [this](const QString& table) { return stale_.contains(table); });
    }

    // The tables that gain or lose a column. Answers whether one of them is no longer wanted.
    bool markMovedFields(const std::vector<TableLayout>& files)
    {
        const std::set<FieldPlacement> wanted = TableCatalogue(files).placements();
        std::vector<FieldPlacement> moved;
        std::ranges::set_symmetric_difference(placements_, wanted, std::back_inserter(moved));
        for (const FieldPlacement& field : moved)
            stale_.insert(field.table);

        std::set<QString> unwanted = oldTables_;
        for (const FieldPlacement& field : wanted)
            unwanted.erase(field.table);
        return !unwanted.empty();
    }

    void chooseTables()
    {
        std::vector<TableLayout> files = layoutsOf(new_);
        // Nothing says which view joined a table that goes.
        const bool tableGoes = markMovedFields(files);
        for (const TableLayout& file : files) {
            const TableDescription* old = old_.byStructure(file.table().structure);
            if (!old || !sameLayout(*old, file.table()) || sourceOf(*old) != file.sqlName() ||
                (tableGoes && file.isView()))
                markStale(file);
        }
        // Files that share a table are rebuilt together.
        for (std::size_t known = 0; std::exchange(known, stale_.size()) != stale_.size();) {
            for (const TableLayout& file : files) {
                if (isStale(file))
                    markStale(file);
            }
        }
        for (TableLayout& file : files) {
            if (isStale(file))
                rebuilt_.push_back(std::move(file));
        }
        chooseOldFiles();
    }

    // Those that go, and those that are rebuilt; a guest needs its host's records, so it is last.
    void chooseOldFiles()
    {
        for (const TableDescription* old : old_.tables) {
            if (!new_.byStructure(old->structure))
                oldFiles_.push_back(old);
        }
        for (const bool guests : {false, true}) {
            for (const TableLayout& file : rebuilt_) {
                const TableDescription* old = old_.byStructure(file.table().structure);
                if (old && bool(file.asGuest()) == guests)
                    oldFiles_.push_back(old);
            }
        }
    }

    bool forEachOldFile(const std::function<bool(const TableDescription&)>& work)
    {
        return progressFailed !=
               ExecuteAvecProgression(1, int(oldFiles_.size()), programText(u"BASMAJ"), [&](int n) {
                   return work(*oldFiles_[n - 1]) ? 0 : progressFailed;
               });
    }

    bool openCopy()
    {
        const QString path = folder_.filePath("ANCIENNE.RVB");
        int error = folder_.isValid() ? EngineDatabase::create(path, old_) : EngineError::DiskFull;
        if (error == 0)
            error = EngineDatabase::open(path, old_, copy_);
        return error == 0 || refuse(error);
    }

    // Whatever their names were, the first columns are the record number and the fields.
    bool readRows(const TableLayout& old, RecordNumber after, std::vector<RecordImage>& rows)
    {
        rows.clear();
        return base_.read({"SELECT * FROM " + dialect().name(sourceOf(old.table())) +
                               " WHERE NoEnreg > ? ORDER BY NoEnreg"
                               " OFFSET 0 ROWS FETCH NEXT ? ROWS ONLY",
                           {int(after), rowsAtATime}},
                          [&](const QSqlQuery& row) { rows.push_back(old.read(row)); });
    }

    bool save(const TableDescription& table)
    {
        const TableLayout old(table);
        std::vector<RecordImage> rows;
        RecordNumber last = 0;
        do {
            if (!readRows(old, last, rows) || !keep(table, rows))
                return false;
            last = rows.empty() ? last : numberOf(viewOf(rows.back()));
        } while (rows.size() == rowsAtATime);
        return true;
    }

    bool keep(const TableDescription& table, std::vector<RecordImage>& rows)
    {
        if (rows.empty())
            return true;
        Transaction transaction(*copy_);
        for (RecordImage& row : rows) {
            if (row.isNull())
                return refuse(EngineError::ValueOutOfRange);
            const auto outcome = copy_->table(table).create(bytesToFill(row), true);
            if (outcome != EngineTable::Outcome::Done)
                return outcome == EngineTable::Outcome::Refused &&
                       refuse(EngineError::DuplicateKey);
        }
        return transaction.commit();
    }

    // Never in cascade: a view that somebody added refuses the upgrade rather than vanish.
    SqlScript removalScript()
    {
        SqlScript script;
        for (const TableDescription* old : oldFiles_) {
            if (!oldTables_.contains(sourceOf(*old)))
                script.push_back({"DROP VIEW " + dialect().name(sourceOf(*old)), {}});
        }
        QStringList tables;
        for (const QString& table : stale_) {
            if (oldTables_.contains(table))
                tables << dialect().name(table);
        }
        for (const TableLayout& file : rebuilt_) {
            // Other tables refer to a host's, which must go after them.
            if (file.asHost() && tables.removeOne(dialect().name(file.sqlName())))
                tables << dialect().name(file.sqlName());
            if (file.mapping().numberedCode())
                script.push_back({"DROP FUNCTION IF EXISTS GetMatriculeMaxPlusUn", {}});
        }
        if (!tables.isEmpty())
            script.push_back({"DROP TABLE " + tables.join(", "), {}});
        return script;
    }

    CounterValues carriedCounters()
    {
        CounterValues carried;
        for (const TableDescription* table : new_.tables) {
            const TableDescription* old = old_.byStructure(table->structure);
            for (const Sequences::Sequence& sequence : Sequences(*table))
                carried[counterKey(*table, sequence.name())] =
                    old ? counters_[counterKey(*old, sequence.name())] : 0;
        }
        return carried;
    }

    ServerDatabase& base_;
    const Dictionary& old_;
    const Dictionary& new_;

    // What the server's own tables say of the old layout.
    std::set<FieldPlacement> placements_;
    std::set<QString> oldTables_;
    std::map<QString, QString> sources_; // the table or the view of each file
    CounterValues counters_;

    std::set<QString> stale_; // the tables to drop, to create, or both
    std::vector<TableLayout> rebuilt_;
    std::vector<const TableDescription*> oldFiles_;

    const QTemporaryDir folder_; // only its owner may enter it
    std::shared_ptr<EngineDatabase> copy_;
};

} // namespace

// No inner level: it would remember every record, so as to undo it.
bool upgradeServerBase(ServerDatabase& base, const RefillFile& refill)
{
    std::optional<Transaction> alone;
    if (!base.inTransaction())
        alone.emplace(base);
    if (base.transactionFailed() || !ServerUpgrade(base).run(refill))
        return base.abandonTransaction();
    return !alone || alone->commit();
}

} // namespace ravo

// What the record interface costs over SQLite alone: the same reads by key, walks and rewrites of
// payslip lines, through the verbs and in bare SQL. Compare each "Verbs" line with its "Bare" one.
#include "core/database/database.h"
#include "core/database/engine/engine_database.h"
#include "core/database/record_file.h"
#include "core/database/transaction.h"
#include "core/runtime/stored_types.h"

#include <QTemporaryDir>
#include <benchmark/benchmark.h>
#include <sqlite3.h>

#include <cstdlib>

namespace ravo {
namespace {

constexpr int employees = 1000;
constexpr int linesEach = 30;
constexpr int lineCount = employees * linesEach;
constexpr int keyStride = 7919; // a prime: visits every line, out of order

struct Line {
    RecordPosition NoEnreg;
    UInt16 Salarie;
    UInt16 Rubrique;
    Real Montant;
    Byte Reste[484] = {};
};

constexpr FieldDescription fields[] = {{"Salarie", FieldType::Code, 4, 2},
                                       {"Rubrique", FieldType::Code, 6, 2},
                                       {"Montant", FieldType::Real, 8, 8},
                                       {"Reste", FieldType::Bytes, 16, 484}};
constexpr KeySegment key[] = {{0}, {1}};
constexpr IndexDescription indexes[] = {{key, true}};
constexpr TableDescription lines{"F_LIGNE", "", "", "", 0, 1, sizeof(Line), fields, indexes};
constexpr const TableDescription* tables[] = {&lines};
constexpr Dictionary dictionary{"TEST", 1, 1, tables, {}};

void require(bool condition)
{
    if (!condition)
        std::abort();
}

void setKey(Line& line, int rank)
{
    line.Salarie = std::uint16_t(rank / linesEach);
    line.Rubrique = std::uint16_t(rank % linesEach);
}

class Verbs {
public:
    Verbs()
    {
        const QString path = folder_.filePath("verbs");
        require(EngineDatabase::create(path, dictionary) == 0 &&
                EngineDatabase::open(path, dictionary, base_) == 0 &&
                opened(SOUVRIRSTRUCTURE(file_, lines, *base_)));
        begin();
        for (int rank = 0; rank < lineCount; ++rank) {
            setKey(*file_, rank);
            require(written(SCREER(file_)));
        }
        commit();
    }

    void begin() { transaction_.emplace(*base_); }
    void commit() { require(transaction_->commit()); }

    void read(int rank)
    {
        setKey(*file_, rank);
        require(found(SCHERCHER(file_, 1)));
    }
    int walk(bool rewrite)
    {
        int count = 0;
        for (Line& line : records(file_, 1)) {
            ++count;
            line.Montant += 1;
            require(!rewrite || written(SMODIFIER(file_)));
        }
        return count;
    }

private:
    QTemporaryDir folder_;
    std::shared_ptr<EngineDatabase> base_;
    File<Line> file_;
    std::optional<Transaction> transaction_;
};

// The schema that one would write by hand, with the engine's settings.
class Bare {
public:
    Bare()
    {
        sqlite3_open_v2(qPrintable(folder_.filePath("bare")), &connection_,
                        SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE | SQLITE_OPEN_NOMUTEX, nullptr);
        execute("PRAGMA synchronous = FULL; PRAGMA cache_size = -65536;"
                "CREATE TABLE lines(id INTEGER PRIMARY KEY, employee, item, data);"
                "CREATE UNIQUE INDEX by_key ON lines(employee, item)");
        sqlite3_stmt* insert = prepare("INSERT INTO lines VALUES (NULL, ?1, ?2, zeroblob(496))");
        begin();
        for (int rank = 0; rank < lineCount; ++rank) {
            bindKey(insert, rank);
            run(insert);
        }
        commit();
        byKey_ = prepare("SELECT id, data FROM lines WHERE employee = ?1 AND item = ?2");
        all_ = prepare("SELECT id, data FROM lines ORDER BY employee, item");
        update_ = prepare("UPDATE lines SET data = ?2 WHERE id = ?1");
    }
    ~Bare()
    {
        while (sqlite3_stmt* statement = sqlite3_next_stmt(connection_, nullptr))
            sqlite3_finalize(statement);
        sqlite3_close(connection_);
    }

    void begin() { execute("BEGIN IMMEDIATE"); }
    void commit() { execute("COMMIT"); }

    void read(int rank)
    {
        bindKey(byKey_, rank);
        require(fetch(byKey_));
        sqlite3_reset(byKey_);
    }
    int walk(bool rewrite)
    {
        int count = 0;
        for (; fetch(all_); ++count) {
            line_.Montant += 1;
            if (!rewrite)
                continue;
            sqlite3_bind_int64(update_, 1, line_.NoEnreg);
            sqlite3_bind_blob(update_, 2, data(), sizeof line_ - sizeof line_.NoEnreg,
                              SQLITE_STATIC);
            run(update_);
        }
        sqlite3_reset(all_);
        return count;
    }

private:
    void execute(const char* text)
    {
        require(sqlite3_exec(connection_, text, nullptr, nullptr, nullptr) == 0);
    }
    sqlite3_stmt* prepare(const char* text)
    {
        sqlite3_stmt* statement = nullptr;
        require(sqlite3_prepare_v2(connection_, text, -1, &statement, nullptr) == 0);
        return statement;
    }
    static void run(sqlite3_stmt* statement)
    {
        require(sqlite3_step(statement) == SQLITE_DONE);
        sqlite3_reset(statement);
    }
    static void bindKey(sqlite3_stmt* statement, int rank)
    {
        sqlite3_bind_int(statement, 1, rank / linesEach);
        sqlite3_bind_int(statement, 2, rank % linesEach);
    }
    char* data() { return reinterpret_cast<char*>(&line_) + sizeof line_.NoEnreg; }
    bool fetch(sqlite3_stmt* query)
    {
        if (sqlite3_step(query) != SQLITE_ROW)
            return false;
        line_.NoEnreg = RecordNumber(sqlite3_column_int64(query, 0));
        const void* stored = sqlite3_column_blob(query, 1);
        std::memcpy(data(), stored, sqlite3_column_bytes(query, 1));
        return true;
    }

    QTemporaryDir folder_;
    sqlite3* connection_ = nullptr;
    sqlite3_stmt* byKey_ = nullptr;
    sqlite3_stmt* all_ = nullptr;
    sqlite3_stmt* update_ = nullptr;
    Line line_;
};

// A batch reads inside its transaction, a screen outside any.
template <typename Store>
void ReadByKey(benchmark::State& state)
{
    const bool inTransaction = state.range(0);
    Store store;
    if (inTransaction)
        store.begin();
    int rank = 0;
    for (auto _ : state)
        store.read(rank = (rank + keyStride) % lineCount);
    if (inTransaction)
        store.commit();
    state.SetItemsProcessed(state.iterations());
}

template <typename Store>
void Walk(benchmark::State& state)
{
    Store store;
    for (auto _ : state)
        require(store.walk(false) == lineCount);
    state.SetItemsProcessed(state.iterations() * lineCount);
}

template <typename Store>
void Rewrite(benchmark::State& state)
{
    Store store;
    for (auto _ : state) {
        store.begin();
        require(store.walk(true) == lineCount);
        store.commit();
    }
    state.SetItemsProcessed(state.iterations() * lineCount);
}

BENCHMARK(ReadByKey<Verbs>)->ArgName("transaction")->Arg(0)->Arg(1);
BENCHMARK(ReadByKey<Bare>)->ArgName("transaction")->Arg(0)->Arg(1);
BENCHMARK(Walk<Verbs>)->Unit(benchmark::kMillisecond);
BENCHMARK(Walk<Bare>)->Unit(benchmark::kMillisecond);
BENCHMARK(Rewrite<Verbs>)->Unit(benchmark::kMillisecond);
BENCHMARK(Rewrite<Bare>)->Unit(benchmark::kMillisecond);

} // namespace
} // namespace ravo

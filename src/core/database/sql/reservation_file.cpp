#include "core/database/sql/reservation_file.h"

#include "core/database/engine_errors.h"
#include "core/database/keys.h"
#include "core/database/record_backend.h"
#include "core/database/sql/scripts.h"
#include "core/database/sql/server/connection.h"
#include "core/database/sql/tables/row_store.h"
#include "core/database/sql/tables/schema_script.h"

#include <QDeadlineTimer>
#include <QRandomGenerator>
#include <QThread>

namespace ravo {

namespace {

constexpr int requestReservations = 9999;
// Above every record lock. The locks of the workstations follow it.
constexpr qint64 fileLock = qint64(1) << 62;
constexpr int patienceMs = 30'000;
constexpr int pauseMs = 10;

class ReservationFile : public RecordBackend {
public:
    explicit ReservationFile(const TableDescription& table) : table_(table), rows_(table) {}

    bool open(const TStringConnection& company)
    {
        TClassRequete stored;
        if (!stored.ChargeRequete(requestReservations))
            return fail(EngineError::FileNotFound);
        connection_.ADO_SetFileLog(requestLog);
        if (!check(connection_.open(company)) || !run(dialect().sideSessionSettings()))
            return false;
        request_.text = dialect().translate(withoutComments(stored.text()));
        return waitForLock(workstation_) && load();
    }

    // The server would free the lock too, but only a moment after we have left.
    ~ReservationFile() override
    {
        if (connection_.isOpen())
            connection_.execute(dialect().unlock({workstation_}));
    }

    const TableDescription& table() const override { return table_; }

    Status first(RecordBytes buffer, int index) override
    {
        return load() ? read(buffer, index, Direction::Forward, {}) : Status::Failed;
    }

    Status last(RecordBytes buffer, int index) override
    {
        return load() ? read(buffer, index, Direction::Backward, endPlace(table_, index))
                      : Status::Failed;
    }

    Status next(RecordBytes buffer, int index) override
    {
        return current_.isNull() ? first(buffer, index)
                                 : read(buffer, index, Direction::Forward, placeAfter(here(index)));
    }

    Status previous(RecordBytes buffer, int index) override
    {
        return current_.isNull() ? last(buffer, index)
                                 : read(buffer, index, Direction::Backward, here(index));
    }

    Status search(RecordBytes buffer, int index, bool) override
    {
        if (!load())
            return Status::Failed;
        const Place key =
            index == 0 ? placeOfNumber(numberOf(buffer)) : keyOf(table_, index, buffer);
        const Status status = read(buffer, index, Direction::Forward, key);
        return hasRecord(status) && here(index).starts_with(key) ? Status::Done : status;
    }

    Status create(RecordBytes buffer, WriteMode) override
    {
        hold(true);
        const bool created = held_ && load() && insert(buffer);
        hold(false);
        return created ? Status::Done : Status::Failed;
    }

    Status modify(RecordBytes, WriteMode) override { return Status::RewriteRefused; }

    Status remove(RecordBytes buffer, WriteMode) override
    {
        const bool removed =
            run({{"DELETE FROM T_RESERVATIONS WHERE NoEnreg = ?", {qint64(numberOf(buffer))}}});
        return removed ? Status::None : Status::Failed;
    }

    FileCounts counts(bool) override
    {
        return load() ? FileCounts{.freePlaces = 1, .used = rows_.size()}
                      : FileCounts{.failed = true};
    }

    RecordNumber currentRecord() const override
    {
        return current_.isNull() ? 0 : numberOf(viewOf(current_));
    }

    // Only the whole file is locked.
    Status lock(RecordBytes, RecordNumber) override { return Status::Failed; }
    Status unlock(RecordNumber) override { return Status::NotUnlocked; }

    void hold(bool hold) override
    {
        if (hold && holds_++ == 0)
            held_ = waitForLock(fileLock);
        else if (!hold && --holds_ == 0 && std::exchange(held_, false))
            run(dialect().unlock({fileLock}));
    }

private:
    const SqlDialect& dialect() const { return connection_.dialect(); }

    // A failure that repeats is told once. That of a lost server has its own rule.
    bool fail(int code)
    {
        if (std::exchange(lastError_, code) != code || code == EngineError::Disconnected)
            TIREX_ControleRetour(code);
        return false;
    }

    bool check(bool succeeded)
    {
        if (succeeded)
            lastError_ = 0;
        return succeeded || fail(connection_.error());
    }

    bool run(const SqlScript& script) { return check(connection_.execute(script).has_value()); }

    std::optional<bool> tryLock(qint64 id)
    {
        const std::optional<QVariant> taken = connection_.value(dialect().lock(id));
        return check(taken.has_value()) ? std::optional(taken->toBool()) : std::nullopt;
    }

    bool waitForLock(qint64 id)
    {
        for (const QDeadlineTimer deadline(patienceMs); !deadline.hasExpired();) {
            if (const std::optional<bool> taken = tryLock(id); taken != false)
                return taken.has_value();
            QThread::msleep(pauseMs);
        }
        return fail(EngineError::Busy);
    }

    bool load()
    {
        std::map<qint64, std::vector<RecordImage>> byWorkstation;
        const auto keep = [&](const QSqlQuery& row) {
            RecordImage entry =
                row.value(2).toByteArray().leftJustified(table_.bufferSize, '\0', true);
            positionOf(bytesToFill(entry)) = row.value(0).toUInt();
            byWorkstation[row.value(1).toLongLong()].push_back(entry);
        };
        rows_.clear();
        if (!check(connection_.query(request_, keep)))
            return false;
        for (const auto& [workstation, entries] : byWorkstation) {
            // A lock that can be taken proves that its workstation is gone.
            const std::optional<bool> gone =
                workstation == workstation_ ? false : tryLock(workstation);
            if (!gone.has_value() || (*gone && !purge(workstation)))
                return false;
            for (const RecordImage& entry : entries) {
                if (!*gone)
                    rows_.put(numberOf(viewOf(entry)), entry);
            }
        }
        return true;
    }

    bool purge(qint64 workstation)
    {
        const bool purged = run({{"DELETE FROM T_RESERVATIONS WHERE Poste = ?", {workstation}}});
        return run(dialect().unlock({workstation})) && purged;
    }

    bool insert(RecordBytes buffer)
    {
        const RecordImage highest = rows_.seek(0, Direction::Backward, endPlace(table_, 0)).image;
        const RecordNumber number = highest.isNull() ? 1 : numberOf(viewOf(highest)) + 1;
        SqlRows rows = reservationRows();
        rows.add({qint64(number), workstation_, imageOf(buffer)});
        if (!run(dialect().insertion(rows)))
            return false;
        positionOf(buffer) = number;
        current_ = imageOf(buffer);
        return true;
    }

    Place here(int index) const { return placeOf(table_, index, viewOf(current_)); }

    Status read(RecordBytes buffer, int index, Direction direction, const Place& bound)
    {
        current_ = rows_.seek(index, direction, bound).image;
        std::ranges::copy(viewOf(current_), buffer.begin());
        return current_.isNull() ? Status::None : Status::Read;
    }

    const TableDescription& table_;
    // Held for as long as the file is open, and written in each entry.
    const qint64 workstation_ = fileLock + 1 + QRandomGenerator::system()->bounded(fileLock - 1);
    SqlConnection connection_;
    SqlRequest request_;
    RowStore rows_; // as the last first(), last() or search() found them
    RecordImage current_;
    int holds_ = 0;
    bool held_ = false;
    int lastError_ = 0;
};

} // namespace

RecordFile openReservationFile(const TStringConnection& company, const TableDescription& table)
{
    const RecordFile file;
    if (auto backend = std::make_unique<ReservationFile>(table); backend->open(company))
        file.attach(std::move(backend));
    return file;
}

bool isReservationFile(const RecordFile& file)
{
    return file && dynamic_cast<const ReservationFile*>(&file.backend());
}

} // namespace ravo

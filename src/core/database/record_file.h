// The record interface: file variables and the verbs that read and write through them, the same
// for the program's own files, the engine and SQL.
//
//     File<F_ENF> enfants = fichiers.add<F_ENF>();
//     SVIDER(enfants);
//     enfants->SA_No_Salarie = numero;
//     for (const F_ENF& enfant : recordsOf(enfants, 1, &F_ENF::SA_No_Salarie))
//         ...
#pragma once

#include "core/database/dictionary.h"
#include "core/database/status.h"

#include <iterator>
#include <memory>
#include <span>
#include <tuple>
#include <vector>

namespace ravo {

class Database;
class RecordBackend;
template <RecordLayout R>
class File;

using RecordBytes = std::span<std::uint8_t>;

namespace detail {
struct FileState {
    FileState();
    ~FileState();

    std::vector<std::uint8_t> buffer;
    std::unique_ptr<RecordBackend> backend;
    bool typed = false; // the buffer may no longer move or change size
    bool timed = false;
    Status status = Status::None;
    Operation operation = Operation::Any;
    int currentIndex = 0;
};
} // namespace detail

// A file variable: one record buffer and one cursor. It behaves as a pointer does. Copies share the
// buffer and the cursor, a const one still lets the record change, and the file closes with the
// last copy (or at SFERMER, for all of them). To get a second cursor, open the file again.
class RecordFile {
public:
    RecordFile();
    RecordFile(const RecordFile&) = default; // no move: a variable always has a buffer
    RecordFile& operator=(const RecordFile&) = default;

    bool isOpen() const { return state_->backend != nullptr; }
    explicit operator bool() const { return isOpen(); }
    // True for copies of one variable.
    bool operator==(const RecordFile& other) const { return state_ == other.state_; }

    // The whole buffer, record position included, and the part that follows the position.
    RecordBytes buffer() const { return state_->buffer; }
    RecordBytes data() const { return buffer().subspan(sizeof(RecordPosition)); }

    // The number in the buffer: the record that SMODIFIER, SDETRUIRE and SLOCK address.
    RecordNumber recordNumber() const { return position(); }
    void setRecordNumber(RecordNumber number) const { position() = number; }

    // What the last verb on this file answered, and the index that it last walked or searched.
    Status status() const { return state_->status; }
    int currentIndex() const { return state_->currentIndex; }
    void setCurrentIndex(int index) const { state_->currentIndex = index; }

    // The same variable seen as records of type R, which may describe only the head of the buffer.
    template <RecordLayout R>
    File<R> as() const;

    // These two need an open file.
    const TableDescription& table() const;
    RecordBackend& backend() const;
    // Null for a closed file and for the program's own files.
    Database* database() const;

    // For the opening routines: closes the file, then serves it from `backend` with a cleared
    // buffer. Answers BadLayout, and leaves it closed, when a typed variable has another size.
    Status attach(std::unique_ptr<RecordBackend> backend) const;
    detail::FileState& state() const { return *state_; }

protected:
    void requireSize(std::size_t size) const;

private:
    RecordPosition& position() const
    {
        return *reinterpret_cast<RecordPosition*>(state_->buffer.data());
    }

    std::shared_ptr<detail::FileState> state_;
};

// A file variable that knows its record type. The record exists, zeroed, before the file is opened
// and keeps its address when the file is closed and opened again, so screens may bind to it.
template <RecordLayout R>
class File : public RecordFile {
public:
    using Record = R;

    File() { requireSize(sizeof(R)); }
    explicit File(const RecordFile& file) : RecordFile(file) { requireSize(sizeof(R)); }

    R& operator*() const { return *operator->(); }
    R* operator->() const { return reinterpret_cast<R*>(buffer().data()); }
    operator R&() const { return **this; }
};

template <RecordLayout R>
File<R> RecordFile::as() const
{
    return File<R>(*this);
}

// Reading. Index 0 is the order of record numbers; equal keys come in that order too. A read that
// finds nothing clears the whole buffer and leaves no current record: SAVANCER then gives the
// first record and SRECULER the last. Any verb but SVIDER and SFERMER on a closed file is a fatal
// error.
Status SPREMIERE(const RecordFile& file, int index);
Status SDERNIERE(const RecordFile& file, int index);
Status SAVANCER(const RecordFile& file, int index);
Status SRECULER(const RecordFile& file, int index);
// Searches the key that the buffer holds (index 0: its record number). Done on the exact key, Read
// on the next greater one, None past the last.
Status SCHERCHER(const RecordFile& file, int index, bool reloadOnMiss = false);
// SCHERCHER on index 0 for this number.
Status readRecord(const RecordFile& file, RecordNumber number);

// Writing: test the answer with written(). A creation leaves the new record number and counters in
// the buffer; a deletion clears it, and a walk goes on from the deleted key.
[[nodiscard]] Status SCREER(const RecordFile& file, WriteMode mode = WriteMode::Normal);
[[nodiscard]] Status SMODIFIER(const RecordFile& file, WriteMode mode = WriteMode::Normal);
[[nodiscard]] Status SDETRUIRE(const RecordFile& file, WriteMode mode = WriteMode::Normal);

// Clears the data; the record number stays.
void SVIDER(const RecordFile& file);
void SFERMER(const RecordFile& file);

// SLOCK never waits, and reads the record again when it answers Done. In a company a lock belongs
// to the open base: it outlives the variable, any variable can release it, and taking it twice is
// the same as once. Inside a transaction it is really released when the transaction ends.
Status SLOCK(const RecordFile& file);
Status SUNLOCK(const RecordFile& file);

FileCounts SFINFO(const RecordFile& file, bool inDatabase = false);

// These four act on the program's own files only.
void SBLOQUER(const RecordFile& file, bool hold);
void SRESERVER(const RecordFile& file, bool hold);
void SECRITUREIMMEDIATE(const RecordFile& file, bool immediate);
void SVIDERTAMPONS(const RecordFile& file);

int SLONGUEURENREG(const RecordFile& file); // width of the record position: 4
int STAILLETAMPON(const RecordFile& file);  // length of the buffer

// Asks to be told of the file's changes: see notifications.h.
inline constexpr int noNotification = 65535;
void SFIXENUMERONOTIF(const RecordFile& file, int number);
int SNUMERONOTIF(const RecordFile& file);

// The answer of this thread's last verb, on whatever file. Prefer the verb's own answer.
Status StatutFichier();
// Records the answer of an operation, and returns it.
Status FixeStatutFichier(Status status);

// Holds the lock of the record in the buffer, wherever the file moves afterwards. The file must
// still be open when the guard ends. A lock that the base already held is left held.
class RecordLock {
public:
    explicit RecordLock(const RecordFile& file);
    ~RecordLock() { release(); }
    RecordLock(const RecordLock&) = delete;
    RecordLock& operator=(const RecordLock&) = delete;

    explicit operator bool() const { return status_ == Status::Done; }
    Status status() const { return status_; } // Done, Locked, Gone or Failed
    void release();

private:
    RecordFile file_;
    RecordNumber owned_ = 0;
    Status status_ = Status::None;
};

struct EveryRecord {
    bool operator()(const auto&) const { return true; }
};

// A forward walk as a range, while the records belong to it. The loop body may rewrite or delete
// the current record.
template <RecordLayout R, typename Belongs = EveryRecord>
class RecordWalk {
public:
    struct Iterator {
        RecordWalk* walk;

        R& operator*() const { return *walk->file_; }
        void operator++() const { walk->status_ = SAVANCER(walk->file_, walk->index_); }
        bool operator==(std::default_sentinel_t) const
        {
            return !hasRecord(walk->status_) || !walk->belongs_(**this);
        }
    };

    RecordWalk(const File<R>& file, int index, Status start, Belongs belongs = {})
        : file_(file), index_(index), status_(start), belongs_(belongs)
    {
    }
    Iterator begin() { return {this}; }
    std::default_sentinel_t end() const { return {}; }

private:
    File<R> file_;
    int index_;
    Status status_;
    [[no_unique_address]] Belongs belongs_;
};

// Every record, in the order of the index.
template <RecordLayout R>
RecordWalk<R> records(const File<R>& file, int index)
{
    return {file, index, SPREMIERE(file, index)};
}

// The records from the key that the buffer holds to the end of the file. For those of one employee,
// loan or session, see recordsOf().
template <RecordLayout R>
RecordWalk<R> recordsFromKey(const File<R>& file, int index)
{
    return {file, index, SCHERCHER(file, index)};
}

// The records from the key that the buffer holds, for as long as they have its values in `fields`.
template <RecordLayout R, typename... Field>
auto recordsOf(const File<R>& file, int index, Field... fields)
{
    const auto belongs = [fields..., wanted = std::tuple((*file).*fields...)](const R& record) {
        return std::tuple(record.*fields...) == wanted;
    };
    return RecordWalk<R, decltype(belongs)>(file, index, SCHERCHER(file, index), belongs);
}

} // namespace ravo

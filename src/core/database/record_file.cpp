// The frame that every verb shares: check the variable, call the back end, keep the status.
#include "core/database/record_file.h"

#include "core/database/database.h"
#include "core/database/engine_errors.h"
#include "core/database/own-format/storage.h"
#include "core/database/read_guard.h"
#include "core/database/record_backend.h"
#include "core/database/timing.h"
#include "core/runtime/exceptions.h"

#include <algorithm>
#include <utility>

namespace ravo {

namespace {

thread_local Status lastStatus = Status::None;
bool (*readProbe)() = nullptr;
bool (*writeProbe)() = nullptr;

Status finish(const RecordFile& file, Status status)
{
    return lastStatus = file.state().status = status;
}

void clear(RecordBytes bytes)
{
    std::ranges::fill(bytes, std::uint8_t(0));
}

void traceDuration(const RecordFile& file)
{
    static constexpr const char* verbs[] = {"",          "SPREMIERE", "SDERNIERE",
                                            "SCHERCHER", "SAVANCER",  "SRECULER",
                                            "SCREER",    "SMODIFIER", "SDETRUIRE"};
    const Operation operation = file.state().operation;
    const QString name = QString::fromUtf8(QByteArrayView(file.table().name));
    const QString index = " Sur index : " + QString::number(file.currentIndex());
    TUfileTime::FinTemps(verbs[int(operation)] + (' ' + name),
                         operation == Operation::Search ? index : QString());
}

template <typename Call>
Status run(const RecordFile& file, Operation operation, Call call)
{
    RecordBackend& backend = file.backend();
    file.state().operation = operation;
    if (!file.state().timed) [[likely]]
        return finish(file, call(backend));

    TUfileTime::DebutTemps();
    const Status status = call(backend);
    traceDuration(file);
    return finish(file, status);
}

bool probeFailsRead(RecordBackend& backend)
{
    if (!readProbe || readProbe()) [[likely]]
        return false;
    if (Database* base = backend.database())
        base->fail(EngineError::InputOutput);
    else if (!ReadGuard::hasTold())
        TIREX_ControleRetour(EngineError::InputOutput);
    return true;
}

template <typename Call>
Status guardedRead(RecordBackend& backend, Call call)
{
    const Status status = probeFailsRead(backend) ? Status::Failed : call(backend);
    if (status == Status::Failed)
        ReadGuard::noteFailure();
    return status;
}

template <typename Call>
Status read(const RecordFile& file, Operation operation, int index, Call call)
{
    file.setCurrentIndex(index);
    const Status status =
        run(file, operation, [&](RecordBackend& backend) { return guardedRead(backend, call); });
    if (!hasRecord(status))
        clear(file.buffer());
    return status;
}

Status walk(const RecordFile& file, Operation operation, int index,
            Status (RecordBackend::*step)(RecordBytes, int))
{
    return read(file, operation, index,
                [&](RecordBackend& backend) { return (backend.*step)(file.buffer(), index); });
}

Status write(const RecordFile& file, Operation operation, WriteMode mode,
             Status (RecordBackend::*change)(RecordBytes, WriteMode))
{
    return run(file, operation, [&](RecordBackend& backend) {
        if (!writeProbe || writeProbe()) {
            const Status status = (backend.*change)(file.buffer(), mode);
            if (written(status) && mode != WriteMode::MemoryOnly)
                backend.followUp(file, operation);
            return status;
        }
        if (Database* base = backend.database())
            base->fail(EngineError::InputOutput);
        return operation == Operation::Modify ? Status::RewriteRefused : Status::Refused;
    });
}

RecordNumber addressedRecord(const RecordFile& file)
{
    const RecordBackend& backend = file.backend();
    return file.recordNumber() != 0 ? file.recordNumber() : backend.currentRecord();
}

} // namespace

detail::FileState::FileState() : buffer(sizeof(RecordPosition)) {}

detail::FileState::~FileState() = default;

RecordFile::RecordFile() : state_(std::make_shared<detail::FileState>()) {}

RecordBackend& RecordFile::backend() const
{
    if (!isOpen())
        fatalRecordError(FatalRecordError::FileNotOpen);
    return *state_->backend;
}

const TableDescription& RecordFile::table() const
{
    return backend().table();
}

Database* RecordFile::database() const
{
    return isOpen() ? state_->backend->database() : nullptr;
}

Status RecordFile::attach(std::unique_ptr<RecordBackend> backend) const
{
    state_->backend.reset();
    const std::size_t size = backend->table().bufferSize;
    if (state_->typed && size != state_->buffer.size())
        return finish(*this, Status::BadLayout);

    state_->buffer.resize(size);
    clear(buffer());
    state_->timed = backend->database() && !backend->database()->isSql() && TraceUFile();
    state_->currentIndex = 0;
    state_->backend = std::move(backend);
    return finish(*this, Status::None);
}

void RecordFile::requireSize(std::size_t size) const
{
    if (size > state_->buffer.size()) {
        if (isOpen() || state_->typed)
            fatalRecordError(FatalRecordError::FileNotOpen, int(size));
        state_->buffer.resize(size);
    }
    state_->typed = true;
}

Status SPREMIERE(const RecordFile& file, int index)
{
    return walk(file, Operation::First, index, &RecordBackend::first);
}

Status SDERNIERE(const RecordFile& file, int index)
{
    return walk(file, Operation::Last, index, &RecordBackend::last);
}

Status SAVANCER(const RecordFile& file, int index)
{
    return walk(file, Operation::Next, index, &RecordBackend::next);
}

Status SRECULER(const RecordFile& file, int index)
{
    return walk(file, Operation::Previous, index, &RecordBackend::previous);
}

Status SCHERCHER(const RecordFile& file, int index, bool reloadOnMiss)
{
    return read(file, Operation::Search, index, [&](RecordBackend& backend) {
        return backend.search(file.buffer(), index, reloadOnMiss);
    });
}

Status readRecord(const RecordFile& file, RecordNumber number)
{
    file.setRecordNumber(number);
    return SCHERCHER(file, 0);
}

Status SCREER(const RecordFile& file, WriteMode mode)
{
    return write(file, Operation::Create, mode, &RecordBackend::create);
}

Status SMODIFIER(const RecordFile& file, WriteMode mode)
{
    return write(file, Operation::Modify, mode, &RecordBackend::modify);
}

Status SDETRUIRE(const RecordFile& file, WriteMode mode)
{
    const Status status = write(file, Operation::Delete, mode, &RecordBackend::remove);
    if (written(status))
        clear(file.buffer());
    return status;
}

void SVIDER(const RecordFile& file)
{
    clear(file.data());
}

void SFERMER(const RecordFile& file)
{
    file.state().backend.reset();
}

Status SLOCK(const RecordFile& file)
{
    return finish(file, guardedRead(file.backend(), [&](RecordBackend& backend) {
                      return backend.lock(file.buffer(), addressedRecord(file));
                  }));
}

Status SUNLOCK(const RecordFile& file)
{
    return finish(file, file.backend().unlock(addressedRecord(file)));
}

FileCounts SFINFO(const RecordFile& file, bool inDatabase)
{
    const FileCounts counts = probeFailsRead(file.backend()) ? FileCounts{.failed = true}
                                                             : file.backend().counts(inDatabase);
    if (counts.failed)
        ReadGuard::noteFailure();
    return counts;
}

void SBLOQUER(const RecordFile& file, bool hold)
{
    file.backend().hold(hold);
}

void SRESERVER(const RecordFile& file, bool hold)
{
    file.backend().reserve(hold);
}

void SECRITUREIMMEDIATE(const RecordFile& file, bool immediate)
{
    file.backend().setImmediateWrite(immediate);
}

void SVIDERTAMPONS(const RecordFile& file)
{
    file.backend().flush();
}

int SLONGUEURENREG(const RecordFile&)
{
    return sizeof(RecordPosition);
}

int STAILLETAMPON(const RecordFile& file)
{
    return int(file.buffer().size());
}

void SFIXENUMERONOTIF(const RecordFile& file, int number)
{
    file.backend().setNotificationNumber(number);
}

int SNUMERONOTIF(const RecordFile& file)
{
    return file.backend().notificationNumber();
}

Status StatutFichier()
{
    return lastStatus;
}

Status FixeStatutFichier(Status status)
{
    return lastStatus = status;
}

RecordLock::RecordLock(const RecordFile& file) : file_(file)
{
    const RecordNumber number = addressedRecord(file);
    const bool alreadyHeld = file.backend().holdsLock(number);
    status_ = SLOCK(file);
    if (status_ == Status::Done && !alreadyHeld)
        owned_ = number;
}

void RecordLock::release()
{
    if (owned_ != 0 && file_.isOpen())
        file_.backend().unlock(owned_);
    owned_ = 0;
}

void fatalRecordError(FatalRecordError error, int argument, const QString& fileName)
{
    own::Storage::writeBackAll();
    QString text = QString("erreur %1 de fichier").arg(int(error));
    if (!fileName.isEmpty())
        text += " sur " + fileName;
    if (error == FatalRecordError::FileNotOpen)
        text += " : le fichier n'est pas ouvert ou n'a pas la structure attendue";
    ASMDIVER_ErreurFatale(text, int(error), argument);
}

void setReadProbe(bool (*probe)())
{
    readProbe = probe;
}

void setWriteProbe(bool (*probe)())
{
    writeProbe = probe;
}

} // namespace ravo

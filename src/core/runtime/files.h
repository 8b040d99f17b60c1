// An open file of the operating system, and operations on whole files. Nothing here throws or
// shows anything: a failure answers false, leaves its code in ResultatFichier() and is traced.
// Names go through resolvePath(); a relative one is under the product folder.
#pragma once

#include <QByteArray>
#include <QDateTime>
#include <QString>

#include <functional>

namespace ravo {

// The outcome of the last operation on this thread: 0, an errno value, or FinDeFichier.
constexpr int FinDeFichier = 112;
int ResultatFichier();
void FixeResultatFichier(int code);

// That outcome in French, for a message.
QString fileErrorText();

class SystemFile {
public:
    enum Access { ReadWrite, ReadOnly };

    SystemFile() = default;
    SystemFile(SystemFile&& other) noexcept;
    SystemFile& operator=(SystemFile&& other) noexcept;
    ~SystemFile();

    // Opens an existing file.
    bool ResetF(const QString& name, Access access = ReadWrite);
    // Creates the file empty, in place of any other, and keeps it open.
    bool create(const QString& name);
    bool CloseF();
    bool isOpen() const { return descriptor_ >= 0; }

    // The count read; at the end of the file 0, with FinDeFichier.
    qint64 GetF(void* buffer, qint64 count);
    // All the bytes, or false.
    bool PutF(const void* buffer, qint64 count);
    // The same at an offset, all or false, without moving the position.
    bool readAt(qint64 offset, void* buffer, qint64 count);
    bool writeAt(qint64 offset, const void* buffer, qint64 count);

    bool SeekF(qint64 offset);
    qint64 position();
    qint64 size();
    bool resize(qint64 size);
    bool sync();

    // Byte-range locks belong to this open file, and end with it or with the process.
    bool lock(qint64 offset, qint64 length = 1);
    bool waitAndLock(qint64 offset, qint64 length = 1);
    bool unlock(qint64 offset, qint64 length = 1);

    // Whether the name that this file was opened by now leads to another file.
    bool wasReplaced(const QString& name) const;

private:
    bool open(const QString& name, int flags, const char* routine);
    bool setLock(int command, short type, qint64 offset, qint64 length, const char* routine);

    int descriptor_ = -1;
};

bool CreateF(const QString& name);
bool DeleteF(const QString& name);
bool MakeDir(const QString& name);
bool RemoveDir(const QString& name);

// Atomic. An existing target is refused unless `replace`, and survives any failure.
bool RenameF(const QString& from, const QString& to, bool replace = false);

// Bytes free on the device that holds `folder`; -1 on failure.
qint64 DiskInfo(const QString& folder);

// Both write aside and rename, so the target is always whole: the old one or the new.
bool replaceFile(const QString& name, const QByteArray& content);
bool VARINST_CopieFichier(const QString& source, const QString& target);

// The last write; invalid when there is no such file.
QDateTime VARINST_DateFichier(const QString& name);

// The safety copy of a document has its name with the extension ".BAK".
enum class IssueCopie { Faite = 0, Absente = 1, Echec = 2 };
QString VARINST_NomCopie(const QString& name);
IssueCopie VARINST_SauveCopie(const QString& name, const QString& source);
IssueCopie VARINST_RestaureCopie(const QString& name, const QString& target);

// Creates the next "@@@@<nnnn>.<user>" of the product folder that does not exist, and names it.
// Empty on failure.
QString VARINST_NomTemporaire();

} // namespace ravo

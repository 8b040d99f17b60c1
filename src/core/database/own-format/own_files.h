// The program's own record files (users, messages, printers, work files): opening, creating and
// reshaping them. Once open they answer the verbs of record_file.h, with these differences from a
// company's files: a capacity, duplicate keys, no counters, deleted numbers given out again, a walk
// that starts over after a deletion, and no transaction.
//
// Everything here answers Status::None when it succeeds: test it with opened().
#pragma once

#include "core/database/record_file.h"

#include <QString>

#include <functional>

namespace ravo {

// An exclusive opening takes no lock and writes its indexes late. It answers NeedsReindexing, with
// the file open, when the last such user did not close it; SOUVRIRREPARER then mends the file.
Status SOUVRIR(const RecordFile& file, const QString& name, bool exclusive = false);
Status SOUVRIRREPARER(const RecordFile& file, const QString& name, bool exclusive = false);

// Creates an empty file, in place of any other, and leaves it closed.
Status SCREERFICHIER(const QString& library, const QString& name, std::string_view member,
                     int capacity);
Status SCREERFICHIER(const TableDescription& table, const QString& name, int capacity);

// A structure library (".BBL") holding these tables, each under a name of at most 8 characters.
struct LibraryMember {
    std::string_view name;
    const TableDescription* table;
};
QByteArray structureLibrary(std::span<const LibraryMember> members);

// These act on an open own-format file, and leave any other alone.
Status SAGRANDIR(const RecordFile& file, int capacity);
Status SREINDEXER(const RecordFile& file);
int SBLOCSNECESSAIRES(const RecordFile& file, int capacity);

struct FileDimensions {
    int recordLength = 0;
    int dataOffset = 0;
    int blocks = 0; // of 1024 bytes
    int indexCount = 0;
};
FileDimensions SDIMENSIONS(const RecordFile& file);

// SCREER that grows a full file.
[[nodiscard]] bool VARINST_CreeAvecExtension(const RecordFile& file);

// These two write a closed file anew and put it in place of the old one, which survives a failure.
// A longer record ends with zeros; a file that already has the member's structure is not touched.
using ReorganisationProgress = std::function<void(int done, int total)>;
Status SREORGANISER(const QString& library, const QString& name, std::string_view member,
                    const ReorganisationProgress& progress = {});
Status SAJOUTERINDEX(const QString& name, std::span<const int> fieldNumbers);

// A private file of the product folder that lasts as long as this object. `file` stays closed when
// it cannot be made.
class WorkFile {
public:
    WorkFile(const RecordFile& file, const TableDescription& table, int capacity = 500);
    ~WorkFile();
    WorkFile(const WorkFile&) = delete;

    const QString& name() const { return name_; }

private:
    RecordFile file_;
    QString name_;
};

} // namespace ravo

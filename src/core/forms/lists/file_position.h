// Coming back to a record of a file.
#pragma once

#include "core/database/record_file.h"

#include <vector>

namespace ravo {

// Reads exactly that record. On false the buffer may hold another one, or nothing.
inline bool readAt(const RecordFile& file, RecordNumber number)
{
    return number != 0 && found(readRecord(file, number));
}

// Puts a file back as it was when the guard ends: on the same record, with the same bytes in its
// buffer, even those that were never written.
class FileBookmark {
public:
    explicit FileBookmark(const RecordFile& file);
    ~FileBookmark();
    FileBookmark(const FileBookmark&) = delete;

    // The file stays where it is now.
    void dismiss() { bytes_.clear(); }

private:
    RecordFile file_;
    RecordNumber number_ = 0;
    std::vector<std::uint8_t> bytes_;
};

} // namespace ravo

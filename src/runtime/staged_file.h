// A file that is written aside now and takes its place later, whole and on the disk. The disk
// starts on it at once, so a batch that stages many files before it publishes them waits far less
// than one that replaces them in turn. A file that is never published leaves no trace.
#pragma once

#include <QSaveFile>

namespace ravo {

class StagedFile {
public:
    // The path is taken as it is: it is not looked for under another spelling.
    StagedFile(const QString& path, const QByteArray& content);

    // On false any earlier file is as it was.
    [[nodiscard]] bool publish();
    // The system's own words.
    QString failure() const { return file_.errorString(); }

private:
    QSaveFile file_;
    bool written_;
};

// Makes the names of the files that were published in a folder outlast a power cut.
[[nodiscard]] bool syncFolder(const QString& folder);

} // namespace ravo

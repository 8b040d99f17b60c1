// The one way to write a file that must be whole: it is written aside and takes its place at
// publish(), complete and on the disk. One that is never published leaves no trace.
//
//     StagedFile file(path);
//     file.write(heading);            // a failure is remembered: test only at the end
//     ...
//     if (!file.publish())
//         tell(file.failure());
//
// QSaveFile alone will not do: it renames a file whose last block could not be written.
#pragma once

#include <QFile>
#include <QSaveFile>

namespace ravo {

class StagedFile : public QIODevice {
public:
    // The path is taken as it is: it is not looked for under another spelling.
    explicit StagedFile(const QString& path);
    // The disk starts on the content at once, so a batch that stages many files before it publishes
    // them waits far less than one that replaces them in turn.
    StagedFile(const QString& path, const QByteArray& content);

    // Otherwise those of the earlier file, or the usual ones.
    void setPermissions(QFile::Permissions permissions);
    bool seek(qint64 position) override;

    // All is on the disk and only the renaming is left. For files that go together: secure them
    // all, then publish them.
    [[nodiscard]] bool secure();
    // On false any earlier file is as it was.
    [[nodiscard]] bool publish();

    // The first failure: its errno value, or 0, and what to tell the user.
    int error() const { return error_; }
    QString failure() const;

private:
    qint64 readData(char*, qint64) override { return -1; }
    qint64 writeData(const char* data, qint64 size) override;
    template <typename Step>
    bool attempt(Step step);

    QSaveFile file_;
    int error_ = 0;
};

// An errno value in French, for a message.
QString systemErrorText(int code);

// Makes the names of the files that were published in a folder outlast a power cut.
[[nodiscard]] bool syncFolder(const QString& folder);

} // namespace ravo

// Names and opens the file, port or spool that a destination writes to.
#pragma once

#include "print/job/output/printers.h"
#include "print/job/output/spool_file.h"

#include <memory>

namespace ravo {

struct OutputChoice;

// The numbers of the error boxes of printing.
namespace print_error {
constexpr int PageTooShort = 3, CannotCreate = 5, NoOutput = 6, NoMask = 8, UnreadableMask = 9;
}

struct OutputFile {
    std::unique_ptr<QFile> file;
    QIODevice* device = nullptr; // the file or the caller's own device; none when nothing is kept
    SpoolFile pending;           // what to delete if the job fails
    bool kept = false;           // whether that file outlives a job that succeeds
    qint64 startOffset = 0;      // where this job's bytes begin in a file that it appends to
    QString replaces;            // the earlier file whose place this one takes at the end
    QString port;                // where the file is copied at the end
};

// Asks the user for a name when one is needed, and leaves the name used in `choice`. Nothing when
// he cancels, or after an error box.
std::optional<OutputFile> openOutput(const Destination& destination, OutputChoice& choice,
                                     QIODevice* exportDevice);

// Asks for the name of the PDF or spool file, if the choice needs one and has none. False when the
// user cancels.
bool namePagesFile(OutputChoice& choice);

// A new file of the spool folder, under a name that no other workstation can have taken.
SpoolFile createTemporarySpool();

bool copyToPort(const QString& spool, const QString& port);

// Converts from code page 1252 to 850 what a file holds from `offset` on.
bool convertToOem(const QString& path, qint64 offset);

void reportWriteFailure();

} // namespace ravo

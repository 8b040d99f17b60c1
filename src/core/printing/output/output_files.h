// Names and opens the file, port or spool that a destination writes to.
#pragma once

#include "core/platform/staged_file.h"
#include "core/printing/output/printers.h"
#include "core/printing/output/spool_file.h"

#include <QFile>

#include <memory>

namespace ravo {

struct OutputChoice;
struct ParametresImpression;
struct Periode;

// The numbers of the error boxes of printing.
namespace print_error {
constexpr int PageTooShort = 3, CannotCreate = 5, NoOutput = 6, NoMask = 8, UnreadableMask = 9;
}

struct OutputFile {
    std::unique_ptr<QFile> file;
    std::unique_ptr<StagedFile> staged; // in place of `file`: it appears when the job has succeeded
    QIODevice* device = nullptr; // one of these or the caller's own; none when nothing is kept
    SpoolFile spool;             // deleted with the job unless it is `kept` and the job succeeds
    bool kept = false;
    bool oem = false;       // the bytes go out in code page 850
    qint64 startOffset = 0; // where this job's bytes begin in a file that it appends to
    QString port;           // where the file is copied at the end
};

// Asks the user for a name when one is needed, and leaves the name used in `choice`. Nothing when
// he cancels, or after an error box.
std::optional<OutputFile> openOutput(const Destination& destination, OutputChoice& choice,
                                     QIODevice* exportDevice);

// Asks for the name of the PDF or spool file, if the choice needs one and has none. False when the
// user cancels.
bool namePagesFile(OutputChoice& choice);

// The whole name that is proposed for a document's PDF file, where the last one went.
QString nomDuPdf(const QString& titre, const ParametresImpression& settings);

// "2026-03", or "2026-01 à 2026-03", which sorts in a folder.
QString moisDuFichier(const Periode& jours);

// A new file of the spool folder, under a name that no other workstation can have taken.
SpoolFile createTemporarySpool();

bool copyToPort(const QString& spool, const QString& port);

void reportWriteFailure();

} // namespace ravo

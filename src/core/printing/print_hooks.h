// What a job needs from the layers above it. toolkit/preview/ fills these in; a program without it
// can still write exports and spool files.
#pragma once

#include "core/printing/output/spool_file.h"
#include "core/printing/print_settings.h"

namespace ravo {

// The pages of a finished job.
struct SpooledDocument {
    SpoolFile spool;
    ParametresImpression settings{};
    QString pdfPath{};
    bool oemByDefault = false;
    std::shared_ptr<PrintListener> listener{};
    bool modalPreview = false; // the caller needs to know what became of the pages
    QString title{};           // for the user
};

// Follows a job whose mask has an XML model ("etats/NAME.RXM").
class XmlOutput {
public:
    virtual ~XmlOutput() = default;
    virtual void record() = 0;
    virtual void block(int number) = 0;
    virtual void value(int block, int file, int field, const QString& text) = 0;

    // Ends the document under way, if it holds anything; the next one has this name.
    virtual void nextDocument(const QString& output) = 0;
    virtual QString fileName() const = 0;
    // The documents take their places only at publish(). Both throw Error.
    virtual void secure() = 0;
    virtual void publish() = 0;
};

struct PrintHooks {
    // Asks the user for a destination; false cancels the job.
    std::function<bool(OutputChoice&)> CrochetChoixImprimante;
    // Prints, converts or shows the pages. Answers Rien when it has failed and said so.
    std::function<Livraison::Genre(SpooledDocument)> deliver;
    std::function<void(const QString& path)> openDocument;
    std::function<std::unique_ptr<XmlOutput>(const QString& model, const QString& output)>
        xmlOutput;
};

PrintHooks& printHooks();

} // namespace ravo

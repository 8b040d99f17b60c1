// Turns a spool file, or a copy of one, into a PDF with selectable text and embedded fonts.
//
// It needs a QGuiApplication (the offscreen platform will do) but no widget, shows nothing, touches
// no record and may run on any thread, several at once.
#pragma once

#include "core/printing/mask/page_geometry.h"

#include <QByteArray>
#include <QString>

#include <functional>
#include <optional>

namespace ravo {

struct PdfOptions {
    QString title{};
    Orientation orientation = Orientation::ParDefaut;
    bool oemByDefault = false;
    // The value of a text written "$name$".
    std::function<QString(const QString& name)> variables{};
    // Whether this page is to be in the file; without it, they all are.
    std::function<bool(int page)> wanted{};
    // Called before each page; false stops the conversion.
    std::function<bool(int page, int pages)> progress{};
};

struct PdfResult {
    enum Status { Done, UnreadableSpool, NotWritten, Stopped };

    Status status = Done;
    int pages = 0;
    QString reason{};      // for NotWritten
    bool cutShort = false; // the file has the pages that were left in a truncated spool

    explicit operator bool() const { return status == Done; }
};

// The file appears whole or not at all: a failure leaves any earlier one as it was.
PdfResult convertSpoolToPdf(const QString& spoolPath, const QString& pdfPath,
                            const PdfOptions& options = {});

// The same in memory, for a queue of conversions, with every variable blank. None when the spool
// cannot be read.
std::optional<QByteArray> pdfOfSpool(const QString& spoolPath, const QString& title);

} // namespace ravo

// Catches prints as a PDF and reads it back.
//
//     PrintedPdf pdf;
//     user.command("Imprimer");
//     EXPECT_THAT(pdf.text(), Holds("1 234,56"));
#pragma once

#include "core/printing/print_hooks.h"

#include <QImage>
#include <QStringList>
#include <gmock/gmock.h>

namespace ravo::test {

// The text of each page, in its layout, with every run of blanks reduced to one.
QStringList pdfPages(const QString& path);
// One page, from 1. Save it to look at it.
QImage pdfPicture(const QString& path, int page = 1, int dotsPerInch = 80);

// While it lives, the destination dialog is confirmed as soon as it opens, no viewer starts, and
// the pages of each job go to a PDF instead of the printer or the preview. Exports still write
// their files.
class PrintedPdf {
public:
    PrintedPdf();
    ~PrintedPdf();
    PrintedPdf(const PrintedPdf&) = delete;

    // Of the last job; nothing before the first.
    const QString& path() const { return path_; }
    QStringList pages() const { return pdfPages(path_); }
    QString text() const { return pages().join(u'\f'); }
    QImage picture(int page = 1) const { return pdfPicture(path_, page); }

private:
    PrintHooks former_;
    QString path_;
};

MATCHER_P(Holds, words, "")
{
    return arg.contains(QString(words));
}

} // namespace ravo::test

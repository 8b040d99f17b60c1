// Reads a spool file back, page by page and in any order. It trusts nothing that the file says.
#pragma once

#include "core/printing/mask/form_object.h"
#include "core/printing/output/spool_file.h"

#include <QIODevice>

#include <map>
#include <memory>
#include <variant>
#include <vector>

namespace ravo {

// Paragraphs of a word-processing document, with the values of its fields.
struct TextZone {
    QString document;
    int firstParagraph = 1;
    int lastParagraph = 1;
    int firstLine = 0; // of the first paragraph, which began on another page
    int lastLine = 0;  // of the last one, which goes on over another; 0: its end
    std::map<int, QString> values{};
};

// A line of the character grid, a graphic object with its font filled in, or a zone.
using PageItem = std::variant<QByteArray, FormObject, TextZone>;

struct SpoolPage {
    std::vector<PageItem> items;
    bool oem = false;                  // its texts are in code page 850
    std::optional<GridMetrics> grid{}; // when its mask had its own
};

class SpoolReader {
public:
    // False when the file is missing, is no spool or was never finished.
    bool open(const QString& path, bool oemByDefault = false);

    // Whether these bytes hold every page that they announce, each readable and ended, and no more.
    static bool isWhole(const QByteArray& spool);

    // What the header announces, if it has room for it, until a page turns out to be missing.
    int pageCount() const { return pageCount_; }
    std::optional<SpoolPage> page(int number);

    const EnteteSpool& header() const { return header_; }
    // Only a landscape spool says so.
    bool landscape() const { return landscape_; }
    bool oem() const { return oem_; }
    // Whether a graphic record had to be skipped.
    bool damaged() const { return damaged_; }
    // Whether the file was found to end before its last page does.
    bool cutShort() const { return cutShort_; }

private:
    // What is in force where a page starts.
    struct PageStart {
        qint64 offset = 0;
        int modelNumber = 0;
        std::shared_ptr<const std::vector<FormFont>> fonts;
        std::optional<GridMetrics> grid{};
    };

    bool start(std::unique_ptr<QIODevice> file, bool oemByDefault);
    std::optional<SpoolPage> readPage(int number);
    void countPages();
    void readGraphic(SpoolPage& page, PageStart& state, std::vector<FormFont>& fonts);
    std::optional<FormObject> readObject(int modelNumber);
    TextZone readZone(const QByteArray& line);
    QByteArray readLine();

    std::unique_ptr<QIODevice> file_;
    EnteteSpool header_;
    std::vector<PageStart> index_;
    int pageCount_ = 0;
    bool landscape_ = false;
    bool oem_ = false;
    bool damaged_ = false;
    bool cutShort_ = false;
};

} // namespace ravo

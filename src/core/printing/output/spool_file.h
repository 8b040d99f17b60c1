// The spool file, which holds the pages of a job between the mask and the paper, and the copies of
// it that are kept as duplicates.
//
// An 80-byte header, then lines ended by CR LF: text in code page 1252, graphic commands
// (printing/mask/form_object.h), "#" commands, and a form feed after each page.
#pragma once

#include "core/printing/mask/page_geometry.h"

#include <QFile>
#include <QString>

#include <optional>

namespace ravo {

// Around a value on a text line; they take no column.
constexpr char FieldStartMark = 0x1D;
constexpr char FieldEndMark = 0x1E;
inline constexpr QByteArrayView LineEnd = "\r\n";
inline constexpr QByteArrayView SpoolPageEnd = "\f\r\n";
// The header has no room for the orientation; readers that do not know this command skip it.
inline constexpr QByteArrayView LandscapeCommand = "#Paysage";

struct EnteteSpool {
    static constexpr int Size = 80;
    static constexpr int HighestCounter = 99999; // stands for itself and for any above

    std::optional<int> pageCounter{}; // pages + 1; unknown until the job ends
    QString destination{};
    std::optional<int> modelNumber{}; // a copy has none
    bool alwaysOem = false;           // written before March 1999
    double version = 0;

    QByteArray encode() const;
    static std::optional<EnteteSpool> decode(const QByteArray& line);
};

// A file that is deleted with this object, unless it is to be kept.
class SpoolFile {
public:
    SpoolFile() = default;
    static SpoolFile kept(const QString& path) { return {path, false}; }
    static SpoolFile temporary(const QString& path) { return {path, true}; }
    SpoolFile(SpoolFile&& other) noexcept { *this = std::move(other); }
    SpoolFile& operator=(SpoolFile&& other) noexcept;
    ~SpoolFile();

    const QString& path() const { return path_; }
    void keep() { temporary_ = false; }

private:
    SpoolFile(QString path, bool temporary) : path_(std::move(path)), temporary_(temporary) {}

    QString path_;
    bool temporary_ = false;
};

class LineWriter;

// While it lives, the pages of a job also go to this file, which then reads as a spool of its own.
// It follows the job that writes first. Make one before the job, or in the record callback when it
// is called with Premiere or NouvellePage: the former page has ended by then.
class SpoolCopy {
public:
    explicit SpoolCopy(const QString& path);
    // Removes the file unless finish() has succeeded.
    ~SpoolCopy();
    SpoolCopy(const SpoolCopy&) = delete;

    // Stores the page count. False when a write has failed or there is no page.
    bool finish();

    // The copy that follows this writer, if any.
    static SpoolCopy* following(const LineWriter& writer);
    void write(QByteArrayView bytes);
    void endPage();

private:
    QFile file_;
    const LineWriter* writer_ = nullptr;
    int pages_ = 0;
    bool sound_ = false;
    bool finished_ = false;
};

} // namespace ravo

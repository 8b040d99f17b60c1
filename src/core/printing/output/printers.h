// The destinations of print jobs and their control sequences: the files "<program>0.PRT" and
// "<program>1.PRT". Until these are made, the standard destinations stand in for them.
#pragma once

#include <QByteArray>
#include <QString>

#include <cstdint>
#include <map>
#include <optional>
#include <vector>

namespace ravo {

namespace destination_code {
inline const QString Graphic = "WD"; // paper, preview, PDF and spool files
inline const QString Export = "AA";  // a plain file: bank transfers, declarations
inline const QString Spreadsheet = "EE";
inline const QString MailMerge = "EW";
} // namespace destination_code

enum class DestinationType : std::uint8_t {
    Screen = 0,
    TextFile = 1,
    Lpt1 = 2,
    Lpt2 = 3,
    Com1 = 4,
    Com2 = 5,
    Worksheet = 6,
    Csv = 7,
    DataFile = 8,
    DataFile9 = 9,
    SpecialFile = 10,
    DataFile11 = 11,
    Separated = 12,
    Lpt3 = 13,
    GraphicPrinter = 24,
    XmlOnly = 25,
};

bool isPort(DestinationType type);
// Those that read the sheet form of a mask.
bool isDataFile(DestinationType type);

enum class Conversion : std::uint8_t { NoAccentsNoFrames = 0, NoFrames = 1, None = 2 };

// Sequences 0 to 5 are also system fields of masks; 50 to 99 are the user's own.
namespace sequence {
constexpr int JobStart = 4, JobEnd = 5, PageEnd = 6, LineEnd = 7, StandardCount = 8;
}

struct Destination {
    QString code; // two digits for the printers that the user defines
    QString name{};
    DestinationType type = DestinationType::TextFile;
    Conversion conversion = Conversion::None;
    int linesPerPage = 0;
    bool throughSpool = false; // a port is written only once the job is complete
    int chosenPrinter = 0;     // in "WD": the text printer that was chosen last
    std::map<int, QByteArray> sequences{};

    QByteArray sequence(int number) const;
    // 0 for the program's own destinations.
    int number() const { return code.toInt(); }
    bool operator==(const Destination&) const = default;
};

std::optional<Destination> findDestination(const QString& code);
// In the order of their codes.
std::vector<Destination> allDestinations();

// Creates or replaces a destination with all its sequences. Both answer false after an error box.
bool saveDestination(const Destination& destination);
bool deleteDestination(const QString& code);
bool hasRoomForDestination();

// Makes both files anew, with the standard destinations.
bool createPrinterFiles();
// Adds the standard destinations that older files lack.
bool completeDestinations();

} // namespace ravo

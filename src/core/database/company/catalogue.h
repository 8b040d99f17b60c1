// The configuration records of the database layer: which bases make up a company ("TIREX"), which
// files it has ("FIC") and which versions of a base can be opened ("KQV").
#pragma once

#include "core/database/dictionary.h"

#include <QString>

#include <map>
#include <optional>
#include <stdexcept>
#include <vector>

namespace ravo {

struct TDescripteurBase;

struct CatalogueEntry {
    // Bits of `options`.
    static constexpr int InCurrentFolder = 2; // named "name.extension", not after the company
    static constexpr int Temporary = 8;
    static constexpr int Personal = 16;

    int fileNumber = 0;   // P
    QString name;         // D
    QString extension;    // D, after the point
    QString member;       // B: in the structure library
    int openMode = 0;     // A
    int database = 0;     // C: entry of the set; 0 for an own-format file
    int structure = -1;   // E
    int defaultIndex = 0; // N
    int sizingI = 1;      // I
    int sizingM = 1;      // M
    int group = 0;        // G
    int generic = 0;      // F: files with the same positive number share one record size
    bool flagO = false;   // O
    int options = 0;      // S
    int recordSize = 0;   // from the dictionary, or GSOC_EnregistreFichier
};

struct DatabaseEntry {
    QString extension;  // E
    int dictionary = 0; // I
    int openMode = 0;   // M
    QString tag;        // N
    int R = 0;
};

// What the records are read against.
struct CatalogueContext {
    QString programPrefix;       // takes the place of leading "?" in file names
    bool temporaryFiles = false; // there is a user and a temporary folder
    bool personalFiles = false;  // "/PERSO"
};

// Carries the short text that names the faulty field, such as "GS2 9".
struct ConfigurationError : std::runtime_error {
    using runtime_error::runtime_error;
};

struct Catalogue {
    static Catalogue parse(std::span<const ConfigurationRecord> records,
                           const CatalogueContext& context);

    std::map<char, int> header;             // the "FIC00" numbers, by letter
    std::vector<CatalogueEntry> files;      // entry index 1 is files[0]
    std::map<int, DatabaseEntry> databases; // by entry number
    std::map<QString, int> versions;        // "KQV" key to dictionary version
};

QString versionKey(std::uint32_t version);

// The catalogue that GSOC_Initialise loaded.
const Catalogue& GSOC_Catalogue();
// A faulty record is a fatal error.
void loadCatalogue(std::span<const ConfigurationRecord> records, const Dictionary& dictionary);

// A number of the header, by letter: the screens of the root window, mostly.
int GSOC_Entete(char letter);
// Null when the file is not in the catalogue.
const CatalogueEntry* GSOC_InfoFichier(int fileNumber);
int GSOC_NombreFichiers();
// Entry indexes count from 1; 0 is "absent".
int GSOC_IndexFichier(int fileNumber);
int GSOC_NumeroFichier(int entryIndex);
int GSOC_GroupeFichier(int entryIndex);
void GSOC_EnregistreFichier(int fileNumber, int recordSize);
// The dictionary version that opens a base of this file version.
std::optional<int> GSOC_VersionAttendue(std::uint32_t version);

bool GSOC_BaseDuFichierOuverte(const TDescripteurBase* set, int entryIndex);
int GSOC_HandleDuFichier(const TDescripteurBase* set, int entryIndex);    // -1 when none
int GSOC_StructureDuFichier(const TDescripteurBase* set, int entryIndex); // -1 when none

} // namespace ravo

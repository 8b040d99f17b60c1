// The set of databases that make up a company: opening, creating, upgrading and closing it, and
// opening its files. Wherever a set is passed by address, null means the open company.
//
//     GSOC_Initialise(dictionary);                       // once, at start-up
//     createBases(nullptr, path) && openBases(nullptr, path);
//     File<F_SAL> salaries = openFile<F_SAL>();          // or through a file set
#pragma once

#include "core/database/company/file_types.h"
#include "core/database/record_file.h"
#include "core/runtime/stored_types.h"

#include <QString>

#include <array>
#include <functional>

namespace ravo {

// A short string that holds a path in UTF-8, since a folder may be named in any script.
template <std::size_t N>
class StoredPath {
public:
    StoredPath& operator=(const QString& path)
    {
        const QByteArray bytes = path.toUtf8();
        bytes_.assignBytes({bytes.constData(), std::size_t(bytes.size())});
        return *this;
    }
    QString text() const { return QString::fromUtf8(bytes_.bytes().data(), bytes_.size()); }
    bool isEmpty() const { return bytes_.isEmpty(); }

private:
    ShortString<N> bytes_;
};

struct TEntreeBase {
    Byte utilisee = 0;
    Byte ouverte = 0;
    StoredPath<254> nom; // given for the next opening, which consumes it
    StoredPath<254> chemin;
    Int16 R;
    Int16 mode;
    Int16 dictionnaire; // Dictionary::id
    UInt16 handle;      // Database::handle()
    ShortString<8> type;
    ShortString<3> extension;
};

// Copied into the parameter blocks of the libraries, so its layout is binding. A copy names the
// same open bases as the original.
struct TDescripteurBase {
    static constexpr int maxBases = 5;

    Byte nombre = 0;
    std::array<TEntreeBase, maxBases> bases;
    StoredPath<255> dossier;
    ShortString<4> extension; // with its point
    Byte typeFichier = 0;     // a FileType
    UInt32 connexion;         // handle of the SQL connection; 0 outside SQL mode
};
static_assert(sizeof(TEntreeBase) == 533 && sizeof(TDescripteurBase) == 2932);

// Start-up: registers the company dictionary, loads the catalogue and the file types, and prepares
// the current set, closing it first. The records default to those of the dictionary.
void GSOC_Initialise(const Dictionary& dictionary);
void GSOC_Initialise(const Dictionary& dictionary, std::span<const ConfigurationRecord> records);
// Makes a further dictionary known, for sets whose entries name it.
void GSOC_EnregistreDictionnaire(const Dictionary& dictionary);
// The program's dictionary for base n of the set; null when none is registered.
const Dictionary* GSOC_Dictionnaire(const TDescripteurBase* set = nullptr, int n = 1);

// The set record. Bases are numbered from 1.
TDescripteurBase& GSOC_DonneBases();
void GSOC_CopieBases(TDescripteurBase& copy);
void GSOC_RestaureBases(const TDescripteurBase& saved);
void GSOC_RazBases(TDescripteurBase* set);
void GSOC_InitialiseBases(TDescripteurBase& set, FileType type);
int GSOC_NombreBases(const TDescripteurBase* set = nullptr);
QString GSOC_NomBase(const TDescripteurBase* set = nullptr, int n = 1);
QString GSOC_DossierBase(const TDescripteurBase* set = nullptr, int n = 1);
QString GSOC_CheminBase(const TDescripteurBase* set = nullptr, int n = 1);
void GSOC_FixeNomBase(TDescripteurBase* set, const QString& name, int n);
void GSOC_FixeNomsBases(TDescripteurBase* set, const QString& name);
void GSOC_FixeModeOuverture(TDescripteurBase* set, int mode);
bool GSOC_BasesOuvertes(const TDescripteurBase* set = nullptr);
int GSOC_TypeBases(const TDescripteurBase* set = nullptr); // a FileType; -1 when closed
int GSOC_ConnexionADO(const TDescripteurBase* set = nullptr);
bool GSOC_ModeSQL(const TDescripteurBase* set = nullptr);
int GSOC_ModeAcces(const TDescripteurBase* set = nullptr); // 1 embedded, 5 SQL, -1 closed
std::uint32_t GSOC_VersionBase(const TDescripteurBase* set = nullptr);
std::uint32_t GSOC_VersionRessource(const TDescripteurBase* set = nullptr);
int GSOC_NombreStructures(const TDescripteurBase* set = nullptr);
int GSOC_VersionDeBase(const TDescripteurBase* set, int n);
int GSOC_HandleDeVersion(const TDescripteurBase* set, int version);
// Base n of the set; null when it is not open.
Database* databaseOf(const TDescripteurBase* set = nullptr, int n = 1);

// An entry with no given name asks the user through DialOpen. A failed opening leaves open the
// bases that it did open: close the set. A creation replaces an existing file, leaves the base
// closed and keeps its name for the opening that follows. An old base opens, but the files whose
// layout has changed do not until it is upgraded.
bool GSOC_OuvreBases(TDescripteurBase* set, FileTypeMask allowed, bool interactive);
bool GSOC_CreeBases(TDescripteurBase* set, FileTypeMask allowed, bool interactive);
bool GSOC_FermeBases(TDescripteurBase* set = nullptr);
// The same for a known path (".RVB", ".SPP", ".UPP" or ".PDS"), with no dialog. The set is closed
// first.
bool openBases(TDescripteurBase* set, const QString& path);
bool createBases(TDescripteurBase* set, const QString& path);

// A second company or a payroll plan, closed with this object.
struct ScopedBases : TDescripteurBase {
    explicit ScopedBases(FileType type = FileType::Company) { GSOC_InitialiseBases(*this, type); }
    ~ScopedBases() { GSOC_FermeBases(this); }
    ScopedBases(const ScopedBases&) = delete;
    ScopedBases& operator=(const ScopedBases&) = delete;
};

// Rebuilds an open set whose bases are older than the program, then opens it again. On failure the
// old base is intact.
bool GSOC_MetAJourBases(TDescripteurBase* set, FileTypeMask allowed, bool interactive);
bool needsUpgrade(const TDescripteurBase* set = nullptr);
// Asked first for each structure, with versions as "major.minor".
enum class UpgradeStep { NotHandled, Done, Failed };
using UpgradeHook = std::function<UpgradeStep(Database& from, Database& to, int structure,
                                              const QString& target, const QString& current)>;
void GSOC_FixeMiseAJour(UpgradeHook hook);
// Copies a table field by field, with its record numbers and its counters. `complete` may then
// change each new record.
using RecordCompletion =
    std::function<void(const TableDescription& oldLayout, RecordBytes from, RecordBytes to)>;
bool GSOC_CopieStructure(Database& from, Database& to, int structure,
                         const RecordCompletion& complete = {});

bool GSOC_OuvreEtVerifieBase();
bool GSOC_BaseVerifiee();
bool GSOC_RazBaseVerifiee();

// Files of an open set. `number` is a program file number or, when byFileNumber is false, a
// structure number.
bool GSOC_OuvreFichierNumero(const TDescripteurBase* set, const RecordFile& file, int number,
                             bool byFileNumber = true);
bool openTable(const TDescripteurBase* set, const RecordFile& file, const TableDescription& table);
// A new variable on the file of record type R; closed when the opening failed.
template <DictionaryRecord R>
File<R> openFile(const TDescripteurBase* set = nullptr)
{
    File<R> file;
    openTable(set, file, R::table());
    return file;
}

// Files known by a name such as "RVO52A.001", in the set given here (null: the open company). When
// that set is not open the name is that of an own-format file.
void GSOC_FixeBasesCourantes(const TDescripteurBase* set);
Status GSOC_OuvreFichierNom(const RecordFile& file, const QString& name, bool exclusive = false);
// Each is one transaction: on false nothing has changed.
[[nodiscard]] bool GSOC_VideFichierNom(const QString& name);
[[nodiscard]] bool GSOC_CopieFichier(const QString& name, const TDescripteurBase* source,
                                     const TDescripteurBase* target, int index = 1);
[[nodiscard]] bool deleteAllRecords(const RecordFile& file);
// Replaces the records of `target` by those of `source`, taken in the order of the index.
[[nodiscard]] bool copyAllRecords(const RecordFile& source, const RecordFile& target,
                                  int index = 1);

// SQL installations. A file under 1024 bytes is then a connection file, handed to the connector.
struct SqlConnector {
    std::function<std::shared_ptr<Database>(const QString& path, const Dictionary&,
                                            bool interactive)>
        open;
    std::function<bool(const QString& path, const Dictionary&)> create;
};
void GSOC_FixeModeSQLAutorise(bool allowed);
bool GSOC_ModeSQLAutorise();
void setSqlConnector(SqlConnector connector);

} // namespace ravo

// The kinds of company file that the user may pick, and the dialog that picks one.
#pragma once

#include "core/database/dictionary.h"

#include <QString>

namespace ravo {

// Types 2 to 4 are files that are not bases.
enum class FileType : std::uint8_t {
    None = 0,
    Company = 1,      // ".RVB"
    StandardPlan = 5, // ".SPP"
    UserPlan = 6,     // ".UPP"
    Pds = 7,          // ".PDS"
};

// Bit n allows type n.
using FileTypeMask = std::uint8_t;
inline constexpr FileTypeMask allFileTypes = 255;

constexpr FileTypeMask maskOf(FileType type)
{
    return FileTypeMask(1 << int(type));
}

constexpr bool isBaseType(FileType type)
{
    return type == FileType::Company || (type >= FileType::StandardPlan && type <= FileType::Pds);
}

// Without its point.
QString extensionOf(FileType type);

// Reads the "KQTF" records.
void loadFileTypes(std::span<const ConfigurationRecord> records);

struct ChosenFile {
    QString name;     // without its extension; "²" when the user cancelled
    QString fullName; // empty when there is no file of an offered type
    FileType type = FileType::None;

    bool cancelled() const { return name == u"²"; }
};

// Asks for a file to open or to create. With a `name` no dialog is shown: the candidate is that
// name followed by the default extension.
ChosenFile DialOpen(bool open, FileTypeMask allowed, const QString& name, const QString& folder,
                    const QString& defaultExtension, int maxNameLength = 254);
// The offered type that a file name belongs to; also sets the remember-folder flag.
FileType offeredTypeOf(const QString& path, FileTypeMask allowed);

void DIALOPEN_FixeFiltreParDefaut(FileType type);
int DIALOPEN_RangFiltreParDefaut();
FileTypeMask DIALOPEN_TypesAutorises();
void DIALOPEN_FixeTypesAutorises(FileTypeMask mask);
void DIALOPEN_ModifieTypesAutorises(FileTypeMask bits, bool clear);
bool DIALOPEN_DossierMemorise();
void DIALOPEN_FixeDossierMemorise(bool remembered);
bool DIALOPEN_EstNomDeBase(const QString& name);

} // namespace ravo

// Opening, creating, checking and closing a set of bases.
#include "core/database/company/announcements.h"
#include "core/database/company/catalogue.h"
#include "core/database/company/company_list.h"
#include "core/database/company/disk_space.h"
#include "core/database/company/progress_run.h"
#include "core/database/company/set_record.h"
#include "core/database/engine/engine_database.h"
#include "core/database/engine_errors.h"
#include "core/database/sql/server/installation.h"
#include "core/platform/paths.h"
#include "core/platform/switches.h"
#include "core/runtime/file_names.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/runtime/trace.h"

#include <QFileInfo>

namespace ravo {

namespace {

constexpr int titleLength = 50;

enum class Refusal { NoConnection = 4, NotABase = 5, NoServer = 6 };

bool sqlAllowed = false;
bool baseChecked = false;

SqlConnector& sqlConnector()
{
    static SqlConnector connector;
    return connector;
}

// The general messages of these numbers speak of other things, so the lines have keys of their own.
void refuse(Refusal refusal, const QString& path)
{
    BoxMessage message{Boite::Fiche, int(refusal), {}};
    char letter = 'A';
    for (QString& line : message.lines)
        line = programText(textKey(u"BAS", int(refusal), 2) + letter++)
                   .replace("%1", fileNameOf(path));
    interaction().showMessage(message);
}

// The entry's given name, else the user's choice; empty when there is none. Sets the set's type.
QString chooseFile(TDescripteurBase& set, const TEntreeBase& entry, FileTypeMask allowed, bool open)
{
    ChosenFile file{.name = {}, .fullName = entry.nom.text()};
    if (file.fullName.isEmpty())
        file = DialOpen(open, allowed, {}, set.dossier.text(), entry.extension);
    else
        file.type = offeredTypeOf(file.fullName, allowed);
    set.typeFichier = Byte(file.type);
    if (file.type == FileType::None)
        return {};

    const QString path = QFileInfo(productPath(file.fullName)).absoluteFilePath();
    decltype(TEntreeBase::chemin) stored;
    if ((stored = path).text() == path)
        return path;
    TIREX_ControleRetour(EngineError::SystemBase - ENAMETOOLONG);
    return {};
}

std::shared_ptr<Database> connectToServer(const QString& path, const Dictionary& dictionary,
                                          bool interactive)
{
    const auto& open = sqlConnector().open;
    std::shared_ptr<Database> base = open ? open(path, dictionary, interactive) : nullptr;
    if (!base)
        refuse(Refusal::NoConnection, path);
    return base;
}

std::shared_ptr<Database> openEngineBase(const QString& path, const Dictionary& dictionary)
{
    std::shared_ptr<EngineDatabase> base;
    int error = EngineDatabase::open(path, dictionary, base);
    if (error == 0) {
        const std::uint32_t version = base->dictionary().version;
        if (version != dictionary.version && !GSOC_VersionAttendue(version))
            error = EngineError::WrongVersion;
    }
    if (TIREX_ControleRetour(error) == EngineError::NotABase)
        refuse(TStringConnection().LitSection(path) ? Refusal::NoServer : Refusal::NotABase, path);
    return error == 0 ? base : nullptr;
}

bool openEntry(TDescripteurBase& set, TEntreeBase& entry, const QString& path, bool interactive)
{
    const Dictionary* dictionary = registeredDictionary(entry.dictionnaire);
    const qint64 size = GSOC_TailleFichier(path);
    if (!dictionary || size < 0) {
        TIREX_ControleRetour(dictionary ? EngineError::FileNotFound : EngineError::NoDictionary);
        return false;
    }
    DEBUGW_EcritTraceEntiers(u"taille du fichier ", int(size));
    std::shared_ptr<Database> base = sqlAllowed && size < connectionFileLimit
                                         ? connectToServer(path, *dictionary, interactive)
                                         : openEngineBase(path, *dictionary);
    if (!base)
        return false;
    if (base->isSql())
        set.connexion = std::uint32_t(base->handle());
    set.extension = DOS_DecoupeChemin(path).extension;
    entry.chemin = path;
    keepOpen(entry, std::move(base));
    return true;
}

// A company kept in own-format files is only a folder and an extension.
void noteLooseFiles(TDescripteurBase& set, const QString& path)
{
    const PathParts parts = DOS_DecoupeChemin(path);
    set.extension = parts.extension;
    FichierSociete().code = set.extension;
    FichierSociete().dossier = parts.folder;
}

bool isCurrent(const TDescripteurBase& set)
{
    return &set == &GSOC_DonneBases();
}

void announceOpening(TDescripteurBase& set)
{
    DIALOPEN_FixeTypesAutorises(allFileTypes);
    const QString folder = GSOC_DossierBase(&set);
    if (DIALOPEN_DossierMemorise())
        set.dossier = folder;
    if (FichierSociete().fichier)
        FichierSociete().dossier = folder;
    GSOC_AfficheTitre(GSOC_NomBase().left(titleLength), isCurrent(set));
}

bool createEntry(TDescripteurBase& set, TEntreeBase& entry, FileTypeMask allowed)
{
    const QString path = chooseFile(set, entry, allowed, false);
    const Dictionary* dictionary = registeredDictionary(entry.dictionnaire);
    bool created = false;
    if (!dictionary)
        TIREX_ControleRetour(EngineError::NoDictionary);
    else if (!path.isEmpty() && sqlAllowed && FileType(set.typeFichier) == FileType::Company)
        created = sqlConnector().create && sqlConnector().create(path, *dictionary);
    else if (!path.isEmpty())
        created = TIREX_ControleRetour(EngineDatabase::create(path, *dictionary)) == 0;
    entry.nom = created ? path : QString();
    return created;
}

void prepareForPath(TDescripteurBase* given, const QString& path)
{
    TDescripteurBase& set = setOrCurrent(given);
    GSOC_FermeBases(&set);
    if (set.nombre == 0)
        GSOC_InitialiseBases(set, FileType::Company);
    // Closing forgets the extensions, from which the names of further bases are made.
    for (const auto& [number, declared] : GSOC_Catalogue().databases)
        set.bases[number - 1].extension = declared.extension;
    DIALOPEN_FixeTypesAutorises(allFileTypes);
    GSOC_FixeNomsBases(&set, QFileInfo(path).absoluteFilePath());
}

bool opensEveryTable(Database& base)
{
    const auto tables = base.dictionary().tables;
    return progressFailed !=
           ExecuteAvecProgression(1, int(tables.size()), programText(u"BASVER"), [&](int n) {
               const TableDescription& table = *tables[n - 1];
               if (base.isSql() && table.sqlTable.empty())
                   return 0;
               const RecordFile file;
               if (!opened(SOUVRIRSTRUCTURE(file, table.structure, base)))
                   return progressFailed;
               const CatalogueEntry* entry = GSOC_InfoFichier(table.fileNumber);
               DEBUGW_EcritTraceEntiers(u"    Taille Structure ", table.structure,
                                        STAILLETAMPON(file), entry ? entry->recordSize : 0);
               return 0;
           });
}

} // namespace

bool GSOC_OuvreBases(TDescripteurBase* given, FileTypeMask allowed, bool interactive)
{
    TDescripteurBase& set = setOrCurrent(given);
    for (TEntreeBase& entry : entriesOf(set)) {
        if (!entry.utilisee)
            continue;
        const QString path = chooseFile(set, entry, allowed, true);
        entry.nom = QString();
        if (path.isEmpty() || entry.ouverte)
            return false;
        if (!isBaseType(FileType(set.typeFichier))) {
            noteLooseFiles(set, path);
            return true;
        }
        if (!openEntry(set, entry, path, interactive))
            return false;
    }
    if (set.nombre == 0)
        return false;
    announceOpening(set);
    return true;
}

bool GSOC_CreeBases(TDescripteurBase* given, FileTypeMask allowed, bool /*interactive*/)
{
    TDescripteurBase& set = setOrCurrent(given);
    const bool created = std::ranges::all_of(entriesOf(set), [&](TEntreeBase& entry) {
        return !entry.utilisee || createEntry(set, entry, allowed);
    });
    DIALOPEN_FixeTypesAutorises(allFileTypes);
    return created && set.nombre != 0;
}

bool GSOC_FermeBases(TDescripteurBase* given)
{
    TDescripteurBase& set = setOrCurrent(given);
    const bool wasOpen = std::ranges::any_of(entriesOf(set), &TEntreeBase::ouverte);
    if (set.connexion != 0 && isCurrent(set))
        GSOC_AnnonceFinConnexion();
    for (TEntreeBase& entry : entriesOf(set)) {
        closeEntry(entry);
        entry.R = entry.mode = 0;
        entry.extension.clear();
    }
    set.connexion = 0;
    if (wasOpen)
        GSOC_AfficheTitre(GSOC_NomBase().left(titleLength), isCurrent(set));
    return true;
}

bool openBases(TDescripteurBase* set, const QString& path)
{
    prepareForPath(set, path);
    return GSOC_OuvreBases(set, allFileTypes, false);
}

bool createBases(TDescripteurBase* set, const QString& path)
{
    prepareForPath(set, path);
    return GSOC_CreeBases(set, allFileTypes, false);
}

bool GSOC_OuvreEtVerifieBase()
{
    baseChecked = false;
    if (!GSOC_BasesOuvertes()) {
        GSOC_FermeBases();
        // Only a company that has been named is opened here: the user is not asked.
        if (GSOC_DonneBases().bases[0].nom.isEmpty() ||
            !GSOC_OuvreBases(nullptr, allFileTypes, false))
            return false;
    }
    Database* base = databaseOf();
    baseChecked =
        base && (!(base->isSql() || ParametrePresent(u"AFFSIZE")) || opensEveryTable(*base));
    return baseChecked;
}

bool GSOC_BaseVerifiee()
{
    return baseChecked;
}

bool GSOC_RazBaseVerifiee()
{
    baseChecked = false;
    return true;
}

void GSOC_FixeModeSQLAutorise(bool allowed)
{
    sqlAllowed = allowed;
}

bool GSOC_ModeSQLAutorise()
{
    return sqlAllowed;
}

void setSqlConnector(SqlConnector connector)
{
    sqlConnector() = std::move(connector);
}

} // namespace ravo

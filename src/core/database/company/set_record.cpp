// The set record: preparing it, naming its bases, and answering questions about it.
#include "core/database/company/set_record.h"

#include "core/database/company/catalogue.h"
#include "core/database/database.h"
#include "core/runtime/file_names.h"

#include <map>
#include <mutex>

namespace ravo {

namespace {

constexpr int embeddedAccess = 1;
constexpr int sqlAccess = 5;

struct Registry {
    std::mutex mutex;
    std::map<int, const Dictionary*> dictionaries;      // by id
    std::map<int, std::shared_ptr<Database>> openBases; // by handle
};

Registry& registry()
{
    static Registry instance;
    return instance;
}

const TEntreeBase* entryOf(const TDescripteurBase* set, int n)
{
    const auto entries = entriesOf(setOrCurrent(set));
    return n >= 1 && n <= int(entries.size()) ? &entries[n - 1] : nullptr;
}

void resetEntries(TDescripteurBase& set, FileType type)
{
    set.connexion = 0;
    for (TEntreeBase& entry : entriesOf(set)) {
        entry.utilisee = true;
        entry.ouverte = false;
        entry.handle = 0;
        entry.nom = entry.chemin = QString();
        entry.extension = extensionOf(type);
    }
}

} // namespace

TDescripteurBase& GSOC_DonneBases()
{
    static TDescripteurBase BaseCourante;
    return BaseCourante;
}

void GSOC_Initialise(const Dictionary& dictionary)
{
    GSOC_Initialise(dictionary, dictionary.configuration);
}

void GSOC_Initialise(const Dictionary& dictionary, std::span<const ConfigurationRecord> records)
{
    GSOC_FermeBases();
    GSOC_EnregistreDictionnaire(dictionary);
    loadCatalogue(records, dictionary);
    loadFileTypes(records);
    GSOC_RazBaseVerifiee();
    GSOC_FixeBasesCourantes(nullptr);

    TDescripteurBase& set = GSOC_DonneBases() = {};
    for (const auto& [number, declared] : GSOC_Catalogue().databases) {
        TEntreeBase& entry = set.bases[number - 1];
        entry.utilisee = true;
        entry.R = std::int16_t(declared.R);
        entry.mode = std::int16_t(declared.openMode);
        entry.dictionnaire = std::int16_t(declared.dictionary);
        entry.type = declared.tag;
        entry.extension = declared.extension;
        ++set.nombre;
    }
}

void GSOC_EnregistreDictionnaire(const Dictionary& dictionary)
{
    const std::scoped_lock guard(registry().mutex);
    registry().dictionaries[dictionary.id] = &dictionary;
}

const Dictionary* registeredDictionary(int id)
{
    const std::scoped_lock guard(registry().mutex);
    const auto known = registry().dictionaries.find(id);
    return known == registry().dictionaries.end() ? nullptr : known->second;
}

const Dictionary* GSOC_Dictionnaire(const TDescripteurBase* set, int n)
{
    return registeredDictionary(GSOC_VersionDeBase(set, n));
}

void keepOpen(TEntreeBase& entry, std::shared_ptr<Database> base)
{
    entry.ouverte = true;
    entry.handle = std::uint16_t(base->handle());
    const std::scoped_lock guard(registry().mutex);
    registry().openBases[entry.handle] = std::move(base);
}

void closeEntry(TEntreeBase& entry)
{
    std::unique_lock guard(registry().mutex);
    const auto kept = registry().openBases.extract(entry.ouverte ? entry.handle.get() : 0);
    guard.unlock();
    if (kept)
        kept.mapped()->close();
    entry.ouverte = false;
    entry.handle = 0;
    entry.chemin = QString();
}

std::shared_ptr<Database> exchangeBase(TEntreeBase& entry, std::shared_ptr<Database> base)
{
    std::unique_lock guard(registry().mutex);
    const auto kept = registry().openBases.extract(entry.handle.get());
    guard.unlock();
    keepOpen(entry, std::move(base));
    return kept ? kept.mapped() : nullptr;
}

Database* databaseOf(const TDescripteurBase* set, int n)
{
    const TEntreeBase* entry = entryOf(set, n);
    if (!entry || !entry->ouverte)
        return nullptr;
    const std::scoped_lock guard(registry().mutex);
    const auto kept = registry().openBases.find(entry->handle);
    return kept == registry().openBases.end() ? nullptr : kept->second.get();
}

void GSOC_CopieBases(TDescripteurBase& copy)
{
    copy = GSOC_DonneBases();
}

void GSOC_RestaureBases(const TDescripteurBase& saved)
{
    GSOC_DonneBases() = saved;
}

void GSOC_RazBases(TDescripteurBase* set)
{
    resetEntries(setOrCurrent(set), FileType::Company);
}

void GSOC_InitialiseBases(TDescripteurBase& set, FileType type)
{
    GSOC_CopieBases(set);
    resetEntries(set, type);
}

int GSOC_NombreBases(const TDescripteurBase* set)
{
    return int(entriesOf(setOrCurrent(set)).size());
}

QString GSOC_CheminBase(const TDescripteurBase* set, int n)
{
    const TEntreeBase* entry = entryOf(set, n);
    return entry ? entry->chemin.text() : QString();
}

QString GSOC_NomBase(const TDescripteurBase* set, int n)
{
    return fileNameOf(GSOC_CheminBase(set, n));
}

QString GSOC_DossierBase(const TDescripteurBase* set, int n)
{
    return DOS_DecoupeChemin(GSOC_CheminBase(set, n)).folder;
}

void GSOC_FixeNomBase(TDescripteurBase* set, const QString& name, int n)
{
    if (entryOf(set, n))
        setOrCurrent(set).bases[n - 1].nom = name;
}

void GSOC_FixeNomsBases(TDescripteurBase* set, const QString& name)
{
    const PathParts parts = DOS_DecoupeChemin(name);
    const auto entries = entriesOf(setOrCurrent(set));
    for (TEntreeBase& entry : entries) {
        const bool first = &entry == entries.data();
        if (entry.utilisee)
            entry.nom = first ? name : parts.folder + parts.name + '.' + entry.extension.text();
    }
}

void GSOC_FixeModeOuverture(TDescripteurBase* set, int mode)
{
    for (TEntreeBase& entry : entriesOf(setOrCurrent(set)))
        entry.mode = std::int16_t(mode);
}

bool GSOC_BasesOuvertes(const TDescripteurBase* set)
{
    const int count = GSOC_NombreBases(set);
    for (int n = 1; n <= count; ++n) {
        if (!entryOf(set, n)->utilisee || !databaseOf(set, n))
            return false;
    }
    return count != 0;
}

int GSOC_TypeBases(const TDescripteurBase* set)
{
    return GSOC_BasesOuvertes(set) ? setOrCurrent(set).typeFichier : -1;
}

int GSOC_ConnexionADO(const TDescripteurBase* set)
{
    return int(setOrCurrent(set).connexion);
}

bool GSOC_ModeSQL(const TDescripteurBase* set)
{
    return GSOC_ConnexionADO(set) != 0;
}

int GSOC_ModeAcces(const TDescripteurBase* set)
{
    if (GSOC_ModeSQL(set))
        return sqlAccess;
    return GSOC_BasesOuvertes(set) ? embeddedAccess : -1;
}

std::uint32_t GSOC_VersionBase(const TDescripteurBase* set)
{
    const Database* base = databaseOf(set);
    return base ? base->dictionary().version : 0;
}

std::uint32_t GSOC_VersionRessource(const TDescripteurBase* set)
{
    const Dictionary* dictionary = GSOC_Dictionnaire(set);
    return dictionary ? dictionary->version : 0;
}

int GSOC_NombreStructures(const TDescripteurBase* set)
{
    int count = 0;
    if (const Database* base = databaseOf(set)) {
        for (const TableDescription* table : base->dictionary().tables)
            count = std::max(count, table->structure + 1);
    }
    return count;
}

int GSOC_VersionDeBase(const TDescripteurBase* set, int n)
{
    const TEntreeBase* entry = entryOf(set, n);
    return entry ? entry->dictionnaire.get() : -1;
}

int GSOC_HandleDeVersion(const TDescripteurBase* set, int version)
{
    for (const TEntreeBase& entry : entriesOf(setOrCurrent(set))) {
        if (entry.dictionnaire == version)
            return entry.handle;
    }
    return -1;
}

} // namespace ravo

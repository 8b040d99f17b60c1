// Upgrading a base. Whatever happens the company is whole, old or new: on the engine a new base is
// filled beside it and then takes its name in one step, and a server does it in one transaction.
#include "core/database/company/set_record.h"
#include "core/database/company/whole_copy.h"
#include "core/database/company/work_base.h"
#include "core/database/company/working_copy.h"
#include "core/database/engine/engine_database.h"
#include "core/database/engine_errors.h"
#include "core/database/sql/tables/server_database.h"
#include "core/database/sql/tables/server_upgrade.h"
#include "core/platform/switches.h"
#include "core/runtime/file_names.h"
#include "core/runtime/files.h"
#include "core/runtime/texts.h"

#include <QFile>

#include <unistd.h>

namespace ravo {

namespace {

UpgradeHook& upgradeHook()
{
    static UpgradeHook hook;
    return hook;
}

QString versionText(std::uint32_t version)
{
    return QString("%1.%2").arg(version >> 16).arg(version & 0xffff);
}

bool upgradeStructure(Database& from, Database& to, int structure)
{
    const UpgradeStep step =
        !upgradeHook() ? UpgradeStep::NotHandled
                       : upgradeHook()(from, to, structure, versionText(to.dictionary().version),
                                       versionText(from.dictionary().version));
    return step == UpgradeStep::NotHandled ? GSOC_CopieStructure(from, to, structure)
                                           : step == UpgradeStep::Done;
}

// A name that no company can have: whatever bears it is replaced, then deleted.
QString asideOf(const EngineDatabase& base)
{
    return base.path() + ".upgrade";
}

// "DEMO.BAK", or "DEMO (2).BAK" beside a file that is there already.
QString freeBackupName(const QString& path)
{
    QString name = VARINST_NomCopie(path);
    for (int rank = 2; QFile::exists(name); ++rank)
        name = QString("%1 (%2).BAK").arg(withoutExtension(path)).arg(rank);
    return name;
}

// A second name for the same file, or a copy where the disk has none.
bool keepAsBackup(const QString& path, const QString& backup)
{
    const QString aside = backup + ".new";
    QFile::remove(aside);
    return (::link(QFile::encodeName(path).constData(), QFile::encodeName(aside).constData()) ==
                0 ||
            VARINST_CopieFichier(path, aside)) &&
           RenameF(aside, backup, false);
}

bool reportFileFailure(bool succeeded)
{
    if (!succeeded)
        TIREX_ControleRetour(EngineError::SystemBase - ResultatFichier());
    return succeeded;
}

// `old` stays open, on a file that has no name any more if this succeeds.
bool replaceByUpgraded(EngineDatabase& old, const Dictionary& dictionary, FileCopy copy)
{
    // Another workstation would go on writing into the file that is replaced.
    if (TIREX_ControleRetour(old.claimExclusiveUse()) != 0)
        return false;
    const QString path = old.path();
    const QString aside = asideOf(old);
    bool replaced = fillNewBase(old, aside, dictionary, programText(u"BASMAJ"), copy);
    if (replaced) {
        QFile::setPermissions(aside, QFile::permissions(path));
        replaced = reportFileFailure(RenameF(aside, path, true));
    }
    EngineDatabase::remove(aside);
    if (!replaced)
        old.shareAgain();
    return replaced;
}

bool isOutdated(const TDescripteurBase* set, int n)
{
    const Database* base = databaseOf(set, n);
    return base && &base->dictionary() != GSOC_Dictionnaire(set, n);
}

bool reopen(TDescripteurBase& set, FileTypeMask allowed, bool interactive)
{
    for (TEntreeBase& entry : entriesOf(set)) {
        entry.nom = entry.chemin;
        closeEntry(entry);
    }
    return GSOC_OuvreBases(&set, allowed | maskOf(FileType(set.typeFichier)), interactive);
}

} // namespace

void GSOC_FixeMiseAJour(UpgradeHook hook)
{
    upgradeHook() = std::move(hook);
}

bool needsUpgrade(const TDescripteurBase* set)
{
    for (int n = 1; n <= GSOC_NombreBases(set); ++n) {
        if (isOutdated(set, n))
            return true;
    }
    return false;
}

bool GSOC_MetAJourBases(TDescripteurBase* set, FileTypeMask allowed, bool interactive)
{
    if (!GSOC_BasesOuvertes(set))
        return false;
    const bool forced = ParametrePresent(u"/MAJBASE");
    bool anyReplaced = false;
    bool succeeded = true;
    for (int n = 1; succeeded && n <= GSOC_NombreBases(set); ++n) {
        if (auto* server = dynamic_cast<ServerDatabase*>(databaseOf(set, n)))
            succeeded =
                !(forced || isOutdated(set, n)) || upgradeServerBase(*server, upgradeStructure);
        auto* base = dynamic_cast<EngineDatabase*>(databaseOf(set, n));
        if (!base || !(forced || isOutdated(set, n)))
            continue;
        succeeded = replaceByUpgraded(*base, *GSOC_Dictionnaire(set, n), upgradeStructure);
        anyReplaced = anyReplaced || succeeded;
    }
    return (!anyReplaced || reopen(setOrCurrent(set), allowed, interactive)) && succeeded;
}

bool upgradeWorkBase(EngineDatabase& base, const Dictionary& dictionary)
{
    return replaceByUpgraded(base, dictionary, copyAsItIs);
}

CopieDeTravail::CopieDeTravail()
{
    const auto original =
        std::dynamic_pointer_cast<EngineDatabase>(databaseOf()->shared_from_this());
    const Dictionary& dictionary = *GSOC_Dictionnaire();
    if (!original || TIREX_ControleRetour(original->claimExclusiveUse()) != 0)
        return;
    std::shared_ptr<EngineDatabase> copy;
    if (!fillNewBase(*original, asideOf(*original), dictionary, programText(u"BASMAJ"),
                     upgradeStructure) ||
        TIREX_ControleRetour(EngineDatabase::open(asideOf(*original), dictionary, copy)) != 0) {
        EngineDatabase::remove(asideOf(*original));
        original->shareAgain();
        return;
    }
    original_ = original;
    exchangeBase(GSOC_DonneBases().bases[0], copy);
}

CopieDeTravail::~CopieDeTravail()
{
    if (!original_)
        return;
    rends();
    EngineDatabase::remove(asideOf(*original_));
    original_->shareAgain();
}

void CopieDeTravail::rends()
{
    exchangeBase(GSOC_DonneBases().bases[0], original_)->close();
}

bool CopieDeTravail::keep()
{
    const QString path = original_->path();
    rends();
    QFile::setPermissions(asideOf(*original_), QFile::permissions(path));
    sauvegarde_ = freeBackupName(path);
    const bool kept = reportFileFailure(keepAsBackup(path, sauvegarde_) &&
                                        RenameF(asideOf(*original_), path, true));
    EngineDatabase::remove(asideOf(*original_));
    if (!kept)
        original_->shareAgain();
    original_.reset();
    return kept && reopen(GSOC_DonneBases(), allFileTypes, false);
}

} // namespace ravo

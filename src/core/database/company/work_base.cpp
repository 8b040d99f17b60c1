#include "core/database/company/work_base.h"

#include "core/database/company/set_record.h"
#include "core/database/engine/engine_database.h"
#include "core/database/engine_errors.h"

#include <QFileInfo>

namespace ravo {

BaseDeTravail::BaseDeTravail(const QString& path, const Dictionary& dictionary)
{
    GSOC_EnregistreDictionnaire(dictionary);
    set_.nombre = 1;
    TEntreeBase& entry = set_.bases[0];
    entry.utilisee = 1;
    entry.dictionnaire = std::int16_t(dictionary.id);
    if (!QFileInfo::exists(path) &&
        TIREX_ControleRetour(EngineDatabase::create(path, dictionary)) != 0)
        return;
    std::shared_ptr<EngineDatabase> base;
    const auto open = [&] {
        return TIREX_ControleRetour(EngineDatabase::open(path, dictionary, base)) == 0;
    };
    if (!open())
        return;
    if (&base->dictionary() != &dictionary) {
        const bool upgraded = upgradeWorkBase(*base, dictionary);
        base->close();
        if (!upgraded || !open())
            return;
    }
    entry.chemin = path;
    keepOpen(entry, std::move(base));
}

BaseDeTravail::~BaseDeTravail()
{
    closeEntry(set_.bases[0]);
}

} // namespace ravo

#include "core/datamodel/company/parameter_record.h"

#include "core/database/company/bases.h"
#include "core/database/database.h"
#include "core/database/sql/sql_verbs.h"
#include "core/database/transaction.h"
#include "core/runtime/program.h"

namespace ravo {
namespace {

constexpr int hasChangedRequest = 9998;

} // namespace

TParametre_MonoFiche::TParametre_MonoFiche(int fileNumber, int request,
                                           const TDescripteurBase* base)
    : fileNumber_(fileNumber), request_(request), base_(base)
{
}

bool TParametre_MonoFiche::OuvreFichier(const RecordFile& file) const
{
    if (file)
        return true;
    if (!GSOC_OuvreFichierNumero(base_, file, fileNumber_))
        return false;
    SFIXESUIVI(file, FollowUp::Everything, fileNumber_);
    return true;
}

Status TParametre_MonoFiche::readOnServer(const RecordFile& file)
{
    // No other workstation writes during a transaction, and the record is then read from memory.
    if (!premiereLecture_ && !file.database()->inTransaction()) {
        const SqlRequest hasChanged = GSOC_ChargeRequeteStockee(
            base_, hasChangedRequest, {file.table().structure, currentUserCode()});
        if (!hasChanged.isEmpty() && !SPREPARERBOOLEAN(file, hasChanged))
            return Status::None;
    }
    GSOC_ExecuteRequeteStockee(base_, file, request_, {int(premiereLecture_), currentUserCode()});
    return SPREMIERE(file, 1);
}

TParametre_MonoFiche::Lecture TParametre_MonoFiche::LitEnregistrement(const RecordFile& file)
{
    present_ = false;
    if (!OuvreFichier(file))
        return Lecture::FichierFerme;

    const bool onServer = GSOC_ModeSQL(base_);
    if (hasRecord(onServer ? readOnServer(file) : SPREMIERE(file, 1))) {
        present_ = true;
        premiereLecture_ = false;
        return Lecture::Lu;
    }
    present_ = onServer && !premiereLecture_;
    SVIDER(file);
    return Lecture::RienLu;
}

void TParametre_MonoFiche::Charge()
{
    const RecordFile file;
    if (LitEnregistrement(file) == Lecture::Lu)
        load(file);
}

bool TParametre_MonoFiche::Sauve()
{
    const RecordFile file;
    Transaction transaction(databaseOf(base_));
    requireFullRead();
    if (LitEnregistrement(file) != Lecture::Lu)
        return false;

    // The object may have been copied from another company, record number included.
    const RecordNumber stored = file.recordNumber();
    store(file);
    file.setRecordNumber(stored);
    if (!written(SMODIFIER(file)) || !transaction.commit())
        return false;
    load(file);
    return true;
}

bool TParametre_MonoFiche::recreateRecord()
{
    const RecordFile file;
    Transaction transaction(databaseOf(base_));
    requireFullRead();
    const Lecture reading = LitEnregistrement(file);
    if (reading == Lecture::FichierFerme || (reading == Lecture::Lu && !written(SDETRUIRE(file))))
        return false;

    present_ = false;
    SVIDER(file);
    return written(SCREER(file)) && transaction.commit();
}

Status TParametre_MonoFiche::Verrouille()
{
    const RecordFile file;
    if (!OuvreFichier(file))
        return Status::CannotOpen;
    return hasRecord(SPREMIERE(file, 0)) ? SLOCK(file) : Status::Gone;
}

Status TParametre_MonoFiche::Deverrouille()
{
    const RecordFile file;
    if (!OuvreFichier(file))
        return Status::CannotOpen;
    return hasRecord(SPREMIERE(file, 0)) ? SUNLOCK(file) : Status::NotUnlocked;
}

} // namespace ravo

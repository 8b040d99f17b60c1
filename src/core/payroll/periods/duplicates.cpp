#include "core/payroll/periods/duplicates.h"

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company_folders.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/payroll/payslips/duplicate_store.h"
#include "core/payroll/payslips/payslip_pages.h"
#include "core/printing/output/spool_bundle.h"
#include "core/printing/output/spool_file.h"
#include "core/runtime/text.h"

#include <QFile>
#include <QTemporaryDir>

namespace ravo {

namespace {

// None when one of them is not whole.
std::optional<QByteArray> joined(const QByteArray& first, const QByteArray& second)
{
    const QTemporaryDir folder;
    QFile file(folder.filePath("BULLETINS.SPO"));
    LiasseDeSpools liasse(file.fileName());
    if (!liasse.ajoute(first) || !liasse.ajoute(second))
        return std::nullopt;
    const std::optional<SpoolFile> spool = liasse.termine();
    return spool && file.open(QIODevice::ReadOnly) ? std::optional(file.readAll()) : std::nullopt;
}

bool replaceDuplicate(int salarie, int cloture, const QByteArray& pages)
{
    const auto lot = std::make_shared<LotDeDuplicatas>();
    lot->prepare(salarie, cloture, pages);
    if (GSOC_ConnexionADO())
        return lot->ecrit(salarie);
    Transaction transaction;
    transaction.afterCommit([=] { static_cast<void>(lot->ecrit(salarie) && lot->termine()); });
    return transaction.commit();
}

} // namespace

int numeroDuplicataEnAttente(const F_RENSSAL& fiche)
{
    return fiche.FP_Salaire_.CompteurCloture + 1;
}

// Four characters for each number. From 10000 the employee's thousands are a letter: "A012".
QString cheminDuplicata(int salarie, int cloture)
{
    const QString thousands = QString::number(salarie / 1000, 36).toUpper();
    return DonneRepertoireDuplicata() + thousands + zeroPadded(salarie % 1000, 3) +
           zeroPadded(cloture, 4) + ".DUP";
}

BlobRow ligneDuplicata(int salarie, int cloture)
{
    return {"T_DUPLICATA", "Duplicata", {{"NumSalarie", salarie}, {"NumCloture", cloture}}};
}

bool ClasseDuplicataCloture(int salarie, int cloture, int precedente)
{
    if (precedente <= 0 || precedente == cloture)
        return true;
    const auto earlier = litDuplicata(salarie, precedente);
    const auto own = litDuplicata(salarie, cloture);
    const auto both = earlier && own ? joined(*earlier, *own) : std::nullopt;
    return (!both || replaceDuplicate(salarie, cloture, *both)) &&
           SupprimeDuplicataCloture(salarie, precedente);
}

bool SupprimeDuplicataCloture(int salarie, int cloture)
{
    const QString path = cheminDuplicata(salarie, cloture);
    if (const int connection = GSOC_ConnexionADO())
        return DetruireFileBlob(path, ligneDuplicata(salarie, cloture), connection);
    Transaction transaction;
    transaction.afterCommit([path] { QFile::remove(path); });
    return transaction.commit();
}

} // namespace ravo

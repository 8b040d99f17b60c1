#include "core/payroll/payslips/duplicates.h"

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company_folders.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/payroll/payslips/duplicate_store.h"
#include "core/payroll/payslips/payslip_pages.h"
#include "core/printing/output/spool_bundle.h"
#include "core/printing/output/spool_file.h"
#include "core/printing/output/spool_reader.h"
#include "core/runtime/text_forms.h"

#include <QFile>
#include <QTemporaryDir>

namespace ravo {

namespace {

// None when the temporary disk has no room for them.
std::optional<QByteArray> joined(const QByteArray& first, const QByteArray& second)
{
    const QTemporaryDir folder;
    QFile file(folder.filePath("BULLETINS.SPO"));
    LiasseDeSpools liasse(file.fileName());
    if (!liasse.add(first) || !liasse.add(second))
        return std::nullopt;
    const std::optional<SpoolFile> spool = liasse.finish();
    return spool && file.open(QIODevice::ReadOnly) ? std::optional(file.readAll()) : std::nullopt;
}

// The earlier one goes only once the other is in its place.
bool replaceDuplicates(int salarie, int precedente, int cloture, const QByteArray& pages)
{
    const auto lot = std::make_shared<LotDeDuplicatas>();
    lot->prepare(salarie, cloture, pages);
    if (GSOC_ConnexionADO())
        return lot->write(salarie) && SupprimeDuplicataCloture(salarie, precedente);
    if (!lot->secure(salarie))
        return false;
    Transaction transaction;
    transaction.afterCommit([=, earlier = cheminDuplicata(salarie, precedente)] {
        if (lot->write(salarie) && lot->finish())
            QFile::remove(earlier);
    });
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
    if (precedente <= 0 || precedente == cloture || !duplicataExiste(salarie, precedente))
        return true;
    std::optional<QByteArray> pages = readDuplicata(salarie, precedente);
    if (pages && duplicataExiste(salarie, cloture)) {
        const std::optional<QByteArray> own = readDuplicata(salarie, cloture);
        // A damaged one can be joined to no other: both stay as they are.
        if (own && !(SpoolReader::isWhole(*pages) && SpoolReader::isWhole(*own)))
            return true;
        pages = own ? joined(*pages, *own) : std::nullopt;
    }
    return pages && replaceDuplicates(salarie, precedente, cloture, *pages);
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

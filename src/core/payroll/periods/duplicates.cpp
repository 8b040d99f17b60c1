#include "core/payroll/periods/duplicates.h"

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company_folders.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/runtime/text.h"

#include <QFile>

namespace ravo {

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
    return precedente <= 0 || precedente == cloture ||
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

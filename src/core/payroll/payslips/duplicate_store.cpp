#include "core/payroll/payslips/duplicate_store.h"

#include "core/database/company/bases.h"
#include "core/database/sql/sql_database.h"
#include "core/datamodel/company/company_folders.h"
#include "core/payroll/periods/duplicates.h"

#include <QFile>

namespace ravo {

namespace {

// Oracle takes no content in an insertion; elsewhere it spares a round trip.
bool writeRow(SqlDatabase& base, const BlobRow& row, const QByteArray& pages)
{
    BlobRow whole = row;
    if (!base.isOracle())
        whole.keys.push_back({row.column, pages});
    SqlRequest update = TexteSQLFileBlob(BlobStatement::Update, row);
    update.values[0] = pages;
    return base.execute(TexteSQLFileBlob(BlobStatement::Delete, row)).has_value() &&
           base.execute(TexteSQLFileBlob(BlobStatement::Insert, whole, base.isOracle()))
                   .value_or(0) > 0 &&
           (!base.isOracle() || base.execute(update).value_or(0) > 0);
}

} // namespace

void LotDeDuplicatas::prepare(int salarie, int cloture, const QByteArray& pages)
{
    if (pages.isEmpty())
        return;
    Duplicata& duplicata = prepared_[salarie];
    duplicata.cloture = cloture;
    if (GSOC_ConnexionADO())
        duplicata.pages = pages;
    else
        duplicata.file.emplace(cheminDuplicata(salarie, cloture), pages);
}

bool LotDeDuplicatas::secure(int salarie)
{
    const auto prepared = prepared_.find(salarie);
    return prepared != prepared_.end() &&
           (!prepared->second.file || prepared->second.file->secure());
}

bool LotDeDuplicatas::write(int salarie)
{
    const auto prepared = prepared_.extract(salarie);
    if (!prepared)
        return false;
    auto& [cloture, pages, file] = prepared.mapped();
    if (const auto base = sqlDatabase(GSOC_ConnexionADO()))
        return writeRow(*base, ligneDuplicata(salarie, cloture), pages);
    const bool published = file && file->publish();
    hasNewFiles_ |= published;
    return published;
}

bool LotDeDuplicatas::finish()
{
    return !hasNewFiles_ || syncFolder(DonneRepertoireDuplicata());
}

bool duplicataExiste(int salarie, int cloture)
{
    return GSOC_ConnexionADO() ? readDuplicata(salarie, cloture).has_value()
                               : QFile::exists(cheminDuplicata(salarie, cloture));
}

std::optional<QByteArray> readDuplicata(int salarie, int cloture)
{
    if (const auto base = sqlDatabase(GSOC_ConnexionADO())) {
        const auto content = base->queryValue(
            TexteSQLFileBlob(BlobStatement::Select, ligneDuplicata(salarie, cloture)));
        return content && !content->isNull() ? std::optional(content->toByteArray()) : std::nullopt;
    }
    QFile file(cheminDuplicata(salarie, cloture));
    return file.open(QIODevice::ReadOnly) ? std::optional(file.readAll()) : std::nullopt;
}

} // namespace ravo

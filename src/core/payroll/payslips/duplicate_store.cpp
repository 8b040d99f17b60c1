#include "core/payroll/payslips/duplicate_store.h"

#include "core/database/company/bases.h"
#include "core/database/sql/sql_database.h"
#include "core/datamodel/company/company_folders.h"
#include "core/payroll/periods/duplicates.h"

#include <QFile>

namespace ravo {

namespace {

bool writeRow(SqlDatabase& base, const BlobRow& row, const QByteArray& pages)
{
    const auto statement = [&](BlobStatement kind) {
        return TexteSQLFileBlob(kind, row, base.isOracle());
    };
    SqlRequest update = statement(BlobStatement::Update);
    update.values[0] = pages;
    return base.execute(statement(BlobStatement::Delete)).has_value() &&
           base.execute(statement(BlobStatement::Insert)).has_value() &&
           base.execute(update).value_or(0) > 0;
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

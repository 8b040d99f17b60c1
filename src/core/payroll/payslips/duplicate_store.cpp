#include "core/payroll/payslips/duplicate_store.h"

#include "core/database/company/bases.h"
#include "core/database/sql/sql_database.h"
#include "core/datamodel/company/company_folders.h"
#include "core/payroll/payslips/duplicates.h"

#include <QFile>

namespace ravo {

namespace {

// Oracle takes no content in an insertion; elsewhere it spares a round trip.
bool writeRow(SqlDatabase& base, const BlobRow& row, const QByteArray& pages, bool mayReplace)
{
    BlobRow whole = row;
    if (!base.isOracle())
        whole.keys.push_back({row.column, pages});
    SqlRequest update = TexteSQLFileBlob(BlobStatement::Update, row);
    update.values[0] = pages;
    return (!mayReplace || base.execute(TexteSQLFileBlob(BlobStatement::Delete, row))) &&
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

// One question for all that wait: most payslips are printed for the first time, and replace none.
bool LotDeDuplicatas::askForEarlier(SqlDatabase& base)
{
    SqlRequest query{"SELECT COUNT(*) FROM T_DUPLICATA WHERE ", {}};
    for (const auto& [salarie, duplicata] : prepared_)
        query +=
            {QString(query.values.isEmpty() ? "" : " OR ") + "(NumSalarie = ? AND NumCloture = ?)",
             {salarie, duplicata.cloture}};
    const std::optional<QVariant> earlier = base.queryValue(query);
    for (auto& [salarie, duplicata] : prepared_)
        duplicata.mayReplace = !earlier || earlier->toInt() != 0;
    return earlier.has_value();
}

bool LotDeDuplicatas::write(int salarie)
{
    const auto base = sqlDatabase(GSOC_ConnexionADO());
    const auto waiting = prepared_.find(salarie);
    if (waiting == prepared_.end() ||
        (base && !waiting->second.mayReplace && !askForEarlier(*base)))
        return false;
    const auto prepared = prepared_.extract(waiting);
    auto& [cloture, pages, file, mayReplace] = prepared.mapped();
    if (base)
        return writeRow(*base, ligneDuplicata(salarie, cloture), pages, *mayReplace);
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

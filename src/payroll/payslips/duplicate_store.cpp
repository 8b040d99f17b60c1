#include "payroll/payslips/duplicate_store.h"

#include "database/company/bases.h"
#include "database/sql/sql_database.h"
#include "payroll/periods/duplicates.h"
#include "runtime/files.h"

#include <QFile>

namespace ravo {

bool ecritDuplicata(int salarie, int cloture, const QByteArray& pages)
{
    const auto base = sqlDatabase(GSOC_ConnexionADO());
    if (!base)
        return replaceFile(cheminDuplicata(salarie, cloture), pages);

    const auto statement = [&](BlobStatement kind) {
        return TexteSQLFileBlob(kind, ligneDuplicata(salarie, cloture), base->isOracle());
    };
    SqlRequest update = statement(BlobStatement::Update);
    update.values[0] = pages;
    return base->execute(statement(BlobStatement::Delete)).has_value() &&
           base->execute(statement(BlobStatement::Insert)).has_value() &&
           base->execute(update).value_or(0) > 0;
}

bool duplicataExiste(int salarie, int cloture)
{
    return GSOC_ConnexionADO() ? litDuplicata(salarie, cloture).has_value()
                               : QFile::exists(cheminDuplicata(salarie, cloture));
}

std::optional<QByteArray> litDuplicata(int salarie, int cloture)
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

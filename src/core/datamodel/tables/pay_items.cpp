// The order of payroll items, and how many a company has.
#include "core/datamodel/tables/pay_items.h"

#include "core/database/sql/sql_verbs.h"
#include "core/forms/lists/file_position.h"

namespace ravo {

int CalculeNumeroOrdreRubrique(const F_RUB& rubrique)
{
    return rubrique.RU_type * 3'000'000 + rubrique.RU_Rubrique * 100 - 1'000'000;
}

int NombreRubriquesDuType(const File<F_RUB>& rubriques, int type)
{
    constexpr int requeteComptage = 984;
    constexpr Byte hidden = 0x80;

    const FileBookmark bookmark(rubriques);
    const SqlRequest comptage = GSOC_ChargeRequeteStockee(nullptr, requeteComptage, {type});
    if (!comptage.isEmpty())
        return int(SPREPARERDOUBLE(rubriques, comptage));

    int count = 0;
    PrepareCleRubriqueType(rubriques, type, 0);
    for (const F_RUB& rubrique : recordsOf(rubriques, 1, &F_RUB::RU_type))
        count += !(rubrique.ZR_RU_FlagInfosGenerales & hidden);
    return count;
}

} // namespace ravo

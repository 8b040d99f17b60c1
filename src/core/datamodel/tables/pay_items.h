// The order of payroll items, and how many a company has.
#pragma once

#include "core/database/record_file.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/tables/ducs_keys.h"

namespace ravo {

// Where the item chooser stands.
struct PositionRubrique {
    int code = 0;
    int numeroOrdre = 0;
    int type = 0;
};

inline void InitialisePositionRubrique(PositionRubrique& position)
{
    position = {};
}

// The default RU_NoDOrdre: by type, then by code, with room between two codes.
int CalculeNumeroOrdreRubrique(const F_RUB& rubrique);

// The index that walks the items by RU_NoDOrdre, or else by code, within each type.
constexpr int DonneIndexParcours(bool parNumeroOrdre)
{
    return parNumeroOrdre ? 6 : 1;
}

// Hidden items do not count. The file stays on its record.
int NombreRubriquesDuType(const File<F_RUB>& rubriques, int type);

} // namespace ravo

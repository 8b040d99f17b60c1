// The keys that hold the commune of a DUCS code.
#include "core/datamodel/tables/ducs_keys.h"

#include "core/datamodel/requests/query_manager.h"
#include "core/datamodel/tables/table_types.h"

namespace ravo {
namespace {

ShortString<5> communeInKey(const ShortString<5>& commune)
{
    return commune.isEmpty() && usesOracleSyntax() ? " " : commune;
}

} // namespace

void TABLE_PrepareCleComplete(F_TAB& record, int type, int caisse, int tauxNominal,
                              ShortString<10> code, ShortString<5> commune)
{
    TABLE_PrepareCle(record, type, code);
    record.TA_Caisse = caisse;
    record.TA_TauxNominal = tauxNominal;
    record.TA_CodeCommune = type == TypeTable::CodeDUCS ? communeInKey(commune) : commune;
}

void PrepareCleRubriqueDUCS(F_RUB& record, int type, int caisse, ShortString<5> code,
                            ShortString<5> commune, int tauxNominal, int rubrique)
{
    PrepareCleRubriqueCaisse(record, type, caisse, rubrique);
    record.RU_CodeDUCS = code;
    record.RU_CodeCommunePourCodeDucs = communeInKey(commune);
    record.RU_TauxNominalPourCodeDucs = tauxNominal;
}

void PrepareCleDUCS2(F_DUCS2& record, F_DUCS2 ligne)
{
    ligne.D2_CodeCommune = communeInKey(ligne.D2_CodeCommune);
    clearData(record);
    const TableDescription& table = F_DUCS2::table();
    for (const KeySegment& segment : table.indexes.front().segments) {
        const FieldDescription& field = table.fields[segment.field];
        std::memcpy(reinterpret_cast<Byte*>(&record) + field.offset,
                    reinterpret_cast<const Byte*>(&ligne) + field.offset, field.size);
    }
}

} // namespace ravo

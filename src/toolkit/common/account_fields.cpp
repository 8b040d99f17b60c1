#include "toolkit/common/account_fields.h"

#include "core/datamodel/tables/table_types.h"
#include "toolkit/common/code_fields.h"

namespace ravo {

void declareCompteBancaire(ContexteStandard& ecran, TIBANClass& compte)
{
    enum Champ { Zone = 20, CleRib, Format, Pays };
    constexpr int groupe = 202;
    ecran.bindGroup(groupe, [&compte](int zone) { return compte.DonneZone(zone); });
    ecran.onField(Zone, [&compte](FieldCall& call) { return compte.ControleZoneIBAN(call); });
    ecran.onField(CleRib, [&compte](FieldCall& call) { return compte.GereChampRIB(call); });
    ecran.onValidate(Format, [&compte](FieldCall& call) {
        compte.RecomposeIBAN(call.value.integer() != 0);
        return Answer::YesRedisplay;
    });
    ecran.onField(Pays, [&ecran, &compte](FieldCall& call) {
        if (call.displaying())
            compte.ChargeCodePays(ecran);
        return controlCode(call, NatureCode::CodeTable, TypeTable::Pays);
    });
}

} // namespace ravo

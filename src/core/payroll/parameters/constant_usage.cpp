#include "core/payroll/parameters/constant_usage.h"

#include "core/database/company/bases.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/lines/model_lines.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_CSTBMOD.h"
#include "core/datamodel/records/F_RENSSAL.h"

#include <cstring>

namespace ravo {
namespace {

// Any of its operands, as the dictionary knows them.
template <DictionaryRecord R>
bool cites(const R& record, const QString& constante)
{
    return std::ranges::any_of(R::table().fields, [&](const FieldDescription& field) {
        if (field.type != FieldType::Operand)
            return false;
        Operand operande;
        std::memcpy(&operande, reinterpret_cast<const char*>(&record) + field.offset,
                    sizeof operande);
        return operande.isCode() && operande.code().text() == constante;
    });
}

// Adds the owners of the records that cite it.
template <DictionaryRecord R, typename Number>
void collect(std::set<int>& owners, Number R::*owner, const QString& constante)
{
    for (const R& record : records(openFile<R>(), 1)) {
        if (cites(record, constante))
            owners.insert(record.*owner);
    }
}

} // namespace

std::set<int> modelesQuiCitent(const QString& constante)
{
    std::set<int> compteurs;
    collect(compteurs, &F_BNSMOD::RM_NumMod, constante);
    collect(compteurs, &F_COTMOD::CM_NumMod, constante);

    std::set<int> codes;
    collect(codes, &F_CSTBMOD::CBM_CodeBMod, constante);
    for (const F_BMOD& modele : records(openFile<F_BMOD>(), 1)) {
        if (cites(modele, constante) || compteurs.contains(BMOD_DonneCompteurNumero(modele)))
            codes.insert(modele.BM_Code);
    }
    return codes;
}

QStringList salariesQuiCitent(const QString& constante)
{
    std::set<int> numeros;
    collect(numeros, &F_BNSSAL::Sa_No_Salarie, constante);
    collect(numeros, &F_COTSAL::SA_No_Salarie, constante);
    collect(numeros, &F_CUMSAL::SA_No_Salarie, constante);
    collect(numeros, &F_CUM2SAL::SA_NumeroSal, constante);
    collect(numeros, &F_CUMPARTSAL::SA_No_Salarie, constante);

    QStringList matricules;
    for (const F_RENSSAL& fiche : records(openFile<F_RENSSAL>(), 1)) {
        if (numeros.contains(fiche.SA_No_Salarie) || cites(fiche, constante))
            matricules << fiche.SA_Matricule.text().trimmed();
    }
    matricules.sort();
    return matricules;
}

} // namespace ravo

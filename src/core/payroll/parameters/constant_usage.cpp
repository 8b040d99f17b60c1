#include "core/payroll/parameters/constant_usage.h"

#include "core/database/company/bases.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/lines/model_lines.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/datamodel/records/F_ACUMULERGHR.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_CSTBMOD.h"
#include "core/datamodel/records/F_GHR.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/payroll/accounting/entry_models.h"
#include "core/payroll/constants/constant_kinds.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/events/event_records.h"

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

QStringList naturesQuiCitent(const F_CST& constante)
{
    const QString code = constante.CT_Code.text();
    std::set<QString> natures;
    for (const F_GHR& nature : records(openFile<F_GHR>(), 1)) {
        if (cites(nature, code))
            natures.insert(nature.NE_Code);
    }
    for (const F_ACUMULERGHR& cible : records(openFile<F_ACUMULERGHR>(), 1)) {
        const bool fed = constante.CT_TypeCst == ConstanteCumul && cible.ACG_Type == VersCumul &&
                         cible.ACG_Constante == constante.CT_Operande1;
        if (fed || cites(cible, code))
            natures.insert(cible.ACG_Nature);
    }
    return {natures.begin(), natures.end()};
}

QStringList comptesQuiCitent(const QString& constante)
{
    std::set<std::pair<int, int>> lignes;
    for (const F_MOD& element : records(openFile<F_MOD>(), 1)) {
        if (isConstante(element) && element.MO_CodeElement.text().trimmed() == constante.trimmed())
            lignes.emplace(element.MO_NoLien, element.MO_NoLigne);
    }
    std::set<QString> comptes;
    for (const F_ECR& ecriture : records(openFile<F_ECR>(), 1)) {
        if (lignes.contains({ecriture.ZR_EG_NoLien, ecriture.ZR_EG_NoLigne}))
            comptes.insert(ecriture.EG_CompteGeneral);
    }
    return {comptes.begin(), comptes.end()};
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

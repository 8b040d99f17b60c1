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
#include "core/datamodel/records/F_QUESTION.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAISIEGARDEE.h"
#include "core/datamodel/records/dictionary.h"
#include "core/payroll/accounting/entry_models.h"
#include "core/payroll/constants/constant_files.h"
#include "core/payroll/constants/constant_kinds.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/parameters/item_usage.h"
#include "core/runtime/texts.h"

#include <QRegularExpression>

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

bool comptePourLesBulletins(const QString& constante)
{
    return !BSEL_D_ListeDependances(constante).empty() || !rubriquesQuiCitent(constante).empty() ||
           !modelesQuiCitent(constante).empty();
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

QStringList salariesQuiCitent(const F_CST& constante)
{
    const QString code = constante.CT_Code.text();
    std::set<int> numeros;
    collect(numeros, &F_BNSSAL::Sa_No_Salarie, code);
    collect(numeros, &F_COTSAL::SA_No_Salarie, code);
    collect(numeros, &F_SAISIEGARDEE::SA_No_Salarie, code);
    collect(numeros, &F_CUMSAL::SA_No_Salarie, code);
    collect(numeros, &F_CUM2SAL::SA_NumeroSal, code);
    collect(numeros, &F_CUMPARTSAL::SA_No_Salarie, code);
    if (constante.CT_TypeCst == ConstanteCumul) {
        for (const F_CUMSAL& cumul : records(openFile<F_CUMSAL>(), 1)) {
            const Operand& valeur = cumul.VB_.ElementCum;
            if (cumul.VB_Numero == constante.CT_Operande1 && valeur.isEntered() &&
                (valeur.isCode() || valeur.value() != 0))
                numeros.insert(cumul.SA_No_Salarie);
        }
    }

    QStringList matricules;
    for (const F_RENSSAL& fiche : records(openFile<F_RENSSAL>(), 1)) {
        if (numeros.contains(fiche.SA_No_Salarie) || cites(fiche, code))
            matricules << fiche.SA_Matricule.text().trimmed();
    }
    matricules.sort();
    return matricules;
}

QStringList reglagesQuiCitent(const QString& constante)
{
    // Items, constants, models and natures are named one by one.
    constexpr std::array named{"F_RUB",    "F_CST",    "F_CST_HISTO", "F_CSTBMOD",    "F_BMOD",
                               "F_BNSMOD", "F_COTMOD", "F_GHR",       "F_ACUMULERGHR"};
    const QRegularExpression inExpression('&' + constante + "(?![0-9A-Z_])");
    const auto isOperand = [](const FieldDescription& field) {
        return field.type == FieldType::Operand;
    };
    const auto isOfEmployee = [](const FieldDescription& field) {
        return field.name.starts_with("SA_") || field.name.starts_with("Sa_");
    };
    QStringList titles;
    for (const TableDescription* table : companyDictionary().tables) {
        if (std::ranges::find(named, table->name) != named.end() ||
            std::ranges::none_of(table->fields, isOperand) ||
            std::ranges::any_of(table->fields, isOfEmployee))
            continue;
        const RecordFile file;
        bool cited = false;
        for (Status status = openTable(nullptr, file, *table) ? SPREMIERE(file, 0) : Status::Failed;
             hasRecord(status) && !cited; status = SAVANCER(file, 0))
            cited = std::ranges::any_of(table->fields, [&](const FieldDescription& field) {
                const ValueRef value = fieldValue(file.buffer(), field);
                const Operand* operande = value.operand();
                return operande ? operande->isCode() && operande->code().text() == constante
                                : value.isText() && value.text().contains(inExpression);
            });
        if (cited)
            titles << QString::fromUtf8(table->title);
    }
    for (const F_QUESTION& question : records(openFile<F_QUESTION>(), 1)) {
        if (question.QUEST_Entite.text() == constante)
            titles << programText(u"CSTQST").arg(question.QUEST_Code.text());
    }
    return titles;
}

} // namespace ravo

#include "core/maintenance/company/plan_merges.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_ACUMULERGHR.h"
#include "core/datamodel/records/F_CHOIX.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_CSTBMOD.h"
#include "core/datamodel/records/F_CST_CUMUL.h"
#include "core/datamodel/records/F_CST_RUBRIQUE.h"
#include "core/datamodel/records/F_GHR.h"
#include "core/datamodel/records/F_GROUPE.h"
#include "core/datamodel/records/F_QUESTION.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/records/F_TABGRH.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/constant_files.h"
#include "core/payroll/constants/constant_rules.h"

#include <QSet>

namespace ravo {
namespace {

// Creates the plan's records that `wanted` accepts and whose key the company does not have.
// `wanted` is only asked about those.
template <typename R, typename Test>
bool addMissing(const TDescripteurBase& plan, int index, Test wanted)
{
    const File<R> source = openFile<R>(&plan);
    const File<R> target = openFile<R>();
    if (!source || !target)
        return false;
    for (const R& record : records(source, index)) {
        *target = record;
        if (found(SCHERCHER(target, index)) || !wanted(record))
            continue;
        *target = record;
        if (!written(SCREER(target)))
            return false;
    }
    return source.status() != Status::Failed;
}

// The details of the records that were just added: those whose `owner` is one of the codes.
template <typename R, typename Field>
bool addDetails(const TDescripteurBase& plan, Field R::*owner, const QSet<QString>& codes)
{
    const File<R> source = openFile<R>(&plan);
    const File<R> target = openFile<R>();
    if (!source || !target)
        return false;
    for (const R& record : records(source, 1)) {
        *target = record;
        if (codes.contains((record.*owner).text()) && !written(SCREER(target)))
            return false;
    }
    return source.status() != Status::Failed;
}

template <typename R, typename Field>
bool addMissingCodes(const TDescripteurBase& plan, int index, Field R::*code, QSet<QString>& added)
{
    return addMissing<R>(plan, index, [&](const R& record) {
        added << (record.*code).text();
        return true;
    });
}

bool isOfficialTable(int type)
{
    return type >= TypeTable::Pays && type <= TypeTable::BaseContratSocial;
}

bool isMergedTable(int type)
{
    return (type <= TypeTable::FonctionIrcantec && type != TypeTable::CodeDUCS) ||
           type == TypeTable::CodeCerfa || isOfficialTable(type);
}

bool PLAN_ReporteTables(const TDescripteurBase& plan)
{
    constexpr int uniqueIndex = 2;
    if (!addMissing<F_TAB>(plan, uniqueIndex,
                           [](const F_TAB& code) { return isMergedTable(code.TA_TypeTable); }))
        return false;
    const File<F_TAB> source = openFile<F_TAB>(&plan);
    const File<F_TAB> target = openFile<F_TAB>();
    for (const F_TAB& code : records(source, uniqueIndex)) {
        *target = code;
        if (!isOfficialTable(code.TA_TypeTable) || !found(SCHERCHER(target, uniqueIndex)))
            continue;
        target->TA_Intitule = code.TA_Intitule;
        target->TA_TypeRegimeBase = code.TA_TypeRegimeBase;
        target->TA_TypeOrganismeDestinataire = code.TA_TypeOrganismeDestinataire;
        target->TA_TypeMotifPeriodeDASU = code.TA_TypeMotifPeriodeDASU;
        if (!written(SMODIFIER(target)))
            return false;
    }
    return true;
}

bool PLAN_ReporteTablesRH(const TDescripteurBase& plan)
{
    return addMissing<F_TABGRH>(plan, 1, [](const F_TABGRH&) { return true; });
}

bool PLAN_ReporteGroupes(const TDescripteurBase& plan)
{
    constexpr int byCode = 2;
    QSet<QString> groups, questions;
    return addMissingCodes(plan, 1, &F_GROUPE::GRP_Code, groups) &&
           addMissingCodes(plan, byCode, &F_QUESTION::QUEST_Code, questions) &&
           addDetails(plan, &F_CHOIX::QUEST_CODE, questions);
}

bool PLAN_ReporteLibellesGroupes(const TDescripteurBase& plan)
{
    Class_PAI theirs(&plan), ours;
    theirs.Charge();
    ours.Charge();
    for (std::size_t i = 0; i < ours->PP_Groupes.size(); ++i) {
        if (ours->PP_Groupes[i].isEmpty())
            ours->PP_Groupes[i] = theirs->PP_Groupes[i];
    }
    if (ours->PP_GroupeAbsConges.isEmpty())
        ours->PP_GroupeAbsConges = theirs->PP_GroupeAbsConges;
    return ours.Sauve();
}

bool PLAN_ReporteNatures(const TDescripteurBase& plan)
{
    QSet<QString> natures;
    return addMissingCodes(plan, 1, &F_GHR::NE_Code, natures) &&
           addDetails(plan, &F_ACUMULERGHR::ACG_Nature, natures);
}

// The plan's constants that the company can take. A constant may fill several records, and comes
// whole or not at all; a cumul whose number the company uses for one of its own stays out.
std::optional<QSet<QString>> missingConstants(const TDescripteurBase& plan)
{
    const File<F_CST> theirs = openFile<F_CST>(&plan);
    const File<F_CST> ours = openFile<F_CST>();
    if (!theirs || !ours)
        return std::nullopt;
    QSet<QString> missing;
    for (const F_CST& constante : records(theirs, 1)) {
        if (constante.CT_TypeCst != ConstanteCumul ||
            BSEL_D_CumulSansConstante(ours, constante.CT_Operande1))
            missing << constante.CT_Code.text();
    }
    for (const F_CST& constante : records(ours, 1))
        missing.remove(constante.CT_Code.text());
    return missing;
}

} // namespace

bool PLAN_ReporteConstantes(const TDescripteurBase& plan)
{
    const std::optional<QSet<QString>> codes = missingConstants(plan);
    return codes && addDetails(plan, &F_CST::CT_Code, *codes) &&
           addMissing<F_CST_RUBRIQUE>(
               plan, 1,
               [&](auto& lien) { return codes->contains(lien.CRB_CodeConstante.text()); }) &&
           addMissing<F_CST_CUMUL>(
               plan, 1,
               [&](auto& lien) { return codes->contains(lien.CC_CodeConstante.text()); }) &&
           addMissing<F_CSTBMOD>(
               plan, 1, [&](auto& lien) { return codes->contains(lien.CBM_CodeConstante.text()); });
}

bool VER_X_ReporteTablesPlan(const TDescripteurBase& plan)
{
    return PLAN_ReporteTables(plan) && PLAN_ReporteTablesRH(plan);
}

bool VER_X_ReportePlan(const TDescripteurBase& plan)
{
    return PLAN_ReporteConstantes(plan) && VER_X_ReporteTablesPlan(plan) &&
           PLAN_ReporteGroupes(plan) && PLAN_ReporteLibellesGroupes(plan) &&
           PLAN_ReporteNatures(plan);
}

} // namespace ravo

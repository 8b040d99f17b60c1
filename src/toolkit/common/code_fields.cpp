#include "toolkit/common/code_fields.h"

#include "core/database/file_set.h"
#include "core/datamodel/records/F_COL.h"
#include "core/datamodel/records/F_CPA.h"
#include "core/datamodel/records/F_CPG.h"
#include "core/datamodel/records/F_CPX.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_FORMATION.h"
#include "core/datamodel/records/F_GHR.h"
#include "core/datamodel/records/F_GHRTAB.h"
#include "core/datamodel/records/F_JNL.h"
#include "core/datamodel/records/F_ORG.h"
#include "core/datamodel/records/F_ORGFOR.h"
#include "core/datamodel/records/F_PLAN.h"
#include "core/datamodel/records/F_POSTE.h"
#include "core/datamodel/records/F_PREVOYANCE.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/records/F_STAGE.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/records/F_TABGCC.h"
#include "core/datamodel/records/F_TABGRH.h"
#include "core/datamodel/tables/funds.h"

namespace ravo {

Answer controlCode(FieldCall& call, NatureCode nature, int type)
{
    if (!call.validating() || (!call.zoom() && !call.changed()))
        return Answer::Yes;
    FileOwner apart;
    const IssueCode issue = ChoisitCodeParNature(
        {.owner = apart, .nature = nature, .code = call.value, .liste = call.zoom(), .type = type});
    return issue == IssueCode::Refuse ? Answer::No : Answer::YesRedisplay;
}

QString titreOuCode(NatureCode nature, const QString& code, int type)
{
    const QString title = libelleCode(nature, code, type);
    return title.isEmpty() ? code : title;
}

QString libelleCode(NatureCode nature, const QString& code, int type)
{
    FileOwner apart;
    QString searched = code;
    const Chooser* chooser = findChooser(nature);
    if (code.isEmpty() || !chooser ||
        !searchCode(*chooser, {.owner = apart, .nature = nature, .code = searched, .type = type}))
        return {};
    switch (nature) {
    case NatureCode::ConventionCollective:
        return apart.files().add<F_COL>()->CO_Intitule;
    case NatureCode::UniteOrganisation:
        return apart.files().add<F_ORG>()->OR_Intitule;
    case NatureCode::Etablissement:
        return apart.files().add<F_ETA>()->ET_Intitule;
    case NatureCode::CodeTable:
        return apart.files().add<F_TAB>()->TA_Intitule;
    case NatureCode::Competence:
        return apart.files().add<F_TABGCC>()->TCC_Intitule;
    case NatureCode::CodeTableGRH:
        return apart.files().add<F_TABGRH>()->TG_Intitule;
    case NatureCode::Poste:
    case NatureCode::TypeEmploi:
        return apart.files().add<F_POSTE>()->PCC_Intitule;
    case NatureCode::ContratPrevoyance:
        return apart.files().add<F_PREVOYANCE>()->CP_Intitule;
    case NatureCode::CompteGeneral:
        return apart.files().add<F_CPG>()->CG_Intitule;
    case NatureCode::CompteAuxiliaire:
        return apart.files().add<F_CPX>()->CX_Intitule;
    case NatureCode::CompteAnalytique:
    case NatureCode::CompteDAxe:
        return apart.files().add<F_CPA>()->CA_Intitule;
    case NatureCode::PlanAnalytique:
        return apart.files().add<F_PLAN>()->PLAN_Intitule;
    case NatureCode::Journal:
        return apart.files().add<F_JNL>()->JL_Intitule;
    case NatureCode::NatureEvenement:
        return apart.files().add<F_GHR>()->NE_Intitule;
    case NatureCode::TableEvenements:
        return apart.files().add<F_GHRTAB>()->GT_Intitule;
    case NatureCode::OrganismeFormation:
        return apart.files().add<F_ORGFOR>()->OF_Nom;
    case NatureCode::Stage:
        return apart.files().add<F_STAGE>()->ST_Intitule;
    case NatureCode::SessionFormation:
        return apart.files().add<F_FORMATION>()->FO_Intitule;
    case NatureCode::Salarie: {
        const auto salarie = apart.files().add<F_SAL>();
        return salarie->SA_Nom.text() + ' ' + salarie->SA_Prenom.text();
    }
    default:
        return {};
    }
}

std::optional<F_KES> saisieCaisse(FieldCall& call)
{
    if (!call.zoom() && call.value.integer() == 0)
        return F_KES();
    const bool known = !call.zoom() && readCaisse(int(call.value.integer()));
    if (!known && !accepts(controlCode(call, NatureCode::Caisse)))
        return std::nullopt;
    return readCaisse(int(call.value.integer()));
}

} // namespace ravo

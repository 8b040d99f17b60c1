#include "core/payroll/training/code_usage.h"

#include "core/datamodel/helpers/any_record.h"
#include "core/datamodel/records/F_FORMATION.h"
#include "core/datamodel/records/F_FORMNATURESCOUTS.h"
#include "core/datamodel/records/F_PARTICCONVENTIONS.h"
#include "core/datamodel/records/F_PARTICDATESSESSIONS.h"
#include "core/datamodel/records/F_PARTICIPANT.h"
#include "core/datamodel/records/F_PARTICNATURESCOUTS.h"
#include "core/datamodel/records/F_SOUHAIT.h"
#include "core/datamodel/records/F_SOUHAITHISTOSTATUTS.h"
#include "core/datamodel/records/F_STAGE.h"
#include "core/datamodel/records/F_STAGENATURESCOUTS.h"
#include "core/datamodel/tables/table_types.h"

namespace ravo {

namespace {

template <typename R>
bool dansUnCode(ShortString<10> R::*champ, int type, const QString& code)
{
    return anyRecord<F_TABGRH>([&](const F_TABGRH& autre) {
        return autre.TG_TypeTable == type && (autre.TG_.*champ).text().trimmed() == code;
    });
}

} // namespace

bool codeDeFormationUtilise(const F_TABGRH& entree)
{
    using namespace TypeTableGRH;
    using Variables = decltype(F_TABGRH::TG_);
    const QString code = entree.TG_Table.text().trimmed();
    const auto un = [&]<typename R>(ShortString<10> R::*champ) {
        return anyRecord<R>([&](const R& r) { return (r.*champ).text().trimmed() == code; });
    };
    const auto dans = [&](auto... champs) { return (un(champs) || ...); };

    switch (entree.TG_TypeTable) {
    case Domaine:
        return dansUnCode(&Variables::Domaine, Theme, code) ||
               dans(&F_STAGE::TG_Domaine, &F_FORMATION::GT_Domaine,
                    &F_PARTICIPANT::GT_DomaineSouhait, &F_SOUHAIT::TG_DomaineSouhait);
    case Theme:
        return dans(&F_STAGE::TG_Theme, &F_FORMATION::GT_Theme, &F_PARTICIPANT::TG_ThemeSouhait,
                    &F_SOUHAIT::TG_ThemeSouhait);
    case ActionFormation:
        return dans(&F_STAGE::ST_ClassificationAF, &F_FORMATION::FO_ClassificationAF,
                    &F_PARTICIPANT::PA_ClassificationAF, &F_SOUHAIT::SO_ClassificationAF);
    case Objectif:
        return dans(&F_STAGE::TG_Objectif, &F_FORMATION::GT_Objectif, &F_PARTICIPANT::TG_Objectif,
                    &F_SOUHAIT::TG_Objectif);
    case TypeConvention:
        return dans(&F_STAGE::ST_TypeConvention, &F_FORMATION::FO_TypeConvention,
                    &F_PARTICIPANT::PA_TypeConvention);
    case TypeAction:
        return dans(&F_STAGE::ST_TypeDAction, &F_FORMATION::FO_TypeDAction,
                    &F_PARTICIPANT::PA_TypeDAction, &F_SOUHAIT::SO_TypeDAction);
    case TypeFinancement:
        return dans(
            &F_STAGENATURESCOUTS::SNC_TypeFinancement, &F_FORMNATURESCOUTS::FNC_TypeFinancement,
            &F_PARTICNATURESCOUTS::PNC_TypeFinancement, &F_PARTICCONVENTIONS::PTC_TypeFinancement,
            &F_PARTICDATESSESSIONS::PDS_TypeFinancement,
            &F_SOUHAITHISTOSTATUTS::SHS_TypeFinancement);
    case PremierCritereEvaluation:
        return dans(&F_PARTICIPANT::PA_CritereEvaluation1);
    case PremierCritereEvaluation + 1:
        return dans(&F_PARTICIPANT::PA_CritereEvaluation2);
    case PremierCritereEvaluation + 2:
        return dans(&F_PARTICIPANT::PA_CritereEvaluation3);
    case PremierCritereEvaluation + 3:
        return dans(&F_PARTICIPANT::PA_CritereEvaluation4);
    case DernierCritereEvaluation:
        return dans(&F_PARTICIPANT::PA_CritereEvaluation5);
    case CadreFonctionnement:
        return dans(&F_STAGE::ST_CadreFonctionnement, &F_FORMATION::FO_CadreFonctionnement,
                    &F_PARTICNATURESCOUTS::PNC_CadreFonctionnement,
                    &F_PARTICCONVENTIONS::PTC_CadreFonctionnement,
                    &F_PARTICDATESSESSIONS::PDS_CadreFonctionnement,
                    &F_SOUHAITHISTOSTATUTS::SHS_CadreFonctionnement);
    case OrganismeFinancement:
        return dans(&F_STAGENATURESCOUTS::SNC_OrganismeFinancement,
                    &F_FORMNATURESCOUTS::FNC_OrganismeFinancement,
                    &F_PARTICNATURESCOUTS::PNC_OrganismeFinancement,
                    &F_PARTICCONVENTIONS::PTC_OrganismeFinancement,
                    &F_PARTICDATESSESSIONS::PDS_OrganismeFinancement);
    case RegroupementNatures:
        return dansUnCode(&Variables::CodeRegroupement, NatureCout, code) ||
               dans(&F_STAGENATURESCOUTS::SNC_CodeRegroupementCout,
                    &F_FORMNATURESCOUTS::FNC_CodeRegroupementCout,
                    &F_PARTICNATURESCOUTS::PNC_CodeRegroupementCout);
    case NatureCout:
        return dans(&F_STAGENATURESCOUTS::SNC_CodeNatureCout,
                    &F_FORMNATURESCOUTS::FNC_CodeNatureCout,
                    &F_PARTICNATURESCOUTS::PNC_CodeNatureCout);
    case StatutSouhait:
        return dans(&F_SOUHAITHISTOSTATUTS::SHS_CodeStatut);
    case MotifRefusReport:
        return dans(&F_SOUHAITHISTOSTATUTS::SHS_CodeMotifReport);
    default:
        return false;
    }
}

} // namespace ravo

#include "core/payroll/parameters/code_usage.h"

#include "core/datamodel/helpers/any_record.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_GHR.h"
#include "core/datamodel/records/F_GHRSAL.h"
#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/records/F_ORG.h"
#include "core/datamodel/records/F_PRET.h"
#include "core/datamodel/records/F_PREVOYANCE.h"
#include "core/datamodel/records/F_PREVOYANCESALARIE.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_RIB.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/records/F_TABGRH.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/training/code_usage.h"

#include <QStringList>

namespace ravo {
namespace {

using namespace TypeTable;

// Each of these answers the codes that the record holds of the entry's table.

QStringList codesOf(const F_RENSSAL& f, const F_TAB& entree)
{
    const auto& risques = f.FP_AutresDADSU_;
    QStringList codes;
    switch (entree.TA_TypeTable) {
    case MotifAbsence:
        return {f.FP_Arret[0].Type, f.FP_Arret[1].Type, f.FP_Arret[2].Type};
    case MotifDepart:
        return {f.FP_Societe_.MotifDepart};
    case NatureContrat:
        return {f.FP_Contrat_.Nature};
    case TypeEntree:
        return {f.FP_Etab_.TypeDEntree};
    case Nationalite:
        return {QString::number(f.FP_.Nation)};
    case ConditionTravailIrcantec:
    case FonctionIrcantec:
        for (const auto& periode : f.FP_ZIRCANTEC_.Per_)
            codes << (entree.TA_TypeTable == FonctionIrcantec ? periode.CFonction.text()
                                                              : periode.CTravail.text());
        return codes;
    case FonctionEntreprise:
        return {f.FP_CodeFctEntreprise};
    case EmploiInsee:
        return {f.FP_CodeEmploi};
    case Pays:
        return {f.FP_Adr_.Pays,
                f.FP_Adr2_.Pays,
                f.FP_Etab_.AL_.Pays,
                f.FP_CodePays,
                f.FP_Banque_.Sal_[0].CodePays,
                f.FP_Banque_.Sal_[1].CodePays};
    case RegimeBase:
        return {f.FP_InfosDADSU_.RegimeBaseOblig, risques.CodeRisqueMalad, risques.CodeRisqueAT,
                risques.CodeRisqueVPat, risques.CodeRisqueVSal};
    case StatutProfessionnel:
        return {f.FP_InfosDADSU_.StatutProf};
    case PeriodeTravailBTP:
        return {f.FP_InfosBTP_.NaturePeriodeTrav};
    case QualificationBTP:
        return {f.FP_InfosBTP_.QualificationProf};
    case Metier:
        return {f.FP_InfosDADSUBTP_.CodeMetier};
    case MotifPeriode:
        return {risques.MotifChangSit};
    case RegimeChomage:
        return {f.FP_CodeRegimeAssuranceChomage};
    case Classification:
        return {f.FP_Convention == entree.TA_Caisse ? f.FP_CodeClassification.text() : QString()};
    default:
        return {};
    }
}

QStringList codesOf(const F_RUB& r, const F_TAB& entree)
{
    switch (entree.TA_TypeTable) {
    case CodeDUCS: {
        const bool sameKey = r.RU_Caisse == entree.TA_Caisse &&
                             r.RU_CodeCommunePourCodeDucs == entree.TA_CodeCommune &&
                             r.RU_TauxNominalPourCodeDucs == entree.TA_TauxNominal;
        return {sameKey ? r.RU_CodeDUCS.text() : QString()};
    }
    case BaseBruteSpecifique:
        return {r.RU_TypeBaseBruteSpecifique};
    case SommesIsolees:
        return {r.RU_TypeSommesIsolees};
    case Exoneration:
        return {r.RU_TypeExoneration};
    case BaseBrutePlafonnee:
        return {r.RU_TypeBaseBrutePlafonnee};
    default:
        return {};
    }
}

} // namespace

bool codeDeTableUtilise(const F_TAB& entree)
{
    const auto isIt = [code = entree.TA_Code.text().trimmed()](const QString& other) {
        return !code.isEmpty() && other.trimmed() == code;
    };
    const auto holdsIt = [&](const auto& record) {
        return std::ranges::any_of(codesOf(record, entree), isIt);
    };
    if (anyRecord<F_RUB>(holdsIt) || anyRecord<F_RENSSAL>(holdsIt))
        return true;

    switch (entree.TA_TypeTable) {
    case MotifAbsence:
        return anyRecord<F_GHR>([&](const F_GHR& each) { return isIt(each.TA_MotifArret); }) ||
               anyRecord<F_GHRSAL>([&](const F_GHRSAL& each) { return isIt(each.TA_Motif); });
    case Pays:
        return anyRecord<F_ETA>([&](const F_ETA& each) { return isIt(each.ET_Adr.Pays); }) ||
               anyRecord<F_KES>([&](const F_KES& each) { return isIt(each.KE_Adr.Pays); }) ||
               anyRecord<F_RIB>([&](const F_RIB& each) { return isIt(each.RI_.CodePays); });
    case StatutProfessionnel:
        return anyRecord<F_ORG>([&](const F_ORG& each) { return isIt(each.OR_StatutProf); });
    case BaseContratSocial:
        return anyRecord<F_PREVOYANCE>([&](const F_PREVOYANCE& each) {
                   return each.CP_NatureDuContrat == entree.TA_Caisse && isIt(each.CP_Base);
               }) ||
               anyRecord<F_PREVOYANCESALARIE>([&](const F_PREVOYANCESALARIE& each) {
                   return each.PS_NatureDuContrat == entree.TA_Caisse && isIt(each.PS_Base);
               });
    default:
        return false;
    }
}

bool codeGRHUtilise(const F_TABGRH& entree)
{
    using namespace TypeTableGRH;
    const QString code = entree.TG_Table.text().trimmed();
    const auto heldBy = [&](auto field) {
        return anyRecord<F_PRET>(
            [&](const F_PRET& pret) { return (pret.*field).text().trimmed() == code; });
    };
    switch (entree.TG_TypeTable) {
    case TypeDePret:
        return heldBy(&F_PRET::TG_TypeDePret);
    case Bareme:
        return heldBy(&F_PRET::TG_Bareme) || anyRecord<F_TABGRH>([&](const F_TABGRH& each) {
                   return each.TG_TypeTable == AffectationBareme &&
                          each.TG_.AffectBar.text().trimmed() == code;
               });
    case ObjetDuPret:
        return heldBy(&F_PRET::TG_ObjetDuPret);
    case MotifArretPret:
        return heldBy(&F_PRET::TG_MotifArret);
    case EtablissementPreteur:
        return heldBy(&F_PRET::TG_Etabpreteur);
    case Garantie:
        return heldBy(&F_PRET::TG_GarantieSalarie);
    default:
        return codeDeFormationUtilise(entree);
    }
}

} // namespace ravo

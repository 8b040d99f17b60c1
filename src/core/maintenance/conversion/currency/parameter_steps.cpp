// The first two steps: the parameters, then the files of the company.
#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_CSTBMOD.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/records/F_FORMNATURESCOUTS.h"
#include "core/datamodel/records/F_HVAN.h"
#include "core/datamodel/records/F_PARCAL.h"
#include "core/datamodel/records/F_PARFOR_GHR_CCTRL.h"
#include "core/datamodel/records/F_PARFOR_GHR_TST.h"
#include "core/datamodel/records/F_PARFOR_PER.h"
#include "core/datamodel/records/F_PARTICNATURESCOUTS.h"
#include "core/datamodel/records/F_QUESTION.h"
#include "core/datamodel/records/F_REPONSE.h"
#include "core/datamodel/records/F_STAGE.h"
#include "core/datamodel/records/F_STAGENATURESCOUTS.h"
#include "core/datamodel/records/F_TABGRH.h"
#include "core/datamodel/records/F_VAN.h"
#include "core/datamodel/tables/breakdown_kinds.h"
#include "core/maintenance/conversion/currency/conversion.h"
#include "core/payroll/calculation/item_elements.h"
#include "core/payroll/constants/question_kinds.h"
#include "core/runtime/texts.h"
#include "core/runtime/trace.h"

namespace ravo::currency {

using enum Element;

void Conversion::convertParametrage()
{
    using namespace GenreDecimales;
    pass<F_RUB>([this](F_RUB& rubrique) {
        bool converted = false;
        for (const Element element : elementsDUneRubrique) {
            Operand& operande = operandeDeRubrique(rubrique, element);
            const bool limit = element == RapportTB || element == RapportTC;
            if (!hasElement(rubrique.RU_type, rubrique.RU_Formule, element) ||
                !(limit ? rubrique.RU_RapportsTBTC != 0 : isMonetaire(operande)))
                continue;
            converted |= convert(operande, genreDe(element));
        }
        return converted;
    });
    pass<F_CST>([this](F_CST& constante) {
        if (constante.CT_TypeCst == ConstanteCumul && isMonetaire(constante.CT_Constante1))
            convertDefauts(constante.CT_Code);
        bool converted = false;
        for (Operand* valeur : {&constante.CT_Constante1, &constante.CT_Constante2,
                                &constante.CT_Constante3, &constante.CT_Constante4})
            converted |= isMonetaire(*valeur) && convert(*valeur, Constantes);
        return converted;
    });
    pass<F_ETC>([this](F_ETC& organisme) {
        return montants(Constantes, organisme.EC_AcomptesVerses, organisme.EC_Regularisation);
    });
    std::set<std::pair<int, int>> sousTypes;
    pass<F_GHR>([&](F_GHR& nature) {
        if (!isMonetaire(nature.NE_NombreDefaut))
            return false;
        constexpr int highest = 10;
        if (nature.NE_TypeNombre > highest || nature.NE_SousType > highest)
            DEBUGW_EcritTraceEntiers(u"B_EURO > 10", nature.NE_TypeNombre, nature.NE_SousType);
        else
            sousTypes.insert({nature.NE_TypeNombre, nature.NE_SousType});
        return convert(nature.NE_NombreDefaut, Constantes);
    });
    pass<F_PARFOR_GHR_TST>([&](F_PARFOR_GHR_TST& type) {
        bool converted = false;
        int numero = 0;
        for (auto& sousType : type.TT_.SousType.SousTypes) {
            if (sousTypes.contains({type.TT_IndiceFiche, ++numero}))
                converted |= montants(Constantes, sousType.ControleJour, sousType.ControlePeriode);
        }
        return converted;
    });

    Class_PAI& pai = SocieteCourante->DonnePAI();
    Class_PSC& psc = SocieteCourante->DonnePSC();
    commencePasse(1);
    if (convert(pai->PP_Plafond_Abat, Constantes) && !pai.Sauve())
        echoue(programText(u"EURPAI"));
    commencePasse(1);
    if (convert(psc->PS_Capital, sansDecimale) && !psc.Sauve())
        echoue(programText(u"EURPSC"));
    finEtape();
}

// A cumul may have another default value for each payslip model.
void Conversion::convertDefauts(const CodeConstante& cumul)
{
    const auto defauts = donnees_.file<F_CSTBMOD>();
    PoseCleCodeEtNumero(*defauts, cumul, 0);
    for (F_CSTBMOD& defaut : recordsOf(defauts, 1, &F_CSTBMOD::CBM_CodeConstante)) {
        if (convert(defaut.CBM_Defaut, GenreDecimales::Constantes) && !written(SMODIFIER(defauts)))
            echoue(cumul.text());
    }
}

template <typename R>
bool Conversion::ventilation(R& part)
{
    constexpr std::array elements{Nombre, Base, MontantSalarial, MontantPatronal};
    const int type = part.VA_TypeVentilation;
    const bool money = part.VA_Ventilation == GenreVentilation::RubriqueDuSalarie
                           ? type >= 1 && type <= std::ssize(elements) &&
                                 marques_.element(part.RU_Rubrique, elements[type - 1])
                           : part.VA_Ventilation == GenreVentilation::CumulDuSalarie && type != 0 &&
                                 marques_.cumul(part.RU_Rubrique);
    return money && convert(part.VA_Valeur, GenreDecimales::Constantes);
}

void Conversion::convertFichiers()
{
    using namespace GenreDecimales;
    commencePasse(0); // training plans, which hold no amount
    pass<F_HONO>([this](F_HONO& h) { return honoraires(h, h.HO_TVANette, Montants); });
    pass<F_HVAN>([this](F_HVAN& part) { return ventilation(part); });
    pass<F_PARCAL>([this](F_PARCAL& p) {
        return montants(deuxDecimales, p.FC_TauxSal_Budgete, p.FC_TauxSal_Deductible,
                        p.FC_TauxPat_Budgete, p.FC_TauxPat_Deductible);
    });
    pass<F_PARFOR_GHR_CCTRL>([this](F_PARFOR_GHR_CCTRL& fiche) {
        auto& controles = fiche.GC_.CumulControle_;
        bool converted = false;
        for (std::size_t numero = 0; numero + 1 < controles.Seuil.size(); ++numero) {
            const auto constantes = donnees_.file<F_CST>();
            BSEL_D_PoseCleTypeNumero(*constantes, ConstanteCumulControle, int(numero));
            if (found(SCHERCHER(constantes, 2)) && isMonetaire(constantes->CT_Constante1))
                converted |=
                    montants(Constantes, controles.Cumul[numero].Cumul, controles.Seuil[numero]);
        }
        return converted;
    });
    pass<F_PARFOR_PER>([this](F_PARFOR_PER& periode) {
        constexpr int periodeDeFormation = 2;
        return periode.FT_TypeFiche == periodeDeFormation &&
               convert(periode.FT_.FORM_.MinimumGaranti, deuxDecimales);
    });
    commencePasse(0); // participants, who have no amount
    pass<F_REPONSE>([this](F_REPONSE& reponse) {
        const auto questions = donnees_.file<F_QUESTION>();
        PrepareCleQuestion(*questions, reponse.QUEST_Code);
        return found(SCHERCHER(questions, 2)) && questions->QUEST_FlagMonetaire &&
               questions->QUEST_TypeDeLaQuestion == TypeReponse::Valeur &&
               convert(reponse.REP_REPONSE, Constantes);
    });
    pass<F_STAGE>([this](F_STAGE& stage) {
        return montants(Montants, stage.ST_CoutPedagogiqueDeduct, stage.ST_CoutPedagogiqueB,
                        stage.ST_FraisDeplacementD, stage.ST_FraisDeplacementB);
    });
    parcourt<F_STAGENATURESCOUTS>([this](F_STAGENATURESCOUTS& cout) {
        return montants(Montants, cout.SNC_MontantBudgete, cout.SNC_MontantDeductible);
    });
    parcourt<F_FORMNATURESCOUTS>([this](F_FORMNATURESCOUTS& cout) {
        return montants(Montants, cout.FNC_MontantBudgete, cout.FNC_MontantBudgeteDeductible,
                        cout.FNC_MontantReel, cout.FNC_MontantReelDeductible,
                        cout.FNC_MontantIndReel, cout.FNC_MontantIndReelDeductible);
    });
    parcourt<F_PARTICNATURESCOUTS>([this](F_PARTICNATURESCOUTS& cout) {
        return montants(Montants, cout.PNC_MontantReel, cout.PNC_MontantReelDeductible);
    });
    pass<F_TABGRH>([this](F_TABGRH& code) {
        auto& infos = code.TG_;
        return montants(Montants, infos.MontantInfPal, infos.MontantSupPal, infos.MontantInfBar,
                        infos.MontantSupBar, infos.MontantGarant);
    });
    pass<F_VAN>([this](F_VAN& part) { return ventilation(part); });
    finEtape();
}

} // namespace ravo::currency

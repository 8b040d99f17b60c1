#include "core/datamodel/records/F_CRC.h"
#include "core/datamodel/records/F_CRC2.h"
#include "core/datamodel/records/F_DAS.h"
#include "core/datamodel/records/F_DAS2.h"
#include "core/datamodel/records/F_DUCS1.h"
#include "core/datamodel/records/F_DUCS2.h"
#include "core/datamodel/records/F_IRCA.h"
#include "core/datamodel/records/F_IRCA2.h"
#include "core/maintenance/conversion/currency/conversion.h"
#include "core/maintenance/conversion/currency/old_das2.h"

namespace ravo::currency {

void Conversion::convertDeclarations()
{
    using namespace GenreDecimales;
    pass<F_CRC>([this](F_CRC& crc) {
        auto& sommes = crc.RS_;
        return montants(sansDecimale, sommes.SalaireTotal, sommes.TrancheA, sommes.TrancheB,
                        sommes.TrancheC, sommes.SommesIsolees, sommes.SalaireReconstitue,
                        sommes.AssietteForfaitaire, sommes.AvenantA49AGIRC,
                        sommes.IndemnitesPrevoyance);
    });
    pass<F_CRC2>([this](F_CRC2& e) {
        return montants(sansDecimale, e.RE_BaseTA_Cours, e.RE_BaseTA_Anterieur, e.RE_BaseTB_Cours,
                        e.RE_BaseTB_Anterieur, e.ZR_RE_MontantTA_Cours, e.ZR_RE_MontantTA_Anterieur,
                        e.ZR_RE_MontantTB_Cours, e.ZR_RE_MontantTB_Anterieur,
                        e.ZR_RE_CotisationVersee);
    });
    pass<F_DAS>([this](F_DAS& das) {
        bool converted =
            montants(sansDecimale, das.DS_BaseDAS, das.DS_Assiette, das.DS_NonDeduites,
                     das.DS_Deduites, das.DS_Expatriation, das.DS_VAvantagesNature,
                     das.DS_FraisProfessionnels, das.DS_ChequesVacances, das.DS_TotalImposable,
                     das.DS_BaseImposableTaux1, das.DS_BaseImposableTaux2, das.DS_RetenueSource,
                     das.DS_BaseCsg, das.DS_RetenueSurSalaire);
        for (auto& cas : das.DS_CasPart_)
            converted |= convert(cas.RemPlafonne, sansDecimale);
        return converted;
    });
    pass<F_DAS2>([this](F_DAS2& das) {
        bool converted = convert(das.DE_TaxeSalaire, sansDecimale);
        for (TGroupeRisque& groupe : das.DE_Code_)
            converted |= montants(sansDecimale, groupe.BaseDAS2, groupe.Assiette);
        return converted;
    });
    commencePasse(0);
    if (!convertAncienneDAS2(monnaies_))
        echoue(cheminAncienneDAS2());
    pass<F_DASHONO>([this](F_DASHONO& h) { return honoraires(h, h.DH_TVANette, sansDecimale); });
    pass<F_IRCA>([this](F_IRCA& salarie) {
        return montants(sansDecimale, salarie.IS_TrancheA, salarie.IS_TrancheB,
                        salarie.IS_RemunerationTotale);
    });
    pass<F_IRCA2>([this](F_IRCA2& e) {
        return montants(sansDecimale, e.IE_BaseTA_Cours, e.IE_BaseTA_Anterieur, e.IE_BaseTB_Cours,
                        e.IE_BaseTB_Anterieur) |
               montants(deuxDecimales, e.IE_MontantTA_Cours, e.IE_MontantTA_Anterieur,
                        e.IE_MontantTB_Cours, e.IE_MontantTBAnterieur, e.IE_CotisationVerseeP);
    });
    // The next declaration of a longer period takes away what these have paid.
    parcourt<F_DUCS1>([this](F_DUCS1& ducs) {
        bool converted =
            montants(deuxDecimales, ducs.D1_AcomptesVerses, ducs.D1_RegulDiverses,
                     ducs.D1_MontantAPayer, ducs.D1_SoldeCompte, ducs.D1_RemBruteDADS,
                     ducs.D1_AcomptesSaisis, ducs.D1_RegulSaisie, ducs.D1_Imprime_.Montant);
        for (auto& paiement : ducs.Banque_)
            converted |= convert(paiement.Montant, deuxDecimales);
        const auto names = [&](ShortString<3>& devise) {
            const bool former = devise == monnaies_.tenue.Code;
            if (former)
                devise = monnaies_.equivalence.Code;
            return former;
        };
        for (auto& paiement : ducs.Banque_)
            converted |= names(paiement.CodeDevise);
        return names(ducs.D1_UniteMonetaire) || converted;
    });
    parcourt<F_DUCS2>([this](F_DUCS2& ligne) {
        return montants(deuxDecimales, ligne.D2_BaseDUCS2, ligne.D2_Montant);
    });
    finEtape();
}

} // namespace ravo::currency

#include "core/datamodel/records/F_AMORTIS.h"
#include "core/datamodel/records/F_ArretRembo.h"
#include "core/datamodel/records/F_BILCUM.h"
#include "core/datamodel/records/F_BILSAL.h"
#include "core/datamodel/records/F_EVTPOS.h"
#include "core/datamodel/records/F_GHRSAL.h"
#include "core/datamodel/records/F_HST_AFFECTATION.h"
#include "core/datamodel/records/F_HST_SALAIRE.h"
#include "core/datamodel/records/F_MUL.h"
#include "core/datamodel/records/F_PRET.h"
#include "core/maintenance/conversion/currency/conversion.h"
#include "core/payroll/constants/predefined_codes.h"

namespace ravo::currency {

void Conversion::convertSalaries()
{
    using namespace GenreDecimales;
    pass<F_AMORTIS>([this](F_AMORTIS& echeance) {
        return montants(Montants, echeance.AP_MontantCapitalDu, echeance.AP_MontantDesInterets,
                        echeance.AP_InteretsIntercalaires, echeance.AP_Annuite,
                        echeance.AP_CapitalAmorti, echeance.AP_EcartArrondiSurEcheance);
    });
    pass<F_BIL>([this](F_BIL& indicateur) {
        return isMonetaire(indicateur.IB_Valeur) && convert(indicateur.IB_Valeur, Constantes);
    });
    pass<F_BILCUM>([this](F_BILCUM& cumul) {
        return marques_.indicateur(cumul.IB_Code) && convert(cumul.BC_CalculValeur, Constantes);
    });
    pass<F_BILSAL>([this](F_BILSAL& valeur) {
        return marques_.indicateur(valeur.IB_Code) && convert(valeur.BS_Valeur, Constantes);
    });
    pass<F_EVTPOS>([this](F_EVTPOS& prevu) {
        return marques_.nature(prevu.PO_Code) &&
               montants(Constantes, prevu.PO_Nombre, prevu.PO_Valeur);
    });
    pass<F_GHRSAL>([this](F_GHRSAL& evenement) {
        return marques_.nature(evenement.NE_CodeNature) &&
               montants(Constantes, evenement.CT_Nombre, evenement.EV_Valeur);
    });
    pass<F_HST_AFFECTATION>(
        [this](F_HST_AFFECTATION& poste) { return classification(poste.AO_affectation_); });
    pass<F_HST_SALAIRE>([this](F_HST_SALAIRE& salaire) {
        const auto cumul = [this](int numero, Operand& valeur) {
            return marques_.cumul(numero) && convert(valeur, Constantes);
        };
        return cumul(Cumul::SalaireHoraire, salaire.AR_SalaireHoraire) |
               cumul(Cumul::SalaireMensuel, salaire.AR_SalaireBase) |
               cumul(Cumul::HoraireContrat, salaire.AR_HoraireBase) |
               champ(Predefinie::SalaireAnnuel, salaire.AR_Salaire_.BaseAnnuel);
    });
    pass<F_MUL>([this](F_MUL& employeur) {
        return champ(Predefinie::FirstBrutEmployeur - 1 + employeur.MU_Numero,
                     employeur.MU_MontantBrut);
    });
    pass<F_PRET>([this](F_PRET& pret) {
        return montants(
            Montants, pret.PR_MontantPret, pret.PR_MontantEcheance, pret.PR_DifferentielMontant,
            pret.PR_MontantContentieux, pret.PR_MontantAmortissement, pret.PR_MontantRestant,
            pret.PR_MontantGarantie, pret.PR_MontantRemboursePartiel, pret.PR_MontantRembourseTotal,
            pret.PR_MontantPalier, pret.PR_MontantinfPalier, pret.PR_MontantsupPalier);
    });
    parcourt<F_ArretRembo>([this](F_ArretRembo& remboursement) {
        return convert(remboursement.ARE_MontantDuRembo, Montants);
    });
    pass<F_RENSSAL>([this](F_RENSSAL& fiche) { return fichePersonnel(fiche); });
    finEtape();
}

bool Conversion::classification(TAffectation& poste) const
{
    return champ(Predefinie::Niveau, poste.Niveau) | champ(Predefinie::Indice, poste.Indice) |
           champ(Predefinie::Coefficient, poste.Coefficient) |
           champ(Predefinie::SalaireMinimum, poste.SalaireMinima);
}

bool Conversion::zonesLibres(F_RENSSAL& fiche) const
{
    auto& libres = fiche.FP_Libres;
    // What the constant's operand calls them.
    constexpr int premierMontant = 58, premierTaux = 62, premierTexte = 65;
    bool converted = false;
    const auto zones = [&](int numero, int genre, auto&... valeurs) {
        ((converted |=
          marques_.designe(Predefinie::ZoneLibre, numero++) && convert(valeurs, genre)),
         ...);
    };
    zones(premierMontant, GenreDecimales::Constantes, libres.Montant1, libres.Montant2);
    zones(premierTaux, GenreDecimales::Constantes, libres.Taux1, libres.Taux2, libres.Taux3);
    zones(premierTexte, GenreDecimales::Montants, libres.Texte20_1, libres.Texte20_2,
          libres.Texte20_3, libres.Texte10_1, libres.Texte10_2, libres.Texte10_3, libres.Texte10_4,
          libres.Texte10_5, libres.Commentaire1);
    return converted;
}

bool Conversion::fichePersonnel(F_RENSSAL& fiche) const
{
    using namespace GenreDecimales;
    using namespace Predefinie;
    auto& conges = fiche.FP_Conges_;
    auto& rompu = fiche.FP_RompuBilletage_;
    const auto paiement = [this](int operande, auto& valeur) {
        return marques_.designe(Paiement, operande) && convert(valeur, Constantes);
    };
    return champ(BrutCongesPrecedent, conges.CumulsBrutPrecedent) |
           champ(CongesRestants, conges.ResteAPrendre) | champ(CongesAcquis, conges.AcquisEnCours) |
           champ(SoldeRepos, conges.CumulsRC) |
           champ(CongesAcquisPrecedents, conges.AcquisPrecedent) |
           champ(CongesSupplementaires, conges.DroitSupp) | classification(fiche.FP_Affectation_) |
           champ(SalaireAnnuel, fiche.FP_Salaire_.BaseAnnuel) |
           champ(NombreDeMois, fiche.FP_Salaire_.NbMois, deuxDecimales) | zonesLibres(fiche) |
           paiement(0, rompu.Precedent) | paiement(1, rompu.Courant) |
           (!fiche.FP_PaiementBanqueEnTaux && paiement(2, fiche.FP_PaiementBanque)) |
           convert(fiche.FP_InfosDADSU_.SalaireMoyen, Constantes);
}

} // namespace ravo::currency

// The codes, the organisation, the banks and the contacts of a company.
#include "core/database/company/bases.h"
#include "core/database/file_set.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/shared_identity.h"
#include "core/datamodel/records/F_BEN.h"
#include "core/datamodel/records/F_CEMET.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/records/F_HONO.h"
#include "core/datamodel/records/F_ORG.h"
#include "core/datamodel/records/F_RIB.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/tables/bank_accounts.h"
#include "core/datamodel/tables/categories.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/ducs_organisms.h"
#include "core/datamodel/tables/fund_copies.h"
#include "core/datamodel/tables/funds.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/employees/bank_details.h"
#include "core/runtime/text_forms.h"
#include "features/import/rules/kinds/records/record_rules.h"
#include "features/import/rules/report.h"

namespace ravo {

using namespace ErreurImportation;

int putIBAN(const FicheLue& ligne, TRib& rib, TRibCFONB& cfonb)
{
    TIBANClass compte(rib, cfonb);
    if (!ligne.iban.isEmpty())
        compte.PrendIBAN(ligne.iban);
    compte.DecomposeIBAN();
    return compte.CleIBANCorrecte() ? 0 : int(CleIBAN);
}

int verifyPaiements(const FicheLue& ligne, std::span<const TPaiementCaisse> paiements)
{
    return std::ranges::all_of(paiements,
                               [&](const TPaiementCaisse& paiement) {
                                   return !ligne.donne(paiement.TypePaiement) ||
                                          paiement.TypePaiement.isBlank() ||
                                          TObjetDUCS::EstTypePaiement(paiement.TypePaiement);
                               })
               ? 0
               : int(ModeDePaiement);
}

// --- Codes

void cleAutreTable(RecordBytes fiche)
{
    F_TAB& code = ficheDe<F_TAB>(fiche);
    code.TA_Code = codeDeTableComplet(code.TA_TypeTable, code.TA_Code.text());
}

int verifyOtherTable(FicheLue& ligne)
{
    const int type = ligne.lue<F_TAB>().TA_TypeTable;
    return type >= TypeTable::Commentaire && type <= TypeTable::BaseContratSocial ? 0 : int(Valeur);
}

// Each fund gives its codes a form.
void cleDeCaisse(RecordBytes fiche)
{
    F_TAB& code = ficheDe<F_TAB>(fiche);
    const QString complete =
        codeDeCaisse(code.TA_TypeTable, code.TA_Caisse, code.TA_Code.text().trimmed());
    if (!complete.isEmpty())
        code.TA_Code = complete;
}

int verifyCodeDeCaisse(FicheLue& ligne)
{
    F_TAB& code = ligne.lue<F_TAB>();
    const std::optional<F_KES> caisse = readCaisse(code.TA_Caisse);
    if (!caisse)
        return CaisseDeLaLigne;
    if (codeDeCaisse(code.TA_TypeTable, code.TA_Caisse, code.TA_Code.text()).isEmpty())
        return CleInvalide;
    if (code.TA_TypeTable != TypeTable::CodeDUCS)
        return 0;
    QString options = code.TA_CodeASS.text();
    const QString stored =
        (ligne.nouvelle() ? QString() : ligne.avant<F_TAB>().TA_CodeASS.text()).leftJustified(2);
    for (int i = 0; i < options.size(); ++i) {
        if (options[i] == lettreConservee)
            options[i] = stored[i];
    }
    code.TA_CodeASS = ligne.nouvelle() ? options.leftJustified(2) : options;
    if (ligne.nouvelle()) {
        F_TAB defauts{};
        defauts.TA_MontantEDI =
            Byte(TObjetDUCS::TypeMontantEDI(caisse->KE_DUCS_.CodeOrganisme, code.TA_Code));
        ligne.complete(defauts);
    }
    return 0;
}

int verifyClassification(FicheLue& ligne)
{
    constexpr int derniere = 5;
    const int rang = ligne.lue<F_TAB>().TA_Caisse;
    return rang >= 1 && rang <= derniere ? 0 : int(RangClassification);
}

// --- The company

// What a category leaves out follows from its conventional type.
int verifyUnite(FicheLue& ligne)
{
    constexpr int categorie = 3;
    const F_ORG& unite = ligne.lue<F_ORG>();
    if (unite.OR_Type != categorie || !ligne.nouvelle())
        return 0;
    const Byte& type = unite.OR_CategorielConvention;
    F_ORG defauts{};
    setTypeDeCategorie(defauts, ligne.donne(type) ? int(type) : TypeCategorie::Employe);
    ligne.complete(defauts);
    return 0;
}

int verifyEtablissement(FicheLue& ligne)
{
    F_ETA& etablissement = ligne.lue<F_ETA>();
    if (ligne.nouvelle())
        completeEtablissement(etablissement, parametresSociete());
    const int caisse = etablissement.KE_Caisse;
    if (caisse == 0 || (!ligne.nouvelle() && ligne.avant<F_ETA>().KE_Caisse == caisse))
        return 0;
    if (const std::optional<F_KES> fund = readCaisse(caisse)) {
        F_ETA sienne = etablissement;
        setCaissePrincipale(sienne, *fund);
        ligne.resume(sienne);
        return 0;
    }
    etablissement.KE_Caisse = ligne.nouvelle() ? 0 : int(ligne.avant<F_ETA>().KE_Caisse);
    ligne.avertit(CaisseInconnue);
    return 0;
}

bool completeEtablissement(FicheLue& ligne)
{
    return giveContactAddress(ligne.lue<F_ETA>());
}

int verifyBanque(FicheLue& ligne)
{
    constexpr int derniere = 5;
    F_RIB& banque = ligne.lue<F_RIB>();
    if (banque.RI_Numero < 1 || banque.RI_Numero > derniere)
        return NumeroDeBanque;
    if (ligne.nouvelle()) {
        if (banque.RI_TitulaireCompte.isBlank())
            banque.RI_TitulaireCompte = parametresSociete().PS_Raison.text();
        if (banque.RI_CodeDevise.isBlank())
            banque.RI_CodeDevise = parametresPaie().PP_MonnaieTenuePaie.Code;
    }
    TRibCFONB& rib = banque.RI_CFONB_;
    if (!rib.CodeBanque.isBlank() && !rib.NumeroCompte.isBlank() && !CleRibValide(rib)) {
        CalculeCleRib(rib);
        ligne.avertit(CleRibCorrigee);
    }
    if (!ligne.nouvelle() && ligne.iban.isEmpty() && ligne.avant<F_RIB>().RI_CFONB_ != rib)
        TIBANClass(banque.RI_, rib).PrendRIB(ligne.owner);
    const int refus = putIBAN(ligne, banque.RI_, rib);
    NormaliseInformationsBancaires(banque.RI_);
    return refus;
}

int verifyCaisseEtablissement(FicheLue& ligne)
{
    F_ETC& copie = ligne.lue<F_ETC>();
    const std::optional<F_KES> caisse = readCaisse(copie.EC_NoCaisse);
    if (!caisse)
        return CaisseInconnue;
    copie.KE_CodeCaisse = copie.EC_NoCaisse; // by which the screens know it
    // What the line leaves out is the fund's.
    if (ligne.nouvelle()) {
        F_ETC defauts{};
        CopieCaisseVersAdresseOrganisme(*caisse, defauts);
        ligne.complete(defauts);
    }
    int refus = putIBAN(ligne, copie.EC_.RIB_, copie.EC_CFONB_);
    if (refus == 0)
        refus = verifyPaiements(ligne, copie.EC_Banque_);
    copie.EC_Modifiee = !AdresseOrganismeIdentiqueCaisse(copie, *caisse);
    return refus;
}

// One of the three that have no number among the funds.
int verifyOrganisme(FicheLue& ligne)
{
    constexpr int dernier = 3;
    const int rang = ligne.lue<F_ETC>().KE_CodeCaisse;
    return rang >= 1 && rang <= dernier ? 0 : int(RangDOrganisme);
}

int verifyBeneficiaire(FicheLue& ligne)
{
    F_BEN& beneficiaire = ligne.lue<F_BEN>();
    if (beneficiaire.BN_Nom.isBlank() != beneficiaire.BN_RaisonSocial.isBlank())
        beneficiaire.BN_TypePersonne = beneficiaire.BN_RaisonSocial.isBlank();
    if (beneficiaire.BN_TypePersonne == 0) {
        beneficiaire.BN_Nom.clear();
        beneficiaire.BN_Prenom.clear();
    } else {
        beneficiaire.BN_RaisonSocial.clear();
    }
    const bool unnamed = beneficiaire.BN_Nom.isBlank() && beneficiaire.BN_RaisonSocial.isBlank();
    return unnamed ? int(BeneficiaireSansNom) : 0;
}

int verifyHonoraire(FicheLue& ligne)
{
    if (ligne.lue<F_HONO>().HO_DateHonoraire == 0)
        return HonoraireSansDate;
    const auto beneficiaires = ligne.owner.files().add<F_BEN>();
    PrepareCleBeneficiaire(beneficiaires, ligne.lue<F_HONO>().BN_Beneficiaire);
    return found(SCHERCHER(beneficiaires, 1)) ? 0 : int(BeneficiaireInconnu);
}

// An employee, or somebody outside.
int verifyContact(FicheLue& ligne)
{
    F_CONTACT& contact = ligne.lue<F_CONTACT>();
    contact.CNT_TypeContact = contact.SA_Matricule.isBlank() ? ContactExterieur : ContactInterne;
    const bool taken =
        contact.CNT_TypeContact == ContactInterne &&
        (ligne.nouvelle() || ligne.avant<F_CONTACT>().SA_Matricule != contact.SA_Matricule);
    if (taken) {
        F_CONTACT salarie{};
        fillFromSalarie(salarie, contact.SA_Matricule);
        ligne.complete(salarie);
    }
    return 0;
}

bool completeContact(FicheLue& ligne)
{
    return ligne.nouvelle() ||
           CONTACT_G_PropageContact(ligne.avant<F_CONTACT>(), ligne.lue<F_CONTACT>());
}

int verifyEmetteur(FicheLue& ligne)
{
    const F_CEMET& emetteur = ligne.lue<F_CEMET>();
    if (emetteur.CEM_Numero <= 0)
        return CleInvalide;
    takeOneContact(ligne, &F_CEMET::CEM_CodeContact);
    return 0;
}

} // namespace ravo

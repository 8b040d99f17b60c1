#include "features/ducs/rules/ducs_payments.h"

#include "core/database/company/bases.h"
#include "core/datamodel/helpers/roundings.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_RIB.h"
#include "core/datamodel/tables/bank_accounts.h"
#include "core/datamodel/tables/ducs_organisms.h"
#include "core/datamodel/tables/fund_copies.h"
#include "core/datamodel/tables/funds.h"
#include "core/datamodel/tables/lookups.h"
#include "core/runtime/amounts.h"
#include "core/runtime/dates.h"
#include "features/ducs/rules/ducs_headers.h"

namespace ravo {

double enCentimes(double montant)
{
    return ArrondiDecimales(2, montant);
}

double arrondiDUCS(double valeur, const TModeArrondi& mode)
{
    return ArrondiSelonType(valeur, mode.Arrondi, mode.NbDecimales);
}

F_ETC rattachementDUCS(const QString& etablissement, int caisse)
{
    const F_KES fund = readCaisse(caisse).value_or(F_KES());
    const auto rattachements = openFile<F_ETC>();
    PrepareCleAdresseOrganismeNumero(*rattachements, etablissement, caisse);
    F_ETC rattachement;
    if (found(SCHERCHER(rattachements, 2))) {
        rattachement = *rattachements;
    } else {
        PrepareCleAdresseOrganismeNumero(rattachement, etablissement, caisse);
        CopieCaisseVersAdresseOrganisme(fund, rattachement);
        rattachement.EC_CodeEtabDeposant = etablissement;
    }
    if (rattachement.EC_No_Affiliation.isBlank())
        rattachement.EC_No_Affiliation = numeroDeCotisant(etablissement, fund);
    return rattachement;
}

bool paieParBanque(const F_DUCS1& entete)
{
    return entete.D1_DUCSVersion != 0 && entete.D1_EditionVCPA != 0 &&
           (entete.D1_TypeDUCSSpecifique & 1) == 0;
}

double totalDesPaiements(const F_DUCS1& entete)
{
    double total = 0;
    for (const auto& paiement : entete.Banque_)
        total += paiement.Montant;
    return enCentimes(total);
}

double montantDemande(const F_DUCS1& entete, double sommeDesLignes)
{
    return entete.D1_DUCSVersion != 0 ? entete.D1_MontantAPayer.get()
           : entete.D1_DeclarationNeant
               ? 0
               : enCentimes(sommeDesLignes - entete.D1_AcomptesVerses + entete.D1_RegulDiverses);
}

void DUCS_E_RepartitBanques(F_DUCS1& entete, double montant, const ReglesPaiement& regles,
                            const QString& organisme)
{
    for (std::size_t i = 0; i < entete.Banque_.size(); ++i) {
        const TPaiementCaisse& regle = regles.banques[i];
        auto& paiement = entete.Banque_[i];
        paiement = {};
        entete.D1_ReferenceSociale[i].clear();
        if (regle.Numero == 0)
            continue;
        paiement.No = regle.Numero;
        paiement.TypePaiement = regle.TypePaiement;
        paiement.CodeDevise = regle.CodeDevise;
    }
    datePaiements(entete, organisme);
    recomputePaiements(entete, montant, regles);
}

void datePaiements(F_DUCS1& entete, const QString& organisme)
{
    for (std::size_t i = 0; i < entete.Banque_.size(); ++i) {
        auto& paiement = entete.Banque_[i];
        if (paiement.No == 0)
            continue;
        paiement.DatePrelevement = entete.D1_.DatedePaiement;
        if (paiement.TypePaiement == "30")
            entete.D1_ReferenceSociale[i] = referenceSociale(entete, organisme);
    }
}

void recomputePaiements(F_DUCS1& entete, double montant, const ReglesPaiement& regles)
{
    for (std::size_t i = 0; i < entete.Banque_.size(); ++i) {
        auto& paiement = entete.Banque_[i];
        if (paiement.No != 0)
            paiement.Montant =
                std::max(0.0, arrondiDUCS(montant * regles.banques[i].Taux / 100, regles.arrondi));
    }
    soldePaiements(entete, std::max(montant, 0.0));
}

void soldePaiements(F_DUCS1& entete, double montant)
{
    const double difference = enCentimes(totalDesPaiements(entete) - montant);
    const auto used = std::find_if(entete.Banque_.rbegin(), entete.Banque_.rend(),
                                   [](const auto& paiement) { return paiement.No != 0; });
    if (used != entete.Banque_.rend())
        used->Montant = enCentimes(used->Montant - difference);
}

void setMontantAPayer(F_DUCS1& entete, double sommeDesLignes)
{
    const bool owedNothing = entete.D1_MontantAPayer <= 0;
    entete.D1_MontantAPayer =
        enCentimes(sommeDesLignes - entete.D1_AcomptesVerses + entete.D1_RegulDiverses);
    if (!paieParBanque(entete))
        return;
    const ReglesPaiement regles(rattachementDUCS(entete.ET_Etablissement, entete.EC_Caisse));
    const bool hasPayment =
        std::ranges::any_of(entete.Banque_, [](const auto& paiement) { return paiement.No != 0; });
    if (owedNothing && entete.D1_MontantAPayer > 0 && !hasPayment)
        DUCS_E_RepartitBanques(
            entete, entete.D1_MontantAPayer, regles,
            readCaisse(entete.EC_Caisse).value_or(F_KES()).KE_DUCS_.CodeOrganisme);
    else
        recomputePaiements(entete, entete.D1_MontantAPayer, regles);
}

void carryLignesModifiees(F_DUCS1& entete, double difference, double somme,
                          const QString& organisme)
{
    if (entete.D1_DUCSVersion == 0)
        return;
    if (!isAnnualEDI(entete.D1_TypeDUCS)) {
        setMontantAPayer(entete, somme);
        return;
    }
    entete.D1_MontantAPayer = enCentimes(entete.D1_MontantAPayer + difference);
    if (entete.D1_TypeDUCS == TypeDUCS::AnnuelleUrssaf)
        entete.D1_AcomptesVerses = somme;
    if (TObjetDUCS::EstURSSAF(organisme))
        entete.D1_RegulDiverses = entete.D1_MontantAPayer;
    else if (TObjetDUCS::EstASSEDIC(organisme))
        entete.D1_SoldeCompte = entete.D1_MontantAPayer;
    if (paieParBanque(entete))
        recomputePaiements(
            entete, entete.D1_MontantAPayer,
            ReglesPaiement(rattachementDUCS(entete.ET_Etablissement, entete.EC_Caisse)));
}

bool DUCS_E_RIBComplet(const QString& etablissement, int numero)
{
    if (numero == 0)
        return true;
    const auto ribs = openFile<F_RIB>();
    PrepareCleRib(*ribs, ribEtablissement, etablissement, numero);
    const TRibCFONB& compte = ribs->RI_CFONB_;
    return found(SCHERCHER(ribs, 1)) && !compte.CodeBanque.isBlank() &&
           !compte.CodeGuichet.isBlank() && !compte.NumeroCompte.isBlank() && !compte.Cle.isBlank();
}

QString referenceSociale(const F_DUCS1& entete, const QString& organisme)
{
    constexpr int width = 29;
    constexpr int urssafAnnuelle = 6;
    const QString famille = TObjetDUCS::EstURSSAF(organisme)      ? "S1"
                            : TObjetDUCS::EstASSEDIC(organisme)   ? "S2"
                            : TObjetDUCS::EstCode30a49(organisme) ? "S3"
                                                                  : "";
    const QString periode =
        entete.D1_TypeDUCS == urssafAnnuelle
            ? "62"
            : QString::number(entete.D1_Trimestre) + QString::number(entete.D1_Mois);
    const auto etablissements = openFile<F_ETA>();
    ChercheEtablissement(etablissements, entete.ET_Etablissement);
    const QString reference = "99" + famille + QString::number(widenYear(entete.D1_Annee)) +
                              periode + etablissements->ET_SIREN + etablissements->ET_NIC;
    return reference.leftJustified(width, u'0');
}

} // namespace ravo

#include "features/ducs/rules/ducs_output.h"

#include "core/database/company/bases.h"
#include "core/datamodel/helpers/quarters.h"
#include "core/datamodel/records/F_RIB.h"
#include "core/datamodel/tables/bank_accounts.h"
#include "core/payroll/employees/bank_details.h"
#include "core/payroll/employees/new_employee.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"
#include "features/ducs/rules/ducs_headers.h"
#include "features/ducs/rules/ducs_next_period.h"
#include "features/ducs/rules/ducs_payments.h"
#include "features/ducs/rules/ducs_records.h"
#include "features/ducs/rules/ducs_tables.h"

namespace ravo {
namespace {

// Whether the header goes on with the declaration of another establishment.
bool continues(const F_DUCS1& entete, const F_DUCS1& previous, const QString& organisme)
{
    return (TObjetDUCS::EstURSSAF(organisme) || TObjetDUCS::EstASSEDIC(organisme)) &&
           entete.EC_Caisse == previous.EC_Caisse && !entete.D1_EtablissementDeclarant.isBlank() &&
           entete.D1_EtablissementDeclarant == previous.D1_EtablissementDeclarant &&
           entete.D1_Annee == previous.D1_Annee && entete.D1_Trimestre == previous.D1_Trimestre &&
           entete.D1_Mois == previous.D1_Mois && entete.D1_TypeDUCS == previous.D1_TypeDUCS;
}

F_RIB accountOf(const QString& etablissement, int numero)
{
    const auto ribs = openFile<F_RIB>();
    PrepareCleRib(*ribs, ribEtablissement, etablissement, numero);
    return found(SCHERCHER(ribs, 1)) ? *ribs : F_RIB();
}

QString numeroDuCompte(FileOwner& owner, const TRib& rib, const TRibCFONB& compte)
{
    const QString iban = ibanDuCompte(owner, rib, compte);
    return !iban.isEmpty()
               ? iban
               : QStringList{compte.CodeBanque, compte.CodeGuichet, compte.NumeroCompte, compte.Cle}
                     .join(' ');
}

constexpr auto remittance = "30"; // the establishment pays into the fund's account

void addPayments(DeclarationDUCS& declaration)
{
    const QString organisme = declaration.organisme();
    const bool together = declaration.parties.size() > 1;
    const F_ETA& site =
        together ? declaration.declarant : declaration.parties.front().etablissement;
    F_DUCS1 payer = declaration.entete();
    if (together) {
        // One payment for all, from the accounts of the establishment that deposits.
        payer.ET_Etablissement = declaration.declarant.ET_Code;
        payer.D1_EditionVCPA = declaration.rattachement.EC_EditionVCPA;
        DUCS_E_RepartitBanques(payer, declaration.aPayer, ReglesPaiement(declaration.rattachement),
                               organisme);
    }
    if (!paieParBanque(payer) || payer.D1_DeclarationNeant)
        return;
    FileOwner fichiers;
    for (std::size_t i = 0; i < payer.Banque_.size(); ++i) {
        const auto& banque = payer.Banque_[i];
        if (banque.No == 0 || banque.Montant <= 0)
            continue;
        PaiementDUCS paiement{.type = banque.TypePaiement,
                              .role = TObjetDUCS::CodeModePaiement(organisme, banque.TypePaiement),
                              .montant = banque.Montant,
                              .devise = banque.CodeDevise.isBlank()
                                            ? QString(payer.D1_UniteMonetaire)
                                            : QString(banque.CodeDevise),
                              .date = banque.DatePrelevement != 0 ? banque.DatePrelevement.get()
                                                                  : payer.D1_.DatedePaiement.get(),
                              .reference = TObjetDUCS::ReferencePaiement(
                                  payer, organisme, banque.TypePaiement, siretDe(site))};
        if (banque.TypePaiement == remittance) {
            paiement.reference.texte = payer.D1_ReferenceSociale[i];
            paiement.compte = declaration.rattachement.EC_CFONB_;
            paiement.iban =
                numeroDuCompte(fichiers, declaration.rattachement.EC_.RIB_, paiement.compte);
            paiement.titulaire = declaration.caisse.KE_Intitule1;
        } else {
            const F_RIB rib = accountOf(payer.ET_Etablissement, banque.No);
            paiement.compte = rib.RI_CFONB_;
            paiement.iban = numeroDuCompte(fichiers, rib.RI_, paiement.compte);
            paiement.titulaire = rib.RI_TitulaireCompte;
        }
        declaration.paiements.push_back(paiement);
    }
}

void complete(DeclarationDUCS& declaration)
{
    for (const PartieDUCS& partie : declaration.parties) {
        declaration.cotisations += DUCS_E_SommeLignes(partie.lignes);
        declaration.acomptes += partie.entete.D1_AcomptesVerses;
        declaration.regularisations += partie.entete.D1_RegulDiverses;
    }
    declaration.cotisations = enCentimes(declaration.cotisations);
    declaration.aPayer = isAnnualEDI(declaration.entete().D1_TypeDUCS)
                             ? declaration.entete().D1_MontantAPayer.get()
                             : enCentimes(declaration.cotisations - declaration.acomptes +
                                          declaration.regularisations);
    addPayments(declaration);
}

} // namespace

bool SelectionDUCS::retient(const F_DUCS1& entete, const F_ETA& etablissement,
                            const F_KES& caisse) const
{
    const Periode own = PeriodeDUCS(entete);
    if (!plage.contient(etablissement) || !plage.contient(caisse) ||
        isBefore(own.debut, periode.debut) || isBefore(periode.fin, own.fin) ||
        (genre != GenreDUCS::SelonCaisse && genreDeDeclaration(entete) != genre))
        return false;
    const int type = entete.D1_TypeDUCS;
    if (sortie == Toutes)
        return true;
    if (sortie == Papier)
        return isPaper(type);
    if (isPaper(type) || TObjetDUCS::EstAnnuelleASSEDIC(entete, caisse.KE_DUCS_.CodeOrganisme))
        return false;
    if ((!inachevees && !estComplete(entete)) || (!envoyees && estEnvoyee(entete)))
        return false;
    return type == TypeDUCS::AnnuelleUrssaf    ? annuelleUrssaf
           : type == TypeDUCS::AnnuelleAssedic ? annuelleAssedic
                                               : !annuelleUrssaf && !annuelleAssedic;
}

bool DeclarationDUCS::avecMontants() const
{
    return entete().D1_DUCSVersion == 0 || (entete().D1_TypeDUCSSpecifique & 1) == 0;
}

LaisseesDUCS declarationsLaissees(const SelectionDUCS& selection)
{
    LaisseesDUCS laissees;
    SelectionDUCS whole = selection;
    whole.inachevees = whole.envoyees = true;
    const TablesDUCS tables;
    for (const F_DUCS1& entete : records(openFile<F_DUCS1>(), 1)) {
        const F_ETA* etablissement = tables.etablissement(entete.ET_Etablissement);
        const F_KES* caisse = tables.caisse(entete.EC_Caisse);
        if (etablissement && caisse && whole.retient(entete, *etablissement, *caisse) &&
            !selection.retient(entete, *etablissement, *caisse))
            (estEnvoyee(entete) ? laissees.envoyees : laissees.inachevees).push_back(entete);
    }
    return laissees;
}

std::vector<DeclarationDUCS> declarationsRetenues(const SelectionDUCS& selection)
{
    constexpr int byFund = 2;
    const TablesDUCS tables;
    std::vector<DeclarationDUCS> declarations;
    for (const F_DUCS1& entete : records(openFile<F_DUCS1>(), byFund)) {
        const F_ETA* etablissement = tables.etablissement(entete.ET_Etablissement);
        const F_KES* caisse = tables.caisse(entete.EC_Caisse);
        if (!etablissement || !caisse || !selection.retient(entete, *etablissement, *caisse))
            continue;
        if (declarations.empty() || !continues(entete, declarations.back().parties.back().entete,
                                               caisse->KE_DUCS_.CodeOrganisme)) {
            const F_ETA* declarant = tables.etablissement(entete.D1_EtablissementDeclarant);
            const F_ETA& site = declarant ? *declarant : *etablissement;
            declarations.push_back(
                {.caisse = *caisse,
                 .rattachement = rattachementDUCS(site.ET_Code, entete.EC_Caisse),
                 .declarant = site});
            F_KES& organisme = declarations.back().caisse;
            if (organisme.KE_Intitule2.isBlank())
                organisme.KE_Intitule2 = organisme.KE_Intitule1;
        }
        declarations.back().parties.push_back({entete, *etablissement, lignesDUCS(entete)});
    }
    // One form has all that an establishment deposits, or nothing.
    if (selection.sortie != SelectionDUCS::EDI && !selection.imprimees)
        std::erase_if(declarations, [](const DeclarationDUCS& declaration) {
            return std::ranges::all_of(declaration.parties, estImprimeeAinsi, &PartieDUCS::entete);
        });
    for (DeclarationDUCS& declaration : declarations) {
        for (PartieDUCS& partie : declaration.parties)
            actualiseAffiliation(partie.entete, declaration.caisse);
        complete(declaration);
    }
    return declarations;
}

QStringList declarationsOrphelines(const SelectionDUCS& selection)
{
    const TablesDUCS tables;
    QStringList orphelines;
    for (const F_DUCS1& entete : records(openFile<F_DUCS1>(), 1)) {
        const Periode own = PeriodeDUCS(entete);
        if (isBefore(own.debut, selection.periode.debut) ||
            isBefore(selection.periode.fin, own.fin) ||
            (tables.etablissement(entete.ET_Etablissement) && tables.caisse(entete.EC_Caisse)))
            continue;
        orphelines << programText(u"DUCORP").arg(QString::number(entete.EC_Caisse),
                                                 entete.ET_Etablissement.text().trimmed(),
                                                 FormateDate(own.fin));
    }
    return orphelines;
}

} // namespace ravo

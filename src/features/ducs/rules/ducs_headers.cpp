#include "features/ducs/rules/ducs_headers.h"

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/helpers/quarters.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/tables/funds.h"
#include "core/datamodel/tables/lookups.h"
#include "features/ducs/rules/ducs_declared.h"
#include "features/ducs/rules/ducs_payments.h"
#include "features/ducs/rules/ducs_records.h"
#include "features/ducs/rules/ducs_register.h"
#include "features/ducs/rules/ducs_tables.h"

namespace ravo {
namespace {

constexpr int versionEuro = 2;

// ZoneLibreOptique
enum ChoixOptique { NumeroInterne = 0, NumeroEtGroupe = 1, Aucune = 2 };

QString opticalLine(const F_DUCS1& entete, const F_KES& caisse, const F_ETA& etablissement)
{
    const int choix = caisse.KE_DUCS_.P_.ZoneLibreOptique;
    QString numero = entete.D1_NumeroInterne;
    if (choix == NumeroEtGroupe)
        numero += entete.D1_GroupeInterne;
    if (entete.D1_DUCSVersion == 0)
        return numero;
    if (choix == Aucune)
        return {};
    return ligneOptiqueComplete(entete, numero, etablissement);
}

} // namespace

QString ligneOptiqueComplete(const F_DUCS1& entete, const QString& numero,
                             const F_ETA& etablissement)
{
    const QString siret = QString(etablissement.ET_SIREN) + etablissement.ET_NIC;
    const QString monnaie = entete.D1_DUCSVersion != versionEuro ? "   "
                            : entete.D1_UniteMonetaire == "EUR"  ? " 9 "
                                                                 : " 0 ";
    return (numero.leftJustified(30, u'0', true) + ' ' + siret).leftJustified(45) + monnaie +
           QString("%1%2%3")
               .arg(entete.D1_AnneeEditee, 2, 10, QChar(u'0'))
               .arg(entete.D1_TrimestreEdite)
               .arg(entete.D1_MoisEdite);
}

void setDatesDUCS(F_DUCS1& entete, const F_ETC& rattachement)
{
    const DayNumber fin = PeriodeDUCS(entete).fin;
    const TParametresDUCS& regles = rattachement.EC_PDUCS_;
    entete.D1_.DateDeclaration = fin;
    entete.D1_.DateExigible = DUCS_E_DateSelonReference(fin, regles.Exigible);
    entete.D1_.DateLimiteDepot = DUCS_E_DateSelonReference(fin, regles.LimitDepot);
    entete.D1_.DatedePaiement = DUCS_E_DateSelonReference(fin, regles.Paiement);
    entete.D1_.DatedeVersement = DUCS_E_DateSelonReference(fin, regles.Versement);
    entete.D1_DecalagePaiement = regles.DecalagePaiement;
    DUCS_E_PeriodeEditee(entete);
}

void setJourDeVersement(F_DUCS1& entete, DayNumber jour)
{
    // Where wages are paid the month after, a payslip dated within its own month doesn't know it.
    const bool within = !isBefore(PeriodeDUCS(entete).fin, jour);
    if (jour == 0 || (within && entete.D1_DecalagePaiement != 0))
        return;
    entete.D1_.DatedeVersement = jour;
    DUCS_E_PeriodeEditee(entete);
}

void setLigneOptique(F_DUCS1& entete, const F_KES& caisse)
{
    const auto etablissements = openFile<F_ETA>();
    ChercheEtablissement(etablissements, entete.ET_Etablissement);
    entete.D1_ZoneLibreOptique = opticalLine(entete, caisse, *etablissements);
}

QString affiliationDUCS(const F_DUCS1& entete, const F_ETC& rattachement)
{
    const bool typed = (entete.ZR_D1_FlagInfosGenerales & affiliationSaisie) != 0 &&
                       !entete.D1_NumeroInterne.isBlank();
    return typed || rattachement.EC_No_Affiliation.isBlank()
               ? entete.D1_NumeroInterne.text()
               : rattachement.EC_No_Affiliation.text();
}

void actualiseAffiliation(F_DUCS1& entete, const F_KES& caisse)
{
    const QString numero =
        affiliationDUCS(entete, rattachementDUCS(entete.ET_Etablissement, entete.EC_Caisse));
    if (entete.D1_NumeroInterne == numero)
        return;
    entete.D1_NumeroInterne = numero;
    setLigneOptique(entete, caisse);
}

void DUCS_E_RemplitEntete(F_DUCS1& entete, const F_ETC& rattachement, const F_KES& caisse)
{
    entete.D1_EtablissementDeclarant = rattachement.EC_CodeEtabDeposant;
    if (entete.ET_Etablissement == parametresSociete().ET_Etablissement)
        entete.D1_DecSalDematerialisee = 1;
    entete.D1_NumeroInterne = rattachement.EC_No_Affiliation;
    entete.ZR_D1_FlagInfosGenerales &= Byte(~affiliationSaisie);
    entete.D1_DUCSVersion = caisse.KE_DucsV2.Version;
    entete.D1_AcomptesVerses = rattachement.EC_AcomptesVerses;
    entete.D1_RegulDiverses = rattachement.EC_Regularisation;
    entete.D1_AcomptesSaisis = entete.D1_RegulSaisie = 0;
    const bool versioned = entete.D1_DUCSVersion != 0;
    entete.D1_TypeDUCSSpecifique = versioned ? rattachement.EC_PDucsV2_.TypeSpecifique : Byte(0);
    entete.D1_EditionVCPA = versioned ? rattachement.EC_EditionVCPA : Byte(0);
    const QString monnaie = parametresPaie().PP_MonnaieTenuePaie.Code;
    entete.D1_UniteMonetaire = entete.D1_DUCSVersion != versionEuro ? "   "
                               : monnaie == "EUR"                   ? "EUR"
                                                                    : "FRF";
    setDatesDUCS(entete, rattachement);
    setLigneOptique(entete, caisse);
    horodateDUCS(entete);
}

void reprendVersementsSaisis(F_DUCS1& entete, const F_DUCS1& former)
{
    entete.D1_AcomptesSaisis += former.D1_AcomptesSaisis;
    entete.D1_RegulSaisie += former.D1_RegulSaisie;
    entete.D1_AcomptesVerses += former.D1_AcomptesSaisis;
    entete.D1_RegulDiverses += former.D1_RegulSaisie;
}

bool DUCS_E_CreeEnteteNeant(F_DUCS1& image, bool neant)
{
    const std::optional<F_KES> caisse = readCaisse(image.EC_Caisse);
    if (!caisse || image.EC_Caisse == 0 || image.ET_Etablissement.isBlank() || findDUCS(image))
        return false;
    const F_ETC rattachement = rattachementDUCS(image.ET_Etablissement, image.EC_Caisse);
    DUCS_E_RemplitEntete(image, rattachement, *caisse);
    if (!neant)
        deduitParties(image, RegistreDUCS(TablesDUCS()));
    image.D1_DeclarationNeant = neant;
    image.D1_Neant_ = {};
    image.D1_Neant_.Explication = neant ? motifNeant : Byte(0);
    image.D1_MontantAPayer = image.D1_RegulDiverses - image.D1_AcomptesVerses;
    if (paieParBanque(image))
        DUCS_E_RepartitBanques(image, image.D1_MontantAPayer, ReglesPaiement(rattachement),
                               caisse->KE_DUCS_.CodeOrganisme);
    if (neant) // a computation made it, and another may replace it
        image.ZR_D1_FlagInfosGenerales |= calculeeEtIntacte;
    return writeDUCS(image, {});
}

bool createDUCS(F_DUCS1& image)
{
    Transaction transaction;
    return DUCS_E_CreeEnteteNeant(image, false) && transaction.commit();
}

} // namespace ravo

// The heading of a declaration: who sends it, for whom and for what period; and the fees.
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/pay_calendar.h"
#include "core/datamodel/helpers/quarters.h"
#include "core/datamodel/records/F_BEN.h"
#include "core/datamodel/records/F_CEMET.h"
#include "core/datamodel/records/F_ETAHST.h"
#include "core/datamodel/tables/fee_amounts.h"
#include "core/runtime/calendar.h"
#include "features/dadsu/rules/generation/generator.h"
#include "features/dadsu/rules/records/F_TDU_BENEFICIAIRE.h"
#include "features/dadsu/rules/records/F_TDU_CONTACT.h"
#include "features/dadsu/rules/records/F_TDU_HONORAIRE.h"

#include <QDateTime>

namespace ravo {
namespace {

enum Liste { Natures = 399, Types = 400, PeriodesMensuelles = 401, Periodes = 509 };

QString twoDigits(int number)
{
    return QString("%1").arg(number, 2, 10, QChar('0'));
}

} // namespace

// The opening of the next year kept what it was. What was empty then and is typed now was missing:
// it completes the year, unless it belongs to the place where the establishment has moved since.
F_ETA Generateur::inItsYear(F_ETA site)
{
    const auto former = file<F_ETAHST>();
    PrepareCleEtablissement(former, site.ET_Code);
    if (!parametres_.historiqueEtablissements || !found(SCHERCHER(former, 1)))
        return site;
    const auto differ = [](const auto& now, const auto& then) {
        return !now.isBlank() && !then.isBlank() && enCapitales(now) != enCapitales(then);
    };
    const auto restore = [](auto& now, const auto& then, bool evenBlank = false) {
        if (evenBlank || !then.isBlank())
            now = then;
    };
    TAdresse& adresse = site.ET_Adr;
    const TAdresse& ancienne = former->ETH_Adr;
    const bool moved = differ(adresse.Commune, ancienne.Commune) ||
                       differ(adresse.CodePostal, ancienne.CodePostal);
    const bool otherStreet = moved || differ(adresse.Rue1, ancienne.Rue1);
    restore(adresse.Rue1, ancienne.Rue1, moved);
    restore(adresse.Rue2, ancienne.Rue2, otherStreet);
    restore(adresse.Commune, ancienne.Commune, moved);
    restore(adresse.CodePostal, ancienne.CodePostal, moved);
    restore(adresse.BureauDistributeur, ancienne.BureauDistributeur, moved);
    restore(adresse.Pays, ancienne.Pays, moved);
    restore(site.ET_CodeInseeCommune, former->ETH_CodeInseeCommune, moved);
    restore(site.ET_NIC, former->ETH_NIC, moved || differ(site.ET_SIREN, former->ETH_SIREN));
    restore(site.ET_SIREN, former->ETH_SIREN);
    restore(site.ET_Intitule, former->ETH_Intitule);
    restore(site.ET_CodeNAF2008, former->ETH_CodeNAF2008);
    for (std::size_t rank = 0; rank < site.ET_.AT_.size(); ++rank) {
        TTarifAT& tarif = site.ET_.AT_[rank];
        const TTarifAT& ancien = former->ETH_.AT_[rank];
        const bool otherRisk = differ(tarif.CodeRisque, ancien.CodeRisque);
        restore(tarif.CodeRisque, ancien.CodeRisque);
        restore(tarif.Section, ancien.Section, otherRisk);
        restore(tarif.CodeBureau, ancien.CodeBureau, otherRisk);
        tarif.Taux = ancien.Taux; // each year has its own; the payslips know one that is missing
    }
    return site;
}

F_ETA Generateur::siteOrBlank(const QString& code)
{
    const F_ETA* site = establishment(code);
    return site ? *site : F_ETA();
}

void Generateur::writeHeading()
{
    const F_PSC& societe = parametresSociete();
    const QDateTime now = QDateTime::currentDateTime();
    entete_ = {};
    F_TDU_ENTETE& e = entete_;
    e.TDU_Declaration = declaration_.IdDeclaration;
    e.ReferenceEnvoi = now.toString("yyMMddHHmm");
    if (genre_ >= GenreDADSU::Mensuelle)
        e.ReferenceEnvoi2 = e.ReferenceEnvoi;
    e.Logiciel = parametres_.logiciel;
    e.Editeur = parametres_.editeur;
    e.VersionLogiciel = parametres_.version;
    e.CodeNorme = "40";
    e.VersionNorme = parametres_.versionNorme;
    e.Norme = parametres_.norme;
    e.NumeroNorme = parametres_.numeroNorme;

    giveSender(e);
    e.ReferenceSIREN = e.Emetteur_SIREN.text() + now.toString("ddMMyy");
    giveHeadOffice(e);
    const QString cre = societe.PS_DASCRESiret;
    e.CRE_SIREN = e.CRE2_SIREN = cre.left(9);
    e.CRE_NIC = e.CRE2_NIC = cre.mid(9);
    const QString recipient = societe.PS_DASCREIndicatifEnvoi;
    e.CRE_Nom = e.CRE2_Nom =
        !recipient.trimmed().isEmpty() ? recipient : societe.PS_DestiCRE.Nom.text();
    e.CRE_NumeroClient = societe.PS_DASNumeroClient;

    const bool monthly = parametres_.famille == FamilleDADSU::Mensuelle;
    const bool insurances = parametres_.famille == FamilleDADSU::Assurances;
    e.Nature = monthly ? "10" : insurances ? "09" : UGENUTIL_CodeListe(Natures, parametres_.choix);
    e.TypeDeclaration = UGENUTIL_CodeListe(Types, parametres_.sousType);
    e.Devise = "EUR";
    const int period = parametres_.typePeriode;
    const int quarter = NumeroTrimestre(DateDepuisJour(declaree_.debut).mois, false);
    e.Periode =
        monthly ? UGENUTIL_CodeListe(PeriodesMensuelles, period, 3)
                : UGENUTIL_CodeListe(Periodes, period) + QString::number(period == 0 ? quarter : 0);
    const TypePeriode whole = period == 0 ? TypePeriode::Trimestre : TypePeriode::Annee;
    const Periode declared = genre_ == GenreDADSU::Conges || genre_ == GenreDADSU::Mensuelle
                                 ? declaree_
                                 : TObjetDates::DonneBornesPeriode(
                                       whole, period == 0 ? declaree_.debut : declaree_.fin, true);
    e.DebutPeriode = declared.debut;
    e.FinPeriode = declared.fin;
    e = create(e);

    for (const F_CEMET& emetteur : records(file<F_CEMET>(), 1)) {
        F_TDU_CONTACT contact;
        contact.IdEntete = e.IdEntete;
        contact.Numero = int(emetteur.CEM_Numero);
        if (emetteur.CEM_Domaine <= 2)
            contact.Domaine = twoDigits(emetteur.CEM_Domaine + 1);
        if (emetteur.CEM_Civilite <= 2)
            contact.Civilite = twoDigits(emetteur.CEM_Civilite + 1);
        contact.Nom = emetteur.CEM_Emetteur;
        contact.Courriel = emetteur.CEM_AdresseElectro;
        contact.Telephone = emetteur.CEM_AdresseTelepho;
        contact.Fax = emetteur.CEM_AdresseFax;
        create(contact);
    }
}

void Generateur::giveSender(F_TDU_ENTETE& e)
{
    const auto& emetteur = parametres_.emetteur;
    if (emetteur.nom.isEmpty()) {
        const F_ETA site = siteOrBlank(parametres_.etablissement);
        e.Emetteur_SIREN = site.ET_SIREN;
        e.Emetteur_NIC = site.ET_NIC;
        e.Emetteur_Nom = site.ET_Intitule;
        e.Emetteur_Complement = site.ET_Adr.Rue2;
        fillAddress(e.Emetteur_Adresse, site.ET_Adr, site.ET_CodeInseeCommune);
        return;
    }
    e.Emetteur_SIREN = emetteur.siren;
    e.Emetteur_NIC = emetteur.nic;
    e.Emetteur_Nom = emetteur.nom;
    e.Emetteur_Complement = emetteur.complement;
    e.Emetteur_Adresse.Voie = emetteur.voie;
    e.Emetteur_Adresse.CodeCommune = emetteur.codeCommune;
    e.Emetteur_Adresse.Commune = enCapitales(emetteur.commune);
    e.Emetteur_Adresse.CodePostal = emetteur.codePostal;
    e.Emetteur_Adresse.BureauDistributeur = enCapitales(emetteur.bureau);
    const auto [code, nom] = country(emetteur.pays);
    e.Emetteur_Adresse.CodePays = code;
    e.Emetteur_Adresse.NomPays = nom;
    e.Emetteur_CodeEtendu = emetteur.codeEtendu;
}

// And the establishment that declares, when it is another one.
void Generateur::giveHeadOffice(F_TDU_ENTETE& e)
{
    const QString code = parametresSociete().ET_Etablissement;
    const F_ETA siege = siteOrBlank(code);
    e.Siege_SIREN = siege.ET_SIREN;
    e.Siege_NIC = siege.ET_NIC;
    e.Siege_Nom = siege.ET_Intitule;
    e.Siege_Complement = siege.ET_Adr.Rue2;
    fillAddress(e.Siege_Adresse, siege.ET_Adr, siege.ET_CodeInseeCommune);
    if (const F_ETA* site = establishment(code)) {
        e.Fraction = site->ET_CodeSection;
        e.Routage = twoDigits(site->ET_DADSURoutage.text().toInt() + 1);
        e.Tri1 = twoDigits(site->ET_DADSUTri1.text().toInt() + 1);
        e.Tri2 = twoDigits(site->ET_DADSUTri2.text().toInt() + 1);
    }
    if (parametres_.etablissement.text() == code)
        return;
    const F_ETA declarant = siteOrBlank(parametres_.etablissement);
    TAdresseDADSU adresse;
    fillAddress(adresse, declarant.ET_Adr, declarant.ET_CodeInseeCommune);
    e.Declarant_NIC = declarant.ET_NIC;
    e.Declarant_Nom = declarant.ET_Intitule;
    e.Declarant_Complement = declarant.ET_Adr.Rue2;
    e.Declarant_Voie = adresse.Voie;
    e.Declarant_CodeCommune = adresse.CodeCommune;
    e.Declarant_Commune = adresse.Commune;
    e.Declarant_CodePostal = adresse.CodePostal;
    e.Declarant_BureauDistributeur = adresse.BureauDistributeur;
    e.Declarant_CodePays = adresse.CodePays;
    e.Declarant_NomPays = adresse.NomPays;
}

// One record for each beneficiary and establishment, whatever the order of the fees.
void Generateur::writeFees()
{
    constexpr auto& natures = MontantsHonoraires<F_HONO>::montants;
    struct Total {
        std::array<double, std::size(natures)> montants{};
        double tva = 0;
    };
    std::map<std::pair<QString, QString>, Total> totals;
    for (const F_HONO& honoraire : records(file<F_HONO>(), 1)) {
        const F_ETA* site = establishment(honoraire.ET_Etablissement);
        if (!site) // it was left blank
            site = establishment(parametresSociete().ET_Etablissement);
        if (honoraire.HO_DateHonoraire < declaree_.debut ||
            honoraire.HO_DateHonoraire > declaree_.fin || !site || isExcluded(*site))
            continue;
        Total& total = totals[{honoraire.BN_Beneficiaire, site->ET_Code}];
        for (std::size_t nature = 0; nature < std::size(natures); ++nature)
            total.montants[nature] += honoraire.*natures[nature];
        total.tva += honoraire.HO_TVANette;
    }

    const auto beneficiaires = file<F_BEN>();
    for (const auto& [key, total] : totals) {
        PrepareCleBeneficiaire(beneficiaires, key.first);
        if (!found(SCHERCHER(beneficiaires, 1)))
            continue;
        const F_BEN& ben = beneficiaires;
        rencontres_.insert(key.second);
        F_TDU_BENEFICIAIRE record;
        record.TDU_Declaration = declaration_.IdDeclaration;
        record.RaisonSociale = ben.BN_RaisonSocial;
        record.SIREN = ben.BN_Siren;
        record.NIC = ben.BN_Nic;
        copyAddress(record, ben.BN_Adr, ben.BN_CodeInseeCommune);
        record.Activite = ben.BN_Activite;
        const QString avantages = ben.BN_NatureAvantage;
        record.Nourriture = avantages.contains('N');
        record.Logement = avantages.contains('L');
        record.Voiture = avantages.contains('V');
        record.AutreAvantage = avantages.contains('A');
        record.OutilsNTIC = ben.BN_OutilsIssusDesNTIC != 0;
        record.Taux = ben.BN_Taux & 2 ? "D" : ben.BN_Taux & 1 ? "R" : " ";
        record.TVANette = total.tva;
        record.NicEtablissement = establishment(key.second)->ET_NIC;
        record.Nom = ben.BN_Nom;
        record.Prenom = ben.BN_Prenom;
        QString modalites;
        for (int bit = 0; bit < 3; ++bit) {
            if (ben.BN_Modalite >> bit & 1)
                modalites += QChar(u"FRP"[bit]);
        }
        record.Modalites = modalites;
        const int id = create(record).IdBeneficiaire;
        for (std::size_t nature = 0; nature < std::size(natures); ++nature) {
            if (total.montants[nature] != 0)
                create(F_TDU_HONORAIRE{{}, id, twoDigits(int(nature) + 1), total.montants[nature]});
        }
    }
}

} // namespace ravo

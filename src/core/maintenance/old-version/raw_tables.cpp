// The company, its payroll parameters and its tables.
#include "core/maintenance/old-version/raw_tables.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/helpers/record_creation.h"
#include "core/datamodel/lines/model_lines.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_COL.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_JNL.h"
#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/records/F_ORG.h"
#include "core/datamodel/records/F_PAI.h"
#include "core/datamodel/records/F_PSC.h"
#include "core/datamodel/records/F_RIB.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/tables/pay_items.h"
#include "core/maintenance/upgrade/operations.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/cumul_numbers.h"

namespace ravo {
namespace {

using upgrade::create;
using upgrade::each;

bool editOuCree(const RecordFile& file, bool existe)
{
    return written(existe ? SMODIFIER(file) : SCREER(file)) || journalMiseAJour().refuse(file);
}

void putEnsemble(BitSet<32>& plus, BitSet<32>& moins, int cumul, int choix)
{
    plus.set(cumul, choix == 1);
    moins.set(cumul, choix == 2);
}

bool copyParametres(const ImportBrut& import)
{
    const Zone& z = import.entete.zone;
    const auto societe = [&](F_PSC& s) {
        s.PS_Adr = {};
        s.PS_Adr.Rue1 = z.texte(50, 30);
        s.PS_Adr.Rue2 = z.texte(80, 30);
        s.PS_Adr.Commune = z.texte(110, 30);
        s.PS_Adr.CodePostal = z.texte(140, 6);
        s.PS_Adr.BureauDistributeur = z.texte(146, 30);
        if (s.PS_Adr.BureauDistributeur.isEmpty())
            s.PS_Adr.BureauDistributeur = s.PS_Adr.Commune;
        s.PS_Siret = z.texte(176, 14);
        s.PS_Ape = z.texte(190, 4);
    };
    const auto paie = [&](F_PAI& p) {
        p.PP_MaxiBNSMod = import.entete.maxiBNSMod();
        p.PP_MaxiCOTMod = import.entete.maxiCOTMod();
        p.PP_MaxiBNSSal = import.entete.maxiBNSSal();
        p.PP_MaxiCOTSal = import.entete.maxiCOTSal();
        p.PP_MaxiCumul = 650;
        p.PP_MaxiCumul2 = 20;
        p.PP_Regularisation = Byte(z.octet(258));
        p.PP_MoisEnCours = Byte(z.octet(260));
        p.PP_DebutAnnee = z.entier(262);
        p.PP_FinAnnee = (z.entier(262) + 10) % 12 + 1;
        p.PP_AnneeEnCours = z.entier(264) < 100 ? widenYear(z.entier(264)) : z.entier(264);
        p.PP_MoisClotureConges = Byte(z.octet(266));
        p.PP_RapportTB = z.reel(268);
        p.PP_RapportTC = z.reel(276);
        p.PP_SupressionSal = Byte(z.octet(284));
        p.PP_Recalcule = Byte(z.octet(285));
        p.PP_Mois_Ouvert = Byte(z.octet(286));
        p.PP_Imp_Entete = Byte(z.octet(287));
        p.PP_Plafond_Abat = z.reel(288);
        for (int i = 0; i < 3; ++i) {
            TMasqueCode& masque = p.PP_.Masque[NumeroMasque::CompteGeneral - 1 + i];
            masque = {};
            masque.Longueur = Byte(z.octet(296 + 2 * i));
            masque.Forme = QString(masque.Longueur, u'A');
            masque._Alphanum = char(z.octet(302 + i));
            masque._Numerique = masque._Alphabetique = ' ';
        }
        for (int i = 0; i < 5; ++i)
            p.PP_ModePAiement[i] = z.texte(356 + 10 * i, 10);
        p.PP_NbDecimales_Nombre = Byte(z.octet(406));
        p.PP_NbDecimales_Base = Byte(z.octet(407));
        p.PP_NbDecimales_Taux = Byte(z.octet(408));
        p.PP_NbDecimales_Montant = Byte(z.octet(409));
        p.PP_NbDecimales_Constante = 3;
        // The options said which overtime was not in use.
        p.PP_DefHeuresSup = {};
        for (int i = 0; i < 10; ++i)
            p.PP_DefHeuresSup.Ensembles[0].set(90 + i, i > 5 || z.octet(334 + i) != 1);
        p.PP_DefTotalHTrav_ = {};
        auto& heures = p.PP_DefTotalHTrav_[0];
        for (int i = 1; i <= 9; ++i)
            putEnsemble(heures.Plus, heures.Moins, i + (i <= 3 ? 80 : 86), z.octet(341 + i));
        p.PP_DefAbsence_ = {};
        p.PP_GeneralAttente = z.chaine(482);
        p.PP_PNMPour6 = 1;
        p.PP_EtatSociete = 0;
    };
    if (!each<F_PSC>(societe) || !each<F_PAI>(paie))
        return false;
    SocieteCourante->ChargeParametres();

    F_JNL journal;
    journal.JL_Code = z.chaine(498).isEmpty() ? QString("OD ") : z.chaine(498);
    journal.ZR_JL_Piece = 127;
    return createCompteGeneral(compteSelonMasque(z.chaine(482), NumeroMasque::CompteGeneral)) &&
           createMissing(journal);
}

// Fourteen options of the old version are switches of the plan's cumuls.
bool putOptions(const ImportBrut& import)
{
    static const std::map<int, int> options{{82, 314}, {52, 315}, {51, 316}, {90, 317}, {91, 318},
                                            {92, 319}, {93, 320}, {94, 321}, {95, 322}, {53, 323},
                                            {54, 324}, {57, 325}, {58, 326}, {56, 327}};
    std::map<int, int> absentes = options;
    const bool posees = each<F_CST>([&](F_CST& constante) {
        const auto option = options.find(constante.CT_Operande1);
        if (constante.CT_TypeCst != ConstanteCumul || option == options.end())
            return;
        absentes.erase(option->first);
        constante.CT_Operande2 &= ~1;
        constante.CT_Operande2 |= import.entete.zone.octet(option->second) != 0;
    });
    for (const auto& [cumul, octet] : absentes) {
        if (import.entete.zone.octet(octet) != 0)
            journalMiseAJour().note(QString("Option du cumul %1 non reprise").arg(cumul));
    }
    return posees;
}

bool copyDepartements(const ImportBrut& import)
{
    const int places = import.entete.places(5);
    const auto zone = readFichierBrut(import.societe, 5, places * 34);
    for (int i = 1; zone && i <= import.entete.nombre(5); ++i) {
        F_ORG departement;
        departement.OR_Code = zone->element(0, i, 4).texte();
        departement.OR_Intitule = zone->element(places * 4, i, 30).texte();
        if (!createMissing(departement))
            return false;
    }
    return zone.has_value();
}

bool copyCaisses(const ImportBrut& import)
{
    const int places = import.entete.places(6);
    const auto zone = readFichierBrut(import.societe, 6, places * 22);
    const auto caisses = openFile<F_KES>();
    for (int i = 1; zone && i <= import.entete.nombre(6); ++i) {
        PoseCleNumero(caisses, zone->element(0, i, 2).texte().toInt());
        const int code = caisses->KE_Code;
        const bool existe = found(SCHERCHER(caisses, 1));
        if (!existe)
            PoseCleNumero(caisses, code);
        caisses->KE_Intitule1 = zone->element(places * 2, i, 20).texte();
        if (!editOuCree(caisses, existe))
            return false;
    }
    return zone.has_value();
}

bool copyRubriques(const ImportBrut& import)
{
    constexpr qsizetype corps = 170;
    const int places = import.entete.places(2);
    const auto zone = readFichierBrut(import.societe, 2, places * (4 + 30 + 2 + corps));
    for (int i = 1; zone && i <= import.entete.nombre(2); ++i) {
        F_RUB r;
        const QByteArray octets = zone->element(places * 36, i, corps).octets();
        std::memcpy(&r.RU_type, octets.constData(), corps);
        r.RU_Rubrique = zone->element(0, i, 4).texte().toInt();
        r.RU_Intitule = zone->element(places * 4, i, 30).texte();
        r.RU_Caisse = zone->element(places * 34, i, 2).texte().toInt();
        if (r.RU_das_cas == 0)
            r.RU_das_cas = 1;
        r.RU_PartSalariale = std::exchange(r.RU_PartPatronal, r.RU_DasEnPlus2);
        r.RU_DasEnPlus2 = r.RU_DasEnMoins2 = 0;
        const auto plus = r.RU_AAjouter, moins = r.RU_ASoustraire;
        const auto complete = [](BitSet<4>& ensemble, const BitSet<4>& a, const BitSet<4>& b) {
            if ((a.test(2) && !b.test(6)) || (a.test(6) && !b.test(2)))
                ensemble.set(18);
            if (a.test(5))
                ensemble.set(19);
        };
        complete(r.RU_AAjouter, plus, moins);
        complete(r.RU_ASoustraire, moins, plus);
        r.RU_NoDOrdre = CalculeNumeroOrdreRubrique(r);
        if (!createMissing(r))
            return false;
    }
    return zone.has_value();
}

QString sansZeros(const QString& texte)
{
    return QString(texte).remove('0').isEmpty() ? QString() : texte;
}

bool copyBanque(const F_ETA& etablissement, const Zone& z, int j)
{
    F_RIB banque;
    banque.ET_Code = etablissement.ET_Code;
    banque.RI_Numero = Byte(j);
    banque.RI_.CodePays = "FRA";
    if (j <= 3) {
        banque.RI_NomBanque = z.texte(368 + 30 * j, 30);
        banque.RI_NomGuichet = z.texte(394 + 100 * j, 30);
        banque.RI_No_Emetteur = z.texte(430 + 100 * j, 6);
        banque.RI_LibelleCompte = z.texte(436 + 100 * j, 30);
        banque.RI_CFONB_.CodeBanque = sansZeros(z.texte(388 + 100 * j, 5));
        banque.RI_CFONB_.CodeGuichet = sansZeros(z.texte(424 + 100 * j, 5));
        banque.RI_CFONB_.NumeroCompte = sansZeros(z.texte(466 + 100 * j, 11));
        banque.RI_CFONB_.Cle = sansZeros(z.texte(486 + 100 * j, 2));
    }
    return createMissing(banque);
}

// The agreement of that title, made if there is none.
QString convention(const QString& intitule, const QString& second, int& compteur)
{
    constexpr int derniere = 999;
    const auto conventions = openFile<F_COL>();
    if (intitule.isEmpty())
        return {};
    for (const F_COL& connue : records(conventions, 1)) {
        if (connue.CO_Intitule == intitule)
            return connue.CO_Code;
    }
    while (compteur < derniere) {
        PrepareCleConvention(conventions, QString::number(compteur));
        if (!found(SCHERCHER(conventions, 1)))
            break;
        ++compteur;
    }
    if (compteur >= derniere)
        return {};
    F_COL nouvelle;
    nouvelle.CO_Code = QString::number(compteur++);
    nouvelle.CO_Intitule = intitule;
    nouvelle.CO_Intitule2 = second;
    return create(conventions, nouvelle) ? nouvelle.CO_Code.text() : QString();
}

bool copyEtablissements(const ImportBrut& import)
{
    constexpr qsizetype taille = 868;
    const int places = import.entete.places(7);
    const auto zone = readFichierBrut(import.societe, 7, places * (54 + taille));
    const auto etablissements = openFile<F_ETA>();
    int compteur = 1;
    for (int i = 1; zone && i <= import.entete.nombre(7); ++i) {
        const QString code = zone->element(0, i, 4).octets().trimmed().rightJustified(4);
        const int rang = code.toInt();
        if (rang < 1 || rang > places) {
            journalMiseAJour().note("Établissement " + code + " non repris");
            continue;
        }
        const Zone z = zone->element(places * 54, rang, taille);
        PrepareCleEtablissement(etablissements, code);
        const bool existe = found(SCHERCHER(etablissements, 1));
        if (!existe)
            PrepareCleEtablissement(etablissements, code);
        F_ETA& e = *etablissements;
        e.ET_Intitule = zone->element(places * 4, i, 50).texte();
        e.ET_Adr.Rue1 = z.texte(0, 30);
        e.ET_Adr.Rue2 = z.texte(30, 30);
        e.ET_Adr.Commune = z.texte(60, 26);
        e.ET_Adr.CodePostal = z.texte(90, 6);
        e.ET_Adr.BureauDistributeur = z.texte(96, 26);
        e.ET_SIREN = z.texte(126, 9);
        e.ET_NIC = z.texte(135, 5);
        e.ET_APE = z.texte(154, 4);
        e.KE_URSAFF = z.texte(158, 4);
        e.No_Cotisant = z.texte(162, 20);
        e.ET_Caisse = z.texte(182, 20);
        e.ET_AdrCaisse.Rue1 = z.texte(202, 30);
        e.ET_AdrCaisse.Rue2 = z.texte(232, 30);
        e.ET_CRAM = z.texte(262, 17);
        e.ET_Activite = z.texte(280, 40);
        e.ET_TypeDas = 2;
        e.ET_DADSUEtaADeclarer = 1;
        e.ET_CodeSection = "11";
        e.ET_ClotureConges[0] = 13;
        e.ET_DeductionTVA = float(z.reel4(394));
        for (int risque = 1; risque <= 15; ++risque) {
            auto& tarif = e.ET_.AT_[risque - 1];
            tarif.Section = "00";
            if (risque > 5)
                continue;
            tarif.CodeRisque = z.texte(314 + 6 * risque, 5);
            tarif.Taux = float(z.reel4(346 + 4 * risque));
            if (const QString section = z.texte(376 + 2 * risque, 2); !section.isEmpty())
                tarif.Section = section;
        }
        e.CO_Convention = convention(z.texte(788, 40), z.texte(828, 40), compteur);
        for (int banque = 1; banque <= 5; ++banque) {
            if (!copyBanque(e, z, banque))
                return false;
        }
        if (!editOuCree(etablissements, existe))
            return false;
    }
    return zone.has_value();
}

bool copyModeles(const ImportBrut& import)
{
    constexpr qsizetype entete = 158;
    const int places = import.entete.places(3);
    const Class_BulletinRubrique::BlockLayout lignes{import.entete.maxiBNSMod(), 52,
                                                     import.entete.maxiCOTMod(), 136};
    const qsizetype taille = entete + lignes.size();
    const auto zone = readFichierBrut(import.societe, 3, places * (32 + taille));
    const auto modeles = openFile<F_BMOD>();
    Class_BulletinModele table;
    for (int i = 1; zone && i <= import.entete.nombre(3); ++i) {
        const QString code = zone->element(0, i, 2).texte();
        const int rang = code.trimmed().toInt();
        if (rang < 1 || rang > places) {
            journalMiseAJour().note("Bulletin modèle " + code + " non repris");
            continue;
        }
        const Zone z = zone->element(places * 32, rang, taille);
        PrepareCleBulletinModele(modeles, rang);
        const bool existe = found(SCHERCHER(modeles, 1));
        if (!existe)
            PrepareCleBulletinModele(modeles, rang);
        modeles->BM_Intitule = zone->element(places * 2, i, 30).texte();
        modeles->BM_HoraireStandard = z.operande(0);
        modeles->BM_Type = Byte(z.octet(12));
        F_ORG categorie;
        categorie.OR_Type = 3;
        categorie.OR_Code = code;
        categorie.OR_Intitule = modeles->BM_Intitule;
        const QByteArray bloc = z.octets().mid(entete);
        if (!editOuCree(modeles, existe) || !createMissing(categorie) ||
            !table.readBlock(
                {reinterpret_cast<const std::uint8_t*>(bloc.constData()), std::size_t(bloc.size())},
                lignes) ||
            !table.EcrireFichier(modeles->BM_CompteurNumero))
            return false;
    }
    return zone.has_value();
}

} // namespace

int cumulDeLIndice(int k)
{
    static const int cumuls[] = {90, 91, 92, 93, 94, 95, 60, 82, 8,  7,   6, 5,  4,
                                 3,  2,  1,  16, 15, 14, 13, 12, 11, 10,  9, 24, 23,
                                 22, 21, 61, 59, 81, 83, 84, 85, 86, 120, 62};
    return k >= 0 && k < int(std::size(cumuls)) ? cumuls[k] : 0;
}

QString compteSelonMasque(const QString& compte, int numero)
{
    const TMasqueCode& masque = parametresPaie().PP_.Masque[numero - 1];
    if (compte.isEmpty() || masque.Longueur == 0)
        return compte;
    const char remplissage = masque._Alphanum ? masque._Alphanum : ' ';
    return compte.leftJustified(masque.Longueur, QLatin1Char(remplissage), true);
}

bool copyTablesBrutes(const ImportBrut& import)
{
    return copyParametres(import) && copyDepartements(import) && copyCaisses(import) &&
           copyConstantes(import) && putOptions(import) && copyRubriques(import) &&
           copyEtablissements(import) && copyModeles(import) && copyModelesComptables(import);
}

} // namespace ravo

// The company, its payroll parameters and its tables.
#include "core/datamodel/company/company.h"
#include "core/datamodel/helpers/record_creation.h"
#include "core/datamodel/lines/model_lines.h"
#include "core/datamodel/records/F_ANA.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_COL.h"
#include "core/datamodel/records/F_CPA.h"
#include "core/datamodel/records/F_CPG.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_CST_CUMUL.h"
#include "core/datamodel/records/F_CST_RUBRIQUE.h"
#include "core/datamodel/records/F_ECR.h"
#include "core/datamodel/records/F_ENT.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_JNL.h"
#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/records/F_MOD.h"
#include "core/datamodel/records/F_ORG.h"
#include "core/datamodel/records/F_PAI.h"
#include "core/datamodel/records/F_PSC.h"
#include "core/datamodel/records/F_RIB.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/records/F_SEL.h"
#include "core/datamodel/tables/pay_items.h"
#include "core/maintenance/old-version/raw_company.h"
#include "core/maintenance/upgrade/operations.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/runtime/texts.h"

namespace ravo {
namespace {

using upgrade::create;
using upgrade::each;

bool editOuCree(const RecordFile& file, bool existe)
{
    return written(existe ? SMODIFIER(file) : SCREER(file)) || journalMiseAJour().refuse(file);
}

template <DictionaryRecord R>
bool createMissing(const R& record)
{
    const File<R> file = openFile<R>();
    return createIfMissing(file, record) || journalMiseAJour().refuse(file);
}

bool createCompteGeneral(const QString& code, int caracteristique = 0)
{
    F_CPG compte;
    compte.CG_Compte = code;
    compte.ZR_CG_Caracteristique = Byte(caracteristique);
    return code.isEmpty() || createMissing(compte);
}

bool createCompteAnalytique(const QString& code)
{
    F_CPA compte;
    compte.CA_Compte = code;
    return createMissing(compte);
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

class Constantes {
public:
    explicit Constantes(const ImportBrut& import)
        : import_(import), places_(import.entete.places(1)),
          zone_(readFichierBrut(import.societe, 1, places_ * (10 + 2 + 30 + 52)))
    {
    }

    bool copy()
    {
        if (!zone_)
            return false;
        const int simples = import_.entete.zone.entier(226);
        const int lignes = import_.entete.zone.entier(228);
        if (!copyReglages())
            return false;
        for (int i = std::max(simples + lignes, 1); i <= import_.entete.nombre(1); ++i) {
            if (!copieUne(i))
                return false;
        }
        return copyLignesDeTables(std::min(lignes, places_)) && copySynonymes();
    }

private:
    QString code(int i) const { return zone_->element(0, i, 10).texte(); }

    // For each constant that a list of the message file names, as far as the company has it.
    bool chaqueListee(QStringView liste, const QString& debut,
                      const std::function<bool(int i, const QString& reste)>& copie) const
    {
        constexpr int largeur = 10;
        for (const KeyedText& ligne : programTextsWithPrefix(liste)) {
            const QString listee = ligne.text.mid(debut.size(), largeur).trimmed();
            for (int i = 1; ligne.text.startsWith(debut) && i <= import_.entete.nombre(1); ++i) {
                if (code(i) == listee && !copie(i, ligne.text.mid(debut.size() + largeur)))
                    return false;
            }
        }
        return true;
    }

    // The first constants were the program's, but the company had set some of them.
    bool copyReglages()
    {
        return chaqueListee(u"C315", "VALQXV3", [this](int i, const QString&) {
            const F_CST constante = construite(i);
            return remove(constante.CT_Code) && save(constante);
        });
    }

    // Others are now known by another code, which the old one stands for.
    bool copySynonymes()
    {
        constexpr int valeur = 4;
        return chaqueListee(u"C300", "CSTQXV3", [this](int i, const QString& nouveau) {
            F_CST constante;
            constante.CT_Code = code(i);
            constante.CT_TypeCst = valeur;
            constante.CT_Intitule = intitule(i);
            constante.CT_Constante1 = Operand::ofCode(nouveau.trimmed());
            return remove(constante.CT_Code) && save(constante);
        });
    }

    QString intitule(int i) const { return zone_->element(places_ * 12, i, 30).texte(); }

    // What the plan calculates itself stays as the plan has it.
    bool copieUne(int i)
    {
        if (code(i).isEmpty())
            return true;
        F_CST constante = construite(i);
        const int garde = typeDe(constante.CT_Code);
        if (garde == ConstantePredefinie || garde == ConstanteCumul) {
            journalMiseAJour().note("Constante " + code(i) +
                                    " : celle du plan standard est gardée");
            return true;
        }
        const bool table = constante.CT_TypeCst == 2 || constante.CT_TypeCst == 3;
        return remove(constante.CT_Code) && (!table || remove("^^" + code(i).left(8))) &&
               save(constante);
    }

    // The rows of a table follow its head, and count themselves in it. The last one only closed the
    // list.
    bool copyLignesDeTables(int lignes)
    {
        std::map<QString, int> rangs;
        for (int i = 1; i < lignes; ++i) {
            const QString tete = code(i).mid(2, 8);
            const int type = typeDe(QString(tete));
            if (type == 0 || type == ConstantePredefinie || type == ConstanteCumul)
                continue;
            F_CST ligne = construite(i);
            ligne.CT_NoOrdre = ++rangs[code(i)];
            if (!save(ligne))
                return false;
        }
        return each<F_CST>([&](F_CST& constante) {
            const auto rang = rangs.find("^^" + constante.CT_Code.text().left(8));
            if (rang != rangs.end() && constante.CT_NoOrdre == 0)
                constante.CT_Operande3 = rang->second;
        });
    }

    F_CST construite(int i) const
    {
        constexpr std::size_t taille = 52;
        F_CST constante;
        constante.CT_Code = code(i);
        constante.CT_TypeCst = Byte(zone_->element(places_ * 10, i, 2).octet(0));
        constante.CT_Intitule = intitule(i);
        const QByteArray corps = zone_->element(places_ * 42, i, taille).octets();
        std::memcpy(&constante.CT_CodeOperateur, corps.constData(), taille);
        if (!(constante.CT_Constante4 == Operand()))
            journalMiseAJour().note("Constante " + code(i) +
                                    " : son dernier élément est à vérifier");
        corrige(constante);
        return constante;
    }

    static void corrige(F_CST& c)
    {
        if (c.CT_TypeCst == ConstanteSommeCumuls || c.CT_TypeCst == ConstanteSommeRubriques) {
            c.CT_Constante2 = Operand::ofCode(u"AA");
            c.CT_Constante3 = c.CT_Constante4 = {};
        }
        if (c.CT_TypeCst == ConstanteSommeCumuls) {
            c.CT_Constante1.flags = Operand::Entered;
            const int ancien = c.CT_Operande1 & 0x7F;
            const int cumul = cumulDeLIndice(ancien);
            c.CT_Operande1 = cumul ? cumul : ancien;
        }
        if (c.CT_TypeCst == 1) {
            if ((c.CT_Operande3 & 0xFF) == 0)
                c.CT_Constante4 = {};
            if ((c.CT_Operande2 & 0xFF) == 0)
                c.CT_Constante3 = {};
            if ((c.CT_Operande1 & 0xFF) == 0)
                c.CT_Constante2 = {};
        }
    }

    // A constant that sums also says what, in records of its own.
    bool save(const F_CST& constante)
    {
        if (!createMissing(constante))
            return false;
        if (constante.CT_TypeCst == ConstanteSommeCumuls) {
            F_CST_CUMUL detail;
            detail.CC_CodeConstante = constante.CT_Code;
            detail.CC_CodeConstanteCumulIndi = codeDuCumul(constante.CT_Operande1);
            detail.CC_Operation = 1;
            detail.CC_MontantsACumuler = Byte(constante.CT_Operande2 & 0xFF);
            return createMissing(detail);
        }
        if (constante.CT_TypeCst != ConstanteSommeRubriques)
            return true;
        F_CST_RUBRIQUE detail;
        detail.CRB_CodeConstante = constante.CT_Code;
        detail.CRB_CodeRubrique = std::int16_t(constante.CT_Constante1.value());
        detail.CRB_Element = Byte(constante.CT_Operande1 & 0xFF);
        detail.CRB_Operation = 1;
        detail.CRB_MontantsACumuler = Byte(constante.CT_Operande2 & 0xFF);
        return createMissing(detail);
    }

    FixedText<10> codeDuCumul(int numero)
    {
        BSEL_D_PoseCleTypeNumero(existantes_, ConstanteCumul, numero);
        return found(SCHERCHER(existantes_, 2)) ? existantes_->CT_Code : FixedText<10>();
    }

    // 0 when there is no such constant.
    int typeDe(const FixedText<10>& code)
    {
        BSEL_D_PoseCleConstante(existantes_, code, 0);
        return found(SCHERCHER(existantes_, 1)) ? existantes_->CT_TypeCst : 0;
    }

    bool remove(const FixedText<10>& code)
    {
        BSEL_D_PoseCleConstante(existantes_, code, 0);
        for ([[maybe_unused]] const F_CST& constante : recordsOf(existantes_, 1, &F_CST::CT_Code)) {
            if (!written(SDETRUIRE(existantes_)))
                return journalMiseAJour().refuse(existantes_);
        }
        return true;
    }

    const ImportBrut& import_;
    const int places_;
    const std::optional<Zone> zone_;
    File<F_CST> existantes_ = openFile<F_CST>();
};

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

// One accounting model: a document, and for each of its lines an entry with its selection, its
// amounts and its analytic shares.
class ModeleComptable {
public:
    ModeleComptable(const Zone& zone, const F_ENT& piece) : zone_(zone), piece_(piece) {}

    bool copy()
    {
        for (int q = 1; q <= zone_.entier(0); ++q) {
            if (!copyLigne(q))
                return false;
        }
        return true;
    }

private:
    bool copyLigne(int q)
    {
        const qsizetype l = 244 * qsizetype(q);
        const QString compte =
            compteSelonMasque(zone_.texte(2 + 14 * (q - 1), 13), NumeroMasque::CompteGeneral);
        const bool analytique = zone_.reel4(l + 328 + 18) != 0;
        if (!createCompteGeneral(compte, analytique ? 64 : zone_.octet(l + 179) ? 128 : 0))
            return false;

        F_ECR e;
        e.ZR_EG_NoLienCentral = e.ZR_EG_NoLien = piece_.PC_NoLien;
        e.ZR_EG_NoPiece = piece_.PC_NoPiece;
        e.ZR_EG_NoLigneCentral = e.ZR_EG_NoLigne = q;
        e.JL_Journal = piece_.JL_Journal;
        e.EG_CompteGeneral = compte;
        e.EG_Sens = Byte(zone_.octet(l + 178) ^ 1);
        e.EG_Libelle = piece_.PC_Libelle;
        e.ZR_EG_IndiceAnalytique = analytique;
        e.ZR_EG_Rib = {"00000", "00000", "00000000000", "00"};
        return create(openFile<F_ECR>(), e) && create(openFile<F_SEL>(), selection(l, q)) &&
               copyCumuls(l, q) && copyRubriques(l + 232, q, 0) && copyRubriques(l + 282, q, 1) &&
               copyAnalytique(l, e);
    }

    F_SEL selection(qsizetype l, int q) const
    {
        static const int genres[] = {0, 0, 4, 1, 5};
        F_SEL s;
        s.SE_NoLien = piece_.PC_NoLien;
        s.SE_NoLigne = q;
        int nombre = 0;
        for (int genre = 0; genre != 1 && nombre < int(s.SE_Ventil.size()); ++nombre) {
            const qsizetype critere = l + 180 + 10 * qsizetype(nombre);
            genre = zone_.octet(critere);
            if (genre < 1 || genre > 4)
                break;
            auto& ventil = s.SE_Ventil[nombre];
            const int ote = genre == 2 ? 2 : 0;
            ventil.No = Byte(genres[genre]);
            ventil.Rupture = Byte(zone_.octet(critere + 1));
            ventil.BorneInf = zone_.texte(critere + 2, 4).mid(ote);
            ventil.BorneSup = zone_.texte(critere + 6, 4).mid(ote);
        }
        s.SE_NbCriteres = Byte(nombre);
        return s;
    }

    F_MOD montant(int q, int type, const QString& code, bool ajout) const
    {
        F_MOD m;
        m.MO_NoLien = piece_.PC_NoLien;
        m.MO_NoLigne = q;
        m.MO_TypeElement = Byte(type);
        m.MO_CodeElement = code;
        m.MO_Ajout = ajout;
        return m;
    }

    bool copyCumuls(qsizetype l, int q)
    {
        constexpr int sansCumul = 35, dernier = 36, cumul = 2;
        const auto constantes = openFile<F_CST>();
        for (int k = 0; k <= dernier; ++k) {
            const int bit = 0x80 >> (k % 8);
            const bool ajout = zone_.octet(l + 220 + k / 8) & bit;
            if (k == sansCumul || (!ajout && !(zone_.octet(l + 226 + k / 8) & bit)))
                continue;
            BSEL_D_PoseCleTypeNumero(constantes, ConstanteCumul, cumulDeLIndice(k));
            if (found(SCHERCHER(constantes, 2)) &&
                !create(openFile<F_MOD>(), montant(q, cumul, constantes->CT_Code.text(), ajout)))
                return false;
        }
        return true;
    }

    bool copyRubriques(qsizetype offset, int q, int type)
    {
        constexpr int derniere = 30;
        for (int i = 0; i < derniere; ++i) {
            const int rubrique = zone_.entier(offset + 2 * i);
            if (rubrique == 0)
                break;
            if (!create(openFile<F_MOD>(),
                        montant(q, type, QString::number(std::abs(rubrique)).rightJustified(10),
                                rubrique > 0)))
                return false;
        }
        return true;
    }

    bool copyAnalytique(qsizetype l, const F_ECR& ecriture)
    {
        for (int i = 1; i <= 5 && zone_.reel4(l + 328 + 18 * i) != 0; ++i) {
            F_ANA a;
            a.ZR_EA_NoLien = ecriture.ZR_EG_NoLien;
            a.ZR_EA_NoLigne = ecriture.ZR_EG_NoLigne;
            a.ZR_EA_NoOrdre = i;
            a.EA_CompteGeneral = ecriture.EG_CompteGeneral;
            a.CA_Compte = compteSelonMasque(zone_.texte(l + 314 + 18 * i, 13),
                                            NumeroMasque::CompteAnalytique);
            a.EA_Sens = ecriture.EG_Sens;
            a.ZR_EA_TauxMontant = float(zone_.reel4(l + 328 + 18 * i));
            a.EA_Libelle = ecriture.EG_Libelle;
            a.JL_Journal = ecriture.JL_Journal;
            if (!createCompteAnalytique(a.CA_Compte) || !create(openFile<F_ANA>(), a))
                return false;
        }
        return true;
    }

    const Zone& zone_;
    const F_ENT& piece_;
};

bool copyModelesComptables(const ImportBrut& import)
{
    constexpr qsizetype taille = 7742;
    const int places = import.entete.places(8);
    const auto zone = readFichierBrut(import.societe, 8, places * (28 + taille));
    const F_JNL journal = upgrade::premier<F_JNL>();
    int derniere = 0;
    for (int i = 1; zone && i <= import.entete.nombre(8); ++i) {
        F_ENT piece;
        piece.JL_Journal = journal.JL_Code;
        piece.PC_NoPiece = piece.PC_NoLien = zone->element(0, i, 4).texte().trimmed().toInt();
        piece.ZR_PC_NoFolio = piece.PC_NoPiece;
        piece.PC_TypePiece = "6";
        piece.PC_Libelle = zone->element(places * 4, i, 24).texte();
        derniere = std::max<int>(derniere, piece.PC_NoPiece);
        if (!create(openFile<F_ENT>(), piece))
            return false;
        if (piece.PC_NoPiece < 1 || piece.PC_NoPiece > places)
            continue;
        const Zone modele = zone->element(places * 28, piece.PC_NoPiece, taille);
        if (!ModeleComptable(modele, piece).copy())
            return false;
    }
    return zone && each<F_PAI>([&](F_PAI& p) {
               p.PP_DerNoPiece = std::max<int>(p.PP_DerNoPiece, derniere);
               p.PP_DerNoLien = std::max<int>(p.PP_DerNoLien, derniere);
           }) &&
           each<F_JNL>([&](F_JNL& j) {
               if (j.JL_Code == journal.JL_Code)
                   j.ZR_JL_DerNoFolio = std::max<int>(j.ZR_JL_DerNoFolio, derniere);
           });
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
           Constantes(import).copy() && putOptions(import) && copyRubriques(import) &&
           copyEtablissements(import) && copyModeles(import) && copyModelesComptables(import);
}

} // namespace ravo

// The models of accounting entries.
#include "core/datamodel/company/payroll_parameters.h"
#include "core/maintenance/old-version/raw_tables.h"

#include "core/datamodel/helpers/record_creation.h"
#include "core/datamodel/records/F_ANA.h"
#include "core/datamodel/records/F_CPA.h"
#include "core/datamodel/records/F_CPG.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_ECR.h"
#include "core/datamodel/records/F_ENT.h"
#include "core/datamodel/records/F_JNL.h"
#include "core/datamodel/records/F_MOD.h"
#include "core/datamodel/records/F_PAI.h"
#include "core/datamodel/records/F_SEL.h"
#include "core/maintenance/upgrade/operations.h"
#include "core/payroll/constants/constant_rules.h"

namespace ravo {
namespace {

using upgrade::create;
using upgrade::each;

bool createCompteAnalytique(const QString& code)
{
    F_CPA compte;
    compte.CA_Compte = code;
    return createMissing(compte);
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

} // namespace

bool createCompteGeneral(const QString& code, int caracteristique)
{
    F_CPG compte;
    compte.CG_Compte = code;
    compte.ZR_CG_Caracteristique = Byte(caracteristique);
    return code.isEmpty() || createMissing(compte);
}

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

} // namespace ravo

#include "core/payroll/accounting/entry_models.h"

#include "core/database/company/bases.h"
#include "core/database/file_set.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/helpers/record_groups.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/formulas.h"
#include "core/payroll/employees/criteria.h"

#include <algorithm>

namespace ravo {
namespace {

constexpr int byLine = 1;

std::span<const F_MOD> firstOrRest(const std::vector<F_MOD>& montants, bool first)
{
    const auto key = std::ranges::find_if(montants, [](const F_MOD& montant) {
        return montant.MO_TypeElement >= ElementComptable::CleRubrique;
    });
    return first ? std::span(montants.begin(), key) : std::span(key, montants.end());
}

LigneEcriture readLine(TBaseF& files, const F_ECR& ecriture)
{
    const int lien = ecriture.ZR_EG_NoLien;
    const int ligne = ecriture.ZR_EG_NoLigne;
    LigneEcriture modele{.ecriture = ecriture};

    const auto selections = files.add<F_SEL>();
    SVIDER(selections);
    selections->SE_NoLien = lien;
    selections->SE_NoLigne = ligne;
    if (found(SCHERCHER(selections, byLine)))
        modele.selection = *selections;

    const auto montants = files.add<F_MOD>();
    SVIDER(montants);
    montants->MO_NoLien = lien;
    montants->MO_NoLigne = ligne;
    modele.montants = readGroupe(montants, byLine, [=](const F_MOD& montant) {
        return montant.MO_TypeModelisation == 0 && montant.MO_NoLien == lien &&
               montant.MO_NoLigne == ligne;
    });

    const auto analytiques = files.add<F_ANA>();
    SVIDER(analytiques);
    analytiques->ZR_EA_NoLien = lien;
    analytiques->ZR_EA_NoLigne = ligne;
    modele.analytiques = readGroupe(analytiques, byLine, [=](const F_ANA& part) {
        return part.EA_TypeEcriture == typeModele && part.ZR_EA_NoLien == lien &&
               part.ZR_EA_NoLigne == ligne;
    });
    return modele;
}

// The record goes in as a new one, wherever it came from.
template <DictionaryRecord R>
bool creates(TBaseF& files, R record)
{
    record.NoEnreg = 0;
    const File<R> file = files.add<R>();
    *file = record;
    return written(SCREER(file));
}

bool drawNumbers(TBaseF& files, F_ENT& piece)
{
    const auto lien = DonneNumeroLienSuivantCourant();
    const auto numero = lien ? DonneNumeroPieceSuivantCourant() : std::nullopt;
    const auto folio =
        numero ? ECR_DonneNumeroFolioSuivant(files.add<F_JNL>(), piece.JL_Journal) : std::nullopt;
    if (!folio)
        return false;
    piece.PC_NoLien = *lien;
    piece.PC_NoPiece = *numero;
    piece.ZR_PC_NoFolio = *folio;
    return true;
}

} // namespace

std::span<const F_MOD> LigneEcriture::elements() const
{
    return firstOrRest(montants, true);
}

std::span<const F_MOD> LigneEcriture::cle() const
{
    return firstOrRest(montants, false);
}

PieceEcriture lisModele(TBaseF& files, const F_ENT& piece)
{
    PieceEcriture modele{.piece = piece};
    const auto ecritures = files.add<F_ECR>();
    UTILGA_PrepareCleEnteteEcriture(*ecritures, typeModele, piece.PC_NoLien, 0);
    for (const F_ECR& ecriture : readGroupe(ecritures, byLine, [&](const F_ECR& each) {
             return each.EG_TypeEcriture == typeModele && each.ZR_EG_NoLien == piece.PC_NoLien;
         }))
        modele.lignes.push_back(readLine(files, ecriture));
    return modele;
}

std::vector<PieceEcriture> lisModeles(TBaseF& files)
{
    std::vector<F_ENT> pieces;
    for (const F_ENT& piece : records(files.add<F_ENT>(), 1)) {
        if (piece.PC_TypeEcriture == typeModele)
            pieces.push_back(piece);
    }
    std::vector<PieceEcriture> modeles;
    for (const F_ENT& piece : pieces)
        modeles.push_back(lisModele(files, piece));
    return modeles;
}

bool writeLigneEcriture(TBaseF& files, const F_ENT& piece, LigneEcriture& ligne, int rang)
{
    F_ECR& ecriture = ligne.ecriture;
    ecriture.EG_TypeEcriture = typeModele;
    ecriture.ZR_EG_NoLien = ecriture.ZR_EG_NoLienCentral = piece.PC_NoLien;
    ecriture.ZR_EG_NoLigne = ecriture.ZR_EG_NoLigneCentral = rang;
    ecriture.ZR_EG_NoPiece = piece.PC_NoPiece;
    ecriture.JL_Journal = piece.JL_Journal;
    ligne.selection.SE_TypeSelect = 0;
    ligne.selection.SE_NoLien = piece.PC_NoLien;
    ligne.selection.SE_NoLigne = rang;
    int ordre = 0;
    return creates(files, ecriture) && creates(files, ligne.selection) &&
           std::ranges::all_of(ligne.montants,
                               [&](F_MOD& montant) {
                                   montant.MO_TypeModelisation = 0;
                                   montant.MO_NoLien = piece.PC_NoLien;
                                   montant.MO_NoLigne = rang;
                                   return creates(files, montant);
                               }) &&
           std::ranges::all_of(ligne.analytiques, [&](F_ANA& part) {
               part.EA_TypeEcriture = typeModele;
               part.ZR_EA_NoLien = piece.PC_NoLien;
               part.ZR_EA_NoLigne = rang;
               part.ZR_EA_NoOrdre = ++ordre;
               part.JL_Journal = piece.JL_Journal;
               part.EA_CompteGeneral = ecriture.EG_CompteGeneral;
               part.EA_Sens = ecriture.EG_Sens;
               part.EA_Reference = ecriture.EG_Reference;
               part.EA_Libelle = ecriture.EG_Libelle;
               return creates(files, part);
           });
}

bool deleteLignesEcriture(TBaseF& files, const F_ENT& piece)
{
    return ECR_SupprimeLignes(piece, files.add<F_ECR>(), files.add<F_MOD>(), files.add<F_ANA>(),
                              files.add<F_SEL>());
}

bool writeModele(TBaseF& files, PieceEcriture& modele)
{
    F_ENT& piece = modele.piece;
    piece.PC_TypeEcriture = typeModele;
    const auto pieces = files.add<F_ENT>();
    const bool isNew = piece.NoEnreg == 0;
    if (isNew ? !drawNumbers(files, piece) : !deleteLignesEcriture(files, piece))
        return false;
    *pieces = piece;
    if (!written(isNew ? SCREER(pieces) : SMODIFIER(pieces)))
        return false;
    piece = *pieces;
    int rang = 0;
    return std::ranges::all_of(modele.lignes, [&](LigneEcriture& ligne) {
        return writeLigneEcriture(files, piece, ligne, ++rang);
    });
}

QString intituleDeLElement(const F_MOD& element)
{
    FileOwner apart;
    const QString code = element.MO_CodeElement.text().trimmed();
    if (!isConstante(element)) {
        const auto rubriques = apart.files().add<F_RUB>();
        PrepareCleRubrique(*rubriques, code.toShort());
        return found(SCHERCHER(rubriques, 2)) ? rubriques->RU_Intitule.text() : QString();
    }
    const auto constantes = apart.files().add<F_CST>();
    BSEL_D_PoseCleConstante(*constantes, code, 0);
    return found(SCHERCHER(constantes, 1)) && constantes->CT_TypeCst == ConstanteCumul
               ? constantes->CT_Intitule.text()
               : QString();
}

bool memeElement(const F_MOD& a, const F_MOD& b)
{
    const auto codeOf = [](const F_MOD& element) {
        const QString code = element.MO_CodeElement.text().trimmed().toUpper();
        return isConstante(element) ? code : QString::number(code.toInt());
    };
    return a.MO_TypeElement == b.MO_TypeElement && codeOf(a) == codeOf(b);
}

void prendLeBonMontant(F_MOD& element)
{
    enum PartDeLaCle : Byte { Salariale = 3, Patronale };
    const bool cle = element.MO_TypeElement >= ElementComptable::CleRubrique;
    const bool patronal = cle ? element.MO_Ajout == Patronale
                              : element.MO_TypeElement == ElementComptable::MontantPatronal;
    if (!patronal || isConstante(element))
        return;
    const auto rubriques = openFile<F_RUB>();
    PrepareCleRubrique(*rubriques, element.MO_CodeElement.text().toInt());
    if (!found(SCHERCHER(rubriques, 2)) || rubriques->RU_type == RubriqueCotisation)
        return;
    if (cle)
        element.MO_Ajout = Salariale;
    else
        element.MO_TypeElement = ElementComptable::MontantSalarial;
}

LigneEcriture nouvelleLigneEcriture()
{
    LigneEcriture ligne;
    InitialiseLigneSelection(ligne.selection, 0, 0);
    return ligne;
}

} // namespace ravo

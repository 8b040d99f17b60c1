#include "features/import/rules/kinds/records/entry_import.h"

#include "core/database/file_set.h"
#include "core/datamodel/records/F_CPA.h"
#include "core/payroll/employees/criteria.h"
#include "features/import/rules/kinds/records/lookups.h"
#include "features/import/rules/kinds/records/record_kinds.h"
#include "features/import/rules/report.h"

namespace ravo {

using namespace ErreurImportation;

namespace {

// False when the code has not the form of its table.
bool takeBorne(ShortString<10>& borne, const ShortString<10>& typed, const FormeDeCode& forme)
{
    if (typed.isBlank())
        return true;
    borne = forme(typed.text().trimmed());
    return !borne.isBlank();
}

// The employees that a line is for, and whether they are summed. The last criterion holds the range
// of their codes.
int takeSelection(FicheLue& ligne, F_SEL& selection)
{
    F_SEL lue;
    ligne.autre(F_SEL::table()).putInto(octetsDe(lue));
    std::vector<Critere> criteres;
    for (const Critere& typed : std::span(lue.SE_Ventil).first(lue.SE_Ventil.size() - 1)) {
        if (typed.No == 0)
            continue;
        if (!isCritereDAffectation(typed.No))
            return HorsDesBornes;
        const FormeDeCode forme = sousMasque(typed.No);
        Critere& critere = criteres.emplace_back(typed);
        if (!takeBorne(critere.BorneInf, typed.BorneInf, forme) ||
            !takeBorne(critere.BorneSup, typed.BorneSup.isBlank() ? typed.BorneInf : typed.BorneSup,
                       forme))
            return CleInvalide;
    }
    Critere& dernier = criteres.emplace_back(dernierCritere(selection));
    const Critere& matricules = lue.SE_Ventil.back();
    if (!takeBorne(dernier.BorneInf, matricules.BorneInf, codeDeSalarie()) ||
        !takeBorne(dernier.BorneSup, matricules.BorneSup, codeDeSalarie()))
        return CleInvalide;
    const QString parSalarie = ligne.texte(1).left(1).toUpper();
    dernier.Rupture = parSalarie != "O" && parSalarie != "1";
    selection.SE_Ventil = {};
    std::ranges::copy(criteres, selection.SE_Ventil.begin());
    selection.SE_NbCriteres = Byte(criteres.size());
    selection.SE_Ventilation = lue.SE_Ventilation;
    if (lue.SE_Axes != decltype(lue.SE_Axes)())
        selection.SE_Axes = lue.SE_Axes;
    return 0;
}

int addMontant(LigneEcriture& ligne, F_MOD montant)
{
    if (intituleDeLElement(montant).isEmpty())
        return isConstante(montant) ? Constante : RubriqueInconnue;
    prendLeBonMontant(montant);
    if (std::ranges::any_of(ligne.montants,
                            [&](const F_MOD& each) { return memeElement(each, montant); }))
        return isConstante(montant) ? CumulEnDouble : RubriqueEnDouble;
    // The key of the breakdown comes last.
    const bool cle = montant.MO_TypeElement >= ElementComptable::CleRubrique;
    ligne.montants.insert(cle ? ligne.montants.end()
                              : ligne.montants.begin() + std::ssize(ligne.elements()),
                          montant);
    return 0;
}

// Codes separated by blanks; "-" before one subtracts it.
int takeMontants(const QString& codes, int type, LigneEcriture& ligne)
{
    for (const QString& code : codes.split(' ', Qt::SkipEmptyParts)) {
        const bool retranche = code.startsWith('-');
        F_MOD montant;
        montant.MO_TypeElement = type;
        montant.MO_CodeElement = code.mid(retranche).toUpper();
        montant.MO_Ajout = !retranche;
        if (const int refus = addMontant(ligne, montant))
            return refus;
    }
    return 0;
}

// The same amount of the same people, on one side of one account.
bool memeLigne(const LigneEcriture& a, const LigneEcriture& b)
{
    const auto elements = [](const LigneEcriture& ligne) {
        std::set<std::tuple<int, QString, bool>> codes;
        for (const F_MOD& each : ligne.montants)
            codes.emplace(each.MO_TypeElement, each.MO_CodeElement.text().trimmed(),
                          each.MO_Ajout != 0);
        return codes;
    };
    return a.ecriture.EG_CompteGeneral == b.ecriture.EG_CompteGeneral &&
           a.ecriture.CX_Compte == b.ecriture.CX_Compte &&
           a.ecriture.EG_Sens == b.ecriture.EG_Sens &&
           a.selection.SE_Ventil == b.selection.SE_Ventil && elements(a) == elements(b);
}

bool ontUneLigneCommune(const PieceEcriture& a, const PieceEcriture& b)
{
    return a.piece.JL_Journal == b.piece.JL_Journal &&
           std::ranges::any_of(a.lignes, [&](const LigneEcriture& each) {
               return std::ranges::any_of(
                   b.lignes, [&](const LigneEcriture& other) { return memeLigne(each, other); });
           });
}

void refuseLesLignes(const std::set<int>& rangs, int erreur, JournalImportation& journal)
{
    for (const int rang : rangs) {
        if (journal.refusees.contains(rang))
            continue;
        journal.ligne = rang;
        journal.refuse(texteErreur(erreur));
        --journal.crees;
    }
}

void noteLesParts(const PieceEcriture& piece, JournalImportation& journal)
{
    constexpr double tout = 100, tolerance = 0.005;
    for (const LigneEcriture& ligne : piece.lignes) {
        double somme = 0;
        for (const F_ANA& part : ligne.analytiques)
            somme += part.ZR_EA_TauxMontant;
        if (somme != 0 && std::abs(somme - tout) > tolerance)
            journal.note(LigneImportation::Avertissement,
                         texteErreur(PartsIncompletes)
                             .arg(ligne.ecriture.EG_CompteGeneral.text().trimmed())
                             .arg(somme));
    }
}

} // namespace

// The line that this one completes. What follows a refused line is not the one before's.
LigneEcriture* EcrituresLues::derniere(const FicheLue& ligne)
{
    if (!ligneAcceptee_)
        return nullptr;
    pieces_.back().rangs.back().insert(ligne.rang);
    return &pieces_.back().lignes.back();
}

int EcrituresLues::ligne(FicheLue& ligne)
{
    const F_ECR& lue = ligne.lue<F_ECR>();
    const auto journaux = ligne.owner.files().add<F_JNL>();
    PrepareCleJournal(journaux, lue.JL_Journal);
    if (!found(SCHERCHER(journaux, 1)))
        return JournalInconnu;

    LigneEcriture neuve = nouvelleLigneEcriture();
    if (const int refus = takeSelection(ligne, neuve.selection))
        return refus;
    for (const auto& [colonne, type] : {std::pair(2, ElementComptable::MontantSalarial),
                                        std::pair(3, ElementComptable::MontantPatronal),
                                        std::pair(4, ElementComptable::Constante)}) {
        if (const int refus = takeMontants(ligne.texte(colonne), type, neuve))
            return refus;
    }
    const bool same = !pieces_.empty() && pieces_.back().piece.JL_Journal == lue.JL_Journal &&
                      pieces_.back().piece.PC_NoPiece == lue.ZR_EG_NoPiece;
    if (!same) {
        Piece piece;
        piece.piece.JL_Journal = lue.JL_Journal;
        piece.piece.PC_NoPiece = lue.ZR_EG_NoPiece; // until it is written
        piece.piece.PC_Libelle = lue.EG_Libelle;
        piece.piece.PC_Reference = lue.EG_Reference;
        pieces_.push_back(piece);
    }
    neuve.ecriture.EG_CompteGeneral = lue.EG_CompteGeneral;
    neuve.ecriture.CX_Compte = lue.CX_Compte;
    neuve.ecriture.EG_Sens = lue.EG_Sens;
    neuve.ecriture.EG_Libelle = lue.EG_Libelle;
    neuve.ecriture.EG_Reference = lue.EG_Reference;
    neuve.ecriture.ZR_EG_IndiceAnalytique =
        lue.ZR_EG_IndiceAnalytique != 0 || neuve.selection.SE_Ventilation != ModeVentilation::Fixe;
    pieces_.back().lignes.push_back(neuve);
    pieces_.back().rangs.push_back({ligne.rang});
    ligneAcceptee_ = true;
    return 0;
}

int EcrituresLues::montant(FicheLue& ligne)
{
    LigneEcriture* line = derniere(ligne);
    return line ? addMontant(*line, ligne.lue<F_MOD>()) : int(EcritureAbsente);
}

int EcrituresLues::section(FicheLue& ligne)
{
    const F_ANA& lue = ligne.lue<F_ANA>();
    LigneEcriture* line = derniere(ligne);
    if (!line)
        return EcritureAbsente;
    if (lue.ZR_EA_TauxMontant <= 0)
        return PartNulle;
    const auto sections = ligne.owner.files().add<F_CPA>();
    PrepareCleCompteAnalytique(sections, 0, lue.CA_Compte);
    if (!found(SCHERCHER(sections, 1)))
        return SectionInconnue;
    if (std::ranges::count(line->analytiques, lue.CA_Compte, &F_ANA::CA_Compte) > 0)
        return SectionEnDouble;
    line->analytiques.push_back(lue);
    line->ecriture.ZR_EG_IndiceAnalytique = 1;
    return 0;
}

// A journal of which every line was refused keeps its models.
bool EcrituresLues::removeModeles(TBaseF& files) const
{
    const auto pieces = files.add<F_ENT>();
    std::vector<F_ENT> anciennes;
    for (const F_ENT& piece : records(pieces, 1)) {
        const bool remplacee = std::ranges::any_of(
            pieces_, [&](const Piece& each) { return each.piece.JL_Journal == piece.JL_Journal; });
        if (piece.PC_TypeEcriture == typeModele && remplacee)
            anciennes.push_back(piece);
    }
    return std::ranges::all_of(anciennes, [&](const F_ENT& piece) {
        *pieces = piece;
        return ECR_SupprimePiece(pieces, files.add<F_ECR>(), files.add<F_MOD>(), files.add<F_ANA>(),
                                 files.add<F_SEL>());
    });
}

void EcrituresLues::noteRefus(const QString& journal)
{
    const auto journaux = openFile<F_JNL>();
    PrepareCleJournal(journaux, journal);
    if (found(SCHERCHER(journaux, 1)))
        refuses_.insert(journal.trimmed());
    else if (!pieces_.empty())
        refuses_.insert(pieces_.back().piece.JL_Journal.text().trimmed());
}

// Half of new models must not take the place of whole ones.
void EcrituresLues::keepModeles(TBaseF& files, JournalImportation& journal)
{
    std::set<QString> gardes;
    for (const PieceEcriture& connue : lisModeles(files)) {
        if (const QString code = connue.piece.JL_Journal.text().trimmed(); refuses_.contains(code))
            gardes.insert(code);
    }
    std::erase_if(pieces_, [&](const Piece& piece) {
        const QString code = piece.piece.JL_Journal.text().trimmed();
        if (!gardes.contains(code))
            return false;
        journal.cle = {code};
        for (const auto& rangs : piece.rangs)
            refuseLesLignes(rangs, JournalConserve, journal);
        return true;
    });
}

void EcrituresLues::removeRepetees(JournalImportation& journal)
{
    std::vector<std::pair<QString, LigneEcriture>> vues;
    for (Piece& piece : pieces_) {
        const QString code = piece.piece.JL_Journal.text().trimmed();
        journal.cle = {code};
        for (std::size_t i = 0; i < piece.lignes.size();) {
            const LigneEcriture& ligne = piece.lignes[i];
            if (std::ranges::none_of(vues, [&](const auto& vue) {
                    return vue.first == code && memeLigne(vue.second, ligne);
                })) {
                vues.emplace_back(code, ligne);
                ++i;
                continue;
            }
            refuseLesLignes(piece.rangs[i], EcritureRepetee, journal);
            piece.lignes.erase(piece.lignes.begin() + i);
            piece.rangs.erase(piece.rangs.begin() + i);
        }
    }
    std::erase_if(pieces_, [](const Piece& piece) { return piece.lignes.empty(); });
}

bool EcrituresLues::write(TBaseF& files, JournalImportation& journal, bool remplace)
{
    if (remplace)
        keepModeles(files, journal);
    removeRepetees(journal);
    if (pieces_.empty())
        return true;
    if (remplace && !removeModeles(files))
        return false;
    const std::vector<PieceEcriture> connues = lisModeles(files);
    return std::ranges::all_of(pieces_, [&](Piece& piece) {
        journal.ligne = *piece.rangs.back().rbegin();
        journal.cle = {piece.piece.JL_Journal.text().trimmed()};
        if (std::ranges::none_of(connues, [&](const PieceEcriture& connue) {
                return ontUneLigneCommune(connue, piece);
            })) {
            noteLesParts(piece, journal);
            return writeModele(files, piece);
        }
        for (const auto& rangs : piece.rangs)
            refuseLesLignes(rangs, EcritureExistante, journal);
        return true;
    });
}

} // namespace ravo

#include "features/import/rules/entry_import.h"

#include "core/database/file_set.h"
#include "core/datamodel/records/F_CPA.h"
#include "features/import/rules/import_journal.h"
#include "features/import/rules/record_kinds.h"

namespace ravo {

using namespace ErreurImportation;

LigneEcriture* EcrituresLues::derniere()
{
    return pieces_.empty() ? nullptr : &pieces_.back().lignes.back();
}

int EcrituresLues::ligne(FicheLue& ligne)
{
    const F_ECR& lue = ligne.lue<F_ECR>();
    TBaseF& files = ligne.owner.files();
    const QString journal = lue.JL_Journal.text().trimmed();
    const auto journaux = files.add<F_JNL>();
    PrepareCleJournal(journaux, lue.JL_Journal);
    if (!found(SCHERCHER(journaux, 1)))
        return JournalInconnu;

    if (ligne.options.remplaceVentilations && !journaux_.contains(journal)) {
        std::vector<F_ENT> anciennes;
        const auto pieces = files.add<F_ENT>();
        for (const F_ENT& piece : records(pieces, 1)) {
            if (piece.PC_TypeEcriture == typeModele && piece.JL_Journal == lue.JL_Journal)
                anciennes.push_back(piece);
        }
        for (const F_ENT& piece : anciennes) {
            *pieces = piece;
            if (!ECR_SupprimePiece(pieces, files.add<F_ECR>(), files.add<F_MOD>(),
                                   files.add<F_ANA>(), files.add<F_SEL>()))
                return EcritureRefusee;
        }
        journaux_.insert(journal);
    }
    const bool same = !pieces_.empty() && pieces_.back().piece.JL_Journal == lue.JL_Journal &&
                      pieces_.back().piece.PC_NoPiece == lue.ZR_EG_NoPiece;
    if (!same) {
        PieceEcriture piece;
        piece.piece.JL_Journal = lue.JL_Journal;
        piece.piece.PC_NoPiece = lue.ZR_EG_NoPiece; // until it is written
        piece.piece.PC_Libelle = lue.EG_Libelle;
        piece.piece.PC_Reference = lue.EG_Reference;
        pieces_.push_back(piece);
    }
    LigneEcriture neuve = nouvelleLigneEcriture();
    neuve.ecriture.EG_CompteGeneral = lue.EG_CompteGeneral;
    neuve.ecriture.CX_Compte = lue.CX_Compte;
    neuve.ecriture.EG_Sens = lue.EG_Sens;
    neuve.ecriture.EG_Libelle = lue.EG_Libelle;
    neuve.ecriture.EG_Reference = lue.EG_Reference;
    pieces_.back().lignes.push_back(neuve);
    return 0;
}

int EcrituresLues::montant(FicheLue& ligne)
{
    const F_MOD& lu = ligne.lue<F_MOD>();
    LigneEcriture* line = derniere();
    if (!line)
        return EcritureAbsente;
    if (intituleDeLElement(lu).isEmpty())
        return estConstante(lu) ? Constante : RubriqueInconnue;
    line->montants.push_back(lu);
    return 0;
}

int EcrituresLues::section(FicheLue& ligne)
{
    const F_ANA& lue = ligne.lue<F_ANA>();
    LigneEcriture* line = derniere();
    if (!line)
        return EcritureAbsente;
    const auto sections = ligne.owner.files().add<F_CPA>();
    PrepareCleCompteAnalytique(sections, 0, lue.CA_Compte);
    if (!found(SCHERCHER(sections, 1)))
        return SectionInconnue;
    if (std::ranges::count(line->analytiques, lue.CA_Compte, &F_ANA::CA_Compte) > 0)
        return SectionEnDouble;
    line->analytiques.push_back(lue);
    return 0;
}

bool EcrituresLues::ecrit(TBaseF& files)
{
    return std::ranges::all_of(pieces_,
                               [&](PieceEcriture& piece) { return ecritModele(files, piece); });
}

} // namespace ravo

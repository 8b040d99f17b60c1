#include "core/datamodel/links/marked_records.h"

#include "core/database/company/bases.h"
#include "core/datamodel/helpers/record_marks.h"
#include "core/datamodel/links/references.h"

namespace ravo {
namespace {

enum Bit { Ajoutee = 0, Retiree = 1 };

} // namespace

bool reglePiecesJointes(int type, int numero, bool confirme)
{
    const auto pieces = openFile<F_PIECESJOINTES>();
    const auto belongs = [&](const F_PIECESJOINTES& piece) {
        return piece.PJ_Type == type && piece.PJ_Numero == numero;
    };
    PrepareClePieceJointe(pieces, type, numero);
    return changeTogether(pieces, 1, belongs, [&](F_PIECESJOINTES& piece) {
        Byte& marques = piece.ZR_PJ_InfosGenerales;
        return isMarked(marques, confirme ? Retiree : Ajoutee)
                   ? written(SDETRUIRE(pieces))
                   : unmark(pieces, marques, confirme ? Ajoutee : Retiree);
    });
}

bool ChercheParticipantLie(const File<F_PARTICIPANT>& participants,
                           const F_COMPETENCESDEMANDEES& demande)
{
    PrepareCleParticipantCompetence(participants, demande.CD_CompteurCompDemandee);
    return participants && found(SCHERCHER(participants, 3));
}

bool ChercheSouhaitLie(const File<F_SOUHAIT>& souhaits, const F_COMPETENCESDEMANDEES& demande)
{
    PrepareCleSouhaitCompetence(souhaits, demande.CD_CompteurCompDemandee);
    return souhaits && found(SCHERCHER(souhaits, 2));
}

bool regleCompetencesDemandees(int entretien, bool confirme)
{
    const auto demandes = openFile<F_COMPETENCESDEMANDEES>();
    const auto souhaits = openFile<F_SOUHAIT>();
    const auto belongs = [&](const F_COMPETENCESDEMANDEES& demande) {
        return demande.ECC_CompteurEntretien == entretien;
    };
    PrepareCleCompetenceDemandee(demandes, entretien, {});
    return changeTogether(demandes, 1, belongs, [&](F_COMPETENCESDEMANDEES& demande) {
        Byte& marques = demande.ZR_CD_FlagInfosGenerales;
        if (isMarked(marques, confirme ? Retiree : Ajoutee))
            return deleteAvecDependances(demandes);
        if (demande.CD_BesoinFormation && ChercheSouhaitLie(souhaits, demande) &&
            !unmark(souhaits, souhaits->ZR_SO_FlagInfosGenerales, Ajoutee))
            return false;
        return unmark(demandes, marques, confirme ? Ajoutee : Retiree);
    });
}

} // namespace ravo

// Deletes or unmarks the documents, skill descriptions and requested skills of one owner.
#include "core/datamodel/links/marked_records.h"

#include "core/database/company/bases.h"
#include "core/datamodel/helpers/record_marks.h"
#include "core/datamodel/links/references.h"

namespace ravo {
namespace {

template <typename Change>
bool changeDocuments(const File<F_PIECESJOINTES>& pieces, int type, int numero, Change change)
{
    const auto belongs = [&](const F_PIECESJOINTES& piece) {
        return piece.PJ_Type == type && piece.PJ_Numero == numero;
    };
    PrepareClePieceJointe(pieces, type, numero);
    return changeTogether(pieces, 1, belongs, change);
}

template <typename Change>
bool changeDescriptions(const File<F_DESCOMP>& descriptions, int typeFiche, int typeEntite,
                        const ShortString<10>& entite, Change change)
{
    const auto belongs = [&](const F_DESCOMP& ligne) {
        return ligne.CCC_TypeFiche == typeFiche && ligne.CCC_TypeEntite == typeEntite &&
               ligne.CCC_CodeEntite == entite;
    };
    PrepareCleDescriptionCompetence(descriptions, typeFiche, typeEntite, entite, {});
    return changeTogether(descriptions, 1, belongs, change);
}

template <typename Change>
bool changeRequests(const File<F_COMPETENCESDEMANDEES>& demandes, int entretien, Change change)
{
    const auto belongs = [&](const F_COMPETENCESDEMANDEES& demande) {
        return demande.ECC_CompteurEntretien == entretien;
    };
    PrepareCleCompetenceDemandee(demandes, entretien, {});
    return changeTogether(demandes, 1, belongs, change);
}

} // namespace

bool SupprimePiecesJointesMarquees(const File<F_PIECESJOINTES>& pieces, int type, int numero,
                                   int bit)
{
    return changeDocuments(pieces, type, numero, [&](F_PIECESJOINTES& piece) {
        return deleteIfMarked(pieces, piece.ZR_PJ_InfosGenerales, bit);
    });
}

bool DemarquePiecesJointes(const File<F_PIECESJOINTES>& pieces, int type, int numero, int bit)
{
    return changeDocuments(pieces, type, numero, [&](F_PIECESJOINTES& piece) {
        return unmark(pieces, piece.ZR_PJ_InfosGenerales, bit);
    });
}

bool reglePiecesJointes(int type, int numero, bool confirme)
{
    enum { Ajoutee, Retiree };
    const auto pieces = openFile<F_PIECESJOINTES>();
    Transaction transaction;
    return SupprimePiecesJointesMarquees(pieces, type, numero, confirme ? Retiree : Ajoutee) &&
           DemarquePiecesJointes(pieces, type, numero, confirme ? Ajoutee : Retiree) &&
           transaction.commit();
}

bool SupprimeDescriptionsMarquees(const File<F_DESCOMP>& descriptions, int typeFiche,
                                  int typeEntite, ShortString<10> entite, int bit)
{
    return changeDescriptions(descriptions, typeFiche, typeEntite, entite, [&](F_DESCOMP& ligne) {
        return deleteIfMarked(descriptions, ligne.ZR_CCC_InfosGenerales, bit);
    });
}

bool DemarqueDescriptions(const File<F_DESCOMP>& descriptions, int typeFiche, int typeEntite,
                          ShortString<10> entite, int bit)
{
    return changeDescriptions(descriptions, typeFiche, typeEntite, entite, [&](F_DESCOMP& ligne) {
        return unmark(descriptions, ligne.ZR_CCC_InfosGenerales, bit);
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

bool SupprimeCompetencesDemandeesMarquees(int entretien, int bit)
{
    const auto demandes = openFile<F_COMPETENCESDEMANDEES>();
    return changeRequests(demandes, entretien, [&](F_COMPETENCESDEMANDEES& demande) {
        return !isMarked(demande.ZR_CD_FlagInfosGenerales, bit) ||
               supprimeAvecDependances(demandes);
    });
}

bool DemarqueCompetencesDemandees(int entretien, int bit)
{
    const auto demandes = openFile<F_COMPETENCESDEMANDEES>();
    const auto souhaits = openFile<F_SOUHAIT>();
    return changeRequests(demandes, entretien, [&](F_COMPETENCESDEMANDEES& demande) {
        if (demande.CD_BesoinFormation && ChercheSouhaitLie(souhaits, demande) &&
            !unmark(souhaits, souhaits->ZR_SO_FlagInfosGenerales, 0))
            return false;
        return unmark(demandes, demande.ZR_CD_FlagInfosGenerales, bit);
    });
}

} // namespace ravo

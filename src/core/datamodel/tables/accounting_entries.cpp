#include "core/datamodel/tables/accounting_entries.h"

#include "core/database/company/bases.h"
#include "core/database/sql/sql_verbs.h"
#include "core/database/transaction.h"
#include "core/datamodel/helpers/record_groups.h"
#include "core/runtime/interaction.h"

#include <limits>

namespace ravo {
namespace {

constexpr int byLine = 1;
constexpr int requestRenumbering = 79;
constexpr int highestRank = std::numeric_limits<std::uint16_t>::max();

// A record that has moved is no longer where the walk was, so each one is searched anew.
template <DictionaryRecord R, typename Belongs, typename Move>
bool renumber(const File<R>& file, const R& key, int rang, Belongs belongs, Move move)
{
    for (;;) {
        *file = key;
        const Status status = SCHERCHER(file, byLine);
        if (!hasRecord(status) || !belongs(*file))
            return status != Status::Failed;
        move(*file);
        if (!written(rang == 0 ? SDETRUIRE(file) : SMODIFIER(file)))
            return false;
    }
}

// On a server the request moves the selection; any that it leaves are moved as on the engine.
bool renumberSelection(const File<F_SEL>& selections, const F_ECR& ecriture, int rang)
{
    F_SEL key;
    key.SE_NoLien = ecriture.ZR_EG_NoLien;
    key.SE_NoLigne = ecriture.ZR_EG_NoLigne;
    *selections = key;
    if (GSOC_ModeSQL() && found(SCHERCHER(selections, byLine))) {
        const SqlFragment from = indexValue(byLine, *selections);
        selections->SE_NoLigne = rang;
        const SqlRequest request = GSOC_ChargeRequeteStockee(
            nullptr, requestRenumbering,
            {rang, key.SE_NoLien, key.SE_NoLigne, from, indexValue(byLine, *selections)});
        if (!request.isEmpty())
            SPROCEDURESTOCKEE(selections, request);
    }
    const auto belongs = [&](const F_SEL& selection) {
        return selection.SE_TypeSelect == key.SE_TypeSelect &&
               selection.SE_NoLien == key.SE_NoLien && selection.SE_NoLigne == key.SE_NoLigne;
    };
    return renumber(selections, key, rang, belongs,
                    [&](F_SEL& selection) { selection.SE_NoLigne = rang; });
}

} // namespace

int rangEcritureProvisoire()
{
    return GSOC_ModeSQL() ? std::numeric_limits<std::int16_t>::max() : highestRank;
}

bool UTILGA_ExisteEcriture(const File<F_ECR>& ecritures, int type, int lien, int rang)
{
    UTILGA_PrepareCleEnteteEcriture(*ecritures, type, lien, rang);
    return found(SCHERCHER(ecritures, byLine));
}

bool UTILGA_DerniereEcritureJournal(const File<F_ECR>& ecritures, int type, int lien)
{
    const auto isOurs = [&](Status status) {
        return hasRecord(status) && ecritures->EG_TypeEcriture == type &&
               ecritures->ZR_EG_NoLien == lien;
    };
    *ecritures = {};
    ecritures->EG_TypeEcriture = Byte(type);
    ecritures->ZR_EG_NoLien = lien;
    ecritures->ZR_EG_NoLigne = highestRank;
    const Status status = SCHERCHER(ecritures, byLine);
    return status != Status::Failed && (isOurs(status) || isOurs(SRECULER(ecritures, byLine)));
}

bool UTILGA_RenumeroteLignes(const File<F_MOD>& montants, const F_ECR& ecriture, int rang)
{
    F_MOD key;
    key.MO_NoLien = ecriture.ZR_EG_NoLien;
    key.MO_NoLigne = ecriture.ZR_EG_NoLigne;
    const auto belongs = [&](const F_MOD& montant) {
        return montant.MO_TypeModelisation == key.MO_TypeModelisation &&
               montant.MO_NoLien == key.MO_NoLien && montant.MO_NoLigne == key.MO_NoLigne;
    };
    return (rang != 0 && rang == key.MO_NoLigne) ||
           renumber(montants, key, rang, belongs,
                    [&](F_MOD& montant) { montant.MO_NoLigne = rang; });
}

bool UTILGA_RenumeroteAnalytique(const File<F_ANA>& analytiques, const F_ECR& ecriture, int rang)
{
    F_ANA key;
    key.EA_TypeEcriture = ecriture.EG_TypeEcriture;
    key.ZR_EA_NoLien = ecriture.ZR_EG_NoLien;
    key.ZR_EA_NoLigne = ecriture.ZR_EG_NoLigne;
    const auto belongs = [&](const F_ANA& part) {
        return part.EA_TypeEcriture == key.EA_TypeEcriture &&
               part.ZR_EA_NoLien == key.ZR_EA_NoLien && part.ZR_EA_NoLigne == key.ZR_EA_NoLigne;
    };
    const auto move = [&](F_ANA& part) {
        part.ZR_EA_NoLigne = rang;
        part.EA_DateComptable = ecriture.EG_DateComptable;
        part.EA_CompteGeneral = ecriture.EG_CompteGeneral;
        part.EA_Sens = ecriture.EG_Sens;
        part.EA_Reference = ecriture.EG_Reference;
        part.EA_Libelle = ecriture.EG_Libelle;
    };
    if (rang != 0 && rang == key.ZR_EA_NoLigne) {
        *analytiques = key;
        return changeGroup(analytiques, byLine, belongs, [&](F_ANA& part) {
            move(part);
            return written(SMODIFIER(analytiques));
        });
    }
    return renumber(analytiques, key, rang, belongs, move);
}

bool UTILGA_DeplaceEcriture(const File<F_ECR>& ecritures, const File<F_MOD>& montants,
                            const File<F_ANA>& analytiques, const File<F_SEL>& selections, int rang)
{
    const int type = ecritures->EG_TypeEcriture;
    const int lien = ecritures->ZR_EG_NoLien;
    const int provisoire = rangEcritureProvisoire();
    const Sablier sablier;
    Transaction transaction(ecritures);
    if (!UTILGA_DerniereEcritureJournal(ecritures, type, lien) ||
        ecritures->ZR_EG_NoLigne != provisoire)
        return transaction.commit();

    const F_ECR nouvelle = *ecritures;
    std::vector<F_ECR> suivantes; // the last one first, so that each finds its new rank free
    while (hasRecord(SRECULER(ecritures, byLine)) && ecritures->EG_TypeEcriture == type &&
           ecritures->ZR_EG_NoLien == lien && ecritures->ZR_EG_NoLigne >= rang)
        suivantes.push_back(*ecritures);

    const auto move = [&](const F_ECR& ecriture, int to) {
        if (to < 1 || to >= provisoire || !found(readRecord(ecritures, ecriture.NoEnreg)))
            return false;
        ecritures->ZR_EG_NoLigne = to;
        ecritures->ZR_EG_NoLigneCentral = to;
        return written(SMODIFIER(ecritures)) && renumberSelection(selections, ecriture, to) &&
               UTILGA_RenumeroteLignes(montants, ecriture, to) &&
               UTILGA_RenumeroteAnalytique(analytiques, ecriture, to);
    };
    const auto pushBack = [&](const F_ECR& ecriture) {
        return move(ecriture, ecriture.ZR_EG_NoLigne + 1);
    };
    return std::ranges::all_of(suivantes, pushBack) && move(nouvelle, rang) && transaction.commit();
}

bool UTILGA_SupprimeEcriture(const File<F_ECR>& ecritures, const File<F_MOD>& montants,
                             const File<F_ANA>& analytiques, const File<F_SEL>& selections,
                             bool avecLigne)
{
    const F_ECR ecriture = *ecritures;
    *selections = {};
    selections->SE_NoLien = ecriture.ZR_EG_NoLien;
    selections->SE_NoLigne = ecriture.ZR_EG_NoLigne;
    return UTILGA_RenumeroteLignes(montants, ecriture, 0) &&
           UTILGA_RenumeroteAnalytique(analytiques, ecriture, 0) &&
           deleteGroup(selections, byLine,
                       [&](const F_SEL& selection) {
                           return selection.SE_TypeSelect == 0 &&
                                  selection.SE_NoLien == ecriture.ZR_EG_NoLien &&
                                  selection.SE_NoLigne == ecriture.ZR_EG_NoLigne;
                       }) &&
           (!avecLigne || written(SDETRUIRE(ecritures)));
}

bool ECR_SupprimeLignes(const F_ENT& piece, const File<F_ECR>& ecritures,
                        const File<F_MOD>& montants, const File<F_ANA>& analytiques,
                        const File<F_SEL>& selections)
{
    UTILGA_PrepareCleEnteteEcriture(*ecritures, piece.PC_TypeEcriture, piece.PC_NoLien, 0);
    return changeGroup(
        ecritures, byLine,
        [&](const F_ECR& ecriture) {
            return ecriture.EG_TypeEcriture == piece.PC_TypeEcriture &&
                   ecriture.ZR_EG_NoLien == piece.PC_NoLien;
        },
        [&](const F_ECR&) {
            return UTILGA_SupprimeEcriture(ecritures, montants, analytiques, selections);
        });
}

bool ECR_SupprimePiece(const File<F_ENT>& pieces, const File<F_ECR>& ecritures,
                       const File<F_MOD>& montants, const File<F_ANA>& analytiques,
                       const File<F_SEL>& selections)
{
    return ECR_SupprimeLignes(*pieces, ecritures, montants, analytiques, selections) &&
           written(SDETRUIRE(pieces));
}

namespace {

// The transaction keeps two workstations from drawing the same number.
bool changeFolio(const File<F_JNL>& journaux, const QString& code, int (*change)(int))
{
    Transaction transaction(journaux);
    PrepareCleJournal(*journaux, code);
    if (!found(SCHERCHER(journaux, 1)))
        return false;
    journaux->ZR_JL_DerNoFolio = change(journaux->ZR_JL_DerNoFolio);
    return written(SMODIFIER(journaux)) && transaction.commit();
}

} // namespace

std::optional<int> ECR_DonneNumeroFolioSuivant(const File<F_JNL>& journaux, const QString& code)
{
    if (!changeFolio(journaux, code, [](int last) { return last >= highestRank ? 1 : last + 1; }))
        return std::nullopt;
    return int(journaux->ZR_JL_DerNoFolio);
}

bool ECR_RazNumeroFolio(const File<F_JNL>& journaux, const QString& code)
{
    return changeFolio(journaux, code, [](int) { return 0; });
}

} // namespace ravo

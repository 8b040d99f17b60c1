// The pages of an employee's record. Each has a right, which its values also ask for wherever else
// they are shown or changed: in the employee list, by an import.
#pragma once

#include "core/database/dictionary.h"

#include <optional>

namespace ravo {

// The pages of the explorer bar. Those below PremierHistorique are the record itself.
namespace PageSalarie {
enum : int {
    EtatCivil,
    Coordonnees,
    EntreeSortie,
    Contrat,
    Poste,
    Salaire,
    Banque,
    BTP,
    Conges,
    Prevoyance,
    DADSU,
    Sante,
    Hierarchie,
    Formation,
    ZonesLibres,
    Epargne,
    Rubriques,
    Questionnaire,
    Competences,
    Temps,
    PremierHistorique = 30, // plus the kind of history
    DernierHistorique = 49,
    Calendrier = 50,
    Commentaires = 54,
    Duplicatas = 60,
    Documents = 61,
    ChangementsSituation = 62,
};
} // namespace PageSalarie

// Page n of the record is this screen plus n.
constexpr int PremierEcranDePage = 4700;

// Of a page of the record itself. The first one, which says who he is, is guarded by no more than
// the right to his record.
constexpr int droitDePage(int page)
{
    return 44700 + page;
}

constexpr bool isDroitDePage(int fonction)
{
    return fonction >= droitDePage(PageSalarie::EtatCivil) &&
           fonction <= droitDePage(PageSalarie::Temps);
}

// A modal screen on a part of the personnel record, and the command of its button.
struct DetailDeFiche {
    int commande;
    int ecran;
    std::optional<int> page = {}; // when it shows what that page does, and so needs its right
    bool annulable = true;
};
inline constexpr DetailDeFiche detailsDeLaFiche[] = {
    {190, 1516},                          // workplace
    {206, 330},                           // second address
    {207, 331},                           // social security centre
    {209, 244},                           // pension fund
    {225, 1248},                          // construction industry
    {227, 839},                           // roundings
    {228, 483},                           // headcount
    {239, 701},                           // IRCANTEC
    {249, 1303},                          // schemes by risk
    {195, 1197, PageSalarie::Prevoyance}, // fund attachments
    {196, 1193, PageSalarie::Conges},
    {197, 1194, PageSalarie::Sante},
    {198, 1195, PageSalarie::ZonesLibres},
    {199, 1196, PageSalarie::Epargne},
    {208, 332, PageSalarie::Conges}, // leave and seniority
    {221, 893, PageSalarie::Temps, false},
    {224, 1094, PageSalarie::Temps}, // counters
    {226, 623, PageSalarie::Prevoyance, false},
    {246, 1136, PageSalarie::Formation}, // national service
    {247, 1155, PageSalarie::Formation}, // right to training
    {250, 1198, PageSalarie::BTP},
    {252, 974, PageSalarie::Hierarchie},
};

// Whether the user may open a page that shows the field which begins there in that record, as the
// screens of the pages and those behind their buttons say. A field that none of them shows is free.
bool champDeFicheAutorise(const TableDescription& table, std::size_t offset);

} // namespace ravo

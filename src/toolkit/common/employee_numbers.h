// The kinds of employee list, the rights on employees and the commands of the pages of their
// record: what a feature names to take part in them (employee_actions.h, record_extensions.h).
#pragma once

#include "core/payroll/employees/record_pages.h"

namespace ravo {

// What the list is for. It gives the screen, the rights, and what Enter does.
enum class GenreListe {
    Fiches = 0,
    Acomptes = 2,
    Bulletins = 3,
    HistoriqueBulletins = 4, // on screen 378: the history of the cumuls
    Registre = 5,
    Participation = 6,
    ValeursRubriques = 7,
    Indicateurs = 8,
    HistoriqueIndicateurs = 9,
    Temps = 10,
    Prets = 11,
    Formation = 12,
    DemandesFormation = 13,
    Participants = 14,
    Calendriers = 17,
    Compteurs = 18,
    GrilleHeures = 19,
    Planning = 20,
    Entretiens = 21,
    Carriere = 22,
    DeclarationEmbauche = 27,
    ChoixMultiple = 28,
};

namespace DroitSalarie {
constexpr int Liste = 11700;
constexpr int Creer = 11701; // also the main command that hires
constexpr int Modifier = 11702;
constexpr int Consulter = 11707;
constexpr int Historiques = 11750;
constexpr int Confidentialite = 11799;
} // namespace DroitSalarie

namespace DroitBulletin {
constexpr int Modifier = 13102;
constexpr int Consulter = 13107;
} // namespace DroitBulletin

// The command of a page, in the explorer bar and in the employee list.
constexpr int commandeDePage(int page)
{
    return 300 + page;
}

constexpr int pageDeCommande(int commande)
{
    return commande >= 300 && commande <= 399 ? commande - 300 : commande - 1000;
}

} // namespace ravo

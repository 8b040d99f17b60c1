// The employee list: the one way to reach employees, whatever the work to be done on them, and the
// employee chooser of every other screen.
#pragma once

#include <QString>

#include <functional>

namespace ravo {

class EnsembleMarques;
struct F_SAL;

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
    GrilleHeures = 19,
    Planning = 20,
    Entretiens = 21,
    Carriere = 22,
    DeclarationEmbauche = 27,
    ChoixMultiple = 28,
};

constexpr int EcranChoixSalarie = 188;
constexpr int EcranChoixSalaries = 1376;
constexpr int EcranListeHistoriqueCumuls = 378;

// In the workspace. Screen 0 is the usual one of that kind.
void SAL_L_OuvreListe(GenreListe genre, int ecran = 0);

struct ChoixSalarie {
    int ecran = EcranChoixSalarie;
    GenreListe genre = GenreListe::Fiches;
    QString borneInferieure = {}; // the matricules before it are not offered
    // For a choice of several, with GenreListe::ChoixMultiple: receives their F_SAL records.
    EnsembleMarques* marques = nullptr;
    std::function<bool(const F_SAL&)> accepte = {}; // a further test of the rows
};

// Modal. The list opens on `matricule`, which changes only when the user confirms a row.
// A field that holds a matricule uses controleCode(call, NatureCode::Salarie).
bool SAL_L_ChoisitSalarie(QString& matricule, const ChoixSalarie& choix = {});

void registerEmployeeList();

} // namespace ravo

// What the users of one company cannot do at the same time. A command says in `travaux` what it
// does; exclusions.cpp says which work waits for which, and what the processings do that are no
// commands.
#pragma once

namespace ravo {

enum class Travail {
    Seul,    // beside nobody's command
    UneFois, // beside anything but the same command

    Bulletins,             // works on the payslips of many employees
    FicheDuPlan,           // writes an item or a constant
    LectureDuPlan,         // goes through the items, the constants and the funds
    SuppressionDansLePlan, // deletes some of them

    Acomptes,
    SaisieDesAcomptes,
    Ventilation, // accounts and breakdown codes
    Indicateurs,
    PanneauDAS,
    CumulsDAS,
    Questionnaires,
    ReponsesAuQuestionnaire,

    Temps,       // works on the events of many employees
    SaisieTemps, // types them in a grid
    GrilleOuverte,
    CalendrierSociete,
    Planning,
    GenerationDuPlanning,
};

// Whether the new command or processing waits for the end of another user's.
bool doitAttendre(int nouveau, int existant, bool modeSQL);

// Whether a command or a processing needs a company in which nobody else has a session. It is known
// here, and not by the command, since loadable modules register none.
bool takeSociete(int numero, bool modeSQL);

} // namespace ravo

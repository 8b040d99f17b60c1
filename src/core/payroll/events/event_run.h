// A run on the events of one employee over a period: valuing them, recording them, checking them or
// taking them back.
//
//     ContexteEvaluation contexte(owner, &lot);            // on the owner's current employee
//     EVT_InitContexteEvaluation(contexte, periode.fin, periode);
//     EVT_TraiteEvenementsSalarie(contexte, {.mode = ModeEvenements::Calcul, .periode = periode});
//
// The caller holds the transaction, and commits it unless `contexte.ecritureRefusee`.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

#include <QStringList>

#include <map>

namespace ravo {

struct ContexteEvaluation;
struct F_GHR;
struct F_GHRSAL;
struct F_PARFOR_GHR_PRC;
struct ParametresControle;

enum class ModeEvenements {
    Cloture = 0,
    Calcul = 1,
    HeuresSupplementaires = 2, // this and the next two value even the events whose value is fixed
    ReposCompensateur = 3,
    HeuresEtRepos = 4,
    ControleEvenements = 5,
    Generation = 6,
    ControleFeuilleDeTemps = 7,
    Desenregistrement = 10,
};

// A special run takes only the events that carry its mark, which is this member of their flags, and
// that are not valued yet.
enum class SelectionEvenements { Normale = 0, Marque255 = 11, Marque253 = 12, Marque252 = 13 };

struct DemandeEvenements {
    ModeEvenements mode = ModeEvenements::Calcul;
    Periode periode = {};
    // Takes the events that reach the payslip directly; otherwise those whose nature does not.
    bool impactDirect = false;
    bool sansLesValorises = false;
    SelectionEvenements selection = SelectionEvenements::Normale;
    // Only this stored event is treated.
    const F_GHRSAL* evenementSeul = nullptr;

    // Closing and de-registration.
    bool cloreNonValorises = false;
    bool noteDerniereDate = false;
    const F_PARFOR_GHR_PRC* repos = nullptr;

    // The two controls.
    const ParametresControle* controles = nullptr;
    bool toutesNatures = false; // in any other mode: whatever their impact
    QStringList naturesExclues = {};
    bool trace = false;
};

struct BilanEvenements {
    // Some event went into the open history.
    bool traite = false;
    // What the events gave each cumul, and the operand that they were valued with.
    std::map<int, double> cumuls;
    std::map<int, Operand> operandes;

    DayNumber derniereDate = 0;
    double joursDeRepos = 0;
    double heuresDeRepos = 0;
    double valeurJournee = 0;
};

void EVT_InitContexteEvaluation(ContexteEvaluation& contexte, DayNumber date, Periode periode);

BilanEvenements EVT_TraiteEvenementsSalarie(ContexteEvaluation& contexte,
                                            const DemandeEvenements& demande);

// One stored event, as the mode says. Without `valoriser` it keeps its value, and only adds to the
// history records that exist.
void EVT_TraiteUnEvenement(ContexteEvaluation& contexte, ModeEvenements mode, const F_GHR& nature,
                           F_GHRSAL& evenement, BilanEvenements& bilan, bool valoriser = true);

} // namespace ravo

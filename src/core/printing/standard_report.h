// The running report: a long processing hands it one line at a time, and it is printed at the end.
#pragma once

#include "core/printing/print_job.h"

namespace ravo {

enum class GenreRapport { Debut = 0, Champ = 1, Fiche = 2, Fin = 3 };

struct LigneRapport {
    GenreRapport genre = GenreRapport::Fiche;
    int colonne = 0;
    QString message{};
    QString identification{};
    int numero = 0;
};

// Answers false when the report cannot go on. `travail` holds it from one line to the next.
using ProcedureRapport = std::function<bool(TravailEdition& travail, const LigneRapport& ligne)>;

bool RAPPORT_Ecrit(TravailEdition& travail, const LigneRapport& ligne);
// Until one is installed, lines are ignored.
void RAPPORT_FixeProcedure(ProcedureRapport procedure);
// Prints through the mask RAPPSTD.
bool RAPPORT_Standard(TravailEdition& travail, const LigneRapport& ligne);

} // namespace ravo

#include "core/printing/standard_report.h"

namespace ravo {

namespace {

constexpr int ReportFile = 99;

ProcedureRapport installed;

// The job keeps the callbacks of its first line, so they read the current one from here.
LigneRapport current;
Blocs currentBlocks;

int nextLine(DemandeFiche mode)
{
    if (mode != DemandeFiche::Suivante)
        return ReponseFiche::Prete;
    return current.genre == GenreRapport::Fin ? ReponseFiche::Fin
                                              : ReponseFiche::Prete + ReponseFiche::Suspend;
}

// A line of any other kind prints as the one before it did.
void chooseBlocks(GenreRapport genre)
{
    if (genre == GenreRapport::Champ || genre == GenreRapport::Fiche)
        currentBlocks = {int(genre)};
    else if (genre == GenreRapport::Debut || genre == GenreRapport::Fin)
        currentBlocks = {};
}

ValueRef bindField(const DescripteurChamp& champ)
{
    const std::array<ValueRef, 4> values{current.numero, current.identification, current.message,
                                         current.colonne};
    const bool known = champ.CodeFile == ReportFile && champ.CodeChamp >= 1 && champ.CodeChamp <= 4;
    return known ? values[champ.CodeChamp - 1] : ValueRef();
}

} // namespace

bool RAPPORT_Ecrit(TravailEdition& travail, const LigneRapport& ligne)
{
    return !installed || installed(travail, ligne);
}

void RAPPORT_FixeProcedure(ProcedureRapport procedure)
{
    installed = std::move(procedure);
}

bool RAPPORT_Standard(TravailEdition& travail, const LigneRapport& ligne)
{
    current = ligne;
    chooseBlocks(ligne.genre);
    return IMPRESS_LanceEdition(travail, "RAPPSTD", bindField,
                                {.levels = {{0, {nextLine, [] { return currentBlocks; }}}}}) ==
           ResultatEdition::Faite;
}

} // namespace ravo

// The screens of the declarations to the funds.
#pragma once

#include "core/datamodel/records/F_DUCS1.h"
#include "core/datamodel/records/F_DUCS2.h"

namespace ravo {

struct OptionsFiche;

namespace EcranDUCS {
enum : int {
    Liste = 717,
    Declaration = 718,
    Creation = 720,
    Ligne = 721,
    Calcul = 725,
    Generation = 726,
    FiltreAPE = 727,
    FiltreGroupe = 728,
    Effectifs = 1261,
    Purge = 1283,
    ChangementsDeTaux = 1354,
    Assistant = 2500, // and the pages that its script names
};
} // namespace EcranDUCS

void DUCS_L_GereDeclarations();
// From the list.
void DUCS_G2_SaisitDeclaration(const OptionsFiche& options);
// Modal. True when the user confirmed; nothing is written.
bool DUCS_G_SaisitLigne(const F_DUCS1& entete, F_DUCS2& ligne);

void DUCS_E_OuvreCalcul();
void DUCS_P_PurgeDeclarations();
void ASSISTDUCS_Lance();

void declareDucsListSamples();
void declareDucsRecordSamples();
void declareDucsRunSamples();
void declareDucsQuestionSamples();

} // namespace ravo

// Finding the record that a code names. Each lookup answers whether that very record is now in the
// buffer. Where there is a `force`, an empty code is not searched without it.
#pragma once

#include "core/database/record_file.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_FORMATION.h"
#include "core/datamodel/records/F_ORGFOR.h"
#include "core/datamodel/records/F_PLAN.h"
#include "core/datamodel/records/F_STAGE.h"

namespace ravo {

class FileOwner;

bool ChercheEtablissement(const File<F_ETA>& etablissements, ShortString<5> code,
                          bool reloadOnMiss = false);
bool ChercheOrganismeFormation(const File<F_ORGFOR>& organismes, ShortString<10> code,
                               bool force = false);
bool ChercheStage(const File<F_STAGE>& stages, ShortString<10> code, bool force = false);
bool FormationExiste(const File<F_FORMATION>& formations, ShortString<10> code, bool force = false);
bool CherchePlan(const File<F_PLAN>& plans, int code, bool cherche = true);

// Whether the owner's file can take one more record.
bool PlaceLibreQuestions(const FileOwner& owner);
bool FichierFormationPlaceLibre(const FileOwner& owner);
bool FichierBilletNonVide(const FileOwner& owner);
bool FichierOrganismesFormationNonVide(const FileOwner& owner);

// The number that a code spells; 0 when it is none.
inline int EntierDepuisChaine(const QString& code)
{
    return code.toInt();
}

} // namespace ravo

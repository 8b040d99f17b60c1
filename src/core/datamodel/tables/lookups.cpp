// Finding the record that a code names.
#include "core/datamodel/tables/lookups.h"

#include "core/database/file_set.h"
#include "core/datamodel/records/F_BILLET.h"
#include "core/datamodel/records/F_QUESTION.h"

namespace ravo {
namespace {

bool hasFreePlace(const RecordFile& file)
{
    return file && SFINFO(file).freePlaces > 0;
}

} // namespace

bool ChercheEtablissement(const File<F_ETA>& etablissements, ShortString<5> code, bool reloadOnMiss)
{
    PrepareCleEtablissement(etablissements, code);
    return found(SCHERCHER(etablissements, 1, reloadOnMiss));
}

bool ChercheOrganismeFormation(const File<F_ORGFOR>& organismes, ShortString<10> code, bool force)
{
    if (code.isEmpty() && !force)
        return false;
    PrepareCleOrganismeFormation(organismes, code);
    return found(SCHERCHER(organismes, 1));
}

bool ChercheStage(const File<F_STAGE>& stages, ShortString<10> code, bool force)
{
    if (code.isEmpty() && !force)
        return false;
    PrepareCleStage(stages, code);
    return found(SCHERCHER(stages, 1));
}

bool FormationExiste(const File<F_FORMATION>& formations, ShortString<10> code, bool force)
{
    if (code.isEmpty() && !force)
        return false;
    PrepareCleFormation(formations, code);
    return found(SCHERCHER(formations, 2));
}

bool CherchePlan(const File<F_PLAN>& plans, int code, bool cherche)
{
    if (!cherche)
        return false;
    PrepareClePlan(plans, code);
    return found(SCHERCHER(plans, 1));
}

bool PlaceLibreQuestions(const FileOwner& owner)
{
    return hasFreePlace(OFIC_DonneFichier<F_QUESTION>(owner));
}

bool FichierFormationPlaceLibre(const FileOwner& owner)
{
    return hasFreePlace(OFIC_DonneFichier<F_FORMATION>(owner));
}

bool FichierBilletNonVide(const FileOwner& owner)
{
    return hasFreePlace(OFIC_DonneFichier<F_BILLET>(owner));
}

bool FichierOrganismesFormationNonVide(const FileOwner& owner)
{
    return hasFreePlace(OFIC_DonneFichier<F_ORGFOR>(owner));
}

} // namespace ravo

#include "datamodel/company/company_opening.h"

#include "database/company/bases.h"
#include "database/engine/engine_database.h"
#include "database/transaction.h"
#include "datamodel/binder/standard_binder.h"
#include "datamodel/company/company.h"
#include "datamodel/company/company_labels.h"
#include "datamodel/company/run_mode.h"
#include "datamodel/records/dictionary.h"
#include "datamodel/requests/table_mappings.h"
#include "datamodel/sheets/default_sheets.h"
#include "runtime/file_names.h"

namespace ravo {
namespace {

void prepareDatabaseLayer()
{
    closeCompany();
    if (GSOC_Dictionnaire() != &companyDictionary())
        initialiseDatamodel();
}

bool closeOnFailure(bool succeeded)
{
    if (!succeeded)
        closeCompany();
    return succeeded;
}

bool createParameters(const NouvelleSociete& societe)
{
    Class_PSC& psc = SocieteCourante->DonnePSC();
    Class_PAI& pai = SocieteCourante->DonnePAI();
    if (!psc.MarqueInfosGenerales() || !pai.MarqueInfosGenerales() ||
        !pai.ValeursParDefaut(ModeDefauts::Creation))
        return false;

    // The marks say that the creation is under way; one transaction needs none.
    psc.FixeFlagInfosGenerales(0);
    pai.FixeFlagInfosGenerales(0);
    if (societe.annee != 0)
        pai.FixeAnneeEnCours(societe.annee);
    pai.FixeMoisEnCours(societe.mois);
    return pai.Sauve() && psc.InitialiseNouvelleSociete(societe.raison, societe.motPasse);
}

} // namespace

void initialiseDatamodel()
{
    GSOC_Initialise(companyDictionary());
    RegistreTablesSQL();
    installStandardBinder();
}

bool initialiseCompany(const NouvelleSociete& societe)
{
    const ModeTraitementScope saving(ModeTraitement::Interactif);
    SocieteCourante = std::make_unique<TSociete>();

    Transaction transaction;
    if (!createParameters(societe))
        return false;
    applyCompanyFormats();
    if (!createDefaultSheets() || !CreePlanAnalytiqueParDefaut(false) || !transaction.commit())
        return false;
    SocieteCourante->ChargeParametres();
    ActualiseLibellesSociete();
    return true;
}

bool createCompany(const QString& path, const NouvelleSociete& societe)
{
    prepareDatabaseLayer();
    if (!createBases(nullptr, path))
        return closeOnFailure(false);
    // The declarations of the company that it replaces.
    EngineDatabase::remove(withoutExtension(path) + ".DAS");
    return closeOnFailure(openBases(nullptr, path) && initialiseCompany(societe));
}

bool openCompany(const QString& path)
{
    prepareDatabaseLayer();
    if (!closeOnFailure(openBases(nullptr, path) &&
                        (!needsUpgrade() || GSOC_MetAJourBases(nullptr, {}, false))))
        return false;

    SocieteCourante = std::make_unique<TSociete>();
    ActualiseLibellesSociete();
    return closeOnFailure(SocieteCourante->DonnePSC().EnregistrementPresent() &&
                          SocieteCourante->DonnePAI().EnregistrementPresent());
}

void closeCompany()
{
    SocieteCourante.reset();
    GSOC_FermeBases();
}

} // namespace ravo

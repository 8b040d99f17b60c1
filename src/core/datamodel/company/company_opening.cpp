#include "core/datamodel/company/company_opening.h"

#include "core/database/company/bases.h"
#include "core/database/engine/engine_database.h"
#include "core/database/transaction.h"
#include "core/datamodel/binder/standard_binder.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/company_labels.h"
#include "core/datamodel/company/paid_here.h"
#include "core/datamodel/company/run_mode.h"
#include "core/datamodel/links/references.h"
#include "core/datamodel/records/dictionary.h"
#include "core/datamodel/requests/table_mappings.h"
#include "core/datamodel/sheets/default_sheets.h"
#include "core/runtime/file_names.h"
#include "core/runtime/program.h"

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
    setLostCodeFinder(premierCodePerdu);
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

IdentiteStockee readIdentiteStockee()
{
    IdentiteStockee identite;
    const RecordFile file;
    Database* base = databaseOf();
    if (!base || !opened(SOUVRIRSTRUCTURE(file, F_PSC::table().structure, *base)))
        return identite;
    identite.lisible = true;
    identite.presente = hasRecord(SPREMIERE(file, 0));
    const FieldDescription* version = file.table().field("PS_NoVersion");
    const FieldDescription* flags = file.table().field("ZR_PS_FlagInfosGenerales");
    if (version) {
        ShortString<20> text;
        const RecordBytes bytes = file.buffer().subspan(version->offset, version->size);
        std::memcpy(&text, bytes.data(), std::min(bytes.size(), sizeof text));
        identite.version = text;
    }
    if (flags)
        identite.flags = file.buffer()[flags->offset];
    return identite;
}

bool openCompany(const QString& path)
{
    prepareDatabaseLayer();
    const auto takesTodaysLayout = [] {
        return readIdentiteStockee().version.startsWith(VersionProgramme) &&
               GSOC_MetAJourBases(nullptr, {}, false);
    };
    if (!closeOnFailure(openBases(nullptr, path) && (!needsUpgrade() || takesTodaysLayout())))
        return false;

    SocieteCourante = std::make_unique<TSociete>();
    ActualiseLibellesSociete();
    return closeOnFailure(SocieteCourante->DonnePSC().EnregistrementPresent() &&
                          SocieteCourante->DonnePAI().EnregistrementPresent() &&
                          retrouvePremierMois());
}

void closeCompany()
{
    SocieteCourante.reset();
    GSOC_FermeBases();
}

} // namespace ravo

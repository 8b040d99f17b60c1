#include "core/maintenance/company/company_creation.h"

#include "core/database/company/bases.h"
#include "core/database/company/disk_space.h"
#include "core/database/company/file_types.h"
#include "core/database/engine/engine_database.h"
#include "core/database/sql/scripts.h"
#include "core/database/sql/server/installation.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/company_opening.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/sheets/default_sheets.h"
#include "core/datamodel/tables/fund_copies.h"
#include "core/maintenance/company/company_lists.h"
#include "core/maintenance/company/default_skills.h"
#include "core/maintenance/company/plan_merges.h"
#include "core/maintenance/upgrade/structure_upgrade.h"
#include "core/payroll/events/company_calendar.h"
#include "core/payroll/plan/standard_plan.h"
#include "core/runtime/exceptions.h"
#include "core/runtime/file_names.h"
#include "core/runtime/files.h"
#include "core/runtime/interaction.h"
#include "core/runtime/program.h"

#include <QCryptographicHash>
#include <QDir>
#include <QScopeGuard>

namespace ravo {
namespace {

constexpr int messageCopieEchouee = 35;

bool reportIfFailed(bool done)
{
    if (!done)
        MAIN_AfficheMessage(Boite::Information, messageCopieEchouee);
    return done;
}

// A company on a server is a database there, and a connection file here.
bool removeBase(const QString& path)
{
    if (serverOfCompany(path))
        return dropSqlCompany(path);
    EngineDatabase::remove(path);
    return !QFile::exists(path);
}

// The template may lack sheets that every company must have.
bool completeCopy()
{
    applyCompanyFormats();
    return createDefaultSheets() && CreePlanAnalytiqueParDefaut(false) &&
           PRG_X_CreeCodesParDefaut() && GHRCAL_VerifieCalendrier(true);
}

// Inside a transaction. On a server the files are copied in any order, and checked at the end.
bool copyTemplate(const TDescripteurBase& modele, const CopieModele& copie)
{
    return EXEC_ScriptSQL(scriptDesactiveFK) && SOC_T_CopieModele(modele, copie) &&
           EXEC_ScriptSQL(scriptActiveFK);
}

bool createFromTemplate(const CreationSociete& creation, const TDescripteurBase& modele)
{
    Transaction transaction;
    if (!initialiseCompany({.raison = creation.raison}) || !copyTemplate(modele, creation.copie))
        return false;
    SocieteCourante->ChargeParametres();
    Class_PAI& pai = SocieteCourante->DonnePAI();
    const F_PAI copied = pai.fiche();
    pai->PP_EtatSociete = 0;
    // The other company's last certificate, and its folder.
    pai->PP_DerNoOrdreAssedic = 0;
    pai->PP_EmplacementBulletinsPDF.clear();
    const bool ownAccounts = creation.copie.genre == GenreCopie::PaieEtComptabilite;
    return (creation.copie.choix != ModeleChoisi::PlanStandard || copyBulletinsModeles(modele)) &&
           pai.ValeursParDefaut(
               ownAccounts ? ModeDefauts::ComptesConserves : ModeDefauts::ComptesRepris, &copied) &&
           completeCopy() && transaction.commit();
}

// What a newcomer would otherwise miss: contributions that no declaration holds, and a number to
// find for each employee.
bool prepareForUse(ModeleChoisi choix)
{
    Transaction transaction;
    Class_PAI& pai = SocieteCourante->DonnePAI();
    pai.Charge();
    if (choix != ModeleChoisi::AutreSociete)
        pai->PP_NumAutoSal = 1;
    return pai.Sauve() && attachToCaisses(parametresSociete().ET_Etablissement) &&
           transaction.commit();
}

// The totals of hours name the plan's cumuls, which come with its constants.
bool PRGROOT_CopieParametresPaiePlan(const TDescripteurBase& plan)
{
    Class_PAI theirs(&plan);
    Class_PAI& ours = SocieteCourante->DonnePAI();
    theirs.Charge();
    ours.Charge();
    ours->PP_DefHeuresSup = theirs->PP_DefHeuresSup;
    ours->PP_DefAbsence_ = theirs->PP_DefAbsence_;
    ours->PP_DefTotalHTrav_ = theirs->PP_DefTotalHTrav_;
    ours->PP_DefHeuresRemunerees_ = theirs->PP_DefHeuresRemunerees_;
    ours->PP_CstBrutEpargne = theirs->PP_CstBrutEpargne;
    ours->PP_CstAncienneteEpargne = theirs->PP_CstAncienneteEpargne;
    return ours.Sauve();
}

// What belongs to the company rather than to its payroll plan.
void keepOwnSettings(F_PAI& pai, const F_PAI& own)
{
    const auto keep = [&](auto... fields) { ((pai.*fields = own.*fields), ...); };
    using P = F_PAI;
    keep(&P::PP_DebutAnnee, &P::PP_FinAnnee, &P::PP_MoisEnCours, &P::PP_AnneeEnCours,
         &P::PP_Mois_Ouvert, &P::PP_CompteurCloture, &P::PP_MoisClotureConges);
    keep(&P::PP_, &P::PP_NbDecimales_Constante, &P::PP_NbDecimales_Nombre, &P::PP_NbDecimales_Base,
         &P::PP_NbDecimales_Taux, &P::PP_NbDecimales_Montant);
    keep(&P::PP_DerNoPret, &P::PP_DerNoOrdreAssedic, &P::PP_NumAutoSal);
    keep(&P::PP_CollectifSalarie, &P::PP_GeneralAttente, &P::PP_AnalytiqueAttente,
         &P::PP_LgRacineCollectif, &P::PP_ModePAiement);
    keep(&P::PP_MonnaieTenuePaie, &P::PP_MonnaieEquivalence, &P::PP_TauxdeConversion,
         &P::PP_MonnaieDeCotation, &P::PP_CentiemeMonnaie, &P::PP_CentiemeDEquivalence);
    keep(&P::PP_EmplacementBulletinsPDF, &P::PP_GestionDuplicatas);
    for (const auto maximum :
         {&P::PP_MaxiBNSMod, &P::PP_MaxiCOTMod, &P::PP_MaxiBNSSal, &P::PP_MaxiCOTSal})
        pai.*maximum = std::max<int>(pai.*maximum, own.*maximum);
    // The copied accounting entries have their numbers: the next ones come after.
    for (const auto last : {&P::PP_DerNoPiece, &P::PP_DerNoLien})
        pai.*last = std::max<int>(pai.*last, own.*last);
    pai.PP_EtatSociete = 0;
}

// A company that started without a plan had no fund to attach them to.
bool attachEachSite()
{
    for (const F_ETA& site : records(openFile<F_ETA>(), 1)) {
        if (!attachToCaisses(site.ET_Code))
            return false;
    }
    return true;
}

bool refill(const TDescripteurBase& modele, const CopieModele& copie)
{
    const Sablier sablier;
    Transaction transaction;
    Class_PAI& pai = SocieteCourante->DonnePAI();
    pai.Charge();
    const F_PAI own = pai.fiche();
    if (!copyTemplate(modele, copie))
        return false;
    SocieteCourante->ChargeParametres();
    keepOwnSettings(pai.fiche(), own);
    return pai.Sauve() && completeCopy() && attachEachSite() && transaction.commit();
}

QByteArray planFingerprint()
{
    QCryptographicHash hash(QCryptographicHash::Sha256);
    for (const QFileInfo& source : QDir(dossierDuPlanStandard()).entryInfoList({"*.txt"})) {
        QFile file(source.filePath());
        if (file.open(QIODevice::ReadOnly))
            hash.addData(&file);
    }
    return hash.result().toHex();
}

// What users change in a plan, by whatever road. Opening one writes to other tables only.
constexpr std::array tablesDuPlan{
    "F_KES",    "F_RUB",    "F_CST",        "F_CST_RUBRIQUE", "F_CST_CUMUL",   "F_CSTBMOD",
    "F_GROUPE", "F_BMOD",   "F_GROUPEBMOD", "F_BNSMOD",       "F_COTMOD",      "F_TAB",
    "F_TABGRH", "F_TABGCC", "F_COL",        "F_GHR",          "F_ACUMULERGHR", "F_QUESTION",
    "F_CHOIX",  "F_ACTION", "F_ACTE",       "F_MONTANT",      "F_MONTANTDEF"};

// The same in every layout that only adds fields: the base may be older than the program, or have
// been upgraded since. Empty when it cannot be read.
QByteArray planContent(const QString& path)
{
    ScopedBases plan;
    if (!openBases(&plan, path))
        return {};
    Database& base = *databaseOf(&plan);
    QCryptographicHash hash(QCryptographicHash::Sha256);
    for (const char* name : tablesDuPlan) {
        const TableDescription* table = base.dictionary().byName(name);
        const RecordFile file;
        if (!table || !opened(SOUVRIRSTRUCTURE(file, table->structure, base)))
            continue;
        for (SPREMIERE(file, 0); hasRecord(file.status()); SAVANCER(file, 0)) {
            for (const FieldDescription& field : table->fields) {
                const auto value = file.buffer().subspan(field.offset, field.size);
                if (std::ranges::all_of(value, [](auto byte) { return byte == 0; }))
                    continue;
                hash.addData(QByteArrayView(field.name.data(), qsizetype(field.name.size())));
                hash.addData(QByteArrayView(value.data(), qsizetype(value.size())));
            }
        }
    }
    return hash.result().toHex();
}

// What the standard plan was built from: a fingerprint of the sources and one of its content, or
// this word and the fingerprint of the sources that it was preferred to.
constexpr auto fromPackage = "PAQUET ";

QString planOriginPath()
{
    return withoutExtension(cheminPlanStandard()) + ".SRC";
}

QByteArray planOrigin()
{
    QFile file(planOriginPath());
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

void buildStandardPlan(const QString& path)
{
    const auto closing = qScopeGuard(closeCompany);
    if (!createCompany(path, {.raison = "Plan de paie standard"}))
        throw Error("Impossible de créer " + path + '.');
    for (const auto load : {ChargePlanStandard, ChargeModelesStandard}) {
        if (const ResultatPlan loaded = load(dossierDuPlanStandard()); !loaded)
            throw Error(loaded.erreur);
    }
}

} // namespace

bool ecarteAnciensDossiers(const QString& path)
{
    const QString stem = withoutExtension(path);
    return std::ranges::all_of(std::array{".SOCIETE", ".DUPLICATA", ".DAS"}, [&](const char* kind) {
        const QFileInfo left(stem + kind);
        if (!left.exists() || (left.isDir() && QDir(left.filePath()).isEmpty()))
            return true;
        QString aside = stem + " (ancien)" + kind;
        for (int rank = 2; QFileInfo::exists(aside); ++rank)
            aside = QString("%1 (ancien %2)%3").arg(stem).arg(rank).arg(kind);
        return QDir().rename(left.filePath(), aside);
    });
}

bool createSociete(const CreationSociete& creation)
{
    const bool fromTemplate = creation.copie.choix != ModeleChoisi::Aucun;
    ScopedBases modele;
    if (fromTemplate && !SOC_T_OuvreModele(modele, creation.modele))
        return false;
    if (!createBases(nullptr, creation.path))
        return false;

    const bool created = [&] {
        const Sablier sablier;
        return ecarteAnciensDossiers(creation.path) && openBases(nullptr, creation.path) &&
               (fromTemplate ? createFromTemplate(creation, modele)
                             : PRGROOT_InitialiseNouvelleSociete(creation.raison)) &&
               prepareForUse(creation.copie.choix);
    }();
    closeCompany();
    if (!created)
        removeBase(creation.path);
    return reportIfFailed(created);
}

bool PRGROOT_InitialiseNouvelleSociete(const QString& raison)
{
    ScopedBases plan;
    const bool hasPlan = GSOC_TypeBases() != int(FileType::StandardPlan) && openPlanStandard(plan);
    Transaction transaction;
    return initialiseCompany({.raison = raison}) &&
           (!hasPlan || (VER_X_ReportePlan(plan) && PRGROOT_CopieParametresPaiePlan(plan))) &&
           PRG_X_CreeCodesParDefaut() && GHRCAL_VerifieCalendrier(true) && transaction.commit();
}

bool PRGROOT_MiseAJourStructure(const TDescripteurBase& modele, const CopieModele& copie)
{
    const bool done = refill(modele, copie);
    SocieteCourante->ChargeParametres();
    applyCompanyFormats();
    return reportIfFailed(done);
}

bool baseReste(const QString& path, const QStringList& others)
{
    return std::ranges::any_of(others, [&](const QString& other) {
        return QFileInfo(other) != QFileInfo(path) && meneALaMemeBase(path, other);
    });
}

QString baseDuMemeNom(const QString& path)
{
    const QFileInfo own(path);
    for (const QFileInfo& file : own.dir().entryInfoList(QDir::Files)) {
        if (file != own && file.completeBaseName() == own.completeBaseName() &&
            DIALOPEN_EstNomDeBase(file.fileName()))
            return file.filePath();
    }
    return {};
}

bool deleteSociete(const QString& path, const QStringList& others)
{
    // Photos and documents are in the folders, and not in the database that stays.
    if (baseReste(path, others))
        return DeleteF(path);
    if (!baseDuMemeNom(path).isEmpty())
        return removeBase(path);
    const QStringList folders = {companyFolderOf(path), duplicatesFolderOf(path)};
    const QString declarations = withoutExtension(path) + ".DAS";
    return removeBase(path) && (!QFile::exists(declarations) || removeBase(declarations)) &&
           std::ranges::all_of(folders, [](const QString& folder) {
               return !folder.isEmpty() && QDir(folder).removeRecursively();
           });
}

bool isUsablePlan(const QString& path)
{
    ScopedBases plan;
    if (!openBases(&plan, path) ||
        (needsUpgrade(&plan) && !GSOC_MetAJourBases(&plan, allFileTypes, false)))
        return false;
    Class_PAI pai(&plan);
    Class_PSC psc(&plan);
    pai.Charge();
    psc.Charge();
    auto* engine = dynamic_cast<EngineDatabase*>(databaseOf(&plan));
    return pai.EnregistrementPresent() &&
           VER_X_NumeroVersion(psc.DonneNoVersion()) <=
               VER_X_NumeroVersion(VersionProgramme.toString()) &&
           engine && engine->isSound();
}

bool swapPlan(const QString& newer, const QString& path)
{
    return isUsablePlan(newer) &&
           (!QFile::exists(path) || VARINST_CopieFichier(path, VARINST_NomCopie(path))) &&
           RenameF(newer, path, true);
}

bool keepPlanInstalle()
{
    return replaceFile(planOriginPath(), fromPackage + planFingerprint());
}

bool installStandardPlan()
{
    const QString path = cheminPlanStandard();
    if (path.isEmpty())
        throw Error("La liste des plans de paie est illisible.");
    if (!GSOC_Dictionnaire())
        initialiseDatamodel();
    const QByteArray origin = planOrigin();
    const QByteArray sources = planFingerprint();
    if (origin.startsWith(fromPackage) && isUsablePlan(path))
        return origin.endsWith(sources);
    const QList<QByteArray> built = origin.split(' ');
    const bool hasContent = built.size() > 1; // earlier versions did not note it
    const auto note = [](const QByteArray& text) {
        if (!replaceFile(planOriginPath(), text))
            throw Error("Impossible d'écrire " + planOriginPath() + ". " + fileErrorText());
    };
    if (ScopedBases plan; built[0] == sources && openPlanStandard(plan)) {
        if (!hasContent)
            note(sources + ' ' + planContent(path));
        return true;
    }
    // Changed here since it was built: it is then kept as one from a package is.
    if (hasContent && QFile::exists(path) && planContent(path) != built[1] && isUsablePlan(path)) {
        note(fromPackage + built[0]);
        return false;
    }

    const QString aside = withoutExtension(path) + "-NEW.SPP";
    const auto tidy = qScopeGuard([&] { EngineDatabase::remove(aside); });
    buildStandardPlan(aside);
    if (!swapPlan(aside, path))
        throw Error("Impossible d'écrire " + path + ". " + fileErrorText());
    note(sources + ' ' + planContent(path));
    return true;
}

} // namespace ravo

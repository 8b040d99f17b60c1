#include "core/maintenance/upgrade/structure_upgrade.h"

#include "core/database/company/bases.h"
#include "core/database/company/working_copy.h"
#include "core/database/database.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/company_opening.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/maintenance/company/company_lists.h"
#include "core/maintenance/company/plan_merges.h"
#include "core/maintenance/upgrade/grid_files.h"
#include "core/maintenance/upgrade/layout_moves.h"
#include "core/maintenance/upgrade/server_scripts.h"
#include "core/maintenance/upgrade/steps.h"
#include "core/maintenance/upgrade/upgrade_journal.h"
#include "core/maintenance/upgrade/version_steps.h"
#include "core/runtime/file_names.h"
#include "core/runtime/files.h"
#include "core/runtime/interaction.h"
#include "core/runtime/program.h"
#include "core/runtime/texts.h"
#include "core/runtime/trace.h"
#include "core/session/reservations.h"

#include <map>

namespace ravo {
namespace {

constexpr int creationInProgress = 1;
constexpr int optionalModules = 0x8600;
constexpr int oldestPlan = 168;
constexpr int firstOfBases = 171; // older steps empty or convert the code tables
constexpr int oldestOnServer = 188;
constexpr int labelRun = 8400;
enum Message {
    Faite = 8400,
    Incomplete = 8401,
    Echouee = 8402,
    TropAncienne = 8403,
    FaiteSurServeur = 8404,
    IncompleteSurServeur = 8405,
    Arretee = 8406,
};

using Steps = std::map<int, std::function<bool()>>;

Steps& replacements()
{
    static Steps steps;
    return steps;
}

Steps allSteps(int to)
{
    Steps steps;
    for (int version = 1; version <= to; ++version)
        steps[version] = [] { return true; };
    upgrade::chaqueVersion(
        [&](int version, std::function<bool()> step) { steps[version] = std::move(step); });
    for (const auto& [version, step] : replacements()) {
        if (step)
            steps[version] = step;
    }
    return steps;
}

bool baseIs(FileType type)
{
    return GSOC_TypeBases() == int(type);
}

// The constants of the optional modules come in once.
void VER_X_ActiveOptions()
{
    Class_PAI pai;
    pai.Charge();
    if (baseIs(FileType::StandardPlan) || !pai.EnregistrementPresent() ||
        (pai->PP_OptionsActives & optionalModules) == optionalModules)
        return;
    const Reservation reservation = ReserveSocieteExclusive();
    ScopedBases plan;
    if (!reservation || !openPlanStandard(plan))
        return;
    Transaction transaction;
    pai.Charge();
    pai->PP_OptionsActives |= optionalModules;
    if (!PLAN_ReporteConstantes(plan) || !pai.Sauve() || !transaction.commit())
        bip_erreur();
}

class MiseAJour {
public:
    MiseAJour(int from, int to) : from_(from), to_(to) {}

    bool run()
    {
        journalMiseAJour() = {};
        for (const TableDescription* table : GSOC_Dictionnaire()->tables)
            DEBUGW_EcritTraceEntiers(QString::fromUtf8(table->name).mid(2) + " : ",
                                     int(table->bufferSize));
        const bool done = GSOC_ModeSQL() ? runOnServer() : runOnCopy();
        SocieteCourante.reset();
        return done;
    }

    int failed() const { return failed_; }
    const QString& backup() const { return backup_; }

    // Code tables are read by the steps of bases. The rest of the plan comes when nothing is left
    // that would convert it again, but for the last version, whose steps read its constants.
    bool convert()
    {
        SocieteCourante = std::make_unique<TSociete>();
        ScopedBases plan;
        const TDescripteurBase* standard =
            !baseIs(FileType::StandardPlan) && openPlanStandard(plan) ? &plan : nullptr;
        const auto codes = openFile<F_TAB>();
        SDERNIERE(codes, 0);
        upgrade::depart().dernierCode = codes.recordNumber();

        Progress progress(LibelleCodeC(labelRun), to_ - from_);
        for (const auto& [version, step] : allSteps(to_)) {
            if (version <= from_ || version > to_)
                continue;
            if (standard && ((version == std::max(from_ + 1, firstOfBases) &&
                              !VER_X_ReporteTablesPlan(*standard)) ||
                             (version == to_ && !VER_X_ReportePlan(*standard))))
                return false;
            SocieteCourante->ChargeParametres();
            if (!progress.step()) {
                failed_ = 0;
                return journalMiseAJour().stop();
            }
            failed_ = version;
            if (!runVersion(version, step))
                return false;
        }
        failed_ = 0;
        return stamp();
    }

private:
    bool runOnCopy()
    {
        CopieDeTravail copy;
        GrillesEnCopie grids;
        Transaction transaction;
        if (!copy || !convert() || !grids.prepare() || !transaction.commit())
            return false;
        SocieteCourante.reset();
        const bool kept = copy.keep() && grids.keep();
        backup_ = fileNameOf(copy.sauvegarde());
        return kept;
    }

    bool runOnServer()
    {
        GrillesEnCopie grids;
        Transaction transaction;
        return GSOC_MetAJourBases(nullptr, allFileTypes, true) && convert() && grids.prepare() &&
               transaction.commit() && grids.keep();
    }

    bool runVersion(int version, const std::function<bool()>& step)
    {
        const ScriptsServeur scripts(version);
        return scripts.avant() && step() && scripts.apres() && !databaseOf()->transactionFailed();
    }

    bool stamp()
    {
        Class_PSC psc;
        psc.Charge();
        psc.FixeNoVersion(VersionProgramme.toString());
        // It was kept in the clear.
        const QString password = std::exchange(psc->PS_MotPasse, {}).text().trimmed();
        return psc.Sauve() && (password.isEmpty() || psc.FixeMotPasse(password));
    }

    int from_;
    int to_;
    int failed_ = 0;
    QString backup_;
};

void tellDone(Message number, const QString& company, const QString& backup)
{
    BoxMessage message = numberedMessage(Boite::Information, number, company);
    for (QString& line : message.lines)
        line.replace("%2", backup);
    interaction().showMessage(message);
}

bool upgradeCompany(int from, int to)
{
    const QString path = GSOC_CheminBase();
    const QString before = readIdentiteStockee().version;
    const bool served = GSOC_ModeSQL();
    MiseAJour run(from, to);
    const bool done = run.run();
    if (run.failed()) {
        const bool ofBases = !served && run.failed() >= firstOfBases;
        MessageAvecTrace(QString("%1 : 0.%2").arg(ofBases ? "VER_XKQ" : "VER_X").arg(run.failed()));
        noteErreurServeur();
    }
    const QString journal = journalMiseAJour().ecris(path, before);
    if (!done)
        MAIN_AfficheMessage(Boite::Information, journal.isEmpty() ? Arretee : Echouee,
                            fileNameOf(journal));
    else
        tellDone(journal.isEmpty() ? (served ? FaiteSurServeur : Faite)
                                   : (served ? IncompleteSurServeur : Incomplete),
                 withoutExtension(fileNameOf(path)), run.backup());
    return done;
}

} // namespace

void registerUpgradeStep(int version, std::function<bool()> step)
{
    replacements()[version] = std::move(step);
}

bool VER_X_ConvertitDonnees(int version)
{
    upgrade::depart() = {.version = version};
    return MiseAJour(version, VER_X_NumeroVersion(VersionProgramme.toString())).convert();
}

int VER_X_NumeroVersion(const QString& version)
{
    return QString(version).remove(1, 1).trimmed().toUShort();
}

void VER_X_PrepareFichiers()
{
    GSOC_FixeMiseAJour(upgrade::VER_KQ_ConvertitFichier);
}

ResultatMiseAJour VER_X_MiseAJourStructure()
{
    VER_X_PrepareFichiers();
    const IdentiteStockee identite = readIdentiteStockee();
    if (!identite.lisible)
        return ResultatMiseAJour::FichierFerme;
    if (identite.presente && (identite.flags & creationInProgress))
        return ResultatMiseAJour::Refusee;
    const int company = VER_X_NumeroVersion(identite.version);
    upgrade::depart() = {.version = company};
    if (!identite.presente || identite.version.startsWith(VersionProgramme)) {
        if (!GSOC_MetAJourBases(nullptr, allFileTypes, true))
            return ResultatMiseAJour::FichierFerme;
        if (identite.presente && !GSOC_ModeSQL())
            VER_X_ActiveOptions();
        return ResultatMiseAJour::RienAFaire;
    }

    const int program = VER_X_NumeroVersion(VersionProgramme.toString());
    if (company > program) {
        bip_erreur();
        return ResultatMiseAJour::Refusee;
    }
    if (company < (GSOC_ModeSQL() ? oldestOnServer : oldestPlan)) {
        MAIN_AfficheMessage(Boite::Information, TropAncienne, identite.version.trimmed());
        return ResultatMiseAJour::Refusee;
    }
    const Sablier sablier;
    return upgradeCompany(company, program) ? ResultatMiseAJour::Faite : ResultatMiseAJour::Refusee;
}

} // namespace ravo

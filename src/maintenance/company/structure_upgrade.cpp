#include "maintenance/company/structure_upgrade.h"

#include "database/company/bases.h"
#include "database/transaction.h"
#include "datamodel/company/company_parameters.h"
#include "datamodel/company/payroll_parameters.h"
#include "maintenance/company/company_lists.h"
#include "maintenance/company/plan_merges.h"
#include "runtime/interaction.h"
#include "runtime/program.h"
#include "session/reservations.h"

#include <map>
#include <set>

namespace ravo {
namespace {

constexpr int creationInProgress = 1;
constexpr int optionalModules = 0x8600;
constexpr int firstVersion = 16;
constexpr int oldestPlan = 168;

// These changed nothing in the data.
const std::set<int> versionsWithoutStep = {17, 18, 19, 22, 24, 25, 26,  27,  28, 65,
                                           66, 80, 87, 88, 91, 94, 112, 113, 156};

std::map<int, std::function<bool()>> steps;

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
    if (!reservation || !ouvrePlanStandard(plan))
        return;
    Transaction transaction;
    pai.Charge();
    pai->PP_OptionsActives |= optionalModules;
    if (!PLAN_ReporteConstantes(plan) || !pai.Sauve() || !transaction.commit())
        bip_erreur();
}

// The first version whose step is missing or fails; 0 when all went well.
int runSteps(int from, int to)
{
    for (int version = std::max(from + 1, firstVersion); version <= to; ++version) {
        if (!versionsWithoutStep.contains(version) && !(steps[version] && steps[version]()))
            return version;
    }
    return 0;
}

bool upgrade(Class_PSC& psc, int from, int to)
{
    ScopedBases plan;
    const bool merges = !baseIs(FileType::StandardPlan) && ouvrePlanStandard(plan);

    Transaction transaction;
    if (const int failed = runSteps(from, to)) {
        transaction.rollback();
        MessageAvecTrace("VER_X : 0." + QString::number(failed));
        return false;
    }
    psc.Charge();
    psc.FixeNoVersion(VersionProgramme.toString());
    return (!merges || VER_X_ReportePlan(plan)) && psc.Sauve() && transaction.commit();
}

} // namespace

void registerUpgradeStep(int version, std::function<bool()> step)
{
    steps[version] = std::move(step);
}

int VER_X_NumeroVersion(const QString& version)
{
    return QString(version).remove(1, 1).trimmed().toUShort();
}

ResultatMiseAJour VER_X_MiseAJourStructure()
{
    if (!openFile<F_PSC>())
        return ResultatMiseAJour::FichierFerme;
    Class_PSC psc;
    psc.Charge();
    if (!psc.EnregistrementPresent())
        return ResultatMiseAJour::RienAFaire;
    if (psc.DonneFlagInfosGenerales() & creationInProgress)
        return ResultatMiseAJour::Refusee;
    if (psc.DonneNoVersion().startsWith(VersionProgramme)) {
        if (!GSOC_ModeSQL())
            VER_X_ActiveOptions();
        return ResultatMiseAJour::RienAFaire;
    }

    const int company = VER_X_NumeroVersion(psc.DonneNoVersion());
    const int program = VER_X_NumeroVersion(VersionProgramme.toString());
    if (company > program || (company < oldestPlan && !baseIs(FileType::Company))) {
        bip_erreur();
        return ResultatMiseAJour::Refusee;
    }
    const Sablier sablier;
    return upgrade(psc, company, program) ? ResultatMiseAJour::Faite : ResultatMiseAJour::Refusee;
}

} // namespace ravo

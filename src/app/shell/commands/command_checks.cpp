#include "app/shell/commands/command_checks.h"

#include "core/database/engine_errors.h"
#include "core/datamodel/company/company.h"
#include "core/platform/paths.h"
#include "core/platform/switches.h"
#include "core/runtime/files.h"
#include "core/runtime/interaction.h"
#include "core/session/commands.h"
#include "core/session/records/F_INSTANCE.h"
#include "core/session/rights.h"
#include "core/session/run_mode.h"

#include <set>

namespace ravo {
namespace {

struct Range {
    Range(int only) : first(only), last(only) {}
    Range(int from, int to) : first(from), last(to) {}
    int first;
    int last;
};

class Commands {
public:
    Commands(std::initializer_list<Range> ranges) : ranges_(ranges) {}
    bool has(int number) const
    {
        return std::ranges::any_of(ranges_, [=](const Range& range) {
            return number >= range.first && number <= range.last;
        });
    }

private:
    std::vector<Range> ranges_;
};

enum {
    Aide = 1,
    QuitterPlan = 25,
    OuvrirMois = 141,
    RemplirDepuisModele = 191,
    Creer = 245,
    Ouvrir = 246,
    EtatsDesMenus = 423
};
constexpr int firstRightCode = 10000;
enum { MessageDisquePlein = 30, MessageSocieteIndisponible = 154 };

// clang-format off
const Commands rightChecked = {5, 42, {44, 46}, {50, 52}, 57, 58, {105, 107}, 120, 121, 127, 128, 148, 149, 160,
    {163, 168}, 174, 185, 188, 189, {191, 194}, {196, 198}, 200, 205, 206, 211, 213, 215, 224, {233, 235},
    238, 243, {245, 248}};
const Commands forAllCompanies = {105, 243, 245, 248, 27, 50, 191, 439, 47, 51, 72, 106, 107, 190, 192, 194,
    199, 278, 524};
const Commands exclusive = {27, 50, 191, 245, 248, 439};
// These change the company that the others are registered under, or touch none.
const Commands unregistered = {0, 1, 3, 4, {6, 9}, 22, {24, 26}, 28, 71, {76, 78}, 188, 246, 257, {646, 648},
    {1031, 1040}, 5304, 7952, 7953, 8036, 8037};

const Commands withoutCompany = {0, 1, 5, {7, 9}, 22, {24, 27}, 42, 47, 51, 71, 72, {76, 78}, {104, 107}, 188, 190,
    192, 194, 199, 243, 245, 246, 248, 251, 254, 257, 262, 278, 385, 439, {646, 648}, {1029, 1040}, 5304, 8036};
const Commands inStandardPlan = {28, 115, {118, 120}, {122, 127}, 130, 177, 216, 222, 279, 285, 379, 393, 395,
    409, 431, 432, {435, 438}, {442, 444}, 450, 451, {488, 494}, 497, 517, 523, 524, 11801, 11901};
const Commands notInPlans = {20, 52, 109, 121, 128, 135, 137, 141, 159, 186, 195, 196, 233, 328, 337, 356, 366,
    378, 433, 440, 487};
const Commands needOpenPeriod = {20, {130, 140}, 144};
const Commands forTheActiveScreen = {3, 4, 6};
const Commands administratorOnly = {47, 524, 532};
const Commands administratorWithoutCompany = {385, 439};

const Commands companyWide = {44, 46, 233, 139, 141, 195, 196, 384, 2533};
const Commands companyWideOnTheEngine = {120, 127, 234};
const Commands oneAtATime = {105, 243, 245, 248, 58, 235, 237, 440, 441, {456, 458}};
const Commands alwaysConflicting = {52, 57, 144, 160, 2009, 189, 211, 213, 215, 224, 232, 378, 2006, 2501};
const Commands besideProcessing2000 = {133, 134, 140, 143, {150, 157}, 170, 186, 218, 219, 237, 456};
const Commands payslipWork = {133, 140, 170, 218, 219, 231, 236, 237, 283, 284, 293, 364, 456, 458};
const Commands payslipClosing = {2250, 2251};
const Commands declarationsA = {{163, 168}, {180, 185}, 197, 198, {386, 391}, {2013, 2020}};
const Commands declarationsB = {{216, 221}, 249};
const Commands parameterGroups = {{142, 147}};
const Commands timeBatches = {74, 223, 231, 236, 283, 284, 293, 361};
const Commands timeUpdates = {{301, 326}};
const Commands timeBatchPartners = {2252, 235};
const Commands calendars = {232, 328, 356, {359, 364}, {367, 371}, 222};
const Commands calendarPartners = {2257, 361};
// clang-format on

bool isRemoved(int commande)
{
    const bool companyOpen = GSOC_BasesOuvertes();
    const bool inPlan = modeExecution() != ModeExecution::Normal;
    if (administratorOnly.has(commande))
        return !isAdministrator();
    if (administratorWithoutCompany.has(commande))
        return !isAdministrator() || companyOpen;
    if (inPlan && notInPlans.has(commande))
        return true;
    return (commande == QuitterPlan && !inPlan) ||
           (commande == RemplirDepuisModele && GSOC_ModeSQL()) ||
           (commande == EtatsDesMenus && ParametrePresent(u"/GAACCES")) ||
           (commande == OuvrirMois && companyOpen && parametresPaie().PP_Mois_Ouvert);
}

bool isGreyed(int commande)
{
    if (withoutCompany.has(commande))
        return false;
    if (!GSOC_BasesOuvertes() || (forTheActiveScreen.has(commande) && !isAdministrator()))
        return true;
    if (modeExecution() == ModeExecution::PlanStandard)
        return !inStandardPlan.has(commande);
    return needOpenPeriod.has(commande) && modeExecution() == ModeExecution::Normal &&
           !parametresPaie().PP_Mois_Ouvert;
}

// The rules that hold whichever of the two commands came first.
bool clash(int one, int other, bool modeSQL)
{
    return alwaysConflicting.has(one) || (one == 130 && !modeSQL) ||
           (one == other && oneAtATime.has(one)) ||
           (payslipWork.has(one) && payslipClosing.has(other)) ||
           (declarationsA.has(one) && declarationsA.has(other)) ||
           (declarationsB.has(one) && declarationsB.has(other)) ||
           (one == 205 && (other == 200 || other == 205)) ||
           (parameterGroups.has(one) && parameterGroups.has(other) && one != 142) ||
           ((timeBatches.has(one) || timeUpdates.has(one)) && timeBatchPartners.has(other)) ||
           ((calendars.has(one) || (one == 234 && !modeSQL)) && calendarPartners.has(other));
}

} // namespace

EtatCommande etatCommande(int commande)
{
    const MainCommand* command = findCommand(commande);
    if (!command || isRemoved(commande) || (command->libelle && command->libelle().isEmpty()))
        return EtatCommande::Retiree;
    return isGreyed(commande) ? EtatCommande::Grisee : EtatCommande::Active;
}

bool PRGROOT_DroitCommande(int commande)
{
    if (commande >= firstRightCode)
        return requireRight(commande);
    return !rightChecked.has(commande) ||
           (requireRight(commande * 100) && (commande != Creer || requireRight(Ouvrir * 100)));
}

bool PRGROOT_CompatibiliteTraitement(const F_INSTANCE& nouveau, const F_INSTANCE& existant,
                                     bool modeSQL)
{
    const int wanted = nouveau.IN_Numero;
    const int held = existant.IN_Numero;
    const auto needsTheCompany = [=](int number) {
        return companyWide.has(number) || (!modeSQL && companyWideOnTheEngine.has(number));
    };
    if (wanted == Aide || existant.IN_Utilisateur == nouveau.IN_Utilisateur)
        return false;
    if (wanted == NumeroTraitementGeneral)
        return true;
    const bool sameCompany = existant.IN_Proprietaire == nouveau.IN_Proprietaire;
    if (held == NumeroSession)
        return sameCompany && needsTheCompany(wanted);
    if (wanted == NumeroSession)
        return sameCompany && needsTheCompany(held);
    return clash(wanted, held, modeSQL) || clash(held, wanted, modeSQL) ||
           (held == 2000 && besideProcessing2000.has(wanted)) ||
           (held == 2024 && timeBatches.has(wanted)) ||
           ((held == 2509 || held == 2510) && wanted == 379);
}

Reservation reserveCommande(int commande)
{
    if (unregistered.has(commande))
        return Reservation::granted();
    setLostServerTold(false);
    const auto rule = [](const F_INSTANCE& nouveau, const F_INSTANCE& existant) {
        return PRGROOT_CompatibiliteTraitement(nouveau, existant, GSOC_ModeSQL())
                   ? Verdict::Conflit
                   : Verdict::Compatible;
    };
    return MAIN_Reserve(
        {commande, rule, exclusive.has(commande), forAllCompanies.has(commande) ? "ALL" : ""});
}

bool PRGROOT_SocieteDisponible()
{
    SocieteCourante->DonnePAI().Charge();
    if (parametresPaie().PP_EtatSociete == 0)
        return true;
    MAIN_AfficheMessage(Boite::Information, MessageSocieteIndisponible);
    return false;
}

bool PRGROOT_PeriodeOuverte()
{
    return modeExecution() != ModeExecution::Normal ||
           (PRGROOT_SocieteDisponible() && parametresPaie().PP_Mois_Ouvert);
}

bool PRGROOT_EspaceDisquePour(int kilobytes)
{
    if (DiskInfo(RepertoireDonnees()) > kilobytes * 1000LL)
        return true;
    MAIN_AfficheMessage(Boite::Information, MessageDisquePlein);
    return false;
}

} // namespace ravo

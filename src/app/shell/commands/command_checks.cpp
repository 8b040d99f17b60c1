#include "app/shell/commands/command_checks.h"

#include "core/database/engine_errors.h"
#include "core/datamodel/company/company.h"
#include "core/platform/paths.h"
#include "core/runtime/files.h"
#include "core/runtime/interaction.h"
#include "core/session/records/F_INSTANCE.h"
#include "core/session/rights.h"
#include "core/session/run_mode.h"

namespace ravo {
namespace {

enum { Aide = 1 };
enum { MessageDisquePlein = 30, MessageSocieteIndisponible = 154 };

bool isGreyed(const MainCommand& command)
{
    if (command.besoin == Besoin::Rien)
        return false;
    if (!GSOC_BasesOuvertes())
        return true;
    if (modeExecution() == ModeExecution::PlanStandard)
        return command.besoin != Besoin::SocieteOuPlan;
    const bool needsPeriod =
        command.periodeOuverte || std::ranges::count(command.prealables, Prealable::Periode) > 0;
    return needsPeriod && modeExecution() == ModeExecution::Normal &&
           !parametresPaie().PP_Mois_Ouvert;
}

} // namespace

EtatCommande etatCommande(int commande)
{
    using enum EtatCommande;
    const MainCommand* command = findCommand(commande);
    const bool inPlan = modeExecution() != ModeExecution::Normal;
    if (!command || (inPlan && command->besoin == Besoin::SocieteSeule) ||
        (command->libelle && command->libelle().isEmpty()))
        return Retiree;
    return std::max(isGreyed(*command) ? Grisee : Active, command->etat ? command->etat() : Active);
}

bool PRGROOT_DroitCommande(int commande)
{
    const MainCommand* command = findCommand(commande);
    return command && requireRight(command->droit) && requireRight(command->autreDroit);
}

bool PRGROOT_CompatibiliteTraitement(const F_INSTANCE& nouveau, const F_INSTANCE& existant,
                                     bool modeSQL)
{
    const int wanted = nouveau.IN_Numero;
    const int held = existant.IN_Numero;
    if (wanted == Aide || existant.IN_Utilisateur == nouveau.IN_Utilisateur)
        return false;
    if (wanted == NumeroTraitementGeneral)
        return true;
    const bool sameCompany = existant.IN_Proprietaire == nouveau.IN_Proprietaire;
    if (held == NumeroSession)
        return sameCompany && takeSociete(wanted, modeSQL);
    if (wanted == NumeroSession)
        return sameCompany && takeSociete(held, modeSQL);
    return doitAttendre(wanted, held, modeSQL);
}

Reservation reserveCommande(int commande)
{
    const MainCommand* command = findCommand(commande);
    if (!command || command->portee == Portee::Aucune)
        return Reservation::granted();
    setLostServerTold(false);
    const auto rule = [](const F_INSTANCE& nouveau, const F_INSTANCE& existant) {
        return PRGROOT_CompatibiliteTraitement(nouveau, existant, GSOC_ModeSQL())
                   ? Verdict::Conflit
                   : Verdict::Compatible;
    };
    return MAIN_Reserve({commande, rule, command->portee == Portee::Programme,
                         command->portee == Portee::ToutesLesSocietes ? "ALL" : ""});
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

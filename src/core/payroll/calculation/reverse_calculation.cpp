#include "core/payroll/calculation/reverse_calculation.h"

#include "core/datamodel/company/company.h"
#include "core/payroll/calculation/calculation_context.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/calculation/reverse_search.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/kept_values.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/runtime/amounts.h"
#include "core/runtime/interaction.h"

#include <cmath>

namespace ravo {

namespace {

// In units of the last decimal. A wider miss is a step in the plan, not rounding.
constexpr double WidestRoundingMiss = 2.5;

bool isSolved(const SearchResult& result, double target, int decimals)
{
    return result.outcome != SearchResult::Outcome::Unreachable &&
           std::abs(result.net - target) < WidestRoundingMiss * roundingStep(decimals);
}

void runTrial(ContexteCalcul& contexte)
{
    contexte.essai = true;
    contexte.arretDeclenche = false;
    CALCUL_CalculeBulletin(contexte);
}

double netAPayer(const ContexteCalcul& contexte)
{
    return CALCCST_LitValeurCumul(contexte, Cumul::NetAPayer);
}

// `accepts` has the last word, on the payslip as the amount that was found makes it.
bool solve(ContexteCalcul& contexte, int rubrique, double cible,
           double (*netOf)(const ContexteCalcul&), const SuiviRecherche& suivi,
           const std::function<bool()>& accepts)
{
    const F_RUB* ajustee = contexte.donnees->rubrique(rubrique);
    F_BNSSAL* ligne = BSal_x_Lire_rub_sal<F_BNSSAL>(*contexte.bulletin, rubrique);
    if (!ajustee || !ligne || !ligne->RB_Rub_.Sal_Active)
        return false;

    const F_BNSSAL before = *ligne;
    int iteration = 0;
    const auto netWith = [&](double montant) {
        ligne->RB_Rub_.Element_MontantSal = Operand::ofValue(montant, Operand::Entered);
        runTrial(contexte);
        const double net = netOf(contexte);
        if (suivi)
            suivi(++iteration, montant, net);
        return net;
    };
    const int decimals = contexte.decimales.montant;
    const SearchResult result =
        searchAmount(netWith, cible, sensDuCumul(*ajustee, Cumul::NetAPayer) > 0, decimals);
    if (isSolved(result, cible, decimals)) {
        netWith(result.amount);
        if (accepts())
            return true;
    }
    // The other lines and the cumuls still hold the last trial.
    *ligne = before;
    contexte.arretArme = false;
    runTrial(contexte);
    *ligne = before;
    return false;
}

} // namespace

bool isAdjustableRubrique(const F_RUB& rubrique, Class_BulletinSalarie& bulletin)
{
    return rubrique.RU_type == RubriqueBrut && sensDuCumul(rubrique, Cumul::NetAPayer) != 0 &&
           LigneBulletin(bulletin, rubrique).estActive();
}

std::optional<ChoixCalculEnvers> choixCalculEnvers(Class_BulletinSalarie& bulletin,
                                                   int typeBulletin)
{
    DonneesDePaie donnees;
    const auto isAllowed = [=](const F_RUB& r) {
        return !(r.RU_BulletinsInterdits >> typeBulletin & 1);
    };
    const auto& modes = parametresPaie().PP_CalculEnvers_.Modes;
    for (int mode = 0; mode < int(modes.size()); ++mode) {
        const F_RUB* rubrique = donnees.rubrique(modes[mode].Rubrique);
        if (rubrique && isAdjustableRubrique(*rubrique, bulletin) && isAllowed(*rubrique))
            return ChoixCalculEnvers{mode, rubrique->RU_Rubrique};
    }
    for (const bool allowedOnly : {true, false}) {
        for (const F_RUB* rubrique : donnees.rubriquesActives()) {
            if (isAdjustableRubrique(*rubrique, bulletin) && (!allowedOnly || isAllowed(*rubrique)))
                return ChoixCalculEnvers{.rubrique = rubrique->RU_Rubrique};
        }
    }
    return std::nullopt;
}

bool SUPERCAL_RechercheMontant(FileOwner& fichiers, const DemandeCalcul& demande, int rubrique,
                               double cible, const SuiviRecherche& suivi)
{
    ContexteCalcul contexte(fichiers, demande, donneesDePaie(fichiers));
    contexte.donnees->cache.clear();
    // The calculation that follows pays the net without the excluded items: that is the one to
    // solve.
    contexte.arretArme = demande.garantieDuNet;
    const int adjustment = rubriqueDeLaGarantie();
    const auto guaranteeHolds = [&] {
        return !contexte.arretDeclenche || adjustment == 0 ||
               SUPERCAL_RechercheMontant(fichiers, demande, contexte.donnees, adjustment,
                                         netAvantImpot(contexte));
    };
    if (solve(contexte, rubrique, cible, netAPayer, suivi, guaranteeHolds))
        return true;
    MAIN_AfficheMessage(Boite::Information, MessageCalculEnvers::NetInaccessible);
    return false;
}

bool SUPERCAL_RechercheMontant(FileOwner& fichiers, const DemandeCalcul& demande,
                               const std::shared_ptr<DonneesDePaie>& donnees, int rubrique,
                               double cible)
{
    ContexteCalcul contexte(fichiers, demande, donnees);
    return solve(contexte, rubrique, cible, netAvantImpot, {}, [] { return true; });
}

} // namespace ravo

#include "core/payroll/calculation/days_given_back.h"

#include "core/datamodel/employee/paid_days.h"
#include "core/datamodel/employee/payslip_flags.h"
#include "core/payroll/calculation/days_taken_back.h"
#include "core/payroll/calculation/monthly_items_back.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/events/days_to_settle.h"

#include <algorithm>

namespace ravo {
namespace {

// A further payslip pays no day: its hours are below 0 when it takes some back.
bool reprendDesJours(ContexteEvaluation& contexte, const BulletinPaye& paye)
{
    const auto heures = paye.cumuls.find(Cumul::HeuresPeriode);
    if (paye.affectation.HA_FlagsBulletin & bulletinSansJours)
        return heures != paye.cumuls.end() && heures->second < 0;
    const F_RUB* salaire = rubriqueDuSalaire(contexte);
    return salaire && !payeSesJours(contexte, paye, *salaire);
}

// Somebody has settled them by hand, or pays another salary.
bool estSaisi(ContexteEvaluation& contexte)
{
    const F_RUB* salaire = rubriqueDuSalaire(contexte);
    const F_CUMSAL* heures = CSAL_X_Lire_Cum_sal(*contexte.cumuls, Cumul::HeuresPeriode);
    return !salaire || !heures || heures->VB_.ElementCum.isTyped() ||
           LigneBulletin(*contexte.bulletin, *salaire)
               .operande(Element::MontantSalarial)
               .isEntered();
}

} // namespace

std::vector<Periode> joursARendre(ContexteEvaluation& contexte)
{
    const std::vector<Periode> jours = tousLesJoursARegler(contexte).aRendre;
    if (jours.empty())
        return {};
    HistoriqueDePaie paie;
    paie.readEarlier(*contexte.salarie, {jours.front().debut, addDays(DateSansFin, -1)});
    const bool isTaken = std::ranges::any_of(paie.bulletins(), [&](const BulletinPaye& paye) {
        const F_HAFF& bulletin = paye.affectation;
        const bool knewOtherwise =
            bulletin.HA_Embauche > jours.front().debut ||
            (bulletin.HA_Depart != 0 && bulletin.HA_Depart < jours.back().fin);
        return knewOtherwise && reprendDesJours(contexte, paye);
    });
    return isTaken ? jours : std::vector<Periode>();
}

void rendLesJoursRepris(ContexteEvaluation& contexte)
{
    const std::vector<Periode> jours = joursARendre(contexte);
    if (!jours.empty() && !estSaisi(contexte))
        regleLesJours(contexte, jours, SensDesJours::Rend);
}

} // namespace ravo

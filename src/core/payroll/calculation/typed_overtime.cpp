#include "core/payroll/calculation/typed_overtime.h"

#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/events/open_days.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/memo_codes.h"
#include "core/payroll/events/event_run.h"
#include "core/payroll/events/overtime.h"
#include "core/payroll/events/settled_overtime.h"
#include "core/payroll/events/unpaid_hours.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"

namespace ravo {
namespace {

bool hasOvertimeTyped(ContexteEvaluation& contexte)
{
    return std::ranges::any_of(cumulsDHeuresSup, [&](const char* code) {
        const F_CUMSAL* cumul = cumulNomme(contexte, code);
        const Operand* typed = cumul ? &cumul->VB_.ElementCum : nullptr;
        return typed && (typed->isCode() || typed->value() != 0);
    });
}

// A planning may have more hours than the contract by mistake, or because rest makes up for them:
// it takes hours that were typed, or an earlier run.
bool isWanted(ContexteEvaluation& contexte, Periode semaine)
{
    return std::ranges::any_of(
        evenementsFinissant(contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                            semaine),
        [&](const F_GHRSAL& e) {
            const F_GHR* nature = contexte.donnees->nature(e.NE_CodeNature);
            const bool isTyped = nature && !estCommePrevu(e) &&
                                 nature->NE_BaseDeCalcul.test(OptionNature::BaseHeuresSup);
            return !isCancelled(e) && (isTyped || e.EV_FlagsControl.test(EtatEvenement::Impose));
        });
}

} // namespace

QStringList compteLesHeuresSupTapees(FileOwner& fichiers, DayNumber fin)
{
    ContexteEvaluation contexte(fichiers);
    const F_RENSSAL& fiche = *contexte.fiche;
    const auto evenements = contexte.donnees->file<F_GHRSAL>();
    if (!aDesEvenements(evenements, fiche.SA_No_Salarie, PremierJour) ||
        (!aDesEvenements(evenements, fiche.SA_No_Salarie, fiche.FP_GHR_DateDerEnregHS) &&
         evenementsValides(evenements, fiche.SA_No_Salarie, premierJourAPayer(fiche)).empty()))
        return {};
    const Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
    EVT_InitContexteEvaluation(contexte, mois.fin, mois);
    const ParametresHeuresSup groupe = parametresHeuresSup(*contexte.donnees, fiche);
    const Periode range = periodeDesHeuresSup(fiche, groupe, fin);
    const std::vector<Periode> semaines = heuresSupOubliees(contexte, groupe, range);
    const std::vector<Periode> passees = heuresSupARegler(contexte, groupe);
    if (semaines.empty() && passees.empty())
        return {};
    const bool hasOthers = hasOvertimeTyped(contexte);
    const bool areWanted = std::ranges::all_of(
        semaines, [&](const Periode& semaine) { return isWanted(contexte, semaine); });
    // A question would open within the transaction.
    if (areWanted && !hasOthers && !contexte.donnees->putQuestions()) {
        Transaction transaction;
        if (!passees.empty())
            regleLesHeuresSupPassees(contexte, groupe);
        if (!semaines.empty())
            GHR_TraiteHSSalarie(contexte, groupe, range, semaines);
        if (!contexte.ecritureRefusee && transaction.commit())
            return {};
    }
    QStringList remarques;
    for (const std::vector<Periode>* aCompter : {&passees, &semaines}) {
        for (const Periode& semaine : *aCompter)
            remarques << programText(hasOthers ? u"CALHSD" : u"CAL61")
                             .arg(FormateDate(semaine.debut), FormateDate(semaine.fin));
    }
    return remarques;
}

} // namespace ravo

#include "core/payroll/calculation/worked_sundays.h"

#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/constants/predefined_value.h"
#include "core/payroll/events/corrected_months.h"
#include "core/payroll/events/day_table.h"
#include "core/payroll/events/hourly_pay.h"
#include "core/payroll/events/weighted_hours.h"
#include "core/runtime/calendar.h"

#include <algorithm>

namespace ravo {
namespace {

enum class Jour { Dimanche, Ferie };

int count(ContexteEvaluation& contexte, Jour voulu, Periode jours,
          PostesConnus connus = PostesConnus::Aujourdhui)
{
    if (jours.debut == 0 || jours.fin < jours.debut)
        return 0;
    const TableJours calendrier = CALCCST_ConstruitTableJours(contexte.donnees->file<F_GHRCAL>(),
                                                              jours, contexte.fiche->SA_No_Salarie);
    const bool areHolidaysPaid = valueOrZero(contexte, "FER_PRIX") != 0;
    const auto isOne = [&](DayNumber jour) {
        const bool ferie = calendrier[jour].aSaDate && calendrier[jour].ferie;
        return voulu == Jour::Ferie
                   ? ferie
                   : JourDeLaSemaine(jour) == Dimanche && !(ferie && areHolidaysPaid);
    };
    return int(std::ranges::count_if(joursDe(jours), [&](DayNumber jour) {
        return isOne(jour) && heuresDansLaJournee(contexte, jour, connus) > 0;
    }));
}

double due(ContexteEvaluation& contexte, Jour voulu, int item)
{
    const Periode ici = joursDuBulletin(contexte);
    const int days = count(contexte, voulu, ici);
    Periode tard = joursApprisTard(contexte);
    if (ici.debut == 0 || tard.debut == 0)
        return days;
    tard.fin = std::min(addDays(tard.fin, 1), addDays(ici.debut, -1)); // the end of a last night
    const int learnt =
        count(contexte, voulu, tard) - count(contexte, voulu, tard, PostesConnus::QuandPayes);
    if (learnt == 0)
        return days;
    const Periode payes = moisDesLignesDejaPayees(contexte);
    HistoriqueDePaie paie;
    paie.readEarlier(*contexte.salarie, payes);
    const bool wereCounted = paie.rubrique(item, int(Element::Nombre), payes) != 0 ||
                             count(contexte, voulu, payes, PostesConnus::QuandPayes) == 0;
    return days + (wereCounted ? learnt : 0);
}

struct Indemnite {
    Jour jour;
    int item;
    const char* prix;
};

double plannedPay(ContexteEvaluation& contexte, const Indemnite& indemnite, Periode jours)
{
    const F_RUB* rubrique = contexte.donnees->rubrique(indemnite.item);
    return rubrique && LigneBulletin(*contexte.bulletin, *rubrique).estActive()
               ? count(contexte, indemnite.jour, jours, PostesConnus::CommePrevu) *
                     valueOrZero(contexte, indemnite.prix)
               : 0;
}

} // namespace

double sundaysWorked(ContexteEvaluation& contexte, int item)
{
    return due(contexte, Jour::Dimanche, item);
}

double holidaysWorked(ContexteEvaluation& contexte, int item)
{
    return due(contexte, Jour::Ferie, item);
}

double plannedSundayPay(ContexteEvaluation& contexte, Periode jours)
{
    return plannedPay(contexte, {Jour::Dimanche, Rubrique::DimancheTravaille, "DIM_PRIX"}, jours) +
           plannedHolidayPay(contexte, jours);
}

double plannedHolidayPay(ContexteEvaluation& contexte, Periode jours)
{
    return plannedPay(contexte, {Jour::Ferie, Rubrique::FerieTravaille, "FER_PRIX"}, jours);
}

} // namespace ravo

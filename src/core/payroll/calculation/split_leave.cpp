#include "core/payroll/calculation/split_leave.h"

#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/paid_history.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"

namespace ravo {
namespace {

constexpr int may = 5, november = 11;

// 1 November of the winter in which the day is; 0 from May to October.
DayNumber startOfWinter(DayNumber day)
{
    const CalendarDate date = DateDepuisJour(day);
    const bool isSummer = date.mois >= may && date.mois < november;
    return isSummer ? 0 : JourDepuisDate(1, november, date.annee - (date.mois < may));
}

int daysFor(double split)
{
    constexpr double one = 3, two = 6;
    return split >= two ? 2 : split >= one ? 1 : 0;
}

} // namespace

int joursDeFractionnement(ContexteEvaluation& contexte, Periode periode)
{
    constexpr double mainLeave = 24, undivided = 12;
    const auto& conges = contexte.fiche->FP_Conges_;
    const DayNumber winter = startOfWinter(periode.fin);
    const double taken = CALCCST_LitValeurCumul(contexte, Cumul::CongesPris);
    // Who comes from another program has his days of a whole year unless the record says otherwise.
    const double acquired =
        contexte.donnees->BSEL_D_LitConstante("CP_DROITS")
            ? CALCCST_CalculUneConstante(contexte, Operand::ofCode(u"CP_DROITS"))
            : double(conges.AcquisPrecedent);
    if (taken <= 0 || winter == 0 || acquired <= undivided ||
        contexte.donnees->moisClotureConges(*contexte.fiche) != may)
        return 0;

    HistoriqueDePaie paie;
    paie.read(*contexte.salarie, {winter, addDays(periode.debut, -1)});
    double before = 0, given = 0, offered = 0; // a departure settles his leave: below 0
    for (const BulletinPaye& bulletin : paie.bulletins()) {
        if (bulletin.ouvert)
            continue;
        const auto sum = [&](int cumul) {
            const auto found = bulletin.cumuls.find(cumul);
            return found == bulletin.cumuls.end() ? 0 : found->second;
        };
        before += sum(Cumul::CongesPris);
        given += sum(Cumul::CongesSupplementaires);
        offered += std::max(0.0, sum(Cumul::CongesSupplementaires));
    }
    // The fifth week gives no right, and is taken last.
    const double fifthWeek = std::max(0.0, acquired - mainLeave);
    const double ofTheMonth =
        CALCCST_LitValeurCumul(contexte, Cumul::CongesPris, ValeurCumul::Mois);
    const double onNovember1 = conges.ResteAPrendre - ofTheMonth + before - given;
    const double mainLeaveLeft = std::min(onNovember1 - fifthWeek, mainLeave);
    const auto split = [&](double days) { return std::min(days, mainLeaveLeft); };
    const int due = daysFor(split(before + taken));
    if (due == daysFor(split(before)))
        return 0;
    offered += std::max(0.0, CALCCST_LitValeurCumul(contexte, Cumul::CongesSupplementaires));
    return std::max(0, due - int(offered));
}

} // namespace ravo

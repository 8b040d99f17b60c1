#include "core/payroll/calculation/kept_salary.h"

#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/calculation/calculated_payslip.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/memo_codes.h"
#include "core/payroll/events/known_stoppages.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"

#include <algorithm>

namespace ravo {
namespace {

constexpr int monthsOfAYear = 12, weeksOfAYear = 52;

// The whole years that he had been there when he stopped working.
int anciennete(const F_RENSSAL& fiche, DayNumber arret)
{
    const auto& presence = fiche.FP_Societe_;
    const DayNumber debut =
        presence.DateAnciennete != 0 ? presence.DateAnciennete : presence.DateDEmbauche;
    int annees = 0;
    while (debut != 0 && AjouteMois(debut, monthsOfAYear * (annees + 1)) <= arret)
        ++annees;
    // Whoever came back has the months of his stays, and not those since the first of them.
    const int mois = int(fiche.FP_Conges_.AncienneteSociete) + 1;
    return std::min(annees, mois / monthsOfAYear);
}

// The days at 90 % of the salary, then those at two thirds.
int joursDus(int annees)
{
    constexpr int first = 30, more = 10, yearsForMore = 5, most = 90;
    return annees < 1 ? 0 : 2 * std::min(most, first + more * ((annees - 1) / yearsForMore));
}

// Maternity and paternity have benefits alone.
bool isForABirth(DonneesDePaie& donnees, const ArretConnu& arret)
{
    constexpr QStringView maternite = u"02", paternite = u"03";
    const F_TAB* motif = donnees.entreeDeTable(TypeTable::MotifAbsence, arret.motif);
    const QString code = motif ? motif->TA_CodeDADSU.text().trimmed() : QString();
    return code == maternite || code == paternite;
}

} // namespace

DayNumber arretAMaintenir(ContexteEvaluation& contexte, Periode periode, bool isAccident)
{
    const int wait = isAccident ? 0 : 7;
    const std::vector<ArretConnu> arrets = arretsConnus(contexte.fichiers);
    // The days that those of the last twelve months were due (article D1226-4)
    const auto before = [&](DayNumber premier) {
        const DayNumber since = AjouteMois(premier, -monthsOfAYear);
        int days = 0;
        for (const ArretConnu& arret : arrets) {
            const auto [debut, fin] = arret.jours;
            if (debut < premier && fin >= since && !isForABirth(*contexte.donnees, arret) &&
                joursDus(anciennete(*contexte.fiche, debut)) > 0)
                days += std::max(0, daysBetween(std::max(debut, since), fin) + 1 - wait);
        }
        return days;
    };
    // A birth may follow an illness, as one stoppage.
    const bool illForAWeek =
        valueOf(contexte, "H_MAL_ORD").value_or(0) >
        CALCCST_LitValeurCumul(contexte, Cumul::HoraireContrat) * monthsOfAYear / weeksOfAYear;
    const auto isDue = [&](const ArretConnu& arret, DayNumber debut, DayNumber fin) {
        const DayNumber premier = arret.jours.debut;
        const int due = joursDus(anciennete(*contexte.fiche, premier)) - before(premier);
        return due > 0 && (illForAWeek || !isForABirth(*contexte.donnees, arret)) &&
               daysBetween(premier, fin) >= wait && daysBetween(premier, debut) < wait + due &&
               !travailleEnPartie(contexte, debut);
    };
    const ArretConnu* passe = nullptr;
    bool isOfThisPeriod = false;
    for (const ArretConnu& arret : arrets) {
        const DayNumber debut = std::max(arret.jours.debut, periode.debut);
        const DayNumber fin =
            arret.jours.fin == 0 ? periode.fin : std::min(arret.jours.fin, periode.fin);
        if (debut <= fin && isDue(arret, debut, fin))
            return arret.jours.debut;
        isOfThisPeriod |= debut <= fin;
        if (fin < periode.debut)
            passe = &arret;
    }
    // Learnt once its month was closed, it is on this payslip.
    return passe && !isOfThisPeriod && isDue(*passe, passe->jours.debut, passe->jours.fin)
               ? passe->jours.debut
               : DayNumber(0);
}

} // namespace ravo

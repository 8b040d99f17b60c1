#include "core/payroll/calculation/kept_salary.h"

#include "core/payroll/constants/evaluator.h"
#include "core/payroll/events/known_stoppages.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"

#include <algorithm>

namespace ravo {
namespace {

constexpr int monthsOfAYear = 12;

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

} // namespace

DayNumber arretAMaintenir(ContexteEvaluation& contexte, Periode periode, bool isAccident)
{
    const int wait = isAccident ? 0 : 7;
    for (const ArretConnu& arret : arretsConnus(contexte.fichiers)) {
        const DayNumber premier = arret.jours.debut;
        const DayNumber debut = std::max(premier, periode.debut);
        const DayNumber fin =
            arret.jours.fin == 0 ? periode.fin : std::min(arret.jours.fin, periode.fin);
        const int due = joursDus(anciennete(*contexte.fiche, premier));
        if (debut <= fin && due > 0 && daysBetween(premier, fin) >= wait &&
            daysBetween(premier, debut) < wait + due && !travailleEnPartie(contexte, debut))
            return premier;
    }
    return 0;
}

} // namespace ravo

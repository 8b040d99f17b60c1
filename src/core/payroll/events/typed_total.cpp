#include "core/payroll/events/typed_total.h"

#include "core/datamodel/tables/categories.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/constants/predefined_value.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/events/hourly_days.h"
#include "core/payroll/events/hourly_pay.h"
#include "core/payroll/events/hours_by_day.h"
#include "core/payroll/events/late_extra_hours.h"
#include "core/payroll/events/planned_hours.h"
#include "core/runtime/calendar.h"

#include <cmath>
#include <optional>

namespace ravo {
namespace {

constexpr double rounding = 0.05;

std::optional<double> totalTape(ContexteEvaluation& contexte)
{
    const F_CUMSAL* periode = CSAL_X_Lire_Cum_sal(*contexte.cumuls, Cumul::HeuresPeriode);
    return periode && periode->VB_.ElementCum.isTyped() && !estRepris(periode->VB_.ElementCum)
               ? std::optional(periode->VB_.ElementCum.value())
               : std::nullopt;
}

double heuresDesJours(ContexteEvaluation& contexte)
{
    return somme(heuresFaites(contexte, joursDuBulletin(contexte), PostesConnus::Aujourdhui));
}

} // namespace

// The total then is the usual one but for just these hours. Any other may be what he worked: who is
// paid by the hour seldom has the same each month.
bool sontDejaOtees(ContexteEvaluation& contexte, double heures)
{
    const std::optional<double> total = totalTape(contexte);
    if (!total)
        return false;
    const double faites = heuresDesJours(contexte);
    const auto isWithoutThem = [&](double usual) {
        return std::abs(usual - *total - heures) < rounding;
    };
    if (isWithoutThem(heuresPrevuesAuTravail(contexte, joursDuBulletin(contexte))))
        return true;
    // Nobody left anything out of a total that is all that he was clocked for.
    if (std::abs(faites - *total) < rounding &&
        sontPointes(contexte, joursDuBulletin(contexte), PostesConnus::Aujourdhui))
        return false;
    // 0 says that he worked on no day, and an intermittent contract has no usual month.
    return *total != 0 && !estIntermittent(*contexte.fiche) &&
           (isWithoutThem(faites) ||
            isWithoutThem(CALCCST_LitValeurCumul(contexte, Cumul::HoraireContrat)));
}

bool peuventEtreOtees(ContexteEvaluation& contexte, double heures)
{
    const std::optional<double> total = totalTape(contexte);
    if (!total || *total == 0 || heures == 0)
        return false;
    const double ecart = heuresDesJours(contexte) - *total;
    return heures > 0 ? ecart > heures / 2 : ecart < heures / 2;
}

double sansJoursFermes(ContexteEvaluation& contexte, Periode mois, double payees, double connues)
{
    if (payees <= connues)
        return payees;
    const HeuresPrevues prevues(contexte, mois);
    double fermes = 0;
    for (const DayNumber jour : joursDe(mois))
        fermes += prevues.employe(jour, HeuresPrevues::MemeFermee) - prevues.employe(jour);
    return payees - connues > fermes - rounding ? payees - fermes : payees;
}

namespace {

// Of a week that goes on from the closed month into the open one, whether that month left out these
// extra hours, which its clock had: its total has just them less, or none but his contract's.
bool manquaientAuMoisDAvant(ContexteEvaluation& contexte, double heuresEnPlus)
{
    const DayNumber veille = addDays(joursDuBulletin(contexte).debut, -1);
    const Periode mois{DonneDebutDeMois(veille), veille};
    HistoriqueDePaie paie;
    lisLaPaieALHeure(contexte, paie, mois);
    if (paie.bulletins().empty())
        return false;
    const double manquent = somme(heuresFaites(contexte, mois, PostesConnus::QuandPayes)) -
                            heuresDeLaPaie(contexte, paie, mois);
    return std::abs(manquent - heuresEnPlus) < rounding ||
           (std::abs(manquent) >= rounding && ontSonHoraire(contexte, paie, mois));
}

} // namespace

double heuresDansLeTotal(ContexteEvaluation& contexte, double enPlus)
{
    const F_CUMSAL* total = CSAL_X_Lire_Cum_sal(*contexte.cumuls, Cumul::HeuresPeriode);
    if (enPlus <= 0 || contexte.fiche->FP_Salaire_.Type != TypeSalaire::Horaire || !total ||
        !total->VB_.ElementCum.isTyped())
        return 0;
    const DayNumber debut = joursDuBulletin(contexte).debut;
    double duDebut = 0; // of the week that began on closed days
    for (const auto& [jour, siennes] : semainesEnPlus(contexte, Jours::Tous)) {
        if (jour < debut)
            enPlus -= siennes;
        else if (DonneLundiDeLaSemaine(jour) < debut)
            duDebut += siennes;
    }
    if (duDebut > 0 && manquaientAuMoisDAvant(contexte, duDebut))
        enPlus -= duDebut;
    if (enPlus <= 0)
        return 0;
    const double autres = heuresDuBulletin(contexte) - enPlus;
    return std::clamp(total->VB_.ElementCum.value() - autres, 0.0, enPlus);
}

double heuresSupOmisesAvant(ContexteEvaluation& contexte, double heuresSup)
{
    const Periode jours = joursDuBulletin(contexte);
    DayNumber debut = jours.debut;
    for (const F_GHRSAL& e : evenementsFinissant(contexte.donnees->file<F_GHRSAL>(),
                                                 contexte.salarie->SA_No_Salarie, jours)) {
        if (e.EV_FlagsControl.test(EtatEvenement::Impose) && !isCancelled(e))
            debut = std::min(debut, e.EV_PeriodeDebut.get());
    }
    const Periode avant{DonneDebutDeMois(debut), addDays(jours.debut, -1)};
    if (debut >= jours.debut || !sontPointes(contexte, avant, PostesConnus::QuandPayes))
        return 0;
    HistoriqueDePaie paie;
    lisLaPaieALHeure(contexte, paie, avant);
    if (paie.bulletins().empty())
        return 0;
    const double omises = somme(toutesSesHeures(contexte, avant, PostesConnus::QuandPayes)) -
                          heuresDeLaPaie(contexte, paie, avant);
    return omises < rounding ? 0 : std::min(omises, heuresSup);
}

} // namespace ravo

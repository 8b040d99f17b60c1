#include "core/payroll/remarks/payslip_remark.h"

#include "core/datamodel/tables/categories.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/law_figures.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/events/clocked_hours.h"
#include "core/payroll/events/day_table.h"
#include "core/payroll/events/hourly_pay.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/weighted_hours.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"

namespace ravo {

// Whoever works on the 1st of May is paid as much again (article L3133-6).
void remarkFirstOfMay(const BulletinCalcule& bulletin)
{
    constexpr int mai = 5;
    ContexteEvaluation& contexte = bulletin.contexte;
    const DayNumber jour = bulletin.periode.debut;
    if (DateDepuisJour(jour).mois != mai || jour != DonneDebutDeMois(jour))
        return;
    const F_RUB* rubrique = contexte.donnees->rubrique(Rubrique::MajorationDesFeries);
    if (!rubrique)
        return;
    const LigneBulletin ligne(*contexte.bulletin, *rubrique);
    // An older plan counts them at the rate of the other holidays.
    if (valueOrZero(contexte, "FER_COMPTE") != 0 && valueOf(contexte, "FER_POIDS"))
        return;
    const double heures = heuresDansLaJournee(contexte, jour);
    const double due = heures * CALCCST_LitValeurCumul(contexte, Cumul::SalaireHoraire);
    constexpr double rounding = 0.05;
    if (heures <= 0 || (ligne && ligne.valeur(Element::MontantSalarial) > due - rounding))
        return;
    const std::vector<F_GHRSAL> evenements =
        evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                              {addDays(jour, -1), jour});
    const bool noted = std::ranges::any_of(evenements, [&](const F_GHRSAL& e) {
        constexpr int minutesInADay = 24 * 60;
        const F_GHR* nature = contexte.donnees->nature(e.NE_CodeNature);
        const DayNumber fin = addDays(e.EV_PeriodeDebut, (finEnMinutes(e) - 1) / minutesInADay);
        return nature && nature->NE_BaseDeCalcul.test(OptionNature::BaseHeuresSup) &&
               !isCancelled(e) && fin >= jour;
    });
    if (noted)
        return bulletin.say(u"CAL1ER", formatAmount(heures), rubrique->RU_Intitule.text());
    // A week that has its public holidays counts before its hours are generated.
    const TableJours calendrier = CALCCST_ConstruitTableJours(
        contexte.donnees->file<F_GHRCAL>(), {jour, jour}, contexte.salarie->SA_No_Salarie);
    if (ligne && calendrier[jour].ferie)
        bulletin.say(u"CAL1EP", formatAmount(heures), rubrique->RU_Intitule.text());
}

// Public holidays cost nobody his pay after three months, nor the 1st of May anybody (articles
// L3133-3 and L3133-5). Who is paid by the hour types the hours that he worked, and may forget
// them.
void remarkUnpaidHolidays(const BulletinCalcule& bulletin)
{
    constexpr double twoDays = 16, joursOuvrables = 6, negligible = 0.01;
    ContexteEvaluation& contexte = bulletin.contexte;
    const F_RENSSAL& fiche = bulletin.fiche();
    if (fiche.FP_Salaire_.Type != TypeSalaire::Horaire || !heuresTapees(contexte) ||
        estOccasionnel(bulletin))
        return;
    // Without a planning nobody knows the days of whoever comes once or twice a week.
    const double semaine =
        heuresParSemaine(CALCCST_LitValeurCumul(contexte, Cumul::HoraireContrat));
    const double tapees = CALCCST_LitValeurCumul(contexte, Cumul::HeuresPeriode);
    if (tapees <= 0 || (semaine <= twoDays && valueOrZero(contexte, "JRS_SON_PL") == 0))
        return;
    const HeuresPrevues prevues(contexte, bulletin.periode);
    double feries = 0, autres = 0;
    for (const DayNumber day : joursDe(bulletin.periode)) {
        autres += prevues.employe(day, HeuresPrevues::MemeFermee);
        feries += heuresDuFeriePaye(fiche, prevues, day);
    }
    // Leave has its own pay, and so have the holidays of a stoppage.
    const double away =
        valueOrZero(contexte, "ABS_H_ICI") +
        CALCCST_LitValeurCumul(contexte, Cumul::CongesPris) * semaine / joursOuvrables;
    if (feries > negligible && tapees < autres - away + feries / 2)
        bulletin.say(u"CALFER", formatAmount(tapees), formatAmount(feries));
}

namespace {

// What his planning has in a week, from the first whole one on: the one before may have another
// contract.
struct SemainesPrevues {
    double moyenne = 0;
    double plusLongue = 0;
    bool deLAnnee = true; // those of the next one may not be planned yet
};

SemainesPrevues semainesPrevues(const BulletinCalcule& bulletin)
{
    constexpr int weeks = 12, days = 7; // any rotation of two, three or four
    const DayNumber lundi = DonneLundiDeLaSemaine(addDays(bulletin.periode.debut, days - 1));
    const DayNumber fin = addDays(lundi, weeks * days - 1);
    const HeuresPrevues prevues(bulletin.contexte, {lundi, fin});
    SemainesPrevues semaines{.deLAnnee = DateDepuisJour(lundi).annee == DateDepuisJour(fin).annee};
    for (int semaine = lundi; semaine <= fin; semaine += days) {
        double heures = 0;
        for (int jour = semaine; jour < semaine + days; ++jour)
            heures += prevues(DayNumber(jour), HeuresPrevues::CommeLesAutresJours);
        semaines.moyenne += heures / weeks;
        semaines.plusLongue = std::max(semaines.plusLongue, heures);
    }
    return semaines;
}

} // namespace

// The hours that a part-timer's planning has beyond his contract are paid by neither. Where it has
// fewer, a day of absence takes too much of the salary; up to 39 hours a week, the planning may
// have the legal ones.
void remarkPlanningBesideContract(const BulletinCalcule& bulletin)
{
    constexpr double usualMonth = 1.03, negligible = 0.5;
    ContexteEvaluation& contexte = bulletin.contexte;
    const F_RENSSAL& fiche = bulletin.fiche();
    const double contrat = CALCCST_LitValeurCumul(contexte, Cumul::HoraireContrat);
    const double duMois = valueOrZero(contexte, "H_DU_MOIS");
    const bool plus = estATempsPartiel(contrat) && duMois > contrat * usualMonth &&
                      valueOrZero(contexte, "H_COMPL") == 0;
    const bool moins = duMois < contrat && !estAuForfait(fiche) && !estIntermittent(fiche);
    if (fiche.FP_Salaire_.Type == TypeSalaire::Horaire || (!plus && !moins) ||
        valueOrZero(contexte, "JRS_SON_PL") == 0 ||
        aUneAnneeDecoupee(contexte, bulletin.periode.debut))
        return;
    const double duContrat = heuresParSemaine(contrat);
    const SemainesPrevues semaines = semainesPrevues(bulletin);
    const double attendu = std::min(duContrat, Loi::heuresParSemaine) - negligible;
    const QString parSemaine = formatAmount(semaines.moyenne);
    if (plus && semaines.moyenne > duContrat + negligible)
        bulletin.say(u"CALPLC", parSemaine, formatAmount(duContrat), formatAmount(contrat));
    else if (moins && semaines.moyenne < attendu &&
             (semaines.deLAnnee || semaines.plusLongue < attendu))
        bulletin.say(u"CALPLM", parSemaine, formatAmount(duContrat), formatAmount(contrat));
}

} // namespace ravo

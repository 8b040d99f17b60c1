#include "core/payroll/events/hours_without_effect.h"

#include "core/datamodel/tables/categories.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/employees/working_time.h"
#include "core/payroll/events/changed_contract.h"
#include "core/payroll/events/hourly_pay.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/settled_overtime.h"
#include "core/payroll/events/suspended_days.h"
#include "core/payroll/events/unpaid_hours.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/texts.h"

#include <QScopedValueRollback>

#include <algorithm>
#include <cmath>
#include <set>

namespace ravo {
namespace {

// The overtime of a closed week is settled again by itself, unless somebody had typed it.
void reportHeuresTardives(ContexteEvaluation& contexte, const std::vector<F_GHRSAL>& evenements,
                          Periode periode)
{
    const auto isLate = [&](const F_GHRSAL& e) {
        const F_GHR* nature = contexte.donnees->nature(e.NE_CodeNature);
        return nature && nature->NE_BaseDeCalcul.test(OptionNature::BaseHeuresSup) &&
               !isCancelled(e) && isValued(e) &&
               e.EV_PeriodeFin <= contexte.fiche->FP_GHR_DateDerEnregHS &&
               contient(periode, e.EV_DateValidite);
    };
    const auto late = std::ranges::find_if(evenements, isLate);
    // A part-timer's are extra hours.
    if (late == evenements.end() || prendSesPointages(contexte) ||
        estATempsPartiel(contexte, contratConvenu(contexte, late->EV_PeriodeDebut).heures))
        return;
    const QScopedValueRollback known(contexte.evaluees, {});
    for (const HeuresSupARetaper& each :
         heuresSupARetaper(contexte, parametresHeuresSup(*contexte.donnees, *contexte.fiche))) {
        if (const F_GHR* nature = contexte.donnees->nature(each.nature))
            contexte.report(programText(u"CAL73").arg(
                FormateDate(each.jours.debut), FormateDate(each.jours.fin),
                formatAmount(each.heures), nature->NE_Intitule.text()));
    }
}

// What a week has more than planned, or less, and that changes the pay of nobody who has the hours
// of his contract.
class SemaineSansEffet {
public:
    SemaineSansEffet(ContexteEvaluation& contexte, DayNumber jour)
        : contexte_(contexte), jours_{DonneLundiDeLaSemaine(jour), DonneDimancheDeLaSemaine(jour)},
          evenements_(evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(),
                                            contexte.salarie->SA_No_Salarie, jours_))
    {
        std::erase_if(evenements_, isCancelled);
        const HeuresPrevues prevues(contexte, jours_);
        const JoursSuspendus estSuspendu(*contexte.fiche);
        for (const DayNumber each : joursDe(jours_)) {
            const bool suspendu = estSuspendu(each);
            double faites = 0;
            bool connues = false;
            for (const F_GHRSAL& e : evenements_) {
                if (e.EV_PeriodeDebut != each || e.NE_CodeNature != parametresTemps().NatureHTrav ||
                    (suspendu && estCommePrevu(e)))
                    continue;
                connues = true;
                faites += e.EV_Valeur;
            }
            // The hours of his contract have a public holiday, whether he works on it or not.
            const double feriees = suspendu ? 0 : heuresDuFeriePaye(*contexte.fiche, prevues, each);
            const double payees =
                suspendu ? 0 : prevues.employe(each) + std::clamp(faites, 0.0, feriees);
            const double ecart = connues ? faites - payees : 0;
            if (ArrondiDecimales(2, ecart) == 0 || reachesPayslip(each))
                continue;
            premier_ = premier_ != 0 ? premier_ : each;
            heures_ += ecart;
        }
    }

    // 0 when its extra hours are all that it has.
    DayNumber premierJour(DayNumber finDuBulletin) const
    {
        constexpr double negligible = 0.01;
        if (std::abs(heures_) < negligible)
            return 0;
        const double contrat = contratConvenu(contexte_, jours_.debut).heures;
        // The overtime of a week is on the payslip that has its last day.
        if (heures_ > 0 && !estSousLesHeuresLegales(contrat) && jours_.fin > finDuBulletin)
            return 0;
        if (heures_ > 0 && !estIntermittent(*contexte_.fiche)) {
            const QScopedValueRollback known(contexte_.evaluees, {});
            const HeuresNonPayees enPlus = heuresNonPayees(
                contexte_, parametresHeuresSup(*contexte_.donnees, *contexte_.fiche), jours_);
            const double payees = enPlus.auDelaDuContrat.heures + enPlus.auDelaDuPlanning.heures;
            return std::abs(heures_ - payees) < negligible ? 0 : premier_;
        }
        return premier_;
    }

private:
    // By an absence, or as overtime.
    bool reachesPayslip(DayNumber jour) const
    {
        return std::ranges::any_of(evenements_, [&](const F_GHRSAL& e) {
            const F_GHR* nature = contexte_.donnees->nature(e.NE_CodeNature);
            return nature && contient({e.EV_PeriodeDebut, e.EV_PeriodeFin}, jour) &&
                   (nature->NE_TypeNombre == TypeNature::Absences ||
                    nature->NE_TypeNombre == TypeNature::HeuresSupplementaires);
        });
    }

    ContexteEvaluation& contexte_;
    const Periode jours_;
    std::vector<F_GHRSAL> evenements_;
    DayNumber premier_ = 0;
    double heures_ = 0;
};

// Whether the payslips of that closed month paid the hours of his contract, or nothing while it was
// suspended: others were typed, and may have had those of the day.
bool aEuSonHoraire(ContexteEvaluation& contexte, DayNumber jour)
{
    constexpr double rounding = 0.01;
    if (JoursSuspendus(*contexte.fiche)(jour))
        return true;
    const Periode mois{DonneDebutDeMois(jour), DonneFinDeMois(jour)};
    HistoriqueDePaie paie;
    paie.readEarlier(*contexte.salarie, mois);
    return std::abs(paie.cumul(Cumul::HeuresPeriode, mois) - contratDuJour(contexte, jour).heures) <
           rounding;
}

// Who is paid by the hour has the hours of the period, unless they are typed.
void reportHeuresDeLaPeriode(ContexteEvaluation& contexte, const std::vector<F_GHRSAL>& evenements,
                             Periode periode)
{
    const F_CUMSAL* payees = CSAL_X_Lire_Cum_sal(*contexte.cumuls, Cumul::HeuresPeriode);
    if (contexte.fiche->FP_Salaire_.Type != TypeSalaire::Horaire ||
        (payees && payees->VB_.ElementCum.isTyped()) || prendSesPointages(contexte))
        return;
    std::set<DayNumber> semaines;
    for (const F_GHRSAL& e : evenements) {
        const DayNumber jour = e.EV_PeriodeDebut;
        // Those of a closed month count from the day on which they were told.
        const DayNumber compte = std::max(jour, e.EV_DateValidite.get());
        if (e.NE_CodeNature != parametresTemps().NatureHTrav || isCancelled(e) ||
            !contient(periode, compte) || !semaines.insert(DonneLundiDeLaSemaine(jour)).second ||
            (jour < periode.debut && !aEuSonHoraire(contexte, jour)))
            continue;
        if (const DayNumber named = SemaineSansEffet(contexte, jour).premierJour(periode.fin))
            return contexte.report(programText(u"CAL70").arg(FormateDate(named)));
    }
}

} // namespace

void reportHeuresSansEffet(ContexteEvaluation& contexte, const std::vector<F_GHRSAL>& evenements,
                           Periode periode)
{
    reportHeuresTardives(contexte, evenements, periode);
    reportHeuresDeLaPeriode(contexte, evenements, periode);
}

} // namespace ravo

#include "core/payroll/events/events_taken.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/events/open_days.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/events/days_given_back.h"
#include "core/payroll/events/payslip_events.h"
#include "core/payroll/events/recording.h"
#include "core/payroll/events/withheld_hours.h"

namespace ravo {

namespace {

// What earlier payslips withheld of days after a departure that was learnt late is given back on a
// payslip that follows his last one.
bool isAfterDeparture(const F_RENSSAL& fiche, const F_GHR* nature, const F_GHRSAL& evenement)
{
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    return depart != 0 && nature && nature->NE_TypeNombre == TypeNature::Absences &&
           evenement.EV_PeriodeDebut > depart && valeurEvenement(evenement) >= 0;
}

} // namespace

EvenementsPris::EvenementsPris(DonneesDePaie& donnees, const F_RENSSAL& fiche, DayNumber fin)
    : donnees_(donnees), fiche_(fiche), fin_(fin)
{
}

const Periode& EvenementsPris::directs() const
{
    if (!directs_)
        directs_ = {premierJourAPayer(fiche_), fin_};
    return *directs_;
}

const Periode& EvenementsPris::enregistres() const
{
    if (!enregistres_)
        enregistres_ = enregistresPourCeBulletin(donnees_, fiche_);
    return *enregistres_;
}

// Those that were recorded before the company let all of them act directly stay so.
bool EvenementsPris::needsRecording(const F_GHR* nature, const F_GHRSAL& evenement) const
{
    if (nature && nature->NE_ImpactDirect)
        return false;
    return !agitSurLeBulletin(nature) || contient(enregistres(), evenement.EV_DateValidite) ||
           (evenement.EV_DateValidite < enregistres().debut &&
            estNoteSurLeBulletin(donnees_, evenement));
}

// Counted by the day, it may end after the payslip.
bool EvenementsPris::hasDaysHere(const F_GHRSAL& evenement) const
{
    return std::ranges::any_of(valorisationsDe(donnees_, evenement), [this](const auto& ligne) {
        return contient(directs(), ligne.VG_DateValidite);
    });
}

Prise EvenementsPris::prise(const F_GHRSAL& evenement) const
{
    const F_GHR* nature = donnees_.nature(evenement.NE_CodeNature);
    const DayNumber validite = evenement.EV_DateValidite;
    if (isCancelled(evenement))
        return Prise::Annulee;
    const bool recorded = needsRecording(nature, evenement);
    if (validite < (recorded ? enregistres() : directs()).debut)
        return Prise::DejaPayee;
    if (isAfterDeparture(fiche_, nature, evenement))
        return Prise::ApresLeDepart;
    if (precedeLEmbauche(donnees_, fiche_, evenement))
        return Prise::AvantLEmbauche;
    if (recorded)
        return validite <= enregistres().fin ? Prise::Enregistree : Prise::AEnregistrer;
    if (isValued(evenement))
        return validite <= directs().fin || hasDaysHere(evenement) ? Prise::Ici : Prise::PlusTard;
    // Later payslips look only at those that are valid in their own period.
    const bool isOverLater =
        evenement.EV_PeriodeDebut != 0 && evenement.EV_PeriodeFin > directs().fin;
    return isOverLater && validite <= directs().fin ? Prise::Oubliee : Prise::PlusTard;
}

bool EvenementsPris::estIci(const F_GHRSAL& evenement) const
{
    const Prise sienne = prise(evenement);
    return sienne == Prise::Ici || sienne == Prise::Enregistree;
}

DayNumber validiteDuJour(const F_GHR* nature, const F_RENSSAL& fiche, DayNumber jour)
{
    const bool passee = nature && nature->NE_TypeNombre == TypeNature::Absences &&
                        jour < SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    return passee && jour < premierJourRegleIci(fiche)
               ? jour
               : std::max(jour, premierJourOuvert(nature, fiche));
}

F_GHRSAL copieAValoriser(ContexteEvaluation& contexte, F_GHRSAL evenement)
{
    const F_GHR* nature = contexte.donnees->nature(evenement.NE_CodeNature);
    evenement.NoEnreg = 0;
    evenement.IdGHrSal = 0;
    evenement.EV_DateCreation = 0;
    evenement.EV_Valeur = 0;
    evenement.EV_FlagsControl = {};
    evenement.EV_DateValidite = validiteDuJour(nature, *contexte.fiche, evenement.EV_PeriodeFin);
    return evenement;
}

std::vector<F_GHRSAL> absencesPassees(ContexteEvaluation& contexte, DayNumber avant,
                                      bool (*estDuGenre)(DonneesDePaie&, const F_GHR&))
{
    DonneesDePaie& donnees = *contexte.donnees;
    const F_RENSSAL& fiche = *contexte.fiche;
    const DayNumber cloture = fiche.FP_Salaire_.DateDeCloture;
    std::vector<F_GHRSAL> passees;
    if (cloture == 0 && avant <= contexte.debutPeriode)
        return passees;
    const EvenementsPris pris(donnees, fiche, contexte.finPeriode);
    for (F_GHRSAL e : evenementsValides(donnees.file<F_GHRSAL>(), fiche.SA_No_Salarie,
                                        addDays(cloture, 1), contexte.finPeriode)) {
        const Periode jours = joursComptes(e);
        const F_GHR* nature = donnees.nature(e.NE_CodeNature);
        if (jours.debut == 0 || jours.debut >= avant || !nature || !estDuGenre(donnees, *nature) ||
            !pris.estIci(e))
            continue;
        e.EV_PeriodeDebut = jours.debut;
        e.EV_PeriodeFin = jours.fin;
        passees.push_back(e);
    }
    return passees;
}

} // namespace ravo

// Who is paid for his hours alone, and for which holidays.
#include "core/payroll/events/hourly_pay.h"

#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/tables/categories.h"
#include "core/datamodel/tables/contract_kinds.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/predefined_value.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/employees/seniority.h"
#include "core/payroll/events/clocked_hours.h"
#include "core/payroll/events/company_calendar.h"
#include "core/payroll/events/hourly_days.h"
#include "core/payroll/events/hours_paid_as_work.h"
#include "core/payroll/events/known_absences.h"
#include "core/payroll/events/weighted_hours.h"
#include "core/payroll/events/worked_shifts.h"
#include "core/runtime/calendar.h"

#include <algorithm>

namespace ravo {

bool estOccasionnel(DonneesDePaie& donnees, const F_RENSSAL& fiche)
{
    constexpr QStringView endsWithAnIndemnity = u"1";
    const F_TAB* nature =
        donnees.entreeDeTable(TypeTable::NatureContrat, fiche.FP_Contrat_.Nature.text());
    return nature && nature->TA_NatureDeContrat == DureeDeterminee && !estApprentissage(*nature) &&
           !estProfessionnalisation(*nature) &&
           nature->TA_CodeBilanSocial.text().trimmed() != endsWithAnIndemnity;
}

bool estPayeDeSesSeulesHeures(DonneesDePaie& donnees, const F_RENSSAL& fiche)
{
    return fiche.FP_Salaire_.Type == TypeSalaire::Horaire &&
           (estIntermittent(fiche) || estOccasionnel(donnees, fiche));
}

bool estUnExtra(DonneesDePaie& donnees, const F_RENSSAL& fiche)
{
    constexpr QStringView paysForTrainingAlone = u"3"; // as no other kind of contract does
    const F_TAB* nature =
        donnees.entreeDeTable(TypeTable::NatureContrat, fiche.FP_Contrat_.Nature.text());
    return nature && nature->TA_CodeBilanSocial.text().trimmed() == paysForTrainingAlone &&
           estOccasionnel(donnees, fiche);
}

bool luiPaieSesFeries(const F_RENSSAL& fiche, DayNumber jour)
{
    constexpr int threeMonths = 3;
    return estLePremierMai(jour) ||
           !isBefore(jour, AjouteMois(debutDeLAnciennete(fiche), threeMonths));
}

double heuresDuFeriePaye(const F_RENSSAL& fiche, const HeuresPrevues& prevues, DayNumber jour)
{
    return luiPaieSesFeries(fiche, jour)
               ? prevues.employe(jour, HeuresPrevues::CommeLesAutresJours) -
                     prevues.employe(jour, HeuresPrevues::MemeFermee)
               : 0;
}

namespace {

// His clock alone then tells how long that night was.
bool aPointeApresMinuit(ContexteEvaluation& contexte, DayNumber jour, PostesConnus connus)
{
    return contexte.fiche->FP_GHR_CodePAM.isBlank() &&
           std::ranges::any_of(evenementsConnus(contexte, {jour, jour}, connus),
                               [=](const F_GHRSAL& e) {
                                   return e.EV_PeriodeDebut == jour && estUnPointage(e) &&
                                          e.EV_Valeur > 0 && dernierJourDuPoste(e) > jour;
                               });
}

} // namespace

double heuresDeNuitFeriees(ContexteEvaluation& contexte, const HeuresPrevues& prevues,
                           DayNumber jour, double faites, PostesConnus connus)
{
    const DayNumber lendemain = addDays(jour, 1);
    if (faites <= 0 || !prevues.estFerieChome(lendemain) ||
        !luiPaieSesFeries(*contexte.fiche, lendemain) || aPointeApresMinuit(contexte, jour, connus))
        return 0;
    const AilleursParJour ailleurs = heuresPayeesCommeTravail(
        contexte, evenementsConnus(contexte, {jour, jour}, connus), connus);
    const auto payees = ailleurs.find(jour);
    const double manquantes =
        prevues.employe(jour) - faites - (payees == ailleurs.end() ? 0 : payees->second.heures);
    return manquantes <= 0
               ? 0
               : std::min(manquantes, heuresApresMinuit(contexte, jour, PostesConnus::CommePrevu));
}

} // namespace ravo

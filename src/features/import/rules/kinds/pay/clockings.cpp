#include "features/import/rules/kinds/pay/clockings.h"

#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/events/clocked_hours.h"

namespace ravo {
namespace {

struct Poste {
    int debut = 0;
    int fin = 0;
};
constexpr int jour = 24 * 60;

// In minutes of the day that it begins on: a night ends the day after.
Poste posteDe(const F_GHRSAL& heures)
{
    const int debut = heures.EV_HeureDebut, fin = heures.EV_HeureFin;
    return {debut, fin < debut ? fin + jour : fin};
}

// The first may have been clocked in several parts, with time between them.
bool seRecouvrent(const F_GHRSAL& premieres, const F_GHRSAL& heures)
{
    const Poste premier = posteDe(premieres), second = posteDe(heures);
    constexpr double minutes = 60;
    return premier.debut < premier.fin && second.debut < premier.fin &&
           premier.debut < second.fin && !premieres.CT_Nombre.isCode() &&
           premieres.CT_Nombre.value() == (premier.fin - premier.debut) / minutes;
}

bool isAvantOuApres(const F_GHRSAL& seconde, const F_GHRSAL& premiere)
{
    const Poste premier = posteDe(premiere), second = posteDe(seconde);
    return second.debut != second.fin && !premiere.CT_Nombre.isCode() &&
           !seconde.CT_Nombre.isCode() &&
           (second.debut >= premier.fin || second.fin <= premier.debut);
}

double heuresDuJour(const ContexteEvaluation& contexte, const F_GHRSAL& pointage)
{
    double heures = 0;
    for (const F_GHRSAL& e :
         evenementsDuJour(contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                          pointage.NE_CodeNature, pointage.EV_PeriodeDebut))
        heures += e.CT_Nombre.value();
    return heures;
}

} // namespace

void PointagesLus::take(const F_GHRSAL& pointage)
{
    const Journee journee{lu_.matricule, pointage.NE_CodeNature.text(), pointage.EV_PeriodeDebut,
                          pointage.EV_PeriodeFin};
    aEcrire_.insert(journee);
    std::vector<Pointage>& siens = journees_[journee];
    const auto premier = std::ranges::find_if(siens, [&](const Pointage& each) {
        return estDuMemeChantier(each.heures, pointage) || seRecouvrent(each.heures, pointage);
    });
    if (premier == siens.end()) {
        siens.push_back({lu_.journal.ligne, pointage});
        return;
    }
    F_GHRSAL& heures = premier->heures;
    if (!isAvantOuApres(pointage, heures)) {
        lu_.journal.avertit(texteErreur(ErreurImportation::ValeurRemplacee).arg(premier->ligne));
        *premier = {lu_.journal.ligne, pointage};
        return;
    }
    heures.CT_Nombre =
        Operand::ofValue(heures.CT_Nombre.value() + pointage.CT_Nombre.value(), Operand::Entered);
    const Poste premiere = posteDe(heures), seconde = posteDe(pointage);
    heures.EV_HeureDebut = std::min(premiere.debut, seconde.debut);
    heures.EV_HeureFin = std::max(premiere.fin, seconde.fin) % jour;
}

bool PointagesLus::write(ContexteEvaluation& contexte, std::vector<F_GHRSAL>& saisis)
{
    return std::ranges::all_of(aEcrire_, [&](const Journee& journee) {
        std::vector<F_GHRSAL> heures;
        for (const Pointage& each : journees_.at(journee)) {
            lu_.journal.ligne = each.ligne;
            heures.push_back(each.heures);
        }
        const double avant = heuresDuJour(contexte, heures.front());
        if (!enregistreLesPointages(contexte, heures, saisis))
            return false;
        if (heuresDuJour(contexte, heures.front()) == avant)
            return true;
        if (estHorsDuContrat(contexte, heures.front()))
            lu_.journal.avertit(ErreurImportation::HorsDuContrat);
        else if (departDejaPaye(*contexte.fiche))
            lu_.journal.avertit(ErreurImportation::DepartDejaPaye);
        return true;
    });
}

} // namespace ravo

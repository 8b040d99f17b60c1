#include "core/payroll/calculation/kept_hours_price.h"

#include "core/payroll/calculation/daily_allowances.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/predefined_value.h"
#include "core/payroll/events/changed_contract.h"
#include "core/payroll/events/planned_overtime.h"
#include "core/runtime/calendar.h"

#include <algorithm>

namespace ravo {

PrixDesHeures::PrixDesHeures(ContexteEvaluation& contexte, std::vector<F_GHRSAL> evenements,
                             double moyen)
    : moyen_(moyen)
{
    if (std::erase_if(evenements, [](const F_GHRSAL& e) { return valeurEvenement(e) < 0; }) > 0)
        moyen_ = 0;
    Periode jours{DateSansFin, PremierJour};
    for (const F_GHRSAL& e : evenements)
        jours = {std::min(jours.debut, e.EV_PeriodeDebut.get()),
                 std::max(jours.fin, e.EV_PeriodeFin.get())};
    if (evenements.empty() ||
        (moyen_ != 0 && DonneDebutDeMois(jours.debut) == DonneDebutDeMois(jours.fin) &&
         !changeDeContrat(contexte, jours)))
        return;
    const auto absences = retenuParJour(contexte, evenements, jours);
    for (const auto& [jour, absence] : absences) {
        if (!prixDu(jour))
            parContrat_.push_back(prixDesJours(contexte, jour));
    }
    double heures = 0, total = 0;
    for (PrixDUneHeure& each : parContrat_) {
        double siennes = 0, heuresSup = 0; // which the salary doesn't pay
        for (const auto& [jour, absence] : absences)
            siennes += contient(each.jours, jour) ? absence.heures : 0;
        for (const F_GHRSAL& e : evenements)
            heuresSup += heuresSupDeLAbsence(contexte, e, each.jours);
        if (siennes > 0)
            each.prix *= std::clamp(1 - heuresSup / siennes, 0.0, 1.0);
        heures += siennes;
        total += siennes * each.prix;
    }
    if (moyen_ == 0 || total == 0)
        return;
    for (PrixDUneHeure& each : parContrat_)
        each.prix *= moyen * heures / total;
}

double PrixDesHeures::operator()(DayNumber jour) const
{
    const PrixDUneHeure* sien = prixDu(jour);
    return sien ? sien->prix : moyen_;
}

const PrixDUneHeure* PrixDesHeures::prixDu(DayNumber jour) const
{
    const auto sien = std::ranges::find_if(
        parContrat_, [=](const PrixDUneHeure& each) { return contient(each.jours, jour); });
    return sien == parContrat_.end() ? nullptr : &*sien;
}

} // namespace ravo

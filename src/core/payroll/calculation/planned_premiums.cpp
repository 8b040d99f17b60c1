#include "core/payroll/calculation/planned_premiums.h"

#include "core/payroll/calculation/worked_sundays.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/constants/predefined_value.h"
#include "core/payroll/events/changed_contract.h"
#include "core/payroll/events/counted_absence.h"
#include "core/payroll/events/events_taken.h"
#include "core/payroll/events/weighted_hours.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"

#include <algorithm>

namespace ravo {

namespace {

// A weekend team has its Sundays in another bonus, and no line for them.
bool estSurSonBulletin(const ContexteEvaluation& contexte, const char* nombre)
{
    return std::ranges::any_of(contexte.donnees->rubriquesActives(), [&](const F_RUB* rubrique) {
        const Operand& compte = operandeDeRubrique(*rubrique, Element::Nombre);
        return compte.isCode() && compte.code().text().trimmed() == QLatin1StringView(nombre) &&
               LigneBulletin(*contexte.bulletin, *rubrique).estActive();
    });
}

// As many hours as would cost the same without a premium.
double heuresDeMajoration(ContexteEvaluation& contexte, Periode jours)
{
    constexpr struct {
        int ponderation;
        const char* compte;
        const char* nombre;
        const char* taux;
    } majorations[] = {{101, "DIM_COMPTE", "DIM_NOMBRE", "TX_DIMANCH"},
                       {102, "FER_COMPTE", "FER_NOMBRE", "TX_FERIE"},
                       {103, "NUI_COMPTE", "NUI_NOMBRE", "TX_NUIT"}};
    double heures = 0;
    for (const auto& [ponderation, compte, nombre, taux] : majorations) {
        if (valueOf(contexte, compte).value_or(0) == 0)
            continue;
        const double majorees = heuresPeseesPrevues(contexte, ponderation, jours);
        if (majorees != 0 && estSurSonBulletin(contexte, nombre))
            heures += majorees * valueOf(contexte, taux).value_or(0) / 100;
    }
    return heures;
}

} // namespace

double majorationsPrevues(ContexteEvaluation& contexte, Periode jours)
{
    const double heures = heuresDeMajoration(contexte, jours);
    const auto taux = [&] {
        const Periode payes = joursDuBulletin(contexte);
        return changeDeContrat(contexte, payes) || jours.fin < payes.debut
                   ? tauxHoraireDu(contexte, jours.debut)
                   : valueOf(contexte, "TAUX_HOR").value_or(0);
    };
    return (heures == 0 ? 0 : heures * taux()) + plannedSundayPay(contexte, jours);
}

double majorationsDesJours(ContexteEvaluation& contexte, Periode jours, DayNumber contrat)
{
    const double heures = heuresDeMajoration(contexte, jours);
    return (heures == 0 ? 0 : heures * contratDuJour(contexte, contrat).tauxHoraire) +
           plannedSundayPay(contexte, jours);
}

double majorationsDUnJourDeConge(ContexteEvaluation& contexte)
{
    constexpr double unknown = -1;
    double majorations = 0, jours = 0;
    for (const F_GHRSAL& conge :
         absencesPassees(contexte, addDays(contexte.finPeriode, 1), estUnConge)) {
        const Periode siens{conge.EV_PeriodeDebut, conge.EV_PeriodeFin};
        if (valeurEvenement(conge) <= 0)
            continue;
        if (HeuresPrevues(contexte, siens).selonLeContrat(siens.debut))
            return unknown;
        majorations += majorationsPrevues(contexte, siens);
        jours += valeurEvenement(conge);
    }
    return jours == 0 ? unknown : majorations / jours;
}

std::map<DayNumber, double> joursPerdus(ContexteEvaluation& contexte, Periode bulletin)
{
    constexpr int monthsBack = 12; // of absences that were learnt late
    Periode jours{AjouteMois(bulletin.debut, -monthsBack), bulletin.fin};
    std::vector<F_GHRSAL> evenements = evenementsDeLaPeriode(
        contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie, jours);
    std::erase_if(evenements, [&](const F_GHRSAL& e) {
        return valeurEvenement(e) <= 0 || !contient(bulletin, e.EV_DateValidite);
    });
    std::map<DayNumber, double> perdus;
    if (evenements.empty())
        return perdus;
    jours.debut = std::ranges::min(evenements, {}, &F_GHRSAL::EV_PeriodeDebut).EV_PeriodeDebut;
    const HeuresPrevues prevues(contexte, jours);
    for (const auto& [jour, absence] : absencesParJour(contexte, evenements, jours)) {
        const double duJour = prevues(jour, HeuresPrevues::CommeLesAutresJours);
        if (absence.heures > 0 && duJour > 0)
            perdus[jour] = std::min(absence.heures / duJour, 1.0);
    }
    return perdus;
}

double majorationsPerdues(ContexteEvaluation& contexte, Periode bulletin)
{
    double heures = 0, forfaits = 0;
    for (const auto& [jour, part] : joursPerdus(contexte, bulletin)) {
        heures += heuresDeMajoration(contexte, {jour, jour}) * part;
        forfaits += plannedSundayPay(contexte, {jour, jour}) * part;
    }
    return ArrondiDecimales(
        contexte.decimales.montant,
        forfaits + (heures == 0 ? 0 : heures * contratDuJour(contexte, bulletin.fin).tauxHoraire));
}

} // namespace ravo

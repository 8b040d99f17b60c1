#include "core/payroll/calculation/planned_premiums.h"

#include "core/payroll/calculation/worked_sundays.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/constants/predefined_value.h"
#include "core/payroll/events/changed_contract.h"
#include "core/payroll/events/counted_absence.h"
#include "core/payroll/events/leave_prices.h"
#include "core/payroll/events/planned_overtime.h"
#include "core/payroll/events/weighted_hours.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"

#include <algorithm>
#include <cmath>

namespace ravo {

namespace {

constexpr double negligible = 0.005;

// A weekend team has its Sundays in another bonus, and no line for them.
bool estSurSonBulletin(const ContexteEvaluation& contexte, const char* nombre)
{
    return std::ranges::any_of(contexte.donnees->rubriquesActives(), [&](const F_RUB* rubrique) {
        const Operand& compte = operandeDeRubrique(*rubrique, Element::Nombre);
        return compte.isCode() && compte.code().text().trimmed() == QLatin1StringView(nombre) &&
               LigneBulletin(*contexte.bulletin, *rubrique).estActive();
    });
}

struct Majoration {
    int ponderation;
    const char* compte;
    const char* nombre;
    const char* taux;
    const char* tauxDAvant = taux; // that of an older plan
};
constexpr Majoration dimanches{101, "DIM_COMPTE", "DIM_NOMBRE", "DIM_TAUX", "TX_DIMANCH"},
    feries{102, "FER_COMPTE", "FER_NOMBRE", "FER_TAUX", "TX_FERIE"},
    nuits{103, "NUI_COMPTE", "NUI_NOMBRE", "TX_NUIT"};

// As many hours as would cost the same without a premium.
double heuresDe(ContexteEvaluation& contexte, const Majoration& majoration, Periode jours,
                PostesConnus connus = PostesConnus::CommePrevu)
{
    if (valueOf(contexte, majoration.compte).value_or(0) == 0)
        return 0;
    const double majorees = heuresPesees(contexte, majoration.ponderation, jours, connus);
    if (majorees == 0 || !estSurSonBulletin(contexte, majoration.nombre))
        return 0;
    const std::optional<double> taux = valueOf(contexte, majoration.taux);
    return majorees * (taux ? *taux : valueOrZero(contexte, majoration.tauxDAvant)) / 100;
}

// A certificate asks for those of closed payslips, and maybe before the open one is calculated.
double auPrixDesJours(ContexteEvaluation& contexte, double heures, Periode jours)
{
    if (heures == 0)
        return 0;
    const Periode payes = joursDuBulletin(contexte);
    const DayNumber ouverte =
        std::max(payes.debut, contexte.fiche->FP_Salaire_.DebutPeriodePaie.get());
    const double duBulletin = changeDeContrat(contexte, payes) || jours.fin < ouverte
                                  ? 0
                                  : valueOf(contexte, "TAUX_HOR").value_or(0);
    return heures * (duBulletin != 0 ? duBulletin : tauxHoraireDu(contexte, jours.debut));
}

} // namespace

double heuresDeMajoration(ContexteEvaluation& contexte, Periode jours, PostesConnus connus)
{
    double heures = 0;
    for (const Majoration& each : {dimanches, feries, nuits})
        heures += heuresDe(contexte, each, jours, connus);
    return heures;
}

double heuresDesDimanchesEtNuits(ContexteEvaluation& contexte, Periode jours, PostesConnus connus)
{
    return heuresDe(contexte, dimanches, jours, connus) + heuresDe(contexte, nuits, jours, connus);
}

double majorationsPrevues(ContexteEvaluation& contexte, Periode jours)
{
    return auPrixDesJours(contexte, heuresDeMajoration(contexte, jours), jours) +
           plannedSundayPay(contexte, jours);
}

double majorationsDesJours(ContexteEvaluation& contexte, Periode jours, DayNumber contrat)
{
    const double heures = heuresDeMajoration(contexte, jours);
    return (heures == 0 ? 0 : heures * contratDuJour(contexte, contrat).tauxHoraire) +
           plannedSundayPay(contexte, jours);
}

double heuresSupPerdues(ContexteEvaluation& contexte, const F_GHRSAL& absence, Periode jours)
{
    const double heures = heuresSupMajorees(contexte, absence, jours);
    const double paye = heures == 0 ? 0 : contratDuJour(contexte, jours.debut).tauxHoraire;
    return paye > 0 ? heures * paye : auPrixDesJours(contexte, heures, jours);
}

double majorationsDUnJourDeConge(ContexteEvaluation& contexte)
{
    constexpr double unknown = -1;
    double majorations = 0, jours = 0;
    for (const F_GHRSAL& conge : congesAPayer(contexte)) {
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

double feriesDUnJourDeConge(ContexteEvaluation& contexte)
{
    if (valueOrZero(contexte, feries.compte) == 0 && valueOrZero(contexte, "FER_PRIX") == 0)
        return 0;
    double majorations = 0, jours = 0;
    for (const F_GHRSAL& conge : congesAPayer(contexte)) {
        const Periode siens{conge.EV_PeriodeDebut, conge.EV_PeriodeFin};
        const double nombre = valeurEvenement(conge);
        const double sien = auPrixDesJours(contexte, heuresDe(contexte, feries, siens), siens) +
                            plannedHolidayPay(contexte, siens);
        majorations += nombre < 0 ? -sien : sien;
        jours += nombre;
    }
    return std::abs(jours) < negligible ? 0 : majorations / jours;
}

std::map<DayNumber, double> joursPerdus(ContexteEvaluation& contexte, Periode jours)
{
    const std::vector<F_GHRSAL> evenements = evenementsDeLaPeriode(
        contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie, jours);
    std::map<DayNumber, double> perdus;
    if (evenements.empty())
        return perdus;
    const HeuresPrevues prevues(contexte, jours);
    for (const auto& [jour, absence] : absencesParJour(contexte, evenements, jours)) {
        const double duJour = prevues(jour, HeuresPrevues::CommeLesAutresJours);
        if (absence.heures > NegligibleAbsence && duJour > 0)
            perdus[jour] = std::min(absence.heures / duJour, 1.0);
    }
    return perdus;
}

double majorationsDesParts(ContexteEvaluation& contexte, const std::map<DayNumber, double>& parts,
                           DayNumber contrat)
{
    double heures = 0, forfaits = 0;
    for (const auto& [jour, part] : parts) {
        heures += heuresDeMajoration(contexte, {jour, jour}) * part;
        forfaits += plannedSundayPay(contexte, {jour, jour}) * part;
    }
    return ArrondiDecimales(
        contexte.decimales.montant,
        forfaits + (heures == 0 ? 0 : heures * contratDuJour(contexte, contrat).tauxHoraire));
}

} // namespace ravo

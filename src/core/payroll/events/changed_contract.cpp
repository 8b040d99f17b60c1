#include "core/payroll/events/changed_contract.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/histories/histories.h"
#include "core/datamodel/records/F_HST_SALAIRE.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/kept_values.h"
#include "core/payroll/constants/predefined_value.h"
#include "core/payroll/constants/whole_minutes.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/events/absence_prices.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"

#include <QScopedValueRollback>

namespace ravo {
namespace {

struct AncienContrat {
    Periode jours;
    ValeursDuContrat valeurs;
};

DayNumber dernierChangement(ContexteEvaluation& contexte, DayNumber date)
{
    return HST_ChercheALaDate(contexte.fichiers, TypeHistorique::Salaire, *contexte.fiche, date);
}

// Most employees have none since their last closing.
bool aChangeDepuis(ContexteEvaluation& contexte, DayNumber jour)
{
    const auto dernier = [&] {
        return std::optional<double>(dernierChangement(contexte, DateSansFin - 1));
    };
    return (contexte.garderResultats() ? contexte.donnees->cache.value("contract changed", dernier)
                                       : *dernier()) >= jour;
}

// Those that ended within these days, the latest one first. What changed with his hire or his
// departure has their dates, and counts for all his days. So does a change that is dated by the
// last day of a month, which is that of a closing, or by the first one.
std::vector<AncienContrat> anciensContrats(ContexteEvaluation& contexte, Periode jours)
{
    const F_RENSSAL& fiche = *contexte.fiche;
    const auto& presence = fiche.FP_Societe_;
    const DayNumber premier = std::max(jours.debut, addDays(presence.DateDEmbauche, 1));
    DayNumber date = addDays(jours.fin, -1);
    if (presence.DateDepart != 0)
        date = std::min(date, addDays(presence.DateDepart, -2));
    std::vector<AncienContrat> anciens;
    if (date < premier || !aChangeDepuis(contexte, premier))
        return anciens;
    for (; date >= premier; date = addDays(date, -1)) {
        date = dernierChangement(contexte, date);
        if (date < premier)
            break;
        const RecordFile historique = HST_OuvreHistoriqueSalarie(
            contexte.fichiers, TypeHistorique::Salaire, fiche.SA_Matricule);
        const F_HST_SALAIRE& avant = historique.as<F_HST_SALAIRE>();
        if (date == DonneDebutDeMois(date) || date == DonneFinDeMois(date) ||
            avant.AR_Salaire_.Type != fiche.FP_Salaire_.Type)
            continue;
        AncienContrat ancien{{jours.debut, date}, {}};
        ancien.valeurs.salaire = {avant.AR_SalaireBase, avant.AR_SalaireHoraire,
                                  avant.AR_HoraireBase, avant.AR_HoraireHebdo};
        if (!anciens.empty())
            anciens.back().jours.debut = addDays(date, 1);
        anciens.push_back(ancien);
    }
    return anciens;
}

// What these days are of all: by their contract, or, as a rate counts them, by their hours alone.
enum class Part { DuContrat, DesHeures };
double partDesJours(ContexteEvaluation& contexte, const HeuresPrevues& prevues, Periode tous,
                    Periode siens, Part part)
{
    const auto somme = [&](Periode jours) {
        double heures = 0;
        for (const DayNumber jour : joursDe(jours))
            heures += heuresDuPrix(prevues(jour, HeuresPrevues::CommeLesAutresJours));
        return heures;
    };
    const double toutes = part == Part::DesHeures
                              ? somme(tous)
                              : heuresSelonLeContratDu(contexte, siens.debut, tous, contratConvenu);
    return toutes > 0 ? somme(siens) / toutes
                      : (daysBetween(siens.debut, siens.fin) + 1.0) /
                            (daysBetween(tous.debut, tous.fin) + 1);
}

} // namespace

void ponderePaieDuContrat(ContexteEvaluation& contexte, std::initializer_list<int> cumuls)
{
    const Periode jours = joursDuBulletin(contexte);
    // A trial of a month that is closed already has the values that this month came to.
    if (jours.debut == 0 || jours.fin <= jours.debut ||
        jours.fin < SocieteCourante->DonnePAI().DonneMoisDePaie().debut)
        return;
    std::vector<AncienContrat> anciens = anciensContrats(contexte, jours);
    if (anciens.empty())
        return;
    const HeuresPrevues prevues(contexte, jours);
    const bool isRate = *cumuls.begin() == Cumul::SalaireHoraire;
    // Of a month that he begins or ends, the payslip then takes the part of its hours. Each
    // contract has its own in such a month.
    const Periode mois{DonneDebutDeMois(jours.debut), DonneFinDeMois(jours.debut)};
    const double duMois =
        isRate || jours == mois ? 0 : heuresDuSalaire(contexte, jours.debut, contratDuJour);
    const double aPayer = duMois > 0 ? prevues.somme(jours, HeuresPrevues::CommeLesAutresJours) : 0;
    const bool isCut = aPayer > 0;
    const auto partDe = [&](Periode siens) {
        return partDesJours(contexte, prevues, isCut ? mois : jours, siens,
                            isRate ? Part::DesHeures : Part::DuContrat) *
               (isCut ? duMois / aPayer : 1);
    };
    const double reste = partDe({addDays(anciens.front().jours.fin, 1), jours.fin});
    std::map<int, double> moyennes;
    for (const int numero : cumuls)
        moyennes[numero] = reste * CALCCST_LitValeurCumul(contexte, numero);
    for (AncienContrat& ancien : anciens) {
        const double part = partDe(ancien.jours);
        for (auto& [numero, moyenne] : moyennes)
            moyenne +=
                part * CALCCST_CalculUneConstante(contexte, *ancien.valeurs.operande(numero));
    }
    for (const auto& [numero, moyenne] : moyennes)
        CALCCST_EcritValeurCumul(contexte, numero, moyenne);
}

ContratDuJour contratConvenu(ContexteEvaluation& contexte, DayNumber jour)
{
    constexpr double rounding = 0.01;
    const ContratDuJour paye = contratDuJour(contexte, jour);
    const Periode jours{std::max(paye.jours.debut, DonneDebutDeMois(jour)),
                        std::min(paye.jours.fin, DonneFinDeMois(jour))};
    const std::vector<AncienContrat> anciens = anciensContrats(contexte, jours);
    if (anciens.empty())
        return paye;
    const auto agreed = [&](Periode siens, const ValeursSalaire& valeurs) {
        const auto valueOf = [&](const Operand& operande) {
            return CALCCST_CalculUneConstante(contexte, operande);
        };
        return ContratDuJour{siens, valueOf(valeurs.HoraireBase), valueOf(valeurs.SalaireBase),
                             valueOf(valeurs.SalaireHoraire)};
    };
    for (const AncienContrat& ancien : anciens) {
        if (contient(ancien.jours, jour))
            return agreed(ancien.jours, ancien.valeurs.salaire);
    }
    const Periode derniers{addDays(anciens.front().jours.fin, 1), paye.jours.fin};
    const ContratDuJour avant = agreed(derniers, anciens.front().valeurs.salaire);
    // A payslip that knew of no change has paid the former contract, and another one the mean.
    const bool wasUnknown = std::abs(paye.heures - avant.heures) < rounding &&
                            std::abs(paye.salaire - avant.salaire) < rounding;
    if (jour > contexte.fiche->FP_Salaire_.DateDeCloture || wasUnknown)
        return {derniers, paye.heures, paye.salaire, paye.tauxHoraire};
    ValeursSalaire valeurs =
        readValeursDuContrat(*contexte.cumuls, contexte.fiche->FP_Salaire_.Type).salaire;
    F_RENSSAL fiche = *contexte.fiche;
    HST_RestaureALaDate(contexte.fichiers, fiche, addDays(jour, -1),
                        EnsembleHistoriques().set(TypeHistorique::Salaire), &valeurs);
    return agreed(derniers, valeurs);
}

bool changeDeContrat(ContexteEvaluation& contexte, Periode jours)
{
    return jours.debut != 0 && jours.debut < jours.fin && !anciensContrats(contexte, jours).empty();
}

double tauxHoraireDu(ContexteEvaluation& contexte, DayNumber jour)
{
    const ContratDuJour paye = contratDuJour(contexte, jour);
    const ContratDuJour convenu = contratConvenu(contexte, jour);
    if (contexte.fiche->FP_Salaire_.Type == TypeSalaire::Horaire)
        return convenu.tauxHoraire;
    if (jour <= contexte.fiche->FP_Salaire_.DateDeCloture && convenu.jours == paye.jours)
        return paye.tauxHoraire;
    // How many hours without a premium that salary pays is what the plan says of its hours.
    const double duBulletin = CALCCST_LitValeurCumul(contexte, Cumul::HoraireContrat);
    const QScopedValueRollback known(contexte.evaluees, {});
    CALCCST_EcritValeurCumul(contexte, Cumul::HoraireContrat, convenu.heures);
    const double payees = valueOrZero(contexte, "HSC_TOTAL");
    CALCCST_EcritValeurCumul(contexte, Cumul::HoraireContrat, duBulletin);
    const double heures = payees > 0 ? payees : convenu.heures;
    return heures > 0 ? convenu.salaire / heures : 0;
}

} // namespace ravo

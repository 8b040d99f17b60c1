#include "core/payroll/events/changed_contract.h"

#include "core/datamodel/histories/histories.h"
#include "core/datamodel/records/F_HST_SALAIRE.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/kept_values.h"
#include "core/payroll/constants/predefined_value.h"
#include "core/payroll/constants/whole_minutes.h"
#include "core/payroll/employees/amendments.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/employees/working_time.h"
#include "core/payroll/events/absence_prices.h"
#include "core/payroll/events/hourly_pay.h"
#include "core/payroll/events/known_absences.h"
#include "core/payroll/events/planned_overtime.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"

#include <QScopedValueRollback>

#include <algorithm>
#include <array>
#include <numeric>
#include <ranges>

namespace ravo {
namespace {

constexpr double rounding = 0.01;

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
// last day of a month, which is that of a closing, or that came on the first one.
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
        const DayNumber nouveau = HST_JourDuNouveauSalaire(avant);
        if (nouveau == DonneDebutDeMois(nouveau) ||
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

std::vector<AncienContrat> anciensContratsDuBulletin(ContexteEvaluation& contexte)
{
    const Periode jours = joursDuBulletin(contexte);
    return jours.debut == 0 || jours.fin <= jours.debut ? std::vector<AncienContrat>()
                                                        : anciensContrats(contexte, jours);
}

// Of whoever is paid by his time clock, the hours that it tells; none when there are none at all.
std::vector<double> partsPointees(ContexteEvaluation& contexte,
                                  const std::vector<AncienContrat>& anciens)
{
    std::vector<double> parts;
    if (!estPayeAuPointage(contexte))
        return parts;
    for (const AncienContrat& ancien : std::views::reverse(anciens))
        parts.push_back(heuresAuTaux(contexte, ancien.jours));
    parts.push_back(heuresAuTaux(
        contexte, {addDays(anciens.front().jours.fin, 1), joursDuBulletin(contexte).fin}));
    const double toutes = std::accumulate(parts.begin(), parts.end(), 0.0);
    if (toutes <= 0)
        return {};
    for (double& part : parts)
        part /= toutes;
    return parts;
}

bool ontLesMemesHeures(ContexteEvaluation& contexte, const std::vector<AncienContrat>& anciens,
                       DayNumber fin)
{
    constexpr double negligible = 0.01;
    const double heures = contratConvenu(contexte, fin).heures;
    return std::ranges::all_of(anciens, [&](const AncienContrat& ancien) {
        return std::abs(contratConvenu(contexte, ancien.jours.fin).heures - heures) < negligible;
    });
}

// Other days of the week make neither more nor less of it (article L3242-1).
void completeLeMois(std::vector<double>& parts)
{
    const double toutes = std::accumulate(parts.begin(), parts.end(), 0.0);
    for (double& part : parts)
        part /= toutes > 0 ? toutes : 1;
}

// What each contract of the payslip has of it, in their order.
std::vector<double> partsDe(ContexteEvaluation& contexte, const std::vector<AncienContrat>& anciens,
                            Part part)
{
    if (part == Part::DesHeures) {
        if (const std::vector<double> pointees = partsPointees(contexte, anciens);
            !pointees.empty())
            return pointees;
    }
    const Periode jours = joursDuBulletin(contexte);
    const HeuresPrevues prevues(contexte, jours);
    // Of a month that he begins or ends, the payslip then takes the part of its hours. Each
    // contract has its own in such a month.
    const Periode mois{DonneDebutDeMois(jours.debut), DonneFinDeMois(jours.debut)};
    const double duMois = part == Part::DesHeures || jours == mois
                              ? 0
                              : heuresDuSalaire(contexte, jours.debut, contratDuJour);
    const double aPayer = duMois > 0 ? prevues.somme(jours, HeuresPrevues::CommeLesAutresJours) -
                                           HeuresSupPrevues(contexte, jours).somme(jours)
                                     : 0;
    const bool isCut = aPayer > 0;
    const auto partDe = [&](Periode siens) {
        return partDesJours(contexte, prevues, isCut ? mois : jours, siens, part) *
               (isCut ? duMois / aPayer : 1);
    };
    std::vector<double> parts;
    for (const AncienContrat& ancien : std::views::reverse(anciens))
        parts.push_back(partDe(ancien.jours));
    parts.push_back(partDe({addDays(anciens.front().jours.fin, 1), jours.fin}));
    if (part == Part::DuContrat && jours == mois && ontLesMemesHeures(contexte, anciens, jours.fin))
        completeLeMois(parts);
    return parts;
}

} // namespace

void ponderePaieDuContrat(ContexteEvaluation& contexte, std::initializer_list<int> cumuls)
{
    std::vector<AncienContrat> anciens = anciensContratsDuBulletin(contexte);
    if (anciens.empty())
        return;
    const bool isRate = *cumuls.begin() == Cumul::SalaireHoraire;
    const std::vector<double> parts =
        partsDe(contexte, anciens, isRate ? Part::DesHeures : Part::DuContrat);
    for (const int numero : cumuls) {
        double moyenne = parts.back() * CALCCST_LitValeurCumul(contexte, numero);
        for (std::size_t rank = 0; rank < anciens.size(); ++rank)
            moyenne += parts[rank] *
                       CALCCST_CalculUneConstante(
                           contexte, *anciens[anciens.size() - 1 - rank].valeurs.operande(numero));
        CALCCST_EcritValeurCumul(contexte, numero, moyenne);
    }
}

namespace {

// The payslip has hours or a salary that nobody agreed with him. Most have none, and read no
// history.
bool aUneMoyenne(ContexteEvaluation& contexte)
{
    constexpr double negligible = 1e-6;
    const DayNumber fin = joursDuBulletin(contexte).fin;
    if (fin <= contexte.fiche->FP_Salaire_.DateDeCloture)
        return false;
    const ContratDuJour convenu = contratDuJour(contexte, fin);
    const auto differs = [&](int numero, double valeur) {
        return std::abs(CALCCST_LitValeurCumul(contexte, numero) - valeur) > negligible;
    };
    return differs(Cumul::HoraireContrat, convenu.heures) ||
           differs(Cumul::SalaireMensuel, convenu.salaire);
}

} // namespace

std::vector<ContratDuJour> contratsDuBulletin(ContexteEvaluation& contexte)
{
    if (!aUneMoyenne(contexte))
        return {};
    const std::vector<AncienContrat> anciens = anciensContratsDuBulletin(contexte);
    std::vector<ContratDuJour> contrats;
    for (const AncienContrat& ancien : std::views::reverse(anciens))
        contrats.push_back(contratConvenu(contexte, ancien.jours.fin));
    if (!contrats.empty())
        contrats.push_back(contratConvenu(contexte, joursDuBulletin(contexte).fin));
    return contrats;
}

std::vector<double> partsDuBulletin(ContexteEvaluation& contexte)
{
    const std::vector<AncienContrat> anciens = anciensContratsDuBulletin(contexte);
    return anciens.empty() ? std::vector<double>() : partsDe(contexte, anciens, Part::DuContrat);
}

double sousLeContrat(ContexteEvaluation& contexte, const ContratDuJour& contrat,
                     const std::function<double()>& valeur)
{
    constexpr std::array numeros{Cumul::HoraireContrat, Cumul::SalaireMensuel,
                                 Cumul::SalaireHoraire};
    std::array<double, numeros.size()> duBulletin{};
    std::ranges::transform(numeros, duBulletin.begin(),
                           [&](int numero) { return CALCCST_LitValeurCumul(contexte, numero); });
    const QScopedValueRollback known(contexte.evaluees, {});
    const QScopedValueRollback alone(contexte.selonLesContrats, {});
    const auto put = [&](const std::array<double, numeros.size()>& valeurs) {
        for (std::size_t rank = 0; rank < numeros.size(); ++rank)
            CALCCST_EcritValeurCumul(contexte, numeros[rank], valeurs[rank]);
        contexte.evaluees.clear();
    };
    put({contrat.heures, contrat.salaire, contrat.tauxHoraire});
    if (contexte.fiche->FP_Salaire_.Type != TypeSalaire::Horaire) {
        // How many hours without a premium that salary pays is what the plan says of its hours.
        const double payees = valueOrZero(contexte, "HSC_TOTAL");
        const double heures = payees > 0 ? payees : contrat.heures;
        put({contrat.heures, contrat.salaire, heures > 0 ? contrat.salaire / heures : 0});
    }
    const double value = valeur();
    put(duBulletin);
    return value;
}

bool etaitPayeAutrement(ContexteEvaluation& contexte, DayNumber jour)
{
    if (!aChangeDepuis(contexte, jour))
        return false;
    const auto compute = [&] {
        F_RENSSAL alors = *contexte.fiche;
        HST_RestaureALaDate(contexte.fichiers, alors, addDays(jour, -1),
                            EnsembleHistoriques().set(TypeHistorique::Salaire));
        return std::optional<double>(alors.FP_Salaire_.Type != contexte.fiche->FP_Salaire_.Type);
    };
    return (contexte.garderResultats()
                ? contexte.donnees->cache.value(QString("paid otherwise %1").arg(jour), compute)
                : *compute()) != 0;
}

ContratDuJour contratPaye(ContexteEvaluation& contexte, DayNumber jour)
{
    const ContratDuJour paye = contratDuJour(contexte, jour);
    // A day before his first payslip has the contract that this one begins with.
    const auto& paie = contexte.fiche->FP_Salaire_;
    const bool precede =
        jour < paie.DebutPeriodePaie && contient(paye.jours, paie.DebutPeriodePaie);
    const DayNumber dernier = precede ? paie.DebutPeriodePaie.get() : jour;
    const Periode jours{std::max(paye.jours.debut, DonneDebutDeMois(jour)),
                        std::min(paye.jours.fin, DonneFinDeMois(dernier))};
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
    const bool isByTheHour = contexte.fiche->FP_Salaire_.Type == TypeSalaire::Horaire;
    const double ecart =
        isByTheHour ? paye.tauxHoraire - avant.tauxHoraire : paye.salaire - avant.salaire;
    const bool wasUnknown =
        std::abs(paye.heures - avant.heures) < rounding && std::abs(ecart) < rounding;
    if (jour > contexte.fiche->FP_Salaire_.DateDeCloture || wasUnknown)
        return {derniers, paye.heures, paye.salaire, paye.tauxHoraire};
    ValeursSalaire valeurs =
        readValeursDuContrat(*contexte.cumuls, contexte.fiche->FP_Salaire_.Type).salaire;
    F_RENSSAL fiche = *contexte.fiche;
    HST_RestaureALaDate(contexte.fichiers, fiche, addDays(jour, -1),
                        EnsembleHistoriques().set(TypeHistorique::Salaire), &valeurs);
    return agreed(derniers, valeurs);
}

namespace {

// Of a day that is paid, the contract before the last change that came by then, and the one since.
struct Avenant {
    ContratDuJour avant, apres;
};
// Whoever is paid by the hour since, or no longer, has only the hours of both in common.
std::optional<Avenant> avenantAu(ContexteEvaluation& contexte, DayNumber jour,
                                 bool dUnAutreType = false)
{
    const F_RENSSAL& fiche = *contexte.fiche;
    // A salary may be corrected from his first day on.
    const DayNumber premier = addDays(fiche.FP_Societe_.DateDEmbauche, -1);
    F_HST_SALAIRE ancien;
    const auto readAu = [&](DayNumber date) {
        const DayNumber dernier = dernierChangement(contexte, date);
        const RecordFile historique =
            HST_PrepareCle(contexte.fichiers, TypeHistorique::Salaire, fiche.SA_Matricule, dernier);
        if (dernier < premier || !historique || !found(SCHERCHER(historique, 1)))
            return false;
        ancien = historique.as<F_HST_SALAIRE>();
        return true;
    };
    if (!readAu(jour) || (HST_JourDuNouveauSalaire(ancien) > jour && !readAu(addDays(jour, -1))))
        return std::nullopt;
    const DayNumber veille = std::max(addDays(jour, -1), ancien.AR_Date.get());
    ValeursSalaire apres = readValeursDuContrat(*contexte.cumuls, fiche.FP_Salaire_.Type).salaire;
    F_RENSSAL alors = fiche;
    HST_RestaureALaDate(contexte.fichiers, alors, veille,
                        EnsembleHistoriques().set(TypeHistorique::Salaire), &apres);
    if ((ancien.AR_Salaire_.Type != fiche.FP_Salaire_.Type) != dUnAutreType ||
        alors.FP_Salaire_.Type != fiche.FP_Salaire_.Type)
        return std::nullopt;
    const auto contrat = [&](const Operand& heures, const Operand& salaire, const Operand& taux) {
        const auto valueOf = [&](const Operand& operande) {
            return CALCCST_CalculUneConstante(contexte, operande);
        };
        return ContratDuJour{{}, valueOf(heures), valueOf(salaire), valueOf(taux)};
    };
    return Avenant{contrat(ancien.AR_HoraireBase, ancien.AR_SalaireBase, ancien.AR_SalaireHoraire),
                   contrat(apres.HoraireBase, apres.SalaireBase, apres.SalaireHoraire)};
}

} // namespace

ContratDuJour contratConvenu(ContexteEvaluation& contexte, DayNumber jour)
{
    const ContratDuJour paye = contratPaye(contexte, jour);
    const auto& paie = contexte.fiche->FP_Salaire_;
    if (jour > paie.DateDeCloture || contexte.contratPaye)
        return paye;
    const bool isByTheHour = paie.Type == TypeSalaire::Horaire;
    const auto salaireDe = [=](const ContratDuJour& contrat) {
        return isByTheHour ? contrat.tauxHoraire : contrat.salaire;
    };
    const auto isPaid = [&](double heures, double salaire) {
        constexpr double ofAnHour = 0.001;
        return std::abs(paye.heures - heures) < rounding &&
               std::abs(salaireDe(paye) - salaire) < ofAnHour;
    };
    const auto actuel = [&](int numero) {
        const F_CUMSAL* cumul = CSAL_X_Lire_Cum_sal(*contexte.cumuls, numero);
        return cumul ? CALCCST_CalculUneConstante(contexte, cumul->VB_.ElementCum) : 0;
    };
    if (salaireDe(paye) <= 0) {
        const std::optional<Avenant> avenant = avenantAu(contexte, jour, true);
        const bool isKnown = avenant && avenant->apres.heures > 0 &&
                             std::abs(paye.heures - avenant->avant.heures) < rounding;
        ContratDuJour convenu = paye;
        convenu.heures = isKnown ? avenant->apres.heures : paye.heures;
        return convenu;
    }
    // An amendment that has ended has given him his former contract back.
    if (isPaid(actuel(Cumul::HoraireContrat), actuel(cumulDuSalaire(paie.Type))) &&
        !aChangeDepuis(contexte, jour))
        return paye;
    // A payslip that paid the former contract was closed before this one was known. Any other
    // salary was typed for it.
    const std::optional<Avenant> avenant = avenantAu(contexte, jour);
    if (!avenant || !isPaid(avenant->avant.heures, salaireDe(avenant->avant)) ||
        salaireDe(avenant->apres) <= 0 || avenant->apres.heures <= 0)
        return paye;
    ContratDuJour convenu = avenant->apres;
    convenu.jours = paye.jours;
    if (!isByTheHour)
        convenu.tauxHoraire =
            paye.tauxHoraire * convenu.salaire / paye.salaire * paye.heures / convenu.heures;
    return convenu;
}

bool attendSonRappel(const F_RENSSAL& fiche, DayNumber jour)
{
    const DayNumber depuis = fiche.FP_SalaireRevuDepuis;
    return depuis != 0 && contient({depuis, fiche.FP_Salaire_.DateDeCloture}, jour);
}

double augmenteDepuisSaPaie(ContexteEvaluation& contexte, DayNumber jour)
{
    const bool isByTheHour = contexte.fiche->FP_Salaire_.Type == TypeSalaire::Horaire;
    const double ContratDuJour::*salaire =
        isByTheHour ? &ContratDuJour::tauxHoraire : &ContratDuJour::salaire;
    const double paye = contratPaye(contexte, jour).*salaire;
    return paye > 0 ? contratConvenu(contexte, jour).*salaire / paye : 1;
}

double salaireConvenu(ContexteEvaluation& contexte, Periode jours)
{
    const std::vector<AncienContrat> anciens = anciensContrats(contexte, jours);
    const DayNumber ouvert = addDays(contexte.fiche->FP_Salaire_.DateDeCloture, 1);
    const HeuresPrevues prevues(contexte, {jours.debut, std::max(jours.fin, ouvert)});
    const bool isByTheHour = contexte.fiche->FP_Salaire_.Type == TypeSalaire::Horaire;
    const double heures = contratConvenu(contexte, jours.fin).heures;
    const bool sameHours = std::ranges::all_of(anciens, [&](const AncienContrat& ancien) {
        return contratConvenu(contexte, ancien.jours.fin).heures == heures;
    });
    // Days that are paid keep the planning that they had: that of other hours came after them.
    const bool lasts = contratConvenu(contexte, ouvert).heures == heures;
    const auto selonLePlan = [&](DayNumber jourDuContrat, Periode siens) {
        const DayNumber plan = lasts && jourDuContrat == jours.fin ? ouvert : jourDuContrat;
        double sum = 0;
        for (const DayNumber jour : joursDe(siens))
            sum += heuresDuPrix(prevues.selonLePlanDu(plan, jour));
        return sum;
    };
    const auto salaireDe = [&](Periode siens) {
        const ContratDuJour contrat = contratConvenu(contexte, siens.fin);
        if (isByTheHour)
            return contrat.tauxHoraire *
                   partDesJours(contexte, prevues, jours, siens, Part::DesHeures);
        const double toutes = sameHours ? 0 : selonLePlan(siens.fin, jours);
        return contrat.salaire *
               (toutes > 0 ? selonLePlan(siens.fin, siens) / toutes
                           : partDesJours(contexte, prevues, jours, siens, Part::DuContrat));
    };
    double salaire = salaireDe(
        {anciens.empty() ? jours.debut : addDays(anciens.front().jours.fin, 1), jours.fin});
    for (const AncienContrat& ancien : anciens)
        salaire += salaireDe(ancien.jours);
    return salaire;
}

double horaireATempsPartiel(ContexteEvaluation& contexte, Periode jours)
{
    double heures = 0;
    int siens = 0;
    for (DayNumber debut = jours.debut; debut <= jours.fin;) {
        const ContratDuJour contrat = contratConvenu(contexte, debut);
        const DayNumber fin = std::min(jours.fin, contrat.jours.fin);
        if (estATempsPartiel(contexte, contrat.heures)) {
            const int days = daysBetween(debut, fin) + 1;
            heures += days * contrat.heures;
            siens += days;
        }
        debut = addDays(fin, 1);
    }
    return siens > 0 ? heures / siens : contratConvenu(contexte, jours.fin).heures;
}

double horaireATempsPartiel(ContexteEvaluation& contexte)
{
    return aUneMoyenne(contexte) ? horaireATempsPartiel(contexte, joursDuBulletin(contexte))
                                 : CALCCST_LitValeurCumul(contexte, Cumul::HoraireContrat);
}

double sansAvenant(ContexteEvaluation& contexte, Periode jours,
                   const std::function<double(Periode)>& valeur)
{
    const auto nombre = [&](Periode siens) {
        const HeuresPrevues prevues(contexte, jours);
        const auto estPrevu = [&](DayNumber jour) {
            return prevues(jour, HeuresPrevues::CommeLesAutresJours) > 0;
        };
        return int(std::ranges::none_of(joursDe(jours), estPrevu)
                       ? std::ranges::distance(joursDe(siens))
                       : std::ranges::count_if(joursDe(siens), estPrevu));
    };
    return sansAvenant(contexte, jours, valeur, nombre);
}

double heuresEnPlusDesAvenants(ContexteEvaluation& contexte, Periode jours, PostesConnus connus)
{
    const HeuresPrevues prevues(contexte, jours);
    const auto absences =
        absencesParJour(contexte, evenementsConnus(contexte, jours, connus), jours, connus);
    const std::vector<Poste> postes = postesTravailles(contexte, jours, connus);
    double heures = 0;
    for (const DayNumber jour : joursDe(jours)) {
        if (sansAvenant(contexte, {jour, jour}, [](Periode) { return 1.0; }) > 0)
            continue;
        for (const Poste& poste : postes)
            heures += poste.jour == jour ? poste.heures : 0;
        const auto absence = absences.find(jour);
        const AbsenceDuJour absent = absence == absences.end() ? AbsenceDuJour() : absence->second;
        heures -= std::max(0.0, prevues.employe(jour) * (1 - absent.conge) - absent.heures);
    }
    return std::max(0.0, heures);
}

double horaireSansAvenant(ContexteEvaluation& contexte, double horaire)
{
    const Periode jours = joursDuBulletin(contexte);
    return sansAvenant(contexte, jours, [&](Periode siens) {
        return siens == jours ? horaire : horaireATempsPartiel(contexte, siens);
    });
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
    if (jour <= contexte.fiche->FP_Salaire_.DateDeCloture && convenu.jours == paye.jours &&
        convenu.heures == paye.heures)
        return convenu.tauxHoraire;
    return sousLeContrat(contexte, convenu,
                         [&] { return CALCCST_LitValeurCumul(contexte, Cumul::SalaireHoraire); });
}

} // namespace ravo

#include "core/payroll/calculation/daily_allowances.h"

#include "core/database/company/bases.h"
#include "core/datamodel/links/stoppages.h"
#include "core/datamodel/records/F_ArretDeTravail.h"
#include "core/datamodel/records/F_GHRSAL.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/payroll/calculation/absences_by_month.h"
#include "core/payroll/calculation/other_gains.h"
#include "core/payroll/calculation/planned_premiums.h"
#include "core/payroll/calculation/salary_kept_before.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/dated_figures.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/law_figures.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/events/counted_absence.h"
#include "core/payroll/events/days_given_back.h"
#include "core/payroll/events/events_taken.h"
#include "core/payroll/events/known_stoppages.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/stoppage_entry.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"

#include <algorithm>
#include <array>
#include <functional>

namespace ravo {
namespace {

constexpr int centimes = 2;

// Bonuses of more than a month that these payslips pay: whole, or the part of one month that they
// are for (article R436-1 of the social security code).
enum class Part { Entiere, DUnMois };
double primesDUnePeriode(ContexteEvaluation& contexte, const HistoriqueDePaie& paie,
                         const Periode& jours, Part part = Part::Entiere)
{
    constexpr int element = 20;                  // of Declaration::Divers2
    constexpr std::array periodes{12, 3, 6, 12}; // by RU_AATPeriodicite, in months
    double total = 0;
    for (const BulletinPaye& bulletin : paie.bulletins()) {
        const DayNumber date = bulletin.affectation.HA_Date;
        pourChaqueGain(contexte, bulletin, element, [&](const LignePayee& ligne, int sens) {
            const F_RUB& rubrique = *contexte.donnees->rubrique(ligne.rubrique);
            const int mois = periodes.at(std::min<std::size_t>(rubrique.RU_AATPeriodicite, 3));
            const DayNumber debut =
                part == Part::Entiere ? jours.debut : AjouteMois(addDays(jours.fin, 1), -mois);
            if (date >= debut && date <= jours.fin)
                total += sens * ligne.valeurs[std::size_t(Element::MontantSalarial)] /
                         (part == Part::Entiere ? 1 : mois);
        });
    }
    return total;
}

// The months before the stoppage. One that was not worked, or paid, in full counts as if it had
// been (article R323-8 of the social security code).
class SalaireDAvant {
public:
    SalaireDAvant(ContexteEvaluation& contexte, DayNumber arret)
        : contexte_(contexte), mois_(DonneDebutDeMois(arret))
    {
        paie_.read(*contexte.salarie, {AjouteMois(mois_, -3), addDays(mois_, -1)});
        rendLesRappels(contexte, paie_);
        rendLesAbsences(contexte, paie_);
        const auto bulletins = paie_.bulletins();
        connu_ = bulletins.empty() ? arret : bulletins.front().affectation.HA_FinPaiement.get();
    }

    Periode mois(int avant) const
    {
        const DayNumber debut = AjouteMois(mois_, -avant);
        return {debut, DonneFinDeMois(debut)};
    }

    // Without what is paid once a year, or each quarter.
    double salaire(int avant) const
    {
        const Periode jours = mois(avant);
        // Another program may have given the pay of several months as one.
        constexpr int endOfTheMonthBefore = 15; // days, which a first payslip may pay
        const DayNumber premier = addDays(jours.debut, -endOfTheMonthBefore);
        const auto isOfThatMonth = [=](const F_HAFF& bulletin) {
            return bulletin.HA_DebutPaiement >= premier;
        };
        const double paye = paie_.cumul(Cumul::Brut, jours, isOfThatMonth) -
                            primesDUnePeriode(contexte_, paie_, jours);
        // A later raise changes nothing in the months that no payslip here tells of.
        const ContratDuJour contrat = contratDuJour(contexte_, std::max(jours.fin, connu_));
        if (contexte_.fiche->FP_Salaire_.Type == TypeSalaire::Horaire) {
            const bool isWhole = paye > 0 && joursPerdus(contexte_, jours).empty();
            return isWhole ? paye : std::max(paye, contrat.heures * contrat.tauxHoraire);
        }
        const auto bulletins = paie_.bulletins();
        const auto sien = std::ranges::find_if(bulletins, [&](const BulletinPaye& bulletin) {
            return contient(jours, bulletin.affectation.HA_Date) &&
                   isOfThatMonth(bulletin.affectation);
        });
        if (sien != bulletins.end() && estRepriseEntiere(*sien, jours, contrat.heures))
            return paye;
        double entier = contrat.salaire;
        if (sien != bulletins.end() && !joursPerdus(contexte_, jours).empty())
            entier = std::max(entier + gainsDuMois(contexte_, *sien, jours.fin).total(),
                              sansSesAbsences(contexte_, *sien));
        return std::max(paye, entier);
    }

    double troisMois(const std::function<double(const Periode& mois)>& plafond) const
    {
        double total = 0;
        for (int avant = 1; avant <= 3; ++avant)
            total += std::min(salaire(avant) + primesDUnePeriode(contexte_, paie_, mois(avant)),
                              plafond(mois(avant)));
        return total;
    }

private:
    // Another program paid all the hours of that month: he may have had a raise since, and no
    // salary of then is on file.
    bool estRepriseEntiere(const BulletinPaye& bulletin, const Periode& jours, double contrat) const
    {
        constexpr double rounded = 0.05; // 151.67 hours are a twelfth of a year's
        const auto cumul = [&](int numero) { return paie_.cumul(numero, jours); };
        const double periode = cumul(Cumul::HeuresPeriode);
        const double payees =
            std::max(cumul(Cumul::HeuresTravaillees), cumul(Cumul::HeuresRemunerees));
        return isRepris(bulletin.affectation) &&
               contexte_.fiche->FP_Societe_.DateDEmbauche <= jours.debut &&
               payees + rounded >= (periode > 0 ? periode : contrat) &&
               joursPerdus(contexte_, jours).empty();
    }

    ContexteEvaluation& contexte_;
    DayNumber mois_;
    DayNumber connu_; // the first day whose contract is known
    HistoriqueDePaie paie_;
};

std::optional<double> figureDu(ContexteEvaluation& contexte, const char* code, DayNumber jour)
{
    return valeurDeLaSociete(*contexte.donnees, code, {jour, jour});
}

// Half of three months' pay (articles R323-4 and 5).
std::optional<double> parJourDeMaladie(ContexteEvaluation& contexte, DayNumber arret)
{
    const std::optional<double> plafond = figureDu(contexte, "IJ_PLAFOND", arret);
    if (!plafond)
        return std::nullopt;
    const SalaireDAvant avant(contexte, arret);
    return avant.troisMois([&](const Periode&) { return *plafond; }) / Loi::joursDeTroisMois / 2;
}

std::optional<double> parJourDeNaissance(ContexteEvaluation& contexte, DayNumber arret)
{
    if (!figureDu(contexte, "PLAFOND", arret))
        return std::nullopt;
    const SalaireDAvant avant(contexte, arret);
    return avant.troisMois([&](const Periode& mois) {
        return figureDu(contexte, "PLAFOND", mois.fin).value_or(0);
    }) * Loi::partNette /
           Loi::joursDeTroisMois;
}

// What he earned a day, up to 0.834 % of the yearly ceiling, and no more than its net.
std::optional<double> parJourDAccident(ContexteEvaluation& contexte, DayNumber arret, double part)
{
    const SalaireDAvant avant(contexte, arret);
    const std::optional<double> plafond = figureDu(contexte, "PLAFOND", avant.mois(1).fin);
    if (!plafond)
        return std::nullopt;
    const Periode annee{AjouteMois(avant.mois(1).debut, -11), avant.mois(1).fin};
    HistoriqueDePaie paie;
    paie.read(*contexte.salarie, annee);
    const double gain =
        (avant.salaire(1) + primesDUnePeriode(contexte, paie, annee, Part::DUnMois)) /
        Loi::joursDUnMois;
    return std::min(part * std::min(gain, 12 * Loi::partDuPlafondAnnuel * *plafond),
                    Loi::partNette * gain);
}

std::optional<double> pourCesJours(std::optional<double> parJour, const Periode& jours)
{
    const int nombre = std::max(0, daysBetween(jours.debut, jours.fin) + 1);
    return parJour ? std::optional(nombre * ArrondiDecimales(centimes, *parJour)) : std::nullopt;
}

// The days that it is compensated for: its record may say others than its nature.
Periode joursIndemnisesDe(ContexteEvaluation& contexte, const F_GHRSAL& evenement,
                          const F_GHR& nature, DayNumber debut)
{
    const int numero = evenement.EV_TypeDeLaFicheDOrigine == OrigineEvenement::Arret
                           ? evenement.EV_NumeroDeLaFicheDOrigine.get()
                           : arretRegularise(evenement);
    const auto arret = contexte.donnees->file<F_ArretDeTravail>();
    PrepareCleArretDeTravailId(*arret, numero);
    if (numero == 0 || !found(SCHERCHER(arret, 2)))
        return {addDays(debut, int(nature.NE_JoursDeCarence)), DateSansFin};
    const DayNumber premier = addDays(arret->ARR_DateDeDebut, int(arret->ARR_JoursDeCarence));
    return {premier, arret->ARR_JoursIndemnises == joursIndemnises(*arret, &nature)
                         ? DateSansFin
                         : addDays(premier, int(arret->ARR_JoursIndemnises) - 1)};
}

// The day on which the stoppage of that day began, with its prolongations.
DayNumber debutDeLArret(const std::vector<ArretConnu>& arrets, DayNumber jour)
{
    const auto arret = std::ranges::find_if(arrets, [=](const ArretConnu& each) {
        return contient({each.jours.debut, each.jours.fin == 0 ? DateSansFin : each.jours.fin},
                        jour);
    });
    return arret != arrets.end() ? arret->jours.debut : jour;
}

} // namespace

bool aDesArrets(ContexteEvaluation& contexte)
{
    // The calculation has read them all.
    const bool hasDays =
        contexte.calculDeBulletin ? contexte.aDesJoursDArret : !arretsDuBulletin(contexte).empty();
    return hasDays || valueOrZero(contexte, "H_MALADIE") != 0 ||
           std::ranges::any_of(std::array{"H_MAL_ORD", "H_ACCIDENT", "H_TRAJET", "J_ARRETS"},
                               [&](const char* code) { return valueOrZero(contexte, code) != 0; });
}

std::vector<F_GHRSAL> arretsDuBulletin(ContexteEvaluation& contexte)
{
    return absencesDuBulletin(contexte, [&](const F_GHRSAL& e) {
        const F_GHR* nature = contexte.donnees->nature(e.NE_CodeNature);
        return nature && nature->NE_ArretsDeTravail != 0;
    });
}

std::vector<F_GHRSAL> absencesDuBulletin(ContexteEvaluation& contexte,
                                         const std::function<bool(const F_GHRSAL&)>& isOne)
{
    DonneesDePaie& donnees = *contexte.donnees;
    std::vector<F_GHRSAL> evenements =
        evenementsDeLaPeriode(donnees.file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                              {PremierJour, contexte.finPeriode});
    std::erase_if(evenements, std::not_fn(isOne));
    const EvenementsPris pris(donnees, *contexte.fiche, contexte.finPeriode);
    // The end of one whose days are all paid comes as an event of its own, on the last of them.
    const auto isPaid = [&](const F_GHRSAL& e) {
        return valeurEvenement(e) == 0 &&
               std::ranges::any_of(evenements, [&](const F_GHRSAL& other) {
                   return other.IdGHrSal != e.IdGHrSal && valeurEvenement(other) > 0 &&
                          other.EV_TypeDeLaFicheDOrigine == e.EV_TypeDeLaFicheDOrigine &&
                          other.EV_NumeroDeLaFicheDOrigine == e.EV_NumeroDeLaFicheDOrigine &&
                          contient({other.EV_PeriodeDebut, other.EV_PeriodeFin}, e.EV_PeriodeDebut);
               });
    };
    // He was back at work on all of its days, though nobody has told its end.
    const auto isWorked = [&](const F_GHRSAL& e) {
        return valeurEvenement(e) == 0 && Absence(contexte, e).heuresDesJoursFaits() > 0;
    };
    std::vector<F_GHRSAL> ici;
    for (const F_GHRSAL& e : evenements) {
        if (pris.estIci(e) && !isPaid(e) && !isWorked(e))
            ici.push_back(e);
    }
    return ici;
}

bool aDesReposSeuls(ContexteEvaluation& contexte)
{
    const std::vector<F_GHRSAL> arrets = arretsDuBulletin(contexte);
    return !arrets.empty() &&
           std::ranges::all_of(arrets, [](const F_GHRSAL& e) { return valeurEvenement(e) == 0; });
}

std::map<DayNumber, AbsenceDuJour> retenuParJour(ContexteEvaluation& contexte,
                                                 std::vector<F_GHRSAL> evenements, Periode jours)
{
    for (F_GHRSAL& e : evenements)
        e.EV_TypeDeLaFicheDOrigine = 0; // which would bring them
    return absencesParJour(contexte, evenements, jours);
}

std::optional<double> indemnitesJournalieres(ContexteEvaluation& contexte, CauseDArret cause,
                                             DayNumber debut, Periode jours)
{
    if (cause == CauseDArret::Maladie)
        return pourCesJours(parJourDeMaladie(contexte, debut), jours);
    if (cause == CauseDArret::Naissance)
        return pourCesJours(parJourDeNaissance(contexte, debut), jours);
    const DayNumber later = addDays(debut, Loi::joursDeLaPremierePart);
    const auto before = pourCesJours(parJourDAccident(contexte, debut, Loi::partApresUnAccident),
                                     {jours.debut, std::min(jours.fin, addDays(later, -1))});
    const auto after = pourCesJours(parJourDAccident(contexte, debut, Loi::partEnsuite),
                                    {std::max(jours.debut, later), jours.fin});
    return before && after ? std::optional(*before + *after) : std::nullopt;
}

std::optional<int> joursTapes(ContexteEvaluation& contexte)
{
    const F_CUMSAL* cumul = cumulNomme(contexte, "J_MAINTIEN");
    return cumul && cumul->VB_.ElementCum.isTyped()
               ? std::optional(int(cumul->VB_.ElementCum.value()))
               : std::nullopt;
}

std::map<DayNumber, double> partsDesIndemnites(ContexteEvaluation& contexte,
                                               const F_GHRSAL& evenement)
{
    DonneesDePaie& donnees = *contexte.donnees;
    const Periode dus = joursIndemnisesDe(
        contexte, evenement, *donnees.nature(evenement.NE_CodeNature), evenement.EV_PeriodeDebut);
    const bool isAccident =
        causeDeLArret(donnees, motifDeLArret(donnees, evenement)) == CauseDArret::AccidentDuTravail;
    const DayNumber debut =
        isAccident ? debutDeLArret(arretsConnus(contexte.fichiers), dus.debut) : dus.debut;
    const DayNumber later = addDays(debut, Loi::joursDeLaPremierePart);
    const auto duJour = [&](DayNumber jour) {
        return indemnitesJournalieres(contexte, CauseDArret::AccidentDuTravail, debut, {jour, jour})
            .value_or(0);
    };
    const double first = isAccident ? duJour(debut) : 0;
    const double ensuite = first > 0 ? duJour(later) / first : 1;
    std::map<DayNumber, double> parts;
    for (const DayNumber jour : joursDe({evenement.EV_PeriodeDebut, evenement.EV_PeriodeFin}))
        parts[jour] = !contient(dus, jour) ? 0 : jour >= later ? ensuite : 1;
    return parts;
}

double indemnitesEstimees(ContexteEvaluation& contexte, int rubrique, JoursEstimes lesquels,
                          const std::vector<Periode>& seuls)
{
    DonneesDePaie& donnees = *contexte.donnees;
    const std::vector<F_GHRSAL> evenements = arretsDuBulletin(contexte);
    const std::vector<ArretConnu> arrets =
        evenements.empty() ? std::vector<ArretConnu>() : arretsConnus(contexte.fichiers);
    const std::optional<int> tapes = joursTapes(contexte);
    int sans = tapes ? int(valueOrZero(contexte, "J_ARRETS")) - *tapes : 0;
    double total = 0;
    for (const F_GHRSAL& evenement : evenements) {
        const F_GHR& nature = *donnees.nature(evenement.NE_CodeNature);
        const CauseDArret cause = causeDeLArret(donnees, motifDeLArret(donnees, evenement));
        Periode jours = joursComptes(evenement);
        const bool isAmong = seuls.empty() || std::ranges::any_of(seuls, [&](const Periode& each) {
                                 return contient(each, evenement.EV_PeriodeDebut);
                             });
        // Of some hours a day, the allowances depend on what he earns: they are typed.
        if (!isAmong || nature.NE_RubriqueIJSSEstimees != rubrique ||
            travailleEnPartie(contexte, jours.debut) ||
            (lesquels != JoursEstimes::Tous && valeurEvenement(evenement) < 0) ||
            (lesquels == JoursEstimes::DesAccidents && cause != CauseDArret::AccidentDuTravail))
            continue;
        const DayNumber debut = debutDeLArret(arrets, jours.debut);
        const Periode dus = joursIndemnisesDe(contexte, evenement, nature, debut);
        if (valeurEvenement(evenement) >= 0 && sans > 0) {
            const int ici = std::min(sans, daysBetween(jours.debut, jours.fin) + 1);
            jours.debut = addDays(jours.debut, ici);
            sans -= ici;
        }
        const double montant =
            indemnitesJournalieres(contexte, cause, debut,
                                   {std::max(jours.debut, dus.debut), std::min(jours.fin, dus.fin)})
                .value_or(0);
        total += valeurEvenement(evenement) < 0 ? -montant : montant;
    }
    return total;
}

double imposableReclasse(ContexteEvaluation& contexte)
{
    // Hours tell what is taxed after an accident.
    if (!aUnArretReclasse(contexte) && !(aDesArrets(contexte) && aDesReposSeuls(contexte)))
        return 0;
    const MaintienRendu rendu = maintienRendu(contexte);
    const auto estimees = [&](JoursEstimes lesquels) {
        return indemnitesEstimees(contexte, Rubrique::IndemnitesBrutes, lesquels);
    };
    const double toutes = estimees(JoursEstimes::SansLesRendus);
    const double accidents = toutes == 0 ? 0 : estimees(JoursEstimes::DesAccidents) / toutes;
    const double part = 1 - accidents * (1 - Loi::partImposableApresUnAccident);
    const double dues = valueOrZero(contexte, "PAS_IJ") + rendu.avancees;
    const double sansLaCsg =
        valueOrZero(contexte, "PAS_PART_J") / 100 * valueOrZero(contexte, "PAS_IJ_2M");
    return (dues * part - rendu.imposables) * sansLaCsg - valueOrZero(contexte, "PAS_IJ_PRT");
}

} // namespace ravo

#include "core/payroll/events/unpaid_hours.h"

#include "core/datamodel/events/open_days.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/datamodel/tables/categories.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/law_figures.h"
#include "core/payroll/employees/former_employer.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/employees/working_time.h"
#include "core/payroll/events/call_outs.h"
#include "core/payroll/events/changed_contract.h"
#include "core/payroll/events/clocked_hours.h"
#include "core/payroll/events/computed_events.h"
#include "core/payroll/events/dated_extra_hours.h"
#include "core/payroll/events/days_to_settle.h"
#include "core/payroll/events/fund_leave.h"
#include "core/payroll/events/hourly_pay.h"
#include "core/payroll/events/hours_paid_as_work.h"
#include "core/payroll/events/known_absences.h"
#include "core/payroll/events/late_hours.h"
#include "core/payroll/events/overtime_rules.h"
#include "core/payroll/events/period_hours.h"
#include "core/payroll/events/period_rules.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/settled_overtime.h"
#include "core/payroll/events/stopped_holidays.h"
#include "core/payroll/events/suspended_days.h"
#include "core/payroll/events/time_generation.h"
#include "core/payroll/events/uneven_year.h"
#include "core/payroll/events/week_grid.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/payroll/events/worked_shifts.h"
#include "core/payroll/events/worked_while_away.h"
#include "core/runtime/calendar.h"

#include <QScopedValueRollback>
#include <algorithm>
#include <cmath>
#include <ranges>

namespace ravo {

namespace {

// His planning may be another since the run, or his contract.
bool givesOtherHours(ContexteEvaluation& contexte, const F_PARFOR_GHR_PHS& heuresSup,
                     Periode worked, Events all)
{
    std::vector<F_GHRSAL> others(all.begin(), all.end());
    std::erase_if(others, isOfARun);
    std::map<QString, double> ecarts;
    for (const auto& [nature, heures] :
         heuresDues(contexte, heuresSup, worked, deSesSejours(contexte, others)).parSeuil)
        ecarts[nature.text()] += heures;
    for (const F_GHRSAL& e : all) {
        if (isOfARun(e))
            ecarts[e.NE_CodeNature.text()] -= e.EV_Valeur;
    }
    return std::ranges::any_of(std::views::values(ecarts),
                               [](double ecart) { return std::abs(ecart) > NegligibleHours; });
}

// Hours, absences or the planning were corrected since the run, or his departure cuts what it made.
// What is paid stays.
bool isOutdated(ContexteEvaluation& contexte, const F_PARFOR_GHR_PHS& heuresSup, Periode worked,
                Events all, Events base)
{
    const bool isChanged = !EvenementsACompter(contexte, worked).sontMarques(base);
    const bool isCut = std::ranges::any_of(
        all, [&](const F_GHRSAL& e) { return isOfARun(e) && e.EV_PeriodeFin > worked.fin; });
    return std::ranges::none_of(
               all, [&](const F_GHRSAL& e) { return isOfARun(e) && isPaidEvent(contexte, e); }) &&
           (isChanged || isCut || givesOtherHours(contexte, heuresSup, worked, all));
}

} // namespace

std::vector<Periode> heuresSupOubliees(ContexteEvaluation& contexte,
                                       const ParametresHeuresSup& groupe, Periode range)
{
    const auto isWork = [&](const F_GHRSAL& e) { return countsAsWork(contexte, e) && isValued(e); };
    std::vector<Periode> oubliees;
    const auto visit = [&](Periode periode, Events all, const F_PARFOR_GHR_PHS& heuresSup) {
        const std::optional<Periode> worked = whileEmployed(*contexte.fiche, periode);
        if (!worked || !heuresSupDatees(contexte, heuresSup, all))
            return;
        const Events base = deSesSejours(contexte, all);
        if (std::ranges::any_of(all, isOfARun)) {
            if (isOutdated(contexte, heuresSup, *worked, all, base))
                oubliees.push_back(periode);
            return;
        }
        if (std::ranges::none_of(base, isWork))
            return;
        if (heuresDues(contexte, heuresSup, *worked, base).dontHeuresSup())
            oubliees.push_back(periode);
    };
    forEachOvertimePeriod(contexte, groupe, range, visit);
    for (const F_GHRSAL& e : heuresSupSansPeriode(contexte, groupe, range.fin))
        oubliees.push_back({e.EV_PeriodeDebut, e.EV_PeriodeFin});
    return oubliees;
}

std::vector<F_GHRSAL> heuresSupSansPeriode(ContexteEvaluation& contexte,
                                           const ParametresHeuresSup& groupe, DayNumber fin)
{
    if (periodiciteDe(groupe.heuresSup).periodicite != Periodicite::Semaine)
        return {};
    constexpr int longest = 366; // days that a run goes ahead of the month
    std::vector<F_GHRSAL> evenements =
        evenementsFinissant(contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                            {addDays(fin, 1), addDays(fin, longest)});
    std::erase_if(evenements, [&](const F_GHRSAL& e) {
        const DayNumber derniere =
            periodeReglee(*contexte.fiche, groupe, e.EV_PeriodeFin).jours.fin;
        return !isOfARun(e) || isCancelled(e) || isPaidEvent(contexte, e) ||
               e.EV_PeriodeFin == derniere ||
               e.EV_PeriodeFin == contexte.fiche->FP_Societe_.DateDepart;
    });
    return evenements;
}

namespace {

// The week, its events up to a departure, the hours that these make and those of the contract.
struct SemaineTapee {
    Periode periode;
    Periode siens; // his days of it since he was hired, or all of a contract that was transferred
    Events evenements;
    double total = 0;
    double contrat = 0;
    double legales = 0;
    PostesConnus connus = PostesConnus::Aujourdhui;
    std::optional<double> convenues = {}; // when another planning was agreed for it since
};

// Closed days keep their planning, but that of their week is what was agreed for it since. Nothing
// when it is the same.
std::optional<double> heuresDuPlanningConvenu(ContexteEvaluation& contexte, const Periode& semaine,
                                              PostesConnus connus)
{
    const DayNumber ouvert = addDays(contexte.fiche->FP_Salaire_.DateDeCloture, 1);
    if (semaine.fin >= ouvert || !aUnPlanningConvenu(contexte, semaine) ||
        (connus == PostesConnus::QuandPayes && !estRegleSelonLeConvenu(contexte, semaine)))
        return std::nullopt;
    const HeuresPrevues prevues(contexte, {semaine.debut, ouvert});
    double heures = 0;
    for (const DayNumber jour : joursDe(semaine))
        heures += prevues.selonLePlanDu(ouvert, jour);
    return heures;
}

double auDelaDuContrat(const HeuresPrevues& prevues, const SemaineTapee& semaine)
{
    if (semaine.contrat >= semaine.legales)
        return 0;
    // Two plannings may give their week more hours than either has.
    const double prevu =
        heuresDUnSeulPlanning(prevues, semaine.siens).value_or(prevues.somme(semaine.periode));
    return std::min(semaine.total, semaine.legales) - std::max(semaine.contrat, prevu);
}

// Two contracts that follow each other may plan more together than either allows.
struct DeuxHoraires {
    bool differents = false; // neither of them beyond the legal hours
    bool tempsPartiels = false;
};
DeuxHoraires deuxHoraires(ContexteEvaluation& contexte, const Periode& semaine)
{
    constexpr double rounding = 0.01;
    const double premier = contratConvenu(contexte, semaine.debut).heures;
    const double dernier = contratConvenu(contexte, semaine.fin).heures;
    return {premier != dernier && std::max(premier, dernier) <= Loi::heuresParMois + rounding,
            estATempsPartiel(contexte, premier) && estATempsPartiel(contexte, dernier)};
}

// What absences withhold of each day. The hours worked have those of leave, whoever pays it.
std::map<DayNumber, AbsenceDuJour> retenuesParJour(ContexteEvaluation& contexte, Periode jours,
                                                   PostesConnus connus)
{
    DonneesDePaie& donnees = *contexte.donnees;
    std::vector<F_GHRSAL> absences = evenementsConnus(contexte, jours, connus);
    std::erase_if(absences, [&](const F_GHRSAL& e) {
        const F_GHR* nature = donnees.nature(e.NE_CodeNature);
        return !nature || !compteEnHeures(donnees, *nature) || estPayeParLaCaisse(donnees, *nature);
    });
    return absencesParJour(contexte, absences, jours, connus);
}

// Without its call-outs.
struct HeuresDuJour {
    double faites = 0; // by what was typed or clocked
    double commePrevu = 0;
};
HeuresDuJour heuresDuJour(ContexteEvaluation& contexte, const SemaineTapee& semaine, DayNumber jour)
{
    HeuresDuJour heures;
    for (const F_GHRSAL& e : semaine.evenements) {
        if (e.EV_PeriodeDebut <= jour && e.EV_PeriodeFin >= jour && countsAsWork(contexte, e) &&
            !estUneIntervention(e))
            (estCommePrevu(e) ? heures.commePrevu : heures.faites) += e.EV_Valeur;
    }
    return heures;
}

// A night may stop at midnight, before a public holiday that he has off.
double nuitsFeriees(ContexteEvaluation& contexte, const SemaineTapee& semaine)
{
    const auto [debut, fin] = semaine.periode;
    const HeuresPrevues prevues(contexte, {debut, addDays(fin, 1)});
    double heures = 0;
    for (const DayNumber jour : joursDe(semaine.periode)) {
        const auto [faites, commePrevu] = heuresDuJour(contexte, semaine, jour);
        heures += heuresDeNuitFeriees(contexte, prevues, jour, faites + commePrevu, semaine.connus);
    }
    return heures;
}

// The last night of winter time lasts an hour less than its planning says.
double heuresDeLEte(ContexteEvaluation& contexte, const HeuresPrevues& prevues,
                    const SemaineTapee& semaine)
{
    double heures = 0;
    for (const DayNumber jour : joursDe(semaine.siens)) {
        const THorairesJour horaires = prevues.jourModele(jour).horaires;
        const int nuit = horaires.FinTrav < horaires.DebutTrav ? MinutesInADay : 0;
        if (heuresDuJour(contexte, semaine, jour).faites > 0)
            heures += heureDeLEte(*contexte.donnees, *contexte.fiche, jour, horaires.DebutTrav,
                                  horaires.FinTrav + nuit);
    }
    return heures;
}

// A call-out takes none of the hours that he is absent from.
double heuresHorsDeSesHoraires(ContexteEvaluation& contexte, const SemaineTapee& semaine,
                               DayNumber jour)
{
    double heures = 0;
    for (const F_GHRSAL& e : semaine.evenements) {
        if (e.EV_PeriodeDebut == jour && countsAsWork(contexte, e) && !estCommePrevu(e) &&
            !estUneIntervention(e) && estHorsDesHeuresRetenues(contexte, e))
            heures += e.EV_Valeur;
    }
    return heures;
}

// A part of a month is paid by the hours that were planned for it, and a whole one by the contract:
// a week of a rota may have others.
bool estPayeeCommePrevu(ContexteEvaluation& contexte, Periode semaine)
{
    const auto& presence = contexte.fiche->FP_Societe_;
    const DayNumber embauche = presence.DateDEmbauche, depart = presence.DateDepart;
    return ((contient(semaine, embauche) && embauche != DonneDebutDeMois(embauche)) ||
            (contient(semaine, depart) && depart != DonneFinDeMois(depart))) &&
           !aUneAnneeDecoupee(contexte, semaine.debut);
}

struct AuDelaDesPrevues {
    double heures = 0;
    double retenues = 0; // that absences took from the week
};

AuDelaDesPrevues auDelaDuPlanning(ContexteEvaluation& contexte, const HeuresPrevues& prevues,
                                  const SemaineTapee& semaine)
{
    const std::map<DayNumber, AbsenceDuJour> absences =
        retenuesParJour(contexte, semaine.periode, semaine.connus);
    const auto ailleurs = heuresPayeesAilleurs(
        contexte,
        evenementsConnus(contexte, {semaine.periode.debut, addDays(semaine.periode.fin, 1)},
                         semaine.connus),
        semaine.connus);
    double feries = 0, feriesRetenus = 0, retenues = 0, repos = 0;
    double horsContrat = 0, prevuesHorsContrat = 0; // before he came, suspended, or since he left
    const JoursSuspendus estSuspendu(*contexte.fiche);
    const DayNumber embauche = contexte.fiche->FP_Societe_.DateDEmbauche;
    for (const DayNumber jour : joursDe(semaine.periode)) {
        if (jour < embauche && contient(semaine.siens, jour))
            continue;
        if (estSuspendu(jour)) {
            horsContrat += prevues(jour, HeuresPrevues::CommeLesAutresJours);
            prevuesHorsContrat += prevues(jour);
            continue;
        }
        const double whole = prevues.employe(jour, HeuresPrevues::CommeLesAutresJours);
        const auto [faites, commePrevu] = heuresDuJour(contexte, semaine, jour);
        const auto absence = absences.find(jour);
        const double absent = absence == absences.end() ? 0 : absence->second.heures;
        // An absence takes a public holiday as any other day.
        const double sansFerie = prevues.employe(jour); // nor a bridge that the company gives
        const double open = absent > NegligibleHours ? whole : sansFerie;
        feriesRetenus += open - sansFerie;
        // What the day of an accident lacks takes no pay, and is no work. Nor is paid rest.
        const HeuresAilleurs siennes = ailleursLe(ailleurs, jour);
        const double payees =
            std::abs(faites) > NegligibleHours && siennes.accident
                ? std::max(0.0, open - faites - commePrevu) // what is learnt late adds to these
                : siennes.repos;
        repos += siennes.repos;
        if (absent + payees > 0) {
            const double dansLHoraire = faites - heuresHorsDeSesHoraires(contexte, semaine, jour);
            const double manque =
                open * (1 - partEnConge(contexte, jour, semaine.connus)) - dansLHoraire;
            retenues += std::clamp(manque, 0.0, absent + payees);
            if (absent > manque + NegligibleHours)
                retenues += std::min(absent - std::max(0.0, manque),
                                     heuresRetenuesATort(contexte, jour, semaine.connus));
        }
        // Hours that were taken back since leave nothing of the day. Of a public holiday, he had
        // off what he didn't work.
        if (std::abs(faites) > NegligibleHours || commePrevu - absent > NegligibleHours) {
            feries += std::max(0.0, whole - open - std::max(faites, commePrevu - absent));
            continue;
        }
        feries += whole - open;
        horsContrat += prevues.selonLePlanning(jour, HeuresPrevues::CommeLesAutresJours) - whole;
        prevuesHorsContrat += prevues(jour) - prevues.employe(jour);
    }
    // A week of a yearly planning may have fewer hours than the contract by itself.
    if (feries + retenues + horsContrat == 0)
        return {};
    const double nuits = feries == 0 ? 0 : nuitsFeriees(contexte, semaine);
    const double duPlanning =
        prevues.somme(semaine.periode) + feriesRetenus - prevuesHorsContrat - nuits;
    const double payees = horsContrat > 0 && estPayeeCommePrevu(contexte, semaine.periode)
                              ? duPlanning
                              : semaine.contrat - feries - nuits - horsContrat;
    return {std::min(semaine.total, semaine.contrat) + retenues - std::max(duPlanning, payees),
            std::max(0.0, retenues - repos)};
}

// Whether somebody gave hours of the week that the day is in. The others of a longer period went as
// planned.
bool aUneSemaineConnue(ContexteEvaluation& contexte, const SemaineTapee& semaine, DayNumber jour)
{
    const DayNumber lundi = DonneLundiDeLaSemaine(jour), dimanche = DonneDimancheDeLaSemaine(jour);
    return std::ranges::any_of(semaine.evenements, [&](const F_GHRSAL& e) {
        return e.EV_PeriodeDebut <= dimanche && e.EV_PeriodeFin >= lundi &&
               !estUneIntervention(e) && countsAsWork(contexte, e);
    });
}

// Hours may have been given for some of its days alone.
bool aToutesSesHeures(ContexteEvaluation& contexte, const HeuresPrevues& prevues,
                      const SemaineTapee& semaine, Periode jours)
{
    for (const DayNumber jour : joursDe(jours)) {
        if (prevues.employe(jour) > 0 &&
            std::ranges::none_of(semaine.evenements,
                                 [=](const F_GHRSAL& e) {
                                     return e.EV_PeriodeDebut <= jour && e.EV_PeriodeFin >= jour &&
                                            !estUneIntervention(e);
                                 }) &&
            aUneSemaineConnue(contexte, semaine, jour))
            return false;
    }
    return true;
}

// Those of a week that has fewer hours than planned. What somebody typed as paid for one of them
// may be that of several.
struct JoursCourts {
    std::vector<DayNumber> jours;
    double payeesPourDAutres = 0;
};
JoursCourts joursCourts(ContexteEvaluation& contexte, const HeuresPrevues& prevues,
                        const SemaineTapee& semaine, Periode jours)
{
    const auto payees = heuresPayeesAilleurs(
        contexte, evenementsConnus(contexte, {jours.debut, addDays(jours.fin, 1)}, semaine.connus),
        semaine.connus);
    const std::map<DayNumber, AbsenceDuJour> absences =
        retenuesParJour(contexte, jours, semaine.connus);
    const HeuresPrevues avecLeLendemain(contexte, {jours.debut, addDays(jours.fin, 1)});
    JoursCourts courts;
    for (const DayNumber jour : joursDe(jours)) {
        const auto [faites, commePrevu] = heuresDuJour(contexte, semaine, jour);
        const auto absence = absences.find(jour);
        const double absent = absence == absences.end() ? 0 : absence->second.heures;
        const double manque =
            prevues.employe(jour) * (1 - partEnConge(contexte, jour, semaine.connus)) -
            std::max(0.0, absent) - faites - commePrevu -
            heuresDeNuitFeriees(contexte, avecLeLendemain, jour, faites + commePrevu,
                                semaine.connus);
        const HeuresAilleurs ailleurs = ailleursLe(payees, jour);
        courts.payeesPourDAutres += ailleurs.repos;
        if (manque <= NegligibleHours || !aUneSemaineConnue(contexte, semaine, jour))
            continue;
        courts.payeesPourDAutres +=
            ailleurs.accident ? manque : std::max(0.0, ailleurs.tapees - manque);
        if (manque - ailleurs.heures > NegligibleHours)
            courts.jours.push_back(jour);
    }
    return courts;
}

// Those that somebody entered as extra hours, beside what is known of their days.
double sommeDesHeuresDatees(ContexteEvaluation& contexte, Events evenements)
{
    double heures = 0;
    for (const F_GHRSAL& e : heuresEnPlusDatees(*contexte.donnees, evenements))
        heures += valeurEvenement(e);
    return heures;
}

void add(HeuresAuDela& trouvees, Periode semaine, double heures)
{
    if (heures <= NegligibleHours)
        return;
    trouvees.semaines.push_back({semaine, heures});
    trouvees.heures += heures;
    trouvees.jours = {trouvees.jours.debut != 0 ? trouvees.jours.debut : semaine.debut,
                      semaine.fin};
}

// Closed days keep their planning, though a contract of fewer hours was agreed for them since.
double heuresConvenues(ContexteEvaluation& contexte, const HeuresPrevues& prevues,
                       const SemaineTapee& semaine, const Periode& jours)
{
    constexpr double rounding = 0.01;
    const double duPlanning = prevues.somme(jours);
    if (semaine.convenues)
        return std::min(duPlanning, *semaine.convenues);
    const DayNumber clos = std::min(jours.fin, contexte.fiche->FP_Salaire_.DateDeCloture.get());
    if (clos < jours.debut || duPlanning <= semaine.contrat ||
        contratConvenu(contexte, clos).heures >= contratPaye(contexte, clos).heures - rounding)
        return duPlanning;
    return semaine.contrat;
}

// What his days of that week since his hiring lack of the planned hours, or have beyond them.
void addManquantes(HeuresEnMoins& manquantes, ContexteEvaluation& contexte,
                   const HeuresPrevues& prevues, const SemaineTapee& semaine)
{
    const Periode& depuisLEmbauche = semaine.siens;
    if (depuisLEmbauche.debut > depuisLEmbauche.fin ||
        JoursSuspendus(*contexte.fiche).premier(depuisLEmbauche) != 0 ||
        !aToutesSesHeures(contexte, prevues, semaine, depuisLEmbauche))
        return;
    const double total = semaine.total;
    double duPlanning = heuresConvenues(contexte, prevues, semaine, depuisLEmbauche);
    // The days of two plannings may have more hours together than either, or fewer: his salary pays
    // those of one.
    if (const auto dUnSeul = heuresDUnSeulPlanning(prevues, depuisLEmbauche))
        duPlanning =
            std::clamp(total, std::min(*dUnSeul, duPlanning), std::max(*dUnSeul, duPlanning));
    // His salary doesn't pay planned overtime, which is missed first.
    const double heuresSup = std::max(0.0, duPlanning - std::max(semaine.contrat, semaine.legales));
    duPlanning -= heuresSup;
    if (total >= duPlanning) { // beyond his contract they are paid
        manquantes.heures += duPlanning - std::min(total, std::max(semaine.contrat, duPlanning));
        return;
    }
    const double manque = duPlanning - total - nuitsFeriees(contexte, semaine) -
                          heuresDeLEte(contexte, prevues, semaine);
    const JoursCourts courts = joursCourts(contexte, prevues, semaine, depuisLEmbauche);
    const double retenues =
        std::max(0.0, heuresRetenues(contexte, semaine.siens, semaine.connus) - heuresSup);
    const double reste = manque - retenues - std::min(manque, courts.payeesPourDAutres);
    manquantes.heures += reste;
    if (reste > NegligibleHours)
        std::ranges::copy(courts.jours, std::back_inserter(manquantes.jours));
}

// What a week has to compare with his contract.
struct HeuresConnues {
    bool isTyped = false;     // somebody typed the hours worked, or a file gave them
    bool isGenerated = false; // they are those of a part-timer's planning
    bool isPartTime = false;
    DeuxHoraires horaires;
    double datees = 0; // of a part-timer

    bool any() const { return isTyped || isGenerated || horaires.differents || datees > 0; }
};

HeuresConnues heuresConnues(ContexteEvaluation& contexte, Periode worked, Events all, Events base)
{
    const bool isTyped = std::ranges::any_of(base, [&](const F_GHRSAL& e) {
        return countsAsWork(contexte, e) &&
               (e.CT_Nombre.isEntered() || hasAny(e, {EtatEvenement::Importe}));
    });
    const bool isPartTime =
        estATempsPartiel(contexte, contratConvenu(contexte, worked.debut).heures);
    const bool isPlanned = isPartTime &&
                           contexte.fiche->FP_Societe_.DateDEmbauche <= worked.debut &&
                           std::ranges::any_of(base, isGenerated);
    return {isTyped, isPlanned, isPartTime, deuxHoraires(contexte, worked),
            isPartTime ? sommeDesHeuresDatees(contexte, all) : 0};
}

// `contrat`: on average, when his weeks take turns. `tempsPlein`: the legal hours, or fewer by an
// agreement.
void addAuDelaDuContrat(HeuresAuDela& auDela, const HeuresPrevues& prevues,
                        const SemaineTapee& semaine, const HeuresConnues& connues, double contrat,
                        double tempsPlein)
{
    const auto& [isTyped, isGenerated, isPartTime, horaires, datees] = connues;
    const bool isKnown = isTyped || (isGenerated && heuresDUnSeulPlanning(prevues, semaine.siens));
    const double complementaires = isKnown && isPartTime ? auDelaDuContrat(prevues, semaine) : 0;
    add(auDela, semaine.periode, complementaires);
    const double sansMajoration = std::min(semaine.total, contrat) - semaine.legales;
    if (horaires.differents && sansMajoration > NegligibleHours &&
        auDela.sansMajoration.heures == 0)
        auDela.sansMajoration = {semaine.periode, sansMajoration};
    const double presqueUnPlein = tempsPlein - NegligibleHours;
    const bool entreDeux =
        isTyped && horaires.differents && horaires.tempsPartiels && contrat > presqueUnPlein;
    if (semaine.total + datees > presqueUnPlein && auDela.tempsPlein.debut == 0 &&
        (complementaires + datees > NegligibleHours || entreDeux))
        auDela.tempsPlein = semaine.periode;
}

void addSemaine(HeuresNonPayees& trouvees, ContexteEvaluation& contexte,
                const F_PARFOR_GHR_PHS& heuresSup, Periode periode, Events all, PostesConnus connus)
{
    const std::optional<Periode> worked = whileEmployed(*contexte.fiche, periode);
    if (!worked)
        return;
    const Events base = deSesSejours(contexte, all);
    const HeuresConnues connues = heuresConnues(contexte, *worked, all, base);
    if (!connues.any())
        return;
    const double part = partDeLaPeriode(contexte, heuresSup, *worked);
    const double contrat = heuresDuContrat(contexte, heuresSup, *worked) * part;
    if (contrat <= 0)
        return;
    HeuresPrevues prevues(contexte, periode);
    chomeLesFeriesArretes(contexte, prevues, all);
    const double total = connues.isTyped
                             ? heuresTravaillees(contexte, base, *worked, connus).total
                             : prevues.somme(*worked) - heuresRetenues(contexte, *worked, connus);
    const std::optional<double> convenues = heuresDuPlanningConvenu(contexte, periode, connus);
    const double sienne = heuresDeSaSemaine(contexte, prevues, periode, contrat, convenues);
    const double legales = heuresLegales(contexte, heuresSup) * part;
    const DayNumber embauche = contexte.fiche->FP_Societe_.DateDEmbauche;
    const Periode siens{estChezLEmployeurDAvant(*contexte.fiche, addDays(embauche, -1))
                            ? worked->debut
                            : std::max(worked->debut, embauche),
                        worked->fin};
    const SemaineTapee semaine{periode, siens, base, total, sienne, legales, connus, convenues};
    const double duMois = contratConvenu(contexte, worked->debut).heures;
    const double plein = heuresDuTempsPlein(contexte, duMois); // 0 with an older plan
    const double duPlein = plein > 0 ? std::min(1.0, plein / Loi::heuresParMois) : 1;
    addAuDelaDuContrat(trouvees.auDelaDuContrat, prevues, semaine, connues, contrat,
                       legales * duPlein);
    if (!connues.isTyped)
        return;
    // A full time of fewer hours than the legal ones leaves some that have no premium.
    const double sansMajoration =
        connues.isPartTime ? 0 : std::max(0.0, auDelaDuContrat(prevues, semaine));
    add(trouvees.sansMajoration, periode, sansMajoration);
    const auto [auDela, retenues] = auDelaDuPlanning(contexte, prevues, semaine);
    add(trouvees.auDelaDuPlanning, periode, auDela + sansMajoration);
    add(trouvees.rattrapees, periode, std::min(auDela, retenues));
    addManquantes(trouvees.manquantes, contexte, prevues, semaine);
}

// Those that a payslip had paid by then.
Events payesLe(ContexteEvaluation& contexte, Events all, DayNumber jour)
{
    const auto tardifs = std::ranges::stable_partition(all, [&](const F_GHRSAL& e) {
        return e.EV_DateValidite <= jour && isPaidEvent(contexte, e);
    });
    const Events payes(all.begin(), tardifs.begin());
    suitLePlanningConvenu(contexte, payes);
    return payes;
}

HeuresNonPayees heuresNonPayees(ContexteEvaluation& contexte, const ParametresHeuresSup& groupe,
                                Periode range, PostesConnus connus, DayNumber connuesLe)
{
    const auto planning = planningConnu(contexte, connus);
    // A departure or a hiring cuts a week, and may be learnt since.
    F_RENSSAL alors;
    const QScopedValueRollback fiche(contexte.fiche, connus == PostesConnus::QuandPayes
                                                         ? &(alors = avecLeSejourConnu(contexte))
                                                         : contexte.fiche);
    HeuresNonPayees trouvees;
    const auto visit = [&](Periode periode, Events all, const F_PARFOR_GHR_PHS& heuresSup) {
        if (connus == PostesConnus::QuandPayes)
            all = payesLe(contexte, all, connuesLe);
        forEachCountedPart(contexte, heuresSup, periode, all, [&](Periode jours, Events siens) {
            addSemaine(trouvees, contexte, heuresSup, jours, siens, connus);
        });
    };
    forEachOvertimePeriod(contexte, groupe, range, visit);
    return trouvees;
}

} // namespace

HeuresNonPayees heuresNonPayees(ContexteEvaluation& contexte, const ParametresHeuresSup& groupe,
                                Periode range, PostesConnus connus)
{
    return heuresNonPayees(contexte, groupe, range, connus, DernierJour);
}

HeuresNonPayees heuresNonPayeesAu(ContexteEvaluation& contexte, const ParametresHeuresSup& groupe,
                                  Periode range, DayNumber jour)
{
    return heuresNonPayees(contexte, groupe, range, PostesConnus::QuandPayes, jour);
}

HeuresEnMoins heuresManquantesApprisesTard(ContexteEvaluation& contexte,
                                           const ParametresHeuresSup& groupe)
{
    HeuresEnMoins apprises;
    for (const Periode& semaine : periodesCorrigees(contexte, groupe)) {
        const HeuresEnMoins avant =
            heuresNonPayees(contexte, groupe, semaine, PostesConnus::QuandPayes).manquantes;
        const HeuresEnMoins maintenant = heuresNonPayees(contexte, groupe, semaine).manquantes;
        apprises.heures += maintenant.heures - avant.heures;
        std::ranges::set_difference(maintenant.jours, avant.jours,
                                    std::back_inserter(apprises.jours));
    }
    return apprises;
}

} // namespace ravo

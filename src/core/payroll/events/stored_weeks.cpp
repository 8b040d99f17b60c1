#include "core/payroll/events/stored_weeks.h"

#include "core/datamodel/events/kept_weeks.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/records/F_EVTPOS.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/changed_contract.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/time_tables.h"
#include "core/runtime/calendar.h"
#include "core/runtime/time_units.h"

#include <QScopedValueRollback>

#include <algorithm>
#include <cmath>
#include <map>
#include <set>

namespace ravo {

std::vector<F_GHRCAL> semainesSaisies(ContexteEvaluation& contexte, int type, int key,
                                      Periode jours)
{
    const auto calendriers = contexte.donnees->file<F_GHRCAL>();
    PrepareCleCalendrier(*calendriers, type, key, jours.debut, 0);
    std::vector<F_GHRCAL> semaines;
    for (const F_GHRCAL& semaine : recordsOf(calendriers, 1, &F_GHRCAL::CL_TypeCalendrier,
                                             &F_GHRCAL::SA_No_Salarie, &F_GHRCAL::CL_NoCritere)) {
        if (semaine.CL_PeriodeDebut > jours.fin)
            break;
        if (semaine.CL_SaisieUtilisateur != SemaineParDefaut)
            semaines.push_back(semaine);
    }
    return semaines;
}

const F_GHRCAL* semaineDu(const std::vector<F_GHRCAL>& semaines, DayNumber jour)
{
    const auto semaine = std::ranges::find_if(semaines, [=](const F_GHRCAL& s) {
        return contient({s.CL_PeriodeDebut, s.CL_PeriodeFin}, jour);
    });
    return semaine == semaines.end() ? nullptr : &*semaine;
}

namespace {

// What is left of a week that was kept, and its other days by the planning that was agreed for
// them. The one that he follows now needs no weeks of his own.
std::vector<F_GHRCAL> commeConvenu(ContexteEvaluation& contexte, const F_GHRCAL& gardee,
                                   DayNumber depuis)
{
    const int suivant = gardee.CL_Critere_.PlanningConvenu;
    const Periode convenus{std::max(depuis, gardee.CL_Critere_.ConvenuDepuis.get()),
                           gardee.CL_PeriodeFin};
    std::vector<F_GHRCAL> semaines;
    if (convenus.debut > gardee.CL_PeriodeDebut) {
        semaines.push_back(gardee);
        semaines.back().CL_PeriodeFin = std::min(addDays(convenus.debut, -1), convenus.fin);
    }
    const ShortString<10>& actuel = contexte.fiche->FP_GHR_CodePAM;
    if (convenus.debut > convenus.fin ||
        suivant == (actuel.isBlank() ? SansPlanning : actuel.text().toInt()))
        return semaines;
    F_GHRCAL& autre = semaines.emplace_back(gardee);
    autre.CL_PeriodeDebut = convenus.debut;
    autre.CL_Critere_.ConvenuDepuis = 0;
    autre.CL_Critere_.EtatJour =
        Byte(groupeConvenu(contexte.donnees->file<F_GHRTAB>(), suivant) + 1);
    autre.CL_Critere_.FinDuPlanning = DateSansFin; // it takes no turns with the one that was kept
    suitLePlanning(autre, suivant);
    const std::optional<int> modele =
        suivant == SansPlanning
            ? std::nullopt
            : modeleDuPlanning(contexte.donnees->file<F_GHRTAB>(), codeDuPlanning(suivant));
    const std::vector<F_GHRCAL> siennes =
        modele ? semainesSaisies(contexte, TypeCalendrier::PlanningModele, suivant, convenus)
               : std::vector<F_GHRCAL>();
    autre.CL_SaisieUtilisateur = modele ? SemaineSaisie : SemaineSelonLeContrat;
    autre.CL_Critere_.ModJournalier =
        siennes.empty() ? modele.value_or(0) : siennes.front().CL_Critere_.ModJournalier.get();
    return semaines;
}

// The week of his departure ends for him on that day, which may be the last that was closed.
DayNumber tantQuIlEstLa(const F_RENSSAL& fiche, DayNumber jour)
{
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    return depart != 0 ? std::min(jour, depart) : jour;
}

} // namespace

bool aUnAutreContrat(ContexteEvaluation& contexte, DayNumber jour)
{
    constexpr double rounding = 0.01;
    jour = tantQuIlEstLa(*contexte.fiche, jour);
    if (contexte.planningPaye || jour > contexte.fiche->FP_Salaire_.DateDeCloture)
        return false;
    if (attendSonRappel(*contexte.fiche, jour))
        return true;
    const QScopedValueRollback then(contexte.planningPaye, true); // his hours may ask for it
    const ContratDuJour paye = contratPaye(contexte, jour);
    const ContratDuJour convenu = contratConvenu(contexte, jour);
    return std::abs(paye.heures - convenu.heures) > rounding ||
           std::abs(paye.salaire - convenu.salaire) > rounding ||
           std::abs(paye.tauxHoraire - convenu.tauxHoraire) > rounding;
}

namespace {

// The arrears of another contract have paid the planning that came with it.
bool suitLeConvenu(ContexteEvaluation& contexte, const F_GHRCAL& semaine)
{
    if (semaine.CL_Critere_.ConvenuDepuis == 0 || contexte.planningPaye ||
        tantQuIlEstLa(*contexte.fiche, semaine.CL_PeriodeFin) >
            contexte.fiche->FP_Salaire_.DateDeCloture)
        return false;
    return !contexte.commeConnuAlors || !vientDEtreConvenue(semaine, *contexte.fiche) ||
           aUnAutreContrat(contexte, semaine.CL_PeriodeFin);
}

} // namespace

std::vector<F_GHRCAL> sesSemaines(ContexteEvaluation& contexte, Periode jours,
                                  std::vector<F_GHRSAL>& planning,
                                  std::vector<Periode>& replanifies)
{
    std::vector<F_GHRCAL> semaines;
    for (const F_GHRCAL& semaine : semainesSaisies(contexte, TypeCalendrier::PlanningSalarie,
                                                   contexte.fiche->SA_No_Salarie, jours)) {
        const DayNumber convenu = semaine.CL_Critere_.ConvenuDepuis;
        if (!suitLeConvenu(contexte, semaine)) {
            semaines.push_back(semaine);
            continue;
        }
        std::ranges::copy(commeConvenu(contexte, semaine, convenu), std::back_inserter(semaines));
        const Periode siens{convenu, semaine.CL_PeriodeFin};
        if (aUnAutreContrat(contexte, siens.fin))
            replanifies.push_back(siens);
        std::erase_if(planning, [=](const F_GHRSAL& prevu) {
            return contient(siens, prevu.EV_PeriodeDebut) && !prevu.CT_Nombre.isEntered();
        });
    }
    return semaines;
}

namespace {

// More is known of these days than what was planned, and told as the difference. A call-out comes
// on top of its day.
template <typename Follows>
std::set<DayNumber> joursCorriges(std::span<const F_GHRSAL> evenements,
                                  const ShortString<4>& travail, const Follows& follows)
{
    std::set<DayNumber> corriges;
    for (const F_GHRSAL& e : evenements) {
        if (e.NE_CodeNature == travail && !follows(e) && !estUneIntervention(e))
            corriges.insert(e.EV_PeriodeDebut);
    }
    return corriges;
}

void vaCommePrevu(F_GHRSAL& e, const HeuresPrevues& prevues)
{
    const THorairesJour horaires = prevues.jourModele(e.EV_PeriodeDebut).horaires;
    e.EV_Valeur = prevues.employe(e.EV_PeriodeDebut);
    e.EV_HeureDebut = horaires.DebutTrav;
    e.EV_HeureFin = horaires.FinTrav;
}

bool aDesHeures(std::span<const F_GHRSAL> evenements, const F_GHRSAL& travail, DayNumber jour)
{
    return std::ranges::any_of(evenements, [&](const F_GHRSAL& e) {
        return e.NE_CodeNature == travail.NE_CodeNature && !estUneIntervention(e) &&
               contient({e.EV_PeriodeDebut, e.EV_PeriodeFin}, jour);
    });
}

// Another day of the same week, which was off when its hours were stored.
F_GHRSAL commePrevuLe(F_GHRSAL autre, DayNumber jour, const HeuresPrevues& prevues)
{
    autre.NoEnreg = 0;
    autre.IdGHrSal = 0;
    autre.EV_PeriodeDebut = autre.EV_PeriodeFin = jour;
    vaCommePrevu(autre, prevues);
    return autre;
}

// Since when the hours that went as planned in that week follow another planning than the one that
// stored them; nothing when none do.
std::optional<DayNumber> replanifieeDepuis(ContexteEvaluation& contexte, const F_GHRCAL& semaine)
{
    const auto& critere = semaine.CL_Critere_;
    if (critere.RegleAutrement != 0 && !contexte.planningPaye)
        return semaine.CL_PeriodeDebut.get();
    return suitLeConvenu(contexte, semaine) ? std::optional(critere.ConvenuDepuis.get())
                                            : std::nullopt;
}

} // namespace

std::vector<F_GHRSAL> suitLePlanningConvenu(ContexteEvaluation& contexte, Events evenements)
{
    std::vector<F_GHRSAL> ajoutes;
    const DayNumber cloture = contexte.fiche->FP_Salaire_.DateDeCloture;
    const auto follows = [=](const F_GHRSAL& e) {
        return estCommePrevu(e) && e.EV_PeriodeDebut <= cloture;
    };
    const auto first = std::ranges::find_if(evenements, follows);
    if (first == evenements.end())
        return ajoutes;
    const DayNumber lundi = DonneLundiDeLaSemaine(first->EV_PeriodeDebut);
    std::vector<F_GHRCAL> semaines = semainesSaisies(
        contexte, TypeCalendrier::PlanningSalarie, contexte.fiche->SA_No_Salarie, {lundi, cloture});
    std::erase_if(semaines,
                  [&](const F_GHRCAL& semaine) { return !replanifieeDepuis(contexte, semaine); });
    if (semaines.empty())
        return ajoutes;
    const std::set<DayNumber> corriges = joursCorriges(evenements, first->NE_CodeNature, follows);
    const HeuresPrevues prevues(contexte, {lundi, cloture});
    std::map<DayNumber, const F_GHRSAL*> parSemaine; // one that went as planned in each
    for (F_GHRSAL& e : evenements) {
        const DayNumber jour = e.EV_PeriodeDebut;
        const F_GHRCAL* semaine = follows(e) ? semaineDu(semaines, jour) : nullptr;
        if (!semaine || corriges.contains(jour))
            continue;
        parSemaine.emplace(DonneLundiDeLaSemaine(jour), &e);
        if (jour >= replanifieeDepuis(contexte, *semaine))
            vaCommePrevu(e, prevues);
    }
    for (const auto& [debut, commePrevu] : parSemaine) {
        for (const DayNumber jour :
             joursDe({debut, std::min(DonneDimancheDeLaSemaine(debut), cloture)})) {
            const F_GHRCAL* semaine = semaineDu(semaines, jour);
            if (semaine && jour >= replanifieeDepuis(contexte, *semaine) &&
                prevues.employe(jour) > 0 && !aDesHeures(evenements, *commePrevu, jour))
                ajoutes.push_back(commePrevuLe(*commePrevu, jour, prevues));
        }
    }
    return ajoutes;
}

bool aUnPlanningConvenu(ContexteEvaluation& contexte, Periode jours)
{
    const std::vector<F_GHRCAL> semaines = semainesSaisies(
        contexte, TypeCalendrier::PlanningSalarie, contexte.fiche->SA_No_Salarie, jours);
    return !semaines.empty() && std::ranges::all_of(semaines, [=](const F_GHRCAL& semaine) {
        const DayNumber depuis = semaine.CL_Critere_.ConvenuDepuis;
        return depuis != 0 && depuis <= std::max(jours.debut, semaine.CL_PeriodeDebut.get());
    });
}

bool vientDEtreConvenue(const F_GHRCAL& semaine, const F_RENSSAL& fiche)
{
    const auto& critere = semaine.CL_Critere_;
    return critere.ConvenuDepuis != 0 && critere.FinDuPlanning >= fiche.FP_Salaire_.DateDeCloture;
}

Periode joursReplanifies(ContexteEvaluation& contexte, Replanifies lesquels)
{
    const F_RENSSAL& fiche = *contexte.fiche;
    const DayNumber cloture = fiche.FP_Salaire_.DateDeCloture;
    Periode jours;
    if (cloture == 0)
        return jours;
    for (const F_GHRCAL& semaine : semainesSaisies(contexte, TypeCalendrier::PlanningSalarie,
                                                   fiche.SA_No_Salarie, {PremierJour, cloture})) {
        if (!vientDEtreConvenue(semaine, fiche) ||
            (lesquels == Replanifies::SansRappel &&
             aUnAutreContrat(contexte, semaine.CL_PeriodeFin)))
            continue;
        if (jours.debut == 0)
            jours.debut =
                std::max(semaine.CL_Critere_.ConvenuDepuis, semaine.CL_PeriodeDebut).get();
        jours.fin = std::min(cloture, semaine.CL_PeriodeFin.get());
    }
    return jours;
}

bool aUneSemaineDiteApresLaCloture(ContexteEvaluation& contexte)
{
    const F_RENSSAL& fiche = *contexte.fiche;
    const DayNumber cloture = fiche.FP_Salaire_.DateDeCloture;
    // The arrears of another contract settle what comes with it.
    if (cloture == 0 || joursReplanifies(contexte, Replanifies::Tous).debut != 0)
        return false;
    const Periode jours{cloture, addDays(cloture, DaysInAWeek)};
    return !semainesSaisies(contexte, TypeCalendrier::PlanningSalarie, fiche.SA_No_Salarie, jours)
                .empty() ||
           (!fiche.FP_GHR_CodePAM.isBlank() &&
            !semainesSaisies(contexte, TypeCalendrier::PlanningModele,
                             fiche.FP_GHR_CodePAM.text().toInt(), jours)
                 .empty());
}

bool estRegleSelonLeConvenu(ContexteEvaluation& contexte, Periode jours)
{
    const std::vector<F_GHRCAL> semaines = semainesSaisies(
        contexte, TypeCalendrier::PlanningSalarie, contexte.fiche->SA_No_Salarie, jours);
    return !semaines.empty() && !vientDEtreConvenue(semaines.back(), *contexte.fiche);
}

int groupeConvenu(const File<F_GHRTAB>& plannings, int suivant)
{
    return suivant == SansPlanning ? 0 : groupeDuPlanning(plannings, codeDuPlanning(suivant));
}

bool oublieLePlanningConvenu(ContexteEvaluation& contexte, DayNumber cloture)
{
    const auto calendriers = contexte.donnees->file<F_GHRCAL>();
    for (const F_GHRCAL& semaine :
         semainesSaisies(contexte, TypeCalendrier::PlanningSalarie, contexte.fiche->SA_No_Salarie,
                         {PremierJour, DateSansFin})) {
        if (semaine.CL_Critere_.ConvenuDepuis == 0 || semaine.CL_Critere_.FinDuPlanning < cloture)
            continue;
        // A leave may end with that day, and count the days up to the eve of his return.
        const std::optional<int> suivi = planningSuivi(semaine);
        if (suivi && contient({semaine.CL_PeriodeDebut, semaine.CL_PeriodeFin}, cloture))
            contexte.fiche->FP_GHR_CodePAM = codeDuPlanning(*suivi);
        if (!found(readRecord(calendriers, semaine.NoEnreg)))
            return false;
        calendriers->CL_Critere_.ConvenuDepuis = 0;
        if (!written(SMODIFIER(calendriers)))
            return false;
    }
    return true;
}

bool regenere(ContexteEvaluation& contexte, Periode jours)
{
    const int salarie = contexte.fiche->SA_No_Salarie;
    const auto planning = contexte.donnees->file<F_EVTPOS>().as<F_GHRSAL>();
    for (const F_GHRSAL& prevu : evenementsFinissant(planning, salarie, jours)) {
        if (!prevu.CT_Nombre.isEntered() &&
            !(found(readRecord(planning, prevu.NoEnreg)) && written(SDETRUIRE(planning))))
            return false;
    }
    const auto evenements = contexte.donnees->file<F_GHRSAL>();
    const HeuresPrevues prevues(contexte, jours);
    const std::vector<F_GHRSAL> siens = evenementsDeLaPeriode(evenements, salarie, jours);
    const std::set<DayNumber> corriges =
        joursCorriges(siens, parametresTemps().NatureHTrav, estCommePrevu);
    for (const F_GHRSAL& e : siens) {
        if (!estCommePrevu(e) || e.EV_PeriodeDebut < jours.debut ||
            corriges.contains(e.EV_PeriodeDebut))
            continue;
        if (!found(readRecord(evenements, e.NoEnreg)))
            return false;
        vaCommePrevu(*evenements, prevues);
        if (!written(SMODIFIER(evenements)))
            return false;
    }
    return true;
}

bool replanifieDepuis(ContexteEvaluation& contexte, DayNumber depuis)
{
    const F_RENSSAL& fiche = *contexte.fiche;
    const auto calendriers = contexte.donnees->file<F_GHRCAL>();
    std::vector<F_GHRCAL> gardees = semainesSaisies(contexte, TypeCalendrier::PlanningSalarie,
                                                    fiche.SA_No_Salarie, {depuis, DateSansFin});
    std::erase_if(gardees,
                  [](const F_GHRCAL& semaine) { return semaine.CL_Critere_.ConvenuDepuis == 0; });
    for (const F_GHRCAL& gardee : gardees) {
        const DayNumber debut = std::max(depuis, gardee.CL_Critere_.ConvenuDepuis.get());
        const std::vector<F_GHRCAL> convenues = commeConvenu(contexte, gardee, depuis);
        if (!found(readRecord(calendriers, gardee.NoEnreg)) || !written(SDETRUIRE(calendriers)))
            return false;
        for (const F_GHRCAL& semaine : convenues) {
            *calendriers = semaine;
            if (!written(SCREER(calendriers)))
                return false;
        }
        if (!regenere(contexte, {debut, gardee.CL_PeriodeFin}))
            return false;
    }
    return true;
}

bool HeuresPrevues::estReplanifie(DayNumber jour) const
{
    return std::ranges::any_of(replanifies_,
                               [=](const Periode& jours) { return contient(jours, jour); });
}

DayNumber debutDuPlanning(ContexteEvaluation& contexte, DayNumber premier, DayNumber jour)
{
    const std::vector<F_GHRCAL> semaines =
        semainesSaisies(contexte, TypeCalendrier::PlanningSalarie, contexte.fiche->SA_No_Salarie,
                        {premier, std::max(premier, jour)});
    if (semaines.empty())
        return premier;
    // 0 for the one that he follows now.
    const auto finDuPlanning = [&](DayNumber day) -> DayNumber {
        const F_GHRCAL* semaine = semaineDu(semaines, day);
        if (!semaine || !groupeGarde(*semaine))
            return 0;
        const bool estConnu =
            !contexte.commeConnuAlors || !vientDEtreConvenue(*semaine, *contexte.fiche);
        const DayNumber convenu = estConnu ? semaine->CL_Critere_.ConvenuDepuis.get() : 0;
        return convenu != 0 && day >= convenu ? 0 : semaine->CL_Critere_.FinDuPlanning.get();
    };
    const DayNumber sien = finDuPlanning(jour);
    DayNumber debut = std::max(premier, jour);
    while (debut > premier && finDuPlanning(addDays(debut, -1)) == sien)
        debut = addDays(debut, -1);
    return debut;
}

std::optional<int> modeleDeLaRotation(std::span<const F_GHRCAL> semaines, DayNumber gardee,
                                      DayNumber jour)
{
    constexpr int longestRotation = 6; // in weeks
    const auto rangDe = [=](DayNumber day) {
        return daysBetween(DonneLundiDeLaSemaine(gardee), DonneLundiDeLaSemaine(day)) / DaysInAWeek;
    };
    const auto sienne = std::ranges::find_if(semaines, [=](const F_GHRCAL& semaine) {
        return contient({semaine.CL_PeriodeDebut, semaine.CL_PeriodeFin}, gardee);
    });
    std::map<int, int> modeles; // by the number of weeks since that day
    for (const F_GHRCAL& semaine : semaines) {
        const bool isOfOne = sienne == semaines.end() ||
                             semaine.CL_Critere_.FinDuPlanning == sienne->CL_Critere_.FinDuPlanning;
        if (groupeGarde(semaine) && isOfOne)
            modeles[rangDe(semaine.CL_PeriodeDebut)] = semaine.CL_Critere_.ModJournalier;
    }
    int premier = 0, dernier = 0;
    while (modeles.contains(premier - 1))
        --premier;
    while (modeles.contains(dernier + 1))
        ++dernier;
    const int rang = rangDe(jour);
    if (premier <= rang && rang <= dernier)
        return modeles[rang];
    for (int tour = 1; tour <= std::min(longestRotation, dernier - premier + 1); ++tour) {
        int each = premier;
        while (each + tour <= dernier && modeles[each] == modeles[each + tour])
            ++each;
        if (each + tour > dernier)
            return modeles[premier + ((rang - premier) % tour + tour) % tour];
    }
    return std::nullopt;
}

} // namespace ravo

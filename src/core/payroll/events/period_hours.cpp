#include "core/payroll/events/period_hours.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/events/open_days.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/employees/former_employer.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/events/changed_contract.h"
#include "core/payroll/events/clocked_hours.h"
#include "core/payroll/events/dated_extra_hours.h"
#include "core/payroll/events/event_run.h"
#include "core/payroll/events/holiday_overtime.h"
#include "core/payroll/events/hourly_days.h"
#include "core/payroll/events/known_absences.h"
#include "core/payroll/events/overtime.h"
#include "core/payroll/events/period_rules.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/suspended_days.h"
#include "core/payroll/events/time_generation.h"
#include "core/payroll/events/week_grid.h"
#include "core/payroll/events/weighted_hours.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/payroll/events/worked_shifts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/time_units.h"

#include <QScopedValueRollback>
#include <algorithm>
#include <cmath>
#include <set>

namespace ravo {

namespace {

// Each salary pays its part of the week, or the hours that were planned where they are more: the
// planning may follow later.
double heuresDesDeuxContrats(ContexteEvaluation& contexte, Periode jours, int semaines)
{
    const HeuresPrevues prevues(contexte, jours);
    double somme = 0, parSemaine = 0;
    for (const DayNumber jour : joursDe(jours)) {
        const double heures = prevues(jour, HeuresPrevues::CommeLesAutresJours);
        somme += heures;
        if (heures > 0)
            parSemaine += heures * heuresParSemaine(contratConvenu(contexte, jour).heures);
    }
    return somme <= 0 ? 0 : std::max(somme, semaines * parSemaine / somme);
}

// Planned on the last day, whose only work was the end of a night.
bool estApresSaNuit(ContexteEvaluation& contexte, const F_GHRSAL& e)
{
    const DayNumber jour = e.EV_PeriodeDebut;
    return estCommePrevu(e) && HeuresPrevues(contexte, {jour, jour}).finitSaNuit(jour);
}

} // namespace

Events deSesSejours(ContexteEvaluation& contexte, Events evenements)
{
    const F_RENSSAL& fiche = *contexte.fiche;
    const TPresenceSociete& actuel = fiche.FP_Societe_;
    const auto precede = [&](const F_GHRSAL& e) { return e.EV_PeriodeFin < actuel.DateDEmbauche; };
    std::vector<TPresenceSociete> anciens;
    if (std::ranges::any_of(evenements, precede))
        anciens = presencesDe(fiche, {PremierJour, addDays(actuel.DateDEmbauche, -1)});
    if (evenements.empty())
        return {};
    Periode jours{DateSansFin, 0};
    for (const F_GHRSAL& e : evenements)
        jours = {std::min(jours.debut, e.EV_PeriodeDebut.get()),
                 std::max(jours.fin, e.EV_PeriodeFin.get())};
    const JoursALHeure aLHeure(contexte, evenements, jours);
    const JoursSuspendus estSuspendu(fiche);
    const auto others = std::ranges::stable_partition(evenements, [&](const F_GHRSAL& e) {
        if (estCommePrevu(e) && countsAsWork(contexte, e) &&
            (aLHeure.seulementDits(e.EV_PeriodeDebut) || estSuspendu(e.EV_PeriodeDebut)))
            return false;
        if (!precede(e))
            return actuel.DateDepart == 0 || e.EV_PeriodeDebut < actuel.DateDepart ||
                   (e.EV_PeriodeDebut == actuel.DateDepart && !estApresSaNuit(contexte, e));
        return std::ranges::any_of(anciens, [&](const TPresenceSociete& sejour) {
            return estPresent(sejour, {e.EV_PeriodeDebut, e.EV_PeriodeFin});
        });
    });
    return {evenements.begin(), others.begin()};
}

double heuresDuContrat(ContexteEvaluation& contexte, const F_PARFOR_GHR_PHS& heuresSup,
                       Periode jours)
{
    const DescripteurPeriodicite periodicite = periodiciteDe(heuresSup);
    const double heures = contratConvenu(contexte, jours.fin).heures;
    const int semaines = std::max(periodicite.nbSemaines, 1);
    if (periodicite.periodicite == Periodicite::Semaine)
        return contratConvenu(contexte, jours.debut).heures == heures
                   ? heuresParSemaine(heures) * semaines
                   : heuresDesDeuxContrats(contexte, jours, semaines);
    return periodicite.periodicite == Periodicite::Mois ? heures : 0;
}

double partDeLaPeriode(ContexteEvaluation& contexte, const F_PARFOR_GHR_PHS& heuresSup,
                       Periode worked)
{
    const DescripteurPeriodicite periodicite = periodiciteDe(heuresSup);
    if (periodicite.periodicite != Periodicite::Semaine || periodicite.nbSemaines <= 1)
        return 1;
    const std::vector<TPresenceSociete> presences = presencesDe(*contexte.fiche, worked);
    int semaines = 0;
    for (DayNumber debut = worked.debut; debut <= worked.fin; debut = addDays(debut, DaysInAWeek)) {
        const Periode semaine{debut, std::min(worked.fin, addDays(debut, DaysInAWeek - 1))};
        semaines += std::ranges::any_of(presences, [=](const TPresenceSociete& presence) {
            return estPresent(presence, semaine);
        });
    }
    return semaines == 0 ? 1 : double(semaines) / periodicite.nbSemaines;
}

bool estEntiere(ContexteEvaluation& contexte, const F_PARFOR_GHR_PHS& heuresSup, Periode periode)
{
    const DescripteurPeriodicite periodicite = periodiciteDe(heuresSup);
    if (periodicite.periodicite != Periodicite::Semaine || periodicite.nbSemaines <= 1)
        return true;
    if (daysBetween(periode.debut, periode.fin) + 1 < periodicite.nbSemaines * DaysInAWeek)
        return false;
    const std::vector<TPresenceSociete> presences = presencesDe(*contexte.fiche, periode);
    return std::ranges::all_of(joursDe(periode), [&](DayNumber jour) {
        return std::ranges::any_of(
            presences, [=](const TPresenceSociete& each) { return estPresent(each, jour); });
    });
}

void forEachCountedPart(ContexteEvaluation& contexte, const F_PARFOR_GHR_PHS& heuresSup,
                        Periode periode, Events evenements,
                        const std::function<void(Periode, Events)>& step)
{
    const std::optional<Periode> worked = whileEmployed(*contexte.fiche, periode);
    if (!worked || estEntiere(contexte, heuresSup, periode))
        return step(periode, evenements);
    for (DayNumber debut = worked->debut; debut <= worked->fin;
         debut = addDays(debut, DaysInAWeek)) {
        const Periode semaine{debut, std::min(periode.fin, addDays(debut, DaysInAWeek - 1))};
        std::vector<F_GHRSAL> siens;
        std::ranges::copy_if(evenements, std::back_inserter(siens),
                             [=](const F_GHRSAL& e) { return contient(semaine, e.EV_PeriodeFin); });
        if (!presencesDe(*contexte.fiche, semaine).empty())
            step(semaine, siens);
    }
}

double heuresDuSeuil(ContexteEvaluation& contexte, const Seuil& seuil,
                     HeuresDeLaPeriode heuresFaites)
{
    // The threshold's constant reads these as the first three values of the day.
    const double part = heuresFaites.part;
    const double mini =
        part * std::max(CALCCST_CalculUneConstante(contexte, seuil.SeuilMini), heuresFaites.payees);
    const double auDela = heuresFaites.total - mini;
    if (auDela > 0 && auDela <= heuresFaites.arrondi + NegligibleHours)
        return 0;
    const double maxi = part * CALCCST_CalculUneConstante(contexte, seuil.SeuilMaxi);
    contexte.evenements.valeurs = {heuresFaites.total, mini, std::max(mini, maxi)};
    const double heures = CALCCST_CalculUneConstante(contexte, seuil.CstCalcul);
    return std::abs(heures) > NegligibleHours ? heures : 0;
}

bool isOfThresholds(const F_PARFOR_GHR_PHS& heuresSup, const F_GHRSAL& evenement)
{
    return std::ranges::any_of(heuresSup.GH_.GHR_ParametresHS_.Seuils_, [&](const Seuil& seuil) {
        return !seuil.NatureEvenement.isBlank() && seuil.NatureEvenement == evenement.NE_CodeNature;
    });
}

namespace {

// Another line has taken them back, as of a closed month.
template <typename Test>
bool sontReprises(std::span<const F_GHRSAL> evenements, const Test& isEntered)
{
    double heures = 0;
    bool anyLess = false;
    for (const F_GHRSAL& e : evenements) {
        const double siennes = isEntered(e) ? valeurEvenement(e) : 0;
        heures += siennes;
        anyLess |= siennes < 0;
    }
    return anyLess && std::abs(heures) < NegligibleHours;
}

} // namespace

std::optional<double> heuresSupDatees(ContexteEvaluation& contexte,
                                      const F_PARFOR_GHR_PHS& heuresSup,
                                      std::span<const F_GHRSAL> evenements)
{
    const auto isEntered = [&](const F_GHRSAL& e) {
        return isOfThresholds(heuresSup, e) && !isOfARun(e);
    };
    const auto saisies = std::ranges::count_if(evenements, isEntered);
    if (saisies == 0 || sontReprises(evenements, isEntered))
        return 0;
    // Without other hours than planned, whoever entered them has counted the period.
    if (std::ranges::none_of(evenements, [&](const F_GHRSAL& e) {
            return countsAsWork(contexte, e) && !estCommePrevu(e);
        }))
        return std::nullopt;
    std::vector<F_GHRSAL> datees = heuresEnPlusDatees(*contexte.donnees, evenements);
    std::erase_if(datees, std::not_fn(isEntered));
    if (std::ssize(datees) < saisies)
        return std::nullopt;
    double heures = 0;
    for (const F_GHRSAL& e : datees)
        heures += valeurEvenement(e);
    return heures;
}

double heuresLegales(ContexteEvaluation& contexte, const F_PARFOR_GHR_PHS& heuresSup)
{
    double legales = 0;
    for (const Seuil& seuil : heuresSup.GH_.GHR_ParametresHS_.Seuils_) {
        const double mini = CALCCST_CalculUneConstante(contexte, seuil.SeuilMini);
        if (!seuil.NatureEvenement.isBlank() && (legales == 0 || mini < legales))
            legales = mini;
    }
    return legales;
}

double heuresSupDuSalaire(ContexteEvaluation& contexte, const F_PARFOR_GHR_PHS& heuresSup,
                          Periode periode)
{
    const double payees = heuresDuContrat(contexte, heuresSup, {periode.debut, periode.debut});
    if (payees <= heuresLegales(contexte, heuresSup))
        return 0;
    double faites = 0;
    for (const Poste& poste : postesTravailles(contexte, periode))
        faites += poste.heures;
    double heures = 0;
    for (const Seuil& seuil : heuresSup.GH_.GHR_ParametresHS_.Seuils_) {
        const F_GHR* nature = contexte.donnees->nature(seuil.NatureEvenement);
        if (nature && nature->NE_BaseDeCalcul.test(OptionNature::Contingent))
            heures += heuresDuSeuil(contexte, seuil, {faites}) -
                      heuresDuSeuil(contexte, seuil, {faites, payees});
    }
    return heures;
}

double heuresSupDuSalaire(ContexteEvaluation& contexte, const F_PARFOR_GHR_PHS& heuresSup,
                          Events evenements)
{
    const DescripteurPeriodicite periodicite{periodiciteDe(heuresSup).periodicite};
    std::set<DayNumber> debuts;
    for (const F_GHRSAL& e : evenements) {
        const F_GHR* nature = contexte.donnees->nature(e.NE_CodeNature);
        if (nature && isValued(e) && nature->NE_BaseDeCalcul.test(OptionNature::BaseHeuresSup))
            debuts.insert(EVT_DebutDePeriode(periodicite.periodicite, e.EV_PeriodeFin));
    }
    double heures = 0;
    for (const DayNumber debut : debuts)
        heures += heuresSupDuSalaire(contexte, heuresSup,
                                     {debut, endOfPeriod(debut, periodicite, contexte.finPeriode)});
    return heures;
}

double heuresSupFaitesDuContrat(ContexteEvaluation& contexte, const ParametresHeuresSup& groupe,
                                Periode jours)
{
    const DescripteurPeriodicite periodicite = periodiciteDe(groupe.heuresSup);
    double heures = 0;
    Periode semaine{EVT_DebutDePeriode(periodicite.periodicite, jours.debut), 0};
    while (semaine.debut != 0 && semaine.debut <= jours.fin) {
        semaine.fin = endOfPeriod(semaine.debut, periodicite, jours.fin);
        if (semaine.fin < semaine.debut || semaine.fin > jours.fin)
            break;
        heures += heuresSupDuSalaire(contexte, groupe.heuresSup, semaine);
        semaine.debut = addDays(semaine.fin, 1);
    }
    return heures;
}

bool countsAsWork(ContexteEvaluation& contexte, const F_GHRSAL& evenement)
{
    const F_GHR* nature = contexte.donnees->nature(evenement.NE_CodeNature);
    return nature && nature->NE_BaseDeCalcul.test(OptionNature::BaseHeuresSup);
}

std::vector<F_GHRSAL> joursCommePrevu(ContexteEvaluation& contexte, Events travail, Periode periode)
{
    const JoursALHeure aLHeure(contexte, travail, periode);
    const JoursSuspendus estSuspendu(*contexte.fiche);
    std::vector<DayNumber> manquants;
    const HeuresPrevues prevues(contexte, periode);
    for (const DayNumber jour : joursDe(periode)) {
        const bool connu = std::ranges::any_of(travail, [&](const F_GHRSAL& e) {
            return contient({e.EV_PeriodeDebut, e.EV_PeriodeFin}, jour) &&
                   countsAsWork(contexte, e) && !estUneIntervention(e);
        });
        if (!connu && prevues.employe(jour) != 0 && !semainePointee(travail, prevues, jour) &&
            !aLHeure.seulementDits(jour) && !estSuspendu(jour))
            manquants.push_back(jour);
    }
    const ShortString<4>& nature = parametresTemps().NatureHTrav;
    std::vector<F_GHRSAL> commePrevu;
    GrilleHebdomadaire grille(GrilleHebdomadaire::Reelle);
    for (const DayNumber jour : manquants) {
        const DayNumber lundi = DonneLundiDeLaSemaine(jour);
        if (grille.semaine().debut != lundi)
            grille.load(contexte, lundi);
        const auto heures =
            std::ranges::find(grille.lignes(), nature, &GrilleHebdomadaire::Ligne::nature);
        if (heures == grille.lignes().end())
            continue;
        F_GHRSAL prevu;
        prevu.NE_CodeNature = nature;
        prevu.EV_PeriodeDebut = prevu.EV_PeriodeFin = jour;
        prevu.EV_Valeur = heures->jours[daysBetween(lundi, jour)].sansInterventions();
        prevu.EV_FlagsControl.set(EtatEvenement::Valorise);
        prevu.EV_FlagsControl.set(EtatEvenement::DeLaGrille);
        commePrevu.push_back(prevu);
    }
    return commePrevu;
}

bool aUneNuitEnPlus(std::span<const F_GHRSAL> evenements, DayNumber jour)
{
    return std::ranges::any_of(evenements, [=](const F_GHRSAL& e) {
        return e.EV_PeriodeDebut == jour && finEnMinutes(e) > MinutesInADay &&
               valeurEvenement(e) > 0 && !estCommePrevu(e) && !estUneIntervention(e);
    });
}

namespace {

// The days of which nothing is kept went as planned: those of the weeks that nobody typed, and of a
// month that nobody generated.
std::vector<F_GHRSAL> avecLesAutresJours(ContexteEvaluation& contexte, Events travail,
                                         Periode periode)
{
    std::vector<F_GHRSAL> tous(travail.begin(), travail.end());
    if (std::ranges::any_of(
            travail, [](const F_GHRSAL& e) { return isGenerated(e) || estUneIntervention(e); }))
        std::ranges::move(joursCommePrevu(contexte, travail, periode), std::back_inserter(tous));
    return tous;
}

bool estUneNuitPrevue(const HeuresPrevues& prevues, DayNumber jour)
{
    const THorairesJour horaires = prevues.jourModele(jour).horaires;
    return horaires.FinTrav < horaires.DebutTrav && prevues.employe(jour) > 0;
}

bool estTapee(ContexteEvaluation& contexte, std::span<const F_GHRSAL> travail)
{
    return std::ranges::any_of(travail, [&](const F_GHRSAL& e) {
        return countsAsWork(contexte, e) && !estCommePrevu(e) && !estUneIntervention(e);
    });
}

double heuresDesJours(ContexteEvaluation& contexte, std::span<F_GHRSAL> travail, Periode periode,
                      PostesConnus connus)
{
    return sumOf(contexte, travail, OptionNature::BaseHeuresSup) +
           ecartDesAbsences(contexte, travail, periode, connus);
}

// Of a night that he worked on a Sunday off, the hours after midnight that the next week counts: it
// has as many planned ones that he was free on, and not absent. Both weeks are settled together and
// are whole, or the night is.
double heuresDuLundi(ContexteEvaluation& contexte, DayNumber dimanche, PostesConnus connus)
{
    const Periode suivante{addDays(dimanche, 1), addDays(dimanche, DaysInAWeek)};
    const std::optional<Periode> employe = whileEmployed(*contexte.fiche, suivante);
    if (DonneFinDeMois(dimanche) != DonneFinDeMois(suivante.fin) || !employe ||
        employe->fin != suivante.fin ||
        !aUneNuitEnPlus(evenementsConnus(contexte, {dimanche, dimanche}, connus), dimanche))
        return 0;
    const HeuresPrevues prevues(contexte, {dimanche, suivante.fin});
    std::vector<F_GHRSAL> travail = evenementsConnus(contexte, suivante, connus);
    if (prevues.employe(dimanche) > 0 || !estTapee(contexte, travail))
        return 0;
    double libres = std::min(heuresParSemaine(contratConvenu(contexte, dimanche).heures),
                             prevues.somme(suivante));
    for (const AbsenceDuJour& absence :
         std::views::values(absencesParJour(contexte, travail, suivante, connus)))
        libres -= absence.heures;
    travail = avecLesAutresJours(contexte, travail, suivante);
    libres -= heuresDesJours(contexte, travail, suivante, connus) -
              heuresDuLundi(contexte, suivante.fin, connus);
    return std::clamp(libres, 0.0, heuresApresMinuit(contexte, dimanche, connus));
}

// A night counts on the day on which it starts, also that of a Sunday, at whose midnight the week
// ends (article L3121-35): who always works it has as many hours of the one before. Who swaps his
// week with a night team has not, and a week of too many hours beside one of too few.
double ecartDesNuitsEchangees(ContexteEvaluation& contexte, std::span<const F_GHRSAL> travail,
                              Periode semaine, double heures, PostesConnus connus)
{
    const auto [debut, dimanche] = semaine;
    if (daysBetween(debut, dimanche) != DaysInAWeek - 1 || JourDeLaSemaine(dimanche) != Dimanche ||
        !estTapee(contexte, travail))
        return 0;
    const double enMoins = heuresParSemaine(contratConvenu(contexte, dimanche).heures) - heures;
    if (std::abs(enMoins) < NegligibleHours && !aUneNuitEnPlus(travail, dimanche))
        return 0;
    const DayNumber avant = addDays(debut, -1);
    const HeuresPrevues prevues(contexte, {avant, dimanche});
    if (!estUneNuitPrevue(prevues, dimanche))
        return heuresDuLundi(contexte, avant, connus) - heuresDuLundi(contexte, dimanche, connus);
    // Not by an absence, which takes the hours that were planned.
    const auto estLibere = [&](DayNumber jour) {
        return estUneNuitPrevue(prevues, jour) && aDesHeuresNotees(contexte, jour) &&
               postesTravailles(contexte, {jour, jour}, connus).empty() &&
               absencesParJour(contexte, evenementsConnus(contexte, {jour, jour}, connus),
                               {jour, jour}, connus)
                   .empty();
    };
    const bool estLibreAvant = estLibere(avant);
    if (estLibreAvant == estLibere(dimanche))
        return 0;
    return estLibreAvant ? -heuresApresMinuit(contexte, dimanche, connus)
                         : heuresApresMinuit(contexte, avant, connus);
}

// The week in which his contract was transferred is one week (article L1224-1): its days with the
// first employer have their clocked hours, or the planned ones. He has paid what is beyond these.
double heuresAvantSonTransfert(ContexteEvaluation& contexte, Periode periode, PostesConnus connus)
{
    const Periode avant{
        periode.debut,
        std::min(periode.fin, addDays(contexte.fiche->FP_Societe_.DateDEmbauche, -1))};
    if (avant.fin < avant.debut || !estChezLEmployeurDAvant(*contexte.fiche, avant.fin))
        return 0;
    const std::vector<F_GHRSAL> evenements = evenementsConnus(contexte, avant, connus);
    const JoursALHeure aLHeure(contexte, evenements, avant);
    const HeuresPrevues prevues(contexte, avant);
    double heures = 0;
    for (const DayNumber jour : joursDe(avant)) {
        double faites = 0;
        for (const F_GHRSAL& e : evenements)
            faites += e.EV_PeriodeDebut == jour && isValued(e) && countsAsWork(contexte, e)
                          ? e.EV_Valeur.get()
                          : 0;
        heures += faites != 0 || aLHeure.seulementDits(jour) ? faites : prevues(jour);
    }
    return std::min(heures, prevues.somme(avant));
}

} // namespace

HeuresFaites heuresTravaillees(ContexteEvaluation& contexte, Events base, Periode periode,
                               PostesConnus connus)
{
    constexpr double halfAHundredth = 0.005;
    std::vector<F_GHRSAL> travail = avecLesAutresJours(contexte, base, periode);
    std::set<DayNumber> jours;
    for (const F_GHRSAL& e : travail)
        jours.insert(e.EV_PeriodeDebut);
    const double heures = heuresDesJours(contexte, travail, periode, connus);
    return {heures + ecartDesNuitsEchangees(contexte, travail, periode, heures, connus) +
                heuresAvantSonTransfert(contexte, periode, connus),
            halfAHundredth * double(jours.size())};
}

namespace {

double prevuesDansSesSejours(ContexteEvaluation& contexte, Periode jours)
{
    const HeuresPrevues prevues(contexte, jours);
    const std::vector<TPresenceSociete> presences = presencesDe(*contexte.fiche, jours);
    double heures = 0;
    for (const DayNumber jour : joursDe(jours)) {
        if (std::ranges::any_of(presences, [=](const TPresenceSociete& presence) {
                return estPresent(presence, jour);
            }))
            heures += prevues(jour);
    }
    return heures;
}

} // namespace

HeuresDeLaPeriode heuresDeLaPeriode(ContexteEvaluation& contexte, const F_PARFOR_GHR_PHS& heuresSup,
                                    Periode worked, Events base)
{
    HeuresDeLaPeriode heures;
    heures.payees = heuresDuContrat(contexte, heuresSup, worked);
    const DescripteurPeriodicite periodicite = periodiciteDe(heuresSup);
    DayNumber connu = worked.debut;
    if (periodicite.periodicite == Periodicite::Semaine && periodicite.nbSemaines > 1) {
        heures.part = partDeLaPeriode(contexte, heuresSup, worked);
        if (heures.part < 1)
            heures.payees =
                std::max(heures.payees, prevuesDansSesSejours(contexte, worked) / heures.part);
        if (const DayNumber premier = premierJourRegleIci(*contexte.fiche); premier != 0)
            connu = DonneLundiDeLaSemaine(premier);
    }
    if (connu <= worked.debut || connu > worked.fin) {
        const HeuresFaites faites = heuresTravaillees(contexte, base, worked);
        heures.total = faites.total;
        heures.arrondi = faites.arrondi;
        const double seuil = std::max(heures.payees, heuresLegales(contexte, heuresSup));
        const double desFeries =
            heures.part < 1 ? 0 : heuresSupDesFeries(contexte, worked, base, faites.total, seuil);
        if (desFeries > 0)
            heures.total = std::max(heures.total, seuil) + desFeries;
        return heures;
    }
    const Periode connue{connu, worked.fin};
    const auto first =
        std::ranges::find_if(base, [=](const F_GHRSAL& e) { return e.EV_PeriodeFin >= connu; });
    const HeuresFaites faites = heuresTravaillees(contexte, Events(first, base.end()), connue);
    heures.arrondi = faites.arrondi;
    heures.total =
        heures.part * heures.payees + faites.total -
        HeuresPrevues(contexte, connue).somme(connue, HeuresPrevues::CommeLesAutresJours);
    return heures;
}

bool HeuresDues::dontHeuresSup() const
{
    return std::ranges::any_of(parSeuil, [](const auto& seuil) { return seuil.second > 0; });
}

namespace {

HeuresDues heuresDuesEnsemble(ContexteEvaluation& contexte, const F_PARFOR_GHR_PHS& heuresSup,
                              Periode worked, Events base)
{
    HeuresDeLaPeriode heures = heuresDeLaPeriode(contexte, heuresSup, worked, base);
    const double datees = heuresSupDatees(contexte, heuresSup, base).value_or(0);
    heures.total += datees;
    const std::map<int, double> cumuls = GHR_CumuleNaturesACumuler(contexte, base);
    const QScopedValueRollback seen(contexte.evenements.cumuls, &cumuls);
    HeuresDues dues{{}, heures.arrondi};
    for (const Seuil& seuil : heuresSup.GH_.GHR_ParametresHS_.Seuils_) {
        if (!seuil.NatureEvenement.isBlank())
            dues.parSeuil.emplace_back(seuil.NatureEvenement,
                                       heuresDuSeuil(contexte, seuil, heures));
    }
    if (datees == 0)
        return dues;
    // They are paid as he entered them, and the others have what is left of the thresholds.
    double autres = 0;
    for (auto& [nature, sienne] : dues.parSeuil) {
        for (const F_GHRSAL& e : base)
            sienne -= e.NE_CodeNature == nature ? valeurEvenement(e) : 0;
        autres += std::min(sienne, 0.0);
        sienne = std::max(sienne, 0.0);
    }
    for (double& sienne : std::views::values(dues.parSeuil)) {
        const double prises = std::min(sienne, -autres);
        sienne -= prises;
        autres += prises;
    }
    return dues;
}

} // namespace

HeuresDues heuresDues(ContexteEvaluation& contexte, const F_PARFOR_GHR_PHS& heuresSup,
                      Periode worked, Events base)
{
    HeuresDues toutes;
    const auto add = [&](Periode jours, Events siens) {
        const HeuresDues dues = heuresDuesEnsemble(contexte, heuresSup, jours, siens);
        toutes.arrondi += dues.arrondi;
        toutes.parSeuil.resize(dues.parSeuil.size());
        for (std::size_t rang = 0; rang < dues.parSeuil.size(); ++rang) {
            toutes.parSeuil[rang].first = dues.parSeuil[rang].first;
            toutes.parSeuil[rang].second += dues.parSeuil[rang].second;
        }
    };
    forEachCountedPart(contexte, heuresSup, worked, base, add);
    return toutes;
}

} // namespace ravo

#include "core/payroll/events/worked_shifts.h"

#include "core/datamodel/company/paid_here.h"
#include "core/datamodel/events/open_days.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/kept_values.h"
#include "core/payroll/constants/law_figures.h"
#include "core/payroll/constants/predefined_value.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/events/call_outs.h"
#include "core/payroll/events/clocked_hours.h"
#include "core/payroll/events/counted_absence.h"
#include "core/payroll/events/dated_extra_hours.h"
#include "core/payroll/events/days_given_back.h"
#include "core/payroll/events/hourly_days.h"
#include "core/payroll/events/hourly_pay.h"
#include "core/payroll/events/hours_paid_as_work.h"
#include "core/payroll/events/known_absences.h"
#include "core/payroll/events/period_hours.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/shift_times.h"
#include "core/payroll/events/stopped_holidays.h"
#include "core/payroll/events/stored_weeks.h"
#include "core/payroll/events/suspended_days.h"
#include "core/payroll/events/usual_days.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/payroll/events/work_left_out.h"
#include "core/payroll/events/worked_while_away.h"
#include "core/runtime/calendar.h"
#include "core/runtime/time_units.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numeric>

namespace ravo {
namespace {

Periode semainesDe(Periode jours)
{
    return {DonneLundiDeLaSemaine(jours.debut), DonneDimancheDeLaSemaine(jours.fin)};
}

// What a closed payslip took for his usual days is what his clock had told by then.
PostesConnus habitudesConnues(PostesConnus connus)
{
    return connus == PostesConnus::QuandPayes ? connus : PostesConnus::Aujourdhui;
}

// Events that no closed payslip has counted.
bool estOuvert(ContexteEvaluation& contexte, const F_GHRSAL& e)
{
    return e.EV_DateValidite >=
           premierJourOuvert(contexte.donnees->nature(e.NE_CodeNature), *contexte.fiche);
}

} // namespace

QScopedValueRollback<bool> planningConnu(ContexteEvaluation& contexte, PostesConnus connus)
{
    return QScopedValueRollback(contexte.commeConnuAlors,
                                contexte.commeConnuAlors || connus == PostesConnus::QuandPayes);
}

std::vector<F_GHRSAL> evenementsConnus(ContexteEvaluation& contexte, Periode jours,
                                       PostesConnus connus)
{
    const auto planning = planningConnu(contexte, connus);
    if (connus == PostesConnus::CommePrevu)
        return {};
    std::vector<F_GHRSAL> evenements = evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(),
                                                             contexte.fiche->SA_No_Salarie, jours);
    if (connus == PostesConnus::QuandPayes)
        std::erase_if(evenements, [&](const F_GHRSAL& e) { return estOuvert(contexte, e); });
    std::ranges::copy(suitLePlanningConvenu(contexte, evenements), std::back_inserter(evenements));
    return evenements;
}

namespace {

// The times of these hours of a post that he began, or ended, at work, or that he left for a while.
// None when only his weekly model tells them.
Poste resteDuPoste(const HeuresPrevues& prevues, DayNumber jour, double heures,
                   const std::vector<Poste>& travailles)
{
    Poste reste{.jour = jour, .heures = heures};
    const TravailDuJour prevu = travailDe(prevues.jourModele(jour).horaires);
    std::vector<std::pair<int, int>> siens;
    for (const Poste& fait : travailles) {
        if (fait.jour != jour)
            continue;
        if (fait.fin != 0)
            siens.emplace_back(fait.debut, fait.fin);
        else if (const int minutes = qRound(fait.heures * 60);
                 minutes > 0 && prevu.fin > prevu.debut)
            siens.emplace_back(prevu.debut, finDuTravail(prevu, prevu.debut, minutes));
    }
    if (siens.empty())
        return reste;
    std::ranges::sort(siens);
    // The longest stretch of the day that he didn't work, without his break.
    siens.emplace_back(prevu.fin, prevu.fin);
    int fin = prevu.debut;
    for (const auto& [retour, prochaine] : siens) {
        if (minutesDeTravail(prevu, fin, retour) > minutesDeTravail(prevu, reste.debut, reste.fin))
            std::tie(reste.debut, reste.fin) = std::pair(fin, retour);
        fin = std::max(fin, prochaine);
    }
    reste.pointees = reste.fin == 0 ? 0 : heures;
    return reste;
}

class Postes {
public:
    Postes(ContexteEvaluation& contexte, Periode jours, PostesConnus connus)
        : contexte_(contexte), connus_(connus), estSuspendu_(*contexte.fiche),
          prevues_(contexte, {semainesDe(jours).debut, addDays(semainesDe(jours).fin, 1)},
                   habitudesConnues(connus)),
          travail_(evenementsConnus(contexte, semainesDe(jours), connus))
    {
        // The week that he comes back in may have days of his former stay.
        if (jours.debut < contexte.fiche->FP_Societe_.DateDEmbauche)
            anciensSejours_ = presencesDe(*contexte.fiche, jours);
        chomeLesFeriesArretes(contexte, prevues_, travail_);
        absences_ = absencesParJour(contexte, travail_, jours, connus);
        enPlus_ = heuresEnPlusDatees(*contexte.donnees, travail_);
        for (const F_GHRSAL& absence : travail_)
            noteSesHoraires(absence);
        findSemainesAMiTemps();
        std::erase_if(travail_, [&](const F_GHRSAL& e) {
            const F_GHR* nature = contexte.donnees->nature(e.NE_CodeNature);
            return !nature || !nature->NE_BaseDeCalcul.test(OptionNature::BaseHeuresSup);
        });
        if (connus != PostesConnus::CommePrevu)
            aLHeure_.emplace(contexte, travail_, jours, connus);
        std::ranges::copy_if(travail_, std::back_inserter(enPlus_), estUneIntervention);
        std::erase_if(travail_, estUneIntervention);
        std::erase_if(travail_, [&](const F_GHRSAL& e) {
            return estCommePrevu(e) && seulementDits(e.EV_PeriodeDebut);
        });
    }

    void addTo(std::vector<Poste>& postes, DayNumber jour) const
    {
        const auto& presence = contexte_.fiche->FP_Societe_;
        const auto absence = absences_.find(jour);
        const AbsenceDuJour absent = absence == absences_.end() ? AbsenceDuJour() : absence->second;
        const bool employe = jour >= presence.DateDEmbauche &&
                             (presence.DateDepart == 0 || jour <= presence.DateDepart);
        const bool revenu =
            std::ranges::any_of(anciensSejours_, [=](const TPresenceSociete& presence) {
                return estPresent(presence, jour);
            });
        if ((!employe && !revenu) || prevues_.finitSaNuit(jour))
            return;
        for (const F_GHRSAL& e : enPlus_) {
            if (e.EV_PeriodeDebut == jour)
                postes.push_back(posteDe(e, jour));
        }
        // Nobody knows when hours without times were: a whole day of leave has them. But they may
        // correct those of a clock.
        const bool enConge = absent.conge >= 1;
        const double restent = prevues_(jour, HeuresPrevues::CommeLesAutresJours) - absent.heures;
        const bool isWhole = absent.heures > 0 && restent <= NegligibleAbsence;
        std::vector<Poste> siens, enDehors; // of the hours that an absence of the whole day takes
        bool connu = false, commePrevu = true;
        for (const F_GHRSAL& e : travail_) {
            if (!contient({e.EV_PeriodeDebut, e.EV_PeriodeFin}, jour))
                continue;
            connu = true;
            if (enConge && estCommePrevu(e))
                continue;
            std::vector<Poste>& postesDeLEvenement =
                isWhole && !estCommePrevu(e) && estHorsDesHeuresRetenues(contexte_, e) ? enDehors
                                                                                       : siens;
            // But a 0 that corrects his clock takes back what it had.
            const bool corrige = corrigeLesPointages(postesDeLEvenement, e, jour);
            if (enConge && !corrige && !hasTimes(e) && partsCorrigees(travail_, e).empty())
                continue;
            commePrevu &= estCommePrevu(e);
            if (!corrige)
                postesDeLEvenement.push_back(auxHorairesCorriges(posteDe(e, jour), e));
        }
        if (!connu && !enConge && !seulementDits(jour) && !semainePointee(travail_, prevues_, jour))
            siens.push_back({.jour = jour, .heures = prevues_(jour)});
        // What was typed or clocked leaves hours of absence out by itself, but not a whole day of
        // it, which may be a public holiday.
        if (commePrevu && (absent.heures > 0 || absent.conge > 0) &&
            std::ranges::any_of(semainesAMiTemps_,
                                [=](const Periode& each) { return contient(each, jour); }))
            return;
        if (isWhole && !commePrevu) // but the clock may have come once a payslip had withheld them
            reduce(siens, heuresRetenuesATort(contexte_, jour, connus_), 1 - absent.conge);
        else if (commePrevu && (absent.heures != 0 || absent.conge > 0))
            reduce(siens, restent > NegligibleAbsence ? restent : 0, 1 - absent.conge);
        if (const auto heures = horairesDAbsence_.find(jour); heures != horairesDAbsence_.end()) {
            for (Poste& poste : siens)
                std::tie(poste.absentDe, poste.absentA) = heures->second;
        }
        std::ranges::copy(enDehors, std::back_inserter(siens));
        std::ranges::copy_if(siens, std::back_inserter(postes),
                             [](const Poste& poste) { return poste.heures != 0; });
    }

    // An illness takes it along with its other days, but his leave doesn't.
    void addFerieChome(std::vector<Poste>& postes, DayNumber jour) const
    {
        const auto absence = absences_.find(jour);
        if (absence != absences_.end() &&
            std::max(absence->second.heures, absence->second.conge) > NegligibleAbsence)
            return;
        const double feriees = aLHeure_
                                   ? heuresDuFerieDu(contexte_, prevues_, *aLHeure_, jour, connus_)
                                   : heuresDuFeriePaye(*contexte_.fiche, prevues_, jour);
        if (feriees <= 0 && !prevues_.estFerieChome(addDays(jour, 1)))
            return;
        double notees = 0; // hours that were taken back since leave none
        for (const F_GHRSAL& e : travail_) {
            if (contient({e.EV_PeriodeDebut, e.EV_PeriodeFin}, jour))
                notees += e.EV_Valeur;
        }
        std::vector<Poste> travailles;
        if (std::abs(notees) > NegligibleAbsence)
            addTo(travailles, jour);
        double faites = 0;
        for (const Poste& poste : travailles)
            faites += poste.heures;
        if (feriees > faites)
            postes.push_back(resteDuPoste(prevues_, jour, feriees - faites, travailles));
        addNuitFeriee(postes, jour, faites);
    }

private:
    static bool hasTimes(const F_GHRSAL& e) { return e.EV_HeureDebut != e.EV_HeureFin; }
    bool seulementDits(DayNumber jour) const
    {
        return aLHeure_ && (aLHeure_->seulementDits(jour) || estSuspendu_(jour));
    }

    void noteSesHoraires(const F_GHRSAL& absence)
    {
        if (isCancelled(absence) || absence.EV_Valeur < 0 ||
            !(absence.EV_Matin || absence.EV_ApresMidi || hasTimes(absence)) ||
            countsAsWork(contexte_, absence) || estSaisieEnPlus(*contexte_.donnees, absence))
            return;
        const auto note = [&](DayNumber jour, const auto& horairesDe) {
            const TravailDuJour prevu = travailDe(prevues_.jourModele(jour).horaires);
            horairesDAbsence_[jour] = horairesDe(prevu);
        };
        if (absence.EV_Matin)
            note(absence.EV_PeriodeFin,
                 [](const TravailDuJour& prevu) { return std::pair(prevu.debut, midiDe(prevu)); });
        else if (absence.EV_ApresMidi)
            note(absence.EV_PeriodeDebut,
                 [](const TravailDuJour& prevu) { return std::pair(midiDe(prevu), prevu.fin); });
        else if (absence.EV_PeriodeDebut == absence.EV_PeriodeFin)
            note(absence.EV_PeriodeDebut, [&](const TravailDuJour& prevu) {
                const int debut = debutEnMinutes(absence), fin = finEnMinutes(absence);
                const int leLendemain = fin <= prevu.debut ? MinutesInADay : 0;
                return std::pair(debut + leLendemain, fin + leLendemain);
            });
    }

    // Who works half of his time may do so by whole shifts, every second one. His clock tells
    // which, from the week of the first to that of the last. A day that was given back since is no
    // part of it.
    void findSemainesAMiTemps()
    {
        for (const F_GHRSAL& absence : travail_) {
            const Periode siens{absence.EV_PeriodeDebut, absence.EV_PeriodeFin};
            if (siens.debut == siens.fin || isCancelled(absence) ||
                !estUneAbsence(*contexte_.donnees, absence))
                continue;
            Periode pointes;
            for (const F_GHRSAL& e : travail_) {
                const DayNumber jour = e.EV_PeriodeDebut;
                if (e.EV_Valeur <= 0 || !e.EV_FlagsControl.test(EtatEvenement::Importe) ||
                    !contient(siens, jour) || e.NE_CodeNature != parametresTemps().NatureHTrav)
                    continue;
                pointes = {pointes.debut == 0 ? jour : std::min(pointes.debut, jour),
                           std::max(pointes.fin, jour)};
            }
            if (pointes.debut != 0)
                semainesAMiTemps_.push_back(
                    {std::max(siens.debut, DonneLundiDeLaSemaine(pointes.debut)),
                     std::min(siens.fin, DonneDimancheDeLaSemaine(pointes.fin))});
        }
    }

    void addNuitFeriee(std::vector<Poste>& postes, DayNumber jour, double faites) const
    {
        constexpr int minuit = 24 * 60;
        const double heures = heuresDeNuitFeriees(contexte_, prevues_, jour, faites, connus_);
        if (heures > 0)
            postes.push_back({.jour = jour,
                              .heures = heures,
                              .debut = minuit,
                              .fin = minuit + qRound(heures * 60),
                              .pointees = heures});
    }

    // A night that was clocked ends on the next day. Hours of several days without times are shared
    // among them.
    Poste posteDe(const F_GHRSAL& e, DayNumber jour) const
    {
        const bool horaires = e.EV_HeureDebut != 0 || e.EV_HeureFin != 0;
        if (!horaires || dernierJourDuPoste(e) != e.EV_PeriodeDebut)
            return {.jour = jour, .heures = valeurDuJour(*contexte_.donnees, e, jour)};
        if (jour != e.EV_PeriodeDebut)
            return {};
        return {.jour = jour,
                .heures = valeurEvenement(e),
                .debut = debutEnMinutes(e),
                .fin = finEnMinutes(e),
                .pointees = valeurEvenement(e),
                .pause = e.EV_DebutPause,
                .commePrevu = estCommePrevu(e)};
    }

    bool corrigeLesPointages(std::vector<Poste>& postes, const F_GHRSAL& correction,
                             DayNumber jour) const
    {
        if (correction.EV_PeriodeDebut != jour)
            return false;
        const std::vector<PartCorrigee> parts = partsCorrigees(travail_, correction);
        for (const auto& [partie, heures] : parts) {
            postes.push_back(auxHorairesCorriges(posteDe(partie, jour), partie));
            postes.back().heures = heures;
        }
        return !parts.empty();
    }

    // What a time clock tells of a day already paid is stored as a difference, with the times of
    // the whole day.
    Poste auxHorairesCorriges(Poste poste, const F_GHRSAL& e) const
    {
        const auto isTheSame = [&](const F_GHRSAL& autre) {
            return autre.EV_PeriodeDebut == e.EV_PeriodeDebut &&
                   autre.EV_PeriodeFin == e.EV_PeriodeFin && estLeMemePoste(autre, e);
        };
        const auto correction = std::ranges::find_if(travail_, [&](const F_GHRSAL& autre) {
            return isTheSame(autre) && autre.EV_DateValidite > autre.EV_PeriodeFin &&
                   hasTimes(autre) && std::ranges::none_of(travail_, [&](const F_GHRSAL& later) {
                       return later.EV_DateValidite > autre.EV_DateValidite && isTheSame(later) &&
                              hasTimes(later);
                   });
        });
        if (correction == travail_.end())
            return poste;
        const Poste corrige = posteDe(*correction, poste.jour);
        poste.debut = corrige.debut;
        poste.fin = corrige.fin;
        poste.pause = corrige.pause;
        poste.commePrevu = false;
        poste.pointees = 0;
        for (const F_GHRSAL& autre : travail_ | std::views::filter(isTheSame)) {
            const std::vector<PartCorrigee> parts = partsCorrigees(travail_, autre);
            for (const auto& [partie, heures] : parts)
                poste.pointees += isTheSame(partie) ? heures : 0;
            poste.pointees += parts.empty() ? valeurEvenement(autre) : 0;
        }
        return poste;
    }

    // The grid has taken its own absences out of them.
    static void reduce(std::vector<Poste>& postes, double ouvertes, double part)
    {
        double heures = 0;
        for (const Poste& poste : postes)
            heures += poste.heures;
        for (Poste& poste : postes)
            poste.heures *= heures > 0 ? std::min(heures, ouvertes) / heures * part : 0;
    }

    ContexteEvaluation& contexte_;
    const PostesConnus connus_;
    const JoursSuspendus estSuspendu_;
    HeuresPrevues prevues_;
    std::vector<TPresenceSociete> anciensSejours_;
    std::vector<F_GHRSAL> travail_;
    std::vector<F_GHRSAL> enPlus_; // beside it
    std::map<DayNumber, AbsenceDuJour> absences_;
    std::map<DayNumber, std::pair<int, int>> horairesDAbsence_; // as far as they are known
    std::vector<Periode> semainesAMiTemps_;
    std::optional<JoursALHeure> aLHeure_;
};

} // namespace

std::vector<Poste> postesTravailles(ContexteEvaluation& contexte, Periode jours,
                                    PostesConnus connus)
{
    const auto planning = planningConnu(contexte, connus);
    std::vector<Poste> postes;
    if (jours.debut == 0 || jours.fin < jours.debut)
        return postes;
    const Postes connues(contexte, jours, connus);
    for (const DayNumber jour : joursDe(jours))
        connues.addTo(postes, jour);
    return postes;
}

DayNumber dernierJourTravaille(ContexteEvaluation& contexte, Periode jours)
{
    DayNumber dernier = 0;
    for (const Poste& poste : postesTravailles(contexte, jours)) {
        if (poste.heures > 0)
            dernier = std::max(dernier, poste.jour);
    }
    return dernier == 0 ? jours.fin : dernier;
}

std::vector<Poste> feriesChomes(ContexteEvaluation& contexte, Periode jours, PostesConnus connus)
{
    const auto planning = planningConnu(contexte, connus);
    std::vector<Poste> postes;
    if (jours.debut == 0 || jours.fin < jours.debut)
        return postes;
    const Postes connues(contexte, jours, connus);
    for (const DayNumber jour : joursDe(jours))
        connues.addFerieChome(postes, jour);
    return postes;
}

namespace {

Periode chercheLesJoursApprisTard(ContexteEvaluation& contexte)
{
    const F_RENSSAL& fiche = *contexte.fiche;
    const DayNumber ouvert = joursDuBulletin(contexte).debut;
    const DayNumber cloture = fiche.FP_Salaire_.DateDeCloture;
    Periode jours;
    if (ouvert == 0 ||
        (cloture == 0 && (fiche.FP_Societe_.DateDEmbauche >= ouvert || !isPremierMois())))
        return jours;
    jours = joursReplanifies(contexte);
    std::optional<DayNumber> regle;
    for (const F_GHRSAL& e :
         evenementsValides(contexte.donnees->file<F_GHRSAL>(), fiche.SA_No_Salarie,
                           cloture == 0 ? ouvert : addDays(cloture, 1), contexte.finPeriode)) {
        const Periode comptes = joursComptes(e);
        if (comptes.debut == 0 || comptes.debut >= ouvert || isCancelled(e) ||
            !estOuvert(contexte, e))
            continue;
        if (!regle)
            regle = premierJourRegleIci(fiche);
        const Periode siens{estOublieAilleurs(contexte, e, *regle)
                                ? comptes.debut
                                : std::max(comptes.debut, *regle),
                            std::min(comptes.fin, addDays(ouvert, -1))};
        if (siens.debut <= siens.fin)
            jours = {jours.debut == 0 ? siens.debut : std::min(jours.debut, siens.debut),
                     std::max(jours.fin, siens.fin)};
    }
    return jours;
}

} // namespace

Periode joursApprisTard(ContexteEvaluation& contexte)
{
    if (!contexte.garderResultats())
        return chercheLesJoursApprisTard(contexte);
    std::optional<Periode>& jours = contexte.donnees->cache.joursApprisTard;
    if (!jours)
        jours = chercheLesJoursApprisTard(contexte);
    return *jours;
}

Periode joursDejaPayes(ContexteEvaluation& contexte)
{
    const DayNumber premier = joursApprisTard(contexte).debut;
    if (premier == 0)
        return {};
    return {std::max(DonneDebutDeMois(premier), premierJourRegleIci(*contexte.fiche)),
            addDays(joursDuBulletin(contexte).debut, -1)};
}

std::vector<Poste> postesPayesChezLui(ContexteEvaluation& contexte, Periode jours,
                                      const std::vector<Poste>& travailles, PostesConnus connus)
{
    const auto planning = planningConnu(contexte, connus);
    std::vector<Poste> postes;
    const std::vector<F_GHRSAL> evenements =
        evenementsConnus(contexte, {jours.debut, addDays(jours.fin, 1)}, connus);
    const AilleursParJour chezLui = heuresPayeesAilleurs(contexte, evenements, connus);
    if (chezLui.empty())
        return postes;
    const HeuresPrevues prevues(contexte, jours);
    const auto absences = absencesParJour(contexte, evenements, jours, connus);
    for (const auto& [jour, payees] : chezLui) {
        double heures = 0;
        for (const Poste& fait : travailles)
            heures += fait.jour == jour ? fait.heures : 0;
        if (!contient(jours, jour) || (heures <= 0 && absences.contains(jour)))
            continue;
        const double reste = heuresEnPlusDuTravail(prevues, jour, payees, heures);
        if (reste > NegligibleAbsence)
            postes.push_back(resteDuPoste(prevues, jour, reste, travailles));
    }
    return postes;
}

namespace {

// The planned hours of the days on which he works in that week, by the planning that he had then.
std::vector<double> joursDeLaSemaine(const HeuresPrevues& prevues, DayNumber jour)
{
    std::vector<double> heures;
    for (const DayNumber autre :
         joursDe({DonneLundiDeLaSemaine(jour), DonneDimancheDeLaSemaine(jour)})) {
        const double siennes = prevues.selonLePlanDu(jour, autre);
        if (siennes > 0)
            heures.push_back(siennes);
    }
    return heures;
}

// On a day off, his working days in that week tell. A contract of some days may propose more hours
// than any day has.
double heuresDuJour(const HeuresPrevues& prevues, DayNumber jour)
{
    double heures = prevues(jour, HeuresPrevues::CommeLesAutresJours);
    if (heures == 0) {
        const std::vector<double> autres = joursDeLaSemaine(prevues, jour);
        if (!autres.empty())
            heures = std::reduce(autres.begin(), autres.end()) / double(autres.size());
    }
    return prevues.selonLeContrat(jour) ? std::min(heures, Loi::heuresDUnJourAuPlus) : heures;
}

// Who works whole days has no meal on a morning or an afternoon of work (article R3262-7).
bool estUneDemiJournee(const HeuresPrevues& prevues, DayNumber jour, double heures)
{
    constexpr double aDay = 7; // a fifth of the legal week
    if (heures > aDay / 2 + NegligibleAbsence)
        return false;
    const std::vector<double> siennes = joursDeLaSemaine(prevues, jour);
    return !siennes.empty() &&
           heures <= std::min(aDay, std::ranges::max(siennes)) / 2 + NegligibleAbsence;
}

} // namespace

std::set<DayNumber> joursPayesChezLui(ContexteEvaluation& contexte, Periode jours,
                                      PostesConnus connus)
{
    const auto planning = planningConnu(contexte, connus);
    std::set<DayNumber> siens;
    const AilleursParJour payees = heuresPayeesCommeTravail(
        contexte, evenementsConnus(contexte, jours, connus), connus, Formation::Omise);
    if (payees.empty())
        return siens;
    const HeuresPrevues prevues(contexte, semainesDe(jours), habitudesConnues(connus));
    for (const auto& [jour, ailleurs] : payees) {
        if (ailleurs.heures > 0 &&
            ailleurs.heures >= heuresDuJour(prevues, jour) - NegligibleAbsence)
            siens.insert(jour);
    }
    return siens;
}

int joursAvecRepas(ContexteEvaluation& contexte, Periode jours, PostesConnus connus)
{
    const auto planning = planningConnu(contexte, connus);
    std::map<DayNumber, double> heures;
    for (const Poste& poste : postesTravailles(contexte, jours, connus))
        heures[poste.jour] += poste.heures;
    if (heures.empty())
        return 0;
    const HeuresPrevues prevues(contexte, semainesDe(jours), habitudesConnues(connus));
    const std::set<DayNumber> chezLui = joursPayesChezLui(contexte, jours, connus);
    return int(std::ranges::count_if(heures, [&](const auto& jour) {
        return !chezLui.contains(jour.first) &&
               jour.second > heuresDuJour(prevues, jour.first) / 2 + NegligibleAbsence &&
               !estUneDemiJournee(prevues, jour.first, jour.second);
    }));
}

} // namespace ravo

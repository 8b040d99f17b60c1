#include "core/payroll/events/clocked_hours.h"

#include "core/datamodel/events/event_creation.h"
#include "core/datamodel/events/open_days.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/events/event_entry.h"
#include "core/payroll/events/event_valuation.h"
#include "core/payroll/events/events_taken.h"
#include "core/payroll/events/hourly_days.h"
#include "core/payroll/events/hourly_pay.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/suspended_days.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "core/runtime/time_units.h"

#include <algorithm>
#include <cmath>
#include <functional>

namespace ravo {

namespace {

constexpr double negligible = 1e-6;
constexpr double negligibleHours = 0.01; // of those that somebody typed

bool hasTimes(const F_GHRSAL& e)
{
    return e.EV_HeureDebut != e.EV_HeureFin;
}

void prendLaFin(F_GHRSAL& evenement, const F_GHRSAL& autre)
{
    for (const int flag : {EtatEvenement::FinDeNuit, EtatEvenement::DateeDuMatin})
        evenement.EV_FlagsControl.set(flag, autre.EV_FlagsControl.test(flag));
}

class Journee {
public:
    Journee(ContexteEvaluation& contexte, std::span<const F_GHRSAL> pointages,
            std::vector<F_GHRSAL>& saisis)
        : contexte_(contexte), pointages_(pointages), saisis_(saisis),
          nature_(*contexte.donnees->nature(pointages.front().NE_CodeNature)),
          jour_(pointages.front().EV_PeriodeDebut),
          stockees_(evenementsDuJour(contexte.donnees->file<F_GHRSAL>(),
                                     contexte.salarie->SA_No_Salarie, nature_.NE_Code, jour_))
    {
        std::erase_if(stockees_, [&](const F_GHRSAL& e) {
            return !isGenerated(e) || isCancelled(e) ||
                   dernierJourDuPoste(e) != dernierJourDuPoste(pointages.front());
        });
        // The file of another month had the start of this night; without one it counts as planned,
        // with its end.
        if (std::ranges::all_of(pointages, estFinDeNuit)) {
            commePrevu_ = std::ranges::none_of(stockees_, [](const F_GHRSAL& e) {
                return e.EV_FlagsControl.test(EtatEvenement::Importe);
            });
            std::erase_if(stockees_, std::not_fn(estFinDeNuit));
        }
    }

    bool store()
    {
        if (commePrevu_)
            return true;
        if (jour_ >= premierJourOuvert(&nature_, *contexte_.fiche))
            return replace();
        if (std::ranges::any_of(stockees_, estCommePrevu) && netaitPasTravaille())
            std::erase_if(stockees_, estCommePrevu);
        return correct();
    }

private:
    // The payslip of whoever is paid by the hour may have left a planned day out, and none has paid
    // one on which his contract was suspended.
    bool netaitPasTravaille() const
    {
        if (JoursSuspendus(*contexte_.fiche)(jour_))
            return true;
        const Periode mois{DonneDebutDeMois(jour_), DonneFinDeMois(jour_)};
        const std::vector<F_GHRSAL> evenements = evenementsDeLaPeriode(
            contexte_.donnees->file<F_GHRSAL>(), contexte_.salarie->SA_No_Salarie, mois);
        return JoursALHeure(contexte_, evenements, mois).seulementDits(jour_);
    }

    bool replace()
    {
        for (const F_GHRSAL& pointage : pointages_) {
            const auto like = [&](bool (&isLike)(const F_GHRSAL&, const F_GHRSAL&)) {
                return std::ranges::find_if(stockees_,
                                            [&](const F_GHRSAL& e) { return isLike(e, pointage); });
            };
            auto connue = like(estLeMemePoste);
            if (connue == stockees_.end())
                connue = like(estDuMemeChantier);
            if (connue == stockees_.end())
                connue = stockees_.begin();
            if (connue == stockees_.end()) {
                if (!create(pointage, valueOf(pointage)))
                    return false;
                continue;
            }
            F_GHRSAL saisie = pointage;
            saisie.NoEnreg = connue->NoEnreg;
            saisie.IdGHrSal = connue->IdGHrSal;
            saisie.SA_No_Salarie = connue->SA_No_Salarie;
            saisie.EV_PeriodeFin = connue->EV_PeriodeFin; // the same day's, or the same night's
            saisie.EV_FlagsControl = connue->EV_FlagsControl;
            saisie.EV_FlagsControl.set(EtatEvenement::Importe);
            // What he clocked neither went as planned nor follows a later planning.
            saisie.EV_FlagsControl.set(EtatEvenement::JourConfirme, false);
            prendLaFin(saisie, pointage);
            saisie.EV_Valeur = connue->EV_Valeur;
            saisie.EV_DateCreation = connue->EV_DateCreation;
            saisie.EV_HeureCreation = connue->EV_HeureCreation;
            saisie.EV_Utilisateur = connue->EV_Utilisateur;
            if (!connue->EV_FlagsControl.test(EtatEvenement::Importe))
                HorodateEvenement(saisie, contexte_.donnees->horodatage); // it comes from this file
            saisis_.insert(saisis_.end(), {*connue, saisie});
            if (!editEvenementSaisi(contexte_, *connue, saisie, true))
                return false;
            stockees_.erase(connue);
        }
        // He may have worked on fewer sites than an earlier file said.
        for (const F_GHRSAL& autre : stockees_) {
            if (autre.EV_FlagsControl.test(EtatEvenement::Importe))
                deleteEvenement(contexte_, autre);
        }
        return !contexte_.ecritureRefusee;
    }

    // What is paid stays.
    bool correct()
    {
        std::vector<F_GHRSAL> postes;
        const auto posteDe = [&](const F_GHRSAL& heures) {
            return std::ranges::find_if(postes, [&](const F_GHRSAL& poste) {
                return estLeMemePoste(poste, heures) ||
                       (donneSeulementLesHoraires(heures) && estDuMemeChantier(poste, heures));
            });
        };
        const auto addNew = [&](const F_GHRSAL& heures) {
            if (posteDe(heures) == postes.end())
                postes.push_back(heures);
        };
        std::ranges::for_each(pointages_, addNew);
        std::ranges::for_each(stockees_, addNew);
        for (auto poste = postes.begin(); poste != postes.end(); ++poste) {
            if (!correct(*poste, [&](const F_GHRSAL& e) { return posteDe(e) == poste; }))
                return false;
        }
        return true;
    }

    // An earlier file had moved hours that have no times of their own: they may move again, or
    // back.
    bool donneSeulementLesHoraires(const F_GHRSAL& e) const
    {
        return hasTimes(e) && std::abs(e.EV_Valeur) < negligible &&
               e.EV_DateValidite > e.EV_PeriodeFin &&
               std::ranges::any_of(stockees_, std::not_fn(hasTimes));
    }

    template <typename Belongs>
    bool correct(const F_GHRSAL& poste, const Belongs& belongs)
    {
        double ecart = 0;
        for (const F_GHRSAL& pointage : pointages_)
            ecart += belongs(pointage) ? valueOf(pointage) : 0;
        std::optional<F_GHRSAL> ouverte; // an earlier difference
        for (const F_GHRSAL& stockee : stockees_) {
            const bool frozen = isFrozen(stockee, &nature_, *contexte_.fiche);
            const std::vector<PartCorrigee> parts =
                frozen ? partsCorrigees(stockees_, stockee) : std::vector<PartCorrigee>();
            for (const auto& [partie, heures] : parts)
                ecart -= belongs(partie) ? heures : 0;
            if (!parts.empty() || !belongs(stockee))
                continue;
            ecart -= stockee.EV_Valeur;
            if (!frozen)
                ouverte = stockee;
        }
        const bool isMoved = aDAutresHoraires(poste, belongs);
        if (std::abs(ecart) < negligible && !isMoved &&
            (ouverte || !seraitCommePrevu(poste, ouverte)))
            return true;
        if (!ouverte)
            return create(poste, ecart);
        const double valeur = ouverte->EV_Valeur + ecart;
        saisis_.push_back(*ouverte);
        if (std::abs(valeur) < negligible && !isMoved && !seraitCommePrevu(poste, ouverte)) {
            deleteEvenement(contexte_, *ouverte);
        } else {
            ouverte->CT_Nombre = Operand::ofValue(valeur, Operand::Entered);
            ouverte->EV_HeureDebut = poste.EV_HeureDebut;
            ouverte->EV_HeureFin = poste.EV_HeureFin;
            ouverte->EV_DebutPause = poste.EV_DebutPause;
            prendLaFin(*ouverte, poste);
            ouverte->EV_FlagsControl.set(EtatEvenement::CompteEnHeuresSup, false);
            valoriseA(contexte_, nature_, *ouverte, valeur);
        }
        return !contexte_.ecritureRefusee;
    }

    // As many hours at other times may have other premiums. Of a day in several parts nobody knows
    // which were moved.
    template <typename Belongs>
    bool aDAutresHoraires(const F_GHRSAL& poste, const Belongs& belongs) const
    {
        if (!hasTimes(poste))
            return false;
        const F_GHRSAL* connue = nullptr;
        bool sansHoraires = false;
        for (const F_GHRSAL& e : stockees_) {
            if (!belongs(e))
                continue;
            sansHoraires |= !hasTimes(e);
            if (!hasTimes(e))
                continue;
            if (connue && e.EV_DateValidite == connue->EV_DateValidite)
                return false;
            if (!connue || e.EV_DateValidite > connue->EV_DateValidite)
                connue = &e;
        }
        if (connue)
            return connue->EV_HeureDebut != poste.EV_HeureDebut ||
                   connue->EV_HeureFin != poste.EV_HeureFin;
        return sansHoraires && estHorsDeSonPlanning(poste);
    }

    // Hours without times were paid at those of his planning.
    bool estHorsDeSonPlanning(const F_GHRSAL& poste) const
    {
        const THorairesJour prevus =
            HeuresPrevues(contexte_, {jour_, jour_}).jourModele(jour_).horaires;
        return prevus.DebutTrav != poste.EV_HeureDebut || prevus.FinTrav != poste.EV_HeureFin;
    }

    // Without another event the day has its planned hours: that there were none would be lost. And
    // who is paid by his clock may have been paid without those that it lacked, or somebody without
    // those of an absence that it contradicts.
    bool seraitCommePrevu(const F_GHRSAL& poste, std::optional<F_GHRSAL> ouverte)
    {
        std::vector<F_GHRSAL> autres = stockees_;
        std::erase_if(
            autres, [&](const F_GHRSAL& e) { return ouverte && e.IdGHrSal == ouverte->IdGHrSal; });
        if (autres.empty())
            return heuresPrevues(contexte_, jour_) != 0;
        const F_RENSSAL& fiche = *contexte_.fiche;
        return hasTimes(poste) && std::ranges::all_of(autres, estCommePrevu) &&
               (estPayeDeSesSeulesHeures(*contexte_.donnees, fiche) || estCompteAbsent() ||
                (fiche.FP_Salaire_.Type == TypeSalaire::Horaire && fiche.FP_GHR_CodePAM.isBlank()));
    }

    bool estCompteAbsent() const
    {
        const std::vector<F_GHRSAL> evenements = evenementsDeLaPeriode(
            contexte_.donnees->file<F_GHRSAL>(), contexte_.salarie->SA_No_Salarie, {jour_, jour_});
        return std::ranges::any_of(evenements, [&](const F_GHRSAL& e) {
            return !isCancelled(e) && estUneAbsence(*contexte_.donnees, e) &&
                   valeurEvenement(e) > 0;
        });
    }

    double valueOf(F_GHRSAL pointage)
    {
        pointage.SA_No_Salarie = contexte_.salarie->SA_No_Salarie;
        roundHoraires(contexte_, pointage, nature_);
        return valeurPour(contexte_, pointage, pointage.CT_Nombre);
    }

    bool create(F_GHRSAL pointage, double valeur)
    {
        pointage.NoEnreg = 0;
        pointage.IdGHrSal = 0;
        pointage.EV_DateCreation = 0;
        pointage.SA_No_Salarie = contexte_.salarie->SA_No_Salarie;
        pointage.EV_DateValidite = validiteDuJour(&nature_, *contexte_.fiche, jour_);
        if (pointage.EV_DateValidite != jour_)
            pointage.CT_Nombre = Operand::ofValue(valeur, Operand::Entered);
        roundHoraires(contexte_, pointage, nature_);
        const F_GHRSAL telle = pointage;
        pointage.EV_FlagsControl = {};
        prendLaFin(pointage, telle);
        for (const int flag :
             {EtatEvenement::DeLaGrille, EtatEvenement::Importe, EtatEvenement::Valorise})
            pointage.EV_FlagsControl.set(flag);
        if (!createEvenement(contexte_, pointage))
            return false;
        valoriseA(contexte_, nature_, pointage, valeur);
        saisis_.push_back(pointage);
        DonneesDePaie& donnees = *contexte_.donnees;
        return GHR_CreeEvenementsSuivants(
            [&](const Operand& o) { return CALCCST_CalculUneConstante(contexte_, o); },
            donnees.file<F_GHR>(), donnees.file<F_GHRSAL>(), true, donnees.horodatage);
    }

    ContexteEvaluation& contexte_;
    const std::span<const F_GHRSAL> pointages_;
    std::vector<F_GHRSAL>& saisis_;
    const F_GHR& nature_;
    const DayNumber jour_;
    std::vector<F_GHRSAL> stockees_;
    bool commePrevu_ = false;
};

} // namespace

bool estFinDeNuit(const F_GHRSAL& evenement)
{
    return evenement.EV_FlagsControl.test(EtatEvenement::FinDeNuit) &&
           evenement.EV_HeureDebut < evenement.EV_HeureFin;
}

void prendLesHoraires(F_GHRSAL& evenement, const F_GHRSAL& saisi)
{
    constexpr int endOfNight = 6 * 60;
    const bool goesOn = estFinDeNuit(saisi) && saisi.EV_HeureDebut < endOfNight;
    prendLaFin(evenement, goesOn ? saisi : F_GHRSAL());
    evenement.EV_HeureDebut = saisi.EV_HeureDebut;
    evenement.EV_HeureFin = saisi.EV_HeureFin;
    evenement.EV_DebutPause = saisi.EV_DebutPause;
}

int debutEnMinutes(const F_GHRSAL& evenement)
{
    return evenement.EV_HeureDebut + (estFinDeNuit(evenement) ? MinutesInADay : 0);
}

int finEnMinutes(const F_GHRSAL& evenement)
{
    const int jours = estFinDeNuit(evenement)
                          ? 1
                          : daysBetween(evenement.EV_PeriodeDebut, evenement.EV_PeriodeFin);
    const int fin = evenement.EV_HeureFin + jours * MinutesInADay;
    return fin <= evenement.EV_HeureDebut ? fin + MinutesInADay : fin;
}

std::vector<PartCorrigee> partsCorrigees(std::span<const F_GHRSAL> travail,
                                         const F_GHRSAL& correction)
{
    const double corrigees = valeurEvenement(correction);
    if (corrigees == 0 || hasTimes(correction))
        return {};
    const auto isKnownThen = [&](const F_GHRSAL& e) {
        return e.EV_PeriodeDebut == correction.EV_PeriodeDebut &&
               e.EV_PeriodeFin == correction.EV_PeriodeFin && estDuMemeChantier(e, correction) &&
               (hasTimes(e) ? e.EV_DateValidite <= correction.EV_DateValidite
                            : e.EV_DateValidite < correction.EV_DateValidite);
    };
    // What is left of each part, or what was taken back of it.
    const bool less = corrigees < 0;
    std::vector<PartCorrigee> parts;
    for (const F_GHRSAL& e : travail) {
        if (isKnownThen(e) && hasTimes(e))
            parts.push_back({e, less ? valeurEvenement(e) : 0});
    }
    for (const F_GHRSAL& e : travail) {
        if (!isKnownThen(e) || hasTimes(e))
            continue;
        for (const auto& [partie, heures] : partsCorrigees(travail, e)) {
            for (PartCorrigee& part : parts) {
                if (part.partie.IdGHrSal == partie.IdGHrSal)
                    part.heures += less ? heures : -heures;
            }
        }
    }
    double ensemble = 0;
    for (const PartCorrigee& part : parts)
        ensemble += part.heures;
    if (ensemble < negligible || corrigees > ensemble + negligibleHours)
        return {};
    for (PartCorrigee& part : parts)
        part.heures *= corrigees / ensemble;
    return parts;
}

void reunitLesParties(ContexteEvaluation& contexte, const F_GHR& nature, DayNumber jour)
{
    std::vector<F_GHRSAL> parties = evenementsDuJour(
        contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie, nature.NE_Code, jour);
    std::erase_if(parties, [&](const F_GHRSAL& e) {
        return isCancelled(e) || !isGenerated(e) || isFrozen(e, &nature, *contexte.fiche) ||
               !e.EV_FlagsControl.test(EtatEvenement::Importe);
    });
    std::ranges::stable_sort(parties, {}, debutEnMinutes);
    for (auto premiere = parties.begin(); premiere != parties.end(); ++premiere) {
        const auto autres =
            std::stable_partition(premiere + 1, parties.end(), [&](const F_GHRSAL& e) {
                return !estDuMemeChantier(e, *premiere);
            });
        if (autres == parties.end())
            continue;
        double heures = premiere->EV_Valeur;
        for (auto autre = autres; autre != parties.end(); ++autre) {
            heures += autre->EV_Valeur;
            premiere->EV_HeureFin = autre->EV_HeureFin;
            deleteEvenement(contexte, *autre);
        }
        parties.erase(autres, parties.end());
        premiere->CT_Nombre = Operand::ofValue(heures, Operand::Entered);
        valoriseA(contexte, nature, *premiere, heures);
    }
}

DayNumber dernierJourDuPoste(const F_GHRSAL& evenement)
{
    const bool nuit = evenement.EV_HeureFin < evenement.EV_HeureDebut &&
                      evenement.EV_PeriodeFin == addDays(evenement.EV_PeriodeDebut, 1);
    return nuit ? evenement.EV_PeriodeDebut : evenement.EV_PeriodeFin;
}

bool semainePointee(std::span<const F_GHRSAL> travail, const HeuresPrevues& prevues, DayNumber jour)
{
    const DayNumber lundi = DonneLundiDeLaSemaine(jour);
    // Who sent that week's hours in time may have known of no work on that day.
    return !prevues.estReplanifie(jour) && std::ranges::any_of(travail, [&](const F_GHRSAL& e) {
        return estUnPointage(e) && DonneLundiDeLaSemaine(e.EV_PeriodeDebut) == lundi &&
               prevues(e.EV_PeriodeDebut) != 0;
    });
}

namespace {

// From 2 to 3 on the last Sunday of March and of October, in minutes after midnight of that day.
// The overseas departments keep their time.
std::optional<std::pair<int, int>> heureDuChangement(DonneesDePaie& donnees, const F_RENSSAL& fiche,
                                                     DayNumber jour, int mois)
{
    constexpr int debut = 2 * 60, fin = 3 * 60;
    if (DateDepuisJour(jour).mois != mois)
        return std::nullopt;
    const F_ETA* site = donnees.etablissement(fiche.FP_Etab_.Code);
    if (site && (site->ET_Adr.CodePostal.text().startsWith(u"97") ||
                 site->ET_CodeInseeCommune.text().startsWith(u"97")))
        return std::nullopt;
    const DayNumber dernier = DonneFinDeMois(jour);
    const DayNumber dimanche = JourDeLaSemaine(dernier) == Dimanche
                                   ? dernier
                                   : addDays(DonneLundiDeLaSemaine(dernier), -1);
    const int minuit = daysBetween(jour, dimanche) * MinutesInADay;
    return std::pair(minuit + debut, minuit + fin);
}

constexpr int octobre = 10;

} // namespace

double heureDeLHiver(DonneesDePaie& donnees, const F_RENSSAL& fiche, DayNumber jour, int debut,
                     int fin)
{
    const auto heure = heureDuChangement(donnees, fiche, jour, octobre);
    return heure && debut < heure->first && fin >= heure->second ? 1 : 0;
}

double heureDeLHiver(DonneesDePaie& donnees, const F_RENSSAL& fiche, const F_GHRSAL& partie,
                     std::span<const F_GHRSAL> pointages)
{
    const DayNumber jour = partie.EV_PeriodeDebut;
    const auto heure = heureDuChangement(donnees, fiche, jour, octobre);
    if (!heure)
        return 0;
    const auto isABreak = [](int depart, int retour) {
        constexpr int longest = 3 * 60;
        return depart <= retour && retour - depart <= longest;
    };
    const int debut = debutEnMinutes(partie), fin = finEnMinutes(partie);
    bool reprend = estFinDeNuit(partie), continueApres = false;
    for (const F_GHRSAL& autre : pointages) {
        if (autre.EV_PeriodeDebut != jour)
            continue;
        const int retour = debutEnMinutes(autre);
        reprend |= isABreak(finEnMinutes(autre), debut);
        continueApres |= retour >= heure->second && isABreak(fin, retour);
    }
    const bool before = debut < (reprend ? heure->second : heure->first);
    return before && fin >= (continueApres ? heure->first : heure->second) ? 1 : 0;
}

double heureDeLEte(DonneesDePaie& donnees, const F_RENSSAL& fiche, DayNumber jour, int debut,
                   int fin)
{
    constexpr int mars = 3;
    constexpr double minutes = 60;
    const auto heure = heureDuChangement(donnees, fiche, jour, mars);
    return heure
               ? std::max(0, std::min(fin, heure->second) - std::max(debut, heure->first)) / minutes
               : 0;
}

bool estDuMemeChantier(const F_GHRSAL& a, const F_GHRSAL& b)
{
    const auto affectations = [](const F_GHRSAL& e) {
        return std::tuple(e.GT_Affectation1.text(), e.GT_Affectation2.text(),
                          e.GT_Affectation3.text(), e.GT_Affection4.text(),
                          e.EV_NoAffectation1.get(), e.EV_NoAffectation2.get(),
                          e.EV_NoAffectation3.get(), e.EV_NoAffectation4.get());
    };
    return affectations(a) == affectations(b);
}

bool estLeMemePoste(const F_GHRSAL& a, const F_GHRSAL& b)
{
    return estDuMemeChantier(a, b) &&
           (!hasTimes(a) || !hasTimes(b) ||
            (debutEnMinutes(a) < finEnMinutes(b) && debutEnMinutes(b) < finEnMinutes(a)));
}

bool enregistreLesPointages(ContexteEvaluation& contexte, std::span<const F_GHRSAL> pointages,
                            std::vector<F_GHRSAL>& saisis)
{
    return pointages.empty() || Journee(contexte, pointages, saisis).store();
}

} // namespace ravo

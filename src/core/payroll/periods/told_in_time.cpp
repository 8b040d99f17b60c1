#include "core/payroll/periods/told_in_time.h"

#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/employee/payslip_flags.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/links/stoppages.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/payroll/calculation/trial_calculation.h"
#include "core/payroll/calculation/typed_overtime.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/events/clocked_hours.h"
#include "core/payroll/events/computed_events.h"
#include "core/payroll/events/counted_absence.h"
#include "core/payroll/events/dated_extra_hours.h"
#include "core/payroll/events/days_given_back.h"
#include "core/payroll/events/event_entry.h"
#include "core/payroll/events/event_valuation.h"
#include "core/payroll/events/hourly_pay.h"
#include "core/payroll/events/overtime.h"
#include "core/payroll/events/period_hours.h"
#include "core/payroll/events/stoppage_entry.h"
#include "core/payroll/events/stored_weeks.h"
#include "core/payroll/periods/counted_hours.h"
#include "core/runtime/calendar.h"

#include <QScopedValueRollback>

#include <algorithm>
#include <set>

namespace ravo {

namespace {

bool hasTimes(const F_GHRSAL& e)
{
    return e.EV_HeureDebut != e.EV_HeureFin;
}

// A call-out is work beside the day's own: only another value for its own times corrects it.
bool estDuMemeTravail(const F_GHRSAL& e, const F_GHRSAL& correction)
{
    if (!estUneIntervention(e) && !estUneIntervention(correction))
        return true;
    return estUneIntervention(e) && estUneIntervention(correction) &&
           debutEnMinutes(e) == debutEnMinutes(correction) &&
           finEnMinutes(e) == finEnMinutes(correction);
}

// What was told of a paid day is stored as a difference from what it had. Told in time, it would
// have taken the place of that.
bool remplace(ContexteEvaluation& contexte, const F_GHRSAL& correction)
{
    std::vector<F_GHRSAL> jour =
        evenementsDuJour(contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                         correction.NE_CodeNature, correction.EV_PeriodeDebut);
    std::erase_if(jour, [&](const F_GHRSAL& e) {
        return isCancelled(e) || e.IdGHrSal == correction.IdGHrSal ||
               e.EV_DateValidite > correction.EV_DateValidite || !estDuMemeTravail(e, correction);
    });
    std::vector<PartCorrigee> parts = partsCorrigees(jour, correction);
    if (parts.empty()) {
        const auto sien = std::ranges::find_if(
            jour, [&](const F_GHRSAL& e) { return estLeMemePoste(e, correction); });
        if (sien == jour.end())
            return false;
        parts.push_back({*sien, correction.EV_Valeur});
    }
    for (auto& [partie, heures] : parts) {
        const double valeur = partie.EV_Valeur + heures;
        partie.CT_Nombre = Operand::ofValue(valeur, Operand::Entered);
        if (hasTimes(correction))
            prendLesHoraires(partie, correction);
        valoriseA(contexte, *contexte.donnees->nature(partie.NE_CodeNature), partie, valeur);
    }
    removeEvenement(contexte, correction);
    return true;
}

// He came back earlier from a stoppage of which these hours are given back: told in time, it would
// have been shorter, and the salary that is kept follows its days.
bool raccourcitUnArret(ContexteEvaluation& contexte, const F_GHRSAL& rendu)
{
    constexpr double negligible = 0.005;
    const F_GHR& nature = *contexte.donnees->nature(rendu.NE_CodeNature);
    if (nature.NE_ArretsDeTravail == 0 || rendu.EV_Valeur >= 0)
        return false;
    for (F_GHRSAL& e :
         evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(), rendu.SA_No_Salarie,
                               {rendu.EV_PeriodeDebut, rendu.EV_PeriodeDebut})) {
        if (e.NE_CodeNature != rendu.NE_CodeNature || e.EV_Valeur <= 0 || isCancelled(e))
            continue;
        double dernieres = 0;
        for (const DayNumber jour : joursDe({rendu.EV_PeriodeDebut, e.EV_PeriodeFin}))
            dernieres += heuresDAbsence(contexte, jour);
        if (std::abs(dernieres + rendu.EV_Valeur) > negligible)
            continue;
        if (e.EV_PeriodeDebut == rendu.EV_PeriodeDebut) {
            removeEvenement(contexte, e);
        } else {
            e.EV_PeriodeFin = addDays(rendu.EV_PeriodeDebut, -1);
            valoriseA(contexte, nature, e, e.EV_Valeur + rendu.EV_Valeur);
        }
        removeEvenement(contexte, rendu);
        return true;
    }
    return false;
}

// Each payslip takes its part of an absence that goes on after it.
bool estDitATemps(ContexteEvaluation& contexte, const F_GHRSAL& e, DayNumber fin)
{
    const F_GHR* nature = contexte.donnees->nature(e.NE_CodeNature);
    return countsAsWork(contexte, e) || estSaisieEnPlus(*contexte.donnees, e) ||
           (nature && nature->NE_TypeNombre == TypeNature::Absences && e.EV_PeriodeFin <= fin);
}

// A stoppage that turned out to be another was cancelled, and what these payslips withheld for it
// is given back since. Told in time, it never was. Answers how many there were.
int oublieLesArretsAnnules(ContexteEvaluation& contexte, std::span<const Periode> payes)
{
    constexpr double negligible = 0.005;
    DonneesDePaie& donnees = *contexte.donnees;
    const auto evenements = donnees.file<F_GHRSAL>();
    int annules = 0;
    for (const F_GHRSAL& rendu : evenementsValides(evenements, contexte.salarie->SA_No_Salarie,
                                                   addDays(payes.front().fin, 1))) {
        if (arretRegularise(rendu) == 0 || !estDUnArretAnnule(donnees, rendu))
            continue;
        std::vector<F_GHRSAL> siens = evenementsDeLArret(*arretDe(donnees, rendu), evenements);
        std::erase_if(siens, [&](const F_GHRSAL& e) {
            return std::ranges::none_of(
                payes, [&](const Periode& jours) { return contient(jours, e.EV_PeriodeDebut); });
        });
        if (siens.empty())
            continue;
        double reste = rendu.EV_Valeur;
        for (const F_GHRSAL& e : siens) {
            reste += e.EV_Valeur;
            removeEvenement(contexte, e);
        }
        if (std::abs(reste) < negligible)
            removeEvenement(contexte, rendu);
        else
            valoriseA(contexte, *donnees.nature(rendu.NE_CodeNature), rendu, reste);
        ++annules;
    }
    return annules;
}

// Leave of these payslips that another planning counts otherwise was given back since, and told
// again: in time, it would have been counted once. Answers how many events that took.
int oublieLesCongesRedits(ContexteEvaluation& contexte, std::span<const Periode> payes)
{
    std::vector<F_GHRSAL> corrections =
        evenementsValides(contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                          addDays(payes.front().fin, 1));
    std::set<int> redits; // the events that were paid
    std::erase_if(corrections, [&](const F_GHRSAL& e) {
        const F_GHR* nature = contexte.donnees->nature(e.NE_CodeNature);
        const bool isOther = e.EV_NumeroDeLaFicheDOrigine == 0 || !nature ||
                             !estUnConge(*contexte.donnees, *nature) ||
                             e.EV_PeriodeFin > payes.back().fin;
        if (!isOther && e.CT_Nombre.isCode())
            redits.insert(e.EV_NumeroDeLaFicheDOrigine);
        return isOther;
    });
    std::erase_if(corrections, [&](const F_GHRSAL& e) {
        return !redits.contains(e.EV_NumeroDeLaFicheDOrigine);
    });
    for (const F_GHRSAL& e : corrections)
        removeEvenement(contexte, e);
    return int(corrections.size());
}

// By the open payslip, for these days of a closed one.
double heuresDonneesIci(ContexteEvaluation& contexte, Periode payes)
{
    const auto& ouvert = contexte.fiche->FP_Salaire_;
    const QScopedValueRollback debut(contexte.debutPeriode, ouvert.DebutPeriodePaie.get());
    const QScopedValueRollback fin(contexte.finPeriode, ouvert.FinPeriodePaie.get());
    return -absencesPayees(contexte, payes);
}

// Answers whether there were any after that day; nothing when a write failed.
std::optional<bool> oublieSesRegularisations(DonneesDePaie& donnees, const F_ArretDeTravail& arret,
                                             DayNumber fin)
{
    const auto regularisations = donnees.file<F_ArretRegul>();
    PrepareCleRegularisationArret(*regularisations, arret.IdArretDeTravail, 0);
    bool depuis = false;
    for (const F_ArretRegul& each :
         recordsOf(regularisations, 1, &F_ArretRegul::ARG_IdArretDeTravail)) {
        if (each.ARG_DateDeValidite <= fin)
            continue;
        depuis = true;
        if (!written(SDETRUIRE(regularisations)))
            return std::nullopt;
    }
    return depuis;
}

} // namespace

DayNumber debutDesArretsCorriges(DonneesDePaie& donnees, const F_SAL& salarie, DayNumber depuis)
{
    const auto evenements = donnees.file<F_GHRSAL>();
    DayNumber debut = depuis;
    for (const F_GHRSAL& rendu : evenementsValides(evenements, salarie.SA_No_Salarie, depuis)) {
        if (arretRegularise(rendu) == 0 || !estDUnArretAnnule(donnees, rendu))
            continue;
        const auto siens = evenementsDeLArret(*arretDe(donnees, rendu), evenements);
        if (!siens.empty() && siens.back().EV_PeriodeFin >= depuis)
            debut = std::min(debut, siens.front().EV_PeriodeDebut.get());
    }
    return debut;
}

bool rendLesArretsDAlors(ContexteEvaluation& contexte, DayNumber fin)
{
    DonneesDePaie& donnees = *contexte.donnees;
    const auto arrets = donnees.file<F_ArretDeTravail>();
    SVIDER(arrets);
    arrets->SA_NumeroSal = contexte.salarie->SA_No_Salarie;
    for (F_ArretDeTravail arret : recordsOf(arrets, 1, &F_ArretDeTravail::SA_NumeroSal)) {
        const std::optional<bool> regularise = oublieSesRegularisations(donnees, arret, fin);
        if (!regularise)
            return false;
        const bool isKnown =
            std::ranges::any_of(evenementsDeLArret(arret, donnees.file<F_GHRSAL>()),
                                [=](const F_GHRSAL& e) { return e.EV_DateValidite <= fin; });
        const bool annule = (arret.ARR_Statut & StatutArret::Annule) != 0;
        if (annule == (!isKnown || (annule && !*regularise)))
            continue;
        arret.ARR_Statut ^= StatutArret::Annule;
        *arrets = arret;
        if (!written(SMODIFIER(arrets)))
            return false;
    }
    return true;
}

bool oublieLaSuite(ContexteEvaluation& contexte, DayNumber fin)
{
    for (const F_GHRSAL& e : evenementsValides(contexte.donnees->file<F_GHRSAL>(),
                                               contexte.salarie->SA_No_Salarie, addDays(fin, 1)))
        removeEvenement(contexte, e);
    return !contexte.ecritureRefusee;
}

void oublieSonEmbauche(F_RENSSAL& fiche, const F_HAFF& bulletin)
{
    Day& embauche = fiche.FP_Societe_.DateDEmbauche;
    if (bulletin.HA_Embauche != 0 && bulletin.HA_DebutPaiement < embauche &&
        embauche <= bulletin.HA_FinPaiement &&
        presencesDe(fiche, {PremierJour, addDays(embauche, -1)}).empty())
        embauche = bulletin.HA_Embauche;
}

void oublieSonDepart(F_RENSSAL& fiche, const F_HAFF& bulletin)
{
    Day& depart = fiche.FP_Societe_.DateDepart;
    if (depart == 0 || bulletin.HA_FlagsBulletin & bulletinSansJours ||
        bulletin.HA_FinPaiement <= depart)
        return;
    depart = 0;
    fiche.FP_EtatPaieComplementaire = EtatComplementaire::Aucun;
}

std::optional<ApprisTard> ditToutATemps(ContexteEvaluation& contexte,
                                        std::span<const Periode> payes)
{
    ApprisTard tardifs;
    if (payes.empty())
        return tardifs;
    tardifs.heures = heuresDonneesIci(contexte, payes.back());
    tardifs.planning = std::ranges::any_of(
        semainesSaisies(contexte, TypeCalendrier::PlanningSalarie, contexte.salarie->SA_No_Salarie,
                        payes.back()),
        [](const F_GHRCAL& semaine) { return semaine.CL_Critere_.ConvenuDepuis != 0; });
    tardifs.evenements = oublieLesArretsAnnules(contexte, payes);
    tardifs.arrets = tardifs.evenements != 0;
    tardifs.evenements += oublieLesCongesRedits(contexte, payes);
    const auto evenements = contexte.donnees->file<F_GHRSAL>();
    for (const F_GHRSAL& e : evenementsValides(evenements, contexte.salarie->SA_No_Salarie,
                                               addDays(payes.front().fin, 1))) {
        // The first one paid the overtime of the week that it begins in.
        const auto siens = std::ranges::find_if(payes, [&](const Periode& jours) {
            return contient({DonneLundiDeLaSemaine(jours.debut), jours.fin}, e.EV_PeriodeDebut);
        });
        if (siens == payes.end() || e.EV_DateValidite <= siens->fin || isCancelled(e) ||
            !estDitATemps(contexte, e, siens->fin))
            continue;
        ++tardifs.evenements;
        tardifs.arrets |= contexte.donnees->nature(e.NE_CodeNature)->NE_ArretsDeTravail != 0;
        if (countsAsWork(contexte, e) ? remplace(contexte, e) : raccourcitUnArret(contexte, e))
            continue;
        if (!found(readRecord(evenements, e.NoEnreg)))
            return std::nullopt;
        evenements->EV_DateValidite = siens->fin;
        if (!written(SMODIFIER(evenements)))
            return std::nullopt;
    }
    return contexte.ecritureRefusee ? std::nullopt : std::optional(tardifs);
}

bool oublieLesReglements(ContexteEvaluation& contexte, std::span<const Periode> payes)
{
    if (payes.empty())
        return true;
    const DayNumber fin = payes.back().fin;
    for (const F_GHRSAL& e : evenementsValides(contexte.donnees->file<F_GHRSAL>(),
                                               contexte.salarie->SA_No_Salarie, addDays(fin, 1))) {
        if (isOfARun(e) && e.EV_PeriodeFin <= fin)
            removeEvenement(contexte, e);
    }
    return !contexte.ecritureRefusee;
}

bool recompteLesHeuresSup(FileOwner& essai, Periode jours)
{
    ContexteEvaluation contexte(essai);
    F_RENSSAL& fiche = *contexte.fiche;
    const Day enregistrees = fiche.FP_GHR_DateDerEnreg;
    setDateEnregistrement(fiche, parametresHeuresSup(*contexte.donnees, fiche),
                          addDays(jours.debut, -1));
    fiche.FP_GHR_DateDerEnreg = enregistrees;
    return compteLesHeuresSupTapees(essai, jours.fin).isEmpty();
}

namespace {

class BulletinOuvert {
public:
    BulletinOuvert(const F_SAL& salarie, std::span<const Periode> payes, DayNumber depuis)
        : salarie_(salarie), payes_(payes), depuis_(depuis)
    {
    }

    std::optional<DejaRegle> regle()
    {
        const std::optional<DejaRegle> suite = paie([&] { return ditATemps(); });
        if (!aRegler_)
            return DejaRegle();
        std::optional<DejaRegle> tel = paie([&] { return compte(); });
        if (!suite || !tel)
            return std::nullopt;
        tel->brut -= suite->brut;
        tel->parts.add(suite->parts, -1);
        return tel;
    }

private:
    std::optional<DejaRegle> paie(const std::function<bool()>& avant)
    {
        TBaseF& set = essai_.files();
        *set.add<F_SAL>() = salarie_;
        const auto prepare = [&] {
            ContexteEvaluation(essai_).fiche->FP_SituationRevueDepuis = 0;
            return avant();
        };
        const SansRappel asked; // is what he is owed for another contract
        if (!LIRE_SAL(set, salarie_.SA_No_Salarie, LireSal::Tout) || !computeEssai(essai_, prepare))
            return std::nullopt;
        const F_CUMSAL* cumul = CSAL_X_Lire_Cum_sal(Get_PCumulSalarie(set), Cumul::Brut);
        return DejaRegle{(cumul ? cumul->VB_.ValeurCum_.Intermediaire.get() : 0) - tantiemes(),
                         partsDuBulletinOuvert(essai_)};
    }

    // What a departure pays of the gross pay of a year, or of a contract, is the same whichever
    // payslip has these hours.
    double tantiemes()
    {
        const ContexteEvaluation contexte(essai_);
        double total = 0;
        for (const int code :
             {Rubrique::CongesAuDepart, Rubrique::ComplementDesConges, Rubrique::FinDeContrat}) {
            const F_RUB* rubrique = contexte.donnees->rubrique(code);
            if (!rubrique)
                continue;
            const LigneBulletin ligne(*contexte.bulletin, *rubrique);
            total += ligne.estActive() ? ligne.valeur(Element::MontantSalarial).get() : 0;
        }
        return total;
    }

    bool compte()
    {
        const ContexteEvaluation contexte(essai_);
        return compteLesHeuresSupTapees(essai_, contexte.fiche->FP_Salaire_.FinPeriodePaie)
            .isEmpty();
    }

    // Nothing is left to do when it has the same weeks to pay, and no hours of theirs.
    bool ditATemps()
    {
        ContexteEvaluation contexte(essai_);
        const F_RENSSAL& fiche = *contexte.fiche;
        const DayNumber reglees = fiche.FP_GHR_DateDerEnregHS;
        const std::optional<ApprisTard> tardifs = ditToutATemps(contexte, payes_);
        if (!tardifs || !replanifieDepuis(contexte, depuis_) ||
            !oublieLesReglements(contexte, payes_))
            return false;
        const auto& paie = fiche.FP_Salaire_;
        if (!recompteLesHeuresSup(essai_, {paie.DebutPeriodePaie, paie.FinPeriodePaie}))
            return false;
        aRegler_ = tardifs->changeLesHeures() || fiche.FP_GHR_DateDerEnregHS != reglees;
        return aRegler_;
    }

    const F_SAL salarie_;
    const std::span<const Periode> payes_;
    const DayNumber depuis_;
    bool aRegler_ = true;
    FileOwner essai_;
};

} // namespace

std::optional<DejaRegle> regleParLeBulletinOuvert(const F_SAL& salarie,
                                                  std::span<const Periode> payes, DayNumber depuis)
{
    return payes.empty() ? DejaRegle() : BulletinOuvert(salarie, payes, depuis).regle();
}

} // namespace ravo

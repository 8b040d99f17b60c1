#include "core/payroll/events/event_entry.h"

#include "core/database/record_edit.h"
#include "core/datamodel/events/open_days.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/links/stoppages.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/absence_checks.h"
#include "core/payroll/events/clocked_hours.h"
#include "core/payroll/events/day_table.h"
#include "core/payroll/events/event_split.h"
#include "core/payroll/events/event_valuation.h"
#include "core/payroll/events/events_taken.h"
#include "core/payroll/events/fund_leave.h"
#include "core/payroll/events/payslip_events.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/recording.h"
#include "core/payroll/events/time_tables.h"
#include "core/payroll/events/week_grid.h"
#include "core/platform/switches.h"
#include "core/runtime/calendar.h"
#include "core/runtime/texts.h"
#include "core/runtime/time_units.h"

#include <set>

namespace ravo {

namespace {

constexpr int IndexIdentifiant = 5;

// The open parts of what the user saw: one of them or all. None when it has changed since.
PartiesDAbsence partiesLues(ContexteEvaluation& contexte, const F_GHRSAL& lu)
{
    const auto evenements = contexte.donnees->file<F_GHRSAL>();
    PrepareCleIdEvenementSalarie(*evenements, lu.IdGHrSal);
    if (found(SCHERCHER(evenements, IndexIdentifiant))) {
        const F_GHRSAL stocke = *evenements;
        const PartiesDAbsence parties = partiesOuvertes(contexte, stocke);
        if (stocke == lu || absenceEntiere(*contexte.donnees, parties) == lu)
            return parties;
    }
    contexte.report(programText(u"TPSMOD"));
    return {};
}

bool refuseLArret(ContexteEvaluation& contexte, const F_GHRSAL& evenement)
{
    const bool sien = vientDUnArret(*contexte.donnees, evenement);
    if (sien)
        contexte.report(programText(u"BSARRE"));
    return sien;
}

// What is stored now of those natures on those days.
std::vector<F_GHRSAL> absencesStockees(ContexteEvaluation& contexte,
                                       std::span<const F_GHRSAL> saisis)
{
    std::map<int, F_GHRSAL> absences;
    for (F_GHRSAL saisi : saisis) {
        confieLeConge(contexte, saisi);
        for (const F_GHRSAL& e : evenementsDeLaPeriode(
                 contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                 {saisi.EV_PeriodeDebut, saisi.EV_PeriodeFin})) {
            if (e.NE_CodeNature == saisi.NE_CodeNature)
                absences.emplace(e.IdGHrSal, e);
        }
    }
    const auto values = absences | std::views::values;
    return {values.begin(), values.end()};
}

const F_GHR* knownNature(ContexteEvaluation& contexte, const F_GHRSAL& evenement)
{
    const F_GHR* nature = contexte.donnees->nature(evenement.NE_CodeNature);
    if (!nature)
        contexte.report(programText(u"CAL08").arg(FormateDate(evenement.EV_PeriodeDebut),
                                                  evenement.NE_CodeNature.text()));
    return nature;
}

// An event that is valid before its end would be left behind by the payslip of that day.
void keepValidityOpen(F_GHRSAL& evenement, const F_GHR& nature, const F_RENSSAL& fiche)
{
    evenement.EV_DateValidite = validiteDuJour(
        &nature, fiche, std::max(evenement.EV_DateValidite.get(), evenement.EV_PeriodeFin.get()));
}

bool sameDays(const F_GHRSAL& a, const F_GHRSAL& b)
{
    const auto fields = [](const F_GHRSAL& e) {
        return std::tuple(e.EV_PeriodeDebut.get(), e.EV_PeriodeFin.get(), e.EV_HeureDebut.get(),
                          e.EV_HeureFin.get(), e.EV_Matin, e.EV_ApresMidi);
    };
    return fields(a) == fields(b);
}

bool sameQuantity(const F_GHRSAL& a, const F_GHRSAL& b)
{
    return sameDays(a, b) && a.NE_CodeNature == b.NE_CodeNature && a.CT_Nombre == b.CT_Nombre &&
           a.EV_DateValidite == b.EV_DateValidite;
}

// The hours of a longer period are shared out among the days that are to be worked.
std::vector<F_GHRSAL> joursTravailles(ContexteEvaluation& contexte, const F_GHR& nature,
                                      const F_GHRSAL& saisies)
{
    std::vector<DayNumber> days;
    for (const DayNumber jour : joursDe({saisies.EV_PeriodeDebut, saisies.EV_PeriodeFin})) {
        if (heuresPrevues(contexte, jour) > 0)
            days.push_back(jour);
    }
    if (days.empty())
        days = {saisies.EV_PeriodeDebut};
    std::vector<F_GHRSAL> heures;
    for (const DayNumber jour : days) {
        F_GHRSAL& duJour = heures.emplace_back(saisies);
        duJour.EV_PeriodeDebut = duJour.EV_PeriodeFin = duJour.EV_DateValidite = jour;
        duJour.EV_HeureDebut = duJour.EV_HeureFin = 0;
        if (!saisies.CT_Nombre.isCode() && !nature.NE_NombreParJour)
            duJour.CT_Nombre =
                Operand::ofValue(saisies.CT_Nombre.value() / double(days.size()), Operand::Entered);
    }
    return heures;
}

// Those of the event that was just written.
bool createFollowing(ContexteEvaluation& contexte, bool suivants)
{
    DonneesDePaie& donnees = *contexte.donnees;
    const auto evaluate = [&](const Operand& o) { return CALCCST_CalculUneConstante(contexte, o); };
    return GHR_CreeEvenementsSuivants(evaluate, donnees.file<F_GHR>(), donnees.file<F_GHRSAL>(),
                                      suivants, donnees.horodatage);
}

// A day has its hours worked once. The weekly grid has them: what is typed elsewhere takes their
// place there.
bool enterHeures(ContexteEvaluation& contexte, const F_GHR& nature, F_GHRSAL saisies, bool suivants)
{
    const DayNumber jour = saisies.EV_PeriodeDebut;
    GrilleHebdomadaire semaine(GrilleHebdomadaire::Reelle);
    semaine.load(contexte, jour);
    const auto& lignes = semaine.lignes();
    const int ligne =
        int(std::ranges::find(lignes, nature.NE_Code, &GrilleHebdomadaire::Ligne::nature) -
            lignes.begin());
    const int rang = daysBetween(semaine.semaine().debut, jour);
    suivants &= !lignes[ligne].jours[rang].nombre.isEntered(); // they have theirs
    if (saisies.CT_Nombre.isCode())
        semaine.enter(contexte, ligne, rang, saisies.CT_Nombre);
    else
        semaine.enter(contexte, ligne, rang, saisies.CT_Nombre.value());
    if (!semaine.save(contexte))
        return false;
    // What the grid does not show.
    for (F_GHRSAL& e : evenementsDuJour(contexte.donnees->file<F_GHRSAL>(),
                                        contexte.salarie->SA_No_Salarie, nature.NE_Code, jour)) {
        if (!isGenerated(e) || isCancelled(e) || isFrozen(e, &nature, *contexte.fiche))
            continue;
        prendLesHoraires(e, saisies);
        e.TA_Motif = saisies.TA_Motif;
        e.EV_Commentaire = saisies.EV_Commentaire;
        for (int axe = 0; axe < TableTemps::NombreAffectations; ++axe) {
            affectationDe(e, axe) = affectationDe(saisies, axe);
            numeroDAffectation(e, axe) = numeroDAffectation(saisies, axe);
        }
        return reecritEvenement(contexte, e) && createFollowing(contexte, suivants);
    }
    return true;
}

} // namespace

bool isFrozen(const F_GHRSAL& evenement, const F_GHR* nature, const F_RENSSAL& fiche)
{
    return evenement.EV_DateValidite < premierJourOuvert(nature, fiche);
}

bool refuseAnnulation(const F_GHRSAL& evenement, const F_GHR* nature, const F_RENSSAL& fiche)
{
    return isFrozen(evenement, nature, fiche) &&
           !ParametrePresent(u"/SUPERVISEUR", Qt::CaseInsensitive);
}

bool createEvenementSaisi(ContexteEvaluation& contexte, F_GHRSAL evenement, bool suivants)
{
    const F_GHR* nature = knownNature(contexte, evenement);
    if (!nature)
        return false;
    evenement.SA_No_Salarie = contexte.salarie->SA_No_Salarie;
    evenement.IdGHrSal = 0;
    evenement.EV_DateCreation = 0;
    roundHoraires(contexte, evenement, *nature);
    keepValidityOpen(evenement, *nature, *contexte.fiche);
    if (nature->NE_Code == parametresTemps().NatureHTrav) {
        if (evenement.EV_PeriodeDebut == dernierJourDuPoste(evenement))
            return enterHeures(contexte, *nature, evenement, suivants);
        return std::ranges::all_of(joursTravailles(contexte, *nature, evenement),
                                   [&](const F_GHRSAL& duJour) {
                                       return createEvenementSaisi(contexte, duJour, suivants);
                                   });
    }
    return createEvenement(contexte, evenement) && createFollowing(contexte, suivants);
}

F_GHRSAL evenementAMontrer(ContexteEvaluation& contexte, const F_GHRSAL& evenement)
{
    return absenceEntiere(*contexte.donnees, partiesOuvertes(contexte, evenement));
}

std::optional<F_ArretDeTravail> arretDe(DonneesDePaie& donnees, const F_GHRSAL& evenement)
{
    int identifiant = evenement.EV_NumeroDeLaFicheDOrigine;
    if (evenement.EV_TypeDeLaFicheDOrigine == OrigineEvenement::Regularisation) {
        const auto regularisations = donnees.file<F_ArretRegul>();
        PrepareCleRegularisationArretId(*regularisations, identifiant);
        identifiant =
            found(SCHERCHER(regularisations, 2)) ? regularisations->ARG_IdArretDeTravail.get() : 0;
    } else if (evenement.EV_TypeDeLaFicheDOrigine == 0) {
        return std::nullopt;
    }
    const auto arrets = donnees.file<F_ArretDeTravail>();
    PrepareCleArretDeTravailId(*arrets, identifiant);
    if (identifiant == 0 || !found(SCHERCHER(arrets, 2)))
        return std::nullopt;
    return *arrets;
}

bool vientDUnArret(DonneesDePaie& donnees, const F_GHRSAL& evenement)
{
    return arretDe(donnees, evenement).has_value();
}

void prepareSaisie(ContexteEvaluation& contexte, const F_GHRSAL& lu, F_GHRSAL& saisi)
{
    if (sameQuantity(saisi, lu))
        return;
    // Unless the user put it off, an event counts from its last day.
    const F_GHR* nature = contexte.donnees->nature(saisi.NE_CodeNature);
    const auto derniere = [&](const F_GHRSAL& e) {
        return validiteDuJour(nature, *contexte.fiche, e.EV_PeriodeFin);
    };
    if (saisi.EV_DateValidite == lu.EV_DateValidite && lu.EV_DateValidite == derniere(lu))
        saisi.EV_DateValidite = derniere(saisi);
    partageSelonLesDates(contexte, lu, saisi);
    if (!hasFixedValue(saisi) && !isGenerated(saisi)) {
        saisi.EV_FlagsControl.set(EtatEvenement::Valorise, false);
        saisi.EV_Valeur = 0;
    }
}

bool editEvenementSaisi(ContexteEvaluation& contexte, const F_GHRSAL& vu, F_GHRSAL saisi,
                        bool parFichier)
{
    const F_GHR* nature = knownNature(contexte, saisi);
    if (!nature)
        return false;
    PartiesDAbsence parties = partiesLues(contexte, vu);
    if (parties.empty())
        return false;
    if (isFrozen(parties.front(), nature, *contexte.fiche)) {
        contexte.report(programText(u"TPSFIG"));
        return false;
    }
    // Whoever moves one part moves the whole. A number that is typed for one part stays there.
    F_GHRSAL lu = absenceEntiere(*contexte.donnees, parties);
    if (vu != lu && sameDays(saisi, vu)) {
        parties = {vu};
        lu = vu;
    } else {
        saisi = withChanges<F_GHRSAL>(lu, vu, saisi);
    }
    if (saisi.EV_HeureDebut != lu.EV_HeureDebut || saisi.EV_HeureFin != lu.EV_HeureFin) {
        if (!parFichier)
            prendLesHoraires(saisi, saisi);
        roundHoraires(contexte, saisi, *nature);
    }
    prepareSaisie(contexte, lu, saisi);
    keepValidityOpen(saisi, *nature, *contexte.fiche);
    if (sameQuantity(saisi, lu))
        return std::ranges::all_of(parties, [&](const F_GHRSAL& partie) {
            return reecritEvenement(contexte, withChanges<F_GHRSAL>(partie, lu, saisi));
        });
    if (refuseLArret(contexte, lu))
        return false;
    if (!parFichier && nature->NE_Code != parametresTemps().NatureHTrav)
        saisi.EV_FlagsControl.set(EtatEvenement::Importe, false);
    // The other day has hours already, and the former one has those that were planned.
    if (nature->NE_Code == parametresTemps().NatureHTrav &&
        (saisi.EV_PeriodeDebut != lu.EV_PeriodeDebut || saisi.EV_PeriodeFin != lu.EV_PeriodeFin))
        return cancelEvenement(contexte, lu) && recomputeHeures(contexte, {&lu, 1}) &&
               createEvenementSaisi(contexte, saisi, false);

    for (const F_GHRSAL& partie : parties) {
        oublieDatesDuConge(*contexte.fiche, partie);
        if (partie.IdGHrSal != saisi.IdGHrSal)
            deleteEvenement(contexte, partie); // the next calculation cuts the absence again
    }
    if (saisi.NE_CodeNature != lu.NE_CodeNature && !deleteValorisations(contexte, lu))
        return false;
    // The calculation would not work out again the value of one that a batch or the grid made.
    if (hasFixedValue(saisi) || gardeSaValeur(saisi, *nature)) {
        const bool typed = saisi.CT_Nombre != lu.CT_Nombre ||
                           saisi.EV_HeureDebut != lu.EV_HeureDebut ||
                           saisi.EV_HeureFin != lu.EV_HeureFin;
        valoriseA(contexte, *nature, saisi,
                  typed ? valeurPour(contexte, saisi, saisi.CT_Nombre) : saisi.EV_Valeur.get());
        return true;
    }
    saisi.EV_FlagsControl.set(EtatEvenement::Valorise, false);
    saisi.EV_Valeur = 0;
    return reecritEvenement(contexte, saisi);
}

bool cancelEvenement(ContexteEvaluation& contexte, const F_GHRSAL& lu)
{
    const PartiesDAbsence parties = partiesLues(contexte, lu);
    if (parties.empty() || refuseLArret(contexte, lu))
        return false;
    if (refuseAnnulation(parties.front(), contexte.donnees->nature(lu.NE_CodeNature),
                         *contexte.fiche)) {
        contexte.report(programText(u"TPSFIG"));
        return false;
    }
    return std::ranges::all_of(parties, [&](F_GHRSAL partie) {
        oublieDatesDuConge(*contexte.fiche, partie);
        partie.EV_FlagsControl.set(EtatEvenement::Valorise, false);
        partie.EV_FlagsControl.set(EtatEvenement::Annule);
        return reecritEvenement(contexte, partie);
    });
}

bool finishSaisie(ContexteEvaluation& contexte, std::span<const F_GHRSAL> saisis)
{
    valueEvenementsSaisis(contexte);
    nommeLesDoutes(contexte, absencesStockees(contexte, saisis));
    return recomputeHeures(contexte, saisis);
}

bool recomputeHeures(ContexteEvaluation& contexte, std::span<const F_GHRSAL> saisis)
{
    std::set<DayNumber> lundis;
    for (const F_GHRSAL& e : saisis) {
        const F_GHR* nature = contexte.donnees->nature(e.NE_CodeNature);
        if (!nature || !nature->NE_BaseDeCalcul.test(OptionNature::DansLaGrille))
            continue;
        // Hours that were typed are in the grid already; those of earlier versions are beside it.
        if (nature->NE_Code == parametresTemps().NatureHTrav && !isGenerated(e) &&
            !estUneIntervention(e))
            continue;
        for (int lundi = DonneLundiDeLaSemaine(e.EV_PeriodeDebut); lundi <= e.EV_PeriodeFin;
             lundi += DaysInAWeek)
            lundis.insert(DayNumber(lundi));
    }
    return std::ranges::all_of(lundis, [&](DayNumber lundi) {
        GrilleHebdomadaire semaine(GrilleHebdomadaire::Reelle);
        semaine.load(contexte, lundi);
        return semaine.save(contexte);
    });
}

} // namespace ravo

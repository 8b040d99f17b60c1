#include "core/payroll/events/event_entry.h"

#include "core/datamodel/events/week_calendar.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/events/event_records.h"
#include "core/payroll/events/event_valuation.h"
#include "core/payroll/events/payslip_events.h"
#include "core/payroll/events/recording.h"
#include "core/payroll/events/time_tables.h"
#include "core/payroll/events/week_grid.h"
#include "core/runtime/calendar.h"
#include "core/runtime/texts.h"

#include <set>

namespace ravo {

namespace {

constexpr int IndexIdentifiant = 5;

bool isStillAsRead(ContexteEvaluation& contexte, const F_GHRSAL& lu)
{
    const auto evenements = contexte.donnees->file<F_GHRSAL>();
    PrepareCleIdEvenementSalarie(*evenements, lu.IdGHrSal);
    if (found(SCHERCHER(evenements, IndexIdentifiant)) && *evenements == lu)
        return true;
    contexte.report(programText(u"TPSMOD"));
    return false;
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

bool sameQuantity(const F_GHRSAL& a, const F_GHRSAL& b)
{
    const auto fields = [](const F_GHRSAL& e) {
        return std::tuple(e.CT_Nombre, e.EV_PeriodeDebut.get(), e.EV_PeriodeFin.get(),
                          e.EV_HeureDebut.get(), e.EV_HeureFin.get(), e.EV_Matin, e.EV_ApresMidi,
                          e.EV_DateValidite.get());
    };
    return fields(a) == fields(b);
}

// The hours of a longer period are shared out among the days that are to be worked.
std::vector<F_GHRSAL> joursTravailles(ContexteEvaluation& contexte, const F_GHR& nature,
                                      const F_GHRSAL& saisies)
{
    std::vector<DayNumber> days;
    for (int jour = saisies.EV_PeriodeDebut; jour <= saisies.EV_PeriodeFin; ++jour) {
        if (heuresPrevues(contexte, nature, DayNumber(jour)) > 0)
            days.push_back(DayNumber(jour));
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
        e.EV_HeureDebut = saisies.EV_HeureDebut;
        e.EV_HeureFin = saisies.EV_HeureFin;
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
        if (evenement.EV_PeriodeDebut == evenement.EV_PeriodeFin)
            return enterHeures(contexte, *nature, evenement, suivants);
        return std::ranges::all_of(joursTravailles(contexte, *nature, evenement),
                                   [&](const F_GHRSAL& duJour) {
                                       return createEvenementSaisi(contexte, duJour, suivants);
                                   });
    }
    return createEvenement(contexte, evenement) && createFollowing(contexte, suivants);
}

bool editEvenementSaisi(ContexteEvaluation& contexte, const F_GHRSAL& lu, F_GHRSAL saisi)
{
    const F_GHR* nature = knownNature(contexte, saisi);
    if (!nature || !isStillAsRead(contexte, lu))
        return false;
    if (isFrozen(lu, nature, *contexte.fiche)) {
        contexte.report(programText(u"TPSFIG"));
        return false;
    }
    if (saisi.EV_HeureDebut != lu.EV_HeureDebut || saisi.EV_HeureFin != lu.EV_HeureFin)
        roundHoraires(contexte, saisi, *nature);
    keepValidityOpen(saisi, *nature, *contexte.fiche);
    if (sameQuantity(saisi, lu))
        return reecritEvenement(contexte, saisi);
    // The other day has hours already, and the former one has those that were planned.
    if (nature->NE_Code == parametresTemps().NatureHTrav &&
        (saisi.EV_PeriodeDebut != lu.EV_PeriodeDebut || saisi.EV_PeriodeFin != lu.EV_PeriodeFin))
        return cancelEvenement(contexte, lu) && recomputeHeures(contexte, {&lu, 1}) &&
               createEvenementSaisi(contexte, saisi, false);

    oublieDatesDuConge(*contexte.fiche, lu);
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
    if (!isStillAsRead(contexte, lu))
        return false;
    F_GHRSAL annule = lu;
    annule.EV_FlagsControl.set(EtatEvenement::Valorise, false);
    annule.EV_FlagsControl.set(EtatEvenement::Annule);
    oublieDatesDuConge(*contexte.fiche, lu);
    return reecritEvenement(contexte, annule);
}

bool finishSaisie(ContexteEvaluation& contexte, std::span<const F_GHRSAL> saisis)
{
    valueEvenementsSaisis(contexte);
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
        if (nature->NE_Code == parametresTemps().NatureHTrav && !isGenerated(e))
            continue;
        for (int lundi = DonneLundiDeLaSemaine(e.EV_PeriodeDebut); lundi <= e.EV_PeriodeFin;
             lundi += GrilleHebdomadaire::JoursParSemaine)
            lundis.insert(DayNumber(lundi));
    }
    return std::ranges::all_of(lundis, [&](DayNumber lundi) {
        GrilleHebdomadaire semaine(GrilleHebdomadaire::Reelle);
        semaine.load(contexte, lundi);
        return semaine.save(contexte);
    });
}

} // namespace ravo

#include "core/payroll/events/week_grid.h"
#include "core/payroll/events/clocked_hours.h"
#include "core/payroll/events/planned_hours.h"

#include "core/datamodel/events/open_days.h"
#include "core/datamodel/helpers/date_texts.h"
#include "core/datamodel/records/F_EVTPOS.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/whole_minutes.h"
#include "core/payroll/events/day_table.h"
#include "core/payroll/events/event_entry.h"
#include "core/payroll/events/event_valuation.h"
#include "core/payroll/events/events_taken.h"
#include "core/payroll/events/stored_call_outs.h"
#include "core/payroll/events/time_generation.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/texts.h"
#include "core/runtime/time_units.h"

#include <QScopedValueRollback>

#include <cmath>

namespace ravo {

namespace {

constexpr int HourDecimals = 2;
constexpr double NegligibleHours = 1e-6;
enum Libelle { HeuresTravaillees = 845, AutresHeures = 848, TotalDesHeures = 850 };

bool same(double a, double b)
{
    return std::abs(a - b) < NegligibleHours;
}

bool isWork(const F_GHR& nature)
{
    return nature.NE_Code == parametresTemps().NatureHTrav;
}

File<F_GHRSAL> planningOf(ContexteEvaluation& contexte)
{
    return contexte.donnees->file<F_EVTPOS>().as<F_GHRSAL>();
}

// The events of a cell. The hours worked are only those of the grid.
std::vector<F_GHRSAL> recordsOf(ContexteEvaluation& contexte, const File<F_GHRSAL>& file,
                                const F_GHR& nature, DayNumber jour)
{
    auto records = evenementsDuJour(file, contexte.salarie->SA_No_Salarie, nature.NE_Code, jour);
    std::erase_if(records, [&](const F_GHRSAL& e) {
        return isCancelled(e) || (isWork(nature) && !isGenerated(e)) ||
               (e.EV_NombreParJour && e.EV_PeriodeFin != jour);
    });
    return records;
}

double sumOf(const std::vector<F_GHRSAL>& evenements)
{
    double sum = 0;
    for (const F_GHRSAL& evenement : evenements)
        sum += evenement.EV_Valeur;
    return sum;
}

void store(ContexteEvaluation& contexte, const F_GHR& nature, F_GHRSAL evenement,
           const Operand& nombre, double valeur, bool confirme)
{
    evenement.CT_Nombre = nombre;
    evenement.EV_FlagsControl.set(EtatEvenement::Valorise);
    evenement.EV_FlagsControl.set(EtatEvenement::JourConfirme, confirme);
    // The times were those of the weekly model.
    if (isWork(nature) && nombre.isEntered() &&
        !evenement.EV_FlagsControl.test(EtatEvenement::Importe))
        evenement.EV_HeureDebut = evenement.EV_HeureFin = 0;
    if (evenement.NoEnreg == 0) {
        evenement.EV_FlagsControl.set(EtatEvenement::DeLaGrille);
        if (!createEvenement(contexte, evenement))
            return;
    }
    valoriseA(contexte, nature, evenement, valeur);
}

F_GHRSAL newRecord(ContexteEvaluation& contexte, const F_GHR& nature, DayNumber jour)
{
    F_GHRSAL evenement = evenementDuJour(contexte, nature, jour);
    giveNatureTo(evenement, nature);
    evenement.EV_DateValidite = validiteDuJour(&nature, *contexte.fiche, jour);
    return evenement;
}

} // namespace

double GrilleHebdomadaire::Ligne::total() const
{
    double sum = 0;
    for (const Cellule& jour : jours)
        sum += jour.sansAbsence();
    return sum;
}

// --- Reading

void GrilleHebdomadaire::buildLignes(DonneesDePaie& donnees)
{
    using namespace OptionNature;
    const ShortString<4>& travail = parametresTemps().NatureHTrav;
    const Ligne heures{travail, ligneDesHeures,
                       variante_ == Reelle ? LibelleCodeC(HeuresTravaillees)
                                           : programText(u"TPSHPR")};
    lignes_.clear();
    if (variante_ == Reelle)
        lignes_ = {{{}, "AH", LibelleCodeC(AutresHeures)},
                   heures,
                   {{}, "TH", LibelleCodeC(TotalDesHeures)}};
    else
        lignes_ = {heures};
    travail_ = variante_ == Reelle ? 1 : 0;
    for (const F_GHR& nature : donnees.natures()) {
        const auto& options = nature.NE_BaseDeCalcul;
        if (nature.NE_Code != travail && nature.NE_Code != parametresTemps().NaturePause &&
            options.test(DansLaGrille) &&
            ((options.test(GenereeAuReel) && variante_ == Reelle) || options.test(GenereeAuPrevu)))
            lignes_.push_back(
                {nature.NE_Code, nature.NE_Code, nature.NE_Intitule, options.test(AbsenceReelle)});
    }
}

GrilleHebdomadaire::Cellule GrilleHebdomadaire::read(ContexteEvaluation& contexte,
                                                     const F_GHR& nature, DayNumber jour,
                                                     const std::vector<F_GHRSAL>& evenements) const
{
    Cellule cellule;
    cellule.nombre = nature.NE_NombreDefaut;
    cellule.nombre.flags &= Byte(~Operand::Entered);
    cellule.figee = jour < premierJourOuvert(&nature, *contexte.fiche);
    cellule.sansContrat = variante_ == Reelle && precedeSonContrat(*contexte.fiche, jour);
    int count = 0;
    for (const F_GHRSAL& e : evenements) {
        if (e.EV_PeriodeDebut == jour && e.NE_CodeNature == nature.NE_Code && estUneIntervention(e))
            cellule.interventions += e.EV_Valeur;
        if (e.NE_CodeNature != nature.NE_Code || (isWork(nature) && !isGenerated(e)) ||
            !contient({e.EV_PeriodeDebut, e.EV_PeriodeFin}, jour))
            continue;
        cellule.vide = false;
        if (e.EV_NombreParJour && e.EV_PeriodeDebut != e.EV_PeriodeFin) {
            cellule.valeur += valeurDuJour(*contexte.donnees, e, jour);
            cellule.etalee = true;
        } else if (e.EV_PeriodeDebut == jour) {
            cellule.valeur += e.EV_Valeur;
            cellule.nombre = e.CT_Nombre;
            cellule.pointee |= isWork(nature) && e.EV_FlagsControl.test(EtatEvenement::Importe);
            cellule.sommee |=
                ++count > 1 || (cellule.figee && e.EV_DateValidite > jour && !estCommePrevu(e));
        }
    }
    if (cellule.sommee)
        cellule.nombre = Operand::ofValue(cellule.valeur, Operand::Entered);
    cellule.enregistree = cellule.valeur;
    cellule.valeur += cellule.interventions;
    return cellule;
}

void GrilleHebdomadaire::load(ContexteEvaluation& contexte, DayNumber jour)
{
    DonneesDePaie& donnees = *contexte.donnees;
    lundi_ = DonneLundiDeLaSemaine(jour);
    buildLignes(donnees);
    confirmes_ = erreurs_ = {};

    const std::vector<F_GHRSAL> evenements =
        evenementsDeLaPeriode(variante_ == Reelle ? donnees.file<F_GHRSAL>() : planningOf(contexte),
                              contexte.salarie->SA_No_Salarie, semaine());
    for (Ligne& ligne : lignes_) {
        const F_GHR* nature = donnees.nature(ligne.nature);
        for (int rang = 0; nature && rang < DaysInAWeek; ++rang)
            ligne.jours[rang] = read(contexte, *nature, date(rang), evenements);
    }
    for (const F_GHRSAL& e : evenements) {
        const int rang = daysBetween(lundi_, e.EV_PeriodeDebut);
        if (rang < 0 || rang >= DaysInAWeek)
            continue;
        const F_GHR* nature = donnees.nature(e.NE_CodeNature);
        if (isGenerated(e))
            confirmes_[rang] |=
                nature && isWork(*nature) && e.EV_FlagsControl.test(EtatEvenement::JourConfirme);
        else if (variante_ == Reelle && nature && nature->NE_Imprimable == 2)
            lignes_.front().jours[rang].valeur += e.EV_Valeur;
    }
    if (donnees.nature(travail().nature) && variante_ == Reelle) {
        for (int rang = 0; rang < DaysInAWeek; ++rang)
            prevues_[rang] = heuresPrevues(contexte, date(rang));
    }
    compute(contexte);
    lues_ = lignes_;
    confirmesLus_ = confirmes_;
}

// --- Working out

void GrilleHebdomadaire::compute(ContexteEvaluation& contexte)
{
    for (int jour = 0; jour < DaysInAWeek; ++jour)
        computeJour(contexte, jour);
}

std::optional<double> GrilleHebdomadaire::sommeDeLaLigne(const F_CST& constante,
                                                         Periode periode) const
{
    const ShortString<4> nature = natureDeLaConstante(constante);
    const int source = lowByte(constante.CT_Operande1);
    if (variante_ == Reelle && source == SourcePlanning && nature == lignes_[travail_].nature) {
        double sum = 0;
        for (int jour = 0; jour < DaysInAWeek; ++jour)
            sum += contient(periode, date(jour)) ? prevues_[jour] : 0;
        return sum;
    }
    if (source != (variante_ == Planning ? SourcePlanning : SourceEvenements))
        return std::nullopt;
    const auto ligne = std::ranges::find(lignes_, nature, &Ligne::nature);
    if (nature.isBlank() || ligne == lignes_.end())
        return std::nullopt;
    double sum = 0; // call-outs are stored events, which the constant adds
    for (int jour = 0; jour < DaysInAWeek; ++jour)
        sum += contient(periode, date(jour)) ? ligne->jours[jour].sansInterventions() : 0;
    return sum;
}

void GrilleHebdomadaire::computeJour(ContexteEvaluation& contexte, int jour)
{
    using enum EtatEvenements::Valeur;
    DonneesDePaie& donnees = *contexte.donnees;
    const DayNumber day = date(jour);
    const QScopedValueRollback seen(contexte.evenements);
    const QScopedValueRollback paid(contexte.dateDePaie, day);
    EtatEvenements& etat = contexte.evenements;
    etat.jours = semaine();
    etat.valeurDuJour = [this](const F_CST& constante, Periode periode) {
        return sommeDeLaLigne(constante, periode);
    };

    const auto valueOf = [&](const Ligne& ligne, const F_GHR& nature, const Operand& operande) {
        F_GHRSAL scratch = evenementDuJour(contexte, nature, day);
        scratch.CT_Nombre = ligne.jours[jour].nombre;
        scratch.EV_Valeur = ligne.jours[jour].valeur;
        const QScopedValueRollback ofOtherDays(contexte.evaluees, {});
        return heuresALaMinute(
            ArrondiDecimales(HourDecimals, valeurPour(contexte, scratch, operande)));
    };
    Cellule& heures = travail().jours[jour];
    if (variante_ == Reelle)
        etat.valeurs[Pause] = lignes_.front().jours[jour].valeur;

    // A closed day of which nothing was recorded went as planned.
    if (const F_GHR* worked = donnees.nature(travail().nature);
        worked && (!heures.figee || heures.vide)) {
        heures.valeur = valueOf(travail(), *worked, heures.nombre);
        for (Ligne& ligne : lignes_) {
            const F_GHR* nature = donnees.nature(ligne.nature);
            if (!nature || &ligne == &travail())
                continue;
            Cellule& cellule = ligne.jours[jour];
            etat.valeurs[Travail] = heures.valeur;
            if (!ligne.saisieAilleurs && !cellule.etalee && !cellule.figee)
                cellule.valeur = valueOf(ligne, *nature, cellule.nombre);
            if (!heures.pointee)
                heures.valeur += cellule.valeur * (nature->NE_TravailAAjouter.test(Travail) -
                                                   nature->NE_TravailASoustraire.test(Travail));
        }
        heures.valeur += heures.interventions;
    }
    if (variante_ == Reelle) {
        Cellule& total = lignes_[travail_ + 1].jours[jour];
        total.valeur = lignes_.front().jours[jour].valeur + heures.valeur;
        total.absence = heures.absence;
    }

    etat.valeurs[Travail] = heures.valeur;
    erreurs_[jour] = std::ranges::any_of(lignes_, [&](const Ligne& ligne) {
        const F_GHR* nature = donnees.nature(ligne.nature);
        return nature && nature->NE_LeControle.isCode() &&
               valueOf(ligne, *nature, nature->NE_LeControle) != 0;
    });
}

// --- Typing

bool GrilleHebdomadaire::saisissable(int ligne, int jour) const
{
    const Ligne& line = lignes_[ligne];
    const Cellule& cellule = line.jours[jour];
    return !line.nature.isBlank() && !line.saisieAilleurs && !cellule.etalee &&
           !(cellule.figee && variante_ == Planning) && !(cellule.sansContrat && cellule.vide);
}

void GrilleHebdomadaire::enter(ContexteEvaluation& contexte, int ligne, int jour, double valeur,
                               bool recalcule)
{
    Cellule& cellule = lignes_[ligne].jours[jour];
    cellule.valeur = valeur;
    cellule.nombre = Operand::ofValue(valeur, Operand::Entered);
    cellule.sommee |= cellule.figee;
    cellule.pointee = false;
    cellule.interventions = 0; // the total that is typed has them
    cellule.absence = 0;
    confirmes_[jour] = false;
    if (recalcule)
        computeJour(contexte, jour);
}

void GrilleHebdomadaire::enter(ContexteEvaluation& contexte, int ligne, int jour,
                               const Operand& nombre)
{
    Cellule& cellule = lignes_[ligne].jours[jour];
    cellule.nombre = nombre;
    cellule.nombre.flags |= Operand::Entered;
    cellule.pointee = false;
    cellule.interventions = cellule.absence = 0;
    confirmes_[jour] = false;
    computeJour(contexte, jour);
}

void GrilleHebdomadaire::takePlanning(ContexteEvaluation& contexte, int jour)
{
    DonneesDePaie& donnees = *contexte.donnees;
    for (Ligne& ligne : lignes_) {
        const F_GHR* nature = donnees.nature(ligne.nature);
        const bool worked = &ligne == &travail();
        Cellule& cellule = ligne.jours[jour];
        if (!nature || ligne.saisieAilleurs || cellule.etalee)
            continue;
        const auto prevus = recordsOf(contexte, planningOf(contexte), *nature, date(jour));
        if (prevus.empty() && !worked)
            continue;
        const F_GHRSAL prevu = prevus.empty() ? F_GHRSAL() : prevus.front();
        cellule.nombre = prevus.empty() ? nature->NE_NombreDefaut : prevu.CT_Nombre;
        cellule.nombre.flags &= Byte(~Operand::Entered);
        cellule.valeur = prevu.EV_Valeur;
        cellule.sommee = cellule.pointee = false;
        cellule.interventions = 0;
        if (worked)
            continue;
        auto saisis = recordsOf(contexte, donnees.file<F_GHRSAL>(), *nature, date(jour));
        std::erase_if(saisis, isGenerated);
        if (saisis.empty())
            continue;
        cellule.valeur += sumOf(saisis);
        cellule.nombre = Operand::ofValue(cellule.valeur);
        cellule.sommee = true;
    }
    confirmes_[jour] = true;
    computeJour(contexte, jour);
}

// --- Writing

std::vector<F_GHRSAL> GrilleHebdomadaire::changes(ContexteEvaluation& contexte) const
{
    std::vector<F_GHRSAL> changed;
    for (std::size_t ligne = 0; variante_ == Reelle && ligne < lignes_.size(); ++ligne) {
        const F_GHR* nature = contexte.donnees->nature(lignes_[ligne].nature);
        for (int jour = 0; nature && jour < DaysInAWeek; ++jour) {
            const Cellule& cellule = lignes_[ligne].jours[jour];
            if (same(cellule.valeur, lues_[ligne].jours[jour].valeur))
                continue;
            const auto stored =
                recordsOf(contexte, contexte.donnees->file<F_GHRSAL>(), *nature, date(jour));
            const bool one = stored.size() == 1;
            F_GHRSAL evenement = one ? stored.front() : newRecord(contexte, *nature, date(jour));
            evenement.EV_Valeur = cellule.sansInterventions() - (one ? 0 : sumOf(stored));
            evenement.EV_FlagsControl.set(EtatEvenement::Valorise);
            changed.push_back(evenement);
        }
    }
    return changed;
}

bool GrilleHebdomadaire::save(ContexteEvaluation& contexte)
{
    for (int ligne = 0; ligne < int(lignes_.size()); ++ligne) {
        const F_GHR* nature = contexte.donnees->nature(lignes_[ligne].nature);
        if (!nature || lignes_[ligne].saisieAilleurs)
            continue;
        for (int jour = 0; jour < DaysInAWeek; ++jour) {
            if (lignes_[ligne].jours[jour].etalee)
                continue;
            if (variante_ == Reelle ? !saveReel(contexte, *nature, ligne, jour)
                                    : !savePrevu(contexte, *nature, ligne, jour))
                return false;
        }
    }
    return true;
}

bool GrilleHebdomadaire::saveReel(ContexteEvaluation& contexte, const F_GHR& nature, int ligne,
                                  int jour)
{
    const Cellule& cellule = lignes_[ligne].jours[jour];
    const Cellule& lue = lues_[ligne].jours[jour];
    const double valeur = cellule.sansInterventions();
    const DayNumber day = date(jour);
    if (cellule.interventions != lue.interventions) {
        if (same(cellule.valeur, lue.valeur)) // the same total was typed
            return true;
        if (!enregistreLesInterventions(contexte, nature, day, {}))
            return false;
    }
    if (isWork(nature) && !cellule.figee && !cellule.pointee && lues_[ligne].jours[jour].pointee)
        reunitLesParties(contexte, nature, day);
    const auto evenements = recordsOf(contexte, contexte.donnees->file<F_GHRSAL>(), nature, day);
    const double somme = sumOf(evenements);
    if (!same(somme, cellule.enregistree)) {
        if (cellule == lues_[ligne].jours[jour])
            return true;
        contexte.report(programText(u"TPSMOD"));
        return false;
    }

    const bool confirme = confirmes_[jour];
    const auto keep = [&](F_GHRSAL evenement, const Operand& nombre, double heures) {
        if (isWork(nature))
            evenement.EV_FlagsControl.set(EtatEvenement::Importe, cellule.pointee);
        store(contexte, nature, evenement, nombre, heures, confirme);
    };
    const auto ouvert = std::ranges::find_if(
        evenements, [&](const F_GHRSAL& e) { return !isFrozen(e, &nature, *contexte.fiche); });
    if (evenements.empty()) {
        // The overtime of a week counts all its days, paid ones too.
        const bool counted =
            isWork(nature) && std::ranges::any_of(travail().jours, [](const Cellule& jour) {
                return jour.nombre.isEntered() || jour.interventions != 0;
            });
        if (cellule.figee && !cellule.nombre.isEntered() && !counted)
            return true;
        // Nobody said that he worked while he was away. The days of a clocked week are all told.
        const bool isAway = cellule.absence != 0 && same(valeur, cellule.absence) && !confirme &&
                            std::ranges::none_of(travail().jours, &Cellule::pointee);
        if ((valeur != 0 && !isAway) || cellule.nombre.isEntered())
            keep(newRecord(contexte, nature, day), cellule.nombre, valeur);
    } else if (evenements.size() == 1 && ouvert != evenements.end()) {
        if (ouvert->CT_Nombre != cellule.nombre || !same(somme, valeur) ||
            ouvert->EV_FlagsControl.test(EtatEvenement::JourConfirme) != confirme)
            keep(*ouvert, cellule.nombre, valeur);
    } else if (!same(somme, valeur)) {
        // What is paid stays: only the difference is still to pay.
        const F_GHRSAL difference =
            ouvert != evenements.end() ? *ouvert : newRecord(contexte, nature, day);
        const double ecart = difference.EV_Valeur + valeur - somme;
        keep(difference, Operand::ofValue(ecart, Operand::Entered), ecart);
    }
    return true;
}

bool GrilleHebdomadaire::savePrevu(ContexteEvaluation& contexte, const F_GHR& nature, int ligne,
                                   int jour)
{
    const Cellule& cellule = lignes_[ligne].jours[jour];
    const auto planning = planningOf(contexte);
    const auto prevus = recordsOf(contexte, planning, nature, date(jour));
    if (cellule.figee || (!prevus.empty() && cellule == lues_[ligne].jours[jour]) ||
        (prevus.empty() && cellule.valeur == 0 && !cellule.nombre.isEntered()))
        return true;
    F_GHRSAL prevu = prevus.empty() ? newRecord(contexte, nature, date(jour)) : prevus.front();
    for (const int flag :
         {EtatEvenement::Valorise, EtatEvenement::JourConfirme, EtatEvenement::DeLaGrille})
        prevu.EV_FlagsControl.set(flag);
    prevu.CT_Nombre = cellule.nombre;
    prevu.EV_Valeur = cellule.valeur;
    *planning = prevu;
    if (ravo::saveEvent(contexte, planning))
        carryPrevu(contexte, nature, prevu);
    return true;
}

// A day that went as planned follows its planning.
void GrilleHebdomadaire::carryPrevu(ContexteEvaluation& contexte, const F_GHR& nature,
                                    const F_GHRSAL& prevu)
{
    const DayNumber jour = prevu.EV_PeriodeDebut;
    const auto isConfirmed = [](const F_GHRSAL& e) {
        return isGenerated(e) && e.EV_FlagsControl.test(EtatEvenement::JourConfirme);
    };
    const auto evenements = contexte.donnees->file<F_GHRSAL>();
    auto reels = recordsOf(contexte, evenements, nature, jour);
    std::erase_if(reels, std::not_fn(isGenerated));
    if (!reels.empty()) {
        if (isConfirmed(reels.front()) && !isFrozen(reels.front(), &nature, *contexte.fiche))
            store(contexte, nature, reels.front(), prevu.CT_Nombre, prevu.EV_Valeur, true);
        return;
    }
    const auto& options = nature.NE_BaseDeCalcul;
    if (options.test(OptionNature::ValeurConservee) && options.test(OptionNature::GenereeAuReel) &&
        std::ranges::any_of(
            evenementsDeLaPeriode(evenements, contexte.salarie->SA_No_Salarie, {jour, jour}),
            isConfirmed))
        store(contexte, nature, newRecord(contexte, nature, jour), prevu.CT_Nombre, prevu.EV_Valeur,
              true);
}

// --- A whole period

namespace {

// What the grid does not show of the records that it has just written.
bool precise(ContexteEvaluation& contexte, GrilleHebdomadaire::Variante variante,
             const GenerationSurPeriode& demande, DayNumber jour)
{
    const F_GHR* nature = contexte.donnees->nature(demande.nature);
    const bool horaires = nature && isWork(*nature) && demande.heureDebut != demande.heureFin;
    if (!nature || (!horaires && demande.motif.isBlank()))
        return true;
    const auto file = variante == GrilleHebdomadaire::Reelle ? contexte.donnees->file<F_GHRSAL>()
                                                             : planningOf(contexte);
    F_GHRSAL saisi;
    saisi.EV_HeureDebut = Int16(demande.heureDebut);
    saisi.EV_HeureFin = Int16(demande.heureFin);
    for (F_GHRSAL& record : recordsOf(contexte, file, *nature, jour)) {
        if (!isGenerated(record) || isFrozen(record, nature, *contexte.fiche))
            continue;
        if (horaires)
            prendLesHoraires(record, saisi);
        if (!demande.motif.isBlank())
            record.TA_Motif = demande.motif;
        *file = record;
        if (!saveEvent(contexte, file))
            return false;
    }
    return true;
}

} // namespace

bool GHR_GenereSurPeriode(ContexteEvaluation& contexte, GrilleHebdomadaire::Variante variante,
                          const GenerationSurPeriode& demande)
{
    const Periode periode = demande.periode;
    const HeuresPrevues prevues(contexte, periode);
    const auto keeps = [&](DayNumber jour) {
        const int etat = prevues.etat(jour);
        const int semaine = daysBetween(periode.debut, jour) / DaysInAWeek;
        return contient(periode, jour) && semaine % std::max(demande.pas, 1) == 0 &&
               demande.joursDeSemaine.test(JourDeLaSemaine(jour)) &&
               !(etat == JourFerie && demande.exclus != GenerationSurPeriode::Aucun) &&
               !(etat == JourFerme && demande.exclus == GenerationSurPeriode::FeriesEtFermes);
    };
    Periode payes; // from the first to the last that keeps other hours
    for (DayNumber lundi = DonneLundiDeLaSemaine(periode.debut); lundi != 0 && lundi <= periode.fin;
         lundi = addDays(lundi, DaysInAWeek)) {
        GrilleHebdomadaire grille(variante);
        grille.load(contexte, lundi);
        const int ligne = int(
            std::ranges::find(grille.lignes(), demande.nature, &GrilleHebdomadaire::Ligne::nature) -
            grille.lignes().begin());
        if (ligne == int(grille.lignes().size()))
            return true;
        for (int rang = 0; rang < DaysInAWeek; ++rang) {
            const DayNumber jour = addDays(lundi, rang);
            const GrilleHebdomadaire::Cellule& cellule = grille.lignes()[ligne].jours[rang];
            if (!keeps(jour))
                continue;
            if (!cellule.figee && grille.saisissable(ligne, rang))
                grille.enter(contexte, ligne, rang, demande.nombre);
            else if (cellule.figee &&
                     (demande.nombre.isCode() || !same(cellule.valeur, demande.nombre.value())))
                payes = {payes.debut != 0 ? payes.debut : jour, jour};
        }
        if (!grille.save(contexte))
            return false;
        for (int jour = 0; jour < DaysInAWeek; ++jour) {
            if (keeps(addDays(lundi, jour)) &&
                !precise(contexte, variante, demande, addDays(lundi, jour)))
                return false;
        }
    }
    if (payes.debut != 0)
        contexte.report(programText(variante == GrilleHebdomadaire::Reelle ? u"TPSPAY" : u"TPSPAP")
                            .arg(FormateDate(payes.debut), FormateDate(payes.fin)));
    return true;
}

} // namespace ravo

#include "features/import/rules/kinds/pay/absences.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/events/event_creation.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/entry/open_payslip.h"
#include "core/payroll/events/counted_absence.h"
#include "core/payroll/events/event_entry.h"
#include "core/payroll/events/event_split.h"
#include "core/payroll/events/event_valuation.h"
#include "core/payroll/events/events_taken.h"
#include "core/payroll/events/leave_during_stoppage.h"
#include "core/payroll/events/told_absence.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"
#include "core/session/rights.h"

#include <QScopedValueRollback>

namespace ravo {
namespace {

using namespace ErreurImportation;

// One that says when it was made is the same event when it comes again.
std::optional<F_GHRSAL> evenementCree(const File<F_GHRSAL>& file, const F_GHRSAL& evenement)
{
    constexpr int parCreation = 4;
    PrepareCleEvenementCreation(file, evenement.EV_DateCreation, evenement.EV_HeureCreation,
                                evenement.EV_Utilisateur);
    return evenement.EV_DateCreation != 0 && found(SCHERCHER(file, parCreation))
               ? std::optional(*file)
               : std::nullopt;
}

QString entre(int erreur, const F_GHRSAL& premier, const F_GHRSAL& dernier)
{
    return texteErreur(erreur).arg(FormateDate(premier.EV_PeriodeDebut),
                                   FormateDate(dernier.EV_PeriodeFin));
}

// Nothing but its days says how long it is.
bool isDeJoursEntiers(const F_GHRSAL& e)
{
    return !e.CT_Nombre.isEntered() && e.EV_HeureDebut == e.EV_HeureFin;
}

// When it was brought, as ImportRepete has it
std::pair<DayNumber, int> instantDe(const F_GHRSAL& e)
{
    return {e.EV_DateCreation, e.EV_HeureCreation};
}

bool memesJours(const F_GHRSAL& a, const F_GHRSAL& b)
{
    return a.NE_CodeNature == b.NE_CodeNature && a.EV_PeriodeDebut == b.EV_PeriodeDebut &&
           a.EV_PeriodeFin == b.EV_PeriodeFin && a.EV_ApresMidi == b.EV_ApresMidi &&
           a.EV_Matin == b.EV_Matin;
}

} // namespace

void AbsencesLues::commence()
{
    if (dernierAvant_ >= 0)
        return;
    constexpr int parNumero = 5;
    const auto file = openFile<F_GHRSAL>();
    dernierAvant_ = hasRecord(SDERNIERE(file, parNumero)) ? file->IdGHrSal.get() : 0;
}

void AbsencesLues::take(const F_GHRSAL& evenement)
{
    const Ligne ligne{lu_.journal.ligne, evenement};
    if (!lu_.toujoursCreer) {
        // Whole days are absent only once: a line was copied twice.
        std::vector<Ligne>& siennes = lues_[lu_.matricule];
        if (isDeJoursEntiers(evenement) && std::ranges::any_of(siennes, [&](const Ligne& lue) {
                return isDeJoursEntiers(lue.evenement) && memesJours(lue.evenement, evenement);
            }))
            return lu_.journal.refuse(EvenementEnregistre);
        siennes.push_back(ligne);
    }
    lignes_.push_back(ligne);
}

bool AbsencesLues::precedeLeFichier(const F_GHRSAL& evenement) const
{
    return !lu_.toujoursCreer && evenement.IdGHrSal <= dernierAvant_ &&
           !redits_.contains(evenement.IdGHrSal);
}

// --- Writing

bool AbsencesLues::write(ContexteEvaluation& contexte, std::vector<F_GHRSAL>& saisis)
{
    std::set<int>& siennes = enAttente_[lu_.matricule];
    return std::ranges::all_of(lignes_, [&](const Ligne& lue) {
        lu_.journal.ligne = lue.ligne;
        if (!finDuFichier_ && attendLaFin(contexte, lue.evenement))
            siennes.insert(lue.ligne);
        const bool isNow = siennes.contains(lue.ligne) == finDuFichier_;
        return !isNow || enter(contexte, lue.evenement, saisis);
    });
}

// Another line may give back the one that it corrects, wherever it stands.
bool AbsencesLues::attendLaFin(ContexteEvaluation& contexte, F_GHRSAL evenement)
{
    const F_GHR* nature = lu_.donnees.nature(evenement.NE_CodeNature);
    const DayNumber fin = evenement.EV_PeriodeFin;
    evenement.SA_No_Salarie = contexte.salarie->SA_No_Salarie;
    return evenement.EV_DateValidite == 0 && validiteDuJour(nature, *contexte.fiche, fin) != fin &&
           estUneAbsence(lu_.donnees, evenement) && valeurEvenement(evenement) >= 0 &&
           corrigeUneAutre(contexte, evenement);
}

QStringList AbsencesLues::matriculesEnAttente() const
{
    QStringList matricules;
    for (const auto& [matricule, lignes] : enAttente_) {
        if (!lignes.empty())
            matricules << matricule;
    }
    return matricules;
}

void AbsencesLues::reprends(const QString& matricule)
{
    finDuFichier_ = true;
    lignes_ = lues_[matricule];
}

bool AbsencesLues::enter(ContexteEvaluation& contexte, F_GHRSAL evenement,
                         std::vector<F_GHRSAL>& saisis)
{
    JournalImportation& journal = lu_.journal;
    evenement.SA_No_Salarie = contexte.salarie->SA_No_Salarie;
    if (lu_.toujoursCreer) {
        evenement.EV_DateCreation = 0; // it gets a stamp of its own
        evenement.EV_HeureCreation = 0;
        evenement.EV_Utilisateur.clear();
    } else if (const auto connu = evenementCree(contexte.donnees->file<F_GHRSAL>(), evenement)) {
        return edit(contexte, *connu, evenement, saisis);
    }
    prendLesHeuresDeSesDates(contexte, evenement);
    const Operand& nombre = evenement.CT_Nombre;
    if (!nombre.isEntered() && !nombre.isCode() && nombre.value() == 0) {
        journal.refuse(SansNombre);
        return true;
    }
    if (evenement.NE_CodeNature == parametresTemps().NatureHTrav)
        return enterHeures(contexte, evenement);
    roundHoraires(contexte, evenement, *lu_.donnees.nature(evenement.NE_CodeNature));
    const std::vector<F_GHRSAL> parties = congeHorsDesArrets(contexte, evenement);
    const std::size_t before = saisis.size();
    corrigee_ = !lu_.toujoursCreer && lu_.avant.estCorrige(faitDe(evenement), joursDits(evenement));
    if (!std::ranges::all_of(parties, [&](const F_GHRSAL& partie) {
            return enterAbsence(contexte, partie, voisinesDe(partie, parties), saisis);
        }))
        return false;
    redits_.merge(reditsParLaLigne_);
    reditsParLaLigne_.clear();
    if (corrigee_)
        lu_.avant.laisse(faitDe(evenement));
    else
        dites_.emplace_back(evenement, saisis.size() != before);
    if (parties.empty() || saisis.size() != before)
        nameJoursEnArret(evenement, parties);
    return true;
}

// Hours worked of several days are shared out among them.
bool AbsencesLues::enterHeures(ContexteEvaluation& contexte, const F_GHRSAL& evenement)
{
    const QString heures = heuresDites(evenement);
    if (!lu_.toujoursCreer && lu_.avant.estCorrige(faitDe(evenement), heures)) {
        lu_.journal.refuse(programText(u"IMDCOS").arg(
            FormateDate(evenement.EV_PeriodeDebut), FormateDate(evenement.EV_PeriodeFin), heures));
        return true;
    }
    travaillees_.push_back(evenement);
    return createEvenementSaisi(contexte, evenement, true);
}

bool AbsencesLues::retiens()
{
    if (!std::ranges::all_of(std::exchange(travaillees_, {}), [this](const F_GHRSAL& e) {
            return lu_.avant.note(faitDe(e), heuresDites(e));
        }))
        return false;
    return std::ranges::all_of(std::exchange(dites_, {}), [this](const auto& dite) {
        const auto& [evenement, change] = dite;
        return lu_.avant.note(faitDe(evenement), joursDits(evenement), change);
    });
}

FaitDit AbsencesLues::faitDe(const F_GHRSAL& evenement) const
{
    const F_GHRSAL& e = evenement;
    const QString dit =
        QString("%1 %2 %3 %4 %5 %6 %7")
            .arg(e.NE_CodeNature.text(), FormateDate(e.EV_PeriodeFin), texteDe(e.CT_Nombre))
            .arg(e.EV_HeureDebut.get())
            .arg(e.EV_HeureFin.get())
            .arg(int(e.EV_ApresMidi))
            .arg(int(e.EV_Matin));
    const bool isWork = e.NE_CodeNature == parametresTemps().NatureHTrav;
    return {.genre = isWork ? FaitDit::Pointage : FaitDit::Absence,
            .salarie = e.SA_No_Salarie,
            .quoi = isWork ? FormateDate(e.EV_PeriodeFin) : dit,
            .dit = dit,
            .jours = {e.EV_PeriodeDebut, e.EV_PeriodeFin}};
}

// Those that are on file of its days.
QString AbsencesLues::heuresDites(const F_GHRSAL& evenement) const
{
    double heures = 0;
    for (const F_GHRSAL& e :
         evenementsDeLaPeriode(lu_.donnees.file<F_GHRSAL>(), evenement.SA_No_Salarie,
                               {evenement.EV_PeriodeDebut, evenement.EV_PeriodeFin})) {
        if (!isCancelled(e) && e.NE_CodeNature == evenement.NE_CodeNature && !estCommePrevu(e))
            heures += valeurEvenement(e);
    }
    return formatAmount(heures);
}

// Of its days, how many are on file under its nature, and how many were given back.
QString AbsencesLues::joursDits(const F_GHRSAL& evenement) const
{
    const Periode siens{evenement.EV_PeriodeDebut, evenement.EV_PeriodeFin};
    std::array<std::set<DayNumber>, 2> jours;
    for (const F_GHRSAL& e :
         evenementsDeLaPeriode(lu_.donnees.file<F_GHRSAL>(), evenement.SA_No_Salarie, siens)) {
        if (isCancelled(e) || e.NE_CodeNature != evenement.NE_CodeNature)
            continue;
        for (const DayNumber jour : joursDe({std::max(siens.debut, e.EV_PeriodeDebut.get()),
                                             std::min(siens.fin, e.EV_PeriodeFin.get())}))
            jours[valeurEvenement(e) < 0].insert(jour);
    }
    return QString("%1 %2").arg(jours[0].size()).arg(jours[1].size());
}

// The days of a leave that these parts leave out.
void AbsencesLues::nameJoursEnArret(const F_GHRSAL& conge, const std::vector<F_GHRSAL>& parties)
{
    const Periode enArret = joursEnArret(conge, parties);
    if (enArret.debut != 0)
        lu_.journal.avertit(
            programText(u"CALCAR").arg(FormateDate(enArret.debut), FormateDate(enArret.fin)));
}

bool AbsencesLues::enterAbsence(ContexteEvaluation& contexte, const F_GHRSAL& evenement,
                                const std::vector<F_GHRSAL>& voisines,
                                std::vector<F_GHRSAL>& saisis)
{
    JournalImportation& journal = lu_.journal;
    const AbsenceDite dite = confronteLAbsence(
        contexte, evenement, [this](const F_GHRSAL& e) { return precedeLeFichier(e); }, voisines);
    if (dite.issue != AbsenceDite::AEntrer) {
        const auto& [premier, dernier] = std::pair(dite.connue.front(), dite.connue.back());
        for (const F_GHRSAL& partie : dite.connue) {
            reditsParLaLigne_.insert(partie.IdGHrSal);
            precedent_.note(partie);
            Instant& sien = connues_[lu_.matricule];
            sien = std::max(sien, instantDe(partie));
        }
        repete_ |= dite.issue != AbsenceDite::Saisie;
        if (dite.issue == AbsenceDite::Saisie)
            journal.refuse(entre(AbsenceSaisie, premier, dernier));
        else if (dite.enTrop.debut != 0)
            journal.avertit(texteErreur(JoursEnTrop)
                                .arg(FormateDate(dite.enTrop.debut), FormateDate(dite.enTrop.fin)));
        else if (estRendueDepuis(contexte, evenement, voisines))
            journal.avertit(programText(u"IMDGAT"));
        else
            journal.connait(dite.issue == AbsenceDite::DejaPayee
                                ? entre(AbsencePayee, premier, dernier)
                                : texteErreur(EvenementEnregistre));
        return true;
    }
    if (corrigee_) {
        journal.refuse(programText(u"IMDCOA"));
        return true;
    }
    corriges_.insert(lu_.matricule);
    nouvelles_.insert(lu_.journal.ligne);
    if (!retireLesRemplacees(contexte, dite))
        return false;
    for (const F_GHRSAL& remplacee : dite.remplacees) {
        journal.avertit(entre(EvenementRemplace, remplacee, remplacee));
        saisis.push_back(remplacee);
    }
    if (dite.enTrop.debut != 0)
        journal.avertit(texteErreur(JoursEnTrop)
                            .arg(FormateDate(dite.enTrop.debut), FormateDate(dite.enTrop.fin)));
    const auto enters = [&](const F_GHRSAL& part) {
        return create(contexte, part, evenement.EV_DateValidite != 0, saisis);
    };
    return std::ranges::all_of(dite.reste, enters) && std::ranges::all_of(dite.rendues, enters);
}

// Its days went back by a negative number, which the file doesn't have: it may be an old one that
// comes again, or he was away after all.
bool AbsencesLues::estRendueDepuis(ContexteEvaluation& contexte, const F_GHRSAL& evenement,
                                   const std::vector<F_GHRSAL>& voisines) const
{
    const auto isNegative = [](const F_GHRSAL& e) { return valeurEvenement(e) < 0; };
    const Periode jours{evenement.EV_PeriodeDebut, evenement.EV_PeriodeFin};
    if (!estUneAbsence(lu_.donnees, evenement) || isNegative(evenement) ||
        std::ranges::any_of(voisines, isNegative))
        return false;
    const std::vector<F_GHRSAL> alors =
        evenementsDeLaPeriode(lu_.donnees.file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie, jours);
    if (std::ranges::none_of(alors, isNegative))
        return false;
    const std::vector<Absence> absences = absencesParmi(contexte, alors);
    return std::ranges::any_of(joursDe(jours), [&](DayNumber jour) {
        return jourRetenu(absences, evenement.NE_CodeNature, jour).estRendu();
    });
}

// The other parts of its line, and the other lines of the file on the same nature.
std::vector<F_GHRSAL> AbsencesLues::voisinesDe(const F_GHRSAL& evenement,
                                               const std::vector<F_GHRSAL>& parties) const
{
    std::vector<F_GHRSAL> voisines;
    std::ranges::copy_if(parties, std::back_inserter(voisines), [&](const F_GHRSAL& partie) {
        return partie.EV_PeriodeDebut != evenement.EV_PeriodeDebut;
    });
    for (const Ligne& lue : lignes_) {
        if (lue.ligne != lu_.journal.ligne &&
            lue.evenement.NE_CodeNature == evenement.NE_CodeNature)
            voisines.push_back(lue.evenement);
    }
    return voisines;
}

bool AbsencesLues::edit(ContexteEvaluation& contexte, const F_GHRSAL& connu, F_GHRSAL evenement,
                        std::vector<F_GHRSAL>& saisis)
{
    if (connu.SA_No_Salarie != evenement.SA_No_Salarie ||
        connu.NE_CodeNature != evenement.NE_CodeNature ||
        isFrozen(connu, lu_.donnees.nature(connu.NE_CodeNature), *contexte.fiche)) {
        lu_.journal.refuse(EvenementDouble);
        return true;
    }
    evenement.NoEnreg = connu.NoEnreg;
    evenement.IdGHrSal = connu.IdGHrSal;
    evenement.EV_FlagsControl = connu.EV_FlagsControl;
    evenement.EV_Valeur = connu.EV_Valeur;
    if (evenement.EV_DateValidite == 0)
        evenement.EV_DateValidite = evenement.EV_PeriodeFin;
    saisis.insert(saisis.end(), {connu, evenement});
    return editEvenementSaisi(contexte, connu, evenement, true);
}

// `isDated`: the file says from when it counts.
bool AbsencesLues::create(ContexteEvaluation& contexte, F_GHRSAL evenement, bool isDated,
                          std::vector<F_GHRSAL>& saisis)
{
    const F_GHR& nature = *lu_.donnees.nature(evenement.NE_CodeNature);
    const bool isLate = !isDated && evenement.EV_DateValidite != evenement.EV_PeriodeFin;
    // What gives days back corrects an absence too, but can only be meant for the open payslip.
    const bool corrects = isLate && estUneAbsence(lu_.donnees, evenement) &&
                          valeurEvenement(evenement) >= 0 && corrigeUneAutre(contexte, evenement);
    if (corrects)
        evenement.EV_DateValidite = evenement.EV_PeriodeFin;
    const bool countsNowhere = isFrozen(evenement, &nature, *contexte.fiche);
    // A departure that is learnt late leaves days to give back that come after it.
    if (estHorsDuContrat(contexte, evenement) && valeurEvenement(evenement) >= 0)
        lu_.journal.avertit(HorsDuContrat);
    else if (countsNowhere && !isDated)
        lu_.journal.avertit(departDejaPaye(*contexte.fiche) ? TropTardPourLui : MoisClos);
    else if (departDejaPaye(*contexte.fiche)) {
        // The doubts about absences name them.
        if (!estUneAbsence(lu_.donnees, evenement))
            lu_.journal.avertit(SansBulletinAVenir);
    } else if (isLate && !precedeLEmbauche(lu_.donnees, *contexte.fiche, evenement))
        lu_.journal.avertit(
            estUneCorrection(evenement) && valeurEvenement(evenement) < 0
                ? programText(u"RAP974").arg(formatAmount(-valeurEvenement(evenement), 2),
                                             FormateDate(evenement.EV_PeriodeDebut),
                                             FormateDate(evenement.EV_PeriodeFin))
                : programText(u"RAP972"));
    evenement.EV_FlagsControl.set(EtatEvenement::Importe);
    if (!createEvenement(contexte, evenement))
        return false;
    saisis.push_back(evenement);
    DonneesDePaie& donnees = *contexte.donnees;
    const auto evaluate = [&](const Operand& o) { return CALCCST_CalculUneConstante(contexte, o); };
    return GHR_CreeEvenementsSuivants(evaluate, donnees.file<F_GHR>(), donnees.file<F_GHRSAL>(),
                                      true, donnees.horodatage);
}

// A corrected file gives another nature to what a closed payslip has counted. One that was given
// back is none, nor is what costs him nothing, as a training.
bool AbsencesLues::corrigeUneAutre(ContexteEvaluation& contexte, const F_GHRSAL& evenement)
{
    const std::vector<F_GHRSAL> autres =
        evenementsDeLaPeriode(lu_.donnees.file<F_GHRSAL>(), evenement.SA_No_Salarie,
                              {evenement.EV_PeriodeDebut, evenement.EV_PeriodeFin});
    const std::vector<Absence> absences = absencesParmi(contexte, autres);
    const auto isKeptBy = [&](const F_GHRSAL& autre) {
        const Periode communs{std::max(autre.EV_PeriodeDebut, evenement.EV_PeriodeDebut),
                              std::min(autre.EV_PeriodeFin, evenement.EV_PeriodeFin)};
        return std::ranges::any_of(joursDe(communs), [&](DayNumber jour) {
            const JourRetenu compte = jourRetenu(absences, autre.NE_CodeNature, jour);
            return compte.retenu > NegligibleAbsence && !compte.estRendu();
        });
    };
    return std::ranges::any_of(autres, [&](const F_GHRSAL& autre) {
        return autre.NE_CodeNature != evenement.NE_CodeNature &&
               estUneAbsence(lu_.donnees, autre) && !isCancelled(autre) &&
               valeurEvenement(autre) >= 0 && precedeLeFichier(autre) &&
               ontDesHeuresCommunes(autre, evenement) && isKeptBy(autre);
    });
}

// --- The end of the file

void AbsencesLues::finish()
{
    remplacee_ = periodeRemplacee();
    for (const auto& [matricule, lues] : lues_) {
        if (!lues.empty())
            nameDisparues(matricule, lues);
    }
    if (repete_)
        nameAbsents();
}

// From the first to the last day of this file, if it says again more of an earlier one than it
// leaves out: then it has all of it, whatever the nature.
Periode AbsencesLues::periodeRemplacee()
{
    Periode jours{DateSansFin, 0};
    for (const auto& [matricule, lues] : lues_) {
        for (const Ligne& lue : lues)
            jours = {std::min(jours.debut, lue.evenement.EV_PeriodeDebut.get()),
                     std::max(jours.fin, lue.evenement.EV_PeriodeFin.get())};
    }
    if (!repete_)
        return {};
    std::size_t laissees = 0;
    for (const F_GHRSAL& e : records(openFile<F_GHRSAL>(), 1))
        laissees += e.EV_FlagsControl.test(EtatEvenement::Importe) && !isGenerated(e) &&
                    !isCancelled(e) && precedeLeFichier(e) && precedent_.avaitDonne(e) &&
                    contient(jours, e.EV_PeriodeDebut);
    return laissees <= redits_.size() ? jours : Periode();
}

// Whoever was taken out of a corrected file keeps what its former version gave him.
void AbsencesLues::nameAbsents()
{
    std::vector<Ligne> toutes;
    for (const auto& [matricule, lues] : lues_)
        toutes.insert(toutes.end(), lues.begin(), lues.end());
    QStringList absents;
    Instant derniere;
    for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
        if (!hasOpenBulletin(salarie) ||
            !UFILED_FonctionAutorisee(importerSalarie, salarie.SA_Confidentialite) ||
            lues_.contains(salarie.SA_Matricule))
            continue;
        std::vector<F_GHRSAL> gardees = deFichiersPrecedents(salarie.SA_No_Salarie, toutes);
        std::erase_if(gardees, [this](const F_GHRSAL& e) { return !precedent_.avaitDonne(e); });
        for (const F_GHRSAL& gardee : gardees)
            derniere = std::max(derniere, instantDe(gardee));
        if (!gardees.empty())
            absents << salarie.SA_Matricule.text().trimmed();
    }
    // A line or two that come again correct a few people, and take nobody out.
    if (!absents.isEmpty() && std::size_t(absents.size()) <= lues_.size() &&
        aQuelquUnDInchange(derniere))
        lu_.journal.noteEnsemble(programText(u"IMDGAB"), toutes.back().ligne, absents,
                                 LigneImportation::Autres);
}

// A file of corrections only has people whom it corrects, or whom it corrected when it first came.
bool AbsencesLues::aQuelquUnDInchange(const Instant& derniere) const
{
    constexpr int oneMinute = 60 * 100;
    return std::ranges::any_of(connues_, [&](const auto& connue) {
        const auto& [matricule, sienne] = connue;
        const bool isLater =
            sienne.first > derniere.first ||
            (sienne.first == derniere.first && sienne.second > derniere.second + oneMinute);
        return !isLater && !corriges_.contains(matricule);
    });
}

// That were there before this import, of the natures and in the months that the lines speak of.
std::vector<F_GHRSAL> AbsencesLues::deFichiersPrecedents(int salarie,
                                                         const std::vector<Ligne>& lues)
{
    std::map<std::pair<QString, bool>, std::vector<Periode>> mois;
    const auto genre = [this](const F_GHRSAL& e) {
        return std::pair(e.NE_CodeNature.text(), estChomee(lu_.donnees, e));
    };
    Periode jours{DateSansFin, 0};
    for (const Ligne& lue : lues) {
        if (valeurEvenement(lue.evenement) < 0) // it corrects one, and leaves the others
            continue;
        const Periode siens{DonneDebutDeMois(lue.evenement.EV_PeriodeDebut),
                            DonneFinDeMois(lue.evenement.EV_PeriodeFin)};
        mois[genre(lue.evenement)].push_back(siens);
        jours = Periode{std::min(jours.debut, siens.debut), std::max(jours.fin, siens.fin)};
    }
    if (mois.empty())
        return {};
    if (remplacee_.debut != 0)
        jours = {std::min(jours.debut, remplacee_.debut), std::max(jours.fin, remplacee_.fin)};
    const DayNumber ouvert = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    std::vector<F_GHRSAL> stored = evenementsDeLaPeriode(openFile<F_GHRSAL>(), salarie, jours);
    // Once its month is paid, only a file that repeats the one that had it lacks it: others bring
    // what was forgotten.
    std::erase_if(stored, [&](const F_GHRSAL& e) {
        const bool isRest = e.EV_FlagsControl.test(EtatEvenement::Suite);
        const bool began = e.EV_DateValidite < ouvert || (isRest && e.EV_PeriodeDebut <= ouvert);
        return !e.EV_FlagsControl.test(EtatEvenement::Importe) || isGenerated(e) ||
               e.IdGHrSal > dernierAvant_ || valeurEvenement(e) < 0 ||
               (began && !precedent_.avaitDonne(e) && !estSansDouteDeplacee(e, lues));
    });
    std::vector<F_GHRSAL> absences;
    for (const PartiesDAbsence& parties : rassembleLesParties(stored)) {
        const F_GHRSAL absence = absenceEntiere(lu_.donnees, parties);
        // What began in a month that is closed was in the file of that one.
        const bool isRest = absence.EV_FlagsControl.test(EtatEvenement::Suite);
        const DayNumber began = addDays(absence.EV_PeriodeDebut, isRest ? -1 : 0);
        const DayNumber depuis = std::min(began, debutAvantLArret(lu_.donnees, absence));
        if ((contient(remplacee_, began) && precedent_.avaitDonne(absence)) ||
            std::ranges::any_of(mois[genre(absence)], [&](Periode siens) {
                return contient(siens, depuis) || (depuis >= ouvert && depuis < siens.debut &&
                                                   absence.EV_PeriodeFin >= siens.debut);
            }))
            absences.push_back(absence);
    }
    return absences;
}

// It was noted on a wrong day, and closed payslips have counted it: a line of corrections alone has
// the right one, which is as long and not far. A week later it may be another one.
bool AbsencesLues::estSansDouteDeplacee(const F_GHRSAL& absence,
                                        const std::vector<Ligne>& lues) const
{
    constexpr int aWeek = 7;
    const DayNumber ouvert = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    return std::ranges::any_of(lues, [&](const Ligne& lue) {
        const F_GHRSAL& dite = lue.evenement;
        return nouvelles_.contains(lue.ligne) && dite.NE_CodeNature == absence.NE_CodeNature &&
               dite.EV_PeriodeFin < ouvert && daysOf(dite) == daysOf(absence) &&
               std::abs(dite.EV_PeriodeDebut - absence.EV_PeriodeDebut) < aWeek;
    });
}

// Another file may have given it, for other days of the same month: so it is named, and stays.
void AbsencesLues::nameDisparues(const QString& matricule, const std::vector<Ligne>& lues)
{
    if (!found(ChercheSalarie(lu_.salarie, matricule)) ||
        !LIRE_SAL(lu_.owner.files(), lu_.salarie->SA_No_Salarie, LireSal::Tout))
        return;
    ContexteEvaluation contexte(lu_.owner);
    const DayNumber ouvert = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    const QScopedValueRollback line(lu_.journal.ligne, lues.back().ligne);
    const QScopedValueRollback key(lu_.journal.cle, CleDeLigne{matricule.trimmed(), true});
    for (const F_GHRSAL& absence : deFichiersPrecedents(lu_.salarie->SA_No_Salarie, lues)) {
        const Periode jours{absence.EV_PeriodeDebut, absence.EV_PeriodeFin};
        const bool isThere = std::ranges::any_of(lues, [&](const Ligne& lue) {
            return lue.evenement.NE_CodeNature == absence.NE_CodeNature &&
                   ontDesHeuresCommunes(lue.evenement, absence);
        });
        const bool isPaid = jours.fin < ouvert && absence.EV_DateValidite < ouvert;
        if (isThere || (isPaid && estRendu(contexte,
                                           evenementsDeLaPeriode(lu_.donnees.file<F_GHRSAL>(),
                                                                 absence.SA_No_Salarie, jours),
                                           absence.NE_CodeNature, jours.debut)))
            continue;
        // A paid one can't be deleted.
        lu_.journal.avertit(
            isPaid ? programText(u"IMDGAQ").arg(FormateDate(jours.debut), FormateDate(jours.fin),
                                                formatAmount(-valeurEvenement(absence), 2))
                   : entre(EvenementDisparu, absence, absence));
    }
}

} // namespace ravo

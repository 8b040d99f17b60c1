#include "core/payroll/entry/absence_table.h"

#include "core/database/record_edit.h"
#include "core/datamodel/events/event_creation.h"
#include "core/datamodel/events/open_days.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/tables/given_value.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/owner_files.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/events/absence_checks.h"
#include "core/payroll/events/event_entry.h"
#include "core/payroll/events/event_split.h"
#include "core/payroll/events/events_taken.h"
#include "core/payroll/events/payslip_events.h"
#include "core/payroll/events/told_absence.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"

#include <algorithm>

namespace ravo {

namespace {

constexpr int IndexIdentifiant = 5;
constexpr int SemainesDeSuite = 3;
constexpr int LongueurCommentaire = 30;

bool isFree(const F_GHRSAL& ligne)
{
    return ligne.NE_CodeNature.isBlank();
}

bool isStored(const F_GHRSAL& ligne)
{
    return ligne.IdGHrSal != 0;
}

bool isComplete(const F_GHRSAL& ligne)
{
    const bool hasNumber = ligne.CT_Nombre.isCode() || ligne.CT_Nombre.value() != 0;
    return !isFree(ligne) && ligne.EV_PeriodeDebut != 0 && ligne.EV_PeriodeFin != 0 && hasNumber;
}

bool isImposed(const F_GHRSAL& ligne)
{
    return ligne.EV_FlagsControl.test(EtatEvenement::Impose);
}

Operand entered(Operand operand)
{
    operand.flags |= Operand::Entered;
    return operand;
}

// What the user types of an absence, and what follows from it.
void copyEditedFields(F_GHRSAL& evenement, const F_GHRSAL& ligne)
{
    evenement.NE_CodeNature = ligne.NE_CodeNature;
    evenement.EV_UniteCaisseCP = ligne.EV_UniteCaisseCP;
    evenement.EV_Commentaire = ligne.EV_Commentaire;
    evenement.EV_PeriodeDebut = ligne.EV_PeriodeDebut;
    evenement.EV_PeriodeFin = ligne.EV_PeriodeFin;
    evenement.EV_ApresMidi = ligne.EV_ApresMidi;
    evenement.EV_Matin = ligne.EV_Matin;
    evenement.CT_Nombre = ligne.CT_Nombre;
    evenement.EV_Valeur = ligne.EV_Valeur;
    evenement.EV_DateValidite = ligne.EV_DateValidite;
    evenement.TA_Motif = ligne.TA_Motif;
    evenement.EV_FlagsControl = ligne.EV_FlagsControl;
}

} // namespace

TTabABS::TTabABS(FileOwner& fichiers, int option) : fichiers_(fichiers), option_(option) {}

const F_RENSSAL& TTabABS::fiche() const
{
    return *ownerFile<F_RENSSAL>(fichiers_);
}

void TTabABS::TABABS_ChargeAbsences()
{
    const DayNumber debut = std::min<DayNumber>(addDays(fiche().FP_GHR_DateDerEnreg, 1),
                                                fiche().FP_Salaire_.DebutPeriodePaie);
    // Events that act directly are never recorded: those of closed payslips are history.
    const DayNumber ouverture = premierJourAPayer(fiche());
    std::vector<F_GHRSAL> evenements = evenementsValides(evenements_, fiche().SA_No_Salarie, debut);
    std::erase_if(evenements, [&](const F_GHRSAL& evenement) {
        const std::optional<F_GHR> own = nature(evenement.NE_CodeNature);
        return !own || isCancelled(evenement) ||
               (agitSurLeBulletin(&*own) && evenement.EV_DateValidite < ouverture);
    });
    // A row is a whole absence, however many payslips it goes on over.
    DonneesDePaie donnees;
    rows_.clear();
    for (const PartiesDAbsence& parties : rassembleLesParties(evenements)) {
        if (count() < capacity)
            rows_.push_back(absenceEntiere(donnees, parties));
    }
    std::ranges::stable_sort(rows_, {}, [](const F_GHRSAL& ligne) {
        return std::pair(ligne.EV_DateValidite.get(), ligne.EV_PeriodeDebut.get());
    });
    loaded_ = rows_;
    deleted_.clear();
    changes_ = 0;
    keepFreeRow();
}

void TTabABS::keepFreeRow()
{
    if (count() < capacity && (rows_.empty() || !isFree(rows_.back())))
        rows_.emplace_back();
}

bool TTabABS::hasIncompleteLine() const
{
    return std::ranges::any_of(rows_, [this](const F_GHRSAL& ligne) {
        return !isFree(ligne) && !isComplete(ligne) && std::ranges::count(loaded_, ligne) == 0;
    });
}

std::optional<F_GHR> TTabABS::nature(const ShortString<4>& code) const
{
    if (code.isBlank() || !readNature(natures_, code) || !accepte(*natures_))
        return std::nullopt;
    return *natures_;
}

bool TTabABS::hasNatures() const
{
    for (const F_GHR& candidate : records(natures_, 1)) {
        if (accepte(candidate))
            return true;
    }
    return false;
}

// --- Editing

DayNumber TTabABS::TABABS_LimiteDates(const F_GHRSAL& ligne) const
{
    const DayNumber debutPaie = fiche().FP_Salaire_.DebutPeriodePaie;
    if (isFree(ligne))
        return debutPaie;
    const std::optional<F_GHR> own = nature(ligne.NE_CodeNature);
    return agitSurLeBulletin(own ? &*own : nullptr) ? addDays(debutPaie, -1)
                                                    : fiche().FP_GHR_DateDerEnreg.get();
}

DayNumber TTabABS::validiteDe(const F_GHRSAL& ligne, DayNumber jour) const
{
    const std::optional<F_GHR> own = nature(ligne.NE_CodeNature);
    return validiteDuJour(own ? &*own : nullptr, fiche(), jour);
}

bool TTabABS::estFigee(int row) const
{
    const F_GHRSAL& ligne = rows_[row];
    const std::optional<F_GHR> own = nature(ligne.NE_CodeNature);
    return isStored(ligne) && isFrozen(ligne, own ? &*own : nullptr, fiche());
}

bool TTabABS::datesModifiables(int row) const
{
    return validiteModifiable(row) && !isImposed(rows_[row]);
}

bool TTabABS::validiteModifiable(int row) const
{
    return !isFree(rows_[row]) && !estFigee(row);
}

Operand TTabABS::nombreAffiche(int row) const
{
    const F_GHRSAL& ligne = rows_[row];
    const std::optional<F_GHR> own = nature(ligne.NE_CodeNature);
    const bool fromDates = own && ligne.CT_Nombre.isCode() &&
                           (ligne.CT_Nombre.code() == own->NE_NombreDefaut.code() ||
                            ligne.CT_Nombre.code() == HeuresDesDates);
    if (!fromDates)
        return ligne.CT_Nombre;
    ContexteEvaluation contexte(fichiers_);
    contexte.evenements.evenement = &ligne;
    const bool dated = ligne.EV_PeriodeDebut != 0 && ligne.EV_PeriodeFin != 0;
    return Operand::ofValue(
        dated ? ArrondiDecimales(2, CALCCST_CalculUneConstante(contexte, ligne.CT_Nombre)) : 0,
        ligne.CT_Nombre.flags);
}

bool TTabABS::nombreModifiable(int row) const
{
    const F_GHRSAL& ligne = rows_[row];
    const std::optional<F_GHR> own = nature(ligne.NE_CodeNature);
    return own && !(own->NE_NombreDefaut.flags & IndicateurElement::Inutilise) &&
           !isImposed(ligne) && !estFigee(row);
}

bool TTabABS::motifModifiable(int row) const
{
    const std::optional<F_GHR> own = nature(rows_[row].NE_CodeNature);
    return own && own->NE_SaisieMotifArret >= MotifSaisi && !estFigee(row);
}

bool TTabABS::vientDUnArret(int row) const
{
    DonneesDePaie donnees;
    return ravo::vientDUnArret(donnees, rows_[row]);
}

Periode TTabABS::joursPayes(int row)
{
    if (!rows_[row].EV_FlagsControl.test(EtatEvenement::Suite))
        return {};
    ContexteEvaluation contexte(fichiers_);
    return joursDejaPayes(contexte, rows_[row]);
}

F_GHRSAL& TTabABS::toRevalue(int row)
{
    ++changes_;
    rows_[row].EV_FlagsControl.set(EtatEvenement::Valorise, false);
    rows_[row].EV_Valeur = 0;
    return rows_[row];
}

void TTabABS::setNature(int row, const F_GHR& nature)
{
    if (rows_[row].NE_CodeNature == nature.NE_Code)
        return;
    F_GHRSAL& ligne = toRevalue(row);
    const F_GHR ancienne = this->nature(ligne.NE_CodeNature).value_or(F_GHR());
    followCode(ligne.TA_Motif, ancienne.TA_MotifArret, nature.TA_MotifArret);
    if (!nature.NE_SaisieMotifArret)
        ligne.TA_Motif = nature.TA_MotifArret;
    ligne.NE_CodeNature = nature.NE_Code;
    ligne.CT_Nombre = entered(nature.NE_NombreDefaut);
    ligne.EV_Commentaire = nature.NE_CommentaireParDefaut.isBlank()
                               ? nature.NE_Intitule.text().left(LongueurCommentaire)
                               : nature.NE_CommentaireParDefaut.text();
    ligne.EV_UniteCaisseCP = nature.NE_UniteCaisseCP;
    ligne.EV_FlagsControl.set(EtatEvenement::Annule, false);
    ligne.EV_FlagsControl.set(EtatEvenement::Impose, false);
    ContexteEvaluation contexte(fichiers_);
    prendLesHeuresDeSesDates(contexte, ligne);
    keepFreeRow();
}

void TTabABS::setDebut(int row, DayNumber debut)
{
    F_GHRSAL& ligne = toRevalue(row);
    ligne.EV_PeriodeDebut = debut;
    if (!isStored(ligne))
        ligne.EV_FlagsControl.set(EtatEvenement::Suite, false);
    if (ligne.EV_PeriodeFin >= debut) {
        partageLeNombre(ligne);
        return;
    }
    const bool planned = option_ == OptionNature::AbsencePrevue;
    ligne.EV_PeriodeFin = planned ? DonneDimancheDeLaSemaine(debut)
                                  : std::max(debut, addDays(TABABS_LimiteDates(ligne), 1));
    ligne.EV_DateValidite = validiteDe(ligne, planned ? ligne.EV_PeriodeFin.get() : debut);
    partageLeNombre(ligne);
}

// What the program had given these days follows them.
void TTabABS::partageLeNombre(F_GHRSAL& ligne)
{
    if (!isStored(ligne)) {
        ContexteEvaluation contexte(fichiers_);
        return prendLesHeuresDeSesDates(contexte, ligne);
    }
    const auto read = std::ranges::find(loaded_, ligne.IdGHrSal, &F_GHRSAL::IdGHrSal);
    if (read == loaded_.end() || !(ligne.CT_Nombre.flags & NombrePartage))
        return;
    ContexteEvaluation contexte(fichiers_);
    ligne.CT_Nombre = read->CT_Nombre;
    partageSelonLesDates(contexte, *read, ligne);
}

bool TTabABS::setFin(int row, DayNumber fin)
{
    if (fin < rows_[row].EV_PeriodeDebut)
        return false;
    F_GHRSAL& ligne = toRevalue(row);
    ligne.EV_PeriodeFin = fin;
    ligne.EV_DateValidite = validiteDe(ligne, fin);
    if (!isStored(ligne) && option_ == OptionNature::AbsenceReelle && !isFree(ligne)) {
        ContexteEvaluation contexte(fichiers_);
        commenceApresLesJoursPris(contexte, ligne);
    }
    partageLeNombre(ligne);
    return true;
}

void TTabABS::setDemiJournees(int row, bool apresMidi, bool matin)
{
    F_GHRSAL& ligne = toRevalue(row);
    ligne.EV_ApresMidi = apresMidi;
    ligne.EV_Matin = matin;
}

void TTabABS::setNombre(int row, const Operand& nombre)
{
    F_GHRSAL& ligne = toRevalue(row);
    ligne.CT_Nombre = entered(nombre);
    ligne.CT_Nombre.flags &= Byte(~NombrePartage);
}

void TTabABS::setMotif(int row, const QString& motif)
{
    rows_[row].TA_Motif = motif;
    ++changes_;
}

void TTabABS::setValidite(int row, DayNumber validite)
{
    // Its valuation lines carry the date too; those of an imposed value are moved when saving.
    F_GHRSAL& ligne = isImposed(rows_[row]) ? rows_[row] : toRevalue(row);
    const DayNumber enregistre = fiche().FP_GHR_DateDerEnreg;
    if ((validite != 0 || ligne.EV_PeriodeFin != 0) && validite <= enregistre)
        validite =
            enregistre != 0 ? addDays(enregistre, 1) : validiteDe(ligne, ligne.EV_PeriodeFin);
    ligne.EV_DateValidite = validite;
    ++changes_;
}

void TTabABS::TABABS_SupprimeLigne(int row)
{
    if (isFree(rows_[row]))
        return;
    const std::optional<F_GHR> own = nature(rows_[row].NE_CodeNature);
    if (isStored(rows_[row]) && refuseAnnulation(rows_[row], own ? &*own : nullptr, fiche())) {
        MAIN_AfficheBoite(Boite::Information, programText(u"TPSFIG"));
        return;
    }
    if (isStored(rows_[row]))
        deleted_.push_back(rows_[row]);
    rows_.erase(rows_.begin() + row);
    ++changes_;
    keepFreeRow();
}

bool TTabABS::TABABS_GenereSuites(int row)
{
    F_GHRSAL previous = rows_[row];
    const std::optional<F_GHR> own = nature(previous.NE_CodeNature);
    const auto sameNature = [&](const F_GHRSAL& l) { return l.NE_CodeNature == own->NE_Code; };
    if (option_ != OptionNature::AbsencePrevue || !own || previous.EV_PeriodeDebut == 0 ||
        previous.EV_PeriodeFin == 0 || std::ranges::count_if(rows_, sameNature) > 1 ||
        !isFree(rows_.back()))
        return false;

    for (int week = 0; week < SemainesDeSuite && isFree(rows_.back()); ++week) {
        F_GHRSAL& next = toRevalue(count() - 1);
        const DayNumber debut = addDays(previous.EV_PeriodeFin, 1);
        copyEditedFields(next, previous);
        next.EV_PeriodeDebut = debut;
        next.EV_PeriodeFin = DonneDimancheDeLaSemaine(debut);
        next.EV_DateValidite = validiteDe(next, next.EV_PeriodeFin);
        next.CT_Nombre = entered(own->NE_NombreDefaut);
        next.EV_FlagsControl.set(EtatEvenement::Impose, false);
        previous = toRevalue(count() - 1);
        keepFreeRow();
    }
    return true;
}

// --- Writing

// The absence as it is stored now; nothing when it is gone.
std::optional<F_GHRSAL> TTabABS::readAbsence(ContexteEvaluation& contexte, const F_GHRSAL& ligne)
{
    PrepareCleIdEvenementSalarie(*evenements_, ligne.IdGHrSal);
    if (!found(SCHERCHER(evenements_, IndexIdentifiant)) || isCancelled(*evenements_))
        return std::nullopt;
    return evenementAMontrer(contexte, *evenements_);
}

bool TTabABS::cancelAbsence(ContexteEvaluation& contexte, const F_GHRSAL& ligne)
{
    const std::optional<F_GHRSAL> stockee = readAbsence(contexte, ligne);
    return !stockee || cancelEvenement(contexte, *stockee);
}

bool TTabABS::writeRow(ContexteEvaluation& contexte, F_GHRSAL ligne)
{
    if (!isComplete(ligne))
        return !isStored(ligne) || cancelAbsence(contexte, ligne);
    ligne.EV_FlagsControl.set(option_);
    if (!isStored(ligne)) {
        F_GHRSAL nouvelle;
        copyEditedFields(nouvelle, ligne);
        return createEvenementSaisi(contexte, nouvelle, false);
    }
    const std::optional<F_GHRSAL> stockee = readAbsence(contexte, ligne);
    if (!stockee) {
        ++vanished_;
        return true;
    }
    // It may have changed in other ways since.
    const auto read = std::ranges::find(loaded_, ligne.IdGHrSal, &F_GHRSAL::IdGHrSal);
    return editEvenementSaisi(contexte, *stockee, withChanges<F_GHRSAL>(*stockee, *read, ligne));
}

bool TTabABS::confirme()
{
    ContexteEvaluation contexte(fichiers_);
    std::vector<F_GHRSAL> changed;
    for (F_GHRSAL ligne : rows_) {
        if (!isComplete(ligne) || std::ranges::count(loaded_, ligne) > 0)
            continue;
        const auto read = std::ranges::find(loaded_, ligne.IdGHrSal, &F_GHRSAL::IdGHrSal);
        if (isStored(ligne) && read != loaded_.end())
            prepareSaisie(contexte, *read, ligne);
        changed.push_back(ligne);
    }
    return changed.empty() || confirmeLesAbsences(contexte, changed, deleted_);
}

bool TTabABS::TABABS_EnregistreAbsences()
{
    vanished_ = 0;
    ContexteEvaluation contexte(fichiers_);
    const auto cancel = [&](const F_GHRSAL& ligne) { return cancelAbsence(contexte, ligne); };
    const auto write = [&](const F_GHRSAL& ligne) {
        return std::ranges::count(loaded_, ligne) > 0 || writeRow(contexte, ligne);
    };
    const bool done = std::ranges::all_of(deleted_, cancel) && std::ranges::all_of(rows_, write) &&
                      !contexte.ecritureRefusee;
    refus_ = done ? QStringList() : contexte.anomalies;
    return done;
}

bool TTabABS::valorise(FileOwner& salarie)
{
    if (!modifiee())
        return true;
    Periode periode{fiche().FP_Salaire_.DebutPeriodePaie, fiche().FP_Salaire_.FinPeriodePaie};
    for (const F_GHRSAL& ligne : rows_)
        periode.fin = std::max<DayNumber>(periode.fin, ligne.EV_DateValidite);
    const auto selection = option_ == OptionNature::AbsencePrevue ? SelectionEvenements::Marque252
                                                                  : SelectionEvenements::Marque255;
    return CALCUL_LotGHRSalarie(salarie,
                                {.periode = periode, .generation = true, .selection = selection});
}

} // namespace ravo

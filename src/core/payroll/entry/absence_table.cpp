#include "core/payroll/entry/absence_table.h"

#include "core/database/record_edit.h"
#include "core/datamodel/events/event_values.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/payroll/calculation/payslip_line.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/events/payslip_events.h"
#include "core/payroll/owner_files.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"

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
    rows_.clear();
    for (const F_GHRSAL& evenement : evenementsValides(evenements_, fiche().SA_No_Salarie, debut)) {
        const std::optional<F_GHR> own = nature(evenement.NE_CodeNature);
        if (!own || isCancelled(evenement) || count() == capacity)
            continue;
        if (!agitSurLeBulletin(&*own) || evenement.EV_DateValidite >= ouverture)
            rows_.push_back(evenement);
    }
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
    return GHR_DonneDateDebutValorisation(nullptr, agitSurLeBulletin(own ? &*own : nullptr), jour,
                                          fiche());
}

bool TTabABS::datesModifiables(int row) const
{
    const F_GHRSAL& ligne = rows_[row];
    const bool past = isStored(ligne) && ligne.EV_DateValidite != 0 &&
                      ligne.EV_DateValidite <= TABABS_LimiteDates(ligne);
    return !isFree(ligne) && !past && !isImposed(ligne);
}

Operand TTabABS::nombreAffiche(int row) const
{
    const F_GHRSAL& ligne = rows_[row];
    const std::optional<F_GHR> own = nature(ligne.NE_CodeNature);
    if (!own || !ligne.CT_Nombre.isCode() || ligne.CT_Nombre.code() != own->NE_NombreDefaut.code())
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
    const std::optional<F_GHR> own = nature(rows_[row].NE_CodeNature);
    return own && !(own->NE_NombreDefaut.flags & IndicateurElement::Inutilise) &&
           !isImposed(rows_[row]);
}

bool TTabABS::motifModifiable(int row) const
{
    const std::optional<F_GHR> own = nature(rows_[row].NE_CodeNature);
    return own && own->NE_SaisieMotifArret >= MotifSaisi;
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
    ligne.NE_CodeNature = nature.NE_Code;
    if (!nature.NE_SaisieMotifArret)
        ligne.TA_Motif.clear();
    if (!nature.TA_MotifArret.isBlank())
        ligne.TA_Motif = nature.TA_MotifArret;
    ligne.CT_Nombre = entered(nature.NE_NombreDefaut);
    ligne.EV_Commentaire = nature.NE_CommentaireParDefaut.isBlank()
                               ? nature.NE_Intitule.text().left(LongueurCommentaire)
                               : nature.NE_CommentaireParDefaut.text();
    ligne.EV_UniteCaisseCP = nature.NE_UniteCaisseCP;
    ligne.EV_FlagsControl.set(EtatEvenement::Annule, false);
    ligne.EV_FlagsControl.set(EtatEvenement::Impose, false);
    keepFreeRow();
}

void TTabABS::setDebut(int row, DayNumber debut)
{
    F_GHRSAL& ligne = toRevalue(row);
    ligne.EV_PeriodeDebut = debut;
    if (ligne.EV_PeriodeFin >= debut)
        return;
    const bool planned = option_ == OptionNature::AbsencePrevue;
    ligne.EV_PeriodeFin = planned ? DonneDimancheDeLaSemaine(debut)
                                  : std::max(debut, addDays(TABABS_LimiteDates(ligne), 1));
    ligne.EV_DateValidite = validiteDe(ligne, planned ? ligne.EV_PeriodeFin.get() : debut);
}

bool TTabABS::setFin(int row, DayNumber fin)
{
    if (fin < rows_[row].EV_PeriodeDebut)
        return false;
    F_GHRSAL& ligne = toRevalue(row);
    ligne.EV_PeriodeFin = fin;
    ligne.EV_DateValidite = validiteDe(ligne, fin);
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
    toRevalue(row).CT_Nombre = entered(nombre);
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

bool TTabABS::readEvent(const F_GHRSAL& ligne)
{
    PrepareCleIdEvenementSalarie(*evenements_, ligne.IdGHrSal);
    return found(SCHERCHER(evenements_, IndexIdentifiant)) && !isCancelled(*evenements_);
}

// With the stored event in the buffer. If it is still a leave, the next calculation notes it again.
void TTabABS::forgetLeaveDates()
{
    const std::optional<F_GHR> own = nature(evenements_->NE_CodeNature);
    if (own && own->NE_ImprimableBulletin)
        oublieDatesDuConge(*ownerFile<F_RENSSAL>(fichiers_), *evenements_);
}

bool TTabABS::cancelEvent(const F_GHRSAL& ligne)
{
    if (!readEvent(ligne))
        return true;
    forgetLeaveDates();
    evenements_->EV_FlagsControl.set(EtatEvenement::Annule);
    return written(SMODIFIER(evenements_));
}

// With the stored event in the buffer: its lines go when the row is to be valued again.
bool TTabABS::updateValuations(const F_GHRSAL& ligne)
{
    const bool obsolete = ligne.EV_Valeur == 0;
    if (!obsolete && !isImposed(ligne))
        return true;
    DonneesDePaie donnees;
    const auto valeurs = donnees.file<F_VALEURSGHRSAL>();
    for (const F_VALEURSGHRSAL& valeur : valorisationsDe(donnees, *evenements_)) {
        if (!found(readRecord(valeurs, valeur.NoEnreg)))
            return false;
        valeurs->VG_DateValidite = ligne.EV_DateValidite;
        if (!written(obsolete ? SDETRUIRE(valeurs) : SMODIFIER(valeurs)))
            return false;
    }
    return true;
}

bool TTabABS::writeRow(F_GHRSAL ligne, Horodatage& stamp)
{
    if (!isComplete(ligne))
        return !isStored(ligne) || cancelEvent(ligne);

    if (!isStored(ligne)) {
        *evenements_ = {};
        evenements_->SA_No_Salarie = fiche().SA_No_Salarie;
    } else if (!readEvent(ligne)) {
        ++vanished_;
        return true;
    } else {
        forgetLeaveDates();
        if (!updateValuations(ligne))
            return false;
    }

    ligne.EV_FlagsControl.set(option_);
    const auto read = std::ranges::find(loaded_, ligne.IdGHrSal, &F_GHRSAL::IdGHrSal);
    if (isStored(ligne) && read != loaded_.end()) {
        // The event may have changed in other ways since, but it is to be valued as this row says.
        *evenements_ = withChanges<F_GHRSAL>(*evenements_, *read, ligne);
        evenements_->EV_Valeur = ligne.EV_Valeur;
        evenements_->EV_FlagsControl = ligne.EV_FlagsControl;
    } else {
        copyEditedFields(*evenements_, ligne);
    }
    if (const std::optional<F_GHR> own = nature(ligne.NE_CodeNature)) {
        ContexteEvaluation contexte(fichiers_);
        const auto evaluate = [&](const Operand& o) {
            return CALCCST_CalculUneConstante(contexte, o);
        };
        GHR_ArrondiHorairesEvenement(evaluate, *evenements_, *own);
    }
    return isStored(ligne) ? written(SMODIFIER(evenements_))
                           : GHR_CreeEvenement(evenements_, stamp);
}

bool TTabABS::TABABS_EnregistreAbsences()
{
    vanished_ = 0;
    Horodatage stamp;
    const auto cancel = [this](const F_GHRSAL& ligne) { return cancelEvent(ligne); };
    const auto write = [&](const F_GHRSAL& ligne) {
        return std::ranges::count(loaded_, ligne) > 0 || writeRow(ligne, stamp);
    };
    return std::ranges::all_of(deleted_, cancel) && std::ranges::all_of(rows_, write);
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

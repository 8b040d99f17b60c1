#include "features/import/rules/kinds/pay/past_stoppages.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/links/stoppages.h"
#include "core/payroll/calculation/salary_kept_before.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/events/known_stoppages.h"
#include "core/payroll/events/remaining_absence.h"
#include "core/payroll/events/stoppage_entry.h"
#include "core/payroll/events/told_absence.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"
#include "core/session/rights.h"
#include "features/import/rules/kinds/pay/past_values.h"
#include "features/import/rules/kinds/records/record_kinds.h"
#include "features/import/rules/report.h"

#include <QScopedValueRollback>

namespace ravo {
namespace {

using namespace ErreurImportation;

F_GHRSAL absenceDe(ContexteEvaluation& contexte, const F_ArretDeTravail& arret)
{
    F_GHRSAL absence;
    giveNatureTo(absence, *contexte.donnees->nature(arret.NE_CodeNature));
    absence.SA_No_Salarie = arret.SA_NumeroSal;
    absence.EV_PeriodeDebut = arret.ARR_DateDeDebut;
    absence.EV_PeriodeFin = arret.ARR_DateDeFin;
    return absence;
}

// Those of the employee that nobody cancelled.
std::vector<F_ArretDeTravail> sesArrets(ContexteEvaluation& contexte, int salarie)
{
    const auto arrets = contexte.donnees->file<F_ArretDeTravail>();
    SVIDER(arrets);
    arrets->SA_NumeroSal = salarie;
    std::vector<F_ArretDeTravail> siens;
    for (const F_ArretDeTravail& arret : recordsOf(arrets, 1, &F_ArretDeTravail::SA_NumeroSal)) {
        if (!(arret.ARR_Statut & StatutArret::Annule))
            siens.push_back(arret);
    }
    return siens;
}

bool hasArret(ContexteEvaluation& contexte, int salarie,
              const std::function<bool(const Periode&)>& isWanted)
{
    return std::ranges::any_of(sesArrets(contexte, salarie), [&](const F_ArretDeTravail& arret) {
        return isWanted({arret.ARR_DateDeDebut, arret.ARR_DateDeFin});
    });
}

// Closed payslips may have counted days of rest alone, which took no hours: they are paid like any.
DayNumber debutApresLesReposPayes(ContexteEvaluation& contexte, const F_ArretDeTravail& arret,
                                  const Periode& jours)
{
    for (const F_ArretDeTravail& autre : sesArrets(contexte, arret.SA_NumeroSal)) {
        if (autre.NE_CodeNature == arret.NE_CodeNature && autre.ARR_DateDeDebut == jours.debut &&
            autre.ARR_DateDeFin < jours.fin &&
            dernierJourPayeDeLArret(autre, contexte.donnees->nature(autre.NE_CodeNature),
                                    *contexte.fiche,
                                    contexte.donnees->file<F_GHRSAL>()) == autre.ARR_DateDeFin)
            return addDays(autre.ARR_DateDeFin, 1);
    }
    return jours.debut;
}

// The line may tell the whole of an illness of which closed payslips have counted a part: what
// follows it is a prolongation, and what precedes it a first certificate. Answers an error when
// nothing is left.
int gardeLesJoursPayes(ContexteEvaluation& contexte, F_ArretDeTravail& arret)
{
    const AbsenceDite dite = confronteLAbsence(contexte, absenceDe(contexte, arret),
                                               [](const F_GHRSAL&) { return true; });
    // With another end, it corrects them: allowances are due for days of rest too.
    const bool isTheEnd = std::ranges::any_of(dite.connue, [&](const F_GHRSAL& connue) {
        return connue.EV_PeriodeFin == arret.ARR_DateDeFin;
    });
    if (dite.issue == AbsenceDite::DejaPayee && dite.enTrop.debut == 0 && isTheEnd)
        return EvenementEnregistre;
    if (dite.reste.size() != 1 || !dite.rendues.empty() || dite.enTrop.debut != 0)
        return 0;
    Periode reste{dite.reste.front().EV_PeriodeDebut, dite.reste.front().EV_PeriodeFin};
    reste.debut = debutApresLesReposPayes(contexte, arret, reste);
    const Periode siens{arret.ARR_DateDeDebut, arret.ARR_DateDeFin};
    const auto isOneBefore = [&](const Periode& autre) {
        return autre.debut < reste.debut && reste.debut <= autre.fin;
    };
    const auto isTheRest = [&](const Periode& autre) {
        return autre == Periode{addDays(reste.fin, 1), siens.fin};
    };
    if (reste.debut == siens.debut && hasArret(contexte, arret.SA_NumeroSal, isTheRest))
        arret.ARR_DateDeFin = reste.fin;
    if (reste.debut == siens.debut || reste.fin != siens.fin ||
        hasArret(contexte, arret.SA_NumeroSal, isOneBefore))
        return 0;
    arret.ARR_DateDeDebut = reste.debut;
    return 0;
}

// The line tells as one what is on file as certificates that follow each other.
bool isOnFileInParts(ContexteEvaluation& contexte, const F_ArretDeTravail& arret)
{
    DayNumber suivant = arret.ARR_DateDeDebut;
    std::vector<F_ArretDeTravail> siens = sesArrets(contexte, arret.SA_NumeroSal);
    std::ranges::sort(siens, {}, [](const F_ArretDeTravail& e) { return e.ARR_DateDeDebut.get(); });
    for (const F_ArretDeTravail& autre : siens) {
        if (autre.NE_CodeNature == arret.NE_CodeNature && autre.ARR_DateDeDebut == suivant)
            suivant = addDays(autre.ARR_DateDeFin, 1);
    }
    return suivant == addDays(arret.ARR_DateDeFin, 1);
}

// The one on file that the line says again, or corrects: 0 for a new one. Answers an error when it
// stands in the way.
int findArret(ContexteEvaluation& contexte, F_ArretDeTravail& arret)
{
    if (isOnFileInParts(contexte, arret))
        return EvenementEnregistre;
    for (const F_ArretDeTravail& autre : sesArrets(contexte, arret.SA_NumeroSal)) {
        if (autre.ARR_DateDeDebut > arret.ARR_DateDeFin ||
            autre.ARR_DateDeFin < arret.ARR_DateDeDebut)
            continue;
        const bool sameNature = autre.NE_CodeNature == arret.NE_CodeNature;
        // The insurance says later what it was.
        const bool isCorrected = sameNature || autre.ARR_DateDeDebut == arret.ARR_DateDeDebut ||
                                 (autre.ARR_DateDeDebut > arret.ARR_DateDeDebut &&
                                  autre.ARR_DateDeFin <= arret.ARR_DateDeFin);
        if (!isCorrected || !(autre.ZR_ARR_InfosGenerales & ArretImporte) ||
            arret.IdArretDeTravail != 0)
            return ArretEnConflit;
        arret.IdArretDeTravail = autre.IdArretDeTravail;
        arret.NoEnreg = autre.NoEnreg;
        arret.ARR_Statut = autre.ARR_Statut;
    }
    return 0;
}

// The first day of the stoppage that this one goes on from; 0 for none.
DayNumber debutDuPrecedent(ContexteEvaluation& contexte, const F_ArretDeTravail& arret)
{
    const DayNumber debut = arret.ARR_DateDeDebut;
    const DayNumber travaille = precedentJourTravaille(contexte, addDays(debut, -1));
    for (const F_ArretDeTravail& autre : sesArrets(contexte, arret.SA_NumeroSal)) {
        if (autre.NE_CodeNature != arret.NE_CodeNature || autre.ARR_DateDeFin >= debut ||
            autre.ARR_DateDeFin < travaille)
            continue;
        return autre.ARR_DateDeDebutArretInitial != 0 ? autre.ARR_DateDeDebutArretInitial
                                                      : autre.ARR_DateDeDebut;
    }
    return 0;
}

// A second certificate goes on from the first, whose waiting days are over (CSS, R323-1), though
// the list has a line for each. So does what is left of one that was told from that day on.
void prolongeLePrecedent(ContexteEvaluation& contexte, F_ArretDeTravail& arret, DayNumber debutDit)
{
    const bool isTheRest = arret.ARR_DateDeDebut != debutDit;
    DayNumber initial = arret.ARR_DateDeDebutArretInitial;
    if (initial == 0 && (isTheRest || arret.ARR_TypeDeFiche == ArretInitial))
        initial = debutDuPrecedent(contexte, arret);
    if (initial == 0 && isTheRest)
        initial = debutDit;
    if (isTheRest || initial != arret.ARR_DateDeDebutArretInitial)
        arret.ARR_TypeDeFiche = Prolongation;
    arret.ARR_DateDeDebutArretInitial = initial;
}

// An absence that was told otherwise makes way for it, unless somebody typed it or a payslip has
// taken some of its days.
int prendLaPlaceDesAbsences(ContexteEvaluation& contexte, const F_ArretDeTravail& arret)
{
    const F_GHRSAL absence = absenceDe(contexte, arret);
    const AbsenceDite dite = confronteLAbsence(contexte, absence, [&](const F_GHRSAL& e) {
        return e.EV_TypeDeLaFicheDOrigine != OrigineEvenement::Arret ||
               e.EV_NumeroDeLaFicheDOrigine != arret.IdArretDeTravail;
    });
    if (dite.issue == AbsenceDite::DejaEnregistree)
        return EvenementEnregistre;
    const bool isWhole = dite.reste.size() == 1 &&
                         dite.reste.front().EV_PeriodeDebut == absence.EV_PeriodeDebut &&
                         dite.reste.front().EV_PeriodeFin == absence.EV_PeriodeFin;
    // One that leaves him some hours of work, as a half-time does, goes on beside it.
    const bool takesMore = std::ranges::any_of(dite.remplacees, [&](const F_GHRSAL& e) {
        return (e.EV_PeriodeDebut < arret.ARR_DateDeDebut ||
                e.EV_PeriodeFin > arret.ARR_DateDeFin) &&
               travailleEnPartie(contexte, e.EV_PeriodeDebut);
    });
    if (dite.issue != AbsenceDite::AEntrer || !isWhole || takesMore)
        return ArretEnConflit;
    return retireLesRemplacees(contexte, dite) ? 0 : int(EcritureRefusee);
}

// The stoppages that follow each other from the first day of the line on.
std::vector<Periode> suiteDArrets(ContexteEvaluation& contexte, const F_ArretDeTravail& lue,
                                  bool sameNature)
{
    std::vector<F_ArretDeTravail> siens = sesArrets(contexte, contexte.salarie->SA_No_Salarie);
    std::ranges::sort(siens, {}, [](const F_ArretDeTravail& e) { return e.ARR_DateDeDebut.get(); });
    std::vector<Periode> suite;
    for (const F_ArretDeTravail& arret : siens) {
        const DayNumber suivant =
            suite.empty() ? lue.ARR_DateDeDebut.get() : addDays(suite.back().fin, 1);
        if ((arret.NE_CodeNature == lue.NE_CodeNature) == sameNature &&
            arret.ARR_DateDeDebut == suivant && suivant <= lue.ARR_DateDeFin &&
            arret.ZR_ARR_InfosGenerales & ArretImporte)
            suite.push_back({suivant, arret.ARR_DateDeFin});
    }
    return suite;
}

// The line may have this month's part alone of a stoppage that began before, or its last
// certificate: it says when that one ends.
DayNumber debutConnu(ContexteEvaluation& contexte, const F_ArretDeTravail& lue)
{
    const F_GHR* nature = contexte.donnees->nature(lue.NE_CodeNature);
    const DayNumber debut = lue.ARR_DateDeDebut;
    for (const F_ArretDeTravail& arret : sesArrets(contexte, contexte.salarie->SA_No_Salarie)) {
        const Periode jours{arret.ARR_DateDeDebut, arret.ARR_DateDeFin};
        if (arret.NE_CodeNature != lue.NE_CodeNature || jours.debut >= debut || jours.fin < debut)
            continue;
        const DayNumber paye = dernierJourPayeDeLArret(arret, nature, *contexte.fiche,
                                                       contexte.donnees->file<F_GHRSAL>());
        if (paye != 0 && ditLaSuite(*nature, jours, paye, debut))
            return jours.debut;
    }
    return debut;
}

// A list that told the whole of it each month left a stoppage and its prolongations. When it gives
// another nature to the whole, each of them has its own part of the line; when it has another end,
// the last one alone is corrected, or goes on.
std::vector<Periode> partiesCorrigees(ContexteEvaluation& contexte, const F_ArretDeTravail& lue)
{
    const std::vector<Periode> connues = suiteDArrets(contexte, lue, true);
    if (connues.size() > 1 && lue.ARR_DateDeFin != connues.back().fin)
        return {{connues.back().debut, lue.ARR_DateDeFin}};
    std::vector<Periode> parties = suiteDArrets(contexte, lue, false);
    if (parties.empty())
        parties.push_back({lue.ARR_DateDeDebut, 0});
    parties.back().fin = lue.ARR_DateDeFin;
    return parties;
}

int createPartie(ContexteEvaluation& contexte, const F_ArretDeTravail& lue)
{
    const F_GHR* nature = contexte.donnees->nature(lue.NE_CodeNature);
    F_ArretDeTravail arret = lue;
    arret.SA_NumeroSal = contexte.salarie->SA_No_Salarie;
    arret.ARR_Statut = StatutArret::Saisi;
    arret.ZR_ARR_InfosGenerales |= ArretImporte;
    if (const int refus = gardeLesJoursPayes(contexte, arret))
        return refus;
    if (const int refus = findArret(contexte, arret))
        return refus;
    if (const int refus = prendLaPlaceDesAbsences(contexte, arret))
        return refus;
    if (arret.ARR_DateDeValidite == 0)
        arret.ARR_DateDeValidite = arret.ARR_DateDeFin;
    prolongeLePrecedent(contexte, arret, lue.ARR_DateDeDebut);
    proposeJours(arret, nature);
    replace(arret.ARR_JoursDeCarence, lue.ARR_JoursDeCarence);
    replace(arret.ARR_JoursIndemnises, lue.ARR_JoursIndemnises);
    if (checkArret(contexte, arret) != RefusArret::Aucun)
        return ArretEnConflit;
    return saveArret(contexte, arret, {}) && recompteLaSuite(contexte, arret)
               ? 0
               : int(EcritureRefusee);
}

// Of the days of the line, those on file under its nature.
QString joursEnregistres(ContexteEvaluation& contexte, const F_ArretDeTravail& lue)
{
    std::set<DayNumber> jours;
    for (const F_ArretDeTravail& arret : sesArrets(contexte, contexte.salarie->SA_No_Salarie)) {
        if (arret.NE_CodeNature != lue.NE_CodeNature)
            continue;
        for (const DayNumber jour :
             joursDe({std::max(lue.ARR_DateDeDebut.get(), arret.ARR_DateDeDebut.get()),
                      std::min(lue.ARR_DateDeFin.get(), arret.ARR_DateDeFin.get())}))
            jours.insert(jour);
    }
    return QString::number(jours.size());
}

// The last line told all of it up to that day, and this one ends before some of its prolongations.
bool annuleLaSuite(ContexteEvaluation& contexte, const F_ArretDeTravail& lue, DayNumber finDite)
{
    return std::ranges::all_of(
        sesArrets(contexte, contexte.salarie->SA_No_Salarie), [&](const F_ArretDeTravail& arret) {
            const bool isPast = arret.ARR_DateDeDebut > lue.ARR_DateDeFin &&
                                arret.ARR_DateDeFin <= finDite &&
                                arret.NE_CodeNature == lue.NE_CodeNature &&
                                arret.ZR_ARR_InfosGenerales & ArretImporte;
            return !isPast || (peutEtreCorrige(arret) && annuleArret(contexte, arret));
        });
}

int createArret(ContexteEvaluation& contexte, const F_ArretDeTravail& lue, DayNumber finDite)
{
    const F_GHR* nature = contexte.donnees->nature(lue.NE_CodeNature);
    if (!nature || nature->NE_ArretsDeTravail == 0)
        return nature ? PasUnArret : NatureEvenement;
    if (lue.ARR_DateDeDebut == 0 || lue.ARR_DateDeFin < lue.ARR_DateDeDebut)
        return DateEvenement;
    if (!annuleLaSuite(contexte, lue, finDite))
        return EcritureRefusee;
    F_ArretDeTravail partie = lue;
    partie.ARR_DateDeDebut = debutConnu(contexte, lue);
    for (const Periode& jours : partiesCorrigees(contexte, partie)) {
        partie.ARR_DateDeDebut = jours.debut;
        partie.ARR_DateDeFin = jours.fin;
        if (const int refus = createPartie(contexte, partie))
            return refus;
    }
    return 0;
}

// Whether the days that are on file of it end before those of a line.
bool seProlonge(int salarie, const Periode& jours)
{
    const auto arrets = openFile<F_ArretDeTravail>();
    SVIDER(arrets);
    arrets->SA_NumeroSal = salarie;
    DayNumber fin = 0;
    for (const F_ArretDeTravail& arret : recordsOf(arrets, 1, &F_ArretDeTravail::SA_NumeroSal)) {
        if (!(arret.ARR_Statut & StatutArret::Annule) && arret.ARR_DateDeDebut <= jours.fin &&
            jours.debut <= arret.ARR_DateDeFin)
            fin = std::max(fin, arret.ARR_DateDeFin.get());
    }
    return fin != 0 && fin < jours.fin;
}

} // namespace

int ArretsLus::write(ContexteEvaluation& contexte, const F_ArretDeTravail& lue)
{
    const QString dit = lue.NE_CodeNature.text() + ' ' + FormateDate(lue.ARR_DateDeFin);
    const FaitDit fait{.genre = FaitDit::Arret,
                       .salarie = contexte.salarie->SA_No_Salarie,
                       .quoi = dit,
                       .dit = dit,
                       .jours = {lue.ARR_DateDeDebut, lue.ARR_DateDeFin}};
    if (lu_.avant.estCorrige(fait, joursEnregistres(contexte, lue))) {
        lu_.avant.laisse(fait);
        return ArretCorrige;
    }
    if (lu_.avant.estRedit(fait, joursEnregistres(contexte, lue)))
        return EvenementEnregistre;
    const int refus = createArret(contexte, lue, lu_.avant.finDite(fait));
    if (refus != 0 && refus != EvenementEnregistre)
        return refus;
    return lu_.avant.note(fait, joursEnregistres(contexte, lue), refus == 0) ? refus
                                                                             : int(EcritureRefusee);
}

void ArretsLus::take(const F_ArretDeTravail& arret)
{
    constexpr int parNumero = 2;
    if (lignes_.empty()) {
        const auto arrets = openFile<F_ArretDeTravail>();
        dernierAvant_ =
            hasRecord(SDERNIERE(arrets, parNumero)) ? arrets->IdArretDeTravail.get() : 0;
    }
    const int salarie = lu_.salarie->SA_No_Salarie;
    const Periode jours{arret.ARR_DateDeDebut, arret.ARR_DateDeFin};
    lignes_.push_back({salarie, jours, lu_.journal.ligne, seProlonge(salarie, jours)});
}

const ArretsLus::Ligne* ArretsLus::ligneDe(const F_ArretDeTravail& arret) const
{
    const auto ligne = std::ranges::find_if(lignes_, [&](const Ligne& lue) {
        return lue.salarie == arret.SA_NumeroSal && lue.jours.debut <= arret.ARR_DateDeFin &&
               arret.ARR_DateDeDebut <= lue.jours.fin;
    });
    return ligne == lignes_.end() ? nullptr : &*ligne;
}

// Its prolongation, which is all that the list of the next month has of it.
bool ArretsLus::aSaSuite(const F_ArretDeTravail& arret) const
{
    return std::ranges::any_of(lignes_, [&](const Ligne& lue) {
        return lue.salarie == arret.SA_NumeroSal &&
               lue.jours.debut == addDays(arret.ARR_DateDeFin, 1);
    });
}

// It says again that he came back before this one, as if no later file had made it go on.
bool ArretsLus::finitAvant(const F_ArretDeTravail& arret) const
{
    return arret.ARR_TypeDeFiche == Prolongation &&
           std::ranges::any_of(lignes_, [&](const Ligne& lue) {
               return lue.salarie == arret.SA_NumeroSal &&
                      addDays(lue.jours.fin, 1) == arret.ARR_DateDeDebut;
           });
}

// Whether the list of a former month said that one ends then.
bool ArretsLus::estDUnAutreMois(int salarie, DayNumber fin) const
{
    return lu_.avant.estDitDUnAutreMois(FaitDit::Arret, salarie, fin);
}

// A file that repeats more of them than it leaves out has all of the open month. One that goes on
// is news of this month alone, and what ended before may be in an earlier list alone. So may any
// other, when the file repeats none of those lists.
void ArretsLus::finish()
{
    if (lignes_.empty())
        return;
    const DayNumber ouvert = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    std::size_t redits = 0;
    std::vector<F_ArretDeTravail> disparus, payesEnTrop;
    for (const F_ArretDeTravail& arret : records(openFile<F_ArretDeTravail>(), 1)) {
        if (!(arret.ZR_ARR_InfosGenerales & ArretImporte) ||
            arret.ARR_Statut & StatutArret::Annule || arret.IdArretDeTravail > dernierAvant_)
            continue;
        if (const Ligne* ligne = ligneDe(arret))
            redits += !ligne->prolonge;
        else if (arret.ARR_DateDeFin >= ouvert && !aSaSuite(arret))
            disparus.push_back(arret);
        else if (finitAvant(arret) && !aSaSuite(arret))
            payesEnTrop.push_back(arret);
    }
    if (std::ranges::none_of(lignes_, [this](const Ligne& lue) {
            return estDUnAutreMois(lue.salarie, lue.jours.fin);
        }))
        std::erase_if(disparus, [this](const F_ArretDeTravail& arret) {
            return estDUnAutreMois(arret.SA_NumeroSal, arret.ARR_DateDeFin);
        });
    if (disparus.size() > redits)
        disparus.clear();
    for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
        if (!UFILED_FonctionAutorisee(importerSalarie, salarie.SA_Confidentialite))
            continue;
        const QScopedValueRollback line(lu_.journal.ligne, lignes_.back().ligne);
        const QScopedValueRollback key(lu_.journal.cle,
                                       CleDeLigne{salarie.SA_Matricule.text().trimmed(), true});
        for (const F_ArretDeTravail& arret : disparus) {
            if (arret.SA_NumeroSal == salarie.SA_No_Salarie)
                lu_.journal.avertit(programText(u"IMDGAA").arg(FormateDate(arret.ARR_DateDeDebut),
                                                               FormateDate(arret.ARR_DateDeFin)));
        }
        for (const F_ArretDeTravail& arret : payesEnTrop) {
            if (arret.SA_NumeroSal == salarie.SA_No_Salarie)
                lu_.journal.avertit(programText(u"IMDGAV").arg(FormateDate(arret.ARR_DateDeDebut),
                                                               FormateDate(arret.ARR_DateDeFin)));
        }
    }
}

} // namespace ravo

#include "core/payroll/events/told_absence.h"

#include "core/datamodel/events/open_days.h"
#include "core/datamodel/links/stoppages.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/counted_absence.h"
#include "core/payroll/events/day_table.h"
#include "core/payroll/events/event_entry.h"
#include "core/payroll/events/event_split.h"
#include "core/payroll/events/event_valuation.h"
#include "core/payroll/events/events_taken.h"
#include "core/payroll/events/remaining_absence.h"
#include "core/payroll/events/stoppage_entry.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"

#include <cmath>
#include <optional>
#include <ranges>

namespace ravo {

namespace {

constexpr double negligible = 0.005;

bool hasHoraires(const F_GHRSAL& e)
{
    return e.EV_PeriodeDebut == e.EV_PeriodeFin && e.EV_HeureDebut < e.EV_HeureFin;
}

double nombreDe(ContexteEvaluation& contexte, const F_GHRSAL& e)
{
    if (!e.CT_Nombre.isCode())
        return e.CT_Nombre.value();
    return isValued(e) ? e.EV_Valeur.get() : valeurPour(contexte, e, e.CT_Nombre);
}

bool ditLaMemeChose(ContexteEvaluation& contexte, const F_GHRSAL& a, const F_GHRSAL& b)
{
    if (demiesDe(a) != demiesDe(b) ||
        (hasHoraires(a) && hasHoraires(b) &&
         (a.EV_HeureDebut != b.EV_HeureDebut || a.EV_HeureFin != b.EV_HeureFin)))
        return false;
    return (a.CT_Nombre.isCode() && b.CT_Nombre.isCode() &&
            a.CT_Nombre.code() == b.CT_Nombre.code()) ||
           std::abs(nombreDe(contexte, a) - nombreDe(contexte, b)) < negligible;
}

// A stoppage has an event for each month.
bool prolongeLArret(const F_GHRSAL& suite, const F_GHRSAL& premier)
{
    return suite.EV_TypeDeLaFicheDOrigine == OrigineEvenement::Arret &&
           premier.EV_TypeDeLaFicheDOrigine == OrigineEvenement::Arret &&
           suite.EV_NumeroDeLaFicheDOrigine == premier.EV_NumeroDeLaFicheDOrigine &&
           addDays(premier.EV_PeriodeFin, 1) == suite.EV_PeriodeDebut;
}

std::vector<PartiesDAbsence> absencesConnues(ContexteEvaluation& contexte, const F_GHRSAL& dite,
                                             const std::function<bool(const F_GHRSAL&)>& estAvant)
{
    const bool rend = valeurEvenement(dite) < 0;
    std::vector<F_GHRSAL> siennes;
    const auto evenements = contexte.donnees->file<F_GHRSAL>();
    PrepareCleEvenementSalarie(*evenements, contexte.salarie->SA_No_Salarie, dite.NE_CodeNature, 0,
                               0);
    for (const F_GHRSAL& e : recordsOf(evenements, IndexEvenement::Nature, &F_GHRSAL::SA_No_Salarie,
                                       &F_GHRSAL::NE_CodeNature)) {
        if (!isCancelled(e) && !isGenerated(e) && e.EV_PeriodeDebut != 0 &&
            (valeurEvenement(e) < 0) == rend && estAvant(e) &&
            !estDUnArretAnnule(*contexte.donnees, e))
            siennes.push_back(e);
    }
    std::vector<PartiesDAbsence> absences;
    for (const PartiesDAbsence& parties : rassembleLesParties(std::move(siennes))) {
        const auto avant = std::ranges::find_if(absences, [&](const PartiesDAbsence& autres) {
            return prolongeLArret(parties.front(), autres.back());
        });
        if (avant == absences.end())
            absences.push_back(parties);
        else
            avant->insert(avant->end(), parties.begin(), parties.end());
    }
    return absences;
}

// A payslip counts an event from values that were valid when it was.
bool isCounted(DonneesDePaie& donnees, const F_GHRSAL& partie)
{
    return std::ranges::any_of(valorisationsDe(donnees, partie), [&](const F_VALEURSGHRSAL& ligne) {
        return ligne.VG_DateValidite <= partie.EV_DateValidite;
    });
}

// As far as payslips are concerned.
struct Partage {
    PartiesDAbsence ouvertes;
    PartiesDAbsence payees;
    PartiesDAbsence sansEffet; // it came too late for the payslip on which it would count
};

Partage partageEntreLesBulletins(ContexteEvaluation& contexte, const PartiesDAbsence& parties)
{
    Partage partage;
    const F_GHR* nature = contexte.donnees->nature(parties.front().NE_CodeNature);
    for (const F_GHRSAL& partie : parties) {
        PartiesDAbsence& siennes = !isFrozen(partie, nature, *contexte.fiche) ? partage.ouvertes
                                   : isCounted(*contexte.donnees, partie)     ? partage.payees
                                                                              : partage.sansEffet;
        siennes.push_back(partie);
    }
    return partage;
}

// --- What a file corrects once closed payslips have counted it

// The event that they counted first, which each correction names.
int numeroCorrige(const F_GHRSAL& payee)
{
    return estUneCorrection(payee) ? payee.EV_NumeroDeLaFicheDOrigine.get() : payee.IdGHrSal.get();
}

// What such corrections add to this absence, or take from it.
double dejaCorrige(ContexteEvaluation& contexte, const PartiesDAbsence& parties)
{
    double nombre = 0;
    for (const F_GHRSAL& e :
         evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                               {parties.front().EV_PeriodeDebut, parties.back().EV_PeriodeFin})) {
        if (!isCancelled(e) && estUneCorrection(e) &&
            std::ranges::any_of(parties, [&](const F_GHRSAL& partie) {
                return partie.IdGHrSal == e.EV_NumeroDeLaFicheDOrigine;
            }))
            nombre += valeurEvenement(e);
    }
    return nombre;
}

F_GHRSAL correctionDe(const F_GHRSAL& dite, const F_GHRSAL& payee, Periode jours, double nombre)
{
    F_GHRSAL correction = dite;
    if (jours != Periode{dite.EV_PeriodeDebut, dite.EV_PeriodeFin})
        setDemies(correction, {2 * jours.debut, 2 * jours.fin + 1});
    correction.CT_Nombre = Operand::ofValue(nombre, Operand::Entered);
    correction.EV_NumeroDeLaFicheDOrigine = numeroCorrige(payee);
    return correction;
}

// Its days that pass this, in a row, unless they were given back or it took nothing of them.
std::vector<Periode> joursNonRendus(ContexteEvaluation& contexte, const F_GHRSAL& payee,
                                    const std::function<bool(DayNumber)>& isWanted)
{
    const Periode siens{payee.EV_PeriodeDebut, payee.EV_PeriodeFin};
    std::optional<std::vector<F_GHRSAL>> duTemps;
    std::vector<Periode> jours;
    for (const DayNumber jour : joursDe(siens)) {
        if (!isWanted(jour))
            continue;
        if (!duTemps)
            duTemps = evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(),
                                            contexte.salarie->SA_No_Salarie, siens);
        if (estRendu(contexte, *duTemps, payee.NE_CodeNature, jour))
            continue;
        if (jours.empty() || addDays(jours.back().fin, 1) != jour)
            jours.push_back({jour, jour});
        jours.back().fin = jour;
    }
    // An unpaid absence takes public holidays, which a leave has not.
    const Absence absence(contexte, payee);
    std::erase_if(jours, [&](const Periode& each) {
        return absence.isLeave() ? prochainJourTravaille(contexte, each.debut) > each.fin
                                 : absence.nombreEntre(each) < negligible;
    });
    return jours;
}

// As long as the one on file, and mostly of its days: somebody had mistaken the dates.
bool estDeplacee(const F_GHRSAL& connue, const F_GHRSAL& dite)
{
    const Demies avant = demiesDe(connue), apres = demiesDe(dite);
    const int length = avant.fin - avant.debut + 1;
    const int moved = std::abs(apres.debut - avant.debut);
    return apres.fin - apres.debut + 1 == length && moved != 0 && 2 * moved <= length;
}

// One that is on file, and the parts of it that closed payslips have counted.
struct AbsencePayee {
    F_GHRSAL entiere;
    PartiesDAbsence payees;
    bool deplacee = false;
};

// One that goes on beyond it is a prolongation, and corrects nothing: it begins on its last day, or
// is another certificate, which may begin some days before.
bool corrigeSesDates(DonneesDePaie& donnees, const F_GHRSAL& dite, const AbsencePayee& connue)
{
    const Periode jours{connue.entiere.EV_PeriodeDebut, connue.entiere.EV_PeriodeFin};
    if (connue.deplacee || dite.EV_PeriodeFin <= jours.fin)
        return true;
    return dite.EV_PeriodeDebut < jours.fin &&
           (repeteSurtout(jours, dite.EV_PeriodeDebut) ||
            donnees.nature(dite.NE_CodeNature)->NE_ArretsDeTravail == 0);
}

// The days of a paid part that its file no longer has, whichever of its lines told them.
std::vector<Periode> joursEnTrop(ContexteEvaluation& contexte, const F_GHRSAL& dite,
                                 const F_GHRSAL& payee, const F_GHRSAL& connue,
                                 std::span<const F_GHRSAL> voisines)
{
    const F_GHR& nature = *contexte.donnees->nature(dite.NE_CodeNature);
    if (payee.EV_PeriodeFin < dite.EV_PeriodeDebut &&
        ditLaSuite(nature, {connue.EV_PeriodeDebut, connue.EV_PeriodeFin}, payee.EV_PeriodeFin,
                   dite.EV_PeriodeDebut))
        return {};
    const auto isTold = [&](DayNumber jour) {
        const auto tellsIt = [=](const F_GHRSAL& e) {
            return contient({e.EV_PeriodeDebut, e.EV_PeriodeFin}, jour);
        };
        return tellsIt(dite) || std::ranges::any_of(voisines, tellsIt);
    };
    return joursNonRendus(contexte, payee, std::not_fn(isTold));
}

// Of the days of this one, which closed payslips have counted, the number that it has beyond
// theirs, or below 0 the one that it lacks.
double nombreEncoreDu(ContexteEvaluation& contexte, const F_GHRSAL& dite,
                      const std::vector<F_GHRSAL>& payees,
                      const std::function<bool(const F_GHRSAL&)>& estAvant,
                      std::span<const F_GHRSAL> voisines)
{
    DonneesDePaie& donnees = *contexte.donnees;
    const F_GHR* nature = donnees.nature(dite.NE_CodeNature);
    const auto isOfItsDays = [&](const F_GHRSAL& e) {
        return e.NE_CodeNature == dite.NE_CodeNature && e.EV_PeriodeDebut == dite.EV_PeriodeDebut &&
               e.EV_PeriodeFin == dite.EV_PeriodeFin;
    };
    if (payees.empty() || !nature)
        return 0;
    // Typed hours may leave out a public holiday, of which a longer absence had its share.
    const bool isTypedInHours = dite.CT_Nombre.isEntered() && !dite.CT_Nombre.isCode() &&
                                estUneAbsence(donnees, dite) && !estUnConge(donnees, *nature);
    if (!isTypedInHours && !std::ranges::all_of(payees, isOfItsDays))
        return 0;
    const Periode siens{dite.EV_PeriodeDebut, dite.EV_PeriodeFin};
    const auto nombreDesSiens = [&](const F_GHRSAL& e) {
        return isOfItsDays(e) ? valeurEvenement(e) : Absence(contexte, e).nombreEntre(siens);
    };
    // An illness is whole days; only who works beside it has a number of his own.
    if (nature->NE_ArretsDeTravail != 0 &&
        (!dite.CT_Nombre.isEntered() || dite.CT_Nombre.isCode() ||
         std::ranges::any_of(payees, [&](const F_GHRSAL& e) { return vientDUnArret(donnees, e); })))
        return 0;
    // A leave that only says its days has what they counted then.
    const bool asPaid = estUnConge(donnees, *nature) && dite.CT_Nombre.isCode() &&
                        demiesDe(payees.front()) == demiesDe(dite);
    double nombre = asPaid ? valeurEvenement(payees.front()) : nombreDe(contexte, dite);
    for (const F_GHRSAL& voisine : voisines) {
        if (isOfItsDays(voisine))
            nombre += std::max(0.0, nombreDe(contexte, voisine));
    }
    for (const F_GHRSAL& e :
         evenementsDeLaPeriode(donnees.file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                               {dite.EV_PeriodeDebut, dite.EV_PeriodeFin})) {
        if (e.NE_CodeNature == dite.NE_CodeNature && (isTypedInHours || isOfItsDays(e)) &&
            !isCancelled(e) &&
            (valeurEvenement(e) < 0 || estUneCorrection(e) || estPaye(contexte, e) || !estAvant(e)))
            nombre -= nombreDesSiens(e);
    }
    return std::abs(nombre) < negligible ? 0 : nombre;
}

void append(std::vector<F_GHRSAL>& to, const std::vector<F_GHRSAL>& evenements)
{
    to.insert(to.end(), evenements.begin(), evenements.end());
}

// Leave, hours that are withheld, or those that are paid as work
bool ditOuIlEtait(DonneesDePaie& donnees, const F_GHRSAL& e)
{
    const F_GHR* nature = donnees.nature(e.NE_CodeNature);
    return estUneAbsence(donnees, e) || (nature && estPayeeCommeTravail(donnees, *nature));
}

// Of another nature, all its days are among those of this one, and leave it no room: a corrected
// file says now why he was away. An illness was certified, and stays; of a training he may have
// missed a day.
std::vector<F_GHRSAL>
remplaceesDUneAutreNature(ContexteEvaluation& contexte, const F_GHRSAL& dite,
                          const std::function<bool(const F_GHRSAL&)>& estAvant)
{
    DonneesDePaie& donnees = *contexte.donnees;
    std::vector<F_GHRSAL> remplacees;
    if (!ditOuIlEtait(donnees, dite) || valeurEvenement(dite) < 0)
        return remplacees;
    const bool enFormation =
        donnees.nature(dite.NE_CodeNature)->NE_BaseDeCalcul.test(OptionNature::AbsenceDeFormation);
    std::vector<F_GHRSAL> autres =
        evenementsDeLaPeriode(donnees.file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                              {dite.EV_PeriodeDebut, dite.EV_PeriodeFin});
    std::vector<Absence> absences = absencesParmi(contexte, autres); // with what gives days back
    const Absence nouvelle = absences.emplace_back(contexte, dite);
    std::erase_if(autres, [&](const F_GHRSAL& e) {
        const F_GHR* nature = donnees.nature(e.NE_CodeNature);
        return isCancelled(e) || isGenerated(e) || e.NE_CodeNature == dite.NE_CodeNature ||
               !e.EV_FlagsControl.test(EtatEvenement::Importe) || !estAvant(e) ||
               !ditOuIlEtait(donnees, e) || valeurEvenement(e) < 0 ||
               (enFormation && demiesDe(e) != demiesDe(dite)) || nature->NE_ArretsDeTravail != 0 ||
               isFrozen(e, nature, *contexte.fiche);
    });
    for (const PartiesDAbsence& parties : rassembleLesParties(autres)) {
        const F_GHRSAL entiere =
            absenceEntiere(donnees, partiesOuvertes(contexte, parties.front()));
        if (entiere.EV_PeriodeDebut >= dite.EV_PeriodeDebut &&
            entiere.EV_PeriodeFin <= dite.EV_PeriodeFin &&
            joursComptesDeuxFois({contexte, entiere}, nouvelle, absences).debut != 0)
            remplacees.push_back(entiere);
    }
    return remplacees;
}

// The days that closed payslips have counted and this one no longer has: given back, or named when
// it isn't sure.
void rendsLesJoursEnTrop(ContexteEvaluation& contexte, const F_GHRSAL& dite,
                         const AbsencePayee& connue, std::span<const F_GHRSAL> voisines,
                         AbsenceDite& reponse)
{
    if (!corrigeSesDates(*contexte.donnees, dite, connue))
        return;
    const bool endsWithItsMonth = dite.EV_PeriodeFin == DonneFinDeMois(dite.EV_PeriodeFin);
    for (const F_GHRSAL& payee : connue.payees) {
        const bool isMaybeOfAnotherList =
            endsWithItsMonth && payee.EV_PeriodeDebut > dite.EV_PeriodeFin;
        for (const Periode& jours : joursEnTrop(contexte, dite, payee, connue.entiere, voisines)) {
            if (vientDUnArret(*contexte.donnees, payee) || isMaybeOfAnotherList)
                reponse.enTrop = jours;
            else
                append(reponse.rendues, joursARendre(contexte, payee, jours));
        }
    }
}

// Days that a file gave back, and another one tells again, correct the same event.
void rattacheAuxPayees(std::vector<F_GHRSAL>& parties, const std::vector<F_GHRSAL>& payees)
{
    for (F_GHRSAL& partie : parties) {
        const auto isPaid = [&](const F_GHRSAL& payee) {
            return contient({payee.EV_PeriodeDebut, payee.EV_PeriodeFin}, partie.EV_PeriodeDebut);
        };
        if (const auto payee = std::ranges::find_if(payees, isPaid); payee != payees.end())
            partie.EV_NumeroDeLaFicheDOrigine = numeroCorrige(*payee);
    }
}

// The certificate of a prolongation says how long the whole illness lasts.
F_GHRSAL avecSonDebut(ContexteEvaluation& contexte, F_GHRSAL dite,
                      const std::function<bool(const F_GHRSAL&)>& estAvant)
{
    const F_GHR* nature = contexte.donnees->nature(dite.NE_CodeNature);
    if (!nature || nature->NE_ArretsDeTravail == 0 || !dite.CT_Nombre.isCode())
        return dite;
    for (const PartiesDAbsence& parties : absencesConnues(contexte, dite, estAvant)) {
        const F_GHRSAL connue = absenceEntiere(*contexte.donnees, parties);
        const Periode jours{connue.EV_PeriodeDebut, connue.EV_PeriodeFin};
        const PartiesDAbsence payees = partageEntreLesBulletins(contexte, parties).payees;
        if (payees.empty() || !contient(jours, dite.EV_PeriodeDebut) ||
            !ditLaSuite(*nature, jours, payees.back().EV_PeriodeFin, dite.EV_PeriodeDebut))
            continue;
        dite.EV_PeriodeDebut = jours.debut;
        dite.EV_ApresMidi = connue.EV_ApresMidi;
        break;
    }
    return dite;
}

// What is told beside what is on file of its days.
class Confrontation {
public:
    Confrontation(ContexteEvaluation& contexte, const F_GHRSAL& dite,
                  const std::function<bool(const F_GHRSAL&)>& estAvant,
                  std::span<const F_GHRSAL> voisines)
        : contexte_(contexte), dite_(dite), estAvant_(estAvant), voisines_(voisines),
          nature_(contexte.donnees->nature(dite.NE_CodeNature)),
          isAbsence_(nature_ && nature_->NE_TypeNombre == TypeNature::Absences),
          counts_(valideDu(dite.EV_PeriodeFin) >= premierJourOuvert(nature_, *contexte.fiche))
    {
    }

    AbsenceDite run()
    {
        for (const PartiesDAbsence& parties : absencesConnues(contexte_, dite_, estAvant_)) {
            if (!confronte(parties))
                return {.issue = AbsenceDite::DejaEnregistree, .connue = parties};
        }
        reponse_.reste = partiesRestantes(contexte_, dite_, payees_);
        if (!reponse_.reste.empty())
            rattacheAuxPayees(reponse_.reste, payees_);
        else if (!corrigeLeNombre())
            return {.issue = AbsenceDite::DejaEnregistree, .connue = reponse_.remplacees};
        for (const AbsencePayee& connue : connues_)
            rendsLesJoursEnTrop(contexte_, dite_, connue, voisines_, reponse_);
        for (std::vector<F_GHRSAL>* parties : {&reponse_.rendues, &reponse_.reste}) {
            for (F_GHRSAL& partie : *parties)
                partie.EV_DateValidite = valideDu(partie.EV_PeriodeFin);
        }
        conclus();
        return reponse_;
    }

private:
    DayNumber valideDu(DayNumber fin) const
    {
        return dite_.EV_DateValidite != 0 ? dite_.EV_DateValidite.get()
                                          : validiteDuJour(nature_, *contexte_.fiche, fin);
    }

    // Anything else than an absence, such as overtime, is of its dates as a whole.
    bool isOfTheSameDays(const F_GHRSAL& connue) const
    {
        return isAbsence_ ? ontDesHeuresCommunes(connue, dite_)
                          : demiesDe(connue) == demiesDe(dite_);
    }

    bool isToldAgain(const F_GHRSAL& connue, const PartiesDAbsence& parties,
                     const Partage& partage) const
    {
        return (ditLaMemeChose(contexte_, connue, dite_) ||
                (!partage.ouvertes.empty() &&
                 ditLaMemeChose(contexte_, absenceEntiere(*contexte_.donnees, partage.ouvertes),
                                dite_))) &&
               (valeurEvenement(dite_) < 0 ||
                std::abs(dejaCorrige(contexte_, parties)) < negligible);
    }

    // False when that absence says the same, and leaves nothing to enter.
    bool confronte(const PartiesDAbsence& parties)
    {
        const F_GHRSAL connue = absenceEntiere(*contexte_.donnees, parties);
        if (!isOfTheSameDays(connue))
            return true;
        // What an earlier file corrected counts with what it corrects, paid or not.
        if (valeurEvenement(dite_) >= 0 && estUneCorrection(parties.front())) {
            append(payees_, parties);
            return true;
        }
        const Partage partage = partageEntreLesBulletins(contexte_, parties);
        const bool again = isToldAgain(connue, parties, partage);
        const bool neverCounted = partage.sansEffet.size() == parties.size();
        if (again && !(counts_ && neverCounted))
            return false;
        if (!again && valeurEvenement(dite_) < 0) {
            // Days are given back with another number: the file was corrected.
            if (demiesDe(connue) == demiesDe(dite_) && partage.payees.empty() &&
                !estUneCorrection(parties.front()))
                prendsLaPlaceDe(partage);
            return true;
        }
        connues_.push_back({connue, partage.payees, isAbsence_ && estDeplacee(connue, dite_)});
        prendsLaPlaceDe(partage);
        return true;
    }

    void prendsLaPlaceDe(const Partage& partage)
    {
        append(reponse_.sansEffet, partage.sansEffet);
        append(payees_, partage.payees);
        if (partage.ouvertes.empty())
            return;
        const F_GHRSAL& ouverte = partage.ouvertes.front();
        if (ouverte.EV_FlagsControl.test(EtatEvenement::Importe) &&
            !vientDUnArret(*contexte_.donnees, ouverte)) {
            reponse_.remplacees.push_back(absenceEntiere(*contexte_.donnees, partage.ouvertes));
            return;
        }
        reponse_.issue = AbsenceDite::Saisie;
        reponse_.connue = partage.ouvertes;
    }

    // All its days are paid, but maybe with another number. False when an earlier file corrected it
    // already.
    bool corrigeLeNombre()
    {
        const double du = nombreEncoreDu(contexte_, dite_, payees_, estAvant_, voisines_);
        if (du == 0)
            return true;
        const F_GHRSAL correction =
            correctionDe(dite_, payees_.front(), {dite_.EV_PeriodeDebut, dite_.EV_PeriodeFin}, du);
        if (reponse_.remplacees.size() == 1 &&
            ditLaMemeChose(contexte_, reponse_.remplacees.front(), correction))
            return false;
        (du > 0 ? reponse_.reste : reponse_.rendues).push_back(correction);
        return true;
    }

    void conclus()
    {
        if (reponse_.issue != AbsenceDite::AEntrer)
            return;
        if (reponse_.reste.empty() && reponse_.rendues.empty() && reponse_.remplacees.empty()) {
            reponse_.issue = AbsenceDite::DejaPayee;
            reponse_.connue = payees_;
        } else if (isAbsence_) {
            append(reponse_.remplacees, remplaceesDUneAutreNature(contexte_, dite_, estAvant_));
        }
    }

    ContexteEvaluation& contexte_;
    const F_GHRSAL& dite_;
    const std::function<bool(const F_GHRSAL&)>& estAvant_;
    const std::span<const F_GHRSAL> voisines_;
    const F_GHR* const nature_;
    const bool isAbsence_;
    const bool counts_; // on the open payslip, or a later one
    AbsenceDite reponse_;
    std::vector<F_GHRSAL> payees_;
    std::vector<AbsencePayee> connues_;
};

} // namespace

bool estPaye(ContexteEvaluation& contexte, const F_GHRSAL& partie)
{
    const F_GHR* nature = contexte.donnees->nature(partie.NE_CodeNature);
    return isFrozen(partie, nature, *contexte.fiche) && isCounted(*contexte.donnees, partie);
}

std::vector<F_GHRSAL> joursARendre(ContexteEvaluation& contexte, const F_GHRSAL& payee,
                                   Periode jours)
{
    const Absence absence(contexte, payee);
    std::vector<F_GHRSAL> rendus;
    for (const Periode& each :
         joursNonRendus(contexte, payee, [=](DayNumber jour) { return contient(jours, jour); })) {
        const double nombre = ArrondiDecimales(2, absence.nombreEntre(each));
        if (nombre <= 0)
            continue;
        rendus.push_back(copieAValoriser(contexte, correctionDe(payee, payee, each, -nombre)));
    }
    return rendus;
}

bool estUneCorrection(const F_GHRSAL& evenement)
{
    return evenement.EV_TypeDeLaFicheDOrigine == 0 && evenement.EV_NumeroDeLaFicheDOrigine != 0;
}

bool ontDesHeuresCommunes(const F_GHRSAL& a, const F_GHRSAL& b)
{
    if (hasHoraires(a) && hasHoraires(b) && a.EV_PeriodeDebut == b.EV_PeriodeDebut)
        return a.EV_HeureDebut < b.EV_HeureFin && b.EV_HeureDebut < a.EV_HeureFin;
    return demiesDe(a).touche(demiesDe(b));
}

AbsenceDite confronteLAbsence(ContexteEvaluation& contexte, const F_GHRSAL& dite,
                              const std::function<bool(const F_GHRSAL&)>& estAvant,
                              std::span<const F_GHRSAL> voisines)
{
    const F_GHRSAL entiere = avecSonDebut(contexte, dite, estAvant);
    return Confrontation(contexte, entiere, estAvant, voisines).run();
}

bool retireLesRemplacees(ContexteEvaluation& contexte, const AbsenceDite& dite)
{
    for (const F_GHRSAL& sansEffet : dite.sansEffet)
        deleteEvenement(contexte, sansEffet);
    return std::ranges::all_of(dite.remplacees, [&](const F_GHRSAL& remplacee) {
        return cancelEvenement(contexte, remplacee);
    });
}

void commenceApresLesJoursPris(ContexteEvaluation& contexte, F_GHRSAL& absence)
{
    if (absence.EV_PeriodeDebut == 0 || absence.EV_PeriodeFin < absence.EV_PeriodeDebut)
        return;
    const AbsenceDite dite =
        confronteLAbsence(contexte, absence, [](const F_GHRSAL&) { return true; });
    if (dite.reste.size() != 1)
        return;
    const F_GHRSAL& reste = dite.reste.front();
    if (reste.EV_PeriodeFin != absence.EV_PeriodeFin ||
        reste.EV_PeriodeDebut == absence.EV_PeriodeDebut)
        return;
    absence.EV_PeriodeDebut = reste.EV_PeriodeDebut;
    absence.EV_ApresMidi = reste.EV_ApresMidi;
    absence.EV_FlagsControl = reste.EV_FlagsControl;
}

} // namespace ravo

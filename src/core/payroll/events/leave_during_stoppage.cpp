#include "core/payroll/events/leave_during_stoppage.h"

#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/counted_absence.h"
#include "core/payroll/events/event_entry.h"
#include "core/payroll/events/event_split.h"
#include "core/payroll/events/event_valuation.h"
#include "core/payroll/events/known_stoppages.h"
#include "core/payroll/events/recording.h"
#include "core/payroll/events/remaining_absence.h"
#include "core/payroll/events/told_absence.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"

#include <algorithm>
#include <iterator>

namespace ravo {
namespace {

bool estUnCongePris(DonneesDePaie& donnees, const F_GHRSAL& e)
{
    const F_GHR* nature = donnees.nature(e.NE_CodeNature);
    return nature && compteCommeTravail(donnees, *nature) && !isCancelled(e) && !isGenerated(e) &&
           (valeurEvenement(e) > 0 || e.CT_Nombre.isCode());
}

void say(ContexteEvaluation& contexte, QStringView cle, Periode jours)
{
    contexte.report(programText(cle).arg(FormateDate(jours.debut), FormateDate(jours.fin)));
}

bool coupe(ContexteEvaluation& contexte, const F_GHRSAL& conge, Periode arret)
{
    const std::vector<F_GHRSAL> parties = congeHorsDesArrets(contexte, conge);
    if (parties.size() == 1 && parties.front().EV_PeriodeDebut == conge.EV_PeriodeDebut &&
        parties.front().EV_PeriodeFin == conge.EV_PeriodeFin)
        return true;
    say(contexte, u"CALCAR",
        {std::max(arret.debut, conge.EV_PeriodeDebut.get()),
         std::min(arret.fin, conge.EV_PeriodeFin.get())});
    if (parties.empty())
        return cancelEvenement(contexte, conge);
    return editEvenementSaisi(contexte, conge, parties.front(), true) &&
           std::all_of(parties.begin() + 1, parties.end(), [&](F_GHRSAL partie) {
               partie.EV_FlagsControl.set(EtatEvenement::Valorise, false);
               partie.EV_Valeur = 0;
               return createEvenementSaisi(contexte, partie, false);
           });
}

} // namespace

DayNumber debutAvantLArret(DonneesDePaie& donnees, const F_GHRSAL& conge)
{
    DayNumber debut = conge.EV_PeriodeDebut;
    const DayNumber veille = addDays(debut, -1);
    if (!estUnCongePris(donnees, conge))
        return debut;
    for (const F_GHRSAL& e :
         evenementsDeLaPeriode(donnees.file<F_GHRSAL>(), conge.SA_No_Salarie, {veille, veille})) {
        if (!isCancelled(e) && valeurEvenement(e) >= 0 && vientDUnArret(donnees, e))
            debut = std::min(debut, e.EV_PeriodeDebut.get());
    }
    return debut;
}

std::vector<F_GHRSAL> congesEntre(ContexteEvaluation& contexte, Periode jours)
{
    std::vector<F_GHRSAL> conges = evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(),
                                                         contexte.salarie->SA_No_Salarie, jours);
    std::erase_if(conges, [&](const F_GHRSAL& e) { return !estUnCongePris(*contexte.donnees, e); });
    return conges;
}

std::vector<F_GHRSAL> congeHorsDesArrets(ContexteEvaluation& contexte, const F_GHRSAL& conge)
{
    DonneesDePaie& donnees = *contexte.donnees;
    if (!estUnCongePris(donnees, conge))
        return {conge};
    std::vector<F_GHRSAL> arrets =
        evenementsDeLaPeriode(donnees.file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                              {conge.EV_PeriodeDebut, conge.EV_PeriodeFin});
    std::erase_if(arrets, [&](const F_GHRSAL& e) {
        return isCancelled(e) || valeurEvenement(e) < 0 || !vientDUnArret(donnees, e) ||
               travailleEnPartie(contexte, e.EV_PeriodeDebut);
    });
    return arrets.empty() ? std::vector{conge} : resteDeLAbsence(contexte, conge, arrets);
}

Periode joursEnArret(const F_GHRSAL& conge, const std::vector<F_GHRSAL>& parties)
{
    Periode enArret;
    for (const DayNumber jour : joursDe({conge.EV_PeriodeDebut, conge.EV_PeriodeFin})) {
        if (std::ranges::none_of(parties, [=](const F_GHRSAL& partie) {
                return contient({partie.EV_PeriodeDebut, partie.EV_PeriodeFin}, jour);
            }))
            enArret = {enArret.debut != 0 ? enArret.debut : jour, jour};
    }
    return enArret;
}

namespace {

std::vector<F_GHRSAL> horsDe(ContexteEvaluation& contexte, const std::vector<F_GHRSAL>& parties,
                             const std::vector<F_GHRSAL>& conges)
{
    std::vector<F_GHRSAL> restantes;
    for (const F_GHRSAL& partie : parties)
        std::ranges::copy(resteDeLAbsence(contexte, partie, conges), std::back_inserter(restantes));
    return restantes;
}

bool aLesMemesJours(const F_GHRSAL& a, const F_GHRSAL& b)
{
    return a.EV_PeriodeDebut == b.EV_PeriodeDebut && a.EV_PeriodeFin == b.EV_PeriodeFin;
}

} // namespace

bool saisitCeQuIlNAPas(ContexteEvaluation& contexte, F_GHRSAL absence)
{
    absence.SA_No_Salarie = contexte.salarie->SA_No_Salarie;
    std::vector<F_GHRSAL> parties = congeHorsDesArrets(contexte, absence);
    if (const Periode enArret = joursEnArret(absence, parties); enArret.debut != 0)
        say(contexte, u"CALCAR", enArret);
    if (estUnCongePris(*contexte.donnees, absence))
        parties = horsDe(contexte, parties,
                         congesEntre(contexte, {absence.EV_PeriodeDebut, absence.EV_PeriodeFin}));
    return std::ranges::all_of(parties,
                               [&](const F_GHRSAL& partie) {
                                   return createEvenementSaisi(contexte, partie, true);
                               }) &&
           finishSaisie(contexte, parties);
}

std::vector<F_GHRSAL> absencesSaisiesPour(ContexteEvaluation& contexte, const F_GHRSAL& absence)
{
    const Periode jours{absence.EV_PeriodeDebut, absence.EV_PeriodeFin};
    std::vector<F_GHRSAL> siennes, autres;
    for (const F_GHRSAL& e : evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(),
                                                   contexte.salarie->SA_No_Salarie, jours)) {
        const F_GHRSAL entiere = evenementAMontrer(contexte, e);
        const bool isWithin =
            contient(jours, entiere.EV_PeriodeDebut) && contient(jours, entiere.EV_PeriodeFin);
        auto& connues = isWithin ? siennes : autres;
        if (entiere.NE_CodeNature == absence.NE_CodeNature && !isCancelled(e) &&
            std::ranges::none_of(
                connues, [&](const F_GHRSAL& connue) { return aLesMemesJours(connue, entiere); }))
            connues.push_back(entiere);
    }
    const std::vector<F_GHRSAL> parties =
        horsDe(contexte, congeHorsDesArrets(contexte, absence), autres);
    std::erase_if(siennes, [&](const F_GHRSAL& sienne) {
        return std::ranges::none_of(
            parties, [&](const F_GHRSAL& partie) { return aLesMemesJours(partie, sienne); });
    });
    return siennes;
}

bool coupeLesConges(ContexteEvaluation& contexte, Periode arret)
{
    std::vector<F_GHRSAL> conges = congesEntre(contexte, arret);
    if (conges.empty() || travailleEnPartie(contexte, arret.debut))
        return true;
    const auto payes = std::ranges::stable_partition(
        conges, [&](const F_GHRSAL& e) { return !estPaye(contexte, e); });
    // A closed payslip may have nothing of a part: its days were a Sunday, or came too late.
    const auto ouverts =
        std::ranges::stable_partition(conges.begin(), payes.begin(), [&](const F_GHRSAL& e) {
            return !isFrozen(e, contexte.donnees->nature(e.NE_CodeNature), *contexte.fiche);
        });
    for (const F_GHRSAL& paye : payes) {
        for (const F_GHRSAL& rendu : joursARendre(contexte, paye, arret)) {
            F_GHRSAL cree = rendu;
            if (!createEvenement(contexte, cree))
                return false;
            say(contexte, u"CALCAP", {rendu.EV_PeriodeDebut, rendu.EV_PeriodeFin});
        }
    }
    conges.erase(ouverts.begin(), conges.end());
    for (const PartiesDAbsence& parties : rassembleLesParties(conges)) {
        const F_GHRSAL entier =
            absenceEntiere(*contexte.donnees, partiesOuvertes(contexte, parties.front()));
        if (!coupe(contexte, entier, arret))
            return false;
    }
    valueEvenementsSaisis(contexte);
    return true;
}

} // namespace ravo

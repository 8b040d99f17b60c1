#include "core/payroll/events/stoppage_events.h"

#include "core/datamodel/helpers/date_texts.h"
#include "core/datamodel/links/stoppages.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/event_valuation.h"
#include "core/payroll/events/events_taken.h"
#include "core/payroll/events/recording.h"
#include "core/runtime/calendar.h"
#include "core/runtime/texts.h"

#include <algorithm>

namespace ravo {

const F_GHR* natureDe(ContexteEvaluation& contexte, const F_ArretDeTravail& arret)
{
    return contexte.donnees->nature(arret.NE_CodeNature);
}

F_GHRSAL evenementDe(const F_ArretDeTravail& arret, const F_GHR& nature, Periode jours)
{
    F_GHRSAL evenement;
    giveNatureTo(evenement, nature);
    evenement.SA_No_Salarie = arret.SA_NumeroSal;
    evenement.EV_PeriodeDebut = jours.debut;
    evenement.EV_PeriodeFin = jours.fin;
    evenement.EV_FlagsControl.set(EtatEvenement::ADeclarer);
    evenement.EV_DateDeDebutArretInitial = arret.ARR_DateDeDebutArretInitial;
    evenement.EV_TypeDeLaFicheDOrigine = OrigineEvenement::Arret;
    evenement.EV_NumeroDeLaFicheDOrigine = arret.IdArretDeTravail;
    return evenement;
}

namespace {

// The days without benefits are counted from the start of the first stoppage (article R323-1 of the
// social security code): a short one leaves some of them to what prolongs it.
double carenceDUneProlongation(const F_ArretDeTravail& arret, const F_GHR& nature)
{
    const DayNumber initial = arret.ARR_DateDeDebutArretInitial;
    const double left =
        initial == 0 ? 0 : nature.NE_JoursDeCarence - daysBetween(initial, arret.ARR_DateDeDebut);
    return std::max(left, nature.NE_JoursDeCarenceProlongation.get());
}

} // namespace

double joursIndemnises(const F_ArretDeTravail& arret, const F_GHR* nature)
{
    enum Mode { Calendaires, Ouvrables, Ouvres };
    const DayNumber debut = addDays(arret.ARR_DateDeDebut, int(arret.ARR_JoursDeCarence));
    const DayNumber fin = arret.ARR_DateDeFin;
    if (arret.ARR_DateDeDebut == 0 || fin < debut)
        return 0;
    const auto number = [=](JourSemaine jour) {
        return TFSSDates::NombreJoursDeLaSemaine(jour, debut, fin);
    };
    const int mode = nature ? int(nature->NE_ModeDeCalculJoursIndemnises) : int(Calendaires);
    int jours = daysBetween(debut, fin) + 1;
    if (mode >= Ouvrables)
        jours -= number(Dimanche);
    if (mode == Ouvres)
        jours -= number(Samedi);
    return jours;
}

void proposeJours(F_ArretDeTravail& arret, const F_GHR* nature)
{
    if (nature)
        arret.ARR_JoursDeCarence = arret.ARR_TypeDeFiche == Prolongation
                                       ? carenceDUneProlongation(arret, *nature)
                                       : nature->NE_JoursDeCarence.get();
    arret.ARR_JoursIndemnises = joursIndemnises(arret, nature);
}

bool CreeEvenementArretTravail(ContexteEvaluation& contexte, const F_ArretDeTravail& arret,
                               const EvenementArret& demande, DayNumber& validite)
{
    const F_GHR* nature = natureDe(contexte, arret);
    if (!nature) {
        contexte.report(programText(u"ARRNAT"));
        return false;
    }

    F_GHRSAL evenement = evenementDe(arret, *nature, demande.jours);
    const bool dernier = demande.jours.fin == arret.ARR_DateDeFin;
    // Were it valid before its end, the payslip of that day would leave it behind.
    const DayNumber jour =
        dernier ? std::max(arret.ARR_DateDeValidite.get(), demande.jours.fin) : demande.jours.fin;
    evenement.EV_DateValidite = validiteDuJour(nature, *contexte.fiche, jour);
    if (validite == 0 || evenement.EV_DateValidite < validite)
        validite = evenement.EV_DateValidite;
    if (demande.nombre)
        evenement.CT_Nombre = Operand::ofValue(*demande.nombre, Operand::Entered);

    if (demande.fin) {
        evenement.EV_FinArretDeTravail = 1;
        evenement.EV_JoursIndemnisesArret = arret.ARR_JoursIndemnises;
    } else if (demande.nombreRepris != 0) {
        evenement.EV_FinArretDeTravail = 1;
        evenement.EV_JoursIndemnisesArret = -demande.joursRepris;
        evenement.CT_Nombre = Operand::ofValue(-demande.nombreRepris, Operand::Entered);
        evenement.EV_NombreParJour = 0;
        evenement.EV_TypeDeLaFicheDOrigine = OrigineEvenement::ArretIndemnise;
    }
    roundHoraires(contexte, evenement, *nature);
    return createEvenement(contexte, evenement);
}

std::vector<Periode> moisDeLArret(DayNumber debut, DayNumber fin)
{
    std::vector<Periode> mois;
    for (DayNumber jour = debut; jour != 0 && jour <= fin; jour = addDays(mois.back().fin, 1))
        mois.push_back({jour, std::min(DonneFinDeMois(jour), fin)});
    return mois;
}

bool createEvenementsArret(ContexteEvaluation& contexte, const F_ArretDeTravail& arret,
                           const NombresArret& nombres, DayNumber depuis)
{
    DayNumber validite = 0;
    for (const Periode& jours :
         moisDeLArret(std::max(depuis, arret.ARR_DateDeDebut.get()), arret.ARR_DateDeFin)) {
        const auto saisi = nombres.find(jours.debut);
        if (!CreeEvenementArretTravail(
                contexte, arret,
                {.jours = jours,
                 .fin = jours.fin == arret.ARR_DateDeFin,
                 .nombre = saisi == nombres.end() ? std::nullopt : std::optional(saisi->second)},
                validite))
            return false;
    }
    if (validite != 0)
        valueEvenementsSaisis(contexte);
    return true;
}

std::vector<F_GHRSAL> evenementsDeLArret(const F_ArretDeTravail& arret,
                                         const File<F_GHRSAL>& evenements)
{
    std::vector<F_GHRSAL> siens;
    PrepareCleEvenementSalarie(*evenements, arret.SA_NumeroSal, arret.NE_CodeNature, 0, 0);
    for (const F_GHRSAL& evenement :
         recordsOf(evenements, IndexEvenement::Nature, &F_GHRSAL::SA_No_Salarie,
                   &F_GHRSAL::NE_CodeNature)) {
        if (evenement.EV_TypeDeLaFicheDOrigine == OrigineEvenement::Arret &&
            evenement.EV_NumeroDeLaFicheDOrigine == arret.IdArretDeTravail)
            siens.push_back(evenement);
    }
    return siens;
}

} // namespace ravo

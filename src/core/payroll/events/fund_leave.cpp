#include "core/payroll/events/fund_leave.h"

#include "core/datamodel/records/F_GHR.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/employees/new_employee.h"
#include "core/payroll/events/bad_weather.h"
#include "core/payroll/events/day_table.h"
#include "core/payroll/events/event_entry.h"
#include "core/payroll/events/event_valuation.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/texts.h"

#include <algorithm>
#include <cmath>

namespace ravo {

namespace {

constexpr int uniteHeures = 1; // NE_UniteCaisseCP

bool estPayeParLEmployeur(DonneesDePaie& donnees, const F_GHR& nature)
{
    return nature.NE_ImprimableBulletin &&
           std::ranges::any_of(donnees.accumulations(nature.NE_Code), [](const auto& cible) {
               return cible.ACG_Type == VersCumul && cible.ACG_Constante == Cumul::CongesPris;
           });
}

// The part of a day that the leave takes.
double partDuJour(const F_GHRSAL& conge, DayNumber jour)
{
    return 1 - (jour == conge.EV_PeriodeDebut && conge.EV_ApresMidi ? 0.5 : 0) -
           (jour == conge.EV_PeriodeFin && conge.EV_Matin ? 0.5 : 0);
}

struct Duree {
    double heures = 0, jours = 0;
};

Duree dureeDuConge(ContexteEvaluation& contexte, const F_GHRSAL& conge)
{
    const HeuresPrevues prevues(contexte, {conge.EV_PeriodeDebut, conge.EV_PeriodeFin});
    Duree duree;
    for (const DayNumber jour : joursDe({conge.EV_PeriodeDebut, conge.EV_PeriodeFin})) {
        const double heures = prevues.employe(jour, HeuresPrevues::MemeFermee);
        duree.heures += heures * partDuJour(conge, jour);
        duree.jours += heures > 0 ? partDuJour(conge, jour) : 0;
    }
    return duree;
}

// How many days of work a number of days of leave takes: a whole week of leave has six.
double joursDeTravail(ContexteEvaluation& contexte, DayNumber debut, double jours)
{
    constexpr int joursOuvrables = 6;
    const Periode semaine{DonneLundiDeLaSemaine(debut), DonneDimancheDeLaSemaine(debut)};
    const HeuresPrevues prevues(contexte, semaine);
    double parSemaine = 0;
    for (const DayNumber jour : joursDe(semaine))
        parSemaine += prevues(jour, HeuresPrevues::CommeLesAutresJours) > 0;
    const double semaines = std::floor(jours / joursOuvrables);
    return semaines * parSemaine + std::min(jours - semaines * joursOuvrables, parSemaine);
}

// A number that was typed for a part of its days, as half of one, stays such a part. Any other
// follows from the dates, also when it gives them back.
void convertitLeNombre(ContexteEvaluation& contexte, const Operand& saisi, bool enHeures,
                       F_GHRSAL& conge)
{
    if (saisi.isCode() || saisi.value() == 0)
        return;
    const Duree duree = dureeDuConge(contexte, conge);
    const double avant = enHeures ? duree.jours : duree.heures;
    const double apres = enHeures ? duree.heures : duree.jours;
    const double nombre = std::abs(saisi.value());
    const double pris = enHeures ? joursDeTravail(contexte, conge.EV_PeriodeDebut, nombre) : nombre;
    double converti = 0;
    if (avant > 0 && pris < avant)
        converti = pris * apres / avant;
    else if (saisi.value() < 0)
        converti = enHeures ? duree.heures : joursOuvrablesDuConge(contexte, conge);
    if (converti != 0)
        conge.CT_Nombre = Operand::ofValue(
            std::copysign(ArrondiDecimales(2, converti), saisi.value()), saisi.flags);
}

// Whether the fund is to pay it, as his record says by now. Days that are given back are those of a
// leave, and of whoever has paid that one.
bool revientALaCaisse(ContexteEvaluation& contexte, const F_GHRSAL& conge)
{
    DonneesDePaie& donnees = *contexte.donnees;
    if (!conge.CT_Nombre.isCode() && conge.CT_Nombre.value() < 0) {
        for (const F_GHRSAL& pris :
             evenementsDeLaPeriode(donnees.file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                                   {conge.EV_PeriodeDebut, conge.EV_PeriodeFin})) {
            const F_GHR* nature = donnees.nature(pris.NE_CodeNature);
            if (!nature || pris.EV_Valeur <= 0 || isCancelled(pris) ||
                !isFrozen(pris, nature, *contexte.fiche))
                continue;
            if (estPayeParLaCaisse(donnees, *nature))
                return true;
            if (estPayeParLEmployeur(donnees, *nature))
                return false;
        }
    }
    // An officer keeps his pay on the days when the others are on leave.
    return contexte.fiche->FP_CodeCaisseDeCongesPayes != 0 && !estMandataire(*contexte.fiche);
}

} // namespace

bool estPayeParLaCaisse(DonneesDePaie& donnees, const F_GHR& nature)
{
    return nature.NE_ImprimableBulletin && nature.NE_UniteCaisseCP == uniteHeures &&
           compteEnHeures(donnees, nature);
}

bool confieLeConge(ContexteEvaluation& contexte, F_GHRSAL& conge)
{
    DonneesDePaie& donnees = *contexte.donnees;
    const F_GHR* nature = donnees.nature(conge.NE_CodeNature);
    if (!nature || conge.EV_PeriodeDebut == 0 || !nature->NE_ImprimableBulletin)
        return false;
    const bool caisse = revientALaCaisse(contexte, conge);
    const auto isPaidBy = [&](bool fund, const F_GHR& each) {
        return fund ? estPayeParLaCaisse(donnees, each) : estPayeParLEmployeur(donnees, each);
    };
    if (!isPaidBy(!caisse, *nature))
        return false;
    const auto& natures = donnees.natures();
    const auto sienne =
        std::ranges::find_if(natures, [&](const F_GHR& each) { return isPaidBy(caisse, each); });
    if (sienne == natures.end())
        return false;
    const F_GHRSAL saisi = conge;
    giveNatureTo(conge, *sienne);
    if (saisi.EV_Commentaire != commentaireParDefaut(*nature))
        conge.EV_Commentaire = saisi.EV_Commentaire;
    conge.EV_NombreParJour = 0;
    convertitLeNombre(contexte, saisi.CT_Nombre, caisse, conge);
    return true;
}

bool confieLesConges(ContexteEvaluation& contexte, const std::vector<F_GHRSAL>& evenements)
{
    bool some = false;
    for (const F_GHRSAL& evenement : evenements) {
        F_GHRSAL conge = evenement;
        if (isCancelled(evenement) || hasFixedValue(evenement) || !confieLeConge(contexte, conge) ||
            isFrozen(evenement, contexte.donnees->nature(evenement.NE_CodeNature), *contexte.fiche))
            continue;
        conge.EV_FlagsControl.set(EtatEvenement::Valorise, false);
        conge.EV_Valeur = 0;
        some = deleteValorisations(contexte, evenement) && reecritEvenement(contexte, conge);
        if (!some)
            break;
        if (contexte.fiche->FP_CodeCaisseDeCongesPayes == 0)
            contexte.report(programText(u"CALCAE").arg(FormateDate(conge.EV_PeriodeDebut),
                                                       FormateDate(conge.EV_PeriodeFin)));
    }
    return some;
}

double heuresDuConge(ContexteEvaluation& contexte, const F_GHRSAL& conge)
{
    return dureeDuConge(contexte, conge).heures;
}

int joursDeLAbsence(ContexteEvaluation& contexte, const F_GHRSAL& absence)
{
    const Periode dates{absence.EV_PeriodeDebut, absence.EV_PeriodeFin};
    int jours = daysBetween(dates.debut, dates.fin) + 1;
    if (!laisseLesFetes(*contexte.donnees, absence))
        return jours;
    const HeuresPrevues prevues(contexte, dates);
    for (const DayNumber jour : joursDe(dates))
        jours -= prevues.employe(jour, HeuresPrevues::CommeLesAutresJours) > 0 &&
                 prevues.employe(jour, HeuresPrevues::MemeFermee) == 0;
    return jours;
}

bool alimenteLeCompteur(const F_RUB& item, int compteur)
{
    return item.RU_Divers_EnPlus2.test(compteur) || item.RU_Divers_EnMoins2.test(compteur);
}

} // namespace ravo

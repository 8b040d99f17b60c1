#include "core/payroll/staff/doubtful_values.h"

#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/records/F_CUMSAL.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/payroll/constants/dated_figures.h"
#include "core/payroll/constants/law_figures.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"

namespace ravo {
namespace {

double typed(const Operand* operande)
{
    return operande && operande->isTyped() ? operande->value() : 0;
}

} // namespace

// A wage that nobody earns in an hour tells that its hours, or it, are of another time.
QStringList valeursDouteuses(const ValeursDuContrat& valeurs, int typeSalaire)
{
    constexpr double longestFullWeek = 40, weeksPerMonth = 52 / 12.0;
    constexpr int muchForAnHour = 3, tooMuchForAnHour = 10; // minimum wages
    constexpr double highestTax = 45;                       // the last rate of the scale
    QStringList doutes;
    if (const double impot = typed(&valeurs.tauxImpot); impot > highestTax)
        doutes << programText(u"SAIPAS").arg(formatAmount(impot), formatAmount(impot / 10));

    const double heures = typed(&valeurs.salaire.HoraireBase);
    const int cumul = cumulDuSalaire(typeSalaire);
    const double salaire = typed(ValeursDuContrat(valeurs).operande(cumul));
    const bool parHeure = typeSalaire == TypeSalaire::Horaire && salaire > 0;
    const bool few = heures > 0 && heures <= longestFullWeek;
    if (!parHeure && !few)
        return doutes;
    DonneesDePaie donnees;
    const double smic = valeurDeLaSociete(donnees, "SMIC").value_or(0);
    if (parHeure && smic > 0 && salaire > tooMuchForAnHour * smic)
        doutes << programText(u"RAP978").arg(formatAmount(salaire));
    const double duMois = heures * weeksPerMonth;
    if (few && heures >= Loi::heuresParSemaine)
        doutes << programText(u"RAP957").arg(formatAmount(heures), formatAmount(duMois));
    else if (few && cumul == Cumul::SalaireMensuel && smic > 0 && salaire >= smic * duMois &&
             salaire > muchForAnHour * smic * heures)
        doutes << programText(u"RAP977").arg(formatAmount(salaire), formatAmount(heures),
                                             formatAmount(salaire / heures), formatAmount(duMois));
    return doutes;
}

QStringList tauxDImpotDAvant(Class_CumulSalarie& cumuls, const F_RENSSAL& lue, DayNumber embauche)
{
    constexpr int monthsOfARate = 2;
    const DayNumber depart = lue.FP_Societe_.DateDepart;
    const F_CUMSAL* cumul = CSAL_X_Lire_Cum_sal(cumuls, Cumul::TauxImpot);
    const Operand taux = cumul ? cumul->VB_.ElementCum : Operand();
    const bool isHis = taux.isTyped() && taux.value() >= 0;
    if (!isHis || depart == 0 || embauche <= AjouteMois(DonneFinDeMois(depart), monthsOfARate))
        return {};
    return {programText(u"SAITAU").arg(formatAmount(taux.value()), FormateDate(depart))};
}

} // namespace ravo

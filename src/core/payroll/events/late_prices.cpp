#include "core/payroll/events/late_prices.h"

#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/predefined_value.h"
#include "core/payroll/events/events_taken.h"
#include "core/payroll/events/late_extra_hours.h"
#include "core/payroll/events/late_hours.h"
#include "core/payroll/events/planned_hours.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"

#include <algorithm>
#include <string_view>

namespace ravo {
namespace {

enum class Heures { Supplementaires, Complementaires, AuDelaDuPlanning, Pesees };

struct NombreDHeures {
    std::string_view constante;
    Heures heures;
    std::string_view total = {}; // of the lines that share them
    int ponderation = 0;
    std::string_view passees = {}; // what a premium is due for closed months
};

constexpr NombreDHeures nombres[] = {
    {"H_AU_DELA", Heures::AuDelaDuPlanning},
    {"H_SUP10", Heures::Supplementaires},
    {"H_SUP25", Heures::Supplementaires},
    {"H_SUP50", Heures::Supplementaires},
    {"HC_10", Heures::Complementaires, "H_COMPL"},
    {"HC_25", Heures::Complementaires, "H_COMPL"},
    {"DIM_NOMBRE", Heures::Pesees, {}, 101, "DIM_PASSEE"},
    {"FER_NOMBRE", Heures::Pesees, {}, 102, "FER_PASSEE"},
    {"NUI_NOMBRE", Heures::Pesees, {}, 103, "NUI_PASSEE"},
};

QString codeDe(std::string_view constante)
{
    return QString::fromLatin1(constante.data(), qsizetype(constante.size()));
}

// Those that were entered, or settled, as events of the weeks in which he worked them.
HeuresParJour heuresSupPassees(ContexteEvaluation& contexte, const QString& code)
{
    HeuresParJour heures;
    const F_CUMSAL* cumul = cumulNomme(contexte, code);
    if (!cumul || cumul->VB_.ValeurEvt == 0)
        return heures;
    const EvenementsPris pris(*contexte.donnees, *contexte.fiche, contexte.finPeriode);
    const DayNumber veille = addDays(joursDuBulletin(contexte).debut, -1);
    for (const F_GHRSAL& e :
         evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                               {PremierJour, veille})) {
        const Prise prise = pris.prise(e);
        if (e.EV_PeriodeFin <= veille && (prise == Prise::Ici || prise == Prise::Enregistree) &&
            alimente(*contexte.donnees, e, cumul->VB_Numero))
            heures[e.EV_PeriodeFin] += valeurEvenement(e);
    }
    return heures;
}

HeuresParJour heuresPassees(ContexteEvaluation& contexte, const NombreDHeures& nombre)
{
    switch (nombre.heures) {
    case Heures::Supplementaires:
        return heuresSupPassees(contexte, codeDe(nombre.constante));
    case Heures::Complementaires:
        return heuresPasseesEnPlus(contexte);
    case Heures::AuDelaDuPlanning:
        return heuresPasseesAuDelaDuPlanning(contexte);
    case Heures::Pesees:
        break;
    }
    return valueOrZero(contexte, codeDe(nombre.passees)) == 0
               ? HeuresParJour()
               : heuresPeseesPassees(contexte, nombre.ponderation);
}

} // namespace

double prixAvecLePasse(ContexteEvaluation& contexte, const FixedText<10>& nombre, double prix)
{
    if (contexte.fiche->FP_Salaire_.DateDeCloture == 0)
        return prix;
    const auto* connu =
        std::ranges::find_if(nombres, [code = nombre.trimmedBytes()](const NombreDHeures& each) {
            return each.constante == code;
        });
    const double taux = CALCCST_LitValeurCumul(contexte, Cumul::SalaireHoraire);
    if (connu == std::end(nombres) || taux <= 0 || joursDuBulletin(contexte).debut == 0)
        return prix;
    double ecart = 0;
    for (const auto& [jour, heures] : heuresPassees(contexte, *connu)) {
        const double alors = contratDuJour(contexte, jour).tauxHoraire;
        if (heures != 0 && alors > 0 && alors != taux)
            ecart += heures *
                     (ArrondiDecimales(contexte.decimales.of(Element::Base), prix * alors / taux) -
                      prix);
    }
    if (ecart == 0)
        return prix;
    const double total =
        valueOrZero(contexte, codeDe(connu->total.empty() ? connu->constante : connu->total));
    return total == 0 ? prix : prix + ecart / total;
}

} // namespace ravo

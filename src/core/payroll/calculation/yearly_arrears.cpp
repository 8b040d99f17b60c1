#include "core/payroll/calculation/yearly_arrears.h"

#include "core/datamodel/company/paid_here.h"
#include "core/payroll/calculation/arrears_by_month.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/uneven_year.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"

namespace ravo {
namespace {

// The year of a school or a club starts after its summer, which may have some weeks of work, and
// fewer hours than his contract in all. 0 when his planning has none, and he was there before.
DayNumber debutDeSaison(ContexteEvaluation& contexte, DayNumber depart)
{
    constexpr int week = 7, longestSeason = 14; // in months: up to the end of the next summer
    constexpr int shortestSummer = 4, longestCourse = 4;
    const DayNumber first = DonneLundiDeLaSemaine(AjouteMois(depart, -longestSeason));
    const HeuresPrevues prevues(contexte, {first, addDays(depart, week)});
    const DayNumber contrat = debutDuContrat(*contexte.fiche);
    const double moyenne = heuresParSemaine(contratDuJour(contexte, depart).heures);
    const auto isLow = [&](DayNumber lundi) {
        constexpr double negligible = 0.25;
        return prevues.somme({lundi, addDays(lundi, week - 1)},
                             HeuresPrevues::CommeLesAutresJours) < moyenne - negligible;
    };
    DayNumber debut = contrat < first ? DayNumber(0) : contrat;
    int free = 0, worked = 0, longest = shortestSummer;
    for (DayNumber lundi = first; lundi <= depart; lundi = addDays(lundi, week)) {
        if (isLow(lundi)) {
            free = worked > longestCourse ? 1 : free + 1;
            worked = 0;
        } else if (++worked == 1 && free >= longest && lundi > contrat) {
            longest = free;
            debut = lundi;
        }
    }
    return debut;
}

// In months whose first and last may be cut, which he is paid by their weekdays.
double heuresPayees(ContexteEvaluation& contexte, Periode jours)
{
    const auto weekdays = [](Periode each) {
        int count = 0;
        for (const DayNumber jour : joursDe(each))
            count += JourDeLaSemaine(jour) > Dimanche;
        return count;
    };
    double heures = 0;
    for (DayNumber mois = DonneDebutDeMois(jours.debut); mois <= jours.fin;
         mois = AjouteMois(mois, 1)) {
        const Periode entier{mois, DonneFinDeMois(mois)};
        const Periode sien{std::max(mois, jours.debut), std::min(entier.fin, jours.fin)};
        heures += contratDuJour(contexte, sien.debut).heures * weekdays(sien) / weekdays(entier);
    }
    return heures;
}

} // namespace

RappelDeLAnnee rappelDeLAnnee(ContexteEvaluation& contexte)
{
    constexpr double weeksInAMonth = 52 / 12.0, daysInAYear = 365;
    const F_RENSSAL& fiche = *contexte.fiche;
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    if (depart == 0 || !contexte.donnees->rubrique(Rubrique::RappelDeSalaire) ||
        fiche.FP_Salaire_.Type == TypeSalaire::Horaire || !aUneAnneeDecoupee(contexte, depart))
        return {};
    const Periode jours{debutDeSaison(contexte, depart), depart};
    // Another program paid him since, by a planning that isn't known.
    if (jours.debut < premierMoisPaye())
        return {0, jours};
    const double prevues =
        HeuresPrevues(contexte, jours).somme(jours, HeuresPrevues::CommeLesAutresJours);
    const double payees = heuresPayees(contexte, jours);
    const double dues = ArrondiDecimales(2, prevues - payees);
    // A year may have a week more than its average was worked out from.
    const double partDeLAnnee = (daysBetween(jours.debut, jours.fin) + 1) / daysInAYear;
    if (dues < contratDuJour(contexte, depart).heures / weeksInAMonth * partDeLAnnee)
        return {};
    const double montant = ArrondiDecimales(
        contexte.decimales.montant, dues * CALCCST_LitValeurCumul(contexte, Cumul::SalaireHoraire));
    return {montant, jours, prevues, payees};
}

void etaleLeRappelDeLAnnee(ContexteEvaluation& contexte, HistoriqueDePaie& paie, double aPayer)
{
    const DayNumber depart = contexte.fiche->FP_Societe_.DateDepart;
    double payes = aPayer;
    std::pair<DayNumber, int> dernier;
    for (const BulletinPaye& bulletin : paie.bulletins()) {
        if (DonneFinDeMois(bulletin.affectation.HA_Date) < DonneFinDeMois(depart))
            continue;
        dernier = std::max(dernier, cleDe(bulletin));
        if (const LignePayee* ligne = bulletin.ligne(Rubrique::RappelDeSalaire))
            payes += ligne->colonne(int(Element::MontantSalarial));
    }
    const RappelDeLAnnee annee = payes <= 0 ? RappelDeLAnnee() : rappelDeLAnnee(contexte);
    const double montant = std::min(payes, annee.montant);
    if (montant <= 0 || dernier.first == 0)
        return;
    std::map<DayNumber, double> parMois;
    double mois = 0;
    for (DayNumber debut = annee.jours.debut; debut <= annee.jours.fin;
         debut = addDays(DonneFinDeMois(debut), 1)) {
        const DayNumber fin = DonneFinDeMois(debut);
        mois += parMois[fin] = partDesJoursDeSemaine({debut, std::min(fin, annee.jours.fin)});
    }
    paie.change([&](BulletinPaye& bulletin) {
        const auto part = parMois.extract(DonneFinDeMois(bulletin.affectation.HA_Date));
        const double sienne = part.empty() || mois == 0 ? 0 : montant * part.mapped() / mois;
        for (const int cumul : {Cumul::Brut, Cumul::BrutConges})
            bulletin.cumuls[cumul] += sienne - (cleDe(bulletin) == dernier ? montant : 0);
    });
}

} // namespace ravo

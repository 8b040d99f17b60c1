#include "core/payroll/employees/pay_day.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/runtime/calendar.h"

#include <map>

namespace ravo {
namespace {

// The day of most of the payslips that go to the end of that month; its end without any.
DayNumber jourLePlusFrequent(const std::map<DayNumber, int>& jours, DayNumber fin)
{
    const auto most =
        std::ranges::max_element(jours, {}, [](const auto& jour) { return jour.second; });
    return most == jours.end() ? fin : most->first;
}

} // namespace

DayNumber bankDay(DayNumber jour)
{
    const int weekday = JourDeLaSemaine(jour);
    return weekday == Samedi ? addDays(jour, -1) : weekday == Dimanche ? addDays(jour, -2) : jour;
}

DayNumber jourDePaieDansUnAutreMois(DayNumber jour, const Periode& mois, const Periode& autre)
{
    if (jour == mois.fin || jour == bankDay(mois.fin))
        return bankDay(autre.fin);
    return jour < mois.fin
               ? std::min(addDays(autre.debut, daysBetween(mois.debut, jour)), autre.fin)
               : addDays(autre.fin, daysBetween(mois.fin, jour));
}

DayNumber jourDePaie()
{
    const Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
    const DayNumber propose = bankDay(mois.fin);
    std::map<DayNumber, int> jours;
    std::vector<int> salaries;
    for (const F_RENSSAL& fiche : records(openFile<F_RENSSAL>(), 1)) {
        if (fiche.FP_Salaire_.FinPeriodePaie != mois.fin)
            continue;
        ++jours[fiche.FP_Salaire_.DateDePaie];
        salaries.push_back(fiche.SA_No_Salarie);
    }
    if (const DayNumber jour = jourLePlusFrequent(jours, propose); jour != propose)
        return jour;

    constexpr std::size_t enough = 15; // each is a question to a server
    const Periode dernier{DonneDebutDeMois(addDays(mois.debut, -1)), addDays(mois.debut, -1)};
    std::map<DayNumber, int> derniers;
    const auto clos = openFile<F_HAFF>();
    for (const int salarie : std::span(salaries).first(std::min(salaries.size(), enough))) {
        PrepareCleHistoAffectation(clos, salarie, dernier.fin, 0);
        if (found(SCHERCHER(clos, 1)) && clos->HA_FinPaiement == dernier.fin)
            ++derniers[clos->HA_DatePaiement];
    }
    return jourDePaieDansUnAutreMois(jourLePlusFrequent(derniers, dernier.fin), dernier, mois);
}

} // namespace ravo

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
    const DayNumber sien =
        jour < mois.fin ? std::min(addDays(autre.debut, daysBetween(mois.debut, jour)), autre.fin)
                        : addDays(autre.fin, daysBetween(mois.fin, jour));
    return std::max(bankDay(sien), autre.debut);
}

namespace {

Periode moisDAvant(const Periode& mois)
{
    const DayNumber fin = addDays(mois.debut, -1);
    return {DonneDebutDeMois(fin), fin};
}

// On which most of these payslips of a closed month were paid; 0 without any.
DayNumber jourPaye(std::span<const int> salaries, const Periode& mois)
{
    std::map<DayNumber, int> jours;
    const auto clos = openFile<F_HAFF>();
    for (const int salarie : salaries) {
        PrepareCleHistoAffectation(clos, salarie, mois.fin, 0);
        if (found(SCHERCHER(clos, 1)) && clos->HA_FinPaiement == mois.fin)
            ++jours[clos->HA_DatePaiement];
    }
    return jourLePlusFrequent(jours, 0);
}

} // namespace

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

    constexpr std::size_t enough = 15, fewer = 3; // each is a question to a server
    const auto first = [&](std::size_t count) {
        return std::span(salaries).first(std::min(salaries.size(), count));
    };
    const Periode dernier = moisDAvant(mois);
    const DayNumber jour = jourPaye(first(enough), dernier);
    if (jour == 0)
        return propose;
    // A Friday may stand for the weekend after it, and the end of a month for a day that it lacks:
    // the months before tell which.
    std::pair usual(jour, dernier);
    if (jour == dernier.fin || JourDeLaSemaine(jour) == Vendredi) {
        constexpr int monthsBack = 3;
        Periode avant = dernier;
        for (int months = 0; months < monthsBack; ++months) {
            avant = moisDAvant(avant);
            const DayNumber paye = jourPaye(first(fewer), avant);
            if (paye != 0 && jourDePaieDansUnAutreMois(paye, avant, dernier) == jour)
                usual = {paye, avant};
        }
    }
    return jourDePaieDansUnAutreMois(usual.first, usual.second, mois);
}

} // namespace ravo

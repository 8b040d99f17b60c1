#include "core/payroll/documents/departure_payslips.h"

#include "core/datamodel/employee/payslip_flags.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/documents/unemployment_zones.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"

#include <algorithm>
#include <ranges>

namespace ravo {

using namespace Chomage;

namespace {

// Those of the month that he left in which pay for his time there.
std::vector<BulletinDeDocument> payslipsOfLastMonth(const PaieDesDocuments& paie,
                                                    DayNumber dernierJour)
{
    std::vector<BulletinDeDocument> month =
        paie.entre(DonneDebutDeMois(dernierJour), DonneFinDeMois(dernierJour));
    const auto last = std::ranges::find_if(
        month, [=](const BulletinDeDocument& each) { return each.HA_Date >= dernierJour; });
    if (last != month.end())
        std::erase_if(month, [=, date = last->HA_Date](const BulletinDeDocument& each) {
            return each.HA_Date > date && each.HA_DebutPaiement > dernierJour;
        });
    return month;
}

// Those and the ones that follow until he left: they pay what the end of his contract gives.
std::vector<BulletinDeDocument> payslipsUntilHeLeft(const PaieDesDocuments& paie,
                                                    std::vector<BulletinDeDocument> lastMonth,
                                                    DayNumber dernierJour, DayNumber depart)
{
    if (depart == 0)
        return lastMonth;
    for (const BulletinDeDocument& each :
         paie.entre(addDays(DonneFinDeMois(dernierJour), 1), DonneFinDeMois(depart))) {
        if (each.HA_DebutPaiement <= depart)
            lastMonth.push_back(each);
    }
    return lastMonth;
}

bool paysTheEnd(const PaieDesDocuments& paie, const BulletinDeDocument& bulletin)
{
    return std::ranges::any_of(dernierMois, [&](const ZoneDuDernierMois& zone) {
        return zone.element >= preavis && sommeDe(zone, paie, {bulletin}) != 0;
    });
}

std::vector<BulletinDeDocument> payslipsThatSettleIt(const PaieDesDocuments& paie, DayNumber depart,
                                                     DayNumber cameBackOn)
{
    std::vector<BulletinDeDocument> later;
    if (depart == 0)
        return later;
    for (const BulletinDeDocument& each :
         paie.entre(addDays(DonneFinDeMois(depart), 1), DernierJour)) {
        const bool isOfNextStay = cameBackOn != 0 && each.HA_FinPaiement >= cameBackOn;
        if (!isOfNextStay && (paysTheEnd(paie, each) || regleSonDepart(paie, each, depart)))
            later.push_back(each);
    }
    return later;
}

} // namespace

BulletinsDuDepart bulletinsDuDepart(const PaieDesDocuments& paie, DayNumber dernierJour,
                                    const ContratQuitte& contrat)
{
    BulletinsDuDepart siens{.dernierMois = payslipsOfLastMonth(paie, dernierJour),
                            .apres = payslipsThatSettleIt(paie, contrat.depart, contrat.retour)};
    siens.finDeContrat = payslipsUntilHeLeft(paie, siens.dernierMois, dernierJour, contrat.depart);
    std::ranges::copy(siens.apres, std::back_inserter(siens.finDeContrat));
    std::ranges::copy_if(paie.entre(contrat.debut, addDays(DonneDebutDeMois(dernierJour), -1)),
                         std::back_inserter(siens.finDeContrat),
                         [&](const BulletinDeDocument& each) { return paysTheEnd(paie, each); });
    return siens;
}

bool corrigeSesHeures(const PaieDesDocuments& paie, const BulletinDeDocument& bulletin)
{
    // Overtime is none of the first.
    return paie.cumul(Cumul::HeuresPeriode, bulletin) < 0 ||
           (bulletin.HA_FlagsBulletin & bulletinSansJours &&
            (paie.cumul(Cumul::HeuresPeriode, bulletin) != 0 ||
             paie.cumul(Cumul::HeuresTravaillees, bulletin) != 0));
}

bool regleSonDepart(const PaieDesDocuments& paie, const BulletinDeDocument& bulletin,
                    DayNumber depart)
{
    if (corrigeSesHeures(paie, bulletin))
        return true;
    const bool isAfter = depart != 0 && bulletin.HA_DebutPaiement > depart &&
                         !(bulletin.HA_FlagsBulletin & bulletinSansJours);
    return isAfter && std::ranges::any_of(paie.entre(addDays(bulletin.HA_Date, 1), DernierJour),
                                          [&](const BulletinDeDocument& later) {
                                              return paie.cumul(Cumul::HeuresPeriode, later) < 0;
                                          });
}

// A payslip may have been closed before it was known that he came later, or left earlier. What was
// paid after he left is of his last month.
Periode joursDuContrat(const BulletinDeDocument& bulletin, const TPresenceSociete& presence)
{
    const DayNumber embauche = presence.DateDEmbauche;
    const DayNumber depart = presence.DateDepart != 0 ? presence.DateDepart.get() : DernierJour;
    const DayNumber debut = bulletin.HA_DebutPaiement <= depart ? bulletin.HA_DebutPaiement.get()
                                                                : DonneDebutDeMois(depart);
    return {std::max(debut, embauche), std::min(bulletin.HA_FinPaiement.get(), depart)};
}

// The last one of his days of work, which tells the hours of his contract. Who was ill since before
// the company's first payslip has them on the first of his illness; a later one may be of another
// stay.
const BulletinDeDocument* bulletinDuContrat(const PaieDesDocuments& paie, DayNumber dernierJour,
                                            const TPresenceSociete& presence)
{
    const auto& bulletins = paie.bulletins();
    const auto worked =
        std::ranges::find_if(bulletins | std::views::reverse, [=](const BulletinDeDocument& each) {
            return each.HA_DebutPaiement <= dernierJour;
        });
    if (worked != bulletins.rend())
        return &*worked;
    const bool isHis =
        !bulletins.empty() &&
        (presence.DateDepart == 0 || bulletins.front().HA_DebutPaiement <= presence.DateDepart);
    return isHis ? &bulletins.front() : nullptr;
}

} // namespace ravo

#include "core/payroll/employees/late_payslips.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/payslip_flags.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/runtime/calendar.h"

namespace ravo {

namespace {

constexpr int firstBit = bitDuRetard, most = plusLongRetard;

int retardDe(const F_HAFF& bulletin)
{
    return bulletin.HA_FlagsBulletin >> firstBit;
}

// The first day of the month that was open when it was closed.
DayNumber moisOuvert(const F_HAFF& bulletin)
{
    const int retard = retardDe(bulletin);
    return retard == most ? DonneDebutDeMois(bulletin.HA_DatePaiement)
                          : AjouteMois(DonneDebutDeMois(bulletin.HA_Date), retard);
}

} // namespace

void noteRetard(F_HAFF& bulletin)
{
    const DayNumber ouvert = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    int months = 0;
    for (DayNumber mois = DonneDebutDeMois(bulletin.HA_Date); mois < ouvert && months < most;
         mois = AjouteMois(mois, 1))
        ++months;
    constexpr int others = (1 << firstBit) - 1;
    bulletin.HA_FlagsBulletin = Byte((bulletin.HA_FlagsBulletin & others) | months << firstBit);
}

bool sePaieAvec(const F_HAFF& bulletin, const Periode& periode)
{
    if (bulletin.HA_Date > periode.fin)
        return false;
    const DayNumber ouvert = moisOuvert(bulletin);
    return bulletin.HA_Date >= periode.debut ||
           (retardDe(bulletin) > 0 && ouvert >= DonneDebutDeMois(periode.debut) &&
            ouvert <= periode.fin);
}

DayNumber premierRetardPossible(const Periode& periode)
{
    constexpr int months = 23; // back to the start of the payroll year before
    return AjouteMois(DonneDebutDeMois(periode.debut), -months);
}

std::vector<F_HAFF> bulletinsEnRetard(FileOwner& owner, int salarie, const Periode& periode)
{
    std::vector<F_HAFF> late;
    const auto history = owner.files().add<F_HAFF>();
    PrepareCleHistoAffectation(*history, salarie, premierRetardPossible(periode), 0);
    for (const F_HAFF& bulletin : recordsOf(history, 1, &F_HAFF::SA_No_Salarie)) {
        if (bulletin.HA_Date >= periode.debut)
            break;
        if (sePaieAvec(bulletin, periode))
            late.push_back(bulletin);
    }
    return late;
}

} // namespace ravo

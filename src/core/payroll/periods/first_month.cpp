#include "core/payroll/periods/first_month.h"

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/paid_here.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/payroll/calculation/cumul_check.h"
#include "core/payroll/constants/period_totals.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/pay_state.h"
#include "core/payroll/employees/payments_made.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/runtime/calendar.h"

namespace ravo {
namespace {

// Those that were typed stay.
void followAnciennetes(F_RENSSAL& fiche, const Periode& avant, const Periode& mois)
{
    const auto counted = [](DayNumber date, const Periode& until) {
        return std::max(0, MoisEcart(date, until.debut) - 1);
    };
    for (Day* date : {&fiche.FP_Societe_.DateAnciennete, &fiche.FP_Etab_.DateDEntree,
                      &fiche.FP_Affectation_.DateEntree, &fiche.FP_InfosDADSU_.DateEntreeProf}) {
        Real4* months = regleDeDate(fiche, *date).anciennete;
        if (months && *date != 0 && *months == counted(*date, avant))
            *months = float(counted(*date, mois));
    }
}

// What an open payslip is to take back is filed under the end of its month.
bool moveRetenues(const Periode& avant, const Periode& mois)
{
    const auto file = openFile<F_VERSEMENT>();
    std::vector<RecordNumber> filed;
    for (const F_VERSEMENT& each : records(file, 1)) {
        if (each.VE_Voie == Byte(Voie::Retenue) && each.VE_DateBulletin == avant.fin)
            filed.push_back(file.recordNumber());
    }
    return std::ranges::all_of(filed, [&](RecordNumber number) {
        if (!found(readRecord(file, number)))
            return false;
        file->VE_DateBulletin = mois.fin;
        return written(SMODIFIER(file));
    });
}

} // namespace

bool premierMoisModifiable()
{
    if (!isPremierMois() || !parametresPaie().PP_Mois_Ouvert)
        return false;
    for (const F_RENSSAL& fiche : records(openFile<F_RENSSAL>(), 1)) {
        if (fiche.FP_Salaire_.CompteurCloture != 0) // by an individual closing
            return false;
    }
    return true;
}

DayNumber dernierJourRepris()
{
    DayNumber last = 0;
    for (const F_HAFF& bulletin : records(openFile<F_HAFF>(), 1)) {
        if (bulletin.HA_Date != DateSansFin && isRepris(bulletin))
            last = std::max(last, bulletin.HA_Date.get());
    }
    return last;
}

bool suitPremierMois(const Periode& avant)
{
    const Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
    if (mois.debut == avant.debut)
        return true;
    Transaction transaction;
    FileOwner owner;
    DonneesDePaie donnees;
    SalarieEnPaie salarie(owner, donnees);
    for ([[maybe_unused]] const F_SAL& each : records(salarie.salarie, 1)) {
        const RecordLock lock(salarie.salarie);
        if (!lock || !salarie.read())
            return false;
        followAnciennetes(salarie.fiche, avant, mois);
        ouvreLeMois(salarie.fiche, mois);
        // The totals of a month, a quarter or a year that was paid elsewhere are others now.
        if (!VERIFCUM_RegulariseSalarie(salarie) || !salarie.write())
            return false;
    }
    // A payslip that was closed alone has gone with its employee.
    return moveRetenues(avant, mois) && oubliePremierMois() && transaction.commit();
}

} // namespace ravo

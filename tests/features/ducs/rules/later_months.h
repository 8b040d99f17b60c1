// The sample company from February 2026 on, month by month, with what is learnt late.
#pragma once

#include "core/database/company/bases.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/entry/batch_calculation.h"
#include "core/payroll/payslips/closed_payslips.h"
#include "core/payroll/periods/period_closing.h"
#include "core/payroll/periods/period_opening.h"
#include "support/payroll/mark_printed.h"

#include <gtest/gtest.h>

namespace ravo::test {

inline void calculateMonth()
{
    FileOwner owner;
    ContexteLot lot;
    CalculParLot calcul(owner, lot);
    for ([[maybe_unused]] const F_SAL& salarie : records(owner.files().add<F_SAL>(), 1))
        calcul.BCAL_G_CalculeSalarie();
    ASSERT_TRUE(calcul.finish().echecs.isEmpty());
    markAllPrinted();
}

inline void nextMonth()
{
    calculateMonth();
    ASSERT_TRUE(closeMois().moisCloture && openNextMonth());
}

// In the history, as its window does: a contribution of the first payslip that he has in a month.
inline void correctPayslip(const QString& matricule, const Periode& mois, double more)
{
    FileOwner owner;
    ASSERT_TRUE(found(ChercheSalarie(owner.files().add<F_SAL>(), matricule)));
    DonneesDePaie donnees;
    SalarieEnPaie employee(owner, donnees);
    const std::vector<F_HAFF> payslips =
        bulletinsClotures(donnees, employee.salarie->SA_No_Salarie);
    const auto payslip = std::ranges::find_if(payslips, [&](const F_HAFF& each) {
        return each.HA_Date >= mois.debut && each.HA_Date <= mois.fin;
    });
    ASSERT_NE(payslip, payslips.end());
    std::vector<LigneCloturee> lines = lignesDuBulletin(donnees, *payslip);
    const auto line = std::ranges::find(lines, 2200, &LigneCloturee::code);
    ASSERT_NE(line, lines.end());
    line->valeurs[std::size_t(Element::MontantSalarial)] += more;
    ASSERT_FALSE(corrigeHistorique(employee, {*line}));
}

} // namespace ravo::test

// The company in February, its payslips calculated and printed, for scenarios of what follows them.
#pragma once

#include "core/payroll/entry/batch_calculation.h"
#include "employee_fixture.h"
#include "support/payroll/mark_printed.h"
#include "support/print/printed_pdf.h"

namespace ravo::test {

class FebruaryScenario : public EmployeeScenario {
protected:
    using EmployeeScenario::EmployeeScenario;

    void calculateFebruary()
    {
        user.run([] {
            FileOwner owner;
            ContexteLot lot;
            CalculParLot calcul(owner, lot);
            for ([[maybe_unused]] const F_SAL& each : records(owner.files().add<F_SAL>(), 1))
                calcul.BCAL_G_CalculeSalarie();
            ASSERT_GT(calcul.finish().calcules, 15);
        });
        markAllPrinted();
    }

    QString print()
    {
        const PrintedPdf pdf;
        user.click("Imprimer");
        EXPECT_TRUE(user.waitFor([&] { return !pdf.path().isEmpty(); }))
            << qPrintable(user.boxText());
        return pdf.text();
    }

    // On the screen of a report.
    void chooseFromJanuary()
    {
        user.choose("Période", "De date à date");
        user.fill("Du", "01/01/2026");
        user.fill("au", "28/02/2026");
    }

    void close()
    {
        while (user.screenNumber() != 0)
            user.press(Qt::Key_Escape);
    }
};

} // namespace ravo::test

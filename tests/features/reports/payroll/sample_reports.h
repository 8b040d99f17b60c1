// The payroll reports on the demonstration company, and its payslips as the files hold them.
#pragma once

#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/entry/batch_calculation.h"
#include "core/report-objects/report_kinds.h"
#include "core/session/start_up.h"
#include "features/payments/registration.h"
#include "support/core/recorded_interaction.h"
#include "support/features/report_sheet.h"
#include "support/sample/sample_fixture.h"

namespace ravo::test {

inline const Periode january{JourDepuisDate(1, 1, 2026), JourDepuisDate(31, 1, 2026)};

// In cents, by matricule.
using Amounts = std::map<QString, long long>;

inline long long sumOf(const Amounts& amounts)
{
    long long sum = 0;
    for (const auto& [key, amount] : amounts)
        sum += amount;
    return sum;
}

// Once, whatever the number of companies that a process opens.
inline void registerReports()
{
    [[maybe_unused]] static const bool once = (AtStartUp::run(), registerPayments(), true);
}

class SampleReports : public ::testing::Test {
protected:
    SampleReports() { registerReports(); }

    static std::unique_ptr<TObjetEditionGA> report(int genre, ModePeriode mode = ModePeriode::Dates)
    {
        std::unique_ptr<TObjetEditionGA> edition = createEdition(genre);
        edition->modePeriode = mode;
        edition->setPeriode(january);
        return edition;
    }

    Amounts paidInJanuary(int cumul)
    {
        Amounts paid;
        for (const F_HCUM& line : records(files.add<F_HCUM>(), 1)) {
            if (line.HU_Constante == cumul && line.HU_Date <= january.fin)
                paid[line.SA_Matricule] += cents(line.HU_ValeurCumul);
        }
        return paid;
    }

    Amounts paidInFebruary(int cumul)
    {
        Amounts paid;
        for (const F_SAL& salarie : records(files.add<F_SAL>(), 1)) {
            LIRE_SAL(files, salarie.SA_No_Salarie, LireSal::Cumuls);
            const F_CUMSAL* line = CSAL_X_Lire_Cum_sal(Get_PCumulSalarie(files), cumul);
            if (isCalculated(salarie) && line)
                paid[salarie.SA_Matricule] = cents(line->VB_.ValeurCum_.Intermediaire);
        }
        return paid;
    }

    // All but this employee.
    static void calculateFebruary(const QString& except = {})
    {
        FileOwner owner;
        ContexteLot lot;
        CalculParLot calcul(owner, lot);
        for (const F_SAL& salarie : records(owner.files().add<F_SAL>(), 1)) {
            if (salarie.SA_Matricule.text() != except)
                calcul.BCAL_G_CalculeSalarie();
        }
        ASSERT_GT(calcul.finish().calcules, 15);
    }

    RecordedInteraction user;
    OpenSample sample;
    TBaseF files;
};

} // namespace ravo::test

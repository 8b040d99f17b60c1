#include "corrected_company.h"
#include "features/payments/accounting/entry_report.h"
#include "features/reports/payroll/staff/staff_movements.h"

#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/entry/batch_calculation.h"
#include "core/payroll/events/event_entry.h"
#include "core/payroll/payslips/outdated_payslips.h"
#include "core/payroll/periods/period_opening.h"
#include "core/payroll/plan/standard_hire.h"
#include "core/report-objects/report_kinds.h"
#include "core/runtime/dates.h"
#include "core/session/start_up.h"
#include "features/dadsu/rules/declarations_base.h"
#include "features/payments/payment_reports.h"
#include "features/payments/registration.h"
#include "support/features/report_sheet.h"
#include "support/payroll/mark_printed.h"

namespace ravo::test {
namespace {

constexpr int lastMonth = 4;

QStringList linesOf(int genre, int month)
{
    [[maybe_unused]] static const bool once = (AtStartUp::run(), registerPayments(), true);
    const std::unique_ptr<TObjetEditionGA> report = createEdition(genre);
    report->modePeriode = ModePeriode::Dates;
    report->setPeriode(periodOfMonths(month, 2026, 1));
    QStringList lines;
    for (const QStringList& cells : sheetOf(*report))
        lines << cells.join(QChar(0x1f));
    return lines;
}

} // namespace

QStringList movementsOf(int month)
{
    return linesOf(GenreEdition::Mouvements, month);
}

// Those who are to be calculated, and those of whom the user is told that they are out of date.
void CorrectedCompany::calculate()
{
    FileOwner owner;
    BulletinsPerimes payslips;
    std::vector<F_SAL> outdated;
    for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
        if (payslips.estPerime(salarie))
            outdated.push_back(salarie);
    }
    payslips.finish();
    for (const F_SAL& salarie : outdated)
        EXPECT_TRUE(payslips.setBackToCalculate(salarie));
    ContexteLot lot;
    CalculParLot calcul(owner, lot, {.ignorerCalcules = true});
    for ([[maybe_unused]] const F_SAL& salarie : records(owner.files().add<F_SAL>(), 1))
        calcul.BCAL_G_CalculeSalarie();
    EXPECT_TRUE(calcul.finish().echecs.isEmpty());
}

void CorrectedCompany::closeMonth()
{
    calculate();
    markAllPrinted();
    const int month = parametresPaie().PP_MoisEnCours;
    content_.add(QString("Transfers of month %1").arg(month),
                 linesOf(GenreEdition::EtatDesPaiements, month));
    EXPECT_TRUE(closeMois().moisCloture);
}

void CorrectedCompany::play(const std::vector<const Correction*>& corrections)
{
    // It stays beside a company that is made again.
    QFile::remove(CheminBaseDAS(GSOC_CheminBase()));

    // What really happens.
    leaves("0012", JourDepuisDate(31, 3, 2026));
    Transaction hire;
    EXPECT_TRUE(hireClerk("0021") && hireClerk("0022") && hire.commit());

    for (const Correction* each : corrections) {
        if (each->look)
            each->look();
    }
    for (const Correction* each : corrections)
        each->mistake();
    if (!corrections.empty()) {
        calculate();
        markAllPrinted();
    }
    for (const Correction* each : corrections) {
        if (!each->acrossAClosing)
            each->remedy();
    }
    closeMonth();
    while (parametresPaie().PP_MoisEnCours < lastMonth) {
        EXPECT_TRUE(openNextMonth());
        if (parametresPaie().PP_MoisEnCours == 3) {
            for (const Correction* each : corrections) {
                if (each->acrossAClosing)
                    each->remedy();
            }
        }
        closeMonth();
    }
}

Everything CorrectedCompany::everything()
{
    declareTheYear(content_);
    for (int month = 2; month <= lastMonth; ++month)
        content_.add("Journal", linesOf(GenreEdition::EcrituresDetaillees, month));
    content_.add("Mouvements", linesOf(GenreEdition::Mouvements, 3));
    return content_;
}

bool hireClerk(const QString& matricule)
{
    FileOwner owner;
    return embaucheSalarie(owner.files(), {.matricule = matricule,
                                           .nom = "NOUVEAU",
                                           .salaire = 2100,
                                           .complete = [](F_RENSSAL& fiche) {
                                               fiche.FP_Etab_.Code = "   1";
                                               fiche.FP_Secu_.Numero = "1900149007021";
                                           }});
}

void leaves(const QString& matricule, DayNumber date)
{
    editEmployee(matricule, [=](SaisieSalarie& saisie) {
        saisie.changeDepart(date);
        if (date != 0 && !departReporte(saisie.fiche))
            carryDateDeDepart(saisie.fiche);
        saisie.fiche.FP_Societe_.MotifDepart = date == 0 ? "" : "59";
    });
}

} // namespace ravo::test

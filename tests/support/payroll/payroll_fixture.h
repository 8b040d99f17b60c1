// A company on the standard plan, with its two models, open in January 2026.
//
//     class Primes : public PayrollTest {};
//     TEST_F(Primes, ...)
//     {
//         hirePaid("0001", 3000);
//         enter(310, Element::MontantSalarial, 100);
//         ASSERT_TRUE(calculate());
//         EXPECT_EQ(cumul(Cumul::Brut), 3100);
//     }
#pragma once

#include "core/datamodel/records/F_GHRSAL.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/entry/batch_calculation.h"
#include "core/payroll/plan/standard_hire.h"
#include "core/runtime/dates.h"
#include "support/company/company_fixture.h"
#include "support/core/child_process.h"

namespace ravo::test {

// Unless they say otherwise the helpers work, in memory, on the employee of files().
class PayrollCompany : public OpenCompany {
public:
    explicit PayrollCompany(int annee = 2026, int mois = 1);

    // Stored, full time, from the first of the month, with an income-tax rate of 0. Answers his
    // number.
    int hirePaid(const QString& matricule, double salaire, int modele = ModeleNonCadre);
    F_RENSSAL& fiche() { return *files().add<F_RENSSAL>(); }

    // Types a value on his payslip, on a line that is added if need be.
    void enter(int rubrique, Element element, double valeur);
    void enterCumul(int numero, double valeur);
    // Stores an event that is valid on its last day.
    F_GHRSAL addEvent(const QString& nature, Periode jours, double nombre,
                      const std::function<void(F_GHRSAL&)>& adjust = {});

    // On the dates of his record, with `lot` as the owner.
    ResultatCalcul calculate(ListeResultat* resultat = nullptr);
    // Stores what is in memory.
    void save();
    // Calculates and stores every employee; files() must then select() one again.
    BilanCalcul calculateAll(const OptionsCalcul& options = {});
    // What that says of each of them; `lot` has only what it says of the last.
    QString remarksOfAll();
    // Another workstation, which holds the employee's lock for as long as it lives.
    ChildProcess holdElsewhere(const QString& matricule);

    // Rounded to 6 decimals, so they compare equal to literals. 0 when he has no such line.
    double value(int rubrique, Element element = Element::MontantSalarial);
    double cumul(int numero);
    // The value of a constant on his dates.
    double constant(const QString& code);

    // Changes to the plan. A new item is active, starts as its type does, and is in no model.
    void defineConstant(const QString& code, int type, const std::function<void(F_CST&)>& fill);
    void defineItem(int code, int type, int formule, const std::function<void(F_RUB&)>& fill = {});
    void changeItem(int code, const std::function<void(F_RUB&)>& change);
    void changeNature(const QString& code, const std::function<void(F_GHR&)>& change);
    // Gives his payslip an active line.
    LigneBulletin line(int rubrique);

    ContexteLot lot;
};

class PayrollTest : public ::testing::Test, public PayrollCompany {
protected:
    RecordedInteraction user;
};

} // namespace ravo::test

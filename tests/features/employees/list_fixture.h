// Five employees in various states, and the user in front of their lists.
#pragma once

#include "core/database/company/bases.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/histories/histories.h"
#include "core/forms/user_settings.h"
#include "core/payroll/loans/entered_amounts.h"
#include "core/session/commands.h"
#include "core/session/rights.h"
#include "features/company/registration.h"
#include "features/employees/list/list_kinds.h"
#include "features/employees/record/employee_entry.h"
#include "features/employees/registration.h"
#include "support/payroll/payroll_fixture.h"
#include "support/ui/scenario.h"
#include "toolkit/common/employee_actions.h"
#include "toolkit/fields/lists/list_field.h"
#include "toolkit/fields/lists/tree_field.h"

#include <QScopedValueRollback>
#include <QTreeWidget>

namespace ravo::test {

using ::testing::Contains;
using ::testing::ElementsAre;
using ::testing::IsEmpty;
using ::testing::Not;

class EmployeeList : public ::testing::Test, public PayrollCompany {
protected:
    EmployeeList()
    {
        currentRights() = {}; // what an earlier test denied
        registerCompanyScreens();
        registerEmployees();
        staff("0001", "MARTIN", "ADM", [](F_RENSSAL& fiche) { fiche.FP_NiveauHierarchique = 2; });
        staff("0002", "ÉTIENNE", "PROD", [](F_RENSSAL& fiche) {
            fiche.FP_MatriculeSuperieurHie = "0001";
            fiche.FP_Identite_.Confidentialite = 3;
        });
        staff("0003", "FABRE", "PROD",
              [](F_RENSSAL& fiche) { fiche.FP_Salaire_.EtaPaie = EtatPaie::Calcule; });
        staff("0004", "O'BRIEN", "",
              [](F_RENSSAL& fiche) { fiche.FP_Salaire_.EtaPaie = EtatPaie::HorsPaie; });
        staff("0005", "DURAND", "ADM", [](F_RENSSAL& fiche) { fiche.FP_Etab_.MiseEnSommeil = 1; });
    }

    void staff(const QString& matricule, const QString& nom, const QString& departement,
               const std::function<void(F_RENSSAL&)>& adjust = {})
    {
        hirePaid(matricule, 2000);
        fiche().FP_Identite_.Nom = nom;
        fiche().FP_Affectation_.Departement = departement;
        if (adjust)
            adjust(fiche());
        ASSERT_TRUE(saveSalarie(files()));
    }

    void menu(int commande)
    {
        user.run([=] { runCommand(commande); });
    }

    // The last digit of each matricule shown, in order.
    QString shown()
    {
        QString digits;
        TList2& list = *user.screen().find<TList2>();
        for (int row = 0; row < list.rowCount(); ++row) {
            const QString first = list.text(row, 0).trimmed();
            digits += (first.size() == 4 ? first : list.text(row, 1).trimmed()).right(1);
        }
        return digits;
    }

    QTreeWidget& tree()
    {
        for (QTreeWidget* view : user.screen().findChildren<QTreeWidget*>()) {
            if (view->isVisible())
                return *view;
        }
        throw std::runtime_error("no tree is shown");
    }

    void chooseNode(const QString& label)
    {
        const auto nodes = tree().findItems(label, Qt::MatchContains | Qt::MatchRecursive);
        ASSERT_THAT(nodes, Not(IsEmpty())) << label.toStdString();
        user.run([&] { tree().setCurrentItem(nodes.first()); });
    }

    void expectMessage(int number)
    {
        ASSERT_THAT(user.messages(), Not(IsEmpty()));
        EXPECT_EQ(user.messages().back(), number) << user.boxText().toStdString();
        user.click("OK");
    }

    void deny(int function, int level) { currentRights().set(function, allRights & ~(1 << level)); }

    Acompte advance(const QString& matricule, int numero = NumeroCumul::PremierAcompte)
    {
        LIRE_SAL(files(), 0, LireSal::Tout);
        select(matricule);
        return SAL_L_LitAcompte(files(), numero).value_or(Acompte{});
    }

    QScopedValueRollback<std::decay_t<decltype(currentRights())>> rights_{currentRights()};
    Scenario user;
};

} // namespace ravo::test

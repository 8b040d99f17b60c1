// A number that is emptied by mistake, or gets a digit too many, must not change the payslips
// without a word.
#include "core/datamodel/company/company.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/datamodel/records/F_PAI.h"
#include "core/payroll/constants/owner_files.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/runtime/interaction.h"
#include "core/session/commands.h"
#include "employee_fixture.h"

#include <QLineEdit>
#include <QRegularExpression>

namespace ravo::test {
namespace {

class MistypedNumbers : public EmployeeScenario {
protected:
    // Every amount that the calculation works out now, for everybody.
    static std::map<QString, double> pay()
    {
        std::map<QString, double> amounts;
        DonneesDePaie donnees;
        for (const F_SAL& each : all<F_SAL>()) {
            const QString matricule = each.SA_Matricule.text().trimmed();
            OnFile employee(matricule);
            SUPERCAL_CalculeBulletinSalarie(employee, {.dates = datesDePaie(*employee.fiche)});
            for (const F_RUB* rubrique : donnees.rubriquesActives()) {
                const LigneBulletin line(Get_PBulletinSalarie(employee), *rubrique);
                for (const Element element : {Element::MontantSalarial, Element::MontantPatronal}) {
                    if (line.has(element))
                        amounts[QString("%1 %2 %3")
                                    .arg(matricule)
                                    .arg(int(rubrique->RU_Rubrique))
                                    .arg(int(element))] = line.valeur(element);
                }
            }
        }
        return amounts;
    }

    template <class R>
    static std::vector<R> stored(int index)
    {
        std::vector<R> rows;
        for (const R& row : records(openFile<R>(), index))
            rows.push_back(row);
        return rows;
    }

    template <class R>
    static void putBack(const std::vector<R>& rows, int index)
    {
        Transaction transaction;
        const auto file = openFile<R>();
        auto next = rows.begin();
        for (R& row : records(file, index)) {
            row = *next++;
            ASSERT_TRUE(written(SMODIFIER(file)));
        }
        ASSERT_TRUE(transaction.commit());
    }

    void close()
    {
        for (int left = 9; left > 0 && user.screenNumber() != 0; --left) {
            user.press(Qt::Key_Escape);
            if (user.screenNumber() == Boite::Avertissement)
                user.click("Oui"); // give up what was typed
            else if (user.screenNumber() == Boite::Enregistrer)
                user.click("Ne pas enregistrer");
        }
        ASSERT_EQ(user.screenNumber(), 0);
    }

    // Empties that field, or puts a digit before it, and saves. False when the program asked or
    // refused.
    bool savesSilently(int command, const QString& tab, std::size_t rank, bool emptied,
                       QString& label)
    {
        user.run([=] { runCommand(command); });
        const int own = user.screenNumber();
        if (!tab.isEmpty())
            user.click(tab);
        TEditChamps& field = *user.screen().fields()[rank];
        label = field.accessibleName().isEmpty() ? field.caption() : field.accessibleName();
        user.click(field);
        if (emptied) {
            user.press(Qt::Key_A, Qt::ControlModifier);
            user.press(Qt::Key_Delete);
        } else {
            user.press(Qt::Key_Home);
            user.type("9");
        }
        user.press(Qt::Key_Tab);
        if (user.screenNumber() == own)
            user.click("Enregistrer");
        const bool silent = user.screenNumber() == 0;
        close();
        return silent;
    }
};

TEST_F(MistypedNumbers, ChangeNoPayslipWithoutAWord)
{
    static const QRegularExpression number("^[0-9][0-9 .,\u00a0\u202f]*$");
    const struct {
        int command;
        QStringList tabs;
    } screens[] = {{127, {"Période", "Calcul"}}, {129, {QString()}}};
    const std::map<QString, double> before = pay();
    const auto parameters = stored<F_PAI>(0);
    const auto constants = stored<F_CST>(1);
    int tried = 0;
    for (const auto& [command, tabs] : screens) {
        for (const QString& tab : tabs) {
            user.run([command = command] { runCommand(command); });
            if (!tab.isEmpty())
                user.click(tab);
            std::vector<std::size_t> ranks;
            for (std::size_t rank = 0; rank < std::size_t(user.screen().fields().size()); ++rank) {
                const TEditChamps* field = user.screen().fields()[rank];
                const auto* edit = field->findChild<QLineEdit*>();
                if (edit && field->isVisibleTo(&user.screen()) && field->isEnabled() &&
                    field->editable() && number.match(edit->text().trimmed()).hasMatch())
                    ranks.push_back(rank);
            }
            close();
            for (std::size_t play = 0; play < 2 * ranks.size(); ++play) {
                const bool emptied = play % 2 == 0;
                QString label;
                ++tried;
                if (!savesSilently(command, tab, ranks[play / 2], emptied, label))
                    continue;
                const std::map<QString, double> after = pay();
                int changed = 0;
                QString first;
                for (const auto& [line, amount] : before) {
                    const auto now = after.find(line);
                    if ((now == after.end() ? 0 : now->second) != amount && ++changed == 1)
                        first = line;
                }
                EXPECT_EQ(changed, 0) << label.toStdString() << (emptied ? " emptied" : " with a 9")
                                      << ", as " << first.toStdString();
                putBack(parameters, 0);
                putBack(constants, 1);
                SocieteCourante->ChargeParametres();
            }
        }
    }
    EXPECT_GT(tried, 80);
}

} // namespace
} // namespace ravo::test

// What the scenarios of training share: its screens' grids, and what is stored behind them.
#pragma once

#include "core/payroll/training/participants.h"
#include "february_fixture.h"

#include <QTableView>

namespace ravo::test {

class TrainingScenario : public FebruaryScenario {
protected:
    std::function<bool()> clicks(const QString& button)
    {
        return [this, button] {
            user.click(button);
            return user.takeErrors().isEmpty();
        };
    }

    void leave()
    {
        for (int depth = 0; depth < 6 && user.screenNumber() != 0; ++depth)
            user.press(Qt::Key_Escape);
        ASSERT_EQ(user.screenNumber(), 0) << user.boxText().toStdString();
    }

    void typeInCell(int row, const QString& column, const QString& text)
    {
        clickCell(row, column);
        user.press(Qt::Key_A, Qt::ControlModifier);
        user.type(text);
        user.press(Qt::Key_Return);
    }

    // In the grid that has this column.
    void clickCell(int row, const QString& column)
    {
        for (QTableView* view : user.screen().findChildren<QTableView*>()) {
            for (int i = 0; view->isVisible() && i < view->model()->columnCount(); ++i) {
                if (view->model()->headerData(i, Qt::Horizontal).toString() != column)
                    continue;
                const QModelIndex cell = view->model()->index(row, i);
                view->scrollTo(cell);
                user.click(*view->viewport(), view->visualRect(cell).center());
                return;
            }
        }
        FAIL() << "no column " << column.toStdString();
    }

    static std::vector<F_PARTICIPANT> participants(const char* session)
    {
        return participantsDe(ShortString<10>(session));
    }
    static Participation participation(const char* session, const char* matricule)
    {
        for (const F_PARTICIPANT& fiche : participants(session)) {
            if (fiche.SA_Matricule == matricule)
                return readParticipation(fiche);
        }
        return {};
    }
    static double cost(const Participation& participation, const char* nature)
    {
        double total = 0;
        for (const LigneDeCout& ligne : participation.couts) {
            if (ligne.nature.text().trimmed() == nature)
                total += ligne.montants[Cout::ReelIndividuel];
        }
        return total;
    }

    static double sessionCost(const char* session, const char* nature)
    {
        double total = 0;
        for (const LigneDeCout& ligne : coutsDeLaSession(session)) {
            if (ligne.nature.text().trimmed() == nature)
                total += ligne.montants[Cout::Reel];
        }
        return total;
    }

    // A session of the course on 12 and 13 January, with two employees who were paid that month.
    void openSession()
    {
        user.command("Sessions");
        user.command("Créer");
        user.fill("Code", "DSN2601");
        user.fill("Stage", "DSN");
        user.command("Enregistrer");
        user.selectRow("DSN2601");
        user.command("Participants");
        user.command("Créer");
        user.fill("Salarié", "0002");
        user.command("Enregistrer");
        user.command("Inscrire des salariés");
        user.selectRow("0003");
        user.press(Qt::Key_Return);
        leave();
    }
};

} // namespace ravo::test

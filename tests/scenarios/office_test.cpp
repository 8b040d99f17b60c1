// An accountant's office: many employees, on a database server that is not in the room.
#include "support/program/program_fixture.h"

#include "core/database/company/bases.h"
#include "core/database/sql/tables/server_database.h"
#include "core/database/transaction.h"
#include "core/payroll/plan/standard_hire.h"
#include "core/runtime/interaction.h"
#include "support/print/printed_pdf.h"

namespace ravo::test {
namespace {

class Office : public SqlServer, public ProgramTest {
protected:
    static qint64 statements()
    {
        return dynamic_cast<ServerDatabase&>(*databaseOf()).traffic().statements;
    }

    // Opens each of these, and answers how many times the server was asked something. Loading is
    // by blocks of records, so a few more times for many more people are no harm.
    std::map<QString, qint64> trips()
    {
        std::map<QString, qint64> counts;
        const auto count = [&](const char* command, const auto& act) {
            act(); // what it reads once for all is no matter
            const qint64 before = statements();
            act();
            counts[command] = statements() - before;
        };
        for (const char* list : {"Liste des salariés", "Acomptes"}) {
            count(list, [&] {
                user.command(list);
                EXPECT_GE(user.rows().size(), people_) << list;
                leave();
            });
        }
        user.command("Calculer les bulletins");
        user.click("Calculer");
        EXPECT_TRUE(user.waitFor([&] { return user.screenNumber() == Boite::Information; }, 60000));
        leave();
        count("Livre de paie", [&] {
            const PrintedPdf pdf;
            user.command("Livre de paie");
            user.click("Imprimer");
            EXPECT_TRUE(user.waitFor([&] { return !pdf.path().isEmpty(); }, 60000));
            leave();
        });
        return counts;
    }

    void leave()
    {
        for (int i = 0; i < 10 && user.screenNumber() != 0; ++i)
            user.press(Qt::Key_Escape);
    }

    void hire(int count)
    {
        TBaseF set;
        Transaction transaction;
        for (int i = 0; i < count; ++i) {
            const QString matricule = QString::number(2000 + i);
            ASSERT_TRUE(embaucheSalarie(set, {matricule, "RENFORT " + matricule, 1, 2000}));
        }
        ASSERT_TRUE(transaction.commit());
        people_ += count;
    }

    int people_ = 15; // in the sample, at least
};

// Over a network each question is a wait, and a list is filled again after each save.
TEST_F(Office, ListsAndReportsAskTheServerNoMoreForManyEmployees)
{
    const auto few = trips();
    hire(60);
    const auto many = trips();
    for (const auto& [command, count] : many) {
        EXPECT_LE(count, few.at(command) + 12) << command.toStdString();
    }
}

// At 5 ms each way a hundred questions are a second.
TEST_F(Office, WorkOnOneEmployeeAsksTheServerLittle)
{
    const auto tripsOf = [](const std::function<void()>& act) {
        const qint64 before = statements();
        act();
        return statements() - before;
    };
    hire(60);
    user.command("Calculer les bulletins");
    user.click("Calculer");
    EXPECT_TRUE(user.waitFor([&] { return user.screenNumber() == Boite::Information; }, 60000));
    leave();
    const qint64 printing = tripsOf([&] {
        user.command("Éditer les bulletins");
        user.choose("Sortie", "Un fichier PDF par salarié");
        user.click("Lancer");
        EXPECT_TRUE(
            user.waitFor([&] { return user.boxText().contains("prêts à être clôturés"); }, 60000));
    });
    leave();
    EXPECT_LE(printing, 7 * people_ + 40);

    for (const auto& [list, most] :
         {std::pair("Liste des salariés", 70), {"Saisie des bulletins", 70}}) {
        user.command(list);
        user.selectRow("AUBRY");
        user.press(Qt::Key_Return); // what it reads once for all is no matter
        user.press(Qt::Key_Escape);
        user.selectRow("BENALI");
        EXPECT_LE(tripsOf([&] { user.press(Qt::Key_Return); }), most) << list;
        EXPECT_LE(tripsOf([&] { user.press(Qt::Key_F9); }), 50) << list;
        leave();
    }
}

} // namespace
} // namespace ravo::test

// What the user is left with when a read fails, or when the server goes.
#include "core/database/company/bases.h"
#include "core/datamodel/records/F_COL.h"
#include "core/session/commands.h"
#include "features/funds/funds.h"
#include "features/payslips/printing/staff_reports.h"
#include "support/core/sandbox.h"
#include "support/database/read_faults.h"
#include "support/print/printed_pdf.h"
#include "support/program/program_fixture.h"

#include <QRegularExpression>

namespace ravo::test {
namespace {

using ::testing::Contains;
using ::testing::ElementsAre;
using ::testing::IsEmpty;

constexpr int commandeConventions = 122;

class Failures : public ProgramTest {
protected:
    void closeScreens()
    {
        user.run([this] { window().FermeEnfants(); });
        for (int left = 5; left > 0 && user.screenNumber() != 0; --left)
            user.press(Qt::Key_Escape);
    }

    // Fails every `stride`th read of `act` in turn. A read that only serves the display lets it go
    // through: `undo` answers whether it did, checks the result and undoes it. Answers how many
    // times it was stopped.
    int failReads(const std::function<void()>& prepare, const std::function<void()>& act,
                  const std::function<bool()>& undo, int stride = 1)
    {
        int stopped = 0;
        for (int rank = 1; !HasFailure(); rank += stride) {
            SCOPED_TRACE("with read " + std::to_string(rank) + " failing");
            closeScreens();
            prepare();
            std::optional<FailingRead> fault(std::in_place, rank);
            act();
            const bool reached = fault->reached();
            fault.reset();
            EXPECT_EQ(user.takeErrors().size(), int(reached));
            EXPECT_THAT(user.messages(), IsEmpty()) << user.boxText().toStdString();
            const bool done = undo();
            if (!reached) {
                EXPECT_TRUE(done);
                break;
            }
            stopped += !done;
        }
        return stopped;
    }
};

TEST_F(Failures, AReportIsWholeOrDoesNotExist)
{
    const PrintedPdf pdf;
    // Without the time of the print, which may change between two runs.
    const auto content = [&] { return pdf.text().remove(QRegularExpression(R"( à \d+:\d+)")); };
    const auto open = [this] { user.run(startEditionDesCumuls); };
    const auto print = [this] {
        const int options = user.screenNumber();
        user.click("Lancer");
        user.waitFor([&] { return user.screenNumber() == 0 || user.screenNumber() == options; });
    };
    open();
    print();
    const QString whole = content();
    ASSERT_TRUE(QFile::remove(pdf.path()));

    const auto undo = [&] {
        EXPECT_TRUE(!QFile::exists(pdf.path()) || content() == whole);
        return QFile::remove(pdf.path());
    };
    EXPECT_GT(failReads(open, print, undo, 23), 10);
}

TEST_F(Failures, AnExportIsWholeOrDoesNotExist)
{
    const auto open = [this] {
        user.run(KES_E_EditeCaisses);
        user.click("Exporter dans un fichier");
        user.file = "exports/caisses.txt";
    };
    const auto print = [this] { user.click("Imprimer"); };
    QDir().mkdir("exports");
    open();
    print();
    const QByteArray whole = contentOf(*user.file);
    ASSERT_TRUE(QFile::remove(*user.file));

    const auto undo = [&] {
        EXPECT_TRUE(QDir("exports").isEmpty() || contentOf(*user.file) == whole);
        return QFile::remove(*user.file);
    };
    EXPECT_GT(failReads(open, print, undo), whole.count('\n'));
}

TEST_F(Failures, NothingIsDeletedOnAnUnfinishedProofThatItIsUnused)
{
    const auto conventions = openFile<F_COL>();
    const auto createAgain = [&] {
        *conventions = {};
        conventions->CO_Code = "ZZZ";
        return written(SCREER(conventions));
    };
    ASSERT_TRUE(createAgain());
    const auto open = [this] {
        user.run(findCommand(commandeConventions)->run);
        user.selectRow("ZZZ");
    };
    const auto remove = [this] {
        const int list = user.screenNumber();
        user.command("Supprimer");
        if (user.screenNumber() != list)
            user.click("Supprimer");
    };
    // The test reads every employee, before the question and after it.
    EXPECT_GT(failReads(open, remove, createAgain), 2 * 18);
}

class LostServer : public SqlServer, public Failures {
protected:
    void expectOneMessage(const char* step)
    {
        EXPECT_THAT(user.takeErrors(), ElementsAre(Holds("rouvrez la société"))) << step;
        EXPECT_THAT(user.messages(), IsEmpty()) << step << user.boxText().toStdString();
    }
    void reopen()
    {
        user.file = sampleCompanyPath(SampleCompany::Demo);
        user.command("Ouvrir une société");
    }
};

TEST_F(LostServer, EachCommandSaysOnceHowToGoOnAndTheCompanyOpensAgain)
{
    user.command("Calculer les bulletins");
    stopServer();
    user.click("Calculer");
    expectOneMessage("calculation");
    closeScreens();
    user.command("Liste des salariés");
    expectOneMessage("menu");

    startServer();
    reopen();
    user.command("Liste des salariés");
    const QStringList rows = user.rows();
    EXPECT_GT(rows.size(), 10);
    stopServer();
    user.run([this] { user.screen().Reaffiche(); });
    user.press(Qt::Key_End);
    expectOneMessage("list");
    user.command("Créer");
    expectOneMessage("creation");

    startServer();
    reopen();
    user.command("Liste des salariés");
    EXPECT_EQ(user.rows(), rows);
    EXPECT_THAT(user.takeErrors(), IsEmpty());

    // What was typed can't be saved any more.
    user.press(Qt::Key_Return);
    user.fill("Prénom", "Jeanne");
    stopServer();
    startServer();
    for (int attempt = 0; attempt < 2; ++attempt) {
        user.command("Ouvrir une société");
        user.click("Enregistrer");
        user.click("Valider"); // what his histories keep
        EXPECT_THAT(user.boxText(), Says("seul « Ne pas enregistrer » permet")) << attempt;
        user.press(Qt::Key_Return);
        EXPECT_THAT(user.takeErrors(), Contains(Holds("rouvrez la société"))) << attempt;
    }
    reopen();
    user.click("Ne pas enregistrer");
    user.command("Liste des salariés");
    EXPECT_EQ(user.rows(), rows);
}

} // namespace
} // namespace ravo::test

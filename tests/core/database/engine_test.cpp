// The engine between processes, and when the disk or the program fails.
#include "core/database/engine/sqlite.h"
#include "core/database/engine_errors.h"
#include "core/database/notifications.h"
#include "core/database/transaction.h"
#include "core/platform/switches.h"
#include "core/runtime/fatal_errors.h"
#include "support/core/child_process.h"
#include "support/core/recorded_interaction.h"
#include "support/core/sandbox.h"
#include "support/database/damage.h"
#include "support/database/test_dictionary.h"
#include "support/database/write_faults.h"

#include <QThread>
#include <gmock/gmock.h>

namespace ravo::test {
namespace {

class Engine : public testing::Test {
protected:
    ~Engine() override { CrochetNotificationMoteur = nullptr; }

    std::vector<std::pair<Operation, RecordNumber>> poll()
    {
        std::vector<std::pair<Operation, RecordNumber>> changes;
        CrochetNotificationMoteur = [&](const RecordChange& change) {
            EXPECT_EQ(change.file, SNUMERONOTIF(file));
            changes.emplace_back(change.operation, change.record);
        };
        pollEngineChanges();
        return changes;
    }

    // Touches two tables, and enough pages for a commit to take several writes.
    bool hire()
    {
        const File<TestLine> lines = openFile<TestLine>();
        Transaction transaction;
        *file = {};
        file->Matricule = "B";
        if (!written(SCREER(file)))
            return false;
        for (std::uint16_t item = 1; item <= 3; ++item) {
            lines->Rubrique = item;
            if (!written(SCREER(lines)))
                return false;
        }
        return transaction.commit();
    }
    std::pair<int, int> counts() { return {SFINFO(file).used, SFINFO(openFile<TestLine>()).used}; }

    RecordedInteraction user;
    TestCompany company;
    File<TestEmployee> file = openFile<TestEmployee>();
};

TEST_F(Engine, AnotherProcessHoldsItsLockUntilItDiesAndTellsOnlyWhatItCommitted)
{
    for (const char* code : {"A", "B", "C"})
        addEmployee(file, code);
    SFIXENUMERONOTIF(file, 1);

    ChildProcess workstation([](const auto& ready) {
        ScopedBases bases;
        openBases(&bases, TestCompany::path);
        const auto theirs = openFile<TestEmployee>(&bases);
        bool done =
            found(readRecord(theirs, 1)) && found(SLOCK(theirs)) && written(SMODIFIER(theirs));
        Transaction outer(bases);
        {
            Transaction undone(bases);
            done = done && found(readRecord(theirs, 2)) && written(SMODIFIER(theirs));
        }
        done = done && found(readRecord(theirs, 3)) && written(SDETRUIRE(theirs));
        done = done && !written(SMODIFIER(theirs)) && outer.commit();
        Transaction unfinished(bases);
        done = done && found(readRecord(theirs, 2)) && written(SDETRUIRE(theirs));
        SFERMER(theirs);
        if (done)
            ready();
    });
    ASSERT_TRUE(workstation.isReady());

    readRecord(file, 1);
    EXPECT_EQ(SLOCK(file), Status::Locked);
    EXPECT_EQ(poll(), decltype(poll())({{Operation::Modify, 1}, {Operation::Delete, 3}}));

    workstation.kill();
    EXPECT_EQ(SLOCK(file), Status::Done);
    ASSERT_TRUE(written(SMODIFIER(file)));
    EXPECT_TRUE(poll().empty());
    EXPECT_EQ(matricules(file), QStringList({"A", "B"}));
}

TEST_F(Engine, ALargeBatchOrALongSilenceIsToldAsOneChange)
{
    SFIXENUMERONOTIF(file, 1);
    ScopedBases bases;
    ASSERT_TRUE(openBases(&bases, TestCompany::path));
    const auto theirs = openFile<TestEmployee>(&bases);
    const decltype(poll()) everything{{Operation::Any, 0}};

    Transaction batch(bases);
    for (int i = 0; i < 100; ++i)
        addEmployee(theirs, QString::number(i));
    ASSERT_TRUE(batch.commit());
    EXPECT_EQ(poll(), everything);

    for (int i = 0; i < 260; ++i)
        ASSERT_TRUE(written(SMODIFIER(theirs)));
    EXPECT_EQ(poll(), everything);
}

TEST_F(Engine, AKillAtAnyWriteLeavesTheOldState)
{
    addEmployee(file, "A");
    const auto unchanged = [&] { EXPECT_EQ(counts(), std::pair(1, 0)); };
    EXPECT_GT(killAtEachWrite([&] { return hire(); }, unchanged, Writes::Disk), 10);
    EXPECT_EQ(counts(), std::pair(2, 3));
    EXPECT_TRUE(user.errors.isEmpty());
}

// The crash leaves a journal, which would be played into whatever bears the company's name next,
// even into a state of it with as many commits.
TEST_F(Engine, ABackupPutBackAfterACrashIsTheBackup)
{
    constexpr int commits = 200;
    addEmployee(file, "A");
    GSOC_FermeBases();
    const QByteArray first = contentOf(TestCompany::path);
    const auto goOnFromFirst = [&](const QString& code) {
        writeFile(TestCompany::path, first);
        company.reopen();
        file = openFile<TestEmployee>();
        for (int i = 0; i < commits; ++i)
            addEmployee(file, code + QString::number(i));
        GSOC_FermeBases();
        return contentOf(TestCompany::path);
    };
    const QByteArray twin = goOnFromFirst("Y");
    const QByteArray later = goOnFromFirst("X");

    for (const auto& [backup, employees] : {std::pair(first, 1), std::pair(twin, 1 + commits)}) {
        int leftJournals = 0;
        const auto putBack = [&] {
            leftJournals += QFile::exists(QString(TestCompany::path) + "-journal");
            writeFile(TestCompany::path, backup);
            company.reopen();
            const QStringList found = matricules(openFile<TestEmployee>());
            EXPECT_EQ(found.size(), employees);
            EXPECT_FALSE(found.contains("X0") || found.contains("B"));
            GSOC_FermeBases();
            writeFile(TestCompany::path, later);
        };
        writeFile(TestCompany::path, later);
        killAtEachWrite(
            [&] {
                company.reopen();
                file = openFile<TestEmployee>();
                return hire();
            },
            putBack, Writes::Disk);
        EXPECT_GT(leftJournals, 5);
    }
}

TEST_F(Engine, WhatSomebodyAddedToAFileDoesNotRun)
{
    for (const char* code : {"A", "B", "C"})
        addEmployee(file, code);
    GSOC_FermeBases();
    const QByteArray sound = contentOf(TestCompany::path);
    const std::string table = "t" + std::to_string(TestEmployee::table().structure);
    const auto add = [&](QString script) {
        writeFile(TestCompany::path, sound);
        sqlite::Connection connection;
        ASSERT_EQ(connection.open(TestCompany::path, sqlite::Connection::ReadWrite), 0);
        ASSERT_EQ(connection.execute(script.replace("STAFF", table.c_str()).toStdString()), 0)
            << connection.lastMessage().toStdString();
    };

    add("CREATE VIEW names AS SELECT * FROM STAFF;"
        "CREATE TRIGGER gone AFTER UPDATE ON STAFF BEGIN DELETE FROM STAFF WHERE id <> new.id; "
        "END");
    company.reopen();
    file = openFile<TestEmployee>();
    ASSERT_TRUE(found(readRecord(file, 1)));
    file->Nom = "Martin";
    ASSERT_TRUE(written(SMODIFIER(file)));
    EXPECT_EQ(matricules(file), QStringList({"A", "B", "C"}));
    GSOC_FermeBases();

    for (const char* replaced :
         {"DROP TABLE base; CREATE VIEW base AS WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL"
          " SELECT i + 1 FROM n) SELECT i AS tag, i AS dictionary, i AS version, i AS tables"
          " FROM n WHERE i < 0",
          "ALTER TABLE STAFF RENAME TO kept; CREATE VIEW STAFF AS SELECT * FROM kept",
          "DROP TABLE changes; CREATE VIRTUAL TABLE changes USING fts4(serial, origin, entries)",
          "DROP TABLE STAFF; CREATE TABLE STAFF(id INTEGER PRIMARY KEY, k1 BLOB, data BLOB,"
          " one DEFAULT 1 UNIQUE ON CONFLICT REPLACE)"}) {
        add(replaced);
        EXPECT_FALSE(openBases(nullptr, TestCompany::path));
        EXPECT_EQ(TIREX_DernierRetour(), EngineError::ReplacedTable) << replaced;
    }
}

TEST_F(Engine, AKillJustAfterTheCommitLeavesTheNewStateAndTheOthersLearnOfIt)
{
    addEmployee(file, "A");
    const RecordNumber last = addEmployee(file, "C");
    SFIXENUMERONOTIF(file, 1);
    poll();

    ASSERT_TRUE(killAtMoment(Moment::AfterCommit, TestCompany::path, [&] {
        // A base of its own, or the changes would be taken for ours.
        company.reopen();
        file = openFile<TestEmployee>();
        Transaction transaction;
        return found(readRecord(file, last)) && written(SDETRUIRE(file)) && hire() &&
               transaction.commit();
    }));

    EXPECT_EQ(poll(), decltype(poll())({{Operation::Delete, last}}));
    EXPECT_EQ(matricules(file), QStringList({"A", "B"}));
    EXPECT_EQ(counts(), std::pair(2, 3));
}

TEST_F(Engine, AFailureAtAnyWriteIsReportedAndLeavesTheOldState)
{
    for (const Writes kind : {Writes::Records, Writes::Disk}) {
        const auto unchanged = [&] {
            EXPECT_THAT(user.errors.join('|').toStdString(), testing::StartsWith("-2709 : Erreur"));
            user.errors.clear();
            EXPECT_EQ(counts(), std::pair(0, 0));
        };
        EXPECT_GE(failEachWrite([&] { return hire(); }, unchanged, kind), 4);
        EXPECT_EQ(counts(), std::pair(1, 3));
        ASSERT_TRUE(deleteAllRecords(file) && GSOC_VideFichierNom("RVO52A"));
    }
}

TEST_F(Engine, AFailedReadIsNeverAnAbsence)
{
    addEmployee(file, "A");
    sqlite::Connection vandal;
    ASSERT_EQ(vandal.open(TestCompany::path, sqlite::Connection::ReadWrite), 0);
    ASSERT_EQ(vandal.execute("UPDATE t10 SET data = x'00'"), 0);

    Transaction transaction;
    EXPECT_EQ(readRecord(file, 1), Status::Failed);
    EXPECT_FALSE(transaction.commit());
    EXPECT_EQ(TIREX_DernierRetour(), EngineError::Damaged);
    EXPECT_EQ(SPREMIERE(file, 9), Status::Failed);

    GSOC_FermeBases();
    EXPECT_EQ(SPREMIERE(file, 1), Status::Failed);
    EXPECT_TRUE(SFINFO(file).failed);
    EXPECT_FALSE(written(SCREER(file)));
    EXPECT_EQ(TIREX_DernierRetour(), EngineError::BaseNotOpen);
    EXPECT_EQ(user.errors.size(), 5);
}

TEST_F(Engine, ABatchLetsAWaitingWriterInAtItsNextCommit)
{
    constexpr int saves = 5;
    const pid_t batch = fork();
    if (batch == 0) {
        company.reopen();
        const auto lines = openFile<TestLine>();
        // It counts its groups, until the other workstation has saved.
        for (Transaction group; SFINFO(openFile<TestEmployee>()).used < saves;) {
            lines->Rubrique = lines->Rubrique + 1;
            QThread::msleep(100);
            if (!written(SCREER(lines)) || !group.commitAndContinue())
                _exit(1);
        }
        _exit(0);
    }
    for (int save = 0; save < saves; ++save) {
        const int groups = counts().second;
        while (counts().second == groups)
            QThread::msleep(10);
        addEmployee(file, QString::number(save));
    }
    int outcome = -1;
    waitpid(batch, &outcome, 0);
    EXPECT_EQ(outcome, 0);
    EXPECT_LE(counts().second, 6 * saves);
}

TEST_F(Engine, ARecordThatLostItsKeyEndsTheWalkAsDamage)
{
    for (const char* code : {"A", "B", "C"})
        addEmployee(file, code);
    sqlite::Connection vandal;
    ASSERT_EQ(vandal.open(TestCompany::path, sqlite::Connection::ReadWrite), 0);
    for (const char* source : {"1", "3"}) {
        ASSERT_EQ(
            vandal.execute(std::string("UPDATE t10 SET data = (SELECT data FROM t10 WHERE id = ") +
                           source + ") WHERE id = 2"),
            0);
        EXPECT_EQ(SPREMIERE(file, 1), Status::Read);
        EXPECT_EQ(SAVANCER(file, 1), Status::Failed);
        EXPECT_EQ(SDERNIERE(file, 1), Status::Read);
        EXPECT_EQ(SRECULER(file, 1), Status::Failed);
        EXPECT_EQ(TIREX_DernierRetour(), EngineError::Damaged);
    }
}

TEST_F(Engine, ACutOrAlteredCompanyNeverHangsNorEndsTheProgram)
{
    constexpr int employees = 150;
    Transaction filling;
    for (int i = 0; i < employees; ++i)
        addEmployee(file, QString::number(i), QString::number(i % 7));
    ASSERT_TRUE(filling.commit());
    GSOC_FermeBases();

    int refused = 0;
    forEachDamage(contentOf(TestCompany::path), 400, [&](const QByteArray& content) {
        GSOC_FermeBases();
        writeFile(TestCompany::path, content);
        const auto told = [&] { return user.errors.size() + std::ssize(user.messages); };
        const auto before = told();
        const bool opens = openBases(nullptr, TestCompany::path);
        file = opens ? openFile<TestEmployee>() : File<TestEmployee>();
        if (!opens || (file && !walksEndWithin(employees + 1, file))) {
            ++refused;
            EXPECT_GT(told(), before);
        }
    });
    EXPECT_GT(refused, 50);
}

TEST_F(Engine, TheTimeSwitchTracesEachOperation)
{
    setArguments({"/TIME"});
    file = openFile<TestEmployee>();
    addEmployee(file, "A");
    SCHERCHER(file, 2);
    EXPECT_THAT(contentOf("TRACEUFILE.txt").toStdString(),
                testing::MatchesRegex("SCREER F_SAL Temps execution : [0-9.]+ sec  \r\n"
                                      "SCHERCHER F_SAL Temps .* sec   Sur index : 2\r\n"));
}

TEST(EngineErrors, EachRangeOfCodesHasItsRule)
{
    RecordedInteraction user;
    for (const int code : {0, -2722, -2960, -1500, -2416, -3002})
        EXPECT_EQ(TIREX_ControleRetour(code), code);
    ErreurMoteur().FixeAffichage(false);
    TIREX_ControleRetour(-2500);
    TIREX_ControleRetour(-2951);
    FixeErreurMoteur(nullptr);
    EXPECT_EQ(
        user.errors,
        QStringList({"-1500 : -1500",
                     "-2416 : Le dossier est saturé\n Veuillez l'agrandir au plus vite\u00a0!",
                     "-3002 : Le fichier spécifié est introuvable.",
                     "-2951 : Accès au dossier interdit !"}));
}

TEST(RecordFileDeathTest, AVerbOnAClosedFileSaysWhyAndEndsTheProgram)
{
    EXPECT_EXIT(SPREMIERE(File<TestEmployee>(), 1), testing::ExitedWithCode(1), "erreur 17");

    // The program shows its box there.
    setFatalEnding([](const FatalError& error) { _exit(error.code1); });
    EXPECT_EXIT(SPREMIERE(File<TestEmployee>(), 1), testing::ExitedWithCode(17), "erreur 17");
    setFatalEnding(nullptr);
}

} // namespace
} // namespace ravo::test

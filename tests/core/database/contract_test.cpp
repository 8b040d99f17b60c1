#include "contract.h"

#include "core/database/own-format/own_files.h"
#include "core/database/read_guard.h"
#include "core/database/transaction.h"
#include "core/database/write_turn.h"
#include "core/runtime/text_forms.h"
#include "support/core/sandbox.h"
#include "support/database/read_faults.h"
#include "support/database/sql_server.h"
#include "support/database/write_faults.h"

#include <random>

namespace ravo::test {

using enum TestEmployee::Index;

void Contract::add(const QStringList& codes)
{
    for (const QString& code : codes)
        addEmployee(file, code);
}

Status Contract::search(const QString& matricule)
{
    SVIDER(file);
    file->Matricule = matricule;
    return SCHERCHER(file, ByMatricule);
}

namespace {

class EngineStore : public Store {
public:
    File<TestEmployee> open() override { return openFile<TestEmployee>(); }
    File<TestEmployee> openElsewhere() override
    {
        EXPECT_TRUE(openBases(&other_, TestCompany::path));
        return openFile<TestEmployee>(&other_);
    }
    void restart() override { company_.reopen(); }

private:
    TestCompany company_;
    ScopedBases other_;
};

class ServerStore : public SqlServer, public EngineStore {
public:
    Status duplicateStatus() const override { return Status::Failed; }
};

class OwnFormatStore : public Store {
public:
    OwnFormatStore() { EXPECT_TRUE(opened(SCREERFICHIER(TestEmployee::table(), name, 3000))); }

    File<TestEmployee> open() override
    {
        File<TestEmployee> file;
        EXPECT_TRUE(opened(SOUVRIR(file, name)));
        SECRITUREIMMEDIATE(file, false);
        return file;
    }
    File<TestEmployee> openElsewhere() override { return open(); }

private:
    static constexpr const char* name = "SALARIE.DAT";
};

INSTANTIATE_TEST_SUITE_P(Engine, Contract, testing::Values(makeStore<EngineStore>));
INSTANTIATE_TEST_SUITE_P(Engine, CompanyContract, testing::Values(makeStore<EngineStore>));
INSTANTIATE_TEST_SUITE_P(Sql, Contract, testing::Values(makeStore<ServerStore>));
INSTANTIATE_TEST_SUITE_P(Sql, CompanyContract, testing::Values(makeStore<ServerStore>));
INSTANTIATE_TEST_SUITE_P(OwnFormat, Contract, testing::Values(makeStore<OwnFormatStore>));

bool isCleared(const RecordFile& file)
{
    return std::ranges::all_of(file.buffer(), [](auto byte) { return byte == 0; });
}

// The order of each index, written without the key builder.
std::vector<RecordNumber> expectedOrder(const std::map<RecordNumber, TestEmployee>& model,
                                        int index)
{
    const auto key = [&](RecordNumber number) {
        const TestEmployee& employee = model.at(number);
        return std::tuple(index == ByMatricule ? foldText(employee.Matricule.text())
                          : index == ByNom     ? foldText(employee.Nom.text())
                                               : QString(),
                          index == BySuperieur ? employee.Superieur.get() : 0,
                          index == BySuperieur ? -employee.Salaire : 0,
                          index == ByEntree ? employee.Entree.get() : 0, number);
    };
    std::vector<std::pair<decltype(key(0)), RecordNumber>> keyed;
    for (const auto& [number, employee] : model)
        keyed.emplace_back(key(number), number);
    std::ranges::sort(keyed);
    const auto numbers = keyed | std::views::values;
    return {numbers.begin(), numbers.end()};
}

void expectEqualToModel(const File<TestEmployee>& file,
                        const std::map<RecordNumber, TestEmployee>& model)
{
    EXPECT_EQ(SFINFO(file).used, int(model.size()));
    for (int index = 0; index <= ByEntree; ++index) {
        std::vector<RecordNumber> forward, backward;
        for (const TestEmployee& employee : records(file, index)) {
            forward.push_back(employee.NoEnreg);
            ASSERT_EQ(std::memcmp(&employee, &model.at(employee.NoEnreg), sizeof employee), 0);
        }
        for (SDERNIERE(file, index); hasRecord(file.status()); SRECULER(file, index))
            backward.insert(backward.begin(), file.recordNumber());
        EXPECT_EQ(forward, expectedOrder(model, index)) << "index " << index;
        EXPECT_EQ(backward, forward) << "index " << index;
    }
}

} // namespace

TEST_P(Contract, SearchesStopOnTheKeyOnTheNextOneOrNowhere)
{
    EXPECT_EQ(SPREMIERE(file, ByMatricule), Status::None);
    add({"D", "B", "F"});

    EXPECT_EQ(search("d"), Status::Done);
    EXPECT_EQ(file.recordNumber(), 1u);
    EXPECT_EQ(search("C"), Status::Read);
    EXPECT_EQ(file->Matricule.text(), "D");
    EXPECT_EQ(SRECULER(file, ByMatricule), Status::Read);
    EXPECT_EQ(file->Matricule.text(), "B");

    EXPECT_EQ(search("G"), Status::None);
    EXPECT_TRUE(isCleared(file));
    EXPECT_EQ(SRECULER(file, ByMatricule), Status::Read);
    EXPECT_EQ(file->Matricule.text(), "F");
    EXPECT_EQ(SAVANCER(file, ByMatricule), Status::None);
    EXPECT_EQ(SAVANCER(file, ByMatricule), Status::Read);
    EXPECT_EQ(file->Matricule.text(), "B");

    EXPECT_EQ(readRecord(file, 3), Status::Done);
    SVIDER(file);
    EXPECT_EQ(file.recordNumber(), 3u);
    EXPECT_EQ(readRecord(file, 4), Status::None);
}

TEST_P(Contract, KeysFoldCaseAndAccentsButKeepBlanks)
{
    addEmployee(file, "1", "Zoé");
    addEmployee(file, "2", "Émile");
    addEmployee(file, "3", "EMILE ");
    addEmployee(file, "4", " Zoé");
    addEmployee(file, "5", "emile");
    EXPECT_EQ(matricules(file, ByNom), QStringList({"4", "2", "5", "3", "1"}));

    file->Nom = "EMILE";
    EXPECT_EQ(SCHERCHER(file, ByNom), Status::Done);
    EXPECT_EQ(file->Nom.text(), "Émile");
}

TEST_P(Contract, EveryReadAndWriteRepositionsAllIndexes)
{
    add({"A", "C", "E", "G"});
    const auto next = [&] {
        SAVANCER(file, ByMatricule);
        return file->Matricule.text();
    };

    addEmployee(file, "B");
    EXPECT_EQ(next(), "C");
    readRecord(file, 3);
    EXPECT_EQ(next(), "G");

    // The rewrite addresses the number in the buffer, not the record last read.
    search("A");
    const TestEmployee saved = *file;
    search("G");
    *file = saved;
    file->Matricule = "D";
    EXPECT_EQ(SMODIFIER(file), Status::Done);
    EXPECT_EQ(next(), "E");
    EXPECT_EQ(matricules(file), QStringList({"B", "C", "D", "E", "G"}));
}

TEST_P(Contract, AWalkSeesWhatOthersWriteAheadOfIt)
{
    add({"A", "B", "C", "E", "F"});
    for (const File<TestEmployee>& writer : {store->open(), store->openElsewhere()}) {
        search("A");
        SAVANCER(file, ByMatricule);
        SAVANCER(file, ByMatricule);
        addEmployee(writer, "D");
        SAVANCER(file, ByMatricule);
        EXPECT_EQ(file->Matricule.text(), "D");
        SRECULER(file, ByMatricule);
        EXPECT_EQ(SDETRUIRE(writer), Status::None);
        EXPECT_TRUE(isCleared(writer));
        SAVANCER(file, ByMatricule);
        EXPECT_EQ(file->Matricule.text(), "E");
    }
}

TEST_P(Contract, AnOverlongStringIsCutToItsField)
{
    file->Matricule = "0123456789";
    file.data()[0] = 200;
    ASSERT_EQ(SCREER(file), Status::Done);
    EXPECT_EQ(search("0123456789"), Status::Done);
    EXPECT_EQ(file.data()[0], 10);
}

TEST_P(Contract, ALockReadsTheRecordAgain)
{
    add({"A", "B"});
    const File<TestEmployee> other = store->openElsewhere();
    search("A");
    readRecord(other, 1);
    {
        const RecordLock lock(other);
        ASSERT_TRUE(lock);
        other->Nom = "Changé";
        ASSERT_EQ(SMODIFIER(other), Status::Done);
        SAVANCER(other, ByMatricule);
    }
    EXPECT_EQ(SLOCK(file), Status::Done);
    EXPECT_EQ(file->Nom.text(), "Changé");
    EXPECT_EQ(SUNLOCK(file), Status::Done);

    search("B");
    ASSERT_TRUE(written(SDETRUIRE(other)));
    EXPECT_EQ(SLOCK(file), Status::Gone);
}

TEST_P(Contract, RandomChangesLeaveEveryIndexInOrder)
{
    std::mt19937 random(2026);
    const QStringList names{"", "Émile", "EMILE", "emilie", " Zoé", "Zoe", "Çà", "CA", "Noël "};
    std::map<RecordNumber, TestEmployee> model;
    const auto shuffleFields = [&](int step) {
        if (file->Matricule.isEmpty() || random() % 2)
            file->Matricule = QString("%1-%2").arg(random() % 1000).arg(step);
        file->Nom = names[random() % names.size()];
        file->Superieur = std::uint16_t(random() % 5 * 16000);
        file->Entree = Day(DayNumber(int(random() % 200) * 100 - 10000));
        file->Salaire = (int(random() % 40) - 20) * 12.5 + 0.25;
    };

    SBLOQUER(file, true);
    Transaction transaction(file);
    for (int step = 0; step < 4000; ++step) {
        const int choice = model.empty() ? 0 : int(random() % 4);
        *file =
            choice < 2 ? TestEmployee() : std::next(model.begin(), random() % model.size())->second;
        if (choice == 3) {
            model.erase(file.recordNumber());
            ASSERT_EQ(SDETRUIRE(file), Status::None);
            continue;
        }
        shuffleFields(step);
        ASSERT_EQ(choice < 2 ? SCREER(file) : SMODIFIER(file), Status::Done);
        model[file.recordNumber()] = *file;
    }
    expectEqualToModel(file, model);
    ASSERT_TRUE(transaction.commit());
    SBLOQUER(file, false);

    SFERMER(file);
    store->restart();
    expectEqualToModel(store->open(), model);
}

TEST_P(CompanyContract, ADuplicateKeyIsRefusedAndChangesNothing)
{
    add({"é", "B"});
    SVIDER(file);
    file->Matricule = "E";
    EXPECT_EQ(SCREER(file), store->duplicateStatus());
    EXPECT_EQ(file->Numero, 0);

    search("B");
    file->Matricule = "É";
    EXPECT_FALSE(written(SMODIFIER(file)));
    EXPECT_EQ(matricules(file), QStringList({"B", "é"}));
}

TEST_P(CompanyContract, NumbersAndCountersAreNeverGivenTwice)
{
    add({"A", "B"});
    EXPECT_EQ(file->Numero, 2);
    file->Matricule = "C";
    file->Numero = 40;
    ASSERT_EQ(SCREER(file), Status::Done);
    EXPECT_EQ(file->Numero, 40);
    const TestEmployee deleted = *file;
    ASSERT_TRUE(written(SDETRUIRE(file)));

    *file = deleted;
    EXPECT_FALSE(written(SMODIFIER(file)));
    EXPECT_FALSE(written(SDETRUIRE(file)));
    EXPECT_EQ(SCHERCHER(file, 0), Status::None);

    store->restart();
    file = store->open();
    EXPECT_EQ(addEmployee(file, "D"), 4u);
    EXPECT_EQ(file->Numero, 41);
    EXPECT_EQ(SFINFO(file).freePlaces, 500);
}

TEST_P(CompanyContract, AWalkGoesOnPastWhatItDeletesOrRewrites)
{
    Transaction transaction(file);
    for (int i = 10; i < 100; ++i)
        addEmployee(file, QString::number(i), "Même nom");
    int visited = 0;
    for (TestEmployee& employee : records(file, ByNom)) {
        ASSERT_EQ(employee.Matricule.text().toInt(), 10 + visited);
        employee.Salaire = 1;
        ASSERT_TRUE(written(++visited % 3 ? SDETRUIRE(file) : SMODIFIER(file)));
    }
    EXPECT_EQ(visited, 90);
    EXPECT_EQ(SFINFO(file).used, 30);
}

TEST_P(CompanyContract, AnInnerRollbackKeepsTheOuterWork)
{
    QStringList actions;
    Transaction outer(file);
    add({"A", "D"});
    outer.afterCommit([&] { actions << "outer"; });
    {
        Transaction inner(file);
        add({"B", "C"});
        inner.afterCommit([&] { actions << "undone"; });
        search("A");
        SAVANCER(file, ByMatricule);
    }
    SAVANCER(file, ByMatricule);
    EXPECT_EQ(file->Matricule.text(), "D");

    Transaction kept(file);
    add({"E"});
    kept.afterCommit([&] { actions << "inner"; });
    ASSERT_TRUE(kept.commit());
    EXPECT_TRUE(actions.isEmpty());
    ASSERT_TRUE(outer.commit());
    EXPECT_EQ(actions, QStringList({"outer", "inner"}));
    EXPECT_EQ(matricules(store->openElsewhere()), QStringList({"A", "D", "E"}));
}

TEST_P(CompanyContract, AFailedWriteSinksItsTransactionEvenIfIgnored)
{
    Transaction batch(file);
    add({"A"});
    {
        Transaction one(file);
        add({"B"});
        const FailingWrite fault(1);
        EXPECT_FALSE(written(SDETRUIRE(file)));
        EXPECT_FALSE(written(SDETRUIRE(file)));
        EXPECT_FALSE(one.commit());
    }
    add({"C"});
    EXPECT_TRUE(user.errors.isEmpty()) << "no dialog inside a transaction";
    EXPECT_TRUE(batch.commit());
    EXPECT_EQ(user.errors.size(), 1);
    EXPECT_EQ(matricules(file), QStringList({"A", "C"}));
}

TEST_P(Contract, AGuardRemembersAnyFailedReadAndTheUserIsToldOnce)
{
    add({"A", "B"});
    const auto readsAll = [&] {
        const ReadGuard reads;
        matricules(file);
        SFINFO(file);
        if (found(search("B")))
            const RecordLock lock(file);
        EXPECT_FALSE(ReadGuard().failed()) << "a later guard starts afresh";
        return !reads.failed();
    };
    EXPECT_EQ(failEachRead(readsAll, [&] { EXPECT_EQ(std::exchange(user.errors, {}).size(), 1); }),
              6);

    const ReadGuard reads;
    for (int twice = 0; twice < 2; ++twice) {
        const FailingRead fault(1);
        EXPECT_EQ(SPREMIERE(file, ByMatricule), Status::Failed);
    }
    if (file.database()) {
        EXPECT_TRUE(found(search("A")));
        EXPECT_FALSE(written(SDETRUIRE(file)));
    }
    EXPECT_EQ(std::exchange(user.errors, {}).size(), 1);
}

TEST_P(CompanyContract, AWriterWhoWaitsIsToldAndATrialNeverWaits)
{
    struct Waiting : RecordedInteraction {
        bool showProgress(const QString& label, int, int) override
        {
            shown = label;
            return whenShown();
        }
        std::function<bool()> whenShown;
        QString shown;
    } waiting;
    const File<TestEmployee> other = store->openElsewhere();
    Transaction theirs(other);
    {
        const WithoutWaiting trial;
        EXPECT_TRUE(Transaction(file).failed());
    }
    EXPECT_EQ(waiting.shown + waiting.errors.join(' '), "");

    waiting.whenShown = [] { return false; };
    EXPECT_FALSE(written(SCREER(file)));
    EXPECT_EQ(waiting.errors.size(), 1);

    waiting.whenShown = [&] { return theirs.commit(); };
    EXPECT_TRUE(written(SCREER(file)));
    EXPECT_TRUE(waiting.shown.contains("autre poste"));
}

TEST_P(CompanyContract, ALockOutlivesItsVariableAndItsTransaction)
{
    add({"A"});
    const File<TestEmployee> other = store->openElsewhere();
    readRecord(other, 1);
    {
        const RecordLock lock(other);
        EXPECT_EQ(RecordLock(file).status(), Status::Locked);
        SAVANCER(other, ByMatricule);
    }
    readRecord(other, 1);
    ASSERT_EQ(SLOCK(file), Status::Done);
    SFERMER(file);
    EXPECT_EQ(SLOCK(other), Status::Locked);

    file = store->open();
    search("A");
    EXPECT_TRUE(RecordLock(file));
    EXPECT_EQ(SLOCK(other), Status::Locked) << "the guard leaves a lock that it did not take";

    Transaction transaction(file);
    EXPECT_EQ(SUNLOCK(file), Status::Done);
    EXPECT_EQ(SLOCK(other), Status::Locked);
    ASSERT_TRUE(transaction.commit());
    EXPECT_EQ(SLOCK(other), Status::Done);
}

} // namespace ravo::test

// What only a company on a server does: connecting, sharing, stored requests and exports.
#include "core/database/sql/server/installation.h"
#include "core/database/sql/sql_verbs.h"
#include "core/database/sql/tables/schema_script.h"
#include "core/database/sql/tables/server_database.h"
#include "core/database/sql/tables/table_export.h"
#include "core/database/transaction.h"
#include "core/database/write_turn.h"
#include "core/platform/switches.h"
#include "core/runtime/dates.h"
#include "core/runtime/trace.h"
#include "support/core/child_process.h"
#include "support/core/recorded_interaction.h"
#include "support/core/sandbox.h"
#include "support/database/sql_server.h"
#include "support/database/test_dictionary.h"

#include <QDirIterator>

namespace ravo::test {
namespace {

using namespace ::testing;
using enum TestEmployee::Index;

constexpr int messageNoConnection = 4;

class OnServer : public Test, public SqlServer {
protected:
    QVariant sql(const QString& statement) const { return runSql("DEMO", statement); }
    static ServerDatabase& base() { return dynamic_cast<ServerDatabase&>(*databaseOf()); }

    Status search(const QString& matricule, bool reloadOnMiss = false)
    {
        SVIDER(file);
        file->Matricule = matricule;
        return SCHERCHER(file, ByMatricule, reloadOnMiss);
    }

    File<TestEmployee> openElsewhere()
    {
        EXPECT_TRUE(openBases(&other, TestCompany::path));
        return openFile<TestEmployee>(&other);
    }

    // The errors shown since the last call, as one text.
    std::string told() { return std::exchange(user.errors, {}).join('\n').toStdString(); }

    RecordedInteraction user;
    TestCompany company;
    ScopedBases other;
    File<TestEmployee> file = openFile<TestEmployee>();
};

TEST_F(OnServer, AnotherProcessHoldsItsLockAndLosesItWhenKilled)
{
    addEmployee(file, "A", "Avant");
    ChildProcess workstation([&](const auto& ready) {
        const File<TestEmployee> theirs = openElsewhere();
        if (!found(readRecord(theirs, 1)) || SLOCK(theirs) != Status::Done)
            return;
        theirs->Nom = "Validé";
        if (!written(SMODIFIER(theirs)))
            return;
        const Transaction unfinished(theirs);
        theirs->Nom = "Perdu";
        if (written(SMODIFIER(theirs)) && SPREPARERBOOLEAN(theirs, {"SELECT true", {}}))
            ready();
    });
    ASSERT_TRUE(workstation.isReady());
    EXPECT_EQ(SLOCK(file), Status::Locked);
    EXPECT_EQ(search("A"), Status::Done);
    EXPECT_EQ(file->Nom.text(), "Validé");

    workstation.kill();
    // The server takes a moment to see that its client is gone.
    for (const QDeadlineTimer patience(30'000); SLOCK(file) == Status::Locked;)
        ASSERT_FALSE(patience.hasExpired());
    EXPECT_EQ(file.status(), Status::Done);
    EXPECT_EQ(file->Nom.text(), "Validé");
}

TEST_F(OnServer, LocksTakenAheadRespectOthersAndEndWithTheTransaction)
{
    constexpr RecordNumber employees = 30, heldElsewhere = 12, last = 20;
    for (RecordNumber number = 1; number <= employees; ++number)
        addEmployee(file, QString::number(number));
    const File<TestEmployee> theirs = openElsewhere();
    ASSERT_TRUE(found(readRecord(theirs, heldElsewhere)));
    ASSERT_EQ(SLOCK(theirs), Status::Done);

    Transaction batch(file);
    for (RecordNumber number = 1; number <= last; ++number) {
        ASSERT_TRUE(found(readRecord(file, number)));
        EXPECT_EQ(RecordLock(file).status(),
                  number == heldElsewhere ? Status::Locked : Status::Done);
    }
    ASSERT_TRUE(batch.commit());
    EXPECT_EQ(sql("SELECT count(*) FROM pg_locks WHERE locktype = 'advisory'"), 1);
}

TEST_F(OnServer, SimultaneousCreationsGetDifferentNumbers)
{
    constexpr int each = 60;
    const pid_t child = fork();
    const File<TestEmployee> mine = child == 0 ? openElsewhere() : file;
    addEmployee(mine, child == 0 ? "enfant" : "parent");
    for (const QDeadlineTimer patience(30'000); SFINFO(mine).used < 2 && !patience.hasExpired();)
        continue;
    for (int i = 1; i < each; ++i)
        addEmployee(mine, QString("%1-%2").arg(child == 0).arg(i));
    if (child == 0)
        _exit(HasFailure());

    int outcome = -1;
    waitpid(child, &outcome, 0);
    EXPECT_EQ(outcome, 0);
    EXPECT_EQ(sql("SELECT count(DISTINCT Numero) FROM T_SAL"), 2 * each);
    EXPECT_EQ(SFINFO(file).used, 2 * each);
}

TEST_F(OnServer, OthersAreToldOfCommittedChangesOnly)
{
    addEmployee(file, "A");
    SFIXENUMERONOTIF(file, 1);
    EXPECT_THAT(base().pollChanges(), IsEmpty());

    const File<TestEmployee> theirs = openElsewhere();
    readRecord(theirs, 1);
    theirs->Nom = "Changé";
    ASSERT_TRUE(written(SMODIFIER(theirs)));
    {
        const Transaction undone(theirs);
        ASSERT_TRUE(written(SDETRUIRE(theirs)));
    }
    EXPECT_THAT(base().pollChanges(),
                ElementsAre(RecordChange{base().handle(), 5, Operation::Modify, 1}));

    Transaction batch(theirs);
    for (int i = 0; i < 40; ++i)
        addEmployee(theirs, QString::number(i));
    ASSERT_TRUE(batch.commit());
    EXPECT_THAT(base().pollChanges(), ElementsAre(RecordChange{base().handle(), 5}));
}

TEST_F(OnServer, TextsThatLookLikeSqlAreOnlyEverValues)
{
    const QStringList codes{"\"},{\\", "%2", "'", "'';--", "--", ";", "?", "NULL"};
    for (const QString& code : codes)
        addEmployee(file, code, code + " L'été ");
    company.reopen();
    file = openFile<TestEmployee>();
    EXPECT_EQ(matricules(file), codes);

    writeFile("REQUETES/SQL12.TXT", "SELECT * FROM T_SAL WHERE Matricule = '%1' OR Nom = '%2'");
    for (const QString& code : codes) {
        GSOC_ExecuteRequeteStockee(nullptr, file, 12, {code, "' OR 1=1 --"});
        EXPECT_EQ(matricules(file), QStringList(code));
        EXPECT_EQ(search(code), Status::Done);
        EXPECT_EQ(file->Nom.text(), code + " L'été ");
    }
}

TEST_F(OnServer, AFailureOnTheSecondTableOfAWriteChangesNothing)
{
    addEmployee(file, "A");
    sql("ALTER TABLE T_COMPTEURS ADD CHECK (Dernier < 2)");
    SVIDER(file);
    file->Matricule = "B";
    EXPECT_EQ(SCREER(file), Status::Failed);
    EXPECT_THAT(told(), HasSubstr("refusé"));
    EXPECT_EQ(file->Numero, 0);
    EXPECT_EQ(sql("SELECT count(*) FROM T_SAL"), 1);
    EXPECT_EQ(matricules(file), QStringList("A"));

    // A row that was deleted behind the program's back.
    search("A");
    sql("DELETE FROM T_SAL");
    file->Nom = "Disparu";
    EXPECT_EQ(SMODIFIER(file), Status::Failed);
    EXPECT_THAT(told(), HasSubstr("inexistant"));
}

TEST_F(OnServer, ARewriteSendsOnlyWhatChangedAndKeysCanBeExchanged)
{
    addEmployee(file, "A", "Premier");
    addEmployee(file, "B", "Second");
    const qint64 generation = sql("SELECT Generation FROM T_BASE").toLongLong();
    ASSERT_EQ(SMODIFIER(file), Status::Done);
    EXPECT_EQ(sql("SELECT Generation FROM T_BASE"), generation);

    sql("UPDATE T_SAL SET Numero = 77");
    file->Nom = "Deuxième";
    ASSERT_EQ(SMODIFIER(file), Status::Done);
    EXPECT_EQ(sql("SELECT Nom || Numero FROM T_SAL WHERE Matricule = 'B' AND Entree IS NULL"),
              "Deuxième77");

    Transaction transaction;
    for (const auto& [number, code] : {std::pair{1, "X"}, {2, "A"}, {1, "B"}}) {
        readRecord(file, number);
        file->Matricule = code;
        ASSERT_EQ(SMODIFIER(file), Status::Done);
    }
    ASSERT_TRUE(transaction.commit());
    EXPECT_EQ(matricules(openElsewhere(), 0), QStringList({"B", "A"}));
}

TEST_F(OnServer, ARewriteKeepsWhatAnotherWorkstationChangedMeanwhile)
{
    const auto stored = [&] { return sql("SELECT Nom || Salaire FROM T_SAL").toString(); };
    addEmployee(file, "A", "Premier");
    const File<TestEmployee> theirs = openElsewhere();
    readRecord(theirs, 1);
    theirs->Salaire = 40;
    ASSERT_EQ(SMODIFIER(theirs), Status::Done);
    file->Nom = "Deuxième";
    ASSERT_EQ(SMODIFIER(file), Status::Done);
    EXPECT_EQ(stored(), "Deuxième40");

    // What was taken back is no longer stored, and is written again.
    {
        Transaction abandoned;
        file->Nom = "Troisième";
        ASSERT_EQ(SMODIFIER(file), Status::Done);
    }
    ASSERT_EQ(SMODIFIER(file), Status::Done);
    EXPECT_THAT(stored().toStdString(), StartsWith("Troisième"));
}

TEST_F(OnServer, AnInnerRollbackAlsoUndoesWhatTheServerHasReceived)
{
    const auto stored = [&] { return SPREPARERDOUBLE(file, {"SELECT count(*) FROM T_SAL", {}}); };
    Transaction outer;
    addEmployee(file, "A", "Gardé");
    {
        Transaction inner;
        addEmployee(file, "B");
        EXPECT_EQ(stored(), 2);
        SPROCEDURESTOCKEE(file, {"UPDATE T_SAL SET Numero = ?", {50}});
        search("A");
        EXPECT_EQ(file->Numero, 50);
        ASSERT_TRUE(written(SDETRUIRE(file)));
        addEmployee(file, "C");
    }
    EXPECT_EQ(matricules(file), QStringList("A"));
    ASSERT_TRUE(outer.commit());
    EXPECT_EQ(sql("SELECT string_agg(Nom || Numero, ',') FROM T_SAL"), "Gardé1");
}

TEST_F(OnServer, ARequestFillsItsFilesOnceAndAgainWhenTheyChange)
{
    const File<TestChild> children = openFile<TestChild>();
    for (const char* code : {"C", "A", "B"}) {
        addEmployee(file, code, "Nom");
        *children = {{}, std::uint16_t(file->Numero), code};
        ASSERT_TRUE(written(SCREER(children)));
    }
    const RecordFile both[] = {file, children};
    const qint64 before = base().traffic().rowsRead;
    SPREPARERBATCH(both, {"SELECT s.NoEnreg AS F_SAL_NoEnreg, Matricule, Numero AS Salaire,"
                          " IsNull(Superieur, 0) AS Superieur, e.* FROM T_SAL s"
                          " JOIN T_ENF e ON Salarie = Numero WHERE Matricule <> ?",
                          {"B"}});
    EXPECT_EQ(base().traffic().rowsRead, before);
    EXPECT_EQ(matricules(file), QStringList({"A", "C"}));
    EXPECT_EQ(SFINFO(children).used, 2);
    EXPECT_EQ(SFINFO(children, true).used, 3);
    EXPECT_EQ(base().traffic().rowsRead - before, 3) << "two rows and a count";

    // Fields that the request left out or made up are not written back.
    search("A");
    EXPECT_EQ(file->Salaire, 2);
    file->Superieur = 9;
    ASSERT_TRUE(written(SMODIFIER(file)));
    EXPECT_EQ(sql("SELECT Nom || Superieur || Salaire FROM T_SAL WHERE Matricule = 'A'"), "Nom90");

    const File<TestEmployee> theirs = openElsewhere();
    readRecord(theirs, 1);
    theirs->Matricule = "AA";
    ASSERT_TRUE(written(SMODIFIER(theirs)));
    SAVANCER(file, ByMatricule);
    EXPECT_EQ(file->Matricule.text(), "AA");
    EXPECT_EQ(search("B"), Status::None);
    EXPECT_EQ(search("B", true), Status::Done);

    SqlRequest byKey{"SELECT * FROM T_SAL WHERE ", {}};
    SPREPARER(file, byKey += SGETPRIMARYKEYONFILE(file));
    EXPECT_EQ(matricules(file), QStringList("B"));
    SPREPARER(file, {"SELECT TOP 0 * FROM T_SAL", {}});
    EXPECT_EQ(SPREMIERE(file, 0), Status::None);

    SPREPARER(file, {"SELECT NoEnreg, Matricule FROM T_SAL WHERE Matricule = 'A'", {}});
    SVIDER(file);
    file->Nom = "Nom";
    EXPECT_EQ(SCHERCHER(file, ByNom, true), Status::Done);
    EXPECT_EQ(matricules(file), QStringList({"A", "AA", "B"})) << "every record of the key";
    EXPECT_TRUE(contentOf("REQUETES/FILESQL.LOG").contains("F_SAL / Nom ; Superieur"));
    EXPECT_EQ(told(), "");

    SPREPARER(file, {"SELECT * FROM T_ABSENTE", {}});
    EXPECT_EQ(SPREMIERE(file, 1), Status::Failed);
    SPREPARERDOUBLE(file, {"SELECT 1 / 0", {}});
    EXPECT_EQ(StatutFichier(), Status::Failed);
    EXPECT_EQ(user.errors.size(), 2);
}

TEST_F(OnServer, AVariableMayHaveAnIndexAndRecordsOfItsOwn)
{
    std::vector<Operation> followed;
    CrochetApresEcritureSQL = [&](int, Operation operation, const RecordFile&) {
        followed.push_back(operation);
    };
    SFIXESUIVI(file, FollowUp::Creation, 5);
    addEmployee(file, "B", "Martin");
    addEmployee(file, "C", "Durand");
    const int nomThenMatricule[] = {2, 1};
    SADDINDEX(file, nomThenMatricule);
    file->Matricule = "A";
    file->Nom = "Martin";
    ASSERT_EQ(SCREER(file, WriteMode::MemoryOnly), Status::Done);
    EXPECT_EQ(matricules(file, 5), QStringList({"C", "A", "B"}));
    search("B");
    ASSERT_EQ(SDETRUIRE(file, WriteMode::MemoryOnly), Status::None);
    EXPECT_EQ(matricules(file, 5), QStringList({"C", "A"}));
    EXPECT_EQ(matricules(openFile<TestEmployee>()), QStringList({"B", "C"}));

    search("C");
    file->Nom = "Petit";
    ASSERT_EQ(SMODIFIER(file, WriteMode::MemoryOnly), Status::Done);
    ASSERT_EQ(SMODIFIER(file), Status::Done);
    EXPECT_EQ(sql("SELECT Nom FROM T_SAL WHERE Matricule = 'C'"), "Petit");
    EXPECT_THAT(followed, ElementsAre(Operation::Create, Operation::Create));
    CrochetApresEcritureSQL = {};
}

TEST_F(OnServer, AValueThatDoesNotFitItsFieldIsReported)
{
    addEmployee(file, "A");
    sql("UPDATE T_SAL SET Entree = '2100-01-01'");
    company.reopen();
    EXPECT_EQ(SPREMIERE(openFile<TestEmployee>(), 0), Status::Failed);
    EXPECT_THAT(told(), HasSubstr("limites"));
}

TEST_F(OnServer, ALostConnectionAndAStoppedServerAreNeverAnEmptyList)
{
    addEmployee(file, "A");
    sql("SELECT pg_terminate_backend(pid, 30000) FROM pg_stat_activity"
        " WHERE datname = 'DEMO' AND pid <> pg_backend_pid()");
    EXPECT_EQ(SPREMIERE(file, ByMatricule), Status::Failed);
    EXPECT_THAT(told(), HasSubstr("interrompue"));
    EXPECT_EQ(SCREER(file), Status::Failed);
    EXPECT_TRUE(SFINFO(file).failed);
    EXPECT_EQ(SPREMIERE(openFile<TestChild>(), 1), Status::Failed) << "a file still opens";
    EXPECT_EQ(told(), "") << "the user is told once";

    company.reopen();
    EXPECT_EQ(matricules(openFile<TestEmployee>()), QStringList("A"));
    stopServer();
    EXPECT_FALSE(openBases(nullptr, TestCompany::path));
    EXPECT_THAT(user.messageNumbers(), ElementsAre(messageNoConnection));
}

TEST_F(OnServer, ASilentServerEndsTheWaitButASlowOneDoesNot)
{
    Watchdog::setPatience(std::chrono::seconds(1));
    company.reopen();
    file = openFile<TestEmployee>();
    EXPECT_TRUE(SPREPARERBOOLEAN(file, {"SELECT true FROM pg_sleep(2.5)", {}}));

    freezeServer();
    EXPECT_EQ(SPREMIERE(file, ByMatricule), Status::Failed);
    EXPECT_THAT(told(), HasSubstr("rouvrez la société"));
    Watchdog::setPatience(std::chrono::seconds(5));
}

TEST_F(OnServer, AnUnchangedRewriteDoesNotWaitForTheWriters)
{
    addEmployee(file, "A");
    const Transaction writer(openElsewhere());
    const WithoutWaiting hurry;
    EXPECT_EQ(SMODIFIER(file), Status::Done);
    file->Nom = "Changé";
    EXPECT_EQ(SMODIFIER(file), Status::Failed);
}

TEST_F(OnServer, PasswordsAreCheckedAndNeverWrittenInTheClear)
{
    const QString secret = "Sésame; ouvre-toi = plus de vingt lettres";
    sql("CREATE ROLE paie SUPERUSER LOGIN PASSWORD '" + secret + "'");
    setArguments({"/DEBUGW", "/DEV"});
    ASSERT_TRUE(DEBUGW_Initialise());
    const auto opensWith = [&](const QString& password) {
        user.messages.clear();
        EXPECT_TRUE(connectionItems("DEMO")
                        .GSOC_ChaineAvecMotDePasse("paie", password)
                        .GSOC_CreeFichierConnexion("PAIE.RVB"));
        return openBases(&other, "PAIE.RVB");
    };
    EXPECT_FALSE(opensWith(secret + '!'));
    EXPECT_THAT(user.messageNumbers(), ElementsAre(messageNoConnection));
    EXPECT_FALSE(opensWith(""));
    EXPECT_THAT(user.messageNumbers(), ElementsAre(9, messageNoConnection));
    EXPECT_TRUE(opensWith(secret));
    EXPECT_EQ(GSOC_CatalogueBase(&other), "DEMO");
    EXPECT_FALSE(QFile::permissions("PAIE.RVB") & (QFile::ReadOther | QFile::WriteOther));

    QByteArray written;
    for (QDirIterator files(".", QDir::Files, QDirIterator::Subdirectories); files.hasNext();)
        written += contentOf(files.next());
    EXPECT_TRUE(contentOf("REQUETES/FILESQL.LOG").contains("password authentication failed"));
    EXPECT_FALSE(written.contains("ouvre-toi"));
    setArguments({});
    DEBUGW_Initialise();
}

TEST_F(OnServer, TheAdministrationsPasswordIsAskedForARefusedAccountOfTheInstalledServerOnly)
{
    QStringList asked;
    setSqlPasswordPrompt([&](const QString&, const QString& server) -> std::optional<QString> {
        asked << server;
        return std::nullopt;
    });
    const auto forget = qScopeGuard([] { setSqlPasswordPrompt({}); });
    const auto opens = [&](const TStringConnection& items) {
        user.messages.clear();
        SqlConnection session;
        return connectAskingPassword(items, [&](const TStringConnection& way) {
                   return session.open(way) ? 0 : session.error();
               }) == 0;
    };
    sql("CREATE ROLE paie LOGIN PASSWORD 'juste'");
    const auto refused = connectionItems("DEMO").GSOC_ChaineAvecMotDePasse("paie", "faux");
    EXPECT_FALSE(opens(refused));
    EXPECT_EQ(asked, QStringList(refused.value(ConnectionKey::Server)));
    // A company that is gone, or a server that is full, has nothing to do with the account.
    EXPECT_FALSE(opens(connectionItems("PERDUE")));
    sql("CREATE ROLE complet LOGIN PASSWORD 'juste' CONNECTION LIMIT 0");
    EXPECT_FALSE(opens(connectionItems("DEMO").GSOC_ChaineAvecMotDePasse("complet", "juste")));
    EXPECT_EQ(asked.size(), 1);

    TStringConnection received = refused;
    received.set(ConnectionKey::Server, refused.value(ConnectionKey::Server) + "/.");
    EXPECT_FALSE(opens(received));
    ASSERT_EQ(user.messages.size(), 1u);
    EXPECT_TRUE(user.messages.front().text().contains("/."));
    EXPECT_EQ(asked.size(), 1);

    TStringConnection library = connectionItems("DEMO");
    library.set(ConnectionKey::Driver, "./recu/logo.png");
    EXPECT_TRUE(library.GSOC_CreeFichierConnexion("RECUE.RVB"));
    EXPECT_FALSE(openBases(&other, "RECUE.RVB"));
}

TEST_F(OnServer, AMissingDriverIsNamedAtTheStart)
{
    writeFile("SERVEUR.INI", "[CONNECTION SQL]\nProvider=Inconnu\n");
    EXPECT_EXIT(ADO_InitialiseBase(), ExitedWithCode(1), "Erreur fatale.*Inconnu");
}

TEST_F(OnServer, AFailedCreationDropsOnlyWhatItMade)
{
    addEmployee(file, "A");
    QDir().mkdir("autre");
    for (const char* path :
         {"autre/DEMO.RVB", "X\"; DROP DATABASE \"DEMO.RVB", "absent/NEUVE.RVB"}) {
        user.messages.clear();
        EXPECT_FALSE(createBases(&other, path)) << path;
        EXPECT_EQ(user.messages.size(), 1u);
        EXPECT_FALSE(QFile::exists(path));
    }
    EXPECT_EQ(sql("SELECT string_agg(datname, ',' ORDER BY datname) FROM pg_database WHERE NOT "
                  "datistemplate"),
              "DEMO,postgres");
    EXPECT_EQ(matricules(file), QStringList("A"));

    sql("UPDATE T_BASE SET Empreinte = 'plus récente'; UPDATE T_DICTIONNAIRE SET Version = Version "
        "+ 1");
    EXPECT_FALSE(openBases(&other, TestCompany::path));
    EXPECT_THAT(told(), HasSubstr("version"));
}

TEST_F(OnServer, AnExportedTableLoadsBackEqual)
{
    for (const char* nom : {"a|b", "ligne\r\nsuivante", "\\N", "", "L'été \"€\" "}) {
        addEmployee(file, QString::number(SFINFO(file).used), nom);
        file->Salaire = 0.1 * file->Numero;
        file->Entree = file->Numero == 1 ? 0 : Jour31Decembre1979;
        ASSERT_TRUE(written(SMODIFIER(file)));
    }
    const SqlDialect& dialect = SqlDialect::postgres();
    ASSERT_TRUE(SExporteTableSQL("COPIE", file, dialect, true, "COPIE.TXT"));
    ASSERT_TRUE(SExporteTableSQL("VIDE", openFile<TestChild>(), dialect, false, "VIDE.TXT"));
    EXPECT_EQ(contentOf("VIDE.TXT"), "SALARIE|PRENOM|\r\n");
    for (const char* script : {"CREATEDATABASE.SQL", "COPIE.CTL", "VIDE.CTL"})
        runScript("DEMO", script);
    EXPECT_EQ(sql("SELECT count(*) FROM (SELECT * FROM COPIE INTERSECT ALL"
                  " SELECT Matricule, Nom, Numero, Superieur, Entree, Salaire FROM T_SAL) equal"),
              5);

    EXPECT_FALSE(SExporteTableSQL("COPIE", file, dialect, true, "absent/COPIE.TXT"));
    EXPECT_EQ(user.messages.size(), 1u);
}

TEST(ConnectionString, ReadsBothFormsAndTheFile)
{
    using namespace ConnectionKey;
    const auto postgres = TStringConnection::parse(R"(host=/run/pg port = 5544 password='l\'a b')");
    ASSERT_TRUE(postgres);
    EXPECT_EQ(postgres->value(Server), "/run/pg,5544");
    EXPECT_EQ(postgres->value(Password), "l'a b");
    EXPECT_FALSE(postgres->isIntegrated());
    EXPECT_FALSE(TStringConnection::parse("host=a inconnu=b"));

    writeFile("A.RVB", "\xEF\xBB\xBF[Autre]\nPassword=non\n [connection sql]\r\n"
                       "Provider = SQLOLEDB\r\nUser Id=un\r\nUser = deux \r\n"
                       "Integrated Security= SSPI\r\n");
    TStringConnection items;
    ASSERT_TRUE(items.LitSection("A.RVB"));
    EXPECT_EQ(items.value(u"User"), "deux");
    EXPECT_EQ(items.value(Password), "");
    EXPECT_TRUE(items.isIntegrated());
    items.set(Server, QString(1024, 'x'));
    EXPECT_FALSE(items.GSOC_CreeFichierConnexion("A.RVB"));

    EXPECT_EQ(ADO_TypeBase(), -1);
    for (const auto& [provider, kind] :
         {std::pair{"SQLOLEDB", 0}, {"OraOLEDB.Oracle", 1}, {"PostgreSQL", 0}}) {
        items.set(Provider, provider);
        ADO_InitialiseBase(items);
        EXPECT_EQ(ADO_TypeBase(), kind) << provider;
    }
    ADO_LibereBase();
}

// Neither server can run here, so their statements are checked as text.
TEST(Dialects, SqlServerAndOracleWriteRowByRowWithBoundValues)
{
    const SqlDialect& sqlServer = SqlDialect::sqlServer();
    const SqlDialect& oracle = SqlDialect::oracle();
    SqlRows rows{"T_Sal", {{"NoEnreg"}, {"Nom", ColumnType::Text, 20}}};
    rows.add({1, "D'ARC"});
    rows.add({2, ""});
    EXPECT_THAT(
        sqlServer.update(rows),
        ElementsAre(SqlRequest{"UPDATE [T_Sal] SET [Nom] = ? WHERE [NoEnreg] = ?", {"D'ARC", 1}},
                    _));
    EXPECT_THAT(oracle.insertion(rows),
                ElementsAre(_, SqlRequest{R"(INSERT INTO "T_SAL" ("NOENREG", "NOM") VALUES (?, ?))",
                                          {2, ""}}));

    EXPECT_EQ(
        creationScript(testDictionary(), sqlServer)[0].text,
        "CREATE TABLE [T_SAL] ([NoEnreg] int PRIMARY KEY, [Matricule] nvarchar(10) DEFAULT '',"
        " [Nom] nvarchar(20) DEFAULT '', [Numero] int DEFAULT 0, [Superieur] smallint DEFAULT 0,"
        " [Entree] date, [Salaire] float DEFAULT 0, [Cle_Index1] varbinary(10),"
        " [Cle_Index2] varbinary(24), [Cle_Index3] varbinary(14), [Cle_Index4] varbinary(6))");
    EXPECT_THAT(creationScript(testDictionary(), oracle)[0].text.toStdString(),
                HasSubstr(R"("SALAIRE" BINARY_DOUBLE DEFAULT 0, "CLE_INDEX1" RAW(10),)"));
    // This server would take two nulls for a duplicate, and has no deferred constraints.
    EXPECT_TRUE(sqlServer.uniqueIndex("T", "C").endsWith("([C]) WHERE [C] IS NOT NULL"));
    EXPECT_TRUE(sqlServer.ownership("T", "C", "U", "K").endsWith("[U] ([K]) ON DELETE CASCADE"));
    EXPECT_TRUE(sqlServer.translate("\nSET CONSTRAINTS ALL DEFERRED").contains("NOCHECK"));

    const QString request = "SELECT TOP 0 isnull(A, 'IsNull(') FROM T";
    EXPECT_EQ(sqlServer.translate(request), request);
    EXPECT_EQ(oracle.translate(request),
              "SELECT * FROM (SELECT NVL(A, 'IsNull(') FROM T\n) structure WHERE 1 = 0");
    EXPECT_EQ(sqlServer.databaseCreation("A]B")[0], "CREATE DATABASE [A]]B]");
}

} // namespace
} // namespace ravo::test

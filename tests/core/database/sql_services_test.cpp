// What is decided above the SQL back end: requests, mappings, joined loads and blobs. The server is
// played by a base that only notes what it is asked.
#include "core/database/file_set.h"
#include "core/database/record_backend.h"
#include "core/database/sql/blob_files.h"
#include "core/database/sql/mapping.h"
#include "core/database/sql/sql_database.h"
#include "core/database/sql/sql_verbs.h"
#include "core/runtime/handle_pool.h"
#include "support/core/recorded_interaction.h"
#include "support/core/sandbox.h"
#include "support/database/test_dictionary.h"

namespace ravo::test {
namespace {

TEST(StoredRequests, MarkersAreBoundInOnePass)
{
    writeFile("REQUETES/SQL7.TXT", "SELECT %3 * WHERE a='%2' AND b=%1 AND c=%10 AND d=%2\r\n");
    TClassRequete loader;
    ASSERT_TRUE(loader.ChargeRequete(7));
    loader.RemplaceParametres({ShortString<9>("'; --%2"), Int16(4), SqlFragment{"TOP ? %1", {9}}});
    const SqlRequest request = loader.request();
    EXPECT_EQ(request.text, "-- UFQNClas CHARGEMENT REQUETE ID n°:7\r\n"
                            "SELECT TOP ? %1 * WHERE a=? AND b=? AND c=%10 AND d=?");
    EXPECT_EQ(request.values, QVariantList({9, 4, "'; --%2", 4}));
    EXPECT_FALSE(loader.ChargeRequete(8));
    EXPECT_TRUE(loader.request().isEmpty());

    EXPECT_EQ(TClassChangement::Remplace("éNom nom Noms", "NOM", "x", ReplaceMode::WholeWord),
              "éNom x Noms");
    EXPECT_EQ(TClassChangement::Remplace("éNom nom Noms", "Nom", "x", ReplaceMode::AnywhereExact),
              "éx nom xs");
}

TEST(StoredRequests, MeanNothingOutsideSqlMode)
{
    const TestCompany company;
    writeFile("REQUETES/SQL7.TXT", "SELECT 1");
    const auto file = openFile<TestEmployee>();
    addEmployee(file, "A");
    EXPECT_TRUE(GSOC_ChargeRequeteStockee(nullptr, 7).isEmpty());
    EXPECT_TRUE(SPREPARERBOOLEAN(file, {"SELECT 0", {}}));
    EXPECT_EQ(StatutFichier(), Status::None);
    EXPECT_TRUE(SGETPRIMARYKEY(file).isEmpty());
    EXPECT_EQ(file->Matricule.text(), "A");
}

TEST(Mapping, ASelectiveFileLoadsWhenItsColumnChanges)
{
    const File<TestChild> child;
    TQNUFMappingSelectif mapping(TestChild::table());
    mapping.DeclareColonneSelection(1, "SALARIE");
    mapping.DeclareColonneSelection(2, "Inconnu");
    const auto modeFor = [&](std::uint16_t employee, int key, LoadMode mode) {
        child->Salarie = employee;
        return mapping.ControleSelection(child.buffer(), key, mode);
    };
    EXPECT_EQ(modeFor(3, 2, LoadMode::Complete), LoadMode::Complete);
    EXPECT_EQ(modeFor(3, 1, LoadMode::Complete), LoadMode::Selective);
    mapping.MemoriseSelection(child.buffer(), 1);
    mapping.MarquePreparation();
    EXPECT_EQ(modeFor(3, 1, LoadMode::Complete), LoadMode::None);
    EXPECT_EQ(modeFor(4, 1, LoadMode::Import), LoadMode::ImportSelective);

    mapping.DeclareColonneSelection(1, "Salarie");
    EXPECT_EQ(modeFor(5, 1, LoadMode::Complete), LoadMode::None) << "rows of an explicit request";
}

class NotingFile : public RecordBackend {
public:
    NotingFile(const TableDescription& table, QStringList& notes) : table_(table), notes_(notes) {}

    const TableDescription& table() const override { return table_; }
    Status first(RecordBytes, int) override
    {
        notes_ << "first " + QString::number(table_.number());
        return Status::None;
    }
    void prepareBatch(std::span<const RecordFile> files, const SqlRequest& request) override
    {
        notes_ << QString::number(files.size()) + ' ' + request.text.section('\n', 1);
    }
    void keyCondition(RecordBytes, bool, SqlRequest& condition) override
    {
        condition = {"id=?", {1}};
    }

    Status last(RecordBytes, int) override { return Status::None; }
    Status next(RecordBytes, int) override { return Status::None; }
    Status previous(RecordBytes, int) override { return Status::None; }
    Status search(RecordBytes, int, bool) override { return Status::None; }
    Status create(RecordBytes, WriteMode) override { return Status::Failed; }
    Status modify(RecordBytes, WriteMode) override { return Status::Failed; }
    Status remove(RecordBytes, WriteMode) override { return Status::Failed; }
    FileCounts counts(bool) override { return {}; }
    RecordNumber currentRecord() const override { return 0; }
    Status lock(RecordBytes, RecordNumber) override { return Status::Gone; }
    Status unlock(RecordNumber) override { return Status::Done; }

private:
    const TableDescription& table_;
    QStringList& notes_;
};

struct NotingServer : SqlDatabase {
    QString path() const override { return {}; }
    const Dictionary& dictionary() const override { return testDictionary(); }
    std::unique_ptr<RecordBackend> openTable(const TableDescription& table) override
    {
        return std::make_unique<NotingFile>(table, notes);
    }
    void close() override {}
    bool begin(int) override { return true; }
    bool commit(int) override { return true; }
    void rollback(int) override {}
    std::optional<int> execute(const SqlRequest& statement) override
    {
        last = statement;
        return changedRows;
    }
    std::optional<qint64> GetMatriculeMaxPlusUn(int) override { return std::nullopt; }
    std::optional<QVariant> queryValue(const SqlRequest&) override { return QByteArray("stored"); }

    QStringList notes;
    SqlRequest last;
    std::optional<int> changedRows = 1;
};

class SqlMode : public testing::Test {
protected:
    SqlMode()
    {
        GSOC_Initialise(testDictionary());
        GSOC_FixeModeSQLAutorise(true);
        setSqlConnector({[&](const auto&...) { return server; }, {}});
        writeFile("SERVEUR.RVB", QByteArray(1023, ' '));
        EXPECT_TRUE(openBases(nullptr, "SERVEUR.RVB") && GSOC_ModeSQL());
    }
    ~SqlMode() override
    {
        GSOC_FermeBases();
        GSOC_FixeModeSQLAutorise(false);
        setSqlConnector({});
    }

    RecordedInteraction user;
    std::shared_ptr<NotingServer> server = std::make_shared<NotingServer>();
};

TEST_F(SqlMode, OnlyASmallFileIsAConnectionFile)
{
    writeFile("GROS.RVB", QByteArray(1024, ' '));
    EXPECT_FALSE(openBases(nullptr, "GROS.RVB"));
    server.reset();
    EXPECT_FALSE(openBases(nullptr, "SERVEUR.RVB"));
    EXPECT_EQ(user.messageNumbers(), std::vector({5, 4}));
}

TEST_F(SqlMode, ASetRunsEachRequestOnceForItsGroupOfFiles)
{
    struct ChildSet : TBaseFG {
        using TBaseFG::TBaseFG;
        void TraduitNumero(int& request, int, int number, bool&) override
        {
            if (number == 13)
                request = 834; // which this installation does not have
        }
    };
    writeFile("REQUETES/SQL884.TXT", "SELECT %1* WHERE %2");
    FileOwner parent;
    FileOwner child(&parent);
    const ChildSet set(&child, {5, 13, 1110});
    const auto load = [&](const FileOwner& owner, int mode) {
        OFIC_ChargeParRequete(owner, OFIC_DonneFichier(owner, 5), 884, mode);
        return std::exchange(server->notes, {});
    };

    EXPECT_EQ(load(child, 0), QStringList({"2 SELECT * WHERE 1=1", "first 5", "first 1110"}));
    parent.files().add(5);
    EXPECT_EQ(load(child, JoinedLoad::ByParentRecord).value(0), "2 SELECT * WHERE  id=?");
    EXPECT_EQ(load(parent, JoinedLoad::StructureOnly), QStringList{"1 SELECT  TOP 0 * WHERE %2"});
}

TEST_F(SqlMode, ABlobsCopyIsKeptUntilItIsWrittenBack)
{
    const BlobRow row{"T_DOC", "DOC", {{"CODE", "l'an"}, {"NUM", 5}}};
    const int connection = GSOC_ConnexionADO();
    QDir().mkdir("UTIL");
    EXPECT_EQ(TexteSQLFileBlob(BlobStatement::Insert, row, true).text,
              "INSERT INTO T_DOC ( DOC, CODE , NUM ) VALUES (  EMPTY_BLOB(), ? , ? ) ");

    server->changedRows = std::nullopt;
    int handle = OuvrirFileBlob("..\\NOTE.DOC", true, row, connection);
    ASSERT_TRUE(DISQUE_Ecrit(handle, "ST", 2));
    EXPECT_FALSE(FermerFileBlob(handle, true, false, row, connection));
    EXPECT_EQ(contentOf("UTIL/NOTE.DOC"), "STored");
    EXPECT_EQ(user.messages.size(), 1u);

    server->changedRows = 1;
    handle = OuvrirFileBlob("NOTE.DOC", false, row, connection);
    EXPECT_TRUE(FermerFileBlob(handle, true, false, row, connection));
    EXPECT_EQ(server->last, SqlRequest("UPDATE T_DOC SET DOC = ?  WHERE CODE = ? AND NUM = ?",
                                       {QByteArray("STored"), "l'an", 5}));
    EXPECT_FALSE(QFile::exists("UTIL/NOTE.DOC"));
}

} // namespace
} // namespace ravo::test

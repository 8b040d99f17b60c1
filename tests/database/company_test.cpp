// Sets of bases: configuration, opening, copying and upgrading.
#include "database/company/catalogue.h"
#include "database/company/company_list.h"
#include "database/company/services.h"
#include "database/database.h"
#include "database/engine/engine_database.h"
#include "database/engine_errors.h"
#include "database/own-format/own_files.h"
#include "platform/switches.h"
#include "support/core/recorded_interaction.h"
#include "support/core/sandbox.h"
#include "support/database/test_dictionary.h"
#include "support/database/write_faults.h"

namespace ravo::test {
namespace {

using Records = std::vector<ConfigurationRecord>;

TEST(Catalogue, GroupsRecordsIntoEntries)
{
    const Records records{{"FIC05B", "DSALARIE.DAT;G3;ignored"}, {"FIC00", "N3;O7;"},
                          {"FIC05A", "P12;DAUTRE;S24;"},         {"FIC06A", "P13;D???SALA;O;"},
                          {"TIREX3", "ESPPX;I9;NVRD1;"},         {"KQV101", "1000"}};
    const Catalogue catalogue =
        Catalogue::parse(records, {.programPrefix = "RVO", .temporaryFiles = true});

    ASSERT_EQ(catalogue.files.size(), 3u);
    const CatalogueEntry& first = catalogue.files[0];
    EXPECT_EQ(std::tuple(first.fileNumber, first.name, first.extension, first.group, first.options),
              std::tuple(12, "SALARIE", "DAT", 3, 4));
    EXPECT_EQ(catalogue.files[1].name, "RVOSALA");
    EXPECT_EQ(catalogue.header.at('O'), 7);
    EXPECT_EQ(catalogue.header.at('F'), 306);
    EXPECT_EQ(catalogue.databases.at(3).extension, "SPP");
    EXPECT_EQ(catalogue.versions.at(versionKey(fileVersion(10, 12))), 1000);
}

TEST(Catalogue, NamesTheFaultyField)
{
    const std::pair<ConfigurationRecord, std::string> cases[] = {
        {{"FIC00A", "N0;"}, "GS1"},
        {{"FIC00A", "N151;"}, "GS2"},
        {{"FIC01A", "S01;"}, "GS2 9"},
        {{"FIC01A", "Px;"}, "GS2 8"},
        {{"FIC01A", "DBIENTROPLONG;"}, "GS2 5"},
        {{"TIREX1", "ERVB;NVRD1;"}, "GS2 TIREX 11 - ID_Version = 0"},
        {{"TIREX6", "ERVB;I1;NVRD1;"}, "GS2 TIREX6"},
    };
    for (const auto& [record, fault] : cases) {
        const Records records{{"FIC00", "N1;"}, record};
        EXPECT_THAT([&] { Catalogue::parse(records, {}); },
                    testing::ThrowsMessage<ConfigurationError>(fault));
    }
}

class Company : public testing::Test {
protected:
    ~Company() override
    {
        setTitleDisplay({});
        GSOC_FixeMiseAJour({});
    }

    RecordedInteraction user;
    TestCompany company;
};

TEST_F(Company, TheDialogOffersTheAllowedTypes)
{
    const ChosenFile named = DialOpen(true, allFileTypes, "C:\\DATA\\DEMO", {}, "RVB");
    EXPECT_EQ(named.fullName, "C:\\DATA\\DEMO.RVB");
    EXPECT_EQ(named.type, FileType::Company);
    EXPECT_TRUE(DialOpen(true, allFileTypes, {}, {}, "RVB").cancelled());

    user.file = "plan.spp";
    EXPECT_EQ(DialOpen(true, maskOf(FileType::Company), {}, {}, "RVB").fullName, "");
    EXPECT_EQ(DialOpen(true, allFileTypes, {}, {}, "RVB").type, FileType::StandardPlan);
    EXPECT_FALSE(DIALOPEN_DossierMemorise());

    // A name typed without its extension must not replace a company unasked.
    user.file = "DEMO";
    EXPECT_TRUE(DialOpen(false, maskOf(FileType::Company), {}, {}, "RVB").cancelled());
    user.file = "NEUVE";
    EXPECT_EQ(DialOpen(false, maskOf(FileType::Company), {}, {}, "RVB").fullName, "NEUVE.RVB");
}

TEST_F(Company, OpeningAndClosingFollowInTheTitle)
{
    QString title = "Ravo";
    setTitleDisplay({{}, [&] { return title; }, [&](const QString& text) { title = text; }});
    GSOC_FermeBases();
    EXPECT_EQ(GSOC_TypeBases(), -1);
    EXPECT_FALSE(openFile<TestEmployee>());

    user.file = "demo.rvb";
    ASSERT_TRUE(GSOC_OuvreBases(nullptr, allFileTypes, true));
    EXPECT_EQ(title, "Ravo / DEMO.RVB");
    EXPECT_EQ(GSOC_DonneBases().dossier.text(), QDir::currentPath() + '/');
    EXPECT_TRUE(GSOC_BaseDuFichierOuverte(nullptr, GSOC_IndexFichier(13)));
    GSOC_FermeBases();
    EXPECT_EQ(title, "Ravo");

    GSOC_FixeNomsBases(nullptr, TestCompany::path);
    setArguments({"AFFSIZE"});
    EXPECT_TRUE(GSOC_OuvreEtVerifieBase());
    EXPECT_TRUE(GSOC_BaseVerifiee());
    setTitleDisplay({});
}

TEST_F(Company, AFileThatIsNotOursIsRefusedUnchanged)
{
    const QByteArray whole = contentOf(TestCompany::path);
    const auto baseOf = [](std::string_view tag, std::uint32_t version) {
        EXPECT_EQ(EngineDatabase::create("made", {tag, 1, version, testDictionary().tables, {}}),
                  0);
        return contentOf("made");
    };
    const std::pair<QByteArray, int> cases[] = {
        {"", EngineError::NotABase},
        {QByteArray(5000, 'x'), EngineError::NotABase},
        {whole.left(whole.size() / 2), EngineError::NotABase},
        {whole.chopped(100), EngineError::NotABase},
        {QByteArray(whole).replace(68, 4, "AUTR"), EngineError::NotABase},
        {QByteArray(whole).replace("Salaire\t7\t44", "Salaire\t7\t99"), EngineError::NotABase},
        {baseOf("DASU", fileVersion(2, 0)), EngineError::NotABase},
        {baseOf("VRD1", fileVersion(2, 1)), EngineError::WrongVersion},
        {baseOf("VRD1", fileVersion(0, 9)), EngineError::WrongVersion},
    };
    for (const auto& [content, error] : cases) {
        SCOPED_TRACE(&content - &cases[0].first);
        RecordedInteraction told;
        writeFile("AUTRE.RVB", content);
        EXPECT_FALSE(openBases(nullptr, "AUTRE.RVB"));
        EXPECT_EQ(TIREX_DernierRetour(), error);
        EXPECT_EQ(told.messageNumbers(), std::vector<int>(error == EngineError::NotABase, 5));
        EXPECT_EQ(told.errors.size(), error != EngineError::NotABase);
        EXPECT_TRUE(contentOf("AUTRE.RVB") == content);
    }
    EXPECT_FALSE(openBases(nullptr, "ABSENTE.RVB"));
    EXPECT_EQ(TIREX_DernierRetour(), EngineError::FileNotFound);
}

TEST_F(Company, ACompanyInUseCannotBeCreatedAgain)
{
    addEmployee(openFile<TestEmployee>(), "A");
    ScopedBases other;
    EXPECT_FALSE(createBases(&other, TestCompany::path));
    EXPECT_EQ(TIREX_DernierRetour(), EngineError::BaseInUse);
    EXPECT_EQ(SFINFO(openFile<TestEmployee>()).used, 1);
}

TEST_F(Company, AFileIsCopiedBetweenTwoOpenCompaniesWholeOrNotAtAll)
{
    ScopedBases plan(FileType::StandardPlan);
    ASSERT_TRUE(createBases(&plan, "PLAN.SPP") && openBases(&plan, "PLAN.SPP"));
    const auto source = openFile<TestEmployee>(&plan);
    const auto target = openFile<TestEmployee>();
    addEmployee(source, "B");
    addEmployee(source, "A");
    addEmployee(target, "Z");

    EXPECT_EQ(failEachWrite([&] { return GSOC_CopieFichier("F_SAL", &plan, nullptr); },
                            [&] { EXPECT_EQ(matricules(target), QStringList{"Z"}); }),
              3);
    EXPECT_EQ(matricules(target, 0), QStringList({"A", "B"}));
    SPREMIERE(target, 1);
    EXPECT_EQ(target->Numero, 2);

    EXPECT_FALSE(GSOC_CopieFichier("F_SAL", nullptr, nullptr));
    EXPECT_EQ(SFINFO(target).used, 2);
}

TEST_F(Company, ANameIsATableOfTheOpenCompanyElseAFileOfItsOwn)
{
    File<TestLine> lines;
    EXPECT_EQ(GSOC_OuvreFichierNom(lines, "C:\\PAIE\\RVO52A.001"), Status::None);
    EXPECT_NE(lines.database(), nullptr);
    EXPECT_EQ(GSOC_OuvreFichierNom(lines, "RVO99Z.001"), Status::UnknownName);
    EXPECT_EQ(GSOC_OuvreFichierNom(lines, "F_SAL"), Status::BadLayout);

    GSOC_FermeBases();
    ASSERT_TRUE(opened(SCREERFICHIER(TestLine::table(), "RVO52A.001", 10)));
    EXPECT_EQ(GSOC_OuvreFichierNom(lines, "RVO52A.001"), Status::None);
    EXPECT_EQ(lines.database(), nullptr);
}

TEST_F(Company, DeletingAListedCompanyRemovesItsLooseFilesAndItsRecord)
{
    using enum FieldType;
    static constexpr FieldDescription fields[] = {{"Code", String, 4, 5},
                                                  {"Nom", String, 9, 31},
                                                  {"Dossier", String, 40, 50},
                                                  {"Drapeau", Bytes, 90, 1}};
    static constexpr KeySegment byCode[] = {{0}};
    static constexpr IndexDescription indexes[] = {{byCode}};
    Class_FichierSociete& list = FichierSociete();
    EXPECT_FALSE(list.Premier(1));
    ASSERT_TRUE(
        opened(SCREERFICHIER({"SOCIETE", "", "", "", 0, 0, 91, fields, indexes}, "LISTE", 5)));
    ASSERT_TRUE(opened(SOUVRIR(list.fichier, "LISTE")));
    *list.fichier = {{}, ".002", "Dupont", "DATA\\", 0};
    ASSERT_TRUE(written(SCREER(list.fichier)));
    writeFile("DATA/SALARIE.002", "x");
    writeFile("DATA/SALARIE.003", "x");
    GSOC_FermeBases();

    list.code = ".001";
    EXPECT_FALSE(list.Cherche(1));
    EXPECT_EQ(list.nom, "Dupont");
    EXPECT_TRUE(GSOC_DetruitFichiersSociete());
    EXPECT_EQ(QDir("DATA").entryList(QDir::Files), QStringList{"SALARIE.003"});
    EXPECT_EQ(list.Compte().used, 0);
    SFERMER(list.fichier);
}

// The employee as version 1.0 stored him: other places, other sizes, and one other name.
struct OldEmployee {
    RecordPosition NoEnreg;
    Int32 Numero;
    FixedText<6> Matricule;
    ShortString<23> Nom;
    UInt16 Supprime;
    UInt16 Chef;
    Int32 Salaire;
};

class Upgrade : public Company {
protected:
    Upgrade()
    {
        using enum FieldType;
        static constexpr FieldDescription fields[] = {
            {.name = "Numero", .type = Integer, .offset = 4, .size = 4, .counter = true},
            {"Matricule", Characters, 8, 6},
            {"Nom", String, 14, 24},
            {"Supprime", Code, 38, 2},
            {"Chef", Code, 40, 2},
            {"Salaire", Integer, 42, 4}};
        static constexpr TableDescription table{"F_SAL", "", "", "", 10, 5, sizeof(OldEmployee),
                                                fields,  {}};
        static const TableDescription* tables[] = {&table, &TestChild::table()};
        static const Dictionary old{"VRD1", 1023, fileVersion(1, 0), tables, {}};
        GSOC_FermeBases();
        EXPECT_EQ(EngineDatabase::create(TestCompany::path, old), 0);
        company.reopen();

        const File<OldEmployee> file = openOld();
        for (const char* code : {"A", "B", "C", "D"}) {
            *file = {{}, 0, code, "Un nom de vingt-trois c", 9, 7, 1500};
            EXPECT_TRUE(written(SCREER(file)));
        }
        for (const RecordNumber number : {2, 4})
            EXPECT_TRUE(found(readRecord(file, number)) && written(SDETRUIRE(file)));
    }

    static File<OldEmployee> openOld()
    {
        File<OldEmployee> file;
        EXPECT_TRUE(opened(SOUVRIRSTRUCTURE(file, 10, *databaseOf())));
        return file;
    }
    static bool upgrade() { return GSOC_MetAJourBases(nullptr, allFileTypes, false); }
    static void expectStillOld()
    {
        EXPECT_EQ(GSOC_VersionBase(), fileVersion(1, 0));
        EXPECT_EQ(SFINFO(openOld()).used, 2);
    }
};

TEST_F(Upgrade, KeepsValuesNumbersAndTheHighestEverGiven)
{
    EXPECT_TRUE(needsUpgrade());
    EXPECT_FALSE(openFile<TestEmployee>());
    EXPECT_TRUE(openFile<TestChild>());
    QStringList asked;
    GSOC_FixeMiseAJour(
        [&](Database&, Database&, int structure, const QString& to, const QString& from) {
            asked << QString("%1 %2>%3").arg(structure).arg(from, to);
            return UpgradeStep::NotHandled;
        });

    ASSERT_TRUE(upgrade());
    EXPECT_FALSE(needsUpgrade());
    EXPECT_EQ(asked, QStringList({"10 1.0>2.0", "11 1.0>2.0"}));
    EXPECT_EQ(QDir().entryList({"*.RVB*"}), QStringList({"DEMO.RVB", "DEMO.RVB.lck"}));
    const auto file = openFile<TestEmployee>();
    ASSERT_TRUE(found(readRecord(file, 3)));
    EXPECT_EQ(std::tuple(file->Matricule.text(), file->Nom.text(), file->Numero.get(),
                         file->Superieur.get(), file->Entree.get(), file->Salaire.get()),
              std::tuple("C", "Un nom de vingt-troi", 3, 7, 0, 1500.0));
    EXPECT_EQ(addEmployee(file, "E"), 5u);
    EXPECT_EQ(file->Numero, 5);
}

TEST_F(Upgrade, IsRefusedWhenItWouldLoseWork)
{
    {
        ScopedBases otherWorkstation;
        ASSERT_TRUE(openBases(&otherWorkstation, TestCompany::path));
        EXPECT_FALSE(upgrade());
        EXPECT_EQ(TIREX_DernierRetour(), EngineError::Busy);
    }
    const File<OldEmployee> file = openOld();
    readRecord(file, 3);
    file->Matricule = "a"; // the new version has a unique index on it
    ASSERT_TRUE(written(SMODIFIER(file)));
    EXPECT_FALSE(upgrade());
    EXPECT_EQ(TIREX_DernierRetour(), EngineError::DuplicateKey);
    expectStillOld();
    ScopedBases otherWorkstation;
    EXPECT_TRUE(openBases(&otherWorkstation, TestCompany::path));
}

TEST_F(Upgrade, AFailureAtAnyWriteLeavesTheOldBase)
{
    EXPECT_GT(failEachWrite(upgrade, expectStillOld, Writes::Disk), 10);
    EXPECT_EQ(matricules(openFile<TestEmployee>()), QStringList({"A", "C"}));
}

TEST_F(Upgrade, AKillAtAnyWriteLeavesTheOldBase)
{
    GSOC_FermeBases();
    const int kills =
        killAtEachWrite([] { return openBases(nullptr, TestCompany::path) && upgrade(); },
                        [&] {
                            company.reopen();
                            expectStillOld();
                            GSOC_FermeBases();
                        },
                        Writes::Disk);
    EXPECT_GT(kills, 10);
    company.reopen();
    EXPECT_EQ(matricules(openFile<TestEmployee>()), QStringList({"A", "C"}));
}

} // namespace
} // namespace ravo::test

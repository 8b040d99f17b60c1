// Sets of bases: choosing, opening and copying them.
#include "core/database/company/announcements.h"
#include "core/database/company/catalogue.h"
#include "core/database/company/company_list.h"
#include "core/database/database.h"
#include "core/database/engine/engine_database.h"
#include "core/database/engine_errors.h"
#include "core/database/own-format/own_files.h"
#include "core/platform/switches.h"
#include "support/core/recorded_interaction.h"
#include "support/core/sandbox.h"
#include "support/database/test_dictionary.h"
#include "support/database/write_faults.h"

namespace ravo::test {
namespace {

class Company : public testing::Test {
protected:
    ~Company() override { setTitleDisplay({}); }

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

    RecordedInteraction told;
    writeFile("AUTRE.RVB", "[CONNECTION SQL]\nProvider=PostgreSQL\n");
    EXPECT_FALSE(openBases(nullptr, "AUTRE.RVB"));
    EXPECT_EQ(told.messageNumbers(), std::vector{6}); // names the server's missing file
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

} // namespace
} // namespace ravo::test

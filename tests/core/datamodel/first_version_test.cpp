// The companies of the first release still open, whatever the schema has become.
#include "core/database/company/bases.h"
#include "core/datamodel/company/company_opening.h"
#include "core/datamodel/records/F_CRC.h"
#include "core/datamodel/records/F_CRC0.h"
#include "core/datamodel/records/F_CRC2.h"
#include "core/datamodel/records/F_DAS.h"
#include "core/datamodel/records/F_DAS0.h"
#include "core/datamodel/records/F_DAS2.h"
#include "core/datamodel/records/F_DASHONO.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/platform/switches.h"
#include "support/core/recorded_interaction.h"
#include "support/core/sandbox.h"
#include "support/database/sql_server.h"

namespace ravo::test {
namespace {

class FirstVersion : public testing::Test {
protected:
    ~FirstVersion() override { closeCompany(); }

    static void unpack(const QString& name)
    {
        writeFile(name,
                  qUncompress(contentOf(testFile("core/datamodel/first-version/" + name + ".z"))));
    }

    // Each employee's code, as his two records have it.
    static QStringList staff()
    {
        QStringList codes;
        const auto personnel = openFile<F_RENSSAL>();
        for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
            PrepareCleFichePersonnel(personnel, salarie.SA_No_Salarie);
            SCHERCHER(personnel, 1);
            codes << salarie.SA_Matricule.text() + '=' + personnel->SA_Matricule.text();
        }
        return codes;
    }

    // The files of the annual declarations came later.
    static void expectLaterFiles()
    {
        const auto takesARecord = []<typename R>(R record) {
            const auto file = openFile<R>();
            *file = record;
            return SFINFO(file).used == 0 && written(SCREER(file));
        };
        EXPECT_TRUE(takesARecord(F_DAS()) && takesARecord(F_DAS2()) && takesARecord(F_DASHONO()) &&
                    takesARecord(F_DAS0()) && takesARecord(F_CRC()) && takesARecord(F_CRC2()) &&
                    takesARecord(F_CRC0()));
    }

    RecordedInteraction user;
};

TEST_F(FirstVersion, OpensOnTheEngine)
{
    unpack("engine.RVB");
    ASSERT_TRUE(openCompany("engine.RVB")) << user.errors.join(' ').toStdString();
    EXPECT_FALSE(needsUpgrade());
    EXPECT_EQ(staff().value(17), "0018=0018");
    expectLaterFiles();
}

TEST_F(FirstVersion, OpensOnAServer)
{
    const SqlServer server;
    const auto sql = [&](const char* statement) { return server.runSql("ANCIENNE", statement); };
    unpack("server.sql");
    server.runSql("postgres", "CREATE DATABASE \"ANCIENNE\"");
    server.runScript("ANCIENNE", "server.sql");
    ASSERT_TRUE(server.connectionItems("ANCIENNE").GSOC_CreeFichierConnexion("ANCIENNE.RVB"));
    const QVariant codes = sql("SELECT count(*) FROM T_TAB");
    EXPECT_EQ(sql("SELECT to_regclass('T_PARAMDAS')"), "");
    // Whatever the schema, this has the shared rows, the histories and a view rebuilt.
    sql("UPDATE T_CORRESP SET NomChampSQL = '' WHERE NomTableSQL IN ('T_SAL', 'T_PAYS', 'T_HBNS')");
    initialiseDatamodel();
    ASSERT_TRUE(openBases(nullptr, "ANCIENNE.RVB"));
    setArguments({"/MAJBASE"});
    ASSERT_TRUE(GSOC_MetAJourBases(nullptr, {}, false)) << user.errors.join(' ').toStdString();

    ASSERT_TRUE(openCompany("ANCIENNE.RVB"));
    EXPECT_EQ(sql("SELECT count(*) FROM T_INFOBASE WHERE Information LIKE 'Structure%'"), 1);
    EXPECT_EQ(staff(), QStringList({"00000002=00000002", "00000003=00000003"}));
    EXPECT_EQ(SFINFO(openFile<F_HBNS>()).used, 28);
    EXPECT_EQ(SFINFO(openFile<F_TAB>()).used, codes);
    EXPECT_EQ(sql("SELECT sum(InfoEnCours) FROM T_HST_FAMILLE"), 2);
    EXPECT_EQ(sql("SELECT GetMatriculeMaxPlusUn('99999999')"), 4);
    expectLaterFiles();
    closeCompany();
}

} // namespace
} // namespace ravo::test

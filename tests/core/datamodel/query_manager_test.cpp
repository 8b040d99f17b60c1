#include "core/datamodel/requests/query_manager.h"

#include "support/company/company_fixture.h"
#include "support/company/request_recorder.h"

namespace ravo::test {
namespace {

class QueryManager : public CompanyTest {
protected:
    QueryManager()
    {
        server.defineRequest(7, "SELECT %1, %2");
        server.defineRequest(8, "SELECT 8");
        server.watch(files().file<F_SAL>());
    }

    // How many requests reach the server.
    int run(int request, const SqlArguments& arguments = {})
    {
        server.requests.clear();
        DefinitRequeteFichier<F_SAL>(owner(), request, TypeRequete::ParFichier, arguments);
        return int(server.requests.size());
    }

    RequestRecorder server;
    TGestionnaireRequetes& manager = attachQueryManager(owner());
};

TEST_F(QueryManager, RunsARequestAgainOnlyWhenSomethingChanged)
{
    EXPECT_EQ(run(0), 0);
    ASSERT_EQ(run(7, {1, "D'ARC"}), 1);
    EXPECT_EQ(server.requests[0], (SqlRequest{"SELECT ?, ?", {1, "D'ARC"}}));
    EXPECT_EQ(run(7, {1, "D'ARC"}), 0);
    EXPECT_EQ(run(0), 0);
    EXPECT_EQ(run(0, {2, "D'ARC"}), 1);

    manager.MarqueRequetesType(TypeRequete::ParSalarie);
    EXPECT_EQ(run(0), 0);
    manager.MarqueRequetesType(TypeRequete::ParFichier);
    ASSERT_EQ(run(0), 1);
    EXPECT_EQ(server.requests[0].values[0], 2);
    EXPECT_EQ(run(8), 1);
}

TEST_F(QueryManager, AFailedRequestIsReportedAndStaysDue)
{
    manager.AjouteRequete(F_SAL::table().number(), TypeRequete::ParSalarie, 8);
    server.failing = true;
    EXPECT_FALSE(manager.ExecuteRequetesType(TypeRequete::ParSalarie));
    server.failing = false;
    EXPECT_TRUE(manager.ExecuteRequetesType(TypeRequete::ParSalarie));
    EXPECT_EQ(server.requests.size(), 2U);
}

} // namespace
} // namespace ravo::test

#include "core/session/widgets/widget_query.h"

#include <gmock/gmock.h>

namespace ravo::test {
namespace {

const std::vector<int> levels{0, 2};
const QString allowed = "COALESCE(T_SAL.SA_Confidentialite, 0) IN (0, 2)";

QString prepared(const QString& sql)
{
    return prepareRequeteWidget(sql, {}, levels).text.simplified();
}

TEST(WidgetQuery, SeesOnlyTheEmployeesOfTheUsersLevels)
{
    const std::pair<QString, QString> cases[] = {
        {"SELECT SA_Nom FROM T_SAL WHERE a = 1 OR b = 2 ORDER BY SA_Nom;",
         "SELECT T_SAL.SA_CompteurNumero, SA_Nom FROM T_SAL WHERE " + allowed +
             " AND ( a = 1 OR b = 2 ) ORDER BY SA_Nom"},
        {"SELECT DISTINCT x FROM T_SAL", "SELECT DISTINCT T_SAL.SA_CompteurNumero, x FROM T_SAL "
                                         "WHERE " +
                                             allowed},
        {"SELECT COUNT(*) FROM T_SAL GROUP BY y",
         "SELECT NULL, COUNT(*) FROM T_SAL WHERE " + allowed + " GROUP BY y"},
        {"SELECT 1 WHERE EXISTS (SELECT * FROM \"t_sal\")",
         "SELECT NULL, 1 WHERE EXISTS (SELECT * FROM \"t_sal\" WHERE " + allowed + " )"},
        {"SELECT 'REUNION -- T_SAL' FROM T_ETA /* WHERE */",
         "SELECT NULL, 'REUNION -- T_SAL' FROM T_ETA"},
        {"SELECT a FROM T_SAL UNION ALL SELECT b FROM T_ETA",
         "SELECT T_SAL.SA_CompteurNumero, a FROM T_SAL WHERE " + allowed +
             " UNION ALL SELECT NULL, b FROM T_ETA"}};
    for (const auto& [sql, expected] : cases)
        EXPECT_EQ(prepared(sql).toStdString(), expected.toStdString());
    EXPECT_THAT(prepareRequeteWidget("SELECT a FROM T_SAL", {}, {}).text.toStdString(),
                ::testing::HasSubstr("WHERE 1 = 0"));
}

TEST(WidgetQuery, BindsItsParametersAndIsOneQuery)
{
    const QString sql = "SELECT a FROM t WHERE b = %CODE% AND c LIKE 'A%' AND d = %JOUR%";
    EXPECT_EQ(parametresDeRequete(sql), (QStringList{"%CODE%", "%JOUR%"}));
    const SqlRequest request =
        prepareRequeteWidget(sql, {{"%CODE%", "'; DELETE FROM T_SAL --"}}, levels);
    EXPECT_FALSE(request.text.contains("DELETE"));
    ASSERT_EQ(request.values.size(), 2);
    EXPECT_EQ(request.values[0], "'; DELETE FROM T_SAL --");
    EXPECT_TRUE(request.values[1].isNull());
    for (const char* refused : {"DELETE FROM T_SAL", "SELECT 1; DELETE FROM T_SAL", ""})
        EXPECT_TRUE(prepareRequeteWidget(refused, {}, levels).isEmpty()) << refused;
}

} // namespace
} // namespace ravo::test

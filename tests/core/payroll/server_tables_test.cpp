// Where the records of a company lie on a server, and how an installation's requests load them.

#include "core/database/sql/scripts.h"
#include "core/database/sql/sql_verbs.h"
#include "core/database/transaction.h"
#include "core/datamodel/employee/employee_deletion.h"
#include "core/datamodel/records/F_ENF.h"
#include "core/datamodel/records/F_HST_FAMILLE.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/payroll/employees/new_employee.h"
#include "support/company/company_fixture.h"
#include "support/core/sandbox.h"
#include "support/database/sql_server.h"

#include <gmock/gmock.h>

namespace ravo::test {
namespace {

class ServerTables : public testing::Test, public SqlServer, public OpenCompany {
protected:
    QString sql(const QString& statement) const { return runSql("ESSAI", statement).toString(); }

    // The values of a column, in order.
    QString listed(const QString& value, const QString& table) const
    {
        return sql(QString("SELECT string_agg(CAST(%1 AS text), ' ' ORDER BY %1) FROM %2")
                       .arg(value, table));
    }

    QString families() const
    {
        return listed("MatriculeSalarie || AF_Nom || InfoEnCours", "T_HST_FAMILLE");
    }

    RecordedInteraction user;
};

TEST_F(ServerTables, AnEmployeeIsOneRowAndHisPresentValuesStayOutOfHisHistories)
{
    hire("A", "Avant", [](F_RENSSAL& fiche) { fiche.FP_NumeroDeBadge = "77"; });
    hire("B", "Autre");
    EXPECT_EQ(listed("MatriculeSalarie || FP_NumeroDeBadge", "T_SAL"), "A77 B");
    create<F_HST_FAMILLE>([](F_HST_FAMILLE& old) {
        old.SA_Matricule = "A";
        old.AF_Nom = "Ancien";
    });

    select("A");
    files().file<F_RENSSAL>()->FP_Identite_.Nom = "Nouveau";
    ASSERT_TRUE(saveSalarie(files()));
    EXPECT_EQ(families(), "AAncien0 ANouveau1 BAutre1");

    reopen();
    const File<F_HST_FAMILLE> history = openFile<F_HST_FAMILLE>();
    EXPECT_EQ(SFINFO(history).used, 1);
    EXPECT_EQ(all<F_HST_FAMILLE>(0).size(), 1u);
    EXPECT_EQ(all<F_HST_FAMILLE>(1).size(), 1u);
    SPREPARER(history, {"SELECT * FROM T_HST_FAMILLE", {}});
    EXPECT_EQ(SFINFO(history).used, 1);
    ASSERT_TRUE(deleteAllRecords(openFile<F_HST_FAMILLE>()));
    EXPECT_EQ(families(), "ANouveau1 BAutre1");

    select("A");
    ASSERT_TRUE(SupprimeSalarie(files(), *files().file<F_SAL>()));
    EXPECT_EQ(families(), "BAutre1");
    EXPECT_EQ(listed("MatriculeSalarie", "T_SAL"), "B");
}

TEST_F(ServerTables, APersonnelRecordNeedsItsEmployeeAndGoesWithHim)
{
    const int numero = hire("A", "Premier", [](F_RENSSAL& fiche) { fiche.FP_NumeroSQL = 9; });
    const File<F_RENSSAL> fiche = files().file<F_RENSSAL>();
    fiche->SA_No_Salarie = numero + 1;
    EXPECT_EQ(SMODIFIER(fiche), Status::Failed);
    EXPECT_EQ(SCREER(fiche), Status::Failed);

    // Deleted alone, it leaves the short record, and nothing that the next one could inherit.
    select("A");
    ASSERT_TRUE(written(SDETRUIRE(fiche)));
    EXPECT_EQ(families(), "");
    const F_RENSSAL bare = create<F_RENSSAL>([&](F_RENSSAL& f) { f.SA_No_Salarie = numero; });
    reopen();
    EXPECT_TRUE(all<F_RENSSAL>() == std::vector{bare});

    const File<F_SAL> employees = openFile<F_SAL>();
    Transaction outer;
    {
        const Transaction undone;
        ASSERT_TRUE(deleteAllRecords(employees));
        EXPECT_TRUE(all<F_RENSSAL>().empty());
        EXPECT_EQ(SPREPARERDOUBLE(employees, {"SELECT count(*) FROM T_HST_ADRESSE", {}}), 0);
    }
    ASSERT_TRUE(outer.commit());
    reopen();
    EXPECT_TRUE(all<F_RENSSAL>() == std::vector{bare});
    EXPECT_EQ(listed("SA_Nom", "T_SAL"), "Premier");

    sql("DELETE FROM T_SAL");
    EXPECT_EQ(families(), "") << "the server itself cascades";
}

TEST_F(ServerTables, EmployeesWhoExchangeTheirCodesKeepTheirPersonnelRecords)
{
    hire("A", "Premier");
    hire("B", "Second");
    const File<F_SAL> salaries = openFile<F_SAL>();
    Transaction transaction;
    for (const auto& [from, to] : {std::pair{"A", "X"}, {"B", "A"}, {"X", "B"}}) {
        ChercheSalarie(salaries, from);
        salaries->SA_Matricule = to;
        ASSERT_EQ(SMODIFIER(salaries), Status::Done);
    }
    ASSERT_TRUE(transaction.commit());
    reopen();
    select("A");
    EXPECT_EQ(files().file<F_RENSSAL>()->FP_Identite_.Nom.text(), "Second");
}

TEST_F(ServerTables, ACodeLiesInTheTableOfItsTypeAndKeepsItsNumberWhenItMoves)
{
    constexpr int nationalite = 4, pays = 15;
    const File<F_TAB> codes = openFile<F_TAB>();
    ASSERT_TRUE(deleteAllRecords(codes));
    for (const auto& [type, code] : {std::pair{pays, "ITA"}, {nationalite, "1"}, {pays, "FRA"}}) {
        TABLE_PrepareCle(codes, type, code);
        ASSERT_EQ(SCREER(codes), Status::Done);
    }
    EXPECT_EQ(listed("TA_Code", "T_PAYS"), "FRA ITA");
    EXPECT_EQ(sql("SELECT relkind FROM pg_class WHERE relname = 't_pays'"), "r");

    const RecordNumber number = codes.recordNumber();
    codes->TA_TypeTable = nationalite;
    ASSERT_EQ(SMODIFIER(codes), Status::Done);
    EXPECT_EQ(listed("TA_Code", "T_NATIONALITE"), "1 FRA");
    reopen();
    const std::vector<F_TAB> stored = all<F_TAB>();
    ASSERT_EQ(stored.size(), 3u);
    EXPECT_EQ(stored[1].NoEnreg, number);
    EXPECT_EQ(stored[2].TA_Code.text(), "ITA");
}

TEST_F(ServerTables, TheCatalogueNamesRealColumns)
{
    EXPECT_EQ(listed("NomTableSQL || '.' || NomChampSQL",
                     "T_CORRESP WHERE NomChampKQA = 'FP_Identite_Prenom'"),
              "T_HST_FAMILLE.AF_Prenom T_SAL.FP_Identite_Prenom");
    EXPECT_EQ(
        sql("SELECT count(*) FROM (SELECT lower(NomTableSQL), lower(NomChampSQL) FROM"
            " (SELECT NomTableSQL, NomChampSQL FROM T_CORRESP UNION SELECT NomTableSQL, CleSQL"
            " FROM T_CORRESPTABLE UNION SELECT TableSQL, Colonne FROM T_CORRESPPK) named"
            " EXCEPT SELECT relname, attname FROM pg_attribute JOIN pg_class c"
            " ON attrelid = c.oid WHERE relkind = 'r') missing"),
        "0");
}

TEST_F(ServerTables, TheServerGivesTheNextEmployeeCode)
{
    EXPECT_EQ(proposeMatricule().value().trimmed().toInt(), 1);
    for (const char* code : {"9", "  41", "ZED"})
        hire(code);
    EXPECT_EQ(proposeMatricule().value().trimmed().toInt(), 42);
    EXPECT_EQ(sql("SELECT GetMatriculeMaxPlusUn('9')"), "10");
}

TEST_F(ServerTables, TheScriptsPutForeignKeysOffUntilTheEndOfACopy)
{
    const auto addOrphan = [&] {
        SPROCEDURESTOCKEE(files().file<F_SAL>(),
                          {"INSERT INTO T_HST_ADRESSE (NoEnreg, NumSalarie) VALUES (-9, 9)", {}});
        return StatutFichier();
    };
    EXPECT_EQ(addOrphan(), Status::Failed);
    {
        const Transaction copy;
        ASSERT_TRUE(EXEC_ScriptSQL(scriptDesactiveFK));
        EXPECT_EQ(addOrphan(), Status::None);
        EXPECT_FALSE(EXEC_ScriptSQL(scriptActiveFK));
    }

    writeFile("REQUETES/ExecActiveFK.txt", "SELECT 1\r\nGO\r\nDELETE FROM T_CORRESPFROM\r\n");
    ASSERT_TRUE(EXEC_ScriptSQL(scriptActiveFK));
    EXPECT_EQ(listed("NomFicKQA", "T_CORRESPFROM"), "");
    EXPECT_TRUE(
        listed("Detail", "T_INFOBASE WHERE Information = 'ServeurPath'").endsWith("REQUETES"));

    writeFile("REQUETES/ExecActiveFK.txt", "");
    ScopedBases other;
    EXPECT_FALSE(createBases(&other, "AUTRE.RVB"));
    EXPECT_THAT(user.messageNumbers(), testing::ElementsAre(415));
}

TEST_F(ServerTables, TheLoadingModeChoosesAmongTheRequestsOfTheInstallation)
{
    for (const auto& [parent, rank] : {std::pair{"A", 1}, {"A", 2}, {"A", 3}, {"B'", 1}})
        create<F_ENF>([&](F_ENF& child) { PoseCleSalarieOrdre(child, parent, rank); });
    // The ranks of the children that a search finds, and of those who follow.
    const auto from = [](const File<F_ENF>& children, const char* parent) {
        QString ranks;
        PoseCleSalarieOrdre(children, parent, 0);
        for (const F_ENF& child : recordsFromKey(children, 1))
            ranks += QString::number(child.EF_Numero);
        return ranks;
    };
    const auto openIn = [](LoadMode mode) {
        const File<F_ENF> children = openFile<F_ENF>();
        SMODEACCES(children, mode);
        return children;
    };

    writeFile("REQUETES/FILES/F_ENF.SQL", "SELECT * FROM T_ENF WHERE EF_Numero <> 1");
    writeFile("REQUETES/INDEX/F_ENF.SQL", "SELECT * FROM T_ENF WHERE EF_Numero = 3");
    reopen();
    using enum LoadMode;
    const std::pair<LoadMode, const char*> cases[] = {
        {Minimal, ""}, {Index, "3"}, {Complete, "23"}, {Whole, "1231"}};
    for (const auto& [mode, ranks] : cases)
        EXPECT_EQ(from(openIn(mode), ""), ranks) << int(mode);
    EXPECT_EQ(from(openIn(Complete), "A"), "23") << "for want of a selective request";

    writeFile("REQUETES/FILES/F_ENF_1.SQL", "SELECT * FROM T_ENF WHERE MatriculeSalarie = '%1'");
    reopen();
    const File<F_ENF> children = openIn(Complete);
    EXPECT_EQ(from(children, "A"), "123");
    EXPECT_EQ(from(children, "B'"), "1");
    EXPECT_TRUE(user.errors.isEmpty());
}

} // namespace
} // namespace ravo::test

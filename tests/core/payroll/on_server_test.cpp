// A whole company on a database server, against the same company on the engine.

#include "core/database/sql/tables/server_database.h"
#include "core/database/transaction.h"
#include "core/datamodel/records/F_CST_CUMUL.h"
#include "core/datamodel/records/F_CST_RUBRIQUE.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/records/dictionary.h"
#include "core/payroll/payslips/duplicates.h"
#include "core/payroll/payslips/outdated_payslips.h"
#include "core/payroll/selection/processing_context.h"
#include "core/payroll/selection/user_selections.h"
#include "support/core/sandbox.h"
#include "support/database/sql_server.h"
#include "support/payroll/mark_printed.h"
#include "support/payroll/month_fixture.h"

#include <bit>
#include <random>

namespace ravo::test {
namespace {

using Bytes = std::vector<std::uint8_t>;

const SqlConnection::Traffic& traffic()
{
    return dynamic_cast<ServerDatabase&>(*databaseOf()).traffic();
}

// Any bytes at all, but for the tails of short strings and for reals that are not numbers.
void fillAtRandom(const RecordFile& file, const TableNotes& notes, std::mt19937& random)
{
    std::ranges::generate(file.data(), [&] { return random() % 8 ? random() : 0; });
    for (const FieldDescription& field : notes.table.fields) {
        const RecordBytes value = file.buffer().subspan(field.offset, field.size);
        if (isShortString(field.type)) {
            value[0] = std::uint8_t(random() % field.size);
            std::ranges::fill(value.subspan(1 + value[0]), 0);
        } else if (field.type == FieldType::Real || field.type == FieldType::Single) {
            value[field.size - 2] &= field.size == 8 ? 0xef : 0x7f;
        } else if (field.counter) {
            std::ranges::fill(value, 0);
        }
    }
    for (const SqlShare& share : notes.sqlShares.first(!notes.sqlShares.empty())) {
        for (const auto& [offset, value] : share.tests)
            file.buffer()[offset] = value;
    }
}

class CompanyOnServer : public testing::Test, public SqlServer, public OpenCompany {
protected:
    RecordedInteraction user;
};

TEST_F(CompanyOnServer, EveryFileGivesARecordBackByteForByte)
{
    std::mt19937 random(2026);
    std::map<int, Bytes> expected;
    for (const TableNotes* notes : companyDictionaryNotes()) {
        const RecordFile file;
        ASSERT_TRUE(openTable(nullptr, file, notes->table) && deleteAllRecords(file));
        fillAtRandom(file, *notes, random);
        if (&notes->table == &F_RENSSAL::table())
            file.as<F_RENSSAL>()->SA_No_Salarie = all<F_SAL>().at(0).SA_CompteurNumero.get();
        ASSERT_EQ(SCREER(file), Status::Done) << notes->table.name;
        expected[notes->table.structure] = {file.buffer().begin(), file.buffer().end()};
    }

    ScopedBases reopened;
    ASSERT_TRUE(openBases(&reopened, companyPath()));
    EXPECT_LT(QFileInfo(companyPath()).size(), 1024);
    for (const TableDescription* table : companyDictionary().tables) {
        const RecordFile file;
        ASSERT_TRUE(openTable(&reopened, file, *table));
        ASSERT_EQ(SDERNIERE(file, int(table->indexes.size())), Status::Read) << table->name;
        EXPECT_TRUE(std::ranges::equal(file.buffer(), expected[table->structure])) << table->name;
    }
}

TEST_F(CompanyOnServer, ColumnsHoldPlainValuesUnderTheirNames)
{
    hire("A'1", "Œuvré");
    const double reals[] = {-0.0, 5e-324, 0.1 + 0.2, -1.7976931348623157e308, INFINITY};
    for (int i = 0; i < std::ssize(reals); ++i)
        create<F_HCUM>([&](F_HCUM& h) {
            PrepareCleHistoConstante(h, 40000, i, JourDepuisDate(15, 3, 2012), 0);
            h.HU_ValeurCumul = reals[i];
        });
    create<F_TAB>([](F_TAB& pays) { pays.TA_TypeTable = 15; });
    const File<F_TAB> tables = openFile<F_TAB>();
    tables->TA_TypeTable = 5;
    EXPECT_EQ(SCREER(tables), Status::Failed) << "a type that has no table";

    reopen();
    for (const F_HCUM& h : all<F_HCUM>())
        EXPECT_EQ(std::bit_cast<std::uint64_t>(h.HU_ValeurCumul.get()),
                  std::bit_cast<std::uint64_t>(reals[h.HU_Constante]));
    const std::pair<const char*, const char*> queries[] = {
        {"SELECT MatriculeSalarie || SA_Nom FROM T_SAL", "A'1Œuvré"},
        {"SELECT SA_No_Salarie || ' ' || HU_Date FROM T_HCUM", "40000 2012-03-15"},
        {"SELECT DISTINCT TA_TypeTable FROM T_PAYS", "15"},
        {"SELECT NomChampSQL FROM T_CORRESP WHERE NomFicKQA = 'F_SAL'"
         " AND NomChampKQA = 'SA_Matricule'",
         "MatriculeSalarie"},
        {"SELECT MIN(Information) FROM T_INFOBASE", "Base créée"}};
    for (const auto& [query, value] : queries)
        EXPECT_EQ(runSql("ESSAI", query).toString(), value) << query;
}

TEST_F(CompanyOnServer, OneEmployeesHistoryFetchesHisRowsOnly)
{
    constexpr int lines = 30;
    Transaction filling;
    for (int line = 0; line < 20 * lines; ++line)
        create<F_HBNS>([&](F_HBNS& h) { PrepareCleHistoRubrique(h, line % 20 + 1, line, 1, 0); });
    ASSERT_TRUE(filling.commit());
    reopen();

    const File<F_HBNS> history = openFile<F_HBNS>();
    const qint64 before = traffic().rowsRead;
    PrepareCleHistoRubrique(history, 7, 0, 0, 0);
    int seen = 0;
    for (SCHERCHER(history, 1); history->SA_No_Salarie == 7; SAVANCER(history, 1))
        ++seen;
    EXPECT_EQ(seen, lines);
    EXPECT_EQ(traffic().rowsRead - before, lines + 1) << "and the record that ends the walk";
}

TEST_F(CompanyOnServer, TheSameMonthOfOneEmployeeAfterAnotherIsWhole)
{
    constexpr int employees = 60;
    constexpr int byDate = 2;
    constexpr DayNumber month = 200;
    // Some have no line in the month, or none at all, and one has more than a run may hold.
    const auto linesOf = [](int employee) { return employee == 30 ? 5300 : employee % 4; };
    Transaction filling;
    for (int employee = 1; employee <= employees; ++employee) {
        for (int line = employee % 3 ? 0 : 1; line <= linesOf(employee); ++line) {
            create<F_HBNS>([&](F_HBNS& h) {
                PrepareCleHistoRubrique(h, employee, line, line == 0 ? month - 1 : month, 0);
            });
        }
    }
    ASSERT_TRUE(filling.commit());
    reopen();

    const File<F_HBNS> history = openFile<F_HBNS>();
    for (int employee = 1; employee <= employees; employee += employee % 7 ? 1 : 3) {
        PrepareCleHistoRubrique(history, employee, 0, month, 0);
        int lines = 0;
        for (const F_HBNS& line : recordsFromKey(history, byDate)) {
            if (line.SA_No_Salarie != employee)
                break;
            ASSERT_EQ(line.HB_Rubrique, ++lines);
        }
        EXPECT_EQ(lines, linesOf(employee)) << employee;
    }
}

// Everything that a short story of the company shows, as lines of text.
class Story : public PayrollCompany {
public:
    Story() : PayrollCompany(2026, 3)
    {
        const char* const names[] = {"D'ARC", "émile", "EMILE;--", "%2", "Zoé", "Éloi"};
        for (int i = 0; i < std::ssize(names); ++i)
            hireWithHistory(QString::number(i) + names[i], names[i], i);
        EXPECT_EQ(calculateAll().calcules, std::ssize(names));
        reopen();
        for (const F_SAL& salarie : all<F_SAL>())
            notePayslip(salarie.SA_Matricule);
        noteUsersOrder();
        noteSelections();
    }
    ~Story() { TRIS_LibereSelectionsSociete(); }

    QStringList lines;

private:
    void hireWithHistory(const QString& matricule, const QString& nom, int rank)
    {
        const int salarie = hirePaid(matricule, 1900.37 + 1111.11 * rank, rank % 2 + 1);
        fiche().FP_Identite_.Nom = nom;
        fiche().FP_Affectation_.Service = nom;
        save();
        for (int mois = 1; mois <= 2; ++mois) {
            const DayNumber date = JourDepuisDate(28, mois, 2026);
            create<F_HAFF>([&](F_HAFF& h) { PrepareCleHistoAffectation(h, salarie, date, 0); });
            create<F_HBNS>([&](F_HBNS& h) {
                PrepareCleHistoRubrique(h, salarie, 100, date, 0);
                h.HB_Montant = 1000.01 * mois + rank;
            });
            create<F_HCUM>([&](F_HCUM& h) {
                PrepareCleHistoConstante(h, salarie, Cumul::Brut, date, 0);
                h.HU_ValeurCumul = 2000.02 * mois + rank;
            });
        }
    }

    void notePayslip(const QString& matricule)
    {
        if (lines.isEmpty()) {
            create<F_CST_RUBRIQUE>(
                [](F_CST_RUBRIQUE& l) { l = {{}, "SOMME", 100, 3, LigneAjoutee, 1}; });
            create<F_CST_CUMUL>([](F_CST_CUMUL& l) { l = {{}, "SOMME", "BRUT", LigneAjoutee, 1}; });
        }
        ASSERT_NE(select(matricule), 0);
        QString line = matricule;
        for (const int numero : {Cumul::Brut, Cumul::CotisationsPatronales, Cumul::NetAPayer})
            line += QString(" %1").arg(cumul(numero), 0, 'f', 6);
        for (const int type : {ConstanteSommeRubriques, ConstanteSommeCumuls}) {
            defineConstant("SOMME", type, [](F_CST& k) {
                k.CT_CodeOperateur = int(PeriodeConstante::Trimestre);
                k.CT_Constante2 = Operand::ofCode(u"AA");
            });
            EXPECT_GT(constant("SOMME"), 3000);
            line += QString(" %1").arg(constant("SOMME"), 0, 'f', 6);
        }
        lines << line;
    }

    void noteUsersOrder()
    {
        const File<F_SEL> stored = files().add<F_SEL>();
        ChargeSelectionUtilisateur(stored, TypeSelection::Criteres);
        TRIS_InsereCritere(stored, GenreCritere::Nom);
        ASSERT_TRUE(written(SMODIFIER(stored)));
        TRIS_ChargeSelectionSociete(owner());
        ASSERT_TRUE(selectionDeCriteres());
        for (const F_SAL& salarie : records(selectionDeCriteres(), TRIS_TypeSelectionListe()))
            lines << salarie.SA_Nom;
    }

    void noteSelections()
    {
        ContexteTraitement run(owner());
        TRIS_AjouteCritere(run, GenreCritere::Nom);
        TRIS_AjouteCritere(run, GenreCritere::Service, 1, true);
        for (const auto& [from, to] : {std::pair{"%2", "Zoé"}, {"D'ARC", "EMILE;--"}}) {
            run.criteres().SE_Ventil[0].BorneInf = from;
            run.criteres().SE_Ventil[0].BorneSup = to;
            run.aReconstruire = true;
            ASSERT_TRUE(PrepareSelectionTraitement(run));
            QString& names = lines.emplace_back();
            for (bool more = PasseAuPremierSalarie(run); more; more = PasseAuSalarieSuivant(run))
                names += files().file<F_SAL>()->SA_Nom.text() + ' ';
        }
    }
};

TEST(EngineAndServer, GiveTheSamePayslipsHistorySumsAndSelections)
{
    const QStringList onEngine = Story().lines;
    EXPECT_EQ(onEngine.last(), "D'ARC Éloi émile EMILE;-- ");
    QFile::remove("ESSAI.RVB");

    const SqlServer server;
    const Story onServer;
    EXPECT_TRUE(GSOC_ModeSQL());
    EXPECT_EQ(onServer.lines.join('\n'), onEngine.join('\n'));
}

TEST_F(CompanyOnServer, DuplicatesAreRowsThatFollowTheTransaction)
{
    const QByteArray pages("\0\xff'pages", 8);
    const BlobRow row = ligneDuplicata(7, 1);
    const auto base = sqlDatabase(GSOC_ConnexionADO());
    const auto stored = [&] {
        return base->queryValue(TexteSQLFileBlob(BlobStatement::Select, row)).value().toByteArray();
    };
    ASSERT_TRUE(QDir().mkpath(RepertoireFileBlob()));
    ASSERT_TRUE(CreerFileBlob("7.DUP", true, row, base->handle()));
    writeFile(CheminFileBlob(true, "7.DUP"), pages);
    ASSERT_TRUE(FermerFileBlob(OuvrirFileBlob("7.DUP", false, row, base->handle()), true, false,
                               row, base->handle()));

    Transaction batch;
    {
        const Transaction undone;
        ASSERT_TRUE(SupprimeDuplicataCloture(7, 1));
        EXPECT_EQ(stored(), QByteArray());
    }
    ASSERT_TRUE(batch.commit());
    EXPECT_EQ(stored(), pages);
}

class PayrollOnServer : public SqlServer, public MonthTest {};

TEST_F(PayrollOnServer, ALaterMonthCostsAnEmployeeNoRoundTripAndNoEarlierHistory)
{
    constexpr int employees = 120;
    Transaction hiring;
    for (int i = 0; i < employees; ++i) {
        hirePaid(QString::number(1000 + i), 2000 + i);
        // Whoever was hired this year may have had another contract in it, which is looked for.
        fiche().FP_Societe_.DateDEmbauche = fiche().FP_Contrat_.DateDebutt =
            JourDepuisDate(1, 12, 2025);
        save();
    }
    ASSERT_TRUE(hiring.commit());
    runMonths(1);

    const auto number = [&](const QString& query) { return runSql("ESSAI", query).toInt(); };
    const auto expectLightTraffic = [&](const char* name, int statementsToStart,
                                        const std::function<void()>& batch) {
        // A slow machine commits more often.
        constexpr int statementsOfACommit = 30;
        // Besides his payslip: his records, the days that he was last paid, his indicators, the end
        // of each walk, and his share of the plan.
        constexpr int otherRowsOfAnEmployee = 62;
        int rows = otherRowsOfAnEmployee * employees;
        for (const QString table : {"T_BNSSAL", "T_COTSAL", "T_CUMSAL"})
            rows += number("SELECT COUNT(*) FROM " + table);
        reopen();
        const int generation = number("SELECT Generation FROM T_BASE");
        const SqlConnection::Traffic before = traffic();
        batch();
        const int commits = number("SELECT Generation FROM T_BASE") - generation;
        EXPECT_LT(traffic().statements - before.statements,
                  statementsToStart + commits * statementsOfACommit + employees / 2)
            << name;
        EXPECT_LT(traffic().rowsRead - before.rowsRead, rows) << name;
    };
    expectLightTraffic("calculation", 70, [&] { EXPECT_EQ(calculateAll().calcules, employees); });
    markAllPrinted();
    // Its groups end by the clock, and each reads the plan again.
    const auto statements = traffic().statements;
    BulletinsPerimes essais;
    for (const F_SAL& salarie : records(openFile<F_SAL>(), 1))
        EXPECT_FALSE(essais.estPerime(salarie));
    essais.finish();
    EXPECT_LT(traffic().statements - statements, 10 * employees) << "checking";
    expectLightTraffic("closing", 100, [] { EXPECT_TRUE(closeMois().moisCloture); });
}

} // namespace
} // namespace ravo::test

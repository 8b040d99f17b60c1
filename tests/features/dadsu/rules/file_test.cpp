#include "features/dadsu/rules/file/declaration_file.h"

#include "annual_company.h"
#include "core/database/sql/scripts.h"
#include "core/datamodel/company/company_opening.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/tables/table_types.h"
#include "core/maintenance/conversion/server_conversion.h"
#include "features/dadsu/rules/declaration_tree.h"
#include "features/dadsu/rules/records/dictionary.h"
#include "support/core/sandbox.h"

#include <QRegularExpression>
#include <gmock/gmock.h>

namespace ravo::test {
namespace {

using ::testing::AllOf;
using ::testing::Each;
using ::testing::ElementsAre;
using ::testing::IsEmpty;
using ::testing::Not;

MATCHER_P(Contains, words, "")
{
    return arg.contains(QString(words));
}

struct Line {
    QString rubric;
    QString value;
};

// Reads the file by its own rules alone. Throws on a line that is malformed.
std::vector<Line> linesOf(const QString& path)
{
    const QByteArray content = contentOf(path);
    EXPECT_TRUE(content.endsWith("'\r\n"));
    static const QRegularExpression form("^(S\\d\\d(?:\\.[A-Z]?\\d+)+),'(.+)'$");
    std::vector<Line> lines;
    for (const QString& line : QString::fromLatin1(content).split("\r\n", Qt::SkipEmptyParts)) {
        const auto match = form.match(line);
        if (!match.hasMatch())
            throw std::runtime_error(line.toStdString());
        lines.push_back({match.captured(1), match.captured(2)});
    }
    return lines;
}

class DeclarationFile : public AnnualCompany {
protected:
    int declaration()
    {
        EXPECT_EQ(generate(yearToDeclare()), 0);
        return all<F_TDU_DECLARATION>().back().IdDeclaration;
    }

    QStringList messagesOf(int id)
    {
        QStringList messages;
        for (const AnomalieDADSU& each : checkDeclaration(das, id).anomalies)
            messages << each.qui + " | " + each.rubrique + " " + each.libelle + " | " +
                            each.message;
        return messages;
    }
};

TEST_F(DeclarationFile, HoldsWhatThePayslipsPaid)
{
    const int id = declaration();
    EXPECT_EQ(messagesOf(id).join('\n').toStdString(), "");
    ASSERT_EQ(writeFichierDADSU(das, id, "dadsu.txt"), "");

    const auto lines = linesOf("dadsu.txt");
    ASSERT_GT(lines.size(), 900u);
    EXPECT_EQ(lines[lines.size() - 2].rubric, "S90.G01.00.001");
    EXPECT_EQ(lines[lines.size() - 2].value.toInt(), int(lines.size()));

    const std::map<QString, Paid> amounts = {
        {"S41.G01.00.029.001", Gross},    {"S41.G01.00.030.001", Capped},
        {"S41.G01.00.032.001", Csg},      {"S41.G01.00.063.001", TaxableNet},
        {"S41.G01.00.037.001", Benefits}, {"S41.G01.00.044.001", Expenses}};
    std::map<QString, std::array<double, PaidKinds>> declared;
    std::map<QString, int> periods;
    QString employee;
    QString structure;
    QStringList structures;
    for (const auto& [rubric, value] : lines) {
        if (rubric == "S41.G01.00.019")
            employee = value;
        else if (amounts.contains(rubric))
            declared[employee][amounts.at(rubric)] += value.toDouble();
        periods[employee] += rubric == "S41.G01.00.019";
        if (structure != rubric.left(3))
            structures << std::exchange(structure, rubric.left(3));
    }
    for (auto& [matricule, paid] : paidInTheYear()) {
        for (const auto& [rubric, kind] : amounts)
            EXPECT_NEAR(declared[matricule][kind], paid[kind], periods[matricule])
                << matricule.toStdString() << ' ' << rubric.toStdString();
    }
    EXPECT_EQ(structures.mid(0, 5), QStringList({"", "S10", "S20", "S30", "S41"}));
    EXPECT_THAT(structures, ::testing::IsSupersetOf({"S46", "S70", "S80"}));
}

TEST_F(DeclarationFile, IsRefusedForWhatIsWrong)
{
    F_RENSSAL fiche;
    for (const F_RENSSAL& each : records(openFile<F_RENSSAL>(), 1)) {
        if (each.SA_Matricule == "0002")
            fiche = each;
    }
    const auto files = openFile<F_RENSSAL>();
    PrepareCleFichePersonnel(files, fiche.SA_No_Salarie);
    ASSERT_TRUE(found(SCHERCHER(files, 1)));
    files->FP_Secu_.Numero = "1801149999065"; // its key is that of 064
    files->FP_DAS_.Taux_AT = 0;
    files->FP_Affectation_.EmploiOccupe = "";
    files->FP_InfosDADSU_.CaractActivite = 1; // his contract is of 151.67 h
    files->FP_DAS_.CodeINSEE = "634c";
    files->FP_InfosDADSU_.StatutProf = "02";
    ASSERT_TRUE(written(SMODIFIER(files)));

    const int id = declaration();
    for (const AnomalieDADSU& each : checkDeclaration(das, id).anomalies)
        EXPECT_EQ(each.refusee, !each.message.contains("634c")) << each.message.toStdString();
    const QString messages = messagesOf(id).join('\n');
    EXPECT_EQ(messages.count("0002 BENALI"), messages.count('\n') + 1) << messages.toStdString();
    EXPECT_THAT(messages.toStdString(), ::testing::HasSubstr("1801149999065 est faux"));
    EXPECT_THAT(messages.toStdString(), ::testing::HasSubstr("taux d'accident du travail manque"));
    EXPECT_THAT(messages.toStdString(), ::testing::HasSubstr("déclarées à temps partiel"));
    EXPECT_THAT(messages.toStdString(), ::testing::HasSubstr("634c est celui d'un ouvrier"));
    EXPECT_THAT(messages.toStdString(), ::testing::HasSubstr("S41.G01.00.010 Emploi"));
}

// Of an unpaid leave, the payslips may tax the employer's share of an insurance that is kept.
TEST_F(DeclarationFile, AsksNoBaseOfAPeriodThatNothingWasPaidFor)
{
    const int id = declaration();
    const auto periods = das.fichier<F_TDU_PERIODE>();
    for (const F_TDU_PERIODE& period : all<F_TDU_PERIODE>()) {
        if (period.Matricule != "0002")
            continue;
        ASSERT_TRUE(found(readRecord(periods, period.NoEnreg)));
        periods->BaseBrute = 0;
        ASSERT_TRUE(written(SMODIFIER(periods)));
    }
    EXPECT_THAT(messagesOf(id), ElementsAre(Contains("paie sans base brute déclarée")));

    const auto cumuls = openFile<F_HCUM>();
    for (const F_HCUM& each : records(openFile<F_HCUM>(), 1)) {
        if (each.SA_Matricule != "0002" || each.HU_Constante != Cumul::Brut)
            continue;
        ASSERT_TRUE(found(readRecord(cumuls, each.NoEnreg)));
        cumuls->HU_ValeurCumul = 0;
        ASSERT_TRUE(written(SMODIFIER(cumuls)));
    }
    EXPECT_THAT(messagesOf(id), IsEmpty());
}

TEST_F(DeclarationFile, IsMadeAgainOnceItsPensionFundHasARecipient)
{
    constexpr int pensions = 2;
    const auto setRecipient = [](const QString& ofFund, const QString& ofNantes) {
        const auto funds = openFile<F_KES>();
        for (const F_KES& each : records(funds, 1)) {
            if (each.KE_Code == pensions) {
                funds->KE_OrgDestin = ofFund;
                EXPECT_TRUE(written(SMODIFIER(funds)));
            }
        }
        const auto sites = openFile<F_ETC>();
        for (const F_ETC& each : records(sites, 1)) {
            if (each.EC_NoCaisse == pensions && each.ET_Code == "   2") {
                sites->EC_OrgDestin = ofNantes;
                EXPECT_TRUE(written(SMODIFIER(sites)));
            }
        }
    };
    setRecipient("", "");
    EXPECT_THAT(messagesOf(declaration()), IsEmpty()) << "the company knows a single scheme";
    const auto codes = openFile<F_TAB>();
    *codes = {};
    codes->TA_TypeTable = TypeTable::OrganismeDestinataire;
    codes->TA_Code = "A0002";
    ASSERT_TRUE(written(SCREER(codes)));
    const int without = declaration();
    EXPECT_THAT(messagesOf(without), ElementsAre(Contains("(établissement 2)")));
    setRecipient("A0001", "");
    EXPECT_THAT(messagesOf(without), AllOf(Not(IsEmpty()), Each(Contains("préparez à nouveau"))));
    EXPECT_THAT(messagesOf(declaration()), IsEmpty());
}

TEST_F(DeclarationFile, IsNeitherEmptyNorThatOfAnotherDeclaration)
{
    const int whole = declaration();
    ASSERT_TRUE(rectifieDeclaration(das, whole));
    EXPECT_NE(cheminFichierDADSU(das, whole),
              cheminFichierDADSU(das, all<F_TDU_DECLARATION>().back().IdDeclaration));

    TParamGenerationDADSU unpaid = yearToDeclare();
    unpaid.debut = JourDepuisDate(1, 1, 2025);
    unpaid.fin = JourDepuisDate(31, 12, 2025);
    ASSERT_EQ(generate(unpaid), 0);
    const QStringList messages = messagesOf(all<F_TDU_DECLARATION>().back().IdDeclaration);
    EXPECT_THAT(messages.join('\n').toStdString(), ::testing::HasSubstr("ne contient personne"));
}

// But for the stamp of its sending.
QList<QByteArray> fileOfTheYear()
{
    const OpenSample sample(SampleCompany::Annual);
    const BaseDADSU das(GSOC_CheminBase());
    EXPECT_EQ(Generateur(yearToDeclare(), das).generate(), 0);
    const auto declarations = das.fichier<F_TDU_DECLARATION>();
    SDERNIERE(declarations, 1);
    EXPECT_EQ(declarations->IdDeclaration, 1) << "a new company has none";
    EXPECT_EQ(writeFichierDADSU(das, declarations->IdDeclaration, "dadsu.txt"), "");
    auto lines = contentOf("dadsu.txt").split('\n');
    lines.removeIf([](const QByteArray& line) { return line.startsWith("S10.G01.00.004"); });
    return lines;
}

TEST(DeclarationOnAServer, HasTheSameFile)
{
    RecordedInteraction user;
    const auto onEngine = fileOfTheYear();
    SqlServer server;
    server.installServer();
    EXPECT_EQ(fileOfTheYear(), onEngine);
}

TEST(DeclarationOnAServer, FollowsACompanyThatGoesThere)
{
    RecordedInteraction user;
    const OnTheEngine engine;
    const QString path = sampleCompanyPath(), file = QString(path).replace(".RVB", ".DAS");
    const auto add = [](const BaseDADSU& das) {
        const auto declarations = das.fichier<F_TDU_DECLARATION>();
        declarations->Libelle = "2025";
        EXPECT_TRUE(written(SCREER(declarations)));
        return declarations;
    };
    {
        const OpenSample sample;
        const BaseDADSU das(path);
        EXPECT_TRUE(written(SDETRUIRE(add(das))));
        add(das);
    }
    const SqlServer server;
    TConvertRvbToSql conversion;
    ASSERT_TRUE(conversion.Connect());
    ASSERT_TRUE(conversion.Convertit({.source = path, .cible = path}, [](Avancee) {}));

    ASSERT_TRUE(openCompany(path));
    {
        const BaseDADSU das(path);
        EXPECT_TRUE(GSOC_ModeSQL(&das.bases()));
        EXPECT_FALSE(QFile::exists(file));
        const auto declarations = das.fichier<F_TDU_DECLARATION>();
        ASSERT_TRUE(hasRecord(SPREMIERE(declarations, 1)));
        EXPECT_EQ(declarations->IdDeclaration, 2);
        EXPECT_EQ(declarations->Libelle, "2025");
        EXPECT_EQ(add(das)->IdDeclaration, 3);
    }
    EXPECT_TRUE(EXEC_ScriptSQL("SuppressionDuplicataEtDadsu.txt"));
    EXPECT_FALSE(hasRecord(SPREMIERE(BaseDADSU(path).fichier<F_TDU_DECLARATION>(), 1)));
    closeCompany();
}

TEST(DeclarationBase, OfAnOlderLayoutKeepsItsDeclarations)
{
    RecordedInteraction user;
    Dictionary older = dadsuDictionary();
    older.version = fileVersion(0, 9);
    older.tables = older.tables.first(older.tables.size() - 1);
    {
        const BaseDeTravail base("essai.DAS", older);
        const auto declarations = openFile<F_TDU_DECLARATION>(base.set());
        declarations->Libelle = "2025";
        ASSERT_TRUE(written(SCREER(declarations)));
        EXPECT_FALSE(openFile<F_TDU_BASEPREV>(base.set()));
    }
    const BaseDeTravail base("essai.DAS", dadsuDictionary());
    const auto declarations = openFile<F_TDU_DECLARATION>(base.set());
    ASSERT_TRUE(hasRecord(SPREMIERE(declarations, 1)));
    EXPECT_EQ(declarations->Libelle, "2025");
    EXPECT_TRUE(openFile<F_TDU_BASEPREV>(base.set()));
}

TEST(RubricRules, ReadTheirCodes)
{
    const auto write = [](const QString& rules) {
        QFile file("rules.xml");
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(("<Parent>" + rules + "</Parent>").toUtf8());
    };
    const auto rule = [](const char* name, const QString& development, const QString& more = {}) {
        return QString("<%1 Libelle='x'><Usage>O</Usage><Developpement>%2</Developpement>%3</%1>")
            .arg(name, development, more);
    };
    write(rule("S1", "CF12;CC3;TTAB12STR;[COMP;IRC;IP];G4;MAJ;CAD2;LG10;CAR0;",
               "<DevPaie>CF84;CC17;I</DevPaie>") +
          rule("S2", "CF1;CC2;TDATE4;[*];MAJ") + rule("S3", "CF1;CC2;TSTR;[*];G;") + "<S4/>");
    const TXMLTableRubrique table("rules.xml");
    ASSERT_EQ(table.rubriques().size(), 2u) << "an unreadable rubric is left out";
    const TCustomTableRubrique& first = table.rubriques()[0];
    EXPECT_EQ(std::tuple(first.CodeFichier, first.CodeChamp, first.Type, first.NumeroTable),
              std::tuple(12, 3, TypeZone::Texte, 12));
    EXPECT_EQ(std::tuple(first.Declarations, first.ValeurG, first.Majuscule, first.Cadrage,
                         first.LongueurCadrage, first.CaractereCadrage),
              std::tuple(0b11001, 4, true, 2, 10, QString("0")));
    EXPECT_TRUE(first.PaieImport);
    EXPECT_EQ(table.findChampPaie(34, 17), &first) << "the field, or that of a copied record";
    EXPECT_EQ(table.findChampPaie(34, 1), nullptr);
    const TCustomTableRubrique& second = table.rubriques()[1];
    EXPECT_EQ(second.Type, TypeZone::Date4);
    EXPECT_EQ(second.Declarations, 0x03FF);
    EXPECT_FALSE(second.Majuscule) << "a mark needs its semicolon";
}

} // namespace
} // namespace ravo::test

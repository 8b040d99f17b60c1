// The stored requests that ship with the program, against what the engine finds by walking.

#include "core/database/read_guard.h"
#include "core/database/sql/tables/server_database.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/payslip_flags.h"
#include "core/datamodel/records/F_CST_CUMUL.h"
#include "core/datamodel/records/F_CST_RUBRIQUE.h"
#include "core/datamodel/records/F_EVTPOS.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/tables/pay_items.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/selection/hand_selection.h"
#include "core/payroll/selection/processing_context.h"
#include "core/payroll/selection/user_selections.h"
#include "support/core/sandbox.h"
#include "support/database/sql_server.h"
#include "support/payroll/payroll_fixture.h"

#include <QDir>

namespace ravo::test {
namespace {

using Results = std::map<std::string, std::string>;

constexpr int rubriqueBrute = 9001, rubriqueCotisee = 9002;
constexpr int ofFormerContract = 4; // a payslip that he had after his return

DayNumber day(int jour, int mois, int annee = 2026)
{
    return JourDepuisDate(jour, mois, annee);
}

const SqlConnection::Traffic& traffic()
{
    return dynamic_cast<ServerDatabase&>(*databaseOf()).traffic();
}

// It serves from the next opening of the company.
void installRequest(int number, const QByteArray& text)
{
    QDir().mkpath("REQUETES");
    writeFile(QString("REQUETES/SQL%1.TXT").arg(number), text);
}

// Answers what the engine gave.
template <typename Company>
Results expectTheSameOnAServer()
{
    const Results onEngine = Company().results();
    QFile::remove("ESSAI.RVB");
    const SqlServer server;
    Company company;
    EXPECT_TRUE(GSOC_ModeSQL());
    for (const auto& [name, result] : company.results())
        EXPECT_EQ(result, onEngine.at(name)) << name;
    return onEngine;
}

// --- Sums

class CompanyWithHistory : public PayrollCompany {
public:
    CompanyWithHistory() : PayrollCompany(2026, 3)
    {
        defineItem(rubriqueBrute, RubriqueBrut, FormuleBaseParTaux);
        defineItem(rubriqueCotisee, RubriqueCotisation, FormuleBaseParTaux);
        create<F_CST_CUMUL>([](F_CST_CUMUL& l) { l = {{}, "SOMME", "BRUT", LigneAjoutee, 1}; });
        for (const char* matricule : {"A", "B", "C"})
            hirePaid(matricule, 2000);
        calculateAll();
        for (const F_SAL& salarie : all<F_SAL>())
            giveHistory(salarie.SA_No_Salarie);
        select("B");
        fiche().FP_Societe_.DateDEmbauche = fiche().FP_Contrat_.DateDebutt = day(1, 2);
    }

    void defineSum(int type, PeriodeConstante periode, const char* letters = "AA", int source = 0,
                   int from = 20251231)
    {
        defineConstant("SOMME", type, [&](F_CST& k) {
            k.CT_CodeOperateur = int(periode);
            k.CT_Operande1 = source;
            k.CT_Constante1 = Operand::ofCode(u"0100");
            k.CT_Constante2 = Operand::ofCode(QString(letters));
            k.CT_Constante3 = Operand::ofValue(from);
            k.CT_Constante4 = Operand::ofValue(20260228);
        });
    }

    void sumElement(int rubrique, int element)
    {
        ASSERT_TRUE(deleteAllRecords(openFile<F_CST_RUBRIQUE>()));
        create<F_CST_RUBRIQUE>([&](F_CST_RUBRIQUE& l) {
            l = {{}, "SOMME", std::int16_t(rubrique), Byte(element), LigneAjoutee, 1};
        });
    }

    void closePayslip(int salarie, DayNumber date, int type, bool recorded = true)
    {
        if (recorded)
            create<F_HAFF>([&](F_HAFF& h) {
                PrepareCleHistoAffectation(h, salarie, date, type);
                if (type == ofFormerContract) {
                    h.HA_Embauche = day(1, 6, 2025);
                    h.HA_FlagsBulletin = bulletinSansJours;
                }
            });
        const auto fill = [&](auto& history) {
            for (int element = 0; element <= int(Element::BaseCotisation); ++element) {
                if (Real* value = valeurHistorique(history, Element(element)))
                    *value = nextAmount();
            }
        };
        create<F_HBNS>([&](F_HBNS& h) {
            PrepareCleHistoRubrique(h, salarie, rubriqueBrute, date, type);
            fill(h);
        });
        create<F_HCOT>([&](F_HCOT& h) {
            PrepareCleHistoCotisation(h, salarie, rubriqueCotisee, date, type);
            fill(h);
        });
        for (const int numero : {Cumul::Brut, Cumul::NetAPayer})
            create<F_HCUM>([&](F_HCUM& h) {
                PrepareCleHistoConstante(h, salarie, numero, date, type);
                h.HU_ValeurCumul = nextAmount();
            });
    }

    Results results()
    {
        using enum PeriodeConstante;
        const std::tuple<const char*, PeriodeConstante, const char*, int> periods[] = {
            {"february", Mois, "CA", 0},
            {"this month", Mois, "AA", 0},
            {"quarter", Trimestre, "AA", 0},
            {"last year", Annee, "AB", 0},
            {"empty year", Annee, "AF", 0},
            {"dates", DeDateADate, "AA", 20251231},
            {"no start", DeDateADate, "AA", 0},
            {"backwards", DeDateADate, "AA", 20260301},
            {"his contract", DeDateADate, "AA", 20260201},
            {"open", Ouverte, "AA", 0},
            {"since the last closing", Intermediaire, "AA", 0}};
        Results found;
        for (const auto& [name, periode, letters, from] : periods) {
            const auto note = [&](const QString& what, double value) {
                found[name + (", " + what).toStdString()] =
                    QString::number(value, 'g', 17).toStdString();
            };
            defineSum(ConstanteSommeCumuls, periode, letters, 0, from);
            note("cumul", exactSum(false));
            defineSum(ConstanteSommeRubriques, periode, letters, 0, from);
            for (const int rubrique : {rubriqueBrute, rubriqueCotisee}) {
                for (int element = 0; element <= 12; ++element) {
                    sumElement(rubrique, element);
                    note(QString("%1.%2").arg(rubrique).arg(element), exactSum(false));
                }
            }
            for (const int source : {SourcePlanning, SourceEvenements}) {
                defineSum(ConstanteEvenements, periode, letters, source, from);
                note(QString("events %1").arg(source), exactSum(false));
                note(QString("events %1 in a run").arg(source), exactSum(true));
            }
        }
        for (const int type : {RubriqueBrut, RubriqueCotisation})
            found["items " + std::to_string(type)] =
                std::to_string(NombreRubriquesDuType(openFile<F_RUB>(), type));
        return found;
    }

private:
    double nextAmount() { return 100 * std::sqrt(++amounts_); }

    // An event run has counted the generated events of its own days.
    double exactSum(bool duringAnEventRun)
    {
        ContexteEvaluation contexte(owner());
        contexte.evenements.jours = {day(1, 2), day(28, 2)};
        if (duringAnEventRun)
            contexte.evenements.valeurDuJour = [](const F_CST&, Periode) {
                return std::optional(0.0);
            };
        return CALCCST_CalculUneConstante(contexte, Operand::ofCode(u"SOMME"));
    }

    void giveHistory(int salarie)
    {
        Transaction filling;
        const DayNumber dates[] = {day(28, 2), day(31, 1), day(31, 12, 2025), day(30, 12, 2025),
                                   day(1, 3),  day(1, 2),  DateSansFin};
        for (const DayNumber date : dates) {
            closePayslip(salarie, date, 0);
            giveEvents<F_GHRSAL>(salarie, date);
            giveEvents<F_EVTPOS>(salarie, date);
        }
        closePayslip(salarie, day(28, 2), 2);
        closePayslip(salarie, day(28, 2), 3, false); // lines that belong to no payslip
        closePayslip(salarie, day(28, 2), ofFormerContract);
        ASSERT_TRUE(filling.commit());
    }

    template <typename R>
    void giveEvents(int salarie, DayNumber date)
    {
        const File<F_GHRSAL> events = openFile<R>().template as<F_GHRSAL>();
        for (int variant = 0; variant < 5; ++variant) {
            PrepareCleEvenementPeriode(*events, salarie, date, addDays(date, -3));
            events->NE_CodeNature = variant == 4 ? "0101" : "0100";
            events->EV_DateValidite = addDays(date, -1);
            events->EV_FlagsControl.set(EtatEvenement::Valorise, variant != 0 && variant != 2);
            events->EV_FlagsControl.set(EtatEvenement::DeLaGrille, variant == 2 || variant == 3);
            events->EV_Valeur = nextAmount();
            ASSERT_TRUE(written(SCREER(events)));
        }
    }

    int amounts_ = 0;
};

TEST(StoredSums, AreThoseOfTheEngine)
{
    RecordedInteraction user;
    const Results sums = expectTheSameOnAServer<CompanyWithHistory>();
    for (const char* name :
         {"february, cumul", "last year, 9001.3", "open, 9002.11", "no start, 9002.6",
          "quarter, events 0", "dates, events 1", "since the last closing, events 1", "items 2"})
        EXPECT_NE(sums.at(name), "0") << name;
    EXPECT_NE(sums.at("quarter, events 1"), sums.at("quarter, events 1 in a run"));
    EXPECT_EQ(sums.at("empty year, cumul"), "0");
}

class SumsOnServer : public testing::Test, public SqlServer, public CompanyWithHistory {
protected:
    // Everybody's payslip then has an item that is paid the constant.
    void payTheSum()
    {
        defineSum(ConstanteSommeCumuls, PeriodeConstante::Trimestre);
        changeItem(rubriqueBrute, [](F_RUB& rubrique) {
            rubrique.RU_Elements_.BaseDeCalcul = Operand::ofCode(u"SOMME");
        });
        for (const F_SAL& salarie : all<F_SAL>()) {
            select(salarie.SA_Matricule);
            line(rubriqueBrute);
            save();
        }
    }

    RecordedInteraction user;
};

TEST_F(SumsOnServer, AreTheAnswersOfTheirRequests)
{
    const std::tuple<int, int, int> kinds[] = {{980, ConstanteSommeCumuls, 0},
                                               {981, ConstanteSommeRubriques, 0},
                                               {982, ConstanteEvenements, SourcePlanning},
                                               {983, ConstanteEvenements, SourceEvenements}};
    sumElement(rubriqueBrute, 3);
    for (const auto& [request, type, source] : kinds) {
        installRequest(request, "SELECT %1 + " + QByteArray::number(request));
        reopen();
        const int salarie = select("B");
        defineSum(type, PeriodeConstante::Annee, "AA", source);
        EXPECT_EQ(constant("SOMME"), salarie + request);
    }
}

TEST_F(SumsOnServer, SeeTheWritesOfTheirTransaction)
{
    defineSum(ConstanteSommeCumuls, PeriodeConstante::Annee);
    const double before = constant("SOMME");
    Transaction batch;
    {
        const Transaction undone;
        closePayslip(select("B"), day(15, 1), 0);
        EXPECT_GT(constant("SOMME"), before);
    }
    EXPECT_EQ(constant("SOMME"), before);
    ASSERT_TRUE(batch.commit());
    reopen();
    select("B");
    EXPECT_EQ(constant("SOMME"), before);
}

TEST_F(SumsOnServer, AMissingOrFailingRequestStoresNoPayslip)
{
    payTheSum();
    for (const char* text : {"", "SELECT absente FROM T_HCUM"}) {
        installRequest(980, text);
        reopen();
        const BilanCalcul bilan = calculateAll();
        EXPECT_EQ(bilan.calcules, 0) << text;
        EXPECT_EQ(bilan.echecs.size(), 3) << text;
        EXPECT_TRUE(lot.anomalies.join(' ').contains("980")) << text;
    }
}

TEST_F(SumsOnServer, AMissingRequestFailsWhatPrintsTheSum)
{
    defineSum(ConstanteSommeCumuls, PeriodeConstante::Trimestre);
    installRequest(980, "");
    reopen();
    select("B");
    const ReadGuard reads;
    EXPECT_EQ(constant("SOMME"), 0);
    EXPECT_EQ(constant("SOMME"), 0);
    EXPECT_TRUE(reads.failed());
    ASSERT_EQ(user.messages.size(), 1u);
    EXPECT_TRUE(user.messages[0].text().contains("980"));
}

TEST_F(SumsOnServer, CostABatchOneRoundTripForEachEmployee)
{
    constexpr int hired = 40;
    for (int i = 0; i < hired; ++i)
        hirePaid(QString::number(100 + i), 2000);
    const auto statementsOfABatch = [&] {
        reopen();
        const qint64 before = traffic().statements;
        EXPECT_EQ(calculateAll().calcules, hired + 3);
        return traffic().statements - before;
    };
    const qint64 plain = statementsOfABatch();
    payTheSum();
    EXPECT_LT(statementsOfABatch() - plain, 2 * hired);
    select("B");
    EXPECT_GT(value(rubriqueBrute, Element::Base), 0);
}

// --- Selections

class CompanyToSelectFrom : public PayrollCompany {
public:
    CompanyToSelectFrom() : PayrollCompany(2026, 3)
    {
        for (int i = 0; i < std::ssize(codes); ++i)
            hireAndMove(i);
        calculateAll();
        hirePaid("new", 2000); // in no place, and not paid yet
    }
    ~CompanyToSelectFrom() { TRIS_LibereSelectionsSociete(); }

    struct Bounds {
        int genre;
        const char* from;
        const char* to;
    };

    static void setCriteria(F_SEL& selection, const std::vector<Bounds>& criteria)
    {
        selection.SE_NbCriteres = 0;
        for (const auto& [genre, from, to] : criteria) {
            Critere& critere = selection.SE_Ventil[selection.SE_NbCriteres++];
            critere.No = genre;
            critere.BorneInf = from;
            critere.BorneSup = to;
        }
    }

    std::string selected(const std::vector<Bounds>& criteria, Periode periode = {})
    {
        ContexteTraitement run(owner());
        setCriteria(run.criteres(), criteria);
        run.periode = periode;
        return PrepareSelectionTraitement(run) ? describe(run.tri.fichier()) : "failed";
    }

    std::string usersList(const std::vector<Bounds>& criteria)
    {
        const File<F_SEL> stored = openFile<F_SEL>();
        ChargeSelectionUtilisateur(stored, TypeSelection::Liste);
        ChargeSelectionUtilisateur(stored, TypeSelection::Criteres);
        setCriteria(stored, criteria);
        EXPECT_TRUE(written(SMODIFIER(stored)));
        TRIS_ChargeSelectionSociete(owner());
        return selectionDeCriteres() ? describe(selectionDeCriteres()) : "none";
    }

    Results results()
    {
        using namespace GenreCritere;
        const Bounds everybody{Matricule, "", "ZZZZ"};
        const std::pair<const char*, const char*> ranges[] = {
            {"", "ZZZZ"},  {"", ""},   {"e", "É"}, {"%2", "D'A"},
            {"E;--", "œ"}, {"_", "€"}, {"Z", "A"}};
        const Periode periods[] = {
            {}, {day(1, 1), day(31, 1)}, {day(31, 1), day(31, 3)}, {day(1, 3), day(31, 3)}};

        Results found;
        const auto note = [&](const QString& name, const std::vector<Bounds>& criteria) {
            found["list " + name.toStdString()] = usersList(criteria);
            for (int i = 0; i < std::ssize(periods); ++i)
                found[(name + " period %1").arg(i).toStdString()] = selected(criteria, periods[i]);
        };
        for (int genre = Matricule; genre <= NomDeNaissance; ++genre) {
            for (int i = 0; const auto& [from, to] : ranges) {
                const QString name = QString("kind %1 range %2").arg(genre).arg(i++);
                note(name + " alone", {{genre, from, to}});
                if (isCritereDAffectation(genre))
                    note(name, {{genre, from, to}, everybody});
            }
        }
        note("three levels",
             {{Etablissement, "", "F"}, {Unite, "D", "Z"}, {Service, "", "Z"}, {Nom, "1", "Z"}});
        note("no criterion", {});
        return found;
    }

private:
    static constexpr const char* codes[] = {"D'A", "é", "E;--", "%2", "z", "Œ", "_", "a b", "e "};

    static QString code(int rank) { return codes[rank % std::size(codes)]; }

    // Whole records, so that a column that a request leaves out shows.
    static std::string describe(const File<F_SAL>& workFile)
    {
        QString text;
        for (const F_SAL& copy : records(workFile, IndexSelection::Tri))
            text += QString("[%1 %2]").arg(copy.SA_Matricule.text(),
                                           QString::number(qHashBits(&copy, sizeof copy), 16));
        return text.toStdString();
    }

    static void place(auto& record, int rank)
    {
        record.OR_Departement = code(rank + 1);
        record.OR_Service = code(rank + 2);
        record.OR_Unite = code(rank + 3);
        record.OR_Categorie = code(rank + 4);
        record.ET_Etablissement = code(rank + 5);
    }

    void hireAndMove(int rank)
    {
        const int numero = hirePaid(code(rank), 2000);
        fiche().FP_Identite_.Nom = code(rank + 7);
        fiche().FP_Identite_.NomJeuneFille = code(2 * rank);
        fiche().FP_Affectation_.Departement = code(rank + 1);
        fiche().FP_Affectation_.Service = code(rank + 2);
        fiche().FP_Affectation_.Unite = code(rank + 3);
        fiche().FP_Affectation_.Categorie = code(rank + 4);
        fiche().FP_Etab_.Code = code(rank + 5);
        fiche().FP_Identite_.Civilite = rank % 2;
        save();
        for (int mois = 1 + rank % 2; mois <= 2; ++mois)
            create<F_HAFF>([&](F_HAFF& h) {
                PrepareCleHistoAffectation(h, numero, day(0, mois + 1), 0);
                place(h, rank + mois * (rank % 3));
            });
    }
};

TEST(StoredSelections, AreThoseOfTheEngineInItsOrder)
{
    RecordedInteraction user;
    const Results found = expectTheSameOnAServer<CompanyToSelectFrom>();
    EXPECT_TRUE(found.at("kind 2 range 1 period 0").starts_with("[new")) << "an empty code";
    EXPECT_TRUE(found.at("kind 0 range 2 alone period 0").starts_with("[é"));
    EXPECT_NE(found.at("three levels period 2"), "");
    EXPECT_NE(found.at("kind 1 range 3 period 0"), found.at("kind 1 range 3 period 1"));
}

class SelectionOnServer : public testing::Test, public SqlServer, public CompanyToSelectFrom {
protected:
    RecordedInteraction user;
};

TEST_F(SelectionOnServer, IsWhatItsRequestsFind)
{
    const std::vector<Bounds> criteria{{GenreCritere::Service, "", "ZZZZ"}, {0, "", "ZZZZ"}};
    const Periode january{day(1, 1), day(31, 1)};
    const std::tuple<int, const char*, std::function<std::string()>, const char*> cases[] = {
        {195, "SELECT * FROM T_SAL WHERE 1 = 0", [&] { return selected(criteria); }, ""},
        {195, "SELECT absente FROM T_SAL", [&] { return selected(criteria); }, "failed"},
        {2021, "AND 1 = 0", [&] { return selected(criteria); }, ""},
        {2031, "JOIN T_BASE ON 1 = 0", [&] { return selected(criteria); }, ""},
        {2001, "AND 1 = 0", [&] { return selected(criteria, january); }, ""},
        {2011, "JOIN T_BASE ON 1 = 0", [&] { return selected(criteria, january); }, ""},
        {197, "JOIN T_HAFF p ON 1 = 0", [&] { return selected(criteria, january); }, ""},
        {199, "SELECT * FROM T_HAFF WHERE 1 = 0", [&] { return selected(criteria, january); }, ""},
        {196, "SELECT * FROM T_SAL WHERE 1 = 0", [&] { return usersList(criteria); }, ""},
        {60, "SELECT * FROM T_SEL WHERE 1 = 0", [&] { return usersList(criteria); }, "none"}};
    for (const auto& [number, text, selection, expected] : cases) {
        QDir("REQUETES").removeRecursively();
        reopen();
        EXPECT_NE(selection(), expected) << number;
        installRequest(number, text);
        reopen();
        EXPECT_EQ(selection(), expected) << number;
    }
}

TEST_F(SelectionOnServer, FetchesItsEmployeesOnlyAndLetsTheUserAddOthers)
{
    const std::vector<F_SAL> everybody = all<F_SAL>();
    reopen();
    ContexteTraitement run(owner());
    setCriteria(run.criteres(), {{GenreCritere::Service, "Z", "Z"}, {0, "", "ZZZZ"}});
    run.tri.FixeTri(193, false); // which is not shipped
    const qint64 before = traffic().rowsRead;
    ASSERT_TRUE(PrepareSelectionTraitement(run));
    EXPECT_EQ(traffic().rowsRead - before, 1);

    SelectionManuelle(run.tri, SelectionManuelle::Mode::Choix).marquer(everybody.front());
    ASSERT_TRUE(PrepareSelectionTraitement(run));
    QStringList walked;
    for (bool more = PasseAuPremierSalarie(run); more; more = PasseAuSalarieSuivant(run))
        walked << files().file<F_SAL>()->SA_Matricule;
    walked.sort();
    EXPECT_EQ(walked, QStringList({"%2", "E;--"}));
}

TEST(StoredRequests, HaveTheirFunctionsInEveryDialect)
{
    const QString request = "'BitOf(a, 1)' BitOf(Flags, 10) EmployeeKey(s.No + 1) Folded(Code)";
    const std::pair<const SqlDialect&, const char*> dialects[] = {
        {SqlDialect::sqlServer(),
         "'BitOf(a, 1)' SIGN(CAST(SUBSTRING(Flags, 2, 1) AS int) & 4) CAST(s.No + 1 AS binary(2)) "
         "TRANSLATE(COALESCE(NULLIF(Code, ''), ' ') COLLATE Latin1_General_BIN2, N'abc"},
        {SqlDialect::oracle(),
         "'BitOf(a, 1)' SIGN(BITAND(TO_NUMBER(NVL(SUBSTR(RAWTOHEX(Flags), 3, 2), '0'), 'XX'), 4)) "
         "HEXTORAW(TO_CHAR(s.No + 1, 'FM0XXX')) TRANSLATE(NVL(Code, ' '), 'abc"}};
    for (const auto& [dialect, start] : dialects)
        EXPECT_EQ(dialect.expandFunctions(request).left(qsizetype(strlen(start))), start);
}

} // namespace
} // namespace ravo::test

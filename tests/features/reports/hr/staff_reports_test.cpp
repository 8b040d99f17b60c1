// The reports of the building trade and the post history, on the demonstration company.
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/histories/history_kinds.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HST_SALAIRE.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/entry/open_payslip.h"
#include "core/payroll/skills/posts.h"
#include "core/report-objects/report_kinds.h"
#include "core/session/start_up.h"
#include "features/reports/hr/post_history.h"
#include "features/reports/hr/trade_reports.h"
#include "support/core/recorded_interaction.h"
#include "support/features/report_sheet.h"
#include "support/payroll/hands.h"
#include "support/print/printed_pdf.h"
#include "support/sample/sample_fixture.h"

namespace ravo::test {
namespace {

using namespace GenreEdition;
using ::testing::ElementsAre;
using ::testing::HasSubstr;

class StaffReports : public ::testing::Test {
protected:
    StaffReports() { AtStartUp::run(); }

    static std::unique_ptr<TObjetEditionGA> report(int genre, Periode periode)
    {
        std::unique_ptr<TObjetEditionGA> edition = createEdition(genre);
        edition->modePeriode = ModePeriode::Dates;
        edition->setPeriode(periode);
        return edition;
    }

    F_RENSSAL& fiche(const QString& matricule)
    {
        const auto salarie = files.add<F_SAL>();
        EXPECT_TRUE(found(ChercheSalarie(salarie, matricule)));
        LIRE_SAL(files, salarie->SA_No_Salarie, LireSal::Tout);
        return files.file<F_RENSSAL>();
    }

    template <DictionaryRecord R>
    void create(const R& record)
    {
        *files.add<R>() = record;
        ASSERT_TRUE(written(SCREER(files.add<R>())));
    }

    long long paidInJanuary(int item, const QString& matricule = {})
    {
        long long sum = 0;
        for (const F_HBNS& line : records(files.add<F_HBNS>(), 1)) {
            if (line.HB_Rubrique == item && (matricule.isEmpty() || line.SA_Matricule == matricule))
                sum += cents(line.HB_Montant);
        }
        return sum;
    }

    RecordedInteraction user;
    OpenSample sample;
    TBaseF files;
};

class TradeReports : public StaffReports {
protected:
    static constexpr int salary = 100;
    static constexpr int leave = 510;

    // The salary feeds the amount of counter 1; paid leave, those of 1 and 9.
    TradeReports()
    {
        feed(salary, {1});
        feed(leave, {1, 9});
    }

    const Periode year{JourDepuisDate(1, 10, 2025), JourDepuisDate(30, 11, 2026)};

    void feed(int code, std::initializer_list<int> bits)
    {
        const auto item = files.add<F_RUB>();
        PrepareCleRubrique(*item, code);
        ASSERT_TRUE(found(SCHERCHER(item, 2)));
        for (const int bit : bits)
            ValueRef(item->RU_Divers_EnPlus2).setBit(bit, true);
        ASSERT_TRUE(written(SMODIFIER(item)));
    }
};

TEST_F(TradeReports, TheStatementAddsUpTheCountersOfEverybody)
{
    const Sheet sheet = sheetOf(*report(EtatAnnuelBTP, year));
    const int counter1 = 8; // column 7, after his code and his name
    EXPECT_EQ(cents(sheet.row("0011")[counter1]),
              paidInJanuary(salary, "0011") + paidInJanuary(leave, "0011"));
    const long long all = paidInJanuary(salary) + paidInJanuary(leave);
    EXPECT_EQ(cents(sheet.row("Total")[counter1]), all);

    // An officer without a contract of employment is none of the fund's.
    constexpr int officers = 4; // the payslip model
    fiche("0011").FP_Salaire_.BulletinModele = officers;
    ASSERT_TRUE(bool(saveSalarie(files, LireSal::Fiche)));
    EXPECT_EQ(cents(sheetOf(*report(EtatAnnuelBTP, year)).row("Total")[counter1]),
              all - paidInJanuary(salary, "0011") - paidInJanuary(leave, "0011"));
}

TEST_F(TradeReports, TheCertificatesEndWithTheFirstFourQuarters)
{
    const auto certificats = report(CertificatBTP, year);
    const Sheet sheet = sheetOf(*certificats);
    const Sheet quarters = sheet.rows("Trimestre ");
    ASSERT_EQ(quarters.size(), 4);
    EXPECT_THAT(quarters[0].mid(1, 3), ElementsAre("01/10/2025", "31/12/2025", "0,00"));
    EXPECT_EQ(cents(quarters[1][3]), paidInJanuary(salary) + paidInJanuary(leave));
    EXPECT_EQ(quarters[3][2], "30/09/2026");
    EXPECT_EQ(sheet.rows("Total").back()[3], quarters[1][3]);

    PrintedPdf pdf;
    ASSERT_EQ(certificats->execute(), ResultatEdition::Faite);
    EXPECT_EQ(pdf.pages().size(), 20);
    EXPECT_THAT(pdf.pages()[1], Holds("BENALI"));
}

TEST_F(TradeReports, WhatALeaverIsPaidLaterCountsOnceInItsOwnQuarter)
{
    const long long january = paidInJanuary(salary) + paidInJanuary(leave);
    F_RENSSAL& leaver = fiche("0011");
    leaver.FP_Societe_.DateDepart = JourDepuisDate(31, 1, 2026);
    ASSERT_TRUE(saveSalarie(files, LireSal::Fiche));
    const DayNumber april = JourDepuisDate(30, 4, 2026);
    F_HAFF bulletin;
    PrepareCleHistoAffectation(bulletin, leaver.SA_No_Salarie, april, 0);
    create(bulletin);
    F_HBNS late;
    PrepareCleHistoRubrique(late, leaver.SA_No_Salarie, salary, april, 0);
    late.HB_Montant = 1000;
    create(late);

    const Sheet quarters = sheetOf(*report(CertificatBTP, year)).rows("Trimestre ");
    EXPECT_EQ(cents(quarters[1][3]), january);
    EXPECT_EQ(cents(quarters[2][3]), 100000);
}

TEST_F(TradeReports, TheCertificateOfALeaverHasHisOpenPayslip)
{
    const QString leaver = "0011";
    BulletinEnSaisie open;
    ASSERT_TRUE(open.load(fiche(leaver).SA_No_Salarie) && open.compute() && open.save());
    const auto item = files.add<F_RUB>();
    PrepareCleRubrique(*item, salary);
    ASSERT_TRUE(found(SCHERCHER(item, 2)));
    const double february = open.ligne(*item).valeur(Element::MontantSalarial);
    EXPECT_GT(february, 0);

    const auto certificate = report(CertificatBTP, {year.debut, JourDepuisDate(28, 2, 2026)});
    Critere& matricules = certificate->traitement.criteres().SE_Ventil[0];
    matricules.BorneInf = matricules.BorneSup = leaver;
    EXPECT_EQ(cents(sheetOf(*certificate).rows("Trimestre ")[1][3]),
              paidInJanuary(salary, leaver) + paidInJanuary(leave, leaver) +
                  std::llround(february * 100));
}

// Nobody has opened the page of the building trade in their records.
TEST_F(TradeReports, ACertificateTakesFromTheRecordWhatWasNotTypedForTheTrade)
{
    constexpr int pension = 5100, pensionFund = 2, contributionToTheFund = 14;
    feed(pension, {contributionToTheFund});
    const auto link = files.add<F_ETC>();
    PrepareCleAdresseOrganismeNumero(*link, fiche("0002").FP_Etab_.Code, pensionFund);
    ASSERT_TRUE(found(SCHERCHER(link, 2)));
    link->EC_No_Affiliation = "0775544 R";
    ASSERT_TRUE(written(SMODIFIER(link)));
    fiche("0003").FP_Contrat_.Nature = codeDeTableComplet(TypeTable::NatureContrat, "APPRENTI");
    ASSERT_TRUE(saveSalarie(files, LireSal::Fiche));
    // He was raised after the period.
    F_HST_SALAIRE raise;
    raise.SA_Matricule = fiche("0007").SA_Matricule;
    raise.ZR_AR_Entite = TypeHistorique::Salaire;
    raise.AR_Date = JourDepuisDate(15, 2, 2026);
    raise.AR_SalaireBase.setValue(1516.70);
    raise.AR_HoraireBase.setValue(151.67);
    create(raise);

    struct Case {
        const char *matricule, *category, *pension, *apprentice, *pay;
    };
    for (const Case& c : {Case{"0002", "Cadre", "Cadres", "Non", "4 900,00"},
                          Case{"0003", "Apprenti", "", "Oui", "2 750,00"},
                          Case{"0005", "ETAM", "ETAM", "Non", "1 680,00"},
                          Case{"0006", "Ouvrier", "Ouvriers", "Non", "14,18"},
                          Case{"0007", "Ouvrier", "Ouvriers", "Non", "10,00"}}) {
        const auto certificate = report(CertificatBTP, {year.debut, JourDepuisDate(31, 1, 2026)});
        Critere& matricules = certificate->traitement.criteres().SE_Ventil[0];
        matricules.BorneInf = matricules.BorneSup = c.matricule;
        const Sheet sheet = sheetOf(*certificate);
        EXPECT_EQ(sheet.row("Motif du départ")[3], c.category) << c.matricule;
        EXPECT_EQ(sheet.row("Retraite complémentaire")[1], c.pension) << c.matricule;
        EXPECT_EQ(sheet.rows("Apprenti").back()[1], c.apprentice) << c.matricule;
        EXPECT_EQ(cents(sheet.row("Salaire horaire")[1]), cents(QString(c.pay))) << c.matricule;
        EXPECT_THAT(sheet.row("SIRET").join(' ').toStdString(), HasSubstr("0775544 R"))
            << c.matricule;
    }
}

// He has another post since.
TEST_F(TradeReports, TellOfBothStaysOfSomebodyWhoCameBack)
{
    const DayNumber left = JourDepuisDate(6, 2, 2026), back = JourDepuisDate(23, 2, 2026);
    fiche("0006").PCC_Poste = "MENUI1";
    ASSERT_TRUE(bool(saveSalarie(files, LireSal::Fiche)));
    leavesOn(left)("0006");
    closesAloneOn("0006", left);
    editEmployee("0006", [=](SaisieSalarie& his) {
        his.changeEmbauche(back);
        his.fiche.PCC_Poste = "MAGAS1";
        his.fiche.FP_Affectation_.EmploiOccupe = "Magasinier";
    });

    const auto of = [&](int genre, Periode days) {
        const auto edition = report(genre, days);
        Critere& matricules = edition->traitement.criteres().SE_Ventil[0];
        matricules.BorneInf = matricules.BorneSup = "0006";
        return sheetOf(*edition);
    };
    const Periode until{year.debut, JourDepuisDate(15, 2, 2026)};
    EXPECT_EQ(of(CertificatBTP, year).row("Présent")[1],
              "du 01/10/2025 au 06/02/2026, du 23/02/2026 au 30/11/2026");
    EXPECT_EQ(of(CertificatBTP, until).row("Présent")[1], "du 01/10/2025 au 06/02/2026");
    EXPECT_EQ(of(CertificatBTP, until).row("Sécurité sociale")[3], "Menuisier");
    EXPECT_EQ(of(CertificatBTP, year).row("Sécurité sociale")[3], "Magasinier");
    const Sheet posts = of(HistoriqueDesPostes, year);
    EXPECT_THAT(posts.row("MENUI1").mid(2, 2), ElementsAre("02/09/2019", "06/02/2026"));
    EXPECT_THAT(posts.row("MAGAS1").mid(2, 2), ElementsAre("23/02/2026", ""));
    const std::vector<AncienTitulaire> former = anciensTitulaires("MENUI1");
    const auto his = std::ranges::find(former, "0006", [](const AncienTitulaire& each) {
        return each.periode.SA_Matricule.text();
    });
    ASSERT_NE(his, former.end());
    EXPECT_EQ(his->periode.APO_Date, left);
}

TEST_F(TradeReports, TheHistoryIsCutWhereTheTradeInformationChanged)
{
    F_RENSSAL& lucas = fiche("0006");
    lucas.FP_InfosBTP_.CategorieProf = 1;
    ASSERT_TRUE(bool(saveSalarie(files, LireSal::Fiche)));
    for (const auto& [day, category] : {std::pair(15, 0), {20, 0}}) {
        F_HST_BTP past;
        past.SA_Matricule = lucas.SA_Matricule;
        past.ZR_ABT_Entite = TypeHistorique::BTP;
        past.ABT_Date = JourDepuisDate(day, 1, 2026);
        past.ABT_CategorieProfessionnelle = category;
        create(past);
    }
    const auto historique = report(HistoriqueBTP, {year.debut, JourDepuisDate(28, 2, 2026)});
    Critere& matricules = historique->traitement.criteres().SE_Ventil[0];
    matricules.BorneInf = matricules.BorneSup = "0006";
    const Sheet sheet = sheetOf(*historique);
    EXPECT_THAT(sheet.row("01/10/2025").mid(0, 2), ElementsAre("01/10/2025", "19/01/2026"));
    const QStringList now = sheet.row("20/01/2026");
    EXPECT_EQ(now[1], "28/02/2026");
    EXPECT_EQ(now[3], "ETAM");
    EXPECT_EQ(cents(now[13]), paidInJanuary(salary, "0006"));
}

TEST_F(StaffReports, ThePostsOfAnEmployeeGoBackFromTheOneHeHolds)
{
    for (const auto& [code, title] :
         {std::pair("PROJE2", "Dessinateur-projeteur"), {"DESSI2", "Dessinateur"}}) {
        F_POSTE poste;
        poste.PCC_Type = 1;
        poste.PCC_Poste = QString(code);
        poste.PCC_Intitule = QString(title);
        create(poste);
    }
    F_RENSSAL& thomas = fiche("0009");
    thomas.PCC_Poste = "PROJE2";
    ASSERT_TRUE(bool(saveSalarie(files, LireSal::Fiche)));
    F_HST_POSTE past;
    past.SA_Matricule = thomas.SA_Matricule;
    past.PCC_Poste = "DESSI2";
    past.APO_DateDebut = thomas.FP_Societe_.DateDEmbauche;
    past.APO_Date = JourDepuisDate(31, 3, 2021);
    past.APO_MatriculeSuperieurHie = "0004";
    create(past);

    const Periode years{JourDepuisDate(1, 1, 2021), JourDepuisDate(31, 12, 2026)};
    const Sheet sheet = sheetOf(*report(HistoriqueDesPostes, years));
    EXPECT_THAT(sheet.row("PROJE2").mid(1, 4),
                ElementsAre("Dessinateur-projeteur", "01/04/2021", "", "GAUTHIER Inès"));
    EXPECT_THAT(sheet.row("DESSI2").mid(1, 4),
                ElementsAre("Dessinateur", "01/02/2016", "31/03/2021", "DA SILVA Manuel"));
    // He had not changed posts in 2020, nor held the present one.
    const auto earlier =
        report(HistoriqueDesPostes, {JourDepuisDate(1, 1, 2020), JourDepuisDate(31, 12, 2020)});
    Critere& matricules = earlier->traitement.criteres().SE_Ventil[0];
    matricules.BorneInf = matricules.BorneSup = "0009";
    EXPECT_EQ(earlier->execute(), ResultatEdition::NonLancee);
}

} // namespace
} // namespace ravo::test

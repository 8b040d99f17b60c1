// Movements, meal vouchers, profit sharing, statistics and the social report.
#include "features/reports/payroll/sample_reports.h"
#include "features/reports/payroll/staff/profit_sharing.h"
#include "features/reports/payroll/staff/staff_movements.h"

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/records/F_BIL.h"
#include "core/datamodel/records/F_BILCUM.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_ORG.h"
#include "core/datamodel/tables/categories.h"
#include "core/datamodel/tables/code_lookups.h"
#include "core/datamodel/tables/lookups.h"
#include "core/payroll/employees/category_change.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/indicators/indicators.h"
#include "core/payroll/periods/period_closing.h"
#include "core/runtime/amounts.h"
#include "features/reports/payroll/staff/meal_vouchers.h"
#include "features/reports/payroll/staff/social_report.h"
#include "features/reports/payroll/staff/staff_statistics.h"
#include "support/core/sandbox.h"
#include "support/database/read_faults.h"
#include "support/payroll/hands.h"
#include "support/payroll/mark_printed.h"
#include "support/print/printed_pdf.h"

namespace ravo::test {
namespace {

using namespace GenreEdition;
using ::testing::ElementsAre;
using ::testing::IsEmpty;

class Movements : public SampleReports {
protected:
    static constexpr int february = 2;

    // Men and women now, at the end of February, and the month's entries and exits.
    std::vector<int> countsOf(const QString& code)
    {
        const auto site = files.add<F_ETA>();
        EXPECT_TRUE(ChercheEtablissement(site, code));
        return {site->ET_EffectifHomme,
                site->ET_EffectifFemme,
                site->ET_.EffectifHomme[february - 1],
                site->ET_.EffectifFemme[february - 1],
                site->ET_.EntreeMois[february - 1],
                site->ET_.SortieMois[february - 1]};
    }

    int presentOnTheLastDay(const QString& code)
    {
        int present = 0;
        const DayNumber last = JourDepuisDate(28, 2, 2026);
        for (const F_RENSSAL& fiche : records(files.add<F_RENSSAL>(), 1)) {
            const Day left = fiche.FP_Societe_.DateDepart;
            present += fiche.FP_Etab_.Code.text() == code && (left == 0 || left > last);
        }
        return present;
    }

    const QString angers = inCode("1");
    const QString nantes = inCode("2");

private:
    QString inCode(const QString& code)
    {
        for (const F_ETA& site : records(files.add<F_ETA>(), 1)) {
            if (site.ET_Code.text().trimmed() == code)
                return site.ET_Code;
        }
        return {};
    }
};

TEST_F(Movements, ShowBothSidesOfATransferAndLeaveTheHeadCounts)
{
    for (int run = 0; run < 2; ++run) {
        const Sheet sheet = sheetOf(*createEdition(Mouvements));
        const Sheet moves = sheet.rows("RENAUD");
        ASSERT_EQ(moves.size(), 2);
        EXPECT_THAT(moves[0].mid(4, 4), ElementsAre("01/02/2026", "TE", "", ""));
        EXPECT_THAT(moves[1].mid(6, 2), ElementsAre("31/01/2026", "TS"));
        EXPECT_THAT(sheet.row("VIDAL").mid(1, 5),
                    ElementsAre("FR", "1993", "H", "02/02/2026", "RI"));
        EXPECT_THAT(sheet.row("VIDAL").mid(8, 2), ElementsAre("02/02/2026", "28/02/2026"));
        const Sheet counts = sheet.rows("Feuillet 1 sur 1");
        ASSERT_EQ(counts.size(), 2);
        EXPECT_THAT(counts[0].mid(1, 6), ElementsAre("13", "1", "0", "14", "7", "7"));
        EXPECT_THAT(counts[1].mid(1, 6), ElementsAre("5", "1", "1", "5", "3", "2"));

        EXPECT_THAT(countsOf(angers), ElementsAre(7, 7, 7, 7, 1, 0));
        EXPECT_THAT(countsOf(nantes), ElementsAre(3, 2, 3, 2, 1, 1));
        EXPECT_EQ(presentOnTheLastDay(angers), 14);
        EXPECT_EQ(presentOnTheLastDay(nantes), 5);
    }
    // A month that is declared again changes nothing to what follows it.
    const auto january = createEdition(Mouvements);
    january->modePeriode = ModePeriode::Dates;
    january->setPeriode(test::january);
    EXPECT_THAT(sheetOf(*january).row("ROUSSEL").mid(6, 2), ElementsAre("31/01/2026", "DM"));
    EXPECT_THAT(countsOf(nantes), ElementsAre(3, 2, 3, 2, 1, 1));
}

TEST_F(Movements, CountWhoIsThereWhateverAnOldStatementLeft)
{
    const auto sites = files.add<F_ETA>();
    for (F_ETA& site : records(sites, 1)) {
        site.ET_.EffectifHomme.fill(9);
        site.ET_EffectifHomme = site.ET_EffectifHommeFinAnnee = 9;
        ASSERT_TRUE(written(SMODIFIER(sites)));
    }
    sheetOf(*createEdition(Mouvements));
    EXPECT_THAT(countsOf(angers), ElementsAre(7, 7, 7, 7, 1, 0));
    EXPECT_THAT(countsOf(nantes), ElementsAre(3, 2, 3, 2, 1, 1));
}

TEST_F(Movements, AreNotCountedWhenTheUserGivesUpOrSeesOnlySome)
{
    const std::vector<int> before = countsOf(nantes);
    const auto releve = createEdition(Mouvements);
    int asked = 0;
    releve->fenetre.ouvreEcran = [&](int) { return ++asked == 2 ? 2 : 150; };
    EXPECT_EQ(releve->execute(), ResultatEdition::NonLancee);
    EXPECT_EQ(countsOf(nantes), before);
    EXPECT_EQ(countsOf(angers)[0], 7);

    releve->fenetre = {};
    F_SEL& criteres = releve->traitement.criteres();
    Critere& matricules = criteres.SE_Ventil[criteres.SE_NbCriteres - 1];
    matricules.BorneInf = matricules.BorneSup = "0020";
    releve->selectionModifiee();
    EXPECT_EQ(sheetOf(*releve).rows("RENAUD").size(), 0);
    EXPECT_EQ(countsOf(nantes), before);
    EXPECT_THAT(user.messageNumbers(), ElementsAre(5404));

    // By establishment, his exit is found although he has left.
    matricules.BorneInf.clear();
    matricules.BorneSup = "ZZZZZZZZZZ";
    criteres.SE_Ventil[0].BorneInf = criteres.SE_Ventil[0].BorneSup = nantes;
    releve->selectionModifiee();
    EXPECT_EQ(sheetOf(*releve).rows("RENAUD").size(), 1);
    EXPECT_THAT(countsOf(nantes), ElementsAre(3, 2, 3, 2, 1, 1));
}

// Her January was paid in Angers.
TEST_F(Movements, StayWhereTheyWereAfterALaterMove)
{
    const auto salaries = files.add<F_SAL>();
    const auto fiches = files.add<F_RENSSAL>();
    ASSERT_TRUE(found(ChercheSalarie(salaries, "0019")));
    ASSERT_TRUE(LIRE_SAL(files, salaries->SA_No_Salarie, LireSal::Fiche));
    fiches->FP_Societe_.DateDEmbauche = JourDepuisDate(5, 1, 2026);
    fiches->FP_Etab_.DateDEntree = JourDepuisDate(16, 2, 2026);
    fiches->FP_Etab_.Code = nantes;
    ASSERT_TRUE(ecrire_Sal_0(files, salaries->SA_No_Salarie, LireSal::Fiche));

    const auto january = createEdition(Mouvements);
    january->modePeriode = ModePeriode::Dates;
    january->setPeriode(test::january);
    const Sheet hired = sheetOf(*january);
    EXPECT_EQ(hired.rows("TESSIER").size(), 1);
    EXPECT_THAT(hired.rows("Feuillet 1 sur 1").at(0).mid(2, 2), ElementsAre("1", "0"));
    const Sheet moved = sheetOf(*createEdition(Mouvements)).rows("TESSIER");
    ASSERT_EQ(moved.size(), 2);
    EXPECT_THAT(moved[0].mid(6, 2), ElementsAre("15/02/2026", "TS"));
    EXPECT_THAT(moved[1].mid(4, 2), ElementsAre("16/02/2026", "TE"));
}

TEST_F(Movements, HaveEachStayOfSomebodyWhoCameBack)
{
    const DayNumber left = JourDepuisDate(6, 2, 2026);
    leavesOn(left)("0019");
    closesAloneOn("0019", left);
    hireDateIs(JourDepuisDate(16, 2, 2026))("0019");
    const Sheet stays = sheetOf(*createEdition(Mouvements)).rows("TESSIER");
    ASSERT_EQ(stays.size(), 2);
    EXPECT_THAT(stays[0].mid(4, 4), ElementsAre("01/12/2025", "RI", "06/02/2026", "DM"));
    EXPECT_THAT(stays[1].mid(4, 4), ElementsAre("16/02/2026", "RI", "", ""));
}

// No history has his categories in the declarations, nor his seniorities.
TEST_F(Movements, LeaveWhatHeWasInHisFormerStay)
{
    const auto recordOf = [this](const char* matricule) {
        const auto salaries = files.add<F_SAL>();
        EXPECT_TRUE(found(ChercheSalarie(salaries, matricule)));
        EXPECT_TRUE(LIRE_SAL(files, salaries->SA_No_Salarie, LireSal::Fiche));
        return F_RENSSAL(*files.add<F_RENSSAL>());
    };
    const auto status = [](const F_RENSSAL& fiche) {
        const auto& conges = fiche.FP_Conges_;
        return std::vector<double>{double(fiche.FP_DAS_.Cipdz),
                                   double(fiche.FP_DAS_.CategProfessionnelle),
                                   double(fiche.FP_DUCS_CategorieEffectifs),
                                   double(fiche.FP_FORM_CategorieDeclaration),
                                   conges.AncienneteSociete,
                                   conges.AncienneteEtab,
                                   conges.AnciennetePoste,
                                   fiche.FP_InfosDADSU_.AncienneteProf};
    };
    const DayNumber left = JourDepuisDate(6, 2, 2026);
    leavesOn(left)("0019");
    closesAloneOn("0019", left);
    const std::vector<double> before = status(recordOf("0019"));
    hireDateIs(JourDepuisDate(16, 2, 2026))("0019");
    editEmployee("0019", [](SaisieSalarie& saisie) {
        constexpr int categories = 3;
        constexpr Byte partTime = 1;
        const auto executives = openFile<F_ORG>();
        ASSERT_TRUE(UTILGA_ChercheTable(executives, categories, "10"));
        saisie.fiche.FP_Affectation_.Categorie = executives->OR_Code;
        changeCategorie(saisie.fiche, saisie.lue, executives);
        changeExerciceDuTravail(saisie.fiche, partTime);
    });
    const F_RENSSAL now = recordOf("0019");
    EXPECT_NE(status(now), before);
    EXPECT_EQ(status(ficheAuJour(now, left)), before);
}

// December is declared in the first days of January. TESSIER came then.
TEST_F(Movements, OfTheYearBeforeAreThoseOfItsLastMonth)
{
    const auto releveDe = [](int month) {
        auto releve = createEdition(Mouvements);
        releve->modePeriode = ModePeriode::Dates;
        const DayNumber first = JourDepuisDate(1, month, 2025);
        releve->setPeriode({first, DonneFinDeMois(first)});
        return releve;
    };
    EXPECT_EQ(releveDe(11)->execute(), ResultatEdition::NonLancee);
    EXPECT_THAT(user.messageNumbers(), ElementsAre(5403));

    const auto site = files.add<F_ETA>();
    ASSERT_TRUE(ChercheEtablissement(site, angers));
    const int women = site->ET_EffectifFemme, atTheEnd = site->ET_EffectifFemmeFinAnnee;
    site->ET_EffectifFemmeFinAnnee = 0;
    ASSERT_TRUE(written(SMODIFIER(site)));
    for (int run = 0; run < 2; ++run) {
        EXPECT_EQ(sheetOf(*releveDe(12)).rows("TESSIER").size(), 1);
        ASSERT_TRUE(ChercheEtablissement(site, angers));
        EXPECT_EQ(site->ET_EffectifFemmeFinAnnee, atTheEnd);
        EXPECT_EQ(site->ET_EffectifFemme, women + 1) << "RENAUD came in February";
    }
}

class Vouchers : public SampleReports {
protected:
    static constexpr int item = 8650;

    // By matricule: what the file orders, in cents.
    Amounts ordered()
    {
        Amounts amounts;
        for (const QByteArray& line : contentOf("commande.txt").split('\n')) {
            if (line.trimmed().isEmpty())
                continue;
            EXPECT_EQ(line.trimmed().size(), 89);
            EXPECT_TRUE(line.startsWith("KELM010000204817") || line.startsWith("KELM010000204818"));
            amounts[line.mid(21, 10).trimmed()] +=
                line.mid(81, 3).toInt() * line.mid(84, 5).toInt();
        }
        return amounts;
    }

    Amounts onPayslips()
    {
        Amounts amounts;
        for (const F_HBNS& line : records(files.add<F_HBNS>(), 1)) {
            if (line.HB_Rubrique == item && line.HB_Nombre != 0)
                amounts[line.SA_Matricule] += cents(line.HB_Nombre * line.HB_Base);
        }
        return amounts;
    }
};

TEST_F(Vouchers, AreOrderedAndListedTwiceAlike)
{
    user.file = QDir().absoluteFilePath("commande.txt");
    const auto commande = report(TitresRestaurant);
    for (int run = 0; run < 2; ++run) {
        QFile::remove("commande.txt");
        PrintedPdf listing;
        ASSERT_EQ(commande->execute(), ResultatEdition::Faite);
        EXPECT_EQ(ordered(), onPayslips());
        EXPECT_EQ(ordered().size(), 5);
        EXPECT_THAT(listing.pages().back(),
                    Holds(formatAmount(sumOf(onPayslips()) / 100.0).simplified()));
    }
}

// A complementary payslip gives two more, at the new value.
TEST_F(Vouchers, KeepTheValueThatTheirPayslipGave)
{
    const auto lines = files.add<F_HBNS>();
    const auto payslips = files.add<F_HAFF>();
    for (const F_HBNS& line : records(lines, 1)) {
        if (line.HB_Rubrique == item && line.HB_Nombre != 0)
            break;
    }
    PrepareCleHistoAffectation(*payslips, lines->SA_No_Salarie, lines->HB_Date,
                               lines->HB_TypeDuBulletin);
    ASSERT_TRUE(found(SCHERCHER(payslips, 1)));
    payslips->HA_TypeDuBulletin = lines->HB_TypeDuBulletin = 1;
    lines->HB_Nombre = 2;
    lines->HB_Base = 11;
    ASSERT_TRUE(written(SCREER(payslips)) && written(SCREER(lines)));

    user.file = QDir().absoluteFilePath("commande.txt");
    const PrintedPdf listing;
    ASSERT_EQ(report(TitresRestaurant)->execute(), ResultatEdition::Faite);
    EXPECT_EQ(ordered(), onPayslips());
}

TEST_F(Vouchers, LeaveTheOldFileWhenTheNewOneFails)
{
    const auto commande = report(TitresRestaurant);
    user.file = "/nulle/part/commande.txt";
    // The second time, he gives up.
    user.answers = {};
    struct Once : RecordedInteraction {
        std::optional<QString> chooseFile(const FileRequest&) override
        {
            return std::exchange(file, std::nullopt);
        }
    } once;
    once.file = user.file;
    EXPECT_EQ(commande->execute(), ResultatEdition::NonLancee);
    EXPECT_THAT(once.messageNumbers(), ElementsAre(127));

    QFile old("commande.txt");
    ASSERT_TRUE(old.open(QFile::WriteOnly) && old.write("old") == 3);
    old.close();
    FailingRead failure(60);
    once.file = QDir().absoluteFilePath("commande.txt");
    EXPECT_NE(commande->execute(), ResultatEdition::Faite);
    EXPECT_TRUE(failure.reached());
    EXPECT_EQ(contentOf("commande.txt"), "old");
}

TEST_F(SampleReports, ProfitSharingGivesTheNetOfBothContributions)
{
    const Sheet sheet = sheetOf(*createEdition(Participation));
    EXPECT_THAT(sheet.row("0002").mid(2, 4), ElementsAre("1850,40", "170,24", "9,25", "1670,91"));
    EXPECT_EQ(cents(sheet.row("Total")[2]), 297065);
}

TEST_F(SampleReports, StatisticsCountTheStaff)
{
    std::map<QString, double> totals;
    for (const LigneStatistique& ligne : statistiquesDuPersonnel())
        totals.emplace(ligne.libelle, ligne.valeurs.back());
    int men = 0;
    int women = 0;
    for (const F_SAL& salarie : records(files.add<F_SAL>(), 1))
        ++(salarie.SA_Civilite ? women : men);
    EXPECT_EQ(totals.at("Hommes"), men);
    EXPECT_EQ(totals.at("Femmes"), women);
    EXPECT_EQ(totals.at("Française"), men + women);
    EXPECT_EQ(totals.at("Démission"), 1);
    EXPECT_FALSE(totals.contains("Non renseigné")); // whoever has not left has no reason
    EXPECT_EQ(totals.at("Contrat à durée indéterminée"), men + women);
    EXPECT_EQ(cents(totals.at("Total des salaires bruts")), sumOf(paidInJanuary(Cumul::Brut)));
    EXPECT_EQ(cents(totals.at("Total des nets à payer")), sumOf(paidInJanuary(Cumul::NetAPayer)));
}

TEST(SocialReport, ExpressionsAreReadFromLeftToRight)
{
    const ValeursIndicateurs known{{"1", 1},   {"10", 30}, {"100", 100}, {"11", 11},
                                   {"12", 12}, {"2", 2},   {"20", 10},   {"5", 0}};
    const auto constant = [](const QString& code) { return code == "TAUX_1" ? 4.0 : 0.0; };
    for (const auto& [text, value] :
         std::initializer_list<std::pair<const char*, double>>{{"#10-#20", 20},
                                                               {"2+3*4", 20},
                                                               {"#1:12", 1 + 30 + 100 + 11 + 12},
                                                               {"#3", 0},
                                                               {"#9:10", 0},
                                                               {"#9:10+5", 0},
                                                               {"100/#5", 0},
                                                               {"#A+#3", 0},
                                                               {"&1", 0},
                                                               {" 2,5 * &TAUX_1", 10},
                                                               {"2,5*&INCONNUE", 0},
                                                               {"#10?2", 0}}) {
        EXPECT_EQ(evaluateExpressionBilan(text, known, constant), value) << text;
    }
}

TEST_F(SampleReports, TheSocialReportAddsUpItsGroups)
{
    // Those of the sample make room for indicators whose values are known.
    for (F_BIL& ancien : records(files.add<F_BIL>(), 1))
        ASSERT_TRUE(written(SDETRUIRE(files.add<F_BIL>()))) << ancien.IB_Code.text().toStdString();
    for (F_BILCUM& ancien : records(files.add<F_BILCUM>(), 1))
        ASSERT_TRUE(written(SDETRUIRE(files.add<F_BILCUM>())))
            << ancien.IB_Code.text().toStdString();
    enum Formule : Byte { Effectif, Somme, Titre = 4, Societe };
    const auto indicator = [&](const char* code, Formule formule, const char* expression = "") {
        F_BIL indicateur;
        indicateur.IB_Code = QString(code);
        indicateur.IB_Intitule = QString("Indicateur ") + code;
        indicateur.IB_Formule = formule;
        indicateur.IB_Expression = QString(expression);
        indicateur.IB_Imprimable = 1;
        *files.add<F_BIL>() = indicateur;
        ASSERT_TRUE(written(SCREER(files.add<F_BIL>())));
    };
    const auto count = [&](const QString& matricule, const char* code, double value, int year) {
        const auto salarie = files.add<F_SAL>();
        F_BILCUM cumul;
        if (!matricule.isEmpty()) {
            ASSERT_TRUE(found(ChercheSalarie(salarie, matricule)));
            cumul.SA_No_Salarie = salarie->SA_No_Salarie;
            cumul.OR_Categorie = salarie->OR_Categorie;
        }
        cumul.IB_Code = QString(code);
        cumul.BC_DateDebut = JourDepuisDate(1, 1, year);
        cumul.BC_CalculIndicateur = 1;
        cumul.BC_CalculValeur = value;
        *files.add<F_BILCUM>() = cumul;
        ASSERT_TRUE(written(SCREER(files.add<F_BILCUM>())));
    };
    indicator("0005", Titre);
    indicator("0010", Somme);
    indicator("0020", Effectif);
    indicator("0030", Somme, "#10/#20");
    indicator("0040", Societe);
    for (const auto& [matricule, value] :
         {std::pair("0001", 100.0), {"0002", 50.0}, {"0003", 30.0}})
        for (const char* code : {"0010", "0020"})
            count(matricule, code, value, 2026);
    count("0001", "0010", 70, 2025);
    count({}, "0040", 12, 2026);

    const auto bilan = createEdition(BilanSocial);
    const Sheet sheet = sheetOf(*bilan);
    // Categories 10 to 40, then the company.
    EXPECT_THAT(sheet.row("Indicateur 0010").mid(2, 5),
                ElementsAre("150,00", "30,00", "0,00", "0,00", "180,00"));
    EXPECT_THAT(sheet.row("Indicateur 0020").mid(2, 5), ElementsAre("2", "1", "0", "0", "3"));
    EXPECT_THAT(sheet.row("Indicateur 0030").mid(2, 2), ElementsAre("75,00", "30,00"));
    EXPECT_EQ(sheet.row("Indicateur 0030")[6], "60,00");
    EXPECT_EQ(sheet.row("Indicateur 0040")[6], "12,00");
    EXPECT_EQ(sheet.row("Indicateur 0005").value(2), "");

    bilan->exerciceCompare = 1;
    EXPECT_THAT(sheetOf(*bilan).rows("Indicateur 0010").front().mid(2, 2),
                ElementsAre("150,00", "70,00"));
}

// The sample has January's indicators.
TEST_F(SampleReports, TheSocialReportHoldsTheGrossOfThePayslipsOnce)
{
    calculateFebruary();
    for (int run = 0; run < 2; ++run) {
        FileOwner owner;
        CalculDesIndicateurs calcul(owner);
        for ([[maybe_unused]] const F_SAL& salarie : records(owner.files().add<F_SAL>(), 1))
            ASSERT_TRUE(calcul.compute());
        ASSERT_TRUE(calcul.commit());
    }

    Amounts paid, counted; // in February, by establishment
    const Amounts gross = paidInFebruary(Cumul::Brut);
    for (const F_SAL& salarie : records(files.add<F_SAL>(), 1)) {
        if (const auto each = gross.find(salarie.SA_Matricule); each != gross.end())
            paid[salarie.ET_Etablissement] += each->second;
    }
    for (const F_BILCUM& cumul : records(files.add<F_BILCUM>(), 1)) {
        if (cumul.IB_Code == "0021" && cumul.BC_DateDebut > january.fin)
            counted[cumul.ET_Etablissement] += cents(cumul.BC_CalculValeur);
    }
    EXPECT_EQ(paid.size(), 2u);
    EXPECT_EQ(counted, paid);

    const Sheet sheet = sheetOf(*createEdition(BilanSocial));
    EXPECT_EQ(cents(sheet.row("Salaires bruts")[6]),
              sumOf(paidInJanuary(Cumul::Brut)) + sumOf(gross));
    // One of them went from one establishment to the other.
    EXPECT_EQ(sheet.row("Salariés présents")[6], "20");
    EXPECT_EQ(cents(sheet.row("Coût total")[6]), cents(sheet.row("Salaires bruts")[6]) +
                                                     cents(sheet.row("Cotisations patronales")[6]));
}

// One payslip of the month is closed, and the next has nothing yet.
TEST_F(SampleReports, TheIndicatorsOfAMonthCountItsClosedPayslips)
{
    calculateFebruary();
    markAllPrinted();
    FileOwner owner;
    const auto salaries = owner.files().add<F_SAL>();
    ASSERT_TRUE(hasRecord(SPREMIERE(salaries, 1)));
    const QString matricule = salaries->SA_Matricule;
    const long long gross = paidInFebruary(Cumul::Brut).at(matricule);
    ClotureParLot cloture(owner, {.mode = ModeCloture::Individuelle});
    ASSERT_EQ(cloture.BCLO_G_ClotureSalarie(), IssueCloture::Cloture);
    ASSERT_TRUE(cloture.commit());

    CalculDesIndicateurs calcul(owner);
    ASSERT_TRUE(calcul.compute() && calcul.commit());
    for (const F_BILCUM& cumul : records(files.add<F_BILCUM>(), 1)) {
        if (cumul.SA_No_Salarie == salaries->SA_No_Salarie && cumul.IB_Code == "0021" &&
            cumul.BC_DateDebut > january.fin) {
            EXPECT_EQ(cents(cumul.BC_CalculValeur), gross);
        }
    }
}

} // namespace
} // namespace ravo::test

#include "features/reports/payroll/items/item_reports.h"
#include "features/reports/payroll/sample_reports.h"

#include "core/datamodel/records/F_AMORTIS.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_PRET.h"
#include "core/payroll/selection/generator_selection.h"
#include "core/payroll/selection/hand_selection.h"
#include "core/printing/output/printers.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/session/rights.h"
#include "features/reports/payroll/items/contribution_reports.h"
#include "support/database/read_faults.h"
#include "support/print/printed_pdf.h"

#include <QDir>
#include <QRegularExpression>
#include <QScopedValueRollback>

namespace ravo::test {
namespace {

using namespace GenreEdition;
using ::testing::ElementsAre;

constexpr int firstAmount = 2; // after the item's code and its name

// One row of the ledger in every column. An employee who moved has two.
struct Across {
    std::multimap<QString, long long> employees;
    Amounts totals; // by establishment; "" is the company
};

Across across(const Sheet& sheet, const QString& label, int share = 0)
{
    Across found;
    QStringList codes;
    bool ofTotals = false;
    for (std::size_t row = 0; row < sheet.size(); ++row) {
        const QStringList& cells = sheet[row];
        if (cells.value(0) == "Rubrique") {
            codes = sheet[row - 1];
            ofTotals = codes[0] != u"Salariés";
            // A name follows each number, and stands alone for the company.
            for (QString& code : codes)
                code = code == u"Total" ? QString() : code.section(' ', 0, 0);
        }
        if (!cells.mid(0, firstAmount).contains(label))
            continue;
        for (int at = firstAmount; at < cells.size() && !cells[at].isEmpty(); at += 2) {
            if (ofTotals)
                found.totals[codes[at]] += cents(cells[at + share]);
            else
                found.employees.emplace(codes[at], cents(cells[at + share]));
        }
    }
    return found;
}

// Where the total of the company stands, beside the last employees.
qsizetype columnOfTotal(const Sheet& sheet)
{
    qsizetype column = -1;
    for (const QStringList& cells : sheet)
        column = std::max(column, cells.indexOf("Total"));
    return column;
}

Amounts byEmployee(const Across& row)
{
    Amounts sums;
    for (const auto& [matricule, amount] : row.employees)
        sums[matricule] += amount;
    return sums;
}

using Ledger = SampleReports;

TEST_F(Ledger, EachColumnIsThePayslipAndTheTotalsAddUp)
{
    const auto livre = report(LivreDePaie);
    const Sheet sheet = sheetOf(*livre);
    const std::tuple<const char*, int, int> rows[] = {
        {"Total brut", 0, Cumul::Brut},
        {"Total des cotisations", 0, Cumul::CotisationsSalariales},
        {"Total des cotisations", 1, Cumul::CotisationsPatronales},
        {"Net à payer", 0, Cumul::NetAPayer}};
    for (const auto& [label, share, cumul] : rows) {
        SCOPED_TRACE(label);
        const Across row = across(sheet, label, share);
        EXPECT_EQ(row.employees.size(), 19);
        EXPECT_EQ(byEmployee(row), paidInJanuary(cumul));
        ASSERT_EQ(row.totals.size(), 3);
        EXPECT_EQ(row.totals.at(""), sumOf(paidInJanuary(cumul)));
        EXPECT_EQ(sumOf(row.totals), 2 * row.totals.at(""));
    }

    PrintedPdf pdf;
    ASSERT_EQ(livre->execute(), ResultatEdition::Faite);
    EXPECT_GE(pdf.pages().size(), 5);
    EXPECT_THAT(pdf.pages().front(), Holds("Janvier 2026"));
    EXPECT_THAT(pdf.pages().front(), Holds("Siège et atelier d'Angers"));
    EXPECT_THAT(pdf.pages().back(),
                Holds(formatAmount(sumOf(paidInJanuary(Cumul::NetAPayer)) / 100.0).simplified()));
}

// Next month's stands beside it, and another company's too.
TEST_F(Ledger, ItsPdfIsNamedAfterItsPeriodAndItsCompany)
{
    struct : RecordedInteraction {
        std::optional<QString> chooseFile(const FileRequest& request) override
        {
            proposed = request.start;
            return file;
        }
        QString proposed;
    } asked;
    const auto propose = [&](const Periode& periode, const QString& answer) {
        const PrintedPdf pdf;
        const auto livre = report(LivreDePaie);
        livre->setPeriode(periode);
        livre->output = pagesTo(ModeSortie::Pdf, {});
        asked.file = answer;
        livre->execute();
        return asked.proposed;
    };
    const QString company = " Menuiseries du Val d'Anjou.pdf", chosen = QDir().absolutePath() + '/';
    EXPECT_TRUE(
        propose(january, chosen + "janvier.pdf").endsWith("/Livre de paie 2026-01" + company))
        << qPrintable(asked.proposed);
    EXPECT_EQ(propose({january.debut, JourDepuisDate(28, 2, 2026)}, chosen + "deux.pdf"),
              chosen + "Livre de paie 2026-01 à 2026-02" + company)
        << "where the last one went";
}

TEST_F(Ledger, TheStarIsExplainedOnEachPageThatHasOneAndOnNoOther)
{
    int explained = 0, others = 0;
    for (const int genre : {LivreDePaie, Rubriques, RubriquesParPeriode, CotisationsSalariales}) {
        const auto list = report(genre);
        const PrintedPdf pdf;
        ASSERT_EQ(list->execute(), ResultatEdition::Faite);
        for (const QString& page : pdf.pages()) {
            const bool legend = page.contains("* hors des totaux");
            EXPECT_EQ(legend, page.count('*') > int(legend)) << genre << page.toStdString();
            ++(legend ? explained : others);
        }
    }
    EXPECT_GT(explained, 0);
    EXPECT_GT(others, 0);
}

// However many lines a page holds, its totals never go to the next one alone.
TEST_F(Ledger, ATotalStaysWithItsColumn)
{
    constexpr int fullPage = 42;
    constexpr int triedSizes = 8;
    std::vector<RecordNumber> items;
    for (const F_RUB& item : records(files.add<F_RUB>(), 1))
        items.push_back(item.NoEnreg);
    for (int kept = fullPage; kept < fullPage + triedSizes; ++kept) {
        const auto livre = report(LivreDePaie);
        livre->lignesAZero = true;
        for (std::size_t rank = 0; rank + kept < items.size(); ++rank)
            livre->exclus->set(items[rank], true);
        const PrintedPdf pdf;
        ASSERT_EQ(livre->execute(), ResultatEdition::Faite);
        const QRegularExpression item("\n \\d{3,4} ");
        for (const QString& page : pdf.pages().filter("Net à payer"))
            EXPECT_TRUE(page.contains(item)) << kept << " lines";
    }
}

// Every payslip knows the price of a meal voucher.
TEST_F(Ledger, ABaseIsShownOnlyToWhomItPays)
{
    enum { Number, Base, OfEmployee, OfEmployer, Columns };
    std::vector<QStringList> rows;
    const Sheet sheet = sheetOf(*report(Rubriques));
    for (const QStringList& cells : sheet) {
        if (cells.mid(0, firstAmount).contains("Titres-restaurant"))
            rows.push_back(cells.mid(firstAmount));
    }
    ASSERT_GT(rows.size(), 1u);
    const qsizetype ofTotal = columnOfTotal(sheet) - firstAmount;
    ASSERT_GT(ofTotal, 0);
    const QStringList total = rows.back().mid(ofTotal);
    rows.back().resize(ofTotal);
    EXPECT_NE(cents(total[Number]), 0);
    EXPECT_EQ(cents(total[Base]), 0); // prices have no sum
    int shown = 0, others = 0;
    for (const QStringList& cells : rows) {
        for (int at = 0; at + Columns <= cells.size(); at += Columns) {
            const bool has = cents(cells[at + Number]) != 0;
            EXPECT_EQ(cents(cells[at + Base]) != 0, has) << cells.join('|').toStdString();
            ++(has ? shown : others);
        }
    }
    EXPECT_GT(std::min(shown, others), 0);
}

TEST_F(Ledger, TakesBackTheInstalmentsThatFallDue)
{
    calculateFebruary();
    std::set<int> running;
    for (const F_PRET& loan : records(files.add<F_PRET>(), 1)) {
        if (loan.PR_Pretdebloque)
            running.insert(loan.PR_NoPret);
    }
    Amounts due;
    for (const F_AMORTIS& line : records(files.add<F_AMORTIS>(), 1)) {
        if (DateDepuisJour(line.AP_DateEcheance).mois == 2 && running.contains(line.PR_NoPret))
            due[line.SA_Matricule] -= cents(line.AP_Annuite);
    }
    EXPECT_FALSE(due.empty());
    const Across row = across(sheetOf(*createEdition(LivreDePaie)), "8600");
    Amounts taken = byEmployee(row);
    std::erase_if(taken, [](const auto& each) { return each.second == 0; });
    EXPECT_EQ(taken, due);
    EXPECT_EQ(row.totals.at(""), sumOf(due));
}

TEST_F(Ledger, TheQuarterIsJanuaryAndWhatIsCalculatedOfFebruaryWhereItWasPaid)
{
    const Sheet before = sheetOf(*report(LivreDePaie));
    calculateFebruary("0003");
    EXPECT_EQ(sheetOf(*report(LivreDePaie)), before);

    const Amounts february = paidInFebruary(Cumul::Brut);
    Amounts quarter = paidInJanuary(Cumul::Brut);
    for (const auto& [matricule, amount] : february)
        quarter[matricule] += amount;
    const auto livre = report(LivreDePaie, ModePeriode::Trimestre);
    const Across gross = across(sheetOf(*livre), "Total brut");
    EXPECT_EQ(byEmployee(gross), quarter);
    EXPECT_EQ(gross.employees.count("0017"), 2);

    long long nantes = paidInJanuary(Cumul::Brut).at("0017");
    for (const char* matricule : {"0013", "0014", "0015", "0016", "0018", "0020"})
        nantes += quarter.at(matricule);
    EXPECT_EQ(gross.totals.rbegin()->second, nantes);

    // The running totals of the year give the same, without the places.
    livre->historique = false;
    livre->modePeriode = ModePeriode::Annee;
    EXPECT_EQ(byEmployee(across(sheetOf(*livre), "Total brut")), quarter);
}

TEST_F(Ledger, ThePartsOfTheOpenMonthAddUpToIt)
{
    calculateFebruary();
    long long net = 0;
    for (const auto& [first, last] : {std::pair(1, 15), {16, 28}}) {
        const auto livre = report(LivreDePaie);
        livre->setPeriode({JourDepuisDate(first, 2, 2026), JourDepuisDate(last, 2, 2026)});
        net += across(sheetOf(*livre), "Net à payer").totals.at("");
    }
    EXPECT_EQ(net, sumOf(paidInFebruary(Cumul::NetAPayer)));
}

TEST_F(Ledger, OneWhoIsTickedByHandCountsInEachPlaceWhereHeWasPaid)
{
    calculateFebruary();
    const auto livre = report(LivreDePaie, ModePeriode::Trimestre);
    livre->CalculePeriodeParDefaut();
    ASSERT_TRUE(livre->ConstruitSelection());
    {
        SelectionManuelle choix(livre->traitement.tri, SelectionManuelle::Mode::Choix);
        choix.toutDemarquer();
        ChercheSalarie(files.add<F_SAL>(), "0017");
        choix.marquer(*files.add<F_SAL>());
    }
    livre->selectionManuelle = true;
    EXPECT_EQ(across(sheetOf(*livre), "Total brut").totals.at(""),
              paidInJanuary(Cumul::Brut).at("0017") + paidInFebruary(Cumul::Brut).at("0017"));
}

TEST_F(Ledger, AConfidentialEmployeeIsInNoLineAndNoTotal)
{
    const auto salarie = files.add<F_SAL>();
    ChercheSalarie(salarie, "0001");
    salarie->SA_Confidentialite = 5;
    ASSERT_TRUE(written(SMODIFIER(salarie)));
    const QScopedValueRollback rights(currentRights());
    currentRights().set(15000, 0b11111);

    Amounts visible = paidInJanuary(Cumul::NetAPayer);
    visible.erase("0001");
    const Across net = across(sheetOf(*report(LivreDePaie)), "Net à payer");
    EXPECT_EQ(byEmployee(net), visible);
    EXPECT_EQ(net.totals.at(""), sumOf(visible));
}

TEST_F(Ledger, RefusesAnEmptySelectionAndAnEndBeforeTheStart)
{
    EXPECT_EQ(report(LivreDePaie, ModePeriode::Mois)->execute(), ResultatEdition::NonLancee);
    const auto livre = report(LivreDePaie);
    livre->setPeriode({january.fin, january.debut});
    EXPECT_EQ(livre->execute(), ResultatEdition::NonLancee);
    EXPECT_THAT(user.messageNumbers(), ElementsAre(138, 5401));
}

TEST_F(Ledger, AFailedReadLeavesNoFile)
{
    const auto livre = report(LivreDePaie);
    Critere& matricules = livre->traitement.criteres().SE_Ventil[1];
    matricules.BorneInf = matricules.BorneSup = "0017";
    failEachRead(
        [&] {
            livre->output = {
                .code = destination_code::Spreadsheet, .fileName = "livre.csv", .nameGiven = true};
            return livre->execute() == ResultatEdition::Faite;
        },
        [&] {
            EXPECT_FALSE(QFile::exists("livre.csv"));
            EXPECT_EQ(std::exchange(user.errors, {}).size(), 1);
        });
}

TEST_F(Ledger, OneEmployeeHasAColumnForEachMonthAndTheirTotal)
{
    calculateFebruary();
    const auto fiches = createEdition(RubriquesParPeriode);
    const Sheet sheet = sheetOf(*fiches);
    EXPECT_THAT(sheet.rows("Rubrique").front().mid(firstAmount, 4),
                ElementsAre("Janvier 26", "Février 26", "Total", ""));
    const Sheet nets = sheet.rows("Net à payer");
    ASSERT_EQ(nets.size(), 20);
    const long long first = paidInJanuary(Cumul::NetAPayer).at("0017");
    const long long second = paidInFebruary(Cumul::NetAPayer).at("0017");
    const QStringList& net = nets[16];
    EXPECT_THAT((std::array{cents(net[2]), cents(net[3]), cents(net[4])}),
                ElementsAre(first, second, first + second));
}

class Contributions : public SampleReports {
protected:
    // The employee's share and the employer's, by the name of the fund.
    using Shares = std::map<QString, std::pair<long long, long long>>;

    Shares owedForJanuary()
    {
        Shares owed;
        const auto item = files.add<F_RUB>();
        const auto fund = files.add<F_KES>();
        for (const F_HCOT& line : records(files.add<F_HCOT>(), 1)) {
            PrepareCleRubrique(*item, line.HC_Rubrique);
            SCHERCHER(item, 2);
            PoseCleNumero(*fund, item->RU_Caisse);
            SCHERCHER(fund, 1);
            const int sign = item->RU_gain ? -1 : 1;
            owed[fund->KE_Intitule1].first += sign * cents(line.HC_Montant_Salarial);
            owed[fund->KE_Intitule1].second += sign * cents(line.HC_Montant_Patronal);
        }
        return owed;
    }
};

TEST_F(Contributions, EveryReportGivesEachFundWhatThePayslipsDo)
{
    const Shares owed = owedForJanuary();
    const Sheet statement = sheetOf(*report(EtatDesCotisations));
    const auto totalOf = [&](int genre, const QString& fund) {
        const Sheet sheet = sheetOf(*report(genre));
        const Sheet rows = sheet.rows("Total " + fund);
        return rows.empty() ? QStringList(3) : rows.back().mid(columnOfTotal(sheet));
    };
    const Sheet slips = sheetOf(*report(Bordereau));
    Shares onSlips;
    QString fund;
    for (const QStringList& row : slips) {
        if (owed.contains(row.value(2)))
            fund = row[2];
        if (row.value(0).startsWith("Total des cotisations")) {
            onSlips[fund].first += cents(row[6]);
            onSlips[fund].second += cents(row[7]);
        }
    }
    EXPECT_EQ(onSlips, owed);
    ASSERT_TRUE(SELGA_Ecrit("TOUS", {}));
    SELGA_AlloueSelection();
    const auto ofASelection = report(Bordereau);
    ofASelection->traitement.avecSelectionGA = true;
    ofASelection->traitement.nomSelectionGA = "TOUS";
    EXPECT_TRUE(sheetOf(*ofASelection) == slips);
    SELGA_LibereSelection();

    for (const auto& [name, shares] : owed) {
        SCOPED_TRACE(name.toStdString());
        const QStringList row = statement.row("Total " + name);
        EXPECT_EQ(std::pair(cents(row[7]), cents(row[8])), shares);
        const QStringList both = totalOf(CotisationsGlobales, name);
        EXPECT_EQ(std::pair(cents(both[1]), cents(both[2])), shares);
        EXPECT_EQ(cents(totalOf(CotisationsSalariales, name)[1]), shares.first);
        EXPECT_EQ(cents(totalOf(CotisationsPatronales, name)[1]), shares.second);
    }
    const QStringList all = statement.row("Total des caisses");
    EXPECT_EQ(cents(all[7]), sumOf(paidInJanuary(Cumul::CotisationsSalariales)));
    EXPECT_EQ(cents(all[8]), sumOf(paidInJanuary(Cumul::CotisationsPatronales)));
}

TEST_F(Contributions, ARateThatChangedGivesTwoLinesAndOneWhoMovedCountsOnce)
{
    const auto etablissements = files.add<F_ETA>();
    for (F_ETA& etablissement : records(etablissements, 0)) {
        etablissement.ET_.AT_[0].Taux = 7.5F;
        ASSERT_TRUE(written(SMODIFIER(etablissements)));
    }
    calculateFebruary();

    const auto etat = report(EtatDesCotisations, ModePeriode::Trimestre);
    const Sheet sheet = sheetOf(*etat);
    const Sheet lines = sheet.rows("Accidents du travail");
    ASSERT_EQ(lines.size(), 2);
    EXPECT_EQ(cents(lines[0][4]), sumOf(paidInJanuary(Cumul::Brut)));
    EXPECT_EQ(cents(lines[1][4]), sumOf(paidInFebruary(Cumul::Brut)));
    EXPECT_EQ(amountOf(lines[1][6]), 7.5);

    TRIS_AjouteCritereSansMarque(etat->traitement, GenreCritere::Etablissement, 1, true);
    QStringList headCounts;
    for (const QStringList& line : sheetOf(*etat).rows("Vieillesse plafonnée"))
        headCounts << line[2] + '+' + line[3];
    EXPECT_THAT(headCounts, ElementsAre("7+7", "4+3", "11+9"));
}

TEST_F(SampleReports, PeriodColumnsAreCutToTheReport)
{
    const auto labels = [](Periode periode, TypePeriode type) {
        QStringList texts;
        for (const ColonnePeriode& colonne : colonnesDePeriode(periode, type))
            texts << colonne.libelle + ' ' + FormateDate(colonne.periode.fin);
        return texts;
    };
    EXPECT_THAT(
        labels({JourDepuisDate(15, 11, 1999), JourDepuisDate(29, 2, 2000)}, TypePeriode::Trimestre),
        ElementsAre("*4e trim. 99 31/12/1999", "*1er trim. 00 29/02/2000"));
    EXPECT_THAT(
        labels({JourDepuisDate(1, 1, 2005), JourDepuisDate(31, 12, 2005)}, TypePeriode::Semestre),
        ElementsAre("1er sem. 05 30/06/2005", "2e sem. 05 31/12/2005"));
    EXPECT_EQ(EDIPER_BornesPeriodeEdition(ModePeriode::Trimestre)->fin,
              JourDepuisDate(28, 2, 2026));
    EXPECT_EQ(EDIPER_BornesPeriodeEdition(ModePeriode::Trimestre, true)->fin,
              JourDepuisDate(31, 3, 2026));
}

} // namespace
} // namespace ravo::test

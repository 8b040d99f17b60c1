// The declaration of the sample company's year to its pension fund, against the payslips.
#include "features/das/rules/crc_file.h"

#include "core/database/company/bases.h"
#include "core/datamodel/records/F_CRC.h"
#include "core/datamodel/records/F_CRC0.h"
#include "core/datamodel/records/F_CRC2.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/records/F_HST_INFOSSOCIETE.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/periods/period_opening.h"
#include "core/runtime/dates.h"
#include "support/core/recorded_interaction.h"
#include "support/database/write_faults.h"
#include "support/sample/sample_fixture.h"

#include <gmock/gmock.h>

namespace ravo::test {
namespace {

constexpr int recordSize = 564;
constexpr int fund = 2;

class CrcDeclaration : public ::testing::Test {
protected:
    static BilanDAS prepare(int caisse = fund)
    {
        return CRC_X_LancePreparation(
            {.caisse = caisse, .institution = "0123", .contrat = "RC-204817"});
    }

    static QByteArray zone(const QByteArray& file, int record, int position, int width)
    {
        return file.mid(record * recordSize + position - 1, width);
    }

    // The kinds of its records, in order, each once in a row.
    static QByteArrayList kinds(const QByteArray& file)
    {
        QByteArrayList found;
        for (int record = 0; record * recordSize < file.size(); ++record) {
            const QByteArray kind = zone(file, record, 20, 3);
            if (found.isEmpty() || found.back() != kind)
                found += kind;
        }
        return found;
    }

    RecordedInteraction user;
    const OpenSample sample{SampleCompany::Annual};
};

TEST_F(CrcDeclaration, HoldsTheBasesOfThePayslips)
{
    ASSERT_EQ(prepare().issue, BilanDAS::Preparee);
    std::map<QString, std::array<double, 3>> paid; // brackets A and B, and the gross
    for (const F_HCOT& each : records(openFile<F_HCOT>(), 1)) {
        if (each.HC_Rubrique == 5100)
            paid[each.SA_Matricule][0] += each.HC_Base;
        if (each.HC_Rubrique == 5110)
            paid[each.SA_Matricule][1] += each.HC_Base;
    }
    for (const F_HCUM& each : records(openFile<F_HCUM>(), 1)) {
        if (each.HU_Constante == Cumul::Brut)
            paid[each.SA_Matricule][2] += each.HU_ValeurCumul;
    }
    std::map<QString, std::array<double, 3>> declared;
    std::map<QString, int> lines;
    for (const F_CRC& line : records(openFile<F_CRC>(), 1)) {
        declared[line.SA_Matricule][0] += line.RS_.TrancheA;
        declared[line.SA_Matricule][1] += line.RS_.TrancheB;
        declared[line.SA_Matricule][2] += line.RS_.SalaireTotal;
        ++lines[line.SA_Matricule];
        EXPECT_FALSE(line.SA_NomPatronymique.isBlank());
    }
    ASSERT_EQ(declared.size(), paid.size());
    for (const auto& [matricule, bases] : paid) {
        for (int rank : {0, 1, 2})
            EXPECT_NEAR(declared[matricule][rank], bases[rank], 0.5001 * lines[matricule])
                << matricule.toStdString();
    }
    EXPECT_EQ(lines["0015"], 2);

    const FichierDAS file = BCRC_G_ConstruitFichier({.caisse = fund, .siret = "99912345800013"});
    ASSERT_EQ(file.refus, "");
    const QByteArray& text = file.contenu;
    ASSERT_EQ(text.size() % recordSize, 0);
    EXPECT_EQ(kinds(text), (QByteArrayList{"005", "010", "020", "200", "300", "020", "200", "300",
                                           "310", "995"}));
    double total = 0;
    std::map<QByteArray, QByteArray> moves;
    for (int record = 0; record * recordSize < text.size(); ++record) {
        const QByteArray kind = zone(text, record, 20, 3);
        if (kind == "200") {
            total += zone(text, record, 369, 7).toDouble();
            moves[zone(text, record, 23, 10).trimmed()] =
                zone(text, record, 341, 6) + zone(text, record, 349, 6);
        } else if (kind == "310") {
            EXPECT_EQ(zone(text, record, 35, 12).toDouble(), total);
            EXPECT_EQ(zone(text, record, 28, 6).toInt(), file.salaries);
        }
    }
    EXPECT_GT(total, 0);
    EXPECT_EQ(moves["0018"], "000000310126");
    EXPECT_EQ(moves["0020"], "020226000000");
}

TEST_F(CrcDeclaration, TwoStaysShareTheAmountsOfTheYear)
{
    ASSERT_EQ(prepare().issue, BilanDAS::Preparee);
    const Periode all = DAS_X2_PeriodeDeclaration();
    for (const F_CRC& year : records(openFile<F_CRC>(), 1)) {
        SCOPED_TRACE(year.SA_Matricule.text().toStdString());
        for (const int jour : {30, 15}) {
            const DayNumber split = JourDepuisDate(jour, 6, 2026);
            F_CRC before = year;
            F_CRC after = year;
            before.RS_DateDSortie = split;
            after.RS_DateDEntree = addDays(split, 1);
            ASSERT_TRUE(
                CRC_X_RecalculeSalarie(before, std::array{Periode{addDays(split, 1), all.fin}}) &&
                CRC_X_RecalculeSalarie(after, std::array{Periode{all.debut, split}}));
            EXPECT_NEAR(before.RS_.TrancheA + after.RS_.TrancheA, year.RS_.TrancheA, 1);
        }
        // His last payslip is his, whatever day of its month he is said to have left.
        if (year.RS_DateDSortie != 0) {
            F_CRC corrected = year;
            corrected.RS_DateDSortie = addDays(year.RS_DateDSortie, -1);
            ASSERT_TRUE(CRC_X_RecalculeSalarie(corrected));
            EXPECT_EQ(corrected.RS_.TrancheA, year.RS_.TrancheA);
        }
    }
    ASSERT_TRUE(CRC_X_SupprimeLignes(fund));
    EXPECT_FALSE(hasRecord(SPREMIERE(openFile<F_CRC>(), 1)));
}

TEST_F(CrcDeclaration, TheCommonDurationsAreThoseOfWhoHasNoneOfHisOwn)
{
    ASSERT_EQ(prepare().issue, BilanDAS::Preparee);
    std::map<QString, double> own;
    for (const F_CRC& line : records(openFile<F_CRC>(), 1))
        own[line.SA_Matricule] = line.RS_DureeNombre;
    const auto common = openFile<F_CRC0>();
    ASSERT_TRUE(hasRecord(SPREMIERE(common, 1)));
    common->R0_DureeTravail = Operand::ofValue(1607);
    ASSERT_TRUE(written(SMODIFIER(common)));
    ASSERT_EQ(prepare().issue, BilanDAS::Preparee);
    std::set<bool> both;
    for (const F_CRC& line : records(openFile<F_CRC>(), 1)) {
        const double his = own[line.SA_Matricule];
        EXPECT_EQ(line.RS_DureeNombre, his != 0 ? his : 1607);
        both.insert(his != 0);
    }
    EXPECT_EQ(both.size(), 2);
}

TEST_F(CrcDeclaration, IsStillCorrectedOnceItsYearIsOver)
{
    ASSERT_EQ(prepare().issue, BilanDAS::Preparee);
    const auto lines = openFile<F_CRC>();
    ASSERT_TRUE(hasRecord(SPREMIERE(lines, 1)));
    const double before = lines->RS_.SalaireTotal;
    ASSERT_TRUE(openNextMonth());
    ASSERT_TRUE(CRC_X_RecalculeSalarie(*lines));
    EXPECT_EQ(lines->RS_.SalaireTotal, before);
    EXPECT_EQ(anneesDepuis(*lines), 1);

    const auto all = [] {
        std::map<QString, double> paid;
        for (const F_CRC& line : records(openFile<F_CRC>(), 1))
            paid[line.SA_Matricule] += line.RS_.SalaireTotal;
        return paid;
    };
    const std::map<QString, double> inDecember = all();
    ASSERT_EQ(CRC_X_LancePreparation({.anneesAvant = 1, .caisse = lines->RS_NoCaisse}).issue,
              BilanDAS::Preparee);
    EXPECT_EQ(all(), inDecember) << "it is made again";
}

TEST_F(CrcDeclaration, WhoLeftAndCameBackHasALineForEachStay)
{
    const auto day = [](int jour, int mois) { return JourDepuisDate(jour, mois, 2026); };
    const auto linesOf = [](const QString& matricule) {
        std::vector<F_CRC> lines;
        for (const F_CRC& line : records(openFile<F_CRC>(), 1)) {
            if (line.SA_Matricule == matricule)
                lines.push_back(line);
        }
        std::ranges::sort(lines, {}, [](const F_CRC& line) { return line.RS_DateDEntree.get(); });
        return lines;
    };
    ASSERT_EQ(prepare().issue, BilanDAS::Preparee);
    const auto fiche = openFile<F_RENSSAL>();
    ASSERT_TRUE(hasRecord(SPREMIERE(fiche, 1)));
    const QString matricule = fiche->SA_Matricule;
    const std::vector<F_CRC> before = linesOf(matricule);
    ASSERT_EQ(before.size(), 1u);

    const auto leavesAndReturns = [&](DayNumber left, DayNumber back) {
        const auto history = openFile<F_HST_INFOSSOCIETE>();
        HST_PrepareCleInfosSociete(history, matricule, back);
        history->AI_Societe_ = fiche->FP_Societe_;
        history->AI_Societe_.DateDepart = left;
        ASSERT_TRUE(written(SCREER(history)));
        fiche->FP_Societe_.DateDEmbauche = back;
        ASSERT_TRUE(written(SMODIFIER(fiche)));
    };
    leavesAndReturns(day(20, 2), day(16, 3));
    leavesAndReturns(day(10, 6), day(3, 8));

    ASSERT_EQ(prepare().issue, BilanDAS::Preparee);
    std::vector<F_CRC> stays = linesOf(matricule);
    std::vector<std::pair<DayNumber, DayNumber>> dates;
    double total = 0;
    for (const F_CRC& stay : stays) {
        dates.emplace_back(stay.RS_DateDEntree, stay.RS_DateDSortie);
        total += stay.RS_.TrancheA;
    }
    EXPECT_EQ(dates, (std::vector<std::pair<DayNumber, DayNumber>>{
                         {0, day(20, 2)}, {day(16, 3), day(10, 6)}, {day(3, 8), 0}}));
    EXPECT_NEAR(total, before[0].RS_.TrancheA, 2);
    for (F_CRC& stay : stays) {
        const double prepared = stay.RS_.TrancheA;
        ASSERT_TRUE(CRC_X_RecalculeSalarie(stay));
        EXPECT_EQ(stay.RS_.TrancheA, prepared);
    }
}

TEST_F(CrcDeclaration, BothPartsDeclareTheSameDays)
{
    const auto prepared = [](PartieDAS partie, Periode periode) {
        EXPECT_EQ(
            CRC_X_LancePreparation({.partie = partie, .caisse = fund, .periode = periode}).issue,
            BilanDAS::Preparee);
        double total = 0;
        for (const F_CRC& line : records(openFile<F_CRC>(), 1))
            total += line.RS_.SalaireTotal;
        std::vector<std::pair<DayNumber, DayNumber>> sites;
        for (const F_CRC2& line : records(openFile<F_CRC2>(), 1))
            sites.emplace_back(line.RE_DebutPeriode, line.RE_FinPeriode);
        return std::pair(total, sites);
    };
    const Periode half = periodOfMonths(1, 2026, 6);
    const auto halfYear = prepared(PartieDAS::Toutes, half);
    const auto wholeYear = prepared(PartieDAS::Toutes, {});
    ASSERT_LT(halfYear.first, wholeYear.first);
    EXPECT_EQ(prepared(PartieDAS::Salaries, half), halfYear);
    EXPECT_EQ(prepared(PartieDAS::Etablissements, {}), wholeYear);
}

TEST_F(CrcDeclaration, AFailureLeavesTheEarlierLines)
{
    ASSERT_EQ(prepare().issue, BilanDAS::Preparee);
    const auto lines = openFile<F_CRC>();
    ASSERT_TRUE(hasRecord(SPREMIERE(lines, 1)));
    lines->RS_.TrancheA = 12345;
    ASSERT_TRUE(written(SMODIFIER(lines)));
    const auto content = [] { return BCRC_G_ConstruitFichier({.caisse = fund}).contenu; };
    const QByteArray corrected = content();
    EXPECT_GT(failEachWrite([] { return prepare().issue == BilanDAS::Preparee; },
                            [&] { EXPECT_EQ(content(), corrected); }),
              40);
}

TEST_F(CrcDeclaration, FundsShareAFileAndKeepTheirLines)
{
    ASSERT_EQ(prepare().issue, BilanDAS::Preparee);
    const FichierDAS first = BCRC_G_ConstruitFichier({.caisse = fund});
    constexpr int other = 3;
    ASSERT_EQ(prepare(other).issue, BilanDAS::Preparee);
    EXPECT_EQ(BCRC_G_ConstruitFichier({.caisse = fund}).contenu, first.contenu);
    const FichierDAS second = BCRC_G_ConstruitFichier({.caisse = other, .contrat = "PV-55102"});
    ASSERT_EQ(second.refus, "");
    const QByteArray both = BCRC_G_AjouteAuFichier(first.contenu, second);
    const QByteArrayList found = kinds(both);
    EXPECT_EQ(found.count("005"), 1);
    EXPECT_EQ(found.count("010"), 2);
    EXPECT_EQ(found.count("995"), 1);
    EXPECT_EQ(found.back(), "995");
    EXPECT_TRUE(BCRC_G_AjouteAuFichier("something else", second).isEmpty());

    // What the report asked to correct does not make another declaration of it.
    EXPECT_FALSE(second.estDans(first.contenu));
    const FichierDAS corrected =
        BCRC_G_ConstruitFichier({.caisse = fund, .institution = "0123", .contrat = "CORRIGE"});
    EXPECT_TRUE(corrected.estDans(first.contenu));
    EXPECT_TRUE(corrected.estDans(both));
    EXPECT_FALSE(corrected.estDans(second.contenu));
}

} // namespace
} // namespace ravo::test

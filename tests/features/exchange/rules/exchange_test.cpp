// The exchange files of the sample companies, read back as another program would read them.
#include "features/exchange/rules/exchange.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/company_opening.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_ArretDeTravail.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_MONTANT.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/online/deposit_folder.h"
#include "core/platform/settings.h"
#include "core/runtime/dates.h"
#include "features/exchange/rules/exchange_sending.h"
#include "features/exchange/rules/stoppages.h"
#include "support/core/recorded_interaction.h"
#include "support/core/sandbox.h"
#include "support/payroll/hands.h"
#include "support/sample/sample_fixture.h"

#include <QDir>
#include <QProcess>
#include <gmock/gmock.h>

namespace ravo::test {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::Not;

using Lines = std::vector<QStringList>;

// What Python's csv module reads.
Lines readByPython(const QString& path)
{
    QProcess python;
    python.start("python3", {"-c", R"(
import csv, sys
with open(sys.argv[1], encoding="utf-8", newline="") as f:
    for row in csv.reader(f, delimiter="\t", quoting=csv.QUOTE_NONE):
        print("\x1f".join(row))
)",
                             path});
    EXPECT_TRUE(python.waitForFinished(-1));
    EXPECT_EQ(python.exitCode(), 0) << python.readAllStandardError().toStdString();
    Lines lines;
    for (const QString& line :
         QString::fromUtf8(python.readAllStandardOutput()).split('\n', Qt::SkipEmptyParts))
        lines.push_back(line.split(QChar(0x1f)));
    return lines;
}

Lines named(const Lines& lines, const QString& name)
{
    Lines found;
    std::ranges::copy_if(lines, std::back_inserter(found),
                         [&](const QStringList& line) { return line[0] == name; });
    return found;
}

// Those that follow the line of this employee, up to the next one's.
Lines ofEmployee(const Lines& lines, const QString& matricule)
{
    Lines own;
    bool inside = false;
    for (const QStringList& line : lines) {
        if (line[0] == "SALARIE")
            inside = line[1] == matricule;
        else if (line[0] == "ARRETS")
            break;
        if (inside)
            own.push_back(line);
    }
    return own;
}

// What an employee was paid: payslips, lines, and the two shares in cents.
struct Paid {
    int payslips = 0;
    int lines = 0;
    long long employee = 0;
    long long employer = 0;

    bool operator==(const Paid&) const = default;
    friend void PrintTo(const Paid& paid, std::ostream* out)
    {
        *out << paid.payslips << " payslips, " << paid.lines << " lines, " << paid.employee << ", "
             << paid.employer;
    }
};

long long cents(double amount)
{
    return std::llround(amount * 100);
}

std::map<QString, Paid> paidIn(const Lines& lines)
{
    std::map<QString, Paid> paid;
    Paid* current = nullptr;
    for (const QStringList& line : lines) {
        if (line[0] == "BULLETIN") {
            current = &paid[line[1]];
            ++current->payslips;
        } else if (line[0] == "LIGNE") {
            ++current->lines;
            current->employee += cents(line[7].toDouble());
            current->employer += cents(line[9].toDouble());
        }
    }
    return paid;
}

// The same from the payslips that the company keeps.
std::map<QString, Paid> paidByCompany()
{
    std::map<QString, Paid> paid;
    for (const F_HAFF& each : records(openFile<F_HAFF>(), 1))
        ++paid[each.SA_Matricule].payslips;
    for (const F_HBNS& each : records(openFile<F_HBNS>(), 1)) {
        ++paid[each.SA_Matricule].lines;
        paid[each.SA_Matricule].employee += cents(each.HB_Montant);
    }
    for (const F_HCOT& each : records(openFile<F_HCOT>(), 1)) {
        ++paid[each.SA_Matricule].lines;
        paid[each.SA_Matricule].employee += cents(each.HC_Montant_Salarial);
        paid[each.SA_Matricule].employer += cents(each.HC_Montant_Patronal);
    }
    return paid;
}

class ExchangeFile : public ::testing::Test {
protected:
    static DemandeEchange everybody(GenreEchange genre = GenreEchange::Periode)
    {
        return {.genre = genre,
                .periode = SocieteCourante->DonnePAI().DonneDatesPeriode(),
                .parcourt = [](const DemandeEchange::Visite& visite) {
                    for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
                        if (!visite(salarie))
                            return;
                    }
                }};
    }

    static Lines written(const DemandeEchange& demande, const QString& path = "externe.txt")
    {
        const EchangeEcrit ecrit = writeEchange(demande, path);
        EXPECT_TRUE(ecrit) << ecrit.echec.toStdString();
        return readByPython(path);
    }

    RecordedInteraction user;
};

TEST_F(ExchangeFile, HoldsEveryPayslipOfTheYearAndIsTheSameFromAServer)
{
    Lines first;
    {
        const OpenSample sample(SampleCompany::Annual);
        first = written(everybody());
        EXPECT_EQ(paidIn(first), paidByCompany());
        EXPECT_GT(paidIn(first).size(), 15);
        const auto principal = [](const QStringList& line) { return line.back() == "1"; };
        EXPECT_EQ(std::ranges::count_if(named(first, "ETABLISSEMENT"), principal), 1);
    }
    const SqlServer server;
    const OpenSample sample(SampleCompany::Annual);
    ASSERT_TRUE(GSOC_ModeSQL());
    EXPECT_EQ(written(everybody()), first);
}

TEST_F(ExchangeFile, AMoveIsADatedChangeAndASectionMayBeLeftOut)
{
    const OpenSample sample(SampleCompany::Annual);
    DemandeEchange demande = everybody();
    const Lines moved = ofEmployee(written(demande), "0015");
    const auto date = std::ranges::find_if(moved, [](const QStringList& line) {
        return line[0] == "DATE_HISTORIQUE" && line.contains("2026-06-14");
    });
    ASSERT_NE(date, moved.end()) << ::testing::PrintToString(named(moved, "DATE_HISTORIQUE"));
    EXPECT_THAT(moved[0], Contains("2026-06-15")) << "where he is now, and since when";
    const auto next = std::find_if(date + 1, moved.end(), [](const QStringList& line) {
        return line[0] == "DATE_HISTORIQUE";
    });
    EXPECT_THAT(Lines(date, next),
                Contains(ElementsAre("CHANGEMENT", "CodeEtablissement", "   2")));

    for (const auto& [section, name] : {std::pair(&SectionsEchange::historique, "HISTORIQUE"),
                                        {&SectionsEchange::caisses, "CAISSE"},
                                        {&SectionsEchange::infosSalarie, "INFO_SALARIE"},
                                        {&SectionsEchange::bulletins, "BULLETIN"}}) {
        EXPECT_THAT(named(written(demande), name), Not(ElementsAre())) << name;
        demande.sections.*section = false;
        EXPECT_THAT(named(written(demande), name), ElementsAre()) << name;
    }
}

// Few people type the time of a part-timer on his pension page too.
TEST_F(ExchangeFile, APartTimerHasTheRateOfHisContract)
{
    const OpenSample sample;
    const auto fiches = openFile<F_RENSSAL>();
    Status status = SPREMIERE(fiches, 1);
    while (hasRecord(status) && fiches->SA_Matricule != "0005")
        status = SAVANCER(fiches, 1);
    ASSERT_TRUE(hasRecord(status));
    for (const auto& [typed, rate] :
         {std::pair(Operand(), "80"), {Operand::ofValue(75.835), "50"}}) {
        fiches->FP_DadsCRC_.DureeNombre = typed;
        ASSERT_TRUE(ravo::written(SMODIFIER(fiches)));
        Lines rates = ofEmployee(written(everybody()), "0005");
        std::erase_if(rates, [](const QStringList& line) {
            return line[0] != "INFO_SALARIE" || line[1] != "TX_TEMPS_PARTIEL";
        });
        EXPECT_THAT(rates, ElementsAre(Contains(rate)));
    }
}

TEST_F(ExchangeFile, AStoppageGoesWithThePayOfItsReferenceMonthsThenIsNoLongerOffered)
{
    const OpenSample sample;
    const EnsembleMarques arrets = arretsATransmettre();
    ASSERT_EQ(arrets.count(), 1);
    DemandeEchange demande = everybody(GenreEchange::Arrets);
    demande.arrets = &arrets;
    demande.parLignes = false;
    const EchangeEcrit ecrit = writeEchange(demande, "externe.txt");
    ASSERT_TRUE(ecrit);
    EXPECT_EQ(ecrit.salaries, 1);
    EXPECT_FALSE(ecrit.sansMontant);
    const Lines lines = readByPython("externe.txt");
    EXPECT_THAT(named(lines, "ARRET"), ElementsAre(Contains("2026-02-09")));
    EXPECT_THAT(named(lines, "BULLETIN"), ElementsAre(Contains("2026-01-31")));
    EXPECT_THAT(named(lines, "MONTANT"), Not(ElementsAre()));

    // A deposit that fails marks nothing.
    writeFile("occupe", "un fichier, pas un dossier");
    userSettings().setValue("Depot/Dossier", QDir::current().filePath("occupe/depot"));
    ASSERT_TRUE(Exter_OuvreConnexion(demande.genre));
    EXPECT_THAT(Exter_EnvoieFichier(demande, ecrit, "externe.txt").raison, Not(QString()));
    EXPECT_EQ(arretsATransmettre().count(), 1);

    userSettings().remove("Depot/Dossier");
    const EnvoiEchange envoi = Exter_EnvoieFichier(demande, ecrit, "externe.txt");
    EXPECT_EQ(envoi.raison, QString());
    EXPECT_EQ(contentOf(envoi.depot), contentOf("externe.txt"));
    EXPECT_EQ(arretsATransmettre().count(), 0);
}

TEST_F(ExchangeFile, WithNoAmountToAssessThemOnNoStoppageIsMarked)
{
    const OpenSample sample;
    const auto montants = openFile<F_MONTANT>();
    for (Status status = SPREMIERE(montants, 1); hasRecord(status); status = SPREMIERE(montants, 1))
        ASSERT_TRUE(ravo::written(SDETRUIRE(montants)));
    const EnsembleMarques arrets = arretsATransmettre();
    DemandeEchange demande = everybody(GenreEchange::Arrets);
    demande.arrets = &arrets;
    demande.parLignes = false;
    const EchangeEcrit ecrit = writeEchange(demande, "externe.txt");
    EXPECT_TRUE(ecrit.sansMontant);
    ASSERT_TRUE(Exter_OuvreConnexion(demande.genre));
    EXPECT_FALSE(Exter_EnvoieFichier(demande, ecrit, "externe.txt").depot.isEmpty());
    EXPECT_EQ(arretsATransmettre().count(), 1);
}

TEST_F(ExchangeFile, ACertificateIsSentWithTheYearThatPrecedesAndMarked)
{
    const OpenSample sample(SampleCompany::Annual);
    const auto sent = [] {
        const auto fiches = openFile<F_RENSSAL>();
        for (const F_RENSSAL& each : records(fiches, 1)) {
            if (each.SA_Matricule == "0018")
                return int(each.FP_AEDTransmise);
        }
        return -1;
    };
    DemandeEchange demande = everybody(GenreEchange::Attestations);
    // What was declared since is sent again: a certificate needs the whole year before it.
    demande.derniereDeclaration = JourDepuisDate(31, 1, 2026);
    demande.parcourt = [](const DemandeEchange::Visite& visite) {
        for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
            if (salarie.SA_Matricule == "0018")
                visite(salarie);
        }
    };
    const EchangeEcrit ecrit = writeEchange(demande, "externe.txt");
    ASSERT_TRUE(ecrit);
    EXPECT_EQ(ecrit.attestations.size(), 1);
    const Lines lines = readByPython("externe.txt");
    EXPECT_EQ(named(lines, "ATTESTATION").size(), 1);
    EXPECT_THAT(named(lines, "BULLETIN"), Not(ElementsAre()));
    EXPECT_EQ(sent(), 0);
    ASSERT_TRUE(Exter_OuvreConnexion(demande.genre));
    EXPECT_EQ(Exter_EnvoieFichier(demande, ecrit, "externe.txt").raison, QString());
    EXPECT_EQ(sent(), 1);
}

TEST_F(ExchangeFile, WhoeverLeftTwiceHasACertificateOfEachDeparture)
{
    const OpenSample sample;
    const DayNumber first = JourDepuisDate(6, 2, 2026), second = JourDepuisDate(27, 2, 2026);
    leavesOn(first)("0019");
    closesAloneOn("0019", first);
    hireDateIs(JourDepuisDate(16, 2, 2026))("0019");
    leavesOn(second)("0019");
    DemandeEchange demande = everybody(GenreEchange::Attestations);
    const auto ends = [&] {
        QStringList days;
        for (const QStringList& line : named(written(demande), "ATTESTATION"))
            days << line[2];
        return days;
    };
    demande.departs = {first, first};
    EXPECT_THAT(ends(), ElementsAre("2026-02-06"));
    demande.departs = {first, second};
    EXPECT_THAT(ends(), ElementsAre("2026-02-06", "2026-02-27"));
    const Lines payslips = named(written(demande), "BULLETIN");
    EXPECT_EQ(std::set<QStringList>(payslips.begin(), payslips.end()).size(), payslips.size());
}

// His last payslip is still open, and its period ends with him.
TEST_F(ExchangeFile, TheCertificateOfALeaverHasTheDaysOfHisLastPayslip)
{
    const OpenSample sample;
    const auto fiches = openFile<F_RENSSAL>();
    const auto salaries = openFile<F_SAL>();
    ASSERT_TRUE(hasRecord(SPREMIERE(fiches, 1)) && hasRecord(SPREMIERE(salaries, 1)));
    ASSERT_EQ(fiches->SA_Matricule, salaries->SA_Matricule);
    const DayNumber left = JourDepuisDate(15, 2, 2026);
    fiches->FP_Societe_.DateDepart = fiches->FP_Salaire_.FinPeriodePaie = left;
    salaries->SA_Etat_Paie = EtatPaie::Calcule;
    ASSERT_TRUE(ravo::written(SMODIFIER(fiches)) && ravo::written(SMODIFIER(salaries)));

    DemandeEchange demande = everybody(GenreEchange::Attestations);
    demande.bulletinEnCours = true;
    const QStringList last = named(written(demande), "BULLETIN").at(0);
    EXPECT_EQ(last.mid(1, 3),
              QStringList({salaries->SA_Matricule.text(), "2026-02-01", "2026-02-15"}));
}

} // namespace
} // namespace ravo::test

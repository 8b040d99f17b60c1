// The DAS file of the sample company's year, read back by the positions of its records.
#include "features/das/rules/das_file.h"

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/histories/history_kinds.h"
#include "core/datamodel/records/F_DAS.h"
#include "core/datamodel/records/F_DAS0.h"
#include "core/datamodel/records/F_DAS2.h"
#include "core/datamodel/records/F_HST_AFFECTATION.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/periods/period_opening.h"
#include "core/platform/paths.h"
#include "core/runtime/dates.h"
#include "features/das/rules/crc_file.h"
#include "features/das/rules/das_preparation.h"
#include "support/core/recorded_interaction.h"
#include "support/database/sql_server.h"
#include "support/sample/sample_fixture.h"

#include <QFile>
#include <csignal>
#include <gmock/gmock.h>
#include <sys/resource.h>

namespace ravo::test {
namespace {

using ::testing::ElementsAre;
using ::testing::Key;

struct Read {
    QByteArray kind;
    QByteArray data; // the blocks without their prefixes

    QByteArray zone(int position, int width) const { return data.mid(position - 1, width); }
    double amount(int position, int width) const
    {
        bool number = false;
        const double value = zone(position, width).toDouble(&number);
        EXPECT_TRUE(number) << kind.toStdString() << " " << position;
        return value;
    }
};

// A record ends where a block numbered 1 begins another.
std::vector<Read> readBlocks(const QByteArray& file)
{
    std::vector<Read> records;
    EXPECT_EQ(file.size() % 128, 0);
    for (int start = 0; start < file.size(); start += 128) {
        const QByteArray block = file.mid(start, 128);
        if (block[7] == '1')
            records.push_back({block.mid(3, 3), {}});
        records.back().data += block.mid(8);
    }
    return records;
}

class DasFile : public ::testing::Test {
protected:
    DasFile()
    {
        EXPECT_EQ(DAS_X2_PrepareDeclaration({.deposant = "   1"}).issue, BilanDAS::Preparee);
    }

    static OptionsFichierDAS sender()
    {
        return {.siret = "12345678900012", .nom = "Bérénice", .prenom = "Élodie"};
    }

    static double sum(const std::vector<Read>& records, const char* kind, int position, int width)
    {
        double total = 0;
        for (const Read& record : records) {
            if (record.kind == kind)
                total += record.amount(position, width);
        }
        return total;
    }

    RecordedInteraction user;
    const OpenSample sample{SampleCompany::Annual};
};

TEST_F(DasFile, HasTheJobsOfItsYear)
{
    const QByteArray before = BDAS_G_ConstruitFichier(sender()).contenu;
    const auto fiches = openFile<F_RENSSAL>();
    ASSERT_TRUE(hasRecord(SPREMIERE(fiches, 1)));
    const auto former = openFile<F_HST_AFFECTATION>();
    *former = {};
    former->SA_Matricule = fiches->SA_Matricule;
    former->ZR_AO_Entite = TypeHistorique::Affectation;
    former->AO_Date = JourDepuisDate(15, 1, 2027);
    former->AO_affectation_ = fiches->FP_Affectation_;
    ASSERT_TRUE(written(SCREER(former)));
    fiches->FP_Affectation_.EmploiOccupe = "Jardinier";
    ASSERT_TRUE(written(SMODIFIER(fiches)));
    EXPECT_EQ(BDAS_G_ConstruitFichier(sender()).contenu, before);
}

TEST_F(DasFile, HoldsEveryoneAndItsTotalsAddUp)
{
    const FichierDAS file = BDAS_G_ConstruitFichier(sender());
    ASSERT_EQ(file.refus, "");
    const auto records = readBlocks(file.contenu);
    std::map<QByteArray, int> kinds;
    for (const Read& record : records)
        ++kinds[record.kind];
    EXPECT_THAT(kinds, ElementsAre(std::pair("005", 1), std::pair("010", 1), std::pair("020", 2),
                                   std::pair("130", 2), std::pair("200", 21), std::pair("210", 1),
                                   std::pair("300", 2), std::pair("310", 1), std::pair("995", 1)));
    EXPECT_EQ(records.front().kind, "005");
    EXPECT_EQ(records.back().kind, "995");

    double gross = 0;
    double csg = 0;
    for (const F_DAS& das : ravo::records(openFile<F_DAS>(), 1)) {
        gross += das.DS_Assiette;
        csg += das.DS_BaseCsg;
    }
    EXPECT_GT(gross, 0);
    EXPECT_EQ(sum(records, "200", 354, 7), gross);
    EXPECT_EQ(sum(records, "300", 23, 12), gross);
    EXPECT_EQ(sum(records, "310", 40, 12), gross);
    EXPECT_EQ(sum(records, "200", 539, 7), csg);
    EXPECT_EQ(sum(records, "310", 340, 12), csg);
    EXPECT_EQ(sum(records, "210", 296, 10), sum(records, "310", 184, 12));
    EXPECT_EQ(sum(records, "310", 28, 6), 21);
    EXPECT_EQ(sum(records, "300", 335, 6), 19);

    std::map<QByteArray, QByteArray> stays;
    for (const Read& record : records) {
        if (record.kind == "210") {
            EXPECT_EQ(record.zone(232, 6), " 00000");
        }
        if (record.kind != "200")
            continue;
        EXPECT_EQ(record.zone(17, 2), "26");
        stays[record.zone(23, 10).trimmed()] = record.zone(333, 16);
    }
    EXPECT_EQ(stays["0018"], "0101310100000000");
    EXPECT_EQ(stays["0020"], "0202311200000000");
    for (const RemarqueFichierDAS& remark : file.remarques)
        EXPECT_LT(remark.gravite, 3)
            << remark.qui.toStdString() << " : " << remark.texte.toStdString();
}

TEST_F(DasFile, MayFollowTheDeclarationOfAnotherCompany)
{
    for (const bool blocsCourts : {false, true}) {
        OptionsFichierDAS options = sender();
        options.blocsCourts = blocsCourts;
        const FichierDAS file = BDAS_G_ConstruitFichier(options);
        const QByteArray both = BDAS_G_AjouteAuFichier(file.contenu, file, blocsCourts);
        EXPECT_EQ(both.size(), 2 * file.contenu.size() - (blocsCourts ? 0 : 2 * 128));
        EXPECT_TRUE(both.endsWith(file.contenu.last(1000)));
        EXPECT_TRUE(BDAS_G_AjouteAuFichier(file.contenu, file, !blocsCourts).isEmpty());
        // Once its address is corrected, it still is the declaration of this company.
        const auto company = openFile<F_PSC>();
        ASSERT_TRUE(hasRecord(SPREMIERE(company, 1)));
        company->PS_Adr.Rue1 = blocsCourts ? "2 RUE NEUVE" : "1 RUE NEUVE";
        ASSERT_TRUE(written(SMODIFIER(company)));
        SocieteCourante->DonnePSC().Charge();
        const FichierDAS corrected = BDAS_G_ConstruitFichier(options);
        EXPECT_NE(corrected.contenu, file.contenu);
        EXPECT_TRUE(corrected.estDans(file.contenu));
        if (!blocsCourts) {
            std::map<QByteArray, int> kinds;
            for (const Read& record : readBlocks(both))
                ++kinds[record.kind];
            EXPECT_EQ(kinds["005"] + kinds["995"], 2);
            EXPECT_EQ(kinds["010"], 2);
        }
    }
}

TEST_F(DasFile, NamesWhoHasNoNumber)
{
    const auto fiches = openFile<F_RENSSAL>();
    ASSERT_TRUE(hasRecord(SPREMIERE(fiches, 1)));
    fiches->FP_Secu_.Numero.clear();
    ASSERT_TRUE(written(SMODIFIER(fiches)));
    const FichierDAS file = BDAS_G_ConstruitFichier(sender());
    EXPECT_TRUE(std::ranges::any_of(file.remarques, [](const RemarqueFichierDAS& remark) {
        return remark.qui == "0001 AUBRY" && remark.texte.contains("N° de Sécurité sociale");
    }));
    EXPECT_TRUE(file.contenu.contains("0001      00000  000000"));
}

TEST_F(DasFile, NamesASiteThatEmployedNobody)
{
    const auto sites = openFile<F_DAS2>();
    ASSERT_TRUE(hasRecord(SDERNIERE(sites, 1)));
    sites->DE_TypeDas = 2;
    ASSERT_TRUE(written(SMODIFIER(sites)));
    const auto employees = openFile<F_DAS>();
    for (const F_DAS& das : records(employees, 1)) {
        if (das.ET_Etablissement == sites->ET_Code) {
            ASSERT_TRUE(written(SDETRUIRE(employees)));
        }
    }
    const FichierDAS file = BDAS_G_ConstruitFichier(sender());
    EXPECT_EQ(file.etablissements, 1);
    EXPECT_TRUE(std::ranges::any_of(file.remarques, [&](const RemarqueFichierDAS& remark) {
        return remark.qui.startsWith(sites->ET_Code.text().trimmed()) &&
               remark.texte.contains("aucun salarié");
    }));
}

TEST_F(DasFile, DeclaresThePayrollTaxAtAHeadOfficeThatEmploysNobody)
{
    constexpr double tax = 53620;
    const auto sites = openFile<F_DAS2>();
    DAS_PrepareCleEtablissement(sites, "   1");
    ASSERT_TRUE(found(SCHERCHER(sites, 1)));
    sites->DE_TaxeSalaire = tax;
    sites->DE_TypeDas = 2;
    ASSERT_TRUE(written(SMODIFIER(sites)));
    const auto employees = openFile<F_DAS>();
    for (const F_DAS& das : ravo::records(employees, 1)) {
        if (das.ET_Etablissement == sites->ET_Code) {
            ASSERT_TRUE(written(SDETRUIRE(employees)));
        }
    }
    const auto records = readBlocks(BDAS_G_ConstruitFichier(sender()).contenu);
    EXPECT_EQ(sum(records, "300", 311, 12), tax);
    EXPECT_EQ(sum(records, "310", 328, 12), tax);
}

// Nobody is left out for want of a part, and no part is that of an earlier year or month.
TEST_F(DasFile, IsRefusedWhenAPartIsMissingOrOld)
{
    ASSERT_TRUE(BDAS_G_ConstruitFichier(sender()).refus.isEmpty());
    const auto sites = openFile<F_DAS2>();
    {
        const Transaction undone;
        ASSERT_TRUE(hasRecord(SDERNIERE(sites, 1)) && written(SDETRUIRE(sites)));
        const FichierDAS file = BDAS_G_ConstruitFichier(sender());
        EXPECT_TRUE(file.refus.contains("0015")) << file.refus.toStdString();
    }
    {
        const Transaction undone;
        const auto parametres = openFile<F_DAS0>();
        ASSERT_TRUE(hasRecord(SPREMIERE(parametres, 1)));
        parametres->D0_FinPeriode = JourDepuisDate(30, 11, 2026);
        ASSERT_TRUE(written(SMODIFIER(parametres)));
        ASSERT_EQ(
            DAS_X2_PrepareDeclaration({.partie = PartieDAS::Salaries, .deposant = "   1"}).issue,
            BilanDAS::Preparee);
        const FichierDAS file = BDAS_G_ConstruitFichier(sender());
        EXPECT_TRUE(file.refus.contains("Les établissements")) << file.refus.toStdString();
    }
    ASSERT_TRUE(openNextMonth());
    ASSERT_EQ(
        DAS_X2_PrepareDeclaration({.partie = PartieDAS::Etablissements, .deposant = "   1"}).issue,
        BilanDAS::Preparee);
    const FichierDAS file = BDAS_G_ConstruitFichier(sender());
    EXPECT_TRUE(file.refus.contains("Les salariés") && file.refus.contains("Les honoraires"))
        << file.refus.toStdString();
}

TEST_F(DasFile, KeepsItsYearOnceJanuaryIsOpen)
{
    const QByteArray before = BDAS_G_ConstruitFichier(sender()).contenu;
    EXPECT_EQ(anneesAvantADeclarer(), 0);
    ASSERT_TRUE(openNextMonth());
    EXPECT_EQ(BDAS_G_ConstruitFichier(sender()).contenu, before);
    EXPECT_EQ(anneesAvantADeclarer(), 1);
    ASSERT_EQ(DAS_X2_PrepareDeclaration({.anneesAvant = 1, .deposant = "   1"}).issue,
              BilanDAS::Preparee);
    EXPECT_EQ(BDAS_G_ConstruitFichier(sender()).contenu, before) << "it is made again";
}

TEST(AnnualFilesOnAServer, AreTheSame)
{
    RecordedInteraction user;
    std::array<QByteArray, 2> files;
    for (const bool served : {false, true}) {
        std::optional<SqlServer> server;
        if (served)
            server.emplace();
        const OpenSample sample{SampleCompany::Annual};
        EXPECT_EQ(DAS_X2_PrepareDeclaration({.deposant = "   1"}).issue, BilanDAS::Preparee);
        constexpr int fund = 2;
        EXPECT_EQ(CRC_X_LancePreparation({.caisse = fund}).issue, BilanDAS::Preparee);
        for (const QByteArray& file :
             {BDAS_G_ConstruitFichier({.siret = "12345678900012"}).contenu,
              BDAS_G_ConstruitFichier({.blocsCourts = true, .siret = "12345678900012"}).contenu,
              BCRC_G_ConstruitFichier({.caisse = fund}).contenu}) {
            EXPECT_FALSE(file.isEmpty());
            files[served] += file;
        }
    }
    EXPECT_EQ(files[1], files[0]);
}

TEST_F(DasFile, ShortBlocksAreWiderByTheirYears)
{
    OptionsFichierDAS options = sender();
    options.blocsCourts = true;
    options.support = 1;
    const FichierDAS file = BDAS_G_ConstruitFichier(options);
    ASSERT_EQ(file.refus, "");
    ASSERT_EQ(file.contenu.size() % 672, 0);
    EXPECT_EQ(file.contenu.size() / 672, 1 + 2 + 21 + 1 + 2 + 1);
    EXPECT_EQ(file.contenu.mid(19, 2), "00");
    EXPECT_EQ(file.contenu.mid(232, 3), "00G");
    EXPECT_EQ(file.contenu[383], 'E');
    const QByteArray site = file.contenu.mid(672, 672);
    EXPECT_EQ(site.mid(16, 4), "2026");
    EXPECT_THAT(site.mid(370, 4).toStdString(), ::testing::MatchesRegex("[IN]{4}"));
    for (const RemarqueFichierDAS& remark : file.remarques)
        EXPECT_LT(remark.gravite, 3) << qPrintable(remark.qui + " : " + remark.texte);
}

TEST_F(DasFile, DeclaresWhatWasCorrectedAndTakenBack)
{
    const auto das = openFile<F_DAS>();
    constexpr int byMatricule = 4;
    ASSERT_TRUE(hasRecord(SPREMIERE(das, byMatricule)));
    const double gross = das->DS_Assiette;
    das->DS_Assiette = -1500;
    ASSERT_TRUE(written(SMODIFIER(das)));
    const auto records = readBlocks(BDAS_G_ConstruitFichier(sender()).contenu);
    EXPECT_EQ(sum(records, "202", 354, 7), 1500);
    EXPECT_EQ(sum(records, "302", 23, 12), 1500);
    EXPECT_EQ(sum(records, "312", 40, 12), 1500);
    EXPECT_EQ(sum(records, "200", 354, 7), sum(records, "310", 40, 12));
    EXPECT_GT(gross, 0);

    // An amount that would lose its last digits stops the file.
    das->DS_Assiette = 123456789;
    ASSERT_TRUE(written(SMODIFIER(das)));
    EXPECT_THAT(BDAS_G_ConstruitFichier(sender()).refus.toStdString(),
                ::testing::HasSubstr("123456789"));
}

// In the establishment that taxes him for all, or in each when his record names none.
TEST_F(DasFile, DeclaresTheTaxedPayOfWhoMovedOnce)
{
    constexpr double part = 1000;
    for (const auto& [first, second] : {std::pair(1, 2), {2, 3}, {2, 2}}) {
        SCOPED_TRACE(10 * first + second);
        const auto das = openFile<F_DAS>();
        int stays = 0;
        for (F_DAS& line : ravo::records(das, 1)) {
            const bool moved = line.SA_Matricule == "0015";
            line.DS_BaseImposableTaux1 = moved ? part : 0;
            if (moved)
                line.DS_AgglomerantPayeur = Byte(stays++ == 0 ? first : second);
            ASSERT_TRUE(written(SMODIFIER(das)));
        }
        ASSERT_EQ(stays, 2);
        const auto records = readBlocks(BDAS_G_ConstruitFichier(sender()).contenu);
        EXPECT_EQ(sum(records, "200", 509, 7), 2 * part);
        EXPECT_EQ(sum(records, "200", 509, 7), sum(records, "310", 148, 12));
    }
}

TEST_F(DasFile, ReplacesTheEarlierFileOrLeavesIt)
{
    const FichierDAS file = BDAS_G_ConstruitFichier(sender());
    SocieteCourante->DonnePAI().FixeAnneeEnCours(2027); // the next year is open
    EXPECT_EQ(BDAS_G_ConstruitFichier(sender()).contenu, file.contenu);
    EXPECT_THAT(BDAS_G_CheminFichier(false).toStdString(), ::testing::EndsWith("DADS26.TXT"));
    const QString absent = productPath("ABSENT/DADS26.TXT");
    EXPECT_NE(BDAS_G_EcritFichier(file.contenu, absent, false).echec, "");
    const auto parametres = openFile<F_DAS0>();
    ASSERT_TRUE(hasRecord(SPREMIERE(parametres, 1)));
    EXPECT_EQ(parametres->DO_.DateHeure[7].date, 0);

    const QString path = productPath("DADS26.TXT");
    EXPECT_EQ(BDAS_G_EcritFichier(file.contenu, path, false).echec, "");
    QFile written(path);
    ASSERT_TRUE(written.open(QIODevice::ReadOnly));
    EXPECT_EQ(written.readAll(), file.contenu);
    ASSERT_TRUE(hasRecord(SPREMIERE(parametres, 1)));
    EXPECT_NE(parametres->DO_.DateHeure[7].date, 0);
}

// A medium that takes no larger file, until the user gives another.
class SmallMedium : public RecordedInteraction {
public:
    explicit SmallMedium(rlim_t size)
    {
        std::signal(SIGXFSZ, SIG_IGN);
        ::getrlimit(RLIMIT_FSIZE, &usual_);
        const rlimit small{size, usual_.rlim_max};
        ::setrlimit(RLIMIT_FSIZE, &small);
    }
    ~SmallMedium() { ::setrlimit(RLIMIT_FSIZE, &usual_); }

    std::optional<QString> chooseFile(const FileRequest& request) override
    {
        ::setrlimit(RLIMIT_FSIZE, &usual_);
        return RecordedInteraction::chooseFile(request);
    }

private:
    rlimit usual_;
};

TEST_F(DasFile, GoesOnAnotherMediumAfterAWholeRecord)
{
    const QByteArray content = BDAS_G_ConstruitFichier(sender()).contenu;
    const QString paths[] = {productPath("A.TXT"), productPath("B.TXT")};
    const auto read = [](const QString& path) {
        QFile file(path);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    };
    {
        SmallMedium refused(content.size() * 2 / 3);
        EXPECT_NE(BDAS_G_EcritFichier(content, paths[0], false).echec, "");
        EXPECT_FALSE(QFile::exists(paths[0]));
    }
    SmallMedium medium(content.size() * 2 / 3);
    medium.answers = {Reponse::Oui};
    medium.file = paths[1];
    const EcritureVolumes done = BDAS_G_EcritFichier(content, paths[0], false);
    EXPECT_EQ(done.echec, "");
    EXPECT_EQ(done.volumes, 2);
    EXPECT_EQ(read(paths[0]) + read(paths[1]), content);
    EXPECT_EQ(read(paths[1]).mid(7, 1), "1");
}

} // namespace
} // namespace ravo::test

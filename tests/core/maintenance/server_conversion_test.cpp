// The sample company goes to a private PostgreSQL server, with every identifier.
#include "core/maintenance/conversion/server_conversion.h"

#include "core/database/company/bases.h"
#include "core/database/company/whole_copy.h"
#include "core/database/sql/server/installation.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/company_folders.h"
#include "core/datamodel/company/company_opening.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/records/dictionary.h"
#include "core/maintenance/conversion/company_files.h"
#include "core/maintenance/conversion/reduced_edition.h"
#include "core/payroll/entry/batch_calculation.h"
#include "core/payroll/payslips/duplicate_store.h"
#include "core/runtime/file_names.h"
#include "support/core/child_process.h"
#include "support/core/recorded_interaction.h"
#include "support/core/sandbox.h"
#include "support/sample/sample_fixture.h"

#include <QDirIterator>
#include <csignal>
#include <gmock/gmock.h>
#include <sys/wait.h>
#include <unistd.h>

namespace ravo::test {
namespace {

using ::testing::HasSubstr;
using ::testing::IsEmpty;
using ::testing::SizeIs;

const QString secret = "Sésame; ouvre-toi";

// Every record of a company, by file and number.
std::map<QString, QByteArray> recordsOf(const QString& path)
{
    ScopedBases bases;
    EXPECT_TRUE(openBases(&bases, path)) << path.toStdString();
    std::map<QString, QByteArray> all;
    for (const TableDescription* table : companyDictionary().tables) {
        const RecordFile file;
        EXPECT_TRUE(openTable(&bases, file, *table));
        for (SPREMIERE(file, 0); hasRecord(file.status()); SAVANCER(file, 0))
            all[QString("%1 %2")
                    .arg(QByteArrayView(table->name).toByteArray())
                    .arg(file.recordNumber())] =
                QByteArray(reinterpret_cast<const char*>(file.buffer().data()),
                           qsizetype(file.buffer().size()));
        EXPECT_EQ(file.status(), Status::None);
    }
    return all;
}

template <DictionaryRecord R>
int createAndDelete(const File<R>& file, auto change, auto number)
{
    SDERNIERE(file, 0);
    change(*file);
    EXPECT_TRUE(written(SCREER(file)));
    const int given = number(*file);
    EXPECT_TRUE(written(SDETRUIRE(file)));
    return given;
}

// What February's payslips come to, calculated there.
std::map<QString, QByteArray> februaryOf(const QString& path)
{
    EXPECT_TRUE(openCompany(path));
    {
        FileOwner owner;
        ContexteLot lot;
        CalculParLot calcul(owner, lot);
        for ([[maybe_unused]] const F_SAL& salarie : records(owner.files().add<F_SAL>(), 1))
            calcul.BCAL_G_CalculeSalarie();
        EXPECT_GT(calcul.finish().calcules, 15);
    }
    closeCompany();
    std::map<QString, QByteArray> payslips = recordsOf(path);
    std::erase_if(payslips, [](const auto& record) {
        return !record.first.startsWith("F_BNSSAL") && !record.first.startsWith("F_COTSAL") &&
               !record.first.startsWith("F_CUMSAL");
    });
    return payslips;
}

int statementsLeft = 0;

// Runs the action in a copy of this process that is killed before that statement. False when it
// ended first.
bool killedAtStatement(int rank, const std::function<bool()>& action)
{
    const pid_t child = ::fork();
    if (child == 0) {
        statementsLeft = rank;
        setStatementProbe([] {
            if (--statementsLeft == 0)
                std::raise(SIGKILL);
            return true;
        });
        ::_exit(action() ? 0 : 1);
    }
    int status = 0;
    EXPECT_EQ(::waitpid(child, &status, 0), child);
    EXPECT_TRUE(WIFSIGNALED(status) || status == 0) << "the conversion failed by itself";
    return WIFSIGNALED(status);
}

class ServerConversion : public ::testing::Test {
protected:
    ServerConversion()
    {
        provideSample(SampleCompany::Demo);
        EXPECT_TRUE(openCompany(source));
        // Numbers that were given once must never be given again.
        lastEmployee_ = giveEmployeeNumber();
        lastModel_ = createAndDelete(
            openFile<F_BMOD>(),
            [](F_BMOD& model) {
                model.BM_Code = 9999;
                model.BM_CompteurNumero = 0;
            },
            [](const F_BMOD& model) { return int(model.BM_CompteurNumero); });
        closeCompany();
        before_ = recordsOf(source);
        server_.emplace();
        server_->runSql("postgres", "CREATE ROLE paie SUPERUSER LOGIN PASSWORD '" + secret + "'");
        ADO_InitialiseBase(server_->connectionItems().GSOC_ChaineAvecMotDePasse("paie", secret));
    }
    ~ServerConversion() override { closeCompany(); }

    static int giveEmployeeNumber()
    {
        return createAndDelete(
            openFile<F_SAL>(),
            [](F_SAL& salarie) {
                salarie.SA_Matricule = "PARTI";
                salarie.SA_CompteurNumero = 0;
            },
            [](const F_SAL& salarie) { return int(salarie.SA_CompteurNumero); });
    }

    bool convert(const QString& target, bool corrige = true)
    {
        return converter_.Connect() &&
               converter_.Convertit({.source = source, .cible = target, .corrigeErreurs = corrige},
                                    [this](Avancee avancee) { last_ = avancee; });
    }

    std::string errors() const { return converter_.erreurs().join('\n').toStdString(); }

    RecordedInteraction user_;
    const OnTheEngine engine_;
    const QString source = sampleCompanyPath();
    std::optional<SqlServer> server_;
    std::map<QString, QByteArray> before_;
    int lastEmployee_ = 0;
    int lastModel_ = 0;
    TConvertRvbToSql converter_;
    std::optional<Avancee> last_;
};

TEST_F(ServerConversion, InPlaceKeepsEveryRecordNumberAndDuplicate)
{
    QStringList duplicates;
    for (const QString& name :
         QDir(QString(source).replace(".RVB", ".DUPLICATA")).entryList({"*.DUP"}))
        duplicates << name;
    ASSERT_FALSE(duplicates.isEmpty());
    ASSERT_TRUE(convert(source)) << errors();
    EXPECT_EQ(last_, Avancee::DonneesTransferees);
    EXPECT_EQ(recordsOf(source), before_);
    EXPECT_EQ(recordsOf(cheminTravail(source)), before_) << "the former company is whole";

    for (QDirIterator files(TConvertRvbToSql::ConversionFolder(source, source), QDir::Files);
         files.hasNext();) {
        QFile file(files.next());
        ASSERT_TRUE(file.open(QIODevice::ReadOnly));
        EXPECT_FALSE(file.readAll().contains("ouvre-toi")) << file.fileName().toStdString();
    }

    ASSERT_TRUE(openCompany(source));
    EXPECT_TRUE(GSOC_ModeSQL());
    for (const QString& name : duplicates)
        EXPECT_TRUE(readDuplicata(name.left(4).toInt(), name.mid(4, 4).toInt()))
            << name.toStdString();
    EXPECT_EQ(giveEmployeeNumber(), lastEmployee_ + 1);
    closeCompany();
    EXPECT_EQ(februaryOf(source), februaryOf(cheminTravail(source)));
    ASSERT_FALSE(convert(source));
    EXPECT_THAT(errors(), HasSubstr("déjà sur un serveur"));
}

TEST_F(ServerConversion, AnOddNameGoesToANewCompanyAndTheSourceStays)
{
    const QString target = QFileInfo(source).path() + "/l'été; x.RVB";
    writeFile(companyFolderOf(source) + "PHOTO/1.jpg", "photo");
    ASSERT_TRUE(convert(target)) << errors();
    EXPECT_EQ(contentOf(companyFolderOf(target) + "PHOTO/1.jpg"), "photo");
    EXPECT_EQ(recordsOf(target), before_);
    EXPECT_EQ(recordsOf(source), before_);

    // Its database is a company now: no later run may replace it.
    QFile::remove(target);
    EXPECT_FALSE(convert(target));
    EXPECT_THAT(errors(), HasSubstr("existe déjà"));

    // The way back: an engine file again, with the same numbers.
    ASSERT_TRUE(convert(source)) << errors();
    ASSERT_TRUE(openCompany(source));
    {
        CopieDeSociete copy("RETOUR.RVB");
        ASSERT_TRUE(copy && copy.publish());
    }
    closeCompany();
    ADO_LibereBase();
    EXPECT_EQ(recordsOf("RETOUR.RVB"), before_);
    ASSERT_TRUE(openCompany("RETOUR.RVB"));
    EXPECT_EQ(giveEmployeeNumber(), lastEmployee_ + 1);
}

TEST_F(ServerConversion, ACompanyThatIsOpenElsewhereIsNotReplacedAndKeepsItsDocuments)
{
    const QString target = QFileInfo(source).path() + "/AUTRE.RVB";
    ASSERT_TRUE(QFile::copy(source, target));
    const QStringList documents = {companyFolderOf(target) + "PHOTO/1.jpg",
                                   duplicatesFolderOf(target) + "/00010001.DUP"};
    for (const QString& document : documents)
        writeFile(document, "à eux");
    const ChildProcess colleague([&](const auto& ready) {
        ScopedBases bases;
        if (openBases(&bases, target))
            ready();
    });
    ASSERT_TRUE(colleague.isReady());
    EXPECT_FALSE(convert(target));
    EXPECT_THAT(errors(), HasSubstr("Un autre utilisateur travaille"));
    EXPECT_EQ(recordsOf(target), before_);
    for (const QString& document : documents)
        EXPECT_EQ(contentOf(document), "à eux") << document.toStdString();
}

TEST_F(ServerConversion, WhatTheServerRefusesIsSetAsideOrStopsTheRun)
{
    ADO_LibereBase();
    ASSERT_TRUE(openCompany(source));
    const auto personnel = openFile<F_RENSSAL>();
    SDERNIERE(personnel, 0);
    personnel->SA_No_Salarie = 999;
    personnel->SA_Matricule = "PERDU";
    ASSERT_TRUE(written(SCREER(personnel)));
    const auto tables = openFile<F_TAB>();
    SDERNIERE(tables, 0);
    tables->TA_TypeTable = 99;
    ASSERT_TRUE(written(SCREER(tables)));
    closeCompany();
    ADO_InitialiseBase(server_->connectionItems());

    EXPECT_FALSE(convert(source, false));
    EXPECT_THAT(converter_.erreurs(), SizeIs(2));
    EXPECT_THAT(errors(), HasSubstr("999"));
    EXPECT_FALSE(serverOfCompany(source));

    ASSERT_TRUE(convert(source)) << errors();
    EXPECT_THAT(converter_.ecartes(), SizeIs(2));
    EXPECT_EQ(recordsOf(source), before_);
}

TEST_F(ServerConversion, AfterAStopOrAKillTheCompanyIsAsBeforeAndTheNextTrySucceeds)
{
    server_->stopServer();
    EXPECT_FALSE(convert(source));
    EXPECT_THAT(user_.messages, SizeIs(1)) << "he knows that there is no server";
    server_->startServer();
    EXPECT_EQ(recordsOf(source), before_);

    // Somebody's own file of that name stays.
    const QString former = cheminTravail(source);
    writeFile(former, "à moi");
    EXPECT_FALSE(convert(source));
    EXPECT_THAT(errors(), HasSubstr("TRAVAIL_DEMO.RVB"));
    EXPECT_EQ(contentOf(former), "à moi");
    QFile::remove(former);

    int kills = 0;
    for (int rank = 1; killedAtStatement(rank, [&] { return convert(source); }); rank *= 3) {
        ++kills;
        EXPECT_EQ(recordsOf(source), before_) << "killed at statement " << rank;
        if (kills == 4) { // as if that had been just before the company's file changes
            const QString state =
                TConvertRvbToSql::ConversionFolder(source, source) + "/CONVERSION.TXT";
            writeFile(state, contentOf(state).replace("commencee", "remplacement"));
            EXPECT_TRUE(QFile::copy(source, former));
        }
    }
    EXPECT_GT(kills, 5);
    EXPECT_EQ(recordsOf(source), before_);
}

} // namespace
} // namespace ravo::test

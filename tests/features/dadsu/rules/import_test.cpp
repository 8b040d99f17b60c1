// The declaration of the sample company fills an empty one.
#include "annual_company.h"
#include "core/datamodel/company/company_opening.h"
#include "core/datamodel/tables/lookups.h"
#include "core/maintenance/company/company_creation.h"
#include "core/session/rights.h"
#include "features/dadsu/rules/file/declaration_file.h"
#include "features/dadsu/rules/file/declaration_import.h"
#include "features/dadsu/rules/records/F_TDU_DECLARATION.h"
#include "support/core/child_process.h"
#include "support/core/sandbox.h"
#include "support/database/write_faults.h"

#include <QScopedValueRollback>

namespace ravo::test {
namespace {

using ::testing::IsEmpty;
using ::testing::SizeIs;

class DeclarationImport : public AnnualCompany {
protected:
    DeclarationImport()
    {
        EXPECT_EQ(generate(yearToDeclare()), 0);
        EXPECT_EQ(
            writeFichierDADSU(das, all<F_TDU_DECLARATION>().back().IdDeclaration, "dadsu.txt"), "");
        closeCompany();
        const QString path = QDir::current().filePath("VIDE.RVB");
        EXPECT_TRUE(createCompany(path, {.raison = "Vide"}));
        EXPECT_TRUE(openCompany(path));
    }

    static std::map<QString, F_RENSSAL> employees()
    {
        std::map<QString, F_RENSSAL> found;
        for (const F_RENSSAL& each : records(openFile<F_RENSSAL>(), 1))
            found.emplace(each.SA_Matricule, each);
        return found;
    }
};

TEST_F(DeclarationImport, GivesItsSitesAndEmployeesOnce)
{
    const ImportDADSU first = importeDADSU("dadsu.txt");
    EXPECT_FALSE(first.refuse) << first.rapport.join('\n').toStdString();
    EXPECT_EQ(first.salaries, 20) << first.rapport.join('\n').toStdString();
    const auto staff = employees();
    ASSERT_THAT(staff, SizeIs(20));
    const F_RENSSAL& sophie = staff.at("0005");
    EXPECT_EQ(sophie.FP_Identite_.Nom, "DELORME");
    EXPECT_EQ(sophie.FP_Identite_.NomJeuneFille, "MARCHAND");
    EXPECT_EQ(sophie.FP_Secu_.Cle, "40");
    EXPECT_EQ(sophie.FP_Naissance_.Date, JourDepuisDate(19, 9, 1983));
    EXPECT_EQ(sophie.FP_InfosDADSU_.CaractActivite, 1) << "part time";
    EXPECT_NEAR(sophie.FP_DadsCRC_.DureeNombre.value(), 121.33, 0.02);
    EXPECT_NE(staff.at("0013").FP_Etab_.Code, staff.at("0001").FP_Etab_.Code);
    EXPECT_EQ(staff.at("0013").FP_InfosDADSU_.SiretLieuDeTrav, "99912345800021");
    EXPECT_EQ(parametresSociete().PS_Siret, "99912345800013");
    EXPECT_TRUE(first.rapport.join('\n').contains("n'existe pas : 3222")) << "its agreement";

    const ImportDADSU second = importeDADSU("dadsu.txt");
    EXPECT_EQ(second.salaries, 0);
    EXPECT_EQ(second.misAJour, 20) << second.rapport.join('\n').toStdString();
    EXPECT_THAT(employees(), SizeIs(20));
}

TEST_F(DeclarationImport, FindsByHerNameWhoIsDeclaredBeforeSheHasANumber)
{
    const QByteArray whole = contentOf("dadsu.txt");
    ASSERT_EQ(importeDADSU("dadsu.txt").salaries, 20);
    const QString number = employees().at("0005").FP_Secu_.Numero;
    ASSERT_EQ(whole.count(number.toLatin1()), 1);
    writeFile("early.txt", QByteArray(whole).replace(number.toLatin1(), "2999999999999"));

    const auto fiches = openFile<F_RENSSAL>();
    for (const bool numbered : {true, false}) {
        for (const char* file : {"early.txt", "early.txt", "dadsu.txt"}) {
            const ImportDADSU again = importeDADSU(file);
            EXPECT_EQ(again.misAJour, 20) << file << again.rapport.join('\n').toStdString();
            EXPECT_EQ(employees().at("0005").FP_Secu_.Numero,
                      numbered || file == std::string("dadsu.txt") ? number : "");
        }
        for (const F_RENSSAL& each : records(fiches, 1)) {
            if (each.SA_Matricule == "0005")
                break;
        }
        fiches->FP_Secu_.Numero = "";
        ASSERT_TRUE(written(SMODIFIER(fiches)));
    }
    EXPECT_THAT(employees(), SizeIs(20));
}

TEST_F(DeclarationImport, ReplacesAnotherCompanysIdentityOnlyWhenAsked)
{
    const auto site = openFile<F_ETA>();
    const auto readMain = [&] {
        EXPECT_TRUE(ChercheEtablissement(site, parametresSociete().ET_Etablissement));
    };
    readMain();
    site->ET_SIREN = "123456782";
    site->ET_NIC = "00011";
    ASSERT_TRUE(written(SMODIFIER(site)));
    user.messages.clear();
    for (const int answer : {Reponse::Non, Reponse::Oui}) {
        user.answers = {answer};
        EXPECT_FALSE(importeDADSU("dadsu.txt").refuse);
        readMain();
        EXPECT_EQ(site->ET_SIREN, answer == Reponse::Oui ? "999123458" : "123456782");
    }
    importeDADSU("dadsu.txt"); // its own by now
    EXPECT_THAT(user.messages, SizeIs(2));
}

TEST_F(AnnualCompany, IsAsItWasAfterReadingItsOwnDeclaration)
{
    const auto staff = [] {
        std::map<QString, QByteArray> found;
        for (F_RENSSAL each : records(openFile<F_RENSSAL>(), 1)) {
            each.FP_ModiFiche_ = {}; // who wrote it last
            found[each.SA_Matricule] = QByteArray(reinterpret_cast<const char*>(&each), sizeof each)
                                           .mid(sizeof(RecordPosition));
        }
        return found;
    };
    // A husband may bear the name of his wife.
    const auto fiches = openFile<F_RENSSAL>();
    for (F_RENSSAL each : records(openFile<F_RENSSAL>(), 1)) {
        if (each.SA_Matricule != "0006")
            continue;
        each.FP_Identite_.NomJeuneFille = "MARTIN";
        *fiches = each;
        ASSERT_TRUE(written(SMODIFIER(fiches)));
    }
    const auto before = staff();
    EXPECT_EQ(generate(yearToDeclare()), 0);
    EXPECT_EQ(writeFichierDADSU(das, all<F_TDU_DECLARATION>().back().IdDeclaration, "own.txt"), "");
    EXPECT_EQ(importeDADSU("own.txt").misAJour, 20);
    for (const auto& [code, record] : staff())
        EXPECT_TRUE(record == before.at(code)) << code.toStdString();
}

TEST_F(AnnualCompany, ReadsItsDeclarationIntoTheRightRecordsAndOnlyThose)
{
    const auto fiches = openFile<F_RENSSAL>();
    const auto read = [&](const char* matricule) {
        for (const F_RENSSAL& each : records(fiches, 1)) {
            if (each.SA_Matricule == matricule)
                return each;
        }
        return F_RENSSAL();
    };
    // The second contract of somebody who came back.
    const auto number = read("0001").FP_Secu_;
    read("0002");
    fiches->FP_Secu_ = number;
    ASSERT_TRUE(written(SMODIFIER(fiches)));
    EXPECT_EQ(generate(yearToDeclare()), 0);
    EXPECT_EQ(writeFichierDADSU(das, all<F_TDU_DECLARATION>().back().IdDeclaration, "own.txt"), "");
    for (const char* matricule : {"0001", "0002", "0003", "0004"}) {
        read(matricule);
        fiches->FP_Identite_.Prenom = "X";
        ASSERT_TRUE(written(SMODIFIER(fiches)));
    }

    const auto salaries = openFile<F_SAL>();
    PrepareCleSalarie(salaries, "0004");
    ASSERT_TRUE(found(SCHERCHER(salaries, 1)));
    salaries->SA_Confidentialite = 3;
    ASSERT_TRUE(written(SMODIFIER(salaries)));
    const QScopedValueRollback rights(currentRights());
    currentRights().set(11702, 0x0001);
    ChildProcess other([](const auto& ready) {
        const QString path = GSOC_CheminBase();
        closeCompany(); // for locks of its own
        ASSERT_TRUE(openCompany(path));
        const auto salarie = openFile<F_SAL>();
        PrepareCleSalarie(salarie, "0003");
        if (found(SCHERCHER(salarie, 1)) && SLOCK(salarie) == Status::Done)
            ready();
    });
    ASSERT_TRUE(other.isReady());
    EXPECT_EQ(importeDADSU("own.txt").misAJour, 18);
    EXPECT_EQ(read("0001").FP_Identite_.Prenom, "HELENE");
    EXPECT_EQ(read("0002").FP_Identite_.Prenom, "KARIM");
    EXPECT_EQ(read("0003").FP_Identite_.Prenom, "X");
    EXPECT_EQ(read("0004").FP_Identite_.Prenom, "X");
}

TEST_F(DeclarationImport, IsAllOrNothing)
{
    const QByteArray whole = contentOf("dadsu.txt");
    const auto refuses = [](const QByteArray& content) {
        QFile file("faulty.txt");
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(content);
        file.close();
        const ImportDADSU result = importeDADSU("faulty.txt");
        EXPECT_THAT(employees(), IsEmpty());
        return result.refuse && !result.rapport.isEmpty();
    };
    EXPECT_TRUE(refuses(whole.left(whole.size() / 2)));
    EXPECT_TRUE(refuses("une lettre\r\n"));
    EXPECT_TRUE(refuses("S41.G01.00.001,'01012026'\r\n"));
    EXPECT_TRUE(refuses(
        QByteArray(whole).replace("S30.G01.00.009,'14031971'", "S30.G01.00.009,'printemps'")));
    const FailingWrite broken(30);
    EXPECT_TRUE(importeDADSU("dadsu.txt").refuse);
    EXPECT_THAT(employees(), IsEmpty());
}

} // namespace
} // namespace ravo::test

// A new standard plan, installed from a package through the menus.
#include "core/database/company/bases.h"
#include "core/datamodel/records/F_CST.h"
#include "core/maintenance/company/company_creation.h"
#include "core/maintenance/company/company_lists.h"
#include "core/maintenance/company/plan_package.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/platform/archives.h"
#include "core/platform/paths.h"
#include "core/platform/settings.h"
#include "core/runtime/interaction.h"
#include "support/print/printed_pdf.h"
#include "support/program/program_fixture.h"

#include <QTcpServer>
#include <QTcpSocket>

namespace ravo::test {
namespace {

constexpr double newRate = 131;

class PlanPackages : public ProgramTest {
protected:
    PlanPackages()
    {
        QObject::connect(&server_, &QTcpServer::newConnection, &server_, [this] {
            QTcpSocket* socket = server_.nextPendingConnection();
            QObject::connect(socket, &QIODevice::readyRead, socket, [this, socket] {
                asked = socket->readAll().split(' ').value(1);
                socket->write((served.isEmpty() ? "HTTP/1.1 404 x\r\nContent-Length: "
                                                : "HTTP/1.1 200 x\r\nContent-Length: ") +
                              QByteArray::number(served.size()) + "\r\n\r\n" + served);
                socket->disconnectFromHost();
            });
        });
        EXPECT_TRUE(server_.listen(QHostAddress::LocalHost));
        userSettings().setValue("Internet/Serveur",
                                QString("http://127.0.0.1:%1").arg(server_.serverPort()));
    }

    static double rateIn(const TDescripteurBase* base)
    {
        const auto constantes = openFile<F_CST>(base);
        BSEL_D_PoseCleConstante(constantes, "TX_HS25", 0);
        EXPECT_TRUE(found(SCHERCHER(constantes, 1)));
        return constantes->CT_Constante1.value();
    }
    static double standardRate()
    {
        ScopedBases plan;
        EXPECT_TRUE(openPlanStandard(plan));
        return rateIn(&plan);
    }

    // The standard plan with another rate, which this installation does not keep.
    static QByteArray makePackage()
    {
        const QByteArray plan = contentOf(cheminPlanStandard());
        {
            ScopedBases base(FileType::StandardPlan);
            EXPECT_TRUE(openBases(&base, cheminPlanStandard()));
            const auto constantes = openFile<F_CST>(&base);
            BSEL_D_PoseCleConstante(constantes, "TX_HS25", 0);
            EXPECT_TRUE(found(SCHERCHER(constantes, 1)));
            constantes->CT_Constante1 = Operand::ofValue(newRate);
            EXPECT_TRUE(written(SMODIFIER(constantes)));
        }
        writePaquet("nouveau.zip");
        writeFile(cheminPlanStandard(), plan);
        return contentOf("nouveau.zip");
    }

    void installFile(const QByteArray& package)
    {
        writeFile(nomDuPaquet(), package);
        user.file = QDir::current().filePath(nomDuPaquet());
        click("Depuis un fichier");
    }

    // A company is open: the program asks first.
    void click(const QString& button)
    {
        user.click(button);
        EXPECT_THAT(user.boxText(), Says("est ouvert"));
        user.click("Oui");
    }

    // A file that is no plan is first named in a box of its own.
    bool ends(const QString& outcome)
    {
        return user.waitFor([&] {
            if (user.screenNumber() == Boite::Fiche)
                user.press(Qt::Key_Return);
            return user.boxText().contains(outcome);
        });
    }

    QByteArray served;
    QString asked;

private:
    QTcpServer server_;
};

TEST_F(PlanPackages, OneIsInstalledFromADiskOrTheServerAndABadOneChangesNothing)
{
    const double rate = standardRate();
    const QByteArray good = makePackage();
    ASSERT_EQ(standardRate(), rate);
    ASSERT_TRUE(writeArchive("autre.zip", {{"PAIE.SPP", "ceci n'est pas un plan"}}));
    ASSERT_TRUE(writeArchive("dehors.zip", {{"XYZPAIE.SPP", contentOf(cheminPlanStandard())}}));
    const QByteArray outside = contentOf("dehors.zip").replace("XYZ", "../");

    user.command("Mettre à jour le plan standard");
    for (const QByteArray& bad : {good.left(good.size() / 2), outside, contentOf("autre.zip")}) {
        installFile(bad);
        EXPECT_TRUE(ends("inutilisable"));
        served = bad;
        click("Télécharger");
        EXPECT_TRUE(ends("inutilisable"));
        EXPECT_EQ(standardRate(), rate);
    }
    served.clear();
    click("Télécharger");
    EXPECT_TRUE(ends("échoué"));
    EXPECT_EQ(standardRate(), rate);

    served = good;
    click("Télécharger");
    EXPECT_THAT(asked, Says(nomDuPaquet()));
    EXPECT_TRUE(ends("est installé"));
    for (int i = 0; i < 5 && user.screenNumber() != 0; ++i)
        user.press(Qt::Key_Escape);
    EXPECT_EQ(standardRate(), newRate);

    user.run([&] {
        window().root.ROOTUNIT_FermeSociete();
        EXPECT_TRUE(installStandardPlan()); // a later ravo-setup leaves it
        ASSERT_TRUE(createSociete({productPath("NEUVE.RVB"), "Neuve", {}, cheminPlanStandard()}));
        ScopedBases company;
        ASSERT_TRUE(openBases(&company, productPath("NEUVE.RVB")));
        EXPECT_EQ(rateIn(&company), newRate);
    });

    user.run([&] { window().root.ROOTUNIT_OuvreSociete(sampleCompanyPath()); });
    user.command("Mettre à jour le plan standard");
    installFile(good);
    EXPECT_TRUE(ends("est installé"));
}

// A later release replaces the plan unless somebody has changed it.
TEST_F(PlanPackages, ANewReleaseKeepsThePlanThatATransferChangedAndNoOther)
{
    const auto releaseAgain = [&] {
        const QString origin = cheminPlanStandard().replace(".SPP", ".SRC");
        const QByteArray built = contentOf(origin);
        writeFile(origin, "older" + built.mid(built.indexOf(' ')));
        return installStandardPlan();
    };
    const QString company = GSOC_CheminBase();
    user.run([&] {
        window().root.ROOTUNIT_FermeSociete();
        window().root.ROOTUNIT_OuvreSociete(cheminPlanStandard());
    });
    user.command("Constantes");
    user.press(Qt::Key_Escape);
    user.run([&] {
        window().root.ROOTUNIT_FermeSociete();
        EXPECT_TRUE(releaseAgain());
        window().root.ROOTUNIT_OuvreSociete(company);
        const auto constants = openFile<F_CST>();
        BSEL_D_PoseCleConstante(constants, "TX_HS25", 0);
        ASSERT_TRUE(found(SCHERCHER(constants, 1)));
        constants->CT_Constante1 = Operand::ofValue(newRate);
        ASSERT_TRUE(written(SMODIFIER(constants)));
    });

    user.command("Transférer vers un plan de paie");
    user.selectRow("Constantes");
    user.click("Tout marquer");
    user.click("Suivant");
    user.file = cheminPlanStandard();
    user.click("Ajouter");
    user.click("Transférer");
    const PrintedPdf pdf;
    user.click("Lancer");
    ASSERT_TRUE(user.waitFor([&] { return user.screenNumber() == 8210; }));
    user.click("Transférer");
    ASSERT_TRUE(user.waitFor([&] { return !pdf.path().isEmpty(); }));
    user.run([&] {
        window().root.ROOTUNIT_FermeSociete();
        EXPECT_FALSE(releaseAgain());
        EXPECT_EQ(standardRate(), newRate);
    });
}

} // namespace
} // namespace ravo::test

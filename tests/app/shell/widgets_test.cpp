// The widgets that come with the program, on the sample company.
#include "core/database/company/bases.h"
#include "core/database/sql/server/installation.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/platform/paths.h"
#include "core/report-objects/report_kinds.h"
#include "core/session/start_up.h"
#include "core/session/widgets/widget_filter.h"
#include "core/session/widgets/widget_store.h"
#include "features/reports/payroll/items/item_reports.h"
#include "support/core/recorded_interaction.h"
#include "support/core/sandbox.h"
#include "support/features/report_sheet.h"
#include "support/sample/sample_fixture.h"
#include "toolkit/fields/web/page.h"

#include <QDir>
#include <QFile>
#include <QRegularExpression>
#include <QTcpServer>
#include <QTcpSocket>
#include <atomic>
#include <future>
#include <gmock/gmock.h>
#include <thread>

namespace ravo::test {
namespace {

class WidgetsOnAServer : public SqlServer, public ::testing::Test {
protected:
    WidgetsOnAServer()
    {
        QFile::link(dataFolder() + "portal/widgets", productPath("widgets"));
        QDir().mkpath(productPath("Util"));
    }

    // Shows them all; the rank of one by the start of its name.
    static int showAll(TWidgets& widgets, const QString& wanted)
    {
        std::vector<TWidget> all = widgets.tous();
        for (TWidget& widget : all)
            widget.affiche = true;
        widgets.store(std::move(all));
        widgets.connecte(serverOfCompany(GSOC_CheminBase()));
        for (int shown = 0; shown < widgets.nombre(); ++shown) {
            if (widgets.widget(shown)->nom.startsWith(wanted))
                return shown;
        }
        return -1;
    }

    static QString found(TWidgets& widgets, int shown)
    {
        EXPECT_NE(widgets.Actualise(shown), "");
        QFile file(widgets.FichierXML(*widgets.widget(shown)));
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        EXPECT_EQ(file.permissions() & (QFile::ReadGroup | QFile::ReadOther), 0);
        return QString::fromUtf8(file.readAll());
    }

    RecordedInteraction user;
    OpenSample sample;
};

TEST(WidgetStyleSheets, ReadTheirIncludesAndReachNoNetwork)
{
    // It hangs up on whoever asks, who would wait for an answer.
    std::promise<quint16> port;
    std::atomic<int> asked = 0;
    std::jthread network([&](const std::stop_token& end) {
        QTcpServer server;
        port.set_value(server.listen(QHostAddress::LocalHost) ? server.serverPort() : 0);
        constexpr int patienceMs = 50;
        while (!end.stop_requested()) {
            if (server.waitForNewConnection(patienceMs)) {
                ++asked;
                delete server.nextPendingConnection();
            }
        }
    });
    const QByteArray address = "http://127.0.0.1:" + QByteArray::number(port.get_future().get());
    const QByteArray head =
        R"(<xsl:stylesheet version="1.0" xmlns:xsl="http://www.w3.org/1999/XSL/Transform">)";
    writeFile("page.xml", R"(<?xml-stylesheet type="text/xsl" href="page.xsl"?><a><b>7</b></a>)");
    writeFile("mots.xsl", head + R"(<xsl:template name="mot">Bonjour</xsl:template>
                                    </xsl:stylesheet>)");
    writeFile("d7.xml", "<!DOCTYPE a SYSTEM '" + address + "/7'><a>sept</a>");
    writeFile("page.xsl", "<!DOCTYPE x [<!ENTITY e SYSTEM '" + address + "/'>]>" + head +
                              R"x(<xsl:import href="mots.xsl"/><xsl:template match="/"><html><body>
        <xsl:call-template name="mot"/><xsl:value-of select="document(concat('d', a/b, '.xml'))"/>
        &e;</body></html></xsl:template></xsl:stylesheet>)x");
    const PageWeb page = lisPageWeb(QUrl::fromLocalFile(QDir().absoluteFilePath("page.xml")));
    EXPECT_TRUE(page.html.contains("Bonjour"));
    network.request_stop();
    network.join();
    EXPECT_EQ(asked, 0);
}

TEST_F(WidgetsOnAServer, ReadTheCompanyWithinTheUsersLevels)
{
    TWidgets widgets("___", [](int) { return true; });
    const int toCalculate = showAll(widgets, "Bulletins");
    ASSERT_GE(toCalculate, 0);
    for (int shown = 0; shown < widgets.nombre(); ++shown)
        EXPECT_THAT(found(widgets, shown).toStdString(), ::testing::HasSubstr("<ERREUR>0</ERREUR>"))
            << widgets.widget(shown)->nom.toStdString() << "\n"
            << widgets.widget(shown)->derniereRequete.toStdString();

    setWidgetsCourants(&widgets);
    TGBitmapWidgets filter;
    filter.Charge(toCalculate);
    int expected = 0;
    for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
        const bool listed =
            salarie.SA_Etat_Paie == EtatPaie::ACalculer && !salarie.SA_MiseEnSommeil;
        expected += listed;
        EXPECT_EQ(filter.Contient(salarie.SA_CompteurNumero), listed)
            << salarie.SA_Matricule.text().toStdString();
    }
    EXPECT_GT(expected, 0);
    setWidgetsCourants(nullptr);

    TWidgets nobody("___", [](int) { return false; });
    EXPECT_FALSE(found(nobody, showAll(nobody, "Bulletins")).contains("<ROW"));
}

TEST_F(WidgetsOnAServer, NameThoseWhoseContractEndsOrWhoMustSeeTheDoctor)
{
    const QString change = "UPDATE T_SAL SET %1 WHERE MatriculeSalarie = '%2'";
    runSql("DEMO", change.arg("FP_Contrat_DateFint = '2026-04-30'", "0002"));
    runSql("DEMO", change.arg("FP_Medecine_DateVisite = '2021-03-31'", "0003"));
    TWidgets widgets("___", [](int) { return true; });
    const auto names = [&](const QString& widget) {
        const QString page = found(widgets, showAll(widgets, widget));
        static const QRegularExpression first("<ROW[^>]*><COLUMN>([^<]*)");
        QStringList all;
        for (auto row = first.globalMatch(page); row.hasNext();)
            all << row.next().captured(1);
        return all;
    };
    EXPECT_EQ(names("Contrats"), QStringList("BENALI"));
    EXPECT_EQ(names("Visites"), (QStringList{"TESSIER", "CHARPENTIER"})) << "hired in December";
}

TEST_F(WidgetsOnAServer, TellAnArrivalWhoseDepartureIsAlreadyKnown)
{
    const QString change = "UPDATE T_SAL SET FP_Societe_DateDEmbauche = '2026-02-03', "
                           "FP_Societe_DateDepart = '%1' WHERE MatriculeSalarie = '%2'";
    runSql("DEMO", change.arg("2026-06-30", "0002"));
    runSql("DEMO", change.arg("2026-02-20", "0003"));
    TWidgets widgets("___", [](int) { return true; });
    const QString page = found(widgets, showAll(widgets, "Entr"));
    EXPECT_THAT(page.toStdString(), ::testing::HasSubstr(">entrée le 03/02<"));
    EXPECT_THAT(page.toStdString(), ::testing::HasSubstr(">entrée le 03/02, départ le 20/02<"));
}

TEST_F(WidgetsOnAServer, GiveTheGrossOfTheLedger)
{
    TWidgets widgets("___", [](int) { return true; });
    const QString page = found(widgets, showAll(widgets, "Brut"));
    static const QRegularExpression january(R"(>01/2026<.*?>([^<]+)<)");
    const QString gross = january.match(page).captured(1);

    AtStartUp::run();
    const std::unique_ptr<TObjetEditionGA> ledger = createEdition(GenreEdition::LivreDePaie);
    ledger->modePeriode = ModePeriode::Dates;
    ledger->setPeriode({JourDepuisDate(1, 1, 2026), JourDepuisDate(31, 1, 2026)});
    long long company = 0; // its column is the largest
    for (const QStringList& row : sheetOf(*ledger).rows("Total brut")) {
        for (const QString& cell : row.mid(2))
            company = std::max(company, cents(cell));
    }
    EXPECT_GT(company, 0);
    EXPECT_EQ(QString(gross).remove(QRegularExpression("\\D")).toLongLong(), company)
        << page.toStdString();
}

} // namespace
} // namespace ravo::test

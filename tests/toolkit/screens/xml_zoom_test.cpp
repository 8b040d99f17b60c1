#include "support/ui/scenario.h"
#include "toolkit/fields/lists/list_field.h"
#include "toolkit/fields/lists/list_view.h"
#include "toolkit/screens/lists/xml_zoom.h"

#include <QDir>

namespace ravo::test {
namespace {

using testing::ElementsAre;

constexpr int ecranFiche = 952;

struct XmlZoom : testing::Test {
    QString value = "02";
    QString file = "ZOOM\\contrats.xml";
    Scenario user;

    XmlZoom()
    {
        QDir().mkpath("RSC/XML/ZOOM");
        writeFile("RSC/XML/ZOOM/Contrats.XML", R"(<L><C>
            <c PrimaryKey="true" Selected="true"><Caption>Code</Caption></c>
            <c><Caption>Libellé</Caption></c><c Visible="false" Selected="true"/></C>
            <R><r><v>01</v><v>CDI</v><v>a</v></r><r><v>02</v><v>CDD</v><v/></r>
               <r><v>03</v><v>Stage</v><v/></r></R></L>)");
        const auto screen = std::make_shared<ContexteEcran>();
        screen->bind(202, 1, value);
        screen->onField(3, [this](FieldCall& call) {
            return ZoomListeXML(call, {file, "Contrats"});
        });
        user.defineScreen(ecranFiche, R"(<Ecran Title="Fiche">
            <Champ Label="Contrat" LG="5" NoFonction="3" CodeFile="202" CodeChamp="1"/></Ecran>)");
        user.open(ecranFiche, screen);
    }

    void zoom() { user.command(Command{Command::Field, commandeZoom}); }
};

TEST_F(XmlZoom, AnswersTheChosenRowTwiceRunning)
{
    zoom();
    EXPECT_EQ(user.screen().title(), "Contrats");
    EXPECT_EQ(user.currentRow(), "02|CDD");
    EXPECT_FALSE(TList2::find()->view().arrangedByUser());
    user.press(Qt::Key_Down);
    user.press(Qt::Key_Return);
    EXPECT_EQ(value, "03");

    zoom();
    user.selectRow("CDI");
    user.click("Choisir");
    EXPECT_EQ(value, "01a");

    zoom();
    user.selectRow("CDD");
    user.press(Qt::Key_Escape);
    EXPECT_EQ(value, "01a");

    EXPECT_EQ(ChercheValeurListeXML({file}, "01"), (QStringList{"01", "a"}));
    EXPECT_FALSE(ChercheValeurListeXML({file}, "09"));
    EXPECT_FALSE(ChercheValeurListeXML({file}, "01", 5));
}

TEST_F(XmlZoom, AMissingMalformedOrEmptyListGivesNoValue)
{
    writeFile("RSC/XML/ZOOM/bad.xml", "<L><C><c/></C><R><r><v>1</v>");
    for (const char* name : {"ZOOM/absent.xml", "ZOOM/bad.xml"}) {
        file = name;
        zoom();
        EXPECT_THAT(user.takeErrors(), ElementsAre(Says(name)));
        EXPECT_FALSE(ChercheValeurListeXML({file}, "1"));
    }

    writeFile("RSC/XML/ZOOM/bad.xml",
              R"(<L><C><c Selected="true"/><c/></C><R><r><v>1</v></r></R></L>)");
    zoom();
    EXPECT_FALSE(user.enabled("Choisir"));
    user.press(Qt::Key_Return);
    user.press(Qt::Key_Escape);
    EXPECT_EQ(user.screenNumber(), ecranFiche);
    EXPECT_EQ(value, "02");
}

} // namespace
} // namespace ravo::test

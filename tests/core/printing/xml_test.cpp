#include "core/printing/job_fixture.h"

#include "core/printing/output/xml_output.h"
#include "support/core/little_room.h"

#include <QProcess>

namespace ravo::test {
namespace {

class Xml : public JobTest {
protected:
    Xml()
    {
        printHooks().xmlOutput = makeXmlOutput;
        rows = 2;
        values[2] = name;
        useMask("forms text sheet\n"
                "block 1\n  line \"{1.1 integer 3}{1.2 text 250}\"\n"
                "block 2\n  line \"{1.1 integer 3}\"\n");
    }

    static void put(const QString& path, const QByteArray& content)
    {
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(content);
    }

    static QString query(const QString& xpath, const QString& file = "out.XML")
    {
        QProcess lint;
        lint.start("xmllint", {"--xpath", xpath, file});
        EXPECT_TRUE(lint.waitForFinished());
        EXPECT_EQ(lint.exitCode(), 0) << lint.readAllStandardError().toStdString();
        return QString::fromUtf8(lint.readAllStandardOutput()).trimmed();
    }

    const QByteArray definition = "B|0|0|0|0|0|Etat|\r\n"
                                  "B|1|0|0|0|0|Salarie|\r\n"
                                  "A|1|0|1|1|1|rang|\r\n"
                                  "C|1|0|1|1|2|Nom|\n"
                                  "B|2|0|1|0|0|Ligne|\r\n"
                                  "T|2|0|0|1|1|\r\n";
    QString name = "Ré & <Cie>";
};

TEST_F(Xml, ValuesArriveWholeAndEscapedInTheModel)
{
    name += QString(" é&").repeated(70);
    put("etats/ESSAI.RXM", definition);
    put("etats/ESSAI.modele.XML", "<?xml version=\"1.0\"?>\n<Doc>\n</Doc>\n");
    ASSERT_EQ(printTo(destination_code::Xml, "out"), ResultatEdition::Faite);

    EXPECT_EQ(query("string(/Doc/Etat/Salarie[@rang=2]/Nom)"), name);
    EXPECT_EQ(query("string(/Doc/Etat/Salarie[1]/Ligne)"), "1");
    EXPECT_TRUE(contentOf("out.XML").endsWith("<Ligne>2</Ligne></Salarie></Etat></Doc>"));
    EXPECT_TRUE(IMPRESS_DonneFichierXML().endsWith("out.XML"));
}

TEST_F(Xml, ElementsKeepTheOrderOfThePrintAndAJobMayWriteSeveralDocuments)
{
    rows = 4;
    name = " ";
    put("etats/ESSAI.RXM", definition);
    QString last;
    levels[0].choixBlocs = [&] {
        if (row == 4) {
            IMPRESS_NommeFichierXML("suite");
            IMPRESS_FixeResultatXML(last);
        }
        return row == 3 ? Blocs{1, 2} : Blocs{1};
    };
    ASSERT_EQ(printTo(destination_code::Export), ResultatEdition::Faite);
    EXPECT_EQ(query("/Etat"), "<Etat><Salarie rang=\"1\"/><Salarie rang=\"2\"/>"
                              "<Salarie rang=\"3\"><Ligne>3</Ligne></Salarie></Etat>");
    EXPECT_EQ(query("/Etat", "suite.XML"), "<Etat><Salarie rang=\"4\"/></Etat>");
    EXPECT_TRUE(last.endsWith("<Etat><Salarie rang=\"4\"></Salarie></Etat>"));
}

TEST_F(Xml, ABadDefinitionOrAFullDiskFailsTheJobAndLeavesNothing)
{
    put("etats/ESSAI.RXM", definition + "C|1|0|un|1|2|Nom|\r\n");
    EXPECT_EQ(printTo(destination_code::Export), ResultatEdition::Arretee);
    put("etats/ESSAI.RXM", definition);
    {
        const LittleRoom disk(60);
        EXPECT_EQ(printTo(destination_code::Xml), ResultatEdition::Arretee);
    }
    ASSERT_EQ(user.errors.size(), 2);
    EXPECT_TRUE(user.errors[0].contains("ESSAI.RXM"));
    EXPECT_TRUE(user.errors[1].contains("out.XML"));
    EXPECT_THAT(QDir().entryList({"out*"}), ::testing::IsEmpty());
}

} // namespace
} // namespace ravo::test

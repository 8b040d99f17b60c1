#include "core/runtime/texts.h"
#include "core/session/commands.h"
#include "list_fixture.h"
#include "support/ui/scenario.h"
#include "toolkit/preview/printing.h"
#include "toolkit/preview/screens/destination_dialog.h"

namespace ravo::test {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class PrintScreens : public ListTest {
protected:
    PrintScreens()
    {
        installPrinting();
        printHooks().openDocument = [this](const QString& path) { openedDocuments << path; };
        EXPECT_TRUE(createPrinterFiles());
    }

    void startPrint(const QString& options = {})
    {
        result.reset();
        user.run([=, this] { result = printList(options); });
    }

    std::optional<ResultatEdition> result;
    Scenario user;
};

TEST_F(PrintScreens, TheDestinationDialogLeadsToEachKindOfFile)
{
    startPrint();
    ASSERT_EQ(user.screenNumber(), 9000);
    user.click("Annuler");
    EXPECT_EQ(result, ResultatEdition::NonLancee);

    startPrint();
    user.file = "salaries";
    user.click("Fichier PDF");
    user.click("OK");
    EXPECT_EQ(pdfPages("salaries.pdf").size(), 3);

    startPrint();
    user.click("Tableur");
    user.click("OK");
    EXPECT_TRUE(
        contentOf("salaries.CSV").contains("=\"M120\";=\"\xC9l\xE9onore\";\"05/01/2026\";"));
    EXPECT_THAT(openedDocuments, ElementsAre(Holds("salaries.pdf"), Holds("salaries.CSV")));

    startPrint();
    user.click("Autre sortie");
    EXPECT_THAT(user.rows(), ElementsAre(Holds("Fichier texte")));
    user.click("Choisir");
    EXPECT_EQ(result, ResultatEdition::Faite);
    EXPECT_TRUE(contentOf("salaries.TXT").contains("-----"));
    EXPECT_THAT(temporaryFiles(), IsEmpty());
}

TEST_F(PrintScreens, ForbiddenOutputsCannotBeChosen)
{
    const KeyedTexts former = programTexts();
    KeyedTexts texts = former;
    texts["I99A  "] = "LISTE;X;Q3";
    installProgramTexts(texts);
    EXPECT_FALSE(SELIMP_ExportExcelInterdit("LIST"));

    output.settings = {.optionSortie = true, .interdits = {.apercu = true}};
    startPrint();
    EXPECT_FALSE(user.enabled("Configurer"));
    user.click("Options"); // what text printers need waits there
    user.click("Imprimante texte");
    EXPECT_TRUE(user.enabled("Choisir"));
    user.click("Fichier PDF");
    user.click("Aperçu à l'écran");
    user.click("Tableur");
    user.file = "seul";
    user.click("OK");
    EXPECT_EQ(IMPRESS_DerniereLivraison().genre, Livraison::Pdf);
    installProgramTexts(former);
}

TEST_F(PrintScreens, TheCodeDialogRefusesADestinationWithShortPages)
{
    printHooks().CrochetChoixImprimante = PSELIMP_SelectionneSortie;
    startPrint(";L70;TListe");
    user.fill("Destination", "01");
    user.click("OK");
    EXPECT_EQ(user.screenNumber(), 26);
    EXPECT_EQ(user.beeps(), 1);

    user.click("Destination");
    user.press(Qt::Key_F5);
    user.selectRow("AA");
    user.file = "export.txt";
    user.click("Choisir");
    user.click("OK");
    EXPECT_EQ(result, ResultatEdition::Faite);
    EXPECT_EQ(contentOf("export.txt").count("\r\n"), 121);
}

TEST_F(PrintScreens, APrinterIsCreatedEditedPrintedAndDeleted)
{
    user.run([] { runCommand(105); });
    EXPECT_THAT(user.rows(), ElementsAre("01|Fichier texte|66", "02|Imprimante texte|66"));

    user.click("Créer");
    EXPECT_EQ(user.text("Numéro"), "03");
    user.fill("Numéro", "2");
    EXPECT_THAT(user.takeErrors(), ElementsAre(programText(u"E00002")));
    user.fill("Numéro", "4");
    user.fill("Nom", "Aiguilles");
    user.selectRow("Début de l'édition");
    user.press(Qt::Key_Right);
    user.type("<27>@");
    user.press(Qt::Key_Return);
    user.click("Enregistrer");
    EXPECT_EQ(user.currentRow(), "04|Aiguilles|66");
    EXPECT_EQ(findDestination("04")->sequence(sequence::JobStart), "\x1B@");

    user.click("Modifier");
    user.fill("Lignes par page", "72");
    user.click("Précédente");
    EXPECT_EQ(user.screenNumber(), 90);
    user.click("Enregistrer");
    EXPECT_EQ(user.text("Nom"), "Imprimante texte");
    user.click("Séquences libres");
    EXPECT_EQ(user.rows().size(), 50);
    user.click("Fermer");
    user.click("Fermer");
    ASSERT_EQ(user.screenNumber(), 13);

    ASSERT_TRUE(SELIMP_CopieSequences(*findDestination("04"), true));
    const std::map<int, QByteArray> copied{{4, "\x1B@"}, {6, "\f\r\n"}, {7, "\r\n"}};
    EXPECT_EQ(findDestination("WD")->sequences, copied);
    EXPECT_EQ(findDestination("WD")->linesPerPage, 72);

    const PrintedPdf pdf;
    user.click("Imprimer");
    user.fill("Du numéro", "2");
    user.click("OK");
    EXPECT_THAT(pdf.text(), Holds("04 Aiguilles 72 lignes par page"));
    EXPECT_THAT(pdf.text(), Holds("Début de l'édition <27>@"));
    EXPECT_THAT(pdf.text(), testing::Not(Holds("Fichier texte")));

    user.selectRow("04");
    user.click("Supprimer");
    user.click("Supprimer");
    EXPECT_EQ(user.rows().size(), 2);
    EXPECT_FALSE(findDestination("04"));
}

TEST_F(PrintScreens, PrintersAreImportedWithinTheirRangeAndReported)
{
    const auto line = [](const QByteArray& numberAndName, const QByteArray& rest) {
        return numberAndName.leftJustified(22) + rest + "\r\n";
    };
    writeFile("imprimantes.txt", line("01Remplac\xE9\x65", " 721N<27>E") +
                                     line("07Neuve", " 662O") + line("08Fautive", " 6x1N") +
                                     line("09Trop loin", " 661N"));
    user.file = QDir::current().filePath("imprimantes.txt");
    const PrintedPdf report;
    user.run([] { runCommand(105); });
    user.click("Importer");
    user.fill("au numéro", "8");
    user.click("OK");

    EXPECT_THAT(user.rows(), ElementsAre("01|Remplacée|72", Holds("02|"), "07|Neuve|66"));
    EXPECT_EQ(findDestination("01")->sequence(0), "\x1B\x45");
    EXPECT_THAT(report.text(), testing::AllOf(Holds("remplacée"), Holds("créée"),
                                              Holds("pas un nombre"), Holds("hors des bornes")));
}

} // namespace
} // namespace ravo::test

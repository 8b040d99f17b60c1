#include "core/payroll/letters/address_book.h"
#include "support/core/child_process.h"
#include "support/print/printed_pdf.h"
#include "support/program/program_fixture.h"

using namespace testing;

namespace ravo::test {
namespace {

class AddressBooks : public ProgramTest {};

TEST_F(AddressBooks, ABookIsBrowsedByLetterPrintedAndCopiedIntoAnother)
{
    // Those of the sample are not always there.
    for (const QString& name : QDir().entryList({"*.CRN", "*.ADR"}))
        QFile::remove(name);
    {
        CarnetAdresses carnet;
        ASSERT_TRUE(carnet.openFree());
        std::vector<FADR> adresses(3);
        adresses[0].AD_Nom = "CABINET GIRARD";
        adresses[1].AD_Nom = "ÉMILE BOIS";
        adresses[2].AD_Nom = "ELAN FORMATION";
        ASSERT_TRUE(carnet.add(adresses));
    }
    user.command("Carnets d'adresses");
    user.click("E");
    EXPECT_THAT(user.rows(), ElementsAre(Says("ELAN FORMATION"), Says("ÉMILE BOIS")));
    user.command("Créer");
    user.fill("Nom", "EDEN");
    user.click("OK");
    EXPECT_THAT(user.rows(), SizeIs(3));
    // From one address to the next, which keeps what was corrected on the way.
    user.selectRow("EDEN");
    user.command("Modifier");
    user.fill("Commune", "LYON");
    user.click("Suivante");
    user.click("Enregistrer");
    EXPECT_EQ(user.text("Nom"), "ELAN FORMATION");
    user.click("Précédente");
    EXPECT_EQ(user.text("Commune"), "LYON");
    user.click("OK");

    // Of a file, only the names that the user wants.
    writeFile("lot.txt", "DUVAL\t\tRue A\t\t69001\tLYON\r\nEVRARD\t\tRue B\t\t69002\tLYON\r\n");
    const PrintedPdf pdf;
    user.command("Importer un fichier");
    user.fill("Du nom", "E");
    user.file = "lot.txt";
    user.click("OK");
    EXPECT_THAT(user.boxText(), Says("adresses choisies (1)"));
    user.click("Oui");
    EXPECT_THAT(user.rows(), Contains(Says("EVRARD")));
    user.command("Imprimer");
    user.click("Imprimer");
    EXPECT_THAT(pdf.text(), AllOf(Holds("EDEN"), Holds("CABINET GIRARD"), Holds("69002 LYON")));
    user.command("Imprimer");
    user.choose("Modèle", "Étiquettes, 24 par feuille");
    user.click("Imprimer");
    EXPECT_THAT(pdf.pages().front(), AllOf(Holds("69002 LYON"), Not(Holds("Code postal"))));

    // Another workstation gets the next free book, and this one cannot copy from it meanwhile.
    ChildProcess elsewhere([](const std::function<void()>& ready) {
        CarnetAdresses carnets;
        FADR client;
        client.AD_Nom = "ZOE";
        if (!carnets.openFree() && carnets.create("Clients") && carnets.openFree() &&
            carnets.add({client}) && !carnets.remove(carnets.ouvert()))
            ready();
    });
    ASSERT_TRUE(elsewhere.isReady());
    const auto copy = [this] {
        user.command("Copier les adresses d'un autre carnet");
        user.selectRow("Clients");
        user.command("Choisir");
    };
    copy();
    EXPECT_THAT(user.boxText(), Says("utilis"));
    user.press(Qt::Key_Escape);
    elsewhere.kill();
    copy();
    user.click("Oui");
    user.click("Z");
    EXPECT_THAT(user.rows(), ElementsAre(Says("ZOE")));
}

} // namespace
} // namespace ravo::test

#include "payroll/letters/address_book.h"
#include "support/print/printed_pdf.h"
#include "support/program/program_fixture.h"

using namespace testing;

namespace ravo::test {
namespace {

class AddressBooks : public ProgramTest {};

TEST_F(AddressBooks, ABookIsBrowsedByLetterPrintedAndCopiedIntoAnother)
{
    user.command("Carnets d'adresses");
    user.click("E");
    EXPECT_THAT(user.rows(), ElementsAre(Says("ELAN FORMATION"), Says("ÉMILE BOIS")));
    user.command("Créer");
    user.fill("Nom", "EDEN");
    user.click("OK");
    EXPECT_THAT(user.rows(), SizeIs(3));
    const PrintedPdf pdf;
    user.command("Imprimer");
    user.click("Imprimer");
    EXPECT_THAT(pdf.text(), AllOf(Holds("EDEN"), Holds("CABINET GIRARD")));

    // Another workstation gets the next free book.
    CarnetAdresses elsewhere;
    EXPECT_FALSE(elsewhere.ouvreUnLibre());
    ASSERT_TRUE(elsewhere.cree("Clients"));
    ASSERT_TRUE(elsewhere.ouvreUnLibre());
    EXPECT_EQ(elsewhere.ouvert().CR_Titre, "Clients");
    FADR client;
    client.AD_Nom = "ZOE";
    ASSERT_TRUE(elsewhere.ajoute({client}));
    EXPECT_FALSE(elsewhere.supprime(elsewhere.ouvert()));

    user.command("Copier les adresses d'un autre carnet");
    user.selectRow("Clients");
    user.command("Choisir");
    EXPECT_THAT(user.boxText(), Says("un autre utilisateur"));
}

} // namespace
} // namespace ravo::test

#include "company_screens.h"

#include "core/datamodel/records/F_CONTACT.h"
#include "core/datamodel/records/F_ETA.h"

namespace ravo::test {
namespace {

using ::testing::ElementsAre;

TEST_F(CompanyScreens, AContactAnswersForTheCompanyAndItsEstablishment)
{
    menu(487);
    user.command("Créer");
    user.fill("Code", "GIRARD");
    user.choose("Ce contact est", "Une personne extérieure");
    user.fill("Nom", "GIRARD");
    user.fill("Commune", "Angers");
    user.command("Enregistrer");

    menu(120);
    user.fill("Responsable/Contact", "GIRARD");
    EXPECT_EQ(user.text("Responsable/Nom"), "M. GIRARD");
    EXPECT_FALSE(user.enabled("Responsable/Nom"));
    user.fill("Responsable/Contact", "PERSONNE");
    user.click("Annuler");
    user.click("Enregistrer");

    // An establishment gives its contact the address that is typed there.
    menu(116);
    user.command("Modifier");
    user.fill("Contact", "GIRARD");
    user.fill("Adresse/Commune", "Saumur");
    user.command("Enregistrer");
    const auto contacts = openFile<F_CONTACT>();
    ASSERT_TRUE(hasRecord(SPREMIERE(contacts, 1)));
    EXPECT_EQ(contacts->CNT_Adr.Commune, "Saumur");

    menu(487);
    user.command("Supprimer");
    expectMessage(3);
    EXPECT_THAT(user.rows(), ElementsAre(Says("GIRARD")));

    const PrintedPdf pdf;
    user.command("Imprimer");
    user.click("Imprimer");
    EXPECT_THAT(pdf.text(), Holds("Saumur"));
}

} // namespace
} // namespace ravo::test

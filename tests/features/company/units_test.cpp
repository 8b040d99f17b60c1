#include "company_screens.h"

#include "core/datamodel/records/F_ORG.h"
#include "features/company/tables/units.h"

namespace ravo::test {
namespace {

using ::testing::ElementsAre;
using ::testing::IsEmpty;

using Units = CompanyScreens;

TEST_F(Units, UnitsAreCreatedByKindChosenAndKeptWhileInUse)
{
    menu(112);
    for (const char* code : {"ATEL", "PAIE"}) {
        user.command("Créer");
        user.fill("Code", code);
        user.fill("Intitulé", QString("Service ") + code);
        user.click("Enregistrer");
    }
    user.command("Créer");
    user.fill("Code", "PAIE");
    expectMessage(1);
    user.fill("Code", "X");
    user.click("Fermer");

    user.click("Catégories");
    EXPECT_THAT(user.rows(), IsEmpty());
    user.command("Créer");
    user.fill("Code", "10");
    user.choose("Statut conventionnel", "Autre cadre");
    user.click("Enregistrer");
    const auto categorie = openFile<F_ORG>();
    SDERNIERE(categorie, 1);
    EXPECT_EQ(categorie->OR_StatutProf, "13");

    QString chosen;
    user.run([&] { SelectionneUniteOrganisation(TypeUnite::Service, chosen, "B"); });
    EXPECT_THAT(user.rows(), ElementsAre("PAIE|Service PAIE"));
    user.command("Choisir");
    ASSERT_EQ(chosen, "PAIE");

    hirePaid("0001", 2000);
    fiche().FP_Affectation_.Service = chosen;
    save();
    user.click("Services");
    user.selectRow("PAIE");
    user.command("Supprimer");
    expectMessage(3);
    user.selectRow("ATEL");
    user.command("Supprimer");
    user.click("Supprimer");
    EXPECT_THAT(user.rows(), ElementsAre("PAIE|Service PAIE"));

    const PrintedPdf pdf;
    user.command("Imprimer");
    user.click("Imprimer");
    EXPECT_THAT(pdf.text(), Holds("PAIE Service PAIE"));
}

} // namespace
} // namespace ravo::test

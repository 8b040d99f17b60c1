// The company goes over to francs, and is made anonymous, from the menus.
#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_CST.h"
#include "core/maintenance/conversion/currency/currency_conversion.h"
#include "core/platform/switches.h"
#include "support/print/printed_pdf.h"
#include "support/program/program_fixture.h"

namespace ravo::test {
namespace {

class CurrencyScreens : public ProgramTest {
protected:
    static constexpr int boite = 130, information = 124;

    static File<F_CST> smic()
    {
        const auto constantes = openFile<F_CST>();
        BSEL_D_PoseCleConstante(*constantes, "SMIC", 0);
        EXPECT_TRUE(found(SCHERCHER(constantes, 1)));
        return constantes;
    }

    void convert()
    {
        user.command("Convertir la monnaie de tenue");
        for (int page = 0; page < 3; ++page)
            user.click("Suivant");
        user.click("Convertir");
        ASSERT_EQ(user.screenNumber(), boite);
        user.click("Oui");
    }
};

TEST_F(CurrencyScreens, TheAssistantConvertsTheCompanyOnce)
{
    const double euros = smic()->CT_Constante3.value();
    const auto unmarked = smic();
    unmarked->CT_Constante3.flags = 0;
    ASSERT_TRUE(written(SMODIFIER(unmarked)));
    BSEL_D_PoseCleConstante(*unmarked, "SAL_ANNUEL", 0);
    ASSERT_TRUE(found(SCHERCHER(unmarked, 1)) && written(SDETRUIRE(unmarked)));

    user.command("Convertir la monnaie de tenue");
    user.fill("Monnaie cotée", "USD");
    EXPECT_THAT(user.boxText(), Says("l'une des deux monnaies"));
    user.press(Qt::Key_Return);
    user.fill("Monnaie cotée", "EUR");
    user.click("Suivant");
    user.click("Reprendre");
    user.click("Oui");
    EXPECT_THAT(user.boxText(), Says("reprises"));
    BSEL_D_PoseCleConstante(*unmarked, "SAL_ANNUEL", 0);
    EXPECT_TRUE(found(SCHERCHER(unmarked, 1)));
    user.press(Qt::Key_Escape);

    convert();
    ASSERT_TRUE(user.waitFor([this] { return user.screenNumber() == 1491; }, 60000));
    EXPECT_EQ(parametresPaie().PP_MonnaieTenuePaie.Code, "FRF");
    EXPECT_NEAR(smic()->CT_Constante3.value(), euros * 6.55957, 0.001);
    EXPECT_EQ(smic()->CT_Constante1.value(), 20270101) << "its date is no money";
    EXPECT_TRUE(QFile::exists(cheminSauvegardeAvantConversion()));
    const PrintedPdf pdf;
    user.click("Imprimer un compte rendu");
    user.click("Terminer");
    EXPECT_THAT(pdf.text(), Holds("Nouvelle monnaie : Franc"));

    convert();
    ASSERT_TRUE(user.waitFor([this] { return user.screenNumber() == information; }));
    EXPECT_THAT(user.boxText(), Says("déjà été convertie"));
    EXPECT_EQ(parametresPaie().PP_MonnaieTenuePaie.Code, "FRF");
}

TEST_F(CurrencyScreens, TheAlertsAskBeforeTheyMakeTheCompanyAnonymous)
{
    writeFile("ListeDesNoms.txt", "MARTIN\nBERNARD\nDUBOIS\n");
    setArguments({"/CONVERTDOSSIER"});
    user.command("Mes alertes");
    EXPECT_THAT(user.boxText(), Says("valeurs inventées"));
    user.click("Non");
    EXPECT_NE(parametresSociete().PS_Raison, "jeu d'essai");
    user.press(Qt::Key_Escape);

    user.command("Mes alertes");
    user.click("Oui");
    ASSERT_TRUE(user.waitFor([] { return parametresSociete().PS_Raison == "jeu d'essai"; }, 60000));
}

} // namespace
} // namespace ravo::test

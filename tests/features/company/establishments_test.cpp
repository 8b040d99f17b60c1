#include "company_screens.h"

#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/records/F_RIB.h"
#include "core/datamodel/tables/lookups.h"
#include "core/forms/marks/marked_set.h"
#include "core/session/rights.h"
#include "features/company/establishments/establishments.h"
#include "toolkit/common/code_fields.h"

namespace ravo::test {
namespace {

using ::testing::ElementsAre;
using ::testing::Not;

class Establishments : public CompanyScreens {
protected:
    void createEstablishment()
    {
        menu(116);
        user.command("Créer");
        user.fill("Code", "1");
        expectMessage(1);
        user.fill("Code", "2");
        user.fill("Nom", "Agence de Nantes");
        user.fill("Convention collective", "BOIS");
        user.click("Créer");
        user.fill("Intitulé", "Industries du bois");
        user.click("Enregistrer");
        user.click("Accidents du travail");
        user.fill("Taux 1/Taux %", "2,35");
        user.fill("Taux 12/Taux %", "0,9");
        user.command("Enregistrer");
    }

    template <typename R>
    int count()
    {
        return SFINFO(openFile<R>()).used;
    }
};

// What is typed for the company is typed once, and corrected once.
TEST_F(Establishments, FollowTheParametersWhereNothingElseWasTyped)
{
    const auto identify = [this](const QString& siret, const QString& town) {
        menu(120);
        user.fill("SIRET", siret);
        user.fill("Commune", town);
        user.click("Enregistrer");
    };
    const auto site = [](const char* code) {
        const auto stored = openFile<F_ETA>();
        EXPECT_TRUE(ChercheEtablissement(stored, code));
        return (stored->ET_SIREN.text() + ' ' + stored->ET_NIC.text() + ' ' +
                stored->ET_Adr.Commune.text())
            .trimmed();
    };
    identify("73282931200006", "Anger");
    EXPECT_EQ(site("   1"), "732829312 00006 Anger");
    createEstablishment();
    user.command("Fermer");
    EXPECT_EQ(site("   2"), "732829312");

    // It pays at both, until one has an account of its own.
    menu(116);
    user.command("Banques");
    user.command("Créer");
    user.fill("Banque", "Banque de la Maine");
    user.click("Enregistrer");
    user.command("Fermer");
    user.selectRow("Agence de Nantes");
    user.command("Banques");
    EXPECT_THAT(user.rows(), ElementsAre(Says("Banque de la Maine")));
    user.command("Fermer");
    user.command("Fermer");

    identify("73282932000074", "Angers");
    EXPECT_EQ(site("   1"), "732829320 00074 Angers");
    EXPECT_EQ(site("   2"), "732829320");
}

TEST_F(Establishments, AnEstablishmentGetsItsAgreementRateBankAndFundAndTakesThemAway)
{
    createEstablishment();
    user.selectRow("Agence de Nantes");
    user.command("Banques");
    user.command("Créer");
    user.fill("Banque", "Banque de la Maine");
    user.fill("Code banque", "99901");
    user.fill("Code guichet", "1426");
    user.fill("Compte", "4081050724");
    user.click("Enregistrer");
    EXPECT_THAT(user.rows(), ElementsAre(Says("FR76 9990 1014 2604 0810 5072 411")));
    user.command("Fermer");

    user.command("Caisses");
    for (const char* affiliation : {"", "A-42"}) {
        user.command(*affiliation ? "Modifier" : "Créer");
        user.fill(*affiliation ? "Numéro d'affiliation" : "Caisse",
                  *affiliation ? affiliation : "1");
        user.click("Enregistrer");
        EXPECT_EQ((*records(openFile<F_ETC>(), 1).begin()).EC_Modifiee, *affiliation != 0);
    }
    user.command("Fermer");

    const auto stored = openFile<F_ETA>();
    ASSERT_TRUE(ChercheEtablissement(stored, "   2"));
    EXPECT_FLOAT_EQ(stored->ET_.AT_[0].Taux, 2.35F);
    EXPECT_EQ(stored->ET_ClotureConges[0], moisClotureNonDefini);
    EXPECT_EQ(libelleCode(NatureCode::ConventionCollective, stored->CO_Convention),
              "Industries du bois");

    user.command("Supprimer");
    user.click("Supprimer");
    EXPECT_EQ(count<F_ETA>(), 1);
    EXPECT_EQ(count<F_RIB>() + count<F_ETC>(), 0);
    user.command("Supprimer"); // the main one
    expectMessage(3);
}

TEST_F(Establishments, EstablishmentsArePrintedOverARangeAndTickedForABatch)
{
    createEstablishment();
    const PrintedPdf pdf;
    user.command("Imprimer");
    user.fill("Du code", "9");
    expectMessage(102);
    user.fill("Du code", "2");
    user.fill("Au code", "1");
    expectMessage(890);
    user.click("Imprimer");
    EXPECT_THAT(pdf.text(), Holds("Convention collective Industries du bois"));
    EXPECT_THAT(pdf.text(), Holds("Taux 1 2,35 %"));
    EXPECT_THAT(pdf.text(), Holds("Taux 12 0,90 %"));
    EXPECT_EQ(pdf.text().count("SIRET"), 1);

    EnsembleMarques exclus;
    user.run([&] { ETA_L_ChoisitEtablissement(exclus); });
    user.selectRow("Agence de Nantes");
    user.command("Écarter");
    user.command("Fermer");
    ASSERT_EQ(exclus.count(), 1);
    const auto left = openFile<F_ETA>();
    readRecord(left, exclus.positions().front());
    EXPECT_EQ(left->ET_Code, "   2");
}

TEST_F(Establishments, ThePrintOfFundsKeepsToItsRangeAndLeavesOutThoseWithNone)
{
    createEstablishment();
    const PrintedPdf pdf;
    user.command("Imprimer");
    user.click("Caisses de cotisation");
    EXPECT_FALSE(user.enabled("De la caisse"));
    user.click("Imprimer");
    expectMessage(138);
    user.click("Fermer");

    for (const int caisse : {1, 2}) {
        create<F_ETC>([=](F_ETC& organisme) {
            PrepareCleAdresseOrganisme(organisme, "   2", caisse);
            organisme.EC_NoCaisse = caisse;
            organisme.EC_No_Affiliation = QString("AFF-%1").arg(caisse);
        });
    }
    user.command("Imprimer");
    user.click("Caisses de cotisation");
    user.fill("De la caisse", "2");
    user.click("Imprimer");
    EXPECT_THAT(pdf.text(), Holds("AFF-2"));
    EXPECT_THAT(pdf.text(), Not(Holds("AFF-1")));
    EXPECT_THAT(pdf.text(), Not(Holds("principal")));

    const auto restore = qScopeGuard([] { currentRights() = {}; });
    currentRights().set(11604, noRights);
    user.command("Imprimer");
    expectMessage(50);
}

TEST_F(Establishments, ACodeBeingTypedIsInNoListAndWrongValuesAreExplained)
{
    menu(116);
    user.command("Créer");
    user.fill("Code", "2");
    QString code;
    user.run([&] { ETA_L_ChoisitEtablissement(code); });
    EXPECT_EQ(user.rows().size(), 1);
    user.command("Fermer");

    user.click("Accidents du travail");
    user.fill("Taux 1/Taux %", "235");
    expectMessage(891);

    user.fill("Taux 1/Taux %", "");
    user.fill("Nom", "Agence de Nantes");
    user.click("Enregistrer");
    EXPECT_THAT(user.boxText(), Says("Sans taux d'accidents du travail"));
}

} // namespace
} // namespace ravo::test

#include "core/database/company/bases.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/fund_copies.h"
#include "core/payroll/parameters/fund_dependents.h"
#include "core/session/commands.h"
#include "core/session/rights.h"
#include "features/company/registration.h"
#include "features/funds/attachments.h"
#include "features/funds/funds.h"
#include "features/funds/registration.h"
#include "support/payroll/payroll_fixture.h"
#include "support/print/printed_pdf.h"
#include "support/ui/scenario.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/command_states.h"

namespace ravo::test {
namespace {

using ::testing::Contains;
using ::testing::Not;

template <typename R>
R store(const std::function<void(R&)>& fill)
{
    const auto file = openFile<R>();
    fill(*file);
    EXPECT_TRUE(written(SCREER(file)));
    return *file;
}

template <typename R>
int countOf()
{
    return int(SFINFO(openFile<R>()).used);
}

class Funds : public ::testing::Test, public PayrollCompany {
protected:
    Funds()
    {
        registerCompanyScreens();
        registerFunds();
    }

    void onFund(const QString& name, const QString& command)
    {
        if (user.screenNumber() == 0)
            user.run([] { runCommand(traitementCaisses); });
        user.selectRow(name);
        user.command(command);
    }

    void expectMessage(int number, const QString& button = "OK")
    {
        ASSERT_FALSE(user.messages().empty());
        EXPECT_EQ(user.messages().back(), number) << user.boxText().toStdString();
        user.click(button);
    }

    static void addDucsCode(int caisse, const QString& code)
    {
        store<F_TAB>([&](F_TAB& ligne) {
            TABLE_PrepareCleComplete(ligne, TypeTable::CodeDUCS, caisse, 0, code, {});
        });
    }

    static F_RATTACHEMENTCAISSE addAttachment(int caisse, const QString& numero)
    {
        return store<F_RATTACHEMENTCAISSE>(
            [&](auto& fiche) { RattachementCaisse_PoseCle(fiche, caisse, numero); });
    }

    static void addEstablishment(const QString& code, int caisse, bool edited,
                                 const QString& cotisant = {})
    {
        store<F_ETA>([&](F_ETA& etablissement) {
            etablissement.ET_Code = code;
            etablissement.ET_Intitule = "Agence " + code;
            etablissement.KE_Caisse = caisse;
            etablissement.No_Cotisant = cotisant;
        });
        store<F_ETC>([&](F_ETC& copie) {
            copie.ET_Code = code;
            copie.KE_CodeCaisse = caisse;
            copie.EC_Modifiee = edited;
        });
    }

    static QString streetOfCopy(const QString& code, int caisse)
    {
        const auto copies = openFile<F_ETC>();
        PrepareCleAdresseOrganisme(*copies, code, caisse);
        EXPECT_TRUE(found(SCHERCHER(copies, 1)));
        return copies->EC_Adr.Rue1;
    }

    Scenario user;
};

TEST_F(Funds, ANewFundNeedsAFreeCodeAndIsThenOffered)
{
    onFund("URSSAF", "Créer");
    user.fill("Code", "2");
    expectMessage(1);
    user.fill("Code", "12");
    user.fill("Nom abrégé", "Congés BTP");
    user.choose("Versement", "Trimestriel");
    user.click("Déclaration (DUCS)");
    EXPECT_THAT(user.text("Périodicité"), Holds("Trimestrielle"));
    user.command("Enregistrer");
    EXPECT_EQ(readCaisse(12)->KE_DUCS_.Code.Forme.text(), "AAAAA");
    EXPECT_EQ(readCaisse(12)->ZR_KE_FlagInfosGenerales, 0);

    int code = 0;
    user.run([&] { KES_L_ChoisitCaisse(code, 4); });
    EXPECT_EQ(user.rows().size(), 2);
    user.selectRow("Congés BTP");
    user.command("Choisir");
    EXPECT_EQ(code, 12);
}

TEST_F(Funds, ANewAddressReachesTheEstablishmentsExceptCopiesEditedByHand)
{
    addEstablishment("A", 1, false);
    addEstablishment("B", 1, true, "SITE-B");
    EXPECT_EQ(caisseDeLEtablissement("B", 1)->KE_No_Affiliation, "SITE-B"); // typed there alone
    PrintedPdf pdf;
    onFund("URSSAF", "Modifier");
    user.fill("Adresse/Adresse", "3 rue Gaëtan-Rondeau");
    user.fill("Numéro d'affiliation", "SIEGE");
    user.press(Qt::Key_Escape);
    user.click("Enregistrer");
    ASSERT_EQ(user.screenNumber(), 1340);
    EXPECT_EQ(streetOfCopy("A", 1), "");
    user.click("Reporter");
    EXPECT_THAT(user.boxText(), Holds("Établissements B"));
    user.press(Qt::Key_Return);

    EXPECT_EQ(streetOfCopy("A", 1), "3 rue Gaëtan-Rondeau");
    EXPECT_EQ(streetOfCopy("B", 1), "");
    const auto etablissements = openFile<F_ETA>();
    etablissements->ET_Code = "B";
    ASSERT_TRUE(found(SCHERCHER(etablissements, 1)));
    EXPECT_EQ(etablissements->ET_AdrCaisse.Rue1.text(), "3 rue Gaëtan-Rondeau");
    EXPECT_EQ(etablissements->No_Cotisant, "SITE-B");
    etablissements->ET_Code = "A";
    ASSERT_TRUE(found(SCHERCHER(etablissements, 1)));
    EXPECT_EQ(etablissements->No_Cotisant, "SIEGE");
    EXPECT_THAT(pdf.text(), Holds("Agence A"));
    EXPECT_THAT(pdf.text(), Not(Holds("Agence B")));
}

TEST_F(Funds, TheVersionOfItsDeclarationsIsTheFundsAlone)
{
    addEstablishment("A", 1, false);
    addEstablishment("B", 1, true, "SITE-B");
    for (const char* version : {"Version 1", "Aucune", "Version 2"}) {
        onFund("URSSAF", "Modifier");
        user.click("Déclaration (DUCS)");
        user.choose("Version", version);
        user.command("Enregistrer");
        EXPECT_NE(user.screenNumber(), 1340) << version;
        EXPECT_EQ(user.boxText(), "") << version;
    }
    EXPECT_EQ(readCaisse(1)->KE_DucsV2.Version, 2);
}

TEST_F(Funds, ASaveChangesOnlyWhatWasTyped)
{
    F_KES expected = *readCaisse(2);
    onFund("AGIRC-ARRCO", "Modifier");
    user.fill("Nom abrégé", "Retraite");
    for (const char* page : {"Coordonnées", "Déclaration (DUCS)", "Paiement"}) {
        user.click(page);
        for (int field = 0; field < 20; ++field)
            user.press(Qt::Key_Tab);
    }
    user.command("Enregistrer");

    const F_KES saved = *readCaisse(2);
    expected.KE_Intitule1 = "Retraite";
    expected.KE_DateModification = saved.KE_DateModification;
    expected.KE_ModiFiche_ = saved.KE_ModiFiche_;
    EXPECT_EQ(std::memcmp(&saved, &expected, sizeof saved), 0);
}

TEST_F(Funds, SharesThatMissAHundredAreQuestionedEvenWhenClosing)
{
    onFund("URSSAF", "Créer");
    user.fill("Code", "12");
    user.click("Paiement");
    user.click("Joindre le volet de paiement à la déclaration");
    EXPECT_EQ(user.text("Paiement 1/Mode"), "031");
    user.fill("Paiement 1/Part %", "70");
    user.fill("Paiement 2/Banque", "2");
    EXPECT_EQ(user.text("Paiement 2/Part %"), "30");
    user.fill("Paiement 2/Part %", "29,999");

    user.press(Qt::Key_Escape);
    user.click("Enregistrer");
    expectMessage(371, "Non");
    EXPECT_EQ(user.screenNumber(), EcranCaisses::Fiche);
    user.command("Enregistrer");
    expectMessage(371, "Oui");
    EXPECT_EQ(readCaisse(12)->KE_Banque_[1].Taux, 29.999);
}

TEST_F(Funds, ACopyTakesTheCodesAndLeavesNothingWhenGivenUp)
{
    addDucsCode(1, "100");
    const int codes = countOf<F_TAB>();
    onFund("URSSAF", "Dupliquer");
    user.fill("Code", "12");
    user.click("Déclaration (DUCS)");
    user.click("Codes DUCS");
    expectMessage(196, "Oui");
    EXPECT_THAT(user.rows(), Contains(Says("100")));
    user.press(Qt::Key_Escape);
    user.press(Qt::Key_Escape);
    EXPECT_EQ(user.screenNumber(), EcranCaisses::Liste);
    EXPECT_FALSE(readCaisse(12));
    EXPECT_EQ(countOf<F_TAB>(), codes);

    onFund("URSSAF", "Dupliquer");
    user.fill("Code", "12");
    user.command("Enregistrer");
    expectMessage(196, "Oui");
    EXPECT_TRUE(caisseADesCodes(12));
}

TEST_F(Funds, TheFormOfExistingCodesMayOnlyBeWidened)
{
    store<F_KES>([](F_KES& caisse) {
        caisse.KE_Code = 12;
        caisse.KE_Intitule1 = "Congés";
        caisse.KE_DUCS_.Code.Forme = "AAEEE";
    });
    addDucsCode(12, "AB123");
    onFund("Congés", "Modifier");
    user.click("Déclaration (DUCS)");
    const auto change = [&](const QString& forme) {
        user.click("Format des codes");
        user.fill("Format", forme);
        user.click("OK");
    };
    user.click("Format des codes");
    user.fill("Format", "AB");
    expectMessage(736);
    user.click("Annuler");
    change("AAEEL");
    expectMessage(457);
    change("AAAEE");
    expectMessage(18, "Oui");
    user.click("Codes DUCS");
    expectMessage(77);
    user.command("Enregistrer");
    EXPECT_EQ(readCaisse(12)->KE_DUCS_.Code.Forme.text(), "AAAEE");
}

TEST_F(Funds, OnlyAnUnusedFundIsDeletedWithWhatHangsOnIt)
{
    changeItem(6200, [](F_RUB& rubrique) { rubrique.RU_Caisse = 3; });
    for (const int caisse : {3, 4}) {
        addEstablishment(QString("E%1").arg(caisse), caisse, false);
        addDucsCode(caisse, "100");
        addAttachment(caisse, "R1");
    }
    onFund("Prévoyance", "Supprimer");
    expectMessage(3);
    onFund("Mutuelle", "Supprimer");
    user.click("Supprimer");

    EXPECT_TRUE(readCaisse(3) && caisseADesCodes(3));
    EXPECT_FALSE(readCaisse(4) || caisseADesCodes(4));
    EXPECT_EQ(countOf<F_ETC>(), 1);
    EXPECT_EQ(countOf<F_RATTACHEMENTCAISSE>(), 1);
}

TEST_F(Funds, ANumberThatAnEmployeeIsAttachedToStaysWithItsFund)
{
    const auto salarie = openFile<F_RENSSAL>();
    salarie->SA_No_Salarie = 1;
    salarie->FP_IdRattachementCaisse[1] = addAttachment(4, "R1").IdRattachementCaisse;
    ASSERT_TRUE(written(SCREER(salarie)));
    onFund("Mutuelle", "Supprimer");
    expectMessage(3);
    onFund("Mutuelle", "Modifier");
    user.click("Déclaration annuelle");
    user.click("Autres numéros de rattachement");
    user.command("Supprimer");
    expectMessage(3);
    EXPECT_EQ(countOf<F_RATTACHEMENTCAISSE>(), 1);
    ASSERT_TRUE(written(SDETRUIRE(salarie)));
    user.command("Supprimer");
    user.click("Supprimer");
    EXPECT_EQ(countOf<F_RATTACHEMENTCAISSE>(), 0);
}

TEST_F(Funds, AUserWhoMayOnlyConsultChangesNothingThatHangsOnAFund)
{
    addAttachment(1, "R1");
    const auto restore = qScopeGuard([] { currentRights() = {}; });
    currentRights().set(11502, noRights);
    currentRights().set(11507, allRights);
    onFund("URSSAF", "Modifier");
    EXPECT_FALSE(user.screen().commands().available(Commande::Valider));
    user.click("Déclaration (DUCS)");
    EXPECT_FALSE(user.enabled("Codes DUCS"));
    user.click("Déclaration annuelle");
    user.click("Autres numéros de rattachement");
    EXPECT_EQ(user.rows().size(), 1);
    for (const int commande : {Commande::Creer, Commande::Modifier, Commande::Supprimer})
        EXPECT_FALSE(user.screen().commands().available(commande)) << commande;
}

TEST_F(Funds, AnAttachmentFillsOneSlotAtMost)
{
    std::array<Int32, nbCasesRattachement> identifiants{};
    identifiants[0] = addAttachment(1, "R1").IdRattachementCaisse;
    identifiants[1] = 999;
    const int second = addAttachment(2, "R2").IdRattachementCaisse;
    CasesRattachement cases;
    ChargeRattachementsCaisses(cases, identifiants);
    EXPECT_EQ(RattachementCaisse_ResoutChamp(cases, 11).text(), "R1");
    EXPECT_EQ(RattachementCaisse_ResoutChamp(cases, 2).integer(), 0);
    EXPECT_FALSE(RattachementCaisse_ResoutChamp(cases, 17));

    for (const auto& [numero, taken] : {std::pair{"R1", false}, {"R2", true}}) {
        bool changed = !taken;
        user.run([&] { changed = RattachementCaisse_ChoisitPourCase(3, cases); });
        user.selectRow(numero);
        user.command("Choisir");
        EXPECT_EQ(changed, taken);
    }
    user.run([&] { RattachementCaisse_ChoisitPourCase(1, cases); });
    user.click("Retirer ce numéro");
    user.click("OK");
    EXPECT_TRUE(RattachementCaisse_RendIdentifiants(cases, identifiants));
    EXPECT_THAT(identifiants, ::testing::ElementsAre(0, 0, second, 0, 0));
}

TEST_F(Funds, ThePrintCoversTheRangeWithTheAttachments)
{
    onFund("AGIRC-ARRCO", "Modifier");
    user.click("Déclaration annuelle");
    user.click("Autres numéros de rattachement");
    user.command("Créer");
    user.fill("Numéro", "R-2026");
    user.fill("Intitulé", "Contrat des cadres");
    user.click("Enregistrer");
    user.press(Qt::Key_Escape);
    user.press(Qt::Key_Escape);

    PrintedPdf pdf;
    onFund("URSSAF", "Imprimer");
    user.fill("Du code", "2");
    user.fill("Au code", "3");
    user.click("Imprimer");
    EXPECT_EQ(pdf.pages().size(), 2);
    EXPECT_THAT(pdf.text(), Holds("R-2026 Contrat des cadres"));
    EXPECT_THAT(pdf.text(), Holds("Organisme de prévoyance"));
    EXPECT_THAT(pdf.text(), Not(Holds("URSSAF")));
    EXPECT_THAT(pdf.text(), Not(Holds("Mutuelle")));
}

} // namespace
} // namespace ravo::test

// The declarations to the funds, through the menus, on the sample company in February.
#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/records/F_DUCS1.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_KES.h"
#include "core/platform/paths.h"
#include "features/ducs/rules/ducs_periods.h"
#include "features/ducs/rules/ducs_records.h"
#include "features/ducs/rules/ducs_tables.h"
#include "support/database/read_faults.h"
#include "support/online/portal_server.h"
#include "support/print/printed_pdf.h"
#include "support/program/program_fixture.h"

#include <QScopedValueRollback>

namespace ravo::test {
namespace {

using ::testing::AllOf;
using ::testing::Each;
using ::testing::Not;
using ::testing::SizeIs;

class FundDeclarations : public ProgramTest {
protected:
    FundDeclarations() { user.command("Déclarations aux caisses"); }

    void compute(const QString& form)
    {
        user.command("Calculer les déclarations");
        user.choose("Forme", form);
        user.choose("Période", "Un mois");
        user.fill("Du", "01/01/2026");
        user.fill("au", "31/01/2026");
        user.click("Calculer");
        EXPECT_TRUE(user.waitFor([&] { return user.screenNumber() == 717; }))
            << user.screenNumber() << user.boxText().toStdString();
    }

    // As it is stored.
    F_DUCS1 stored(int caisse)
    {
        for (const F_DUCS1& entete : records(openFile<F_DUCS1>(), 1)) {
            if (entete.EC_Caisse == caisse)
                return entete;
        }
        return {};
    }

    static double paid(const F_DUCS1& entete)
    {
        return entete.Banque_[0].Montant + entete.Banque_[1].Montant + entete.Banque_[2].Montant;
    }

    PrintedPdf pdf;
};

TEST_F(FundDeclarations, AreComputedCorrectedAndPrinted)
{
    const auto caisses = openFile<F_KES>();
    PoseCleNumero(*caisses, 2);
    ASSERT_TRUE(found(SCHERCHER(caisses, 1)));
    caisses->KE_DUCS_.SousTitre1 = "Retraite complémentaire";
    caisses->KE_DUCS_.SousTitre2 = "région des Pays de la Loire";
    ASSERT_TRUE(written(SMODIFIER(caisses)));
    compute("Papier");
    EXPECT_THAT(pdf.text(), AllOf(Says("Mutuelle"), Says("Janvier 2026"), Says("25/02/2026"),
                                  Says("Fin du calcul")));
    EXPECT_THAT(user.rows(), AllOf(SizeIs(8), Each(Says("Janvier 2026"))));

    user.selectRow("AGIRC-ARRCO");
    user.command("Modifier");
    const double due = stored(2).D1_MontantAPayer;
    user.fill("Acomptes versés", "100");
    user.selectRow("RC11");
    user.click("Retirer");
    user.click("Oui");
    user.click("Effectifs");
    user.fill("Hommes", "5");
    EXPECT_EQ(user.text("Total"), "11");
    user.command("Enregistrer");
    const F_DUCS1 corrected = stored(2);
    EXPECT_LT(corrected.D1_MontantAPayer, due - 100);
    EXPECT_NEAR(paid(corrected), corrected.D1_MontantAPayer, 0.005);

    user.command("Imprimer les formulaires");
    user.fill("Du", "01/01/2026");
    user.click("Continuer");
    ASSERT_TRUE(user.waitFor([&] { return user.screenNumber() == 717; }));
    const QString forms = pdf.text();
    EXPECT_THAT(forms,
                AllOf(Says("Janvier 2026"), Says("Page 1 sur 1"), Says("Sous-total Régime général"),
                      Says("Retraite complémentaire région des Pays de la Loire"), Says("520,00"),
                      Says("Prélèvement de"), Says("le 15/02/2026"), Says("compte FR76 9990"),
                      Says("99912345800013 9 2611")));
    EXPECT_EQ(pdf.pages().size(), 8);
}

// A payslip has changed and the declarations are calculated again while one is open.
TEST_F(FundDeclarations, ACorrectionKeepsTheCalculationMadeMeanwhile)
{
    compute("Papier");
    user.selectRow("AGIRC-ARRCO");
    user.command("Modifier");
    F_DUCS1 entete = stored(2);
    const double due = entete.D1_MontantAPayer;
    std::vector<F_DUCS2> lignes = lignesDUCS(entete);
    lignes.front().D2_Montant = lignes.front().D2_Montant + 1235;
    entete.D1_MontantAPayer = due + 1235;
    Transaction calculation;
    ASSERT_TRUE(writeDUCS(entete, lignes) && calculation.commit());

    user.fill("Acomptes versés", "1");
    user.command("Enregistrer");
    EXPECT_EQ(user.screenNumber(), 717) << user.boxText().toStdString();
    EXPECT_NEAR(stored(2).D1_MontantAPayer, due + 1234, 0.005);
    EXPECT_NEAR(paid(stored(2)), due + 1234, 0.005);
    EXPECT_NEAR(sommeDesLignes(stored(2)), due + 1235, 0.005);
}

TEST_F(FundDeclarations, PayWhatIsOwedWhateverIsTypedInThem)
{
    compute("Papier");
    user.selectRow("URSSAF");
    user.command("Modifier");
    const F_DUCS1 computed = stored(1);
    EXPECT_NEAR(paid(computed), computed.D1_MontantAPayer, 0.005);

    user.click("Ajouter");
    user.fill("Code", "959D");
    user.fill("Base", "1000");
    user.fill("Taux", "25,04");
    EXPECT_EQ(user.text("Montant"), "250,00");
    user.fill("Montant", "250,40");
    user.click("OK");
    user.selectRow("332P");
    user.click("Modifier");
    const double before = QLocale(QLocale::French).toDouble(user.text("Montant"));
    user.fill("Montant", "30,3");
    user.click("OK");
    user.fill("Acomptes versés", "100,45"); // the fund itself rounds to the euro
    user.fill("Régularisations", "7");
    user.command("Enregistrer");

    const F_DUCS1 corrected = stored(1);
    EXPECT_NEAR(corrected.D1_MontantAPayer,
                computed.D1_MontantAPayer + 250.40 + 30.3 - before - 100.45 + 7, 0.005);
    EXPECT_NEAR(sommeDesLignes(corrected) - 100.45 + 7, corrected.D1_MontantAPayer, 0.005);
    EXPECT_NEAR(paid(corrected), corrected.D1_MontantAPayer, 0.005);
}

TEST_F(FundDeclarations, AreNotLeftHalfPaidWithoutAQuestion)
{
    compute("Papier");
    const auto giveUp = [this](const char* page, const std::function<void()>& change,
                               const char* words) {
        user.selectRow("URSSAF");
        user.command("Modifier");
        user.click(page);
        change();
        user.command("Enregistrer");
        EXPECT_THAT(user.boxText(), Says(words));
        user.click("Non");
        user.press(Qt::Key_Escape);
        user.click("Ne pas enregistrer");
    };
    giveUp(
        "Paiement", [this] { user.fill("Paiement 1/Banque", ""); }, "Les paiements font");
    giveUp(
        "Année et néant", [this] { user.click("Déclaration néant"); }, "sans paiement");
    EXPECT_NEAR(paid(stored(1)), stored(1).D1_MontantAPayer, 0.005);
}

TEST_F(FundDeclarations, OfAMonthHoldNoOtherAndNameWhoseContributionsAreMissing)
{
    user.command("Calculer les déclarations");
    user.choose("Période", "Un mois");
    user.fill("Du", "01/01/2026");
    EXPECT_EQ(user.text("au"), "31/01/2026");
    user.fill("Du", "01/02/2026");
    user.click("Calculer");
    EXPECT_TRUE(user.waitFor([&] { return user.screenNumber() == 124; }));
    EXPECT_THAT(user.boxText(), AllOf(Says("restent à calculer"), Says("AUBRY")));
}

TEST_F(FundDeclarations, OfAnotherKindHoldTheTypedDates)
{
    const auto dates = [this](const char* kind) {
        user.choose("Période", kind);
        return user.text("Du") + '-' + user.text("au");
    };
    user.command("Calculer les déclarations");
    EXPECT_EQ(dates("Un mois"), "01/02/2026-28/02/2026");
    user.fill("Du", "01/12/2025");
    EXPECT_EQ(dates("Un trimestre"), "01/10/2025-31/12/2025");
    EXPECT_EQ(dates("Un mois"), "01/12/2025-31/12/2025");
    user.press(Qt::Key_Escape);

    user.command("Générer le fichier EDI");
    user.fill("Du", "01/01/2026");
    user.fill("au", "31/01/2026");
    EXPECT_EQ(dates("Trimestrielles"), "01/01/2026-31/03/2026");
    EXPECT_EQ(dates("Toutes"), "01/01/2026-31/01/2026");
}

// Or all that is still due would be declared with the year, and paid in January.
TEST_F(FundDeclarations, AreOfThePeriodChosenOnceARecapitulationIsTakenBack)
{
    user.command("Calculer les déclarations");
    user.choose("Forme", "EDI");
    user.choose("Période", "Un mois");
    user.fill("Du", "01/01/2026");
    user.click("Des URSSAF");
    EXPECT_EQ(user.text("Période"), "L'année");
    user.click("Des URSSAF");
    EXPECT_EQ(user.text("Période"), "Un mois");
    EXPECT_EQ(user.text("au"), "31/01/2026");

    user.choose("Forme", "Papier");
    user.choose("Période", "L'année");
    user.choose("Forme", "EDI");
    EXPECT_EQ(user.text("Période"), "Celle de chaque caisse");
}

TEST_F(FundDeclarations, HaveAFormWhetherEmptyOrLong)
{
    compute("Papier");
    F_DUCS1 entete = stored(4);
    entete.D1_DUCSVersion = 0;
    entete.D1_ZoneLibreOptique = "770";
    std::vector<F_DUCS2> lignes(50, lignesDUCS(entete).at(0));
    for (int i = 0; i < 50; ++i) {
        lignes[i].D2_CodeDUCS = QString("Z%1").arg(i);
        if (i >= 40) // collected for another fund
            lignes[i].D2_CaissePourCodeDUCS = 1;
    }
    const auto organismes = openFile<F_ETC>();
    PrepareCleAdresseOrganismeNumero(*organismes, entete.ET_Etablissement, entete.EC_Caisse);
    ASSERT_TRUE(found(SCHERCHER(organismes, 2)));
    organismes->EC_PDUCS_.Effectifs = 7;
    Transaction transaction;
    ASSERT_TRUE(written(SMODIFIER(organismes)) && writeDUCS(entete, lignes) &&
                transaction.commit());

    user.command("Calculer les déclarations");
    user.click("Seulement des déclarations sans cotisation");
    user.choose("Période", "Un mois");
    user.fill("Du", "01/02/2026");
    user.fill("au", "28/02/2026");
    user.click("Calculer");
    ASSERT_TRUE(user.waitFor([&] { return user.screenNumber() == 717; }));

    user.command("Imprimer les formulaires");
    user.fill("Du", "01/01/2026");
    user.click("Continuer");
    ASSERT_TRUE(user.waitFor([&] { return user.screenNumber() == 717; }));
    const QString forms = pdf.text();
    EXPECT_THAT(forms, AllOf(Says("Page 1 sur 3"), Says("Page 2 sur 3"), Says("Page 3 sur 3")));
    EXPECT_THAT(forms, Says("Février 2026"));
    EXPECT_THAT(forms, Says("Sous-total URSSAF"));
    EXPECT_THAT(forms, Says("Cadres 1"));
    EXPECT_THAT(forms, Says("770000000000000000000000000000 99912345800013 2611"));

    user.command("Imprimer les formulaires");
    user.fill("Du", "01/01/2026");
    user.click("Y compris les déclarations électroniques");
    user.click("Exporter dans un fichier");
    user.file = "formulaires.txt";
    user.click("Continuer");
    ASSERT_TRUE(user.waitFor([&] { return user.screenNumber() == 717; }));
    const QString lines = QString::fromLatin1(contentOf("formulaires.txt"));
    EXPECT_EQ(lines.count("\tZ"), 50);
    EXPECT_THAT(lines, Says("Total des cotisations"));
}

TEST_F(FundDeclarations, AreFilteredDuplicatedAndDeleted)
{
    compute("Papier");
    user.selectRow("Mutuelle");
    user.command("Dupliquer");
    user.choose("Mois", "Mars");
    user.click("OK");
    EXPECT_EQ(user.screenNumber(), 718);
    user.press(Qt::Key_Escape);
    EXPECT_THAT(user.rows(), SizeIs(9));
    user.selectRow("Mars 2026");
    user.command("Supprimer");
    user.click("Supprimer");
    EXPECT_THAT(user.rows(), SizeIs(8));
    user.command("Trimestrielles");
    EXPECT_THAT(user.rows(), SizeIs(0));
}

TEST_F(FundDeclarations, AreNeitherReplacedNorPurgedWithoutAQuestion)
{
    compute("Papier");
    user.selectRow("AGIRC-ARRCO");
    user.command("Modifier");
    user.fill("Acomptes versés", "100");
    user.command("Enregistrer");
    const double corrected = stored(2).D1_MontantAPayer;

    user.command("Calculer les déclarations");
    user.choose("Période", "Un trimestre");
    user.fill("Du", "01/03/2026");
    EXPECT_EQ(user.text("Du"), "01/01/2026"); // it would be replaced by March alone
    user.choose("Période", "Un mois");
    user.fill("Du", "01/01/2026");
    user.click("Calculer");
    ASSERT_TRUE(user.waitFor([&] { return user.boxText().contains("les remplacer"); }));
    EXPECT_THAT(user.boxText(), Says("1, AGIRC-ARRCO"));
    user.click("Non");
    ASSERT_TRUE(user.waitFor([&] { return user.screenNumber() == 717; }));
    EXPECT_EQ(stored(2).D1_MontantAPayer, corrected);

    user.command("Dupliquer"); // or it would be the fund's last one, which stays
    user.choose("Mois", "Mars");
    user.click("OK");
    user.press(Qt::Key_Escape);
    user.command("Purger");
    user.fill("Périodes terminées au", "31/01/2026");
    user.click("Supprimer");
    EXPECT_THAT(user.boxText(), AllOf(Says("reste à calculer"), Says("Les supprimer ?")));
    user.click("Non");
    EXPECT_EQ(stored(2).D1_MontantAPayer, corrected);
}

// A difference of an earlier period is typed there, and then somebody learns of a late payslip.
TEST_F(FundDeclarations, KeepWhatWasTypedBesideThePayslipsWhenTheyAreComputedAgain)
{
    compute("Papier");
    const double due = stored(2).D1_MontantAPayer;
    user.selectRow("AGIRC-ARRCO");
    user.command("Modifier");
    user.fill("Acomptes versés", "100");
    user.fill("Régularisations", "389");
    user.command("Enregistrer");
    for (const bool changed : {true, false}) {
        user.command("Calculer les déclarations");
        user.choose("Période", "Un mois");
        user.fill("Du", "01/01/2026");
        user.click("Calculer");
        if (changed) {
            ASSERT_TRUE(user.waitFor([&] { return user.boxText().contains("les remplacer"); }));
            user.click("Oui");
        }
        ASSERT_TRUE(user.waitFor([&] { return user.screenNumber() == 717; }));
        EXPECT_DOUBLE_EQ(stored(2).D1_MontantAPayer, due + 289);
    }
    user.selectRow("AGIRC-ARRCO");
    user.command("Dupliquer"); // it is paid once
    user.choose("Mois", "Mars");
    user.click("OK");
    EXPECT_EQ(user.text("Régularisations"), "0,00");
    EXPECT_EQ(user.text("Acomptes versés"), "0,00");
}

TEST_F(FundDeclarations, GoToAFileOnceTheyAreRight)
{
    compute("EDI");
    user.selectRow("Mutuelle");
    user.command("Modifier");
    user.click("Dates et identification");
    user.fill("Numéro d'affiliation", "XX-999");
    user.command("Enregistrer");
    user.command("Générer le fichier EDI");
    user.fill("Du", "01/01/2026");
    user.click("Continuer");
    user.fill("SIRET", "99912345800014");
    user.click("Suivant");
    user.click("Générer le fichier");
    EXPECT_EQ(user.screenNumber(), 1551);
    user.click("Contrôler");
    EXPECT_EQ(user.screenNumber(), 1552);
    EXPECT_TRUE(QFile::exists(productPath("TRANSFERT/DEMO-DUCSEDIErrors.Txt")));
    user.click("Précédent");
    user.click("Précédent");
    user.click("Précédent");
    user.fill("SIRET", "99912345800013");
    user.click("Suivant");
    user.click("Générer le fichier");
    user.click("Contrôler");
    EXPECT_EQ(user.screenNumber(), 1553);
    user.click("Terminer");
    EXPECT_THAT(user.boxText(), Says("rien n'a été transmis"));
    user.press(Qt::Key_Return);
    // That of the declaration, of the main establishment, then of the one declared.
    EXPECT_EQ(contentOf(productPath("TRANSFERT/DEMO-DUCSEDI.TXT")).count("RFF+ACD:XX-999'"), 3);
}

// What is on paper may be with the fund: only a preview is not.
TEST_F(FundDeclarations, OnPaperChangeOnlyWhenSomebodyAgreesAndTheDifferenceIsNamed)
{
    compute("Papier");
    const auto printForms = [this] {
        user.command("Imprimer les formulaires");
        user.fill("Du", "01/01/2026");
        user.click("Continuer");
        ASSERT_TRUE(user.waitFor([&] { return user.screenNumber() == 717; }));
    };
    const auto isPrinted = [this] { return (stored(4).ZR_D1_FlagInfosGenerales & imprimee) != 0; };
    {
        const QScopedValueRollback shown(printHooks().deliver);
        printHooks().deliver = [](const SpooledDocument&) { return Livraison::Apercu; };
        printForms();
    }
    EXPECT_FALSE(isPrinted());
    printForms();
    EXPECT_TRUE(isPrinted());
    compute("Papier"); // the same amounts need no question
    EXPECT_TRUE(isPrinted());
    user.command("Imprimer les formulaires"); // nor a second form
    user.click("Continuer");
    EXPECT_THAT(user.boxText(), AllOf(Says("déjà imprimés"), Says("Janvier 2026")));
    user.press(Qt::Key_Return);
    user.click("Y compris les formulaires déjà imprimés");
    user.click("Continuer");
    ASSERT_TRUE(user.waitFor([&] { return user.screenNumber() == 717; }));
    EXPECT_EQ(pdf.pages().size(), 8);

    const double before = stored(4).D1_MontantAPayer;
    const TablesDUCS tables;
    const auto lines = openFile<F_HCOT>();
    for (F_HCOT& line : records(lines, 1)) {
        if (std::ranges::any_of(tables.cotisations, [&](const F_RUB& item) {
                return item.RU_Rubrique == line.HC_Rubrique && item.RU_Caisse == 4;
            })) {
            line.HC_Montant_Patronal += 30;
            ASSERT_TRUE(written(SMODIFIER(lines)));
            break;
        }
    }
    const auto again = [this](const char* answer) {
        user.command("Calculer les déclarations");
        user.choose("Période", "Un mois");
        user.fill("Du", "01/01/2026");
        user.click("Calculer");
        ASSERT_TRUE(user.waitFor([&] { return user.boxText().contains("les remplacer"); }));
        EXPECT_THAT(user.boxText(), AllOf(Says("Mutuelle"), Not(Says("AGIRC"))));
        user.click(answer);
        ASSERT_TRUE(user.waitFor([&] { return user.screenNumber() == 124; }));
    };
    again("Non");
    EXPECT_THAT(user.boxText(), Says("Vous gardez ces déclarations"));
    user.press(Qt::Key_Return);
    ASSERT_TRUE(user.waitFor([&] { return user.screenNumber() == 717; }));
    EXPECT_EQ(stored(4).D1_MontantAPayer, before);
    again("Oui");
    EXPECT_THAT(user.boxText(), AllOf(Says("Déjà imprimées"), Says("différence 30,00 €")));
    user.press(Qt::Key_Return);
    ASSERT_TRUE(user.waitFor([&] { return user.screenNumber() == 717; }));
    EXPECT_EQ(stored(4).D1_MontantAPayer, before + 30);
    printForms();
    EXPECT_EQ(pdf.pages().size(), 1) << "the one that has changed";

    user.selectRow("Mutuelle");
    user.command("Modifier");
    user.fill("Acomptes versés", "5");
    user.command("Enregistrer");
    EXPECT_THAT(user.boxText(), AllOf(Says("Mutuelle, janvier 2026"), Says("différence -5,00 €")));
    user.press(Qt::Key_Return);
    printForms();
    EXPECT_EQ(pdf.pages().size(), 1);
}

// One file for each fund: that of the first is still to be deposited.
TEST_F(FundDeclarations, InAFileAreNotReplacedWithoutAQuestion)
{
    compute("EDI");
    const auto generate = [this](const char* from, const char* to) {
        user.command("Générer le fichier EDI");
        user.fill("De la caisse", from);
        user.fill("Établissements et caisses/à#2", to);
        user.click("Continuer");
        user.click("Suivant");
        user.click("Générer le fichier");
    };
    generate("1", "1");
    user.click("Contrôler");
    user.click("Terminer");
    EXPECT_THAT(user.boxText(), Says("rien n'a été transmis"));
    user.press(Qt::Key_Return);
    const QString path = productPath("TRANSFERT/DEMO-DUCSEDI.TXT");
    const QByteArray first = contentOf(path);

    generate("2", "4");
    EXPECT_THAT(user.boxText(), AllOf(Says("Janvier 2026 : URSSAF"), Says("Le remplacer ?")));
    user.press(Qt::Key_Return);
    EXPECT_EQ(user.screenNumber(), 1151);
    EXPECT_EQ(contentOf(path), first);
    user.click("Générer le fichier");
    user.click("Oui");
    EXPECT_EQ(user.screenNumber(), 1551);
    EXPECT_NE(contentOf(path), first);
    user.click("Précédent");
    user.click("Générer le fichier"); // what is there was not sent
    EXPECT_EQ(user.screenNumber(), 1551);
}

TEST_F(FundDeclarations, GoToNoFileWhenOneCannotBeRead)
{
    compute("EDI");
    for (const int rank : {5, 40, 120}) {
        user.command("Générer le fichier EDI");
        user.fill("Du", "01/01/2026");
        const FailingRead failure(rank);
        user.click("Continuer");
        EXPECT_TRUE(failure.reached());
        EXPECT_NE(user.screenNumber(), 1150) << rank;
        EXPECT_EQ(user.takeErrors().size(), 1) << rank;
        while (user.screenNumber() != 717)
            user.press(Qt::Key_Escape);
    }
}

TEST_F(FundDeclarations, AreSentToThePortalThatMayRefuseThem)
{
    compute("EDI");
    user.password = "secret";
    PortalServer portal;
    const auto prepare = [this](bool again = false) {
        user.command("Générer le fichier EDI");
        if (again)
            user.click("Y compris ce qui est déjà parti");
        user.click("Continuer");
        user.click("Suivant");
        return user.text("À payer");
    };
    const auto send = [&] {
        EXPECT_THAT(prepare(), ::testing::Not(Holds("déjà parti")));
        user.click("Générer le fichier");
        user.click("Contrôler");
        user.click("Terminer");
        EXPECT_TRUE(user.waitFor([&] { return user.screenNumber() == 124; }));
        const QString said = user.boxText();
        user.press(Qt::Key_Return);
        return said;
    };
    portal.answers = {{.result = 4, .reason = "SIRET inconnu"}, {.silent = true}};
    EXPECT_THAT(send(), AllOf(Says("pas été acceptée"), Says("SIRET inconnu")));
    const QString kept = productPath("TRANSFERT/DEMO-DUCSEDI.XML");
    ASSERT_TRUE(QFile::exists(kept));

    EXPECT_THAT(send(), Says("pas été acceptée"));
    EXPECT_THAT(send(), Says("transmis et accepté"));
    ASSERT_EQ(portal.requests.size(), 3u);
    QFile document(kept);
    ASSERT_TRUE(document.open(QIODevice::ReadOnly));
    EXPECT_EQ(portal.requests[2].value("texte").toString().toUtf8(), document.readAll());
    EXPECT_EQ(portal.requests[2].value("declaration.debut"), "2026-01-01");
    user.command("Générer le fichier EDI");
    user.click("Continuer");
    EXPECT_THAT(user.boxText(), AllOf(Says("déjà parties"), Says("Janvier 2026 : URSSAF")));
    user.press(Qt::Key_Return);
    user.press(Qt::Key_Escape);
    EXPECT_THAT(prepare(true), Holds("déjà parti pour URSSAF"));
}

TEST_F(FundDeclarations, AreIntroducedByAnAssistantThatRemembersItsAnswers)
{
    user.command("Me laisser guider");
    user.click("Mes établissements ont leur SIRET et leur code APE");
    user.click("Ils sont rattachés à leurs caisses");
    user.click("J'enverrai les déclarations par fichier");
    user.click("Suivant");
    EXPECT_EQ(user.screenNumber(), 2503);
    user.click("Suivant");
    user.click("Précédent");
    user.click("Précédent");
    EXPECT_EQ(user.screenNumber(), 2500);
    user.click("J'enverrai les déclarations par fichier");
    user.click("Suivant");
    EXPECT_EQ(user.screenNumber(), 2504);
    user.click("Terminer");

    user.command("Me laisser guider");
    EXPECT_EQ(user.text("Ils sont rattachés à leurs caisses"), "1");
    EXPECT_EQ(user.text("J'enverrai les déclarations par fichier"), "0");
    user.click("Ils sont rattachés à leurs caisses");
    user.click("Fermer");
    user.click("Ne pas enregistrer");
    EXPECT_EQ(user.screenNumber(), 717);
}

} // namespace
} // namespace ravo::test

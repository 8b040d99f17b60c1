// The payments through the menus, on the sample company: 20 payslips of February, 45,503.35 euros.
#include "core/database/company/bases.h"
#include "core/datamodel/records/F_CUMSAL.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_RIB.h"
#include "core/payroll/employees/pay_day.h"
#include "core/payroll/loans/advances.h"
#include "core/payroll/periods/period_closing.h"
#include "core/payroll/periods/unsettled_nets.h"
#include "core/platform/paths.h"
#include "core/runtime/calendar.h"
#include "core/session/rights.h"
#include "february_fixture.h"
#include "support/core/little_room.h"
#include "support/online/portal_server.h"
#include "support/ui/grid_cells.h"

#include <QDir>
#include <QPushButton>
#include <QRegularExpression>
#include <QScopedValueRollback>

namespace ravo::test {
namespace {

using ::testing::AllOf;
using ::testing::Not;

class Payments : public FebruaryScenario {
protected:
    Payments() { calculateFebruary(); }

    static QString shownAmount(double amount)
    {
        return QLocale("fr").toString(amount, 'f', 2).replace(QChar(0x202F), u' ');
    }

    // On that day of February.
    void closeAlone(const QString& matricule, int day)
    {
        user.run([&] {
            FileOwner owner;
            ClotureParLot closing(
                owner, {.mode = ModeCloture::Individuelle, .date = JourDepuisDate(day, 2, 2026)});
            ASSERT_TRUE(found(ChercheSalarie(owner.files().add<F_SAL>(), matricule)));
            ASSERT_EQ(closing.BCLO_G_ClotureSalarie(), IssueCloture::Cloture);
            closing.BCLO_G_TermineCloture();
        });
    }

    void correctBaseSalary(const QString& matricule, const QString& salary)
    {
        user.command("Saisie des bulletins");
        user.selectRow(matricule);
        user.press(Qt::Key_Return);
        fillCell(user, 0, 5, salary);
        user.click("Calculer");
        user.click("Enregistrer");
        close();
    }

    void enterAdvance(const QString& amount)
    {
        user.command("Acomptes");
        user.selectRow("0013");
        user.press(Qt::Key_Return);
        user.fill("À verser", amount);
        user.click("Enregistrer");
    }

    // Clicks, and reads every box of the run to its end.
    QString saidAfter(const QString& button)
    {
        constexpr int infoBox = 124;
        const auto isTold = [this] { return user.screenNumber() == infoBox; };
        user.click(button);
        EXPECT_TRUE(user.waitFor(isTold, 60000)) << user.screenNumber();
        QString said;
        for (; isTold(); user.press(Qt::Key_Return))
            said += user.boxText() + '\n';
        close();
        return said;
    }

    // The first month was closed with no payment, which the transfers of the next one tell.
    void leaveUnpaidJanuary()
    {
        EXPECT_THAT(user.boxText(), Says("janvier 2026 : aucun paiement noté"));
        user.press(Qt::Key_Return);
    }

    // How many transfers a SEPA file announces, and their sum.
    static QString announced(const QString& path)
    {
        static const QRegularExpression sums(
            "<NbOfTxs>(\\d+)</NbOfTxs>\\s*<CtrlSum>([\\d.]+)</CtrlSum>");
        const auto match = sums.match(contentOf(path));
        return match.captured(1) + ' ' + match.captured(2);
    }

    template <typename R>
    static void putFirstBic(const char* value, ShortString<11>& (*bic)(R&))
    {
        const auto file = openFile<R>();
        ASSERT_TRUE(hasRecord(SPREMIERE(file, 1)));
        bic(*file) = value;
        ASSERT_TRUE(written(SMODIFIER(file)));
    }
};

// They share their screens.
TEST_F(Payments, OfSalariesAndOfAdvancesSayWhichTheyAre)
{
    for (const auto& [command, title] : {std::pair("Virements", "Virements des salaires"),
                                         {"Virements des acomptes", "Virements des acomptes"},
                                         {"Chèques des acomptes", "Chèques des acomptes"},
                                         {"État des acomptes", "État des acomptes"},
                                         {"Journal comptable", "Journal comptable"}}) {
        user.command(command);
        EXPECT_EQ(user.screen().title(), title);
        close();
    }
}

TEST_F(Payments, TheListIsPrintedByReturnWhenItReplacesTheFile)
{
    user.command("Virements");
    user.choose("Produire", "Liste");
    const auto* print = user.field("Imprimer").findChild<QPushButton*>();
    ASSERT_TRUE(print);
    EXPECT_TRUE(print->isDefault());
}

// By transfer from two accounts, a cheque and cash.
TEST_F(Payments, TheClosedMonthTickedByMistakeLeavesTheOpenOne)
{
    user.command("Virements");
    const QString former = user.text("Période") + user.text("Du") + user.text("au");
    for (int i = 0; i < 2; ++i)
        user.click("Bulletins clôturés pendant la période");
    EXPECT_EQ(user.text("Période") + user.text("Du") + user.text("au"), former);
    EXPECT_EQ(user.text("Bulletins édités du mois en cours"), "1");
}

TEST_F(Payments, AreThoseOfTheClosedMonthUntilTheNextOneIsOpened)
{
    user.run([] { ASSERT_TRUE(closeMois().moisCloture); });
    user.command("Virements");
    EXPECT_EQ(user.text("Bulletins clôturés pendant la période"), "1");
    EXPECT_EQ(user.text("Du") + " - " + user.text("au"), "01/02/2026 - 28/02/2026");
    user.click("Créer le fichier de virements");
    EXPECT_EQ(user.text("Libellé des virements"), "Salaires février 2026");
    close();
}

TEST_F(Payments, AMonthForgottenBeforeAPaidOneIsProposedAndAskedAbout)
{
    user.command("Virements");
    user.files = {productPath("ANGERS.xml"), productPath("NANTES.xml")};
    user.click("Créer le fichier de virements");
    user.click("Créer le fichier");
    user.press(Qt::Key_Return);
    leaveUnpaidJanuary();
    close();
    user.run([] { ASSERT_TRUE(closeMois().moisCloture); });

    user.command("Virements");
    EXPECT_EQ(user.text("Du") + " - " + user.text("au"), "01/01/2026 - 31/01/2026");
    user.click("Créer le fichier de virements");
    EXPECT_THAT(user.boxText(), AllOf(Says("janvier 2026"), Says("payés deux fois")));
    user.press(Qt::Key_Return); // in haste, it pays nobody
    EXPECT_EQ(user.screen().title(), "Virements des salaires");
    user.click("Créer le fichier de virements");
    user.click("Oui");
    EXPECT_EQ(user.text("Libellé des virements"), "Salaires janvier 2026");
}

TEST_F(Payments, AreListedByModeAndAccount)
{
    user.command("État des paiements");
    EXPECT_THAT(print(), AllOf(Holds("12 27 895,87"), Holds("6 10 903,28"), Holds("20 41 409,05")));

    // January is paid again from its closed payslips.
    double january = 0;
    for (const F_HCUM& each : records(openFile<F_HCUM>(), 1))
        january += each.HU_Constante == Cumul::NetAPayer ? each.HU_ValeurCumul.get() : 0;
    user.click("Bulletins clôturés pendant la période");
    EXPECT_EQ(user.text("Du") + " - " + user.text("au"), "01/01/2026 - 31/01/2026");
    EXPECT_THAT(print(), Holds(shownAmount(january)));
    close();

    user.command("Chèques");
    const PrintedPdf cheques;
    user.click("Imprimer");
    EXPECT_THAT(user.boxText(), Says("formules de chèque"));
    user.press(Qt::Key_Return);
    EXPECT_TRUE(user.waitFor([&] { return !cheques.path().isEmpty(); }));
    EXPECT_THAT(cheques.text(), AllOf(Holds("LE GOFF"), Holds("1 447,02")));
}

TEST_F(Payments, EachPayingAccountHasItsTransferFile)
{
    const QString angers = productPath("ANGERS.xml");
    const QString nantes = productPath("NANTES.xml");
    user.command("Virements");
    user.files = {angers, angers, nantes};
    user.click("Créer le fichier de virements");
    user.click("Créer le fichier");
    EXPECT_THAT(user.boxText(), Says("déjà les virements d'un autre compte"));
    user.press(Qt::Key_Return);
    EXPECT_THAT(user.boxText(), AllOf(Says("Angers, Banque de la Maine : 12 paiements, 27 895,87"),
                                      Says("Nantes, Banque de la Maine : 6 paiements, 10 903,28")));
    user.press(Qt::Key_Return);
    leaveUnpaidJanuary();
    EXPECT_EQ(announced(angers), "12 27895.87");
    EXPECT_EQ(announced(nantes), "6 10903.28");

    // Whoever gives up the second file is told that its employees are not paid.
    user.files = {angers};
    user.click("Créer le fichier de virements");
    EXPECT_THAT(user.boxText(), AllOf(Says("payés deux fois"), Says("Angers"), Says("Nantes")));
    for (int question = 0; question < 3; ++question) // all, then those of each account
        user.click("Oui");
    user.click("Créer le fichier");
    EXPECT_THAT(user.boxText(), Says("manque le fichier de 1 compte"));
}

TEST_F(Payments, TwoSitesThatPayFromOneAccountHaveOneFile)
{
    std::optional<F_RIB> first;
    const auto accounts = openFile<F_RIB>();
    for (F_RIB& account : records(accounts, 1)) {
        if (!first)
            first = account;
        account.RI_ = first->RI_;
        account.RI_CFONB_ = first->RI_CFONB_;
        ASSERT_TRUE(written(SMODIFIER(accounts)));
    }
    const QString path = productPath("TOUS.xml");
    user.command("Virements");
    user.files = {path};
    user.click("Créer le fichier de virements");
    user.click("Créer le fichier");
    EXPECT_THAT(user.boxText(), AllOf(Says("Angers, "), Says("Nantes, "), Says("18 paiements")));
    EXPECT_EQ(announced(path), "18 38799.15");
}

// The second file would replace the first.
TEST_F(Payments, ADateInTheNameOfAFileIsNotItsExtension)
{
    const QStringList files{productPath("Salaires 27.02.2026 Angers"),
                            productPath("Salaires 27.02.2026 Nantes")};
    user.command("Virements");
    user.files = {files.begin(), files.end()};
    user.click("Créer le fichier de virements");
    user.click("Créer le fichier");
    EXPECT_EQ(announced(files[0] + ".xml"), "12 27895.87");
    EXPECT_EQ(announced(files[1] + ".xml"), "6 10903.28");
}

TEST_F(Payments, AFullDiskKeepsTheTransfersOfLastMonthAndSaysSo)
{
    const QByteArray good = "the transfers of last month";
    const QStringList files{productPath("ANGERS.xml"), productPath("NANTES.xml")};
    for (const QString& file : files)
        writeFile(file, good);
    user.command("Virements");
    user.files = {files.begin(), files.end()};
    user.click("Créer le fichier de virements");
    {
        const LittleRoom disk(1000);
        user.click("Créer le fichier");
    }
    EXPECT_THAT(user.boxText() + user.takeErrors().join(' '), Says("disque"));
    for (const QString& file : files)
        EXPECT_EQ(contentOf(file), good);
}

// Everybody, from one account whose BIC is that one for this run.
void payFromOneAccount(Scenario& user, const QString& bic, const QString& path)
{
    user.command("Virements");
    user.click("Compte");
    user.command("Choisir");
    user.click("Coordonnées");
    user.fill("BIC", bic);
    user.click("OK");
    user.files = {path};
    user.click("Créer le fichier de virements");
    user.click("Créer le fichier");
}

TEST_F(Payments, OneAccountPaysEverybodyAndIsCorrectedForThatRunOnly)
{
    const QString path = productPath("TOUS.xml");
    payFromOneAccount(user, "ABCDFRPPXXX", path);
    EXPECT_EQ(announced(path), "18 38799.15");
    EXPECT_TRUE(contentOf(path).contains("<BICFI>ABCDFRPPXXX</BICFI>"));
    for (const F_RIB& compte : records(openFile<F_RIB>(), 1))
        EXPECT_NE(compte.RI_.Bic.text(), "ABCDFRPPXXX");
}

TEST_F(Payments, AnIBANIsEnoughToPayFrom)
{
    const QString path = productPath("IBAN.xml");
    payFromOneAccount(user, "", path);
    EXPECT_EQ(announced(path), "18 38799.15");
    EXPECT_TRUE(contentOf(path).contains("<DbtrAgt><FinInstnId><Othr><Id>NOTPROVIDED</Id></Othr>"
                                         "</FinInstnId></DbtrAgt>"));
}

TEST_F(Payments, TheBanksReceiveTheFilesAsTheyAre)
{
    PortalServer portal;
    user.password = "secret";
    user.command("Virements");
    user.click("Créer le fichier de virements");
    user.click("Créer et envoyer");
    ASSERT_TRUE(user.waitFor([&] { return user.boxText().contains("transmis et accepté"); }))
        << qPrintable(user.boxText());
    const QDir folder(productPath("TRANSFERT"));
    const QStringList files = folder.entryList({"*.xml"}, QDir::Files, QDir::Name);
    ASSERT_EQ(files.size(), 2);
    ASSERT_EQ(portal.requests.size(), 2u);
    for (int rank : {0, 1})
        EXPECT_EQ(portal.requests[rank].value("texte").toString().toUtf8(),
                  contentOf(folder.filePath(files[rank])));

    // The other administrator does not pay everybody a second time without being asked.
    user.click("OK");
    EXPECT_THAT(user.boxText(), Says("12 paiements"));
    user.click("OK");
    leaveUnpaidJanuary();
    user.click("Créer le fichier de virements");
    EXPECT_THAT(user.boxText(),
                AllOf(Says("payés deux fois"), Says("27 895,87"), Says("10 903,28")));
    user.press(Qt::Key_Return);
    EXPECT_EQ(portal.requests.size(), 2u);
}

TEST_F(Payments, AnAdvanceGoesToTheAccountAskedFor)
{
    user.command("Acomptes");
    user.selectRow("0013");
    user.press(Qt::Key_Return);
    user.fill("À verser", "250");
    user.choose("Compte à créditer", "Le second compte");
    user.click("Enregistrer");
    close();
    user.command("État des acomptes");
    EXPECT_THAT(print(), AllOf(Holds("MARCHAND"), Holds("250,00")));
    close();
    user.command("Virements des acomptes");
    user.file = productPath("ACOMPTE.xml");
    user.click("Créer le fichier de virements");
    user.click("Créer le fichier");
    EXPECT_EQ(announced(*user.file), "1 250.00");
    EXPECT_THAT(QString(contentOf(*user.file)), Says("FR7699901010000000001234579"));
    close();

    // The calculation knows that it is paid.
    user.command("Calculer les bulletins");
    user.click("Calculer");
    EXPECT_TRUE(user.waitFor([&] { return user.boxText().contains("Un acompte payé le"); }));
    close();

    // It may be paid again, but not unawares.
    user.command("Acomptes");
    user.selectRow("0013");
    user.press(Qt::Key_Plus);
    user.command("Noter comme versé");
    user.click("Oui");
    close();
    user.command("Virements des acomptes");
    user.click("Créer le fichier de virements");
    EXPECT_THAT(user.boxText(), AllOf(Says("payés deux fois"), Says("1 paiement, 250,00")));
    user.click("Non");
    EXPECT_EQ(user.screenNumber(), 5662);
}

// The bank may refuse it afterwards: it is paid again, and not taken back again.
TEST_F(Payments, AnAdvanceIsTakenBackOnceItIsPaidByWhoMay)
{
    enterAdvance("250");
    close();
    const auto pay = [this](bool again) {
        user.command("Virements des acomptes");
        user.file = productPath("ACOMPTE.xml");
        user.click("Créer le fichier de virements");
        if (again)
            user.click("Oui");
        user.click("Créer le fichier");
        EXPECT_EQ(announced(*user.file), "1 250.00");
        return user.boxText();
    };
    const auto asks = Says("retenir sur le bulletin du mois");
    {
        const QScopedValueRollback rights(currentRights());
        currentRights().set(14400, noRights);
        EXPECT_THAT(pay(false), Not(asks));
        close();
    }
    EXPECT_THAT(pay(true), asks);
    user.click("Oui");
    close();
    EXPECT_THAT(pay(true), Not(asks));
    close();
    user.command("Saisie des bulletins");
    user.selectRow("0013");
    user.press(Qt::Key_Return);
    user.click("Terminer"); // of the assistant
    EXPECT_THAT(user.rows().filter("8500|").join(' '), Says("250,00"));
}

TEST_F(Payments, AColleagueMayTakeAnAdvanceBackWhileTheQuestionIsAsked)
{
    enterAdvance("250");
    close();
    user.command("Virements des acomptes");
    user.file = productPath("ACOMPTE.xml");
    user.click("Créer le fichier de virements");
    user.click("Créer le fichier");
    user.run([] {
        FileOwner owner;
        DonneesDePaie plan;
        SalarieEnPaie colleague(owner, plan);
        const auto items = openFile<F_RUB>();
        findRubriqueDesAcomptes(items);
        ASSERT_TRUE(found(ChercheSalarie(colleague.salarie, "0013")));
        ASSERT_TRUE(colleague.read());
        const Acompte his =
            SAL_L_LitAcompte(colleague.set, NumeroCumul::PremierAcompte).value_or(Acompte{});
        EXPECT_EQ(verseEtIntegre(colleague, *items, 1, his, DonneDateDuJour()).total, 250);
    });
    user.click("Oui");
    EXPECT_EQ(user.screenNumber(), 5662) << user.boxText().toStdString();
}

// Whatever is typed once it has left.
TEST_F(Payments, ThePayslipAndTheAccountsFollowTheAdvanceThatWasPaid)
{
    const auto pay = [&] {
        enterAdvance("250");
        close();
        user.command("Virements des acomptes");
        user.file = productPath("ACOMPTE.xml");
        user.click("Créer le fichier de virements");
        user.click("Créer le fichier");
        close();
    };
    pay();
    user.command("Acomptes vers la comptabilité");
    user.click("Transférer en comptabilité");
    close();
    ASSERT_TRUE(QFile::remove(productPath("TRANSFERT/PONTCPT.PNM")));
    enterAdvance("");
    EXPECT_THAT(user.boxText(), Says("annulez aussi son écriture de 250,00"));
    user.click("Oui"); // the bank sent it back
    close();

    pay();
    enterAdvance("");
    EXPECT_THAT(user.boxText(), AllOf(Says("Un acompte de 250,00 a déjà été versé"),
                                      Not(Says("annulez aussi son écriture"))));
    user.click("Non");
    user.fill("À verser", "200");
    user.click("Enregistrer");
    user.selectRow("0013");
    user.press(Qt::Key_Plus);
    user.command("Noter comme versé");
    EXPECT_THAT(user.boxText(), Says("MARCHAND Claire : 250,00 €, déjà payés, et non 200,00 €"));
    user.click("Oui");
    close();
    user.command("Saisie des bulletins");
    user.selectRow("0013");
    user.press(Qt::Key_Return);
    user.click("Terminer"); // of the assistant
    EXPECT_THAT(user.rows().filter("8500|").join(' '), Says("250,00"));
    close();
    user.command("Acomptes vers la comptabilité");
    user.click("Transférer en comptabilité");
    close();
    const QString entries = contentOf(productPath("TRANSFERT/PONTCPT.PNM"));
    EXPECT_EQ(entries.count("250,00"), 2) << qPrintable(entries);
}

TEST_F(Payments, AClosedNetIsNotTakenBackTwiceNorPaidAgainInAnotherWay)
{
    closeAlone("0001", 15);
    closeAlone("0004", 15);
    user.command("Saisie des bulletins");
    user.selectRow("0004");
    user.press(Qt::Key_Return);
    user.click("Terminer");      // of the assistant
    fillCell(user, 0, 5, "300"); // what his second payslip pays
    user.click("Enregistrer");
    close();
    calculateFebruary();
    const auto cumuls = openFile<F_HCUM>();
    PrepareCleHistoConstante(*cumuls, 4, Cumul::NetAPayer, JourDepuisDate(15, 2, 2026), 0);
    ASSERT_TRUE(found(SCHERCHER(cumuls, 1)));
    cumuls->HU_ValeurCumul = -50; // which the next payslip takes back
    ASSERT_TRUE(written(SMODIFIER(cumuls)));
    const auto closed = openFile<F_HAFF>();
    PrepareCleHistoAffectation(*closed, 1, JourDepuisDate(15, 2, 2026), 0);
    ASSERT_TRUE(found(SCHERCHER(closed, 1)));
    closed->HA_ModePaiement = 2; // cash
    ASSERT_TRUE(written(SMODIFIER(closed)));

    const QString angers = productPath("ANGERS.xml");
    user.command("Virements");
    user.click("Bulletins clôturés pendant la période");
    user.files = {angers, productPath("NANTES.xml")};
    user.click("Créer le fichier de virements");
    EXPECT_THAT(user.boxText(), AllOf(Says("n'étaient pas payés par ce moyen"), Says("0001 AUBRY"),
                                      Not(Says("DA SILVA"))));
    user.click("Non");
    user.click("Créer le fichier");
    const auto open = openFile<F_CUMSAL>();
    open->SA_No_Salarie = 4;
    open->VB_Numero = Cumul::NetAPayer;
    ASSERT_TRUE(found(SCHERCHER(open, 1)));
    const double net = open->VB_.ValeurCum_.Intermediaire;
    EXPECT_GT(net, 50);
    EXPECT_THAT(QString(contentOf(angers)), Says('>' + QString::number(net, 'f', 2) + '<'));
}

TEST_F(Payments, AnAdvanceThatNoPayslipTakesBackIsNamedBeforeTheNetLeaves)
{
    user.command("Acomptes");
    user.selectRow("0013");
    user.press(Qt::Key_Return);
    user.fill("À verser", "300");
    user.click("Enregistrer");
    close();
    const auto named =
        AllOf(Says("ne retient pas"), Says("MARCHAND"), Says("Intégrer les acomptes"));
    user.command("Éditer les bulletins");
    user.click("Lancer");
    EXPECT_THAT(user.boxText(), named);
    user.click("Non");
    close();
    user.command("Virements");
    user.file = productPath("SALAIRES.xml");
    user.click("Créer le fichier de virements");
    EXPECT_THAT(user.boxText(), named);
    user.click("Non");
    EXPECT_FALSE(QFile::exists(*user.file));
    close();
    user.command("État des paiements");
    print();
    EXPECT_THAT(user.boxText(), named);
}

TEST_F(Payments, WhatBanksNeedIsCheckedBeforeAnyFile)
{
    putFirstBic<F_RENSSAL>(
        "", [](F_RENSSAL & fiche) -> auto& { return fiche.FP_Banque_.Sal_[0].Bic; });
    putFirstBic<F_RIB>(
        "AGRI", [](F_RIB & compte) -> auto& { return compte.RI_.Bic; });
    user.command("Virements");
    {
        const PrintedPdf check;
        user.click("Contrôler les coordonnées bancaires");
        EXPECT_TRUE(user.waitFor([&] { return !check.path().isEmpty(); }));
        EXPECT_THAT(check.text(), AllOf(Holds("Le BIC manque"), Not(Holds("AUBRY"))));
    }
    user.click("Créer le fichier de virements");
    EXPECT_THAT(user.boxText(), Says("Aucun fichier n'a été créé"));
    EXPECT_EQ(QDir(productPath("TRANSFERT")).entryList({"*-Vir*"}).size(), 0);
}

TEST_F(Payments, AnAccountThatTwoEmployeesShareIsNamedUnlessTheyLiveTogether)
{
    const auto first = openFile<F_RENSSAL>(), second = openFile<F_RENSSAL>();
    ASSERT_TRUE(hasRecord(SPREMIERE(first, 1)) && hasRecord(SPREMIERE(second, 1)) &&
                hasRecord(SAVANCER(second, 1)));
    second->FP_Banque_.Sal_[0] = first->FP_Banque_.Sal_[0];
    second->FP_Banque._CFONB_[0] = first->FP_Banque._CFONB_[0];
    ASSERT_TRUE(written(SMODIFIER(second)));
    const auto said = [&](const char* button) {
        user.command("Virements");
        user.click(button);
        const QString box = user.boxText();
        close();
        return box;
    };
    {
        const PrintedPdf check;
        user.command("Virements");
        user.click("Contrôler les coordonnées bancaires");
        EXPECT_TRUE(user.waitFor([&] { return !check.path().isEmpty(); }));
        EXPECT_THAT(check.text(), AllOf(Holds("C'est aussi le compte de 0001 AUBRY"),
                                        Holds("C'est aussi le compte de 0002 BENALI")));
        close();
    }
    EXPECT_THAT(said("Créer le fichier de virements"), Says("0001 AUBRY, 0002 BENALI"));

    second->FP_Adr_.Rue1 = first->FP_Adr_.Rue1;
    second->FP_Adr_.CodePostal = first->FP_Adr_.CodePostal;
    ASSERT_TRUE(written(SMODIFIER(second)));
    EXPECT_THAT(said("Créer le fichier de virements"), Not(Says("0001 AUBRY, 0002 BENALI")));
}

TEST_F(Payments, TheClosedPayslipsOfTheOpenMonthComeBeforeThoseOfTheLast)
{
    const auto proposed = [this] {
        user.command("Virements");
        user.click("Bulletins clôturés pendant la période");
        const QString from = user.text("Du");
        close();
        return from;
    };
    EXPECT_EQ(proposed(), "01/01/2026");
    closeAlone("0001", 15);
    EXPECT_EQ(proposed(), "01/02/2026");
}

// The bank would refuse the whole file.
TEST_F(Payments, WhoHasNoAccountIsLeftOutOfTheFileAndNamed)
{
    const auto fiches = openFile<F_RENSSAL>();
    ASSERT_TRUE(hasRecord(SPREMIERE(fiches, 1)));
    fiches->FP_Banque_.Sal_[0] = {};
    fiches->FP_Banque._CFONB_[0] = {};
    ASSERT_TRUE(written(SMODIFIER(fiches)));
    const QString angers = productPath("ANGERS.xml");
    user.command("Virements");
    user.files = {angers, productPath("NANTES.xml")};
    user.click("Créer le fichier de virements");
    user.fill("Date d'exécution", "");
    EXPECT_THAT(user.boxText(), Says("Indiquez la date"));
    user.press(Qt::Key_Return);
    user.fill("Date d'exécution", "27/02/2026");
    user.click("Créer le fichier");
    EXPECT_THAT(user.boxText(), AllOf(Says("ne sont pas payés"), Says("0001 AUBRY")));
    EXPECT_EQ(announced(angers), "11 22885.91");
    EXPECT_TRUE(contentOf(angers).contains("<Dt>2026-02-27</Dt>"));
}

// The next month's transfers pay that month only.
TEST_F(Payments, WhatAClosedMonthLeavesToPayIsNamedUntilItIsPaid)
{
    const auto run = [this](const QString& command, const QString& button) {
        user.command(command);
        return saidAfter(button);
    };
    const auto pay = [this](const QString& month) {
        user.files = {productPath(month + "-A.xml"), productPath(month + "-N.xml")};
        user.click("Créer le fichier de virements");
        for (const char* question : {"Les refaire en entier", "Payer aussi la différence"}) {
            if (user.boxText().contains(question))
                user.click(QString(question).startsWith("Payer") ? "Oui" : "Non");
        }
        return saidAfter("Créer le fichier");
    };

    const auto fiches = openFile<F_RENSSAL>();
    ASSERT_TRUE(hasRecord(SPREMIERE(fiches, 1)));
    const F_RENSSAL complete = *fiches;
    fiches->FP_Banque_.Sal_[0] = {};
    fiches->FP_Banque._CFONB_[0] = {};
    ASSERT_TRUE(written(SMODIFIER(fiches)));
    user.command("Virements");
    EXPECT_THAT(pay("02"), AllOf(Says("ne sont pas payés"), Says("0001 AUBRY")));
    *fiches = complete;
    ASSERT_TRUE(written(SMODIFIER(fiches)));
    correctBaseSalary("0002", "4700");
    correctBaseSalary("0009", "3300");
    markAllPrinted();

    const auto namesThem = AllOf(Says("leur net de février 2026"), Says("0001 AUBRY : payé 0,00 €"),
                                 Says("0002 BENALI : payé 3 355,73 €, net 3 215,95 €"),
                                 Says("0009 GUÉRIN : payé 2 186,73 €, net 2 541,90 €"));
    EXPECT_THAT(run("Clôturer le mois", "Clôturer"), AllOf(namesThem, Says("est clôturée")));
    run("Ouvrir le mois", "Ouvrir");
    calculateFebruary(); // which is now March
    user.command("Virements");
    EXPECT_THAT(pay("03"), namesThem);
    EXPECT_THAT(netsAvantPurge(JourDepuisDate(28, 2, 2026), 0).join('\n'),
                AllOf(Says("février 2026, 0001 AUBRY : payé 0,00 €"), Says("0009 GUÉRIN"),
                      Not(Says("BENALI")), Says("janvier 2026 : aucun paiement noté")));

    user.command("Virements");
    user.click("Bulletins clôturés pendant la période");
    pay("late");
    const QStringList left = netsARegler(periodOfMonths(2, 2026, 1), 0);
    ASSERT_EQ(left.size(), 1) << qPrintable(left.join('\n'));
    EXPECT_THAT(left[0], Says("0002 BENALI")); // who has had too much
}

// Money must not be missing without a word.
TEST_F(Payments, WhoIsNotPaidIsNamed)
{
    const auto salaries = openFile<F_SAL>();
    ASSERT_TRUE(hasRecord(SPREMIERE(salaries, 1)));
    salaries->SA_Etat_Paie = EtatPaie::Calcule; // calculated again, and not printed since
    ASSERT_TRUE(written(SMODIFIER(salaries)));
    user.command("État des paiements");
    EXPECT_THAT(print(), Not(Holds("AUBRY")));
    EXPECT_THAT(user.boxText(), AllOf(Says("n'est pas édité"), Says("0001 AUBRY")));
}

TEST_F(Payments, WhoIsClosedAloneForTheWholeMonthIsPaidAndMissesNoPayslip)
{
    closeAlone("0001", 28);
    user.command("État des paiements");
    user.click("Bulletins clôturés pendant la période");
    EXPECT_THAT(print(), Holds("AUBRY"));
    EXPECT_THAT(user.boxText(), Not(Says("n'est pas édité")));
}

TEST_F(Payments, TheSavingsExportsHaveALineForEachEmployee)
{
    user.command("Épargne salariale");
    for (const char* kind : {"Épargne salariale", "Participation"}) {
        user.choose("Produire", kind);
        user.file = productPath(QString(kind) + ".txt");
        EXPECT_THAT(print(), AllOf(Holds("AUBRY"), Holds("MARCHAND")));
        EXPECT_EQ(contentOf(*user.file).count('\n'), 20) << kind;
    }
}

// The service finds the BIC and confirms the IBAN; it does not change the account.
TEST_F(Payments, MissingBicsComeFromTheOnlineService)
{
    const auto bics = [] {
        QStringList found;
        for (const F_RENSSAL& fiche : records(openFile<F_RENSSAL>(), 1))
            found << fiche.FP_Banque_.Sal_[0].Bic;
        return found;
    };
    const QStringList before = bics();
    const auto fiches = openFile<F_RENSSAL>();
    ASSERT_TRUE(hasRecord(SPREMIERE(fiches, 1)));
    fiches->FP_Banque_.Sal_[0].Bic.clear();
    ASSERT_TRUE(written(SMODIFIER(fiches)));
    ASSERT_NE(bics(), before);

    PortalServer portal;
    user.password = "secret";
    user.command("Compléter les IBAN");
    user.click("Suivant");
    portal.answers = {{.silent = true}};
    user.click("Envoyer la demande");
    ASSERT_TRUE(user.waitFor([&] { return user.boxText().contains("Ibanisation.xml"); }));
    user.press(Qt::Key_Return);
    user.click("Envoyer la demande");
    ASSERT_TRUE(user.waitFor([&] { return user.boxText().contains("demande est envoyée"); }));
    user.press(Qt::Key_Return);
    const QString demande = portal.requests.back().value("texte").toString();
    EXPECT_EQ(demande.count("<RibToIbanElement>"), 1);

    QString answer = demande;
    answer.replace("</RibToIbanElement>", "<BIC>" + before[0] +
                                              "</BIC><CodeEtatTraduction>0</CodeEtatTraduction>"
                                              "</RibToIbanElement>");
    QString wrong = answer;
    const qsizetype iban = wrong.indexOf("<IBAN>") + 6;
    wrong[iban + 3] = wrong[iban + 3] == u'0' ? u'1' : u'0';
    portal.answers = {
        {.result = 4, .reason = "Pas encore prête"}, {.text = wrong}, {.text = answer}};
    user.click("Précédent");
    user.choose("Étape", "Recevoir la réponse");
    user.click("Suivant");
    user.click("Recevoir la réponse");
    ASSERT_TRUE(user.waitFor([&] { return user.boxText().contains("Pas encore prête"); }));
    user.press(Qt::Key_Return);
    const auto receive = [this] {
        const PrintedPdf pdf;
        user.click("Recevoir la réponse");
        EXPECT_TRUE(user.waitFor([&] { return !pdf.path().isEmpty(); }));
        return pdf.text();
    };
    EXPECT_THAT(receive(), Holds("n'est pas celui du compte"));
    EXPECT_NE(bics(), before);
    EXPECT_THAT(receive(), AllOf(Holds("Traitement effectué"), Not(Holds("Echec"))));
    EXPECT_EQ(bics(), before);

    // He has changed banks since the request.
    ASSERT_TRUE(hasRecord(SPREMIERE(fiches, 1)));
    TRib& account = fiches->FP_Banque_.Sal_[0];
    account.Code_Banque = "FR142004101005050";
    account.Code_Guichet = "0013M02606";
    ASSERT_TRUE(written(SMODIFIER(fiches)));
    portal.answers = {{.text = answer}};
    EXPECT_THAT(receive(), Holds("n'est pas celui du compte"));
    ASSERT_TRUE(hasRecord(SPREMIERE(fiches, 1)));
    EXPECT_EQ(account.Code_Guichet, "0013M02606");

    // Or he has closed his account.
    account = TRib();
    fiches->FP_Banque._CFONB_[0] = TRibCFONB();
    ASSERT_TRUE(written(SMODIFIER(fiches)));
    portal.answers = {{.text = answer}};
    EXPECT_THAT(receive(), Holds("n'est pas celui du compte"));
    ASSERT_TRUE(hasRecord(SPREMIERE(fiches, 1)));
    EXPECT_TRUE(account.Code_Banque.isBlank());
}

class PaymentsOfClosedMonths : public ProgramTest {
protected:
    PaymentsOfClosedMonths() : ProgramTest(SampleCompany::Annual) {}
};

TEST_F(PaymentsOfClosedMonths, AreProposedOnTheDayThatTheRunUses)
{
    const DayNumber usual = bankDay(addDays(DonneDateDuJour(), 20)),
                    early = bankDay(addDays(usual, -9));
    const auto closed = openFile<F_HAFF>();
    const auto payOn = [&](DayNumber first, DayNumber others) {
        for (const F_HAFF& payslip : records(closed, 1)) {
            closed->HA_DatePaiement = payslip.SA_No_Salarie == 1 ? first : others;
            ASSERT_TRUE(written(SMODIFIER(closed)));
        }
    };
    for (const DayNumber first : {usual, early}) {
        payOn(first, usual);
        user.command("Virements");
        EXPECT_EQ(user.text("Date de paiement"), FormateDate(usual));
        user.click("Créer le fichier de virements");
        EXPECT_EQ(user.text("Date d'exécution"), FormateDate(usual));
        while (user.screenNumber() != 0)
            user.press(Qt::Key_Escape);
    }
    user.command("État des paiements");
    EXPECT_EQ(user.text("Date de paiement"), "") << "each line has its own";
}

// A forgotten month is easily caught together with one that was paid already.
TEST_F(PaymentsOfClosedMonths, AreConfirmedWhenThereAreSeveral)
{
    user.command("Ouvrir le mois");
    user.click("Ouvrir");
    ASSERT_TRUE(user.waitFor([&] { return user.boxText().contains("est ouverte"); }, 60000));
    for (int depth = 0; depth < 4 && user.screenNumber() != 0; ++depth)
        user.press(Qt::Key_Escape); // nothing is purged
    user.command("Virements");
    user.choose("Période", "De date à date");
    user.fill("Du", "01/11/2026");
    user.fill("au", "31/12/2026");
    user.click("Créer le fichier de virements");
    EXPECT_THAT(user.boxText(), AllOf(Says("novembre 2026 : "), Says("décembre 2026 : ")));
    user.click("Non");
    EXPECT_EQ(user.screenNumber(), 5662);

    user.fill("Du", "01/12/2026");
    user.fill("Date de paiement", "30/11/2026");
    user.click("Créer le fichier de virements");
    EXPECT_THAT(user.boxText(), Says("précède le mois payé"));
    user.click("Oui");
    EXPECT_TRUE(user.shows("Date d'exécution"));
}

} // namespace
} // namespace ravo::test

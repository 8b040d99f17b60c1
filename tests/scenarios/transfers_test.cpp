// One change for several companies, and one run on several companies, through the menus.
#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_ORG.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/platform/paths.h"
#include "core/runtime/dates.h"
#include "core/session/company_processings.h"
#include "core/session/records/F_INSTANCE.h"
#include "support/print/printed_pdf.h"
#include "support/program/program_fixture.h"
#include "toolkit/launcher/company_runs.h"

namespace ravo::test {
namespace {

using ::testing::AllOf;
using ::testing::Contains;
using ::testing::ElementsAre;
using ::testing::IsSupersetOf;
using ::testing::Not;

constexpr int item = 2300;

class Transfers : public OnTheEngine, public ProgramTest {
protected:
    // A company like the sample, beside it.
    QString subsidiary(const QString& name)
    {
        QString path = productPath(name);
        user.run([&] {
            const QString current = GSOC_CheminBase();
            window().root.ROOTUNIT_FermeSociete();
            EXPECT_TRUE(QFile::copy(current, path));
            window().root.ROOTUNIT_OuvreSociete(current);
        });
        return path;
    }

    void addTarget(const QString& path)
    {
        user.file = path;
        user.click("Ajouter");
    }

    void leave()
    {
        for (int i = 0; i < 10 && user.screenNumber() != 0; ++i)
            user.press(Qt::Key_Escape);
    }

    void openNewPlan(const QString& name = "Groupe")
    {
        user.command("Nouvelle société");
        user.fill("Raison sociale", name);
        user.click("Créer un plan de paie personnalisé, et non une société");
        user.click("Suivant");
        user.click("Créer");
        leave();
    }

    void waitForScreen(int numero)
    {
        ASSERT_TRUE(user.waitFor([&] { return user.screenNumber() == numero; }))
            << user.screenNumber();
    }

    static int countIn(const QString& path, int state)
    {
        ScopedBases base;
        EXPECT_TRUE(openBases(&base, path));
        int count = 0;
        for (const F_SAL& salarie : records(openFile<F_SAL>(&base), 1))
            count += salarie.SA_Etat_Paie == state;
        return count;
    }
};

TEST_F(Transfers, AnItemChangedHereReachesAnotherCompany)
{
    const QString path = subsidiary("FILIALE.RVB");
    const auto nameThere = [&] {
        ScopedBases there;
        EXPECT_TRUE(openBases(&there, path));
        const auto theirs = openFile<F_RUB>(&there);
        PrepareCleRubrique(theirs, item);
        EXPECT_TRUE(found(SCHERCHER(theirs, 2)));
        return theirs->RU_Intitule.text();
    };
    user.run([] {
        const auto items = openFile<F_RUB>();
        PrepareCleRubrique(items, item);
        ASSERT_TRUE(found(SCHERCHER(items, 2)));
        items->RU_Intitule = "Nom du groupe";
        ASSERT_TRUE(written(SMODIFIER(items)));
    });

    user.command("Transférer vers des sociétés");
    user.selectRow("Rubriques");
    user.click("Tout marquer");
    user.click("Suivant");
    addTarget(path);
    EXPECT_THAT(user.rows(), ElementsAre(Says("FILIALE")));
    user.click("Tout marquer");
    user.click("Transférer");
    const PrintedPdf pdf;
    user.click("Lancer");
    // What the other company would lose is shown first.
    waitForScreen(8210);
    EXPECT_THAT(user.rows(),
                ElementsAre(Says("Intitulé de la rubrique|Allocations familiales|Nom du groupe")));
    user.press(Qt::Key_Escape);
    EXPECT_EQ(nameThere(), "Allocations familiales");
    user.click("Lancer");
    waitForScreen(8210);
    user.click("Transférer");
    EXPECT_TRUE(user.waitFor([&] { return !pdf.path().isEmpty(); }));
    EXPECT_THAT(pdf.text(), Says("transfert fait"));
    EXPECT_EQ(nameThere(), "Nom du groupe");
}

// Those that describe one company are marked one by one.
TEST_F(Transfers, MarkingEveryConstantInTheirListLeavesAClientHisOwn)
{
    const QString path = subsidiary("CLIENT.RVB");
    const auto valueThere = [&](const QString& code, std::optional<double> changed = {}) {
        ScopedBases there;
        EXPECT_TRUE(openBases(&there, path));
        const auto constants = openFile<F_CST>(&there);
        BSEL_D_PoseCleConstante(constants, code, 0);
        EXPECT_TRUE(found(SCHERCHER(constants, 1)));
        if (changed) {
            constants->CT_Constante1.setValue(*changed);
            EXPECT_TRUE(written(SMODIFIER(constants)));
        }
        return constants->CT_Constante1.value();
    };
    const double rate = valueThere("TX_HS25");
    for (const char* own :
         {"EFFECTIF", "TP_AT", "TP_MOBILIT", "MS_MUTUEL", "MP_MUTUEL", "TX_DIMANCH", "TX_HS25"})
        valueThere(own, 77);

    user.command("Transférer vers des sociétés");
    user.selectRow("Constantes");
    user.press(Qt::Key_Return);
    user.command("Tout marquer");
    user.press(Qt::Key_Escape);
    user.click("Suivant");
    addTarget(path);
    user.click("Transférer");
    const PrintedPdf pdf;
    user.click("Lancer");
    waitForScreen(8210);
    EXPECT_THAT(user.rows(), ElementsAre(Says("TX_HS25")));
    user.click("Transférer");
    EXPECT_TRUE(user.waitFor([&] { return !pdf.path().isEmpty(); }));
    EXPECT_THAT(pdf.text(), Says("transfert fait"));
    EXPECT_EQ(valueThere("TX_HS25"), rate);
    for (const char* own :
         {"EFFECTIF", "TP_AT", "TP_MOBILIT", "MS_MUTUEL", "MP_MUTUEL", "TX_DIMANCH"})
        EXPECT_EQ(valueThere(own), 77) << own;
}

// Chosen one after the other, with Enter. Nothing says from when they apply.
TEST_F(Transfers, AChangeWithoutADateIsNotForACompanyThatIsBehindUnlessTheUserSaysSo)
{
    const QString behind = subsidiary("JANVIER.RVB");
    const QString level = subsidiary("FEVRIER.RVB");
    const auto valueIn = [](const TDescripteurBase* base, std::optional<double> changed = {}) {
        const auto constants = openFile<F_CST>(base);
        BSEL_D_PoseCleConstante(constants, "TX_HS25", 0);
        EXPECT_TRUE(found(SCHERCHER(constants, 1)));
        if (changed) {
            constants->CT_Constante1.setValue(*changed);
            EXPECT_TRUE(written(SMODIFIER(constants)));
        }
        return constants->CT_Constante1.value();
    };
    const auto valueThere = [&](const QString& path) {
        ScopedBases there;
        EXPECT_TRUE(openBases(&there, path));
        return valueIn(&there);
    };
    {
        ScopedBases there;
        ASSERT_TRUE(openBases(&there, behind));
        Class_PAI paie(&there);
        paie.Charge();
        paie->PP_MoisEnCours = 1;
        ASSERT_TRUE(paie.Sauve());
    }
    const double former = valueThere(behind);
    user.run([&] { valueIn(nullptr, 77); });

    user.command("Transférer vers des sociétés");
    for (const char* constant : {"PLAFOND", "TX_HS25"}) {
        user.selectRow("Constantes");
        user.press(Qt::Key_Return);
        user.selectRow(constant);
        user.press(Qt::Key_Return);
    }
    // To look at them again changes nothing.
    user.press(Qt::Key_Return);
    user.press(Qt::Key_Return);
    EXPECT_THAT(user.rows(), Contains(Says("Constantes|2")));
    for (const bool waits : {true, false}) {
        user.click("Suivant");
        if (waits) {
            addTarget(behind);
            addTarget(level);
        }
        user.click("Tout marquer");
        user.click("Transférer");
        const PrintedPdf pdf;
        user.click("Lancer");
        EXPECT_THAT(user.boxText(), AllOf(Says("janvier"), Says("TX_HS25"), Not(Says("PLAFOND"))));
        user.click(waits ? "Non" : "Oui");
        waitForScreen(8210);
        user.click("Transférer");
        EXPECT_TRUE(user.waitFor([&] { return !pdf.path().isEmpty(); }));
        EXPECT_EQ(valueThere(level), 77);
        EXPECT_EQ(valueThere(behind), waits ? former : 77);
    }
}

TEST_F(Transfers, AUserPlanRunsTheCompaniesMarkedForIt)
{
    const QString own = GSOC_CheminBase();
    const QString path = subsidiary("FILIALE.RVB");
    const QString held = subsidiary("PRISE.RVB");
    openNewPlan();
    user.command("Calculer les bulletins");
    EXPECT_THAT(user.messages(), Contains(79));
    user.press(Qt::Key_Return);

    user.command("Sociétés à traiter");
    for (const QString& each : {own, path, held})
        addTarget(each);
    user.click("Tout marquer");
    user.click("OK");
    user.run([&] {
        const auto file = PRG_X_OuvreFichierReseau(held).as<F_INSTANCE>();
        file->IN_Proprietaire = "SOC";
        file->IN_Utilisateur = "ANNE";
        file->IN_Numero = 1;
        ASSERT_TRUE(written(SCREER(file)));
    });

    user.command("Calculer les bulletins");
    user.click("Calculer");
    waitForScreen(ecranJournalEdition);
    EXPECT_THAT(user.rows(), IsSupersetOf({Says("DEMO"), Says("calculés : 19"), Says("FILIALE"),
                                           Says("PRISE"), Says("autre poste")}));
    user.press(Qt::Key_Escape);
    EXPECT_THAT(GSOC_CheminBase(), Says("GROUPE.UPP"));
    EXPECT_EQ(countIn(own, EtatPaie::Calcule), countIn(path, EtatPaie::Calcule));
    EXPECT_GT(countIn(path, EtatPaie::Calcule), 10);
    EXPECT_EQ(countIn(held, EtatPaie::Calcule), 0);

    // What a new rate has changed is calculated again before it is printed, and named afterwards.
    const auto setRate = [&](double rate) {
        ScopedBases there;
        EXPECT_TRUE(openBases(&there, path));
        const auto items = openFile<F_RUB>(&there);
        PrepareCleRubrique(items, item);
        EXPECT_TRUE(found(SCHERCHER(items, 2)));
        items->RU_Elements_.TauxPat = Operand::ofValue(rate);
        EXPECT_TRUE(written(SMODIFIER(items)));
    };
    for (const double rate : {7.5, 8.5}) {
        setRate(rate);
        user.command("Éditer les bulletins");
        user.choose("Sortie", "Un fichier PDF par salarié");
        user.click("Calculer d'abord ceux qui sont à calculer");
        user.click("Lancer");
        EXPECT_TRUE(
            user.waitFor([&] { return user.screenNumber() == ecranJournalEdition; }, 60000));
        EXPECT_EQ(user.rows().filter("n'est plus à jour").isEmpty(), rate == 7.5);
        leave();
        EXPECT_GT(countIn(path, EtatPaie::ACloturer), 10);
    }
    setRate(7.5);
    user.command("Augmentation des salaires");
    EXPECT_EQ(user.text("Sociétés").count(u','), 2);
    leave();

    const PrintedPdf pdf;
    user.command("Livre de paie");
    user.click("Imprimer");
    waitForScreen(ecranJournalEdition);
    user.press(Qt::Key_Escape);
    // The pages of both are one document, for which he was asked once.
    EXPECT_TRUE(user.waitFor([&] { return !pdf.path().isEmpty(); }));
    EXPECT_EQ(pdf.pages().filter("Page 5").size(), 2);
    user.press(Qt::Key_Escape);

    // The run asks where to print, and nothing else: what each company has to say is in the log.
    {
        const PrintedPdf report;
        user.command("Clôturer le mois");
        user.click("Clôturer");
        waitForScreen(ecranJournalEdition);
        EXPECT_THAT(user.rows(), IsSupersetOf({Says("DEMO"), Says("FILIALE"), Says("Fin")}));
        leave();
    }
    // Whoever has not closed is named, and the others are open.
    for (const char* issue : {"est ouverte", "doit d'abord être clôturée"}) {
        user.command("Ouvrir le mois");
        user.click("Ouvrir");
        waitForScreen(ecranJournalEdition);
        EXPECT_EQ(user.rows().filter(issue).size(), 2) << issue;
        leave();
    }
    user.command("Transférer en comptabilité");
    user.click("Transférer en comptabilité");
    waitForScreen(ecranJournalEdition);
    EXPECT_THAT(user.rows(), Contains(Says("FILIALE-02.PNM")));
    leave();

    // It has files of its own, which follow it into each company.
    user.command("Historique des postes");
    user.click("Imprimer");
    waitForScreen(ecranJournalEdition);
    EXPECT_THAT(user.rows(), Not(Contains(Says("interrompue"))));
    user.press(Qt::Key_Escape);
}

// The plan itself is still in its first month.
TEST_F(Transfers, APeriodForAllIsThatOfMostCompaniesAndLeavesTheOthersOut)
{
    const QString own = GSOC_CheminBase();
    const QString path = subsidiary("FILIALE.RVB");
    const QString ahead = subsidiary("AVANCE.RVB");
    {
        ScopedBases base;
        ASSERT_TRUE(openBases(&base, ahead));
        Class_PAI paie(&base);
        paie.Charge();
        paie.FixeMoisEnCours(3);
        ASSERT_TRUE(paie.Sauve());
        const auto records = openFile<F_RENSSAL>(&base);
        ASSERT_TRUE(hasRecord(SPREMIERE(records, 1)));
        records->FP_Salaire_.DebutPeriodePaie = JourDepuisDate(1, 3, 2026);
        records->FP_Salaire_.FinPeriodePaie = JourDepuisDate(31, 3, 2026);
        ASSERT_TRUE(written(SMODIFIER(records)));
    }
    openNewPlan();
    user.command("Sociétés à traiter");
    for (const QString& each : {ahead, own, path})
        addTarget(each);
    user.click("Tout marquer");
    user.click("OK");
    user.command("Calculer les bulletins");
    user.click("Même période pour tous, au lieu de celle de chaque salarié");
    EXPECT_EQ(user.text("Du"), "01/02/2026");
    user.click("Calculer");
    EXPECT_THAT(user.boxText(), AllOf(Says("laissées de côté"), Says("mars 2026")));
    user.click("Oui");
    waitForScreen(ecranJournalEdition);
    EXPECT_THAT(user.rows(), Contains(Says("en mars 2026")));
    leave();
    EXPECT_GT(countIn(path, EtatPaie::Calcule), 10);
    EXPECT_EQ(countIn(ahead, EtatPaie::Calcule), 0);

    // A day of payment is that day of each one's month.
    user.command("Calculer les bulletins");
    user.fill("Date de paie", "20/02/2026");
    user.click("Calculer");
    waitForScreen(ecranJournalEdition);
    leave();
    const auto firstOf = [](const QString& company) {
        ScopedBases base;
        EXPECT_TRUE(openBases(&base, company));
        const auto records = openFile<F_RENSSAL>(&base);
        EXPECT_TRUE(hasRecord(SPREMIERE(records, 1)));
        return F_RENSSAL(*records);
    };
    EXPECT_EQ(firstOf(path).FP_Salaire_.DateDePaie, JourDepuisDate(20, 2, 2026));
    EXPECT_EQ(firstOf(ahead).FP_Salaire_.DateDePaie, JourDepuisDate(20, 3, 2026));

    // No one is there to say that a second raise is meant.
    for (const char* raised : {"modifiés : 19", "Non augmentés"}) {
        user.command("Augmentation des salaires");
        user.fill("Salaire mensuel/Montant à ajouter", "10");
        user.click("Simulation : rien n'est enregistré");
        user.click("Éditer un compte rendu");
        user.click("Lancer");
        waitForScreen(ecranJournalEdition);
        EXPECT_THAT(user.rows(), Contains(Says(raised)));
        leave();
    }
}

// Each company gives its own codes.
TEST_F(Transfers, ACodeOfThePlanChangesNobodyWhereItMeansSomethingElse)
{
    const QString own = GSOC_CheminBase();
    const auto addService = [&](const QString& title) {
        user.command("Services");
        user.click("Créer");
        user.fill("Code", "77");
        user.fill("Intitulé", title);
        user.click("Enregistrer");
        leave();
    };
    addService("Atelier");
    const QString path = subsidiary("FILIALE.RVB");
    {
        ScopedBases base;
        ASSERT_TRUE(openBases(&base, path));
        const auto units = openFile<F_ORG>(&base);
        for (const F_ORG& unit : records(units, 1)) {
            if (unit.OR_Intitule != "Atelier")
                continue;
            units->OR_Intitule = "Bureau";
            ASSERT_TRUE(written(SMODIFIER(units)));
        }
    }
    openNewPlan();
    addService("Atelier");
    user.command("Sociétés à traiter");
    for (const QString& each : {own, path})
        addTarget(each);
    user.click("Tout marquer");
    user.click("OK");
    user.command("Modification globale des fiches");
    user.click("Affectation et contrat");
    user.click("Service/Modifier");
    user.fill("Service/Nouvelle valeur", "77");
    user.click("Simulation : rien n'est enregistré");
    user.click("Éditer un compte rendu");
    user.click("Lancer");
    user.click("Modifier les fiches");
    waitForScreen(ecranJournalEdition);
    EXPECT_THAT(user.rows(), IsSupersetOf({Says("modifiés : 19"), Says("un autre sens (Service")}));
    leave();
}

TEST_F(Transfers, ThePlanRemembersItsCompaniesAndNamesThemBeforeItsNextRun)
{
    const QString own = GSOC_CheminBase();
    const QString gone = subsidiary("PARTIE.RVB");
    openNewPlan("Groupe");
    const QString plan = GSOC_CheminBase();
    user.command("Sociétés à traiter");
    addTarget(own);
    addTarget(gone);
    user.click("OK");
    openNewPlan("Autre");
    user.command("Calculer les bulletins");
    EXPECT_THAT(user.messages(), Contains(79));
    leave();
    ASSERT_TRUE(QFile::rename(gone, gone + ".old"));

    user.run([&] { window().root.ROOTUNIT_OuvreSociete(plan); });
    user.command("Calculer les bulletins");
    EXPECT_THAT(user.boxText(), AllOf(Says("1 en tout : "), Says("faute de fichier")));
    user.click("Non");
    EXPECT_THAT(user.rows(), ElementsAre(Says("DEMO"), Says("Introuvable")));
    user.click("OK");
    user.click("Calculer");
    waitForScreen(ecranJournalEdition);
    EXPECT_THAT(user.rows(), Contains(Says("calculés : 19")));
    leave();
    user.command("Calculer les bulletins");
    EXPECT_EQ(user.boxText(), "");
}

TEST_F(Transfers, ACompanyWhosePasswordBindsEverybodyIsNotMarkedWithTheOthers)
{
    const QString own = GSOC_CheminBase();
    const QString secret = subsidiary("SECRET.RVB");
    {
        ScopedBases base;
        ASSERT_TRUE(openBases(&base, secret));
        Class_PSC societe(&base);
        societe.Charge();
        societe.FixeMotPasseObligatoire(1);
        ASSERT_TRUE(societe.FixeMotPasse("Coffre") && societe.Sauve());
    }
    const auto givePassword = [this] {
        user.fill("Mot de passe de la société", "Coffre");
        user.click("OK");
    };
    const auto calculate = [this] {
        user.click("OK");
        user.command("Calculer les bulletins");
        user.click("Calculer");
        waitForScreen(ecranJournalEdition);
        leave();
    };
    openNewPlan();
    user.command("Sociétés à traiter");
    addTarget(own);
    addTarget(secret);
    givePassword();
    user.click("Tout démarquer");
    user.click("Tout marquer");
    EXPECT_THAT(user.boxText(), Says("mot de passe"));
    user.click("OK");
    calculate();
    EXPECT_GT(countIn(own, EtatPaie::Calcule), 10);
    EXPECT_EQ(countIn(secret, EtatPaie::Calcule), 0);

    user.command("Sociétés à traiter");
    user.selectRow("SECRET.RVB");
    user.press(Qt::Key_Return);
    givePassword();
    calculate();
    EXPECT_GT(countIn(secret, EtatPaie::Calcule), 10);
}

} // namespace
} // namespace ravo::test

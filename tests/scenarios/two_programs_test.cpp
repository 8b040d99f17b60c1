// Two programs on one company: nothing typed in either is lost, or undone without a question.
#include "app/shell/features.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_DUCS1.h"
#include "core/payroll/loans/advances.h"
#include "core/platform/paths.h"
#include "core/runtime/program.h"
#include "core/session/rights_files.h"
#include "core/workstation/workstation.h"
#include "employee_fixture.h"
#include "features/payments/accounting/entry_report.h"
#include "features/payslips/entry/payslip_screen.h"
#include "support/core/child_process.h"
#include "support/print/printed_pdf.h"
#include "toolkit/common/employee_actions.h"

#include <QDir>
#include <QThread>

namespace ravo::test {
namespace {

// The program of a colleague, which plays the steps that it is asked for and tells what it shows.
class OtherProgram {
public:
    using Steps = std::map<QString, std::function<void(Scenario&)>>;

    explicit OtherProgram(const Steps& steps) : pid_(forkWithoutThreads())
    {
        if (pid_ == 0) {
            work(steps);
            ::_exit(1);
        }
    }
    ~OtherProgram()
    {
        ::kill(pid_, SIGKILL);
        waitpid(pid_, nullptr, 0);
    }

    QString play(const QString& step)
    {
        writeFile("step.new", step.toUtf8());
        QFile::rename("step.new", "step");
        for (int waited = 0; QFile::exists("step") && waited < 6000; ++waited)
            QThread::msleep(10);
        EXPECT_FALSE(QFile::exists("step")) << step.toStdString();
        return contentOf("shown");
    }

private:
    static QString nextStep()
    {
        while (!QFile::exists("step"))
            QThread::msleep(10);
        return contentOf("step");
    }

    static void work(const Steps& steps)
    {
        nextStep(); // the installation is there
        Workstation workstation;
        registerFeatures();
        if (!workstation.admit(UserSession::open(findUser("MDU").value())))
            return;
        Scenario user{makeProgramWindow};
        user.run([&] {
            static_cast<ProgramWindow&>(user.frame())
                .root.ROOTUNIT_OuvreSociete(sampleCompanyPath());
        });
        setCurrentUserCode(codeAdministrateur); // she has his rights
        if (!UFILED_ChargeDroitsUtilisateur(codeAdministrateur))
            return;
        for (QFile::remove("step");; QFile::remove("step")) {
            const QString step = nextStep();
            QString refusal;
            try {
                steps.at(step)(user);
            } catch (const std::exception& error) {
                refusal = error.what();
            }
            writeFile("shown", (refusal + '|' + user.boxText()).toUtf8());
        }
    }

    const pid_t pid_;
};

void openEmployee()
{
    openFicheSalarie({.record = employee("0009").NoEnreg});
}

void changeConstant(Scenario& user, const QString& value)
{
    user.command("Valeurs des constantes");
    user.fill("SMIC horaire", value);
}

void computeDeclarations(Scenario& user, const char* form = "Papier")
{
    const PrintedPdf pdf;
    user.command("Déclarations aux caisses");
    user.command("Calculer les déclarations");
    user.choose("Forme", form);
    user.choose("Période", "Un mois");
    user.fill("Du", "01/01/2026");
    user.fill("au", "31/01/2026");
    user.click("Calculer");
    EXPECT_TRUE(user.waitFor([&] { return user.screenNumber() == 717; }));
}

// Up to the file, which is right and has not left yet.
void startDeclaring(Scenario& user)
{
    user.command("Déclarations aux caisses");
    user.command("Générer le fichier EDI");
    user.click("Continuer");
    user.click("Suivant");
    user.click("Générer le fichier");
    user.click("Contrôler");
}

void startPaying(Scenario& user)
{
    user.files = {productPath("ANGERS.xml"), productPath("NANTES.xml")};
    user.command("Virements");
    user.click("Créer le fichier de virements");
}

void pay(Scenario& user)
{
    startPaying(user);
    user.click("Créer le fichier");
    EXPECT_TRUE(user.waitFor([&] { return user.boxText().contains("sont prêts"); }));
}

// There is a file of that month already.
void startBooking(Scenario& user)
{
    user.command("Transférer en comptabilité");
    user.click("Transférer en comptabilité");
    EXPECT_TRUE(user.waitFor([&] { return !user.boxText().isEmpty(); }));
}

void enterAdvance(Scenario& user, const char* amount)
{
    user.command("Acomptes");
    user.selectRow("0013");
    user.press(Qt::Key_Return);
    user.fill("À verser", amount);
    user.click("Enregistrer");
}

double due()
{
    constexpr int pensionFund = 2;
    for (const F_DUCS1& declaration : all<F_DUCS1>()) {
        if (declaration.EC_Caisse == pensionFund)
            return declaration.D1_MontantAPayer;
    }
    return 0;
}

void closeAll(Scenario& user)
{
    for (int depth = 0; depth < 9 && user.screenNumber() != 0; ++depth)
        user.press(Qt::Key_Escape);
}

struct WithColleague {
    OtherProgram colleague{{
        {"start", {}},
        {"close", closeAll},
        {"type in his record",
         [](Scenario& user) {
             user.run(openEmployee);
             user.fill("Prénom", "Autre");
         }},
        {"calculate",
         [](Scenario& user) {
             user.command("Calculer les bulletins");
             user.click("Calculer");
             user.waitFor([&] { return user.boxText().contains("calculés"); });
         }},
        {"change a constant",
         [](Scenario& user) {
             changeConstant(user, "13");
             user.click("Enregistrer");
         }},
        {"declare", [](Scenario& user) { computeDeclarations(user); }},
        {"send",
         [](Scenario& user) {
             startDeclaring(user);
             user.click("Terminer");
         }},
        {"pay", pay},
        {"type another advance", [](Scenario& user) { enterAdvance(user, "222"); }},
        {"book",
         [](Scenario& user) {
             startBooking(user);
             user.click("Oui");
             user.waitFor([&] { return user.boxText().contains("écritures sont"); });
         }},
    }};
};

class TwoPrograms : public WithColleague, public EmployeeScenario {
protected:
    TwoPrograms()
    {
        EXPECT_TRUE(OPUT_CreeUtilisateur("MDU", "Marie Dupont", "") &&
                    UFILED_CreeDroitsDefaut("MDU"));
        colleague.play("start");
        colleague.play("close");
    }

    void changeAnAdvanceDuringTheQuestion();
};

TEST_F(TwoPrograms, WhoIsHeldByOneIsLeftAloneByTheOtherAndNamed)
{
    user.run(openEmployee);
    user.fill("Prénom", "Jeanne");
    EXPECT_THAT(colleague.play("type in his record"), Says("cannot be entered"));
    colleague.play("close");
    EXPECT_THAT(colleague.play("calculate"), Says("utilisée sur un autre poste : 1"));
    user.press(Qt::Key_S, Qt::ControlModifier);
    user.press(Qt::Key_Return); // what his histories keep
    EXPECT_EQ(OnFile("0009").fiche->FP_Identite_.Prenom, "Jeanne");
}

TEST_F(TwoPrograms, AConstantThatBothChangedIsAskedAbout)
{
    changeConstant(user, "14");
    colleague.play("change a constant");
    user.click("Enregistrer");
    EXPECT_THAT(user.boxText(), testing::AllOf(Says("14,00"), Says("13,00")));
    user.press(Qt::Key_Escape);
}

// Both may be asked about the same payslips.
TEST_F(TwoPrograms, ALateAnswerSendsBackNeitherWhatWasCalculatedSinceNorWhoIsHeld)
{
    const auto isAskedAfter = [&](const char* rate) {
        user.command("Valeurs des constantes");
        user.fill("Vieillesse déplafonnée/Salarié", rate);
        user.click("Enregistrer");
        user.command("Éditer les bulletins");
        user.click("Lancer");
        EXPECT_THAT(user.boxText(), Says("AUBRY"));
    };
    colleague.play("calculate");
    colleague.play("close");
    isAskedAfter("1");
    colleague.play("calculate");
    user.click("Remettre à calculer");
    closeAll(user);
    EXPECT_EQ(employee("0001").SA_Etat_Paie, EtatPaie::Calcule);

    colleague.play("close");
    isAskedAfter("2");
    colleague.play("type in his record");
    user.click("Remettre à calculer");
    EXPECT_THAT(user.boxText(), testing::AllOf(Says("laissés de côté"), Says("GUÉRIN")));
    closeAll(user);
    EXPECT_EQ(employee("0001").SA_Etat_Paie, EtatPaie::Calcule);
    EXPECT_EQ(employee("0009").SA_Etat_Paie, EtatPaie::Calcule);
}

TEST_F(TwoPrograms, ADeclarationThatIsOpenKeepsWhatWasTyped)
{
    computeDeclarations(user);
    user.selectRow("AGIRC-ARRCO");
    const double computed = due();
    user.command("Modifier");
    user.fill("Acomptes versés", "100");
    colleague.play("declare");
    user.command("Enregistrer");
    EXPECT_NEAR(due(), computed - 100, 0.005);
}

void TwoPrograms::changeAnAdvanceDuringTheQuestion()
{
    const auto typed = [] {
        OnFile file("0013");
        return SAL_L_LitAcompte(file.files(), NumeroCumul::PremierAcompte).value_or(Acompte{});
    };
    const auto isLeft = [&] {
        EXPECT_THAT(colleague.play("type another advance"), testing::Not(Says("cannot")));
        colleague.play("close");
        user.click("Oui");
        EXPECT_THAT(user.boxText(), Says("MARCHAND"));
        closeAll(user);
        EXPECT_EQ(typed().ElementAVerser.value(), 222);
        EXPECT_EQ(typed().EtatAcompte, EtatAcompte::Aucun);
    };
    enterAdvance(user, "111");
    user.press(Qt::Key_Plus);
    user.command("Noter comme versé");
    isLeft();

    enterAdvance(user, "200");
    closeAll(user);
    user.file = productPath("ACOMPTE.xml");
    user.command("Virements des acomptes");
    user.click("Créer le fichier de virements");
    user.click("Créer le fichier");
    isLeft();
}

TEST_F(TwoPrograms, AnAdvanceThatChangesDuringTheQuestionStaysAsItWasTyped)
{
    changeAnAdvanceDuringTheQuestion();
}

class TwoProgramsOnAServer : public SqlServer, public TwoPrograms {};

TEST_F(TwoProgramsOnAServer, AnAdvanceThatChangesDuringTheQuestionStaysAsItWasTyped)
{
    changeAnAdvanceDuringTheQuestion();
}

// Whoever went home with the company open keeps the month from closing, until he is freed.
TEST_F(TwoPrograms, WhoLeftTheCompanyOpenIsFreedByAnAdministrator)
{
    user.command("Clôturer le mois");
    EXPECT_EQ(user.screenNumber(), EcranAttente);
    EXPECT_THAT(user.text("Activité"), Says("Outils › Utilisateurs › Connexions"));
    closeAll(user);
    user.command("Fermer la société");
    user.file = sampleCompanyPath();
    user.command("Connexions");
    user.click("Choisir la société");
    user.selectRow("MDU");
    user.click("Libérer");
    user.click("Oui");
    closeAll(user);
    user.run([this] {
        static_cast<ProgramWindow&>(user.frame()).root.ROOTUNIT_OuvreSociete(sampleCompanyPath());
    });
    closeAll(user); // the welcome
    user.command("Clôturer le mois");
    EXPECT_NE(user.screenNumber(), EcranAttente) << user.boxText().toStdString();
}

TEST_F(TwoPrograms, WhatBothPayBookAndDeclareAtOnceGoesOutOnce)
{
    computeDeclarations(user, "EDI");
    closeAll(user);
    startDeclaring(user);
    EXPECT_THAT(colleague.play("send"), Says("Le fichier est prêt"));
    user.click("Terminer");
    EXPECT_THAT(user.boxText(), Says("Un autre utilisateur vient d'envoyer"));
    colleague.play("close");
    closeAll(user);

    startPaying(user);
    EXPECT_THAT(colleague.play("pay"), Says(" paiement"));
    user.click("Créer le fichier");
    EXPECT_TRUE(user.waitFor([&] { return !user.boxText().isEmpty(); }));
    EXPECT_THAT(user.boxText(), Says("payés par un autre utilisateur"));
    colleague.play("close");
    closeAll(user);

    QDir().mkpath(productPath("TRANSFERT"));
    writeFile(productPath(TObjetEditionEcritures::fichierDeTransfert(JourDepuisDate(31, 1, 2026))),
              "of another time");
    startBooking(user);
    EXPECT_THAT(colleague.play("book"), Says("Les écritures sont"));
    user.click("Oui");
    EXPECT_TRUE(user.waitFor([&] { return user.boxText().contains("Un autre utilisateur"); }));
    closeAll(user);
}

} // namespace
} // namespace ravo::test

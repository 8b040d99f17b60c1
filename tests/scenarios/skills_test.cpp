// Careers and skills through the menus, on the sample company.
#include "core/datamodel/records/F_DESCOMP.h"
#include "core/datamodel/records/F_DIP.h"
#include "core/datamodel/records/F_ENTREVAL.h"
#include "core/datamodel/records/F_LANGUE_SALARIE.h"
#include "core/datamodel/records/F_PIECESJOINTES.h"
#include "core/datamodel/records/F_POSTE.h"
#include "core/datamodel/records/F_SOUHAIT.h"
#include "core/payroll/skills/posts.h"
#include "core/session/commands.h"
#include "core/session/rights.h"
#include "employee_fixture.h"
#include "support/database/write_faults.h"
#include "support/print/printed_pdf.h"
#include "toolkit/screens/lists/list_commands.h"

using namespace testing;

namespace ravo::test {
namespace {

class Skills : public EmployeeScenario {
protected:
    template <DictionaryRecord R>
    static int count()
    {
        int all = 0;
        for ([[maybe_unused]] const R& record : records(openFile<R>(), 1))
            ++all;
        return all;
    }

    void report(const char* command, const std::function<void()>& options = {})
    {
        user.command(command);
        const int screen = user.screenNumber();
        if (options)
            options();
        user.click("Imprimer");
        // A list closes its options once it has printed, and a report keeps them.
        EXPECT_TRUE(user.waitFor([&] {
            return user.screenNumber() == 0 || user.screenNumber() == screen;
        })) << command;
        if (user.screenNumber() != 0)
            user.click("Fermer");
    }

    // Ticks a skill in the list that is open, and takes it.
    void tick(std::initializer_list<const char*> skills)
    {
        for (const char* skill : skills) {
            user.selectRow(skill);
            user.command(Command{Command::Field, Commande::Marquer});
        }
        user.command("Choisir");
    }
};

TEST_F(Skills, APostTakesWhatItsJobTypeNeedsAndIsGivenUpWhole)
{
    user.command("Emplois types");
    user.command("Créer");
    user.fill("Code", "TOURNE");
    user.fill("Intitulé", "Tourneur d'art");
    user.click("Ajouter");
    tick({"Usinage du bois massif", "Lecture de plans"});
    EXPECT_EQ(user.rows().size(), 2);
    user.command("Enregistrer");
    user.command("Fermer");

    const int lines = count<F_DESCOMP>();
    const int posts = count<F_POSTE>();
    // What a program that was killed has left: nobody holds that code any more.
    F_POSTE stub;
    PrepareClePoste(stub, int(GenrePoste::Poste), "TOURN1");
    stub.ZR_PCC_InfosGenerales = 1;
    store(stub);

    user.command("Postes");
    user.command("Créer");
    user.fill("Emploi type", "TOURNE"); // before its code
    user.fill("Code", "TOURN1");
    user.fill("Intitulé", "Tourneur");
    user.click("Compétences");
    EXPECT_THAT(user.rows(), ElementsAre(Says("Lecture de plans"), Says("Usinage")));
    user.command("Fermer");
    user.click("Ne pas enregistrer");
    EXPECT_EQ(count<F_DESCOMP>(), lines);
    EXPECT_EQ(count<F_POSTE>(), posts);

    user.command("Créer une série");
    user.fill("Nombre de postes", "300");
    EXPECT_EQ(user.text("Nombre de postes"), "255");
    user.fill("Nombre de postes", "5");
    user.click("OK");
    user.fill("Code", "TOURN1");
    user.fill("Intitulé", "Tourneur");
    user.fill("Emploi type", "TOURNE");
    user.command("Enregistrer");
    EXPECT_THAT(user.rows(), ElementsAre("TOURN2", "TOURN3", "TOURN4", "TOURN5"));
    user.click("OK");
    EXPECT_EQ(count<F_POSTE>(), posts + 5);
    EXPECT_EQ(count<F_DESCOMP>(), lines + 10);

    user.selectRow("TOURN1");
    user.command("Dupliquer");
    user.fill("Code", "COPIE");
    user.command("Fermer");
    user.click("Ne pas enregistrer");
    EXPECT_EQ(count<F_POSTE>(), posts + 5);
    EXPECT_EQ(count<F_DESCOMP>(), lines + 10);

    user.selectRow("CHFATE");
    user.command("Modifier");
    user.fill("Poste supérieur", "MENUI1"); // who stands below him
    EXPECT_THAT(user.boxText(), Says("placé sous lui"));
    user.click("OK");
    user.press(Qt::Key_Escape);

    // A father, and a post that is held.
    for (const char* used : {"CHFATE", "MENUI1"}) {
        user.selectRow(used);
        user.command("Supprimer");
        EXPECT_EQ(user.messages().back(), 3);
        user.click("OK");
    }
}

TEST_F(Skills, APostThatCannotBeWrittenKeepsItsOldLinesAndTheTyping)
{
    const auto stored = [] {
        QStringList codes;
        for (const F_DESCOMP& line :
             competencesEnregistrees(exigencesDe(GenrePoste::Poste, "MENUI1")[0]))
            codes << line.CCC_Code.text().trimmed();
        return codes;
    };
    const QStringList before = stored();
    user.command("Postes");
    user.selectRow("MENUI1");
    user.command("Modifier");
    user.fill("Intitulé", "Menuisier d'art");
    user.click("Compétences");
    user.click("Ajouter");
    tick({"Vernissage et finition"});
    user.selectRow("Lecture de plans");
    user.click("Supprimer");
    user.click("Oui");

    int rank = 1;
    for (; rank < 30; ++rank) {
        const FailingWrite failing(rank);
        user.command("Enregistrer");
        constexpr int refusedWrite = 1319;
        while (user.screenNumber() == refusedWrite)
            user.press(Qt::Key_Escape);
        user.takeErrors();
        if (user.screenNumber() == 946)
            break;
        EXPECT_EQ(stored(), before) << rank;
        EXPECT_EQ(readPoste(GenrePoste::Poste, "MENUI1")->PCC_Intitule, "Menuisier") << rank;
        EXPECT_EQ(user.text("Intitulé"), "Menuisier d'art") << rank;
    }
    EXPECT_GE(rank, 3);
    EXPECT_TRUE(stored().contains("VERNIS") && !stored().contains("PLANS"));
}

TEST_F(Skills, AnEmployeesSkillsHoldOnceHeIsSaved)
{
    const int lines = count<F_DESCOMP>();
    for (const bool saved : {false, true}) {
        SCOPED_TRACE(saved);
        open(PageSalarie::Competences, "0006");
        user.click("Ajouter");
        tick({"Vernissage et finition", "CAP de menuisier"});
        EXPECT_EQ(user.rows().size(), 4);
        user.selectRow("CAP de menuisier");
        user.click("Modifier");
        user.command("Ouvrir la fiche associée");
        EXPECT_EQ(user.text("Intitulé"), "CAP de menuisier");
        user.fill("École", "Lycée des métiers du bois");
        user.click("Enregistrer");
        user.command("Fermer");
        page(PageSalarie::Poste);
        user.fill("Poste", "POSEU3");
        user.click("Non");
        user.command("Fermer");
        user.click(saved ? "Enregistrer" : "Ne pas enregistrer");
        if (saved) // his former post goes to the histories
            user.click("Valider");
        EXPECT_EQ(count<F_DESCOMP>(), lines + 2 * saved);
        EXPECT_EQ(titulairesDuPoste("POSEU3").size(), std::size_t(saved));
    }

    // The diploma goes with its skill, if the user likes.
    const int diplomas = count<F_DIP>();
    open(PageSalarie::Competences, "0006");
    user.selectRow("CAP de menuisier");
    user.click("Supprimer");
    user.click("Oui");
    user.click("Oui");
    user.command("Enregistrer");
    EXPECT_EQ(count<F_DIP>(), diplomas - 1);
    EXPECT_EQ(count<F_DESCOMP>(), lines + 1);
}

TEST_F(Skills, WhatIsTypedOnASkillHoldsOnceItsOwnerIsSaved)
{
    using P = ProprietaireCompetences;
    const std::pair<P, std::function<void()>> owners[] = {
        {P{.code = "0006"}, [this] { open(PageSalarie::Competences, "0006"); }},
        {exigencesDe(GenrePoste::Poste, "MENUI1")[0], [this] {
             user.command("Postes");
             user.selectRow("MENUI1");
             user.command("Modifier");
             user.click("Compétences");
         }}};
    for (const auto& [owner, openOwner] : owners) {
        const auto weight = [&] {
            for (const F_DESCOMP& line : competencesEnregistrees(owner)) {
                if (line.CCC_Code.text().trimmed() == "PLANS")
                    return int(line.CCC_Ponderation);
            }
            return -1;
        };
        const int before = weight();
        ASSERT_GT(before, 0);
        for (const bool saved : {false, true}) {
            SCOPED_TRACE(saved);
            openOwner();
            user.selectRow("Lecture de plans");
            user.click("Modifier");
            user.fill("Pondération", "7");
            user.command("Fermer");
            user.click("Enregistrer");
            EXPECT_THAT(user.currentRow(), Says("7"));
            EXPECT_EQ(weight(), before);
            user.command("Fermer");
            user.click(saved ? "Enregistrer" : "Ne pas enregistrer");
            EXPECT_EQ(weight(), saved ? 7 : before);
        }
    }
}

TEST_F(Skills, ALanguageThatIsAllTheUserAddedIsSavedToo)
{
    open(PageSalarie::Competences, "0006");
    user.click("Ajouter");
    tick({"Anglais professionnel"});
    user.command("Enregistrer");

    open(PageSalarie::Competences, "0006");
    user.selectRow("Anglais professionnel");
    user.click("Modifier");
    user.command("Ouvrir la fiche associée");
    user.click("Parlée");
    user.click("Enregistrer");
    user.command("Fermer");
    user.command("Enregistrer");
    open(PageSalarie::Competences, "0006");
    EXPECT_EQ(count<F_LANGUE_SALARIE>(), 1);
}

TEST_F(Skills, AnInterviewIsSavedWithWhatWasAskedAtIt)
{
    const int interviews = count<F_ENTREVAL>();
    const int wishes = count<F_SOUHAIT>();
    const int documents = count<F_PIECESJOINTES>();
    user.file = QDir().absoluteFilePath("grille.txt");
    EXPECT_TRUE(QFile(*user.file).open(QIODevice::WriteOnly));
    user.command("Entretiens");
    user.selectRow("0006");
    user.press(Qt::Key_Return);
    for (const bool saved : {false, true}) {
        SCOPED_TRACE(saved);
        user.command("Créer");
        EXPECT_EQ(user.text("Responsable"), "0004");
        user.click("Entretien professionnel");
        user.command("Documents");
        user.command("Joindre");
        EXPECT_THAT(user.rows(), ElementsAre(Says("grille.txt")));
        user.command("Fermer");
        user.command("Compétences demandées");
        user.command("Créer");
        user.fill("Compétence", "CNC");
        user.click("Une formation est nécessaire");
        user.fill("Stage", "CNC");
        EXPECT_EQ(user.text("Thème"), "MACHINES");
        user.command("Enregistrer");
        EXPECT_EQ(user.rows().size(), 1);
        user.command("Fermer");
        if (saved) {
            user.fill("Date", "");
            user.command("Enregistrer");
            EXPECT_THAT(user.boxText(), Says("Indiquez la date"));
            user.click("OK");
            user.fill("Date", "15/02/2026");
        }
        user.command("Fermer");
        user.click(saved ? "Enregistrer" : "Ne pas enregistrer");
        EXPECT_EQ(count<F_ENTREVAL>(), interviews + saved);
        EXPECT_EQ(count<F_SOUHAIT>(), wishes + saved);
        EXPECT_EQ(count<F_PIECESJOINTES>(), documents + saved);
    }
    EXPECT_EQ(user.rows().size(), 1);

    // The employee's last professional interview follows what is put right.
    const auto last = [] { return OnFile("0006").fiche->FP_DIF_.DIFDernierEntProf; };
    for (const int year : {2027, 2026}) {
        user.command("Modifier");
        user.fill("Date", QString("1501%1").arg(year));
        user.command("Enregistrer");
        EXPECT_EQ(last(), JourDepuisDate(15, 1, year));
    }
    user.command("Supprimer");
    user.click("Supprimer");
    EXPECT_EQ(last(), 0);
}

TEST_F(Skills, AnEmployeesInterviewsPrintWithoutTheOthers)
{
    const PrintedPdf pdf;
    user.command("Entretiens");
    user.selectRow("0005");
    user.press(Qt::Key_Return);
    user.command("Imprimer");
    user.click("Imprimer");
    EXPECT_TRUE(user.waitFor([&] { return !pdf.path().isEmpty(); }));
    EXPECT_EQ(pdf.text().count("Entretien du"), 1);
    EXPECT_THAT(pdf.text(), Holds("DELORME"));
}

TEST_F(Skills, AnInterviewIsAsConfidentialAsTheEmployee)
{
    const RightsTable administrator = currentRights();
    const auto restore = qScopeGuard([&] { currentRights() = administrator; });
    for (const int function : {40200, 40300})
        currentRights().set(function, noRights);
    const PrintedPdf pdf;
    for (const char* command : {"Suivi des entretiens", "Fiches d'entretien"}) {
        user.command(command);
        EXPECT_EQ(user.screenNumber(), 124); // the right is missing
        user.press(Qt::Key_Escape);
    }
    constexpr std::uint16_t anotherLevel = 0x8000;
    currentRights().set(40200, anotherLevel);
    user.command("Suivi des entretiens");
    user.choose("Période", "De date à date");
    user.fill("Du", "01/01/2025");
    user.fill("au", "28/02/2026");
    user.click("Imprimer");
    EXPECT_THAT(user.boxText(), Says("rien"));
    EXPECT_TRUE(pdf.path().isEmpty());
}

TEST_F(Skills, PostsPrintTheSameTwiceInEachLayout)
{
    const PrintedPdf pdf;
    for (const char* layout : {"Détaillée", "Une ligne pour chacun"}) {
        SCOPED_TRACE(layout);
        QStringList first;
        for (int time = 0; time < 2; ++time) {
            user.command("Postes");
            user.command("Imprimer");
            user.choose("Disposition", layout);
            user.click("Imprimer");
            EXPECT_TRUE(user.waitFor([&] { return user.screenNumber() == 946; }));
            EXPECT_EQ(pdf.text().count("Poseur, secteur Laval"), 1);
            if (time == 0)
                first = pdf.pages();
            EXPECT_EQ(pdf.pages().size(), first.size());
        }
    }
}

TEST_F(Skills, APrintOfPostsKeepsToItsLimitsAndNamesWhoHeldThem)
{
    const PrintedPdf pdf;
    user.command("Postes");
    user.command("Imprimer");
    user.choose("Disposition", "Une ligne pour chacun");
    user.click("Dans l'état");
    user.choose("à", "À pourvoir");
    user.choose("de", "À pourvoir");
    user.click("Imprimer");
    EXPECT_TRUE(user.waitFor([&] { return user.screenNumber() == 946; }));
    EXPECT_THAT(pdf.text(), Holds("POSEU3"));
    EXPECT_THAT(pdf.text(), Holds("POSEU1")); // its holder has left
    EXPECT_FALSE(pdf.text().contains("POSEU2"));

    user.file = QDir().absoluteFilePath("postes.txt");
    user.command("Imprimer");
    user.click("Exporter dans un fichier");
    user.click("Imprimer");
    EXPECT_TRUE(user.waitFor([&] { return user.screenNumber() == 946; }));
    QFile file(*user.file);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_THAT(QString::fromUtf8(file.readAll()), Says("Ancien titulaire\t0001"));
}

TEST_F(Skills, TheParametersPrintAsTheyWereTyped)
{
    user.run([] { runCommand(399); });
    user.fill("1/Compétences", "BOIS");
    user.fill("2/Profils", "CHEF");
    user.click("Enregistrer");
    user.run([] { runCommand(454); });
    const PrintedPdf pdf;
    user.click("Imprimer");
    EXPECT_THAT(pdf.text(), Holds("Compétences AAAAAA"));
    EXPECT_THAT(pdf.text(), Holds("1 Notions Non évalué BOIS"));
    EXPECT_THAT(pdf.text(), Holds("2 Débutant Insuffisant CHEF"));
}

TEST_F(Skills, TheReportsAgreeWithTheEmployees)
{
    const PrintedPdf pdf;
    report("Organigramme");
    EXPECT_EQ(pdf.text().count("Matricule :"), 19);
    EXPECT_FALSE(pdf.text().contains("ROUSSEL"));
    EXPECT_EQ(pdf.text().count("Poste vacant"), 1); // his

    report("Postes vacants");
    EXPECT_THAT(pdf.text(), Holds("POSEU1"));
    EXPECT_THAT(pdf.text(), Holds("31/01/2026"));
    EXPECT_THAT(pdf.text(), Holds("POSEU3"));
    EXPECT_FALSE(pdf.text().contains("POSEU2"));

    const auto year = [this] {
        user.choose("Période", "De date à date");
        user.fill("Du", "01/01/2025");
        user.fill("au", "28/02/2026");
    };
    report("Suivi des entretiens", year);
    const QString held = pdf.text();
    report("Salariés sans entretien", year);
    const QString none = pdf.text();
    // A plain interview does not count as a professional one.
    report("Salariés sans entretien", [&] {
        year();
        user.click("Ne compter que les entretiens professionnels");
    });
    EXPECT_FALSE(none.contains("DELORME"));
    EXPECT_THAT(pdf.text(), Holds("DELORME"));
    for (int numero = 1; numero <= 20; ++numero) {
        const QString matricule = QString("00%1  ").arg(numero, 2, 10, QChar(u'0')).trimmed();
        const bool left = numero == 18;
        EXPECT_TRUE(left || held.contains(matricule) != none.contains(matricule)) << numero;
    }
}

} // namespace
} // namespace ravo::test

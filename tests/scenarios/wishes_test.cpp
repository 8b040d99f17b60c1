// Training wishes through the menus: what is decided of one, and the enrolment that answers it;
// then the skills that a session leaves.
#include "core/payroll/training/wishes.h"

#include "core/database/company/bases.h"
#include "core/datamodel/records/F_PIECESJOINTES.h"
#include "core/payroll/staff/skill_lines.h"
#include "core/payroll/training/participants.h"
#include "support/print/printed_pdf.h"
#include "support/program/program_fixture.h"
#include "support/ui/grid_cells.h"

using namespace testing;

namespace ravo::test {
namespace {

class Wishes : public ProgramTest {
protected:
    static F_SOUHAIT wish() { return souhaitsDe("0009").front(); } // for the course BILAN
    static QString answer() { return participationDe(wish()).FO_Formation.text().trimmed(); }

    void openWish()
    {
        user.command("Souhaits de formation");
        user.selectRow("0009");
        user.command("Modifier");
    }

    void openParticipants()
    {
        user.command("Sessions");
        user.selectRow("BIL2602");
        user.command("Participants");
    }

    void leave()
    {
        for (int depth = 0; depth < 6 && user.screenNumber() != 0; ++depth)
            user.press(Qt::Key_Escape);
        ASSERT_EQ(user.screenNumber(), 0) << user.boxText().toStdString();
    }
};

TEST_F(Wishes, ALaterStatusIsGivenToAWish)
{
    enum { Status = 0, Day = 2, Reason, Months, Framework = 6 };
    openWish();
    fillCell(user, 1, Status, "REP");
    fillCell(user, 1, Day, "10022026");
    fillCell(user, 1, Reason, "BUDGET");
    fillCell(user, 1, Months, "3");
    fillCell(user, 1, Framework, "001");
    fillCell(user, 2, Status, "VAL");
    fillCell(user, 2, Day, "10022026");
    user.command("Fermer");
    user.click("Enregistrer");
    EXPECT_THAT(user.currentRow(), Says("Validé"));

    const std::vector<F_SOUHAITHISTOSTATUTS> statuses = statutsDe(wish());
    ASSERT_EQ(statuses.size(), 3u);
    EXPECT_EQ(statuses[1].SHS_NbMoisReport, 3);
    EXPECT_EQ(statuses[2].SHS_CadreFonctionnement.text().trimmed(), "001"); // as typed last

    // Looking at it changes nothing.
    user.command("Modifier");
    user.command("Fermer");
    EXPECT_THAT(user.currentRow(), Says("Validé"));
    leave();

    const PrintedPdf pdf;
    user.command("Suivi des souhaits");
    user.choose("Période", "Année en cours");
    user.click("Imprimer");
    EXPECT_TRUE(user.waitFor([&] { return !pdf.path().isEmpty(); }));
    EXPECT_THAT(pdf.text(), Says("Reporté de 3 mois"));
    EXPECT_THAT(pdf.text(), Says("Passer au service des ventes"));
}

TEST_F(Wishes, ItsDocumentsHoldOnceItIsSaved)
{
    user.file = QDir().absoluteFilePath("devis.txt");
    EXPECT_TRUE(QFile(*user.file).open(QIODevice::WriteOnly));
    for (const bool saved : {false, true}) {
        openWish();
        user.command("Documents");
        user.command("Joindre");
        user.click("OK");
        EXPECT_EQ(user.rows().size(), 1);
        user.command("Fermer");
        user.command("Fermer");
        user.click(saved ? "Enregistrer" : "Ne pas enregistrer");
        const auto documents = openFile<F_PIECESJOINTES>();
        PrepareClePieceJointe(*documents, documentsDuSouhait, wish().IdSouhait);
        EXPECT_EQ(hasRecord(SCHERCHER(documents, 1)) && documents->PJ_Type == documentsDuSouhait &&
                      documents->ZR_PJ_InfosGenerales == 0,
                  saved);
        leave();
    }
}

TEST_F(Wishes, AnEnrolmentAnswersTheWishForItsCourse)
{
    openWish();
    user.fill("Inscrit à la session", "BIL2602");
    user.click("Oui"); // one more than the course takes
    user.command("Enregistrer");
    EXPECT_THAT(user.currentRow(), Says("BIL2602"));
    EXPECT_EQ(answer(), "BIL2602");
    EXPECT_EQ(participationDe(wish()).PA_Justificatif1, wish().SO_Justificatif1);
    leave();

    // Without the enrolment the wish waits again, and nobody is asked whether to keep it.
    openParticipants();
    user.selectRow("0009");
    user.command("Supprimer");
    user.click("Supprimer");
    EXPECT_EQ(user.screenNumber(), 832);
    EXPECT_EQ(answer(), "");
    EXPECT_EQ(souhaitsDe("0009").size(), 1u);

    user.command("Créer");
    user.fill("Salarié", "0009");
    user.click("Oui");
    user.click("Souhait");
    EXPECT_THAT(user.text("Répond au souhait"), Says("15/01/2026"));
    user.command("Enregistrer");
    EXPECT_EQ(answer(), "BIL2602");

    user.selectRow("0009");
    user.command("Modifier");
    user.click("Souhait");
    user.click("Détacher");
    user.command("Enregistrer");
    EXPECT_EQ(answer(), "");

    user.selectRow("0009");
    user.command("Modifier");
    user.click("Souhait");
    user.click("Choisir le souhait");
    EXPECT_EQ(user.rows().size(), 1);
    user.command("Choisir");
    user.command("Enregistrer");
    EXPECT_EQ(answer(), "BIL2602");
    leave();
}

// While the wish is open, another window enrols him in the session chosen here, or deletes it.
TEST_F(Wishes, TheSessionOfAWishIsCheckedAgainWhenItIsSaved)
{
    openWish();
    user.fill("Inscrit à la session", "SEC2601");
    user.command("Sessions");
    user.selectRow("SEC2601");
    user.command("Inscrire des salariés");
    user.selectRow("0009");
    user.press(Qt::Key_Space);
    user.click("Choisir");
    user.command("Fermer");
    user.command("Enregistrer");
    EXPECT_THAT(user.boxText(), Says("déjà inscrit"));
    user.click("OK");
    EXPECT_EQ(inscriptionsDe("0009", [](const F_FORMATION&) { return true; }).size(), 1u);

    user.fill("Inscrit à la session", "CNC2601");
    user.command("Sessions");
    user.selectRow("CNC2601");
    user.command("Supprimer");
    user.click("Supprimer");
    user.command("Fermer");
    user.command("Enregistrer");
    EXPECT_THAT(user.boxText(), Says("CNC2601 n'existe plus"));
    user.click("OK");
    user.fill("Inscrit à la session", "");
    user.command("Enregistrer");
    EXPECT_EQ(user.screenNumber(), 828);
    EXPECT_EQ(answer(), "");
}

TEST_F(Wishes, ACourseGivesItsSkillsToThoseWhoFollowedIt)
{
    using P = ProprietaireCompetences;
    const P course{.entite = P::Stage, .code = "SECOURS"};
    const auto codes = openFile<F_TABGCC>();
    PrepareCleTableCompetences(*codes, TableCompetences::Competences, "ENCADR");
    ASSERT_TRUE(found(SCHERCHER(codes, 1)));
    F_DESCOMP level;
    level.CCC_Niveau = 1;
    ASSERT_TRUE(addCompetences(course, {*codes}, level) && validateCompetences(course, true));

    const auto trained = [] {
        QStringList all;
        for (const char* matricule : {"0006", "0007", "0008"}) {
            for (const F_DESCOMP& skill : competencesEnregistrees({.code = matricule})) {
                if (skill.CCC_Code.text().trimmed() == "ENCADR" && skill.CCC_Niveau == 1)
                    all << matricule;
            }
        }
        return all;
    };
    user.command("Sessions");
    user.selectRow("SEC2601");
    user.command("Participants");
    user.selectRow("0007");
    user.command("Modifier");
    user.click("Évaluation");
    user.click("Mettre à jour les compétences du salarié"); // not his
    user.command("Enregistrer");
    EXPECT_THAT(trained(), ElementsAre("0006", "0008"));
    leave();
}

} // namespace
} // namespace ravo::test

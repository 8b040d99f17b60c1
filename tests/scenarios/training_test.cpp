// Training, through the menus: the catalogue, the sessions, their participants and their costs.
#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_EFFECTIFPARCATEGORIE.h"
#include "core/datamodel/records/F_FORMNATURESCOUTS.h"
#include "core/datamodel/records/F_PARFOR_ETA.h"
#include "core/datamodel/records/F_PARTICNATURESCOUTS.h"
#include "core/datamodel/sheets/general_sheets.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/history_sums.h"
#include "core/payroll/skills/interviews.h"
#include "core/payroll/staff/skill_lines.h"
#include "core/payroll/training/gained_skills.h"
#include "core/payroll/training/hourly_rates.h"
#include "core/payroll/training/planned_sessions.h"
#include "core/payroll/training/session_costs.h"
#include "core/report-objects/report_totals.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/session/rights.h"
#include "features/training/training.h"
#include "support/database/write_faults.h"
#include "support/import/workbooks.h"
#include "support/print/printed_pdf.h"
#include "support/program/killed_program.h"
#include "support/program/level_withheld.h"
#include "support/program/program_fixture.h"
#include "toolkit/screens/lists/list_commands.h"
#include "training_fixture.h"

#include <QProcess>
#include <QTreeWidget>

#include <numeric>

namespace ravo::test {
namespace {

using ::testing::Each;
using ::testing::Not;
using ::testing::SizeIs;

constexpr int ecranRepercussion = 1323;
constexpr const char* gross = "009";

template <class R>
qsizetype count()
{
    qsizetype rows = 0;
    for ([[maybe_unused]] const R& row : records(openFile<R>(), 1))
        ++rows;
    return rows;
}

template <class R>
void addRows(QStringList& all, const char* what)
{
    for (const R& row : records(openFile<R>(), 1)) {
        const auto* bytes = reinterpret_cast<const char*>(&row) + sizeof row.NoEnreg;
        all << what + QByteArray(bytes, sizeof row - sizeof row.NoEnreg).toHex(' ');
    }
}

// All that hangs on the sessions.
Holdings sessionFiles()
{
    QStringList all;
    addRows<F_FORMATION>(all, "session ");
    addRows<F_PARTICIPANT>(all, "participant ");
    addRows<F_ABSENCE_PARTIC>(all, "absence ");
    addRows<F_EFFECTIFPARCATEGORIE>(all, "headcount ");
    addRows<F_FORMDATESSESSIONS>(all, "date ");
    addRows<F_FORMNATURESCOUTS>(all, "cost ");
    addRows<F_PARTICCONVENTIONS>(all, "participant's year ");
    addRows<F_PARTICDATESSESSIONS>(all, "participant's date ");
    addRows<F_PARTICNATURESCOUTS>(all, "participant's cost ");
    return {{"sessions", all}};
}

class Training : public TrainingScenario {};

TEST_F(Training, ACourseSharesItsFeeToTheCentAndACopyThatIsAbandonedLeavesNothing)
{
    user.command("Catalogue des stages");
    user.command("Créer");
    user.fill("Code", "TABLEUR");
    user.fill("Intitulé", "Tableur");
    user.fill("Organisme", "O'NEIL");
    user.click("Créer");
    user.fill("Nom", "O'Neil Formation");
    user.command("Enregistrer");
    EXPECT_EQ(user.text("Organisme"), "O'NEIL");
    user.fill("Cadre", "001");
    user.click("Lieu et durée");
    typeInCell(0, "Heures", "14");
    user.click("Coûts");
    typeInCell(0, "Nature", "001");
    typeInCell(0, "Financement", "003");
    typeInCell(0, "Financeur", "002");
    typeInCell(0, "Budget", "1000");
    clickCell(0, "Nature");
    user.click("Ventiler par type de financement");
    for (const auto& [row, code] : {std::pair(0, "001"), {1, "002"}, {2, "003"}}) {
        typeInCell(row, "Code", code);
        typeInCell(row, "%", row == 2 ? "33,334" : "33,333");
    }
    user.click("OK");
    user.command("Enregistrer");

    const LignesDeCout couts = coutsDuStage("TABLEUR");
    double total = 0;
    for (const LigneDeCout& ligne : couts)
        total += ligne.montants[Cout::Budget];
    EXPECT_THAT(couts, SizeIs(testing::Ge(3)));
    EXPECT_EQ(sansBruit(total), 1000);

    user.selectRow("TABLEUR");
    user.command("Dupliquer");
    user.fill("Code", "COPIE");
    leave();
    EXPECT_TRUE(stageDe("COPIE").ST_Code.isBlank());
    EXPECT_TRUE(coutsDuStage("COPIE").empty());
    EXPECT_EQ(coutsDuStage("TABLEUR").size(), couts.size());
}

TEST_F(Training, WhatAWorkbookGivesStaysWhenItsScreenSavesIt)
{
    openSession();
    importWorkbook("FY", "Salarié;Session;Année;Heures\n0002;DSN2601;2027;3\n");
    importWorkbook("FX", "Salarié;Session;Du;Heures\n0002;DSN2601;12/01/2026;28\n");
    importWorkbook("FZ", "Salarié;Session;Nature;Montant;Financement;Financeur\n"
                         "0002;DSN2601;008;40;003;002\n");
    importWorkbook("FN", "Session;Nature;Montant réel;Collectif;Déductible;Financement;Financeur\n"
                         "DSN2601;001;300;Oui;Oui;003;002\n");
    // Without the numbers that the database gives them anew.
    const auto details = [] {
        Participation his = participation("DSN2601", "0002");
        for (F_PARTICCONVENTIONS& year : his.conventions)
            year.NoEnreg = year.IdParticConventions = 0;
        std::vector<F_PARTICDATESSESSIONS> days;
        for (const DateDeParticipation& each : his.dates) {
            days.push_back(each.date);
            days.back().NoEnreg = days.back().IdParticDatesSessions = 0;
        }
        LignesDeCout costs = his.couts, shared = coutsDeLaSession("DSN2601");
        for (LignesDeCout* lines : {&costs, &shared}) {
            for (LigneDeCout& line : *lines)
                line.identifiant = 0;
        }
        return std::tuple(his.conventions, days, costs, shared);
    };
    const auto imported = details();
    EXPECT_EQ(std::get<0>(imported).size(), 2);
    user.command("Sessions");
    user.selectRow("DSN2601");
    user.command("Participants");
    user.selectRow("0002");
    user.press(Qt::Key_Return);
    user.click("Souhait");
    user.fill("Stage", "DSN");
    user.command("Enregistrer");
    leave();
    user.command("Sessions");
    user.selectRow("DSN2601");
    user.command("Modifier");
    user.fill("Intitulé", "Autre titre");
    user.command("Enregistrer");
    leave();
    EXPECT_TRUE(details() == imported);
}

TEST_F(Training, AWorkbookStartsARecordAsItsScreenDoes)
{
    openSession();
    const auto salaries = openFile<F_SAL>();
    ASSERT_TRUE(found(ChercheSalarie(salaries, "0005")));
    importWorkbook("FP", "Salarié;Session\n0005;DSN2601\n");
    const F_PARTICIPANT imported = participation("DSN2601", "0005").fiche;
    F_PARTICIPANT registered = ficheDInscription(formationDe("DSN2601"), salaries);
    registered.NoEnreg = imported.NoEnreg;
    registered.IdPartic = imported.IdPartic;
    EXPECT_TRUE(imported == registered);

    importWorkbook("EN", "Salarié;Date;Entretien professionnel\n0005;12/02/2026;Oui\n");
    const F_ENTREVAL interview = entretiensDe("0005").back();
    F_ENTREVAL proposed = entretienPropose(salaries);
    EXPECT_FALSE(proposed.ECC_Poste.isBlank());
    EXPECT_EQ(interview.ECC_Poste, proposed.ECC_Poste);
    EXPECT_EQ(interview.ECC_MatriculeManager, proposed.ECC_MatriculeManager);
    EXPECT_EQ(OnFile("0005").fiche->FP_DIF_.DIFDernierEntProf, interview.ECC_DateEntretien);
}

// The session has lodging for each participant, from its course, and nothing of the others.
TEST_F(Training, ARealCostOfTheWholeSessionStaysWhenItsCostsAreWorkedOutAgain)
{
    openSession();
    importWorkbook("FN", "Session;Nature;Montant réel;Financement;Financeur\n"
                         "DSN2601;007;300;003;002\nDSN2601;006;90;;\n");
    EXPECT_THAT(importWorkbook("FN", "Session;Nature;Montant réel\n"
                                     "DSN2601;008;120\n")
                    .toStdString(),
                testing::HasSubstr("un coût par personne"));
    ASSERT_TRUE(PARTIC_G_ActualiseCoutsSession(formationDe("DSN2601")));
    std::map<QString, double> costs;
    for (const LigneDeCout& line : coutsDeLaSession("DSN2601"))
        costs[line.nature.text().trimmed()] = line.montants[Cout::Reel];
    EXPECT_EQ(costs["007"], 300);
    EXPECT_EQ(costs["006"], 90);
    EXPECT_EQ(costs["008"], 0);
}

TEST_F(Training, ACopyOfACourseHasItsSkillsAndLeavesNoneWhenItIsAbandoned)
{
    const auto copy = [this](const char* code) {
        user.selectRow("CNC");
        user.command("Dupliquer");
        user.fill("Code", code);
        user.click("Compétences");
        EXPECT_THAT(user.rows(), SizeIs(1));
    };
    user.command("Catalogue des stages");
    user.selectRow("CNC");
    user.command("Modifier");
    user.click("Compétences");
    user.click("Ajouter");
    user.selectRow("CAO");
    user.command("Choisir");
    user.command("Enregistrer");

    copy("COPIE");
    user.press(Qt::Key_Escape);
    user.command("Créer");
    user.fill("Code", "COPIE");
    user.click("Compétences");
    EXPECT_THAT(user.rows(), SizeIs(0));
    user.press(Qt::Key_Escape);

    copy("COPIE");
    user.command("Enregistrer");
    user.selectRow("COPIE");
    user.command("Modifier");
    user.click("Compétences");
    EXPECT_THAT(user.rows(), SizeIs(1));
}

TEST_F(Training, TheSalariesOfThoseEnrolledComeFromTheirPayslips)
{
    openSession();
    ASSERT_THAT(participants("DSN2601"), SizeIs(2));
    const Participation byHand = participation("DSN2601", "0002");
    const Participation ticked = participation("DSN2601", "0003");
    EXPECT_NEAR(cost(byHand, "009"), 452.30, 0.001);
    EXPECT_GT(cost(byHand, "010"), 0);
    EXPECT_EQ(byHand.heures(), 14);
    EXPECT_EQ(ticked.heures(), 14);
    ASSERT_THAT(byHand.dates, SizeIs(1));
    ASSERT_THAT(ticked.dates, SizeIs(1));
    EXPECT_EQ(byHand.dates.front().absences.size(), ticked.dates.front().absences.size());

    // The session, its row and the report come to the same.
    const double own =
        totalDe(byHand.couts)[Cout::ReelIndividuel] + totalDe(ticked.couts)[Cout::ReelIndividuel];
    const double total = totalDe(coutsDeLaSession("DSN2601"))[Cout::Reel];
    EXPECT_NEAR(total, own, 0.001);
    const QString printed =
        QLocale(QLocale::French).toString(total, 'f', 2).replace(QChar(0x202F), ' ');
    user.command("Sessions");
    EXPECT_THAT(user.rows().filter("DSN2601").value(0).replace(QChar(0xA0), ' '), Says(printed));
    leave();
    user.command("Formations suivies");
    user.choose("Période", "Exercice de formation");
    const PrintedPdf pdf;
    user.click("Imprimer");
    EXPECT_TRUE(user.waitFor([&] { return !pdf.path().isEmpty(); }));
    EXPECT_EQ(pdf.text().count("DSN2601"), 2);
}

TEST_F(Training, ParticipantsFollowTheirSessionOnlyWhenTheUserWantsThemTo)
{
    openSession();
    const auto move = [this](const char* debut, const char* fin, const char* answer) {
        user.command("Sessions");
        user.selectRow("DSN2601");
        user.command("Modifier");
        user.fill("au", fin);
        user.fill("Du", debut);
        user.command("Enregistrer");
        ASSERT_EQ(user.screenNumber(), ecranRepercussion) << user.boxText().toStdString();
        user.click(answer);
        leave();
    };
    const auto firstDay = [this](const char* matricule) {
        return participation("DSN2601", matricule).dates.front().date.PDS_DateDebut;
    };
    move("19/01/2026", "20/01/2026", "OK");
    EXPECT_EQ(firstDay("0002"), JourDepuisDate(19, 1, 2026));
    EXPECT_EQ(firstDay("0003"), JourDepuisDate(19, 1, 2026));
    EXPECT_NEAR(cost(participation("DSN2601", "0002"), "009"), 452.30, 0.001);

    // A cost for each of them, typed on the session.
    user.command("Sessions");
    user.selectRow("DSN2601");
    user.command("Modifier");
    user.click("Coûts");
    typeInCell(4, "Nature", "007");
    typeInCell(4, "Financement", "003");
    typeInCell(4, "Réel par\npersonne", "60");
    user.command("Enregistrer");
    ASSERT_EQ(user.screenNumber(), ecranRepercussion) << user.boxText().toStdString();
    user.click("OK");
    leave();
    for (const char* matricule : {"0002", "0003"})
        EXPECT_EQ(cost(participation("DSN2601", matricule), "007"), 60);
    EXPECT_EQ(sessionCost("DSN2601", "007"), 120);

    // Half the hours, half the pay.
    user.command("Sessions");
    user.selectRow("DSN2601");
    user.command("Participants");
    user.selectRow("0002");
    user.press(Qt::Key_Return);
    user.click("Souhait");
    user.fill("Stage", "DSN");
    user.click("Convention");
    typeInCell(0, "Heures", "7");
    user.command("Enregistrer");
    leave();
    const F_PARTICIPANT wishing = participation("DSN2601", "0002").fiche;
    EXPECT_FALSE(wishing.TG_ThemeSouhait.isBlank());
    EXPECT_EQ(wishing.TG_ThemeSouhait, stageDe("DSN").TG_Theme);
    EXPECT_NEAR(cost(participation("DSN2601", "0002"), "009"), 226.15, 0.001);
    EXPECT_NEAR(sessionCost("DSN2601", "009"),
                226.15 + cost(participation("DSN2601", "0003"), "009"), 0.001);

    move("21/01/2026", "22/01/2026", "Annuler");
    EXPECT_EQ(formationDe("DSN2601").FO_DateDebut, JourDepuisDate(21, 1, 2026));
    EXPECT_EQ(firstDay("0002"), JourDepuisDate(19, 1, 2026));
}

TEST_F(Training, WhoCameForHalfOfItCostsHalf)
{
    openSession();
    const auto enterHours = [this](const std::function<void()>& type) {
        user.command("Sessions");
        user.selectRow("DSN2601");
        user.command("Participants");
        user.selectRow("0002");
        user.press(Qt::Key_Return);
        user.click("Dates et absences");
        type();
        user.command("Enregistrer");
    };
    enterHours([this] { typeInCell(0, "Heures", "7"); });
    leave();
    EXPECT_EQ(participation("DSN2601", "0002").heures(), 7);
    EXPECT_NEAR(cost(participation("DSN2601", "0002"), "009"), 226.15, 0.001);

    // With two dates he may have other reasons, so he is asked.
    enterHours([this] {
        typeInCell(1, "Du", "13/01/2026");
        typeInCell(1, "Cadre", "001");
        typeInCell(1, "Heures", "3,5");
    });
    EXPECT_THAT(user.boxText(), Says("10,50 heures au lieu de 7,00"));
    user.click("Oui");
    leave();
    EXPECT_EQ(participation("DSN2601", "0002").heures(), 10.5);
    EXPECT_NEAR(sessionCost("DSN2601", "009"),
                339.23 + cost(participation("DSN2601", "0003"), "009"), 0.011);
}

TEST_F(Training, AParticipantWhoIsDeletedTakesHisCostsAwayAndLeavesHisWish)
{
    openSession();
    const auto total = [] { return totalDe(coutsDeLaSession("DSN2601"))[Cout::Reel]; };
    const double before = total();
    const double his = totalDe(participation("DSN2601", "0003").couts)[Cout::ReelIndividuel];
    ASSERT_GT(his, 0);
    user.command("Sessions");
    user.selectRow("DSN2601");
    user.command("Participants");
    user.selectRow("0003");
    user.command("Supprimer");
    user.click("Supprimer");
    user.click("Oui");
    user.click("Enregistrer");
    leave();
    EXPECT_NEAR(total(), before - his, 0.001);

    user.command("Souhaits");
    user.choose("Période", "Année en cours");
    const PrintedPdf pdf;
    user.click("Imprimer");
    EXPECT_TRUE(user.waitFor([&] { return !pdf.path().isEmpty(); }));
    EXPECT_THAT(pdf.text(), Holds("Déclarations sociales"));
    EXPECT_THAT(pdf.text(), Holds("Demandé"));
}

TEST_F(Training, ASkillThatASessionRaisedIsTakenBackToWhatItWas)
{
    using P = ProprietaireCompetences;
    const P his{P::Acquises, P::Salarie, "0010"};
    const auto levels = [&] {
        std::map<QString, std::pair<int, DayNumber>> levels;
        for (const F_DESCOMP& skill : competencesEnregistrees(his))
            levels[skill.CCC_Code] = {skill.CCC_Niveau, skill.CCC_Date};
        return levels;
    };
    const auto before = levels();
    ASSERT_EQ(before.size(), 1);
    const F_FORMATION session = formationDe("CNC2601");
    const auto skills = openFile<F_DESCOMP>();
    for (const QString& code : {before.begin()->first, QString("CAO")}) {
        PrepareCleDescriptionCompetence(*skills, P::Acquises, P::Stage, session.ST_Stage, code);
        skills->CCC_Niveau = 2;
        ASSERT_TRUE(written(SCREER(skills)));
    }
    F_PARTICIPANT participant;
    participant.SA_Matricule = "0010";
    participant.FO_Formation = session.FO_Code;
    participant.PA_MAJCompetencesSalarie = 1;
    const auto participants = openFile<F_PARTICIPANT>();
    *participants = participant;
    ASSERT_TRUE(written(SCREER(participants)) && apporteCompetences(session));
    EXPECT_EQ(levels().size(), 2);
    EXPECT_EQ(levels()[before.begin()->first].first, 2);
    ASSERT_TRUE(retireCompetences(competencesApportees(participant, session)));
    EXPECT_EQ(levels(), before);
}

TEST_F(Training, TheDeclarationCountsWhatTheSessionsAndThePayslipsHold)
{
    double deductible = 0;
    for (const F_FORMATION& session : records(openFile<F_FORMATION>(), 1))
        deductible += totalDe(coutsDeLaSession(session.FO_Code))[Cout::ReelDeductible];

    user.command("Déclaration 2483");
    user.click("Calculer la 2483");
    ASSERT_TRUE(user.waitFor([&] { return user.screenNumber() == 1275; }));
    user.click("Dépenses");
    const QString salaires = user.text("Salaires versés");
    const QString depenses = user.text("Total des dépenses");
    EXPECT_NEAR(QString(depenses).remove(QChar(0xA0)).remove(' ').replace(',', '.').toDouble(),
                deductible, 3);
    user.click("Enregistrer");
    user.click("Oui");
    leave();

    user.command("Déclaration 2483");
    user.click("Dernière 2483");
    ASSERT_EQ(user.screenNumber(), 1275);
    const PrintedPdf pdf;
    user.click("Imprimer");
    user.click("Oui");
    EXPECT_TRUE(user.waitFor([&] { return !pdf.path().isEmpty(); }));
    ASSERT_THAT(pdf.pages(), SizeIs(2));
    const auto joined = [](QString text) {
        return text.remove(QChar(0xA0)).remove(QChar(0x202F)).remove(' ');
    };
    const QString page = joined(pdf.pages()[1]);
    EXPECT_THAT(page, Holds(joined("Salaires versés" + salaires)));
    EXPECT_THAT(page, Holds(joined("Total des dépenses" + depenses)));
}

TEST_F(Training, WhoEnrolledBeforeHisPayCostsItWhenTheCostsAreWorkedOutAgain)
{
    calculateFebruary();
    ASSERT_EQ(sessionCost("BIL2602", gross), 0);
    user.command("Sessions");
    user.selectRow("BIL2602");
    user.press(Qt::Key_Return);
    user.command("Recalculer les coûts");
    user.command("Enregistrer");
    leave();
    OnFile employee("0005");
    const auto cumul = [&](int numero) {
        return employee.cumul(numero).VB_.ValeurCum_.Intermediaire;
    };
    const double pay = 24 * cumul(Cumul::Brut) / cumul(Cumul::HeuresRemunerees);
    EXPECT_NEAR(cost(participation("BIL2602", "0005"), gross), pay, 0.005);
    EXPECT_NEAR(sessionCost("BIL2602", gross), pay, 0.005);
}

TEST_F(Training, AnExerciseClosesWithWhatItsParticipantsWerePaid)
{
    calculateFebruary();
    user.run(PARFOR_G_GereParametresFormation);
    user.fill("Exercice en cours", "2027");
    user.fill("Dernier exercice clos", "2026");
    user.click("OK");
    EXPECT_TRUE(exerciceClos(2026)) << user.boxText().toStdString();
    EXPECT_GT(sessionCost("BIL2602", gross), 0);
}

TEST_F(Training, AnotherCourseThenTheRightOneLeavesTheSessionAsItWas)
{
    const MontantsDeCout costs = totalDe(coutsDeLaSession("SEC2601"));
    user.command("Sessions");
    user.selectRow("SEC2601");
    user.press(Qt::Key_Return);
    user.fill("Stage", "DSN");
    user.fill("Stage", "SECOURS");
    EXPECT_EQ(user.text("Du"), "20/01/2026");
    user.command("Enregistrer");
    EXPECT_EQ(user.rows().size(), 3)
        << user.boxText().toStdString(); // nothing for the participants
    leave();
    EXPECT_EQ(totalDe(coutsDeLaSession("SEC2601")), costs);
}

TEST_F(Training, ACostThatIsTakenOffTheSessionIsNobodysAnyMore)
{
    user.command("Sessions");
    user.selectRow("SEC2601");
    user.press(Qt::Key_Return);
    user.click("Coûts");
    clickCell(2, "Nature");
    user.click("Retirer la ligne");
    user.command("Enregistrer"); // with nothing to choose
    EXPECT_EQ(user.rows().size(), 3) << user.boxText().toStdString();
    leave();
    EXPECT_GT(sessionCost("SEC2601", gross), 0);
    EXPECT_EQ(sessionCost("SEC2601", "010"), 0);
    EXPECT_EQ(cost(participation("SEC2601", "0006"), "010"), 0);
}

TEST_F(Training, ATrainerCostsASessionOnlyWhileHeTrainsIt)
{
    constexpr const char* trainer = "004";
    const double before = sessionCost("CNC2601", trainer);
    ASSERT_GT(before, 0);
    for (const double expected : {0.0, before}) { // outside the company, and back
        user.command("Sessions");
        user.selectRow("CNC2601");
        user.press(Qt::Key_Return);
        user.click("Session interne");
        user.command("Enregistrer");
        leave();
        EXPECT_EQ(sessionCost("CNC2601", trainer), expected);
    }
}

TEST_F(Training, AnInvoiceCorrectedUpwardsIsDeductibleAllTheSame)
{
    user.command("Sessions");
    user.selectRow("SEC2601");
    user.press(Qt::Key_Return);
    user.click("Coûts");
    for (const char* typed : {"145", "1400"})
        typeInCell(0, "Réel", typed);
    user.command("Enregistrer");
    leave();
    for (const LigneDeCout& ligne : coutsDeLaSession("SEC2601")) {
        if (ligne.collectif) {
            EXPECT_EQ(ligne.montants[Cout::Reel], 1400);
            EXPECT_EQ(ligne.montants[Cout::ReelDeductible], 1400);
        }
    }
}

TEST_F(Training, EverySessionPrintHasEachSessionOnce)
{
    for (const char* model :
         {"Liste", "Une page par session, avec ses participants", "Coûts par nature"}) {
        SCOPED_TRACE(model);
        user.command("Sessions");
        user.command("Imprimer");
        user.choose("Présentation", model);
        const PrintedPdf pdf;
        user.click("Imprimer");
        EXPECT_TRUE(user.waitFor([&] { return !pdf.path().isEmpty(); }));
        const QString text = pdf.text();
        for (const char* session : {"BIL2602", "CNC2601", "SEC2601"})
            EXPECT_EQ(text.count(session), 1) << session << text.toStdString();
        if (QString(model).startsWith("Une page")) {
            EXPECT_GE(pdf.pages().size(), 3) << text.toStdString();
        }
        leave();
    }
    user.command("Sessions");
    user.command("Imprimer");
    user.choose("Période", "Mois en cours");
    const PrintedPdf pdf;
    user.click("Imprimer");
    EXPECT_TRUE(user.waitFor([&] { return !pdf.path().isEmpty(); }));
    EXPECT_THAT(pdf.text(), Holds("BIL2602"));
    EXPECT_THAT(pdf.text(), Not(Holds("SEC2601")));
}

TEST_F(Training, AStepIsFollowedByThoseThatItAllows)
{
    user.command("Sessions");
    user.click("Engagée");
    ASSERT_EQ(user.rows().size(), 1);
    EXPECT_ANY_THROW(user.command("Prévue (PRE)"));
    user.command("Réalisée (REA)");
    EXPECT_EQ(user.rows().size(), 0);
    EXPECT_EQ(formationDe("BIL2602").FO_Statut, "REA");
}

TEST_F(Training, AStepCanBeMadeInactive)
{
    F_PARFOR_ETA first;
    ASSERT_TRUE(Get_PARFOR(0, first) && first.FE_.FORM_.Actif);
    user.run(PARFOR_G_GereParametresFormation);
    user.click("Étapes et dossiers");
    clickCell(0, "Active");
    user.click("OK");
    ASSERT_TRUE(Get_PARFOR(0, first));
    EXPECT_FALSE(first.FE_.FORM_.Actif);
}

TEST_F(Training, AStepThatIsRenamedKeepsItsSessions)
{
    const auto rename = [this](int row, const char* code) {
        user.run(PARFOR_G_GereParametresFormation);
        user.click("Étapes et dossiers");
        clickCell(row, "Étape");
        user.press(Qt::Key_A, Qt::ControlModifier);
        user.press(Qt::Key_Delete);
        user.type(code);
        user.press(Qt::Key_Return);
        user.click("OK");
    };
    const auto steps = [] {
        QStringList all;
        for (const F_FORMATION& session : records(openFile<F_FORMATION>(), 1))
            all << session.FO_Code.text().trimmed() + ' ' + session.FO_Statut.text();
        return all;
    };
    const QStringList before = steps();
    F_PARFOR_ETA done;
    int rank = 0;
    while (Get_PARFOR(rank, done) && done.FE_.FORM_.CodeEtape != "REA")
        ++rank;
    rename(rank, "FAI");
    EXPECT_EQ(steps(), QStringList(before).replaceInStrings("REA", "FAI"));
    EXPECT_EQ(SocieteCourante->DonneParforPG().DonneDossiers()[2].EtapeControle, "FAI");
    rename(rank, "");
    EXPECT_THAT(user.boxText(), Says("FAI"));
    for (int i = 0; i < 3 && user.screenNumber() != 0; ++i) {
        user.press(Qt::Key_Escape);
        if (user.boxText().contains("modifications"))
            user.click("Ne pas enregistrer");
    }
    rename(rank, "REA");
    EXPECT_EQ(steps(), before);
}

TEST_F(Training, WhatIsFinancedOtherwiseMayBeLeftOutOfThePrint)
{
    user.command("Sessions");
    user.command("Imprimer");
    user.choose("Présentation", "Coûts par nature");
    user.click("Financements exclus");
    user.selectRow("003");
    user.command(Command{Command::Field, Commande::Marquer});
    user.command("Choisir");
    ASSERT_EQ(user.screenNumber(), 803) << user.boxText().toStdString();
    const PrintedPdf pdf;
    user.click("Imprimer");
    EXPECT_TRUE(user.waitFor([&] { return !pdf.path().isEmpty(); }));
    EXPECT_THAT(pdf.text(), Holds("Total, sessions : 3 0,00 0,00 0,00 0,00"));
}

TEST_F(Training, ThePrintKeepsInternalOrExternalSessions)
{
    user.command("Sessions");
    user.command("Imprimer");
    user.click("Sessions internes");
    EXPECT_EQ(user.text("Sessions externes"), "1");
    user.click("Sessions externes");
    EXPECT_EQ(user.text("Sessions internes"), "1");
    EXPECT_EQ(user.text("Sessions externes"), "0");
}

TEST_F(Training, AnExportOpensInASpreadsheetWithTheTotalsOfTheSessions)
{
    openSession();
    user.command("Sessions");
    user.command("Imprimer");
    user.click("Exporter dans un fichier");
    user.file = QDir::current().filePath("sessions.txt");
    user.click("Imprimer");
    leave();
    ASSERT_EQ(QProcess::execute("ssconvert",
                                {"-O", "separator=| format=raw", *user.file, "sessions.csv.txt"}),
              0);
    enum Column { Kind, Session, Title, Actual = 10, Columns = 16 };
    std::map<QString, double> totals;
    const QStringList rows =
        QString::fromUtf8(contentOf("sessions.csv.txt")).split('\n', Qt::SkipEmptyParts);
    EXPECT_THAT(rows.value(0), Says("Ligne|Session|Intitulé|"));
    for (const QString& row : rows.mid(1)) {
        const QStringList cells = row.split('|');
        ASSERT_EQ(cells.size(), Columns) << row.toStdString();
        totals[cells[Kind]] += QString(cells[Actual]).remove('"').replace(',', '.').toDouble();
    }
    double sum = 0;
    for (const F_FORMATION& session : records(openFile<F_FORMATION>(), 1))
        sum += totalDe(coutsDeLaSession(session.FO_Code))[Cout::Reel];
    EXPECT_GT(totals["P"], 0);
    EXPECT_NEAR(totals["S"], sum, 0.005);
    EXPECT_NEAR(totals["T"], sum, 0.005);
    EXPECT_NEAR(totals["C"], sum, 0.005);
}

TEST_F(Training, LookingAtARecordChangesNothing)
{
    const auto visit = [this](const QStringList& pages) {
        for (const QString& page : pages) {
            user.click(page);
            for (int i = 0; i < 12; ++i)
                user.press(Qt::Key_Tab);
        }
        const int shown = user.screenNumber();
        user.press(Qt::Key_Escape);
        EXPECT_NE(user.screenNumber(), shown);
        EXPECT_EQ(user.boxText(), "");
    };
    user.command("Sessions");
    user.selectRow("SEC2601");
    user.press(Qt::Key_Return);
    visit({"Lieu et dossier", "Effectifs", "Convention et dates", "Coûts", "Session"});
    user.command("Participants");
    user.selectRow("0006");
    user.press(Qt::Key_Return);
    visit({"Dates et absences", "Convention", "Coûts", "Évaluation", "Inscription"});
    leave();
    user.command("Catalogue des stages");
    user.selectRow("SECOURS");
    user.press(Qt::Key_Return);
    visit({"Lieu et durée", "Coûts", "Effectifs", "Compétences", "Sessions", "Stage"});
}

TEST_F(Training, APageWithoutItsRightStaysShut)
{
    currentRights().set(26164, noRights);
    user.command("Sessions");
    user.selectRow("SEC2601");
    user.press(Qt::Key_Return);
    user.click("Effectifs");
    EXPECT_ANY_THROW(user.click("Coûts"));
    leave();
    currentRights().set(26152, noRights);
    user.command("Sessions");
    user.selectRow("SEC2601");
    user.command("Participants");
    EXPECT_THAT(user.boxText(), Says("pas le droit"));
}

// What a participant costs is his pay.
TEST_F(Training, WhoIsAboveTheUsersLevelIsNeitherShownNorEnrolled)
{
    constexpr int above = 5;
    for (const char* matricule : {"0006", "0012"})
        putAtLevel(above, matricule);
    const QString cost = formatAmount(totalDe(coutsDeLaSession("SEC2601"))[Cout::Reel]);
    user.command("Sessions");
    EXPECT_THAT(user.rows().join('\n'), Holds(cost));
    leave();
    const LevelWithheld withheld(above);
    user.command("Sessions");
    EXPECT_THAT(user.rows().join('\n'), Not(Holds(cost)));
    user.command("Imprimer");
    user.choose("Présentation", "Une page par session, avec ses participants");
    const QString text = print();
    EXPECT_THAT(text, Not(Holds(cost)));
    EXPECT_THAT(text, Holds("FONTAINE"));
    EXPECT_THAT(text, Not(Holds("0006")));
    EXPECT_THAT(text, Holds("hors de votre niveau"));
    leave();
    user.command("Sessions");
    user.command("Imprimer");
    user.choose("Présentation", "Fiche d'évaluation de chaque participant");
    const QString letters = print();
    EXPECT_THAT(letters, Holds("FONTAINE"));
    EXPECT_THAT(letters, Not(Holds("ÉTIENNE")));
    leave();
    user.command("Sessions");
    user.selectRow("SEC2601");
    user.command("Participants");
    EXPECT_EQ(user.rows().size(), 2);
    user.command("Créer");
    user.fill("Salarié", "0012");
    EXPECT_THAT(user.boxText(), Says("pas le droit"));
}

TEST_F(Training, AClosedExerciseIsOnlyShown)
{
    Class_PARFOR_PG& parametres = SocieteCourante->DonneParforPG();
    parametres.FixeDerCloture(2026);
    ASSERT_TRUE(parametres.Sauve());
    user.command("Sessions");
    user.selectRow("SEC2601");
    user.press(Qt::Key_Return);
    EXPECT_FALSE(user.enabled("Intitulé"));
    EXPECT_FALSE(user.enabled("Domaine"));
    user.click("Coûts");
    const LignesDeCout before = coutsDeLaSession("SEC2601");
    typeInCell(0, "Budget", "5");
    leave();
    EXPECT_EQ(totalDe(coutsDeLaSession("SEC2601")), totalDe(before));
}

TEST_F(Training, ASessionIsSavedWithItsParticipantsOrNotAtAll)
{
    openSession();
    const auto stored = [this] {
        QStringList all;
        for (const F_PARTICIPANT& fiche : participants("DSN2601")) {
            const Participation p = readParticipation(fiche);
            all << QString("%1 %2 %3 %4")
                       .arg(fiche.SA_Matricule.text())
                       .arg(int(p.dates.front().date.PDS_DateDebut))
                       .arg(p.dates.front().absences.size())
                       .arg(totalDe(p.couts)[Cout::ReelIndividuel]);
        }
        all << QString::number(int(formationDe("DSN2601").FO_DateDebut))
            << QString::number(totalDe(coutsDeLaSession("DSN2601"))[Cout::Reel]);
        return all;
    };
    const QStringList before = stored();
    int writes = 0;
    for (bool reached = true; reached && !HasFailure(); ++writes) {
        SCOPED_TRACE(writes);
        user.command("Sessions");
        user.selectRow("DSN2601");
        user.command("Modifier");
        user.fill("au", "20/01/2026");
        user.fill("Du", "19/01/2026");
        user.command("Enregistrer");
        {
            const FailingWrite fault(writes + 1);
            user.click("OK");
            reached = fault.reached();
        }
        EXPECT_EQ(user.takeErrors().size(), int(reached));
        EXPECT_EQ(stored() == before, reached);
        user.run([this] { window().FermeEnfants(); });
        for (int left = 5; left > 0 && user.screenNumber() != 0; --left)
            user.press(Qt::Key_Escape);
    }
    EXPECT_GT(writes, 10);
}

TEST_F(Training, ASessionIsDeletedWithAllThatHangsOnItOrNotAtAll)
{
    openSession();
    const auto stored = [] {
        return QList<qsizetype>{count<F_FORMATION>(),         count<F_PARTICIPANT>(),
                                count<F_ABSENCE_PARTIC>(),    count<F_EFFECTIFPARCATEGORIE>(),
                                count<F_FORMDATESSESSIONS>(), count<F_FORMNATURESCOUTS>(),
                                count<F_PARTICCONVENTIONS>(), count<F_PARTICDATESSESSIONS>(),
                                count<F_PARTICNATURESCOUTS>()};
    };
    const auto before = stored();
    for (int write = 1; !HasFailure(); ++write) {
        SCOPED_TRACE(write);
        user.command("Sessions");
        user.selectRow("DSN2601");
        user.command("Supprimer");
        {
            const FailingWrite fault(write);
            user.click("Supprimer");
        }
        user.takeErrors();
        leave();
        if (formationDe("DSN2601").FO_Code.isBlank())
            break;
        EXPECT_EQ(stored(), before);
    }
    EXPECT_TRUE(formationDe("DSN2601").FO_Code.isBlank());
    const auto after = stored();
    // Two participants, each with a date, a year, an absence and the lines of three natures.
    EXPECT_EQ(before[1] - after[1], 2);
    EXPECT_EQ(before[2] - after[2], 2);
    EXPECT_EQ(before[6] - after[6], 2);
    EXPECT_EQ(before[7] - after[7], 2);
    EXPECT_EQ(before[8] - after[8], 6);
}

TEST_F(Training, AKilledProgramLeavesASessionWhollyOldOrNew)
{
    openSession();
    user.command("Sessions");
    user.selectRow("DSN2601");
    user.command("Modifier");
    user.fill("au", "20/01/2026");
    user.fill("Du", "19/01/2026");
    user.command("Enregistrer");
    expectWhole(clicks("OK"), sessionFiles);
    EXPECT_EQ(participation("DSN2601", "0002").dates.front().date.PDS_DateDebut,
              JourDepuisDate(19, 1, 2026));
}

TEST_F(Training, AKilledProgramLeavesADeletedSessionWholeOrNothingOfIt)
{
    openSession();
    user.command("Sessions");
    user.selectRow("DSN2601");
    // Each copy asks anew: on a server, the program that waits at the question holds the session.
    expectWhole(
        [this] {
            user.command("Supprimer");
            return clicks("Supprimer")();
        },
        sessionFiles);
    EXPECT_TRUE(formationDe("DSN2601").FO_Code.isBlank());
}

TEST_F(Training, ThePayrollGivesTheRatesOfAPeriodAndTheBudgetsFollow)
{
    user.command("Périodes et coûts horaires");
    user.selectRow("Année 2026");
    user.press(Qt::Key_Return);
    user.click("Calculer d'après la paie");
    user.fill("Du", "01/01/2026");
    user.fill("au", "31/01/2026");
    user.click("OK");
    user.command("Enregistrer");
    user.click("Oui");
    leave();

    // The mean of what an hour of each employee cost in January, without what he had once.
    FileOwner owner;
    std::map<QString, std::vector<double>> rates;
    for (const F_SAL& salarie : records(owner.files().add<F_SAL>(), 1)) {
        const DemandeCumul janvier{
            .periode = {JourDepuisDate(1, 1, 2026), JourDepuisDate(31, 1, 2026)}};
        const double heures =
            UTILGA_CumulCumulPeriode(owner, salarie, Cumul::HeuresPeriode, janvier);
        double paye = UTILGA_CumulCumulPeriode(owner, salarie, Cumul::SalairePeriode, janvier);
        constexpr int montant = 3;
        for (const int chaqueMois : {300, 301, 600, 602})
            paye += UTILGA_CumulRubriquePeriode(owner, salarie, chaqueMois, montant, janvier);
        if (salarie.SA_Etat_Paie != EtatPaie::Parti)
            rates[salarie.OR_Categorie.text().trimmed()].push_back(heures == 0 ? 0 : paye / heures);
    }
    std::map<QString, double> means;
    for (const auto& [categorie, each] : rates)
        means[categorie] = std::accumulate(each.begin(), each.end(), 0.0) / double(each.size());
    for (const F_PARCAL& taux : tauxDeLaPeriode(1))
        EXPECT_NEAR(taux.FC_TauxSal_Budgete, means[taux.FC_CodeCategorie.text().trimmed()], 0.005)
            << taux.FC_CodeCategorie.text().toStdString();
    for (const LigneDeCout& ligne : coutsDeLaSession("SEC2601")) {
        if (ligne.nature.text().trimmed() == "009") {
            EXPECT_NEAR(ligne.montants[Cout::BudgetIndividuel],
                        14 * (means["10"] + 2 * means["40"]) / 3, 0.1);
        }
    }
}

TEST_F(Training, ASessionOfTheNextYearIsBudgetedByTheRatesOfItsPeriod)
{
    user.command("Périodes et coûts horaires");
    user.selectRow("Année 2027");
    user.press(Qt::Key_Return);
    user.click("Calculer d'après la paie"); // of the year before
    EXPECT_EQ(user.text("Du"), "01/01/2026");
    user.click("OK");
    user.command("Enregistrer");
    leave();

    user.command("Sessions");
    user.command("Exercice suivant");
    user.command("Créer");
    user.fill("Code", "DSN2701");
    user.fill("Stage", "DSN");
    EXPECT_EQ(user.text("Du"), "11/01/2027"); // as the course plans it
    user.click("Convention et dates");
    typeInCell(0, "Période", "2");
    user.click("Effectifs");
    typeInCell(0, "Effectif prévu", "2");
    user.command("Enregistrer");
    EXPECT_EQ(user.rows().size(), 1);
    leave();
    const std::vector<F_PARCAL> taux = tauxDeLaPeriode(2);
    ASSERT_FALSE(taux.empty());
    ASSERT_GT(taux.front().FC_TauxSal_Budgete, 0);
    for (const LigneDeCout& ligne : coutsDeLaSession("DSN2701")) {
        if (ligne.nature.text().trimmed() == "009") {
            EXPECT_NEAR(ligne.montants[Cout::BudgetIndividuel],
                        14 * taux.front().FC_TauxSal_Budgete, 0.005);
        }
    }
}

TEST_F(Training, ASessionFollowsItsOnlyDate)
{
    user.command("Sessions");
    user.selectRow("SEC2601");
    user.command("Modifier");
    const QString before = user.text("Du");
    user.click("Convention et dates");
    typeInCell(0, "Du", "12/02/2026");
    user.click("Session");
    EXPECT_NE(before, "12/02/2026");
    EXPECT_EQ(user.text("Du"), "12/02/2026");
}

TEST_F(Training, WhatWasMistypedAndIsPutRightLeavesNoTrace)
{
    user.command("Sessions");
    user.selectRow("SEC2601");
    user.press(Qt::Key_Return);
    for (const char* typed : {"20/01/2027", "20/01/2026"})
        user.fill("Du", typed);
    EXPECT_EQ(user.text("au"), "21/01/2026");
    user.click("Coûts");
    const QString cost = user.text("Réel total");
    typeInCell(0, "Nature", "007"); // the invoice is on the first line
    typeInCell(0, "Financeur", "002");
    typeInCell(0, "Nature", "001");
    EXPECT_EQ(user.text("Réel total"), cost);
    EXPECT_THAT(user.rows().first(), Holds("L'entreprise")); // which was no mistake

    // The date that stays is that of the session.
    user.click("Convention et dates");
    typeInCell(1, "Du", "27/01/2026");
    clickCell(0, "Du");
    user.click("Retirer la date");
    user.click("Session");
    EXPECT_EQ(user.text("Du"), "27/01/2026");
    EXPECT_EQ(user.text("au"), "27/01/2026");
    user.press(Qt::Key_Escape);
    user.click("Ne pas enregistrer");
    leave();

    user.command("Formations suivies");
    user.choose("Période", "De date à date");
    const QString end = user.text("au");
    for (const char* typed : {"01/02/2027", "01/02/2026"})
        user.fill("Du", typed);
    EXPECT_EQ(user.text("au"), end);
}

// Codes are stored with their blanks, which nobody types.
TEST_F(Training, ACodeThatIsTypedAgainChangesNothing)
{
    const double salaries = sessionCost("SEC2601", "009");
    user.command("Sessions");
    user.selectRow("SEC2601");
    user.press(Qt::Key_Return);
    user.click("Coûts");
    typeInCell(1, "Nature", "009");
    user.command("Enregistrer");
    EXPECT_GT(salaries, 0);
    EXPECT_EQ(sessionCost("SEC2601", "009"), salaries);
    leave();

    user.command("Catalogue des stages");
    user.selectRow("SECOURS");
    user.press(Qt::Key_Return);
    user.click("Lieu et durée");
    typeInCell(1, "Heures", "7");
    user.command("Enregistrer");
    leave();
    user.command("Sessions");
    user.command("Créer");
    user.fill("Code", "SEC2602");
    user.fill("Stage", "SECOURS");
    user.fill("Convention", "002");
    user.click("Convention et dates");
    EXPECT_EQ(user.text("Total : heures"), "21,00"); // of both years
}

TEST_F(Training, ACopyOfASessionStartsFromItsBudgetsWithNobodyEnrolled)
{
    user.command("Sessions");
    user.selectRow("SEC2601");
    user.command("Dupliquer");
    user.fill("Code", "SEC2602");
    user.fill("au", "11/02/2026");
    user.fill("Du", "10/02/2026");
    user.click("Participants");
    user.click("Oui"); // saves it first
    ASSERT_EQ(user.screenNumber(), 832) << user.boxText().toStdString();
    EXPECT_EQ(user.rows().size(), 0);
    user.command("Créer");
    user.fill("Salarié", "0002");
    user.command("Enregistrer");
    leave();

    const MontantsDeCout source = totalDe(coutsDeLaSession("SEC2601"));
    const MontantsDeCout copy = totalDe(coutsDeLaSession("SEC2602"));
    EXPECT_EQ(copy[Cout::Budget], source[Cout::Budget]);
    EXPECT_EQ(copy[Cout::Reel], 0); // nobody has been paid in February yet
    EXPECT_THAT(participants("SEC2601"), SizeIs(3));
    EXPECT_THAT(participants("SEC2602"), SizeIs(1));
}

TEST_F(Training, WhatIsWrongIsSaidAndLosesNoTyping)
{
    openSession();
    user.command("Sessions");
    user.selectRow("DSN2601");
    user.command("Modifier");
    user.fill("Formateur", "0002");
    EXPECT_THAT(user.boxText(), Says("formateur"));
    user.press(Qt::Key_Escape);
    user.fill("Intitulé", "Autre titre");
    user.click("Coûts");
    typeInCell(3, "Nature", "009");
    typeInCell(3, "Financement", "003");
    user.command("Enregistrer");
    EXPECT_THAT(user.boxText(), Says("en double"));
    user.press(Qt::Key_Escape);
    EXPECT_EQ(user.text("Intitulé"), "Autre titre");
    user.press(Qt::Key_Escape); // closes, which says it again
    user.press(Qt::Key_Escape);
    user.click("Oui");
    leave();

    user.command("Catalogue des stages");
    user.selectRow("DSN");
    user.command("Supprimer");
    EXPECT_THAT(user.boxText(), Says("utilisé"));
    leave();
    EXPECT_FALSE(stageDe("DSN").ST_Code.isBlank());
}

TEST_F(Training, AListOfTheGeneratorHasALineForEachParticipation)
{
    const auto add = [this](const QString& field, const QString& group = {},
                            const QString& branch = "Formation de la ligne") {
        user.click("Ajouter un champ");
        QTreeWidget& tree = *user.screen().findChild<QTreeWidget*>();
        for (const QString& label : {branch, field}) {
            const auto items = tree.findItems(label, Qt::MatchExactly | Qt::MatchRecursive);
            ASSERT_FALSE(items.isEmpty()) << label.toStdString();
            tree.setCurrentItem(items.back());
            tree.expandItem(items.back());
        }
        user.click("OK");
        if (!group.isEmpty())
            user.fill("Regroupement", group);
        user.click("OK");
    };
    user.command("Listes et documents");
    user.command("Créer");
    user.selectRow("Liste");
    user.click("OK");
    user.fill("Titre", "Participations");
    user.choose("Une ligne par", "Participation à une formation");
    add("Session");
    add("Coût réel de formation");
    add("Coût de la formation", {}, "Coûts de formation"); // the same, with no period of its own
    add("Coût réel d'un regroupement", "PEDAGOGIE");
    add("Coût réel d'un regroupement", "ANNEXES");
    user.click("OK");
    user.command("Imprimer");
    user.choose("Période", "Année en cours");
    const PrintedPdf pdf;
    user.click("Imprimer");
    EXPECT_TRUE(user.waitFor([&] { return !pdf.path().isEmpty(); }));
    const QString text = pdf.text();
    EXPECT_EQ(text.count("SEC2601"), 3) << text.toStdString();
    EXPECT_EQ(text.count("BIL2602"), 1);
    EXPECT_THAT(text, Holds("BIL2602 1 600,00 1 600,00 1 600,00 0,00"));
}

} // namespace
} // namespace ravo::test

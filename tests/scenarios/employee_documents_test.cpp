// The papers of the employees of the sample company, from the list of employees.
#include "core/datamodel/records/F_QUESTION.h"
#include "core/datamodel/records/F_REPONSE.h"
#include "core/datamodel/records/F_SALIV_A.h"
#include "core/datamodel/records/F_SALIV_D.h"
#include "core/datamodel/records/F_SALIV_E.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/documents/hiring_declaration.h"
#include "core/payroll/entry/open_payslip.h"
#include "core/payroll/letters/letter_templates.h"
#include "core/payroll/letters/zip_archive.h"
#include "core/payroll/periods/period_closing.h"
#include "core/payroll/staff/employee_edit.h"
#include "core/platform/code_pages.h"
#include "core/platform/switches.h"
#include "core/runtime/interaction.h"
#include "core/session/rights.h"
#include "employee_fixture.h"
#include "support/core/child_process.h"
#include "support/online/portal_server.h"
#include "support/print/printed_pdf.h"
#include "support/ui/grid_cells.h"

#include <QFile>
#include <QRegularExpression>
#include <QScopeGuard>

using namespace testing;

namespace ravo::test {
namespace {

class EmployeeDocuments : public EmployeeScenario {
protected:
    void start(const QString& name, const QString& command)
    {
        user.command("Liste des salariés");
        user.selectRow(name);
        user.command(command);
    }
    void answer(const QString& button)
    {
        user.click(button);
        // Whether to do without what is missing, then whether to keep it.
        for (int asked = 0; asked < 2 && user.screenNumber() == Boite::Question; ++asked)
            user.click("Oui");
    }
    // The answer of the portal comes a moment later.
    void expectBox(const QString& words)
    {
        EXPECT_TRUE(user.waitFor([&] { return user.boxText().contains(words); }))
            << user.boxText().toStdString();
    }
    bool showsLabel(const QString& start) { return user.boxText().contains(start); }
    static QString field(const QString& file, const QByteArray& content)
    {
        return QString::fromUtf8(readArchive(file)->value("word/document.xml")).contains(content)
                   ? "found"
                   : "missing in " + file;
    }

    PrintedPdf pdf;
};

TEST_F(EmployeeDocuments, ACertificateAgreesWithThePayslipAndKeepsWhatTheUserCorrects)
{
    start("ROUSSEL", "Attestation pour l'assurance chômage");
    user.fill("Dernier jour travaillé et payé", "31/01/2026");
    user.click("Continuer");
    answer("Imprimer");
    // The rest of January's gross is his leave.
    EXPECT_THAT(pdf.text(), AllOf(Holds("01/01/2026 31/01/2026 30/01/2026"), Holds("2 180,00"),
                                  Holds("2 347,69")));

    start("ROUSSEL", "Attestation pour l'assurance chômage");
    user.fill("Dernier jour travaillé et payé", "31/12/2025");
    user.click("Recalculer les montants");
    // January pays his leave, and is the first month that is known.
    EXPECT_TRUE(
        showsLabel("Avant le 01/01/2026, sa paie n'est pas connue mois par mois : complétez "
                   "les mois travaillés, à la page « Salaires ».\nLe bulletin du 31/01/2026 le "
                   "paie encore"));
    user.press(Qt::Key_Escape);
    if (user.screenNumber() == Boite::Enregistrer)
        user.click("Non");
    start("ROUSSEL", "Attestation pour l'assurance chômage");
    user.fill("Dernier jour travaillé et payé", "31/12/2025");
    user.click("Reprendre tel quel");
    EXPECT_EQ(user.text("Dernier jour travaillé et payé"), "31/01/2026");
    user.fill("Forme juridique", "SAS unipersonnelle");
    user.click("Enregistrer");
    user.click("Fermer");
    start("ROUSSEL", "Attestation pour l'assurance chômage");
    user.click("Recalculer les montants");
    EXPECT_EQ(user.text("Forme juridique"), "SAS unipersonnelle");
    EXPECT_EQ(all<F_SALIV_A>().size(), 1u);
    user.click("Fermer");

    start("ROUSSEL", "Solde de tout compte");
    user.click("Continuer");
    answer("Imprimer");
    EXPECT_THAT(pdf.text(), AllOf(Holds("3 454,39 €"), Holds("Soit trois mille quatre cent")));

    start("GUÉRIN", "Certificat de travail");
    user.fill("Fait à", "");
    user.click("Imprimer");
    user.click("Oui"); // nothing says that he leaves
    EXPECT_THAT(pdf.text(), AllOf(Holds("01/02/2016 31/03/2021 Dessinateur"), Holds("Fait le ")));
}

TEST_F(EmployeeDocuments, WhoSignsTheFirstIsProposedWhereTheCompanyNamesNobody)
{
    Class_PSC& company = SocieteCourante->DonnePSC();
    company->PS_CodeContactResponsable = {};
    company->PS_NomResponsable = {};
    company->PS_Responsable = {};
    ASSERT_TRUE(company.Sauve());
    for (const bool isFirst : {true, false}) {
        start(isFirst ? "ROUSSEL" : "GUÉRIN", "Attestation pour l'assurance chômage");
        user.fill("Dernier jour travaillé et payé", "31/01/2026");
        user.click("Continuer");
        if (isFirst) {
            user.click("Imprimer");
            user.press(Qt::Key_Return); // his name is missing
            EXPECT_EQ(user.focusedLabel(), "Nom");
            user.fill("Nom", "DELCOURT");
        }
        answer("Imprimer");
        EXPECT_THAT(pdf.text(), Holds("DELCOURT")) << isFirst;
    }
}

TEST_F(EmployeeDocuments, WhatADepartureGivesRightToIsOnThePaperAndInItsTotals)
{
    start("ROUSSEL", "Attestation pour l'assurance chômage");
    user.fill("Dernier jour travaillé et payé", "31/01/2026");
    user.click("Continuer");
    user.click("Emploi et caisses");
    user.fill("N° à la caisse spéciale", "MINES-4071");
    user.click("Indemnités de rupture");
    user.fill("Fin de contrat à durée déterminée", "500");
    user.fill("Rupture de l'apprentissage", "30");
    user.fill("Transaction", "1000");
    user.fill("Transaction", "900"); // corrected
    EXPECT_EQ(user.text("Total des indemnités de rupture"), "1 430,00");
    EXPECT_EQ(user.text("Dont indemnités légales"), "530,00");
    user.fill("Total des indemnités de rupture", "600"); // too little for its parts
    user.fill("Transaction", "0");
    EXPECT_EQ(user.text("Total des indemnités de rupture"), "530,00");
    user.fill("Transaction", "900");
    answer("Imprimer");
    EXPECT_THAT(pdf.text(),
                AllOf(Holds("Transaction 900,00"), Holds("apprentissage 30,00"),
                      Holds("Total des indemnités de rupture 1 430,00"), Holds("MINES-4071")));

    start("GUÉRIN", "Attestation pour l'assurance chômage");
    user.fill("Dernier jour travaillé et payé", "31/01/2026");
    user.click("Continuer");
    user.click("Enregistrer");
    user.click("Fermer");
    start("GUÉRIN", "Documents préparés");
    user.choose("Document", "Attestations pour l'assurance chômage");
    user.choose("Montrer", "Tous");
    EXPECT_THAT(user.rows(), UnorderedElementsAre(Says("ROUSSEL"), Says("GUÉRIN")));
}

struct EarlierRun : EmployeeDocuments {
    void TestBody() override
    {
        start("ROUSSEL", "Attestation pour l'assurance chômage");
        user.fill("Dernier jour travaillé et payé", "31/01/2026");
        user.click("Continuer");
        user.click("Salaires");
        fillCell(user, 11, 5, "1234,56"); // January
        user.click("Enregistrer");
    }
};

TEST(EmployeeDocumentsOnceSaved, ArePrintedAsTheyWereAfterTheProgramHasRestarted)
{
    // A server outlives the program that is killed.
    const std::unique_ptr<SqlServer> server = serverIfAsked();
    ChildProcess earlier([](const std::function<void()>& saved) {
        EarlierRun().TestBody();
        saved();
    });
    ASSERT_TRUE(earlier.isReady());
    earlier.kill();

    const SampleSession session(QDir::currentPath(), SampleCompany::Demo, [](SampleCompany) {});
    closeCompany();
    Scenario user(makeProgramWindow);
    user.run([&] {
        auto& window = static_cast<ProgramWindow&>(user.frame());
        window.root.ROOTUNIT_OuvreSociete(sampleCompanyPath(SampleCompany::Demo));
    });
    const PrintedPdf pdf;
    user.command("Liste des salariés");
    user.selectRow("ROUSSEL");
    user.command("Attestation pour l'assurance chômage");
    user.click("Reprendre tel quel");
    user.click("Imprimer");
    user.click("Oui"); // it is saved before it is printed
    EXPECT_THAT(pdf.text(), Holds("1 234,56"));
}

TEST_F(EmployeeDocuments, TheAssistantOfADepartureGivesPapersThatAgree)
{
    start("N'DIAYE", "Assistant de départ");
    user.click("Suivant");
    expectBox("Date de départ : cette date est nécessaire");
    user.press(Qt::Key_Return);
    user.fill("Date de départ", "27/02/2026");
    user.click("Suivant");
    expectBox("le motif de son départ");
    user.press(Qt::Key_Return);
    user.fill("Motif", "LIC");
    user.click("Suivant");
    user.click("Suivant");
    user.click("Calculer");
    EXPECT_THAT(user.boxText(), Says("licenciement ? La loi donne au moins 2 7"));
    user.fill("Réponse#3", "1500");
    user.click("Précédent");
    user.click("Précédent");
    user.fill("Date de départ", "28/02/2026");
    user.click("Suivant");
    user.click("Suivant");
    user.click("Calculer");
    user.click("Suivant"); // no indemnity of another reason or contract is asked for
    expectBox("la loi donne au moins 2 750,00");
    user.click("OK");
    // His gross is what he earned and his leave.
    EXPECT_EQ(user.text("Salaire brut"), "5 076,92");
    const QString net = user.text("Net à payer") + " €";
    user.click("Suivant");
    const auto papersAgree = [&](const auto& open, const QString& button) {
        open("Solde de tout compte");
        user.click(button);
        answer("Imprimer");
        EXPECT_THAT(pdf.text(), AllOf(Holds(net), Holds("Indemnité de rupture 1 500,00")));
        open("Attestation pour l'assurance chômage");
        user.click(button);
        answer("Imprimer");
        EXPECT_THAT(pdf.text(), AllOf(Holds("28/02/2026 27/02/2026 151,67 20,00 2 200,00"),
                                      Holds("Indemnité de congés payés 2 876,92"),
                                      Holds("Indemnité légale de licenciement 1 500,00")));
    };
    papersAgree([this](const char* paper) { user.click(paper); }, "Continuer");
    user.click("Fermer");

    user.command("Éditer les bulletins");
    user.click("Calculer d'abord ceux qui sont à calculer");
    user.choose("Sortie", "Un fichier PDF par salarié");
    user.click("Lancer");
    expectBox("prêts à être clôturés");
    user.press(Qt::Key_Return);
    ASSERT_TRUE(closeMois().moisCloture);
    papersAgree([this](const char* paper) { start("N'DIAYE", paper); }, "Recalculer les montants");
}

TEST_F(EmployeeDocuments, TheEndOfAFixedTermContractIsProposedAndNotAskedAbout)
{
    for (F_RENSSAL& fiche : records(openFile<F_RENSSAL>(), 1)) {
        if (fiche.SA_Matricule.text().trimmed() != "0015")
            continue;
        fiche.FP_Contrat_.Nature = codeDeTableComplet(TypeTable::NatureContrat, "CDD");
        fiche.FP_Contrat_.DateFint = JourDepuisDate(27, 2, 2026);
        const auto file = openFile<F_RENSSAL>();
        *file = fiche;
        ASSERT_TRUE(written(SMODIFIER(file)));
    }

    start("N'DIAYE", "Assistant de départ");
    EXPECT_EQ(user.text("Date de départ"), "27/02/2026");
    EXPECT_EQ(user.text("Motif"), "FIN");
    user.click("Fermer"); // nothing was typed
    user.command("Assistant de départ");
    user.fill("Date de départ", "20/02/2026");
    EXPECT_EQ(user.text("Motif"), "") << "who leaves earlier has another reason";
}

TEST_F(EmployeeDocuments, TheContractEndsWithTheNoticeThatIsPaidAndNotWorked)
{
    start("N'DIAYE", "Assistant de départ");
    user.fill("Date de départ", "28/02/2026");
    user.fill("Motif", "LIC");
    user.choose("Préavis", "02 - Non effectué, payé");
    user.fill("au", "30/04/2026");
    user.click("Suivant");
    user.click("Fermer");
    start("N'DIAYE", "Attestation pour l'assurance chômage");
    user.click("Continuer");
    answer("Imprimer");
    EXPECT_THAT(pdf.text(),
                AllOf(Holds("Dernier jour payé 28/02/2026"), Holds("Fin de l'emploi 30/04/2026")));
}

TEST_F(EmployeeDocuments, ThePapersOfADeathAreForTheHeirs)
{
    start("N'DIAYE", "Assistant de départ");
    user.fill("Date de départ", "20/02/2026");
    user.fill("Motif", "LIC");
    user.fill("Motif", "DEC");
    EXPECT_THAT(user.text("Préavis"), Holds("Sans objet"));
    user.click("Suivant");
    user.click("Fermer");
    start("N'DIAYE", "Solde de tout compte");
    user.click("Continuer");
    answer("Imprimer");
    EXPECT_THAT(pdf.text(),
                AllOf(Holds("ayant droit de Awa N'DIAYE"), Holds("son contrat ayant pris")));
    start("N'DIAYE", "Certificat de travail");
    answer("Imprimer");
    EXPECT_THAT(pdf.text(), AllOf(Holds("CERTIFICAT"), Not(Holds("libre de tout engagement"))));
}

TEST_F(EmployeeDocuments, TheAssistantPaysTheLeaveThatALeaverHasNotTaken)
{
    {
        const auto salaries = openFile<F_SAL>();
        ASSERT_TRUE(found(ChercheSalarie(salaries, "0015")));
        BulletinEnSaisie bulletin;
        ASSERT_TRUE(bulletin.load(salaries.recordNumber()));
        const auto rubriques = openFile<F_RUB>();
        PrepareCleRubrique(rubriques, 520);
        ASSERT_TRUE(found(SCHERCHER(rubriques, 2)));
        bulletin.removeRubrique(*rubriques);
        ASSERT_TRUE(bulletin.save());
    }
    start("N'DIAYE", "Assistant de départ");
    user.fill("Date de départ", "28/02/2026");
    user.fill("Motif", "LIC");
    user.click("Suivant");
    user.click("Suivant");
    user.click("Calculer");
    expectBox("Congés non pris au départ");
    user.click("Oui");
    // An answer that is put back to 0 leaves what the calculation finds.
    for (const auto& [answered, gross] : {std::pair("2", "2 369,23"), {"0", "5 076,92"}}) {
        user.fill("Réponse", answered);
        user.click("Suivant");
        user.click("Calculer");
        expectBox("une indemnité, que rien ne paie");
        user.click("OK");
        EXPECT_EQ(user.text("Salaire brut"), gross);
        user.click("Précédent");
    }
}

// A company may add questions of its own to those that the plan has for a dismissal.
TEST_F(EmployeeDocuments, TheAssistantAsksEveryQuestionOfADeparture)
{
    const auto questions = openFile<F_QUESTION>();
    PrepareCleQuestion(questions, ShortString<10>("Z_RUPTURE"));
    ASSERT_TRUE(found(SCHERCHER(questions, 2)));
    for (const char* code :
         {"Z_U1", "Z_U2", "Z_U3", "Z_U4", "Z_U5", "Z_U6", "Z_U7", "Z_U8", "Z_U9"}) {
        questions->QUEST_Code = code;
        questions->QUEST_Intitule = QString("Somme %1 ?").arg(code);
        ASSERT_TRUE(written(SCREER(questions)));
    }
    start("N'DIAYE", "Assistant de départ");
    user.fill("Date de départ", "28/02/2026");
    user.fill("Motif", "LIC");
    user.click("Fermer"); // too early
    user.click("Enregistrer");
    user.command("Assistant de départ");
    EXPECT_EQ(user.text("Date de départ"), "28/02/2026");
    user.choose("Préavis", "02 - Non effectué, payé"); // the next page asks for its pay
    user.click("Suivant");
    user.click("Suivant");
    user.click("Calculer");
    user.click("Suivant"); // three questions, then five, then four
    EXPECT_TRUE(user.shows("Réponse#5"));
    user.click("Suivant");
    EXPECT_TRUE(user.shows("Réponse#4"));
    EXPECT_FALSE(user.shows("Réponse#5"));
    user.fill("Réponse", "120");
    user.click("Suivant");
    user.click("Calculer");
    expectBox("la loi donne au moins");
    user.click("OK");
    expectBox("préavis non travaillé");
    user.click("OK");
    EXPECT_TRUE(user.shows("Salaire brut"));
}

TEST_F(EmployeeDocuments, ThoseOfAnAbsenceTakeItsMonthAndAreReprintedTogether)
{
    start("HAMON", "Attestation de salaire, maladie");
    EXPECT_EQ(user.text("Dernier jour travaillé"), "06/02/2026");
    user.fill("Dernier jour travaillé", "");
    user.click("Continuer");
    EXPECT_THAT(user.boxText(), Says("Dernier jour travaillé"));
    user.press(Qt::Key_Escape);
    user.fill("Dernier jour travaillé", "06/02/2026");
    user.choose("Motif", "Paternité et accueil de l'enfant");
    user.choose("Formulaire", "Ancien");
    EXPECT_EQ(user.text("Motif"), "Maternité");
    user.choose("Motif", "Maladie");
    user.choose("Formulaire", "Courant");
    user.click("Continuer");
    answer("Imprimer");
    EXPECT_THAT(pdf.text(), AllOf(Holds("01/01/2026 31/01/2026 1 761,82"), Holds("2 040,00")));

    start("HAMON", "Attestation de salaire, maladie");
    user.click("Prolonge un arrêt déjà attesté");
    user.click("Reprendre tel quel");
    answer("Imprimer");
    EXPECT_THAT(pdf.text(), AllOf(Holds("Reprise du travail 16/02/2026"), Not(Holds("1 761,82"))));

    user.command("Arrêts de travail");
    user.selectRow("09/02/2026");
    user.press(Qt::Key_Return);
    user.fill("au", "18/02/2026");
    user.click("Enregistrer");
    start("HAMON", "Attestation de salaire, maladie");
    user.click("Recalculer les montants");
    EXPECT_TRUE(showsLabel("Du 01/11/2025 au 31/12/2025, sa paie n'est pas connue mois par mois : "
                           "complétez ces mois, à la page « Salaires ».\nSon arrêt de travail va "
                           "maintenant du 09/02/2026 au "
                           "18/02/2026"));
    user.click("Fermer");

    start("HAMON", "Attestation de salaire, accident du travail");
    user.click("Continuer");
    answer("Imprimer");
    EXPECT_THAT(pdf.text(), Holds("30/01/2026 01/01/2026 31/01/2026 1 761,82"));

    start("HAMON", "Documents d'une période");
    user.choose("Document", "Attestations de salaire, maladie");
    user.fill("Datés du", "01/01/2026");
    user.fill("au", "31/12/2030");
    user.click("Imprimer");
    EXPECT_THAT(pdf.pages(), ElementsAre(Holds("HAMON")));

    // Nobody is left for a user who may not see his level.
    constexpr int sickLeave = 11753;
    currentRights().set(sickLeave, noRights);
    start("HAMON", "Documents d'une période");
    user.choose("Document", "Attestations de salaire, maladie");
    user.fill("Datés du", "01/01/2026");
    user.fill("au", "31/12/2030");
    user.click("Imprimer");
    expectMessage(111);
}

// Nobody typed them on the declaration: the company's records have them.
TEST_F(EmployeeDocuments, AHiringDeclarationSaysWhatTheCompanyKnows)
{
    start("VIDAL", "Déclaration d'embauche");
    user.click("Imprimer ou transmettre");
    user.click("Continuer");
    EXPECT_THAT(pdf.text(), AllOf(Holds("URSSAF Angers"), Holds("Société par actions simplifiée"),
                                  Holds("Santé au travail 44, 2 rue Linné, 44100 Nantes"),
                                  Holds("151,67 h par mois"), Not(Holds("Fin du contrat"))));
}

TEST_F(EmployeeDocuments, AHiringDeclarationCutsALongNameAndItsPaperDoesNot)
{
    const auto personnel = openFile<F_RENSSAL>();
    PrepareCleFichePersonnel(personnel, employee("0020").SA_No_Salarie);
    ASSERT_TRUE(found(SCHERCHER(personnel, 1)));
    personnel->FP_Identite_.Nom = "VANDENBROUCKE-DELACROIX";
    ASSERT_TRUE(written(SMODIFIER(personnel)));
    start("VIDAL", "Déclaration d'embauche");
    EXPECT_EQ(user.text("Nom de naissance"), "VANDENBROUCKE");
    user.click("Imprimer ou transmettre");
    user.click("Continuer");
    EXPECT_THAT(pdf.text(), Holds("VANDENBROUCKE-DELACROIX"));
}

TEST_F(EmployeeDocuments, AHiringThatWasPutOffIsNotDeclaredOnItsFirstDate)
{
    start("VIDAL", "Déclaration d'embauche");
    user.click("Imprimer ou transmettre");
    user.choose("", "La garder pour la transmettre plus tard");
    user.click("Continuer");
    user.click("Fermer");
    const auto personnel = openFile<F_RENSSAL>();
    PrepareCleFichePersonnel(personnel, employee("0020").SA_No_Salarie);
    ASSERT_TRUE(found(SCHERCHER(personnel, 1)));
    personnel->FP_Societe_.DateDEmbauche = JourDepuisDate(16, 2, 2026);
    ASSERT_TRUE(written(SMODIFIER(personnel)));

    const PortalServer portal;
    user.password = "secret";
    start("VIDAL", "Documents préparés");
    user.click("Transmettre les déclarations marquées");
    EXPECT_THAT(user.boxText(),
                AllOf(Says("16/02/2026 dans sa fiche"), Says("02/02/2026 dans la")));
    user.click("Non");
    EXPECT_TRUE(portal.requests.empty());
}

TEST_F(EmployeeDocuments, ANewCertificateIsAboutTheLastStoppage)
{
    const auto open = [this] { start("HAMON", "Attestation de salaire, maladie"); };
    open();
    user.fill("Dernier jour travaillé", "10/12/2025"); // an earlier one
    user.fill("Référence, du", "01/12/2025");
    user.click("Continuer");
    EXPECT_THAT(user.boxText(), Says("Fin de la période de référence, après son début"));
    user.press(Qt::Key_Return);
    user.fill("Référence, du", "01/09/2025");
    user.click("Continuer");
    user.click("Enregistrer");
    user.click("Fermer");
    open();
    EXPECT_EQ(user.text("Dernier jour travaillé"), "10/12/2025");
    user.click("Nouveau document");
    user.click("Enregistrer");
    user.click("Fermer");
    open();
    EXPECT_EQ(user.text("Dernier jour travaillé"), "06/02/2026");
}

TEST_F(EmployeeDocuments, TheEmployerReceivesTheAllowancesUntilACorrectedReturn)
{
    start("HAMON", "Attestation de salaire, maladie");
    user.click("Continuer");
    user.click("Subrogation");
    user.click("Salaire maintenu, avec subrogation");
    EXPECT_EQ(user.text("au"), "13/02/2026");
    user.click("Arrêt");
    user.fill("Reprise", "20/02/2026");
    user.click("Enregistrer");
    user.click("Fermer");

    start("HAMON", "Attestation de salaire, maladie");
    user.fill("Dernier jour travaillé", "");
    user.fill("Dernier jour travaillé", "09/02/2026");
    user.fill("Reprise", "25/02/2026");
    user.click("Recalculer les montants");
    user.click("Subrogation");
    EXPECT_EQ(user.text("L'employeur perçoit les indemnités du"), "10/02/2026");
    EXPECT_EQ(user.text("au"), "24/02/2026");
    user.fill("au", "18/02/2026"); // he stopped keeping the salary
    user.click("Arrêt");
    user.fill("Reprise", "27/02/2026");
    user.click("Subrogation");
    EXPECT_EQ(user.text("au"), "18/02/2026");
    user.click("Fermer");
    user.click("Ne pas enregistrer");

    // Asked for when the certificate is worked out again
    start("HAMON", "Attestation de salaire, accident du travail");
    user.click("Continuer");
    user.click("Enregistrer");
    user.click("Fermer");
    start("HAMON", "Attestation de salaire, accident du travail");
    user.click("L'employeur perçoit les indemnités");
    user.fill("Reprise", "25/02/2026");
    user.click("Recalculer les montants");
    user.click("Maintien du salaire");
    EXPECT_EQ(user.text("L'employeur perçoit les indemnités du"), "09/02/2026");
    EXPECT_EQ(user.text("au#2"), "24/02/2026");
    EXPECT_EQ(user.text("Sur le compte"), "99901");
    EXPECT_EQ(user.text("Le salaire est maintenu"), "1");
    EXPECT_EQ(user.text("Du"), "09/02/2026");
    EXPECT_EQ(user.text("au"), "24/02/2026");
}

TEST_F(EmployeeDocuments, ASecondPayslipDoesNotDoubleTheHoursOfAFullMonth)
{
    const auto launch = [this](const QString& command, const QString& button) {
        user.command(command);
        user.click(button);
        while (user.screenNumber() != 0)
            user.press(Qt::Key_Escape);
    };
    launch("Calculer les bulletins", "Calculer");
    launch("Éditer les bulletins", "Lancer");
    launch("Clôture individuelle", "Clôturer");
    launch("Calculer les bulletins", "Calculer");
    start("HAMON", "Attestation de salaire, maladie");
    user.fill("Dernier jour travaillé", "28/02/2026");
    user.fill("Reprise", "10/03/2026");
    user.fill("au", "28/02/2026");
    user.click("Continuer");
    user.click("Salaires");
    EXPECT_EQ(user.rows().last(), "01/02/2026|28/02/2026|1 530,00|||105,00|140,00|2 040,00");
}

TEST_F(EmployeeDocuments, AnAccidentIsCertifiedWithAllThatTheScreenAsks)
{
    start("HAMON", "Attestation de salaire, accident du travail");
    user.click("Continuer");
    user.click("Il y a d'autres victimes");
    user.click("Pas encore repris");
    user.click("Salaires");
    const GridView* unpaid = nullptr; // the last grid
    for (const TEditChamps* field : user.screen().fields()) {
        if (const auto* grid = dynamic_cast<const TTableur0*>(field); grid && grid->isVisible())
            unpaid = &grid->view();
    }
    ASSERT_TRUE(unpaid);
    for (int column = 0; const char* text : {"02/02/2026", "03/02/2026", "Grève", "456,78"}) {
        user.click(*unpaid->viewport(), unpaid->cellRect({1, ++column}).center());
        user.type(text);
        user.press(Qt::Key_Return);
    }
    user.click("Maintien du salaire");
    user.click("Le salaire est maintenu");
    user.fill("Du", "01/02/2026");
    user.fill("au", "10/02/2026");
    user.click("en entier");
    answer("Imprimer");
    EXPECT_THAT(pdf.text(), AllOf(Holds("Autres victimes Oui Pas encore repris Oui"),
                                  Holds("02/02/2026 03/02/2026 Grève 456,78"),
                                  Holds("En entier, du 01/02/2026 au 10/02/2026")));
}

TEST_F(EmployeeDocuments, ACorrectedDepartureReachesTheCertificateThatIsWorkedOutAgain)
{
    const auto leaves = [this](const QString& day) {
        start("N'DIAYE", "Assistant de départ");
        user.fill("Date de départ", day);
        user.fill("Motif", "LIC");
        user.click("Suivant");
        user.click("Fermer");
        start("N'DIAYE", "Attestation pour l'assurance chômage");
    };
    leaves("13/02/2026");
    user.click("Continuer");
    answer("Imprimer");
    EXPECT_THAT(pdf.text(), Holds("Dernier jour payé 13/02/2026"));
    start("N'DIAYE", "Solde de tout compte");
    user.click("Continuer");
    answer("Imprimer");
    leaves("20/02/2026");
    user.click("Recalculer les montants");
    answer("Imprimer");
    EXPECT_THAT(pdf.text(),
                AllOf(Holds("Dernier jour payé 20/02/2026"), Holds("Fin de l'emploi 20/02/2026")));

    // Another way of paying is no other date of departure, but the paper is of today.
    const auto kept = openFile<F_SALIV_D>();
    ASSERT_TRUE(hasRecord(SPREMIERE(kept, 1)));
    const DayNumber today = kept->SC_DateAttestation;
    kept->SC_DateAttestation = addDays(today, -20);
    ASSERT_TRUE(written(SMODIFIER(kept)));
    start("N'DIAYE", "Solde de tout compte");
    user.choose("Paiement", "En espèces");
    user.click("Recalculer les montants");
    EXPECT_EQ(user.text("Dernier jour travaillé"), "20/02/2026");
    EXPECT_EQ(user.text("Paiement"), "En espèces");
    EXPECT_EQ(user.text("le"), FormateDate(today));
}

TEST_F(EmployeeDocuments, WhoCameBackHasALineForEachStay)
{
    const auto edit = [](const auto& change) {
        FileOwner owner;
        const auto salaries = owner.files().add<F_SAL>();
        ASSERT_TRUE(found(ChercheSalarie(salaries, "0018")));
        SaisieSalarie saisie(owner);
        ASSERT_TRUE(saisie.load());
        change(saisie);
        ASSERT_FALSE(saisie.prepare());
        ASSERT_TRUE(saisie.write(salaries.recordNumber()));
        saisie.finish();
    };
    edit([](SaisieSalarie& saisie) { saisie.changeEmbauche(JourDepuisDate(9, 2, 2026)); });
    const auto print = [this](const char* kind) {
        start("AUBRY", "Registre du personnel");
        user.choose("Impression", kind);
        user.click("Imprimer");
        return pdf.text();
    };
    const QString registre = print("Registre du personnel");
    EXPECT_EQ(registre.count("ROUSSEL Pierre"), 2);
    EXPECT_THAT(registre, Holds("09/05/2023 31/01/2026"));
    EXPECT_THAT(registre, Holds("Salarié à temps partiel"));
    EXPECT_THAT(registre, Holds("Maîtrise")) << "as it was typed";
    EXPECT_THAT(print("Sorties"), Holds("Agence de Nantes 31/01/2026"));
    EXPECT_THAT(print("Entrées"), Holds("Agence de Nantes 09/02/2026"));

    // The stay that he has left, until another day is typed.
    start("ROUSSEL", "Attestation pour l'assurance chômage");
    EXPECT_EQ(user.text("Dernier jour travaillé et payé"), "31/01/2026");
    user.click("Continuer");
    answer("Imprimer");
    EXPECT_THAT(pdf.text(), Holds("Début de l'emploi 09/05/2023"));
    start("ROUSSEL", "Attestation pour l'assurance chômage");
    user.fill("Dernier jour travaillé et payé", "28/02/2026");
    user.click("Nouveau document");
    answer("Imprimer");
    EXPECT_THAT(pdf.text(), Holds("Début de l'emploi 09/02/2026"));

    // Once he has left again, the receipt that was kept is that of another departure.
    constexpr auto receipt = "Solde de tout compte", lastDay = "Dernier jour travaillé";
    start("ROUSSEL", receipt);
    EXPECT_EQ(user.text(lastDay), "31/01/2026");
    user.click("Continuer");
    answer("Imprimer");
    edit([](SaisieSalarie& saisie) { saisie.changeDepart(JourDepuisDate(20, 2, 2026)); });
    start("ROUSSEL", receipt);
    EXPECT_EQ(user.text(lastDay), "20/02/2026");
    user.click("Continuer");
    EXPECT_TRUE(showsLabel("est de son contrat précédent"));
    answer("Imprimer");
    start("ROUSSEL", receipt);
    EXPECT_EQ(user.text(lastDay), "20/02/2026");
    user.click("Reprendre tel quel");
}

TEST_F(EmployeeDocuments, OneThatWasKeptTellsWhatHisPayslipsGiveNow)
{
    start("ROUSSEL", "Solde de tout compte");
    user.click("Continuer");
    user.fill("Net à payer", "3000");
    user.click("Enregistrer");
    user.click("Fermer");
    start("ROUSSEL", "Solde de tout compte");
    EXPECT_TRUE(showsLabel("Ses bulletins donnent maintenant 3 454,39 au lieu de 3 000,00"));
    user.click("Annuler");
    start("ROUSSEL", "Documents d'une période");
    user.choose("Document", "Soldes de tout compte");
    user.fill("Datés du", "01/01/2026");
    user.fill("au", "31/12/2030");
    user.click("Imprimer");
    EXPECT_THAT(user.boxText(), Says("3 454,39 au lieu de 3 000,00"));
    user.click("Oui");
    EXPECT_THAT(pdf.text(), Holds("3 000,00 €"));
    start("ROUSSEL", "Solde de tout compte");
    const int asking = user.screenNumber();
    for (int times = 0; times < 4 && user.screenNumber() == asking; ++times)
        user.press(Qt::Key_Return);
    EXPECT_FALSE(showsLabel("Ses bulletins"));
    EXPECT_EQ(user.text("Net à payer"), "3 454,39");
}

// Nobody has opened their papers one by one.
TEST_F(EmployeeDocuments, ThoseOfAllWhoLeaveArePreparedAtOnce)
{
    const auto printAll = [this](const char* document) {
        start("ROUSSEL", "Documents d'une période");
        user.choose("Document", document);
        user.fill("Datés du", "01/01/2026");
        user.fill("au", "31/01/2026");
        user.click("Imprimer");
    };
    for (const char* document :
         {"Attestations pour l'assurance chômage", "Soldes de tout compte"}) {
        printAll(document);
        EXPECT_THAT(pdf.text(), Holds("ROUSSEL")) << document;
    }
    // It is kept, as if it had been opened.
    start("ROUSSEL", "Solde de tout compte");
    user.click("Recalculer les montants");
    EXPECT_FALSE(showsLabel("Ses bulletins"));
}

// His record says the 31st.
TEST_F(EmployeeDocuments, ANewOneStartsFromTheDateThatIsTypedAgain)
{
    const auto open = [this] { start("ROUSSEL", "Attestation pour l'assurance chômage"); };
    open();
    user.fill("Dernier jour travaillé et payé", "15/01/2026");
    user.click("Continuer");
    user.click("Enregistrer");
    user.click("Fermer");
    open();
    user.fill("Dernier jour travaillé et payé", "15/01/2026");
    user.click("Nouveau document");
    EXPECT_EQ(user.text("Dernier jour travaillé et payé"), "15/01/2026");
    user.click("Fermer");
    open();
    user.click("Nouveau document");
    EXPECT_EQ(user.text("Dernier jour travaillé et payé"), "31/01/2026");
}

TEST_F(EmployeeDocuments, AHiringDeclarationIsSentOnceItIsAccepted)
{
    const auto etat = [] { return int(all<F_SALIV_E>().at(0).EM_.DUE_Version); };
    const auto send = [this] {
        user.click("Imprimer ou transmettre");
        user.choose("", "La transmettre au portail");
        user.click("Continuer");
    };
    start("VIDAL", "Déclaration d'embauche");
    user.click("Embauche");
    user.fill("Situation antérieure", "3");
    user.click("Correspondance");
    user.fill("Nom", "Cabinet Morel");
    user.choose("Accusé de réception", "Par courriel");
    user.click("Employeur");
    EXPECT_EQ(user.text("Effectif avant l'embauche"), "4");
    send();
    EXPECT_THAT(user.boxText(), Says("Rien n'a été transmis"));
    user.press(Qt::Key_Escape);
    EXPECT_EQ(etat(), DeclarationEmbauche::ATransmettre);
    EXPECT_TRUE(QFile::exists("TRANSFERT/DPAE.xml"));

    user.click("Salarié");
    user.fill("Date", "");
    send();
    EXPECT_THAT(pdf.text(), Holds("Date de naissance du salarié"));
    EXPECT_EQ(etat(), DeclarationEmbauche::ATransmettre);

    user.fill("Date", "29/09/1993");
    PortalServer portal;
    user.password = "secret";
    portal.answers = {{.result = 7, .reason = "SIRET inconnu"}};
    send();
    expectBox("SIRET inconnu");
    user.press(Qt::Key_Escape);
    EXPECT_EQ(etat(), DeclarationEmbauche::ATransmettre);
    send();
    expectBox("accepté");
    user.press(Qt::Key_Escape);
    EXPECT_EQ(etat(), DeclarationEmbauche::Transmise);
    EXPECT_THAT(portal.requests.back().value("texte").toString().simplified(),
                AllOf(Holds("<DEBUT_PERIODE>"), Holds("NOM=VIDAL"), Holds("SITUATION=3"),
                      Holds("DUREE= 151"), Holds("NATIONALITE=Française"), Holds("DECLARANT=M"),
                      Holds("ETABLIE_LE="), Holds("ETABLIE_A="),
                      Holds("CORRESPONDANCE=Cabinet Morel"), Holds("ACCUSE=3")));

    start("VIDAL", "Documents préparés");
    EXPECT_THAT(user.rows(), IsEmpty());
    user.choose("Montrer", "Tous");
    EXPECT_THAT(user.rows(), ElementsAre(Says("Transmise")));
    user.click("Marqués seulement");
    EXPECT_THAT(user.rows(), IsEmpty());
    user.click("Marqués seulement");
    user.selectRow("VIDAL");
    user.press(Qt::Key_Plus);
    expectMessage(452);

    // Sending it again in vain does not take back that it was accepted.
    portal.answers = {{.result = 7, .reason = "Déjà reçue"}};
    user.click("Transmettre les déclarations marquées");
    expectBox("Déjà reçue");
    user.press(Qt::Key_Escape);
    expectBox("0 sur 1");
    user.press(Qt::Key_Escape);
    EXPECT_EQ(etat(), DeclarationEmbauche::Transmise);

    start("VIDAL", "Déclaration d'embauche");
    user.click("Reprendre la déclaration");
    const auto sendInVain = [&] {
        portal.answers = {{.result = 7, .reason = "Déjà reçue"}};
        send();
        expectBox("Déjà reçue");
        user.press(Qt::Key_Escape);
    };
    sendInVain();
    EXPECT_EQ(etat(), DeclarationEmbauche::Transmise);
    user.fill("Date", "28/09/1993");
    sendInVain();
    EXPECT_EQ(etat(), DeclarationEmbauche::ATransmettre);
}

TEST_F(EmployeeDocuments, ALetterHoldsHisValuesWhateverTheirCharacters)
{
    ASSERT_TRUE(installLetters());
    const auto fiche = openFile<F_RENSSAL>();
    PrepareCleFichePersonnel(fiche, employee("0015").SA_No_Salarie);
    ASSERT_TRUE(found(SCHERCHER(fiche, 1)));
    fiche->FP_Adr_.Rue1 = "Bois & Cie ; \"B\"";
    ASSERT_TRUE(written(SMODIFIER(fiche)));
    const auto sites = openFile<F_ETA>();
    for (F_ETA& site : records(sites, 1)) {
        site.ET_Adr.Commune.clear();
        ASSERT_TRUE(written(SMODIFIER(sites)));
    }

    start("N'DIAYE", "Courriers");
    user.selectRow("Attestation d'emploi");
    user.click("Écrire");
    const QString letter = "UTIL/Attestation d'emploi - N'DIAYE Awa.docx";
    EXPECT_EQ(field(letter, "Bois &amp; Cie ; &quot;B&quot;"), "found");
    EXPECT_EQ(field(letter, "2 200,00"), "found");
    EXPECT_EQ(field(letter, "Menuiseries du Val"), "found"); // the employer, not his establishment
    EXPECT_EQ(field(letter, "Fait le"), "found") << "in no known town";
    EXPECT_EQ(field(letter, "MERGEFIELD"), "missing in " + letter);
}

TEST_F(EmployeeDocuments, SheetsShowThePastAndTheElectorsFileIsWhole)
{
    const auto print = [this](const QString& kind) {
        start("AUBRY", "Registre du personnel");
        user.choose("Impression", kind);
    };
    print("Fiches des salariés");
    user.click("Les fiches telles qu'elles étaient à une date passée");
    user.fill("Le", "31/12/2014");
    user.click("Imprimer");
    EXPECT_THAT(pdf.pages().value(0), AllOf(Holds("5 900,00"), Holds("Directrice de production")));
    const auto fiches = openFile<F_RENSSAL>();
    SPREMIERE(fiches, 1);
    fiches->FP_CodePays.clear();
    ASSERT_TRUE(written(SMODIFIER(fiches)));
    print("Fiches des salariés");
    user.click("Seulement ceux à qui une information manque pour la déclaration annuelle");
    user.click("Imprimer");
    EXPECT_THAT(pdf.pages().value(0), Holds("Nom de naissance\nPays de naissance"));
    EXPECT_THAT(pdf.text(), Not(Holds("ROUSSEL"))); // who lacks nothing
    for (const char* kind : {"Registre du personnel", "Liste des salariés"}) {
        print(kind);
        user.click("Imprimer");
        const QString text = pdf.text();
        // The register follows the hirings.
        EXPECT_EQ(text.indexOf("FONTAINE") < text.indexOf("AUBRY"),
                  QString(kind).startsWith("Registre"));
        for (const F_SAL& salarie : all<F_SAL>()) {
            const QString name = salarie.SA_Nom.text() + ' ' + salarie.SA_Prenom.text();
            EXPECT_EQ(text.count(name), 1) << kind << ' ' << name.toStdString();
        }
    }
    print("Liste des salariés");
    user.click("Seulement ceux qui ont été payés");
    user.fill("au", "31/01/2026");
    user.click("Imprimer");
    EXPECT_THAT(pdf.text(), AllOf(Holds("ROUSSEL"), Not(Holds("VIDAL")))); // hired in February

    start("AUBRY", "Élections prud'homales");
    user.fill("Électeurs présents le", "28/02/2026");
    user.file = "TRANSFERT/PRUD.TXT";
    user.click("Imprimer la liste des électeurs");
    user.click("Lancer");
    EXPECT_THAT(pdf.text(), AllOf(Holds("AUBRY"), Holds("Industrie"), Holds("Électeurs : ")));
    EXPECT_EQ(user.text("Total des électeurs"), "19");
    QFile file("TRANSFERT/PRUD.TXT");
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_EQ(file.size(), 25 * 566);
}

TEST_F(EmployeeDocuments, ASheetSaysAllThatHisRecordHoldsOnPaperAndInAFile)
{
    const auto fiche = openFile<F_RENSSAL>();
    PrepareCleFichePersonnel(fiche, employee("0001").SA_No_Salarie);
    ASSERT_TRUE(found(SCHERCHER(fiche, 1)));
    fiche->FP_CodeFctEntreprise = "OUVRIER   ";
    fiche->FP_Arret[1] = {JourDepuisDate(2, 2, 2026), JourDepuisDate(6, 2, 2026), {}};
    fiche->FP_AutresDADSU_.EnRegBaseOblig = 0;
    fiche->FP_AutresDADSU_.CodeRisqueAT = "200";
    fiche->FP_Fiscales_.EnCharge_.Modalite = 6;
    fiche->FP_ZIRCANTEC_.Per_[2].Debut = JourDepuisDate(1, 1, 2025);
    fiche->FP_ZIRCANTEC_.Per_[2].Duree = 90;
    ASSERT_TRUE(written(SMODIFIER(fiche)));
    F_REPONSE answer;
    answer.QUEST_Code = "KELMCT0001";
    answer.REP_ReponseTexte = "Réponse de la société";
    store(answer);

    const auto print = [this](const QString& kind) {
        start("AUBRY", "Fiche du salarié");
        user.choose("Impression", kind);
    };
    print("Fiches des salariés");
    user.click("Imprimer");
    EXPECT_THAT(pdf.text(), AllOf(Holds("Service Direction"),
                                  Holds("Qualification de la fonction Ouvrier qualifié"),
                                  Holds("Arrêt de travail 02/02/2026 - 06/02/2026"),
                                  Holds("Ancienneté dans la société 21 ans 5 mois"),
                                  Holds("Remboursement sur justificatifs, Prise en charge directe"),
                                  Holds("01/01/2025 - 90"), Holds("Réponse de la société"),
                                  Not(Holds("Bâtiment"))));

    print("Fiches, dans un fichier");
    user.click("Tout décocher");
    user.click("Famille");
    user.file = "fiches.txt";
    user.click("Imprimer");
    QFile file("fiches.txt");
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const QString text = fromCp1252(file.readAll()).simplified();
    EXPECT_THAT(text, AllOf(Holds("0001 Famille Nombre d'enfants 2"),
                            Holds("0001 Enfants Gabriel AUBRY 09/10/2008"), Not(Holds("Salaire"))));
}

TEST_F(EmployeeDocuments, ACertificateAsksForMonthsUntilTheyAreTyped)
{
    start("FONTAINE", "Attestation de salaire, maladie");
    user.fill("Dernier jour travaillé", "13/02/2026");
    user.click("Continuer");
    user.click("Salaires");
    const char* asked = "sa paie n'est pas connue mois par mois";
    const auto type = [this](int row, const QStringList& values) {
        for (int column = 0; column < values.size(); ++column)
            fillCell(user, row, column, values[column]);
    };
    type(9, {"01/11/2025", "30/11/2025", "2760"});
    EXPECT_TRUE(showsLabel(asked));
    type(10, {"01/12/2025", "31/12/2025", "2760"});
    EXPECT_FALSE(showsLabel(asked));
}

TEST_F(EmployeeDocuments, AFileOfACertificateHasTheEmptyLinesOfItsTables)
{
    setArguments({"/ASP"});
    const auto restore = qScopeGuard([] { setArguments({}); });
    user.file = "maladie.txt";
    start("HAMON", "Attestation de salaire, maladie");
    user.click("Continuer");
    answer("Imprimer");
    QFile file("maladie.txt");
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const QStringList lines = fromCp1252(file.readAll()).split('\n');
    const qsizetype title = lines.indexOf(QRegularExpression("^Du;Au;Montant soumis.*"));
    ASSERT_GE(title, 0);
    constexpr int months = 12;
    EXPECT_THAT(lines.value(title + 1).simplified(), Holds("; ; 0,00"));
    EXPECT_THAT(lines.value(title + months), Holds("01/01/2026;31/01/2026"));
}

} // namespace
} // namespace ravo::test

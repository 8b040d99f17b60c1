// What hangs on an employee: sub-files, provident contracts, documents and histories.
#include "database/company/bases.h"
#include "datamodel/employee/employee_access.h"
#include "datamodel/records/F_DESCOMP.h"
#include "datamodel/records/F_DIP.h"
#include "datamodel/records/F_ENF.h"
#include "datamodel/records/F_HST_ADRESSE.h"
#include "datamodel/records/F_HST_SALAIRE.h"
#include "datamodel/records/F_PIECESJOINTES.h"
#include "datamodel/records/F_RENSSAL.h"
#include "datamodel/records/F_SAL.h"
#include "datamodel/records/F_TABGCC.h"
#include "datamodel/tables/code_tables.h"
#include "payroll/employees/history_rows.h"
#include "payroll/employees/provident.h"
#include "runtime/dates.h"
#include "screens/employees/histories/history_screens.h"
#include "screens/employees/record/employee_entry.h"
#include "support/database/write_faults.h"
#include "support/print/printed_pdf.h"
#include "support/program/program_fixture.h"
#include "support/ui/opened_addresses.h"
#include "ui/screens/bars/explorer_bar.h"
#include "ui/windows/command_states.h"

#include <QUrl>

using namespace testing;

namespace ravo::test {
namespace {

template <class R>
std::vector<R> all()
{
    TBaseF set;
    std::vector<R> rows;
    for (const R& row : records(set.add<R>(), 1))
        rows.push_back(row);
    return rows;
}

template <class R>
void store(const R& record)
{
    const auto file = openFile<R>();
    *file = record;
    ASSERT_TRUE(written(SCREER(file)));
}

F_SAL employee(const QString& matricule)
{
    const auto salaries = openFile<F_SAL>();
    ChercheSalarie(salaries, matricule);
    return *salaries;
}

F_PREVOYANCE storeContract(const QString& code, Byte nature = 0)
{
    F_PREVOYANCE contrat;
    contrat.CP_Code = code;
    contrat.CP_Intitule = "Régime " + code;
    contrat.CP_Reference = "REF-1";
    contrat.CP_NatureDuContrat = nature;
    store(contrat);
    return contrat;
}

void affiliate(const QString& matricule, const F_PREVOYANCE& contrat, bool individuel = false)
{
    F_PREVOYANCESALARIE copie;
    reprendContrat(contrat, copie);
    copie.SA_Matricule = matricule;
    copie.PS_ContratIndiv = individuel;
    store(copie);
}

QStringList references()
{
    QStringList found;
    for (const auto& copie : all<F_PREVOYANCESALARIE>())
        found << copie.PS_Reference;
    return found;
}

class EmployeeSubFiles : public ProgramTest {
protected:
    void open(int page, const QString& matricule = "0001", bool consultation = false)
    {
        user.run([=] {
            ouvreFicheSalarie({.record = employee(matricule).NoEnreg,
                               .commande = commandeDePage(page),
                               .consultation = consultation});
        });
    }
    void page(int numero)
    {
        user.run(
            [=, this] { user.screen().find<TQNExplorerBar>()->select(commandeDePage(numero)); });
    }
    void expectMessage(int number)
    {
        ASSERT_THAT(user.messages(), Not(IsEmpty()));
        EXPECT_EQ(user.messages().back(), number) << user.boxText().toStdString();
        user.press(Qt::Key_Escape);
    }
    bool offers(int commande) const { return user.screen().commands().available(commande); }
    void addChild(const QString& prenom)
    {
        user.command("Créer");
        user.fill("Prénom", prenom);
        user.click("Enregistrer");
    }
    static int history(int type) { return PageSalarie::PremierHistorique + type; }
};

TEST_F(EmployeeSubFiles, ChangesHoldOnlyOnceTheEmployeeIsSaved)
{
    F_DIP diplome;
    PoseCleSalarieOrdre(diplome, QString("0001"), 1);
    diplome.DI_Intitule = "BTS";
    store(diplome);
    affiliate("0001", storeContract("SANTE"));
    const std::size_t enfants = all<F_ENF>().size();

    for (const bool saved : {false, true}) {
        SCOPED_TRACE(saved);
        open(PageSalarie::EtatCivil);
        user.click("Enfants");
        addChild("Zoé");
        EXPECT_THAT(user.currentRow(), Says("Zoé|AUBRY"));
        user.command("Fermer");
        page(PageSalarie::Formation);
        user.click("Diplômes#2");
        user.command("Supprimer");
        EXPECT_THAT(user.rows(), IsEmpty());
        user.command("Fermer");
        page(PageSalarie::Prevoyance);
        user.click("Ouvrir");
        user.fill("Référence", "REF-2");
        EXPECT_EQ(user.text("Termes propres à ce salarié"), "1");
        user.click("Valider");
        user.click("Valider");

        user.command("Fermer");
        user.click(saved ? "Enregistrer" : "Ne pas enregistrer");
        if (user.screenNumber() != 0)
            user.click("Sans historique");
        EXPECT_EQ(all<F_ENF>().size(), enfants + saved);
        EXPECT_EQ(all<F_DIP>().size(), saved ? 0 : 1);
        EXPECT_THAT(references(), ElementsAre(saved ? "REF-2" : "REF-1"));
        ASSERT_EQ(all<F_HST_PREVOYANCE>().size(), saved ? 1 : 0);
    }
    EXPECT_EQ(all<F_HST_PREVOYANCE>()[0].ACP_Reference, "REF-1");
    EXPECT_EQ(all<F_HST_PREVOYANCE>()[0].ZR_ACP_InfosGenerales, 0);
}

TEST_F(EmployeeSubFiles, AChildTakesAFreeOrderAndTheEleventhIsRefused)
{
    for (int ordre = 1; ordre <= 10; ++ordre) {
        F_ENF enfant;
        PoseCleSalarieOrdre(enfant, QString("0006"), Byte(ordre));
        enfant.EF_Prenom = QString("Enfant %1").arg(ordre);
        store(enfant);
    }
    open(PageSalarie::EtatCivil, "0006");
    user.click("Enfants");
    user.command("Créer");
    expectMessage(4);
    user.selectRow("Enfant 2");
    user.command("Supprimer");
    addChild("Zoé");
    EXPECT_EQ(user.rows().size(), 10);
    user.command("Fermer");
    EXPECT_EQ(user.text("Enfants décrits"), "10");
}

TEST_F(EmployeeSubFiles, AReplacedDiplomaSkillIsDescribed)
{
    for (const QString code : {"BAC", "BTS", "B"}) {
        F_TABGCC competence;
        competence.TCC_Code = code;
        competence.TCC_Intitule = "Titre " + code;
        competence.TCC_TypeCompetence = code == "B" ? 2 : 3;
        store(competence);
    }
    open(PageSalarie::Formation);
    user.click("Diplômes#2");
    user.command("Créer");
    user.fill("Compétence", "B"); // a licence
    expectMessage(102);
    user.fill("Compétence", "BAC");
    EXPECT_EQ(user.text("Intitulé"), "Titre BAC");
    user.click("Enregistrer");
    user.command("Modifier");
    user.fill("Compétence", "BTS");
    user.click("Enregistrer");
    EXPECT_THAT(user.boxText(), Says("BAC"));
    user.click("Oui");
    EXPECT_THAT(all<F_DESCOMP>(), ElementsAre(Field(&F_DESCOMP::CCC_Code, "BTS")));
}

TEST_F(EmployeeSubFiles, AContractRemovedThenAddedAgainIsOneAffiliation)
{
    affiliate("0001", storeContract("SANTE"));
    storeContract("DECES");
    open(PageSalarie::Prevoyance);
    const auto add = [this](const QString& code) {
        user.click("Ajouter");
        user.fill("Contrat", code);
    };
    add("SANTE");
    expectMessage(933);
    user.fill("Contrat", "DECES");
    user.click("Valider");
    user.selectRow("SANTE");
    user.click("Retirer");
    user.click("Oui");
    user.click("Sans historique");
    EXPECT_THAT(user.rows(), ElementsAre(Says("DECES")));
    add("SANTE");
    user.fill("Référence", "REF-2");
    user.click("Valider");
    user.command("Enregistrer");
    EXPECT_THAT(references(), ElementsAre("REF-1", "REF-2"));
    EXPECT_THAT(all<F_HST_PREVOYANCE>(), IsEmpty());
}

TEST_F(EmployeeSubFiles, AContractChangeReachesItsCopiesWhollyOrNotAtAll)
{
    const F_PREVOYANCE contrat = storeContract("SANTE");
    affiliate("0001", contrat);
    affiliate("0002", contrat, true);
    affiliate("0003", contrat);
    user.command("Contrats de prévoyance");
    user.command("Supprimer");
    expectMessage(3);
    user.command("Modifier");
    user.fill("Code option", "A");
    user.click("Enregistrer"); // no question

    user.command("Modifier");
    user.fill("Référence", "REF-2");
    {
        const FailingWrite failure(4); // at the second employee
        user.click("Enregistrer");
        user.click("Reporter avec historique");
        ASSERT_TRUE(failure.reached());
    }
    user.takeErrors();
    while (!user.shows("Référence"))
        user.press(Qt::Key_Escape);
    EXPECT_THAT(references(), Each("REF-1"));
    EXPECT_EQ(litContratPrevoyance("SANTE")->CP_Reference, "REF-1");

    user.click("Enregistrer");
    user.click("Reporter avec historique");
    EXPECT_THAT(references(), ElementsAre("REF-2", "REF-1", "REF-2"));
    const auto historiques = all<F_HST_PREVOYANCE>();
    ASSERT_EQ(historiques.size(), 2);
    EXPECT_EQ(historiques[0].ACP_Reference, "REF-1");
    EXPECT_EQ(historiques[0].ACP_DateDebut, all<F_RENSSAL>()[0].FP_Societe_.DateDEmbauche);
}

TEST_F(EmployeeSubFiles, AContributionChoosesItsContractInTheCompanysList)
{
    storeContract("SANTE");
    user.command("Rubriques");
    user.selectRow("6200");
    user.command("Modifier");
    user.click("Déclarations");
    user.fill("Contrat de prévoyance", "INCONNU");
    expectMessage(102);
    user.press(Qt::Key_F5);
    EXPECT_EQ(user.screenNumber(), 948);
    user.command("Choisir");
    EXPECT_EQ(user.text("Contrat de prévoyance"), "SANTE");
}

TEST_F(EmployeeSubFiles, ContractsAreCreatedAndPrintedByNature)
{
    storeContract("RETRAITE", NatureRetraiteSupplementaire);
    user.command("Contrats de prévoyance");
    user.command("Créer");
    user.fill("Code", "SANTE");
    user.fill("Intitulé", "Frais de santé");
    user.fill("Début", "01/01/2026");
    user.fill("Fin", "31/12/2025");
    expectMessage(913);
    user.click("Enregistrer");
    EXPECT_THAT(user.currentRow(), Says("Frais de santé"));

    const PrintedPdf pdf;
    user.command("Imprimer");
    user.click("Retraite supplémentaire");
    user.click("Imprimer");
    EXPECT_THAT(pdf.text(), AllOf(Holds("SANTE Frais de santé"), Not(Holds("RETRAITE"))));
}

TEST_F(EmployeeSubFiles, ADocumentIsAReferenceToAFile)
{
    const QString chemin = QDir::current().absoluteFilePath("a b;$(x).pdf");
    writeFile(chemin, "%PDF");
    open(PageSalarie::Documents);
    user.file = QDir::current().absoluteFilePath("Ελλάδα.pdf");
    user.command("Joindre");
    expectMessage(935);
    user.file = chemin;
    user.command("Joindre");
    user.fill("Titre", "Attestation");
    user.choose("Type", "Formation");
    user.click("OK");
    EXPECT_THAT(user.rows(), ElementsAre("Formation|Attestation|a b;$(x).pdf"));
    user.choose("Type", "Paie");
    EXPECT_THAT(user.rows(), IsEmpty());
    user.choose("Type", "Tous");

    OpenedAddresses desktop;
    user.command("Ouvrir");
    EXPECT_EQ(QUrl(desktop.opened.value(0)).toLocalFile(), chemin);

    ASSERT_TRUE(QFile::rename(chemin, "ailleurs.pdf"));
    user.command("Ouvrir");
    expectMessage(420);
    ASSERT_TRUE(QFile::rename("ailleurs.pdf", chemin));
    user.command("Retirer");
    EXPECT_THAT(all<F_PIECESJOINTES>(), IsEmpty());
    EXPECT_TRUE(QFile::exists(chemin));
}

TEST_F(EmployeeSubFiles, ARaiseIsCorrectedInTheHistoryWithoutTouchingTheRecord)
{
    open(PageSalarie::Salaire, "0002");
    const QString ancien = user.text("Salaire mensuel");
    user.fill("Salaire mensuel", "9000");
    page(history(TypeHistorique::Salaire));
    user.click("Enregistrer");
    user.click("Valider");
    ASSERT_EQ(user.rows().size(), 1);
    EXPECT_EQ(user.text("Salaire mensuel"), ancien);
    const auto fiches = all<F_RENSSAL>();

    user.command("Modifier");
    user.fill("Salaire mensuel", "3333");
    user.fill("jusqu'au", "01/01/1990");
    user.click("Oui");
    user.command("Fermer");
    user.click("Oui");
    expectMessage(913);
    user.fill("jusqu'au", "15/01/2026");
    user.command("Enregistrer");
    const auto lignes = all<F_HST_SALAIRE>();
    ASSERT_EQ(lignes.size(), 1);
    EXPECT_EQ(lignes[0].AR_SalaireBase.value(), 3333);
    EXPECT_EQ(FormateDate(lignes[0].AR_Date), "15/01/2026");
    EXPECT_TRUE(all<F_RENSSAL>() == fiches);

    user.command("Salarié suivant");
    EXPECT_THAT(user.rows(), IsEmpty());
    user.command("Salarié précédent");
    EXPECT_EQ(user.rows().size(), 1);
    page(PageSalarie::Salaire);
    EXPECT_THAT(user.text("Salaire mensuel"), Says("000,00"));
}

TEST_F(EmployeeSubFiles, HistoryRowsAreAddedBlankAndChained)
{
    user.run([] { HST_ChoisitTypeHistorique(employee("0001"), false); });
    user.click("Ouvrir");
    for (const auto& [date, rue] : {std::pair("30/06/2025", "Rue B"), {"31/12/2024", "Rue A"}}) {
        user.command("Créer");
        EXPECT_EQ(user.focusedLabel(), "jusqu'au");
        EXPECT_EQ(user.text("Adresse"), "");
        user.fill("jusqu'au", date);
        user.fill("Adresse", rue);
        user.command("Enregistrer");
        EXPECT_THAT(user.currentRow(), Says(rue));
    }
    EXPECT_THAT(user.rows(), ElementsAre(Says("Rue A"), Says("31/12/2024|30/06/2025|Rue B")));
    user.selectRow("Rue B");
    EXPECT_EQ(user.text("Adresse"), "Rue B");
    user.command("Supprimer");
    user.click("Supprimer");
    EXPECT_EQ(user.text("Adresse"), "Rue A");
    user.command("Fermer");
    EXPECT_THAT(user.rows(), AllOf(Contains(Says("Commentaires")), Not(Contains(Says("BTP")))));
}

TEST_F(EmployeeSubFiles, HistoriesCheckTheirPeriodsAndTheirCodes)
{
    open(history(TypeHistorique::Contrat));
    user.command("Créer");
    user.fill("Début", "01/03/2020");
    user.fill("Fin", "01/02/2020");
    expectMessage(913);
    user.fill("Fin", "01/04/2020");
    user.fill("Début", "01/05/2020");
    EXPECT_EQ(user.text("Fin"), "01/05/2020");
    user.command("Annuler");
    user.click("Non");
    EXPECT_FALSE(aUnHistorique(TypeHistorique::Contrat, "0001"));

    storeContract("SANTE");
    page(history(TypeHistorique::Prevoyance));
    user.command("Créer");
    user.fill("Référence", "X");
    user.command("Enregistrer");
    expectMessage(932);
    user.fill("Contrat", "SANTE");
    user.command("Enregistrer");
    EXPECT_THAT(user.rows(), ElementsAre(Says("SANTE|REF-1")));

    page(PageSalarie::ChangementsSituation);
    for (const bool second : {false, true}) {
        user.command("Créer");
        user.fill("Situation 2", "010");
        user.command("Enregistrer");
        expectMessage(439);
        user.fill("Motif", "902");
        user.command("Enregistrer");
        if (second)
            expectMessage(192);
    }
}

TEST_F(EmployeeSubFiles, AConsultationChangesNothing)
{
    affiliate("0001", storeContract("SANTE"));
    open(PageSalarie::Prevoyance, "0001", true);
    EXPECT_FALSE(offers(Commande::Creer) || offers(Commande::Supprimer));
    user.click("Ouvrir");
    EXPECT_FALSE(user.field("Référence").editable());
    user.click("Fermer");
    page(PageSalarie::EtatCivil);
    user.click("Enfants");
    EXPECT_FALSE(offers(Commande::Creer) || offers(Commande::Supprimer));
    user.command("Fermer");
    for (const int numero : {history(TypeHistorique::Adresse), int(PageSalarie::Documents)}) {
        page(numero);
        EXPECT_FALSE(offers(Commande::Creer) || offers(Commande::Supprimer)) << numero;
    }
}

} // namespace
} // namespace ravo::test

// What hangs on an employee: his sub-files and his documents.
#include "core/datamodel/records/F_DESCOMP.h"
#include "core/datamodel/records/F_DIP.h"
#include "core/datamodel/records/F_ENF.h"
#include "core/datamodel/records/F_PIECESJOINTES.h"
#include "core/datamodel/records/F_TABGCC.h"
#include "employee_fixture.h"
#include "support/ui/opened_addresses.h"
#include "toolkit/launcher/launcher.h"
#include "toolkit/windows/command_states.h"

#include <QUrl>

using namespace testing;

namespace ravo::test {
namespace {

class EmployeeSubFiles : public EmployeeScenario {
protected:
    EmployeeSubFiles() { forgetSubFilesAndHistories(); }

    bool offers(int commande) const { return user.screen().commands().available(commande); }
    void addChild(const QString& prenom)
    {
        user.command("Créer");
        user.fill("Prénom", prenom);
        user.click("Enregistrer");
    }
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
        competence.TCC_Code = code.leftJustified(6); // as its field stores it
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
    const auto described = [](const char* code) {
        return Contains(Field(&F_DESCOMP::CCC_Code, code));
    };
    EXPECT_THAT(all<F_DESCOMP>(), AllOf(described("BTS   "), Not(described("BAC   "))));
}

TEST_F(EmployeeSubFiles, ALicenceAndAnEmployerKeepTheirDatesInOrder)
{
    open(PageSalarie::Formation);
    user.fill("Nombre de permis", "1");
    user.command("Modifier");
    user.fill("Catégorie", "c");
    user.fill("Obtenu le", "01/03/2020");
    EXPECT_FALSE(user.enabled("Expire le"));
    user.click("Permis permanent");
    user.fill("Expire le", "29/02/2020");
    expectMessage(913);
    user.fill("Expire le", "01/03/2025");
    user.click("Permis permanent");
    EXPECT_EQ(user.text("Expire le"), "");
    user.click("Enregistrer");
    user.command("Fermer");
    EXPECT_THAT(user.text("Premier permis"), Says("C"));

    page(PageSalarie::Salaire);
    user.click("Employeurs");
    user.command("Créer");
    user.fill("Employé du", "01/03/2020");
    EXPECT_EQ(user.text("au"), ""); // he may still work there
    user.fill("Commune", "Angers");
    EXPECT_EQ(user.text("Bureau distributeur"), "Angers");
    user.click("Enregistrer");
    user.command("Fermer");
    EXPECT_EQ(user.text("Nombre"), "1");
}

TEST_F(EmployeeScenario, TheTrainingPageShowsHisLatestDiploma)
{
    open(PageSalarie::Formation);
    EXPECT_THAT(labels(), Says("Diplôme d'ingénieur|30/06/1994|Institut du bois"));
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

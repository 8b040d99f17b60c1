// What is chosen in one window and then deleted in another is not saved: it would lead nowhere.
#include "core/database/company/bases.h"
#include "core/datamodel/records/F_SAL.h"
#include "support/program/program_fixture.h"

#include <gmock/gmock.h>

using namespace testing;

namespace ravo::test {
namespace {

class DeletedCodes : public ProgramTest {
protected:
    void openPage(const QString& page)
    {
        user.command("Liste des salariés");
        user.selectRow("0001");
        user.command(page);
    }
    void create(const QString& list, const QString& title)
    {
        user.command(list);
        user.command("Créer");
        user.fill("Code", "XX");
        user.fill(title, "Essai");
        user.click("Enregistrer");
        leave();
    }
    // Over the window in which it was chosen, which comes back.
    void deleteIn(const QString& list, const QString& row)
    {
        user.command(list);
        user.selectRow(row);
        user.command("Supprimer");
        user.click("Supprimer");
        user.press(Qt::Key_Escape);
    }
    void expectRefusal(const QString& code)
    {
        EXPECT_THAT(user.boxText().toStdString(),
                    HasSubstr(QString("le code %1 n'existe plus").arg(code).toStdString()));
        user.press(Qt::Key_Return);
    }
    void leave()
    {
        while (user.screenNumber() != 0)
            user.press(Qt::Key_Escape);
    }
    static int modelOfFirst() { return (*records(openFile<F_SAL>(), 1).begin()).SA_Bulletin; }
};

TEST_F(DeletedCodes, AreRefusedWhereTheyWereChosen)
{
    user.command("Bulletins modèles");
    user.selectRow("Cadre");
    user.command("Dupliquer");
    user.fill("Numéro", "9");
    user.click("Enregistrer");
    leave();
    openPage("Salaire");
    user.fill("Bulletin modèle", "9");
    deleteIn("Bulletins modèles", "9");
    user.click("Enregistrer");
    expectRefusal("9");
    EXPECT_EQ(modelOfFirst(), 2);
    user.fill("Bulletin modèle", "1");
    user.click("Enregistrer");
    user.click("Valider"); // the histories
    leave();
    EXPECT_EQ(modelOfFirst(), 1);

    create("Contacts", "Nom");
    user.command("Caisses de cotisation");
    user.selectRow("URSSAF");
    user.command("Modifier");
    user.fill("Code du contact", "XX");
    deleteIn("Contacts", "XX");
    user.click("Enregistrer");
    user.click("Ne pas reporter"); // in its establishments
    expectRefusal("XX");
    user.press(Qt::Key_Escape);
    user.click("Ne pas enregistrer");
    leave();

    create("Services", "Intitulé");
    openPage("Affectation");
    user.command("Créer");
    user.fill("Service", "XX");
    deleteIn("Services", "XX");
    user.click("Enregistrer");
    expectRefusal("XX");
}

} // namespace
} // namespace ravo::test

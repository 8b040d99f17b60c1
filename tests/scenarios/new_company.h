// A company that a new user makes through the menus, and its first employee. It is open in January
// 2026, and has what comes with the plan: payslip models, funds, and a number for each employee.
#pragma once

#include "core/database/company/bases.h"
#include "core/datamodel/records/F_ETC.h"
#include "support/program/program_fixture.h"
#include "toolkit/screens/bars/explorer_bar.h"

namespace ravo::test {

class NewCompany {
public:
    explicit NewCompany(Scenario& user) : user(user) {}

    // Which the funds know the employer by; the first declarations name those that have none.
    void giveAffiliationNumbers()
    {
        const auto attachments = openFile<F_ETC>();
        for (const F_ETC& attachment : records(attachments, 1)) {
            attachments->EC_No_Affiliation = QString("A%1").arg(int(attachment.EC_NoCaisse));
            ASSERT_TRUE(written(SMODIFIER(attachments)));
        }
    }

    void create(const QString& month = "janvier")
    {
        user.command("Fermer la société");
        user.click("Créer une société");
        user.fill("Raison sociale", "Ateliers Martin");
        user.click("Suivant");
        user.click("Créer");

        user.fill("Année", "2026");
        user.choose("Mois en cours", month);
        user.click("Enregistrer");
        user.fill("SIRET", "73282932000074");
        user.fill("Code APE", "4332A");
        user.fill("Adresse", "3 rue des Lices");
        user.fill("Code postal", "49000");
        user.fill("Commune", "Angers");
        user.click("Enregistrer");
        leaveEverything();
    }

    static constexpr const char* ownModel = "9";

    void createModel()
    {
        user.command("Bulletins modèles");
        user.command("Créer");
        user.fill("Numéro", ownModel);
        user.fill("Intitulé", "Employés");
        user.click("Ajouter des rubriques");
        for (const char* item :
             {"100", "310", "2200", "2210", "4100", "5100", "5200", "6200", "7100", "7110"}) {
            user.selectRow(item);
            user.press(Qt::Key_Plus);
        }
        user.command("Choisir");
        user.command("Enregistrer");
        leaveEverything();
    }

    void turnTo(const QString& label)
    {
        for (int page = 0; page < 12 && !user.shows(label); ++page)
            user.run([this] { user.screen().find<TQNExplorerBar>()->Navigue(true, false); });
    }

    void hire()
    {
        user.command("Nouveau salarié");
        user.fill("Nom", "Roux");
        user.fill("Prénom", "Paul");
        turnTo("Date d'embauche");
        user.fill("Date d'embauche", "01/01/2026");
        turnTo("Emploi occupé");
        user.fill("Emploi occupé", "Monteur");
        turnTo("Bulletin modèle");
        user.fill("Bulletin modèle", ownModel);
        user.fill("Salaire mensuel", "2500");
        user.command("Enregistrer");
        leaveEverything();
    }

    // Starts a batch, and reads its last word.
    void finish(const QString& button, const QString& words)
    {
        constexpr int informationBox = 124;
        user.click(button);
        ASSERT_TRUE(user.waitFor([this] { return user.screenNumber() == informationBox; }, 60000))
            << user.screenNumber() << user.boxText().toStdString();
        EXPECT_THAT(user.boxText(), Says(words));
        user.press(Qt::Key_Return);
    }

    void leaveEverything()
    {
        for (int depth = 0; depth < 4 && user.screenNumber() != 0; ++depth)
            user.press(Qt::Key_Escape);
        ASSERT_EQ(user.screenNumber(), 0) << user.boxText().toStdString();
    }

private:
    Scenario& user;
};

} // namespace ravo::test

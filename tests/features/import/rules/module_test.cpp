// The import module, as a program loads it.
#include "core/database/company/bases.h"
#include "core/datamodel/company/company_opening.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/maintenance/company/company_creation.h"
#include "core/maintenance/installation/installation.h"
#include "core/workstation/modules.h"
#include "features/import/rules/parameters.h"
#include "support/core/recorded_interaction.h"
#include "support/core/sandbox.h"

#include <QDir>
#include <gtest/gtest.h>

namespace ravo::test {
namespace {

TEST(ImportModule, ImportsIntoOneCompanyThenAnotherWithNoProgramAround)
{
    const RecordedInteraction user;
    install({.folder = "produit", .administratorPassword = [] { return QString("secret"); }});
    writeFile("salariés.txt", "SAL0007         Roux");
    const auto import = [](const QString& company, const char* password) {
        const Module module(librairieImportation);
        EXPECT_EQ(module.entry<GetNoVersionDLLImport_t>("GetNoVersionDLLImport")(),
                  GetNoVersionLibrairie());
        TParamImportation parametres;
        parametres.entete.autonome = 1;
        parametres.entete.nomBase = company;
        parametres.entete.motPasseUtilisateur = password;
        parametres.fichierImport = QDir::current().filePath("salariés.txt");
        parametres.fichierDefinition = "STANDARD";
        parametres.procRapport = [](void*, const LigneImportation& line) {
            EXPECT_NE(line.genre, LigneImportation::Refus) << line.message.toStdString();
        };
        return int(
            module.entry<ImportationDeDonneesPAIE_t>("ImportationDeDonneesPAIE")(&parametres));
    };
    for (const char* name : {"UN.RVB", "DEUX.RVB"}) {
        const QString path = QDir::current().filePath(name);
        {
            const Workstation workstation;
            ASSERT_TRUE(createCompany(path, {.raison = "Essai"}));
        }
        EXPECT_EQ(import(path, "faux"),
                  CodeLibrairie::Connexion | CodeLibrairie::UtilisateurRefuse);
        EXPECT_EQ(import(path, "secret"), 0);
        Workstation workstation;
        ASSERT_EQ(workstation.openCompany(path), Workstation::Opening::Done);
        QStringList staff;
        for (const F_SAL& salarie : records(openFile<F_SAL>(), 1))
            staff << salarie.SA_Matricule.text().trimmed() + " " + salarie.SA_Nom;
        EXPECT_EQ(staff, QStringList("0007 ROUX")) << name;
    }
}

} // namespace
} // namespace ravo::test

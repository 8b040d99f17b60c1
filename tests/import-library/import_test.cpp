// Importing from a text file into a company whose January is open.
#include "datamodel/employee/payroll_state.h"
#include "import-library/import_run.h"
#include "platform/paths.h"
#include "print/job/import/format_source.h"
#include "support/core/sandbox.h"
#include "support/database/write_faults.h"
#include "support/payroll/payroll_fixture.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

namespace ravo::test {
namespace {

using Cells = std::map<QString, QString>;

class ImportDonnees : public PayrollTest {
protected:
    ImportDonnees()
    {
        EXPECT_TRUE(installImportFormats());
        parametres.fichierImport = "données.txt";
        parametres.fichierDefinition = "STANDARD";
        parametres.mode = ModeImportation::Remplace;
        parametres.valeurConfirmation = this;
        parametres.procRapport = [](void* self, const LigneImportation& line) {
            auto& report = static_cast<ImportDonnees*>(self)->report;
            report << QString("%1 %2 %3: %4")
                          .arg(line.genre == LigneImportation::Refus ? "refus" : "note")
                          .arg(line.numero)
                          .arg(line.colonne.text(), line.message.text());
        };
    }

    // Each value is under the title of its column.
    void add(const QString& list, const Cells& cells)
    {
        const auto known = std::ranges::find(lists, list, &ListeImport::code);
        QString line = list.left(longueurCleImport);
        Cells left = cells;
        for (const auto& [title, field] : known->champs) {
            line += left[title].leftJustified(field.LG);
            left.erase(title);
        }
        EXPECT_TRUE(left.empty());
        file += line.toLatin1() + "\r\n";
    }

    int run()
    {
        writeFile("données.txt", file);
        report.clear();
        return importeDonnees(parametres);
    }

    std::string said() const { return report.join('\n').toStdString(); }

    const Cells roux = {{"Matricule", "0002"},       {"Nom", "ROUX"},
                        {"Prénom", "Éloïse"},        {"Date de naissance", "03/02/1944"},
                        {"Code postal", "01000"},    {"Date d'embauche", "01/01/2026"},
                        {"Modèle de bulletin", "1"}, {"Salaire", "2500,00"},
                        {"Horaire", "151,67"},       {"IBAN", "FR7630006000011234567890189"},
                        {"BIC", "AGRIFRPPXXX"}};
    const std::vector<ListeImport> lists = readImportFormat(dataFolder() + "imports/STANDARD.txt");
    TParamImportation parametres;
    QByteArray file;
    QStringList report;
};

TEST_F(ImportDonnees, AHiredEmployeeIsPaidAsIfHeHadBeenTyped)
{
    hirePaid("0001", 2500);
    ASSERT_TRUE(calculate());
    const double net = cumul(Cumul::NetImposable);
    add("SALARIES", roux);
    ASSERT_EQ(run(), 0) << said();
    EXPECT_THAT(said(), HasSubstr("1 salarié(s) créé(s)"));
    EXPECT_EQ(report.size(), 1) << said();
    ASSERT_NE(select("0002"), 0);
    EXPECT_EQ(fiche().FP_Identite_.Prenom.text(), u"Éloïse");
    EXPECT_EQ(fiche().FP_Naissance_.Date, JourDepuisDate(3, 2, 1944));
    EXPECT_EQ(fiche().FP_Adr_.CodePostal, "01000");
    ASSERT_TRUE(calculate());
    EXPECT_EQ(cumul(Cumul::Brut), 2500);
    EXPECT_EQ(cumul(Cumul::NetImposable), net);
}

TEST_F(ImportDonnees, ValuesAndAbsencesChangeACalculatedPayslipAsTypedOnesDo)
{
    hirePaid("0001", 2500);
    const int typed = hirePaid("0002", 2500);
    hirePaid("0003", 2500);
    addEvent("0100", {JourDepuisDate(12, 1, 2026), JourDepuisDate(12, 1, 2026)}, 7);
    ASSERT_NE(typed, 0);
    calculateAll();
    add("VALEURS", {{"Matricule", "0001"},
                    {"Élément", "3"},
                    {"Rubrique ou constante", "310"},
                    {"Valeur", "450,5"}});
    add("ABSENCES", {{"Matricule", "0002"},
                     {"Nature", "0100"},
                     {"Du", "12/01/2026"},
                     {"Au", "12/01/2026"},
                     {"Nombre", "7"}});
    add("ABSENCES", {{"Matricule", "0002"},
                     {"Nature", "0100"},
                     {"Du", "12/12/2025"},
                     {"Au", "12/12/2025"},
                     {"Nombre", "7"}});
    ASSERT_EQ(run(), 0) << said();
    EXPECT_THAT(said(), HasSubstr("note 3 : Le mois de cet événement est clos"));
    std::map<QString, double> gross;
    for (const char* matricule : {"0001", "0002", "0003"}) {
        ASSERT_NE(select(matricule), 0);
        EXPECT_EQ(fiche().FP_Salaire_.EtaPaie == EtatPaie::ACalculer, matricule != QString("0003"));
        ASSERT_TRUE(calculate());
        gross[matricule] = cumul(Cumul::Brut);
    }
    EXPECT_EQ(gross["0001"], 2950.5);
    EXPECT_LT(gross["0002"], 2500);
    EXPECT_EQ(gross["0002"], gross["0003"]);
}

TEST_F(ImportDonnees, ARefusedLineIsNamedAndChangesNothingWhileTheOthersGoIn)
{
    hirePaid("0001", 2500);
    const auto before = all<F_RENSSAL>();
    Cells wrong = roux;
    wrong["Date d'embauche"] = "31/02/2026";
    add("SALARIES", wrong);
    wrong = roux;
    wrong["Salaire"] = "ABSENTE";
    add("SALARIES", wrong);
    wrong = roux;
    wrong["Nom"] = "";
    add("SALARIES", wrong);
    wrong = roux;
    wrong["Date de départ"] = "31/12/2025";
    add("SALARIES", wrong);
    const Cells value = {{"Matricule", "0001"},
                         {"Élément", "3"},
                         {"Rubrique ou constante", "310"},
                         {"Valeur", "100"}};
    const auto refuse = [&](const QString& title, const QString& text) {
        Cells cells = value;
        cells[title] = text;
        add("VALEURS", cells);
    };
    refuse("Matricule", "9999");
    refuse("Élément", "4");
    refuse("Rubrique ou constante", "77");
    refuse("Valeur", "12,5,0");
    add("ABSENCES", {{"Matricule", "0001"}, {"Nature", "ZZ"}});
    ASSERT_EQ(run(), 0);
    EXPECT_EQ(all<F_RENSSAL>(), before);
    EXPECT_THAT(said(), HasSubstr("refus 1 Date d'embauche: Cette date n'est pas valide."));
    EXPECT_THAT(said(), HasSubstr("refus 2 Salaire: Cette constante est inconnue."));
    EXPECT_THAT(said(), HasSubstr("refus 3 : Le nom du salarié est obligatoire."));
    EXPECT_THAT(said(), HasSubstr("refus 4 Date de départ: Cette date précède"));
    EXPECT_THAT(said(), HasSubstr("refus 5 Matricule: Ce salarié est inconnu."));
    EXPECT_THAT(said(), HasSubstr("refus 6 Rubrique ou constante: Cet élément n'existe que"));
    EXPECT_THAT(said(), HasSubstr("refus 7 Rubrique ou constante: Cette rubrique"));
    EXPECT_THAT(said(), HasSubstr("refus 8 Valeur: Ce n'est pas un nombre."));
    EXPECT_THAT(said(), HasSubstr("refus 9 Nature: Cette nature"));
    EXPECT_THAT(said(), HasSubstr("9 ligne(s) lue(s) : 0 salarié(s) créé(s), 0 autre(s)"));
    EXPECT_EQ(report.size(), 10) << said();
}

TEST_F(ImportDonnees, AnExistingEmployeeIsKeptChangedOrAskedAbout)
{
    hirePaid("0001", 2500);
    add("SALARIES", {{"Matricule", "0001"}, {"Emploi", "Soudeur"}});
    const auto job = [this] {
        select("0001");
        return fiche().FP_Affectation_.EmploiOccupe.text();
    };
    parametres.mode = ModeImportation::Conserve;
    EXPECT_EQ(run(), 0);
    EXPECT_EQ(job(), "");
    EXPECT_THAT(said(), HasSubstr("Ce salarié existe déjà"));

    static bool answer = false;
    parametres.mode = ModeImportation::Demande;
    parametres.procConfirmation = [](void*, const char* salarie) {
        EXPECT_THAT(salarie, testing::StartsWith("0001 "));
        return answer;
    };
    EXPECT_EQ(run(), 0);
    EXPECT_EQ(job(), "");
    answer = true;
    EXPECT_EQ(run(), 0);
    EXPECT_EQ(job(), "Soudeur");
}

TEST_F(ImportDonnees, AFailureOrAStopUndoesEverything)
{
    hirePaid("0001", 2500);
    calculateAll();
    const auto staff = all<F_SAL>();
    add("SALARIES", roux);
    add("VALEURS", {{"Matricule", "0001"},
                    {"Élément", "3"},
                    {"Rubrique ou constante", "310"},
                    {"Valeur", "100"}});
    const auto unchanged = [&] { EXPECT_EQ(all<F_SAL>(), staff); };
    parametres.procProgression = [](void*, int lines) { return lines < 2; };
    EXPECT_EQ(run(), CodeImportation::Arretee);
    unchanged();
    parametres.procProgression = nullptr;
    failEachWrite([this] { return run() == 0; }, unchanged);
    EXPECT_EQ(all<F_SAL>().size(), 2);
}

TEST_F(ImportDonnees, AnEmployeeHeldElsewhereIsRefused)
{
    hirePaid("0001", 2500);
    const ChildProcess other = holdElsewhere("0001");
    add("SALARIES", {{"Matricule", "0001"}, {"Emploi", "Soudeur"}});
    add("ABSENCES", {{"Matricule", "0001"}, {"Nature", "0100"}});
    add("SALARIES", roux);
    EXPECT_EQ(run(), 0);
    EXPECT_THAT(said(), HasSubstr("refus 1 Matricule: Ce salarié est utilisé"));
    EXPECT_THAT(said(), HasSubstr("refus 2 Matricule: Ce salarié est utilisé"));
    EXPECT_EQ(all<F_SAL>().size(), 2);
}

} // namespace
} // namespace ravo::test

// Importing from a text file into a company whose January is open.
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/records/F_ABSENCE_PARTIC.h"
#include "core/datamodel/records/F_ACTE.h"
#include "core/datamodel/records/F_ACTION.h"
#include "core/datamodel/records/F_AVENANT.h"
#include "core/datamodel/records/F_BEN.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_BNSMOD.h"
#include "core/datamodel/records/F_CEMET.h"
#include "core/datamodel/records/F_CHOIX.h"
#include "core/datamodel/records/F_COL.h"
#include "core/datamodel/records/F_COTMOD.h"
#include "core/datamodel/records/F_DESCOMP.h"
#include "core/datamodel/records/F_ENF.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/records/F_FORMNATURESCOUTS.h"
#include "core/datamodel/records/F_GHRTAB.h"
#include "core/datamodel/records/F_GROUPEBMOD.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCOM.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/records/F_HONO.h"
#include "core/datamodel/records/F_HST_CHANGEMENT.h"
#include "core/datamodel/records/F_HST_DADSU.h"
#include "core/datamodel/records/F_MONTANTDEF.h"
#include "core/datamodel/records/F_ORG.h"
#include "core/datamodel/records/F_PARFOR_GHR_PHS.h"
#include "core/datamodel/records/F_PARFOR_GHR_PSEM.h"
#include "core/datamodel/records/F_PARTICCONVENTIONS.h"
#include "core/datamodel/records/F_PARTICDATESSESSIONS.h"
#include "core/datamodel/records/F_PARTICNATURESCOUTS.h"
#include "core/datamodel/records/F_PLAN.h"
#include "core/datamodel/records/F_POSTE.h"
#include "core/datamodel/records/F_SALIV_D.h"
#include "core/datamodel/records/F_SOUHAIT.h"
#include "core/datamodel/records/F_STAGE.h"
#include "core/datamodel/records/F_STAGENATURESCOUTS.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/records/F_TABGRH.h"
#include "core/datamodel/records/F_VAN.h"
#include "core/datamodel/tables/funds.h"
#include "core/maintenance/installation/model_workbooks.h"
#include "core/payroll/accounting/entry_models.h"
#include "core/payroll/constants/constant_definition.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/record_pages.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/entry/open_payslip.h"
#include "core/payroll/events/time_tables.h"
#include "core/payroll/payslips/closed_payslips.h"
#include "core/payroll/plan/standard_hire.h"
#include "core/payroll/training/participants.h"
#include "core/platform/code_pages.h"
#include "core/platform/paths.h"
#include "core/platform/switches.h"
#include "core/printing/import/format_source.h"
#include "core/session/function_list.h"
#include "core/session/function_source.h"
#include "core/session/rights.h"
#include "features/import/rules/import_run.h"
#include "features/import/rules/kinds/records/record_kinds.h"
#include "support/core/sandbox.h"
#include "support/database/write_faults.h"
#include "support/import/import_lines.h"
#include "support/payroll/payroll_fixture.h"

#include <QDir>
#include <QProcess>
#include <QRegularExpression>
#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::UnorderedElementsAre;

namespace ravo::test {
namespace {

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
                          .arg(line.genre == LigneImportation::Refus    ? "refus"
                               : line.genre == LigneImportation::Connue ? "connue"
                                                                        : "note")
                          .arg(line.numero)
                          .arg(line.colonne.text(), line.message);
        };
    }

    void add(const QString& list, const Cells& cells) { file += importLine(list, cells); }

    // The model workbook of a list, as any of the three formats.
    int runModel(const QString& list, const QString& title, const QString& suffix)
    {
        EXPECT_TRUE(installModelWorkbooks());
        const QString model = productPath(modeleDeClasseur(title));
        const QString name = QDir::current().filePath("classeur." + suffix);
        EXPECT_EQ(QProcess::execute("ssconvert", {model, name}), 0);
        return runWorkbook(list, name);
    }
    int runWorkbook(const QString& list, const QString& name)
    {
        parametres.sourceExcel = 1;
        parametres.codeListe = list;
        parametres.fichierImport = name;
        report.clear();
        return importeDonnees(parametres);
    }

    int run()
    {
        writeFile("données.txt", file);
        report.clear();
        return importeDonnees(parametres);
    }

    double cumulOnFile(int numero)
    {
        const F_CUMSAL* line = CSAL_X_Lire_Cum_sal(Get_PCumulSalarie(owner()), numero);
        return line ? line->VB_.ElementCum.value() : 0;
    }
    std::string said() const { return report.join('\n').toStdString(); }

    const Cells roux = {{"Matricule", "0002"},         {"Nom", "ROUX"},
                        {"Prénom", "Éloïse"},          {"Date de naissance", "03/02/1944"},
                        {"Code postal", "01000"},      {"Date d'embauche", "01/01/2026"},
                        {"Modèle de bulletin", "1"},   {"Salaire", "2500,00"},
                        {"Horaire mensuel", "151,67"}, {"IBAN", "FR7630006000011234567890189"},
                        {"BIC", "AGRIFRPPXXX"},        {"Emploi", "Conseillère"},
                        {"Code PCS", "554a"},          {"Département de naissance", "01"}};
    TParamImportation parametres;
    QByteArray file;
    QStringList report;
};

TEST_F(ImportDonnees, AHiredEmployeeIsPaidAsIfHeHadBeenTyped)
{
    hirePaid("0001", 2500);
    ASSERT_TRUE(calculate());
    const double net = cumul(Cumul::NetImposable);
    Cells hired = roux;
    hired["Fin du contrat"] = "31/12/2026";
    hired["Numéro de sécurité sociale"] = "2440201001001";
    add("SALARIES", hired);
    ASSERT_EQ(run(), 0) << said();
    EXPECT_THAT(said(), HasSubstr("1 fiche créée"));
    EXPECT_EQ(report.size(), 1) << said();
    ASSERT_NE(select("0002"), 0);
    EXPECT_EQ(fiche().FP_Identite_.Prenom.text(), u"Éloïse");
    EXPECT_EQ(fiche().FP_Naissance_.Date, JourDepuisDate(3, 2, 1944));
    EXPECT_EQ(fiche().FP_Adr_.CodePostal, "01000");
    EXPECT_EQ(fiche().FP_Contrat_.DateFint, JourDepuisDate(31, 12, 2026));
    ASSERT_TRUE(calculate());
    EXPECT_EQ(cumul(Cumul::Brut), 2500);
    EXPECT_EQ(cumul(Cumul::NetImposable), net);
}

TEST_F(ImportDonnees, ValuesAndAbsencesChangeACalculatedPayslipAsTypedOnesDo)
{
    const auto hireLastYear = [this](const char* matricule) {
        const int numero = hirePaid(matricule, 2500);
        fiche().FP_Societe_.DateDEmbauche = JourDepuisDate(1, 9, 2025);
        save();
        return numero;
    };
    hirePaid("0001", 2500);
    const int typed = hireLastYear("0002");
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
    hireLastYear("0004");
    add("ABSENCES", {{"Matricule", "0004"},
                     {"Nature", "0100"},
                     {"Du", "12/12/2025"},
                     {"Au", "12/12/2025"},
                     {"Nombre", "7"},
                     {"Date de validité", "31/01/2026"}});
    ASSERT_EQ(run(), 0) << said();
    EXPECT_THAT(said(), HasSubstr("note 3 : Le mois de cet événement est clos"));
    EXPECT_THAT(said(), HasSubstr("note 3 : Absence non rémunérée (heures) du 12/12/2025"));
    EXPECT_EQ(report.size(), 3) << said();
    std::map<QString, double> gross;
    for (const char* matricule : {"0001", "0002", "0003", "0004"}) {
        ASSERT_NE(select(matricule), 0);
        EXPECT_EQ(fiche().FP_Salaire_.EtaPaie == EtatPaie::ACalculer, matricule != QString("0003"));
        ASSERT_TRUE(calculate());
        gross[matricule] = cumul(Cumul::Brut);
    }
    EXPECT_EQ(gross["0001"], 2950.5);
    EXPECT_LT(gross["0002"], 2500);
    EXPECT_EQ(gross["0002"], gross["0003"]);
    EXPECT_EQ(gross["0004"], 2391.30); // December has one day more
}

// The item stays on his payslips, as after the first month of a maternity leave, and its amount
// doesn't.
TEST_F(ImportDonnees, DailyBenefitsBringTheSalaryThatIsKept)
{
    constexpr int away = 410, kept = 420;
    hirePaid("0001", 2500);
    line(kept);
    addEvent("0110", {JourDepuisDate(12, 1, 2026), JourDepuisDate(16, 1, 2026)}, 35);
    save();
    add("VALEURS", {{"Matricule", "0001"},
                    {"Élément", "3"},
                    {"Rubrique ou constante", "430"},
                    {"Valeur", "200"}});
    ASSERT_EQ(run(), 0) << said();
    select("0001");
    ASSERT_TRUE(calculate());
    EXPECT_GT(value(away), 500);
    EXPECT_NEAR(value(kept), value(away), 0.2); // the price of an hour is rounded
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
    add("ABSENCES", {{"Matricule", "0001"}, {"Nature", "0100"}, {"Du", "12/01/2026"}});
    add("ABSENCES", {{"Matricule", "0001"}, {"Du", "12/01/2026"}, {"Au", "12/01/2026"}});
    refuse("Élément", "");
    refuse("Rubrique ou constante", "");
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
    EXPECT_THAT(said(), HasSubstr("13 lignes lues : 13 refusées"));
    EXPECT_EQ(report.size(), 14) << said();
}

TEST_F(ImportDonnees, CodesInUseKeepTheirFormAndTheRestOfTheLineIsTaken)
{
    hirePaid("0001", 2500);
    const TMasqueCode before = all<F_PAI>().front().PP_.Masque[9];
    add("PP", {{"Premier mois de l'année", "1"},
               {"Forme des matricules", "LLL"},
               {"Langue 1", "Breton"}});
    ASSERT_EQ(run(), 0) << said();
    EXPECT_THAT(said(), HasSubstr("note 1 : La forme de codes"));
    const F_PAI after = all<F_PAI>().front();
    EXPECT_EQ(after.PP_.Masque[9], before);
    EXPECT_EQ(after.PP_Tab_Langue[0], "Breton");
}

TEST_F(ImportDonnees, ALateAbsenceCountsOnceItSaysOnWhichPayslip)
{
    hirePaid("0001", 2500);
    fiche().FP_Societe_.DateDEmbauche = JourDepuisDate(1, 9, 2025);
    save();
    Cells absence = {{"Matricule", "0001"},
                     {"Nature", "0100"},
                     {"Du", "12/12/2025"},
                     {"Au", "12/12/2025"},
                     {"Nombre", "7"}};
    const auto gross = [&] {
        file.clear();
        add("ABSENCES", absence);
        EXPECT_EQ(run(), 0);
        select("0001");
        EXPECT_TRUE(calculate());
        return cumul(Cumul::Brut);
    };
    EXPECT_EQ(gross(), 2500);
    absence["Date de validité"] = "31/01/2026";
    EXPECT_EQ(gross(), 2391.30);
    EXPECT_EQ(gross(), 2391.30);
    EXPECT_THAT(said(), HasSubstr("connue 1 : Cet événement est déjà enregistré"));
}

TEST_F(ImportDonnees, AnAbsenceOfAMonthThatWasPaidHereIsLate)
{
    hirePaid("0001", 2500);
    fiche().FP_Societe_.DateDEmbauche = JourDepuisDate(1, 9, 2025);
    save();
    const auto payslips = openFile<F_HAFF>();
    payslips->SA_No_Salarie = fiche().SA_No_Salarie;
    payslips->HA_DebutPaiement = JourDepuisDate(1, 12, 2025);
    payslips->HA_Date = payslips->HA_FinPaiement = JourDepuisDate(31, 12, 2025);
    payslips->HA_No_Cloture = 1;
    ASSERT_TRUE(written(SCREER(payslips)));
    addEvent("0500", {JourDepuisDate(11, 12, 2025), JourDepuisDate(11, 12, 2025)}, 7); // a training
    const auto gross = [&](const char* last, const char* hours, const char* nature = "0100") {
        file.clear();
        add("ABSENCES", {{"Matricule", "0001"},
                         {"Nature", nature},
                         {"Du", "11/12/2025"},
                         {"Au", last},
                         {"Nombre", hours}});
        EXPECT_EQ(run(), 0);
        select("0001");
        EXPECT_FALSE(calculate().ecritureRefusee);
        return cumul(Cumul::Brut);
    };
    const double withheld = gross("12/12/2025", "14");
    EXPECT_LT(withheld, 2500);
    EXPECT_THAT(said(), HasSubstr("c'est le bulletin ouvert qui le compte"));
    EXPECT_EQ(gross("12/12/2025", "14"), withheld);
    EXPECT_THAT(said(), HasSubstr("est déjà enregistré"));
    // He was ill: what is given back makes room for it.
    EXPECT_EQ(gross("12/12/2025", "-14"), 2500);
    EXPECT_EQ(gross("12/12/2025", "14", "0110"), withheld);
    // Its correction takes its place, and another nature would be withheld beside it.
    const double corrected = gross("11/12/2025", "7", "0110");
    EXPECT_THAT(said(), HasSubstr("Elle remplace celle"));
    EXPECT_NEAR(corrected, (2500 + withheld) / 2, 0.011); // the price of an hour is rounded
    EXPECT_EQ(gross("11/12/2025", "7", "0120"), corrected);
    EXPECT_THAT(said(), HasSubstr("sans quoi aucun bulletin"));
}

TEST_F(ImportDonnees, WhatTheScreenSaysOfThePayslipIsInTheReport)
{
    hirePaid("0001", 2500);
    fiche().FP_Societe_.DateDepart = JourDepuisDate(31, 1, 2026);
    enter(8050, Element::MontantSalarial, 3000);
    enter(530, Element::MontantSalarial, 500);
    const auto plan = donneesDePaie(owner());
    desactiveRubrique(Get_PBulletinSalarie(files()), *plan->rubrique(6200));
    save();
    add("SALARIES", {{"Matricule", "0001"}, {"Modèle de bulletin", "2"}});
    add("SALARIES", {{"Matricule", "0001"}, {"Date de départ", "28/02/2026"}});
    ASSERT_EQ(run(), 0);
    EXPECT_THAT(said(), HasSubstr("restent retirées : Mutuelle"));
    EXPECT_THAT(said(), HasSubstr("Indemnité de licenciement 3 000,00"));
    select("0001");
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(6200), 0);
    EXPECT_EQ(value(8050), 0);
}

TEST_F(ImportDonnees, AValidityDateInAClosedMonthIsRefused)
{
    hirePaid("0001", 2500);
    const auto before = all<F_GHRSAL>().size();
    add("ABSENCES", {{"Matricule", "0001"},
                     {"Nature", "0100"},
                     {"Du", "12/12/2025"},
                     {"Au", "12/12/2025"},
                     {"Date de validité", "31/12/2025"}});
    EXPECT_EQ(run(), 0);
    EXPECT_THAT(said(), HasSubstr("refus 1 Date de validité: "));
    EXPECT_EQ(all<F_GHRSAL>().size(), before);
}

TEST_F(ImportDonnees, AnAdvanceThatWasPaidIsTakenBackAndIsNotReplaced)
{
    hirePaid("0001", 2500);
    for (const auto& [amount, state] : {std::pair("80", "1"), {"0", ""}})
        add("AO", {{"Matricule", "0001"},
                   {"Acompte (0 à 4)", "0"},
                   {"À verser", amount},
                   {"État", state}});
    EXPECT_EQ(run(), 0);
    EXPECT_THAT(said(), testing::AllOf(testing::Not(HasSubstr("refus 1")), HasSubstr("refus 2")));
    select("0001");
    const auto* advance =
        CSAL_X_Lire_Cum2_Sal<F_CUM2SAL>(Get_PCumulSalarie(owner()), NumeroCumul::PremierAcompte);
    ASSERT_TRUE(advance);
    EXPECT_EQ(advance->VC_Cumul_.ValeurAVerser, 80);
}

TEST_F(ImportDonnees, AFundHasTheAccountOfItsIBAN)
{
    const auto fund = [this](const QString& code, const QString& column, const QString& value) {
        add("CS", {{"Code", code},
                   {"Nom court", "Retraite"},
                   {"Forme des codes DUCS", "EEE"},
                   {column, value}});
    };
    fund("78", "IBAN", "FR7630006000011234567890189");
    fund("79", "IBAN", "FR7730006000011234567890189");
    fund("80", "Type de paiement 1", "030");
    EXPECT_EQ(run(), 0);
    EXPECT_EQ(readCaisse(78)->KE_CFONB_.NumeroCompte, "12345678901");
    EXPECT_THAT(said(), testing::AllOf(HasSubstr("refus 2"), HasSubstr("refus 3")));
    EXPECT_FALSE(readCaisse(79) || readCaisse(80));
}

// A line of each kind, in the order in which they need each other.
TEST_F(ImportDonnees, OneFileFillsACompany)
{
    hirePaid("0001", 2500);
    const auto lines = linesOfACompany();
    for (const auto& [list, cells] : lines)
        add(list, cells);
    ASSERT_EQ(run(), 0) << said();
    EXPECT_THAT(said(), testing::Not(HasSubstr("refus "))) << said();
    EXPECT_THAT(said(), HasSubstr(QString("%1 lignes lues").arg(lines.size()).toStdString()));

    // What one screen of each asks for
    const F_KES fund = *readCaisse(77);
    EXPECT_EQ(fund.KE_DucsV2.P_.TypeSpecifique, 2);
    EXPECT_EQ(fund.KE_Banque_[0].Taux, 100);
    EXPECT_EQ(parametresPaie().PP_ReportConges, 3);
    EXPECT_EQ(parametresPaie().PP_EA_ASSEDIC_PrimesIndem[0], "Treizième mois");
    EXPECT_TRUE(std::ranges::any_of(all<F_MONTANTDEF>(), [](const F_MONTANTDEF& line) {
        return line.MDF_CodeItem.text().trimmed() == "P1";
    }));
    EXPECT_EQ(all<F_BEN>()[0].BN_NatureAvantage, "NV");
    EXPECT_EQ(all<F_BEN>()[0].BN_Adr.BureauDistributeur, "ANGERS CEDEX");
    EXPECT_EQ(all<F_STAGE>()[0].ST_Code, "0SOUDURE");
    EXPECT_EQ(all<F_POSTE>()[0].PCC_Commentaire, "Atelier");
    EXPECT_TRUE(std::ranges::any_of(
        all<F_DESCOMP>(), [](const F_DESCOMP& skill) { return skill.CCC_Commentaire == "TIG"; }));

    // What a record derives from its line
    EXPECT_EQ(readCaisse(77)->KE_DUCS_.Code.Longueur, 3);
    EXPECT_EQ(all<F_CEMET>()[0].CEM_Emetteur, "MARTIN");
    double shares = 0;
    for (const F_VAN& each : all<F_VAN>())
        shares += each.VA_CptGeneraux.text().startsWith("ATEL") ? double(each.VA_Pourcentage) : 0;
    EXPECT_EQ(shares, 100);
    ASSERT_EQ(all<F_SALIV_D>().size(), 1);
    EXPECT_EQ(all<F_SALIV_D>()[0].SC_.NetAPayer, 1234.5);
    EXPECT_THAT(all<F_SALIV_D>()[0].SC_.NetLettre.text().toUpper().toStdString(),
                HasSubstr("MILLE DEUX CENT"));
    select("0001");
    EXPECT_EQ(fiche().FP_Affectation_.Niveau, "II");
    EXPECT_EQ(fiche().FP_DadsCRC_.DureeNombre.value(), 151.67);
    EXPECT_EQ(fiche().FP_DadsCRC_.Maj_Id, "1");
    EXPECT_EQ(fiche().FP_ChoixAdresse, 1);
    ASSERT_EQ(fiche().FP_NbFichesENF, 1);
    EXPECT_EQ(all<F_ENF>()[0].EF_Nom.text(), fiche().FP_Identite_.Nom.text());
    EXPECT_EQ(all<F_ENF>()[0].EF_ACharge, 1);
    ASSERT_EQ(all<F_PARTICDATESSESSIONS>().size(), 1);
    EXPECT_EQ(all<F_PARTICDATESSESSIONS>()[0].PDS_NbHeures, 6);
    for (const F_ABSENCE_PARTIC& absence : all<F_ABSENCE_PARTIC>())
        EXPECT_EQ(absence.PDS_IdDateSession, all<F_PARTICDATESSESSIONS>()[0].IdParticDatesSessions);
    // Two counters of one line, the advance beside them, a shared time, and what is typed as such
    const auto reste = [this](int numero) {
        return double(CSAL_X_Lire_Cum2_Sal<F_CUMCOMPTEURSAL>(Get_PCumulSalarie(owner()), numero)
                          ->VL_Cumul_.ResteAPrendre);
    };
    EXPECT_EQ(reste(NumeroCumul::PremierCompteur), 4);
    EXPECT_EQ(reste(NumeroCumul::PremierCompteur + 2), 7);
    EXPECT_EQ(cumulOnFile(120), 150);
    EXPECT_EQ(fiche().FP_TypeDeVentilation, 1);
    EXPECT_NE(fiche().FP_IdRattachementCaisse[0], 0);
    double sawing = 0;
    for (const F_VAN& each : all<F_VAN>()) {
        if (each.VA_Ventilation == 6 && each.VA_CptAnalytique.text().startsWith("SCIAGE"))
            sawing = each.VA_Pourcentage;
    }
    EXPECT_EQ(sawing, 33.333);
    EXPECT_TRUE(std::ranges::any_of(all<F_VAN>(), [](const F_VAN& each) {
        return each.VA_Ventilation == 9 && each.RU_Rubrique == 0; // of the first assignment
    }));
    EXPECT_TRUE(parametresPaie().PP_DefTotalHTrav_[0].Plus.test(Cumul::HeuresTravaillees));
    EXPECT_EQ(all<F_HCOM>().size(), 1);
    const auto models = lisModeles(owner().files());
    ASSERT_FALSE(models.empty());
    EXPECT_EQ(models.back().lignes[0].ecriture.ZR_EG_IndiceAnalytique, 1);
    EXPECT_EQ(models.back().lignes[0].selection.SE_NbCriteres, 2);
    EXPECT_EQ(models.back().lignes[0].montants.size(), 3);
    // After the natures that every participant has
    EXPECT_EQ(all<F_FORMNATURESCOUTS>().back().FNC_MontantReel, 300);
    const auto weeks = all<F_GHRCAL>();
    EXPECT_EQ(
        std::ranges::count(weeks, TypeCalendrier::PlanningModele, &F_GHRCAL::CL_TypeCalendrier), 2);

    // A second time: everything exists, and nothing is doubled.
    parametres.remplaceVentilations = 1;
    const auto count = [this] {
        return std::array{
            all<F_ORG>().size(),    all<F_VAN>().size(),        all<F_TAB>().size(),
            all<F_CST>().size(),    all<F_CHOIX>().size(),      all<F_STAGENATURESCOUTS>().size(),
            all<F_GHRCAL>().size(), all<F_MONTANTDEF>().size(), all<F_PARTICNATURESCOUTS>().size()};
    };
    const auto before = count();
    ASSERT_EQ(run(), 0) << said();
    EXPECT_EQ(count(), before);
}

TEST_F(ImportDonnees, ACodeDoesNotBeginWithABlank)
{
    const auto refused = [this](const QString& list, const QString& code) {
        file.clear();
        add(list, {{"Code", code}, {"Intitulé", "Atelier"}});
        EXPECT_EQ(run(), 0) << said();
        return said().find("refus 1") != std::string::npos;
    };
    EXPECT_TRUE(refused("O1", " AT"));
    EXPECT_FALSE(refused("O1", "AT"));
    EXPECT_TRUE(refused("T1", " AT"));
    EXPECT_FALSE(refused("T1", "AT"));
}

TEST_F(ImportDonnees, ACodeKeepsTheSpellingOfItsRecord)
{
    hirePaid("0001", 2500);
    add("O1", {{"Code", "ATEL"}, {"Intitulé", "Atelier"}});
    add("O1", {{"Code", "atel"}, {"Intitulé", "Ateliers"}});
    add("SALARIES", {{"Matricule", "0001"}, {"Département", "atel"}});
    ASSERT_EQ(run(), 0) << said();
    const F_ORG department = all<F_ORG>().front();
    EXPECT_EQ(department.OR_Code.text().trimmed(), "ATEL");
    EXPECT_EQ(department.OR_Intitule, "Ateliers");
    select("0001");
    EXPECT_EQ(fiche().FP_Affectation_.Departement, department.OR_Code);
}

TEST_F(ImportDonnees, WhatALineNamesMustExist)
{
    hirePaid("0001", 2500);
    const std::vector<std::tuple<QString, Cells, std::string>> lines{
        {"HO",
         {{"Établissement", parametresSociete().ET_Etablissement},
          {"Date", "15/01/2026"},
          {"Bénéficiaire", "PERSONNE"}},
         "Ce bénéficiaire"},
        {"BN", {{"Code", "AVOCAT"}, {"Commune", "Angers"}}, "Ce bénéficiaire n'a pas de nom"},
        {"MO", {{"Code", "0"}, {"Intitulé", "Sans numéro"}}, "Le code de la fiche"},
        {"CA", {{"Plan", "8"}, {"Section", "TRI"}}, "Ce plan analytique"},
        {"AL",
         {{"Salarié", "0001"}, {"Axe", "1"}, {"Section", "TRI"}, {"Part", "100"}},
         "Ce plan analytique se ventile selon un autre critère"},
        {"A9",
         {{"Affectation (1 à 4)", "1"}, {"Code", "QUAI"}, {"Section", "TRI"}, {"Part", "100"}},
         "Cette affectation est inconnue"},
        {"CX", {{"Compte", "S1"}, {"Collectif", "641999"}}, "Ce compte n'est pas un compte coll"},
        {"RU",
         {{"Code", "699"}, {"Type", "2"}, {"Formule", "3"}, {"Caisse", "1"}, {"Code DUCS", "7"}},
         "Ce code DUCS"},
        {"RU", {{"Code", "310"}, {"Éléments gardés à la clôture", "Montant"}}, "Cette valeur"},
        {"CO", {{"Code", "ABS"}, {"Type", "14"}, {"Valeur 1", "9999"}}, "Cette nature"},
        {"CO", {{"Code", "SOMME"}, {"Type", "9"}, {"Valeur 1", "9999"}}, "Cette rubrique"},
        {"CO", {{"Code", "BAREME"}, {"Type", "3"}, {"Valeur 2", "ANCIENNETE"}}, "Cette valeur"},
        {"CO", {{"Code", "SI"}, {"Type", "2"}, {"Opérateur 1", "1"}}, "Cette valeur"},
        {"CO", {{"Code", "CALCUL"}, {"Type", "1"}, {"Opérateur 1", "77"}}, "Cette valeur"},
        {"S5",
         {{"Matricule", "0001"}, {"Premier jour de la période de paie", "01/02/2026"}},
         "après le mois de paie"},
        {"QU",
         {{"Code", "PRIME"}, {"Nature", "11"}, {"Réponse", "4"}, {"Rubrique ou constante", "9"}},
         "Cette rubrique"},
        {"S1", {{"Matricule", "0001"}, {"Confidentialité", "16"}}, "Vous n'avez pas accès"},
        {"HS",
         {{"Numéro", "3"}, {"Unité de fin de calcul", "1"}, {"Fin de calcul", "32"}},
         "Cette valeur"},
        {"PQ", {{"Décimales des montants", "9"}}, "Cette valeur"},
        {"PP", {{"Plafond de la tranche B", "0"}}, "Le plafond de la tranche B"},
        {"PP", {{"Plafond de la tranche C", "2"}}, "Le plafond de la tranche B"},
        {"PQ", {{"Cumuls ajoutés à la participation", "BRUT"}}, "Cette valeur"},
        {"S3", {{"Matricule", "0001"}, {"Mode de paiement", "9"}}, "Cette valeur"},
        {"LP", {{"Matricule", "0001"}, {"Rubrique", "310"}, {"Nombre", "2"}}, "n'a qu'un montant"},
        {"ML", {{"Modèle", "1"}, {"Rubrique", "310"}, {"Base", "30"}}, "n'a qu'un montant"},
        {"VALEURS",
         {{"Matricule", "0001"},
          {"Élément", "3"},
          {"Rubrique ou constante", "8120"},
          {"Valeur", "50"}},
         "d'après un nombre"},
    };
    add("CG", {{"Compte", "641999"}, {"Intitulé", "Essai"}});
    add("PA", {{"Numéro", "1"}, {"Intitulé", "Par établissement"}, {"Forme des codes", "AAA"}});
    for (const auto& [list, cells, reason] : lines)
        add(list, cells);
    ASSERT_EQ(run(), 0) << said();
    for (int line = 3; const auto& [list, cells, reason] : lines) {
        const QString refusal = QString("refus %1 ").arg(line++);
        const auto told = report.filter(refusal);
        ASSERT_EQ(told.size(), 1) << list.toStdString() << '\n' << said();
        EXPECT_THAT(told[0].toStdString(), HasSubstr(reason));
    }
}

TEST_F(ImportDonnees, ParametersThatChangeThePayslipsAreTold)
{
    add("PQ", {{"Décimales des taux", "2"}, {"Décimales des constantes", "0"}});
    add("PP", {{"Plafond d'abattement", "0"}});
    ASSERT_EQ(run(), 0) << said();
    EXPECT_THAT(said(), HasSubstr("Avec 2 décimales"));
    EXPECT_THAT(said(), HasSubstr("les salaires et les heures"));
    EXPECT_THAT(said(), HasSubstr("Plafond d'abattement : 0"));
}

TEST_F(ImportDonnees, ANewTitleIsNoNewDefinition)
{
    const QStringList codes{"ABS_AJUSTE", "RG_SMIC_H", "RG_ABSENCE"}; // a test, and sums
    for (const QString& code : codes)
        add("CO", {{"Code", code}, {"Intitulé", "Nouveau titre"}});
    ASSERT_EQ(run(), 0) << said();
    EXPECT_EQ(report.size(), 1) << said();
    for (const QString& code : codes)
        EXPECT_EQ(DonneesDePaie().BSEL_D_LitConstante(code)->CT_Intitule, "Nouveau titre");
}

// It would belong to nobody, or to the employee of the line above.
TEST_F(ImportDonnees, ARecordWithoutWhatItHangsOnIsRefused)
{
    hirePaid("0001", 2500);
    const auto everything = linesOfACompany();
    for (const auto& [list, cells] : everything)
        add(list, cells);
    ASSERT_EQ(run(), 0) << said();
    file.clear();
    add("DE", {{"Salarié", "0001"}, {"Date", "31/12/2025"}});
    QStringList orphans;
    for (auto [list, cells] : everything) {
        static const QStringList lists =
            QString("BQ CE CF FR FE FK FG FD FN K5 K6 E1 E2 E3 E4 E5 DM DC DS DE EN PS").split(' ');
        if (!lists.contains(list))
            continue;
        for (const char* parent : {"Salarié", "Établissement", "Stage", "Session", "Période"})
            cells.erase(parent);
        add(list, cells);
        orphans << list;
    }
    add("RP", {{"Question", "TAILLE"}, {"Réponse", "Grande"}});
    ASSERT_EQ(run(), 0) << said();
    for (int line = 2; const QString& list : orphans) {
        const auto told = report.filter(QString("refus %1 ").arg(line++));
        ASSERT_EQ(told.size(), 1) << list.toStdString() << '\n' << said();
        const bool ofEmployee = QString("KEDP").contains(list[0]) && list != "K6";
        EXPECT_THAT(told[0].toStdString(),
                    HasSubstr(ofEmployee ? "Ce matricule est vide" : "Le code de la fiche manque"));
    }
}

// Each is told before the next line is read, and nothing of it is kept.
TEST_F(ImportDonnees, ALineSaysWhyItIsNotTakenWhole)
{
    add("QU", {{"Code", "ANCIEN"}, {"Nature", "11"}, {"Intitulé", "Ancienne"}});
    add("QU", {{"Code", "ANCIEN"}, {"En activité", "0"}});
    add("RP", {{"Question", "ANCIEN"}, {"Réponse", "1"}});
    add("O1", {{"Code", "ATEL"}, {"Intitulé", "Atelier"}});
    file.chop(2);
    add("O1", {{"Code", "POSE"}, {"Intitulé", "Pose"}});
    add("O2", {{"Code", "TRI"}, {"Intitulé", "Tri"}});
    file.insert(file.size() - 2, "et la suite");
    ASSERT_EQ(run(), 0) << said();
    EXPECT_THAT(said(), HasSubstr("refus 3 : Cette question n'est plus en activité"));
    EXPECT_THAT(said(), HasSubstr("refus 4 : La ligne contient deux fiches"));
    EXPECT_THAT(said(), HasSubstr("note 5 : La ligne continue après son dernier champ"));
    EXPECT_EQ(std::ranges::count(all<F_ORG>(), "Tri", &F_ORG::OR_Intitule), 1);
}

TEST_F(ImportDonnees, OnlyTheDiagnosticModeChangesTheConstantsOfThePlan)
{
    add("CO", {{"Code", "MONCUMUL"}, {"Type", "6"}, {"Opérateur 1", "700"}});
    ASSERT_EQ(run(), 0) << said();
    EXPECT_THAT(said(), HasSubstr("refus 1 : Cette constante est définie par le programme"));
    const auto restore = qScopeGuard([kept = arguments()] { setArguments(kept); });
    setArguments({"/DAZED"});
    ASSERT_EQ(run(), 0) << said();
    EXPECT_EQ(std::ranges::count(all<F_CST>(), "MONCUMUL", &F_CST::CT_Code), 1) << said();
}

// What the schema adds to a record is then imported with no line of its own.
TEST(ImportFormat, EndsTheListsOfARecordWithItsNewFields)
{
    const auto lists = readImportFormat(dataFolder() + "imports/STANDARD.txt");
    std::set<const TableDescription*> completed{&F_TAB::table(), &F_TABGRH::table()};
    for (const ListeImport& list : lists)
        completed.insert(list.fiche);
    for (const ListeImport& list : lists) {
        for (const auto& [title, field] : list.champs) {
            const NatureFiche* kind = natureFiche(INTEG_NatureDeCheck(field.NoFonction));
            EXPECT_TRUE(!kind || kind->sansFichier || completed.contains(kind->table))
                << list.titre.toStdString() << ": its columns are those of one table of codes, or "
                << "its record is to be named beside its title";
        }
    }
}

TEST_F(ImportDonnees, AHireIsWhatHisCategorySays)
{
    add("O4", {{"Code", "02"}, {"Intitulé", "Cadres"}, {"Statut conventionnel", "3"}});
    Cells cadre = roux;
    cadre["Catégorie"] = "02";
    cadre["Matricule"] = "$77";
    add("SALARIES", cadre);
    ASSERT_EQ(run(), 0) << said();
    ASSERT_EQ(all<F_RENSSAL>().size(), 0); // nobody gives him a code
    auto& numbers = SocieteCourante->DonnePAI();
    numbers->PP_NumAutoSal = 1;
    ASSERT_TRUE(numbers.Sauve());
    for (int time = 0; time < 2; ++time)
        ASSERT_EQ(run(), 0) << said();
    ASSERT_EQ(all<F_RENSSAL>().size(), 1);
    EXPECT_EQ(all<F_RENSSAL>()[0].FP_InfosDADSU_.StatutProf, "13");
    EXPECT_EQ(all<F_RENSSAL>()[0].FP_DAS_.CategProfessionnelle, 1);
}

// The question is about an element of an item, or a cumul.
TEST_F(ImportDonnees, ThePaidDaysOfAMonthStayWithinIt)
{
    hirePaid("0001", 2500);
    add("S5", {{"Matricule", "0001"},
               {"Premier jour de la période de paie", "05/01/2026"},
               {"Dernier jour de la période de paie", "20/01/2026"}});
    add("S5", {{"Matricule", "0001"}, {"Dernier jour de la période de paie", "03/02/2026"}});
    ASSERT_EQ(run(), 0) << said();
    EXPECT_EQ(report.filter("refus 2").size(), 1) << said();
    const auto paie = all<F_RENSSAL>()[0].FP_Salaire_;
    EXPECT_EQ(FormateDate(paie.DebutPeriodePaie) + FormateDate(paie.FinPeriodePaie),
              "05/01/202620/01/2026");
}

TEST_F(ImportDonnees, AnAnswerGoesToThePayslip)
{
    hirePaid("0001", 2500);
    add("QU", {{"Code", "PRIME"},
               {"Nature", "11"},
               {"Réponse", "4"},
               {"Rubrique ou constante", "310"},
               {"Élément", "3"}});
    add("RP", {{"Salarié", "0001"}, {"Question", "PRIME"}, {"Réponse", "450"}});
    ASSERT_EQ(run(), 0) << said();
    EXPECT_EQ(report.size(), 1) << said();
    select("0001");
    ASSERT_TRUE(calculate());
    EXPECT_EQ(cumul(Cumul::Brut), 2950);
}

// A blank cell keeps what is stored; a 0 does not.
TEST_F(ImportDonnees, AZeroIsAValue)
{
    add("RU",
        {{"Code", "399"}, {"Type", "1"}, {"Formule", "15"}, {"Gain", "1"}, {"En activité", "1"}});
    ASSERT_EQ(run(), 0) << said();
    const auto item = [this] {
        const auto items = all<F_RUB>();
        return *std::ranges::find_if(items,
                                     [](const F_RUB& each) { return each.RU_Rubrique == 399; });
    };
    EXPECT_EQ(item().RU_activite, 1);
    EXPECT_TRUE(operandeDeRubrique(item(), Element::MontantSalarial).flags &
                IndicateurElement::Totalise);
    file.clear();
    add("RU", {{"Code", "399"}, {"Intitulé", "Froid"}, {"En activité", "0"}});
    ASSERT_EQ(run(), 0) << said();
    EXPECT_EQ(item().RU_activite, 0);
    EXPECT_EQ(item().RU_Formule, 15);
}

TEST_F(ImportDonnees, TheElementsOfAnItemAreListedLikeItsCumuls)
{
    for (const char* kept : {"0 3", "0,3", "3+0"}) {
        file.clear();
        add("RU", {{"Code", "310"}, {"Éléments gardés à la clôture", kept}});
        ASSERT_EQ(run(), 0) << said();
        const auto items = all<F_RUB>();
        const auto item =
            std::ranges::find(items, 310, [](auto& each) -> int { return each.RU_Rubrique; });
        EXPECT_TRUE(operandeDeRubrique(*item, Element::MontantSalarial).flags &
                    IndicateurElement::Conserve)
            << kept;
        EXPECT_FALSE(operandeDeRubrique(*item, Element::Base).flags & IndicateurElement::Conserve);
    }
}

// Half of his days go to each workshop; the file then gives one of them another share.
TEST_F(ImportDonnees, BreakdownsAreCompletedOrReplaced)
{
    hirePaid("0001", 2500);
    for (const char* section : {"SCIAGE", "POSE", "TRI"})
        add("CA", {{"Plan", "0"}, {"Section", section}, {"Intitulé", section}});
    const auto share = [this](const QString& section, const QString& part) {
        add("AL", {{"Salarié", "0001"}, {"Axe", "0"}, {"Section", section}, {"Part", part}});
    };
    share("SCIAGE", "50");
    share("POSE", "50");
    ASSERT_EQ(run(), 0) << said();
    file.clear();
    share("pose", "20");
    share("TRI", "30");
    ASSERT_EQ(run(), 0) << said();
    EXPECT_EQ(all<F_VAN>().size(), 3);
    EXPECT_EQ(report.size(), 1) << said();
    parametres.remplaceVentilations = 1;
    ASSERT_EQ(run(), 0) << said();
    EXPECT_EQ(all<F_VAN>().size(), 2);
    EXPECT_THAT(said(), HasSubstr("font 50 %"));

    file.clear();
    add("AR", {{"Rubrique", "310"}, {"Axe", "0"}, {"Section", "TRI"}, {"Part", "30"}});
    ASSERT_EQ(run(), 0) << said();
    EXPECT_THAT(said(), testing::ContainsRegex("Les parts analytiques de [^ ].* font 30 %"));

    // Hours add up from one file to the next, which is told, unless they are replaced.
    file.clear();
    for (const char* section : {"POSE", "TRI"})
        add("AL", {{"Salarié", "0001"},
                   {"Axe", "0"},
                   {"Section", section},
                   {"Type", "1"},
                   {"Valeur", "50"}});
    const auto hours = [this] {
        double sum = 0;
        for (const F_VAN& part : all<F_VAN>())
            sum += part.VA_Valeur;
        return sum;
    };
    for (const auto& [remplace, expected] : {std::pair(1, 100), {0, 200}, {1, 100}}) {
        parametres.remplaceVentilations = Byte(remplace);
        ASSERT_EQ(run(), 0) << said();
        EXPECT_EQ(hours(), expected);
        EXPECT_EQ(report.filter("s'ajoute à celle").size(), remplace ? 0 : 2) << said();
    }
}

TEST_F(ImportDonnees, ABadgeGoesToWhoIsThere)
{
    for (const char* matricule : {"0001", "0002"}) {
        hirePaid(matricule, 2500);
        fiche().FP_Societe_.DateDEmbauche = JourDepuisDate(1, 9, 2025);
        save();
        add("S1", {{"Matricule", matricule}, {"Badge", "77"}});
    }
    const auto punch = [this] {
        add("PB", {{"Badge", "77"},
                   {"Nature", "1000"},
                   {"Du", "12/01/2026"},
                   {"De", "08:00"},
                   {"Au", "12/01/2026"},
                   {"À", "12:00"}});
    };
    punch();
    ASSERT_EQ(run(), 0);
    EXPECT_THAT(said(), HasSubstr("refus 3 Badge: Plusieurs salariés"));
    file.clear();
    add("SALARIES", {{"Matricule", "0001"}, {"Date de départ", "31/12/2025"}});
    punch();
    ASSERT_EQ(run(), 0);
    EXPECT_THAT(said(), HasSubstr("0 refusée")) << said();
}

// A time clock sends its days again, corrected.
TEST_F(ImportDonnees, ADayThatATimeClockGivesAgainReplacesTheFirst)
{
    hirePaid("0001", 2500);
    const auto punch = [this](const QString& from, const QString& to, bool sameFile = false) {
        if (!sameFile)
            file.clear();
        add("PT", {{"Matricule", "0001"},
                   {"Nature", "1000"},
                   {"Du", "12/01/2026"},
                   {"De", from},
                   {"Au", "12/01/2026"},
                   {"À", to}});
        ASSERT_EQ(run(), 0) << said();
    };
    punch("08:00", "12:00");
    punch("08:30", "12:00");
    punch("09:00", "12:00", true);
    EXPECT_THAT(said(), HasSubstr("0 refusée"));
    std::vector<F_GHRSAL> thatDay = all<F_GHRSAL>(); // the rest of the week went as planned
    std::erase_if(thatDay,
                  [](auto& e) { return e.EV_PeriodeDebut != JourDepuisDate(12, 1, 2026); });
    ASSERT_EQ(thatDay.size(), 1);
    EXPECT_EQ(thatDay[0].EV_HeureDebut, 9 * 60);
    EXPECT_EQ(thatDay[0].EV_Valeur, 3);

    // So does an event that says when it was made.
    for (const char* hours : {"7", "4"}) {
        file.clear();
        add("EV", {{"Matricule", "0001"},
                   {"Nature", "0100"},
                   {"Du", "13/01/2026"},
                   {"Au", "13/01/2026"},
                   {"Nombre", hours},
                   {"Créé le", "13/01/2026"},
                   {"Instant de création", "100"},
                   {"Créé par", "ABC"}});
        ASSERT_EQ(run(), 0) << said();
    }
    ASSERT_EQ(std::ranges::count(all<F_GHRSAL>(), "0100", &F_GHRSAL::NE_CodeNature), 1);
    EXPECT_EQ(all<F_GHRSAL>()[0].CT_Nombre.value(), 4);
}

TEST_F(ImportDonnees, AnAssignmentMayAskForANumber)
{
    hirePaid("0001", 2500);
    add("A1", {{"Code", "PONT"}, {"Intitulé", "Pont"}, {"Numéro demandé", "O"}});
    Cells day = {{"Matricule", "0001"}, {"Nature", "0500"}, {"Du", "12/01/2026"},
                 {"Au", "12/01/2026"},  {"Nombre", "7"},    {"Affectation 1", "PONT"}};
    add("EV", day);
    day["Numéro de l'affectation 1"] = "12";
    add("EV", day);
    day["Affectation 1"] = "AUTRE";
    add("EV", day);
    ASSERT_EQ(run(), 0) << said();
    EXPECT_THAT(said(), HasSubstr("refus 2 : Une affectation de cet événement demande"));
    EXPECT_THAT(said(), HasSubstr("refus 4 Affectation 1: Cette affectation est inconnue."));
    EXPECT_EQ(all<F_GHRSAL>().size(), 1);
}

// Two bonuses under one item, and hours that no item of the payslip pays, would be lost in silence.
TEST_F(ImportDonnees, AValueThatIsReplacedOrWithoutEffectIsReported)
{
    hirePaid("0001", 2500);
    Class_BulletinSalarie& payslip = Get_PBulletinSalarie(files());
    F_BNSSAL* overtime = payslip.LigneLibre<F_BNSSAL>(210);
    overtime->RB_Rub_.Sal_Active = 0;
    payslip.MarqueModifiee(*overtime);
    save();
    const auto give = [this](const char* element, const char* number, const char* value) {
        add("VALEURS", {{"Matricule", "0001"},
                        {"Élément", element},
                        {"Rubrique ou constante", number},
                        {"Valeur", value}});
    };
    give("3", "310", "100");
    give("3", "310", "50");
    give("255", "H_SUP50", "5");
    ASSERT_EQ(run(), 0) << said();
    EXPECT_THAT(said(), HasSubstr("note 2 : La ligne 1 donne déjà cette valeur"));
    EXPECT_THAT(said(),
                HasSubstr("note 3 : Cette valeur est sans effet sur la paie : la rubrique 210"));

    give("0", "210", "5"); // the same variable, by its line
    ASSERT_EQ(run(), 0) << said();
    EXPECT_THAT(said(), HasSubstr("note 4 : La ligne 3 donne déjà cette valeur"));
    EXPECT_THAT(said(), testing::Not(HasSubstr("sans effet")));
    EXPECT_THAT(said(), testing::Not(HasSubstr("payé tel quel")));
    give("3", "210", "90");
    ASSERT_EQ(run(), 0) << said();
    EXPECT_THAT(said(), HasSubstr("note 5 : Le montant donné est payé tel quel"));

    file.clear(); // the number that was meant takes the place of that amount
    give("0", "210", "3");
    ASSERT_EQ(run(), 0) << said();
    select("0001");
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(210, Element::Nombre), 3);

    file.clear();
    for (const char* bonus : {"100", "50"})
        add("LP", {{"Matricule", "0001"}, {"Rubrique", "310"}, {"Montant salarial", bonus}});
    ASSERT_EQ(run(), 0) << said();
    EXPECT_THAT(said(), HasSubstr("note 2 : La ligne 1 donne déjà cette valeur"));

    file.clear();
    add("SALARIES", roux);
    add("SALARIES", {{"Matricule", "0002"}, {"Salaire", "2500,00"}});
    add("SALARIES", {{"Matricule", "0002"}, {"Salaire", "2600,00"}});
    ASSERT_EQ(run(), 0) << said();
    EXPECT_THAT(said(), testing::Not(HasSubstr("La ligne 1 donne déjà")));
    EXPECT_THAT(said(), HasSubstr("note 3 : La ligne 2 donne déjà cette valeur"));
}

// What a clock counts in a week is a line too.
TEST_F(ImportDonnees, TheHoursOfSeveralDaysAreSharedOutAmongThem)
{
    hirePaid("0001", 2500);
    for (int time = 0; time < 2; ++time) {
        file.clear();
        add("PT", {{"Matricule", "0001"},
                   {"Nature", "1000"},
                   {"Du", "12/01/2026"},
                   {"Au", "16/01/2026"},
                   {"Nombre", "39"}});
        ASSERT_EQ(run(), 0) << said();
        std::map<DayNumber, double> hours;
        for (const F_GHRSAL& e : all<F_GHRSAL>()) {
            if (e.CT_Nombre.isEntered())
                hours[e.EV_PeriodeDebut] += e.EV_Valeur;
        }
        ASSERT_EQ(hours.size(), 5);
        for (const auto& [day, worked] : hours)
            EXPECT_NEAR(worked, 7.8, 0.001);
    }
}

// A day may have an absence, and what was given back of it.
TEST_F(ImportDonnees, ALateCorrectionCountsThoughItsDayHasAnAbsence)
{
    hirePaid("0001", 2500);
    fiche().FP_Societe_.DateDEmbauche = JourDepuisDate(1, 9, 2025);
    save();
    const auto gross = [&](const char* hours, const char* counts) {
        file.clear();
        Cells absence = {{"Matricule", "0001"},
                         {"Nature", "0100"},
                         {"Du", "12/12/2025"},
                         {"Au", "12/12/2025"},
                         {"Nombre", hours}};
        if (*counts)
            absence["Date de validité"] = counts;
        add("ABSENCES", absence);
        EXPECT_EQ(run(), 0);
        select("0001");
        EXPECT_TRUE(calculate());
        return cumul(Cumul::Brut);
    };
    const double whole = gross("7", "31/01/2026");
    EXPECT_LT(whole, 2500);
    EXPECT_EQ(gross("-4", ""), whole); // of a closed month
    EXPECT_GT(gross("-4", "31/01/2026"), whole) << said();
    EXPECT_THAT(said(), testing::Not(HasSubstr("en trop"))) << "both are meant";
}

TEST_F(ImportDonnees, AContractOfFewerHoursIsPartTime)
{
    const auto work = [this](const char* hours, const char* exercise = "") {
        file.clear();
        add("SALARIES", {{"Matricule", "0002"},
                         {"Nom", "ROUX"},
                         {"Date d'embauche", "01/01/2026"},
                         {"Horaire mensuel", hours},
                         {"Exercice du travail", exercise}});
        EXPECT_EQ(run(), 0) << said();
        select("0002");
        return std::tuple(int(fiche().FP_ModaliteDExerciceDuTravail),
                          int(fiche().FP_InfosDADSU_.CaractActivite), int(fiche().FP_DAS_.Cipdz));
    };
    EXPECT_EQ(work("104"), std::tuple(1, 1, 2));
    EXPECT_EQ(work("151,67"), std::tuple(0, 0, 0));
    // unless his line says that it is a full time, until another one gives other hours
    EXPECT_EQ(work("145,6", "0"), std::tuple(0, 0, 0));
    EXPECT_EQ(work("145,6"), std::tuple(0, 0, 0));
    EXPECT_EQ(work("104"), std::tuple(1, 1, 2));
    EXPECT_EQ(work("104", "2"), std::tuple(2, 3, 1));
}

// A correction of many records keeps no history, but what they were paid for until now was so: the
// annual declaration gives the share of a full time.
TEST_F(ImportDonnees, OtherHoursOfAPartTimerAreAChangeOfSituation)
{
    add("SALARIES", {{"Matricule", "0002"},
                     {"Nom", "ROUX"},
                     {"Date d'embauche", "01/01/2024"},
                     {"Salaire", "1400"},
                     {"Horaire mensuel", "104"}});
    ASSERT_EQ(run(), 0) << said();
    select("0002");
    fiche().FP_Salaire_.DateDeCloture = JourDepuisDate(31, 1, 2026);
    fiche().FP_Salaire_.DebutPeriodePaie = JourDepuisDate(1, 2, 2026);
    fiche().FP_Salaire_.FinPeriodePaie = JourDepuisDate(28, 2, 2026);
    save();
    parametres.historiques = 0;
    const auto changesAfter = [this](const Cells& change) {
        const auto known = all<F_HST_CHANGEMENT>().size();
        file.clear();
        add("SALARIES", change);
        EXPECT_EQ(run(), 0) << said();
        return all<F_HST_CHANGEMENT>().size() - known;
    };
    EXPECT_EQ(changesAfter({{"Matricule", "0002"}, {"Code postal", "49000"}}), 0);
    EXPECT_EQ(
        changesAfter({{"Matricule", "0002"}, {"Salaire", "1750"}, {"Horaire mensuel", "130"}}), 1);
}

// In one file, one has other hours from the 1st on, and one from the 16th.
TEST_F(ImportDonnees, AnAmendmentHasTheDayThatItsLineGives)
{
    static QString asked;
    asked.clear();
    parametres.procSituation = [](void*, const char* salaries, DayNumber&) {
        asked = salaries;
        return true;
    };
    for (const char* matricule : {"0001", "0002"}) {
        hirePaid(matricule, 1400);
        fiche().FP_Societe_.DateDEmbauche = JourDepuisDate(1, 9, 2025);
        fiche().FP_Salaire_.DateDeCloture = JourDepuisDate(31, 1, 2026);
        fiche().FP_Salaire_.DebutPeriodePaie = JourDepuisDate(1, 2, 2026);
        fiche().FP_Salaire_.FinPeriodePaie = JourDepuisDate(28, 2, 2026);
        save();
    }
    for (const auto& [matricule, since] : {std::pair("0001", "01/02/2026"), {"0002", "16/02/2026"}})
        add("SALARIES", {{"Matricule", matricule},
                         {"Horaire mensuel", "104"},
                         {"Entrée dans le poste", since},
                         {"Fin de l'avenant", "28/02/2026"}});
    EXPECT_EQ(run(), 0) << said();
    EXPECT_EQ(asked, "");
    std::vector<std::pair<DayNumber, DayNumber>> amendments;
    for (const F_AVENANT& each : all<F_AVENANT>())
        amendments.emplace_back(each.AV_Debut, each.AV_Fin);
    const DayNumber end = JourDepuisDate(28, 2, 2026);
    EXPECT_THAT(amendments, testing::ElementsAre(std::pair(JourDepuisDate(1, 2, 2026), end),
                                                 std::pair(JourDepuisDate(16, 2, 2026), end)));
    std::map<QString, DayNumber> days;
    for (const F_HST_CHANGEMENT& each : all<F_HST_CHANGEMENT>())
        days[each.SA_Matricule.text().trimmed()] = each.ACH_Date;
    EXPECT_EQ(days["0001"], JourDepuisDate(1, 2, 2026));
    EXPECT_EQ(days["0002"], JourDepuisDate(16, 2, 2026));
}

// He has the days of his former team up to then.
TEST_F(ImportDonnees, AnotherPlanningHasTheDayThatTheUserGives)
{
    const DayNumber monday = JourDepuisDate(16, 2, 2026);
    parametres.procSituation = [](void*, const char* salaries, DayNumber& depuis) {
        EXPECT_THAT(salaries, testing::AnyOf(HasSubstr("0002"), HasSubstr("0003")));
        depuis = JourDepuisDate(16, 2, 2026);
        return true;
    };
    for (const int modele : {41, 42}) {
        F_PARFOR_GHR_PSEM semaine;
        PARFOR_PrepareCleGHRPSEM(semaine, modele);
        semaine.GS_.P_.Libelle = QString("Équipe %1").arg(modele);
        const auto modeles = openFile<F_PARFOR_GHR_PSEM>();
        *modeles = semaine;
        ASSERT_TRUE(written(SCREER(modeles)) && accordePlanningDuModele(semaine, true));
    }
    hirePaid("0002", 2500);
    fiche().FP_Societe_.DateDEmbauche = JourDepuisDate(1, 9, 2025);
    fiche().FP_GHR_CodePAM = codeDuPlanning(41);
    save();
    const auto follows = [&](int modele) {
        file.clear();
        add("S5", {{"Matricule", "0002"}, {"Planning annuel modèle", codeDuPlanning(modele)}});
        EXPECT_EQ(run(), 0) << said();
        DayNumber last = 0;
        for (const F_GHRCAL& semaine : all<F_GHRCAL>()) {
            if (semaine.CL_TypeCalendrier == TypeCalendrier::PlanningSalarie)
                last = std::max(last, semaine.CL_PeriodeFin.get());
        }
        return last;
    };
    EXPECT_EQ(follows(41), 0) << "the same again";
    select("0002");
    fiche().FP_Salaire_.DateDeCloture = JourDepuisDate(31, 1, 2026);
    save();
    EXPECT_EQ(follows(42), addDays(monday, -1));
    // Whoever had none followed the usual week until then.
    hirePaid("0003", 2500);
    fiche().FP_Societe_.DateDEmbauche = JourDepuisDate(1, 9, 2025);
    fiche().FP_Salaire_.DateDeCloture = JourDepuisDate(31, 1, 2026);
    save();
    file.clear();
    add("S5", {{"Matricule", "0003"}, {"Planning annuel modèle", codeDuPlanning(42)}});
    EXPECT_EQ(run(), 0) << said();
    const int first = select("0003");
    DayNumber last = 0;
    for (const F_GHRCAL& semaine : all<F_GHRCAL>()) {
        if (semaine.SA_No_Salarie == first &&
            semaine.CL_TypeCalendrier == TypeCalendrier::PlanningSalarie)
            last = std::max(last, semaine.CL_PeriodeFin.get());
    }
    EXPECT_EQ(last, addDays(monday, -1)) << said();
    writeFile("equipes.csv", "Matricule;Planning annuel modèle\n0002;Équipe 41\n");
    EXPECT_EQ(runWorkbook("S5", QDir::current().filePath("equipes.csv")), 0);
    select("0002");
    EXPECT_EQ(fiche().FP_GHR_CodePAM.text(), codeDuPlanning(41)) << said();
}

// The declaration of the year splits it there, and has one answer for whom the file gives no day.
TEST_F(ImportDonnees, ANewSituationHasTheDayThatTheUserGives)
{
    const DayNumber closed = JourDepuisDate(30, 6, 2026), april = JourDepuisDate(1, 4, 2026);
    static DayNumber answer;
    static QString asked;
    parametres.procSituation = [](void*, const char* salaries, DayNumber& depuis) {
        asked = salaries;
        depuis = answer;
        return true;
    };
    parametres.historiques = 0;
    const auto daysOfChange = [&](const char* matricule, DayNumber since) {
        hirePaid(matricule, 2500);
        fiche().FP_Societe_.DateDEmbauche = JourDepuisDate(1, 9, 2025);
        fiche().FP_InfosDADSU_.StatutCategoriel = 4;
        fiche().FP_Salaire_.DateDeCloture = closed;
        fiche().FP_Salaire_.DebutPeriodePaie = JourDepuisDate(1, 7, 2026);
        fiche().FP_Salaire_.FinPeriodePaie = JourDepuisDate(31, 7, 2026);
        save();
        asked.clear();
        answer = since;
        file.clear();
        add("S3", {{"Matricule", matricule}, {"Statut catégoriel", "1"}});
        EXPECT_EQ(run(), 0) << said();
        EXPECT_THAT(asked.toStdString(), HasSubstr(matricule));
        std::vector<DayNumber> days;
        for (const F_HST_CHANGEMENT& each : all<F_HST_CHANGEMENT>()) {
            if (each.SA_Matricule == matricule && each.ACH_Date >= april) // after his hiring
                days.push_back(each.ACH_Date);
        }
        for (const F_HST_DADSU& each : all<F_HST_DADSU>()) {
            if (each.SA_Matricule == matricule)
                days.push_back(addDays(each.ADU_Date, 1));
        }
        return days;
    };
    using testing::ElementsAre;
    EXPECT_THAT(daysOfChange("0001", april), ElementsAre(april, april));
    EXPECT_THAT(daysOfChange("0002", 0), testing::IsEmpty()) << "it corrects the former one";
}

// His former stay is nowhere else.
TEST_F(ImportDonnees, WhoComesBackKeepsHisFirstStayWithoutHistories)
{
    hirePaid("0001", 2500);
    const DayNumber hired = JourDepuisDate(1, 9, 2025), left = JourDepuisDate(19, 12, 2025);
    fiche().FP_Societe_.DateDEmbauche = hired;
    fiche().FP_Societe_.DateDepart = left;
    save();
    parametres.historiques = 0;
    add("SALARIES", {{"Matricule", "0001"}, {"Date d'embauche", "19/01/2026"}});
    EXPECT_EQ(run(), 0) << said();
    select("0001");
    EXPECT_EQ(fiche().FP_Societe_.DateDEmbauche, JourDepuisDate(19, 1, 2026));
    const auto first = sejourDu(fiche(), left).FP_Societe_;
    EXPECT_EQ(first.DateDEmbauche, hired);
    EXPECT_EQ(first.DateDepart, left);
}

// A file that is corrected and imported again has the absences that were right the first time.
TEST_F(ImportDonnees, AnAbsenceThatComesAgainIsReported)
{
    hirePaid("0001", 2500);
    add("ABSENCES", {{"Matricule", "0001"},
                     {"Nature", "100"}, // of 0100, as a spreadsheet leaves it
                     {"Du", "12/01/2026"},
                     {"Au", "12/01/2026"},
                     {"Nombre", "7"}});
    ASSERT_EQ(run(), 0) << said();
    EXPECT_EQ(report.size(), 1) << said();
    add("ABSENCES", {{"Matricule", "0001"},
                     {"Nature", "0100"},
                     {"Du", "12/01/2026"},
                     {"Au", "12/01/2026"},
                     {"Nombre", "3"}});
    ASSERT_EQ(run(), 0) << said();
    EXPECT_THAT(said(), HasSubstr("connue 1 : Cet événement est déjà enregistré"));
    EXPECT_THAT(said(), HasSubstr("note 2 : Deux absences ont des jours communs"));
    EXPECT_EQ(all<F_GHRSAL>().size(), 2);
    parametres.toujoursCreer = 1;
    ASSERT_EQ(run(), 0) << said();
    EXPECT_EQ(all<F_GHRSAL>().size(), 4);
}

// What would be taken and then lost, or counted twice, is refused.
TEST_F(ImportDonnees, NothingIsAcceptedAndThenLost)
{
    hirePaid("0003", 2500);
    const Cells bonus = {{"Matricule", "0003"},
                         {"Élément", "3"},
                         {"Rubrique ou constante", "310"},
                         {"Valeur", "100"}};
    Cells noZeros = bonus;
    noZeros["Matricule"] = "3";
    const Cells overtime = {
        {"Matricule", "0003"}, {"Nature", "0300"}, {"Du", "12/01/2026"}, {"Au", "12/01/2026"}};
    add("SALARIES", {{"Matricule", "3"}, {"Nom", "ROUX"}});
    add("VALEURS", noZeros);
    add("ABSENCES", overtime);
    ASSERT_EQ(run(), 0) << said();
    EXPECT_THAT(said(), HasSubstr("refus 1 Matricule: Un salarié a ce matricule avec d'autres"));
    EXPECT_THAT(said(), HasSubstr("refus 2 Matricule: Un salarié a ce matricule avec d'autres"));
    EXPECT_THAT(said(), HasSubstr("refus 3 : Il manque le nombre"));
    EXPECT_EQ(all<F_SAL>().size(), 1);
    EXPECT_EQ(all<F_GHRSAL>().size(), 0);

    // Between the closing and the opening, and for whoever is not paid
    for (const Byte etat : {EtatPaie::Cloture, EtatPaie::Parti, EtatPaie::HorsPaie}) {
        select("0003");
        fiche().FP_Salaire_.EtaPaie = etat;
        ASSERT_TRUE(saveSalarie(files()));
        file.clear();
        add("VALEURS", bonus);
        add("LP", {{"Matricule", "0003"}, {"Rubrique", "310"}, {"Montant salarial", "450"}});
        ASSERT_EQ(run(), 0) << said();
        EXPECT_THAT(said(), HasSubstr("refus 1 : Ce salarié n'a pas de bulletin ouvert"));
        EXPECT_THAT(said(), HasSubstr("refus 2 : Ce salarié n'a pas de bulletin ouvert"));
    }
    select("0003");
    fiche().FP_Salaire_.EtaPaie = EtatPaie::ACalculer;
    fiche().FP_Etab_.MiseEnSommeil = 1;
    ASSERT_TRUE(saveSalarie(files()));
    file.clear();
    add("VALEURS", bonus);
    ASSERT_EQ(run(), 0) << said();
    EXPECT_THAT(said(), HasSubstr("refus 1 : Ce salarié est en sommeil"));
}

// As where it is typed, its dates suffice.
TEST_F(ImportDonnees, AnAbsenceWithoutANumberHasTheHoursOfItsDays)
{
    hirePaid("0003", 2500);
    add("ABSENCES",
        {{"Matricule", "0003"}, {"Nature", "0100"}, {"Du", "12/01/2026"}, {"Au", "14/01/2026"}});
    ASSERT_EQ(run(), 0) << said();
    select("0003");
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(400, Element::Nombre), 3 * 7);
}

TEST_F(ImportDonnees, BothAccountsOfAnEmployeeFollowTheOneThatIsGiven)
{
    add("SALARIES", roux); // an IBAN
    ASSERT_EQ(run(), 0) << said();
    const auto account = [this] {
        select("0002");
        const auto& rib = fiche().FP_Banque._CFONB_[0];
        const auto& iban = fiche().FP_Banque_.Sal_[0];
        return (rib.CodeBanque.text() + ' ' + rib.NumeroCompte.text() + ' ' +
                iban.Code_Banque.text() + iban.Code_Guichet.text())
            .trimmed()
            .toStdString();
    };
    EXPECT_EQ(account(), "30006 12345678901 FR7630006000011234567890189");
    file.clear();
    add("SALARIES", {{"Matricule", "0002"}, {"IBAN", "BE68 5390 0754 7034"}, {"BIC", "GEBABEBB"}});
    ASSERT_EQ(run(), 0) << said();
    EXPECT_EQ(account(), "BE68539007547034");
    EXPECT_EQ(fiche().FP_Banque_.Sal_[0].CodePays, "BEL");
    file.clear();
    add("S5", {{"Matricule", "0002"},
               {"Code banque 1", "20041"},
               {"Code guichet 1", "01005"},
               {"Numéro de compte 1", "0500013M026"},
               {"Clé RIB 1", "06"}});
    ASSERT_EQ(run(), 0) << said();
    EXPECT_EQ(account(), "20041 0500013M026 FR1420041010050500013M02606");
    EXPECT_EQ(fiche().FP_Banque_.Sal_[0].CodePays, "FRA");
    EXPECT_THAT(said(), HasSubstr("garde son BIC"));
    EXPECT_EQ(fiche().FP_Election_.College, 2); // no elector before somebody says so
}

// People call both codes "APE"; the former one has a digit less.
TEST_F(ImportDonnees, AnActivityCodeGoesToItsOwnColumn)
{
    const QString csv = QDir::current().filePath("sites.csv");
    const std::tuple<QByteArray, QByteArray, const char*, const char*> cases[] = {
        {"APE;Intitulé", "8121Z;a", "", "8121Z"},
        {"APE;Intitulé", "81.21z;a", "", "8121Z"},
        {"Code NAF;Intitulé", "747Z;a", "747Z", ""},
        {"APE;Code NAF", "7022Z;747Z", "747Z", "7022Z"},
        {"APE;Code NAF", "747Z;7022Z", "747Z", "7022Z"},
        {"APE;Code NAF", "7022Z;7022Z", "", "7022Z"}};
    int code = 90;
    for (const auto& [titles, values, former, current] : cases) {
        writeFile("sites.csv",
                  "Code;" + titles + '\n' + QByteArray::number(code++) + ';' + values + '\n');
        ASSERT_EQ(runWorkbook("ET", csv), 0);
        EXPECT_THAT(said(), HasSubstr("1 fiche créée"));
        const F_ETA site = all<F_ETA>().back();
        EXPECT_EQ(site.ET_APE.text(), former) << values.data();
        EXPECT_EQ(site.ET_CodeNAF2008.text(), current) << values.data();
    }
}

// A sheet for each month, a comment that begins with a quote, merged cells
TEST_F(ImportDonnees, AWorkbookAsPeopleMakeThem)
{
    const QByteArray titles = "Matricule,Élément,Rubrique ou constante,Valeur\n";
    hirePaid("0001", 2000);
    writeFile("Fevrier.csv", titles + "'0001,3,310,100\n,3,310,5\n");
    writeFile("Janvier.csv", titles + "'0001,3,310,999\n'0001,3,320,999\n");
    for (const char* name : {"mois.xlsx", "mois.ods", "mois.xls"}) {
        const QString workbook = QDir::current().filePath(name);
        ASSERT_EQ(QProcess::execute("ssconvert",
                                    {"--merge-to=" + workbook, "Fevrier.csv", "Janvier.csv"}),
                  0);
        EXPECT_EQ(runWorkbook("VALEURS", workbook), 0);
        EXPECT_THAT(said(), HasSubstr("La feuille 2 a les mêmes titres"));
        EXPECT_THAT(said(), HasSubstr("refus 3 Matricule: La ligne n'a pas de matricule"));
        EXPECT_THAT(said(), HasSubstr("2 lignes lues"));
        select("0001");
        ASSERT_TRUE(calculate());
        EXPECT_EQ(cumul(Cumul::Brut), 2100);
    }

    const QString csv = QDir::current().filePath("primes.csv");
    const QString lines = "Matricule;Élément;Rubrique ou constante;Valeur;Note\n"
                          "0001;3;310;200;\n";
    const QString more = lines + "0001;3;310;300;\"solde\n0001;3;310;400;\n";
    for (const QString& text : {more, more + "0001;3;310;400;x\"\n0001;3;310;500;\"y\n"}) {
        writeFile("primes.csv", text.toUtf8());
        EXPECT_EQ(runWorkbook("VALEURS", csv), CodeImportation::NonLancee);
        EXPECT_THAT(said(), HasSubstr(" : un guillemet ouvre cette cellule")) << text.toStdString();
    }
    const QString utf16 = QChar(QChar::ByteOrderMark) + lines;
    const QByteArray forms[] = {
        ("sep=;\n" + lines).toUtf8(),
        QString(lines).replace('\n', '\r').toUtf8(),
        QByteArray(reinterpret_cast<const char*>(utf16.utf16()), utf16.size() * 2),
    };
    for (const QByteArray& text : forms) {
        writeFile("primes.csv", text);
        EXPECT_EQ(runWorkbook("VALEURS", csv), 0);
        EXPECT_THAT(said(), HasSubstr("1 ligne lue : 1 prise en compte"));
    }

    // A cell that was left on the last row of the sheet
    writeFile("primes.csv", lines.toUtf8() + QByteArray(";;;;\n").repeated(100'000) + ";;;;x\n");
    EXPECT_EQ(runWorkbook("VALEURS", csv), 0);
    EXPECT_THAT(said(), HasSubstr("note 3 : "));
    EXPECT_THAT(said(), HasSubstr("1 ligne lue"));
}

// The end of a wording may go; that of a code or a number may not.
TEST_F(ImportDonnees, AWordingThatIsTooLongIsCutAndACodeRefuses)
{
    const QString file = QDir::current().filePath("salaries.csv");
    const auto import = [&](const QByteArray& title, const QByteArray& cell) {
        writeFile("salaries.csv", "Matricule;Nom;Date d'embauche;" + title +
                                      "\n0001;ROUX;02/01/2026;" + cell + "\n");
        ASSERT_EQ(runWorkbook("SALARIES", file), 0);
    };
    import("BIC", "AGRIFRPPXXX99");
    EXPECT_THAT(said(), HasSubstr("refus 2 BIC: Il y a place pour 11 caractères"));
    EXPECT_TRUE(all<F_RENSSAL>().empty());
    import("Emploi", "Conducteur routier longue distance");
    EXPECT_THAT(said(), HasSubstr("« Conducteur routier longue dist »"));
    ASSERT_EQ(all<F_RENSSAL>().size(), 1);
    EXPECT_EQ(all<F_RENSSAL>()[0].FP_Affectation_.EmploiOccupe, "Conducteur routier longue dist");
    // Nothing was cut where nothing is recorded.
    import("Emploi;BIC", "Conducteur routier longue distance;AGRIFRPPXXX99");
    EXPECT_THAT(said(), AllOf(HasSubstr("11 caractères"), Not(HasSubstr("longue dist »"))));
}

// As on the screens, what a changed rule makes meaningless goes or is converted.
TEST_F(ImportDonnees, AChangedRuleKeepsTheMeaningOfWhatTheLineLeavesOut)
{
    add("HS", {{"Numéro", "3"},
               {"Intitulé", "Atelier"},
               {"Unité de fin de calcul", "1"},
               {"Fin de calcul", "21"}});
    add("NA", {{"Code", "0990"}, {"Intitulé", "Astreinte"}, {"Nombre par jour", "1"}});
    ASSERT_EQ(run(), 0) << said();
    ASSERT_EQ(report.size(), 1) << said();
    EXPECT_EQ(all<F_PARFOR_GHR_PHS>().back().GH_.GHR_ParametresHS_.JourSemaineCalcul, 21);

    file.clear();
    add("HS", {{"Numéro", "3"}, {"Unité de fin de calcul", "0"}});
    add("NA", {{"Code", "0990"}, {"Options", "2"}});
    ASSERT_EQ(run(), 0) << said();
    EXPECT_EQ(all<F_PARFOR_GHR_PHS>().back().GH_.GHR_ParametresHS_.JourSemaineCalcul, 3);
    const auto natures = all<F_GHR>();
    const auto nature = std::ranges::find(natures, ShortString<4>("0990"), &F_GHR::NE_Code);
    ASSERT_NE(nature, natures.end());
    EXPECT_EQ(nature->NE_NombreParJour, 0);
}

// Boxes of the screens that a line gives as a list or as a word
TEST_F(ImportDonnees, ALineTicksTheBoxesOfItsScreen)
{
    add("A1", {{"Code", "PONT"}, {"Intitulé", "Pont"}, {"Demande les affectations", "2 3"}});
    add("MS", {{"Numéro", "8"}, {"Intitulé", "Matin"}, {"Jours fermés non travaillés", "N"}});
    add("CO", {{"Code", "PRIX"},
               {"Type", "4"},
               {"Intitulé", "Prix"},
               {"Valeur 1", "7,5"},
               {"Valeur 1 monétaire", "Oui"}});
    add("CG", {{"Compte", "641903"}, {"Intitulé", "Essai"}});
    add("PA", {{"Numéro", "1"},
               {"Intitulé", "Chantiers"},
               {"Forme des codes", "EEEE"},
               {"Cadrage des codes", "1"},
               {"Remplir E des codes", "0"}});
    add("CE", {{"Établissement", "1"}, {"Caisse", "1"}});
    add("ET", {{"Code", "7"}, {"Pays", "BEL"}, {"Télécopie", "0241000000"}});
    add("EC", {{"Journal", "PAI"},
               {"Pièce", "1"},
               {"Compte", "641903"},
               {"Cumuls", "BRUT"},
               {"Axes", "1 3"}});
    ASSERT_EQ(run(), 0) << said();
    EXPECT_EQ(report.size(), 1) << said();
    const auto assignments = all<F_GHRTAB>();
    const auto pont = std::ranges::find(assignments, QString("Pont"),
                                        [](const F_GHRTAB& e) { return e.GT_Intitule.text(); });
    ASSERT_NE(pont, assignments.end());
    EXPECT_EQ(pont->GT_Sequence, 0b0110);
    // Employees take the planning of that model.
    EXPECT_TRUE(readTableTemps(TableTemps::Plannings, "0008"));
    const auto week = all<F_PARFOR_GHR_PSEM>().back().GS_.P_;
    EXPECT_EQ(week.Jour_Ferie, 1); // as on the screen
    EXPECT_EQ(week.Jour_Ferme, 0);
    const auto constants = all<F_CST>();
    const auto price = std::ranges::find(constants, QString("Prix"),
                                         [](const F_CST& e) { return e.CT_Intitule.text(); });
    ASSERT_NE(price, constants.end());
    EXPECT_TRUE(price->CT_Constante1.flags & OperandeMonetaire);
    const TMasqueCode chantiers = all<F_PLAN>().back().PLAN_Format_;
    EXPECT_EQ(chantiers.Forme, "EEEE");
    EXPECT_EQ(chantiers.Justification, 1);
    EXPECT_EQ(chantiers._Numerique, '0');
    EXPECT_EQ(all<F_ETA>().back().ET_Adr.Pays, "BEL");
    EXPECT_EQ(all<F_ETA>().back().ET_Adr.Fax, "0241000000");
    // As one that is typed, it owes no tax on wages, and its leave ends with the company's.
    const F_ETA site = all<F_ETA>().back();
    EXPECT_TRUE(site.ET_TaxeSurSalaire && site.ET_AssujTaxeProf && site.ET_AssujFormationProf);
    EXPECT_EQ(site.ET_ClotureConges[0], moisClotureNonDefini);
    // It pays its funds.
    const auto fundsOf = [copies = all<F_ETC>()](const QString& site) {
        return std::ranges::count(copies, site,
                                  [](const F_ETC& e) { return e.ET_Code.text().trimmed(); });
    };
    EXPECT_EQ(fundsOf("7"), 1);
    const auto axes = lisModeles(owner().files()).back().lignes[0].selection.SE_Axes;
    EXPECT_TRUE(axes.test(0) && !axes.test(1) && axes.test(2));
}

TEST_F(ImportDonnees, AnEntryThatItsJournalHasIsNotAddedAgain)
{
    const auto entry = [this](const char* account) {
        add("EC", {{"Journal", "PAI"},
                   {"Pièce", "1"},
                   {"Compte", account},
                   {"Libellé", "Brut"},
                   {"Cumuls", "BRUT"}});
    };
    for (const char* account : {"641901", "421901", "421902"})
        add("CG", {{"Compte", account}, {"Intitulé", "Essai"}});
    entry("641901");
    add("CA", {{"Plan", "0"}, {"Section", "POSE"}, {"Intitulé", "Pose"}});
    add("ES", {{"Section", "POSE"}, {"Part", "600"}});
    entry("421901");
    ASSERT_EQ(run(), 0) << said();
    EXPECT_THAT(said(), HasSubstr("Les parts analytiques de 64190100 font 600 %"));
    const std::size_t count = lisModeles(owner().files()).size();
    // One line was corrected: the other would be counted twice.
    file.clear();
    entry("641901");
    entry("421902");
    ASSERT_EQ(run(), 0) << said();
    EXPECT_THAT(said(), HasSubstr("refus 2 : Le journal a déjà cette écriture"));
    EXPECT_EQ(lisModeles(owner().files()).size(), count);
}

// An amount given twice, in one line or by a block that was pasted twice
TEST_F(ImportDonnees, AFileBooksNothingTwice)
{
    for (const char* account : {"641901", "421901"})
        add("CG", {{"Compte", account}, {"Intitulé", "Essai"}});
    const QByteArray accounts = file;
    const auto amounts = [this] {
        std::vector<std::pair<QString, std::size_t>> found;
        const PieceEcriture last = lisModeles(owner().files()).back();
        for (const LigneEcriture& line : last.lignes)
            found.emplace_back(line.ecriture.EG_CompteGeneral.text().trimmed(),
                               line.montants.size());
        return found;
    };
    const std::vector<std::pair<QString, std::size_t>> once{{"64190100", 2}, {"42190100", 1}};
    for (const char* piece : {"1", "2"}) { // the second block, as another piece or the same
        parametres.remplaceVentilations = 1;
        file = accounts;
        for (const char* each : {"1", piece}) {
            add("EC",
                {{"Journal", "PAI"}, {"Pièce", each}, {"Compte", "641901"}, {"Cumuls", "BRUT"}});
            add("EM", {{"Type", "0"}, {"Élément", "310"}, {"Ajouté", "O"}});
            add("EC",
                {{"Journal", "PAI"}, {"Pièce", each}, {"Compte", "421901"}, {"Cumuls", "BRUT"}});
        }
        ASSERT_EQ(run(), 0) << said();
        EXPECT_EQ(report.filter("Une autre ligne du fichier donne déjà").size(), 3) << said();
        EXPECT_EQ(amounts(), once);
    }

    parametres.remplaceVentilations = 0;
    file.clear();
    add("EC", {{"Journal", "PAI"}, {"Pièce", "1"}, {"Compte", "421901"}, {"Rubriques", "310"}});
    add("EM", {{"Type", "0"}, {"Élément", "0310"}, {"Ajouté", "O"}});
    add("EM", {{"Type", "1"}, {"Élément", "310"}, {"Ajouté", "O"}}); // which has a single amount
    add("EM", {{"Type", "2"}, {"Élément", "BRUT"}, {"Ajouté", "O"}});
    add("EM", {{"Type", "2"}, {"Élément", "BRUT"}});
    ASSERT_EQ(run(), 0) << said();
    EXPECT_EQ(report.filter("a déjà cette rubrique").size(), 2) << said();
    EXPECT_EQ(report.filter("a déjà ce cumul").size(), 1) << said();
    EXPECT_EQ(amounts(), (std::vector<std::pair<QString, std::size_t>>{{"42190100", 2}}));
}

// A mistyped line does not take the models that the journal had.
TEST_F(ImportDonnees, ARefusedEntryLeavesItsJournalAsItWas)
{
    const auto entry = [this](const char* journal, const char* account) {
        add("EC", {{"Journal", journal}, {"Pièce", "1"}, {"Compte", account}, {"Cumuls", "BRUT"}});
    };
    const auto lines = [this] {
        std::vector<std::pair<QString, std::size_t>> found; // the account, and its amounts
        for (const PieceEcriture& piece : lisModeles(owner().files())) {
            for (const LigneEcriture& line : piece.lignes)
                found.emplace_back(line.ecriture.EG_CompteGeneral.text().trimmed(),
                                   line.montants.size());
        }
        return found;
    };
    add("CG", {{"Compte", "641901"}, {"Intitulé", "Essai"}});
    entry("PAI", "641901");
    ASSERT_EQ(run(), 0) << said();
    const auto before = lines();
    ASSERT_FALSE(before.empty());

    parametres.remplaceVentilations = 1;
    file.clear();
    add("EC", {{"Journal", "PAI"}, {"Pièce", "1"}, {"Compte", "641901"}, {"Cumuls", "BRUTE"}});
    ASSERT_EQ(run(), 0) << said();
    EXPECT_THAT(said(), HasSubstr("refus 1"));
    EXPECT_EQ(lines(), before);

    for (const auto& [journal, account] : {std::pair("PAI", "999999"), {"", "641901"}}) {
        file.clear();
        entry("PAI", "641901");
        entry(journal, account);
        add("EM", {{"Type", "2"}, {"Élément", "BRUT"}});
        ASSERT_EQ(run(), 0) << said();
        EXPECT_THAT(said(), HasSubstr("refus 3 : Cette ligne doit suivre")) << said();
        EXPECT_EQ(lines(), before);
    }
}

TEST_F(ImportDonnees, AFileThatWasCutSaysSo)
{
    hirePaid("0001", 2500);
    add("VALEURS", {{"Matricule", "0001"},
                    {"Élément", "3"},
                    {"Rubrique ou constante", "310"},
                    {"Valeur", "450"}});
    ASSERT_EQ(run(), 0);
    EXPECT_THAT(said(), testing::Not(HasSubstr("coupé")));
    file.truncate(file.indexOf("450") + 2);
    ASSERT_EQ(run(), 0);
    EXPECT_THAT(said(), HasSubstr("note 1 : Le fichier s'arrête au milieu"));
}

// They have no key that tells two of a day apart, so two lines of one file are two records.
TEST_F(ImportDonnees, AFeeOrAWishThatComesAgainIsNotCountedTwice)
{
    hirePaid("0001", 2500);
    const auto fee = [this](const char* amount) {
        add("HO", {{"Établissement", parametresSociete().ET_Etablissement},
                   {"Date", "15/01/2026"},
                   {"Bénéficiaire", "AVOCAT"},
                   {"Honoraires", amount}});
    };
    const auto wish = [this](const char* reason) {
        add("FV", {{"Salarié", "0001"}, {"Date", "15/01/2026"}, {"Justification", reason}});
    };
    add("BN", {{"Code", "AVOCAT"}, {"Nom", "MARTIN"}});
    fee("500");
    fee("500");
    wish("Anglais");
    ASSERT_EQ(run(), 0) << said();
    EXPECT_EQ(all<F_HONO>().size(), 2u) << said();
    EXPECT_EQ(all<F_SOUHAIT>().size(), 1u) << said();
    EXPECT_EQ(all<F_BEN>().at(0).BN_Nom, "MARTIN");
    ASSERT_EQ(run(), 0) << said();
    EXPECT_EQ(all<F_HONO>().size(), 2u) << said();
    EXPECT_EQ(all<F_SOUHAIT>().size(), 1u) << said();
    EXPECT_EQ(report.filter("est déjà enregistrée").size(), 3) << said();

    file.clear();
    fee("550");
    wish("Allemand");
    ASSERT_EQ(run(), 0) << said();
    EXPECT_EQ(all<F_HONO>().size(), 3u);
    EXPECT_EQ(report.filter("celle-ci s'y ajoute").size(), 2) << said();
}

TEST_F(ImportDonnees, TheDeductiblePartOfACostFollowsItsAmountUnlessItIsGiven)
{
    hirePaid("0001", 2500);
    for (const auto& [list, cells] : linesOfACompany())
        add(list, cells);
    ASSERT_EQ(run(), 0) << said();
    const auto partOf = [this](const char* amount, const char* part) {
        file.clear();
        add("FK", {{"Stage", "SOUDURE"},
                   {"Nature", "COURS"},
                   {"Montant prévu", amount},
                   {"Part déductible", part},
                   {"Financement", "003"},
                   {"Financeur", "002"}});
        EXPECT_EQ(run(), 0) << said();
        return double(all<F_STAGENATURESCOUTS>().back().SNC_MontantDeductible);
    };
    EXPECT_EQ(partOf("600", "600"), 600);
    EXPECT_EQ(partOf("800", ""), 800);
    EXPECT_EQ(partOf("800", "300"), 300);
    EXPECT_EQ(partOf("900", ""), 300);
    EXPECT_EQ(partOf("200", ""), 200);
}

// As on their screens, what a line leaves out comes from its session or its nature, and what it
// gives stands.
TEST_F(ImportDonnees, TheDetailsOfASessionAreThoseOfItsScreen)
{
    hirePaid("0001", 2500);
    for (const auto& [list, cells] : linesOfACompany())
        add(list, cells);
    ASSERT_EQ(run(), 0) << said();
    file.clear();
    add("FY", {{"Salarié", "0001"}, {"Session", "SOUD1"}, {"Année", "2027"}, {"Heures", "3"}});
    add("FX", {{"Salarié", "0001"}, {"Session", "SOUD1"}, {"Du", "12/01/2026"}, {"Heures", "28"}});
    add("F7", {{"Code", "REPAS"}, {"Intitulé", "Repas"}, {"Regroupement", "PEDA"}});
    add("FN", {{"Session", "SOUD1"},
               {"Nature", "REPAS"},
               {"Montant réel", "300"},
               {"Financement", "003"},
               {"Financeur", "002"},
               {"Collectif", "O"},
               {"Déductible", "O"}});
    ASSERT_EQ(run(), 0) << said();
    EXPECT_THAT(said(), HasSubstr("0 refusée"));
    const auto framework = formationDe("SOUD1").FO_CadreFonctionnement;
    EXPECT_EQ(all<F_PARTICCONVENTIONS>().back().PTC_CadreFonctionnement, framework);
    EXPECT_EQ(all<F_PARTICCONVENTIONS>().back().PTC_NbHeuresAbsenceSociete, 3);
    EXPECT_EQ(all<F_PARTICDATESSESSIONS>()[0].PDS_NbHeuresAbsenceSociete, 28);
    const F_FORMNATURESCOUTS cost = all<F_FORMNATURESCOUTS>().back();
    EXPECT_EQ(std::tuple(cost.FNC_TypeIndColl, cost.FNC_Deductible), std::tuple(1, 1));
    EXPECT_EQ(cost.FNC_MontantReelDeductible, 300);
}

TEST_F(ImportDonnees, AParticipantIsAbsentOnceForAllHisSession)
{
    hirePaid("0001", 2500);
    for (auto [list, cells] : linesOfACompany()) {
        if (list == "FS") {
            cells["Nature d'absence"] = "0500";
            cells["Statut des absences"] = "1";
        }
        if (list != "FJ")
            add(list, cells);
    }
    ASSERT_EQ(run(), 0) << said();

    // Again, once it is in his time, then before.
    file.clear();
    add("FP", {{"Salarié", "0001"}, {"Session", "SOUD1"}});
    for (const Byte statut : {absencePriseEnCompte, Byte(0)}) {
        const auto absences = openFile<F_ABSENCE_PARTIC>();
        ASSERT_TRUE(hasRecord(SPREMIERE(absences, 1)));
        absences->AB_Statut = statut;
        ASSERT_TRUE(written(SMODIFIER(absences)));
        ASSERT_EQ(run(), 0) << said();
        ASSERT_EQ(all<F_ABSENCE_PARTIC>().size(), 1);
        const F_ABSENCE_PARTIC absence = all<F_ABSENCE_PARTIC>()[0];
        EXPECT_EQ(absence.NE_CodeNature, "0500");
        EXPECT_EQ(absence.AB_PeriodeFin - absence.AB_PeriodeDebut, 1);
        EXPECT_EQ(absence.AB_Statut, statut);
        EXPECT_EQ(absence.PDS_IdDateSession, all<F_PARTICDATESSESSIONS>()[0].IdParticDatesSessions);
    }
}

TEST_F(ImportDonnees, WhatExistsIsKeptWithAllThatBelongsToIt)
{
    const auto lines = linesOfACompany();
    for (const auto& [list, cells] : lines)
        add(list, cells);
    hirePaid("0001", 2500);
    ASSERT_EQ(run(), 0) << said();
    const auto kept = [this] {
        return std::tuple(all<F_GROUPEBMOD>(), all<F_ACTION>(), all<F_COTMOD>(), all<F_BNSMOD>());
    };
    const auto before = kept();
    const auto details = all<F_ACTE>().size();
    parametres.mode = ModeImportation::Conserve;
    file.clear();
    add("GP", {{"Code", "AUTRE"}, {"Intitulé", "Autre"}, {"Constantes", "BRUT"}});
    add("MG", {{"Modèle", "9"}, {"Groupe", "AUTRE"}});
    add("ML", {{"Modèle", "9"}, {"Rubrique", "399"}, {"Montant salarial", "77"}});
    add("DA", {{"Action", "ALERTE"}, {"Cible", "2"}, {"Code", "310"}, {"Intitulé", "Autre titre"}});
    ASSERT_EQ(run(), 0) << said();
    EXPECT_TRUE(kept() == before) << said();
    EXPECT_THAT(said(), HasSubstr("refus 2 : Cette fiche existe déjà"));
    EXPECT_THAT(said(), HasSubstr("refus 3 : Cette fiche existe déjà"));
    EXPECT_EQ(all<F_ACTE>().size(), details + 1);
}

TEST_F(ImportDonnees, ThePayMadeElsewhereCompletesTheYear)
{
    hirePaid("0001", 2500);
    const auto yearOf = [this](int cumul) {
        select("0001");
        const F_CUMSAL* line = CSAL_X_Lire_Cum_sal(Get_PCumulSalarie(owner()), cumul);
        return line ? double(line->VB_.ValeurCum_.Annee) : 0;
    };
    add("LB", {{"Matricule", "0001"}, {"Rubrique", "310"}, {"Salarial de l'année", "1000"}});
    ASSERT_EQ(run(), 0) << said();
    EXPECT_EQ(report.size(), 1) << said();
    EXPECT_EQ(yearOf(Cumul::Brut), 1000);
    // It replaces what was there.
    ASSERT_EQ(run(), 0) << said();
    EXPECT_EQ(yearOf(Cumul::Brut), 1000);

    file.clear();
    add("HR", {{"Matricule", "0001"},
               {"Date", "31/12/2025"},
               {"Rubrique", "310"},
               {"Montant salarial", "70"}});
    add("HR", {{"Matricule", "0001"},
               {"Date", "28/02/2026"},
               {"Rubrique", "310"},
               {"Montant salarial", "70"}});
    ASSERT_EQ(run(), 0) << said();
    EXPECT_THAT(said(), HasSubstr("refus 2"));
    ASSERT_EQ(all<F_HBNS>().size(), 1);
    EXPECT_EQ(all<F_HBNS>()[0].HB_Montant, 70);
    EXPECT_EQ(yearOf(Cumul::Brut), 1000); // another year

    // A second payslip of that day is one of its own.
    file.clear();
    add("HR", {{"Matricule", "0001"},
               {"Date", "31/12/2025"},
               {"Rubrique", "310"},
               {"Montant salarial", "30"},
               {"Rang du bulletin", "1"}});
    ASSERT_EQ(run(), 0) << said();
    EXPECT_EQ(all<F_HAFF>().size(), 2);
    ASSERT_EQ(all<F_HBNS>().size(), 2);
    EXPECT_EQ(all<F_HBNS>()[0].HB_Montant + all<F_HBNS>()[1].HB_Montant, 100);
}

// It was dated in the open month, or given to a namesake.
TEST_F(ImportDonnees, ImportedPastPayThatIsDeletedLeavesNothing)
{
    setParameters([](F_PAI& pai) { pai.PP_MoisEnCours = 6; });
    hirePaid("0001", 2500);
    fiche().FP_Societe_.DateDEmbauche = fiche().FP_Contrat_.DateDebutt = JourDepuisDate(1, 1, 2026);
    PayrollCompany::save();
    const auto pay = [this] {
        select("0001");
        EXPECT_TRUE(calculate());
        std::map<int, double> amounts;
        for (const F_COTSAL* line : Get_PBulletinSalarie(files()).lignes<F_COTSAL>()) {
            amounts[line->CB_Numero] = value(line->CB_Numero);
            amounts[-line->CB_Numero] = value(line->CB_Numero, Element::MontantPatronal);
        }
        amounts[0] = cumul(Cumul::NetAPayer);
        std::erase_if(amounts, [](const auto& each) { return each.second == 0; });
        return amounts;
    };
    const auto before = pay();
    const auto give = [this](const char* list, Cells cells) {
        cells.insert({{"Matricule", "0001"}, {"Date", "05/06/2026"}});
        add(list, cells);
    };
    give("HR", {{"Rubrique", "2200"},
                {"Base", "9000"},
                {"Montant salarial", "621"},
                {"Montant patronal", "770"},
                {"Plafond", "20025"},
                {"Base de cotisation", "9000"}});
    give("HR", {{"Rubrique", "310"}, {"Montant salarial", "500"}});
    give("HC", {{"Constante", "BRUT"}, {"Valeur", "9000"}});
    ASSERT_EQ(run(), 0) << said();
    EXPECT_NE(pay(), before);

    ASSERT_EQ(all<F_HAFF>().size(), 1);
    DonneesDePaie donnees;
    SalarieEnPaie salarie(owner(), donnees);
    ASSERT_TRUE(found(ChercheSalarie(salarie.salarie, "0001")));
    EXPECT_EQ(supprimeBulletinRepris(salarie, all<F_HAFF>()[0]), std::nullopt);
    EXPECT_EQ(all<F_HAFF>().size() + all<F_HCOT>().size() + all<F_HBNS>().size() +
                  all<F_HCUM>().size(),
              0);
    select("0001");
    EXPECT_EQ(fiche().FP_Salaire_.Clot & IndicateurCloture::DejaCloture, 0);
    EXPECT_EQ(pay(), before);
}

// The general reduction is counted over the year: without what the other program has deducted, the
// first payslip would deduct it all again.
TEST_F(ImportDonnees, AReductionThatWasHadElsewhereIsNotHadTwice)
{
    const auto parametres = openFile<F_PAI>();
    ASSERT_TRUE(hasRecord(SPREMIERE(parametres, 1)));
    parametres->PP_MoisEnCours = 6;
    ASSERT_TRUE(written(SMODIFIER(parametres)));
    SocieteCourante->ChargeParametres();
    hirePaid("0001", 2000);
    fiche().FP_Societe_.DateDEmbauche = fiche().FP_Contrat_.DateDebutt = JourDepuisDate(1, 1, 2026);
    PayrollCompany::save();
    const auto reduction = [this] {
        select("0001");
        EXPECT_TRUE(calculate());
        return value(7600, Element::MontantPatronal) + value(7610, Element::MontantPatronal);
    };
    const double month = reduction();
    ASSERT_LT(month, -100);
    const auto give = [this](const char* list, Cells cells) {
        cells.insert({{"Matricule", "0001"}, {"Date", "31/05/2026"}});
        add(list, cells);
    };
    give("HC", {{"Constante", "BRUT"}, {"Valeur", "10000"}});
    give("HC", {{"Constante", "H_PAYEES"}, {"Valeur", "758,35"}});
    ASSERT_EQ(run(), 0) << said();
    EXPECT_NEAR(reduction(), 6 * month, 2);
    file.clear();
    give("HR", {{"Rubrique", "7600"}, {"Montant patronal", QString::number(5 * month, 'f', 2)}});
    ASSERT_EQ(run(), 0) << said();
    EXPECT_EQ(report.size(), 1) << said();
    EXPECT_NEAR(reduction(), month, 2);
}

// With the base alone, the next payslip would give back what was paid on it.
TEST_F(ImportDonnees, APastContributionComesWithItsCeiling)
{
    hirePaid("0001", 2500);
    fiche().FP_Salaire_.RegulSystematique = 1;
    save();
    Cells month = {{"Matricule", "0001"},
                   {"Date", "31/12/2025"},
                   {"Rubrique", "2200"},
                   {"Base", "2500"},
                   {"Plafond", "3925"}};
    add("HR", month);
    month["Base de cotisation"] = "2500";
    add("HR", month);
    ASSERT_EQ(run(), 0) << said();
    EXPECT_THAT(said(), HasSubstr("refus 1 : Il manque le plafond"));
    const auto lines = all<F_HCOT>();
    ASSERT_EQ(std::ranges::count_if(lines, [](const F_HCOT& line) { return line.HC_Base != 0; }),
              1);
    // Or the next one would give back what was paid on a base that four ceilings limit.
    EXPECT_EQ(lines[0].HC_.Rapport_TB, 4 * 3925);
    // It is of last year: this one's payslips are not to be regularised on it.
    select("0001");
    EXPECT_EQ(Get_PBulletinSalarie(files()).LireLigne<F_COTSAL>(2200)->CB_Rub_.Assiette, 0);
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

TEST_F(ImportDonnees, ANumberGivenToTwoPeopleDoesNotMakeOneOfThem)
{
    add("SALARIES", roux);
    add("SALARIES", {{"Matricule", "0002"}, {"Nom", "ROUX"}, {"Prénom", "Paul"}});
    add("SALARIES", {{"Matricule", "0002"}, {"Emploi", "Soudeuse"}});
    EXPECT_EQ(run(), 0);
    EXPECT_THAT(said(), HasSubstr("refus 2 : Une autre ligne donne ce matricule à ROUX."));
    select("0002");
    EXPECT_EQ(fiche().FP_Identite_.Prenom.text(), u"Éloïse");
    EXPECT_EQ(fiche().FP_Affectation_.EmploiOccupe.text(), u"Soudeuse");
}

TEST_F(ImportDonnees, TheSameHiringDateKeepsTheDeparture)
{
    hirePaid("0001", 2500);
    const DayNumber departure = JourDepuisDate(20, 1, 2026);
    fiche().FP_Societe_.DateDepart = departure;
    save();
    add("SALARIES",
        {{"Matricule", "0001"}, {"Date d'embauche", "01/01/2026"}, {"Emploi", "Soudeur"}});
    EXPECT_EQ(run(), 0);
    select("0001");
    EXPECT_EQ(fiche().FP_Affectation_.EmploiOccupe, "Soudeur");
    EXPECT_EQ(fiche().FP_Societe_.DateDepart, departure);
}

TEST_F(ImportDonnees, WhoeverIsAboveTheUsersLevelIsRefused)
{
    hirePaid("0001", 2500);
    fiche().FP_Identite_.Confidentialite = 3;
    ASSERT_TRUE(saveSalarie(files()));
    constexpr int importer = 11705;
    const RightsTable former = std::exchange(currentRights(), {});
    currentRights().set(importer, std::uint16_t(allRights & ~(1 << 3)));
    add("SALARIES", {{"Matricule", "0001"}, {"Emploi", "Soudeur"}});
    add("VALEURS", {{"Matricule", "0001"},
                    {"Élément", "3"},
                    {"Rubrique ou constante", "310"},
                    {"Valeur", "100"}});
    add("ABSENCES", {{"Matricule", "0001"}, {"Nature", "0100"}});
    add("SALARIES", roux);
    EXPECT_EQ(run(), 0);
    currentRights() = former;
    EXPECT_EQ(said().find("refus 4"), std::string::npos);
    for (const char* line : {"1", "2", "3"})
        EXPECT_THAT(said(), HasSubstr("refus " + std::string(line) +
                                      " Matricule: Vous n'avez pas le droit"));
}

// What the pages of the record keep from the user, an import does not let him change either.
TEST_F(ImportDonnees, AColumnNeedsTheRightToItsPage)
{
    hirePaid("0001", 2500);
    fiche().FP_Identite_.Confidentialite = 5;
    ASSERT_TRUE(saveSalarie(files()));
    constexpr int changeLevel = 11799;
    const RightsTable former = std::exchange(currentRights(), {});
    for (const int right :
         {droitDePage(PageSalarie::Salaire), droitDePage(PageSalarie::Banque), changeLevel})
        currentRights().set(right, noRights);
    const Cells change{{"Matricule", "0001"},
                       {"Emploi", "Soudeur"},
                       {"Salaire", "9999"},
                       {"IBAN", "FR7630006000011234567890189"}};
    add("SALARIES", change);
    add("SALARIES", change);
    add("S1", {{"Matricule", "0001"}, {"Confidentialité", "0"}});
    add("S1", {{"Matricule", "0001"}, {"Confidentialité", "5"}, {"Badge", "77"}});
    EXPECT_EQ(run(), 0);
    EXPECT_EQ(report.filter("pas accès à la page").size(), 2) << said();
    EXPECT_THAT(said(), HasSubstr("refus 3 Confidentialité"));
    select("0001");
    EXPECT_EQ(fiche().FP_Affectation_.EmploiOccupe, "Soudeur");
    EXPECT_EQ(fiche().FP_NumeroDeBadge, "77");
    EXPECT_EQ(cumulOnFile(Cumul::SalaireMensuel), 2500);
    EXPECT_TRUE(fiche().FP_Banque_.Sal_[0].NoCompte.isBlank());
    EXPECT_EQ(fiche().FP_Identite_.Confidentialite, 5);

    // Every column has its page. That of the first one is free.
    for (int page = PageSalarie::Coordonnees; page <= PageSalarie::Temps; ++page)
        currentRights().set(droitDePage(page), noRights);
    file.clear();
    QStringList columns;
    static const QRegularExpression ofEmployees("^(SALARIES|S\\d)$");
    for (const ListeImport& list : readImportFormat(dataFolder() + "imports/STANDARD.txt")) {
        if (!ofEmployees.match(list.code).hasMatch())
            continue;
        Cells cells;
        for (const ListeImport::Champ& champ : list.champs)
            cells[champ.titre] = "1";
        cells.erase("Matricule");
        for (const auto& [title, cell] : cells)
            columns << title;
        cells["Matricule"] = "0001";
        add(list.code, cells);
    }
    run();
    currentRights() = former;
    const QString refused = report.filter("pas accès à la page").join('\n');
    columns.removeIf(
        [&](const QString& title) { return refused.contains(' ' + title.left(40) + ": "); });
    columns.removeDuplicates();
    EXPECT_THAT(columns,
                UnorderedElementsAre(
                    "Civilité", "Nom", "Nom de naissance", "Prénom", "Second prénom",
                    "Prénom d'usage", "Surnom", "Date de naissance", "Date de naissance connue",
                    "Rang de naissance", "Commune de naissance", "Code de la commune de naissance",
                    "Département de naissance", "Pays de naissance", "Numéro de sécurité sociale",
                    "Clé", "Situation familiale", "Enfants", "Nationalité",
                    "Numéro de carte de séjour", "Expiration de la carte de séjour",
                    "Carte de séjour délivrée par", "Badge", "Confidentialité"));
}

// Importing needs the right of the list that a line would change.
TEST_F(ImportDonnees, WhoeverMayOnlyImportChangesNothing)
{
    hirePaid("0001", 2500);
    auto lines = linesOfACompany();
    for (const char* list : {"VALEURS", "ABSENCES", "EV", "PT", "LB", "CM", "HR", "HC"})
        lines.push_back({list, {{"Matricule", "0001"}}});
    for (const auto& [list, cells] : lines)
        add(list, cells);
    ASSERT_EQ(run(), 0) << said();

    const RightsTable former = std::exchange(currentRights(), {});
    for (const auto& [key, text] : readFunctionSource(dataFolder() + "rights"))
        currentRights().set(Fonction{key, text}.number(), noRights);
    for (const bool employees : {false, true}) {
        constexpr int importEmployees = 11705;
        currentRights().set(importEmployees, employees ? allRights : noRights);
        EXPECT_EQ(run(), 0);
        // The numbers with the funds are free.
        for (std::size_t i = 0; i < lines.size(); ++i) {
            const QString refusal = QString("refus %1 ").arg(i + 1);
            const QStringList ofLine = report.filter(refusal).filter("pas le droit");
            EXPECT_EQ(ofLine.isEmpty(), lines[i].first == "NR") << lines[i].first.toStdString();
        }
    }
    currentRights() = former;
}

TEST_F(ImportDonnees, TheModelWorkbooksAreImportedAlikeFromEachFormat)
{
    std::vector<F_RENSSAL> first;
    for (const char* suffix : {"xlsx", "xls", "ods"}) {
        ASSERT_EQ(runModel("SALARIES", "Salariés", suffix), 0) << said();
        EXPECT_THAT(said(), HasSubstr("3 lignes lues"));
        EXPECT_EQ(report.size(), 1) << said();
        auto staff = all<F_RENSSAL>();
        for (F_RENSSAL& each : staff)
            each.FP_ModiFiche_ = {};
        first = first.empty() ? staff : first;
        EXPECT_EQ(staff, first) << suffix;
    }
    ASSERT_EQ(first.size(), 3);
    EXPECT_EQ(first[0].SA_Matricule, "0101");
    EXPECT_EQ(first[0].FP_Naissance_.Date, JourDepuisDate(2, 1, 1944));
    EXPECT_EQ(first[0].FP_Adr_.CodePostal, "01000");
    select("0101");
    EXPECT_EQ(cumulOnFile(Cumul::SalaireMensuel), 2450.5);

    hirePaid("0009", 2000);
    EXPECT_EQ(runModel("VALEURS", "Valeurs des bulletins", "ods"), 0) << said();
    select("0009");
    ASSERT_TRUE(calculate());
    EXPECT_EQ(cumul(Cumul::Brut), 2450);
}

TEST_F(ImportDonnees, AWorkbookNamesAChoiceAsItsScreenDoes)
{
    const auto import = [this](const QString& list, const QString& cells) {
        writeFile("choix.csv", ("Matricule;" + cells).toUtf8());
        EXPECT_EQ(runWorkbook(list, QDir::current().filePath("choix.csv")), 0);
        return said();
    };
    hirePaid("0001", 2000);
    import("S1", "Situation familiale\n0001;mariée\n");
    import("S3", "Mode de paiement;Statut catégoriel;Travailleur handicapé\n"
                 "0001;CHÈQUE;4;oui\n");
    import("S6",
           "Catégorie d'effectif DUCS;Assujettissement à l'assurance chômage\n0001;Ouvrier;02\n");
    select("0001");
    EXPECT_EQ(fiche().FP_Famille_.Situation, 1);
    EXPECT_EQ(fiche().FP_Salaire_.ModeDePayement, 1);
    EXPECT_EQ(fiche().FP_InfosDADSU_.StatutCategoriel, 3) << "04 - Non-cadre";
    EXPECT_EQ(fiche().FP_Handicape_.Travailleur, 1);
    EXPECT_EQ(fiche().FP_DUCS_CategorieEffectifs, 1);
    EXPECT_EQ(fiche().FP_AssujettissementAssedic, 1);
    EXPECT_THAT(import("S3", "Mode de paiement\n0001;Chèques\n"),
                HasSubstr("refus 2 Mode de paiement: Écrivez un de ces choix : Virement, Chèque"));

    import("VALEURS", "Élément;Rubrique ou constante;Valeur\n0001;Montant;310;450\n");
    select("0001");
    ASSERT_TRUE(calculate());
    EXPECT_EQ(cumul(Cumul::Brut), 2450);

    // Whoever is paid by the hour
    import("SALARIES", "Nom;Date d'embauche;Modèle de bulletin;Salaire;Type de salaire\n"
                       "0002;ROUX;01/01/2026;1;12,80;Horaire\n");
    select("0002");
    EXPECT_EQ(cumulOnFile(Cumul::SalaireHoraire), 12.8);
    EXPECT_EQ(cumulOnFile(Cumul::SalaireMensuel), 0);

    // Another type of pay comes with its own salary.
    import("SALARIES", "Type de salaire;Salaire\n0001;Horaire;14\n0002;Mensuel;1900\n");
    select("0001");
    EXPECT_EQ(cumulOnFile(Cumul::SalaireHoraire), 14);
    select("0002");
    EXPECT_EQ(cumulOnFile(Cumul::SalaireMensuel), 1900);
}

// His payslip has to give it.
TEST_F(ImportDonnees, WhoLacksHisPlaceInTheAgreementIsNamed)
{
    create<F_COL>([](F_COL& agreement) {
        agreement.CO_Code = "BOUL";
        agreement.CO_CodeDADSU = "0843";
    });
    Cells hired = roux;
    hired["Convention collective"] = "BOUL";
    add("SALARIES", hired);
    hired["Matricule"] = "0003";
    hired["Coefficient"] = "185";
    add("SALARIES", hired);
    ASSERT_EQ(run(), 0) << said();
    EXPECT_THAT(report.filter("sa place dans la convention collective").join('\n').toStdString(),
                AllOf(HasSubstr("note 1 "), Not(HasSubstr("0003"))));
    select("0003");
    EXPECT_EQ(fiche().FP_Affectation_.Coefficient, "185");
}

// Each company has a 0001, and its lists are all called the same.
TEST_F(ImportDonnees, TheWorkbookOfAnotherCompanyMakesNobodySomebodyElse)
{
    static int asked;
    static bool answer;
    parametres.procNoms = [](void*, const char* salaries) {
        ++asked;
        EXPECT_THAT(salaries, HasSubstr("0001 TESSIER"));
        return answer;
    };
    const auto import = [this](const char* list, const QString& cells) {
        writeFile("liste.csv", cells.toUtf8());
        return runWorkbook(list, QDir::current().filePath("liste.csv"));
    };
    constexpr const char *list = "SALARIES", *values = "VALEURS";
    constexpr auto identity = "Matricule;Nom;Prénom;Date de naissance;Numéro de sécurité sociale;"
                              "Salaire;Date d'embauche;Modèle de bulletin\n";
    const QString wage = "Matricule;Nom;Salaire\n";
    const QString meals = "Matricule;Nom;Rubrique ou constante;Élément;Valeur\n";
    const struct {
        const char* list;
        QString cells;
        const char* said;
        int asked = 0;
        bool same = false;
    } cases[] = {
        {list, identity + QString("0001;MARCHAND;Hélène;03/04/1971;2710414118033;3800;;\n"),
         "celui de TESSIER Marc, né(e)"},
        {list, identity + QString("0001;TESSIEZ;Marc;12/05/1980;1800514118033;2300;;\n"),
         " 0 refusée"}, // one slip is put right
        {list, identity + QString("0001;TESSIER;Marc;13/05/1980;1800514118033;2300;;\n"),
         " 0 refusée"}, // and so is another
        {list, identity + QString("0001;PETIT;Marc;13/05/1980;;2300;;\n"), " 0 refusée"},
        {list, identity + QString("0001;TESSIER;Marc;13/05/1980;;2300;;\n"), " 0 refusée"},
        {list, wage + "0001;GARNIER;1950\n", "comme avant", 1},
        {list, wage + "0001;TESSIER;2300\n", " 0 refusée"},
        {values, meals + "0001;GARNIER;310;Montant;450\n", "celui de TESSIER Marc : ce fichier"},
        {values, meals + "0001;M. Tessier;310;Montant;450\n", " 0 refusée"},
        {list, wage + "0001;GARNIER;1950\n", " 0 refusée", 1, true},
    };
    ASSERT_EQ(import(list, identity + QString("0001;TESSIER;Marc;12/05/1980;1800514118033;2300;"
                                              "01/01/2026;1\n")),
              0);
    for (const auto& [list, cells, expected, questions, same] : cases) {
        asked = 0;
        answer = same;
        import(list, cells);
        EXPECT_EQ(asked, questions) << cells.toStdString();
        EXPECT_THAT(said(), HasSubstr(expected)) << cells.toStdString();
        select("0001");
        EXPECT_EQ(cumulOnFile(Cumul::SalaireMensuel), same ? 1950 : 2300) << cells.toStdString();
    }
}

// Titles in place of codes, the key behind its number, a postal code without its zero
TEST_F(ImportDonnees, AListIsTakenAsAFirmKeepsIt)
{
    const auto import = [this](const QString& cells) {
        writeFile("liste.csv", ("Matricule;Nom;Prénom;" + cells).toUtf8());
        EXPECT_EQ(runWorkbook("SALARIES", QDir::current().filePath("liste.csv")), 0);
        EXPECT_THAT(said(), HasSubstr(" 0 refusée"));
    };
    create<F_COL>([](F_COL& agreement) {
        agreement.CO_Code = "BOUL";
        agreement.CO_CodeDADSU = "0843";
    });
    import("Numéro de sécurité sociale;Code postal;Date d'embauche;Nature du contrat;"
           "Modèle de bulletin;Salaire;Département de naissance;Code PCS;Convention collective\n"
           "0001;DUPONT Jean;;1 90 05 69 123 085 70;1000;01/01/2026;"
           "Contrat à durée indéterminée;non cadre;2000;1;623c;843\n"
           "0002;MARTIN;Le\u0301a;2850375114092;75014;01/01/2026;CDD;Cadre;2000;;;\n"
           "0003;PETIT;Luc;;69007;01/01/2026;Contrat d'un autre genre;Ouvriers;2000;;;\n");
    struct Expected {
        const char* matricule;
        const char* secu;
        const char* key;
        const char* postalCode;
        const char* contract;
        int model;
    };
    for (const Expected& e :
         {Expected{"0001", "1900569123085", "70", "01000", "CDI", ModeleNonCadre},
          Expected{"0002", "2850375114092", "43", "75014", "CDD", ModeleCadre},
          Expected{"0003", "1", "", "69007", "CDI", 0}}) { // as nobody chose another
        ASSERT_NE(select(e.matricule), 0);
        EXPECT_EQ(fiche().FP_Secu_.Numero.text(), QString(e.secu));
        EXPECT_EQ(fiche().FP_Secu_.Cle.text(), QString(e.key));
        EXPECT_EQ(fiche().FP_Identite_.Civilite, e.secu[0] == '2'); // which the list didn't give
        EXPECT_EQ(fiche().FP_Adr_.CodePostal.text(), QString(e.postalCode));
        EXPECT_EQ(fiche().FP_Contrat_.Nature.text().trimmed(), QString(e.contract));
        EXPECT_EQ(fiche().FP_Salaire_.BulletinModele, e.model);
    }
    EXPECT_THAT(said(), HasSubstr("note 2 : Un 0 est remis"));
    EXPECT_THAT(said(), HasSubstr("note 4 Modèle de bulletin: « Ouvriers » n'est ni"));
    select("0002");
    EXPECT_EQ(fiche().FP_Identite_.Prenom.text(), u"Léa");
    select("0001");
    EXPECT_EQ(fiche().FP_Naissance_.Departement, "01");
    EXPECT_EQ(fiche().FP_DAS_.CodeINSEE, "623c");
    EXPECT_EQ(fiche().FP_Affectation2_Convention.Convention.text().trimmed(), "BOUL");

    // The first name was in the column of the name.
    import("Emploi\n0001;DUPONT;Jean;\n");
    select("0001");
    EXPECT_EQ(fiche().FP_Identite_.Nom, "DUPONT");
    EXPECT_EQ(fiche().FP_Identite_.Prenom.text(), "Jean");
    // Whoever lives abroad has a code of his country.
    fiche().FP_Adr_.Pays = "CHE";
    PayrollCompany::save();
    import("Code postal\n0001;DUPONT;Jean;1003\n");
    select("0001");
    EXPECT_EQ(fiche().FP_Adr_.CodePostal, "1003");
}

// Couples share one, and so does a line that was copied.
TEST_F(ImportDonnees, NamesWhoHasTheAccountOfAnother)
{
    const QString csv = QDir::current().filePath("comptes.csv");
    writeFile("comptes.csv", "Matricule;Nom;Prénom;Date d'embauche;Salaire;IBAN\n"
                             "0001;ROUX;Anne;01/01/2026;2500;FR1420041010050500013M02606\n"
                             "0002;BLANC;Luc;01/01/2026;2500;FR1420041010050500013M02606\n");
    EXPECT_EQ(runWorkbook("SALARIES", csv), 0);
    EXPECT_THAT(said(), HasSubstr("note 3 : Ce compte bancaire est aussi celui de 0001 ROUX ANNE"));
    EXPECT_THAT(said(), Not(HasSubstr("note 2 : Ce compte")));
}

// What a person meant, and what the spreadsheet made of it
TEST_F(ImportDonnees, QuestionsWhatMayMeanSomethingElse)
{
    const QString csv = QDir::current().filePath("salariés.csv");
    writeFile("salariés.csv",
              QString("Matricule;Nom;Prénom;Date de naissance;Date d'embauche;Salaire;Horaire\n"
                      "0001;ROUX;Anne;20226;20226;2500;35\n"
                      "0002;Roux;Anne;;01/01/2026;2500,5;151,67\n"
                      "0003;BLANC;Luc;;01/01/2026;1.250;151,67\n")
                  .toUtf8());
    EXPECT_EQ(runWorkbook("SALARIES", csv), 0);
    for (const char* said :
         {"note 2 Date d'embauche: Ce nombre est lu comme le 17/05/1955. Si "
          "c'était 02/02/2026",
          "pris pour 35,00 h par mois. Si c'est par semaine, tapez 151,67",
          "note 3 : 0001 a le même nom", "refus 4 Salaire: Ce point", "1 refusée"})
        EXPECT_THAT(this->said(), HasSubstr(said));
    EXPECT_THAT(this->said(), Not(HasSubstr("Date de naissance: ")));

    // A true number of a workbook has its dot too.
    writeFile("nombres.csv", "Matricule,Nature,Du,Au,Nombre,Nombre\n"
                             "'0002,0100,12/01/2026,12/01/2026,7,2.375\n");
    const QString workbook = QDir::current().filePath("nombres.xlsx");
    ASSERT_EQ(QProcess::execute("ssconvert", {"nombres.csv", workbook}), 0);
    EXPECT_EQ(runWorkbook("ABSENCES", workbook), 0);
    EXPECT_THAT(this->said(), HasSubstr("la colonne n° 6 est lue, et la n° 5 ne l'est pas"));
    ASSERT_EQ(all<F_GHRSAL>().size(), 1);
    EXPECT_EQ(all<F_GHRSAL>()[0].CT_Nombre.value(), 2.375);
}

// A spreadsheet keeps 7.5% as 0.075, and a salary that it divided has no end.
TEST_F(ImportDonnees, APercentageAndAFormulaAreWhatTheirCellsShow)
{
    const auto check = [this](const char* who, double rate, double salary) {
        ASSERT_TRUE(select(who));
        EXPECT_DOUBLE_EQ(cumulOnFile(Cumul::TauxImpot), rate);
        EXPECT_NEAR(cumulOnFile(Cumul::SalaireMensuel), salary, 0.0001);
    };
    writeFile("feuille.csv", "Matricule,Nom,Date d'embauche,Salaire,Taux d'impôt\n"
                             "'0001,ROUX,2026-01-01,=30000/13,7.5%\n"
                             "'0002,BLANC,2026-01-01,2500,PAS_DEFAUT\n");
    for (const char* name : {"feuille.xlsx", "feuille.xls"}) {
        const QString workbook = QDir::current().filePath(name);
        ASSERT_EQ(QProcess::execute("ssconvert", {"feuille.csv", workbook}), 0);
        EXPECT_EQ(runWorkbook("SALARIES", workbook), 0);
        EXPECT_THAT(said(), HasSubstr(", 0 refusée"));
        check("0001", 7.5, 2307.6923);
    }
    writeFile("typed.csv", "Matricule;Nom;Date d'embauche;Salaire;Taux d'impôt\n"
                           "0003;NOIR;01/01/2026;2 500,50 €;7,5 %\n"
                           "0004;VERT;2026-01-01 00:00:00;2500.5;7,5\n");
    EXPECT_EQ(runWorkbook("SALARIES", QDir::current().filePath("typed.csv")), 0);
    for (const char* who : {"0003", "0004"}) {
        check(who, 7.5, 2500.5);
        EXPECT_EQ(fiche().FP_Societe_.DateDEmbauche, JourDepuisDate(1, 1, 2026));
    }
}

TEST_F(ImportDonnees, AWorkbookNamesItsRowsAndColumns)
{
    writeFile("feuille.csv", "Élément,Valeur,Matricule,Élément,Rubrique ou constante,Note\n"
                             ",=1/0,'0001,3,310,x\n"
                             ",=400+50,'0001,3,310,\n"
                             ",1,'0002,3,310,\n"
                             ",,,,,\n"
                             ",1,'0001,trois cents,310,\n"
                             ",,,,,\n"
                             ",,Vérifié par Anne,,,\n");
    const QString workbook = QDir::current().filePath("feuille.xlsx");
    ASSERT_EQ(QProcess::execute("ssconvert", {"feuille.csv", workbook}), 0);
    hirePaid("0001", 2000);
    EXPECT_EQ(runWorkbook("VALEURS", workbook), 0);
    EXPECT_THAT(said(), HasSubstr("note 1 Note: Cette colonne n'est pas dans la liste"));
    EXPECT_THAT(said(), HasSubstr("note 1 Élément: Deux colonnes ont ce titre"));
    EXPECT_THAT(said(), testing::Not(HasSubstr("note 1 Élément: Cette colonne")));
    EXPECT_THAT(said(), HasSubstr("refus 2 Valeur: Cette cellule contient une erreur"));
    EXPECT_THAT(said(), HasSubstr("refus 4 Matricule: Ce salarié est inconnu."));
    EXPECT_THAT(said(), HasSubstr("refus 6 Élément: Écrivez un de ces choix : Nombre, Base"));
    EXPECT_THAT(said(), HasSubstr("note 7 : La lecture s'arrête à cette ligne vide"));
    EXPECT_THAT(said(), HasSubstr("4 lignes lues : 1 prise en compte"));
    select("0001");
    ASSERT_TRUE(calculate());
    EXPECT_EQ(cumul(Cumul::Brut), 2450);
}

// As a manager's list has them, with the titles of the screens.
TEST_F(ImportDonnees, ANameDoesInPlaceOfACode)
{
    writeFile("salaries.csv", "Matricule;Nom;Prénom;Date d'embauche;Né(e) le;Salaire mensuel\n"
                              "0001;Roux;Zoé;01/01/2026;14 mai 1990;2000\n"
                              "0002;Roux;Luc;01/01/2026;;2000\n");
    EXPECT_EQ(runWorkbook("SALARIES", QDir::current().filePath("salaries.csv")), 0);
    EXPECT_THAT(said(), HasSubstr("lue comme « Date de naissance »"));
    select("0001");
    EXPECT_EQ(fiche().FP_Naissance_.Date, JourDepuisDate(14, 5, 1990));

    writeFile("absences.csv", "Du;Au;Matricule;Nature\n"
                              "12/01/2026;12/01/2026;ZOE ROUX;Maladie\n"
                              "12/01/2026;12/01/2026;Zoé Roux;0110\n"
                              "12/01/2026;12/01/2026;Roux;0110\n");
    EXPECT_EQ(runWorkbook("ABSENCES", QDir::current().filePath("absences.csv")), 0);
    EXPECT_THAT(said(), HasSubstr("connue 3 : Cet événement est déjà enregistré"))
        << "copied twice";
    EXPECT_THAT(said(), HasSubstr("refus 4 Matricule: ")) << "two of them are called so";
    ASSERT_EQ(all<F_GHRSAL>().size(), 1);
    EXPECT_EQ(all<F_GHRSAL>()[0].NE_CodeNature.text(), "0110");
}

// HR keeps its lists by names too.
TEST_F(ImportDonnees, TheWorkbooksOfHrTakeNamesAndTitles)
{
    hirePaid("0001", 2500);
    for (const auto& [list, cells] : linesOfACompany())
        add(list, cells);
    ASSERT_EQ(run(), 0) << said();
    hirePaid("0007", 2500);
    fiche().FP_Identite_.Nom = "MERCIER";
    files().add<F_SAL>()->SA_Nom = "MERCIER";
    save();
    const auto take = [this](const char* list, const char* rows) {
        writeFile("liste.csv", rows);
        EXPECT_EQ(runWorkbook(list, QDir::current().filePath("liste.csv")), 0);
        EXPECT_THAT(said(), HasSubstr("0 refusée")) << list;
    };
    take("K5", "Salarié;Compétence;Niveau\nMercier;Souder;2\n");
    EXPECT_EQ(all<F_DESCOMP>().size(), 7);
    take("FP", "Matricule;Session\nMercier;Soudure\n");
    take("FX", "Matricule;Session;Du;Heures\nMercier;Soudure;12/01/2026;6\n");
    take("EN", "Matricule;Date;Matricule du responsable\nMercier;12/01/2026;0001\n");
    // An unknown reason is no code that is too long.
    writeFile("liste.csv", "Matricule;Motif de départ\n0007;Fin CDD\n");
    EXPECT_EQ(runWorkbook("SALARIES", QDir::current().filePath("liste.csv")), 0);
    EXPECT_THAT(said(), HasSubstr("« Fin CDD » n'est ni un code, ni un intitulé"));
}

TEST_F(ImportDonnees, AWorkbookFillsItsColumnsWhateverTheyHold)
{
    const auto import = [this](const QString& list, const QByteArray& cells) {
        writeFile("feuille.csv", cells);
        const QString workbook = QDir::current().filePath("feuille.xlsx");
        EXPECT_EQ(QProcess::execute("ssconvert", {"feuille.csv", workbook}), 0);
        EXPECT_EQ(runWorkbook(list, workbook), 0);
        EXPECT_THAT(said(), HasSubstr(", 0 refusée"));
    };
    // Its text has a gap before the last column.
    import("F7", "Code,Intitulé,Regroupement\nCOURS,Cours,PEDAGOGIE\n");
    const auto natures = all<F_TABGRH>();
    const auto cours = std::ranges::find(natures, QString("Cours"), [](const F_TABGRH& nature) {
        return nature.TG_Intitule.text();
    });
    ASSERT_NE(cours, natures.end());
    EXPECT_EQ(cours->TG_.CodeRegroupement.text().trimmed(), "PEDAGOGIE");

    import("TT", "Affectation 1\nChantier\n");

    import("MS", "Numéro,Intitulé,Lundi de,Lundi à\n8,Matin,08:30,=0.5+1/48\n");
    const auto models = all<F_PARFOR_GHR_PSEM>();
    const auto& monday = models.back().GS_.P_.JoursH_[2];
    EXPECT_EQ(monday.DebutTrav, 8 * 60 + 30);
    EXPECT_EQ(monday.FinTrav, 12 * 60 + 30);
}

// Many don't know when the break is.
TEST_F(ImportDonnees, ADayOfAWeeklyModelHasTheHoursThatItsLineGives)
{
    const struct {
        const char* line;
        double pause, hours;
        bool fits = true;
    } steps[] = {{"8;09:00;17:00;;;;", 0, 8},
                 {"8;09:00;17:00;;;7;", 1, 7},
                 {"8;09:00;17:00;;;;", 1, 7}, // told again without them
                 {"8;08:30;17:00;;;;", 1, 7.5},
                 {"8;09:00;17:00;;;;1,5", 1.5, 6.5},
                 {"8;09:00;17:00;12:00;14:00;;", 2, 6},
                 {"8;09:00;17:00;12:00;13:00;;", 1, 7},
                 {"8;09:00;17:00;12:00;13:00;6,5;", 1.5, 6.5},
                 {"8;09:00;17:00;12:00;13:00;8;", 1, 7, false},
                 {"9;09:00;17:00;;;7;1", 1, 7}};
    for (const auto& [line, pause, hours, fits] : steps) {
        writeFile("feuille.csv", "Numéro;Lundi de;Lundi à;Lundi pause de;Lundi pause à;"
                                 "Heures du lundi;Pause du lundi\n" +
                                     QByteArray(line) + '\n');
        ASSERT_EQ(runWorkbook("MS", QDir::current().filePath("feuille.csv")), 0) << said();
        const THeuresJour monday = all<F_PARFOR_GHR_PSEM>().back().GS_.P_.Jours_[2];
        EXPECT_DOUBLE_EQ(monday.Pause, pause) << line;
        EXPECT_DOUBLE_EQ(monday.HTrav, hours) << line;
        EXPECT_EQ(said().find("ne vont pas avec les horaires") == std::string::npos, fits) << line;
    }
}

TEST_F(ImportDonnees, TheMidnightThatEndsADayMayBeItsLastHour)
{
    hirePaid("0001", 2500);
    writeFile("feuille.csv", "Matricule,Du,De,À\n0001,12/01/2026,19:00,24:00\n"
                             "0001,13/01/2026,20:00,24:00:00\n");
    ASSERT_EQ(runWorkbook("PT", QDir::current().filePath("feuille.csv")), 0);
    std::vector<double> hours;
    for (const F_GHRSAL& e : all<F_GHRSAL>()) {
        if (e.EV_FlagsControl.test(EtatEvenement::Importe))
            hours.push_back(e.EV_Valeur);
    }
    EXPECT_THAT(hours, testing::UnorderedElementsAre(5, 4)) << said();
}

// As French spreadsheets and programs write them.
TEST_F(ImportDonnees, ATextOfCellsKeepsItsDaysAndMonths)
{
    writeFile("feuille.csv",
              toCp1252(QString("Matricule;Nom;Prénom;Date de naissance;Date d'embauche;Rue;"
                               "Numéro de sécurité sociale;Salaire\r\n"
                               "=\"0011\";Noël;Zoé;2/1/1984;1/2/2026;\"3; rue \"\"Haute\"\"\";"
                               "2 84 01 01 053 047;2 450,50\r\n"
                               "0012;Roy;Luc;03011984;2026-02-01;12\" sud;;1000\r\n"
                               "0013;Roy;Éva;13/13/1984;1/2/2026;;;1000\r\n")));
    EXPECT_EQ(runWorkbook("SALARIES", QDir::current().filePath("feuille.csv")), 0) << said();
    EXPECT_THAT(said(), HasSubstr("refus 4 Date de naissance: "));
    EXPECT_THAT(said(), HasSubstr("2 fiches créées"));
    const auto staff = all<F_RENSSAL>();
    const auto born = [&](const char* code) {
        return std::ranges::find(
                   staff, QString(code),
                   [](const F_RENSSAL& each) { return each.SA_Matricule.text().trimmed(); })
            ->FP_Naissance_.Date;
    };
    EXPECT_EQ(born("0011"), JourDepuisDate(2, 1, 1984));
    EXPECT_EQ(born("0012"), JourDepuisDate(3, 1, 1984));
}

// A first file without the hiring dates, then one that has them.
TEST_F(ImportDonnees, AHiringDateThatComesLaterGivesTheSeniority)
{
    add("SALARIES", {{"Matricule", "0011"}, {"Nom", "Noël"}});
    ASSERT_EQ(run(), 0) << said();
    EXPECT_THAT(said(), HasSubstr("note 1 : Sans date d'embauche"));
    EXPECT_THAT(said(), HasSubstr("note 1 : Sans salaire, son bulletin sera à zéro"));
    file.clear();
    add("SALARIES", {{"Matricule", "0011"}, {"Date d'embauche", "15/03/2018"}});
    ASSERT_EQ(run(), 0) << said();
    select("0011");
    EXPECT_EQ(fiche().FP_Societe_.DateAnciennete, JourDepuisDate(15, 3, 2018));
    const double months = fiche().FP_Conges_.AncienneteSociete;
    EXPECT_GT(months, 0);
    file.clear();
    add("S2", {{"Matricule", "0011"}, {"Date d'ancienneté", "15/03/2010"}});
    ASSERT_EQ(run(), 0) << said();
    select("0011");
    EXPECT_EQ(fiche().FP_Conges_.AncienneteSociete, months + 96);
}

TEST_F(ImportDonnees, AWorkbookThatCannotBeReadSaysWhy)
{
    writeFile("octets.xlsx", "PK\x03\x04 rien");
    for (const char* name : {"octets.xlsx", "vide.xlsx"}) {
        writeFile("vide.xlsx", "");
        EXPECT_EQ(runWorkbook("SALARIES", QDir::current().filePath(name)),
                  CodeImportation::NonLancee);
        EXPECT_THAT(said(), HasSubstr("Le classeur ne peut pas être lu")) << name;
    }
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
    add("O1", {{"Code", "ATEL"}, {"Intitulé", "Atelier"}});
    add("CO", {{"Code", "TAUX7"}, {"Type", "4"}, {"Intitulé", "Taux"}, {"Valeur 1", "7,5"}});
    add("MO", {{"Code", "9"}, {"Intitulé", "Saisonniers"}});
    add("ML", {{"Modèle", "9"}, {"Rubrique", "310"}, {"Montant salarial", "TAUX7"}});
    const auto units = all<F_ORG>();
    const auto constants = all<F_CST>();
    const auto models = all<F_BMOD>();
    const auto unchanged = [&] {
        EXPECT_EQ(all<F_SAL>(), staff);
        EXPECT_EQ(all<F_ORG>(), units);
        EXPECT_EQ(all<F_CST>(), constants);
        EXPECT_EQ(all<F_BMOD>(), models);
    };
    parametres.procProgression = [](void*, int lines, int total) { return lines < total; };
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

// Bringing in data from the menu.
#include "core/datamodel/binder/standard_binder.h"
#include "core/datamodel/records/F_ACUMULERGHR.h"
#include "core/datamodel/records/F_COL.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/records/F_GHR.h"
#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/records/F_ORG.h"
#include "core/datamodel/records/F_PARCAL.h"
#include "core/datamodel/records/F_PARFOR_PER.h"
#include "core/datamodel/records/F_RIB.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/maintenance/checks/coherence_check.h"
#include "core/payroll/constants/event_records.h"
#include "core/platform/paths.h"
#include "core/printing/import/format_source.h"
#include "employee_fixture.h"
#include "features/company/establishments/establishments.h"
#include "features/company/tables/code_table_screens.h"
#include "features/company/tables/units.h"
#include "features/funds/funds.h"
#include "support/import/import_lines.h"
#include "support/print/printed_pdf.h"
#include "toolkit/launcher/launcher.h"

#include <QProcess>

namespace ravo::test {
namespace {

using ::testing::AllOf;

class ImportScreen : public ProgramTest {
protected:
    void import(const QString& content)
    {
        user.command("Importer des données");
        user.fill("Fichier", productPath(modeleDeClasseur(content)));
        user.choose("Contenu du classeur", content);
        user.click("OK");
        EXPECT_TRUE(user.waitFor([&] { return user.boxText().contains(" lue"); }, 60000));
    }

    PrintedPdf pdf;
};

TEST_F(ImportScreen, TheModelWorkbooksHireThreePeopleAndPayABonus)
{
    import("Salariés");
    EXPECT_THAT(user.boxText(), Says("3 fiches créées"));
    user.press(Qt::Key_Return);
    EXPECT_EQ(OnFile("0101").brutCalcule(), 2450.5);

    import("Valeurs des bulletins");
    user.press(Qt::Key_Return);
    EXPECT_EQ(OnFile("0009").brutCalcule(), 3270);

    // A second time, those who exist are kept, and named.
    import("Salariés");
    EXPECT_THAT(user.boxText(), Says("3 refusées"));
    user.press(Qt::Key_Return);
    EXPECT_THAT(pdf.text(), AllOf(Says("0103"), Says("Ce salarié existe déjà")));
}

// Two months in one workbook, a mistyped number, overtime without its hours: what is
// left out is named by row and column, and importing the corrected workbook adds only that.
TEST_F(ImportScreen, AWorkbookThatIsCorrectedAndImportedAgainCountsEverythingOnce)
{
    const auto workbook = [](const char* second, const char* third) {
        writeFile("Février.csv", QByteArray("Matricule,Nature,Du,Au,Nombre\n"
                                            "'0009,0100,16/02/2026,16/02/2026,\n") +
                                     second + third);
        writeFile("Janvier.csv", "Matricule,Nature,Du,Au,Nombre\n"
                                 "'0009,0100,12/01/2026,12/01/2026,7\n");
        ASSERT_EQ(QProcess::execute("ssconvert",
                                    {"--merge-to=absences.xlsx", "Février.csv", "Janvier.csv"}),
                  0);
    };
    const auto open = [this] {
        user.command("Importer des données");
        user.fill("Fichier", QDir::current().filePath("absences.xlsx"));
        user.choose("Contenu du classeur", "Absences");
    };
    open();
    const auto importAgain = [this] { // the screen stays open while lines are refused
        user.click("OK");
        EXPECT_TRUE(user.waitFor([&] { return user.boxText().contains(" lue"); }, 60000));
        const QString summary = user.boxText();
        user.press(Qt::Key_Return);
        return summary;
    };
    const auto gross = [](const char* matricule) { return OnFile(matricule).brutCalcule(); };
    const double before9 = gross("0009");
    const double before4 = gross("0004");
    const double before2 = gross("0002");

    workbook("99,0100,17/02/2026,17/02/2026,7\n", "'0004,0300,18/02/2026,18/02/2026,\n");
    EXPECT_THAT(importAgain(), Says("3 lignes lues"));
    EXPECT_THAT(pdf.text(), AllOf(Says("La feuille 2 a les mêmes titres"), Says("Matricule"),
                                  Says("inconnu"), Says("Il manque le nombre")));
    const double after9 = gross("0009");
    EXPECT_LT(after9, before9);
    EXPECT_EQ(gross("0002"), before2);
    EXPECT_EQ(gross("0004"), before4);

    workbook("'0002,0100,17/02/2026,17/02/2026,7\n", "'0004,0100,18/02/2026,18/02/2026,3.5\n");
    for (const char* known : {"1 déjà connue, 0 refusée", "3 déjà connues, 0 refusée"}) {
        EXPECT_THAT(importAgain(), Says(known));
        EXPECT_THAT(pdf.text(), AllOf(Says("Déjà connue"), Says("déjà enregistré")));
        open();
        EXPECT_EQ(gross("0009"), after9);
        EXPECT_LT(gross("0002"), before2);
        EXPECT_LT(gross("0004"), before4);
    }
}

// Badges and plannings may be numbered like people.
TEST_F(ImportScreen, TheReportNamesEmployeesAlone)
{
    const std::tuple<const char*, const char*, const char*, bool> lists[] = {
        {"Pointages", "Matricule", "0009;9999;12/01/2026;13/01/2026", true},
        {"Pointages par numéro de badge", "Badge", "0009;1000;12/01/2026;12/01/2026", false},
        {"Semaines des plannings", "Planning", "0009;;12/01/2026;18/01/2026", false},
    };
    for (const auto& [content, key, line, isNamed] : lists) {
        SCOPED_TRACE(content);
        writeFile("liste.csv", QByteArray(key) + ";Nature;Du;Au\n" + line + '\n');
        user.command("Importer des données");
        user.fill("Fichier", QDir::current().filePath("liste.csv"));
        user.choose("Contenu du classeur", content);
        user.click("OK");
        ASSERT_TRUE(user.waitFor([&] { return user.boxText().contains("1 refusée"); }, 60000));
        user.press(Qt::Key_Return);
        const QString report = pdf.text();
        EXPECT_THAT(report, Says("0009"));
        EXPECT_EQ(report.contains("GUÉRIN"), isNamed) << report.toStdString();
        user.press(Qt::Key_Escape);
    }
}

// An exported table goes back in as it was, from its own list.
TEST_F(ImportScreen, AnExportedTableIsImportedFromItsList)
{
    const auto before = all<F_TAB>();
    user.run([] { TAB_E_ImprimeTable({TypeTable::MotifDepart}); });
    user.click("Exporter dans un fichier");
    user.file = "table.txt";
    user.click("Imprimer");

    user.command("Motifs de départ");
    user.command("Importer");
    user.fill("Fichier", QDir::current().filePath("table.txt"));
    user.choose("Fiche qui existe déjà", "La modifier");
    user.click("OK");
    ASSERT_TRUE(user.waitFor([&] { return user.boxText().contains(" lue"); }, 60000));
    EXPECT_THAT(user.boxText(), Says(", 0 refusée"));
    EXPECT_EQ(all<F_TAB>(), before);
}

// What the screens of a code ask for, beside the code and its label.
using Valeurs = std::vector<std::pair<const char*, const char*>>;
struct CodeRempli {
    int type;
    Valeurs valeurs;
};

const std::vector<CodeRempli>& codesDePaie()
{
    using namespace TypeTable;
    static const std::vector<CodeRempli> codes{
        {MotifAbsence, {{"TA_CodeDADSU", "11"}, {"TA_CodeBilanSocial", "2"}, {"TA_CodeASS", "3"}}},
        {MotifDepart,
         {{"TA_CodeDADSU", "11"},
          {"TA_Variable.CodeMotifDebutPer", "12"},
          {"TA_CodeBilanSocial", "2"},
          {"TA_CodeDasCRC", "4"},
          {"TA_CodeASS", "3"},
          {"TA_CodeMouvement", "5"}}},
        {NatureContrat,
         {{"TA_CodeDADSU", "11"},
          {"TA_Variable.CodeMotifDebutPer", "12"},
          {"TA_CodeBilanSocial", "2"},
          {"TA_CodeASS", "3"},
          {"TA_CodeMouvement", "5"},
          {"TA_CodeCerfa2483", "6"},
          {"TA_NatureDeContrat", "3"},
          {"TA_CompterDansDUE", "1"}}},
        {TypeEntree, {{"TA_CodeDADSU", "1"}, {"TA_CodeDasCRC", "4"}}},
        {Nationalite,
         {{"TA_CodeBilanSocial", "L"},
          {"TA_Variable.CodeTableLiee", "FRA"},
          {"TA_CodeMouvement", "5"}}},
        {Langue, {}},
        {ConditionTravailIrcantec, {{"TA_Variable.Coefficient", "0.8125"}}},
        {Commentaire, {{"TA_Variable.Memo", "Abrégé"}}},
        {CodeCerfa, {{"TA_CodeCerfa2483", "7"}}},
        {FonctionEntreprise, {{"TA_Variable.CodeTableLiee", "QUALIF"}}},
        {EmploiInsee, {{"TA_CodeEmploiInsee", "461d"}}},
        {Pays, {{"TA_CodeISO2", "ZZ"}}},
        {RegimeBase, {{"TA_TypeRegimeBase", "2"}}},
        {OrganismeDestinataire, {{"TA_TypeOrganismeDestinataire", "2"}}},
        {MotifPeriode,
         {{"TA_TypeMotifPeriodeDASU", "2"},
          {"TA_Variable.CodeMotifDebutPer", "001"},
          {"TA_Variable.CodeMotifFinPer", "002"}}},
        {CodeUrssaf, {{"TA_Variable.Departement", "Maine"}, {"TA_Variable.Ville", "Angers"}}},
        {BaseContratSocial, {{"TA_Caisse", "2"}, {"TA_CodeDADSU", "10"}}},
    };
    return codes;
}

const std::vector<CodeRempli>& codesGRH()
{
    using namespace TypeTableGRH;
    static const std::vector<CodeRempli> codes{
        {TypeDePret, {{"TG_.ImpactPaie", "1"}, {"TG_.Paliers", "1"}, {"TG_.TauxTVA", "5.5"}}},
        {Palier,
         {{"TG_.MontantInfPal", "100"}, {"TG_.MontantSupPal", "5000"}, {"TG_.TauxHT", "3.5"}}},
        {Bareme,
         {{"TG_.MontantInfBar", "100"}, {"TG_.MontantSupBar", "5000"}, {"TG_.DureeMois", "24"}}},
        {AffectationBareme,
         {{"TG_.AffectCat", "10"}, {"TG_.AffectBar", "99"}, {"TG_.AvecAffectation", "1"}}},
        {ObjetDuPret, {}},
        {Garantie, {{"TG_.MontantGarant", "1234.56"}}},
        {Domaine, {}},
        {Theme, {{"TG_.Domaine", "99"}}},
        {TypeConvention, {{"TG_.CodeCerfa", "HC"}}},
        {TypeAction, {{"TG_.CodeCerfa", "VAE"}}},
        {RegroupementNatures, {}},
        {CadreFonctionnement,
         {{"TG_.CodeCerfa", "DIF"},
          {"TG_.NatureAbsenceSociete", "0100"},
          {"TG_.NatureHorsTempsTravail", "0110"}}},
        {OrganismeFinancement, {{"TG_.CodeCerfa", "EMP"}}},
        {NatureCout,
         {{"TG_.TypeCalcul", "1"},
          {"TG_.TypeCout", "1"},
          {"TG_.Deductible", "1"},
          {"TG_.CodeRegroupement", "99"},
          {"TG_.CodeCerfa", "AUTDEP"},
          {"TG_.CreationAutoStages", "1"},
          {"TG_.CreationAutoParticipants", "1"}}},
        {StatutSouhait,
         {{"TG_.TypeStatutSouhait", "2"},
          {"TG_.SaisieMotif", "1"},
          {"TG_.SaisieDelai", "1"},
          {"TG_.NbMoisReport", "6"}}},
    };
    return codes;
}

template <typename R>
void fill(R& fiche, const Valeurs& valeurs)
{
    for (const auto& [champ, valeur] : valeurs) {
        const NamedField& named = namedField(R::table().name.data() + QString(".") + champ);
        ASSERT_TRUE(named.field) << champ;
        const ValueRef value = fieldValue(recordBytes(fiche), *named.field);
        EXPECT_TRUE(value.isText() ? value.setText(QString(valeur))
                                   : value.setNumber(QString(valeur).toDouble()))
            << champ;
    }
}

template <typename R>
std::set<int> typesDe(const std::vector<R>& codes, Byte R::*type)
{
    std::set<int> types;
    for (const R& code : codes)
        types.insert(code.*type);
    return types;
}

// Each record as its fields, so that a difference names them.
template <typename R>
QStringList contents(std::string_view without = {})
{
    QStringList codes;
    for (R& each : all<R>()) {
        QStringList valeurs;
        for (const FieldDescription& field : R::table().fields) {
            const ValueRef value = fieldValue(recordBytes(each), field);
            const QString text =
                value.isText() ? value.text().trimmed() : QString::number(value.number());
            if (!text.isEmpty() && text != "0" && field.name != without)
                valeurs << QString::fromUtf8(field.name) + '=' + text;
        }
        codes << valeurs.join(' ');
    }
    return codes;
}

template <typename R>
void empty()
{
    const auto file = openFile<R>();
    for (const R& each : all<R>()) {
        readRecord(file, each.NoEnreg);
        ASSERT_TRUE(written(SDETRUIRE(file)));
    }
}

// Leaves of each record its key, and what no line gives.
template <typename R>
void forget(const std::vector<std::string_view>& kept)
{
    const auto file = openFile<R>();
    for (const R& each : all<R>()) {
        readRecord(file, each.NoEnreg);
        for (const FieldDescription& field : R::table().fields) {
            if (std::ranges::none_of(
                    kept, [&](std::string_view each) { return field.name.starts_with(each); }))
                fieldValue(recordBytes(*file), field).clear();
        }
        ASSERT_TRUE(written(SMODIFIER(file)));
    }
}

// Another company takes over these tables without loss.
TEST_F(ImportScreen, ExportedCodesComeBackWithAllThatTheirScreensAskFor)
{
    QByteArray lines;
    const auto exporte = [&](const std::function<void()>& print, const QString& genre = {}) {
        if (print)
            user.run(print);
        if (!genre.isEmpty())
            user.click(genre);
        user.click("Exporter dans un fichier");
        user.file = "codes.txt";
        QFile::remove("codes.txt");
        user.click("Imprimer");
        lines += contentOf("codes.txt");
    };
    for (const CodeRempli& code : codesDePaie()) {
        const auto tables = openFile<F_TAB>();
        TABLE_PrepareCle(tables, Byte(code.type), codeDeTableComplet(code.type, "99"));
        tables->TA_Intitule = "Essai";
        fill(*tables, code.valeurs);
        ASSERT_TRUE(written(SCREER(tables)));
    }
    for (const CodeRempli& code : codesGRH()) {
        const auto tables = openFile<F_TABGRH>();
        TABGRH_PrepareCle(tables, Byte(code.type), codeGRHComplet(code.type, "99"));
        tables->TG_Intitule = "Essai";
        fill(*tables, code.valeurs);
        ASSERT_TRUE(written(SCREER(tables)));
    }
    const auto cout = openFile<F_PARCAL>();
    cout->FC_CodePeriode = 1;
    cout->FC_CodeCategorie = "10";
    cout->FC_TauxSal_Budgete = 12.5;
    ASSERT_TRUE(written(SCREER(cout)));
    const auto periode = openFile<F_PARFOR_PER>();
    readRecord(periode, all<F_PARFOR_PER>().front().NoEnreg);
    periode->FT_.FORM_.MinimumGaranti = 3.65;
    periode->FT_.FORM_.NbFoisMiniGaranti = 300;
    ASSERT_TRUE(written(SMODIFIER(periode)));
    const auto unites = contents<F_ORG>();
    const auto codes = contents<F_TAB>();
    const auto codesGrh = contents<F_TABGRH>();
    const auto caisses = contents<F_KES>();
    const auto etablissements = contents<F_ETA>();
    const auto comptes = contents<F_RIB>();
    constexpr std::string_view propre = "EC_Modifiee"; // follows from the others
    const auto organismes = contents<F_ETC>(propre);
    const auto periodes = contents<F_PARFOR_PER>();
    const auto taux = contents<F_PARCAL>();
    for (int type = 0; type < 4; ++type)
        exporte([=] { EditionUnitesOrganisation(type); });
    for (const int type : typesDe(all<F_TAB>(), &F_TAB::TA_TypeTable))
        exporte([=] { TAB_E_ImprimeTable({type}); });
    for (const int type : typesDe(all<F_TABGRH>(), &F_TABGRH::TG_TypeTable))
        exporte([=] { TABGRH_E_ImprimeTable(type); });
    exporte(KES_E_EditeCaisses);
    for (const char* genre : {"Fiches détaillées", "Comptes bancaires", "Caisses de cotisation"})
        exporte([] { ETA_E_EditeEtablissements({}, false); }, genre);
    user.command("Périodes et coûts horaires");
    user.command("Imprimer");
    exporte({});
    forget<F_KES>({"KE_Code", "KE_DUCS_Code"}); // the codes on file have that form
    forget<F_ETA>({"ET_Code", "ET_EffectifHomme0", "ET_EffectifFemme0", "ET_SortieMois",
                   "ET_MedecineTrav_code"}); // counted, or typed nowhere
    forget<F_RIB>({"ET_Code", "RI_Numero", "RI_Type_Rib"});
    forget<F_ETC>({"ET_Code", "KE_CodeCaisse", "EC_NoCaisse"});
    empty<F_PARFOR_PER>();
    empty<F_PARCAL>();
    empty<F_ORG>();
    empty<F_TAB>();
    empty<F_TABGRH>();

    writeFile("codes.txt", lines);
    user.command("Importer des données");
    user.fill("Fichier", QDir::current().filePath("codes.txt"));
    user.choose("Fiche qui existe déjà", "La modifier");
    user.click("OK");
    ASSERT_TRUE(user.waitFor([&] { return user.boxText().contains(" lue"); }, 60000));
    const QString summary = user.boxText();
    user.press(Qt::Key_Return);
    EXPECT_THAT(summary, Says(", 0 refusée")) << pdf.text().toStdString();
    EXPECT_EQ(contents<F_ORG>(), unites);
    EXPECT_EQ(contents<F_TAB>(), codes);
    EXPECT_EQ(contents<F_TABGRH>(), codesGrh);
    EXPECT_EQ(contents<F_KES>(), caisses);
    EXPECT_EQ(contents<F_ETA>(), etablissements);
    EXPECT_EQ(contents<F_RIB>(), comptes);
    EXPECT_EQ(contents<F_ETC>(propre), organismes);
    EXPECT_EQ(contents<F_PARFOR_PER>(), periodes);
    EXPECT_EQ(contents<F_PARCAL>(), taux);
}

TEST_F(ImportScreen, ExportedNaturesOfEventsAreImportedAsTheyWere)
{
    // But for the signs that a number was given and that a reason is imposed.
    const auto natures = [] {
        auto held = all<F_GHR>();
        for (F_GHR& each : held) {
            for (Operand* number :
                 {&each.NE_NombreDefaut, &each.NE_LeControle, &each.NE_SoldeEnCours,
                  &each.NE_SoldePrecedent, &each.NE_ValeurArrondiHeureArrivee,
                  &each.NE_ValeurArrondiHeureDepart})
                number->flags &= ~Operand::Entered;
            if (each.NE_SaisieMotifArret == MotifAbsent && !each.TA_MotifArret.isEmpty())
                each.NE_SaisieMotifArret = MotifImpose;
        }
        return held;
    };
    const auto fed = [] {
        auto held = all<F_ACUMULERGHR>();
        for (F_ACUMULERGHR& each : held)
            each.ACG_Nombre.flags &= ~Operand::Entered;
        return held;
    };
    const auto formerNatures = natures();
    const auto formerlyFed = fed();
    user.command("Natures d'événements");
    user.command("Imprimer");
    user.fill("Du code", "0100");
    user.fill("Au code", "1100");
    user.click("Exporter dans un fichier");
    user.file = "natures.txt";
    user.click("Imprimer");
    while (user.screenNumber() != 0)
        user.press(Qt::Key_Escape);
    const auto file = openFile<F_GHR>();
    for (const F_GHR& each : formerNatures) {
        readRecord(file, each.NoEnreg);
        file->NE_Intitule = "?";
        file->NE_BaseDeCalcul = {};
        file->NE_CtrlAAjouter = {};
        file->NE_SoldeEnCours = {};
        ASSERT_TRUE(written(SMODIFIER(file)));
    }

    user.command("Importer des données");
    user.fill("Fichier", QDir::current().filePath("natures.txt"));
    user.choose("Fiche qui existe déjà", "La modifier");
    user.click("OK");
    ASSERT_TRUE(user.waitFor([&] { return user.boxText().contains(" lue"); }, 60000));
    EXPECT_THAT(user.boxText(), Says(", 0 refusée"));
    EXPECT_EQ(natures(), formerNatures);
    EXPECT_EQ(fed(), formerlyFed);
}

// A workbook of his own, whose columns the user names once.
TEST_F(ImportScreen, TheUserNamesTheColumnsOfHisWorkbook)
{
    user.command("Classeurs à importer");
    user.command("Créer");
    user.fill("Titre", "Primes de l'atelier");
    user.choose("Contenu", "Valeurs des bulletins");
    user.selectRow("Matricule");
    for (const char* title : {"Ouvrier", "Type", "Prime", "Montant"}) {
        user.type(title);
        user.press(Qt::Key_Return);
    }
    user.click("OK");
    EXPECT_THAT(user.rows(), testing::ElementsAre(Says("Primes de l'atelier")));
    user.press(Qt::Key_Escape);

    QFile sheet("primes.csv");
    ASSERT_TRUE(sheet.open(QIODevice::WriteOnly));
    sheet.write("Montant,Ouvrier,Atelier,Type,Prime\n"
                "450,\"=\"\"0009\"\"\",2,3,310\n");
    sheet.close();
    user.command("Importer des données");
    user.fill("Fichier", QDir::current().filePath(sheet.fileName()));
    user.choose("Contenu du classeur", "Primes de l'atelier");
    user.click("OK");
    EXPECT_TRUE(user.waitFor([&] { return user.boxText().contains(" lue"); }, 60000));
    EXPECT_THAT(user.boxText(), Says("0 refusée"));
    user.press(Qt::Key_Return);
    EXPECT_THAT(pdf.text(), AllOf(Says("Atelier"), Says("n'a pas été lue")));
    EXPECT_EQ(OnFile("0009").brutCalcule(), 3270);
    while (user.screenNumber() != 0)
        user.press(Qt::Key_Escape);

    // Two columns whose names begin alike
    user.command("Classeurs à importer");
    user.command("Créer");
    user.fill("Titre", "Accords");
    user.choose("Contenu", "Conventions collectives");
    user.selectRow("Code");
    for (const char* title : {"Accord", "Libellé", "Suite"}) {
        user.type(title);
        user.press(Qt::Key_Return);
    }
    user.click("OK");
    user.press(Qt::Key_Escape);
    ASSERT_TRUE(sheet.open(QIODevice::WriteOnly));
    sheet.write("Accord;Libellé;Suite\nBOIS;Menuiseries;du bois\n");
    sheet.close();
    user.command("Importer des données");
    user.fill("Fichier", QDir::current().filePath(sheet.fileName()));
    user.choose("Contenu du classeur", "Accords");
    user.click("OK");
    ASSERT_TRUE(user.waitFor([&] { return user.boxText().contains(" lue"); }, 60000));
    const auto agreements = all<F_COL>();
    EXPECT_EQ(std::ranges::count(agreements, "du bois", &F_COL::CO_Intitule2), 1);
}

// What an import writes is as complete as what is typed: each record is saved from its screen.
TEST_F(ImportScreen, ImportedRecordsAreSavedFromTheirScreens)
{
    QFile text("société.txt");
    ASSERT_TRUE(text.open(QIODevice::WriteOnly));
    for (const auto& [list, cells] : linesOfACompany())
        text.write(importLine(list, cells));
    text.close();
    user.command("Importer des données");
    user.fill("Fichier", QDir::current().filePath(text.fileName()));
    user.choose("Fiche qui existe déjà", "La modifier");
    user.click("OK");
    EXPECT_THAT(user.boxText(), Says("0001 AUBRY")); // whose level is another one
    user.click("Valider");
    ASSERT_TRUE(user.waitFor([&] { return user.boxText().contains(" lue"); }, 60000));
    user.press(Qt::Key_Return);
    user.press(Qt::Key_Escape); // it stays there for what was refused
    EtapesDeCoherence etapes;
    etapes.coche(true);
    EXPECT_EQ(controlCoherence(etapes, [](const auto&...) { return true; }),
              BilanCoherence::SansErreur);

    const std::pair<const char*, const char*> records[] = {{"Établissements", "0007"},
                                                           {"Conventions collectives", "BOIS"},
                                                           {"Rubriques", "399"},
                                                           {"Constantes", "TAUX7"},
                                                           {"Tous les montants", "PRIMES"},
                                                           {"Questionnaires", "TAILLE"},
                                                           {"Contrats de prévoyance", "PREV"},
                                                           {"Modèles hebdomadaires", "9"},
                                                           {"Compétences", "SOUDER"},
                                                           {"Heures supplémentaires et repos", "3"},
                                                           {"Catalogue des stages", "SOUDURE"},
                                                           {"Organismes de formation", "CFA"}};
    for (const auto& [list, code] : records) {
        SCOPED_TRACE(list);
        user.command(list);
        const int number = user.screenNumber();
        user.selectRow(code);
        user.command("Modifier");
        user.type("x");
        user.command(Command{Command::Screen, Commande::Valider});
        EXPECT_EQ(user.screenNumber(), number) << user.boxText().toStdString();
        user.press(Qt::Key_Escape);
    }
}

} // namespace
} // namespace ravo::test

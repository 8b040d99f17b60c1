#include "company_screens.h"

#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/records/F_PRET.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/records/F_STAGE.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/session/choosers.h"
#include "features/company/tables/code_table_screens.h"

#include <QFile>

namespace ravo::test {
namespace {

using ::testing::ElementsAre;
using ::testing::Not;

using CodeTables = CompanyScreens;

TEST_F(CodeTables, ATableTakesCodesInItsOwnFormAndPrintsOnlyThem)
{
    menu(109);
    user.command("Créer");
    user.fill("Code", "300");
    EXPECT_EQ(user.focusedLabel(), "Code");
    user.fill("Code", "007");
    user.fill("Intitulé", "Portugaise");
    user.click("Pays de l'Union européenne");
    user.click("Enregistrer");
    const auto tables = openFile<F_TAB>();
    ASSERT_TRUE(TABLE_ChercheCode(tables, TypeTable::Nationalite, "  7"));
    EXPECT_EQ(tables->TA_CodeBilanSocial, "L");

    const PrintedPdf pdf;
    user.command("Imprimer");
    user.click("Imprimer");
    EXPECT_THAT(pdf.text(), Holds("7 Portugaise"));
    EXPECT_THAT(pdf.text(), Not(Holds("Démission")));
}

TEST_F(CodeTables, ACodeThatBelongsToAFundIsFreeForAnother)
{
    for (const int caisse : {1, 2, 1}) {
        user.run([=] {
            QString code;
            TABLE_G_GereCode({TypeTable::Classification, caisse}, code);
        });
        user.fill("Code", "N1");
        if (!user.messages().empty())
            break;
        user.click("Enregistrer");
    }
    expectMessage(1);
    user.run([] { TAB_L_ChoisitCode({TypeTable::Classification, 2}, {}); });
    EXPECT_EQ(user.rows().size(), 1);
}

TEST_F(CodeTables, ACodeInUseIsNotDeleted)
{
    using namespace TypeTable;
    hirePaid("0001", 2000);
    F_RENSSAL& salarie = fiche();
    const struct {
        int commande, type;
        ValueRef champ;
    } uses[] = {{450, RegimeBase, salarie.FP_InfosDADSU_.RegimeBaseOblig},
                {450, RegimeBase, salarie.FP_AutresDADSU_.CodeRisqueVSal},
                {125, MotifAbsence, salarie.FP_Arret[2].Type},
                {125, MotifAbsence, {}}, // on an event
                {409, Pays, salarie.FP_CodePays},
                {409, Pays, salarie.FP_Banque_.Sal_[1].CodePays},
                {451, StatutProfessionnel, salarie.FP_InfosDADSU_.StatutProf}};
    for (int number = 70; const auto& use : uses) {
        const QString code = QString::number(++number);
        SCOPED_TRACE(number);
        create<F_TAB>([&](F_TAB& entree) {
            TABLE_PrepareCle(entree, Byte(use.type), code);
            entree.TA_Intitule = "Code " + code;
        });
        if (use.champ)
            use.champ.setText(code);
        else
            addEvent("MAL", {}, 1, [&](F_GHRSAL& evenement) { evenement.TA_Motif = code; });
        save();

        menu(use.commande);
        user.selectRow("Code " + code);
        user.command("Supprimer");
        expectMessage(3);
        user.command("Fermer");
    }
}

TEST_F(CodeTables, ARenamedFunctionReachesThoseWhoHoldIt)
{
    create<F_TAB>(
        [](F_TAB& code) { TABLE_PrepareCle(code, TypeTable::FonctionEntreprise, "CHEF"); });
    const int numero = hirePaid("0001", 2000);
    fiche().FP_CodeFctEntreprise = "CHEF";
    save();

    menu(337);
    user.selectRow("CHEF");
    user.command("Modifier");
    user.fill("Intitulé", "Chef d'atelier");
    user.click("Enregistrer");
    user.click("Oui");

    LIRE_SAL(files(), numero, LireSal::Tout);
    EXPECT_EQ(fiche().FP_Affectation_.EmploiOccupe, "Chef d'atelier");
}

TEST_F(CodeTables, TheMenuShowsTheCodesOfEveryOwnerAndAChoiceKeepsItsOwn)
{
    menu(493);
    for (const char* convention : {"1", "2", "2"}) {
        user.command("Créer");
        user.fill("Code", "N1");
        user.fill("Intitulé", QString("Grille ") + convention);
        user.fill("Numéro de la convention", convention);
        user.click("Enregistrer");
    }
    expectMessage(1);
    user.fill("Numéro de la convention", "3");
    user.click("Enregistrer");
    EXPECT_EQ(user.rows().size(), 3);

    FileOwner owner;
    QString code;
    user.run([&] {
        ChoisitCodeParNature({.owner = owner,
                              .nature = NatureCode::CodeTable,
                              .code = code,
                              .liste = true,
                              .type = TypeTable::Classification});
    });
    user.selectRow("3");
    user.command("Choisir");
    EXPECT_EQ(code.trimmed(), "N1");
    EXPECT_EQ(owner.files().add<F_TAB>()->TA_Caisse, 3);
}

TEST_F(CodeTables, AnUrssafCodeIsWholeWithItsCommuneAndIsKeptWhileAnItemHasIt)
{
    create<F_KES>([](F_KES& caisse) {
        caisse.KE_Code = 50;
        caisse.KE_DUCS_.CodeOrganisme = "1A";
    });
    user.run([] { TAB_L_GereCodes({TypeTable::CodeDUCS, 50}); });
    for (const char* commune : {"49007", "44109", "44109"}) {
        user.command("Créer");
        user.fill("Code", "900");
        user.click("Détaillé par commune");
        user.fill("Code de la commune", commune);
        user.click("Enregistrer");
    }
    expectMessage(1);
    user.fill("Code de la commune", "75056");
    user.click("Enregistrer");
    EXPECT_THAT(user.rows(), ElementsAre(Says("44109"), Says("49007"), Says("75056")));
    const auto codes = openFile<F_TAB>();
    ASSERT_TRUE(TABLE_ChercheCode(codes, TypeTable::CodeDUCS, "  900"));
    EXPECT_EQ(codes->TA_MontantEDI, 2);

    create<F_RUB>([](F_RUB& rubrique) {
        rubrique.RU_Rubrique = 7777;
        rubrique.RU_NoDOrdre = 7777;
        rubrique.RU_Caisse = 50;
        rubrique.RU_CodeDUCS = "  900";
        rubrique.RU_CodeCommunePourCodeDucs = "49007";
    });
    user.selectRow("49007");
    user.command("Supprimer");
    expectMessage(3);
    user.selectRow("44109");
    user.command("Supprimer");
    user.click("Supprimer");
    EXPECT_EQ(user.rows().size(), 2);
}

// Without it, every line declared to a pension fund has the same one.
TEST_F(CodeTables, ADeclaredCodeMayNameItsCscCode)
{
    create<F_KES>([](F_KES& caisse) {
        caisse.KE_Code = 50;
        caisse.KE_DUCS_.CodeOrganisme = "30";
    });
    create<F_TAB>([](F_TAB& code) { TABLE_PrepareCle(code, TypeTable::CodeCSC, "GCO"); });
    user.run([] { TAB_L_GereCodes({TypeTable::CodeDUCS, 50}); });
    user.command("Créer");
    user.fill("Code", "900");
    user.fill("Code CSC", "GCO");
    user.click("Enregistrer");
    const auto codes = openFile<F_TAB>();
    ASSERT_TRUE(TABLE_ChercheCode(codes, TypeTable::CodeDUCS, "  900"));
    EXPECT_EQ(codes->TA_Variable.CodeTableLiee, "GCO");
}

TEST_F(CodeTables, ALoanKeepsTheCodesThatItUses)
{
    menu(11);
    user.command("Créer");
    user.fill("Code", "AUTO");
    user.fill("Intitulé", "Voiture");
    user.fill("TVA sur les intérêts", "20");
    user.click("Enregistrer");

    const auto tables = openFile<F_TABGRH>();
    ASSERT_TRUE(TABGRH_ChercheCode(tables, TypeTableGRH::TypeDePret, "AUTO  "));
    EXPECT_EQ(tables->TG_.TauxTVA, 20);
    create<F_PRET>([&](F_PRET& pret) {
        pret.PR_NoPret = 1;
        pret.TG_TypeDePret = tables->TG_Table;
    });
    menu(11);
    user.selectRow("Voiture");
    user.command("Supprimer");
    expectMessage(3);
}

TEST_F(CodeTables, ACourseKeepsTheCodesThatItUses)
{
    const struct {
        int commande, type;
        ShortString<10> F_STAGE::*champ;
    } uses[] = {{7219, TypeTableGRH::Domaine, &F_STAGE::TG_Domaine},
                {7222, TypeTableGRH::Objectif, &F_STAGE::TG_Objectif}};
    for (const auto& use : uses) {
        SCOPED_TRACE(use.commande);
        for (const char* code : {"TENU", "LIBRE"})
            create<F_TABGRH>([&](F_TABGRH& entree) {
                TABGRH_PrepareCle(entree, use.type, code);
                entree.TG_Intitule = code;
            });
        create<F_STAGE>([&](F_STAGE& stage) {
            stage.ST_Code = QString(QChar('A' + use.type));
            stage.*use.champ = "TENU";
        });
        menu(use.commande);
        user.selectRow("TENU");
        user.command("Supprimer");
        expectMessage(3);
        user.selectRow("LIBRE");
        user.command("Supprimer");
        user.click("Supprimer");
        EXPECT_EQ(user.rows().filter("LIBRE").size(), 0);
        EXPECT_EQ(user.rows().filter("TENU").size(), 1);
        user.command("Fermer");
    }
}

TEST_F(CodeTables, AnExportNamesItsTableOnEachLine)
{
    create<F_TABGRH>([](F_TABGRH& code) {
        TABGRH_PrepareCle(code, TypeTableGRH::TypeDePret, "AUTO");
        code.TG_Intitule = "Voiture";
        code.TG_.Paliers = 1;
    });
    const PrintedPdf pdf;
    const auto exported = [&](const std::function<void()>& print) {
        user.run(print);
        user.click("Exporter dans un fichier");
        user.file = "table.txt";
        QFile::remove("table.txt");
        user.click("Imprimer");
        QFile file("table.txt");
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        return QString::fromLatin1(file.readAll());
    };
    EXPECT_THAT(exported([] { TAB_E_ImprimeTable({TypeTable::MotifDepart}); }),
                Holds("\nT2 LIC        Licenciement"));
    EXPECT_THAT(exported([] { TABGRH_E_ImprimeTable(TypeTableGRH::TypeDePret); }),
                Holds("G1 AUTO       Voiture"));
}

TEST(CodeTitles, ARecordIsNamedAfterItsListInTheSingular)
{
    for (const auto& [titre, singulier] :
         {std::pair("Motifs de départ", "Motif de départ"),
          {"Pays", "Pays"},
          {"Établissements prêteurs", "Établissement prêteur"},
          {"Niveaux de formation", "Niveau de formation"},
          {"Types d'action", "Type d'action"},
          {"Regroupements de natures de coûts", "Regroupement de natures de coûts"},
          {"Régimes de base obligatoires", "Régime de base obligatoire"},
          {"Codes DUCS", "Code DUCS"}})
        EXPECT_EQ(auSingulier(titre), singulier);
}

} // namespace
} // namespace ravo::test

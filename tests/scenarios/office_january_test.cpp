// An accountant's office changes its payroll plan for January, and sends it to its clients.
#include "core/database/company/bases.h"
#include "core/datamodel/lines/model_lines.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_BNSSAL.h"
#include "core/datamodel/records/F_COTSAL.h"
#include "core/datamodel/tables/pay_items.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/entry/batch_calculation.h"
#include "core/payroll/parameters/item_usage.h"
#include "core/payroll/plan/standard_hire.h"
#include "core/platform/paths.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "support/print/printed_pdf.h"
#include "support/program/program_fixture.h"

namespace ravo::test {
namespace {

using ::testing::AllOf;
using ::testing::Contains;
using ::testing::Each;
using ::testing::Not;

constexpr int newItem = 2990;
constexpr int sharedNumber = 2980; // another tax at a client's
constexpr int bonusItem = 300;
constexpr int wordedItem = 4200;
const DayNumber january = JourDepuisDate(1, 1, 2026);

void setConstant(const QString& code, double value, bool dated = false)
{
    const auto constants = openFile<F_CST>();
    BSEL_D_PoseCleConstante(*constants, code, 0);
    ASSERT_TRUE(found(SCHERCHER(constants, 1))) << code.toStdString();
    constants->CT_Constante1.setValue(value);
    if (dated)
        constants->CT_DateDeDebutDApplication = january;
    ASSERT_TRUE(written(SMODIFIER(constants)));
}

double constantOf(const QString& path, const QString& code)
{
    ScopedBases base;
    EXPECT_TRUE(openBases(&base, path));
    const auto constants = openFile<F_CST>(&base);
    BSEL_D_PoseCleConstante(*constants, code, 0);
    EXPECT_TRUE(found(SCHERCHER(constants, 1)));
    return constants->CT_Constante1.value();
}

QString wordingIn(const QString& path)
{
    ScopedBases base;
    EXPECT_TRUE(openBases(&base, path));
    const auto items = openFile<F_RUB>(&base);
    PrepareCleRubrique(*items, wordedItem);
    EXPECT_TRUE(found(SCHERCHER(items, 2)));
    return items->RU_Intitule;
}

void addContribution(int code, const QString& name, double rate, DayNumber from = 0)
{
    const auto items = openFile<F_RUB>();
    PrepareCleRubriqueType(*items, RubriqueCotisation, code);
    items->RU_Formule = FormuleBaseParTaux;
    items->RU_activite = 1;
    items->RU_NoDOrdre = CalculeNumeroOrdreRubrique(items);
    setDefautsDuType(*items);
    items->RU_Intitule = name;
    items->RU_Elements_.BaseDeCalcul = Operand::ofCode(u"BRUT");
    items->RU_Elements_.TauxPat = Operand::ofValue(rate);
    items->RU_DateDeDebutDApplication = from;
    ASSERT_TRUE(written(SCREER(items)));
    ASSERT_TRUE(placeRubriqueDansModeles(items, {ModeleNonCadre}, true));
}

// What the office decides for January: a contribution, a rate, a ceiling and a wording.
void changeForJanuary()
{
    addContribution(newItem, "Contribution de janvier", 0.5, january);
    setConstant("TP_FAMILLE", 5.45, true);
    setConstant("HS_PLAFOND", 8100, true);
}

void reword()
{
    const auto items = openFile<F_RUB>();
    PrepareCleRubrique(*items, wordedItem);
    ASSERT_TRUE(found(SCHERCHER(items, 2)));
    items->RU_Intitule = "Dialogue social et formation";
    ASSERT_TRUE(written(SMODIFIER(items)));
}

void giveBonusInModel(double amount)
{
    const auto models = openFile<F_BMOD>();
    PrepareCleBulletinModele(*models, ModeleNonCadre);
    ASSERT_TRUE(found(SCHERCHER(models, 1)));
    const auto items = openFile<F_RUB>();
    PrepareCleRubrique(*items, bonusItem);
    ASSERT_TRUE(found(SCHERCHER(items, 2)));
    Class_BulletinModele lines;
    ASSERT_TRUE(lines.LireFichier(BMOD_DonneCompteurNumero(models)));
    *operandeDeModele(lines, *items, Element::MontantSalarial) =
        Operand::ofValue(amount, Operand::Entered);
    lines.MarqueModifiee(*lines.LireLigne<F_BNSMOD>(bonusItem));
    ASSERT_TRUE(lines.EcrireFichier(BMOD_DonneCompteurNumero(models)));
}

// Every amount of every payslip, calculated again.
std::map<std::pair<int, int>, std::pair<double, double>> payslipsOf(const QString& path)
{
    std::map<std::pair<int, int>, std::pair<double, double>> amounts;
    EXPECT_TRUE(openCompany(path));
    {
        FileOwner files;
        const File<F_SAL> employees = files.files().add<F_SAL>();
        ContexteLot lot;
        CalculParLot run(files, lot, {});
        int count = 0;
        for (Status read = SPREMIERE(employees, 1); hasRecord(read);
             read = SAVANCER(employees, 1), ++count)
            run.BCAL_G_CalculeSalarie();
        EXPECT_EQ(run.finish().calcules, count);
        for (const F_BNSSAL& line : records(openFile<F_BNSSAL>(), 1))
            amounts[{line.Sa_No_Salarie, line.RB_Numero}] = {line.RB_Rub_.Valeur_MontantSal, 0};
        for (const F_COTSAL& line : records(openFile<F_COTSAL>(), 1))
            amounts[{line.SA_No_Salarie, line.CB_Numero}] = {line.CB_Rub_.Valeurs_.MontantSal,
                                                             line.CB_Rub_.Valeurs_.MontantPat};
    }
    closeCompany();
    std::erase_if(amounts, [](const auto& each) { return each.second == std::pair(0.0, 0.0); });
    return amounts;
}

class OfficeInJanuary : public ProgramTest {
protected:
    // A client with two employees, one above the ceiling. `own` sets what is his alone.
    QString client(const QString& name, const std::function<void()>& own, int year = 2026,
                   int month = 1)
    {
        const QString path = productPath(name.section(' ', 0, 0) + ".RVB");
        EXPECT_TRUE(createCompany(path, {.raison = name, .annee = year, .mois = month}));
        EXPECT_TRUE(ChargePlanStandard() && ChargeModelesStandard());
        {
            TBaseF set;
            for (const auto& [number, pay] : {std::pair("1", 2800), {"2", 5200}})
                EXPECT_TRUE(embaucheSalarie(
                    set,
                    {.matricule = number, .nom = "DUPONT", .salaire = double(pay), .impot = 0}));
        }
        own();
        closeCompany();
        return path;
    }

    void leave()
    {
        for (int i = 0; i < 10 && user.screenNumber() != 0; ++i)
            user.press(Qt::Key_Escape);
    }
};

TEST_F(OfficeInJanuary, EachClientGetsTheChangesAndKeepsHisOwnValues)
{
    const auto ofBakery = [] {
        setConstant("MS_MUTUEL", 0); // no health cover
        setConstant("MP_MUTUEL", 0);
        setConstant("EFFECTIF", 14);
        setConstant("TX_HS25", 130);
        giveBonusInModel(150);
    };
    const auto ofGarage = [] {
        addContribution(sharedNumber, "Taxe du port", 1.2);
        setConstant("TP_AT", 2.4);
        setConstant("TP_MOBILIT", 1.75);
    };
    QString bakery, garage, late, bakeryByHand, garageByHand;
    std::unique_ptr<SqlServer> server;
    user.run([&] {
        window().root.ROOTUNIT_FermeSociete();
        bakery = client("BOULANGERIE MARTIN", ofBakery);
        late = client(
            "RETARD ET FILS", [] { setConstant("TP_AT", 3.1); }, 2025, 12);
        bakeryByHand = client("TEMOIN1", [&] { ofBakery(), changeForJanuary(); });
        garageByHand = client("TEMOIN2", [&] { ofGarage(), changeForJanuary(); });
    });
    user.click("Créer une société");
    user.fill("Raison sociale", "Cabinet");
    user.click("Créer un plan de paie personnalisé, et non une société");
    user.click("Suivant");
    user.click("Créer");
    leave();
    const QString plan = GSOC_CheminBase();
    ASSERT_THAT(plan, Says("CABINET.UPP"));
    std::map<std::pair<int, int>, std::pair<double, double>> december;
    user.run([&] {
        addContribution(sharedNumber, "Taxe sur les bureaux", 0.9);
        changeForJanuary();
        reword();
        window().root.ROOTUNIT_FermeSociete();
        december = payslipsOf(late);
        server = std::make_unique<SqlServer>();
        garage = client("GARAGE DU PORT", ofGarage);
        window().root.ROOTUNIT_OuvreSociete(plan);
    });

    user.command("Transférer le plan vers des sociétés");
    user.list().selectAll();
    user.click("Tout marquer");
    user.click("Suivant");
    for (const QString& path : {bakery, garage, late}) {
        user.file = path;
        user.click("Ajouter");
    }
    EXPECT_THAT(user.rows(), Contains(Says("décembre 2025")));
    user.click("Tout marquer");
    user.click("Transférer");
    const PrintedPdf pdf;
    user.click("Lancer");
    ASSERT_TRUE(user.waitFor([&] { return user.screenNumber() == Boite::Avertissement; }, 60000));
    EXPECT_THAT(user.boxText(), Says("RETARD ET FILS (décembre 2025)"));
    user.click("Non");
    ASSERT_TRUE(user.waitFor([&] { return user.screenNumber() == 8210; }, 60000));
    EXPECT_THAT(user.rows(), Each(Not(Says("MUTUEL"))));
    for (const char* own : {"TX_HS25", "Taxe du port", "2980 Taxe sur les bureaux"}) {
        user.selectRow(own);
        user.press(Qt::Key_Minus);
    }
    user.selectRow("4200");
    user.click("Sociétés");
    EXPECT_THAT(user.rows(), Not(Contains(Says("RETARD ET FILS"))));
    user.selectRow("GARAGE DU PORT");
    user.press(Qt::Key_Minus);
    user.click("OK");
    EXPECT_THAT(user.rows(), Contains(Says("1 sur 2 : BOULANGERIE MARTIN")));
    user.click("Transférer");
    ASSERT_TRUE(user.waitFor([&] { return !pdf.path().isEmpty(); }, 60000));
    EXPECT_THAT(pdf.text(),
                AllOf(Says("GARAGE DU PORT : transfert fait, avec des refus ou des remarques : 1 ; "
                           "fiches démarquées pour elle : 1\n"),
                      Says("Ce numéro est ici celui d'une fiche propre à cette société"),
                      Says("RETARD ET FILS : transfert fait, avec des refus")));
    leave();

    user.run([&] {
        window().root.ROOTUNIT_FermeSociete();
        EXPECT_EQ(payslipsOf(bakery), payslipsOf(bakeryByHand));
        EXPECT_EQ(payslipsOf(garage), payslipsOf(garageByHand));
        EXPECT_EQ(payslipsOf(late), december);
    });
    EXPECT_EQ(constantOf(bakery, "TX_HS25"), 130);
    EXPECT_EQ(constantOf(bakery, "MS_MUTUEL"), 0);
    EXPECT_EQ(constantOf(garage, "TP_MOBILIT"), 1.75);
    EXPECT_EQ(constantOf(late, "TP_AT"), 3.1);
    EXPECT_EQ(constantOf(late, "HS_PLAFOND"), 8037);
    EXPECT_EQ(wordingIn(late), "Dialogue social");
    EXPECT_EQ(wordingIn(garage), "Dialogue social");
    EXPECT_EQ(wordingIn(bakery), "Dialogue social et formation");
}

} // namespace
} // namespace ravo::test

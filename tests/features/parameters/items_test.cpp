#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/datamodel/records/F_CST_RUBRIQUE.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/records/F_MOD.h"
#include "core/datamodel/records/F_VAN.h"
#include "core/payroll/accounting/entry_models.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/calculation/item_totals.h"
#include "core/payroll/calculation/model_application.h"
#include "core/payroll/loans/advances.h"
#include "core/payroll/parameters/item_usage.h"
#include "core/platform/switches.h"
#include "core/session/commands.h"
#include "core/session/rights.h"
#include "features/company/registration.h"
#include "features/funds/registration.h"
#include "features/parameters/constants/constant_list.h"
#include "features/parameters/items/items.h"
#include "support/database/read_faults.h"
#include "support/database/write_faults.h"
#include "support/payroll/payroll_fixture.h"
#include "support/print/printed_pdf.h"
#include "support/ui/scenario.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/command_states.h"

#include <QAbstractItemView>
#include <QRegularExpression>
#include <QTreeWidget>

#include <set>

namespace ravo::test {
namespace {

using ::testing::Contains;
using ::testing::ElementsAre;
using ::testing::Eq;
using ::testing::IsEmpty;
using ::testing::Not;
using ::testing::UnorderedElementsAre;

std::optional<F_RUB> item(int code)
{
    const auto rubriques = openFile<F_RUB>();
    PrepareCleRubrique(*rubriques, code);
    return found(SCHERCHER(rubriques, 2)) ? std::optional(*rubriques) : std::nullopt;
}

bool onPayslip(int salarie, int rubrique)
{
    Class_BulletinSalarie bulletin;
    EXPECT_TRUE(bulletin.LireFichier(salarie));
    const LigneBulletin ligne(bulletin, *item(rubrique));
    return ligne && ligne.estActive();
}

class Items : public ::testing::Test, public PayrollCompany {
protected:
    Items()
    {
        registerCompanyScreens();
        registerFunds();
        registerConstantScreens();
        registerItems();
    }

    void onItem(int code, const QString& command)
    {
        if (user.screenNumber() == 0)
            user.run([] { runCommand(119); });
        user.selectRow(QString::number(code));
        user.command(command);
    }

    void expectMessage(int number, const QString& button = "OK")
    {
        ASSERT_FALSE(user.messages().empty());
        EXPECT_EQ(user.messages().back(), number) << user.boxText().toStdString();
        user.click(button);
    }

    void addToModel(int modele)
    {
        user.click("Bulletins modèles");
        user.click("Ajouter");
        user.selectRow(modele == ModeleCadre ? "Cadre" : "Non-cadre");
        user.command("Choisir");
    }

    double paid(const QString& matricule, int rubrique)
    {
        select(matricule);
        EXPECT_TRUE(calculate());
        return value(rubrique);
    }

    Scenario user;
};

TEST_F(Items, ANewContributionCreatesItsRateAndReachesOnlyTheEmployeesOfItsModel)
{
    hirePaid("0001", 3000, ModeleNonCadre);
    hirePaid("0002", 4000, ModeleCadre);
    calculateAll();
    onItem(100, "Créer");
    user.fill("Code", "2100");
    expectMessage(1);
    user.fill("Code", "6500");
    user.fill("Intitulé", "Retraite supplémentaire");
    user.choose("Type", "Cotisation");
    EXPECT_EQ(user.text("Formule"), "Base × Taux");
    user.command("Enregistrer");
    EXPECT_THAT(user.boxText(), Says("n'a pas de caisse"));
    user.click("Non");
    user.click("Rubrique");
    user.fill("Caisse", "3");
    user.click("Calcul");
    EXPECT_FALSE(user.enabled("Nombre/Valeur ou constante"));
    user.fill("Base/Valeur ou constante", "BRUT");
    user.fill("Taux salarial/Valeur ou constante", "TS_SUPP");
    user.click("Créer");
    user.click("Valeur");
    user.click("Continuer");
    user.fill("Valeur", "1,5");
    user.command("Enregistrer");
    addToModel(ModeleCadre);
    EXPECT_EQ(user.rows().size(), 1);
    user.command("Enregistrer");
    // That of most contributions, which a new one of the plan may change
    const QString ceiling =
        QRegularExpression("le plafond (PLAF\\w+)").match(user.boxText()).captured(1);
    EXPECT_FALSE(ceiling.isEmpty()) << user.boxText().toStdString();
    user.click("Oui");
    expectMessage(467, "Oui");

    EXPECT_EQ(item(6500)->RU_NoDOrdre, 5'650'000);
    EXPECT_EQ(item(6500)->RU_plafond.code().text().trimmed(), ceiling);
    F_RUB created = *item(6500);
    for (const Element printed : {Element::Base, Element::TauxSalarial, Element::MontantSalarial})
        EXPECT_TRUE(operandeDeRubrique(created, printed).flags & IndicateurElement::Totalise);
    EXPECT_EQ(paid("0002", 6500), 60);
    EXPECT_EQ(paid("0001", 6500), 0);

    // The employer's charge, and both shares of what its fund is owed.
    int booked = 0;
    for (const F_MOD& element : records(openFile<F_MOD>(), 1))
        booked += element.MO_CodeElement.text() == "6500";
    EXPECT_EQ(booked, 3);
}

TEST_F(Items, AnotherFormulaClearsTheElementsAndADeductionReversesTheCumuls)
{
    onItem(100, "Créer");
    user.fill("Code", "320");
    user.click("Calcul");
    user.fill("Base/Valeur ou constante", "12");
    user.click("Rubrique");
    user.choose("Formule", "Nombre × Base");
    user.choose("Sens", "Retenue");
    user.click("Compl. 1");
    user.click("Cumuls");
    user.selectRow("AVANT_NAT");
    user.click(*user.list().viewport(),
               user.list().visualRect(user.list().currentIndex().siblingAtColumn(2)).center());
    user.command("Enregistrer");
    user.click("Non"); // the amounts that other deductions declare

    EXPECT_EQ(item(320)->RU_Elements_.BaseDeCalcul.value(), 0);
    EXPECT_EQ(item(320)->RU_BulletinsInterdits, 0x02);
    EXPECT_EQ(sensDuCumul(*item(320), Cumul::Brut), -1);
    EXPECT_EQ(sensDuCumul(*item(320), Cumul::AvantagesEnNature), 1);
    onItem(320, "Modifier");
    for (const char* fixed : {"Code", "Type", "Formule"})
        EXPECT_FALSE(user.enabled(fixed)) << fixed;
}

TEST_F(Items, ASaveChangesOnlyWhatWasTyped)
{
    changeItem(2200, [](F_RUB& rubrique) {
        operandeDeRubrique(rubrique, Element::TauxSalarial) = Operand::ofValue(1.0 / 3);
    });
    for (const int code : {400, 2200}) {
        F_RUB expected = *item(code);
        onItem(code, "Modifier");
        user.fill("Intitulé", "Renommée");
        for (const char* page : {"Rubrique", "Calcul", "Cumuls", "Déclarations"}) {
            user.click(page);
            for (int field = 0; field < 30; ++field)
                user.press(Qt::Key_Tab);
        }
        user.command("Enregistrer");

        const F_RUB saved = *item(code);
        expected.RU_Intitule = "Renommée";
        expected.RU_DateModification = saved.RU_DateModification;
        EXPECT_EQ(std::memcmp(&saved, &expected, sizeof saved), 0) << code;
    }
}

TEST_F(Items, AnItemThatIsDeactivatedThenActivatedIsPaidAsBefore)
{
    const int salarie = hirePaid("0001", 3000);
    enter(310, Element::MontantSalarial, 100);
    save();
    const std::set<int> models = modelesDeLaRubrique(*item(310));
    const auto paid = [&] {
        calculateAll();
        select("0001");
        return cumul(Cumul::Brut);
    };
    EXPECT_EQ(paid(), 3100);

    for (const bool saved : {false, true}) {
        onItem(310, "Modifier");
        user.click("En activité");
        user.press(Qt::Key_Escape);
        user.click("Désactiver");
        user.click(saved ? "Enregistrer" : "Ne pas enregistrer");
        EXPECT_EQ(item(310)->RU_activite, !saved);
        select("0001");
        EXPECT_EQ(value(310), saved ? 0 : 100);
        EXPECT_EQ(fiche().FP_Salaire_.EtaPaie, saved ? EtatPaie::ACalculer : EtatPaie::Calcule);
        EXPECT_TRUE(onPayslip(salarie, 310));
        EXPECT_EQ(modelesDeLaRubrique(*item(310)), models);
    }
    EXPECT_EQ(paid(), 3000);

    onItem(310, "Modifier");
    user.click("En activité");
    user.command("Enregistrer");
    EXPECT_EQ(paid(), 3100);
}

TEST_F(Items, APayslipThatLosesAnAmountIsToCalculateAgain)
{
    hirePaid("0001", 3000);
    for (const int code : {300, 310})
        enter(code, Element::MontantSalarial, 100);
    save();
    const auto state = [&] {
        select("0001");
        return int(fiche().FP_Salaire_.EtaPaie);
    };
    const auto removed = [&](int code, const std::function<void()>& remove) {
        calculateAll();
        ASSERT_EQ(state(), EtatPaie::Calcule);
        onItem(code, "Modifier");
        remove();
        EXPECT_EQ(state(), EtatPaie::ACalculer) << code;
    };
    removed(300, [&] {
        user.click("En activité");
        user.command("Enregistrer");
        user.click("Désactiver");
    });
    removed(310, [&] {
        user.click("Bulletins modèles");
        user.selectRow(QString::number(ModeleNonCadre));
        user.click("Retirer");
        user.click("Oui");
        user.command("Enregistrer");
        user.click("Oui"); // his 100 are lost
        expectMessage(467, "Non");
    });
}

// A list that was cut short would be saved so.
TEST_F(Items, OneWhoseModelsCantBeReadDoesNotOpen)
{
    const std::set<int> models = modelesDeLaRubrique(*item(310));
    ASSERT_GT(models.size(), 1U);
    constexpr int stride = 7; // the models alone are more reads than that
    int refused = 0;
    for (int rank = 1;; rank += stride) {
        user.run([] { runCommand(119); });
        user.selectRow("310");
        const int list = user.screenNumber();
        std::optional<FailingRead> fault(std::in_place, rank);
        user.command("Modifier");
        const bool reached = fault->reached();
        fault.reset();
        user.takeErrors();
        if (user.screenNumber() == list) {
            ++refused;
        } else if (user.screen().commands().available(Commande::Valider)) {
            user.click("Bulletins modèles");
            EXPECT_EQ(user.rows().size(), models.size()) << rank;
        }
        while (user.screenNumber() != 0)
            user.press(Qt::Key_Escape);
        if (!reached)
            break;
    }
    EXPECT_GT(refused, 1);
}

TEST_F(Items, AnOrderNumberBelongsToOneItemOfAType)
{
    onItem(310, "Modifier");
    user.fill("Numéro d'ordre", QString::number(item(300)->RU_NoDOrdre));
    user.command("Enregistrer");
    expectMessage(731, "Non");
    user.click("Placer après");
    user.selectRow("100");
    user.click("Choisir");
    user.command("Enregistrer");

    const int first = item(100)->RU_NoDOrdre;
    EXPECT_EQ(item(310)->RU_NoDOrdre, first + 1);
    EXPECT_THAT(user.rows().at(1), Says("Prime exceptionnelle"));
    EXPECT_EQ(numeroOrdreApres(RubriqueBrut, first), first + 2);
}

TEST_F(Items, ACopyJoinsTheModelsAndTakesTheBreakdownsOfItsSource)
{
    const int salarie = hirePaid("0001", 3000);
    const auto ventilations = openFile<F_VAN>();
    ventilations->VA_Ventilation = 7;
    ventilations->RU_Rubrique = 300;
    ASSERT_TRUE(written(SCREER(ventilations)));

    onItem(300, "Dupliquer");
    user.fill("Code", "302");
    user.click("Bulletins modèles");
    user.selectRow(QString::number(ModeleCadre));
    user.click("Retirer");
    user.click("Oui");
    user.command("Enregistrer");
    EXPECT_THAT(user.boxText(), Says("PRIME_MOIS"));
    user.click("Non"); // it isn't counted where its source is

    EXPECT_THAT(modelesDeLaRubrique(*item(302)), ElementsAre(ModeleNonCadre, ModeleApprenti, 4, 5));
    EXPECT_TRUE(onPayslip(salarie, 302));
    EXPECT_EQ(SFINFO(ventilations).used, 2);
}

// A month of leave: he keeps the car, and isn't paid its tenth again.
TEST_F(Items, TheCopyOfABenefitIsLeftOutOfTheLeaveAsItsSourceIs)
{
    onItem(600, "Dupliquer");
    user.fill("Code", "605");
    user.command("Enregistrer");
    EXPECT_THAT(user.boxText(), Says("CP_EN_NAT"));
    user.click("Oui");
    hirePaid("0001", 2600);
    fiche().FP_Conges_.CumulsBrutPrecedent = 12 * 2900;
    fiche().FP_Conges_.AcquisPrecedent = fiche().FP_Conges_.ResteAPrendre = 30;
    enterCumul(Cumul::CongesPris, 26);
    enter(605, Element::MontantSalarial, 300);
    ASSERT_TRUE(calculate());
    EXPECT_EQ(cumul(Cumul::Brut), 3004);
}

TEST_F(Items, ACopyOfTheMonthlyBonusFollowsTheSalaryAndIsInTheLeaveAsItIs)
{
    constexpr int bonus = 300, copy = 302, unpaidHours = 100;
    onItem(bonus, "Dupliquer");
    user.fill("Code", QString::number(copy));
    user.command("Enregistrer");
    EXPECT_THAT(user.boxText(), Says("PRIME_BASE"));
    user.click("Oui");
    hirePaid("0001", 2600);
    enterCumul(Cumul::CongesPris, 6);
    enterCumul(unpaidHours, 35);
    const auto grossWith = [&](int item) {
        enter(item, Element::Base, 300);
        EXPECT_TRUE(calculate());
        enter(item, Element::Base, 0);
        return cumul(Cumul::Brut);
    };
    EXPECT_EQ(grossWith(copy), grossWith(bonus));
}

TEST_F(Items, ACopyOfTheItemOfAdvancesIsNotThatOfAdvances)
{
    onItem(8500, "Dupliquer");
    user.fill("Code", "8450");
    user.command("Enregistrer");
    const auto rubriques = openFile<F_RUB>();
    findRubriqueDesAcomptes(rubriques);
    EXPECT_EQ(rubriques->RU_Rubrique, 8500);
    EXPECT_EQ(item(8450)->RU_CodeMemo, "");
}

// A rent is no debt that a creditor seizes.
TEST_F(Items, ACopyOfTheGarnishmentIsWithheldWhole)
{
    constexpr int seizure = 8560, rent = 8570;
    onItem(seizure, "Dupliquer");
    user.fill("Code", QString::number(rent));
    user.command("Enregistrer");
    EXPECT_THAT(user.boxText(), Says("SAISIE_RET"));
    user.click("Oui");
    user.click("Oui");
    hirePaid("0001", 1800);
    enter(rent, Element::MontantSalarial, 700);
    enter(seizure, Element::MontantSalarial, 900);
    calculate(); // and says that the garnishment takes less
    EXPECT_EQ(value(rent), 700);
    EXPECT_GT(value(seizure), 0);
    EXPECT_LT(value(seizure), 700);
}

TEST_F(Items, ACopiedBonusIsPlacedBeforeTheOvertimeThatCountsIt)
{
    onItem(190, "Dupliquer");
    user.fill("Code", "320");
    user.command("Enregistrer");
    EXPECT_THAT(user.boxText(), Says("200 Heures supplémentaires à 25 % avant 320"));
    user.click("Non");
    user.click("Placer après");
    user.selectRow("190");
    user.click("Choisir");
    user.command("Enregistrer");
    ASSERT_TRUE(item(320));
    EXPECT_LT(item(320)->RU_NoDOrdre, item(200)->RU_NoDOrdre);
}

TEST_F(Items, ABaseIsDeclaredOnceAndACalculationFindsWhatItCounts)
{
    const auto declares = [](int code) { return sensDeclare(*item(code), Declaration::Das, 7); };
    onItem(2200, "Dupliquer");
    user.fill("Code", "2205");
    user.command("Enregistrer");
    EXPECT_THAT(user.boxText(), Says("Non-cadre, Cadre"));
    user.click("Oui");
    EXPECT_THAT(user.boxText(), Says("La rubrique 2200 déclare déjà : Base brute"));
    user.click("Oui");
    user.click("Non"); // the sums that name its source
    EXPECT_EQ(declares(2200), 1);
    EXPECT_EQ(declares(2205), 0);

    changeItem(2205, [](F_RUB& copie) { setSensDeclare(copie, Declaration::Das, 7, 1); });
    for (const bool joins : {false, true}) {
        onItem(2205, "Modifier");
        if (joins) {
            addToModel(ModeleNonCadre);
        } else {
            user.click("Bulletins modèles");
            user.selectRow(QString::number(ModeleNonCadre));
            user.click("Retirer");
            user.click("Oui");
        }
        user.command("Enregistrer");
        if (joins) {
            EXPECT_THAT(user.boxText(), Says("2200, 2205 : Base brute"));
            user.click("Oui");
        }
    }

    onItem(2200, "Modifier");
    user.click("En activité");
    user.command("Enregistrer");
    user.click("Désactiver");
    EXPECT_THAT(user.boxText(), Says("la seule à déclarer : Base plafonnée"));
    user.click("Non");
    user.press(Qt::Key_Escape);
    user.click("Quitter sans enregistrer");

    const int place = item(7100)->RU_NoDOrdre;
    onItem(7100, "Modifier");
    user.click("Placer après");
    user.selectRow("2300");
    user.click("Choisir");
    user.command("Enregistrer");
    EXPECT_THAT(user.boxText(), Says("7100 CSG déductible avant 6200 Mutuelle"));
    user.click("Non");
    user.press(Qt::Key_Escape);
    user.click("Ne pas enregistrer");
    EXPECT_EQ(item(7100)->RU_NoDOrdre, place);
}

TEST_F(Items, AContributionThatChangesFundLeavesTheClosedMonthsToTheFormerOne)
{
    const int salarie = hirePaid("0001", 3000, ModeleCadre);
    create<F_HCOT>([=](F_HCOT& ligne) {
        ligne.SA_No_Salarie = salarie;
        ligne.HC_Rubrique = 6100;
    });
    hirePaid("0002", 4000, ModeleCadre);
    enter(6100, Element::TauxPatronal, 3);
    save();
    const int withoutIt = hirePaid("0003", 4000, ModeleCadre);
    ASSERT_TRUE(BMOD_AppliqueModeleAuBulletin(Get_PBulletinSalarie(files()), Class_BulletinModele(),
                                              {{}, {6100}}));
    save();
    const double paidBefore = paid("0002", 6100);
    const F_RUB before = *item(6100);
    const std::set<int> models = modelesDeLaRubrique(before);
    const auto entries = [](int code) {
        int count = 0;
        for (const F_MOD& element : records(openFile<F_MOD>(), 1))
            count += element.MO_CodeElement.text() == QString::number(code);
        return count;
    };
    const int booked = entries(6100);
    onItem(6100, "Modifier");
    EXPECT_FALSE(user.enabled("Sens"));
    user.fill("Caisse", "4");
    user.command("Enregistrer");
    user.click("À partir de ce mois");

    EXPECT_EQ(item(6100)->RU_Caisse, before.RU_Caisse);
    EXPECT_FALSE(item(6100)->RU_activite);
    EXPECT_THAT(modelesDeLaRubrique(*item(6100)), IsEmpty());
    ASSERT_TRUE(item(6101));
    EXPECT_EQ(item(6101)->RU_Caisse, 4);
    EXPECT_EQ(modelesDeLaRubrique(*item(6101)), models);
    EXPECT_TRUE(onPayslip(salarie, 6101));
    EXPECT_FALSE(onPayslip(withoutIt, 6101));
    EXPECT_EQ(paid("0002", 6101), paidBefore) << "at the rate that was typed for him";
    EXPECT_EQ(entries(6100), booked) << "the closed months are still to be booked";
    EXPECT_GT(entries(6101), 0);
}

TEST_F(Items, TheFirstContributionOfAFundIsBookedApartFromTheFundItLeaves)
{
    const auto accounts = [this](int code) {
        std::multiset<QString> found;
        for (const PieceEcriture& model : lisModeles(files())) {
            for (const LigneEcriture& line : model.lignes) {
                for (const F_MOD& element : line.elements()) {
                    if (element.MO_CodeElement.text().trimmed() == QString::number(code))
                        found.insert(line.ecriture.EG_CompteGeneral.text().left(4));
                }
            }
        }
        return found;
    };
    const std::multiset<QString> neighbour = accounts(4110);
    ASSERT_THAT(accounts(4200), Eq(neighbour));
    auto fund = openFile<F_KES>();
    fund->KE_Code = 50;
    fund->KE_Intitule1 = "CIBTP";
    ASSERT_TRUE(written(SCREER(fund)));

    onItem(4200, "Modifier");
    user.fill("Caisse", "50");
    user.command("Enregistrer");
    EXPECT_THAT(accounts(4200), UnorderedElementsAre("6458", "4378", "4378"));
    EXPECT_THAT(accounts(4110), Eq(neighbour));

    // The next one joins it, and one that comes back leaves nothing behind.
    onItem(4110, "Modifier");
    user.fill("Caisse", "50");
    user.command("Enregistrer");
    EXPECT_THAT(accounts(4110), Eq(accounts(4200)));
    onItem(4110, "Modifier");
    user.fill("Caisse", "1");
    user.command("Enregistrer");
    EXPECT_THAT(accounts(4110), Eq(neighbour));
}

TEST_F(Items, AFundChosenByMistakeCostsNoDeclarationCode)
{
    const F_RUB before = *item(2500);
    ASSERT_FALSE(before.RU_CodeDUCS.isBlank());
    onItem(2500, "Modifier");
    user.fill("Caisse", "99");
    user.click("Créer");
    user.press(Qt::Key_Escape);
    EXPECT_EQ(user.text("Caisse"), QString::number(before.RU_Caisse));
    EXPECT_EQ(user.text("Code DUCS").trimmed(), before.RU_CodeDUCS.text().trimmed());

    user.fill("Caisse", "4");
    EXPECT_EQ(user.text("Code DUCS"), "");
    user.fill("Caisse", QString::number(before.RU_Caisse));
    EXPECT_EQ(user.text("Code DUCS").trimmed(), before.RU_CodeDUCS.text().trimmed());
}

TEST_F(Items, AnItemInUseIsNotDeleted)
{
    for (const int code : {701, 702, 703})
        defineItem(code, RubriqueBrut, FormuleMontant);
    hirePaid("0001", 3000);
    enter(701, Element::MontantSalarial, 10);
    save();
    const auto lignes = openFile<F_CST_RUBRIQUE>();
    BSEL_D_PoseCleRubriqueConstante(*lignes, QString("PRIMES"), 702);
    ASSERT_TRUE(written(SCREER(lignes)));

    for (const auto& [code, message] : {std::pair{100, 150}, {701, 150}, {702, 148}, {900, 394}}) {
        onItem(code, "Supprimer");
        expectMessage(message);
        EXPECT_TRUE(item(code));
    }
    onItem(703, "Supprimer");
    user.click("Supprimer");
    EXPECT_FALSE(item(703));
}

TEST_F(Items, AUserWhoMayOnlyConsultChangesNothing)
{
    const auto restore = qScopeGuard([] { currentRights() = {}; });
    currentRights().set(11902, noRights);
    currentRights().set(11907, allRights);
    onItem(300, "Modifier");
    EXPECT_FALSE(user.enabled("Intitulé"));
    user.click("Bulletins modèles");
    user.click("Retirer");
    EXPECT_EQ(user.screenNumber(), 282);
    EXPECT_EQ(user.rows().size(), 5);
    EXPECT_FALSE(user.screen().commands().available(Commande::Valider));
}

TEST_F(Items, TheListFollowsItsTabsAndItsTreeAndTheChooserItsType)
{
    user.run([] { runCommand(119); });
    const auto all = user.rows().size();
    user.click("Heures sup.");
    const QStringList overtime = user.rows();
    EXPECT_THAT(overtime, Contains(Says("Heures suppl")).Times(3));
    EXPECT_LT(overtime.size(), all);
    user.command("Arborescence");
    EXPECT_EQ(user.screenNumber(), 281);
    EXPECT_EQ(user.rows(), overtime);
    user.click("Autres");
    EXPECT_THAT(user.rows(), Contains(Says("Assurance chômage")));
    EXPECT_THAT(user.rows(), Not(Contains(Says("Salaire de base"))));
    user.click("Toutes");
    user.command("Arborescence");
    user.press(Qt::Key_Tab);
    EXPECT_EQ(user.rows().size(), all);
    auto& tree = *user.screen().findChild<QTreeWidget*>();
    user.click(
        *tree.viewport(),
        tree.visualItemRect(tree.findItems("4 Mutuelle", Qt::MatchRecursive).at(0)).center());
    user.press(Qt::Key_Tab);
    EXPECT_THAT(user.rows(), ElementsAre(Says("6200")));

    std::optional<F_RUB> choisie;
    user.run([&] { choisie = ChoisitChamp({.code = 8500, .depart = {.type = RubriqueNet}}); });
    EXPECT_THAT(user.rows(), ::testing::AllOf(Contains(Says("8500")), Not(Contains(Says("6200")))));
    user.command("Choisir");
    EXPECT_EQ(choisie->RU_Rubrique, 8500);
}

TEST_F(Items, ThePlansMaintainersSetItsFlagsInTheList)
{
    const auto restore = qScopeGuard([kept = arguments()] { setArguments(kept); });
    setArguments({"/PPK"});
    onItem(200, "Rubrique du plan standard");
    EXPECT_TRUE(user.currentRow().endsWith("|N"));
    user.command("Effacer l'indicateur du plan");
    EXPECT_EQ(item(200)->ZR_RU_FlagInfosGenerales, 0);
}

TEST_F(Items, TheListAndTheSheetsPrint)
{
    PrintedPdf pdf;
    onItem(100, "Imprimer");
    user.click("Imprimer");
    EXPECT_THAT(pdf.text(), Holds("2200 Vieillesse plafonnée URSSAF Retenue Base × Taux TRANCHE_1 "
                                  "TS_VIEIL_P TP_VIEIL_P"));

    user.run(RUB_E_EditeRubriques);
    user.fill("Du code", "600");
    user.fill("Au code", "2200");
    user.choose("État", "Fiches détaillées");
    user.click("Imprimer");
    EXPECT_THAT(pdf.text(), Holds("Se retranche de NET_PAYER, NET_IMPOS"));
    EXPECT_THAT(pdf.text(), Not(Holds("Salaire de base")));
}

class ItemRules : public PayrollTest {};

TEST_F(ItemRules, ModelAndEmployeesChangeTogetherOrNotAtAll)
{
    const std::array salaries{hirePaid("0001", 3000), hirePaid("0002", 2000)};
    const F_RUB prime = *item(300);
    const auto isHeld = [&](bool held) {
        EXPECT_EQ(modelesDeLaRubrique(prime).contains(ModeleNonCadre), held);
        for (const int salarie : salaries)
            EXPECT_EQ(onPayslip(salarie, 300), held);
    };
    const int writes = failEachWrite(
        [&] {
            Transaction transaction;
            return placeRubriqueDansModeles(prime, {ModeleCadre}, true) && transaction.commit();
        },
        [&] { isHeld(true); });
    EXPECT_GE(writes, 3);
    isHeld(false);
}

TEST_F(ItemRules, TheBasesOfTheAnnualReturnExcludeEachOther)
{
    using enum TotalRubrique::Regle;
    const auto totaux = montantsDeclares(RubriqueCotisation);
    const auto row = [&](auto regle) {
        return *std::ranges::find(totaux, regle, &TotalRubrique::regle);
    };
    F_RUB rubrique;
    row(BaseBrute).setSens(rubrique, 1);
    EXPECT_EQ(row(BasePlafonnee).sens(rubrique), 1);
    EXPECT_FALSE(row(BaseCsg).disponible(rubrique));

    rubrique = {};
    row(BaseCsg).setSens(rubrique, -1);
    EXPECT_EQ(rubrique.RU_BaseCSG, 1);
    EXPECT_EQ(rubrique.RU_DASEnMoins, 0x40);
    EXPECT_FALSE(row(BaseBrute).disponible(rubrique));
    row(TaxeSurSalaires).setSens(rubrique, 1);
    EXPECT_EQ(rubrique.RU_DasTaux, 1);
}

} // namespace
} // namespace ravo::test

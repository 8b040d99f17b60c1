#include "datamodel/records/F_GROUPE.h"
#include "datamodel/records/F_GROUPEBMOD.h"
#include "datamodel/records/F_QUESTION.h"
#include "datamodel/records/F_REPONSE.h"
#include "payroll/constants/constant_definition.h"
#include "payroll/events/event_records.h"
#include "platform/switches.h"
#include "screens/payroll-parameters/constants/constant_list.h"
#include "screens/payroll-parameters/constants/constant_texts.h"
#include "screens/payroll-parameters/constants/constant_trees.h"
#include "screens/payroll-parameters/constants/expression_keypad.h"
#include "screens/payroll-parameters/constants/groups/cumul_chooser.h"
#include "screens/payroll-parameters/constants/record/constant_entry.h"
#include "screens/payroll-parameters/items/items.h"
#include "session/commands.h"
#include "session/rights.h"
#include "support/payroll/payroll_fixture.h"
#include "support/print/printed_pdf.h"
#include "support/ui/scenario.h"
#include "ui/fields/lists/list_field.h"
#include "ui/fields/lists/tree_field.h"

#include <QScopeGuard>
#include <QTreeWidget>

namespace ravo::test {
namespace {

using ::testing::Contains;
using ::testing::ElementsAre;
using ::testing::Not;

class ConstantScreens : public ::testing::Test, public PayrollCompany {
protected:
    ConstantScreens()
    {
        registerConstantScreens();
        hirePaid("0001", 3000);
    }

    void openList()
    {
        user.run([] { runCommand(118); });
    }

    void create(const QString& type, const QString& code)
    {
        user.run([] { CST_G_GereConstante({}); });
        user.click(type);
        user.click("Continuer");
        user.fill("Code", code);
    }

    void modify(const QString& code)
    {
        user.run([code] {
            const F_CST constante = *litConstante(code);
            CST_G_GereConstante({.mode = ModeFiche::Modification, .constante = &constante});
        });
    }

    // Saves; the constant must then open with nothing to save, and show `shown` in that field.
    void saveAndReopen(const QString& code, const QString& field, const QString& shown)
    {
        user.command("Enregistrer");
        ASSERT_EQ(user.screenNumber(), 0) << qPrintable(user.boxText());
        modify(code);
        EXPECT_THAT(user.text(field), Says(qPrintable(shown)));
        user.press(Qt::Key_Escape);
        ASSERT_EQ(user.screenNumber(), 0);
    }

    void typeCell(const QString& text)
    {
        user.type(text);
        user.press(Qt::Key_Return);
    }

    void defineScale(const QString& code, int rows)
    {
        DetailConstante detail;
        for (int row = 1; row <= rows; ++row)
            detail.bareme.push_back(
                {Operand::ofValue(row < rows ? 100 * row : 0), Operand::ofValue(row)});
        defineConstant(code, ConstanteBareme, [&](F_CST& c) {
            c.CT_Operande1 = int(Comparaison::Inferieur);
            c.CT_Constante2 = Operand::ofValue(250);
            rangeBareme(c, detail.bareme);
        });
        ASSERT_TRUE(ecritDetail(*litConstante(code), detail));
    }

    // Every byte of the constants and of their side files.
    static QByteArray stored()
    {
        TBaseF set;
        QByteArray bytes;
        const auto add = [&](const auto& file) {
            for (const auto& record : records(file, 1))
                bytes.append(reinterpret_cast<const char*>(&record), sizeof record);
        };
        add(set.add<F_CST>());
        add(set.add<F_CST_CUMUL>());
        add(set.add<F_CST_RUBRIQUE>());
        add(set.add<F_CSTBMOD>());
        return bytes;
    }

    void dismiss(int message)
    {
        ASSERT_FALSE(user.messages().empty());
        EXPECT_EQ(user.messages().back(), message);
        user.press(Qt::Key_Escape);
    }

    Scenario user;
};

TEST_F(ConstantScreens, ValuesChainsAndTestsGiveWhatWasTyped)
{
    create("Valeur", "prime");
    user.fill("Valeur", "12,5");
    saveAndReopen("PRIME", "Valeur", "12,5");

    modify("CSG_ABATT");
    EXPECT_THAT(user.text("Valeur"), Says("0,0175"));
    user.press(Qt::Key_Escape);

    create("Calcul", "TIERS");
    EXPECT_FALSE(user.enabled("Valeur 2"));
    user.fill("Valeur 1", "PRIME");
    user.choose("Opérateur 1", "Plus");
    user.fill("Valeur 2", "7,5");
    user.choose("Opérateur 2", "Divisé par");
    user.fill("Valeur 3", "3");
    user.choose("Arrondi du résultat", "À 1 décimale");
    user.choose("Méthode", "Par défaut");
    saveAndReopen("TIERS", "Opérateur 2", "Divisé par");
    EXPECT_DOUBLE_EQ(constant("TIERS"), 6.6);

    create("Test", "ENTRE");
    user.fill("Si", "PRIME");
    user.choose("est", "supérieur");
    user.fill("à", "10");
    user.choose("Seconde condition", "Et");
    user.fill("La valeur", "TIERS");
    user.fill("à#2", "5");
    user.fill("Alors", "1");
    user.fill("Sinon", "2");
    saveAndReopen("ENTRE", "La valeur", "TIERS");
    EXPECT_EQ(constant("ENTRE"), 2);
    const F_CST test = *litConstante("ENTRE");
    EXPECT_THAT(RedigeConstante(test, litDetail(test)),
                ElementsAre("Si PRIME > 10", "Et TIERS < 5", "Alors ENTRE = 1", "Sinon ENTRE = 2"));

    modify("ENTRE");
    user.choose("Seconde condition", "Aucune");
    user.command("Enregistrer");
    EXPECT_EQ(constant("ENTRE"), 1);
    EXPECT_FALSE(stored().contains("^^ENTRE"));
}

TEST_F(ConstantScreens, AScaleTypedInTheGridIsTheOneEvaluated)
{
    defineConstant("X", ConstanteValeur, [](F_CST&) {});
    create("Barème", "TRANCHES");
    user.fill("Valeur testée", "X");
    user.click("Insérer");
    user.click("Insérer");
    for (const char* cell : {"100", "1", "200", "2", "300", "3", "4"})
        typeCell(cell);
    saveAndReopen("TRANCHES", "Valeur testée", "X");

    const F_CST scale = *litConstante("TRANCHES");
    EXPECT_THAT(RedigeConstante(scale, litDetail(scale)),
                ElementsAre("Si X < 100 Alors TRANCHES = 1", "Si 100 <= X < 200 Alors TRANCHES = 2",
                            "Si 200 <= X < 300 Alors TRANCHES = 3",
                            "Si 300 <= X Alors TRANCHES = 4"));
    for (const auto& [x, expected] : {std::pair{"99", 1}, {"100", 2}, {"299", 3}, {"300", 4}}) {
        modify("X");
        user.fill("Valeur", x);
        user.command("Enregistrer");
        EXPECT_EQ(constant("TRANCHES"), expected) << x;
    }

    modify("TRANCHES");
    for (int tries = 0; tries < 3; ++tries)
        user.click("Retirer");
    user.command("Enregistrer");
    EXPECT_EQ(litDetail(*litConstante("TRANCHES")).bareme.size(), 2u);
    EXPECT_FALSE(stored().contains("^^TRANCHES"));
}

TEST_F(ConstantScreens, SumsOfCumulsAndOfItemsReadThePayslip)
{
    calculate();
    create("Somme de cumuls", "MARGE");
    user.command("Enregistrer");
    EXPECT_THAT(user.boxText(), Says("au moins un cumul"));
    user.press(Qt::Key_Escape);
    user.click("Ajouter");
    user.selectRow("BRUT");
    user.click("En plus");
    user.selectRow("H_CONTRAT");
    user.click("En moins");
    user.click("OK");
    saveAndReopen("MARGE", "Période", "ses cumuls");
    EXPECT_DOUBLE_EQ(constant("MARGE"), 3000 - 151.67);

    create("Somme de rubriques", "ASSIETTE");
    user.click("Ajouter");
    user.selectRow("4100");
    user.command("Choisir");
    user.click("Modifier");
    user.choose("Élément", "Base");
    user.click("Soustraire");
    user.click("OK");
    user.click("Retirer");
    dismiss(476);
    saveAndReopen("ASSIETTE", "Période", "ses cumuls");
    EXPECT_EQ(constant("ASSIETTE"), -3000);
}

TEST_F(ConstantScreens, DatesEventsQuestionsAndAnswers)
{
    create("Date", "DUREE");
    user.choose("Résultat", "Nombre de jours entre deux dates");
    user.fill("Du", "20260110");
    user.fill("Au", "20260209");
    saveAndReopen("DUREE", "Résultat", "Nombre de jours");
    EXPECT_EQ(constant("DUREE"), 31);

    const QString nature = DonneesDePaie().natures().front().NE_Code;
    const DayNumber day = JourDepuisDate(12, 1, 2026);
    addEvent(nature, {day, day}, 7, [](F_GHRSAL& event) {
        event.EV_Valeur = 7;
        event.EV_FlagsControl.set(EtatEvenement::Valorise);
    });
    create("Somme d'événements", "ABSENT");
    user.fill("Nature", nature);
    user.choose("Pris dans", "Les événements saisis");
    user.choose("Période", "De date à date");
    user.fill("Du", "05/01/2026");
    user.fill("Au", "20/01/2026");
    saveAndReopen("ABSENT", "Au", "20/01/2026");
    EXPECT_EQ(constant("ABSENT"), 7);

    create("Question", "COMBIEN");
    user.click("Demander une valeur");
    saveAndReopen("COMBIEN", "Code", "COMBIEN");
    const auto restore = qScopeGuard([] { ecransDuCalcul() = {}; });
    ecransDuCalcul().saisitValeur = [](const QString&, DayNumber) { return 42.0; };
    EXPECT_EQ(constant("COMBIEN"), 42);

    const auto question = files().add<F_QUESTION>();
    PrepareCleQuestion(*question, "REPAS");
    const auto reponse = files().add<F_REPONSE>();
    PrepareCleReponse(*reponse, "", "REPAS");
    reponse->REP_REPONSE = 19;
    ASSERT_TRUE(written(SCREER(question)) && written(SCREER(reponse)));
    create("Réponse", "NBREPAS");
    user.fill("Question", "REPAS");
    saveAndReopen("NBREPAS", "Question", "REPAS");
    EXPECT_EQ(constant("NBREPAS"), 19);
}

TEST_F(ConstantScreens, NothingIsStoredBeforeTheSave)
{
    const QByteArray before = stored();
    modify("CSG_SOUS4P");
    user.click("Modifier");
    user.choose("Élément", "Nombre");
    user.click("OK");
    EXPECT_EQ(stored(), before);
    user.press(Qt::Key_Escape);
    user.click("Ne pas enregistrer");

    modify("BRUT");
    user.click("Ajouter des modèles");
    user.command("Choisir");
    user.press(Qt::Key_Escape);
    user.click("Ne pas enregistrer");

    create("Barème", "BROUILLON");
    user.click("Insérer");
    EXPECT_EQ(stored(), before);
    user.press(Qt::Key_Escape);
    user.click("Ne pas enregistrer");
    EXPECT_EQ(user.screenNumber(), 0);
    EXPECT_EQ(stored(), before);
}

TEST_F(ConstantScreens, CodesThatBeginAlikeNeverShareRows)
{
    defineScale("INDEMNIT1", 5);
    create("Barème", "INDEMNIT2");
    user.click("Insérer");
    user.command("Enregistrer");
    EXPECT_THAT(user.boxText(), Says("INDEMNIT1"));
    user.press(Qt::Key_Escape);
    user.click("Retirer");
    user.command("Enregistrer");
    EXPECT_EQ(constant("INDEMNIT1"), 3);

    openList();
    const auto remove = [&](const char* code) {
        user.selectRow(code);
        user.command("Supprimer");
        user.click("Supprimer");
        EXPECT_FALSE(litConstante(code));
    };
    remove("INDEMNIT2");
    EXPECT_EQ(constant("INDEMNIT1"), 3);

    user.selectRow("INDEMNIT1");
    user.command("Dupliquer");
    user.fill("Code", "COPIE");
    user.command("Enregistrer");
    remove("INDEMNIT1");
    EXPECT_FALSE(stored().contains("^^INDEMNIT"));
    EXPECT_EQ(constant("COPIE"), 3);
}

TEST_F(ConstantScreens, AUserCumulGetsANumberAGroupAndDefaultsThatGoWithIt)
{
    const auto restore = qScopeGuard([kept = arguments()] { setArguments(kept); });
    setArguments({"/DAZED"});
    create("Cumul de l'utilisateur", "PANIERS");
    user.fill("Valeur 1", "4");
    user.click("Ajouter des modèles");
    user.click("Choisir");
    user.command("Enregistrer");

    const F_CST cumul = *litConstante("PANIERS");
    EXPECT_EQ(cumul.CT_TypeCst, ConstanteCumul);
    EXPECT_EQ(cumul.CT_Operande1, Cumul::PremierUtilisateur);
    EXPECT_EQ(litDetail(cumul).defauts.at(0).CBM_Defaut.value(), 4);
    const auto groupe = files().add<F_GROUPE>();
    PrepareCleGroupe(*groupe, "UTILISATEU");
    ASSERT_TRUE(found(SCHERCHER(groupe, 1)));
    EXPECT_TRUE(BSEL_D_CumulDansEnsemble(groupe->GRP_EnsConstantes.Ensembles, cumul.CT_Operande1));

    setArguments({});
    openList();
    user.selectRow("PANIERS");
    user.command("Supprimer");
    dismiss(118);
    user.command("Protégée (!)");
    user.command("Supprimer");
    user.click("Supprimer");
    EXPECT_FALSE(stored().contains("PANIERS"));

    // Those of the plan are protected from the start.
    user.selectRow("NET_PAYER");
    user.command("Supprimer");
    dismiss(118);
}

TEST_F(ConstantScreens, AnUnknownCodeMayBeCreatedButNoneThatIsBeingEdited)
{
    create("Valeur", "UN");
    user.fill("Valeur", "DEUX");
    EXPECT_EQ(user.messages().back(), 105);
    user.click("Créer");
    user.click("Continuer");
    EXPECT_EQ(user.text("Code"), "DEUX");
    user.fill("Valeur", "UN");
    EXPECT_THAT(user.boxText(), Says("ne peut pas être citée"));
    user.press(Qt::Key_Escape);
    user.fill("Valeur", "2");
    user.command("Enregistrer");
    user.command("Enregistrer");
    EXPECT_EQ(constant("UN"), 2);

    create("Valeur", "UN");
    dismiss(1);
    user.fill("Code", "1A");
    EXPECT_THAT(user.boxText(), Says("commence par une lettre"));
}

TEST_F(ConstantScreens, TheListNarrowsByKindAndMemoAndMayBeOnlyConsulted)
{
    const auto restore = qScopeGuard([] { currentRights() = {}; });
    currentRights().set(DroitConstante::Modifier, noRights);
    currentRights().set(11807, allRights);
    openList();
    const auto codes = [&] {
        QStringList rows = user.rows();
        return rows.join('|').split('|');
    };
    QTreeWidget& tree = user.screen().find<TTreeVChamp>()->view();
    user.run([&] { tree.setCurrentItem(tree.findItems("Test", Qt::MatchRecursive).at(0)); });
    EXPECT_THAT(codes(), Contains("CET_BASE"));
    EXPECT_THAT(codes(), Not(Contains("BRUT")));
    user.command("Arbre des types");
    EXPECT_EQ(user.screenNumber(), 265);
    EXPECT_THAT(codes(), Contains("BRUT"));
    user.command("Arbre des types");
    user.click("DATE");
    user.click(*user.screen().find<TList2>());
    EXPECT_THAT(codes(), Contains("AGE"));
    EXPECT_THAT(codes(), Not(Contains("BRUT")));

    user.selectRow("SAMEDIS");
    user.command("Modifier");
    EXPECT_EQ(user.screenNumber(), 586);
    EXPECT_TRUE(user.screen().EnConsultation());
}

TEST_F(ConstantScreens, SteppingShowsTheScreenOfEachKind)
{
    defineConstant("A1", ConstanteValeur, [](F_CST&) {});
    defineScale("A2", 3);
    modify("A1");
    user.command("Suivant");
    EXPECT_EQ(user.screenNumber(), 270);
    EXPECT_EQ(user.text("Code"), "A2");
    EXPECT_EQ(user.rows().size(), 3);
    user.command("Précédent");
    EXPECT_EQ(user.screenNumber(), 271);
}

TEST_F(ConstantScreens, TheTreesEndAtACycleAndAtAnUnknownCode)
{
    defineConstant("PING", ConstanteCalcul, [](F_CST& c) {
        c.CT_Constante1 = Operand::ofCode(u"PONG");
        c.CT_Operande1 = int(Operateur::Plus);
        c.CT_Constante2 = Operand::ofCode(u"PERDUE");
    });
    defineConstant("PONG", ConstanteValeur,
                   [](F_CST& c) { c.CT_Constante1 = Operand::ofCode(u"PING"); });
    for (const auto open :
         {CSTDEP_G_AfficheDependances, CST_X_AfficheComposition, CSTARB_AfficheArbre}) {
        user.run([open] { open("PING"); });
        QTreeWidget& tree = user.screen().find<TTreeVChamp>()->view();
        user.run([&] { tree.topLevelItem(0)->child(0)->setExpanded(true); });
        const QTreeWidgetItem* root = tree.topLevelItem(0);
        ASSERT_EQ(root->childCount(), 2);
        EXPECT_THAT(root->child(1)->text(0), Says("PERDUE (constante inconnue)"));
        ASSERT_EQ(root->child(0)->childCount(), 1);
        EXPECT_THAT(root->child(0)->child(0)->text(0), Says("PING (référence circulaire)"));
        user.press(Qt::Key_Escape);
    }
}

TEST_F(ConstantScreens, ThePrintGivesDefinitionsAndUses)
{
    defineScale("CSG_Z", 3);
    const PrintedPdf pdf;
    openList();
    user.command("Imprimer");
    user.fill("Du code", "CET_BASE");
    user.fill("Au code", "CSG_Z");
    user.click("Imprimer");
    EXPECT_THAT(pdf.text(), Holds("Si TRANCHE_12 > TRANCHE_1"));
    EXPECT_THAT(pdf.text(), Holds("Si 100 <= 250 < 200 Alors CSG_Z = 2"));
    EXPECT_THAT(pdf.text(), Not(Holds("ANCIENNETE")));

    user.command("Imprimer");
    user.choose("Édition", "Utilisations");
    user.click("Aucun");
    user.click("Imprimer");
    dismiss(138);
    user.click("Prédéfinie");
    user.click("Imprimer");
    EXPECT_THAT(pdf.text(), Holds("Sert à CET_BASE"));
}

TEST_F(ConstantScreens, AGroupHoldsTheChosenCumulsAndStaysWhileAModelUsesIt)
{
    user.run([] { runCommand(492); });
    EXPECT_FALSE(user.rows().join(' ').contains("UTILISATEU"));
    user.command("Créer");
    user.fill("Code", "PRESENCE");
    dismiss(1);
    user.fill("Code", "MIEN");
    for (const auto& [cumul, button] : {std::pair{"H_CONTRAT", "Annuler"}, {"BRUT", "OK"}}) {
        user.click("Choisir les cumuls");
        user.selectRow(cumul);
        user.click("Ajouter");
        user.click(button);
    }
    EXPECT_THAT(user.rows(), ElementsAre(Says("BRUT|")));
    user.command("Enregistrer");

    const auto lien = files().add<F_GROUPEBMOD>();
    PrepareCleGroupeBulletinModele(*lien, 1, "MIEN");
    ASSERT_TRUE(written(SCREER(lien)));
    user.selectRow("MIEN");
    user.command("Supprimer");
    user.click("Supprimer");
    dismiss(3);
    ASSERT_TRUE(written(SDETRUIRE(lien)));
    user.command("Supprimer");
    user.click("Supprimer");
    EXPECT_FALSE(user.rows().join(' ').contains("MIEN"));
}

TEST(DateCategories, EachFunctionHasItsOwnChoice)
{
    for (int fonction = 0; fonction <= int(FonctionDate::OccurrencesDuJour); ++fonction)
        EXPECT_EQ(CST_G_CategorieDateVersType(CST_G_TypeDateVersCategorie(fonction)), fonction);
    EXPECT_EQ(CST_G_CategorieDateVersType({CategorieDate::NombreDeJours, 4}), 21);
    EXPECT_EQ(CST_G_CategorieDateVersType({CategorieDate::NombreDHeures, 3}), 14);
}

TEST(ExpressionKeypad, KeepsToTheGrammar)
{
    EXPECT_FALSE(FORMCALC_Erreur("&SMIC*1,5+#3:2"));
    for (const QString& text : QStringList{"", "&smic", "&1A", "&ABCDEFGHIJK", "#0", "#3:", "1,2,3",
                                           "+1", "1+", "1 +2", QString("1+").repeated(40) + "x"})
        EXPECT_TRUE(FORMCALC_Erreur(text)) << qPrintable(text);

    QString text, state;
    ClavierExpression keypad(text, state, {.capacite = 9, .choisitReference = [] { return "3"; }});
    for (const int key : {222, 211, 220, 220, 215, 224, 224, 206, 220, 228, 210})
        keypad.execute(key);
    EXPECT_EQ(text + state, "1,5*#3:E");
    for (const int key : {212, 212, 212})
        keypad.execute(key);
    EXPECT_EQ(text + state, "1,5*#3:22 ");
    keypad.execute(227);
    EXPECT_EQ(text, "1,5*");
}

} // namespace
} // namespace ravo::test

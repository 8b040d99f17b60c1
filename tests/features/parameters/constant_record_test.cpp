#include "constant_screens.h"
#include "core/datamodel/records/F_GROUPE.h"
#include "core/datamodel/records/F_MONTANTDEF.h"
#include "core/datamodel/records/F_QUESTION.h"
#include "core/datamodel/records/F_REPONSE.h"
#include "core/forms/decimals.h"
#include "core/payroll/constants/constant_files.h"
#include "core/payroll/constants/constant_texts.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/parameters/constant_usage.h"
#include "core/payroll/parameters/cumul_sets.h"
#include "core/platform/switches.h"
#include "features/company/registration.h"

#include <QScopeGuard>

namespace ravo::test {
namespace {

using ::testing::ElementsAre;

TEST_F(ConstantScreens, ValuesChainsAndTestsGiveWhatWasTyped)
{
    create("Valeur", "prime");
    user.fill("Valeur", "12,5");
    saveAndReopen("PRIME", "Valeur", "12,5");

    create("Calcul", "TIERS");
    EXPECT_FALSE(user.enabled("Valeur 2"));
    user.fill("Valeur 1", "PRIME");
    user.choose("Opérateur 1", "Plus");
    user.fill("Valeur 2", "7,5");
    user.choose("Opérateur 2", "Divisé par");
    user.fill("Valeur 3", "3");
    user.choose("Arrondi du résultat", "À 1 décimale");
    user.choose("Méthode", "À la valeur inférieure");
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
    const F_CST test = *readConstante("ENTRE");
    EXPECT_THAT(RedigeConstante(test, readDetail(test)),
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

    const F_CST scale = *readConstante("TRANCHES");
    EXPECT_THAT(RedigeConstante(scale, readDetail(scale)),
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
    EXPECT_EQ(readDetail(*readConstante("TRANCHES")).bareme.size(), 2u);
    EXPECT_FALSE(stored().contains("^^TRANCHES"));
}

TEST_F(ConstantScreens, AScaleOutOfOrderIsTold)
{
    defineScale("TRANCHES", 4);
    modify("TRANCHES");
    user.click("Ajouter une tranche");
    user.command("Enregistrer");
    EXPECT_THAT(user.boxText(), Says("ne se suivent pas"));
    user.click("Non");
    user.press(Qt::Key_Escape);
    user.click("Ne pas enregistrer");
    EXPECT_EQ(user.screenNumber(), 0);
}

// An import of an earlier version may have left one.
TEST_F(ConstantScreens, AScaleOrATestWithoutComparisonIsNotSaved)
{
    defineConstant("PALIERS", ConstanteBareme, [](F_CST&) {});
    defineConstant("CHOIX", ConstanteTest, [](F_CST&) {});
    for (const auto& [code, field] : {std::pair{"PALIERS", "Comparaison"}, {"CHOIX", "est"}}) {
        modify(code);
        user.fill("Intitulé", "Essai");
        user.command("Enregistrer");
        EXPECT_THAT(user.boxText(), Says("Choisissez la comparaison"));
        user.press(Qt::Key_Escape);
        user.choose(field, "supérieur");
        user.command("Enregistrer");
        EXPECT_EQ(readConstante(code)->CT_Operande1, int(Comparaison::Superieur));
    }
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
    user.fill("Nature", "0300");
    user.click("Nature");
    user.press(Qt::Key_F5);
    EXPECT_THAT(user.currentRow(), Says("0300"));
    user.selectRow(nature);
    user.click("Choisir");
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
    ecransDuCalcul().enterValeur = [](const QString&, DayNumber) { return 42.0; };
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
        EXPECT_FALSE(readConstante(code));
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

TEST_F(ConstantScreens, AnAnswerHasDefaultsByModel)
{
    defineConstant("REPONSE", ConstanteReponse,
                   [](F_CST& c) { c.CT_Constante1 = Operand::ofCode(u"TAUX"); });
    openList();
    user.selectRow("REPONSE");
    user.command("Modifier");
    user.click("Ajouter des modèles");
    user.click("Choisir");
    user.command("Enregistrer");
    EXPECT_FALSE(readDetail(*readConstante("REPONSE")).defauts.at(0).CBM_Defaut.isCode());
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

    const F_CST cumul = *readConstante("PANIERS");
    EXPECT_EQ(cumul.CT_TypeCst, ConstanteCumul);
    EXPECT_EQ(cumul.CT_Operande1, Cumul::PremierUtilisateur);
    EXPECT_EQ(readDetail(cumul).defauts.at(0).CBM_Defaut.value(), 4);
    const auto groupe = files().add<F_GROUPE>();
    PrepareCleGroupe(*groupe, "UTILISATEU");
    ASSERT_TRUE(found(SCHERCHER(groupe, 1)));
    EXPECT_TRUE(BSEL_D_CumulDansEnsemble(groupe->GRP_EnsConstantes.Ensembles, cumul.CT_Operande1));

    // What counts with it is named, and does not count with the next one of its number.
    PayrollCompany::create<F_MONTANTDEF>([&](F_MONTANTDEF& ligne) {
        ligne.MDF_CodeMontant = "REPAS";
        BSEL_D_AjouteCumulEnsemble(ligne.MDF_EnsConstantesPlus.Ensembles, cumul.CT_Operande1);
    });
    PayrollCompany::create<F_ACUMULERGHR>([&](F_ACUMULERGHR& cible) {
        cible.ACG_Nature = "PANI";
        cible.ACG_Constante = cumul.CT_Operande1;
    });
    setParameters([&](F_PAI& paie) {
        BSEL_D_AjouteCumulEnsemble(paie.PP_DefHeuresSup.Ensembles, cumul.CT_Operande1);
    });
    setArguments({});
    openList();
    user.selectRow("PANIERS");
    user.command("Supprimer");
    dismiss(118);
    user.command("Protégée (!)");
    user.command("Supprimer");
    EXPECT_THAT(user.boxText(), Says("(nature PANI, montant REPAS, Paramètres de paie)"));
    user.click("Supprimer");
    EXPECT_FALSE(stored().contains("PANIERS"));
    EXPECT_EQ(BSEL_D_NumeroCumulLibre(), cumul.CT_Operande1);
    EXPECT_THAT(ensemblesAvecCumul(cumul.CT_Operande1), ::testing::IsEmpty());
    EXPECT_THAT(naturesQuiCitent(cumul), ::testing::IsEmpty());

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

TEST(DateCategories, EachFunctionHasItsOwnChoice)
{
    for (int fonction = 0; fonction <= int(FonctionDate::OccurrencesDuJour); ++fonction)
        EXPECT_EQ(CST_G_CategorieDateVersType(CST_G_TypeDateVersCategorie(fonction)), fonction);
    EXPECT_EQ(CST_G_CategorieDateVersType({CategorieDate::NombreDeJours, 4}), 21);
    EXPECT_EQ(CST_G_CategorieDateVersType({CategorieDate::NombreDHeures, 3}), 14);
}

TEST_F(ConstantScreens, ANumberKeepsTheDecimalsThatItWasTypedWith)
{
    for (const auto& [typed, shown] :
         {std::pair{"1,0175", "1,0175"}, {"2,5", "2,50"}, {"1,123456", "1,12346"}}) {
        modify("TP_AT");
        user.fill("Valeur", typed);
        saveAndReopen("TP_AT", "Valeur", shown);
        EXPECT_DOUBLE_EQ(constant("TP_AT"), QString(shown).replace(',', '.').toDouble());
    }
}

TEST_F(ConstantScreens, ASaveChangesOnlyWhatWasTyped)
{
    defineConstant("TIERS", ConstanteValeur,
                   [](F_CST& c) { c.CT_Constante1 = Operand::ofValue(1.0 / 3); });
    defineScale("BAREME", 4);
    for (const char* code : {"CSG_ABATT", "TIERS", "BAREME", "BQ_POURCEN", "BQ_PART", "AGE",
                             "CP_ACQUIS", "CSG_SOUS4P", "DIMANCHES"}) {
        F_CST expected = *readConstante(code);
        const QStringList definition = RedigeConstante(expected, readDetail(expected));
        modify(code);
        user.fill("Intitulé", "Renommée");
        for (int field = 0; field < 16; ++field)
            user.press(Qt::Key_Tab);
        user.command("Enregistrer");

        const F_CST saved = *readConstante(code);
        expected.CT_Intitule = "Renommée";
        expected.CT_DateModification = saved.CT_DateModification;
        EXPECT_EQ(std::memcmp(&saved, &expected, sizeof saved), 0) << code;
        EXPECT_EQ(RedigeConstante(saved, readDetail(saved)), definition);
    }
}

TEST_F(ConstantScreens, NewDecimalsCountWithoutReopeningTheCompany)
{
    registerCompanyScreens();
    for (const int decimals : {2, 4}) {
        user.run([] { runCommand(127); });
        user.fill("Constantes", QString::number(decimals));
        user.click("Enregistrer");
        EXPECT_EQ(SAISVARS_NbDecimales(GenreDecimales::Constantes), decimals);
        modify("SMIC_REDUC"); // whose definition shows all that it has
        EXPECT_EQ(user.text("Valeur"), "12,02");
        user.press(Qt::Key_Escape);
    }
}

} // namespace
} // namespace ravo::test

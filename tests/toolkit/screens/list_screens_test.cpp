#include "core/database/notifications.h"
#include "core/forms/user_settings.h"
#include "support/database/staff.h"
#include "support/ui/scenario.h"
#include "toolkit/fields/lists/list_field.h"
#include "toolkit/fields/lists/list_view.h"
#include "toolkit/screens/lists/generic_list.h"
#include "toolkit/screens/standard/deletion.h"
#include "toolkit/screens/standard/record_context.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/hint.h"

#include <QLineEdit>
#include <QScopedValueRollback>

namespace ravo::test {
namespace {

using testing::ElementsAre;

constexpr int ecranListe = 951;
constexpr int ecranFiche = 952;

struct FicheAgent : Fiche<F_AGENT> {
    explicit FicheAgent(const OptionsFiche& options) : Fiche(options)
    {
        bind(55, 1, fiche.Code);
        bind(55, 2, fiche.Nom);
    }
};

struct ListeAgents : ContexteListe {
    explicit ListeAgents(ParametresListe parametres = {}, const QString& depart = {})
    {
        agent->Code = depart;
        parametres.fichier = agent;
        FSS_L_InitContexteListe(parametres);
        FSS_L_DeclareRecherche(agent->Code, agent->Nom);
        bind(5, 1, agent->Code);
        bind(5, 2, agent->Nom);
        onListCommand({Commande::Creer, Commande::Modifier}, [this](OptionsFiche options) {
            options.serie = false;
            OuvreEcran(ecranFiche, std::make_shared<FicheAgent>(options),
                       {.workspace = !ecran().modal()});
        });
        onListCommand(Commande::Supprimer, [this] { FSS_S_OuvreFiche(*this, agent); });
    }

    RowAnswer acceptLigne() override { return acceptIf(agent->Nom != "Caché"); }

    File<F_AGENT> agent = files().add<F_AGENT>();
};

struct ListScreen : testing::Test {
    Staff staff{{"Dupont", "Émile Dupré", "Caché", "Durand", "Blanc", "Martin-Dupuis"}};
    EnsembleMarques marques;
    Scenario user;

    ListScreen()
    {
        user.defineScreen(ecranListe, R"(<Ecran Title="Agents" ToolbarName="liste" W="760" H="380">
            <Liste><Colonne Label="Code" CodeFile="5" CodeChamp="1"/>
                   <Colonne Label="Nom" Etire="1" CodeFile="5" CodeChamp="2"/></Liste>
            <Champ Label="Cochés" TypeChamp="long" Lecture="1" Famille="1" CodeFile="230" CodeChamp="13"/>
            </Ecran>)");
        user.defineScreen(ecranFiche, R"(<Ecran Title="Agent" Boutons="fiche" ToolbarName="fiche">
            <Champ Label="Code" CodeFile="55" CodeChamp="1"/>
            <Champ Label="Nom" CodeFile="55" CodeChamp="2"/></Ecran>)");
    }

    void open(ParametresListe parametres = {}, const QString& depart = {})
    {
        user.run([=] { EXECUTE2_OuvreListe<ListeAgents>(0, ecranListe, parametres, depart); });
    }

    TList2& list() { return *user.screen().find<TList2>(); }
    int codeColumn() { return list().columnCount() - 2; }
    QString current() { return list().text(list().currentRow(), codeColumn()); }
    bool available(int commande) { return user.screen().commands().available(commande); }

    QString codes()
    {
        QString all;
        for (int row = 0; row < list().rowCount(); ++row)
            all += list().text(row, codeColumn());
        return all;
    }

    void search(int commande, const QString& code, const QString& libelle)
    {
        user.command(Command{Command::Screen, commande});
        for (const QString label : {"Code", "Nom"}) {
            if (!user.text(label).isEmpty())
                user.fill(label, "");
        }
        user.fill(code.isEmpty() ? "Nom" : "Code", code + libelle);
        EXPECT_FALSE(user.enabled(code.isEmpty() ? "Code" : "Nom"));
        user.press(Qt::Key_Return);
    }
};

TEST_F(ListScreen, OpensOnTheKeyOrOnTheNearestRow)
{
    for (const auto& [key, row] : {std::pair{"", "A"}, {"D", "D"}, {"C", "D"}, {"ZZ", "F"}}) {
        open({}, key);
        EXPECT_EQ(current(), row) << key;
        user.press(Qt::Key_Escape);
    }
}

TEST_F(ListScreen, FindAndFilterWorkOnCodeAndLabel)
{
    open();
    search(Commande::Rechercher, "e", "");
    EXPECT_EQ(current(), "E");
    search(Commande::Rechercher, "", "*dup");
    QString visited = current();
    for (int step = 0; step < 3; ++step) {
        user.command(Command{Command::Screen, Commande::RechercherSuivant});
        visited += current();
    }
    EXPECT_EQ(visited, "ABFA");
    EXPECT_EQ(codes(), "ABDEF");

    user.selectRow("F");
    search(Commande::Filtrer, "", "du*");
    EXPECT_EQ(codes(), "AD");
    search(Commande::Filtrer, "", "emile dupre");
    EXPECT_EQ(codes(), "B");
    user.command(Command{Command::Screen, Commande::ToutAfficher});
    EXPECT_EQ(codes(), "ABDEF");
    EXPECT_EQ(user.beeps(), 0);

    search(Commande::Filtrer, "C", ""); // a record, but not a row
    EXPECT_EQ(user.beeps(), 1);
    EXPECT_EQ(codes(), "ABDEF");
    EXPECT_EQ(current(), "B");
}

TEST_F(ListScreen, ThreeSelectedRowsAreDeletedOnOneConfirmation)
{
    const auto deleteThree = [&](const QStringList& rows) {
        user.selectRow(rows[0]);
        user.selectRow(rows[1], Qt::ControlModifier);
        user.selectRow(rows[2], Qt::ControlModifier);
        EXPECT_FALSE(available(Commande::Modifier));
        user.command(Command{Command::Field, Commande::Supprimer});
        ASSERT_EQ(user.screenNumber(), ecranSuppressionMultiple);
        user.click("Supprimer");
        ASSERT_EQ(user.screenNumber(), ecranListe);
    };
    open();
    deleteThree({"A", "B", "E"});
    EXPECT_EQ(staff.codes(), "CDF");
    EXPECT_EQ(current(), "F");
    EXPECT_TRUE(available(Commande::Modifier));
    user.press(Qt::Key_Escape);

    staff.hire({.Code = "G"});
    user.run([] { OuvreEcran(ecranListe, std::make_shared<ListeAgents>()); }); // with no rights
    deleteThree({"D", "F", "G"});
    EXPECT_EQ(staff.codes(), "C");
    EXPECT_FALSE(available(Commande::Supprimer));
    EXPECT_TRUE(available(Commande::Creer));
}

TEST_F(ListScreen, TheListLandsOnTheRecordWrittenAndStepsInTheOrderShown)
{
    for (const bool workspace : {true, false}) {
        user.run([=] {
            OuvreEcran(ecranListe, std::make_shared<ListeAgents>(), {.workspace = workspace});
        });
        const QString code = workspace ? "DD" : "BB";
        user.command(Command{Command::Field, Commande::Creer});
        user.fill("Code", code);
        user.fill("Nom", workspace ? "Zola" : "Zweig");
        user.command(Command{Command::Screen, Commande::Valider});
        ASSERT_EQ(user.screenNumber(), ecranListe);
        EXPECT_EQ(current(), code);

        user.run([&] { list().TriColonne(1); });
        user.selectRow("Blanc");
        user.press(Qt::Key_Return);
        user.command(Command{Command::Screen, Commande::Suivante});
        EXPECT_EQ(user.text("Nom"), "Dupont");
        user.press(Qt::Key_Escape);
        EXPECT_EQ(current(), "A");
        user.press(Qt::Key_Escape);
    }
}

TEST_F(ListScreen, WhatWasSearchedDoesNotHideARecordJustCreated)
{
    open();
    for (const QString code : {"X", "Y"}) {
        if (code == "X") {
            user.click(*list().findChild<QLineEdit*>());
            user.type("b");
        } else {
            search(Commande::Filtrer, "", "blanc");
        }
        EXPECT_EQ(list().rowCount(), 1);
        user.command(Command{Command::Field, Commande::Creer});
        user.fill("Code", code);
        user.fill("Nom", "Zola");
        user.command(Command{Command::Screen, Commande::Valider});
        EXPECT_EQ(current(), code);
    }
    EXPECT_EQ(codes(), "ABDEFXY");

    user.command(Command{Command::Field, Commande::Creer});
    user.fill("Code", "Z");
    user.fill("Nom", "Caché");
    user.command(Command{Command::Screen, Commande::Valider});
    EXPECT_THAT(shownHint(), Says("cache la fiche créée"));
}

TEST_F(ListScreen, AChooserAnswersTheRowOnlyWhenItIsChosen)
{
    std::shared_ptr<ListeAgents> chosen;
    const auto choose = [&] {
        user.run([&] {
            chosen =
                chooseInList<ListeAgents>(0, ecranListe, ParametresListe{.mode = ModeListe::Choix});
        });
    };
    choose();
    EXPECT_TRUE(user.screen().commands().removed(Commande::Supprimer));
    EXPECT_TRUE(user.screen().commands().removed(Commande::Dupliquer)) << "not declared";
    user.selectRow("D");
    staff.dismiss("D");
    user.press(Qt::Key_Return);
    ASSERT_EQ(user.screenNumber(), ecranListe) << "that row is gone";
    user.press(Qt::Key_Return);
    ASSERT_TRUE(chosen);
    EXPECT_EQ(chosen->agent->Code, "E");

    choose();
    user.press(Qt::Key_Escape);
    EXPECT_FALSE(chosen);
}

TEST_F(ListScreen, MarksGoIntoTheCallersSetWhicheverWayItWorks)
{
    open({.marques = &marques});
    EXPECT_FALSE(list().view().arrangedByUser()) << "the column of marks narrows the others";
    user.selectRow("B");
    user.selectRow("E", Qt::ShiftModifier);
    user.press(Qt::Key_Plus);
    user.selectRow("D");
    user.press(Qt::Key_Minus);
    EXPECT_THAT(marques.positions(), ElementsAre(staff.numberOf("B"), staff.numberOf("E")));
    EXPECT_EQ(list().text(1, 0) + list().text(2, 0), "* ");
    EXPECT_EQ(user.text("Cochés"), "2");
    user.command(Command{Command::Screen, Commande::MarquerLignes});
    EXPECT_EQ(marques.count(), 5);
    user.command(Command{Command::Screen, Commande::ToutMarquer});
    EXPECT_EQ(marques.count(), 6);
    EXPECT_EQ(current(), "D");
    user.press(Qt::Key_Escape);

    marques.clear();
    open({.marques = &marques, .inverse = true});
    user.press(Qt::Key_Minus);
    EXPECT_THAT(marques.positions(), ElementsAre(staff.numberOf("A")));
    EXPECT_EQ(user.text("Cochés"), "4");
    user.click(*list().view().viewport(), {15, 10});
    EXPECT_TRUE(marques.isEmpty());
}

TEST_F(ListScreen, TheListFollowsAnotherWorkstation)
{
    const QScopedValueRollback delay(interfaceSettings().DelayReaffichageListe, 10);
    open({}, "D");
    staff.dismiss("A");
    setListPoll([] { TMyMDIChild::active()->Notification(F_AGENT::table().number()); });
    EXPECT_TRUE(user.waitFor([&] { return codes() == "BDEF"; }));
    EXPECT_EQ(current(), "D");
    setListPoll(pollEngineChanges);
}

TEST_F(ListScreen, AGenericListOfARangeRunsItsActionsAndAGenericRecordScreen)
{
    for (const char* code : {"S3", "S1", "S2"})
        staff.hire({.Code = code, .Service = "SIEGE"});
    staff.hire({.Code = "U1", .Service = "USINE"});
    File<F_AGENT> agent;
    QString chosen;

    const TContexteFicheGenerique<F_AGENT> creation{
        .ecran = ecranFiche,
        .options = {.mode = ModeFiche::Creation},
        .evenement =
            [](auto& ecran, EvenementGenerique) {
                ecran.bind(55, 1, ecran.fiche.Code);
                ecran.bind(55, 2, ecran.fiche.Nom);
            },
        .nouvelle = [](auto& ecran) { ecran.fiche.Service = "SIEGE"; }};
    const TContexteListeGenerique liste{
        .ecran = ecranListe,
        .ouvre =
            [&](ContexteListe& ecran) {
                agent = ecran.files().add<F_AGENT>();
                ecran.bind(5, 1, agent->Code);
                ecran.bind(5, 2, agent->Nom);
                return SourceListe{{agent, 2, ModeListe::ChoixAvecSuppression}, agent->Code};
            },
        .positionne =
            [&](auto&, PositionListe position) {
                agent->Service = position == PositionListe::Depart ? "USINE" : "SIEGE";
            },
        .filtre =
            [&](auto&) { return agent->Service == "SIEGE" ? RowAnswer::Accept : RowAnswer::Stop; },
        .evenement =
            [&](auto&, EvenementGenerique evenement) {
                if (evenement == EvenementGenerique::Fin)
                    chosen = agent->Code;
            },
        .testeSuppression = [](auto&) { return false; },
        .action =
            [&](auto&, ActionListe action, int) {
                ASSERT_EQ(action, ActionListe::Creation);
                LISTE_ExecuteListeGenerique(creation);
            }};

    int result = 0;
    user.run([&] { result = LISTE_ExecuteListeGenerique(liste); });
    EXPECT_EQ(codes(), "S3S1S2");
    user.selectRow("S1");
    user.command(Command{Command::Field, Commande::Supprimer});
    EXPECT_THAT(user.messages(), ElementsAre(3));
    user.click("OK");
    EXPECT_EQ(current(), "S1") << "and not the first record that has the same key";

    user.command(Command{Command::Field, Commande::Creer});
    user.fill("Code", "S4");
    user.click("Enregistrer");
    user.press(Qt::Key_Return);
    EXPECT_EQ(result, Commande::Choisir);
    EXPECT_EQ(chosen, "S4");
}

} // namespace
} // namespace ravo::test

#include "database/company/bases.h"
#include "datamodel/employee/employee_deletion.h"
#include "datamodel/employee/payroll_state.h"
#include "datamodel/histories/histories.h"
#include "datamodel/records/F_AMORTIS.h"
#include "datamodel/records/F_HBNS.h"
#include "datamodel/records/F_PRET.h"
#include "datamodel/records/F_SALIV_E.h"
#include "forms/user_settings.h"
#include "payroll/employees/entered_amounts.h"
#include "payroll/employees/subordinates.h"
#include "payroll/periods/advances.h"
#include "payroll/selection/criteria.h"
#include "platform/switches.h"
#include "reports/framework/criteria_screen.h"
#include "screens/company/registration.h"
#include "screens/employees/list/employee_actions.h"
#include "screens/employees/list/list_kinds.h"
#include "screens/employees/list/optional_columns.h"
#include "screens/employees/record/employee_entry.h"
#include "screens/employees/registration.h"
#include "session/commands.h"
#include "session/rights.h"
#include "support/database/write_faults.h"
#include "support/payroll/payroll_fixture.h"
#include "support/ui/scenario.h"
#include "ui/fields/lists/list_field.h"
#include "ui/fields/lists/tree_field.h"

#include <QLineEdit>
#include <QRegularExpression>
#include <QTreeWidget>

namespace ravo::test {
namespace {

using ::testing::Contains;
using ::testing::ElementsAre;
using ::testing::IsEmpty;
using ::testing::Not;

class EmployeeList : public ::testing::Test, public PayrollCompany {
protected:
    EmployeeList()
    {
        registerCompanyScreens();
        registerEmployees();
        staff("0001", "MARTIN", "ADM", [](F_RENSSAL& fiche) { fiche.FP_NiveauHierarchique = 2; });
        staff("0002", "ÉTIENNE", "PROD", [](F_RENSSAL& fiche) {
            fiche.FP_MatriculeSuperieurHie = "0001";
            fiche.FP_Identite_.Confidentialite = 3;
        });
        staff("0003", "FABRE", "PROD",
              [](F_RENSSAL& fiche) { fiche.FP_Salaire_.EtaPaie = EtatPaie::Calcule; });
        staff("0004", "O'BRIEN", "",
              [](F_RENSSAL& fiche) { fiche.FP_Salaire_.EtaPaie = EtatPaie::HorsPaie; });
        staff("0005", "DURAND", "ADM", [](F_RENSSAL& fiche) { fiche.FP_Etab_.MiseEnSommeil = 1; });
    }

    void staff(const QString& matricule, const QString& nom, const QString& departement,
               const std::function<void(F_RENSSAL&)>& adjust = {})
    {
        hirePaid(matricule, 2000);
        fiche().FP_Identite_.Nom = nom;
        fiche().FP_Affectation_.Departement = departement;
        if (adjust)
            adjust(fiche());
        ASSERT_TRUE(enregistreSalarie(files()));
    }

    void menu(int commande)
    {
        user.run([=] { runCommand(commande); });
    }

    // The last digit of each matricule shown, in order.
    QString shown()
    {
        QString digits;
        TList2& list = *user.screen().find<TList2>();
        for (int row = 0; row < list.rowCount(); ++row) {
            const QString first = list.text(row, 0).trimmed();
            digits += (first.size() == 4 ? first : list.text(row, 1).trimmed()).right(1);
        }
        return digits;
    }

    QTreeWidget& tree()
    {
        for (QTreeWidget* view : user.screen().findChildren<QTreeWidget*>()) {
            if (view->isVisible())
                return *view;
        }
        throw std::runtime_error("no tree is shown");
    }

    void chooseNode(const QString& label)
    {
        const auto nodes = tree().findItems(label, Qt::MatchContains | Qt::MatchRecursive);
        ASSERT_THAT(nodes, Not(IsEmpty())) << label.toStdString();
        user.run([&] { tree().setCurrentItem(nodes.first()); });
    }

    void expectMessage(int number)
    {
        ASSERT_THAT(user.messages(), Not(IsEmpty()));
        EXPECT_EQ(user.messages().back(), number) << user.boxText().toStdString();
        user.click("OK");
    }

    void deny(int function, int level) { currentRights().set(function, allRights & ~(1 << level)); }

    Acompte advance(const QString& matricule, int numero = NumeroCumul::PremierAcompte)
    {
        LIRE_SAL(files(), 0, LireSal::Tout);
        select(matricule);
        return SAL_L_LitAcompte(files(), numero).value_or(Acompte{});
    }

    Scenario user;
};

TEST_F(EmployeeList, FiltersNarrowTheRows)
{
    create<F_SAL>([](F_SAL& reserved) {
        reserved.SA_Matricule = "0009";
        reserved.ZR_SA_FlagInfosGenerales = 1;
    });
    menu(117);
    EXPECT_EQ(shown(), "12345");

    const std::pair<const char*, const char*> cases[] = {{"Dans la paie du mois", "123"},
                                                         {"Non calculés", "12"},
                                                         {"Calculés", "3"},
                                                         {"Hors paie", "4"},
                                                         {"Partis", ""},
                                                         {"Retirer les filtres", "12345"},
                                                         {"Actifs", "123"}};
    for (const auto& [filter, expected] : cases) {
        user.command(filter);
        EXPECT_EQ(shown(), expected) << filter;
    }
}

TEST_F(EmployeeList, TheSearchFindsANameAsWellAsAMatricule)
{
    menu(117);
    user.type("fab");
    EXPECT_THAT(user.currentRow(), Says("FABRE"));
    auto* box = user.screen().find<TList2>()->findChild<QLineEdit*>();
    for (const auto& [text, found] : {std::pair("etien", "2"), {"005", "5"}, {"PROD", ""}}) {
        user.run([&] { box->setText(text); });
        EXPECT_EQ(shown(), found) << text;
    }
}

TEST_F(EmployeeList, TheThreeTreesSteerTheList)
{
    staff("A_1", "CHEF", "ADM");
    staff("0006", "PETIT", "ADM", [](F_RENSSAL& fiche) { fiche.FP_MatriculeSuperieurHie = "A_1"; });
    menu(117);
    chooseNode("PROD");
    EXPECT_EQ(shown(), "23");
    chooseNode("Non affectés - Département");
    EXPECT_EQ(shown(), "4");

    user.command("Volet des supérieurs");
    EXPECT_EQ(tree().topLevelItemCount(), 3);
    EXPECT_GT(tree().width(), 100);
    chooseNode("MARTIN");
    EXPECT_EQ(shown(), "2");
    chooseNode("CHEF");
    EXPECT_EQ(shown(), "6");

    user.command("Volet des niveaux hiérarchiques");
    chooseNode("Responsable de service");
    EXPECT_EQ(shown(), "1");
    user.command("Volet des niveaux hiérarchiques");
    EXPECT_EQ(user.screen().find<TList2>()->rowCount(), 7);
    EXPECT_EQ(interfaceSettings().ArbreSalaries, 0);
}

TEST_F(EmployeeList, TheOrderIsKeptAndASelectionTakesAnyBound)
{
    menu(117);
    user.command("Trier");
    user.choose("Autre critère", "Ordre alphabétique");
    user.click("Ajouter");
    user.click("OK");
    EXPECT_EQ(shown(), "45123");
    user.command("Fermer");
    menu(117);
    EXPECT_EQ(shown(), "45123");

    user.command("Sélectionner");
    user.press(Qt::Key_Up);
    user.press(Qt::Key_Up);
    user.type("O'BRIEN");
    user.click("OK");
    EXPECT_EQ(shown(), "23");
    user.command("Retirer les filtres");
    EXPECT_EQ(shown(), "45123");
}

TEST_F(EmployeeList, CriteriaKeepTheirRules)
{
    F_SEL criteres;
    TRIS_RazCriteres(criteres);
    TRIS_InsereCritere(criteres, GenreCritere::Etablissement, 1);
    user.run(
        [&] { SEL_G_ChoisitSelection(criteres, {.imposes = 1 << GenreCritere::Etablissement}); });
    for (int added = 0; added < 4; ++added)
        user.click("Ajouter");
    EXPECT_EQ(user.beeps(), 1) << "five lines at most";
    user.click("Retirer la ligne");
    EXPECT_EQ(user.beeps(), 2) << "the last line stays";

    QAbstractItemView& grid = user.list();
    const auto goTo = [&](int row, int column) {
        user.click(*grid.viewport(), grid.visualRect(grid.model()->index(row, column)).center());
    };
    goTo(0, 1);
    user.click("Retirer la ligne");
    EXPECT_EQ(user.beeps(), 3) << "so does an imposed one";
    goTo(1, 1);
    user.click("Retirer la ligne");
    EXPECT_EQ(user.text("Autre critère"), "Département");

    goTo(1, 4);
    goTo(3, 1);
    for (const char* bound : {"0003", "0002"}) {
        user.type(bound);
        user.press(Qt::Key_Tab);
    }
    EXPECT_EQ(user.beeps(), 4) << "the upper bound is below the lower";
    user.click("OK");

    QStringList lines;
    for (const Critere& critere : criteresDe(criteres))
        lines << QString("%1:%2%3").arg(critere.No).arg(critere.Rupture).arg(critere.Total);
    EXPECT_EQ(lines.join(' '), "5:10 2:11 3:00 0:00");
    EXPECT_EQ(dernierCritere(criteres).BorneInf, "0003");
    EXPECT_EQ(dernierCritere(criteres).BorneSup, "9999");
}

TEST_F(EmployeeList, TheChooserChangesTheCodeOnlyWhenConfirmed)
{
    QString matricule = "0004";
    const auto choose = [&] { SAL_L_ChoisitSalarie(matricule, {.borneInferieure = "0003"}); };
    user.run(choose);
    EXPECT_EQ(shown(), "345");
    EXPECT_THAT(user.currentRow(), Says("O'BRIEN"));
    user.selectRow("FABRE");
    user.press(Qt::Key_Escape);
    EXPECT_EQ(matricule, "0004");

    user.run(choose);
    user.selectRow("FABRE");
    user.press(Qt::Key_Return);
    EXPECT_EQ(matricule, "0003");
}

TEST_F(EmployeeList, ARecordOpensOnlyForThoseWhoMaySeeIt)
{
    deny(DroitSalarie::Modifier, 3);
    deny(DroitSalarie::Consulter, 3);
    menu(117);
    user.selectRow("ÉTIENNE");
    for (const char* command : {"Modifier", "Salaire", "Dupliquer", "Liens hiérarchiques"}) {
        user.command(command);
        expectMessage(50);
        ASSERT_EQ(user.screenNumber(), EcranListeSalaries) << command;
    }

    currentRights().set(DroitSalarie::Consulter, allRights);
    user.command("État civil");
    EXPECT_EQ(user.text("Nom"), "ÉTIENNE");
    EXPECT_TRUE(user.screen().EnConsultation());
    user.command("Fermer");

    user.selectRow("FABRE");
    user.press(Qt::Key_Return);
    EXPECT_EQ(user.text("Nom"), "FABRE");
    EXPECT_FALSE(user.screen().EnConsultation());
    user.command("Précédent");
    EXPECT_NE(user.text("Nom"), "FABRE");
}

TEST_F(EmployeeList, ItFollowsAnotherWorkstation)
{
    interfaceSettings().DelayReaffichageListe = 20;
    menu(117);
    const ChildProcess other([&](const auto& ready) {
        reopen();
        hirePaid("0007", 1800);
        ready();
    });
    ASSERT_TRUE(other.isReady());
    EXPECT_TRUE(user.waitFor([&] { return user.screen().find<TList2>()->rowCount() == 6; }));
}

TEST_F(EmployeeList, OnlyAnEmployeeWhoWasNeverPaidIsDeleted)
{
    staff("0006", "ANCIEN", "", [](F_RENSSAL& fiche) {
        fiche.FP_Salaire_.EtaPaie = EtatPaie::Parti;
        fiche.FP_Salaire_.Clot = IndicateurCloture::DejaCloture;
    });
    const int ancien = select("0006");
    create<F_HBNS>([&](F_HBNS& ligne) { ligne.SA_No_Salarie = ancien; });
    const int numero = select("0004");
    create<F_SALIV_E>([&](F_SALIV_E& declaration) { declaration.SA_No_Salarie = numero; });
    create<F_AMORTIS>([](F_AMORTIS& echeance) { echeance.PR_NoPret = 7; });
    create<F_PRET>([](F_PRET& pret) {
        pret.PR_NoPret = 7;
        pret.SA_Matricule = "0004";
    });

    menu(117);
    for (const char* nom : {"MARTIN", "ANCIEN"}) {
        user.selectRow(nom);
        user.command("Supprimer");
        expectMessage(3);
    }
    user.selectRow("O'BRIEN");
    user.command("Supprimer");
    user.click("Supprimer");
    EXPECT_EQ(shown(), "12356");
    EXPECT_EQ(all<F_RENSSAL>().size(), 5u);
    EXPECT_THAT(all<F_PRET>(), IsEmpty());
    EXPECT_THAT(all<F_AMORTIS>(), IsEmpty());
    EXPECT_EQ(all<F_SALIV_E>().size(), 1u);

    setArguments({"/ASSISTANCE"});
    user.selectRow("ANCIEN");
    user.command("Supprimer");
    user.click("Supprimer");
    EXPECT_EQ(shown(), "1235");
    EXPECT_THAT(all<F_HBNS>(), IsEmpty());
}

TEST_F(EmployeeList, AReleasedLoanKeepsHimAndAFailedDeletionLeavesHimWhole)
{
    select("0004");
    const F_SAL salarie = files().file<F_SAL>();
    create<F_PRET>([](F_PRET& pret) {
        pret.PR_NoPret = 1;
        pret.SA_Matricule = "0004";
        pret.PR_Pretdebloque = 1;
    });
    EXPECT_EQ(refusDeSuppression(files(), salarie), RefusSuppression::PretDebloque);

    const RecordedInteraction quiet;
    const std::size_t cumuls = all<F_CUMSAL>().size();
    failEachWrite([&] { return SupprimeSalarie(files(), salarie); },
                  [&] {
                      ASSERT_EQ(all<F_PRET>().size(), 1u);
                      ASSERT_EQ(all<F_SAL>().size(), 5u);
                      ASSERT_EQ(all<F_CUMSAL>().size(), cumuls);
                  });
}

TEST_F(EmployeeList, AKilledDeletionLeavesHimWhole)
{
    select("0004");
    const F_SAL salarie = files().file<F_SAL>();
    const auto counts = [&] {
        return std::array{all<F_SAL>().size(), all<F_RENSSAL>().size(), all<F_CUMSAL>().size()};
    };
    const auto before = counts();
    EXPECT_GT(killAtEachWrite([&] { return SupprimeSalarie(files(), salarie); },
                              [&] { ASSERT_EQ(counts(), before); }, Writes::Disk),
              3);
    EXPECT_EQ(counts()[0], before[0] - 1);
}

TEST_F(EmployeeList, AnAdvanceForTheMarkedReadsBackAndIsPaidOnce)
{
    deny(DroitListe::Acomptes, 3);
    staff("0006", "TENU", "ADM");
    const ChildProcess other = holdElsewhere("0006");
    menu(142);
    EXPECT_EQ(shown(), "1236");
    user.command("Montant commun");
    expectMessage(113);

    user.command(Command{Command::Field, CommandeListe::ChoisirAcompte + 1});
    user.command("Tout marquer");
    EXPECT_EQ(user.text("Salariés marqués"), "3");
    user.command("Montant commun");
    user.fill("À verser", "250,50");
    user.click("OK");
    expectMessage(205);
    EXPECT_THAT(user.rows().first(), Says("250,50"));
    EXPECT_EQ(advance("0003", 263).ElementAVerser.value(), 250.5);
    EXPECT_EQ(advance("0003", 262).ElementAVerser.value(), 0);
    EXPECT_EQ(advance("0002", 263).ElementAVerser.value(), 0);
    EXPECT_EQ(advance("0006", 263).ElementAVerser.value(), 0);

    user.command("Noter comme versé");
    user.click("Oui");
    expectMessage(205);
    EXPECT_EQ(advance("0001", 263).ValeurAVerser, 250.5);
    EXPECT_TRUE(aUnAcompteAIntegrer(Get_PCumulSalarie(files()), 0b10));

    user.selectRow("MARTIN");
    user.press(Qt::Key_Return);
    user.fill("À verser", "300");
    user.press(Qt::Key_Escape);
    user.click("Enregistrer");
    const Acompte changed = advance("0001", 263);
    EXPECT_EQ(changed.ElementAVerser.value(), 300);
    EXPECT_EQ(changed.EtatAcompte, EtatAcompte::Aucun);
    EXPECT_EQ(changed.DateDePaiement, 0);
}

TEST_F(EmployeeList, TheListOfPayslipsSavesAnAdvanceAndReleasesTheEmployee)
{
    user.run([] { SAL_L_OuvreListe(GenreListe::Bulletins); });
    user.command(Command{Command::Field, CommandeListe::ChoisirAcompte});
    user.fill("À verser", "120");
    user.click("Enregistrer");
    EXPECT_EQ(advance("0001").ElementAVerser.value(), 120);
    EXPECT_TRUE(holdElsewhere("0001").isReady());
}

TEST_F(EmployeeList, ThePayslipOpensAccordingToTheState)
{
    std::vector<int> opened;
    for (const int action : {ActionSalarie::SaisirBulletin, ActionSalarie::AssistantDuBulletin})
        registerEmployeeAction(
            action, [&](const DemandeSalarie& demande) { opened.push_back(demande.commande); });
    staff("0006", "CLOS", "",
          [](F_RENSSAL& fiche) { fiche.FP_Salaire_.EtaPaie = EtatPaie::Cloture; });
    const auto enter = [&](const char* nom) {
        opened.clear();
        user.selectRow(nom);
        user.press(Qt::Key_Return);
    };
    menu(131);
    EXPECT_EQ(shown(), "12356");
    enter("MARTIN");
    EXPECT_THAT(opened, ElementsAre(ActionSalarie::AssistantDuBulletin, 226));
    enter("FABRE");
    EXPECT_THAT(opened, ElementsAre(274));
    enter("CLOS");
    expectMessage(119);
    enter("DURAND");
    user.click("Non");
    EXPECT_THAT(opened, IsEmpty());
    enter("DURAND");
    user.click("Oui");
    EXPECT_THAT(opened, Contains(226));
    select("0005");
    EXPECT_FALSE(fiche().FP_Etab_.MiseEnSommeil || files().file<F_SAL>()->SA_MiseEnSommeil);
}

TEST_F(EmployeeList, TheProfitSharingStartsFromThePlansConstants)
{
    menu(212);
    user.press(Qt::Key_Return);
    EXPECT_EQ(user.text("Plafond"), "PART_PLAF");
    user.fill("Salaire", "30000");
    user.click("Enregistrer");
    user.command("Verrouiller ou déverrouiller");
    user.command("Afficher la valeur des constantes");
    EXPECT_THAT(user.currentRow().remove(QRegularExpression("[^0-9,|]")), Says("|144180,00|"));

    select("0001");
    const Participation stored = SAL_L_LitCumul271(files()).value();
    EXPECT_EQ(stored.ValeurSalaire, 30000);
    EXPECT_TRUE(stored.SalaireModifie && stored.Verrouille);
}

TEST_F(EmployeeList, ItemValuesFollowTheSelectedEmployee)
{
    select("0003");
    enter(310, Element::MontantSalarial, 432);
    save();
    user.run([] { SAL_L_OuvreListe(GenreListe::ValeursRubriques); });
    const auto amountOf = [&](const QString& code) {
        auto& items = *dynamic_cast<TList2*>(user.screen().ChampListe(2));
        for (int row = 0; row < items.rowCount(); ++row) {
            if (items.text(row, 0) == code)
                return items.text(row, 5);
        }
        return QString();
    };
    EXPECT_EQ(amountOf("200"), "(Calculé)");
    EXPECT_THAT(amountOf("310"), Not(Says("432")));
    user.selectRow("FABRE");
    EXPECT_THAT(amountOf("310"), Says("432"));
}

TEST_F(EmployeeList, ANewSubordinateKeepsOnlyHisOldSuperiorInHistory)
{
    menu(117);
    user.selectRow("FABRE");
    user.command("Liens hiérarchiques");
    EXPECT_FALSE(user.enabled("Ajouter"));
    user.choose("Niveau hiérarchique", "Chef d'équipe");
    user.fill("Suppléant", "0003");
    user.click("OK");
    user.fill("Suppléant", "0005");
    user.click("Ajouter");
    EXPECT_EQ(shown(), "1245");
    user.selectRow("ÉTIENNE");
    user.press(Qt::Key_Return);
    user.command("Enregistrer");
    user.click("Oui");

    select("0003");
    EXPECT_EQ(fiche().FP_MatriculeSuppleant, "0005");
    EXPECT_EQ(files().file<F_SAL>()->SA_NiveauHierarchique, 1);
    select("0002");
    EXPECT_EQ(fiche().FP_MatriculeSuperieurHie, "0003");
    EXPECT_EQ(subordonnesDe("0003").size(), 1u);
    for (int type = 0; type <= TypeHistorique::BTP; ++type) {
        const RecordFile historique = HST_OuvreHistoriqueSalarie(owner(), type, "0002");
        EXPECT_EQ(SFINFO(historique).used, type == TypeHistorique::Poste) << type;
        if (type == TypeHistorique::Poste && hasRecord(SPREMIERE(historique, 1)))
            HST_CopieChamps(type, historique, fiche());
    }
    EXPECT_EQ(fiche().FP_MatriculeSuperieurHie, "0001");
}

TEST_F(EmployeeList, ATeamChangesWholeOrNotAtAll)
{
    Subordonnes team;
    for (const char* matricule : {"0003", "0005"}) {
        select(matricule);
        team.insert(files().file<F_SAL>().recordNumber());
    }
    const ChildProcess other = holdElsewhere("0005");
    EXPECT_EQ(changeSubordonnes("0001", team, {}), IssueSubordonnes::Verrouille);
    EXPECT_EQ(subordonnesDe("0001").size(), 1u);
}

TEST_F(EmployeeList, APersonnelColumnShowsOnlyWhatTheUserMaySee)
{
    deny(DroitSalarie::Modifier, 3);
    deny(DroitSalarie::Consulter, 3);
    const TListProperty columns = colonnesDesSalaries();
    const auto hired = std::ranges::find(columns, "Date d'embauche", &TProperty::longName);
    ASSERT_NE(hired, columns.end());
    menu(117);
    user.run([&] { user.screen().find<TList2>()->AjouteColonne(hired->champ, hired->longName); });
    EXPECT_THAT(user.rows().at(0), Says("01/01/2026"));
    EXPECT_THAT(user.rows().at(1), Not(Says("01/01/2026")));
}

} // namespace
} // namespace ravo::test

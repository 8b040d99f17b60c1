// An ordinary month: an advance for two, an illness with pay kept, a bonus for all. One half of the
// staff has it the long way and the other the short way, and both get the same payslips.
#include "starting_company.h"

#include "core/datamodel/employee/payroll_state.h"
#include "core/payroll/entry/open_payslip.h"
#include "support/ui/grid_cells.h"

namespace ravo::test {
namespace {

using ::testing::AllOf;
using ::testing::Not;

// The user, whose steps are counted.
class Clerk {
public:
    explicit Clerk(Scenario& user) : user_(user) {}

    int steps = 0;

    void command(const char* text) { ++steps, user_.command(text); }
    void click(const char* label) { ++steps, user_.click(label); }
    void fill(const char* label, const char* text) { ++steps, user_.fill(label, text); }
    void row(const QString& cell, Qt::KeyboardModifiers modifiers = {})
    {
        ++steps, user_.selectRow(cell, modifiers);
    }
    void open(const QString& cell) { row(cell), user_.press(Qt::Key_Return); }
    void press(Qt::Key key, Qt::KeyboardModifiers modifiers = {})
    {
        ++steps, user_.press(key, modifiers);
    }
    void cell(int line, int column, const char* text)
    {
        ++steps, fillCell(user_, line, column, text);
    }
    void lineOf(const char* item, int column, const char* text)
    {
        cell(rowWith(user_, item), column, text);
    }

private:
    Scenario& user_;
};

class OrdinaryMonth : public StartingCompany {
protected:
    static constexpr int half = 10;

    OrdinaryMonth()
    {
        create("février");
        std::vector<Row> staff;
        for (int rank = 0; rank < 2 * half; ++rank)
            staff.push_back({{"Matricule", matricule(rank)},
                             {"Nom", QString("NOM") + QChar('A' + rank)},
                             {"Date d'embauche", "01/02/2022"},
                             {"Modèle de bulletin", "1"},
                             {"Salaire", QString::number(2100 + 100 * (rank % half))},
                             {"IBAN", accountOf(rank)},
                             {"BIC", "AGRIFRPPXXX"},
                             {"Taux d'impôt", "2"}});
        import("Salariés", staff);
        user.command("Établissements");
        user.selectRow("1");
        user.command("Banques");
        user.command("Créer");
        user.fill("BIC", "AGRIFRPPXXX");
        user.click("Saisir l'IBAN plutôt que le RIB");
        user.fill("IBAN", "FR7630006000011234567890189");
        user.click("Enregistrer");
        company.leaveEverything();
    }

    static QString matricule(int rank) { return QString("%1").arg(rank + 1, 4, 10, QChar('0')); }

    void payAdvances(Clerk& clerk, int first, const char* answer)
    {
        clerk.command("Acomptes");
        for (const auto& [rank, amount] : {std::pair(first + 1, "200"), {first + 4, "300"}}) {
            clerk.open(matricule(rank));
            clerk.fill("À verser", amount);
            clerk.click("Enregistrer");
        }
        clerk.press(Qt::Key_Escape);
        clerk.command("Virements des acomptes");
        user.file = productPath("ACOMPTES.xml");
        clerk.click("Créer le fichier de virements");
        if (first != 0)
            user.click("Non"); // those of the other half are not paid again
        clerk.click("Créer le fichier");
        EXPECT_THAT(user.boxText(), AllOf(Says("2 paiements, 500,00"), Says(matricule(first + 1)),
                                          Says("retenir sur les bulletins")));
        clerk.click(answer);
        clerk.press(Qt::Key_Escape);
    }

    void enterIllness(Clerk& clerk, int first)
    {
        clerk.command("Saisie des bulletins");
        clerk.open(matricule(first + 2));
        clerk.click("Absences et heures");
        clerk.cell(0, 0, "0110");
        clerk.cell(0, 2, "02/02/2026");
        clerk.cell(0, 3, "13/02/2026");
        clerk.click("Rubriques");
    }

    static QString bonusWords(int rank)
    {
        const auto employees = openFile<F_SAL>();
        ChercheSalarie(employees, matricule(rank));
        BulletinEnSaisie payslip;
        payslip.load(employees.recordNumber());
        const CommentaireRubrique words = payslip.commentaire(310);
        return words.lignes[0].text() + '/' + words.lignes[1].text();
    }

    // What the payslip pays and withholds, by item.
    static std::map<int, std::pair<double, double>> paid(int rank)
    {
        OnFile employee(matricule(rank));
        std::map<int, std::pair<double, double>> lines;
        for (const F_RUB& item : records(openFile<F_RUB>(), 2)) {
            const LigneBulletin line(Get_PBulletinSalarie(employee), item);
            const auto amount = [&](Element element) {
                return line && line.has(element) ? line.valeur(element).get() : 0;
            };
            const std::pair amounts(amount(Element::MontantSalarial),
                                    amount(Element::MontantPatronal));
            if (amounts != std::pair(0., 0.))
                lines[item.RU_Rubrique] = amounts;
        }
        return lines;
    }
};

TEST_F(OrdinaryMonth, TakesFewerThanHalfTheStepsForTheSamePayslips)
{
    Clerk before(user);
    payAdvances(before, 0, "Non");
    before.command("Acomptes");
    for (const int rank : {1, 4}) {
        before.row(matricule(rank));
        before.press(Qt::Key_Plus);
    }
    before.command("Noter comme versé");
    before.click("Oui");
    before.press(Qt::Key_Escape);
    before.command("Intégrer les acomptes");
    before.click("Intégrer");
    company.leaveEverything();

    enterIllness(before, 0);
    for (const auto& [item, column, amount] :
         {std::tuple("420", 5, "1150"), {"430", 6, "300"}, {"8200", 5, "279,90"}}) {
        before.click("Ajouter une rubrique");
        before.row(item);
        before.click("Choisir");
        before.lineOf(item, column, amount);
    }
    before.click("Enregistrer");
    before.press(Qt::Key_Escape);
    before.open(matricule(0));
    for (int rank = 0; rank < half; ++rank) {
        before.lineOf("310", 5, "100");
        before.click("Salarié suivant");
        before.click("Enregistrer");
    }
    company.leaveEverything();

    Clerk now(user);
    payAdvances(now, half, "Oui");
    enterIllness(now, half);
    now.click("Ajouter une rubrique");
    now.row("420");
    now.row("430", Qt::ControlModifier);
    now.row("8200", Qt::ControlModifier);
    now.click("Choisir");
    now.lineOf("430", 6, "300");
    now.click("Enregistrer");
    now.press(Qt::Key_Escape);
    const auto givesBonus = [this](Clerk& clerk, const QString& title) {
        clerk.command("Saisir une rubrique");
        clerk.row("310");
        clerk.click("Choisir");
        EXPECT_THAT(user.boxText(), Says(title));
        clerk.cell(0, 2, "100");
    };
    Clerk first(user); // who has it already when the others get it, with words of his own
    first.row(matricule(half));
    givesBonus(first, "Prime exceptionnelle");
    user.fill("Ligne 1", "Ses dix ans");
    first.click("OK");
    now.row(matricule(half));
    now.row(matricule(2 * half - 1), Qt::ShiftModifier);
    givesBonus(now, "pour 10 salariés");
    user.fill("Ligne 2", "Voeux");
    now.click("OK");
    company.leaveEverything();

    EXPECT_THAT(calculate(), Says("Bulletins calculés : 20"));
    for (int rank = 0; rank < half; ++rank)
        EXPECT_EQ(paid(rank), paid(half + rank)) << rank;
    EXPECT_EQ(paid(half + 1).at(8500).first, 200);
    EXPECT_EQ(bonusWords(half), "Ses dix ans/Voeux");
    EXPECT_EQ(bonusWords(half + 1), "/Voeux");
    EXPECT_LT(2 * now.steps, before.steps);
}

TEST_F(OrdinaryMonth, WhatIsTypedForSeveralReachesEachWhateverHeHad)
{
    Clerk clerk(user);
    const auto give = [&](int last, const char* item, int element, const char* value) {
        clerk.row(matricule(0));
        clerk.row(matricule(last), Qt::ShiftModifier);
        clerk.command("Saisir une rubrique");
        clerk.row(item);
        clerk.click("Choisir");
        clerk.cell(element, 2, value);
        clerk.click("OK");
    };
    constexpr int number = 0, amount = 3;
    clerk.command("Liste des salariés");
    give(0, "8650", amount, "45");
    give(2, "8650", number, "20");
    give(2, "200", number, "5");
    give(2, "200", number, "0");
    company.leaveEverything();
    calculate();
    for (int rank = 0; rank < 3; ++rank) {
        EXPECT_EQ(paid(rank).at(8650).first, 100) << rank;
        EXPECT_FALSE(paid(rank).contains(200)) << rank;
    }

    // Whoever can't have it is named, and the others have it.
    OnFile first(matricule(0));
    first.fiche->FP_Salaire_.EtaPaie = EtatPaie::Cloture;
    ASSERT_TRUE(saveSalarie(first.files()));
    clerk.command("Liste des salariés");
    give(2, "310", 0, "77");
    EXPECT_THAT(user.boxText(), AllOf(Says("0001"), Not(Says("0002"))));
    user.click("OK");
    company.leaveEverything();
    calculate();
    EXPECT_EQ(paid(1).at(310).first, 77);
}

} // namespace
} // namespace ravo::test

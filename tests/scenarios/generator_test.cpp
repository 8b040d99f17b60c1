// A selection and a list, made and printed through the menus.
#include "support/print/printed_pdf.h"
#include "support/program/program_fixture.h"

#include <QTreeWidget>

namespace ravo::test {
namespace {

class ReportGenerator : public ProgramTest {
protected:
    void pick(const QString& group, const QString& field)
    {
        QTreeWidget& tree = *user.screen().findChild<QTreeWidget*>();
        const auto open = [&](const QString& label) {
            const auto items = tree.findItems(label, Qt::MatchExactly | Qt::MatchRecursive);
            if (items.isEmpty())
                throw std::runtime_error("no such node: " + label.toStdString());
            tree.setCurrentItem(items.back());
            tree.expandItem(items.back());
        };
        open(group);
        open(field);
        user.click("OK");
    }
};

TEST_F(ReportGenerator, AListIsPrintedForTheEmployeesOfASelection)
{
    user.command("Sélections de salariés");
    user.command("Créer");
    user.fill("Code", "DEBUT");
    user.fill("Intitulé", "De A à C");
    user.click("Conditions/Ajouter");
    pick("Identité", "Nom");
    user.fill("À", "C");
    user.click("OK");
    user.click("OK");
    EXPECT_EQ(user.rows().back(), "DEBUT|De A à C");
    user.press(Qt::Key_Escape);

    user.command("Listes et documents");
    user.command("Créer");
    user.selectRow("Liste");
    user.click("OK");
    user.fill("Titre", "Salaires de base");
    user.click("Ajouter un champ");
    pick("Identité", "Nom");
    user.click("OK");
    user.click("Ajouter un champ");
    pick("Rubriques du bulletin", "Montant salarial");
    user.fill("Rubrique", "100");
    user.choose("Période", "Un mois");
    user.choose("Mois", "Janvier");
    user.click("OK");
    user.click("OK");
    EXPECT_EQ(user.rows(), QStringList{"Salaires de base|Liste|LST00001"});

    user.command("Imprimer");
    user.click("Sélection");
    user.selectRow("DEBUT");
    user.command("Choisir");
    const PrintedPdf pdf;
    user.click("Imprimer");
    EXPECT_THAT(pdf.text(), Holds("AUBRY 7 800,00"));
    EXPECT_THAT(pdf.text(), Holds("BENALI 4 900,00"));
    EXPECT_THAT(pdf.text(), testing::Not(Holds("CHARPENTIER")));
}

} // namespace
} // namespace ravo::test

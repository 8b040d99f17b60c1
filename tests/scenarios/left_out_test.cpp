// Whoever has pay and is not in an output is named by it. Errors of every kind are planted in one
// company, where all that leaves it is then made.
#include "february_fixture.h"

#include "core/datamodel/records/F_DAS2.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/payroll/accounting/entry_models.h"
#include "core/platform/paths.h"
#include "core/runtime/interaction.h"

namespace ravo::test {
namespace {

using ::testing::Not;

// Plays one output after the other, and hears all that each has to say.
class Outputs : public FebruaryScenario {
protected:
    using FebruaryScenario::FebruaryScenario;

    // The boxes and the pages that follow a click, until the program waits for something else.
    QString told(const QString& button)
    {
        QString words;
        const PrintedPdf pdf;
        const int start = user.screenNumber();
        user.click(button);
        const auto finished = [&] { return user.screenNumber() != start || !pdf.path().isEmpty(); };
        while (user.waitFor(finished, 60000)) {
            const int screen = user.screenNumber();
            if (screen != Boite::Information && screen != Boite::Question)
                break;
            words += user.boxText() + '\n';
            if (screen == Boite::Question)
                user.click("Oui");
            else
                user.press(Qt::Key_Return);
            if (user.screenNumber() == start)
                break;
        }
        return words + pdf.text();
    }

    QString made(const QString& command, const QString& button = "Imprimer")
    {
        user.command(command);
        const QString words = told(button);
        close();
        return words;
    }

    QString declaredToFunds(const QString& from)
    {
        user.command("Déclarations aux caisses");
        user.command("Calculer les déclarations");
        user.choose("Forme", "Papier");
        user.choose("Période", "Un mois");
        user.fill("Du", from);
        const QString words = told("Calculer");
        close();
        return words;
    }

    QString yearDeclared()
    {
        user.command("Déclarations DADS-U");
        user.press(Qt::Key_Return);
        return made("Préparer", "Lancer");
    }

    QString transferred(const std::deque<QString>& files)
    {
        user.command("Virements");
        user.files = files;
        user.click("Créer le fichier de virements");
        const QString words = told("Créer le fichier");
        close();
        return words;
    }
};

class PlantedErrors : public Outputs {
protected:
    void expectTold(const QString& words, const QStringList& expected)
    {
        for (const QString& each : expected)
            EXPECT_THAT(words, Holds(each));
        told_ += words;
    }

    // Of the payslips that are at least so far, as the reports show it.
    static QString total(int cumul, int state)
    {
        double sum = 0;
        for (const F_SAL& each : all<F_SAL>()) {
            if (each.SA_Etat_Paie >= state && each.SA_Etat_Paie <= EtatPaie::ACloturer)
                sum += OnFile(each.SA_Matricule).cumul(cumul).VB_.ValeurCum_.Intermediaire;
        }
        return QLocale("fr").toString(sum, 'f', 2).replace(QChar(0x202F), u' ');
    }
    static bool isSecondSite(const QString& code) { return code.trimmed() == "2"; }

    template <DictionaryRecord R>
    static void change(const std::function<bool(const R&)>& isIt,
                       const std::function<void(R&)>& act)
    {
        const auto file = openFile<R>();
        for (R& each : records(file, 1)) {
            if (!isIt(each))
                continue;
            act(each);
            ASSERT_TRUE(written(SMODIFIER(file)));
            return;
        }
        FAIL() << "no such " << R::table().name;
    }
    template <DictionaryRecord R>
    static void remove(const std::function<bool(const R&)>& isIt)
    {
        const auto file = openFile<R>();
        for (const R& each : records(file, 1)) {
            if (isIt(each)) {
                ASSERT_TRUE(written(SDETRUIRE(file)));
                return;
            }
        }
        FAIL() << "no such " << R::table().name;
    }
    static void setState(const char* matricule, int state)
    {
        change<F_SAL>([=](const F_SAL& each) { return each.SA_Matricule == matricule; },
                      [=](F_SAL& each) { each.SA_Etat_Paie = state; });
    }
    static void changeItem(int code, const std::function<void(F_RUB&)>& act)
    {
        change<F_RUB>([=](const F_RUB& each) { return each.RU_Rubrique == code; }, act);
    }

    // The first line of the entries books nobody beyond that employee.
    static void cutTheEntriesShort(const char* last)
    {
        TBaseF files;
        PieceEcriture model = lisModeles(files).at(0);
        F_SEL& selection = model.lignes.at(0).selection;
        selection.SE_Ventil[selection.SE_NbCriteres - 1].BorneSup = last;
        Transaction transaction;
        ASSERT_TRUE(writeModele(files, model) && transaction.commit());
    }

    QString told_;
};

// What an output says of whom, or what, it leaves out.
const QStringList complaints{"pas édité",
                             "leur compte manque ou est faux",
                             "déjà les virements d'un autre compte",
                             "toute la paie de ces salariés",
                             "Non calculés",
                             "restent à calculer",
                             "sans code de déclaration",
                             "sans rattachement à cette caisse",
                             "pour une caisse qui n'existe pas",
                             "rattachés à aucune des caisses",
                             "n'est pas calculé",
                             "n'a pas été préparé",
                             "ne déclare personne",
                             "dernier bulletin n'est pas calculé"};

TEST_F(PlantedErrors, AreEachNamedByTheOutputsThatTheyTouch)
{
    calculateFebruary();
    change<F_RENSSAL>([](const F_RENSSAL& each) { return each.SA_Matricule == "0001"; },
                      [](F_RENSSAL& fiche) {
                          fiche.FP_Banque_.Sal_[0] = {};
                          fiche.FP_Banque._CFONB_[0] = {};
                      });
    setState("0003", EtatPaie::ACalculer);
    setState("0004", EtatPaie::Calcule); // and not printed
    cutTheEntriesShort("0010");
    remove<F_ETC>(
        [](const F_ETC& each) { return isSecondSite(each.ET_Code) && each.EC_NoCaisse == 2; });
    changeItem(2300, [](F_RUB& item) { item.RU_CodeDUCS.clear(); });
    changeItem(2400, [](F_RUB& item) { item.RU_Caisse = 77; }); // which does not exist

    const QString payments = made("État des paiements");
    expectTold(payments, {"pas édité", "0003 CHARPENTIER, 0004 DA SILVA"});
    EXPECT_THAT(payments, Holds(total(Cumul::NetAPayer, EtatPaie::ACloturer)));
    const QString first = productPath("A.xml");
    expectTold(transferred({first, first, productPath("B.xml")}),
               {"déjà les virements d'un autre compte", "leur compte manque ou est faux",
                "0001 AUBRY", "0003 CHARPENTIER, 0004 DA SILVA"});
    expectTold(made("Virements vers la comptabilité", "Transférer en comptabilité"),
               {"0001 AUBRY", "0003 CHARPENTIER, 0004 DA SILVA"});
    expectTold(made("Journal comptable"), {"toute la paie de ces salariés", "0011 KOWALSKI",
                                           "Non calculés : 0003 CHARPENTIER"});
    const QString ledger = made("Livre de paie");
    expectTold(ledger, {"Non calculés : 0003 CHARPENTIER"});
    EXPECT_THAT(ledger, Holds(total(Cumul::Brut, EtatPaie::Calcule)));
    user.command("Bordereau de cotisations");
    user.fill("De la caisse", "2");
    user.fill("à la caisse", "2");
    expectTold(told("Imprimer"), {"rattachés à aucune des caisses", "0003 CHARPENTIER"});
    close();
    expectTold(declaredToFunds("01/02/2026"),
               {"restent à calculer", "0003 CHARPENTIER", "2300, établissement 1",
                "sans code de déclaration", "2400, établissement 1",
                "pour une caisse qui n'existe pas", "Établissement 2, AGIRC-ARRCO",
                "sans rattachement à cette caisse"});

    user.command("Déclaration annuelle (DAS)");
    user.click("Tout préparer");
    told("OK");
    expectTold(user.rows().join('\n'), {"0003 CHARPENTIER", "n'est pas calculé"});
    user.click("Fermer");
    remove<F_DAS2>([](const F_DAS2& each) { return isSecondSite(each.ET_Code); });
    user.click("Fichier complet");
    user.file = productPath("DAS.TXT");
    expectTold(told("OK"), {"n'a pas été préparé", "0013 MARCHAND"});
    close();
    expectTold(yearDeclared(), {"ne déclare personne"}); // the year before has no payslip

    change<F_RENSSAL>(
        [](const F_RENSSAL& each) { return each.SA_Matricule == "0003"; },
        [](F_RENSSAL& fiche) { fiche.FP_Societe_.DateDepart = JourDepuisDate(15, 2, 2026); });
    user.command("Liste des salariés");
    user.selectRow("CHARPENTIER");
    user.command("Transmettre l'attestation");
    user.choose("Salariés concernés", "Choisis dans la liste des salariés");
    expectTold(told("Lancer"), {"dernier bulletin n'est pas calculé", "CHARPENTIER"});

    for (const QString& each : complaints)
        EXPECT_TRUE(told_.contains(each)) << each.toStdString();
}

class WholeYear : public Outputs {
protected:
    WholeYear() : Outputs(SampleCompany::Annual) {}
};

TEST_F(WholeYear, LeavesNobodyOutAndSaysNothing)
{
    QStringList words{made("Journal comptable"), made("Livre de paie"),
                      declaredToFunds("01/12/2026"), yearDeclared()};
    user.command("Déclaration annuelle (DAS)");
    user.click("Tout préparer");
    told("OK");
    words << user.rows();
    user.click("Fermer");
    user.click("Fichier complet");
    user.file = productPath("DAS.TXT");
    words << told("OK") << user.rows();
    for (const QString& each : complaints)
        EXPECT_THAT(words.join('\n'), Not(Holds(each)));
}

} // namespace
} // namespace ravo::test

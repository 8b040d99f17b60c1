// Fourteen months in a new company, through the menus alone: the parameters of the company and the
// plan give its establishment and its models, and the staff and what it was paid before come from
// workbooks; it is paid, booked and declared, takes leave in advance, and two people
// leave, one of them in December. The same money must stand everywhere, also for the year that is
// declared once the next has begun.
#include "new_company.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_DAS.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/runtime/text_forms.h"
#include "features/dadsu/rules/declarations_base.h"
#include "features/dadsu/rules/records/F_TDU_PERIODE.h"
#include "support/print/printed_pdf.h"
#include "support/ui/grid_cells.h"

#include <QRegularExpression>

namespace ravo::test {
namespace {

constexpr auto staff =
    "Matricule,Civilité,Nom,Prénom,Date de naissance,Numéro de sécurité sociale,Clé,Commune,"
    "Date d'embauche,Emploi,Modèle de bulletin,Salaire,Horaire,IBAN,BIC\n"
    "\"=\"\"0001\"\"\",Mme,Roux,Éloïse,02/01/1984,2840101053047,53,Angers,01/01/2026,Conseillère,1,"
    "2450.50,151.67,FR7630006000010000000000152,AGRIFRPPXXX\n"
    "\"=\"\"0002\"\"\",M.,MERCIER,Paul,14/05/1990,1900569123085,70,Lyon,01/01/2026,Soudeur,1,"
    "2100,151.67,FR7630006000010000000000249,AGRIFRPPXXX\n"
    "\"=\"\"0003\"\"\",1,BONNET,Anne,21/03/1985,2850375114092,43,Paris,01/01/2026,Comptable,1,"
    "2800,151.67,FR7630006000010000000000346,AGRIFRPPXXX\n";

// In cents, the amounts that follow these words in a printed page, added up.
std::vector<long long> amountsAfter(const QString& text, const QString& words, int count = 1)
{
    static const QString amount = R"([\s|]+(-?\d[\d ]*,\d\d))";
    std::vector<long long> sums(count);
    const QRegularExpression line(words + amount.repeated(count));
    for (auto found = line.globalMatch(text); found.hasNext();) {
        const auto match = found.next();
        for (int i = 0; i < count; ++i)
            sums[i] += match.captured(i + 1).remove(' ').remove(',').toLongLong();
    }
    return sums;
}

long long amountAfter(const QString& text, const QString& words)
{
    return amountsAfter(text, words)[0];
}

class YearInANewCompany : public ProgramTest {
protected:
    struct Pay {
        long long gross = 0, net = 0, contributions = 0;
    };

    void play()
    {
        company.create();
        company.giveAffiliationNumbers();
        giveAccount();
        importStaff();
        SocieteCourante->DonnePAI().FixeSupressionSal(1);
        ASSERT_TRUE(SocieteCourante->DonnePAI().Sauve());
        lend();
        enterHours();

        const Pay alone = payMonth();
        importPast();
        Pay year = payMonth();
        EXPECT_EQ(year.contributions, alone.contributions) << "the past year is not taxed again";
        checkPayments(year);
        checkJournal(year);
        checkFunds(year, "01/01/2026", "Janvier 2026");
        closeMonth();
        user.command("Transférer en comptabilité");
        company.finish("Transférer en comptabilité", "Les écritures sont dans le fichier");
        company.leaveEverything();
        Pay last;
        for (int month = 2; month <= 12; ++month) {
            openMonth();
            if (month == 4)
                takeLeaveInAdvance();
            if (month == 6) {
                checkLeave();
                leave("BONNET", "30/06/2026");
            }
            if (month == 12)
                leave("ROUX", "31/12/2026");
            last = payMonth();
            year.gross += last.gross;
            year.net += last.net;
            closeMonth();
        }
        prepareDAS(year);
        openMonth();
        company.leaveEverything(); // nothing is purged
        checkFunds(last, "01/12/2026", "Décembre 2026");
        checkYear(year);
        const Pay january = payMonth();
        closeMonth();
        openMonth();
        const Pay february = payMonth();
        EXPECT_EQ(january.gross, 210000) << "only one is left";
        EXPECT_EQ(february.net, january.net);
    }

private:
    void fill(std::initializer_list<std::pair<const char*, const char*>> fields)
    {
        for (const auto& [label, text] : fields)
            user.fill(label, text);
    }

    void giveAccount()
    {
        user.command("Établissements");
        EXPECT_THAT(user.rows().value(0), Says("732 829 320 00074"));
        user.click("Banques");
        user.command("Créer");
        user.click("Saisir l'IBAN plutôt que le RIB");
        fill({{"IBAN", "FR7630006000011234567890189"}, {"BIC", "AGRIFRPPXXX"}});
        user.click("Enregistrer");
        company.leaveEverything();
    }

    void importStaff()
    {
        QFile sheet("salariés.csv");
        ASSERT_TRUE(sheet.open(QIODevice::WriteOnly));
        sheet.write(staff);
        sheet.close();
        user.command("Importer des données");
        user.fill("Fichier", QDir::current().filePath(sheet.fileName()));
        user.choose("Contenu du classeur", "Salariés");
        const PrintedPdf report; // they share a bank account
        company.finish("OK", "3 fiches créées");
        EXPECT_TRUE(user.waitFor([&] { return !report.path().isEmpty(); }));
        company.leaveEverything();
    }

    void lend()
    {
        user.command("Liste des salariés");
        user.selectRow("MERCIER");
        user.command("Prêts");
        user.command("Créer");
        fill({{"Type de prêt", "AVANCE"},
              {"Montant", "600"},
              {"Durée", "6"},
              {"Première échéance", "31/01/2026"},
              {"Rubrique de remboursement", "8600"}});
        user.click("Enregistrer");
        user.command("Débloquer");
        user.fill("Date du déblocage", "05/01/2026");
        user.click("OK");
        company.leaveEverything();
    }

    // The last month of the year before, paid with another program.
    void importPast()
    {
        QFile sheet("passé.csv");
        ASSERT_TRUE(sheet.open(QIODevice::WriteOnly));
        sheet.write("Matricule,Date,Rubrique,Base,Montant patronal,Plafond,Base de cotisation\n"
                    "0002,31/12/2025,2200,2100,179.55,3925,2100\n");
        sheet.close();
        user.command("Importer des données");
        user.fill("Fichier", QDir::current().filePath(sheet.fileName()));
        user.choose("Contenu du classeur", "Historique des rubriques");
        const PrintedPdf report; // it names pay from before his hiring
        company.finish("OK", "0 refusée");
        EXPECT_TRUE(user.waitFor([&] { return !report.path().isEmpty(); }));
        company.leaveEverything();
    }

    void openMonth()
    {
        user.command("Ouvrir le mois");
        company.finish("Ouvrir", "est ouverte");
    }

    void takeLeaveInAdvance()
    {
        user.command("Saisie des bulletins");
        user.selectRow("MERCIER");
        user.press(Qt::Key_Return);
        user.click("Absences et heures");
        int column = 0;
        for (const char* text : {"0200", "", "13/04/2026", "17/04/2026"}) {
            if (*text)
                fillCell(user, 0, column, text);
            ++column;
        }
        user.click("Enregistrer");
        company.leaveEverything();
    }

    // Five months earn 12.5 days, which are due whole, and a week takes 6.
    void checkLeave()
    {
        for (const F_RENSSAL& fiche : records(openFile<F_RENSSAL>(), 1)) {
            const bool took = fiche.SA_Matricule.text().endsWith("2");
            EXPECT_NEAR(fiche.FP_Conges_.ResteAPrendre, took ? 7 : 13, 0.01);
        }
    }

    void enterHours()
    {
        user.command("Saisie des bulletins");
        user.selectRow("MERCIER");
        user.press(Qt::Key_Return);
        user.click("Absences et heures");
        int row = 0;
        for (const auto& [nature, day, hours] :
             {std::tuple("0100", "05/01/2026", "7"), {"0300", "12/01/2026", "4"}}) {
            fillCell(user, row, 0, nature);
            fillCell(user, row, 2, day);
            fillCell(user, row, 3, day);
            fillCell(user, row++, 4, hours);
        }
        user.click("Enregistrer");
        company.leaveEverything();
    }

    void leave(const QString& name, const QString& date)
    {
        user.command("Liste des salariés");
        user.selectRow(name);
        user.command("Modifier");
        company.turnTo("Date de départ");
        user.fill("Date de départ", date);
        user.click("Oui"); // the other dates follow
        user.fill("Motif", "DEM");
        user.command("Enregistrer");
        if (user.screenNumber() == 1273) // the old values go to the histories
            user.click("Valider");
        company.leaveEverything();

        user.command("Liste des salariés");
        user.selectRow(name);
        user.command("Certificat de travail");
        user.fill("Nom", "Martin"); // who signs it
        const PrintedPdf certificate;
        user.click("Imprimer");
        EXPECT_TRUE(user.waitFor([&] { return !certificate.path().isEmpty(); }));
        EXPECT_THAT(certificate.text(), Holds("du 01/01/2026 au " + date));
        company.leaveEverything();
    }

    // What the printed payslips say.
    Pay payMonth()
    {
        user.command("Calculer les bulletins");
        company.finish("Calculer", "calculés");
        user.command("Éditer les bulletins");
        user.choose("Sortie", "Un fichier PDF par salarié");
        QDir folder("pdf");
        folder.removeRecursively();
        user.fill("Dossier des PDF", QDir::current().filePath("pdf"));
        company.finish("Lancer", "édité");

        Pay pay;
        for (const QString& file : folder.entryList(QDir::Files)) {
            const QString text = pdfPages(folder.filePath(file)).join(' ');
            pay.gross += amountAfter(text, "MONTANT BRUT");
            pay.net += amountAfter(text, "MONTANT NET À PAYER");
            // Hours, gross pay, ceiling, then both shares.
            const auto month = amountsAfter(text, "Période", 5);
            pay.contributions += month[3] + month[4];
        }
        EXPECT_GT(pay.net, 0);
        return pay;
    }

    QString print()
    {
        const PrintedPdf pdf;
        user.click("Imprimer");
        EXPECT_TRUE(user.waitFor([&] { return !pdf.path().isEmpty(); }))
            << user.boxText().toStdString();
        company.leaveEverything();
        return pdf.text();
    }

    void checkPayments(const Pay& pay)
    {
        user.command("Virements");
        user.click("Créer le fichier de virements");
        user.file = QDir::current().filePath("virements.xml");
        user.click("Créer le fichier");
        EXPECT_THAT(user.boxText(), Says("3 paiements"));
        company.leaveEverything();
        QFile file("virements.xml");
        ASSERT_TRUE(file.open(QIODevice::ReadOnly));
        const QString sum = QString::number(pay.net / 100.0, 'f', 2);
        EXPECT_THAT(QString::fromUtf8(file.readAll()), Holds("<CtrlSum>" + sum + "<"));
    }

    void checkJournal(const Pay& pay)
    {
        user.command("Livre de paie");
        const QString ledger = print();
        // The total stands beside the last employees.
        EXPECT_EQ(
            amountAfter(ledger.mid(ledger.lastIndexOf("Total brut")), R"(Total brut[^\n]*,\d\d)"),
            pay.gross);

        user.command("Journal comptable");
        const QString journal = print();
        EXPECT_EQ(amountAfter(journal, R"(42100000 [^\n]*?Net à payer \w+)"), pay.net);
        EXPECT_EQ(amountAfter(journal, R"(43[17][0-4]\d{4} [^\n\d]*)"), pay.contributions);
        const auto totals = amountsAfter(journal, "Total du journal", 2);
        EXPECT_EQ(totals[0], totals[1]);
    }

    // A fund rounds its amounts, some to the euro.
    void checkFunds(const Pay& pay, const QString& from, const QString& month)
    {
        user.command("Déclarations aux caisses");
        user.command("Calculer les déclarations");
        user.choose("Forme", "Papier");
        user.choose("Période", "Un mois");
        user.fill("Du", from);
        const PrintedPdf report;
        user.click("Calculer");
        ASSERT_TRUE(user.waitFor([&] { return user.screenNumber() == 717; }, 60000))
            << user.boxText().toStdString();
        long long due = 0;
        for (const QString& row : user.rows().filter(month))
            due += amountAfter(row, R"(^[^|]*\|[^|]*\|[^|]*)"); // the columns before it
        EXPECT_NEAR(due, pay.contributions, 200);
        company.leaveEverything();
    }

    void closeMonth()
    {
        user.command("Clôturer le mois");
        user.choose("Compte rendu", "Aucun");
        company.finish("Clôturer", "est clôturée");
    }

    void checkYear(const Pay& year)
    {
        user.command("Déclarations DADS-U");
        user.press(Qt::Key_Return);
        user.command("Préparer");
        user.click("Lancer");
        company.finish("Oui", "est prête"); // it is that of the year before
        company.leaveEverything();
        double declared = 0;
        const BaseDADSU base(GSOC_CheminBase());
        for (const F_TDU_PERIODE& each : records(base.fichier<F_TDU_PERIODE>(), 1))
            declared += each.BaseBrute;
        EXPECT_NEAR(declared * 100, year.gross, halfAEuroEach);
    }

    void prepareDAS(const Pay& year)
    {
        user.command("Déclaration annuelle (DAS)");
        user.click("Tout préparer");
        user.click("OK");
        EXPECT_TRUE(user.waitFor([&] { return user.boxText().contains("3 déclarations"); }, 60000));
        user.click("Fermer");
        company.leaveEverything();
        double declared = 0;
        for (const F_DAS& each : records(openFile<F_DAS>(), 1))
            declared += each.DS_Assiette;
        EXPECT_NEAR(declared * 100, year.gross, halfAEuroEach);
    }

    static constexpr long long halfAEuroEach = 3 * 50;
    NewCompany company{user};
};

TEST_F(YearInANewCompany, HasTheSameMoneyEverywhere)
{
    play();
}

class YearOnAServer : public SqlServer, public YearInANewCompany {
protected:
    YearOnAServer() { installServer(); } // the import module opens the company by itself
};

TEST_F(YearOnAServer, HasTheSameMoneyEverywhere)
{
    play();
    EXPECT_TRUE(GSOC_ModeSQL());
}

} // namespace
} // namespace ravo::test

// A company that is started as its welcome page and the guide say: the values that every payslip
// needs, then the workbooks of the installation, filled with the user's own rows. Its payslips are
// compared with the law, and not with the plan.
#pragma once

#include "core/datamodel/lines/payslip_lines.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/employees/bank_details.h"
#include "core/platform/paths.h"
#include "core/printing/import/format_source.h"
#include "core/runtime/interaction.h"
#include "core/runtime/plurals.h"
#include "core/session/commands.h"
#include "employee_fixture.h"
#include "lawful_year.h"
#include "new_company.h"
#include "support/print/printed_pdf.h"

#include <QProcess>

namespace ravo::test {

// The cells of a row, by the titles of their columns.
using Row = std::map<QString, QString>;

inline QString cell(double value)
{
    return QString::number(value, 'f', 2).replace('.', ',');
}

// An IBAN for each employee, with its check digits.
inline QString accountOf(int rank)
{
    constexpr int bank = 30006, branch = 1, modulus = 97;
    const int key = modulus - (89 * bank + 15 * branch + 3 * rank) % modulus;
    const QString account = QString("%1%2%3%4")
                                .arg(bank, 5, 10, QChar('0'))
                                .arg(branch, 5, 10, QChar('0'))
                                .arg(rank, 11, 10, QChar('0'))
                                .arg(key, 2, 10, QChar('0'));
    return "FR" + cleIBAN("FR", account) + account;
}

class StartingCompany : public ProgramTest {
protected:
    static constexpr double accidents = 2.35, mobility = 2;

    void welcome(const QString& step)
    {
        constexpr int welcomePage = 499;
        user.run([] { runCommand(welcomePage); });
        user.click(step);
    }

    // The first three steps of the page. The fourth is the staff.
    void create(const QString& month)
    {
        company.create(month);
        welcome("Société");
        user.fill("Responsable/Nom", "Martin");
        user.fill("Responsable/Prénom", "Lise");
        user.click("Enregistrer");
        company.leaveEverything();
        typeAgreement();
        typeAccidents();
        typeConstants();
        typeAccount();
    }

    void typeAgreement()
    {
        user.command("Conventions collectives");
        user.command("Créer");
        user.fill("Code", "2332");
        user.fill("Intitulé", "Entreprises d'architecture");
        user.click("Enregistrer");
        company.leaveEverything();
        welcome("Établissement principal");
        user.fill("Convention collective", "2332");
        user.command("Enregistrer");
        company.leaveEverything();
    }

    void typeAccidents()
    {
        welcome("Établissement principal");
        user.click("Accidents du travail");
        user.fill("Taux 1/Taux %", cell(accidents));
        user.command("Enregistrer");
        company.leaveEverything();
    }

    void typeAccount()
    {
        welcome("Établissement principal");
        user.click("Banques");
        user.command("Créer");
        user.fill("IBAN", "FR7630006000011234567890189");
        user.fill("BIC", "AGRIFRPPXXX");
        user.click("Enregistrer");
        company.leaveEverything();
    }

    void typeConstants()
    {
        welcome("Valeurs des constantes");
        user.fill("Effectif de la société", "12");
        user.fill("Versement mobilité", cell(mobility));
        user.click("Enregistrer");
        company.leaveEverything();
    }

    void import(const QString& content, const QString& file, const QString& outcome)
    {
        welcome("Importer des données");
        user.fill("Fichier", file);
        user.choose("Contenu du classeur", content);
        company.finish("OK", outcome);
        company.leaveEverything();
    }

    // The examples of the model are replaced by these rows.
    void import(const QString& content, const std::vector<Row>& rows)
    {
        ASSERT_EQ(QProcess::execute("ssconvert", {modelWorkbook(content), "modele.csv"}), 0);
        QFile sheet("modele.csv");
        ASSERT_TRUE(sheet.open(QIODevice::ReadOnly));
        const QStringList titles =
            QString::fromUtf8(sheet.readLine()).trimmed().remove('"').split(',');
        QString text = titles.join(';') + '\n';
        for (const Row& row : rows) {
            QStringList cells(titles.size());
            for (const auto& [title, value] : row) {
                ASSERT_TRUE(titles.contains(title)) << title.toStdString();
                cells[titles.indexOf(title)] = value;
            }
            text += cells.join(';') + '\n';
        }
        QFile filled("rempli.csv");
        ASSERT_TRUE(filled.open(QIODevice::WriteOnly));
        filled.write(text.toUtf8());
        filled.close();
        import(content, QFileInfo(filled).absoluteFilePath(),
               accordeEnNombre(QString("%1 ligne(s) lue(s)").arg(rows.size())));
    }
    static QString modelWorkbook(const QString& content)
    {
        return productPath(modeleDeClasseur(content));
    }

    // What is left to repay, 100 a month from `first` on.
    void lend(const QString& name, const QString& amount, const QString& first)
    {
        user.command("Salariés et leurs prêts");
        user.selectRow(name);
        user.press(Qt::Key_Return);
        user.command("Créer");
        user.fill("Type de prêt", "AVANCE");
        user.fill("Montant", amount);
        user.fill("Durée", QString::number(amount.toInt() / 100));
        user.fill("Première échéance", first);
        user.command("Enregistrer");
        user.command("Débloquer");
        user.fill("Date du déblocage", first);
        user.click("OK");
        company.leaveEverything();
    }

    // Its last word, with what it remarks on.
    QString calculate()
    {
        user.command("Calculer les bulletins");
        user.click("Calculer");
        EXPECT_TRUE(user.waitFor([this] { return user.screenNumber() == Boite::Information; }));
        const QString said = user.boxText();
        company.leaveEverything();
        return said;
    }

    void closeMonth(const QString& next)
    {
        user.command("Éditer les bulletins");
        user.choose("Sortie", "Un fichier PDF par salarié");
        user.fill("Dossier des PDF", QDir::current().filePath("pdf"));
        company.finish("Lancer", "à être clôturé");
        user.command("Clôturer le mois");
        company.finish("Clôturer", "est clôturée");
        user.command("Ouvrir le mois");
        company.finish("Ouvrir", next);
        company.leaveEverything();
    }

    void expectPaid(const char* matricule, const MonthOfPay& due, double withheld = 0)
    {
        SCOPED_TRACE(matricule);
        constexpr double rounding = 0.025;
        OnFile employee(matricule);
        const auto amount = [&](const F_RUB& item, Element element) {
            const LigneBulletin line(Get_PBulletinSalarie(employee), item);
            return line && line.has(element) ? line.valeur(element).get() : 0;
        };
        std::map<int, PayLine> lines;
        for (const PayLine& line : due.lines)
            lines[line.item] = line;
        for (const F_RUB& item : records(openFile<F_RUB>(), 2)) {
            if (item.RU_type != RubriqueCotisation)
                continue;
            const PayLine& line = lines[item.RU_Rubrique];
            EXPECT_NEAR(amount(item, Element::MontantSalarial), line.employee, rounding)
                << item.RU_Rubrique;
            EXPECT_NEAR(amount(item, Element::MontantPatronal), line.employer, rounding)
                << item.RU_Rubrique;
        }
        const auto cumul = [&](int number) {
            return employee.cumul(number).VB_.ValeurCum_.Intermediaire.get();
        };
        EXPECT_NEAR(cumul(Cumul::Brut), due.gross, rounding);
        EXPECT_NEAR(cumul(Cumul::NetAPayer), due.net() - withheld, 2 * rounding);
    }

    // Up to the papers of the last screen.
    void leave(const QString& name, const QString& day)
    {
        user.command("Liste des salariés");
        user.selectRow(name);
        user.command("Assistant de départ");
        user.fill("Date de départ", day);
        user.fill("Motif", "DEM");
        constexpr int papers = 1536;
        for (int step = 0; step < 10 && user.screenNumber() != papers; ++step)
            user.click(user.shows("Calculer") ? "Calculer" : "Suivant");
        ASSERT_EQ(user.screenNumber(), papers) << user.boxText().toStdString();
    }

    QString paper(const QString& name)
    {
        user.click(name);
        if (user.shows("Continuer"))
            user.click("Continuer");
        user.click("Imprimer");
        // Whether to do without what is missing, then whether to keep it.
        for (int asked = 0; asked < 2 && user.screenNumber() == Boite::Question; ++asked)
            user.click("Oui");
        return pdf.text().simplified();
    }

    PrintedPdf pdf;
    NewCompany company{user};
};

} // namespace ravo::test

// The accounting journal of the demonstration company, against its payslips.
#include "features/reports/payroll/sample_reports.h"

#include "core/datamodel/records/F_AXE.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_PLAN.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/records/F_VAN.h"
#include "core/datamodel/tables/breakdown_kinds.h"
#include "core/payroll/accounting/entry_models.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/platform/paths.h"
#include "core/printing/print_job.h"
#include "features/payments/accounting/entry_report.h"
#include "features/payments/payment_list.h"
#include "support/core/sandbox.h"
#include "support/database/write_faults.h"
#include "support/payroll/payroll_fixture.h"

#include <QDir>
#include <QFile>

namespace ravo::test {
namespace {

using ::testing::Contains;
using ::testing::ElementsAre;
using ::testing::HasSubstr;
using ::testing::IsEmpty;
using namespace GenreEdition;

// A line of the transfer file, by its columns.
struct Ligne {
    QString compte;
    QString marque;
    QString auxiliaire;
    long long montant; // debits are positive
};

std::vector<Ligne> readTransfer(int width)
{
    QFile file(productPath(TObjetEditionEcritures::fichierDeTransfert(january.fin)));
    EXPECT_TRUE(file.open(QIODevice::ReadOnly));
    std::vector<Ligne> lines;
    for (QByteArray bytes : file.readAll().split('\n')) {
        bytes.replace('\r', "");
        if (bytes.isEmpty())
            continue;
        EXPECT_EQ(bytes.size(), width) << bytes.constData();
        const QString text = QString::fromLatin1(bytes);
        const long long montant = cents(text.mid(84, 20).trimmed().replace(',', '.').toDouble());
        lines.push_back({text.mid(11, 13).trimmed(), text.mid(24, 1).trimmed(),
                         text.mid(25, 13).trimmed(), text[83] == u'D' ? montant : -montant});
    }
    return lines;
}

const char* const leftOut = "laissent de côté un montant";

class AccountingJournal : public SampleReports {
protected:
    static long long total(const std::vector<Ligne>& lines, const QString& compte,
                           const QString& marque = {})
    {
        long long sum = 0;
        for (const Ligne& line : lines) {
            const bool analytic = line.marque == "A";
            if (line.compte.startsWith(compte) && analytic == (marque == "A"))
                sum += line.montant;
        }
        return sum;
    }

    int transferred()
    {
        int count = 0;
        for (const F_HAFF& bulletin : records(files.add<F_HAFF>(), 1))
            count += bulletin.HA_FlagsBulletin & 1;
        return count;
    }

    // What January's payslips hold of the contributions of a fund, both shares or the employer's.
    long long paidToFund(int fund, bool employerOnly = false)
    {
        std::map<int, int> funds;
        for (const F_RUB& rubrique : records(files.add<F_RUB>(), 1))
            funds[rubrique.RU_Rubrique] = rubrique.RU_Caisse;
        double sum = 0;
        for (const F_HCOT& line : records(files.add<F_HCOT>(), 1)) {
            if (funds[line.HC_Rubrique] == fund)
                sum += line.HC_Montant_Patronal +
                       (employerOnly ? 0.0 : line.HC_Montant_Salarial.get());
        }
        return cents(sum);
    }

    long long paidForItem(int rubrique)
    {
        double sum = 0;
        for (const F_HBNS& line : records(files.add<F_HBNS>(), 1)) {
            if (line.HB_Rubrique == rubrique)
                sum += line.HB_Montant;
        }
        return cents(sum);
    }
};

TEST_F(AccountingJournal, TheTransferBalancesAndHoldsThePayslipsOnce)
{
    const auto transfer = report(Ecritures);
    ASSERT_EQ(transfer->execute(), ResultatEdition::Faite);
    const std::vector<Ligne> lines = readTransfer(141);
    EXPECT_EQ(total(lines, ""), 0);

    const Amounts nets = paidInJanuary(Cumul::NetAPayer);
    Amounts booked;
    for (const Ligne& line : lines) {
        if (line.compte.startsWith("421"))
            booked[line.auxiliaire] -= line.montant;
    }
    EXPECT_EQ(booked, nets) << "each employee has his own entry, on his account";
    EXPECT_EQ(total(lines, "4421"), -paidForItem(8700));
    EXPECT_EQ(total(lines, "6411"), sumOf(paidInJanuary(Cumul::Brut)));
    const std::tuple<const char*, int> funds[] = {
        {"431", 1}, {"4372", 2}, {"4373", 3}, {"4374", 4}};
    for (const auto& [compte, fund] : funds)
        EXPECT_EQ(total(lines, compte), -paidToFund(fund)) << compte;
    EXPECT_EQ(total(lines, "6451"), paidToFund(1, true));

    // The main axis holds the whole of the line that it breaks down.
    EXPECT_EQ(total(lines, "6411", "A"), total(lines, "6411"));
    EXPECT_EQ(transferred(), 19);

    EXPECT_EQ(report(Ecritures)->execute(), ResultatEdition::NonLancee);
    EXPECT_EQ(readTransfer(141).size(), lines.size()) << "the file of the first transfer stays";

    user.answers = {ouiMalgreTout};
    const auto again = report(Ecritures);
    dynamic_cast<TObjetEditionEcritures&>(*again).dejaTransferes = true;
    EXPECT_EQ(again->execute(), ResultatEdition::Faite);
    EXPECT_EQ(readTransfer(141).size(), lines.size());
}

TEST_F(AccountingJournal, LastYearsFileOfTheSameMonthIsKeptWithoutAQuestion)
{
    const QString name = productPath(TObjetEditionEcritures::fichierDeTransfert(january.fin));
    const int year = DateDepuisJour(january.debut).annee - 1;
    const QByteArray entry = QString("PAI3101%1OD4210").arg(year % 100).toLatin1();
    QDir().mkpath(QFileInfo(name).path());
    writeFile(name, "DEMO\r\n" + entry);
    EXPECT_EQ(report(Ecritures)->execute(), ResultatEdition::Faite);
    EXPECT_THAT(contentOf(QString(name).replace(".PNM", QString("-%1.PNM").arg(year))),
                HasSubstr(entry));
    EXPECT_FALSE(readTransfer(141).empty());
}

// A model that leaves out a site leaves its payslips to be booked by another.
TEST_F(AccountingJournal, WhoIsInNoLineStaysToBeBooked)
{
    const auto etablissements = files.add<F_ETA>();
    ASSERT_TRUE(hasRecord(SDERNIERE(etablissements, 1)));
    const QString nantes = etablissements->ET_Code;
    PieceEcriture modele = lisModeles(files).front();
    for (LigneEcriture& ligne : modele.lignes) {
        ligne.selection.SE_Ventil[1] = ligne.selection.SE_Ventil[0];
        ligne.selection.SE_Ventil[0] = {.No = GenreCritere::Etablissement, .Rupture = 1};
        ligne.selection.SE_Ventil[0].BorneInf = ligne.selection.SE_Ventil[0].BorneSup = nantes;
        ligne.selection.SE_NbCriteres = 2;
    }
    ASSERT_TRUE(writeModele(files, modele));
    ASSERT_EQ(report(Ecritures)->execute(), ResultatEdition::Faite);
    EXPECT_EQ(transferred(), 6);
    EXPECT_TRUE(user.messages.back().text().contains("toute la paie"));
    EXPECT_EQ(total(readTransfer(141), ""), 0);
}

// Selected by site, a payslip is booked where it was paid, and not where its employee is now.
TEST_F(AccountingJournal, AMoveSinceTheClosingLeavesTheEntriesOfEachSiteAsTheyWere)
{
    const auto etablissements = files.add<F_ETA>();
    ASSERT_TRUE(hasRecord(SDERNIERE(etablissements, 1)));
    const QString nantes = etablissements->ET_Code;
    const auto bookedThere = [&] {
        const auto journal = report(Ecritures);
        F_SEL& criteres = journal->traitement.criteres();
        criteres.SE_Ventil[1] = criteres.SE_Ventil[0];
        criteres.SE_Ventil[0] = {.No = GenreCritere::Etablissement};
        criteres.SE_Ventil[0].BorneInf = criteres.SE_Ventil[0].BorneSup = nantes;
        criteres.SE_NbCriteres = 2;
        journal->selectionModifiee();
        dynamic_cast<TObjetEditionEcritures&>(*journal).marqueTransferes = false;
        user.answers = {ouiMalgreTout};
        EXPECT_EQ(journal->execute(), ResultatEdition::Faite);
        return total(readTransfer(141), "6411");
    };
    const long long before = bookedThere();
    EXPECT_GT(before, 0);
    ASSERT_TRUE(hasRecord(SPREMIERE(etablissements, 1)));
    const auto salaries = files.add<F_SAL>();
    for (F_SAL& salarie : records(salaries, 1)) {
        if (salarie.ET_Etablissement != nantes)
            continue;
        salarie.ET_Etablissement = etablissements->ET_Code;
        ASSERT_TRUE(written(SMODIFIER(salaries)));
        break;
    }
    EXPECT_EQ(bookedThere(), before);
}

// By a key, the main axis still holds the whole line: the waiting account has what nobody shares.
TEST_F(AccountingJournal, AKeyLeavesNoPayOutOfTheMainAxis)
{
    PieceEcriture modele = lisModeles(files).front();
    for (LigneEcriture& ligne : modele.lignes) {
        if (!ligne.ecriture.EG_CompteGeneral.text().startsWith("6411"))
            continue;
        F_MOD cle = ligne.montants.front();
        cle.MO_TypeElement = ElementComptable::CleConstante;
        cle.MO_CodeElement = "BRUT";
        ligne.montants.push_back(cle);
        ligne.selection.SE_Ventilation = ModeVentilation::DerniereCle;
    }
    ASSERT_TRUE(writeModele(files, modele));
    ASSERT_EQ(report(Ecritures)->execute(), ResultatEdition::Faite);
    const std::vector<Ligne> lines = readTransfer(141);
    EXPECT_GT(total(lines, "6411"), 0);
    EXPECT_EQ(total(lines, "6411", "A"), total(lines, "6411"));
}

TEST_F(AccountingJournal, EachAxisHoldsItsLineToTheCent)
{
    calculateFebruary();
    const auto expectWholeAxes = [this](int expected) {
        JournalDePaie journal({.bulletinEnCours = true, .fin = JourDepuisDate(28, 2, 2026)});
        for (const F_SAL& salarie : records(files.add<F_SAL>(), 1))
            journal.add(F_SAL(salarie));
        journal.finish();
        int broken = 0;
        for (const PieceDePaie& piece : journal.pieces()) {
            EXPECT_EQ(piece.solde(), 0);
            for (const EcritureDePaie& ecriture : piece.ecritures) {
                std::map<int, long long> axes;
                for (const EcritureAnalytique& part : ecriture.analytiques)
                    axes[part.axe] += cents(part.montant) * (part.sens == ecriture.sens ? 1 : -1);
                for (const auto& [axe, sum] : axes)
                    EXPECT_EQ(sum, cents(ecriture.montant)) << axe;
                broken += int(axes.size());
            }
        }
        EXPECT_EQ(broken, expected) << "the salaries, on each of their axes";
    };
    expectWholeAxes(2);

    // By a key, on one more axis, whose only shares are an employee's, of a part of one item.
    constexpr int equipes = 3, axe = 2, salaireDeBase = 100, prime = 310;
    const auto plans = files.add<F_PLAN>();
    SVIDER(plans);
    plans->PLAN_Code = equipes;
    plans->PLAN_Critere = 2; // the service
    plans->PLAN_Format_.Longueur = 4;
    ASSERT_TRUE(written(SCREER(plans)));
    const auto axes = files.add<F_AXE>();
    PrepareCleAxe(*axes, axe);
    ASSERT_TRUE(found(SCHERCHER(axes, 1)));
    axes->AXE_NombreDePlans = 1;
    axes->AXE_Plans[0] = equipes;
    ASSERT_TRUE(written(SMODIFIER(axes)));
    const auto parts = files.add<F_VAN>();
    PrepareCleVentilationAxe(*parts, GenreVentilation::RubriqueDuSalarie, "0003", 0, salaireDeBase,
                             "EQUA", axe);
    parts->VA_Pourcentage = 60;
    ASSERT_TRUE(written(SCREER(parts)));
    PieceEcriture modele = lisModeles(files).front();
    for (LigneEcriture& ligne : modele.lignes) {
        if (!ligne.ecriture.EG_CompteGeneral.text().startsWith("6411"))
            continue;
        for (const int rubrique : {salaireDeBase, prime}) {
            F_MOD cle;
            cle.MO_TypeElement = ElementComptable::CleRubrique;
            cle.MO_CodeElement = QString::number(rubrique);
            cle.MO_Ajout = 3; // its amount
            ligne.montants.push_back(cle);
        }
        ligne.selection.SE_Ventilation = ModeVentilation::PremiereCle;
        ligne.selection.SE_Axes.set(axe);
    }
    ASSERT_TRUE(writeModele(files, modele));
    expectWholeAxes(3);
}

TEST_F(AccountingJournal, WhatIsOnlyPrintedStaysToBeBooked)
{
    const auto edition = report(Ecritures);
    dynamic_cast<TObjetEditionEcritures&>(*edition).avecFichier = false;
    EXPECT_FALSE(sheetOf(*edition).empty());
    EXPECT_EQ(transferred(), 0);
}

TEST_F(AccountingJournal, APayslipIsMarkedOnlyOnceItsFileIsComplete)
{
    const auto transfer = [this] {
        QFile::remove(productPath(TObjetEditionEcritures::fichierDeTransfert(january.fin)));
        report(Ecritures)->execute();
        return transferred() == 19;
    };
    const auto noneIsMarked = [this] { EXPECT_EQ(transferred(), 0); };
    EXPECT_GT(failEachWrite(transfer, noneIsMarked), 0);
}

TEST_F(AccountingJournal, AKilledTransferLeavesNoMarkWithoutItsWholeFile)
{
    const auto transfer = [this] {
        user.answers = {ouiMalgreTout};
        return report(Ecritures)->execute() == ResultatEdition::Faite;
    };
    const auto sound = [this] {
        const int marked = transferred();
        EXPECT_TRUE(marked == 0 || marked == 19) << marked;
        if (marked != 0) {
            EXPECT_EQ(total(readTransfer(141), ""), 0);
        }
    };
    EXPECT_GT(killAtEachWrite(transfer, sound), 0);
}

// A model with a gap prints what is missing, and its transfer goes to the waiting account.
TEST_F(AccountingJournal, AGapInAModelIsSettledOnTheWaitingAccount)
{
    PieceEcriture modele = lisModeles(files).front();
    std::erase_if(modele.lignes, [](const LigneEcriture& ligne) {
        return ligne.ecriture.EG_CompteGeneral.text().startsWith("431");
    });
    ASSERT_TRUE(writeModele(files, modele));
    user.answers = {Reponse::Oui}; // the items in the gap are named
    ASSERT_EQ(report(Ecritures)->execute(), ResultatEdition::Faite);
    const QString told = user.messages.front().text();
    EXPECT_TRUE(told.contains(leftOut) && told.contains("le compte d'attente 471"))
        << qPrintable(told);
    const std::vector<Ligne> lines = readTransfer(141);
    EXPECT_EQ(total(lines, ""), 0);
    EXPECT_EQ(total(lines, "471"), -paidToFund(1));
    user.answers = {Reponse::Oui, Reponse::Oui};
    const auto journal = report(EcrituresDetaillees);
    dynamic_cast<TObjetEditionEcritures&>(*journal).dejaTransferes = true;
    const Sheet sheet = sheetOf(*journal);
    EXPECT_EQ(cents(sheet.row("Solde à régulariser")[5]), paidToFund(1));
    const QStringList all = sheet.row("Total du journal");
    EXPECT_EQ(all[4], all[5]);
}

// The journal balances without it, so nothing else would show it.
TEST_F(AccountingJournal, AnEmployersShareThatNoLineTakesIsNamedBeforeTheTransfer)
{
    PieceEcriture modele = lisModeles(files).front();
    for (LigneEcriture& ligne : modele.lignes) {
        std::erase_if(ligne.montants,
                      [](const F_MOD& element) { return element.MO_CodeElement.text() == "2300"; });
    }
    ASSERT_TRUE(writeModele(files, modele));
    user.answers = {Reponse::Non};
    EXPECT_EQ(report(Ecritures)->execute(), ResultatEdition::NonLancee);
    ASSERT_EQ(user.messages.size(), 1u);
    EXPECT_TRUE(user.messages.front().text().contains(leftOut));
    EXPECT_EQ(transferred(), 0);
}

// A payslip has one mark for all the entries, so what is left out now would never be booked.
TEST_F(AccountingJournal, WhatTheUserLeavesOutIsNamedBeforeTheFile)
{
    const auto edition = report(Ecritures);
    edition->exclusSecondaires->add(lisModeles(files).front().lignes.front().ecriture.NoEnreg);
    EXPECT_EQ(edition->execute(), ResultatEdition::NonLancee);
    ASSERT_EQ(user.messages.size(), 1u);
    EXPECT_TRUE(user.messages.front().text().contains("Vous laissez de côté"));
    EXPECT_EQ(transferred(), 0);
}

// A new contribution or a new item paid after them must be booked, or the journal has a gap.
TEST_F(AccountingJournal, EveryContributionAndNetItemOfThePlanIsInALine)
{
    std::set<QString> booked;
    for (const PieceEcriture& modele : lisModeles(files)) {
        for (const LigneEcriture& ligne : modele.lignes) {
            for (const F_MOD& element : ligne.elements())
                booked.insert(element.MO_CodeElement);
        }
    }
    QStringList forgotten;
    for (const F_RUB& rubrique : records(files.add<F_RUB>(), 1)) {
        const QString code = QString::number(rubrique.RU_Rubrique);
        const bool paid =
            rubrique.RU_type == RubriqueCotisation || sensDuCumul(rubrique, Cumul::NetAPayer) != 0;
        if (rubrique.RU_type != RubriqueBrut && paid && !booked.contains(code))
            forgotten << code;
    }
    EXPECT_THAT(forgotten, IsEmpty());
}

// A month with all that makes payslips differ, in a company fresh from the plan.
class FreshCompany : public PayrollTest {
protected:
    void pay(const QString& matricule, double salary, const std::map<int, double>& amounts)
    {
        hirePaid(matricule, salary);
        for (const auto& [rubrique, montant] : amounts)
            enter(rubrique, Element::MontantSalarial, montant);
        enter(200, Element::Nombre, 4);
        enter(8700, Element::TauxSalarial, 7.5);
        ASSERT_TRUE(calculate());
        net_ += cents(cumul(Cumul::NetAPayer));
        tax_ += cents(value(8700));
        save();
    }

    long long net_ = 0;
    long long tax_ = 0;
};

TEST_F(FreshCompany, BooksAdvancesLoansExpensesBenefitsOvertimeAndLeavers)
{
    enum {
        Nature = 600,
        Licenciement = 8050,
        Frais = 8100,
        IJ = 8200,
        Acompte = 8500,
        Versees = 8510,
        Pret = 8600
    };
    pay("0001", 3000, {{Nature, 152.37}, {Acompte, 200}, {Pret, 100}, {Frais, 45.3}});
    pay("0002", 1812.45, {{IJ, 310.01}, {Versees, 110}, {Licenciement, 1500}});

    JournalDePaie journal(
        {.bulletinEnCours = true, .fin = JourDepuisDate(31, 1, 2026), .ecrituresNulles = true});
    for (const F_SAL& salarie : records(files().add<F_SAL>(), 1))
        journal.add(F_SAL(salarie));
    journal.finish();
    ASSERT_EQ(journal.pieces().size(), 1u);
    const PieceDePaie& piece = journal.pieces().front();
    EXPECT_EQ(piece.solde(), 0);
    std::map<QString, long long> accounts;
    for (const EcritureDePaie& ecriture : piece.ecritures) {
        EXPECT_FALSE(ecriture.elements.empty()) << "nobody had any of it";
        const long long montant = cents(ecriture.montant);
        accounts[ecriture.ligne->ecriture.EG_CompteGeneral.text().left(4)] +=
            ecriture.sens == Sens::Debit ? montant : -montant;
    }
    EXPECT_EQ(accounts["4210"], -net_);
    EXPECT_GT(tax_, 0);
    EXPECT_EQ(accounts["4421"], -tax_);
    EXPECT_EQ(accounts["4250"], -20000);
    EXPECT_EQ(accounts["2743"], -10000);
    EXPECT_EQ(accounts["4387"], 20001);
    EXPECT_EQ(accounts["6414"], 154530);
}

TEST(Shares, AddUpToTheAmountOnceTheyAreComplete)
{
    const auto split = [](double montant, std::initializer_list<double> taux) {
        QuotePart quote(montant, 5);
        std::vector<long long> parts;
        for (const double each : taux)
            parts.push_back(cents(quote.part(each)));
        return parts;
    };
    const OpenSample sample;
    EXPECT_EQ(split(10, {33.333, 33.333, 33.334}), (std::vector<long long>{333, 333, 334}));
    EXPECT_EQ(split(100, {33.33, 33.33, 33.33}), (std::vector<long long>{3333, 3333, 3333}));
    EXPECT_EQ(split(-10, {50, 50}), (std::vector<long long>{-500, -500}));
    EXPECT_EQ(split(0.01, {50, 50}), (std::vector<long long>{1, 0}));
}

} // namespace
} // namespace ravo::test

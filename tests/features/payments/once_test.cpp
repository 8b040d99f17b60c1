// One life of the sample company, told in two ways: whatever the order of the runs, each payslip is
// paid once and booked once, or the run has named who is not. A new pair is a line of the table.
#include "features/reports/payroll/sample_reports.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/payroll/employees/entered_amounts.h"
#include "core/payroll/entry/open_payslip.h"
#include "core/payroll/payslips/closed_payslips.h"
#include "core/payroll/periods/advances.h"
#include "core/payroll/periods/period_closing.h"
#include "core/payroll/periods/period_opening.h"
#include "core/platform/paths.h"
#include "core/printing/output/xml_output.h"
#include "features/payments/accounting/entry_report.h"
#include "features/payments/transfers.h"
#include "support/core/sandbox.h"
#include "support/payroll/mark_printed.h"

#include <QDir>
#include <QXmlStreamReader>

#include <random>

namespace ravo::test {
namespace {

using namespace GenreEdition;

constexpr int prime = 310;
const QString aubry = "0001";
constexpr int february = 2, march = 3;

// Wants what is due, and nothing twice.
struct CarefulUser : RecordedInteraction {
    int showMessage(const BoxMessage& message) override
    {
        const bool twice = !refused && message.text().contains("en entier");
        answers = {twice                                 ? Reponse::Annuler
                   : message.box == Boite::Avertissement ? ouiMalgreTout
                                                         : Reponse::Oui};
        return RecordedInteraction::showMessage(message);
    }

    bool refused = false; // the bank has not taken the files

    QString told() const
    {
        QStringList texts;
        for (const BoxMessage& message : messages)
            texts << message.text();
        return texts.join('\n');
    }
};

class Life : public SampleReports {
public:
    void TestBody() override {}

    Life()
    {
        EXPECT_TRUE(installXmlModels());
        QDir(productPath("TRANSFERT")).removeRecursively(); // of the life before
        print();
    }

    // --- What the user does

    void print()
    {
        calculateFebruary();
        markAllPrinted();
    }
    void correct(const QString& matricule, double bonus)
    {
        const auto salaries = openFile<F_SAL>();
        ASSERT_TRUE(found(ChercheSalarie(salaries, matricule)));
        BulletinEnSaisie bulletin;
        ASSERT_TRUE(bulletin.load(salaries.recordNumber()));
        const auto rubriques = openFile<F_RUB>();
        PrepareCleRubrique(*rubriques, prime);
        ASSERT_TRUE(found(SCHERCHER(rubriques, 2)));
        bulletin.enter(*rubriques, Element::MontantSalarial,
                       Operand::ofValue(bonus, Operand::Entered));
        ASSERT_TRUE(bulletin.save());
        print();
    }
    void run(int genre, int ofMonth = 0, const QString& alone = {})
    {
        const std::unique_ptr<TObjetEditionGA> edition = createEdition(genre);
        if (auto* payments = dynamic_cast<TObjetPaiements*>(edition.get()); payments && ofMonth) {
            payments->bulletinEnCours = false;
            payments->avecHistorique = true;
            edition->modePeriode = ModePeriode::Dates;
            edition->setPeriode(periodOfMonths(ofMonth, 2026, 1));
        }
        if (!alone.isEmpty())
            edition->traitement.tri.filtre = [=](const F_SAL& s) {
                return s.SA_Matricule == alone;
            };
        edition->execute();
        pays |= genre == Virements;
        if (genre == PontBancaire || genre == PontBancaireAcomptes)
            importBridge();
        if (genre == Ecritures)
            importEntries();
    }
    // The bank sends its files back.
    void payAgain(int genre)
    {
        QDir(productPath("TRANSFERT")).removeRecursively();
        user.refused = true;
        run(genre);
        user.refused = false;
    }
    void changeRecord(const QString& matricule, const std::function<void(F_RENSSAL&)>& change)
    {
        FileOwner owner;
        TBaseF& set = owner.files();
        ASSERT_TRUE(found(ChercheSalarie(set.add<F_SAL>(), matricule)));
        ASSERT_TRUE(LIRE_SAL(set, set.file<F_SAL>()->SA_No_Salarie, LireSal::Tout));
        change(set.file<F_RENSSAL>());
        ASSERT_TRUE(saveSalarie(set));
    }
    // His payslip stops on that day, and another one has the rest of the month.
    void divide(const QString& matricule, int day)
    {
        const Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
        changeRecord(matricule, [&](F_RENSSAL& fiche) {
            fiche.FP_Salaire_.FinPeriodePaie = addDays(mois.debut, day - 1);
            fiche.FP_Salaire_.EtaPaie = EtatPaie::ACalculer;
        });
        print();
        closeAlone(matricule, day);
    }
    void closeAlone(const QString& matricule, int day)
    {
        FileOwner owner;
        const DayNumber debut = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
        ClotureParLot cloture(owner,
                              {.mode = ModeCloture::Individuelle, .date = addDays(debut, day - 1)});
        ASSERT_TRUE(found(ChercheSalarie(owner.files().add<F_SAL>(), matricule)));
        const IssueCloture issue = cloture.BCLO_G_ClotureSalarie();
        ASSERT_TRUE(issue == IssueCloture::Cloture || issue == IssueCloture::Complete);
        cloture.BCLO_G_TermineCloture();
        print();
    }
    void nextMonth()
    {
        ASSERT_TRUE(closeMois().moisCloture);
        ASSERT_TRUE(openNextMonth());
        print();
    }

    void typeAdvance(double amount)
    {
        FileOwner owner;
        TBaseF& set = owner.files();
        ASSERT_TRUE(found(ChercheSalarie(set.add<F_SAL>(), aubry)));
        ASSERT_TRUE(LIRE_SAL(set, set.file<F_SAL>()->SA_No_Salarie, LireSal::Tout));
        Acompte acompte = acompteASaisir(set, NumeroCumul::PremierAcompte);
        acompte.ElementAVerser = Operand::ofValue(amount);
        ASSERT_TRUE(SAL_L_EcritAcompte(set, NumeroCumul::PremierAcompte, acompte) &&
                    saveSalarie(set));
        advance_ = amount;
    }
    void noteAdvance()
    {
        FileOwner owner;
        TBaseF& set = owner.files();
        ASSERT_TRUE(found(ChercheSalarie(set.add<F_SAL>(), aubry)));
        ASSERT_TRUE(LIRE_SAL(set, set.file<F_SAL>()->SA_No_Salarie, LireSal::Tout));
        ASSERT_TRUE(payAcompte(set, NumeroCumul::PremierAcompte, advance_, january.fin) &&
                    saveSalarie(set));
    }
    void takeAdvanceBack()
    {
        noteAdvance();
        FileOwner owner;
        ASSERT_TRUE(found(ChercheSalarie(owner.files().add<F_SAL>(), aubry)));
        DonneesDePaie donnees;
        SalarieEnPaie employee(owner, donnees);
        ASSERT_EQ(integreAcomptes(employee, *donnees.rubrique(8500), 1, january.fin).total,
                  advance_);
        print();
    }

    // In the history of February.
    void correctNet(double more)
    {
        FileOwner owner;
        ASSERT_TRUE(found(ChercheSalarie(owner.files().add<F_SAL>(), aubry)));
        DonneesDePaie donnees;
        SalarieEnPaie employee(owner, donnees);
        const F_HAFF payslip = bulletinsClotures(donnees, employee.salarie->SA_No_Salarie).back();
        std::vector<LigneCloturee> cumuls = cumulsDuBulletin(donnees, payslip);
        const auto net = std::ranges::find(cumuls, int(Cumul::NetAPayer), &LigneCloturee::code);
        ASSERT_NE(net, cumuls.end());
        net->valeurs[std::size_t(Element::MontantSalarial)] += more;
        ASSERT_FALSE(corrigeHistorique(employee, {*net}));
    }

    // --- What became of it, in cents by matricule

    // Read in the files that the banks get.
    Amounts paid() const
    {
        Amounts sums;
        QDir folder(productPath("TRANSFERT"));
        for (const QString& name : folder.entryList({"*-Vir*.xml"}, QDir::Files)) {
            QFile file(folder.filePath(name));
            EXPECT_TRUE(file.open(QIODevice::ReadOnly));
            QXmlStreamReader xml(&file);
            QString matricule;
            while (!xml.atEnd()) {
                xml.readNext();
                if (xml.isStartElement() && xml.name() == u"EndToEndId")
                    matricule = xml.readElementText().section('-', 0, 0);
                else if (xml.isStartElement() && xml.name() == u"InstdAmt")
                    sums[matricule] += cents(xml.readElementText().toDouble());
            }
        }
        return sums;
    }
    // The nets of those who are paid by transfer, closed or open.
    Amounts due()
    {
        Amounts sums = paidInFebruary(Cumul::NetAPayer);
        for (const F_HCUM& line : records(files.add<F_HCUM>(), 1)) {
            if (line.HU_Constante == Cumul::NetAPayer && line.HU_Date > january.fin)
                sums[line.SA_Matricule] += cents(line.HU_ValeurCumul);
        }
        sums[aubry] += cents(settled_ + advance_);
        std::erase_if(sums, [this](const auto& each) {
            EXPECT_TRUE(found(ChercheSalarie(files.add<F_SAL>(), each.first)));
            LIRE_SAL(files, files.add<F_SAL>()->SA_No_Salarie, LireSal::Fiche);
            return files.add<F_RENSSAL>()->FP_Salaire_.ModeDePayement != ModePaiement::Virement;
        });
        return sums;
    }
    // The employees' accounts, by month: what the payslips owe them.
    const std::map<int, Amounts>& booked() const { return booked_; }
    const std::map<QString, long long>& bridged() const { return bridged_; }
    // What all the closed payslips give.
    Amounts closedNets()
    {
        Amounts sums;
        for (const F_HCUM& line : records(files.add<F_HCUM>(), 1)) {
            if (line.HU_Constante == Cumul::NetAPayer)
                sums[line.SA_Matricule] += cents(line.HU_ValeurCumul);
        }
        return sums;
    }
    void settleAdvance()
    {
        takeAdvanceBack();
        settled_ += std::exchange(advance_, 0);
    }
    bool hasAdvance() const { return advance_ != 0; }

    CarefulUser user;
    bool pays = false;

private:
    static long long amountOf(const QString& line)
    {
        const long long amount = cents(line.mid(84, 20).trimmed().replace(',', '.').toDouble());
        return line[83] == u'D' ? amount : -amount;
    }
    void importEntries()
    {
        QDir folder(productPath("TRANSFERT"));
        for (const QString& name : folder.entryList({"*-??.PNM"}, QDir::Files)) {
            for (const QString& line :
                 QString::fromLatin1(contentOf(folder.filePath(name))).split('\n')) {
                if (line.mid(11, 3) == "421" && line[24] == u'X')
                    booked_[line.mid(5, 2).toInt()][line.mid(25, 13).trimmed()] -= amountOf(line);
            }
            folder.remove(name);
        }
    }
    void importBridge()
    {
        const QString path = productPath("TRANSFERT/PONTCPT.PNM");
        for (const QString& line : QString::fromLatin1(contentOf(path)).split('\n')) {
            if (line.size() > 100)
                bridged_[line.mid(11, 3)] += amountOf(line);
        }
        QFile::remove(path);
    }

    double advance_ = 0;
    double settled_ = 0; // of those that payslips took back
    std::map<QString, long long> bridged_;
    std::map<int, Amounts> booked_;
};

using Step = std::function<void(Life&)>;

const Step pay = [](Life& life) { life.run(Virements); };
const Step bridge = [](Life& life) { life.run(PontBancaire); };
const Step book = [](Life& life) { life.run(Ecritures); };
const Step next = [](Life& life) { life.nextMonth(); };
const Step payAdvance = [](Life& life) { life.run(VirementsAcomptes); };
const Step noteAdvance = [](Life& life) { life.noteAdvance(); };
const Step takeAdvanceBack = [](Life& life) { life.takeAdvanceBack(); };
Step advance(double amount)
{
    return [=](Life& life) { life.typeAdvance(amount); };
}
Step payOnly(const QString& matricule)
{
    return [=](Life& life) { life.run(Virements, 0, matricule); };
}
Step payMonth(int month)
{
    return [=](Life& life) { life.run(Virements, month); };
}
Step bridgeMonth(int month)
{
    return [=](Life& life) { life.run(PontBancaire, month); };
}
Step bonus(double amount)
{
    return [=](Life& life) { life.correct(aubry, amount); };
}
const Step payAgain = [](Life& life) { life.payAgain(Virements); };
const Step payAdvanceAgain = [](Life& life) { life.payAgain(VirementsAcomptes); };
const Step move = [](Life& life) {
    life.changeRecord(aubry, [](F_RENSSAL& fiche) {
        for (const F_ETA& site : records(openFile<F_ETA>(), 1)) {
            if (site.ET_Code != fiche.FP_Etab_.Code)
                fiche.FP_Etab_.Code = site.ET_Code;
        }
    });
};
const Step useTwoAccounts = [](Life& life) {
    life.changeRecord(aubry, [](F_RENSSAL& fiche) {
        fiche.FP_Banque._SalChoixPaiement = 2;
        fiche.FP_ChoixPaiementBanque1Ou2 = 1;
        fiche.FP_PaiementBanque = Operand::ofValue(500, Operand::Entered);
        fiche.FP_Banque_.Sal_[1] = fiche.FP_Banque_.Sal_[0];
        fiche.FP_Banque._CFONB_[1] = fiche.FP_Banque._CFONB_[0];
        fiche.FP_Salaire_.EtaPaie = EtatPaie::ACalculer;
    });
    life.print();
};
const Step divide = [](Life& life) { life.divide(aubry, 15); };
const Step correctNet = [](Life& life) { life.correctNet(10); };
Step closeAlone(int day)
{
    return [=](Life& life) { life.closeAlone(aubry, day); };
}

struct Pair {
    const char* name;
    std::vector<Step> one;
    std::vector<Step> other;
};

const std::vector<Pair> pairs{
    {"once, or twice", {pay}, {pay, pay}},
    {"together, or in two goes", {pay}, {payOnly(aubry), pay}},
    {"corrected before, or after", {bonus(50), pay}, {pay, bonus(50), pay}},
    {"corrected twice", {bonus(70), pay}, {pay, bonus(50), pay, bonus(70), pay, pay}},
    {"lowered after", {bonus(20), pay}, {bonus(50), pay, bonus(20), pay}},
    {"corrected before, or once closed too late",
     {bonus(50), pay, next, pay},
     {pay, bonus(50), next, pay}},
    {"in its month, or late", {pay, next, pay}, {next, payMonth(february), pay}},
    {"in its month, and late", {pay, next, pay}, {pay, next, payMonth(february), pay}},
    {"closed alone, and paid alone",
     {closeAlone(15), next, payMonth(february), pay},
     {closeAlone(15), payMonth(february), next, payMonth(february), pay}},
    {"booked after, before, or in two goes",
     {bonus(50), pay, bridge},
     {bridge, pay, bridge, bonus(50), bridge, pay, bridge, bridge}},
    {"an advance, and again",
     {advance(300), payAdvance, takeAdvanceBack, pay},
     {advance(300), payAdvance, payAdvance, noteAdvance, payAdvance, takeAdvanceBack, payAdvance,
      pay}},
    {"an advance, or in two goes",
     {advance(300), payAdvance, takeAdvanceBack, pay},
     {advance(250), payAdvance, advance(300), payAdvance, takeAdvanceBack, pay}},
    {"an advance that the bank refused once it was taken back",
     {advance(300), payAdvance, takeAdvanceBack, pay},
     {advance(300), payAdvance, takeAdvanceBack, payAdvanceAgain, payAdvance, pay}},
    {"corrected before it is paid to two accounts",
     {useTwoAccounts, next, payMonth(february), pay},
     {useTwoAccounts, next, correctNet, payMonth(february), pay}},
    {"refused after a move", {pay, bridge}, {pay, move, payAgain, pay, bridge}},
    {"divided before it is paid, or after",
     {divide, payMonth(february), pay, bridge, bridgeMonth(february)},
     {pay, divide, pay, payMonth(february), bridge, bridgeMonth(february)}},
    {"corrected before it is booked, or after",
     {next, correctNet, book, book},
     {next, book, book, correctNet, book}},
    {"booked each month, or late", {next, book, next, book, book}, {next, next, book, book, book}},
};

class Once : public ::testing::TestWithParam<Pair> {};

// What differs was named, or it is a fault.
void expectSame(const Amounts& expected, const Amounts& found, const QString& told)
{
    std::set<QString> everybody;
    for (const Amounts* each : {&expected, &found})
        std::ranges::copy(std::views::keys(*each), std::inserter(everybody, everybody.end()));
    const auto amount = [](const Amounts& amounts, const QString& matricule) {
        const auto known = amounts.find(matricule);
        return known == amounts.end() ? 0 : known->second;
    };
    for (const QString& matricule : everybody) {
        EXPECT_TRUE(amount(expected, matricule) == amount(found, matricule) ||
                    told.contains(matricule))
            << matricule.toStdString() << ": " << amount(expected, matricule) << " is due, "
            << amount(found, matricule) << " went out";
    }
}

TEST_P(Once, EachPayslipIsPaidAndBookedOnce)
{
    std::vector<std::map<int, Amounts>> journals;
    QString told;
    for (const std::vector<Step>& steps : {GetParam().one, GetParam().other}) {
        Life life;
        for (const Step& step : steps)
            step(life);
        const Amounts paid = life.paid();
        if (life.pays)
            expectSame(life.due(), paid, life.user.told());
        if (!life.bridged().empty()) {
            EXPECT_EQ(life.bridged().at("421"), sumOf(paid));
            EXPECT_EQ(life.bridged().at("512"), -sumOf(paid));
        }
        journals.push_back(life.booked());
        told += life.user.told();
        EXPECT_NE(life.pays, !journals.back().empty()) << "nothing went out";
    }
    for (const int month : {1, february, march})
        expectSame(journals[0][month], journals[1][month], told);
}

INSTANTIATE_TEST_SUITE_P(Lives, Once, ::testing::ValuesIn(pairs),
                         [](const auto& info) { return "Pair" + std::to_string(info.index); });

// --- Five months in any order

class RandomLife {
public:
    explicit RandomLife(int seed) : random_(seed) {}

    QString play()
    {
        for (month_ = february; month_ < february + 5; ++month_) {
            for (int steps = draw(8); steps > 0; --steps)
                step();
            settle();
            life_.nextMonth();
            paid_ = false;
        }
        // Whoever is late does what is left.
        for (int month = february; month < month_; ++month)
            life_.run(Virements, month);
        life_.run(Virements);
        life_.run(PontBancaire);
        for (int month = february; month < month_; ++month) {
            life_.run(PontBancaire, month);
            life_.run(PontBancaireAcomptes, month);
        }
        for (int month = 0; month < 7; ++month)
            life_.run(Ecritures);
        return told_.join(", ");
    }

    Life& life() { return life_; }

private:
    int draw(int below) { return int(random_() % unsigned(below)); }
    QString somebody() { return QString("000%1").arg(1 + draw(4)); }

    void settle()
    {
        if (life_.hasAdvance())
            life_.settleAdvance();
    }

    // He is asked about an advance that the payslip doesn't take back.
    void pay(const QString& alone = {}, int genre = Virements)
    {
        settle();
        life_.run(genre, 0, alone);
        paid_ = true;
    }

    void step()
    {
        const int day = 2 + draw(25);
        const QString who = somebody();
        const std::pair<const char*, std::function<void()>> steps[] = {
            {"calculate", [&] { life_.print(); }},
            {"pay", [&] { pay(); }},
            {"pay one", [&] { pay(who); }},
            {"pay again",
             [&] {
                 pay();
                 pay();
             }},
            {"pay the month before", [&] { life_.run(Virements, std::max(month_ - 1, february)); }},
            // More each time: who has had too much is named, and pays it back himself.
            {"correct", [&] { life_.correct(who, 10 * ++corrections_); }},
            {"close alone",
             [&] {
                 settle();
                 paid_ |= who == aubry;
                 life_.closeAlone(who, day);
             }},
            {"divide",
             [&] {
                 settle();
                 paid_ |= who == aubry;
                 life_.divide(who, day);
             }},
            {"bridge", [&] { pay({}, PontBancaire); }},
            {"bridge the month before",
             [&] { life_.run(PontBancaire, std::max(month_ - 1, february)); }},
            {"book", [&] { life_.run(Ecritures); }},
            {"an advance",
             [&] {
                 if (!life_.hasAdvance() && !paid_)
                     life_.typeAdvance(100);
                 life_.run(VirementsAcomptes);
             }},
            {"take it back", [&] { settle(); }},
        };
        const auto& [name, run] = steps[draw(std::size(steps))];
        told_ << QString("%1/%2 %3").arg(name).arg(who).arg(day);
        run();
    }

    std::mt19937 random_;
    int month_ = 0;
    int corrections_ = 0;
    bool paid_ = false; // or closed, or booked: no advance lowers it then
    QStringList told_;
    Life life_;
};

// In cents, only where they differ. A month that is divided once it is paid may come to some cents
// less.
std::string differences(const Amounts& expected, const Amounts& found, int cents = 0)
{
    QStringList texts;
    Amounts all = expected;
    all.insert(found.begin(), found.end());
    for (const auto& [matricule, amount] : all) {
        const auto in = [&](const Amounts& amounts) {
            const auto known = amounts.find(matricule);
            return known == amounts.end() ? 0 : known->second;
        };
        if (std::abs(in(expected)-in(found)) > cents)
            texts << QString("%1: %2, not %3").arg(matricule).arg(in(found)).arg(in(expected));
    }
    return texts.join("; ").toStdString();
}

// RAVO_TEST_LIVES=1-1000 plays these seeds.
TEST(RandomLives, TransfersAndEntriesEqualThePayslips)
{
    const QStringList seeds = qEnvironmentVariable("RAVO_TEST_LIVES", "1-6").split('-');
    for (int seed = seeds.first().toInt(); seed <= seeds.last().toInt(); ++seed) {
        RandomLife random(seed);
        const QString steps = random.play();
        SCOPED_TRACE(QString("%1: %2").arg(seed).arg(steps).toStdString());
        Life& life = random.life();
        const Amounts paid = life.paid();
        EXPECT_EQ(differences(life.due(), paid, 10), "") << "paid";
        EXPECT_NEAR(life.bridged().at("512"), -sumOf(paid), 10);
        Amounts booked;
        for (const auto& [month, amounts] : life.booked()) {
            for (const auto& [matricule, amount] : amounts)
                booked[matricule] += amount;
        }
        EXPECT_EQ(differences(life.closedNets(), booked), "") << "booked";
    }
}

} // namespace
} // namespace ravo::test

// One life of the sample company, told in two ways: whatever the order of the runs, each payslip is
// paid once and booked once, or the run has named who is not. A new pair is a line of the table.
#include "company_life.h"

#include "core/datamodel/records/F_ETA.h"

namespace ravo::test {
namespace {

constexpr int march = 3;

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

} // namespace
} // namespace ravo::test

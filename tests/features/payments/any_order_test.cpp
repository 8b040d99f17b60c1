// Five months of ordinary runs, drawn in any order: at the end, what was transferred, booked and
// declared is what the payslips say.
#include "company_life.h"

#include <random>

namespace ravo::test {
namespace {

class RandomLife {
public:
    explicit RandomLife(int seed) : random_(seed) {}

    QString play()
    {
        declare(); // January
        for (month_ = february; month_ < february + 5; ++month_) {
            told_ << QString("in month %1").arg(month_);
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
        for (int month = 0; month < 7; ++month) {
            life_.run(Ecritures);
            declare();
        }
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

    void declare()
    {
        life_.declare();
        life_.send();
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
            {"declare", [&] { life_.declare(); }},
            {"declare and send", [&] { declare(); }},
            {"send", [&] { life_.send(); }},
            {"an advance",
             [&] {
                 if (!life_.hasAdvance() && !paid_)
                     life_.typeAdvance(100);
                 life_.user.takesBackAtOnce = day % 2 != 0;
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
TEST(RandomLives, TransfersEntriesAndDeclarationsEqualThePayslips)
{
    const QStringList seeds = qEnvironmentVariable("RAVO_TEST_LIVES", "65-70").split('-');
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
        const std::map<int, long long> declared = life.declared();
        for (const auto& [fund, amount] : life.owed())
            EXPECT_NEAR(declared.contains(fund) ? declared.at(fund) : 0, amount, 300)
                << "fund " << fund;
    }
}

} // namespace
} // namespace ravo::test

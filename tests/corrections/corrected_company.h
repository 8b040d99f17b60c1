// The demonstration company, whose user makes mistakes and puts them right. Everything goes through
// the rules that the screens use.
#pragma once

#include "everything.h"

#include "support/core/recorded_interaction.h"
#include "support/payroll/hands.h"
#include "support/sample/sample_fixture.h"

namespace ravo::test {

// Two moments of the same hand: the mistake, and what puts it right.
struct Correction {
    const char* name;
    std::function<void()> mistake;
    std::function<void()> remedy;
    // The month is closed between the two.
    bool acrossAClosing = false;
    // Notes what is right, before anybody makes a mistake.
    std::function<void()> look = {};
};

class CorrectedCompany : public OpenSample {
public:
    using OpenSample::OpenSample;

    // Pays February to April. The mistakes are made, paid for once and put right while February is
    // entered, or after its closing.
    void play(const std::vector<const Correction*>& corrections);
    // The files, then the reports and declarations of what was paid.
    Everything everything();

private:
    void calculate();
    void closeMonth();

    RecordedInteraction user_;
    Everything content_;
};

// The statement of who came and left in a month of 2026.
QStringList movementsOf(int month);
void declareTheQuarter(); // to the funds
// The declarations, the certificates, and then the files that hold them.
void declareTheYear(Everything& content);

// --- The hands

[[nodiscard]] bool hireClerk(const QString& matricule);
// 0 takes the departure back.
void leaves(const QString& matricule, DayNumber date);
template <DictionaryRecord R>
void editRecord(const std::function<bool(const R&)>& isIt, const std::function<void(R&)>& change)
{
    const File<R> file = openFile<R>();
    for (R& record : records(file, 1)) {
        if (isIt(record)) {
            change(record);
            EXPECT_TRUE(written(SMODIFIER(file)));
            return;
        }
    }
    ADD_FAILURE() << "no such " << R::table().name;
}

} // namespace ravo::test

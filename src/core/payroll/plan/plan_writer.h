// Turns the entries of a plan into records. Everything here throws PlanError.
#pragma once

#include "core/database/file_set.h"
#include "core/payroll/constants/formulas.h"
#include "core/payroll/constants/plan_text.h"

namespace ravo {

constexpr int LargestCode = 32767;

class PlanWriter {
public:
    explicit PlanWriter(QString folder) : folder_(std::move(folder)) {}

    std::vector<PlanEntry> entries(const QString& fileName) const;

    template <DictionaryRecord R>
    File<R> file()
    {
        return files_.add<R>();
    }
    TBaseF& files() { return files_; }

    // Answers the record as it was stored.
    template <DictionaryRecord R>
    R create(const PlanEntry& entry, const R& record)
    {
        const File<R> records = file<R>();
        *records = record;
        if (!written(SCREER(records)))
            entry.refuse("existe déjà ou ne peut être écrit");
        return *records;
    }

    // These two note what they name, which may come later in the plan.
    Operand value(const PlanClause& clause, int index);
    int item(const PlanClause& clause, int index);
    // Refuses the first constant or item that was named and does not exist.
    void checkReferences();

private:
    struct Reference {
        PlanClause clause;
        int index;
    };

    QString folder_;
    TBaseF files_;
    std::vector<Reference> constants_;
    std::vector<Reference> items_;
};

// The element that a word names: "base", "taux-patronal"...
std::optional<Element> elementNamed(const QString& word);
Element elementAt(const PlanClause& clause, int index);

// "+90 -100": each number with its sign, 1 or -1.
std::vector<std::pair<int, int>> signedNumbers(const PlanClause& clause);

void writeConstant(PlanWriter& writer, const PlanEntry& entry);
void writeCumul(PlanWriter& writer, const PlanEntry& entry);
void writeItem(PlanWriter& writer, const PlanEntry& entry);
void writeModel(PlanWriter& writer, const PlanEntry& entry);
void writeQuestion(PlanWriter& writer, const PlanEntry& entry);
void writeHrCode(PlanWriter& writer, const PlanEntry& entry);
void writeSkillScale(PlanWriter& writer, const PlanEntry& entry);
void writeIndicator(PlanWriter& writer, const PlanEntry& entry);
void writeNature(PlanWriter& writer, const PlanEntry& entry);
void writeAccount(PlanWriter& writer, const PlanEntry& entry);
void writeJournal(PlanWriter& writer, const PlanEntry& entry);
// An entry begins a piece, or adds a line to the last one.
void writeEntryModel(PlanWriter& writer, const PlanEntry& entry);
void writeDenomination(PlanWriter& writer, const PlanEntry& entry);
// "compte 421" or "section ATTENTE", as the company's accounts are written: "42100000".
QString accountNamed(const PlanClause& clause);
void writeAmount(PlanWriter& writer, const PlanEntry& entry);
void writeTimeSheet(PlanWriter& writer, const PlanEntry& entry);

} // namespace ravo

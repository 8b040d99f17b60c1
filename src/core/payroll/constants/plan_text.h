// The text form of a payroll plan (data/plan/README.md): entries made of a code, a title and
// clauses. This file knows the syntax only.
#pragma once

#include "core/runtime/stored_types.h"

#include <QStringList>

#include <stdexcept>
#include <vector>

namespace ravo {

// A mistake in a plan, or a refused write; the text starts with the file and the line.
class PlanError : public std::runtime_error {
public:
    PlanError(const QString& place, const QString& reason);
};

// A keyword and its words. The readers throw PlanError on a missing or ill-formed word.
struct PlanClause {
    QString place;
    QString keyword;
    QStringList words;

    QString word(int index) const;
    int integer(int index, int lowest, int highest) const;
    Operand value(int index) const;
    // The position of the word among `choices`.
    int choice(int index, const QStringList& choices) const;
    void expectWords(int fewest, int most) const;
    [[noreturn]] void refuse(const QString& reason) const;
    [[noreturn]] void refuseKeyword() const;
};

struct PlanEntry {
    QString place;
    QString code;
    QString title;
    std::vector<PlanClause> clauses;

    int number(int highest) const;
    // The code or the title, which must fit in a field of that many characters.
    QString codeWithin(std::size_t capacity) const;
    QString titleWithin(std::size_t capacity) const;
    [[noreturn]] void refuse(const QString& reason) const;
};

std::vector<PlanEntry> readPlanFile(const QString& path);

} // namespace ravo

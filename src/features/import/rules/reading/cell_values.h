// What a cell of a workbook says, as the fields of a record take it.
#pragma once

#include "core/forms/field_descriptor.h"
#include "core/runtime/dates.h"

#include <optional>

namespace ravo::cell_values {

// 020226 in a cell of numbers is 20226, which is also the number of a day of 1955.
std::optional<DayNumber> dateThatLostItsZero(const QString& cell);
// "1.250" is read as 1.25 by a program and as 1250 by a person. A number of a workbook comes with a
// dot too, but never ends with a 0.
bool mayHaveThousands(const QString& cell, bool isText);
// "2026/02/03", the number of a day, or what was typed as a text: "2026-02-03", "03022026".
std::optional<QString> dateOf(const QString& cell);
// "08:30:00", or that part of a day.
QString timeOf(const QString& cell);
// The same, where 24:00 is the midnight that ends the day.
QString endTimeOf(const QString& cell);
// 151.67 comes as 151.66999999999999, and a third has more decimals than the column has room for.
QString amountOf(const QString& cell, int room);
// "7,5 %" and "2 500,00 €" as numbers.
QString withoutUnit(const QString& cell);
QString yesOrNo(const QString& cell);
// The rank that the record has for a choice. A number is that rank, unless the wordings have
// numbers of their own.
std::optional<int> rankOfChoice(const QString& cell, int table);
// The first ones: the report has three short lines.
QString choicesOf(int table);
// A social security number, in the groups that most lists write it in. Its key often follows it.
QString numeroSecu(const QString& cell, QString& key);
// What can still be read when its end is cut, as an address or the title of a job. A code, a number
// or a list cannot.
bool isWording(const DescripteurChamp& field, const QString& cell);
// A number whose first zeros a spreadsheet has taken, and that always has so many digits.
QString withZeros(const QString& cell, const QString& title);

} // namespace ravo::cell_values

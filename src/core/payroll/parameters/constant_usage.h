// The models and the employees whose values are given by a constant.
#pragma once

#include <QStringList>

#include <set>

namespace ravo {

struct F_CST;

// By their hours, a line, or the default that they give to a cumul.
std::set<int> modelesQuiCitent(const QString& constante);
// Their codes, in order: by their record, a cumul or a line of their payslip; and for a cumul, by
// the value that they were given for it.
QStringList salariesQuiCitent(const F_CST& constante);
// The natures of events that count with it or feed it, and the accounts of the entry models that
// take it.
QStringList naturesQuiCitent(const F_CST& constante);
QStringList comptesQuiCitent(const QString& constante);
// Whether an item, a model or another constant does, so that payslips depend on it.
bool comptePourLesBulletins(const QString& constante);
// The titles of the other settings that do: indicators, questions, overtime, establishments…
QStringList reglagesQuiCitent(const QString& constante);

} // namespace ravo

// The models and the employees whose values are given by a constant.
#pragma once

#include <QStringList>

#include <set>

namespace ravo {

// By their hours, a line, or the default that they give to a cumul.
std::set<int> modelesQuiCitent(const QString& constante);
// Their codes, in order: by their record, a cumul or a line of their payslip.
QStringList salariesQuiCitent(const QString& constante);

} // namespace ravo

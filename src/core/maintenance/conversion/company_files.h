// The files of a company that goes to a server: its base gives way to a connection file, in one
// step.
#pragma once

#include <QStringList>

#include <optional>

namespace ravo {

// "TRAVAIL_DEMO.RVB", which the base of "DEMO.RVB" is called once the company has left it.
QString cheminTravail(const QString& path);

// Each gives `connection`, a finished file, its place as the company's file, and answers why it
// failed or nothing. `restes` receives what stays of the former company.

// The base, its duplicates and a copy of its folder stay under the "TRAVAIL_" names.
std::optional<QString> replaceSociete(const QString& connection, const QString& path,
                                      QStringList& restes);
// The new company receives copies of the folder and of the declarations. One of that name is
// replaced.
std::optional<QString> addSociete(const QString& connection, const QString& source,
                                  const QString& path);

} // namespace ravo

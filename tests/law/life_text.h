// A life as one line, as a difference prints it and the table of lives that once differed has it:
//
//     fixed 2026-01-12 2026-06-30, pays 2100 for 151.67, ill 2026-03-02 2026-03-13 told 4
#pragma once

#include "law/life.h"

#include <QDate>

namespace ravo::law {

QString textOf(const Life& life);
// Throws std::invalid_argument on a fact that it does not know.
Life lifeOf(const QString& text);

QDate dateOf(Day day);

} // namespace ravo::law

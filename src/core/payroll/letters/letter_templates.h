// The letters that ship with the program: texts of data/letters/, from which the installation makes
// templates that any word processor opens.
#pragma once

#include <QByteArray>
#include <QString>

namespace ravo {

// A line is a paragraph: "# " before a title, "> " before what stands on the right, and fields as
// {SALFICHE_Nom} or {SALINDIV_SAL_BASE # ##0,00}.
QByteArray letterTemplate(const QString& text);

// Adds those that the product folder's COURRIER/ does not have. False when one could not be
// written.
[[nodiscard]] bool installLetters();

} // namespace ravo

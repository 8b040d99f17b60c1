// Files of keyed texts: the message file "<name>W.MES" and the function list "<name>W.FCT".
#pragma once

#include "core/runtime/texts.h"

#include <optional>

namespace ravo {

// Writes aside, then replaces the file: programs that are running keep the old one.
[[nodiscard]] bool writeTextFile(const QString& name, const KeyedTexts& texts);

// Nothing when the file is missing or unreadable.
std::optional<KeyedTexts> readTextFile(const QString& name);

QString nomFichierMessages();

// Makes the message file the source of the program's texts, and loads its marked code tables.
[[nodiscard]] bool MES_Ouvre();

} // namespace ravo

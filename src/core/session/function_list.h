// The function list "<name>W.FCT": the tree of everything that a right can guard. Each text is a
// label and markers, as in "Créer un salarié;M11701;LPER010;X".
#pragma once

#include "core/runtime/texts.h"

#include <optional>

namespace ravo {

struct Fonction {
    QString key;
    QString text;

    QString label() const { return text.section(';', 0, 0); }
    // What follows ";<letter>", up to the next ";".
    std::optional<QString> marker(char letter) const;

    int number() const { return marker('M').value_or("").toInt(); }
    QString parentKey() const; // empty at the top of the tree
    bool hasDetailedRights() const { return marker('X').has_value(); }
    // See NiveauxVisibles.
    bool followsRecords() const { return marker('F').has_value(); }
    bool countsEverybody() const { return marker('U').has_value(); }
};

// In the order of the keys. Empty until it is loaded.
const std::vector<Fonction>& functionList();
const Fonction* findFunction(const QString& key);
// Those right under it; the headings, under an empty key.
const std::vector<const Fonction*>& functionsUnder(const QString& key);

QString nomListeFonctions();
[[nodiscard]] bool UFILED_ChargeListeFonctions();
void installFunctionList(const KeyedTexts& texts);

} // namespace ravo

// The small screen that asks what to find in a list, or what to keep of it.
#pragma once

#include "core/forms/lists/search_criteria.h"

#include <optional>

namespace ravo {

// Of the search screen's fields, and of a list's counts of marks.
constexpr int groupeRecherche = 230;

struct DemandeRecherche {
    int ecran;
    CriteresRecherche precedents = {};
    // What the list compares. A criterion is offered only when its value is given.
    ValueRef code = {};
    ValueRef libelle = {};
    bool filtre = false;
    // What the list calls them; empty keeps the screen's own words.
    QString titreCode = {};
    QString titreLibelle = {};
};

// Nothing when the user cancels.
std::optional<CriteresRecherche> askSearchCriteria(const DemandeRecherche& demande);

} // namespace ravo

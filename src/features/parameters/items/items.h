// The payroll items: their list, which is also their chooser, their record and their print.
#pragma once

#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/tables/pay_items.h"

#include <functional>
#include <optional>

namespace ravo {

class EnsembleMarques;
struct OptionsFiche;

struct ChoixRubrique {
    // The list opens on this item.
    int code = 0;
    // Items that come before are left out. With a type and no order number, only that type shows.
    PositionRubrique depart = {};
    std::function<bool(const F_RUB&)> filtre = {};
    // Record numbers of F_RUB, which the user ticks. Choosing with none ticked ticks the selection.
    EnsembleMarques* marques = nullptr;
    bool inverse = false;        // the set holds the items left out
    bool marqueesSeules = false; // only the items of the set show
    bool parCode = false;        // within a type; otherwise in the order of the calculation
};

// Modal. Answers the current item when the user confirmed.
std::optional<F_RUB> ChoisitChamp(const ChoixRubrique& choix = {});

void RUB_L_GereRubriques();

// `surCumuls` opens on the cumuls; with `parametrage`, an item of the standard plan may be saved.
void RUB_G_GereRubrique(const OptionsFiche& options, bool surCumuls = false,
                        bool parametrage = false);
// Creates one, modally, starting from `code`. True when it was written; `code` is then its own.
bool RUB_G_CreeRubrique(int& code);

// Lets the user choose the item that this one will follow. Answers the new order number, or 0.
int RUB_ChoisitPositionOrdre(int type, int numeroOrdre);

constexpr int ecranEditionRubriques = 310;
void RUB_E_EditeRubriques();

void registerItems();

} // namespace ravo

// The list of the constants, to manage them or to choose among them.
#pragma once

#include "features/parameters/constants/constant_codes.h"

namespace ravo {

class EnsembleMarques;

struct ChoixConstante {
    QString depart = {}; // the codes before it are not listed
    FiltreConstante filtre = {};
    EnsembleMarques* marques = nullptr; // F_CST record numbers, to choose several
    bool inverse = false;               // the set holds those that are left out
    FiltreConstante uneParUne = {};     // marking them all leaves these out
};

// Modal. The list opens on `code`, which becomes the chosen one; false when the user chose none.
bool CST_L_ChoisitConstante(QString& code, const ChoixConstante& choix = {});

void CST_L_GereConstantes();

void registerConstantScreens();

} // namespace ravo

// Opens the screen that defines a constant. Four at most are open at once.
#pragma once

#include "toolkit/screens/standard/record_options.h"

namespace ravo {

struct F_CST;

namespace DroitConstante {
constexpr int Liste = 118; // a processing: its rights are this times 100
constexpr int Creer = 11801;
constexpr int Modifier = 11802;
constexpr int Dependances = 11851;
} // namespace DroitConstante

struct OuvertureConstante {
    ModeFiche mode = ModeFiche::Creation; // a creation first asks for the kind
    const F_CST* constante = nullptr;     // to modify or to copy
    QString code = {};                    // proposed for a new one
    bool serie = false;
    bool force = true; // the codes typed in its values must exist
    bool workspace = false;
    bool consultation = false;
};

// The code of the constant that a modal screen wrote; empty when it wrote none.
QString CST_G_GereConstante(const OuvertureConstante& ouverture);

// Modal. True when one was written; `code`, which is proposed, is then its own.
bool createConstante(QString& code, bool force = true);

void declareConstantSamples();

} // namespace ravo

// The list of an owner's skills inside his record screen: add by ticking codes, edit, delete. The
// screen includes skills/competences.xml; it confirms or undoes the lines with itself.
//
//     EditeurCompetences competences{*this, {.liste = 11, .ecran = 1139, .commande = 260,
//     .proprietaire = [this] { ... }}}; whileSaving([this] { return competences.validate(); });
#pragma once

#include "core/payroll/staff/skill_lines.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/standard/standard_context.h"

#include <map>

namespace ravo {

class EditeurCompetences {
public:
    struct Options {
        int liste = 0; // its NoListe
        int ecran = 0; // of one line
        // Three screen commands: add, edit, delete.
        int commande = 0;
        std::function<ProprietaireCompetences()> proprietaire;
        // The level, the weight and the date of a new line; without it, a weight of 1.
        std::function<F_DESCOMP()> modele = {};
        std::function<bool()> modifiable = {};
        // Asked before a line is deleted: what goes with it, in the same transaction; null for
        // nothing.
        std::function<std::function<bool()>(const F_TABGCC&)> avecElle = {};
        // What else the sub-screen of a line offers, under command 248: a diploma...
        std::function<void(const F_TABGCC&)> annexe = {};
        std::function<bool(const F_TABGCC&)> hasAnnexe = {};
    };

    EditeurCompetences(ContexteStandard& ecran, Options options);

    // The owner's code, or the lines themselves, were changed elsewhere.
    void reread();
    bool isModified() const { return modifie_; }
    // Both inside the transaction of the screen.
    [[nodiscard]] bool validate();
    [[nodiscard]] bool cancel();
    // Once the owner is saved or abandoned.
    void oublieModifications()
    {
        modifie_ = false;
        modifiees_.clear();
    }

private:
    ScreenAnswer add();
    ScreenAnswer edit();
    ScreenAnswer remove();
    void showCommandes();

    ContexteStandard& ecran_;
    const Options options_;
    std::vector<F_DESCOMP> lignes_;
    std::map<QString, F_DESCOMP> modifiees_; // by code, until the owner is saved
    F_DESCOMP ligne_;
    F_TABGCC code_;
    MemoryRows* rows_;
    bool modifie_ = false;
};

// The sub-screens of skills that are required, of profiles and of an employee's skills.
void declareLineScreens();

// The code of a line; blank when it is unknown.
F_TABGCC codeDeLaLigne(const F_DESCOMP& ligne);

} // namespace ravo

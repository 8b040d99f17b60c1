// What the panels of the annual declarations share: the steps, with the day on which each was last
// done, and the commands that need a step.
#pragma once

#include "core/datamodel/records/TDateHeure.h"
#include "toolkit/screens/standard/standard_context.h"

#include <deque>

namespace ravo {

// "09:30:15" for 93015, the form in which the records keep a time; empty for 0.
QString heureDeModification(int heure);

class PanneauDeclaration : public ContexteStandard {
protected:
    PanneauDeclaration();

    // Shows that step as `nom`. A written file is told otherwise than prepared records.
    void montreEtape(const QString& nom, int etape, bool fichier = false);
    // The user is told when a step that the command needs was never done.
    void declare(int commande, std::vector<int> etapes, std::function<void()> action);
    // After the constructor's declarations.
    void refresh();

    // The dates in the parameters of the declaration, read again.
    virtual std::span<const TDateHeure> etapes() = 0;

private:
    struct Etape {
        int rang;
        bool fichier;
        QString texte;
    };
    std::deque<Etape> montrees_; // fields are bound to their texts
    QString avertissement_;
};

} // namespace ravo

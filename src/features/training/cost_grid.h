// The grid of the cost lines of a course, a session or a participant, with their totals and their
// groups: training/couts.xml. Its columns go by the modes of the screen.
#pragma once

#include "core/payroll/training/cost_lines.h"
#include "toolkit/common/editable_rows.h"
#include "toolkit/screens/standard/standard_context.h"

namespace ravo {

class GrilleDeCouts {
public:
    enum class Genre { Stage, Session, Participant };

    struct Options {
        Genre genre;
        std::function<ReglesDeCout()> regles;
        std::function<bool()> modifiable;
        // Whether the user may not see what people are paid; the lines keep it.
        std::function<bool()> payeCachee = [] { return false; };
    };

    // Of the screens that show the grid.
    static JeuModes modes(Genre genre);

    GrilleDeCouts(ContexteStandard& ecran, Options options);

    void set(const LignesDeCout& lignes);
    LignesDeCout lignes() const { return lignes_.lignes(); }
    // The same, as a change of the user's.
    void replace(const LignesDeCout& lignes);
    bool modifiee() const { return modifiee_; }
    // What the amounts depend on has changed.
    void recompute();

private:
    ValueRef colonne(LigneDeCout& ligne, int numero);
    void declareColonnes();
    Answer enterNature(FieldCall& call);
    Answer enterFinancement(FieldCall& call, int type);
    Answer enter(FieldCall& call, Cout::Montant montant);
    ScreenAnswer distribute(bool parOrganisme);
    void remplace(const LigneDeCout& avant, const LigneDeCout& neuve);
    void change();
    bool isCache(const LigneDeCout& ligne, int montant) const;

    ContexteStandard& ecran_;
    const Options options_;
    bool modifiee_ = false;
    QString libelle_;
    double zero_ = 0;
    MontantsDeCout totaux_{};
    std::vector<RegroupementDeCouts> groupes_;
    RegroupementDeCouts groupe_;
    LignesSaisies<LigneDeCout> lignes_;

    // What the line of that row was before its nature or its share changed, until the user types
    // other amounts in it.
    struct Remplacee {
        const LigneDeCout* rang = nullptr;
        LigneDeCout avant;
    } remplacee_;
};

// One line on several financings, by type or by body. Empty when the user gave up.
LignesDeCout ventileCout(const LigneDeCout& ligne, bool parOrganisme, bool avecReel);

} // namespace ravo

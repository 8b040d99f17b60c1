// The pane left of the employee list: one of three trees, whose chosen node narrows the list.
#pragma once

#include "features/employees/list/list_filters.h"
#include "toolkit/screens/lists/tree_levels.h"

#include <functional>
#include <optional>

namespace ravo {

class ContexteEcran;

// The user's settings remember it under these numbers.
enum class Volet { Aucun = 0, Organisation = 1, Niveaux = 2, Superieurs = 3 };

class ArbresSalaries {
public:
    // Declares lists 3 to 5 and field handler 14. `concerne` says who is in the trees.
    ArbresSalaries(ContexteEcran& liste, std::function<bool(const F_SAL&)> concerne);

    Volet volet = Volet::Aucun;

    // The levels of the organisation tree, as GenreCritere.
    void setNiveaux(std::vector<int> genres);
    // The employees may have changed: each tree is built again when it is next shown.
    void perime() { organisationAJour_ = superieursAJour_ = false; }
    // Whether the employee lies under the node chosen in the tree that is shown.
    bool accepte(const F_SAL& salarie) const;
    // A level or a superior is chosen there.
    bool choisitUneEquipe() const;

private:
    using Chemin = std::vector<Affectation>;
    struct Noeud {
        Chemin chemin;
        QString libelle;
        std::vector<Noeud> enfants; // by code
    };
    // Neither a superior nor a level for the row of all employees.
    struct Choix {
        QString libelle;
        std::optional<ShortString<10>> superieur = {};
        std::optional<int> niveau = {};
    };

    void declareOrganisation();
    void declareFlatTree(int numero, Volet tree, std::vector<Choix>& rows);
    DescriptionNoeud decritNoeud(const Noeud& noeud) const;
    void choose();

    void SAL_L_ConstruitArbre();
    void SAL_L_AjouteSalarieArbre(const F_SAL& salarie);
    const Noeud* find(const Chemin& chemin) const;
    void SAL_L_ConstruitNiveaux();
    void SAL_L_ConstruitSuperieurs();
    void actualise();

    ContexteEcran& liste_;
    std::function<bool(const F_SAL&)> concerne_;
    std::vector<int> genres_;
    Noeud racine_;
    std::vector<Choix> niveaux_;
    std::vector<Choix> superieurs_;
    bool organisationAJour_ = false;
    bool superieursAJour_ = false;

    Chemin chemin_;
    std::optional<int> niveau_;
    std::optional<ShortString<10>> superieur_;
};

} // namespace ravo

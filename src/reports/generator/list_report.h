// Prints a list of the catalogue: a line for each employee, and the totals of the groups.
#pragma once

#include "payroll/selection/generator_fields.h"
#include "reports/generator/list_template.h"
#include "reports/objects/simple_reports.h"

#include <set>

namespace ravo {

namespace GenreEdition {
constexpr int ListeGA = 255;
} // namespace GenreEdition

// Its sub-kind is the list's record in the catalogue.
class TObjetEditionGASimple : public TObjetEditionPaiements {
public:
    ValueRef resolve(const DescripteurChamp& champ) override;

protected:
    void Initialise() override;
    void CreeEnvironnement() override;
    void EnregistreGestionnaires() override;
    Lancement LanceImpression() override;
    void AvantTri() override;
    void ApresLigne(Colonne& colonne) override;
    bool FicheSuivante(bool premiere) override;
    void BlocsPremiereFiche(Blocs& blocs) override;

private:
    struct Valeur {
        ValeurGA lue;
        Day jour;
        bool vide = false;
    };
    // What a line is about, besides the employee: an item, or one of his payslips.
    struct Fiche {
        int rubrique = 0;
        F_HAFF bulletin;
    };

    Valeur valeurDe(const ColonneGA& colonne);
    OptionsGA optionsDe(const ColonneGA& colonne) const;
    void litValeurs();
    void prendRubriquesDuTotal();
    QString entete() const;
    CleTotal cleDe(int rang) const
    {
        return {{fiches_.empty() ? 0 : fiches_[fiche_].rubrique}, TypeValeur::Element, rang};
    }

    QString nom_;
    std::optional<ListeGA> liste_;
    GeneratorFields champs_;
    std::vector<Valeur> valeurs_;
    std::vector<Fiche> fiches_;
    std::size_t fiche_ = 0;
    std::set<int> rubriques_; // all those of the report
    double montant_ = 0;
};

} // namespace ravo

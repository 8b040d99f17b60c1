// Prints a letter or a form of the catalogue: a page or more for each employee.
#pragma once

#include "features/generator/letter_table.h"

namespace ravo {

namespace GenreEdition {
constexpr int DocumentGA = 269; // its sub-kind is the template's record in the catalogue
} // namespace GenreEdition

class TObjetEditionGAModele : public TObjetEditionGASimple {
public:
    ValueRef resolve(const DescripteurChamp& champ) override;

protected:
    void CreeEnvironnement() override;
    std::optional<ListeGA> loadListe(const FETATS& etat) override;
    QString buildMasque() override;
    void ApresLigne(Colonne& colonne) override;

private:
    std::optional<TableauDeLettre> tableauDeLettre_; // of a letter that holds a list
    std::unique_ptr<TObjetEditionGA> listeDeLettre_;
};

// One copy, with a run of X in the place of each value, as wide as it can be.
void printSpecimenGA(const FETATS& etat);

// The payslip of that employee, drawn with that form, as a spool file; false when the form is
// missing or damaged.
[[nodiscard]] bool writeBulletinDessine(const F_SAL& salarie, const QString& formulaire,
                                        const QString& spool);

void registerTemplateReport();

} // namespace ravo

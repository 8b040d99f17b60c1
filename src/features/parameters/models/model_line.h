// One line of a model as its screens and its print show it: the item, and the operands that apply.
#pragma once

#include "core/datamodel/records/F_RUB.h"
#include "core/payroll/constants/formulas.h"

#include <vector>

namespace ravo {

class Class_BulletinModele;
class ContexteEcran;

class LigneModele {
public:
    static constexpr int elementCount = int(Element::BaseCotisation) + 1;

    // The model has a line for the item.
    LigneModele(const Class_BulletinModele& modele, const F_RUB& rubrique);

    const F_RUB& rubrique() const { return rubrique_; }
    bool isCotisation() const { return rubrique_.RU_type == RubriqueCotisation; }

    bool donnee(Element element) const { return own_[int(element)].isEntered(); }
    // Whether the model gives any element.
    bool isAdapted() const;
    // The model's when it gives one, else the item's.
    Operand operande(Element element) const;
    // One that is not marked as entered gives the element back to the item.
    void set(Element element, const Operand& valeur);
    void storeIn(Class_BulletinModele& modele) const;

    // False for what the formula leaves out, or what an amount given by the model makes useless.
    bool counts(Element element) const;
    // An amount that comes from the formula, or from other items.
    bool isCalculated(Element element) const;
    // Empty for an element that does not count.
    QString texte(Element element) const;

private:
    F_RUB rubrique_;
    std::array<Operand, elementCount> own_;
};

// The columns of a line, in the model's list and in its print.
class LigneAffichee {
public:
    // 1 and 2 are the item, 3 to 8 its elements, 12 gain or deduction, 13 whether it is adapted.
    void bindIn(ContexteEcran& contexte, int groupe);
    void show(const LigneModele& ligne);

private:
    int rubrique_ = 0;
    QString intitule_;
    std::array<QString, int(Element::MontantPatronal) + 1> elements_;
    QString sens_;
    QString adaptee_;
};

// In the order of the calculation.
std::vector<LigneModele> lignesDuModele(const Class_BulletinModele& modele);

// Edits the lines one after the other from `courante`, modally, and leaves it on the last shown.
// `stored` follows each line that was changed; without it, they are only shown.
void editLignes(std::vector<LigneModele>& lignes, std::size_t& courante,
                const std::function<void(const LigneModele&)>& stored);

} // namespace ravo

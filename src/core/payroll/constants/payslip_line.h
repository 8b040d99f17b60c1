// The elements of an item, wherever they are kept: on the item itself, on a model line, on a
// payslip line of either kind, in the history.
#pragma once

#include "core/payroll/constants/formulas.h"
#include "core/runtime/stored_types.h"

namespace ravo {

class Class_BulletinModele;
class Class_BulletinSalarie;
struct F_BNSMOD;
struct F_BNSSAL;
struct F_COTMOD;
struct F_COTSAL;
struct F_HBNS;
struct F_HCOT;
struct F_RUB;

// Flags of an item's operands.
namespace IndicateurElement {
constexpr Byte ApresContrat = 0x01; // typed on a payslip that follows the contract
constexpr Byte Repris = 0x02;       // of a payslip: worked out, of days after a departure
constexpr Byte Limite = 0x02;    // the ceiling of an item that isn't a contribution: see estLimitee
constexpr Byte Monetaire = 0x04; // it is an amount of money
constexpr Byte Inutilise = 0x08; // the formula leaves it out
constexpr Byte Ajoute = 0x08;    // of a payslip: its line is there for what was worked out alone
constexpr Byte Exact = 0x10;     // the amount counts it as it was before it was rounded
constexpr Byte Totalise = 0x20;  // it is printed, and an amount counts in the totals
constexpr Byte Conserve = 0x40;  // what is typed on a payslip survives the closing
} // namespace IndicateurElement

// RU_imprimable.
enum Impression { Imprimee = 0, NonImprimee = 1, ImprimeeSiNonNulle = 2, Commentaire = 3 };

// Nobody typed it: the calculation took it back, or settled it, there.
inline bool estRepris(const Operand& operande)
{
    return operande.isEntered() && operande.flags & IndicateurElement::Repris;
}

// The values of the closed payslips.
struct TotauxElement {
    double mois = 0;
    double trimestre = 0;
    double annee = 0;
};

// A view of one line of a payslip. The accessors need an element that the line has().
class LigneBulletin {
public:
    // False when the payslip has no line for the item.
    LigneBulletin(Class_BulletinSalarie& bulletin, const F_RUB& rubrique);

    explicit operator bool() const { return brut_ || cotisation_; }
    bool estActive() const;
    // And not there to settle what closed payslips had by mistake.
    bool estDuMois() const;
    bool has(Element element) const;
    F_COTSAL* cotisation() const { return cotisation_; }

    Real& valeur(Element element) const;
    // Not for Element::Assiette, which has neither.
    Operand& operande(Element element) const;
    Real& valeurEvenement(Element element) const;
    // None for the elements that are not totalled, such as rates.
    std::optional<TotauxElement> totaux(Element element) const;

    // Zeroes what a calculation gives the line, and what events gave it.
    void resetValues() const;
    // Takes off what was worked out in the place of something typed. The caller stores the line.
    bool forgetRepris() const;
    // BSal_x_ecr_rub_sal. An inactive line may be gone afterwards.
    bool store() const;

private:
    Class_BulletinSalarie* bulletin_;
    F_BNSSAL* brut_ = nullptr;
    F_COTSAL* cotisation_ = nullptr;
};

// Not for Element::Assiette.
Operand& operandeDeRubrique(F_RUB& rubrique, Element element);
const Operand& operandeDeRubrique(const F_RUB& rubrique, Element element);

// Whether the item pays or withholds at most its ceiling of what is asked, as a garnishment does.
// What was typed stays, and the next payslip starts from it.
bool estLimitee(const F_RUB& rubrique);

// A view of an item's line in a payslip model.
class OperandesDuModele {
public:
    // Without a model there is no line.
    OperandesDuModele(const Class_BulletinModele* modele, const F_RUB& rubrique);

    // Null when the model has no line for the item, or the line no such element.
    const Operand* operande(Element element) const;

private:
    const F_BNSMOD* brut_ = nullptr;
    const F_COTMOD* cotisation_ = nullptr;
};

// The same, for one element.
const Operand* operandeDeModele(const Class_BulletinModele& modele, const F_RUB& rubrique,
                                Element element);
Operand* operandeDeModele(Class_BulletinModele& modele, const F_RUB& rubrique, Element element);

// Null when the record does not keep that element.
Real* valeurHistorique(F_HBNS& historique, Element element);
Real* valeurHistorique(F_HCOT& historique, Element element);

} // namespace ravo

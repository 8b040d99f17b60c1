// The models from which each month's accounting entries are made. A piece is read and written
// whole, with its lines and all that hangs on them.
#pragma once

#include "core/datamodel/employee/payslip_flags.h"
#include "core/datamodel/tables/accounting_entries.h"

#include <span>
#include <vector>

namespace ravo {

class TBaseF;

// Values of MO_TypeElement. Those from `CleRubrique` on make no amount: they are the key by which
// the line is broken down.
namespace ElementComptable {
constexpr int MontantSalarial = 0;
constexpr int MontantPatronal = 1;
constexpr int Constante = 2; // the code of a cumul's constant
constexpr int CleRubrique = 3;
constexpr int AutreCleRubrique = 4;
constexpr int CleConstante = 5;
} // namespace ElementComptable

// Whether the element is a cumul's constant, and not an item.
constexpr bool isConstante(const F_MOD& element)
{
    return element.MO_TypeElement == ElementComptable::Constante ||
           element.MO_TypeElement == ElementComptable::CleConstante;
}
// Empty when there is no such item or cumul.
QString intituleDeLElement(const F_MOD& element);
// Whether both take the same amount, which one line would then count twice.
bool memeElement(const F_MOD& a, const F_MOD& b);
// Only a contribution has an employer's amount: of another item, the element takes the amount.
void prendLeBonMontant(F_MOD& element);

// Values of SE_Ventilation. From 1 to 6 the shares are those of F_VAN for the employee's
// department, service, unit, category or establishment, or his own; from 7 to 12 those of a key,
// and what the key leaves is shared out as by that value less 6.
namespace ModeVentilation {
constexpr int Fixe = 0; // the line's own shares
constexpr int Salarie = 6;
constexpr int PremiereCle = 7;
constexpr int DerniereCle = 12;
} // namespace ModeVentilation

constexpr int dernierAxe = 10;

struct LigneEcriture {
    F_ECR ecriture;
    F_SEL selection;
    std::vector<F_MOD> montants; // the amount, then the key
    std::vector<F_ANA> analytiques;

    // The elements that make the amount, and those of the key.
    std::span<const F_MOD> elements() const;
    std::span<const F_MOD> cle() const;

    bool operator==(const LigneEcriture&) const = default;
};

struct PieceEcriture {
    F_ENT piece;
    std::vector<LigneEcriture> lignes;

    bool operator==(const PieceEcriture&) const = default;
};

// The type of the model pieces: PC_TypeEcriture, EG_TypeEcriture.
constexpr int typeModele = 0;

// Every model, by journal and number. A line that has lost its selection has SE_NbCriteres 0.
std::vector<PieceEcriture> lisModeles(TBaseF& files);
PieceEcriture lisModele(TBaseF& files, const F_ENT& piece);

// Draws the numbers of a new piece, and replaces the stored lines by these. Call it inside a
// transaction; on false the caller rolls back.
[[nodiscard]] bool writeModele(TBaseF& files, PieceEcriture& modele);
// Writes one more line, whose rank is free.
[[nodiscard]] bool writeLigneEcriture(TBaseF& files, const F_ENT& piece, LigneEcriture& ligne,
                                      int rang);
[[nodiscard]] bool deleteLignesEcriture(TBaseF& files, const F_ENT& piece);

// A line of everybody, in a single total, on the main axis.
LigneEcriture nouvelleLigneEcriture();

} // namespace ravo

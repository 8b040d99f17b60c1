// The costs of a course, of a session or of a participant: lines of one cost nature under one
// financing. What follows from an amount that is typed, and what the payroll computes, is here; the
// three screens only show it.
#pragma once

#include "core/datamodel/records/F_TABGRH.h"

#include <QString>

#include <array>
#include <optional>
#include <span>
#include <vector>

namespace ravo {

// TG_.TypeCalcul of a cost nature.
namespace TypeCalculCout {
enum : int { Saisi = 0, Salaire, Charges, SalaireEtCharges, MinimumGaranti };
} // namespace TypeCalculCout

// An odd one is that of all the participants, and two more give its deductible part.
namespace Cout {
enum Montant : int {
    BudgetIndividuel,
    Budget,
    BudgetIndividuelDeductible,
    BudgetDeductible,
    ReelIndividuel,
    Reel,
    ReelIndividuelDeductible,
    ReelDeductible,
    NombreDeMontants
};
constexpr bool estTotal(int montant)
{
    return montant & 1;
}
constexpr bool isDeductible(int montant)
{
    return montant & 2;
}
} // namespace Cout
using MontantsDeCout = std::array<double, Cout::NombreDeMontants>;

struct LigneDeCout {
    Int32 identifiant = 0; // of the stored line that it comes from; 0 for a new one
    ShortString<10> nature;
    ShortString<10> regroupement;
    ShortString<10> typeFinancement;
    ShortString<10> organisme;
    ShortString<10> cadre; // of a participant's lines
    Byte typeCalcul = 0;
    Byte deductible = 0;
    Byte collectif = 0;
    MontantsDeCout montants{};

    bool estVide() const { return nature.isBlank(); }
    bool estNulle() const { return montants == MontantsDeCout{}; }
    // What an hour of a participant's pay makes of it; nobody types its real amounts.
    bool isOfSalaire() const
    {
        return typeCalcul == TypeCalculCout::Salaire || typeCalcul == TypeCalculCout::Charges;
    }
    // Whether that amount is what the participants, or their trainer, are paid.
    bool isPaye(int montant) const
    {
        return isOfSalaire() ? montant >= Cout::ReelIndividuel
                             : typeCalcul == TypeCalculCout::SalaireEtCharges;
    }
    // The same nature under the same financing.
    bool memeQue(const LigneDeCout& autre) const;
    bool operator==(const LigneDeCout&) const = default;
};
using LignesDeCout = std::vector<LigneDeCout>;

// The line of the same nature under the same financing; null when there is none.
LigneDeCout* semblable(LignesDeCout& lignes, const LigneDeCout& ligne);
const LigneDeCout* semblable(const LignesDeCout& lignes, const LigneDeCout& ligne);

// What an hour of an employee costs.
struct TauxHoraires {
    double salaire = 0;
    double charges = 0;
    double salaireDeductible = 0;
    double chargesDeductibles = 0;
};

// What the amounts depend on.
struct ReglesDeCout {
    int effectif = 0;     // expected: the budget of one is multiplied by it
    int participants = 0; // enrolled
    double heures = 0;
    double jours = 0;
    std::optional<TauxHoraires> taux = {};      // of those who are trained
    std::optional<TauxHoraires> formateur = {}; // of the employee who trains them
    bool sansFormateur = false;                 // none of the company does
    bool individuel = false;                    // the lines are those of one participant
};

F_TABGRH codeGRH(int type, const ShortString<10>& code); // blank when there is none
QString intituleGRH(int type, const ShortString<10>& code);

void takeOneNature(LigneDeCout& ligne, const F_TABGRH& nature);
// A line for each nature that the company wants everywhere, but those that are there.
enum class CoutsAutomatiques { Stages, Sessions, Participants };
void addAutomatiques(LignesDeCout& lignes, CoutsAutomatiques genre);
// A line without financing takes that of the lines above it.
void propageFinancement(LignesDeCout& lignes);

bool canEnter(const LigneDeCout& ligne, Cout::Montant montant);
// False for a deductible part above its amount.
[[nodiscard]] bool enterMontant(LigneDeCout& ligne, Cout::Montant montant, double valeur,
                                const ReglesDeCout& regles);
// The amounts of the natures that are computed, then the totals of each line. A nature on several
// lines is computed once, and shared in proportion to what they hold.
void computeCouts(LignesDeCout& lignes, const ReglesDeCout& regles);
// Those natures only.
void computeSalaires(LignesDeCout& lignes, const ReglesDeCout& regles);
// The ceilings and the totals only.
void totalLignes(LignesDeCout& lignes, const ReglesDeCout& regles);

// `total` shared in proportion to the weights, to the cent: the last share takes the rounding. All
// of it goes to the first when they are 0.
std::vector<double> partage(double total, std::span<const double> poids);

MontantsDeCout totalDe(const LignesDeCout& lignes);
// The same lines without what people are paid.
LignesDeCout sansPaye(LignesDeCout lignes);

struct RegroupementDeCouts {
    ShortString<10> code;
    QString intitule;
    MontantsDeCout montants{};
};
std::vector<RegroupementDeCouts> regroupe(const LignesDeCout& lignes);

// The message that forbids saving these lines; 0 for none.
int refusDesCouts(const LignesDeCout& lignes, bool avecCadre = false);

LignesDeCout coutsDuStage(const ShortString<10>& stage);
LignesDeCout coutsDeLaSession(const ShortString<10>& session);
LignesDeCout coutsDuParticipant(int participant);

// In place of the earlier lines, inside the caller's transaction.
[[nodiscard]] bool writeCoutsDuStage(const ShortString<10>& stage, const LignesDeCout& lignes);
[[nodiscard]] bool writeCoutsDeLaSession(const ShortString<10>& session,
                                         const LignesDeCout& lignes);
[[nodiscard]] bool writeCoutsDuParticipant(int participant, const LignesDeCout& lignes);

} // namespace ravo

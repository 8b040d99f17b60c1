// The pay and the hours agreed with an employee. They are kept in his cumuls, and edited apart.
#pragma once

#include "core/datamodel/histories/histories.h"
#include "core/payroll/constants/cumul_numbers.h"

namespace ravo {

struct ContexteEvaluation;
struct F_CST;

// FP_Salaire_.Type; the other values are paid by the month.
namespace TypeSalaire {
constexpr Byte Mensuel = 0;
constexpr Byte Horaire = 1;
constexpr Byte Journalier = 2; // for the declarations alone
constexpr Byte Aucun = 4;
} // namespace TypeSalaire

constexpr double baremeParDefaut = -1; // a tax rate that stands for the scale of whoever has none
inline constexpr std::array cumulsDuContrat{Cumul::SalaireMensuel,     Cumul::SalaireHoraire,
                                            Cumul::HoraireContrat,     Cumul::HoraireHebdomadaire,
                                            Cumul::HoraireDeReference, Cumul::PeriodesPayees,
                                            Cumul::TauxImpot};

// An operand's flag Entered says that it was changed since it was read.
struct ValeursDuContrat {
    ValeursSalaire salaire;
    Operand horaireReference;
    Operand periodesPayees;
    Operand tauxImpot;     // written when it is given: a hire has the plan's own value
    double brutConges = 0; // of the year

    // Null for a cumul that is none of these.
    Operand* operande(int cumul);
    bool saisies() const;
};

// The cumul that holds the pay of this type of salary; 0 when there is none.
int cumulDuSalaire(int typeSalaire);
// The hours that a payslip proposes follow its period: the plan's HORAIRE is the only one to know
// of a part of a month. Other plans copy those of the contract.
bool proposeSelonLaPeriode(const F_CST& heuresDeLaPeriode);
// False for the pay of another type.
bool cumulDuType(int cumul, int typeSalaire);

ValeursDuContrat readValeursDuContrat(Class_CumulSalarie& cumuls, int typeSalaire);
// In memory. False when the table is full, which the user is told.
[[nodiscard]] bool writeValeursDuContrat(Class_CumulSalarie& cumuls, int typeSalaire,
                                         const ValeursDuContrat& valeurs);

// What a cumul was on his last closed payslip; 0 without one that has it.
double surLeDernierBulletin(const F_RENSSAL& fiche, int cumul);

// The hours of rest that his overtime earned him, and that he hasn't taken.
double soldeDuRepos(const ContexteEvaluation& contexte);

// In the first quarter of the leave year, the leave gross of the year is that of the quarter, which
// the payslips themselves make up.
bool premierTrimestreDesConges(FileOwner& owner);
// Gives the year's total that value, and the shorter periods what follows from it.
[[nodiscard]] bool corrigeBrutConges(FileOwner& owner, double brut);

} // namespace ravo

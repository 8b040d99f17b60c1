// Salary advances: the five slots of an employee, and their integration into his payslip.
#pragma once

#include "core/payroll/constants/period_totals.h"
#include "core/payroll/loans/entered_amounts.h"

#include <bitset>
#include <set>

namespace ravo {

// EtatAcompte.
namespace EtatAcompte {
constexpr Byte Aucun = 0;
constexpr Byte AVerser = 1;
constexpr Byte Integre = 2;
constexpr Byte Verse = 3;
} // namespace EtatAcompte

// Paid, and not yet taken back on a payslip.
constexpr bool isOpened(Byte etatAcompte)
{
    return etatAcompte == EtatAcompte::AVerser || etatAcompte == EtatAcompte::Verse;
}

// Typed, and not noted as paid: the bank may have its transfer all the same.
bool attendSonVersement(const Acompte& acompte);

constexpr int nombreDAcomptes = NumeroCumul::DernierAcompte - NumeroCumul::PremierAcompte + 1;
using ChoixAcomptes = std::bitset<nombreDAcomptes>;

// Both keep the employee and the month from being closed, which would forget them.
bool hasOpenAcompte(const Class_CumulSalarie& cumuls);
bool hasAcompteToPay(const Class_CumulSalarie& cumuls);
// The internal numbers of all who have one or the other. Reading each one's advances would read all
// his cumuls.
std::set<int> employeesWithPendingAcompte();
// Whether one of these is open and has an amount.
bool hasAcompteToIntegrate(const Class_CumulSalarie& cumuls, ChoixAcomptes choix);
// With `saufEnAttente`, those that no payslip has taken back stay.
void emptyAcomptes(Class_CumulSalarie& cumuls, bool saufEnAttente = false);

// Only a deduction from the net takes an advance back. A gain would pay it a second time, and the
// salary or a contribution would lose its own amount.
bool retientUnAcompte(const F_RUB& rubrique);
// Puts the file on the item proposed for it.
void findRubriqueDesAcomptes(const File<F_RUB>& rubriques);

// What the employee's payslips of the open month were given to take back of that advance, from 1.
double acompteIntegre(FileOwner& owner, int salarie, int numero);

enum class IssueAcompte {
    Enregistre,
    EnPlus,     // entered, beside another one that the open payslip takes back
    DejaVerse,  // it stays as it is until a payslip takes it back
    DejaRetenu, // the open payslip takes it back already: given again, it would be paid twice
    BulletinPlein,
};
// For whoever isn't there to be asked. `montant` is what the advance pays; the set stands on its
// employee, and `numero` is that of the cumul.
IssueAcompte donneAcompte(TBaseF& set, int numero, const Acompte& saisi, double montant);

struct AcomptesIntegres {
    enum Issue { Integres, Aucun, DejaCloture, BulletinPlein, Verrouille, AutreMontant, Echec };

    Issue issue = Integres;
    double total = 0;
    bool ligneActivee = false;
    bool constanteRemplacee = false;
    std::vector<int> ignores = {}; // the chosen slots, from 1, that were not open
};

// For the employee on whom the set stands: adds the chosen advances to the amount of the item on
// his payslip, records them in the history, dated `aujourdhui` if they have no date, and leaves him
// to be calculated. All of it or none.
AcomptesIntegres integreAcomptes(SalarieEnPaie& salarie, const F_RUB& rubrique, ChoixAcomptes choix,
                                 DayNumber aujourdhui);

// The same for one advance, from 1, that a bank file or a cheque has just paid: notes it as paid on
// that day first. Both or neither; and nothing when another amount than `saisi` has been typed
// since.
AcomptesIntegres verseEtIntegre(SalarieEnPaie& salarie, const F_RUB& rubrique, int numero,
                                const Acompte& saisi, DayNumber jour);

} // namespace ravo

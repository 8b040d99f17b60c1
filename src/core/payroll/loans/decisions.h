// The decisions of a loan's life, for one loan or for many: each loan is checked, then changed
// whole, under its own lock and its employee's, or left as it was and named. A payslip that is
// already calculated goes back to "to be calculated".
#pragma once

#include "core/database/file_set.h"
#include "core/payroll/instalments/schedule.h"

#include <QStringList>

namespace ravo {

struct F_RENSSAL;
struct F_SAL;

// Numbered as the operations of the loan screen.
enum class DecisionPret {
    Arret = 2,
    Contentieux,
    RemboursementPartiel,
    RemboursementTotal,
    Deblocage,
    Report,
    Reprise, // of one that was stopped
};

struct DemandeDecision {
    DecisionPret decision{};
    ShortString<16> numero; // of the decision itself, and its date
    Day date;
    Day effet; // of the stop, the repayment, the unblocking...
    ShortString<10> motif;
    Real montant;
    Byte modePaiement = 0;
    Day premiere;       // its first instalment, when a release changes it, or from which it goes on
    Int16 nombre;       // of instalments to postpone
    Byte franchise = 0; // the postponement costs no interest
    // A decision on many loans leaves out those that recompute themselves (PR_CalculAutomatique).
    bool groupee = false;
};

// The most instalments that may be postponed at once: reports see no other.
constexpr int plusLongReport = 9;

enum class RefusPret {
    Aucun,
    CalculAutomatique,
    PasDebloque,
    DejaDebloque,
    Arrete,
    PasArrete,
    Solde,
    Contentieux,
    DejaRembourse,
    DejaReporte,
    SansEcheance,
    PremiereEcheancePassee,
    DateInvalide,
    MotifManquant,
    MontantInvalide,
    NombreInvalide,
    RubriqueAbsente,
    Verrouille,
    EcheanceImpayee,
    EnCours,
    SalarieParti,
};
QString texteDuRefus(RefusPret refus);

// The first instalment of a loan that is released or goes on now: the one that it has, or else the
// same day of the first month whose payslip can still withhold it.
DayNumber premiereEcheanceProposee(const F_PRET& pret, const F_SAL& salarie);

// He leaves before that day, or has no payslip to come that could withhold anything.
bool estPartiLe(const F_RENSSAL& fiche, DayNumber jour = 0);

// Whether a loan in that state may take the decision, whatever is then typed.
RefusPret decisionPossible(const F_PRET& pret, const std::vector<F_AMORTIS>& echeances,
                           DecisionPret decision, bool groupee);

// Answers a line for each loan that was refused, with the reason.
QStringList decidePrets(const std::vector<int>& prets, const DemandeDecision& demande);

// His last payslip has withheld that amount through the item, in place of the month's instalments:
// it repays those that it covers, then what is left of the capital, and the loans end there. Inside
// the caller's transaction, before these instalments are settled; false when a write was refused.
[[nodiscard]] bool rembourseAuDepart(const ShortString<10>& matricule, int rubrique, double montant,
                                     DayNumber date);

// A loan whose type acts on the payroll is repaid through an item that his payslip must have.
bool rubriqueSurBulletin(int salarie, int rubrique);

} // namespace ravo

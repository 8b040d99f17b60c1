// Months, quarters and years of the company's payroll calendar, and what an item or a cumul of one
// employee comes to over them: closed payslips from the history, plus the open one.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/payroll/constants/formulas.h"

#include <functional>

namespace ravo {

class Class_BulletinSalarie;
class Class_CumulSalarie;
struct F_HAFF;
struct F_RUB;
struct F_SAL;

struct DescripteurPeriode {
    enum Type { Mois = 2, Trimestre = 3, Annee = 4 };

    int type = Mois;
    // 0 is the current one. Months: 1 to 12, or 13 to 24 for 1 to 12 months ago. Quarters: 1 to 4,
    // or 5 to 8 for 1 to 4 quarters ago.
    int numero = 0;
    int anneesAvant = 0;
    Periode bornes = {}; // the answer
};

// Whose year the quarters and years are those of.
enum class ReferencePeriode { AnneeDePaie = 0, Constante = 1, Rubrique = 2 };

// Fills in the bounds and answers the last day. The constant, the item and the employee are the
// owner's current ones.
DayNumber UTILGA_CalculeBornesPeriode(FileOwner& owner, DescripteurPeriode& periode,
                                      ReferencePeriode reference = ReferencePeriode::AnneeDePaie);

// The same in a year that starts in `premierMois`.
Periode bornesDePeriode(const DescripteurPeriode& periode, int premierMois);
// That month, for a closing mode: RU_Cloture, or the low byte of a constant's CT_Operande3.
int premierMoisSelonCloture(int modeCloture, int moisClotureConges);

// Which closed payslips count; an empty filter takes them all.
using FiltreAffectation = std::function<bool(const F_SAL&, const F_HAFF&)>;

// Those that the employee got where he is now, by all the criteria but the last of the owner's
// current selection record.
FiltreAffectation UTILGA_FiltreAffectation(FileOwner& owner);

enum class SelecteurPeriode { Mois = 0, Trimestre = 1, Annee = 2, Dates = 3, Bulletin = 255 };

struct DemandeCumul {
    // With both days given, the history is read whatever the selector.
    Periode periode = {};
    SelecteurPeriode selecteur = SelecteurPeriode::Dates;
    FiltreAffectation filtre = {};
    bool sansBulletinEnCours = false;
    // The open payslip counts even when the employee is not marked as calculated.
    bool complet = false;
    // Null: the owner's.
    Class_BulletinSalarie* bulletin = nullptr;
    Class_CumulSalarie* cumuls = nullptr;
};

// Columns 0 to 5 are the number, base, rates and amounts, numbered as Element.
namespace ColonneRubrique {
constexpr int Plafond = 246;
constexpr int Plancher = 247;
constexpr int RapportTB = 248;
constexpr int RapportTC = 249;
constexpr int BaseCotisation = 250;
constexpr int TauxGlobal = 251; // the employee's and the employer's, as are the next
constexpr int MontantGlobal = 252;
} // namespace ColonneRubrique

// The rules of these sums, for those who read the history in another way.
std::vector<Element> elementsOfColumn(int colonne);
bool readsHistory(const DemandeCumul& demande);
bool countsOpenPayslip(const F_SAL& salarie, const DemandeCumul& demande);
// Where the open payslip will be paid.
F_HAFF currentAssignment(const F_SAL& salarie);

// The history is read through cursors that the owner keeps for the purpose; its own do not move.
// Item 0 is the owner's current item.
double UTILGA_CumulRubriquePeriode(FileOwner& owner, const F_SAL& salarie, int rubrique,
                                   int colonne, const DemandeCumul& demande);
double UTILGA_CumulRubriquePeriode(FileOwner& owner, const F_SAL& salarie, const F_RUB& rubrique,
                                   int colonne, const DemandeCumul& demande);
double UTILGA_CumulCumulPeriode(FileOwner& owner, const F_SAL& salarie, int cumul,
                                const DemandeCumul& demande);
// What the open payslip counts for in such a sum; 0 when the period ends before `premierJour`.
double UTILGA_ValeurBulletinEnCours(FileOwner& owner, const F_SAL& salarie, int rubrique,
                                    int colonne, const DemandeCumul& demande,
                                    DayNumber premierJour = 0);

// The first and the last day that the payslips of the period with a value of the item were paid
// for; 0 when there is none.
DayNumber UTILGA_PremierePaieRubrique(FileOwner& owner, const F_SAL& salarie, int rubrique,
                                      int colonne, const Periode& periode);
DayNumber UTILGA_DernierePaieRubrique(FileOwner& owner, const F_SAL& salarie, int rubrique,
                                      int colonne, const Periode& periode);

} // namespace ravo

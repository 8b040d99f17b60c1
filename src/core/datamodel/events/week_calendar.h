// The weeks of a yearly planning, over two payroll years. Only the weeks that differ from the
// default weekly model are stored, in the calendars file.
#pragma once

#include "core/database/record_file.h"
#include "core/datamodel/records/F_GHRCAL.h"
#include "core/datamodel/records/F_GHRTAB.h"

#include <optional>

namespace ravo {

struct F_RENSSAL;

// CL_TypeCalendrier
namespace TypeCalendrier {
enum : int { Societe, Salarie, PlanningModele, PlanningSalarie };
} // namespace TypeCalendrier

enum EtatJour { JourOuvre = 0, JourFerie = 1, JourFerme = 2 };
// CL_NoCritere, then the bits of CL_TypeParametre.
enum CritereCalendrier { CriterePeriode = 0, CritereJour = 1 };
enum ParametreCalendrier { DonneLeModele = 1, DonneLEtat = 2 };
// CL_SaisieUtilisateur of a week. The last is one that was kept of somebody without a planning.
enum SaisieSemaine { SemaineParDefaut = 0, SemaineSaisie = 1, SemaineSelonLeContrat = 2 };

// GT_TypeAffectation. The four assignments are 0 to 3, and their second series 10 to 13.
namespace TableTemps {
constexpr int NombreAffectations = 4;
constexpr int Groupes = 5;
constexpr int Plannings = 6;
constexpr int SecondeSerie = 10;
} // namespace TableTemps

// The hours worked in a week of that model; 0 when there is none.
double heuresDuModele(int modele);

// As printed calendars number the weeks (ISO 8601), for all that users read. What is stored has the
// number of DonneNumeroSemaine.
int semaineAffichee(DayNumber jour);

struct SemaineCalendrier {
    int numero = 0;
    DayNumber debut = 0; // a Monday
    DayNumber fin = 0;
    int modele = 0;
    bool saisie = false;         // the week differs from the default
    bool selonLeContrat = false; // nothing planned it: its days are in proportion to his contract
    double heures = 0;
};
using CalendrierAnnuel = std::array<SemaineCalendrier, 108>;

// Whose weeks: those of a model planning, or an employee's on top of them.
struct PlanningAnnuel {
    int type = TypeCalendrier::PlanningModele;
    int modeleHebdomadaire = 0; // of the weeks that are not stored
    QString code;               // of the model planning: a number; 0 or empty for none
    int salarie = 0;
};

// The weeks from the start of the current payroll year, or of the earlier one that holds `jour`.
CalendrierAnnuel GHR_ConstruitCalendrierAnnuel(const File<F_GHRCAL>& calendriers,
                                               const PlanningAnnuel& planning, DayNumber jour = 0);

// Stores the weeks that differ from the default, and deletes the others.
[[nodiscard]] bool GHR_EnregistreCalendrier(const File<F_GHRCAL>& calendriers,
                                            const PlanningAnnuel& planning,
                                            std::span<const SemaineCalendrier> semaines);

// "0012" for weekly model 12.
QString codeDuPlanning(int modele);
// That of the weeks for which the planning has no other; nothing for whoever follows none.
std::optional<int> modeleDuPlanning(const File<F_GHRTAB>& plannings, const QString& code);

// Call it with the former record when an employee is given another planning: it stores as his own
// the days that are paid, which stay as they were.
[[nodiscard]] bool GHR_CreeCalendrierSalarie(const F_RENSSAL& ancienne);

// The Monday-to-Sunday weeks that the payroll year, `decalage` years from now, touches.
int GHR_NombreDeSemaines(int decalage = 0);

} // namespace ravo

// When an employee stopped working, whichever way it was entered: in the list of stoppages, on his
// payslip, by an import or in his record.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/runtime/stored_types.h"

#include <vector>

namespace ravo {

class DonneesDePaie;
class FileOwner;
struct ContexteEvaluation;
struct F_ArretDeTravail;
struct F_GHRSAL;

enum class CauseDArret { Maladie, AccidentDuTravail, Naissance };
// By what the reason is in the annual declaration: a company may have codes of its own.
CauseDArret causeDeLArret(DonneesDePaie& donnees, const ShortString<10>& motif);
// Whose cause is that of an accident at work
bool estUneMaladieProfessionnelle(DonneesDePaie& donnees, const ShortString<10>& motif);
// The reason of an absence: its own, or that of its nature.
ShortString<10> motifDeLArret(DonneesDePaie& donnees, const F_GHRSAL& evenement);

struct ArretConnu {
    Periode jours;           // the end is 0 while nobody knows it
    ShortString<10> motif{}; // among the reasons for absence
    // Of an illness that follows leave for a birth, its first day, and the reason before it.
    DayNumber apresNaissance = 0;
    ShortString<10> motifNaissance{};
};

// Those of the owner's current employee, in the order of their days. What follows an earlier one
// with no day of work between prolongs it: both are one, for the last reason. Some hours of illness
// start none. `sauf` is left out.
std::vector<ArretConnu> arretsConnus(FileOwner& salarie, const F_ArretDeTravail* sauf = nullptr);

// The same, with those that closed payslips withheld by these events and that turned out to be
// others since.
std::vector<ArretConnu> arretsDAlors(ContexteEvaluation& contexte,
                                     const std::vector<F_GHRSAL>& evenements);

// The same, with the leave without pay that took whole days.
std::vector<ArretConnu> arretsEtCongesSansSolde(FileOwner& salarie);

// The employer withholds the tax on the benefits that he advances for the first two months of a
// stoppage: their part of its days in the period or, without any, in the month before, whose
// benefits may come late. 1 when there is none.
double partDesDeuxPremiersMois(FileOwner& salarie, const Periode& periode);

// A doctor may let him work some hours of each day: the stoppage then only takes the others.
bool travailleEnPartie(ContexteEvaluation& contexte, DayNumber jour);

// The last day up to `jour` that his week has hours for, since he was hired; `jour` when none is
// near.
DayNumber precedentJourTravaille(ContexteEvaluation& contexte, DayNumber jour);
// The last one before that day on which he was at work, and the first one after it. A time clock
// may have him on a day off, and not on a day that his contract alone proposes.
DayNumber dernierJourAuTravail(ContexteEvaluation& contexte, DayNumber avant);
DayNumber premierJourAuTravail(ContexteEvaluation& contexte, DayNumber apres);
// The last one before the stoppage or the unpaid leave that he leaves in, or else the day of his
// departure.
DayNumber dernierJourTravaille(FileOwner& salarie, DayNumber depart);

// For a prolongation: the start of the stoppage that it goes on from. Its own when there is none.
DayNumber debutDeLArretInitial(FileOwner& salarie, const F_ArretDeTravail& arret);

} // namespace ravo

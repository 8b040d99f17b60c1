// What has already been declared to a fund, as its declarations say. A month may be in its own, in
// that of its quarter, or in that of the year which took its place. Whatever declares asks here
// first, so that a month is paid once in whatever order the periods are computed.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_DUCS1.h"

#include <optional>
#include <vector>

namespace ravo {

class RegistreDUCS;
class TablesDUCS;

struct DejaDeclare {
    std::optional<F_DUCS1> propre;        // that of the period itself
    std::vector<F_DUCS1> plusLongues;     // those that hold the whole period and pay it
    std::vector<F_DUCS1> parties;         // those of its parts. A quarter stands for its months.
    std::optional<F_DUCS1> recapitulatif; // of a year: what only sums up the others
};

// For the period, establishment, fund and group of `entete`, whatever the APE code was then.
DejaDeclare dejaDeclare(const F_DUCS1& entete, const RegistreDUCS& registre);

// Of the same period or a part of it: what another fund, establishment or internal group declared
// by itself, and declares with this one now.
std::vector<F_DUCS1> declareesAvantRegroupement(const F_DUCS1& entete,
                                                const RegistreDUCS& registre);
// They are deducted from `principale`, which holds the period of `entete`.
void noteRegroupees(const F_DUCS1& entete, const F_DUCS1& principale, RegistreDUCS& registre);
// That one.
std::optional<F_DUCS1> principaleDUCS(const F_DUCS1& entete, const RegistreDUCS& registre);

// What its parts ask the company to pay, or say it has paid: it deducts that. Less what they have
// taken of the advance and the adjustment of each period, which its header has too.
struct VersementsDUCS {
    double acomptes = 0;
    double regularisations = 0;
    bool operator==(const VersementsDUCS&) const = default;
};
VersementsDUCS versementsDesParties(const F_DUCS1& entete, const RegistreDUCS& registre);
// Adds them to the advances that it has of its own.
void deduitParties(F_DUCS1& entete, const RegistreDUCS& registre);

// Whether its fund asks for a declaration of the year beside, or in the place of the last period's.
bool resumeSonAnnee(const F_DUCS1& entete, const TablesDUCS& tables);
// Settles the year: it holds the lines of its periods, and pays what they have not.
bool estRegularisation(const F_DUCS1& entete, const TablesDUCS& tables);
// Sums up the year, and pays nothing by itself.
bool estRecapitulatif(const F_DUCS1& entete, const TablesDUCS& tables);
// Nobody has changed or sent it since it was computed, and its payslips are still on file.
bool estIntacte(const F_DUCS1& entete, const TablesDUCS& tables);
bool estPurgee(const F_DUCS1& entete); // they are not all
// It would be intact if it had not been printed.
bool estSeulementImprimee(const F_DUCS1& entete, const TablesDUCS& tables);

// Whether the period of `autre` is a part of that of `entete`.
bool covers(const F_DUCS1& entete, const F_DUCS1& autre);

// What the computation of a period makes, when that is known.
struct PlanDUCS {
    struct Partie {
        F_DUCS1 entete;
        Periode periode;
        bool dansLAnnee = false; // no declaration of its own: that of the year holds it
        DayNumber duDepuis = 0;  // what came before was another program's to declare
    };
    F_DUCS1 demandee;
    std::vector<Partie> parties;
    // The year's, for a fund that settles it: it holds all the periods, and pays what is left.
    std::optional<F_DUCS1> annee;
    std::optional<F_DUCS1> recapitulatif;
    // A longer declaration held the period, and is computed again.
    bool dejaDeclaree = false;
    // Some of its months were declared by another program, and are left out.
    bool declareeAilleurs = false;
};
// `fin`: the last day asked for.
PlanDUCS planDUCS(const F_DUCS1& demandee, DayNumber fin, const RegistreDUCS& registre);

// Those that a purge up to that day would make a longer declaration claim again.
std::vector<F_DUCS1> reclameesApresPurge(DayNumber limite);

} // namespace ravo

// On which days somebody worked who is paid by the hour. Three sources may tell it: what is typed
// or clocked for a day, the total of the month that somebody typed, and his planning or the days
// that his contract proposes. Pay, meals, premiums, overtime and remarks all ask this.
//
// A total says nothing of days but this: whether it leaves room for others than those that are
// told. One of 0 has none at all.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_GHRSAL.h"
#include "core/payroll/events/hourly_stays.h"
#include "core/payroll/events/worked_shifts.h"

#include <map>
#include <set>
#include <span>
#include <utility>
#include <vector>

namespace ravo {

class HistoriqueDePaie;
struct ContexteEvaluation;

// What a time clock told, hours or none.
bool estUnPointage(const F_GHRSAL& evenement);

// Whether the closed payslips of that month paid the hours of his contract, or their part of a
// month that he was here for in part: nobody typed others.
bool ontSonHoraire(ContexteEvaluation& contexte, const HistoriqueDePaie& paie, Periode mois);

// What they paid in all: their total leaves out the hours that have a premium.
double heuresDeLaPaie(ContexteEvaluation& contexte, const HistoriqueDePaie& paie, Periode mois);
// Of them, what its lines of absences and leave withheld, at the price of an hour; below 0 for what
// they gave back.
double heuresDesRetenues(const HistoriqueDePaie& paie, Periode mois);

// Whether he was hired by the hour and without a planning for a fixed term that has no whole month.
bool estEngagePourQuelquesJours(ContexteEvaluation& contexte);
// Whether he is here, by the hour and without a planning, for too few days to have a month with the
// mean of his contract, and his time clock tells when he worked up to the month of that day, and
// not some exceptions. A fixed term may go over the end of a month, or be prolonged.
bool vientPourQuelquesJours(ContexteEvaluation& contexte, DayNumber jour);
// Closed payslips may have paid him that mean all the same: he hadn't come yet, or was to stay.
bool aEuLaMoyenne(ContexteEvaluation& contexte, Periode mois);

class JoursALHeure {
public:
    // `travail`: what is kept of his hours on these days, as planned or not.
    JoursALHeure(ContexteEvaluation& contexte, std::span<const F_GHRSAL> travail, Periode jours,
                 PostesConnus connus = PostesConnus::Aujourdhui);

    // Whether he worked that day only if something else than his planning says so. Never of whoever
    // had a monthly wage then.
    bool seulementDits(DayNumber jour) const;

private:
    struct Contrat {
        bool alHeure = false;
        bool connus = false; // some days are told
        bool sansTotal = false;
        bool quelquesJours = false;        // vientPourQuelquesJours()
        std::set<DayNumber> semaines = {}; // whose other days he had off, by their Mondays
    };
    static Contrat contratDe(ContexteEvaluation& contexte, std::span<const F_GHRSAL> travail,
                             Periode jours, PostesConnus connus);
    bool seulementDits(const Contrat& contrat, DayNumber jour) const;
    template <typename Compute>
    double duMois(const char* quoi, DayNumber jour, const Compute& compute) const;
    bool selonLeMois(bool connus, bool sansTotal, DayNumber jour) const;

    ContexteEvaluation& contexte_;
    const PostesConnus connus_;
    Contrat actuel_;
    // Of closed days, if he had another stay or another contract then.
    mutable std::vector<std::pair<AncienneTranche, Contrat>> anciens_;
    std::map<DayNumber, double> corriges_; // closed, and clocked since beside their plan
};

} // namespace ravo

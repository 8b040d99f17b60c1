// A range of days of the payroll year and of the next, which may also be given by its weeks.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/runtime/dates.h"

namespace ravo {

// Week 1 starts on 1 January, and each Monday starts another.
struct SemaineDePlanning {
    int numero = 1;
    int annee = 0;
    bool operator==(const SemaineDePlanning&) const = default;
};

class IntervalleDePlanning {
public:
    // On the first month, before which nothing may start.
    IntervalleDePlanning(int premiereAnnee, Periode premierMois);

    Periode jours() const { return jours_; }
    SemaineDePlanning debut() const { return GHR_SemaineDeDate(jours_.debut); }
    SemaineDePlanning fin() const { return GHR_SemaineDeDate(jours_.fin); }

    // Each moves the other end when it must. A date may be refused. A start that was mistyped and
    // is put right gives back the end and the year that it had moved.
    bool setDebut(DayNumber jour);
    bool setFin(DayNumber jour);
    void setDebut(SemaineDePlanning semaine);
    void setFin(SemaineDePlanning semaine);

private:
    SemaineDePlanning GHR_SemaineDeDate(DayNumber jour) const;
    DayNumber premierJourDe(SemaineDePlanning semaine) const;
    DayNumber dernierJourDe(SemaineDePlanning semaine) const;
    SemaineDePlanning admise(SemaineDePlanning semaine) const;

    int premiereAnnee_;
    DayNumber auPlusTot_;
    DayNumber auPlusTard_;
    Periode jours_;
    DayNumber finChoisie_;
    bool anneeDeduite_ = false;
};

} // namespace ravo

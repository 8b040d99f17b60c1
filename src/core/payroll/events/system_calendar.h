// The system calendar: a diary of the days that are not worked, over eleven years. No pay reads it.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_CALENDRIERSYSTEME.h"

namespace ravo {

class CalendrierSysteme {
public:
    // The company's. One that does not reach the end of the next payroll year is built again, from
    // the year before the payroll year, with the marks of the days that both hold.
    CalendrierSysteme();

    Periode periode() const;
    bool chome(DayNumber jour) const;
    void mark(DayNumber jour, bool chome);
    // Member 0 of `joursDeSemaine` is Sunday.
    void markJoursDeSemaine(BitSet<1> joursDeSemaine, bool chome);

    [[nodiscard]] bool save();
    bool operator==(const CalendrierSysteme&) const = default;

private:
    void Calend_ConstruitCalendrier(int premiereAnnee);
    int rangDe(DayNumber jour) const;

    F_CALENDRIERSYSTEME fiche_;
};

} // namespace ravo

// The staff of an establishment when each month of the payroll year ends, and the month before it,
// with who came and who left: the page "Effectifs" of its record. What was paid here is worked out
// from the employees' records; the months before are those that were typed.
#pragma once

#include "core/datamodel/records/F_ETA.h"
#include "core/payroll/employees/staff_movements.h"
#include "core/runtime/value_ref.h"

#include <array>

namespace ravo {

class EffectifsDeLAnnee {
public:
    explicit EffectifsDeLAnnee(F_ETA& fiche);

    // The record is another one.
    void forget() { loaded_ = false; }
    // Before its fields show: everybody is read, which the other pages do without.
    void load();

    // Fields are numbered by month and column: 11 to 15 for the month before the year, then 21...
    ValueRef value(int number);
    bool isTyped(int number) const { return monthOf(number) < firstCounted_; }
    bool isShown(int number) const;

private:
    enum Colonne { Mois = 1, Hommes, Femmes, Entrees, Sorties };
    static constexpr int before = 0; // the month before the year; the year's own are 1 to 12
    static constexpr int perMonth = 10;

    static int monthOf(int number) { return number / perMonth - 1; }
    Periode daysOf(int month) const;

    F_ETA& fiche_;
    DayNumber year_; // its first day
    int current_;
    int firstCounted_;
    std::array<QString, 13> titles_;
    std::array<ComptesDePersonnel, 13> counted_;
    bool loaded_ = false;
};

} // namespace ravo

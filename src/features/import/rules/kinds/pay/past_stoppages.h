// The work stoppages of before, and those that a file tells again otherwise.
#pragma once

#include "core/datamodel/records/F_ArretDeTravail.h"
#include "features/import/rules/kinds/pay/employee.h"

#include <vector>

namespace ravo {

// What the lines of one file say of them.
class ArretsLus {
public:
    explicit ArretsLus(SalarieLu& lu) : lu_(lu) {}

    void take(const F_ArretDeTravail& arret);
    // Answers an error, or 0.
    int write(ContexteEvaluation& contexte, const F_ArretDeTravail& lue);
    // After the last line: names those that a former version of the file had, and that still count.
    void finish();

private:
    struct Ligne {
        int salarie = 0;
        Periode jours;
        int ligne = 0;
        bool prolonge = false; // one that was there before goes on
    };
    const Ligne* ligneDe(const F_ArretDeTravail& arret) const;
    bool aSaSuite(const F_ArretDeTravail& arret) const;
    bool estDUnAutreMois(int salarie, DayNumber fin) const;
    bool finitAvant(const F_ArretDeTravail& arret) const;

    SalarieLu& lu_;
    std::vector<Ligne> lignes_;
    int dernierAvant_ = 0; // the last one that was there before this import
};

} // namespace ravo

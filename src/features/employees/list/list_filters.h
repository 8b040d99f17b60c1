// Which employees the list shows, and in what order.
#pragma once

#include "core/payroll/employees/criteria.h"

namespace ravo {

enum class FiltreEtat { Tous, EnPaie, EnSommeil, Partis, HorsPaie, Calcules, ACalculer, EnAlerte };
enum class FiltreActivite { Tous, Actifs, EnSommeil };

// A department, a service, a unit, a category or an establishment.
struct Affectation {
    int genre = 0; // a GenreCritere; 0 for anywhere
    ShortString<10> code = {};

    bool contient(const F_SAL& salarie) const;
    QString libelle() const; // of the code; empty when it is unknown
    bool operator==(const Affectation&) const = default;
};

ShortString<10> codeDAffectation(const F_SAL& salarie, int genre);

// Neither outside the pay run nor gone.
bool estPresent(const F_SAL& salarie);

bool acceptEtat(FiltreEtat filtre, const F_SAL& salarie);

// Orders employees by the criteria; those with the same key stay in the order of their matricules.
QString cleDeTri(const F_SAL& salarie, const F_SEL& criteres);

} // namespace ravo

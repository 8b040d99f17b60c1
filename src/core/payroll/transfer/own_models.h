// The payslip models that only the target has: no model of the source reaches them, so what is new
// there is offered for each of them.
#pragma once

#include "core/datamodel/records/F_BMOD.h"
#include "core/payroll/transfer/copier.h"

#include <map>
#include <set>

namespace ravo {

class ModelesPropres {
public:
    // Before the source's models are copied.
    explicit ModelesPropres(Copieur& copieur);
    // After: adds to each what the user wants there, and names the rest.
    void complete();

private:
    struct Modele {
        F_BMOD fiche;
        std::set<int> rubriques;
    };
    using Modeles = std::map<int, Modele>; // by their numbers in the target
    static Modeles readModeles(const TDescripteurBase* bases);

    bool estPropre(const Modele& sien) const;
    int plusProche(const Modele& sien) const;
    bool estNouvelle(const F_RUB& rubrique, const F_RUB& sienne, const Modele& sien,
                     const Modele& proche) const;
    void complete(const Modele& sien);

    Copieur& copieur_;
    Modeles source_;
    const Modeles cible_;
};

} // namespace ravo

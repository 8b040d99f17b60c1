// The declarations that a run makes of the payslips, as values, and what it plans for each.
#pragma once

#include "features/ducs/rules/computation/due_declaration.h"
#include "features/ducs/rules/computation/scope.h"

namespace ravo {

class DeclarationsDues {
public:
    // The report is given what no declaration takes.
    DeclarationsDues(const PorteeDUCS& portee, const RegistreDUCS& registre, BilanDUCS& bilan);

    // The payslips of a longer declaration that follows are read with those of the period.
    Periode periodeALire() const;
    void add(const PaieDUCS& paie);
    // Once all payslips are there: those that had gone out, and that none owes anything for now.
    // What they asked for is to be taken back, which their new amount tells.
    void addSansDu();

    // Whether the run makes that declaration itself.
    bool estFaite(const F_DUCS1& entete) const;
    // One that has gone out keeps its form, unless its period is asked for by itself: in another
    // form it would go out again, and be paid whole.
    bool estElectronique(const F_DUCS1& entete) const;
    const PlanDUCS& planDe(const F_DUCS1& demandee) const { return plans.at(cleDUCS(demandee)); }

    const PorteeDUCS& portee;
    std::map<CleDUCS, PlanDUCS> plans; // by the declaration asked for
    std::map<CleDUCS, DeclarationDue> declarations;
    // Those that an establishment made by itself, or a fund, of what is now declared with others.
    std::map<CleDUCS, F_DUCS1> remplacees;
    std::map<CleDUCS, F_DUCS1> incompletes; // payslips of the period are missing

private:
    struct Famille;

    const PlanDUCS& makePlan(const F_DUCS1& demandee);
    void noteRemplacees(const F_ETA& site, const F_ETC& rattachement, const F_DUCS1& demandee);
    void add(const PaieDUCS& paie, const F_RUB& rubrique);
    void add(const PaieDUCS& paie, const F_RUB& rubrique, const F_KES& caisse,
             const PlanDUCS::Partie& partie);
    void addOubli(const PaieDUCS& paie, const F_RUB& rubrique, MontantNonDeclare::Raison raison,
                  const Periode& periode);
    Famille familleDe(const PaieDUCS& paie, const F_RUB& rubrique, const F_KES& caisse,
                      const Periode& periode) const;

    const RegistreDUCS& registre_;
    BilanDUCS& bilan_;
};

} // namespace ravo

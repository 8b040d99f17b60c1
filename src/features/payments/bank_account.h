// An account as payment files and prints need it: an employee's, or the one that pays him.
#pragma once

#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_RIB.h"
#include "core/payroll/employees/bank_details.h"
#include "core/payroll/employees/payments_made.h"

namespace ravo {

struct CompteBancaire {
    TRib rib;
    TRibCFONB cfonb;
    QString banque = {};
    QString guichet = {};
    QString titulaire = {};
    QString iban = {}; // without blanks; empty when it is not complete

    // What it lacks for a SEPA transfer, and for a French one.
    bool ibanValide() const;
    bool bicValide() const;
    // Whether a transfer to it needs one, or it has a wrong one.
    bool bicManque() const;
    bool ribValide() const;
    // Where the money goes.
    bool memeCompte(const CompteBancaire& other) const;
};

// One of the employee's two: 0 for the first.
CompteBancaire compteDuSalarie(FileOwner& owner, const F_RENSSAL& fiche, int banque);

// Reads an establishment's account; nothing when there is none.
std::optional<F_RIB> readCompteEmetteur(FileOwner& owner, const CompteEmetteur& emetteur);
CompteBancaire compteDe(FileOwner& owner, const F_RIB& compte);

} // namespace ravo

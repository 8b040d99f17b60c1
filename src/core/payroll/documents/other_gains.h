// What a month brings beside the salary of its hours: benefits in kind, bonuses that follow the
// salary, premiums for Sundays, public holidays and nights. Salary certificates state the pay that
// he would have had for all of it (articles R323-8 and R433-6 of the social security code).
#pragma once

#include "core/payroll/documents/paid_items.h"

namespace ravo {

struct AutresGains {
    double avantages = 0;
    double primes = 0;

    double total() const { return avantages + primes; }
};

// What absences took of them from that payslip.
AutresGains gainsPerdus(ContexteEvaluation& contexte, const BulletinDeDocument& bulletin);

// His days before he came, in the month of that day; none when he was there from its start, or had
// another stay in it.
std::optional<Periode> joursAvantEmbauche(const F_RENSSAL& fiche, DayNumber mois);

// Of the month in which he comes, whose payslip tells what a day brings him. While it isn't
// calculated, a trial does.
class GainsDUnArrivant {
public:
    GainsDUnArrivant(DossierSalarie& dossier, const PaieDesDocuments& paie, DayNumber embauche);

    // By his planning, also before he came.
    AutresGains deCesJours(const Periode& jours) const;
    // As if he had been there for all of it.
    AutresGains duMois() const;

private:
    struct Prevus {
        double majorations = 0;
        int repas = 0;
    };
    Prevus prevus(const Periode& jours) const;

    DossierSalarie& dossier_;
    DayNumber embauche_;
    BulletinPaye essai_;
    BulletinDeDocument bulletin_;
};

} // namespace ravo

// The opening of the next pay month, with no window: every employee and the company, in one
// transaction. It cannot be run twice, so it is never done in part.
#pragma once

#include "core/payroll/constants/period_totals.h"

namespace ravo {

struct OptionsOuverture {
    // In the month that closes his leave, what an employee has not taken is added to his new rights
    // and not lost. By default, as the payroll parameters say.
    std::optional<bool> reporterConges = {};
    bool supprimerHonoraires = false; // at the end of a payroll year
    Avancement avancement = {};
};

struct BilanOuverture {
    enum Issue { Ouvert, MoisNonCloture, Verrouille, Interrompu, Echec };

    Issue issue = Ouvert;
    QString matricule = {}; // of the employee who is locked, or could not be written
    bool nouvelleAnnee = false;
    int sortantsSupprimes = 0;
    // Entered since the closing, and to be paid for the month that it closed.
    QStringList sansBulletin = {};

    explicit operator bool() const { return issue == Ouvert; }
};

BilanOuverture openNextMonth(const OptionsOuverture& options = {});

} // namespace ravo

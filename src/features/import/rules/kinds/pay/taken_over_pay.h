// The pay that another program made, once all the lines of an employee have given it.
#pragma once

#include "features/import/rules/kinds/pay/employee.h"

namespace ravo {

// What a line does to its employee, with the others of his.
struct TravailDeLigne {
    int ligne = 0;
    TravailDePaie fait;
    bool passe = false; // gives pay that another program paid
    std::optional<MoisRepris::Ligne> mois = {};
    std::vector<ValeurDonnee> donnees = {};
};

class PaieReprise {
public:
    explicit PaieReprise(SalarieLu& lu) : lu_(lu) {}

    // Around `faitLesTravaux`, which does them. False when a write failed.
    [[nodiscard]] bool write(ContexteEvaluation& contexte,
                             const std::vector<TravailDeLigne>& travaux,
                             const std::function<void()>& faitLesTravaux);
    // After the last line: whose past pay is still incomplete.
    void finish();

private:
    struct Passe {
        int ligne = 0;
        int salarie = 0;
        QStringList defauts; // as the last of his lines left it
        MoisRepris mois;
        bool apresSonDepart = false; // his last payslip was closed without it
    };

    SalarieLu& lu_;
    std::map<QString, Passe> passes_; // by employee
};

} // namespace ravo

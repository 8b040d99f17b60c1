// What the last file said of each field of somebody's record. One that says it again leaves alone
// what the record has since: a raise, the end of a contract, a new account.
#pragma once

#include "core/datamodel/records/F_SAL.h"
#include "core/forms/field_descriptor.h"
#include "core/payroll/staff/employee_edit.h"
#include "features/import/rules/told_before.h"

#include <map>

namespace ravo {

class ChampsDits {
public:
    ChampsDits(FileOwner& owner, SaisieSalarie& saisie) : owner_(owner), saisie_(saisie) {}

    // The field that is about to be read, of the employee whom the line has opened.
    bool estCorrige(const DescripteurChamp& champ);
    // The titles of those of the line.
    QStringList corriges() { return std::exchange(corriges_, {}); }
    // At the end of the file: what the records have of it. False when a write failed.
    [[nodiscard]] bool retiens(const File<F_SAL>& salarie);
    const DitAvant& avant() const { return avant_; }

private:
    ValueRef valeurLue(const DescripteurChamp& champ);
    QString etatDe(const DescripteurChamp& champ);
    bool estDUnAutreSejour(const DescripteurChamp& champ) const;
    bool ditCeQuIlA(const DescripteurChamp& champ);

    struct Dit {
        DescripteurChamp champ;
        QString texte;
    };

    FileOwner& owner_;
    SaisieSalarie& saisie_;
    DitAvant avant_;
    QStringList corriges_;
    std::map<QString, std::map<QString, Dit>> dits_; // by employee and field
    F_RENSSAL lue_;                                  // copies, to be looked at
    ValeursDuContrat valeurs_;
    QString iban_;
};

} // namespace ravo

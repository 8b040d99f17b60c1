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

    void commenceLaLigne();
    // The field that is about to be read, of the employee whom the line has opened.
    bool estCorrige(const DescripteurChamp& champ);
    // Once all of the line is read: the titles of those that were corrected, and which he keeps.
    QStringList corriges();
    // At the end of the file: what the records have of it. False when a write failed.
    [[nodiscard]] bool retiens(const File<F_SAL>& salarie);
    const DitAvant& avant() const { return avant_; }

private:
    ValueRef valeurLue(const DescripteurChamp& champ);
    QString etatDe(const DescripteurChamp& champ);
    bool estDUnAutreSejour(const DescripteurChamp& champ) const;
    bool ditCeQuIlA(const DescripteurChamp& champ);
    bool estRenduParUnAvenant(const DescripteurChamp& champ) const;
    void garde(const DescripteurChamp& champ, const QString& titre);

    struct Dit {
        DescripteurChamp champ;
        QString texte;
    };

    FileOwner& owner_;
    SaisieSalarie& saisie_;
    DitAvant avant_;
    QStringList corriges_;
    std::vector<std::pair<DescripteurChamp, QString>> rendus_; // with their titles
    std::map<QString, std::map<QString, Dit>> dits_;           // by employee and field
    F_RENSSAL lue_;                                            // copies, to be looked at
    ValeursDuContrat valeurs_;
    QString iban_;
    Day finAvenant_;
};

} // namespace ravo

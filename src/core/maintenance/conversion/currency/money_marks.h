// What is money: the constants, cumuls, items, natures of events and indicators that the payroll
// plan marks as such. A rate or an hour is not.
#pragma once

#include "core/datamodel/records/F_BIL.h"
#include "core/payroll/constants/constant_definition.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/payroll/constants/payslip_line.h"

#include <set>

namespace ravo {

inline bool isMonetaire(const Operand& operande)
{
    return operande.flags & OperandeMonetaire;
}

class MarquesMonetaires {
public:
    explicit MarquesMonetaires(DonneesDePaie& donnees);

    // Whether a marked constant reads that field of the employee's record.
    bool designe(int predefinie, int operande = toutOperande) const
    {
        return champs_.contains({predefinie, operande});
    }
    bool indicateur(const QString& code) const { return indicateurs_.contains(code); }
    bool cumul(int numero) const;
    bool element(int rubrique, Element element) const;
    bool nature(const ShortString<4>& code) const;

private:
    static constexpr int toutOperande = -1;

    DonneesDePaie& donnees_;
    std::set<std::pair<int, int>> champs_; // a predefined constant and its operand
    std::set<QString> indicateurs_;
};

} // namespace ravo

// A payslip that pays days of a former stay, which were learnt once he had come back.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/records/F_CUMSAL.h"
#include "core/datamodel/records/F_RENSSAL.h"

#include <map>

namespace ravo {

// While it lives, his record and his pay are those of that stay, and his leave is what it earns:
// the payslip is worked out, and closed, as it would have been before he came back. It changes
// nothing for a payslip of his present stay.
class SejourDuBulletin {
public:
    SejourDuBulletin(F_RENSSAL& fiche, Class_CumulSalarie& cumuls, Periode jours);
    ~SejourDuBulletin();
    SejourDuBulletin(const SejourDuBulletin&) = delete;

private:
    void putSalaire();
    void separeLesConges();

    F_RENSSAL* fiche_ = nullptr;
    bool separe_ = false; // the leave of his present stay is another
    Class_CumulSalarie& cumuls_;
    F_RENSSAL presente_{};
    F_RENSSAL alors_{};
    std::map<int, Operand> salaire_;
    std::map<int, TValeursPeriodes> conges_;
};

} // namespace ravo

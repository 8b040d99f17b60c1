// The lines of an employee's open payslip: F_BNSSAL for gross and net items, F_COTSAL for
// contributions. See line_table.h for what all line tables do.
#pragma once

#include "core/datamodel/lines/line_table.h"
#include "core/datamodel/records/F_BNSSAL.h"
#include "core/datamodel/records/F_COTSAL.h"

namespace ravo {

class Class_BulletinSalarie : public Class_BulletinRubrique {
public:
    static constexpr int objectNumber = ObjectNumber::PayslipLines;

    // Null is the open company.
    explicit Class_BulletinSalarie(const TDescripteurBase* bases = nullptr);

protected:
    Capacities capacities() const override;
};

// The table of a file set or of its owner; an empty one is attached when there is none.
Class_BulletinSalarie& Get_PBulletinSalarie(TBaseF& set);
Class_BulletinSalarie& Get_PBulletinSalarie(FileOwner& owner);

template <DictionaryRecord R>
R* BSal_x_Lire_rub_sal(Class_BulletinSalarie& bulletin, int rubrique)
{
    return bulletin.LireLigne<R>(rubrique);
}

// Null when the payslip has as many lines as the payroll parameters allow: the caller says so.
template <DictionaryRecord R>
R* BSal_x_Free_rub_sal(Class_BulletinSalarie& bulletin, int rubrique)
{
    return bulletin.LigneLibre<R>(rubrique);
}

// Stores a line of the table, or an edited copy of one. A line that is no longer active for the
// employee loses its current values, and goes altogether unless it carries past amounts. False when
// the payslip has no such line.
bool BSal_x_ecr_rub_sal(Class_BulletinSalarie& bulletin, const F_BNSSAL& ligne);
bool BSal_x_ecr_rub_sal(Class_BulletinSalarie& bulletin, const F_COTSAL& ligne);

} // namespace ravo

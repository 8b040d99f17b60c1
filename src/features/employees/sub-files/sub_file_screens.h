// The screens of an employee's children, other employers, licences, diplomas and languages. They
// write marked records, which his record screen confirms or undoes (payroll/staff/sub_files.h),
// and keep the counts of his edited personnel record.
#pragma once

#include "toolkit/screens/standard/record_options.h"

namespace ravo {

struct F_RENSSAL;

// The modal list of a kind of Annexe, other than the languages. True when a record now waits for
// the employee to be saved.
bool openListeAnnexe(int genre, F_RENSSAL& personnel, bool modifiable);

// The modal form. With `competence`, it is opened for that skill, whose description the caller
// keeps himself. True when it added a record, which the employee must be saved to keep.
bool enterAnnexe(int genre, F_RENSSAL& personnel, const OptionsFiche& options,
                 const QString& competence = {});
int ecranFicheAnnexe(int genre);

// Sets the count of that kind to the number of his records.
void recompteAnnexes(int genre, F_RENSSAL& personnel);

void registerSubFiles();

} // namespace ravo

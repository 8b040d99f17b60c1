// Fields and columns that take a number or the code of a constant: a clerk expects a number there.
#pragma once

class QString;

namespace ravo {

struct DescripteurChamp;

// For the Display handler of such a field, or of such a column of a grid: shows what its code comes
// to. The code itself is in the tool tip, and in the field while it is edited. A typed number is
// left alone.
void montreValeurDuCode(const DescripteurChamp& champ, double valeur);
// The same, with nothing for 0: what a payslip works out is not known before it is calculated.
void montreValeurConnue(const DescripteurChamp& champ, double valeur);
// Where it comes to something else each day, or for each employee: its title.
void montreTitreDuCode(const DescripteurChamp& champ, const QString& titre);
// The same for a column that takes the code of a record; an unknown code stays as it is.
void montreIntituleDuCode(const DescripteurChamp& champ, const QString& intitule);

} // namespace ravo

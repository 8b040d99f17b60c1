// The code table of a record's field, as the screens that show it say.
#pragma once

#include <QString>

namespace ravo {

constexpr int tableOuiNon = 7604;

// Of "FP_Salaire_.Type", whatever the record is called there; a check box has that of yes and no.
// 0 for what no screen offers as a choice, or what two of them offer in different tables.
int tableDuChamp(const QString& champ);

} // namespace ravo

// The code table and the labels of a record's field, as the screens that show it say.
#pragma once

#include <QStringList>

namespace ravo {

constexpr int tableOuiNon = 7604;

// Of "FP_Salaire_.Type", whatever the record is called there; a check box has that of yes and no.
// 0 for what no screen offers as a choice, or what two of them offer in different tables.
int tableDuChamp(const QString& champ);

// What they write beside it, as foldText() does.
QStringList libellesDuChamp(const QString& champ);

} // namespace ravo

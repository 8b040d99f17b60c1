// The question that a save puts when a value was changed here and elsewhere.
#pragma once

#include "core/database/record_edit.h"

#include <QString>

#include <optional>

namespace ravo {

class Database;
class TMDIChildDeBase;

// The user sees both and chooses, one value after the other. A value that the screen shows is named
// and worded as there.
void chooseBetween(const Clashes& clashes, TMDIChildDeBase& ecran);

// Names the first code, among the changes to a record, that leads nowhere: another window or
// workstation has deleted what was chosen here.
std::optional<QString> lostCode(Database& base, const ChangedRecord& record,
                                TMDIChildDeBase& ecran);
void tellLostCode(const QString& lost);

} // namespace ravo

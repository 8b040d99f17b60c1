// Writes and reads the duplicates of payslips; payroll/periods/duplicates.h says where they are.
#pragma once

#include <QByteArray>

#include <optional>

namespace ravo {

// Replaces any other of that closing. On a server it belongs to the caller's transaction.
[[nodiscard]] bool ecritDuplicata(int salarie, int cloture, const QByteArray& pages);
bool duplicataExiste(int salarie, int cloture);
std::optional<QByteArray> litDuplicata(int salarie, int cloture);

} // namespace ravo

// The first contribution that is paid to a fund, in the models of the accounting entries.
#pragma once

#include <QString>

namespace ravo {

struct F_RUB;
struct TDescripteurBase;

// Null `bases` are those of the open company.

// A general account's code, in the form of the company's.
QString compteGeneral(const QString& code, const TDescripteurBase* bases = nullptr);

// The first contribution of a fund leaves the lines that take all those of the fund it had, and
// opens this one's: what the employer is charged, and what the fund is owed. The later ones join
// them. Lines that take it apart from the others stay. False when a write was refused.
[[nodiscard]] bool ouvreLesEcrituresDeSaCaisse(const F_RUB& cotisation, int ancienneCaisse,
                                               const TDescripteurBase* bases = nullptr);

} // namespace ravo

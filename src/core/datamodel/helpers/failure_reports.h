// Telling the user that company data could not be written. No dialog may open inside a transaction,
// so the message waits until the outermost one is over.
#pragma once

#include <QString>

namespace ravo {

struct TDescripteurBase;

// The numbers of the error texts.
enum class Echec {
    NumeroNul = 101,
    FichePersonnel = 3101,
    Bulletin = 3102,
    Cumuls = 3103,
    Salarie = 3104,
    NumerosEpuises = 3105,
    Suppression = 3106,
    TableDesCumulsPleine = 3107,
};

// `detail` says for whom. Null is the open company.
void reportFailure(const TDescripteurBase* bases, Echec echec, const QString& detail = {});
// The same for a refusal that the caller words himself, in the open company.
void reportRefusal(const QString& text);

} // namespace ravo

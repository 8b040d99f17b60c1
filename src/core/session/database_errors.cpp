#include "core/session/database_errors.h"

#include <set>

namespace ravo {

void PRG_X_Erreur::Signale(ErrorKind kind, int code, const QString& text)
{
    static const std::set<int> shownCounts = {1, 2, 3, 10, 20, 30, 100, 200, 300};
    if (sink_)
        sink_(text);
    else if (!Filtre || shownCounts.contains(++counts_[code]))
        TQNErreurTirex::Signale(kind, code, text);
}

PRG_X_DetourneErreursBase::PRG_X_DetourneErreursBase(DatabaseErrorSink sink)
{
    auto* reporter = dynamic_cast<PRG_X_Erreur*>(&ErreurMoteur());
    installed_ = reporter && !reporter->EstDetourne();
    if (installed_)
        reporter->sink_ = std::move(sink);
}

PRG_X_DetourneErreursBase::~PRG_X_DetourneErreursBase()
{
    if (installed_)
        ErreurMoteur().RetireDetournement();
}

} // namespace ravo

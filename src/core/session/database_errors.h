// The program's reporter of database errors. It can thin out an error that keeps coming back, or
// hand the errors to a processing that lists them instead of stopping on each.
#pragma once

#include "core/database/engine_errors.h"

#include <functional>
#include <map>

namespace ravo {

using DatabaseErrorSink = std::function<void(const QString& text)>;

class PRG_X_Erreur : public TQNErreurTirex {
public:
    // With Filtre, a code shows the first three times, then at 10, 20, 30, 100, 200 and 300.
    void Signale(ErrorKind kind, int code, const QString& text) override;
    void Vide() override { counts_.clear(); }
    bool EstDetourne() const override { return bool(sink_); }
    void RetireDetournement() override { sink_ = {}; }

private:
    friend class PRG_X_DetourneErreursBase;

    std::map<int, int> counts_;
    DatabaseErrorSink sink_;
};

// For its lifetime, the errors go to `sink` and nothing is shown. An earlier detour prevails.
class PRG_X_DetourneErreursBase {
public:
    explicit PRG_X_DetourneErreursBase(DatabaseErrorSink sink);
    ~PRG_X_DetourneErreursBase();
    PRG_X_DetourneErreursBase(const PRG_X_DetourneErreursBase&) = delete;

private:
    bool installed_ = false;
};

} // namespace ravo

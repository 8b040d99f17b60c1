// A base that belongs to no company of the catalogue: one file of the engine with a dictionary of
// its own, such as the work base of the annual declarations.
#pragma once

#include "core/database/company/bases.h"

namespace ravo {

class EngineDatabase;

// Open for as long as it lives.
class BaseDeTravail {
public:
    // A missing file is created. One that was made with another layout is rebuilt, record by
    // record.
    BaseDeTravail(const QString& path, const Dictionary& dictionary);
    ~BaseDeTravail();
    BaseDeTravail(const BaseDeTravail&) = delete;

    explicit operator bool() const { return GSOC_BasesOuvertes(&set_); }
    const TDescripteurBase* set() const { return &set_; }

private:
    TDescripteurBase set_;
};

// `base` stays open, on a file that has no name any more if this succeeds.
[[nodiscard]] bool upgradeWorkBase(EngineDatabase& base, const Dictionary& dictionary);

} // namespace ravo

// A base that belongs to no company of the catalogue: one file of the engine with a dictionary of
// its own, such as the work base of the annual declarations.
#pragma once

#include "database/company/bases.h"

namespace ravo {

// Open for as long as it lives.
class BaseDeTravail {
public:
    // A missing file is created. One of an older version is brought up to date.
    BaseDeTravail(const QString& path, const Dictionary& dictionary);
    ~BaseDeTravail();
    BaseDeTravail(const BaseDeTravail&) = delete;

    explicit operator bool() const { return GSOC_BasesOuvertes(&set_); }
    const TDescripteurBase* set() const { return &set_; }

private:
    TDescripteurBase set_;
};

} // namespace ravo

// A base that belongs to no company of the catalogue: one file of the engine with a dictionary of
// its own, such as the work base of the annual declarations.
#pragma once

#include "core/database/company/bases.h"

namespace ravo {

class EngineDatabase;
class TStringConnection;

// Open for as long as it lives.
class BaseDeTravail {
public:
    // A missing file is created. One that was made with another layout is rebuilt, record by
    // record.
    BaseDeTravail(const QString& path, const Dictionary& dictionary);
    // The same in the database of a company that is on a server, as tables of their own `schema`.
    // They are created when missing, and take in the file at `path` that the company had before.
    BaseDeTravail(const QString& path, const Dictionary& dictionary, TStringConnection server,
                  const QString& schema);
    ~BaseDeTravail();
    BaseDeTravail(const BaseDeTravail&) = delete;

    explicit operator bool() const { return GSOC_BasesOuvertes(&set_); }
    const TDescripteurBase* set() const { return &set_; }

private:
    explicit BaseDeTravail(const Dictionary& dictionary);

    TDescripteurBase set_;
};

// `base` stays open, on a file that has no name any more if this succeeds.
[[nodiscard]] bool upgradeWorkBase(EngineDatabase& base, const Dictionary& dictionary);

} // namespace ravo

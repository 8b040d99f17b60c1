// The DADS-U declarations of a company: "<company>.DAS" beside it, or on a server the tables of the
// schema "dadsu" in its database.
#pragma once

#include "core/database/company/work_base.h"

namespace ravo {

// Empty when the company's file does not exist.
QString CheminBaseDAS(const QString& cheminSociete);

class BaseDADSU {
public:
    explicit BaseDADSU(const QString& cheminSociete);

    explicit operator bool() const { return base_ && *base_; }

    // A new variable on the file of that record type.
    template <DictionaryRecord R>
    File<R> fichier() const
    {
        return openFile<R>(base_->set());
    }
    const TDescripteurBase& bases() const { return *base_->set(); }

private:
    std::optional<BaseDeTravail> base_;
};

} // namespace ravo

// Copies of a company that keep every identifier: each record has its number and its counters, and
// new ones go on from the highest ever given. Nothing that names a record goes astray, whichever
// kind of base it comes from or goes to.
#pragma once

#include "core/database/company/bases.h"

namespace ravo {

// Makes a base of the engine at `path` and copies each file of `from` into it with `copy`. What a
// failure leaves there is the caller's to remove.
using FileCopy = bool (*)(Database& from, Database& to, int structure);
[[nodiscard]] bool fillNewBase(Database& from, const QString& path, const Dictionary& dictionary,
                               const QString& label, FileCopy copy);

inline bool copyAsItIs(Database& from, Database& to, int structure)
{
    return GSOC_CopieStructure(from, to, structure);
}

// The company as one file of the engine, even when it is on a server. Its password goes too; the
// folders beside it stay.
//
//     CopieDeSociete copie(path);              // written aside, with its progress shown
//     if (!copie || !copie.publish())          // takes its name, in place of any earlier file
//         return false;                        // told already
//
// In a transaction, make it before the first write and publish it once that has committed.
class CopieDeSociete {
public:
    explicit CopieDeSociete(const QString& path, const TDescripteurBase* set = nullptr);
    ~CopieDeSociete(); // without publish() it leaves no trace
    CopieDeSociete(const CopieDeSociete&) = delete;

    // The name that it has until then.
    static QString aside(const QString& path) { return path + ".copie"; }

    explicit operator bool() const { return complete_; }
    [[nodiscard]] bool publish();

private:
    const QString path_;
    const QString aside_;
    bool complete_ = false;
};

} // namespace ravo

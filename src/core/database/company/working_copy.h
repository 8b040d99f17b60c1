// Work that must succeed as a whole with the upgrade of a company's files: for the life of this
// object the open company is a copy, in this program's layout, and the original is not touched.
//
//     CopieDeTravail copy;
//     return copy && change(everything) && copy.keep();
#pragma once

#include <QString>

#include <memory>

namespace ravo {

class EngineDatabase;

// For a company on the engine. Nobody else may have it open.
class CopieDeTravail {
public:
    CopieDeTravail();
    // Unless the copy was kept, the company is the original again.
    ~CopieDeTravail();
    CopieDeTravail(const CopieDeTravail&) = delete;

    explicit operator bool() const { return original_ != nullptr; }

    // The copy takes the company's name, in one step, and is opened again. The original stays
    // beside it as a ".BAK" file. No transaction is in progress.
    [[nodiscard]] bool keep();
    // Its whole name: a file of the user's that has the usual one is left alone.
    const QString& sauvegarde() const { return sauvegarde_; }

private:
    void rends();

    std::shared_ptr<EngineDatabase> original_;
    QString sauvegarde_;
};

} // namespace ravo

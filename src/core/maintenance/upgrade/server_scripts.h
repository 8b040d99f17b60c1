// The scripts that a company's server runs with each version of an upgrade, from 1.89 on. What
// ships only notes its passage; an installation may put its own in "REQUETES".
#pragma once

namespace ravo {

class ScriptsServeur {
public:
    explicit ScriptsServeur(int version) : version_(version) {}

    // These do nothing outside SQL mode. A script that fails is named in the journal.
    [[nodiscard]] bool avant() const;
    [[nodiscard]] bool apres() const;

private:
    int version_;
};

// Once the upgrade has been rolled back: leaves a trace of it in the base itself.
void noteErreurServeur();

} // namespace ravo

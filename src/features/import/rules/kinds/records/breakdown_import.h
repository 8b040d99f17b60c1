// The analytic breakdowns that a file brings. Those of one entity are written together, at the end:
// what each section gets depends on the others.
#pragma once

#include "core/datamodel/records/F_VAN.h"
#include "features/import/rules/report.h"

#include <map>

namespace ravo {

class FileOwner;
struct FicheLue;

class VentilationsLues {
public:
    // Answers an error, or 0.
    int part(const FicheLue& ligne);
    // A refused part: its entity must not lose the one that it had. Without a section, its line
    // does not say of which kind it is.
    void noteRefus(const F_VAN& part, bool genreConnu);
    // With `remplace`, an entity keeps only the sections that the file gives it. False when a write
    // fails.
    [[nodiscard]] bool write(FileOwner& owner, JournalImportation& journal, bool remplace);

private:
    // The kind, the owner's code, the item or cumul, and the axis.
    using Entite = std::tuple<int, QString, int, int>;
    struct Parts {
        std::vector<int> lignes; // of the file
        bool refusee = false;
        std::vector<F_VAN> parts;
    };

    void marqueRefusees();

    std::map<Entite, Parts> entites_;
    std::vector<std::pair<F_VAN, bool>> refusees_;
};

} // namespace ravo

// The lines of another file that belong to a record, and that the file being imported defines anew.
#pragma once

#include "core/datamodel/helpers/record_groups.h"
#include "features/import/rules/kinds/records/record_kinds.h"

namespace ravo {

// They are those from the key that `poseCle` gives, while `estALui` holds. `accepte` is called with
// the former ones, once the file's own have taken their place; it answers false when a write fails.
template <typename R, typename PoseCle, typename EstALui>
[[nodiscard]] bool remplaceGroupe(
    const FicheLue& ligne, int index, PoseCle poseCle, EstALui estALui,
    std::function<bool(const std::vector<R>&)> accepte = [](const auto&) { return true; })
{
    std::vector<R> avant;
    const auto remets = [=](const std::vector<R>& anciennes, bool refusee) {
        const auto file = openFile<R>();
        bool donnees = false;
        poseCle(file);
        if (!changeGroup(file, index, estALui, [&](const R&) { return donnees = true; }))
            return false;
        if (donnees && !refusee)
            return accepte(anciennes);
        poseCle(file);
        return deleteGroup(file, index, estALui) &&
               std::ranges::all_of(anciennes, [&](const R& each) {
                   *file = each;
                   file->NoEnreg = 0;
                   return written(SCREER(file));
               });
    };
    const auto file = openFile<R>();
    poseCle(file);
    const bool removed = changeGroup(file, index, estALui, [&](const R& each) {
        avant.push_back(each);
        return written(SDETRUIRE(file));
    });
    if (!avant.empty())
        ligne.remplaceDetail({.estALui =
                                  [estALui](int numero, RecordBytes fiche) {
                                      return numero == R::table().number() &&
                                             estALui(ficheDe<R>(fiche));
                                  },
                              .remets = [=](bool refusee) { return remets(avant, refusee); }});
    return removed;
}

} // namespace ravo

// What the accounting entries ask of the record of an outside accounting. None is linked here, so
// no report calls these yet.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>

namespace ravo {

// The value that is compared with the account masks; it does not depend on the selector.
inline std::int16_t DonneValeurFicheComptable(std::span<const std::byte> fiche, int /*selecteur*/)
{
    constexpr std::size_t offset = 714;
    std::int16_t valeur = 0;
    if (fiche.size() >= offset + sizeof valeur)
        std::memcpy(&valeur, &fiche[offset], sizeof valeur);
    return valeur;
}

// Reads nothing: the record, and the status of the last access, stay as they were.
inline void LectureFicheComptableVide(std::span<std::byte>, int /*mode*/, int /*cle*/) {}

} // namespace ravo

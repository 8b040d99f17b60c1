// The print level of rows in memory, of which those with a `page` start one.
#pragma once

#include "core/printing/print_levels.h"

#include <vector>

namespace ravo {

// Both outlive the print; the mask reads `courante`.
template <typename Ligne>
LectureFiche lectureParPages(const std::vector<Ligne>& lignes, Ligne& courante)
{
    return [&lignes, &courante, next = std::size_t(0)](DemandeFiche demande) mutable -> int {
        if (demande == DemandeFiche::NouvellePage)
            return ReponseFiche::Prete;
        if (demande == DemandeFiche::Premiere)
            next = 0;
        if (next >= lignes.size())
            return ReponseFiche::Fin;
        courante = lignes[next++];
        return courante.page && next > 1 ? ReponseFiche::SurNouvellePage : ReponseFiche::Prete;
    };
}

} // namespace ravo

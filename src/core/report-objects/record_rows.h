// What a level of a mask reads when it prints the records of a file, or rows in memory, as they
// are:
//
//     onLevel(0, lectureDuFichier(banques, 1));
#pragma once

#include "core/database/record_file.h"
#include "core/printing/print_levels.h"

#include <vector>

namespace ravo {

using FiltreFiche = std::function<bool()>;

// Goes to the first record that the filter accepts, or to the next one.
bool ChercheFicheFiltree(const RecordFile& fichier, int index, bool premiere,
                         const FiltreFiche& filtre = {});

// The record callback of a level that prints a file in the order of an index.
LectureFiche lectureDuFichier(RecordFile fichier, int index, FiltreFiche filtre = {});

// The same for rows in memory, which outlive the print; `show` puts one where the mask reads it.
template <typename Row, typename Show>
LectureFiche lectureDuTableau(const std::vector<Row>& rows, Show show)
{
    return [&rows, show, next = std::size_t(0)](DemandeFiche demande) mutable {
        if (demande == DemandeFiche::NouvellePage)
            return ReponseFiche::Prete;
        if (demande == DemandeFiche::Premiere)
            next = 0;
        if (next >= rows.size())
            return ReponseFiche::Fin;
        show(rows[next++]);
        return ReponseFiche::Prete;
    };
}

} // namespace ravo

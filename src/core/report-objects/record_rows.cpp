#include "core/report-objects/record_rows.h"

namespace ravo {

bool ChercheFicheFiltree(const RecordFile& fichier, int index, bool premiere,
                         const FiltreFiche& filtre)
{
    Status status = premiere ? SPREMIERE(fichier, index) : SAVANCER(fichier, index);
    while (hasRecord(status) && filtre && !filtre())
        status = SAVANCER(fichier, index);
    return hasRecord(status);
}

LectureFiche lectureDuFichier(RecordFile fichier, int index, FiltreFiche filtre)
{
    return [fichier, index, filtre = std::move(filtre)](DemandeFiche demande) {
        return ReponseFiche::preteSi(
            demande == DemandeFiche::NouvellePage ||
            ChercheFicheFiltree(fichier, index, demande == DemandeFiche::Premiere, filtre));
    };
}

} // namespace ravo

// What the sections of the exchange file share: the request, the lines, the company's records, read
// once, and the employee whom the lines are about.
#pragma once

#include "core/database/file_set.h"
#include "core/datamodel/records/F_ETAHST.h"
#include "core/datamodel/records/F_KES.h"
#include "features/exchange/rules/exchange.h"
#include "features/exchange/rules/exchange_lines.h"
#include "features/exchange/rules/informations.h"

namespace ravo {

struct DonneesEchange {
    DonneesEchange(const DemandeEchange& demande, const QString& chemin);

    // A certificate and a period declare pay; a stoppage only says what it is assessed on.
    bool avecPaie() const { return demande.genre != GenreEchange::Arrets; }

    const DemandeEchange& demande;
    const Periode annee; // of payroll
    LignesEchange lignes;
    CodesEchange codes;
    std::map<QString, F_ETA> etablissements;
    std::map<QString, F_ETAHST> anneesPrecedentes; // where they were last year, and their rates
    std::map<int, F_KES> caisses;
};

struct SalarieEchange {
    // False for one whose records cannot be read.
    bool read(const F_SAL& autre, const Periode& sienne);
    double evaluate(const Operand& operande);

    FileOwner owner;
    F_SAL salarie;
    F_RENSSAL fiche;
    Periode periode;        // that counts for him
    bool estRevenu = false; // since the stay that it is about: the open payslip is of another
    bool dernierDepart = true;
};

// The hours of an establishment are its own, or else those of the company.
Operand horaireDe(const F_ETA& etablissement);

template <typename... Champs>
bool unRenseigne(const Champs&... champs)
{
    return (!champs.isBlank() || ...);
}

} // namespace ravo

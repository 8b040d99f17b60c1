// An employee's cumuls: F_CUMSAL, and four files of their own for advances, profit sharing, free
// counters and analytic plans. See line_table.h for what all line tables do.
#pragma once

#include "core/datamodel/lines/line_table.h"
#include "core/datamodel/records/F_CUM2SAL.h"
#include "core/datamodel/records/F_CUMCOMPTEURSAL.h"
#include "core/datamodel/records/F_CUMPARTSAL.h"
#include "core/datamodel/records/F_CUMPLANANALYTIQUESAL.h"
#include "core/datamodel/records/F_CUMSAL.h"

namespace ravo {

// The cumul numbers of the four other files.
namespace NumeroCumul {
constexpr int PremierAcompte = 262; // F_CUM2SAL
constexpr int DernierAcompte = 266;
constexpr int Participation = 271;   // F_CUMPARTSAL
constexpr int PremierCompteur = 276; // F_CUMCOMPTEURSAL
constexpr int DernierCompteur = 289;
constexpr int PremierPlan = 296; // F_CUMPLANANALYTIQUESAL
constexpr int DernierPlan = 550;
} // namespace NumeroCumul

// The file that holds a cumul.
const TableDescription& cumulTable(int numero);

class Class_CumulSalarie : public Class_BulletinRubrique {
public:
    static constexpr int objectNumber = ObjectNumber::Cumuls;
    // For LireFichier.
    static constexpr int partAcomptes = 2;
    static constexpr int partParticipation = 4;

    // Null is the open company.
    explicit Class_CumulSalarie(const TDescripteurBase* bases = nullptr);

    // Tells the user that there is no room for this cumul, once no transaction is in progress.
    void reportFull(int numero) const;

protected:
    Capacities capacities() const override;
    int partOfCode(int part, int code) const override;
};

// The table of a file set or of its owner; an empty one is attached when there is none.
Class_CumulSalarie& Get_PCumulSalarie(TBaseF& set);
Class_CumulSalarie& Get_PCumulSalarie(FileOwner& owner);

// The cumuls of the four other files: R is the record of the file that holds `numero`.
template <DictionaryRecord R>
R* CSAL_X_Lire_Cum2_Sal(Class_CumulSalarie& cumuls, int numero)
{
    return cumuls.LireLigne<R>(numero);
}

// The cumul, added blank if the employee has none. Null when the table is full: the user is told.
template <DictionaryRecord R>
R* CSAL_X_Free_Cum2_Sal(Class_CumulSalarie& cumuls, int numero)
{
    if (numero == 0 || &cumulTable(numero) != &R::table())
        return nullptr;
    R* cumul = cumuls.LigneLibre<R>(numero);
    if (!cumul)
        cumuls.reportFull(numero);
    return cumul;
}

template <DictionaryRecord R>
bool CSAL_X_Ecr_Cum2_Sal(Class_CumulSalarie& cumuls, const R& cumul)
{
    return cumuls.MarqueModifiee(cumul);
}

// The same for ordinary cumuls.
inline F_CUMSAL* CSAL_X_Lire_Cum_sal(Class_CumulSalarie& cumuls, int numero)
{
    return cumuls.LireLigne<F_CUMSAL>(numero);
}

inline F_CUMSAL* CSAL_X_Free_Cum_sal(Class_CumulSalarie& cumuls, int numero)
{
    return CSAL_X_Free_Cum2_Sal<F_CUMSAL>(cumuls, numero);
}

inline bool CSAL_X_Ecr_Cum_Sal(Class_CumulSalarie& cumuls, const F_CUMSAL& cumul)
{
    return cumuls.MarqueModifiee(cumul);
}

} // namespace ravo

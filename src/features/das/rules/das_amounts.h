// What the payslips of one employee in one establishment declare to the DAS.
#pragma once

#include "core/datamodel/records/F_DAS.h"
#include "core/datamodel/records/F_DAS0.h"
#include "core/datamodel/records/F_DAS2.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/payroll/constants/paid_history.h"

namespace ravo {

// The payslips of the year that were paid in one establishment.
struct PaieDAS {
    FileOwner& fichiers;
    const HistoriqueDePaie& paie;
    Periode periode;
    HistoriqueDePaie::Filtre filtre;

    double rubrique(const F_RUB& r, int colonne) const
    {
        return paie.rubrique(r.RU_Rubrique, colonne, periode, filtre);
    }
    double cumul(int numero) const { return paie.cumul(numero, periode, filtre); }
    // `sens` tells which cumuls add (1) and which subtract (-1).
    double cumuls(const std::function<int(int numero)>& sens) const;
    // The same of hours: a month that he was away for has none.
    double heures(const std::function<int(int numero)>& sens) const;
};

// Everything but the identity, the dates of presence and the paying establishment, not rounded.
void DAS_X2_CumuleRubriquesSalarie(F_DAS& das, const PaieDAS& paie, std::span<const F_RUB> items,
                                   const F_DAS0& parametres);
void DAS_X2_CodeAbsenceMontant(F_DAS& das);
void DAS_X2_ArrondiSalarie(F_DAS& das);

// --- The accident risk groups, 1 to 15

constexpr int groupesDeRisque = 15;

struct StatistiquesDAS {
    F_DAS2 fiche;
    std::array<TGroupeRisque, groupesDeRisque> groupes{};
    std::array<double, groupesDeRisque> heures{}; // divided by the divisor
    std::array<int, groupesDeRisque> salaries{};
    double taxeSurSalaires = 0;
};

// Answers the groups in which he has contributions. An apprentice's are not added.
std::bitset<groupesDeRisque> DAS_X2_CumuleEtablissement(StatistiquesDAS& site, const PaieDAS& paie,
                                                        std::span<const F_RUB> items,
                                                        bool apprenti);
double DAS_X2_HeuresTravaillees(const PaieDAS& paie, const F_DAS0& parametres);
// Averages, then everything rounded.
void DAS_X2_MoyennesEtablissement(StatistiquesDAS& site);

} // namespace ravo

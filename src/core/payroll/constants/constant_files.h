// The upkeep of the constants file and of its three side files, for the screens that edit them. The
// routines that write are one transaction each, and leave the file anywhere unless they say so.
#pragma once

#include "core/datamodel/records/F_CSTBMOD.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/payroll_data.h"

namespace ravo {

// Leaves the file on its record.
bool BSEL_D_CumulSansConstante(const File<F_CST>& constantes, int numero);
// The number of a new cumul of the user in that database (null: the open company): `propose` if it
// is free, else the first free one from 10000 on; when all are used, one that is in no range. What
// a deleted cumul left for employees keeps its number from being given again.
int BSEL_D_NumeroCumulLibre(const TDescripteurBase* bases = nullptr,
                            int propose = Cumul::PremierUtilisateur);

// The kind under which lists show a constant.
int BSEL_D_TypeAffiche(int type, int numero);

// Deletes the rows of that code from `premiereLigne` on, and leaves the file on its record.
[[nodiscard]] bool BSEL_D_SupprimeConstante(const File<F_CST>& constantes,
                                            const CodeConstante& code, int premiereLigne);

struct Dependance {
    CodeConstante code;
    QString intitule;
    int type = 0;
    QString memo;
};
// The constants that refer to `code`, in the order of their own.
std::vector<Dependance> BSEL_D_ListeDependances(const CodeConstante& code);

// The lines of a constant in a side file: the items or the cumuls that it sums, or its default for
// each model. A screen marks in their flags what it created or removed, until it saves.
template <typename R>
concept LigneDeConstante =
    std::same_as<R, F_CST_RUBRIQUE> || std::same_as<R, F_CST_CUMUL> || std::same_as<R, F_CSTBMOD>;

template <LigneDeConstante R>
std::vector<R> lignesDeConstante(const File<R>& lignes, const CodeConstante& code);
template <LigneDeConstante R>
[[nodiscard]] bool BSEL_D_SupprimeLignes(const File<R>& lignes, const CodeConstante& code);
// The copies have bit 0 of their flags set when `marque`, and no other.
template <LigneDeConstante R>
[[nodiscard]] bool BSEL_D_CopieLignes(const File<R>& lignes, const CodeConstante& source,
                                      const CodeConstante& cible, bool marque);
template <LigneDeConstante R>
[[nodiscard]] bool BSEL_D_SupprimeLignesMarquees(const File<R>& lignes, const CodeConstante& code,
                                                 int bit);
template <LigneDeConstante R>
[[nodiscard]] bool BSEL_D_DemarqueLignes(const File<R>& lignes, const CodeConstante& code, int bit);

// Gives a constant that sums no item a line for the employee's amount of the item being calculated.
[[nodiscard]] bool BSEL_D_LigneRubriqueDefaut(const File<F_CST_RUBRIQUE>& lignes,
                                              const CodeConstante& code, bool sansMontant);

} // namespace ravo

// The lines of a payslip model: F_BNSMOD for gross and net items, F_COTMOD for contributions. Their
// key is the model's counter, not its code. See line_table.h for what all line tables do.
#pragma once

#include "core/datamodel/lines/line_table.h"
#include "core/datamodel/records/F_BNSMOD.h"
#include "core/datamodel/records/F_COTMOD.h"
#include "core/datamodel/records/F_GROUPEBMOD.h"

namespace ravo {

struct F_BMOD;

class Class_BulletinModele : public Class_BulletinRubrique {
public:
    static constexpr int objectNumber = ObjectNumber::PayslipModel;

    // Null is the open company.
    explicit Class_BulletinModele(const TDescripteurBase* bases = nullptr);

protected:
    Capacities capacities() const override;
};

// The table of a file set or of its owner; an empty one is attached when there is none.
Class_BulletinModele& Get_PBulletinModele(TBaseF& set);
Class_BulletinModele& Get_PBulletinModele(FileOwner& owner);

// The key of a model's lines. 0, with a message, for a model that was never stored.
int BMOD_DonneCompteurNumero(const F_BMOD& modele);

// On the set's table. Counter 0 clears it.
bool Lire_Mod_0(TBaseF& set, int compteur);
[[nodiscard]] bool Ecrire_Mod_0(TBaseF& set, int compteur);
[[nodiscard]] bool Detruire_Mod_0(TBaseF& set, int compteur);

template <DictionaryRecord R>
R* BMOD_X_Lire_Rub_Mod(Class_BulletinModele& modele, int rubrique)
{
    return modele.LireLigne<R>(rubrique);
}

// Null when the model has as many lines as the payroll parameters allow: the caller says so.
template <DictionaryRecord R>
R* BMOD_X_Free_rub_Mod(Class_BulletinModele& modele, int rubrique)
{
    return modele.LigneLibre<R>(rubrique);
}

// Stores a line of the table, or an edited copy of one; a line that is not active is removed. False
// when the model has no such line.
bool BMOD_X_Ecr_rub_Mod(Class_BulletinModele& modele, const F_BNSMOD& ligne);
bool BMOD_X_Ecr_rub_Mod(Class_BulletinModele& modele, const F_COTMOD& ligne);

// The groups of the model of code `modele`; `bit` is one of ZR_GBM_FlagInfosGenerales. Each is one
// transaction, and does nothing on a closed file.
[[nodiscard]] bool DetruitGroupesBulletinModele(const File<F_GROUPEBMOD>& groupes, int modele);
[[nodiscard]] bool DetruitGroupesMarquesBulletinModele(const File<F_GROUPEBMOD>& groupes,
                                                       int modele, int bit);
[[nodiscard]] bool EffaceMarqueGroupesBulletinModele(const File<F_GROUPEBMOD>& groupes, int modele,
                                                     int bit);

} // namespace ravo

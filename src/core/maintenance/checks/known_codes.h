// Whether codes exist in the company's reference files. Each is searched once: a history names the
// same ones over and over.
#pragma once

#include "core/database/company/bases.h"
#include "core/database/keys.h"
#include "core/database/read_guard.h"
#include "core/datamodel/records/F_AXE.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_COL.h"
#include "core/datamodel/records/F_CPA.h"
#include "core/datamodel/records/F_CPG.h"
#include "core/datamodel/records/F_CPX.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_ECR.h"
#include "core/datamodel/records/F_ENT.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_JNL.h"
#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/records/F_ORG.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/records/F_TAB.h"

#include <optional>
#include <unordered_map>

namespace ravo {

// The records of a file by one of its keys.
template <DictionaryRecord R, typename... Cle>
class Repertoire {
public:
    using PoseCle = void (*)(R&, Cle...);
    using Valeur = int (*)(const R&);

    explicit Repertoire(
        PoseCle putCle, int index = 1, Valeur valeur = [](const R&) { return 0; })
        : putCle_(putCle), index_(index), valeur_(valeur)
    {
    }

    bool contient(const Cle&... cle) { return find(cle...).has_value(); }

    // The value of the record that has that key; none when there is no such record.
    std::optional<int> find(const Cle&... cle)
    {
        R fiche;
        putCle_(fiche, cle...);
        buildKey(R::table(), index_, {reinterpret_cast<const Byte*>(&fiche), sizeof fiche}, key_);
        const auto [place, isNew] = known_.try_emplace(key_);
        if (isNew && open()) {
            *file_ = fiche;
            if (found(SCHERCHER(file_, index_)))
                place->second = valeur_(*file_);
        }
        return place->second;
    }

    void forget() { known_.clear(); }

private:
    bool open()
    {
        if (!file_ && !openTable(nullptr, file_, R::table()))
            ReadGuard::noteFailure();
        return file_.isOpen();
    }

    const PoseCle putCle_;
    const int index_;
    const Valeur valeur_;
    File<R> file_;
    std::string key_;
    std::unordered_map<std::string, std::optional<int>> known_;
};

struct CodesConnus {
    Repertoire<F_ETA, ShortString<5>> etablissements{PrepareCleEtablissement};
    Repertoire<F_ORG, int, ShortString<10>> organisations{PrepareCleOrganisation};
    Repertoire<F_COL, ShortString<10>> conventions{PrepareCleConvention};
    Repertoire<F_TAB, int, ShortString<10>> tables{TABLE_PrepareCle};
    Repertoire<F_KES, int> caisses{PoseCleNumero};
    Repertoire<F_BMOD, int> modeles{PrepareCleBulletinModele};
    Repertoire<F_CST, FixedText<10>, int> constantes{BSEL_D_PoseCleConstante};
    Repertoire<F_CST, int, int> constantesDeCumul{BSEL_D_PoseCleTypeNumero, 2};
    // These three answer the item's type, the employee's number and the account's options.
    Repertoire<F_RUB, int> rubriques{PrepareCleRubrique, 2,
                                     [](const F_RUB& fiche) { return int(fiche.RU_type); }};
    Repertoire<F_SAL, ShortString<10>> salaries{
        PrepareCleSalarie, 1, [](const F_SAL& fiche) { return int(fiche.SA_No_Salarie); }};
    Repertoire<F_CPG, ShortString<13>> comptesGeneraux{
        PrepareCleCompte, 1, [](const F_CPG& fiche) { return int(fiche.ZR_CG_Caracteristique); }};
    Repertoire<F_CPX, ShortString<13>> comptesAuxiliaires{PrepareCleCompte};
    Repertoire<F_CPA, int, ShortString<25>> comptesAnalytiques{PrepareCleCompteAnalytique};
    Repertoire<F_JNL, ShortString<3>> journaux{PrepareCleJournal};
    Repertoire<F_ENT, int, ShortString<3>, int, int> pieces{ECR_PoseClePiece};
    Repertoire<F_ECR, int, int, int> ecritures{UTILGA_PrepareCleEnteteEcriture};

    // Of one employee at a time.
    bool affectation(int salarie, int date, int typeDeBulletin);

private:
    Repertoire<F_HAFF, int, int, int> affectations_{PrepareCleHistoAffectation};
    int salarie_ = 0;
};

} // namespace ravo

// The establishments and the funds of a run over declarations.
#pragma once

#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_KES.h"
#include "core/forms/marks/marked_set.h"

namespace ravo {

class TablesDUCS;

struct PlageDUCS {
    ShortString<5> premierEtablissement = {};
    ShortString<5> dernierEtablissement = {};
    Int16 premiereCaisse = {};
    Int16 derniereCaisse = {};
    EnsembleMarques etablissementsExclus = {};
    EnsembleMarques caissesExclues = {};

    // Every establishment and every fund.
    static PlageDUCS entiere();

    bool contient(const F_ETA& etablissement) const;
    bool contient(const F_KES& caisse) const;

    // With the establishments and the funds that are declared with these: without them, a
    // declaration that gathers several would be replaced by a part of itself.
    PlageDUCS avecRegroupements(const TablesDUCS& tables) const;
};

} // namespace ravo

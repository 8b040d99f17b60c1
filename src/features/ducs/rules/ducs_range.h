// The establishments and the funds of a run over declarations.
#pragma once

#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_KES.h"
#include "core/forms/marks/marked_set.h"

namespace ravo {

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
};

} // namespace ravo

#include "features/training/cost_refusal.h"

#include "core/datamodel/tables/code_tables.h"
#include "core/runtime/interaction.h"

namespace ravo {

bool acceptCouts(const LignesDeCout& lignes, bool avecCadre)
{
    LignesDeCout vues;
    for (const LigneDeCout& ligne : lignes) {
        vues.push_back(ligne);
        if (const int refus = refusDesCouts(vues, avecCadre)) {
            MAIN_AfficheMessage(Boite::Information, refus,
                                codeGRH(TypeTableGRH::NatureCout, ligne.nature).TG_Intitule);
            return false;
        }
    }
    return true;
}

} // namespace ravo

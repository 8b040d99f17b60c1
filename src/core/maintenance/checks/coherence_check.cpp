#include "core/maintenance/checks/coherence_check.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/company_folders.h"
#include "core/maintenance/checks/steps.h"
#include "core/runtime/interaction.h"

namespace ravo {

void EtapesDeCoherence::coche(bool oui)
{
    for (int etape = 0; etape < premieres; ++etape)
        serie1.set(etape, oui);
    for (int etape = 0; etape < secondes; ++etape)
        serie2.set(etape, oui);
}

QString FichierErreursCoherence()
{
    return DonneRepertoireSociete() + "ERROR" + GSOC_DonneBases().extension;
}

BilanCoherence controlCoherence(const EtapesDeCoherence& etapes, const SuiviCoherence& avance)
{
    {
        const ReadGuard reads;
        SocieteCourante->DonnePAI().Charge();
        if (reads.failed())
            return BilanCoherence::NonFait;
    }
    ListeDErreurs liste(FichierErreursCoherence());
    Coherence controle(liste, avance);
    bool continues = true;
    const auto runs = [&](bool checked, int etape) {
        continues = continues && (!checked || controle.execute(etape));
    };
    for (int rang = 0; rang < EtapesDeCoherence::premieres; ++rang) {
        runs(etapes.serie1.test(rang), rang + 1);
        runs(etapes.serie2.test(rang), EtapesDeCoherence::premieres + rang + 1);
    }
    if (!liste.publish()) {
        MAIN_AfficheBoite(Boite::Information, liste.failure());
        return BilanCoherence::NonFait;
    }
    return liste.ErreursTrouvees() ? BilanCoherence::AvecErreurs : BilanCoherence::SansErreur;
}

} // namespace ravo

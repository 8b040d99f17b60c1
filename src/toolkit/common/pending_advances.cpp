#include "toolkit/common/pending_advances.h"

#include "core/datamodel/company/run_mode.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "toolkit/launcher/company_runs.h"
#include "toolkit/launcher/run_report.h"

namespace ravo {

bool acceptsPendingAdvances(const QStringList& salaries)
{
    if (salaries.isEmpty())
        return true;
    if (EstModeTraitementLot()) {
        AjouteLigneJournalEdition(LigneJournal::AcompteNonRetenu, listeAbregee(salaries, " "));
        return true;
    }
    constexpr int continuer = 0;
    return MAIN_AfficheBoite(Boite::Avertissement,
                             programText(u"ACOOUB") + '\n' + listeAbregee(salaries),
                             programText(u"ACOFAI"), programText(u"ACOQUE")) == continuer;
}

} // namespace ravo

#include "toolkit/common/employee_lock.h"

#include "core/forms/lists/file_position.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/session/company_processings.h"
#include "toolkit/screens/standard/record_context.h"
#include "toolkit/windows/screen_window.h"

namespace ravo {

VerrouSalarie::VerrouSalarie(RecordNumber salarie, bool enSilence)
{
    const auto fichier = cursor_.files().add<F_SAL>();
    if (std::ranges::none_of(fenetresDuSalarie(salarie), &ContexteFiche::modified) &&
        readAt(fichier, salarie))
        lock_.emplace(fichier);
    if (!*this && !enSilence)
        MAIN_AfficheMessage(Boite::Information, MessageStandard::SalarieVerrouille,
                            parQuelAutrePoste());
}

std::vector<ContexteFiche*> fenetresDuSalarie(RecordNumber salarie)
{
    std::vector<ContexteFiche*> fenetres;
    for (const TMyMDIChild* ecran : TMyMDIChild::openScreens()) {
        auto* fiche = dynamic_cast<ContexteFiche*>(&ecran->Contexte());
        if (fiche && !ecran->closed() && !fiche->readOnly() && fiche->position() == salarie &&
            fiche->recordFile() && fiche->recordFile().table().name == F_SAL::table().name)
            fenetres.push_back(fiche);
    }
    return fenetres;
}

} // namespace ravo

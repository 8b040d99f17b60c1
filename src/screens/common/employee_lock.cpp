#include "screens/common/employee_lock.h"

#include "forms/lists/file_position.h"
#include "runtime/interaction.h"
#include "runtime/standard_messages.h"
#include "ui/screens/standard/record_context.h"
#include "ui/windows/screen_window.h"

namespace ravo {

VerrouSalarie::VerrouSalarie(RecordNumber salarie)
{
    const auto fichier = cursor_.files().add<F_SAL>();
    ContexteFiche* fenetre = fenetreDuSalarie(salarie);
    if (!(fenetre && fenetre->modified()) && readAt(fichier, salarie))
        lock_.emplace(fichier);
    if (!*this)
        MAIN_AfficheMessage(Boite::Information, MessageStandard::SalarieVerrouille);
}

ContexteFiche* fenetreDuSalarie(RecordNumber salarie)
{
    for (const TMyMDIChild* ecran : TMyMDIChild::openScreens()) {
        auto* fiche = dynamic_cast<ContexteFiche*>(&ecran->Contexte());
        if (fiche && !ecran->closed() && !fiche->readOnly() && fiche->position() == salarie &&
            fiche->recordFile() && fiche->recordFile().table().name == F_SAL::table().name)
            return fiche;
    }
    return nullptr;
}

} // namespace ravo

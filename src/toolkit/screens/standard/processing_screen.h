// The list screens of the main menu. They check the user's rights on the processing and on each
// command, run a command once for each selected row, and bring forward a record that is already
// open instead of opening it twice.
#pragma once

#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {

// OuvreEcran, with the list's handler 10 guarded by the rights of a processing; 0 checks no
// command. `create` runs only when the user has the right.
int EXECUTE2_OuvreEcran(int traitement, int numero,
                        const std::function<std::shared_ptr<ContexteStandard>()>& create,
                        ScreenOptions options = {});

// The usual opening: EXECUTE2_OuvreListe<ListeBanques>(12, 160), in the workspace.
template <class Contexte, class... Arguments>
void EXECUTE2_OuvreListe(int traitement, int numero, Arguments&&... arguments)
{
    const auto create = [&] {
        return std::make_shared<Contexte>(std::forward<Arguments>(arguments)...);
    };
    EXECUTE2_OuvreEcran(traitement, numero, create, {.workspace = true});
}

// Whether the user's rights on the screen's processing cover that command, on the current row.
bool EXECUTE2_CommandeAutorisee(const ContexteStandard& contexte, int commande);

// Moves an open screen to another processing; false, with a message, without the right.
bool EXECUTE2_ChangeTraitement(ContexteStandard& contexte, int traitement);

// Makes the handler already declared under this number run once for each selected row.
void EXECUTE2_DeclareChampExecution(ContexteEcran& contexte, int numero);

} // namespace ravo

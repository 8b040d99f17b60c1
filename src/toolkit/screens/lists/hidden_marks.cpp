#include "toolkit/screens/lists/hidden_marks.h"

#include "core/forms/lists/file_position.h"
#include "core/runtime/interaction.h"
#include "core/runtime/plurals.h"
#include "core/runtime/texts.h"
#include "toolkit/fields/lists/list_field.h"
#include "toolkit/screens/lists/list_context.h"

namespace ravo {

EnsembleMarques marquesOuSelection(const ContexteListe& liste, const EnsembleMarques* marques)
{
    if (SELECT_Compte(marques) != 0)
        return *marques;
    EnsembleMarques selection;
    if (const TList2* controle = liste.checkListe()) {
        for (const RowPosition position : controle->selectedPositions())
            selection.add(position);
    }
    return selection;
}

bool confirmeLesMarques(ContexteListe& liste, const EnsembleMarques& marques)
{
    const RecordFile& fichier = liste.fichierListe();
    const FileBookmark place(fichier);
    // What is typed in the search box of the list hides rows too.
    const TList2* controle = liste.checkListe();
    int cachees = 0;
    for (const RecordNumber position : marques.positions())
        cachees += readAt(fichier, position) &&
                   !(liste.isLigne() && (!controle || controle->neighbour(position, 0) != 0));
    constexpr int boxDefaultingToNo = 4951;
    return cachees == 0 ||
           MAIN_AfficheBoite(
               boxDefaultingToNo,
               accordeEnNombre(programText(u"LISMAR").arg(marques.count()).arg(cachees))) ==
               Reponse::Oui;
}

} // namespace ravo

#include "features/import/rules/import_journal.h"

#include "core/runtime/texts.h"

namespace ravo {

QString texteErreur(int erreur)
{
    return programText(textKey(u"RAP", erreur, 3));
}

void JournalImportation::note(LigneImportation::Genre genre, const QString& message,
                              const QString& colonne)
{
    lignes.push_back({genre, ligne, colonne, cle, message});
    if (genre == LigneImportation::Refus)
        refusees.insert(ligne);
}

} // namespace ravo

#include "features/import/rules/report.h"

#include "core/runtime/plurals.h"
#include "core/runtime/texts.h"

namespace ravo {

QString texteErreur(int erreur)
{
    return programText(textKey(u"RAP", erreur, 3));
}

void JournalImportation::note(LigneImportation::Genre genre, const QString& message,
                              const QString& colonne)
{
    lignes.push_back({genre, ligne, colonne, cle.code, cle.salarie, message});
    if (genre == LigneImportation::Refus)
        refusees.insert(ligne);
    if (genre == LigneImportation::Connue)
        connues.insert(ligne);
}

void JournalImportation::refuse(int erreur)
{
    using namespace ErreurImportation;
    constexpr std::array deja{int(EvenementEnregistre), int(FicheEnregistree), int(AcompteRetenu)};
    note(std::ranges::count(deja, erreur) != 0 ? LigneImportation::Connue : LigneImportation::Refus,
         texteErreur(erreur));
}

void JournalImportation::noteEnsemble(const QString& texte, int line, const QStringList& matricules,
                                      LigneImportation::Genre genre)
{
    constexpr int shown = 5;
    const auto others = matricules.size() - shown;
    ligne = line;
    cle = {matricules.first(), true};
    QString message = texte + '.';
    if (matricules.size() > 1)
        message += programText(u"IMDPAS").arg(matricules.mid(0, shown).join(", "));
    if (others > 0)
        message += accordeEnNombre(programText(u"IMDPAU").arg(others));
    note(genre, message);
}

} // namespace ravo

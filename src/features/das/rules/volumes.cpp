#include "features/das/rules/volumes.h"

#include "core/platform/staged_file.h"
#include "core/printing/file_dialogs.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/texts.h"
#include "features/das/rules/das_texts.h"

#include <QFileInfo>

namespace ravo {
namespace {

enum Message { SupportPlein = 6618, DejaEcrit = 6619 };

bool isFull(int error)
{
    return error == ENOSPC || error == EDQUOT || error == EFBIG;
}

// Not over the volume before it, nor over a file that another declaration left there.
bool asksNext(QString& chemin, int volume)
{
    while (DemandeNomFichier(ModeFichier::Enregistrer, chemin,
                             LibelleCodeC(das_texts::Texte::SupportSuivant).arg(volume))) {
        if (!QFileInfo::exists(chemin))
            return true;
        MAIN_AfficheMessage(Boite::Information, DejaEcrit, chemin);
    }
    return false;
}

} // namespace

EcritureVolumes DECL_UT_EcritVolumes(const QByteArray& contenu, QString chemin,
                                     const FinDeFiche& finDeFiche)
{
    EcritureVolumes written;
    bool continued = false;
    qsizetype start = 0;
    qsizetype end = contenu.size();
    while (start < contenu.size()) {
        StagedFile file(chemin, contenu.sliced(start, end - start));
        if (file.publish()) {
            start = std::exchange(end, contenu.size());
            if (start < contenu.size() && !asksNext(chemin, ++written.volumes))
                return {LibelleCodeC(das_texts::Texte::SuiteNonEcrite), written.volumes};
            continue;
        }
        // What it can hold is known only by trying.
        end = finDeFiche(end - (end - start) / 8 - 1);
        if (!isFull(file.error()) || end <= start)
            return {file.failure(), written.volumes};
        if (!continued &&
            MAIN_AfficheMessage(Boite::Confirmation, SupportPlein, chemin) != Reponse::Oui)
            return {file.failure(), written.volumes};
        continued = true;
    }
    return written;
}

} // namespace ravo

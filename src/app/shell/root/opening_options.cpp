#include "app/shell/root/opening_options.h"

#include "app/shell/root/root_screens.h"
#include "core/database/company/catalogue.h"
#include "core/database/company/file_types.h"
#include "core/platform/paths.h"
#include "core/runtime/file_names.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/workstation/program_files.h"
#include "toolkit/windows/open_screen.h"

#include <QFileInfo>

namespace ravo {
namespace {

constexpr int groupe = 100;
enum Message { FichierIntrouvable = 868 };

// Runs a screen that closes on its main button only once `accepts` agrees.
bool confirm(char letter, const std::shared_ptr<ContexteEcran>& contexte,
             const std::function<bool()>& accepts)
{
    contexte->onRequest(1, [&](ScreenCall& call) {
        return call.request != commandeValider || accepts() ? ScreenAnswer::Close
                                                            : ScreenAnswer::FirstField;
    });
    return OuvreEcran(GSOC_Entete(letter), contexte) == commandeValider;
}

bool require(bool holds, int message, const QString& path)
{
    if (!holds)
        MAIN_AfficheMessage(Boite::Information, message, path);
    return holds;
}

} // namespace

QString dossierDesSocietes()
{
    const QString folder = enregistrementSysteme().repertoireDonnees;
    return QFileInfo(folder).isDir() ? withFinalSlash(folder) : RepertoireDonnees();
}

QString nomDuFichierSaisi(const QString& saisi)
{
    const QString nom = saisi.trimmed();
    return DIALOPEN_EstNomDeBase(nom) ? withoutExtension(nom) : nom;
}

void DIALOPEN_ParametresDialogue()
{
    EnregistrementSysteme edited = enregistrementSysteme();
    edited.dateDeTravail = DonneDateDeTravail();
    const auto contexte = std::make_shared<ContexteEcran>();
    contexte->bind(groupe, 1, edited.repertoireDonnees);
    contexte->bind(groupe, 2, edited.dateDeTravail);
    const auto isUsable = [&] {
        const QFileInfo folder(edited.repertoireDonnees.text());
        return require(folder.isDir() && folder.isWritable(), MessageStandard::DossierInterdit,
                       folder.filePath());
    };
    if (!confirm(LettreEcran::OptionsOuverture, contexte, isUsable))
        return;
    enregistrementSysteme().repertoireDonnees = edited.repertoireDonnees;
    choisitDateDeTravail(edited.dateDeTravail);
}

QString askEmplacement(const QString& path)
{
    QString before = path;
    QString now = path;
    const auto contexte = std::make_shared<ContexteEcran>();
    contexte->bind(groupe, 1, before);
    contexte->bind(groupe, 2, now);
    const auto exists = [&] { return require(QFileInfo(now).isFile(), FichierIntrouvable, now); };
    return confirm(LettreEcran::Emplacement, contexte, exists) ? now : QString();
}

} // namespace ravo

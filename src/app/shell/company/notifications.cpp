#include "app/shell/company/notifications.h"

#include "core/database/notifications.h"
#include "core/database/own-format/own_files.h"
#include "core/datamodel/company/company_folders.h"
#include "core/platform/switches.h"
#include "core/runtime/interaction.h"
#include "core/runtime/program.h"
#include "core/session/processings.h"
#include "core/session/records/MAILRES.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/windows/screen_window.h"

#include <QFile>
#include <QScopeGuard>

#include <set>

namespace ravo {
namespace {

constexpr int mailCapacity = 500;
constexpr int byAddressee = 1;

File<MAILRES>& courrier()
{
    static File<MAILRES> file;
    return file;
}

auto holdMail()
{
    SBLOQUER(courrier(), true);
    return qScopeGuard([] { SBLOQUER(courrier(), false); });
}

// The numbers of the files that the user's messages speak of; the messages are deleted.
std::set<int> takeMail()
{
    std::set<int> files;
    if (!courrier())
        return files;
    const auto held = holdMail();
    for (;;) {
        courrier()->MR_Destinataire = currentUserCode();
        if (!found(SCHERCHER(courrier(), byAddressee)))
            return files;
        files.insert(courrier()->MR_Fichier);
        if (!written(SDETRUIRE(courrier())))
            return files;
    }
}

void ProcInformeActionUser(int number, Operation operation, RecordNumber record)
{
    if (!courrier())
        return;
    const QStringList users = PRCI_AutresUtilisateurs();
    const auto held = holdMail();
    for (const QString& user : users) {
        *courrier() = {};
        courrier()->MR_Destinataire = user;
        courrier()->MR_Action = Byte(operation);
        courrier()->MR_Fichier = Byte(number);
        courrier()->MR_Reference = int(record);
        if (!VARINST_CreeAvecExtension(courrier()))
            return bip_erreur();
    }
}

void notifyScreens(const std::set<int>& files)
{
    const std::vector<TMyMDIChild*> open = TMyMDIChild::openScreens();
    const std::vector<QPointer<TMyMDIChild>> screens(open.begin(), open.end());
    for (const int file : files) {
        for (const QPointer<TMyMDIChild>& ecran : screens) {
            if (ecran && !ecran->closed() && ecran->idle())
                ecran->Notification(file);
        }
    }
}

// The files that this workstation has written on a server since the last poll.
std::set<int>& writtenHere()
{
    static std::set<int> files;
    return files;
}

// The records that other screens read are never stale, but the rows that their lists show are.
void PRG_X_SynchroniseEcrans(int, Operation, const RecordFile& file)
{
    writtenHere().insert(file.table().number());
}

// A list is filled again once, however many of its records changed.
void pollChanges()
{
    std::set<int> files = takeMail();
    files.merge(std::exchange(writtenHere(), {}));
    CrochetNotificationMoteur = [&](const RecordChange& change) { files.insert(change.file); };
    pollEngineChanges();
    CrochetNotificationMoteur = {};
    notifyScreens(files);
}

} // namespace

ScreenNotifications::ScreenNotifications()
{
    CrochetModificationFiche = ProcInformeActionUser;
    if (!ParametrePresent(u"/NOSYNCHRO"))
        CrochetApresEcritureSQL = PRG_X_SynchroniseEcrans;
    setListPoll(pollChanges);
}

ScreenNotifications::~ScreenNotifications()
{
    CrochetModificationFiche = {};
    CrochetApresEcritureSQL = {};
    setListPoll(pollEngineChanges);
}

void PRG_X_OuvreFichierCourrier()
{
    const QString name = DonneRepertoireSociete() + PrefixeProgramme() + "MR.SOC";
    if (QFile::exists(name) || opened(SCREERFICHIER(MAILRES::table(), name, mailCapacity)))
        SOUVRIR(courrier(), name);
}

void PRG_X_FermeFichierCourrier()
{
    takeMail();
    SFERMER(courrier());
}

} // namespace ravo

#include "core/workstation/generator_files.h"

#include "core/database/own-format/own_files.h"
#include "core/platform/paths.h"
#include "core/platform/switches.h"
#include "core/runtime/files.h"
#include "core/runtime/interaction.h"
#include "core/runtime/program.h"
#include "core/session/generator_memos.h"
#include "core/session/records/FETATS.h"
#include "core/session/reservations.h"

#include <QDir>

namespace ravo {

std::function<void()> InstalleExemplesGA;
namespace {

constexpr int byName = 2;
constexpr int fonctionFusion = 2500;
constexpr int messageNonFusionnes = 857;

// A list of reports, and the folder that has their files.
struct Delivery {
    QString list;
    QString folder;
    QStringList extensions;
    bool replacesFiles; // even those of a report that the installation already has
};

const Delivery newReports = {"NEW.FGA", "NEWGA/", {".TXT", ".TGA", ".HED", ".FOR"}, false};
const Delivery standardReports = {"ETA30.FGA", "ETA30/", {".TXT", ".TGA", ".FOR"}, true};

bool exists(const QString& name)
{
    return QFile::exists(productPath(name));
}

// The files are in place before the list names the report, and removed only after.
bool takeReport(const Delivery& delivery, const FETATS& report, const File<FETATS>& list)
{
    const QString name = report.ET_Nom.text().trimmed();
    if (!isPlainFileName(name))
        return true;
    *list = report;
    const bool known = found(SCHERCHER(list, byName));
    for (const QString& extension : delivery.extensions) {
        const QString source = delivery.folder + name + extension;
        if ((!known || delivery.replacesFiles) && exists(source) &&
            !VARINST_CopieFichier(source, "GA/" + name + extension))
            return false;
    }
    *list = report;
    if (!known && !VARINST_CreeAvecExtension(list))
        return false;
    for (const QString& extension : delivery.extensions)
        DeleteF(delivery.folder + name + extension);
    return true;
}

bool merge(const Delivery& delivery, bool keepList = false)
{
    if (!exists(delivery.list))
        return true;
    const File<FETATS> delivered;
    const File<FETATS> list;
    if (!opened(SOUVRIR(delivered, delivery.list)) ||
        !opened(SOUVRIR(list, PrefixeProgramme() + ".FGA")) || !QDir().mkpath(productPath("GA")))
        return false;
    for (const FETATS& report : records(delivered, byName)) {
        if (!takeReport(delivery, report, list))
            return false;
    }
    SFERMER(delivered);
    if (!keepList) {
        DeleteF(delivery.list);
        RemoveDir(delivery.folder);
    }
    return true;
}

bool PRGROOT_FusionneETA30()
{
    return merge(standardReports, diagnosticMode());
}

void loadLabels()
{
    if (!exists(PrefixeProgramme() + ".mga"))
        return;
    const File<MEMOSGA> memos = UTILGA_OuvreMemosGA(GenreMemo::Reglages);
    if (!memos)
        return;
    UTILGA_LibellesTable495(*memos);
    if (UTILGA_PositionneMemosGA(memos, GenreMemo::Niveaux))
        UTILGA_LibellesTable30(*memos);
}

} // namespace

bool PRGROOT_FusionneNouveauxFGA()
{
    return merge(newReports);
}

void prepareGeneratorFiles()
{
    if (exists(newReports.list) || exists(standardReports.list)) {
        const Reservation reservation = ReserveFonction(fonctionFusion);
        if (reservation && !(PRGROOT_FusionneNouveauxFGA() && PRGROOT_FusionneETA30()))
            MAIN_AfficheMessage(Boite::Information, messageNonFusionnes);
    }
    loadLabels();
    if (InstalleExemplesGA)
        InstalleExemplesGA();
}

} // namespace ravo

#include "database/company/services.h"

#include "database/company/bases.h"
#include "database/own-format/own_files.h"
#include "platform/paths.h"
#include "platform/switches.h"
#include "runtime/interaction.h"
#include "runtime/texts.h"

#include <QFileInfo>
#include <QStorageInfo>

namespace ravo {

namespace {

TitleDisplay titleDisplay;
std::function<void(int)> notificationHook;

} // namespace

void setTitleDisplay(TitleDisplay display)
{
    titleDisplay = std::move(display);
}

void GSOC_AfficheTitre(const QString& text, bool forCurrentSet)
{
    if (titleDisplay.showInStatusBar)
        titleDisplay.showInStatusBar(text);
    if (!forCurrentSet || !titleDisplay.windowTitle || !titleDisplay.setWindowTitle)
        return;
    const QString separator = " / ";
    const QString title = titleDisplay.windowTitle();
    const QString bare = title.contains(separator) ? title.section(separator, 0, -2) : title;
    const QString company = GSOC_NomBase();
    titleDisplay.setWindowTitle(company.isEmpty() ? bare : bare + separator + company);
}

void GSOC_FixeNotification(std::function<void(int)> hook)
{
    notificationHook = std::move(hook);
}

void GSOC_Notifie(int event)
{
    if (notificationHook)
        notificationHook(event);
}

int ExecuteAvecProgression(int resultWhenEmpty, int count, const QString& label,
                           const std::function<int(int)>& item)
{
    if (count == 0)
        return resultWhenEmpty;
    Progress progress(label, count);
    for (int number = 1; number <= count; ++number) {
        if (const int answer = item(number))
            return answer;
        if (!progress.step() && number < count)
            return progressFailed;
    }
    return 1;
}

bool GSOC_ArgumentPresent(const QString& argument)
{
    return ParametrePresent(argument);
}

qint64 GSOC_TailleFichier(const QString& name)
{
    const QFileInfo file(productPath(name));
    return file.isFile() ? file.size() : -1;
}

QString GSOC_LibelleDossier()
{
    constexpr int companyLabel = 48;
    return LibelleCodeC(companyLabel);
}

DiskSpace GSOC_EspaceLibre(const QString& folder)
{
    const QStorageInfo device(productPath(folder));
    if (!device.isValid())
        return {};
    return {double(device.bytesAvailable()) / 1024, device.blockSize()};
}

qint64 GSOC_TailleSurDisque(const RecordFile& file, int records, int clusterBytes)
{
    const qint64 bytes = qint64(SBLOCSNECESSAIRES(file, records)) * 1024;
    const qint64 cluster = std::max(clusterBytes, 1);
    return (bytes + cluster - 1) / cluster * cluster / 1000;
}

} // namespace ravo

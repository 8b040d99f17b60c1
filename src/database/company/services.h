// Small services around the open company: its title, long runs, and room on the disk.
#pragma once

#include <QString>

#include <functional>

namespace ravo {

class RecordFile;

// Filled by the shell once there is a main window.
struct TitleDisplay {
    std::function<void(const QString& text)> showInStatusBar;
    std::function<QString()> windowTitle;
    std::function<void(const QString& title)> setWindowTitle;
};
void setTitleDisplay(TitleDisplay display);
// For the current set, the window title also gains or loses " / " and the company's file name.
void GSOC_AfficheTitre(const QString& text, bool forCurrentSet);

void GSOC_FixeNotification(std::function<void(int)> hook);
void GSOC_Notifie(int event);

// Calls `item` with 1, 2... while it answers 0, and shows the progress. Answers the first other
// value, 1 when all the items ran, and progressFailed when the user stopped the run.
inline constexpr int progressFailed = 2;
int ExecuteAvecProgression(int resultWhenEmpty, int count, const QString& label,
                           const std::function<int(int number)>& item);

bool GSOC_ArgumentPresent(const QString& argument);
qint64 GSOC_TailleFichier(const QString& name); // -1 when there is no such file
QString GSOC_LibelleDossier();

struct DiskSpace {
    double freeKiB = 0; // 0 when the device cannot be read
    int clusterBytes = 0;
};
DiskSpace GSOC_EspaceLibre(const QString& folder);
// In thousands of bytes, for an own-format file of that many records.
qint64 GSOC_TailleSurDisque(const RecordFile& file, int records, int clusterBytes);

} // namespace ravo

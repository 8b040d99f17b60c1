// What the main window is told of the open company: its title, and its events.
#pragma once

#include <QString>

#include <functional>

namespace ravo {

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

// Called before the open company leaves its server, for whoever has a session of his own there.
void GSOC_FixeFinConnexion(std::function<void()> hook);
void GSOC_AnnonceFinConnexion();

QString GSOC_LibelleDossier();

} // namespace ravo

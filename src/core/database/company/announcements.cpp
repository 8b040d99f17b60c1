#include "core/database/company/announcements.h"

#include "core/database/company/bases.h"
#include "core/runtime/texts.h"

namespace ravo {

namespace {

TitleDisplay titleDisplay;
std::function<void(int)> notificationHook;
std::function<void()> disconnectionHook;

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

void GSOC_FixeFinConnexion(std::function<void()> hook)
{
    disconnectionHook = std::move(hook);
}

void GSOC_AnnonceFinConnexion()
{
    if (disconnectionHook)
        disconnectionHook();
}

QString GSOC_LibelleDossier()
{
    constexpr int companyLabel = 48;
    return LibelleCodeC(companyLabel);
}

} // namespace ravo

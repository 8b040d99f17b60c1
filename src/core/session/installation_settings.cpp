#include "core/session/installation_settings.h"

#include "core/platform/paths.h"
#include "core/runtime/program.h"

#include <QSettings>

namespace ravo {
namespace {

const QString cleAssistant = "Accueil/Assistant";
const QString clePortail = "Accueil/Portail";
const QString valeurUtilisateur = "utilisateur";

QString settingsFile()
{
    return productPath(PrefixeProgramme() + ".INI");
}

} // namespace

AssistantAccueil assistantDeLInstallation()
{
    const QSettings settings(settingsFile(), QSettings::IniFormat);
    return settings.value(cleAssistant).toString() == valeurUtilisateur
               ? AssistantAccueil::Utilisateur
               : AssistantAccueil::Demarrage;
}

bool modePortail()
{
    return QSettings(settingsFile(), QSettings::IniFormat).value(clePortail, false).toBool();
}

bool setModePortail(bool portail)
{
    QSettings settings(settingsFile(), QSettings::IniFormat);
    settings.setValue(clePortail, portail);
    settings.sync();
    return settings.status() == QSettings::NoError;
}

QString adresseWebDuPortail()
{
    return QSettings(settingsFile(), QSettings::IniFormat).value("Accueil/AdresseWeb").toString();
}

bool setAssistantDeLInstallation(AssistantAccueil assistant)
{
    QSettings settings(settingsFile(), QSettings::IniFormat);
    settings.setValue(cleAssistant,
                      assistant == AssistantAccueil::Utilisateur ? valeurUtilisateur : "demarrage");
    settings.sync();
    return settings.status() == QSettings::NoError;
}

} // namespace ravo

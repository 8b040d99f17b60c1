// The user's two settings files, and the interface settings that the first one holds.
#pragma once

#include <QSettings>
#include <QString>

namespace ravo {

// Section "DEFINE_CONFIGURATION".
struct InterfaceSettings {
    int SauveConfig = 1;
    int EcranPerso = 0; // the user may hide, move and rename fields
    int PopupChamp = 0; // a right click on a field offers it
    int BitMapBouton = 0;
    int LargeBitmap = 0;
    int AjustementTop = 0; // of printed pages, in twips
    int AjustementLeft = 0;
    int DelayReaffichageListe = 5000; // milliseconds
    QString RepertoireTravail;
    int DatesAvecAnneeSur4 = 0;
    int AlphabetOccidental = 1;
    int ArbreSalaries = 1;
    int ArbreRubriques = 1;
    int ImageFond = 0;
    int AfficheEtiquette = 1;
    int ArbreConstantes = 1;
    int ControleSIRET = 1;
    QString UrlWorkflow;
    int ZoneNotificationActive = 0;
    int ArbreQuestions = 1;
};

InterfaceSettings& interfaceSettings();

// Window placements, list layouts and the settings above.
QSettings& configurationFile();
// What the user changed in the screens: fields, splitters, tab names.
QSettings& screenSettingsFile();

// At login. With a work folder set, the program works on copies of the two files kept there.
// Before it, and after EcritConfiguration, settings live in temporary files.
void LitConfiguration(const QString& configurationPath, const QString& screenSettingsPath);
// At the end of the session: writes the settings and puts the working copies back.
void EcritConfiguration();

} // namespace ravo

#include "app/shell/tools/preferences.h"

#include "app/shell/home/alert_icon.h"
#include "app/shell/root/root_screens.h"
#include "core/database/company/bases.h"
#include "core/forms/user_settings.h"
#include "core/platform/paths.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/commands.h"
#include "toolkit/windows/open_screen.h"

#include <QApplication>
#include <QDir>
#include <QFontDialog>

namespace ravo {
namespace {

constexpr int groupe = 200;
constexpr int commandeOk = 1;
constexpr int shortestDelay = 5; // seconds
constexpr double twipsPerTenthOfMillimetre = 1440.0 / 254;
constexpr int accesLocal = 1;
constexpr int accesSQL = 5;
enum Texte { RepertoireImpossible = 1001, TitreErreur = 1002 };

// Those that this screen changes.
auto valuesOf(const InterfaceSettings& s)
{
    return std::tuple(s.EcranPerso, s.PopupChamp, s.BitMapBouton, s.LargeBitmap, s.AjustementTop,
                      s.AjustementLeft, s.DelayReaffichageListe, s.RepertoireTravail,
                      s.DatesAvecAnneeSur4, s.AlphabetOccidental, s.ImageFond, s.AfficheEtiquette,
                      s.ControleSIRET, s.ZoneNotificationActive);
}

class TOptionsProduit : public ContexteEcran {
public:
    TOptionsProduit()
    {
        bind(groupe, 2014, edited_.EcranPerso);
        bind(groupe, 2015, edited_.PopupChamp);
        bind(groupe, 2016, edited_.BitMapBouton);
        bind(groupe, 2017, edited_.LargeBitmap);
        bind(groupe, 2019, haut_);
        bind(groupe, 2020, gauche_);
        bind(groupe, 2021, delai_);
        bind(groupe, 2022, repertoire_);
        bind(groupe, 2024, edited_.DatesAvecAnneeSur4);
        bind(groupe, 2025, edited_.AlphabetOccidental);
        bind(groupe, 2026, edited_.ImageFond);
        bind(groupe, 2027, edited_.AfficheEtiquette);
        bind(groupe, 2028, edited_.ControleSIRET);
        bind(groupe, 2030, edited_.ZoneNotificationActive);
        bind(groupe, 2031, acces_);
        visibleIf(FieldKey::value(edited_.ZoneNotificationActive),
                  [] { return findCommand(CommandeMesAlertes) != nullptr; });
    }

    // False when nothing changed.
    bool apply()
    {
        edited_.SauveConfig = 1;
        edited_.AjustementTop = qRound(haut_ * twipsPerTenthOfMillimetre);
        edited_.AjustementLeft = qRound(gauche_ * twipsPerTenthOfMillimetre);
        if (delai_ >= shortestDelay)
            edited_.DelayReaffichageListe = delai_ * 1000;
        applyWorkFolder();
        return valuesOf(std::exchange(interfaceSettings(), edited_)) != valuesOf(edited_);
    }

private:
    void applyWorkFolder()
    {
        if (repertoire_.trimmed().isEmpty())
            return edited_.RepertoireTravail.clear();
        const QString folder = withFinalSlash(productPath(repertoire_.trimmed()));
        if (QDir().mkpath(folder) && QFileInfo(folder).isWritable())
            edited_.RepertoireTravail = folder;
        else
            interaction().showError(
                DonneTexte(TitreErreur, "Préférence erreur"),
                DonneTexte(RepertoireImpossible, "Impossible de créer ce répertoire"));
    }

    InterfaceSettings edited_ = interfaceSettings();
    int haut_ = qRound(edited_.AjustementTop / twipsPerTenthOfMillimetre);
    int gauche_ = qRound(edited_.AjustementLeft / twipsPerTenthOfMillimetre);
    int delai_ = edited_.DelayReaffichageListe / 1000;
    QString repertoire_ = edited_.RepertoireTravail;
    QString acces_ = GSOC_ModeAcces() == accesLocal ? "Local"
                     : GSOC_ModeAcces() == accesSQL ? "Accès SQL Server"
                                                    : "Aucune société ouverte";
};

// It lasts until the program ends.
void ChoisitPolice(const char* controls)
{
    bool chosen = false;
    const QFont font =
        QFontDialog::getFont(&chosen, QApplication::font(controls), QApplication::activeWindow());
    if (chosen)
        QApplication::setFont(font, controls);
}

} // namespace

void registerFontCommands()
{
    for (int numero = 646; const char* controls : {"QLineEdit", "QLabel", "QComboBox"})
        registerCommand(
            {.numero = numero++, .besoin = Besoin::Rien, .portee = Portee::Aucune, .run = [=] {
                 ChoisitPolice(controls);
             }});
}

void PRG_X_OuvrePreferences()
{
    const auto options = std::make_shared<TOptionsProduit>();
    if (OuvreEcran(EcranPreferences, options) == commandeOk && options->apply())
        MAIN_AfficheBoite(
            Boite::Information,
            "Ces changements seront pris en compte à la prochaine ouverture de Ravo.");
}

} // namespace ravo

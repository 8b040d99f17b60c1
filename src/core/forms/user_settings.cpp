#include "core/forms/user_settings.h"

#include "core/platform/staged_file.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"

#include <QDir>
#include <QFile>
#include <QTemporaryFile>

#include <memory>

namespace ravo {

namespace {

using S = InterfaceSettings;

const QString section = "DEFINE_CONFIGURATION/";

constexpr std::pair<const char*, int S::*> numberKeys[] = {
    {"SauveConfig", &S::SauveConfig},
    {"EcranPerso", &S::EcranPerso},
    {"PopupChamp", &S::PopupChamp},
    {"BitMapBouton", &S::BitMapBouton},
    {"LargeBitMap", &S::LargeBitmap},
    {"AjustementTop", &S::AjustementTop},
    {"AjustementLeft", &S::AjustementLeft},
    {"DelayReaffichageListe", &S::DelayReaffichageListe},
    {"DatesAvecAnneeSur4", &S::DatesAvecAnneeSur4},
    {"AlphabetOccidental", &S::AlphabetOccidental},
    {"Arbre Salariés", &S::ArbreSalaries},
    {"Arbre Rubriques", &S::ArbreRubriques},
    {"ImageFond", &S::ImageFond},
    {"AfficheEtiquette", &S::AfficheEtiquette},
    {"Arbre Constantes", &S::ArbreConstantes},
    {"Controle SIRET", &S::ControleSIRET},
    {"ZoneNotificationActive", &S::ZoneNotificationActive},
    {"Arbre Questions", &S::ArbreQuestions},
};

constexpr std::pair<const char*, QString S::*> textKeys[] = {
    {"RepertoireTravail", &S::RepertoireTravail},
    {"Url Workflow", &S::UrlWorkflow},
};

bool replaceWithCopy(const QString& source, const QString& target)
{
    QFile from(source);
    return from.open(QIODevice::ReadOnly) && StagedFile(target, from.readAll()).publish();
}

class SettingsFile {
public:
    QSettings& settings()
    {
        if (!settings_) {
            scratch_ = std::make_unique<QTemporaryFile>();
            scratch_->open();
            use(scratch_->fileName());
        }
        return *settings_;
    }

    void open(const QString& path)
    {
        close();
        use(path);
    }

    // A folder that cannot take the copy leaves the file where it is.
    void workIn(const QString& folder)
    {
        const QFileInfo home(settings().fileName());
        const QFileInfo copy(QDir(folder), home.fileName());
        if (copy == home || !replaceWithCopy(home.filePath(), copy.filePath()))
            return;
        home_ = home.filePath();
        use(copy.filePath());
    }

    // False when something of it could not be written.
    bool close()
    {
        bool written = true;
        const QString path = settings_ ? settings_->fileName() : QString();
        if (settings_) {
            settings_->sync();
            written = scratch_ || settings_->status() != QSettings::AccessError;
        }
        settings_.reset();
        scratch_.reset();
        if (!home_.isEmpty()) {
            const bool back = replaceWithCopy(path, home_);
            if (back)
                QFile::remove(path);
            written &= back;
        }
        home_.clear();
        return written;
    }

private:
    void use(const QString& path)
    {
        settings_ = std::make_unique<QSettings>(path, QSettings::IniFormat);
    }

    std::unique_ptr<QTemporaryFile> scratch_;
    std::unique_ptr<QSettings> settings_;
    QString home_;
};

SettingsFile configuration;
SettingsFile screens;
InterfaceSettings current;

} // namespace

InterfaceSettings& interfaceSettings()
{
    return current;
}

QSettings& configurationFile()
{
    return configuration.settings();
}

QSettings& screenSettingsFile()
{
    return screens.settings();
}

void LitConfiguration(const QString& configurationPath, const QString& screenSettingsPath)
{
    configuration.open(configurationPath);
    screens.open(screenSettingsPath);

    current = {};
    for (const auto& [key, member] : numberKeys) {
        bool isNumber = false;
        const int value = configurationFile().value(section + key).toInt(&isNumber);
        if (isNumber)
            current.*member = value;
    }
    for (const auto& [key, member] : textKeys) {
        const QString value = configurationFile().value(section + key).toString();
        bool isNumber = false;
        value.toInt(&isNumber);
        if (!isNumber)
            current.*member = value;
    }

    if (!current.RepertoireTravail.isEmpty()) {
        configuration.workIn(current.RepertoireTravail);
        screens.workIn(current.RepertoireTravail);
    }
}

void EcritConfiguration()
{
    if (current.SauveConfig == 1) {
        for (const auto& [key, member] : numberKeys)
            configurationFile().setValue(section + key, current.*member);
        for (const auto& [key, member] : textKeys)
            configurationFile().setValue(section + key, current.*member);
    }
    const bool first = configuration.close();
    const bool second = screens.close();
    if (!first || !second)
        MAIN_AfficheBoite(Boite::Information, programText(u"REGLAG"));
    current = {};
}

} // namespace ravo

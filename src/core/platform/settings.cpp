#include "core/platform/settings.h"

namespace ravo {
namespace {

QSettings registry()
{
    return QSettings(QSettings::IniFormat, QSettings::UserScope, "Ravo", "registry");
}

// Registry names ignore case.
QString settingName(const QString& key, const QString& name)
{
    return (key + '/' + (name.isEmpty() ? "default" : name)).toLower();
}

} // namespace

QSettings userSettings()
{
    return QSettings(QSettings::IniFormat, QSettings::UserScope, "Ravo", "Ravo32");
}

QString OREGISTR_LitValeur(const QString& key, const QString& name)
{
    if (key.isEmpty())
        return {};
    QString value = registry().value(settingName(key, name)).toString();
    value = value.mid(value.startsWith('"') ? 1 : 0).section('"', 0, 0);
    while (value.endsWith(' '))
        value.chop(1);
    return value;
}

void OREGISTR_EcritValeur(const QString& key, const QString& name, const QString& value)
{
    if (!key.isEmpty())
        registry().setValue(settingName(key, name), value);
}

void OREGISTR_SupprimeValeur(const QString& key, const QString& name)
{
    if (!key.isEmpty())
        registry().remove(settingName(key, name));
}

void OREGISTR_SupprimeCle(const QString& key)
{
    if (!key.isEmpty())
        registry().remove(key.toLower());
}

} // namespace ravo

// The user's settings: interface preferences and layouts, and the program's registry values.
#pragma once

#include <QSettings>
#include <QString>

namespace ravo {

// The program's INI file.
QSettings userSettings();

// Values under a key such as "Software\Kelm\Brevane"; an empty name is the key's default value.
// A read also sees the values set for the whole machine, and gives a quoted value without its
// quotes.
QString OREGISTR_LitValeur(const QString& key, const QString& name);
void OREGISTR_EcritValeur(const QString& key, const QString& name, const QString& value);
void OREGISTR_SupprimeValeur(const QString& key, const QString& name);
void OREGISTR_SupprimeCle(const QString& key);

} // namespace ravo

// The check digits of French identifiers: a person's NIR, a company's SIREN and SIRET.
#pragma once

#include <QString>

namespace ravo {

// Whether `cle` is the key of the NIR. One of fewer than 13 characters passes unchecked.
bool PRG_X_VerifieCleNIR(const QString& nir, const QString& cle);

// Gives `cle` the two digits of the right key. The answer is no verdict: it only says whether that
// key is "97", as it is for a short NIR.
bool PRG_X_CalculeCleNIR(const QString& nir, QString& cle);

// Both accept anything when the user has turned the check off in his preferences.
bool PRG_X_SIRENValide(const QString& siren);
bool PRG_X_SIRETValide(const QString& siret);

// Warns of a SIRET that is neither blank nor valid; `libelle` says whose it is.
void PRG_X_ControleSIRET(const QString& siret, const QString& libelle);

} // namespace ravo

// Alerts: a definition (F_ALRT) says what to recall, to whom and when; each employee whose date
// comes near then has an alert of his own (F_ALRTDETAIL), until somebody has done what it asks.
#pragma once

#include "core/database/record_file.h"
#include "core/datamodel/records/F_ALRT.h"
#include "core/datamodel/records/F_ALRTDETAIL.h"
#include "core/datamodel/records/F_SAL.h"

#include <QStringList>

namespace ravo {

// AL_Etat
constexpr Byte DefinitionAlerte = 2;
// AL_UserDestinataire of an alert for everybody.
constexpr char ToutUtilisateur[] = "*";

// AL_TypeDAlerte
enum TypeAlerte {
    AlerteADate = 0,   // on AL_DateDebut
    AlerteCalculee = 1 // AL_Decalage days after the date that AL_DateDebutCst gives each employee
};

// ALD_Etat
enum EtatAlerte { AlerteNouvelle = 0, AlerteVue, AlerteFaite };

// Creates the alerts that have come near or passed, once for each date, and takes back those whose
// date has moved. A definition is worked out once a day. False when something could not be written;
// what was done before stays.
[[nodiscard]] bool generateAlertes();

// Inside the caller's transaction.
[[nodiscard]] bool deleteAlertesDe(int definition);

// Those of the current user that are not done, about the employees whom he may see, or about one.
struct AlerteOuverte {
    F_ALRT definition;
    F_ALRTDETAIL detail;
    F_SAL salarie;
};
std::vector<AlerteOuverte> alertesOuvertes(const ShortString<10>& matricule = {});
// How many of them he has never seen.
int nombreAlertesNouvelles();
// The same, as matricules.
QStringList salariesEnAlerte();

// False when it is no longer there, or refused.
[[nodiscard]] bool changeEtatAlerte(const F_ALRTDETAIL& alerte, EtatAlerte etat);

} // namespace ravo

// The system file "<program>.SYS": one record that marks the product folder and keeps the
// installation's version, its data folder and the last company.
#pragma once

#include "core/runtime/stored_types.h"

namespace ravo {

struct EnregistrementSysteme {
    UInt16 carried1;
    FixedText<6> version;
    UInt32 carried2;
    Day dateDeTravail; // the one that the user chose; none while he works on today
    UInt16 numeroSocieteMaximal;
    UInt16 modeInstallation;
    UInt16 carried3;
    Byte reserved1[22] = {};
    ShortString<80> repertoireDonnees;
    ShortString<4> derniereSociete;
    Byte reserved2[20] = {};
};
static_assert(sizeof(EnregistrementSysteme) == 148);

// The working date, the data folder and the last company, as the run changes them.
EnregistrementSysteme& enregistrementSysteme();

// The date that the user works on: today, also once midnight has passed, unless he chose another.
DayNumber DonneDateDeTravail();
void choisitDateDeTravail(DayNumber date);

QString nomFichierSysteme();

// A failure of either is fatal. Reading first extends a file of the older, 28-byte form.
EnregistrementSysteme LitEnregistrementSysteme();
void EcritEnregistrementSysteme(const EnregistrementSysteme& record);

} // namespace ravo

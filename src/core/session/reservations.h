// The reservations that keep users from getting in each other's way. Each names a function and the
// other users' functions that make it wait. A reservation lasts as long as the object answered:
//
//     const Reservation reservation = ReserveTraitementListe(2000);
//     if (!reservation)
//         return;     // the user gave up waiting
#pragma once

#include "core/session/processings.h"

namespace ravo {

class FileOwner;

// 2000, 2001, 2250, 2251, 2252, 2530 and 2531, each with its own list of conflicts.
Reservation ReserveTraitementListe(int numero);
// 2200 to 2232, which conflict in pairs.
Reservation ReserveTraitement(int numero);
// 2509, 2510, 2532 and 2534.
Reservation ReserveTraitementCompatible(int numero);
Reservation ReserveTraitement2007();
Reservation ReserveTraitement2024();

// Waits for the same function.
Reservation ReserveFonction(int numero);
// Waits for the calculation and the printing of payslips.
Reservation ReserveFonctionSansExclusif(int numero);
// Waits for 266 and 276, even the user's own.
Reservation ReserveTraitementHors266Et276(int numero);
// Waits for the same function in this company, with the company closed meanwhile.
Reservation ReserveFonctionDossier(int numero);

// For as long as payments, or what is booked, are read again, written and noted: never while the
// user thinks.
Reservation ReserveSorties();

// For the current record of the file that goes with the function (2013 to 2026).
Reservation ReserveFiche(const FileOwner& owner, int numero);
// For the current employee.
Reservation ReserveFonctionEnregistrement(const FileOwner& owner, int numero);

Reservation ReserveProgrammeExclusif();
Reservation ReserveSocieteExclusive();

// These three never wait.
Reservation TesteProgrammeExclusif();
Reservation EnregistreTraitement2533();
Reservation ReserveTraitement2009();

} // namespace ravo

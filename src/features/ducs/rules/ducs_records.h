// The stored declarations. A header owns the lines that share its seven key fields, and the head
// counts of the establishments that it gathers.
#pragma once

#include "core/datamodel/records/F_DUCS1.h"
#include "core/datamodel/records/F_DUCS1EFF.h"
#include "core/datamodel/records/F_DUCS2.h"
#include "core/runtime/stored_types.h"

#include <functional>
#include <optional>
#include <vector>

namespace ravo {

// Gives a line the key fields of its header.
void attachLigne(F_DUCS2& ligne, const F_DUCS1& entete);
bool isLigneDe(const F_DUCS2& ligne, const F_DUCS1& entete);

// In the order of their key.
std::vector<F_DUCS2> lignesDUCS(const F_DUCS1& entete);
std::vector<F_DUCS1EFF> effectifsDUCS(const F_DUCS1& entete);
// Signed as stored.
double DUCS_E_SommeLignes(const std::vector<F_DUCS2>& lignes);
double sommeDesLignes(const F_DUCS1& entete);
double montantDemande(const F_DUCS1& entete); // ducs_payments.h
// Whether two states of a declaration say and ask for the same, whatever else was noted in them.
bool memesMontants(const F_DUCS1& a, const std::vector<F_DUCS2>& lignesDeA, const F_DUCS1& b,
                   const std::vector<F_DUCS2>& lignesDeB);
// The header with the same key, as stored.
std::optional<F_DUCS1> findDUCS(const F_DUCS1& entete);

// The four below write inside the caller's transaction.
[[nodiscard]] bool DUCS_E_SupprimeLignes(const F_DUCS1& entete, bool avecEffectifs = true);
[[nodiscard]] bool deleteDUCS(const F_DUCS1& entete);
// Creates the header, or rewrites the one that has its key, and puts these lines and head counts in
// the place of its own. `entete` is then as stored.
[[nodiscard]] bool writeDUCS(F_DUCS1& entete, const std::vector<F_DUCS2>& lignes,
                             const std::vector<F_DUCS1EFF>& effectifs = {});

// Puts these lines and head counts in the place of those of a stored header.
[[nodiscard]] bool writeCorpsDUCS(const F_DUCS1& entete, const std::vector<F_DUCS2>& lignes,
                                  const std::vector<F_DUCS1EFF>& effectifs);

// They have left the program: a computation no longer replaces them by itself.
[[nodiscard]] bool markTransmises(const std::vector<F_DUCS1>& entetes);
// They are on paper: the same, unless it makes them again as they were printed. The form of one
// that goes in a file is a copy, which the fund does not have.
[[nodiscard]] bool markImprimees(const std::vector<F_DUCS1>& entetes);
// Whether its last form still says what it asks for.
bool estImprimeeAinsi(const F_DUCS1& entete);

// Those whose period has ended by that day, without the last ones of each fund: they tell which
// period comes next.
std::vector<F_DUCS1> declarationsAPurger(DayNumber limite);
// Deletes them, all or nothing. Answers how many.
std::optional<int> purgeDUCS(DayNumber limite);

// Writes a copy of the lines of `modele` under `copie`, a new header, with what it then owes.
[[nodiscard]] bool dupliqueDUCS(const F_DUCS1& modele, F_DUCS1& copie);

} // namespace ravo

// Files opened by small numbers, for the formats and parameter blocks that carry one. Code that can
// own a SystemFile should. Outcomes are in ResultatFichier(); a number that is not open does
// nothing.
//
// File names lose their blanks here, so "MON ETAT.SPO" is created and found as "MONETAT.SPO".
#pragma once

#include "core/runtime/files.h"

namespace ravo {

constexpr int TailleTableHandles = 150;

// Each answers a number from 1, or 0 on failure.
int DISQUE_Ouvre(const QString& name);
int DISQUE_OuvreLecture(const QString& name);
// Keeps the blanks, and takes a relative name in the current folder.
int DISQUE_OuvreNomExact(const QString& name);
bool DISQUE_Ferme(int number);

qint64 DISQUE_Lit(int number, void* buffer, qint64 count);
bool DISQUE_Ecrit(int number, const void* buffer, qint64 count);
bool DISQUE_Positionne(int number, qint64 offset);
qint64 DISQUE_Position(int number);
// Leaves the position at the end.
qint64 DISQUE_Taille(int number);
bool DISQUE_Valide(int number);
QString DISQUE_NomFichier(int number);

bool DISQUE_Verrouille(int number, qint64 offset, qint64 length);
bool DISQUE_Deverrouille(int number, qint64 offset, qint64 length);
// Whether nobody else holds the file's first byte.
bool DISQUE_TestVerrou(int number);

bool DISQUE_Cree(const QString& name);
bool DISQUE_Detruit(const QString& name);
bool DISQUE_Renomme(const QString& from, const QString& to, bool replace);

} // namespace ravo

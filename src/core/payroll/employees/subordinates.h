// Who reports to whom.
#pragma once

#include "core/database/dictionary.h"

#include <QStringList>

#include <set>

namespace ravo {

// F_SAL records.
using Subordonnes = std::set<RecordNumber>;

Subordonnes subordonnesDe(const QString& superieur);

// The code of that employee, then that of his superior, and so on up to the top or round a loop.
QStringList ligneHierarchique(const QString& matricule);

enum class IssueSubordonnes { Ecrits, Verrouille, Echec };

// Gives `ajoutes` that superior and takes him from `retires`; each keeps the one he had before in
// the history of his post. All of it or none.
[[nodiscard]] IssueSubordonnes
changeSubordonnes(const QString& superieur, const Subordonnes& ajoutes, const Subordonnes& retires);

} // namespace ravo

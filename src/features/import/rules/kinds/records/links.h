// The columns that name a record of another file, by the number of their check.
#pragma once

#include "features/import/rules/kinds/records/lookups.h"

#include <array>

namespace ravo {

// The employee whom a record hangs on. An answer may be the company's.
inline constexpr int salarieDUneReponse = 1089;
inline constexpr std::array salarieDUneFiche{38, 40, 1121, 1123, 1132};

struct Lien {
    std::vector<int> controles;
    Recherche recherche;
    int erreur;
    bool vide = false; // an unknown code is told and left out; otherwise it refuses the line
};
const std::vector<Lien>& liens();
bool estUnLien(int controle);
bool estUnSalarie(int controle);
// Whether it checks the number of a child, a licence..., which may be left out.
bool estUnNumeroDAnnexe(int controle);

// What such a column names, a key among others: a skill of an employee, the session that he takes
// part in. Null for any other.
const Recherche* ficheNommee(int controle);

} // namespace ravo

// The folders beside the open company's base, and what each user keeps there.
#pragma once

#include "core/runtime/stored_types.h"

#include <array>

namespace ravo {

struct TDescripteurBase;

// "DEMO.SOCIETE/" and "DEMO.DUPLICATA/" beside "DEMO.RVB", created when missing. Empty when no
// company is open.
QString DonneRepertoireSociete(const TDescripteurBase* set = nullptr);
QString DonneRepertoireDuplicata();
QString DonneNomBaseSansExtension(const TDescripteurBase* set = nullptr);

// The screens give these bytes their meaning.
struct TParametresUtilisateurSociete {
    std::array<Byte, 24> bloc{};
    UInt16 reglage;
};
extern TParametresUtilisateurSociete ParametresUtilisateurSociete;

// The file is "DATASSOC.<user>" in the company's folder. Reading creates it when it is missing, and
// then answers false and zeros; writing needs it to exist.
bool LitParametresUtilisateurSociete();
bool EcritParametresUtilisateurSociete();

} // namespace ravo

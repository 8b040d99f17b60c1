// Each user's files in the product folder: his rights, "UTIL/<code>.CFD", and his display
// settings, "UTIL/<code>.DAT". The administrator's code is blank, and "___" in file names.
#pragma once

#include "core/runtime/stored_types.h"
#include "core/session/rights.h"

#include <array>
#include <optional>

namespace ravo {

// Another user's rights, in line with the function list; nothing when he has no file.
std::optional<RightsTable> readRights(const QString& code);
[[nodiscard]] bool writeRights(const QString& code, const RightsTable& table);
void deleteRightsFiles(const QString& code);

// Everything for the administrator; for anybody else, only the opening of a company.
[[nodiscard]] bool UFILED_CreeDroitsDefaut(const QString& code);
[[nodiscard]] bool UFILED_CopieDroits(const QString& model, const QString& code);

// Drops the functions that are no longer listed, and adds the new ones.
void UFILED_MAJFonctions(const QString& code, RightsTable& table);

// Whether the folder of the rights can hold a file.
bool UFILED_CreeFichierEssai(const QString& extension);

struct ReglagesUtilisateur {
    std::array<Byte, 104> codes1{};
    std::array<Byte, 38> affichage{};
    std::array<Byte, 104> codes2{};
};
ReglagesUtilisateur& reglagesUtilisateur();

// Each list of codes has 26 entries of 4 bytes, and is active when the first is not empty.
using CodesUtilisateur = std::array<Byte, 104>;
bool UTILGA_DansListe(const ShortString<3>& code, const CodesUtilisateur& liste);

inline bool UTILGA_DansListeDroits1(const ShortString<3>& code)
{
    return UTILGA_DansListe(code, reglagesUtilisateur().codes1);
}
inline bool UTILGA_DansListeDroits2(const ShortString<3>& code)
{
    return UTILGA_DansListe(code, reglagesUtilisateur().codes2);
}

// At login: fills currentRights() and reglagesUtilisateur().
[[nodiscard]] bool UFILED_ChargeDroitsUtilisateur(const QString& code);

// At exit: keeps the settings. The rights are not written back, or the user would undo what the
// administrator changed meanwhile.
bool UFILED_EnregistreDroitsUtilisateur();

} // namespace ravo

// Posts and job types: who holds a post, what still refers to one, its skill lines and a series of
// posts that are alike.
#pragma once

#include "core/datamodel/records/F_HST_POSTE.h"
#include "core/datamodel/records/F_POSTE.h"
#include "core/payroll/staff/skill_lines.h"

#include <array>

namespace ravo {

struct F_RENSSAL;

// PCC_Type
enum class GenrePoste { EmploiType = 0, Poste = 1 };

// PCC_Statut
namespace StatutPoste {
constexpr int Pourvu = 0, APourvoir = 1, Gele = 2;
} // namespace StatutPoste

inline GenrePoste genreDe(const F_POSTE& poste)
{
    return GenrePoste(poste.PCC_Type);
}

// None when there is no such code, or while it is only reserved.
std::optional<F_POSTE> readPoste(GenrePoste genre, const QString& code);
// Those that exist, in the order of their codes.
std::vector<F_POSTE> tousLesPostes(GenrePoste genre);

// A code as the field that types it stores it.
QString codeDePosteComplet(GenrePoste genre, const QString& code);
void definitMasqueDesPostes(GenrePoste genre);

// In the order of the personnel file, without those who have left.
std::vector<F_RENSSAL> titulairesDuPoste(const QString& code);
// Since when nobody holds the post at the end of the payroll month; none while somebody does. One
// that nobody ever held is vacant only when it says so, and since it was created.
std::optional<Day> vacanceDuPoste(const F_POSTE& poste);
// What its holders make of it, unless it was frozen.
Byte etatDuPoste(const F_POSTE& poste);
// The matricule of whoever holds the post above that one, or the nearest above it that has a
// holder.
QString superieurSelonLePoste(const F_POSTE& poste);

// As a row of the history.
struct PosteOccupe {
    F_HST_POSTE periode;
    bool jusquAuDepart = false; // the last one of a stay; that of today ends on DateSansFin
};
// Those that he held in each of his stays, the first one first.
std::vector<PosteOccupe> postesOccupes(const F_RENSSAL& personne);

struct AncienTitulaire {
    F_HST_POSTE periode;
    QString nom;
    bool present = false; // in the company
    // Of the time when he held it.
    QString emploiType;
    QString superieur;
};
// In the order in which they left it.
std::vector<AncienTitulaire> anciensTitulaires(const QString& code);

// The skills that it needs, then its profiles.
std::array<ProprietaireCompetences, 2> exigencesDe(GenrePoste genre, const QString& code);

// The codes of `nombre` more posts: the number that ends `premier` counted up, those that exist
// left out. Fewer when they no longer fit the mask.
std::vector<QString> codesDeLaSerie(const QString& premier, int nombre);
// Copies a post and its lines under these codes, all or none.
[[nodiscard]] bool createSerieDePostes(const F_POSTE& modele, const std::vector<QString>& codes);

} // namespace ravo

// The skills that a post needs, that a course gives or that an employee has, and the profiles of a
// post: lines of F_DESCOMP under one owner. While the owner is edited his lines are added and
// removed at once, with a mark that lasts until he is saved or abandoned; what is typed on a line
// that exists waits for his own save.
#pragma once

#include "core/datamodel/records/F_DESCOMP.h"
#include "core/datamodel/records/F_TABGCC.h"

#include <QString>

#include <vector>

namespace ravo {

// TCC_Type
namespace TableCompetences {
constexpr int Competences = 0;
constexpr int Profils = 1;
} // namespace TableCompetences

// TCC_TypeCompetence; the last one stands for any, in a choice.
namespace GenreDeCompetence {
enum : int { Simple = 0, Langue, Permis, Diplome, Tous };
} // namespace GenreDeCompetence

struct ProprietaireCompetences {
    enum Fiche { Acquises = 0, Requises = 1, ProfilsRequis = 2 };      // CCC_TypeFiche
    enum Entite { TypeEmploi = 0, Poste = 1, Salarie = 2, Stage = 3 }; // CCC_TypeEntite

    Fiche fiche = Acquises;
    Entite entite = Salarie;
    QString code = {};

    int table() const
    {
        return fiche == ProfilsRequis ? TableCompetences::Profils : TableCompetences::Competences;
    }
};

// Those that are not marked deleted, in the order of their codes.
std::vector<F_DESCOMP> competencesDe(const ProprietaireCompetences& proprietaire);
// Leaves out what an edit in progress has added.
std::vector<F_DESCOMP> competencesEnregistrees(const ProprietaireCompetences& proprietaire);

// Each of these is one transaction, and false when it did not happen.

// A line that was marked deleted comes back as it was; a code that is there already is left alone.
// `modele` gives a new line its level, weight and date; the code gives it its comment.
[[nodiscard]] bool addCompetences(const ProprietaireCompetences& proprietaire,
                                  const std::vector<F_TABGCC>& codes, const F_DESCOMP& modele);
// One that is gone meanwhile stays gone.
[[nodiscard]] bool editCompetence(const F_DESCOMP& ligne);
[[nodiscard]] bool removeCompetence(const F_DESCOMP& ligne);
// An employee has the skill that his language, licence or diploma proves, since `obtention` if that
// is known. `marque` is that of a new line.
[[nodiscard]] bool proveCompetence(const QString& matricule, const QString& code, int genre,
                                   DayNumber obtention, Byte marque);

// Confirms what was marked, or undoes it.
[[nodiscard]] bool validateCompetences(const ProprietaireCompetences& proprietaire, bool confirme);
[[nodiscard]] bool deleteCompetences(const ProprietaireCompetences& proprietaire);
// The lines of one owner that another lacks come to him, marked as added.
[[nodiscard]] bool copyCompetences(const ProprietaireCompetences& source,
                                   const ProprietaireCompetences& cible);

// For the fields that hold a code of that table.
void definitMasqueCompetences(int table);
// A code as such a field stores it.
QString codeDeCompetenceComplet(int table, const QString& code);

} // namespace ravo

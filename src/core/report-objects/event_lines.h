// The lines that a list makes of an employee's events: one for each event, one for each of its
// days, or their sums. The lines of a group follow each other.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_GHRSAL.h"

#include <array>
#include <functional>
#include <vector>

namespace ravo {

class DonneesDePaie;
struct F_GHR;

namespace TriEvenements {
enum : Byte {
    ParNature,
    ParGroupe,
    ParEvenement,
    ParAxe, // the first of the four assignments
    DernierAxe = 6,
    ParJour,
    ParNatureEtDate = 11
};
} // namespace TriEvenements

struct ClassementEvenements {
    // The second order, within an assignment: another one, or the number typed with one.
    enum TriSecondaire : Byte { Aucun, Affectation, Numero = 5 };

    Byte tri = TriEvenements::ParEvenement;
    Byte puis = Aucun;
    bool detail = true;      // each event, and not their sums
    bool enColonnes = false; // the natures of a day or of an assignment share its line

    bool parAxe() const { return tri >= TriEvenements::ParAxe && tri <= TriEvenements::DernierAxe; }
    int axe() const { return tri - TriEvenements::ParAxe; }

    QString groupeDe(F_GHRSAL evenement, const F_GHR& nature) const;
    QString libelleDuGroupe(const QString& groupe, const F_GHR* nature) const;
    QString libelleDuSousGroupe(const QString& sousGroupe) const;
    // What unites several assignments, by their second series.
    QString libelleDuRegroupement(const QString& regroupement) const;
    // "Par chantier, puis par atelier"
    QString libelle() const;

private:
    friend class LignesEnOrdre;
    QString sousGroupeDe(F_GHRSAL evenement) const;
    QString regroupementDe(const QString& groupe) const;
};

struct LigneDEvenements {
    static constexpr int nombreDeColonnes = 10;

    const F_GHR* nature = nullptr; // null when several share the line
    F_GHRSAL evenement = {};       // the first of those that it sums
    double valeur = 0;
    std::array<double, nombreDeColonnes> colonnes = {}; // by NE_CumulEdition
    QString regroupement = {}; // its groups follow each other; those that have none are last
    QString groupe = {};
    QString sousGroupe = {};
    bool debutDeSousGroupe = false;
};

// `nature` must know that of each event. The days are those of the period.
std::vector<LigneDEvenements>
lignesDEvenements(DonneesDePaie& donnees,
                  const std::function<const F_GHR*(const ShortString<4>&)>& nature,
                  const std::vector<F_GHRSAL>& evenements, Periode periode,
                  const ClassementEvenements& classement);

} // namespace ravo

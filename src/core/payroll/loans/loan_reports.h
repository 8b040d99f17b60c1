// The reports on loans, worked out as lines ready to print.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/payroll/constants/code_range.h"
#include "core/payroll/instalments/schedule.h"

#include <deque>

namespace ravo {

enum class EtatPrets {
    Liste = 0,
    Preteurs = 1,
    Amortissement = 2,
    Statistiques = 3,
    Endettement = 4,
    Situation = 5,
    Salaries = 6,
    Decisions = 7,
    Echeances = 8,
};

enum class DecisionEditee {
    Report = 0,
    RemboursementPartiel,
    RemboursementTotal,
    Arret,
    Contentieux
};

enum class TriPrets {
    Numero = 1,
    Matricule,
    Type,
    Nom,
    ModeDePaiement,
    Preteur,
    Objet,
    Categorie,
    Departement,
    Etablissement,
    DateDeDecision,
};

struct SelectionPrets {
    EtatPrets etat{};
    DecisionEditee decision{};
    TriPrets tri = TriPrets::Matricule;
    Periode dates;          // of the decision to lend, of the instalments...
    Periode datesDecisions; // of the decisions reported
    IntervalleCodes types, objets, preteurs, categories, departements, etablissements, matricules;
    int premierNumero = 0;
    int dernierNumero = 0; // 0 for no limit
    // Bits 0 and 1: paid out, not paid out; stopped, not stopped. A loan is kept for one of each.
    Byte deblocages = 3;
    Byte arrets = 3;
    // Bits: in the pay run, dormant, outside it, gone.
    Byte salaries = 15;
    Operand baseDeSalaire; // a cumul's constant, against which debts are measured
    bool parObjet = false; // the rows of the statistics
    bool detail = true;    // of a debt: each loan, or its employee alone
};

struct PretSelectionne {
    F_PRET pret;
    QString salarie;
    int numeroSalarie = 0;
    QString categorie, departement, etablissement;
    std::vector<F_AMORTIS> echeances;
};

// What the columns hold; each report fills its own.
enum MontantEtat {
    MontantPrete,
    MontantEcheances,
    MontantInterets,
    MontantTVA,
    MontantIntercalaires,
    MontantAmorti,
    MontantRestant,
    MontantProchaine, // the next instalment
    MontantDecide,
    MontantApresDecision,
    MontantEcarts,
    MontantBase, // of the employee's salary
    NombreDeMontants,
};
using MontantsEtat = std::array<double, NombreDeMontants>;

struct LigneEtatPrets {
    // Also the block of the mask.
    enum Genre { Groupe = 1, Detail, SousTotal, Total };

    Genre genre = Detail;
    QString groupe;
    const PretSelectionne* pret = nullptr;
    F_AMORTIS echeance = {};
    MontantsEtat montants{};
    DayNumber dateAvantReport = 0;
    int prochaine = 0; // instalment, and how many are left
    int restantes = 0;
    QString motif = {};

    double tauxEndettement() const;
};

struct LignesEtatPrets {
    std::deque<PretSelectionne> prets; // what the lines point to
    std::vector<LigneEtatPrets> lignes;
};

// The title of a code of F_TABGRH, or the code itself.
QString intituleDuCode(int type, const ShortString<10>& code);

// Of the employees whose confidentiality lets the user print their loans.
LignesEtatPrets computeEtatPrets(const SelectionPrets& selection);

// The statistics: six columns a page, of which the last one of all is the total.
constexpr int colonnesParPage = 6;
struct LigneStatistiquePrets {
    enum Genre { Titres = 1, Ligne, Totaux };

    Genre genre = Ligne;
    QString code;
    std::array<QString, colonnesParPage> titres;
    std::array<double, colonnesParPage> montants{};
    std::array<double, colonnesParPage> parts{}; // in percent of the row
};
std::vector<LigneStatistiquePrets> computeStatistiquesPrets(const SelectionPrets& selection);

} // namespace ravo

// The sums that a report keeps in memory while it runs.
#pragma once

#include <QString>

#include <map>
#include <vector>

namespace ravo {

// What an amount is. Those from 53 are also the handlers of the cells that print them.
namespace TypeValeur {
constexpr int Cumul = 1;    // the line's number is that of a cumul
constexpr int Element = 53; // the field's number says which: see ColonneRubrique
constexpr int BaseCotisation = 80;
constexpr int Base = 81;
constexpr int MontantSalarial = 82;
constexpr int MontantPatronal = 83;
constexpr int Nombre = 84;
constexpr int Hommes = 85;
constexpr int Femmes = 86;
constexpr int EnLettres = 125; // the employee's amount, in words
constexpr int Premier = 141;   // 141 to 146 are a report's own; the odd ones have running totals
constexpr int Dernier = 146;
} // namespace TypeValeur

// A line of a report: an item, a nature, an indicator. A statement has one for each pair of rates.
struct CleLigne {
    int numero = 0;
    double tauxSalarial = 0;
    double tauxPatronal = 0;

    auto operator<=>(const CleLigne&) const = default;
};

struct CleTotal {
    CleLigne ligne;
    int type = 0;
    int colonne = 0; // tells apart two cells of one type: the number of their field

    auto operator<=>(const CleTotal&) const = default;
};

// The employees who have one code of a criterion; by default, all those of the report.
struct GroupeTotal {
    static constexpr int Edition = 254;

    int critere = Edition;
    QString code = {};

    bool operator<(const GroupeTotal& other) const
    {
        return critere != other.critere ? critere < other.critere : code < other.code;
    }
};

class TotauxEdition {
public:
    void OBJETEDI_CumuleTotal(const GroupeTotal& groupe, const CleTotal& cle, double montant);
    // 0 when nothing was filed.
    double ValeurElement(const GroupeTotal& groupe, const CleTotal& cle) const;
    // The lines of that number under which something was filed, by rates.
    std::vector<CleLigne> lignes(const GroupeTotal& groupe, int numero) const;

    void forget(int critere);
    void clear() { groupes_.clear(); }

private:
    std::map<GroupeTotal, std::map<CleTotal, double>> groupes_;
};

// Three running totals for each column, from 1: the employee's amounts, the employer's, a third.
class TotauxColonnes {
public:
    enum Rang { Salarial = 1, Patronal = 2, Troisieme = 3 };

    void add(int colonne, int rang, double montant) { sums_[3 * colonne + rang] += montant; }
    double operator()(int colonne, int rang) const;
    void clear() { sums_.clear(); }

private:
    std::map<int, double> sums_;
};

// A sum of rounded amounts, less its binary noise.
double sansBruit(double somme);

} // namespace ravo

// One declaration while it is gathered from the payslips: its lines and its head counts, before
// they are rounded and before what others have paid is deducted.
#pragma once

#include "core/datamodel/records/F_DUCS1EFF.h"
#include "features/ducs/rules/computation/payslips.h"
#include "features/ducs/rules/ducs_declared.h"
#include "features/ducs/rules/ducs_lines.h"

namespace ravo {

// What one payslip gives one line.
struct PartDeLigne {
    const F_RUB& rubrique;
    const F_TAB* code;
    QString codeEcrit;
    CotisationDue cotisation;
    bool estTauxAT = false; // an accident line, which declares a rate alone
    int indiceAT = sansIndice;
    int ordreAT = 0;
};

class DeclarationDue {
public:
    DeclarationDue(const PlanDUCS::Partie& partie, bool edi);

    void add(const PaieDUCS& paie, const F_KES& caisse, const PartDeLigne& part);
    // Each accident rate has an order number, which gathers the bases paid at it.
    int ordreDuTauxAT(int indice, double taux);

    const bool edi;
    PlanDUCS::Partie partie;
    F_ETC rattachement;
    std::map<QString, F_DUCS1EFF> effectifs;
    double total = 0;          // of the payslips
    DayNumber premierMois = 0; // its first day: that of the oldest one

    // Payslips owed what it asked for, and owe nothing any more: it is made without a line.
    bool sansDu = false;

    // When most of them were paid, in the last of its months; 0 if they don't say.
    DayNumber jourDePaie() const;
    bool estVide() const { return lignes_.empty() && !sansDu; }
    std::vector<LigneDUCS> lignes() const;

private:
    // Split code, rate index, order, code, commune, nominal flag and rate: as stored lines are
    // ordered.
    using CleLigne = std::tuple<int, int, int, QString, QString, int, double>;

    F_DUCS2 newLigne(const PaieDUCS& paie, const QString& organisme, const PartDeLigne& part,
                     const CleLigne& cle) const;
    void countEmployee(const PaieDUCS& paie, const QString& organisme);

    std::map<CleLigne, LigneDUCS> lignes_;
    std::map<CleLigne, std::set<int>> assures_;
    std::set<int> salaries_;
    std::map<DayNumber, std::map<DayNumber, int>> joursDePaie_; // by month, how many lines
    std::map<int, std::vector<double>> tauxAT_;                 // by rate index
};

} // namespace ravo

// All that one employee was paid over a period, read in one go: his closed payslips and the open
// one. history_sums.h gives the same sums one at a time.
#pragma once

#include "core/database/file_set.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/payroll/constants/formulas.h"
#include "core/payroll/constants/history_sums.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/report-objects/report_totals.h"

namespace ravo {

struct ValeursRubrique {
    double& operator[](Element element) { return values[std::size_t(element)]; }
    double operator[](Element element) const { return values[std::size_t(element)]; }

    std::array<double, std::size_t(Element::BaseCotisation) + 1> values{};
};

class RubriquesPayees {
public:
    // One line for each item and pair of rates. Amounts have no sign, as on a payslip's lines.
    const std::map<CleLigne, ValeursRubrique>& lignes() const { return lignes_; }
    // `colonne` is an Element or a ColonneRubrique. Rates are not added: the highest is given.
    double valeur(int rubrique, int colonne) const;

    // On how many payslips it has a value.
    int bulletins(int rubrique) const;

    void add(int rubrique, const ValeursRubrique& valeurs);

private:
    std::map<CleLigne, ValeursRubrique> lignes_;
    std::map<int, int> bulletins_;
};

using CumulsPayes = std::map<int, double>;

struct PaieDuBulletin {
    F_HAFF bulletin; // where he was paid; the open one is dated DateSansFin
    RubriquesPayees rubriques;
    CumulsPayes cumuls;
};

// It has its own files: those of the report do not move.
class LecteurDePaie {
public:
    RubriquesPayees rubriques(const F_SAL& salarie, const DemandeCumul& demande);
    CumulsPayes cumuls(const F_SAL& salarie, const DemandeCumul& demande);
    // The same for a reader: a departure that settles his leave takes off what all his months had
    // earned, and leaves nothing rather than less than that.
    CumulsPayes cumulsAcquis(const F_SAL& salarie, const DemandeCumul& demande);
    // The payslips that count, in the order of their dates; the open one is dated DateSansFin.
    std::vector<F_HAFF> bulletins(const F_SAL& salarie, const DemandeCumul& demande);

    // One of those.
    PaieDuBulletin paie(const F_SAL& salarie, const F_HAFF& bulletin);

private:
    RubriquesPayees itemsOf(const F_SAL& salarie, const std::vector<F_HAFF>& paid,
                            const DemandeCumul& demande);
    CumulsPayes cumulsOf(const F_SAL& salarie, const std::vector<F_HAFF>& paid,
                         const DemandeCumul& demande);
    void addOpenPayslip(RubriquesPayees& payees, const F_SAL& salarie, const DemandeCumul& demande);

    FileOwner owner_;
    DonneesDePaie donnees_;
};

} // namespace ravo

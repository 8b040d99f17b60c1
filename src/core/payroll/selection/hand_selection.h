// Picking the employees of a run by hand, on a list of all employees. This is the rule; the screens
// show it.
#pragma once

#include "core/payroll/employees/hidden_employees.h"
#include "core/payroll/selection/sort_environment.h"

namespace ravo {

class SelectionManuelle {
public:
    // In review, the list shows only the marked employees and none is marked or unmarked alone.
    enum class Mode { Choix = 0, Revue = 1 };
    // With `unSeul` the user asked for this very employee, and may be told why he is refused.
    using Acceptation = std::function<bool(const F_SAL&, bool unSeul)>;

    // Changes the marks and the work file of `tri`, which must have been prepared. The right that
    // the user needs is that of `tri`.
    SelectionManuelle(TClasseEnvironnementTri& tri, Mode mode, Acceptation accepte = {});
    // On a server, leaves the first and last marked matricules for the run's request.
    ~SelectionManuelle();

    Mode mode() const { return mode_; }
    int nombre() const { return tri_.marques().count(); }
    bool estMarque(const F_SAL& salarie) const;
    bool estAffiche(const F_SAL& salarie) const;
    // What the first column of a row shows.
    QString marque(const F_SAL& salarie) const;

    // Each answers whether something changed.
    bool marquer(const F_SAL& salarie);
    bool demarquer(const F_SAL& salarie);
    bool basculer(const F_SAL& salarie);
    // Those of `parmi`, or all. Employees that are refused are skipped without a word.
    using Filtre = std::function<bool(const F_SAL&)>;
    void toutMarquer(const Filtre& parmi = {});
    void toutDemarquer(const Filtre& parmi = {});

private:
    bool change(const F_SAL& salarie, bool marked, bool alone);
    void changeAll(bool marked, const Filtre& parmi);

    TClasseEnvironnementTri& tri_;
    Mode mode_;
    Acceptation accepte_;
    const NiveauxVisibles visibles_;
};

constexpr int ecranChoixSalaries = 261;
constexpr int ecranRevueSalaries = 354;

// Runs that screen on the selection and answers its result. The batch feature fills it.
extern std::function<int(int ecran, SelectionManuelle&)> EcranSelectionManuelle;

// Answers 0 while there is no such screen.
int EVT_AfficheListeEvenements(TClasseEnvironnementTri& tri, SelectionManuelle::Mode mode,
                               const SelectionManuelle::Acceptation& accepte = {});

} // namespace ravo

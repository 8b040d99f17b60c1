#include "core/payroll/selection/hand_selection.h"

#include "core/database/company/bases.h"
#include "core/payroll/constants/owner_files.h"
#include "core/runtime/text_forms.h"

namespace ravo {

std::function<int(int, SelectionManuelle&)> EcranSelectionManuelle;

namespace {

// A selection over periods may hold him more than once.
void removeCopies(const File<F_SAL>& selection, int numero)
{
    for (;;) {
        SVIDER(selection);
        selection->SA_No_Salarie = numero;
        if (!found(SCHERCHER(selection, IndexSelection::Numero)) || !written(SDETRUIRE(selection)))
            return;
    }
}

} // namespace

SelectionManuelle::SelectionManuelle(TClasseEnvironnementTri& tri, Mode mode, Acceptation accepte)
    : tri_(tri), mode_(mode), accepte_(std::move(accepte)), visibles_(tri.fonction)
{
}

SelectionManuelle::~SelectionManuelle()
{
    if (!GSOC_ModeSQL() || nombre() == 0)
        return;
    QStringList matricules;
    for (const F_SAL& copie : records(tri_.fichier(), IndexSelection::Numero))
        matricules << copie.SA_Matricule;
    const auto [first, last] =
        std::ranges::minmax(matricules, {}, [](const QString& code) { return foldText(code); });
    tri_.marques().premierCode = first;
    tri_.marques().dernierCode = last;
}

bool SelectionManuelle::estMarque(const F_SAL& salarie) const
{
    return tri_.marques().contains(salarie.NoEnreg);
}

bool SelectionManuelle::estAffiche(const F_SAL& salarie) const
{
    return mode_ == Mode::Choix || estMarque(salarie);
}

QString SelectionManuelle::marque(const F_SAL& salarie) const
{
    return estMarque(salarie) ? QStringLiteral("*") : QString();
}

bool SelectionManuelle::change(const F_SAL& row, bool marked, bool alone)
{
    const File<F_SAL> selection = tri_.fichier();
    if (!selection || (alone && mode_ == Mode::Revue) || estMarque(row) == marked)
        return false;

    // Filters judge the employee whom the owner stands on.
    const F_SAL salarie = row;
    *ownerFile<F_SAL>(tri_.owner()) = salarie;
    if ((accepte_ && !accepte_(salarie, alone)) || !visibles_.contient(salarie.SA_Confidentialite))
        return false;

    if (marked) {
        const F_SAL copy = copyTri(tri_.owner(), salarie, *ownerFile<F_SEL>(tri_.owner()));
        SVIDER(selection);
        *selection = copy;
        if (!written(SCREER(selection)))
            return false;
    } else {
        removeCopies(selection, salarie.SA_No_Salarie);
    }
    tri_.marques().set(salarie.NoEnreg, marked);
    return true;
}

bool SelectionManuelle::marquer(const F_SAL& salarie)
{
    return change(salarie, true, true);
}

bool SelectionManuelle::demarquer(const F_SAL& salarie)
{
    return change(salarie, false, true);
}

bool SelectionManuelle::basculer(const F_SAL& salarie)
{
    return change(salarie, !estMarque(salarie), true);
}

void SelectionManuelle::changeAll(bool marked, const Filtre& parmi)
{
    const File<F_SAL> current = ownerFile<F_SAL>(tri_.owner());
    const F_SAL before = *current;
    for (const F_SAL& salarie : records(openFile<F_SAL>(), 0)) {
        if (!parmi || parmi(salarie))
            change(salarie, marked, false);
    }
    *current = before;
}

void SelectionManuelle::toutMarquer(const Filtre& parmi)
{
    changeAll(true, parmi);
}

void SelectionManuelle::toutDemarquer(const Filtre& parmi)
{
    changeAll(false, parmi);
}

int EVT_AfficheListeEvenements(TClasseEnvironnementTri& tri, SelectionManuelle::Mode mode,
                               const SelectionManuelle::Acceptation& accepte)
{
    if (!EcranSelectionManuelle)
        return 0;
    SelectionManuelle selection(tri, mode, accepte);
    const bool review = mode == SelectionManuelle::Mode::Revue;
    return EcranSelectionManuelle(review ? ecranRevueSalaries : ecranChoixSalaries, selection);
}

} // namespace ravo

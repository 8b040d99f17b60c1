#include "core/payroll/employees/category_change.h"

#include "core/database/company/bases.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/tables/categories.h"

#include <algorithm>
#include <map>

namespace ravo {

void changeCategorie(F_RENSSAL& fiche, const F_RENSSAL& lue, const F_ORG& categorie)
{
    const bool back = categorie.OR_Code == lue.FP_Affectation_.Categorie;
    takeCategorie(fiche, back ? statutsDe(lue) : categorie);
}

std::optional<int> modeleDeLaCategorie(const QString& categorie, const QString& sauf)
{
    std::map<int, int> counts;
    for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
        if (salarie.SA_Etat_Paie != EtatPaie::Parti && salarie.OR_Categorie == categorie &&
            salarie.SA_Bulletin != 0 && salarie.SA_Matricule != sauf)
            ++counts[salarie.SA_Bulletin];
    }
    const auto usual = std::ranges::max_element(counts, {}, &std::pair<const int, int>::second);
    return usual == counts.end() ? std::nullopt : std::optional(usual->first);
}

} // namespace ravo

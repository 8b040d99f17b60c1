#include "screens/payroll-parameters/memory_lists.h"

#include "ui/fields/lists/list_field.h"
#include "ui/screens/standard/standard_context.h"

#include <algorithm>

namespace ravo {

void declareListeMemoire(ContexteEcran& contexte, int numero, std::function<std::size_t()> count,
                         std::function<void(std::size_t)> load, std::size_t first)
{
    const auto liste = std::make_shared<DescripteurListe>();
    liste->numero = numero;
    liste->nbLignes = int(count());
    liste->procLigne = [&rows = liste->nbLignes, count, load, first,
                        opening = true](RowRequest request) mutable {
        rows = int(count());
        if (request == RowRequest::Current && std::exchange(opening, false))
            LigneCouranteMemoire = int(first) + 1;
        if (request == RowRequest::Load && LigneCouranteMemoire >= 1 &&
            LigneCouranteMemoire <= rows)
            load(LigneCouranteMemoire - 1);
        return RowAnswer::Accept;
    };
    contexte.handlers().addList(numero, liste);
}

std::vector<std::size_t> lignesChoisies(int numero)
{
    std::vector<std::size_t> rows;
    if (const TList2* liste = TList2::find(numero)) {
        for (const RowPosition position : liste->selectedPositions())
            rows.push_back(position - 1);
    }
    std::ranges::sort(rows, std::greater());
    return rows;
}

ProcLigne decritNoeuds(std::function<DescriptionNoeud()> describe)
{
    return [describe = std::move(describe)](RowRequest request) {
        if (request == RowRequest::Load)
            CTLTREEV_DecritNoeud(describe());
        return RowAnswer::Accept;
    };
}

void declareArbre(ContexteEcran& contexte, int numero, std::vector<DescripteurListe> niveaux)
{
    const auto arbre = std::make_shared<DescripteurListe>();
    arbre->numero = numero;
    arbre->niveaux = std::move(niveaux);
    contexte.handlers().addList(numero, arbre);
}

} // namespace ravo

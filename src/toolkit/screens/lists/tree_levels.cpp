#include "toolkit/screens/lists/tree_levels.h"

#include "core/forms/screen_context.h"

namespace ravo {

ProcLigne decritNoeuds(std::function<std::optional<DescriptionNoeud>(int rank)> describe)
{
    return [describe = std::move(describe)](RowRequest request) {
        if (request != RowRequest::Load)
            return RowAnswer::Accept;
        if (std::optional<DescriptionNoeud> node = describe(LigneCouranteMemoire - 1))
            CTLTREEV_DecritNoeud(std::move(*node));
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

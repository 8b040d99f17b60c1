#include "payslips/entry/memory_rows.h"

#include "forms/lists/list_descriptor.h"
#include "forms/screen_context.h"

#include <algorithm>

namespace ravo {

MemoryRows::MemoryRows(ContexteEcran& contexte, int numero, std::function<int()> count,
                       std::function<void(int)> load)
    : count_(std::move(count)), load_(std::move(load))
{
    const auto liste = std::make_shared<DescripteurListe>();
    liste->numero = numero;
    liste->procLigne = [this, self = liste.get()](RowRequest request) {
        if (request == RowRequest::Current || request == RowRequest::Refresh)
            self->nbLignes = count_();
        if (request == RowRequest::Current) {
            const int row = std::exchange(wanted_, std::nullopt).value_or(LigneCouranteMemoire - 1);
            LigneCouranteMemoire = std::max(0, std::min(row, self->nbLignes - 1)) + 1;
        }
        if (request == RowRequest::Load) {
            current_ = std::max(0, LigneCouranteMemoire - 1);
            reload();
        }
        return RowAnswer::Accept;
    };
    contexte.handlers().addList(numero, liste);
}

void MemoryRows::reload() const
{
    if (hasCurrent())
        load_(current_);
}

} // namespace ravo

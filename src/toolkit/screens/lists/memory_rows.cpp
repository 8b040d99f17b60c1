#include "toolkit/screens/lists/memory_rows.h"

#include "core/forms/lists/list_descriptor.h"
#include "core/forms/screen_context.h"
#include "toolkit/fields/lists/list_field.h"

#include <algorithm>

namespace ravo {

MemoryRows::MemoryRows(ContexteEcran& contexte, int numero, Count count, Load load)
    : MemoryRows(std::move(count), std::move(load))
{
    attach(contexte, numero, nullptr);
}

MemoryRows& MemoryRows::declare(ContexteEcran& contexte, int numero, Count count, Load load)
{
    const std::shared_ptr<MemoryRows> rows(new MemoryRows(std::move(count), std::move(load)));
    rows->attach(contexte, numero, rows);
    return *rows;
}

void MemoryRows::attach(ContexteEcran& contexte, int numero, std::shared_ptr<MemoryRows> owner)
{
    const auto liste = std::make_shared<DescripteurListe>();
    liste->numero = numero;
    liste->procLigne = [this, owner, &rowCount = liste->nbLignes](RowRequest request) {
        answer(request, rowCount);
        return RowAnswer::Accept;
    };
    contexte.handlers().addList(numero, liste);
}

void MemoryRows::answer(RowRequest request, int& rowCount)
{
    if (request == RowRequest::Current && beforeFill)
        beforeFill();
    rowCount = count_();
    if (request == RowRequest::Current) {
        const int row = std::exchange(wanted_, std::nullopt).value_or(LigneCouranteMemoire - 1);
        LigneCouranteMemoire = std::max(0, std::min(row, rowCount - 1)) + 1;
    }
    if (request == RowRequest::Load || request == RowRequest::Selected)
        current_ = std::max(0, LigneCouranteMemoire - 1);
    if (request == RowRequest::Load)
        reload();
    if (request == RowRequest::Selected && onSelection)
        onSelection();
}

void MemoryRows::reload() const
{
    if (hasCurrent())
        load_(current_);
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

} // namespace ravo

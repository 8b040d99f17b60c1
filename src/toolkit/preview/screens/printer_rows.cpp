#include "toolkit/preview/screens/printer_rows.h"

#include "core/forms/lists/list_descriptor.h"
#include "core/platform/switches.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {

ValueRef champImprimante(Destination& destination, int numero)
{
    const std::array<ValueRef, 6> fields{
        destination.code,         destination.name,       ValueRef(),
        destination.linesPerPage, destination.conversion, destination.throughSpool};
    return numero >= 1 && numero <= int(fields.size()) ? fields[numero - 1] : ValueRef();
}

bool isListedPrinter(const Destination& destination)
{
    return destination.number() > 0 || diagnosticMode();
}

std::vector<Destination> destinationsWhere(const DestinationFilter& filter)
{
    std::vector<Destination> destinations = allDestinations();
    std::erase_if(destinations, std::not_fn(filter));
    return destinations;
}

PrinterRows::PrinterRows(DestinationFilter filter, const QString& selectedCode)
    : filter_(std::move(filter))
{
    reload(selectedCode);
    bindGroup(groupeImprimante, [this](int numero) { return champImprimante(shown_, numero); });
    const auto answer = [this](RowRequest request) {
        if (request == RowRequest::Current) {
            SAISVARS_FixeNbLignesListe(1, rowCount());
            LigneCouranteMemoire = selectedRow_;
        } else if (request == RowRequest::Selected) {
            selectedRow_ = LigneCouranteMemoire;
        } else if (request == RowRequest::Load && LigneCouranteMemoire >= 1 &&
                   LigneCouranteMemoire <= rowCount()) {
            shown_ = rows_[LigneCouranteMemoire - 1];
        }
        return RowAnswer::Accept;
    };
    const HandlerScope own(handlers());
    SAISVARS_DeclareListe({.nbLignes = rowCount(), .procLigne = answer});
}

void PrinterRows::reload(const QString& selectedCode)
{
    rows_ = destinationsWhere(filter_);
    const auto found = std::ranges::find(rows_, selectedCode, &Destination::code);
    selectedRow_ = std::max(std::min(int(found - rows_.begin()) + 1, rowCount()), 1);
}

const Destination* PrinterRows::selected() const
{
    return selectedRow_ >= 1 && selectedRow_ <= rowCount() ? &rows_[selectedRow_ - 1] : nullptr;
}

std::optional<Destination> pickDestination(int ecran, DestinationFilter filter,
                                           const QString& current)
{
    const auto rows = std::make_shared<PrinterRows>(std::move(filter), current);
    if (OuvreEcran(ecran, rows, {.alwaysModal = true}) != Commande::Choisir || !rows->selected())
        return std::nullopt;
    return *rows->selected();
}

} // namespace ravo

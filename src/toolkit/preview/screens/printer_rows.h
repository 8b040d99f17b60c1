// What the screens that list destinations share, and the two that let the user pick one.
#pragma once

#include "core/printing/output/printers.h"
#include "toolkit/screens/standard/standard_context.h"

namespace ravo {

namespace ecran_impression {
constexpr int FicheImprimante = 14, SequencesLibres = 525, ChoixDestination = 17,
              ChoixImprimante = 9002;
}

// The fields of a destination.
constexpr int groupeImprimante = 252;
ValueRef champImprimante(Destination& destination, int numero);

using DestinationFilter = std::function<bool(const Destination&)>;

// Those that the user defines; with "/GIVRE", the program's own too.
bool isListedPrinter(const Destination& destination);
std::vector<Destination> destinationsWhere(const DestinationFilter& filter);

class PrinterRows : public ContexteStandard {
public:
    PrinterRows(DestinationFilter filter, const QString& selectedCode);

    // Reads the destinations again. The selection goes to that code, else to the last row.
    void reload(const QString& selectedCode);
    const Destination* selected() const;
    int rowCount() const { return int(rows_.size()); }

private:
    DestinationFilter filter_;
    std::vector<Destination> rows_;
    Destination shown_;
    int selectedRow_ = 1;
};

std::optional<Destination> pickDestination(int ecran, DestinationFilter filter,
                                           const QString& current);

} // namespace ravo

// The counters of the trade, as its statements number and add them up.
#include "features/reports/hr/trade_reports.h"

#include "core/runtime/amounts.h"

namespace ravo {

double CompteursBTP::colonne(int numero) const
{
    switch (numero) {
    case 1:
        return heures;
    case 2:
    case 3:
    case 4:
    case 5:
    case 6:
        return nombres[numero + 6];
    case 7:
        return montants[1];
    case 8:
        return montants[2];
    case 9:
        return montants[6];
    case 10:
        return montants[9];
    case 11:
        return montants[11];
    case 12:
        return montants[10];
    case 13:
        return montants[12];
    case 14:
    case 15:
    case 16:
        return montants[numero - 11];
    case 17:
        return sansBruit(montants[9] + montants[10]);
    case 18:
        return nombres[7];
    case 19:
        return montants[0];
    case 20:
        return nombres[23];
    case 21:
    case 22:
    case 23:
        return bases[numero - 18];
    default:
        return 0;
    }
}

CompteursBTP& CompteursBTP::operator+=(const CompteursBTP& autres)
{
    for (std::size_t bit = 0; bit < nombres.size(); ++bit) {
        nombres[bit] = sansBruit(nombres[bit] + autres.nombres[bit]);
        bases[bit] = sansBruit(bases[bit] + autres.bases[bit]);
        montants[bit] = sansBruit(montants[bit] + autres.montants[bit]);
    }
    heures = sansBruit(heures + autres.heures);
    return *this;
}

} // namespace ravo

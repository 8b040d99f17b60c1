#include "reports/payroll/registration.h"

#include "reports/framework/report_screen.h"
#include "reports/payroll/items/contribution_reports.h"

namespace ravo {

void registerPayrollReports()
{
    using namespace GenreEdition;
    enum Ecran { Livre = 5400, Cotisations, Periodes, BordereauUnique };
    const std::pair<int, DescriptionEdition> reports[] = {
        {150, {LivreDePaie, Livre, 0, "LIVRE", fabriqueDe<TObjetLivreDePaie>}},
        {151, {Rubriques, Livre, 0, "ETATRUB", fabriqueDe<TObjetEditionRubriques>}},
        {153, {CotisationsSalariales, Cotisations, 0, "COTSAL", fabriqueDe<TObjetCot>}},
        {154, {CotisationsPatronales, Cotisations, 0, "COTPAT", fabriqueDe<TObjetCot>}},
        {155, {CotisationsGlobales, Cotisations, 0, "COTGLOB", fabriqueDe<TObjetCot>}},
        {156, {EtatDesCotisations, Cotisations, 0, "ETATCOT", fabriqueDe<TObjetERC>}},
        {157, {RubriquesParPeriode, Periodes, 0, "PERIODES", fabriqueDe<TObjetEditionPeriodes>}},
        {540, {Bordereau, BordereauUnique, 0, "BUCS1", fabriqueDe<TObjetBordereauUnique>}},
    };
    for (const auto& [commande, description] : reports)
        registerReport(commande, description);
}

} // namespace ravo

#include "features/reports/payroll/registration.h"

#include "features/reports/payroll/items/contribution_reports.h"
#include "features/reports/payroll/staff/meal_vouchers.h"
#include "features/reports/payroll/staff/profit_sharing.h"
#include "features/reports/payroll/staff/social_report.h"
#include "features/reports/payroll/staff/staff_movements.h"
#include "features/reports/payroll/staff/staff_statistics.h"
#include "toolkit/launcher/report_screen.h"
#include "toolkit/screens/screen_audit.h"

namespace ravo {

void registerPayrollReports()
{
    using namespace GenreEdition;
    enum Ecran {
        Livre = 5400,
        Cotisations,
        Periodes,
        BordereauUnique,
        Titres,
        ListeParticipation,
        ReleveMouvements,
        Statistiques,
        Bilan
    };
    const std::pair<int, DescriptionEdition> reports[] = {
        {150, {LivreDePaie, Livre, 0, "LIVRE", fabriqueDe<TObjetLivreDePaie>}},
        {151, {Rubriques, Livre, 0, "ETATRUB", fabriqueDe<TObjetEditionRubriques>}},
        {153, {CotisationsSalariales, Cotisations, 0, "COTSAL", fabriqueDe<TObjetCot>}},
        {154, {CotisationsPatronales, Cotisations, 0, "COTPAT", fabriqueDe<TObjetCot>}},
        {155, {CotisationsGlobales, Cotisations, 0, "COTGLOB", fabriqueDe<TObjetCot>}},
        {156, {EtatDesCotisations, Cotisations, 0, "ETATCOT", fabriqueDe<TObjetERC>}},
        {157, {RubriquesParPeriode, Periodes, 0, "PERIODES", fabriqueDe<TObjetEditionPeriodes>}},
        {540, {Bordereau, BordereauUnique, 0, "BUCS1", fabriqueDe<TObjetBordereauUnique>}},
        {159, {Mouvements, ReleveMouvements, 0, "MOUVEMENTS", fabriqueDe<TObjetMouvements>}},
        {214,
         {Participation, ListeParticipation, 0, "PARTICIPATION", fabriqueDe<TObjetParticipation>}},
        {219, {BilanSocial, Bilan, 0, "BILANSOC1", fabriqueDe<TObjetEditionBilanSocial>}},
        {412, {TitresRestaurant, Titres, 0, "TITRES2", fabriqueDe<TObjetCommandeTicketsRepas>}},
    };
    for (const auto& [commande, description] : reports)
        registerReport(commande, description);
    enregistreEdition({ReductionDesCotisations, ListeParticipation, 0, "PARTICIPATION",
                       fabriqueDe<TObjetReductionCBS>});
    registerCommand({.numero = 185, .prealables = {Prealable::Societe}, .run = BIL_E_Lance});
    declareScreenSample(Statistiques, BIL_E_Lance);
}

} // namespace ravo

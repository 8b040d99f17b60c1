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
    const std::pair<int, DescriptionEdition> onItems[] = {
        {150, {LivreDePaie, Livre, 0, "LIVRE", fabriqueDe<TObjetLivreDePaie>}},
        {151, {Rubriques, Livre, 0, "ETATRUB", fabriqueDe<TObjetEditionRubriques>}},
        {153, {CotisationsSalariales, Cotisations, 0, "COTSAL", fabriqueDe<TObjetCot>}},
        {154, {CotisationsPatronales, Cotisations, 0, "COTPAT", fabriqueDe<TObjetCot>}},
        {155, {CotisationsGlobales, Cotisations, 0, "COTGLOB", fabriqueDe<TObjetCot>}},
        {156, {EtatDesCotisations, Cotisations, 0, "ETATCOT", fabriqueDe<TObjetERC>}},
        {157, {RubriquesParPeriode, Periodes, 0, "PERIODES", fabriqueDe<TObjetEditionPeriodes>}},
    };
    for (const auto& [commande, description] : onItems)
        registerReport({.numero = commande, .travaux = {Travail::LectureDuPlan}}, description);
    registerReport(540,
                   {Bordereau, BordereauUnique, 0, "BUCS1", fabriqueDe<TObjetBordereauUnique>});
    registerReport({.numero = 159, .besoin = Besoin::SocieteSeule},
                   {Mouvements, ReleveMouvements, 0, "MOUVEMENTS", fabriqueDe<TObjetMouvements>});
    registerReport(214, {Participation, ListeParticipation, 0, "PARTICIPATION",
                         fabriqueDe<TObjetParticipation>});
    registerReport({.numero = 219,
                    .travaux = {Travail::Indicateurs, Travail::Bulletins, Travail::LectureDuPlan}},
                   {BilanSocial, Bilan, 0, "BILANSOC1", fabriqueDe<TObjetEditionBilanSocial>});
    registerReport(
        412, {TitresRestaurant, Titres, 0, "TITRES2", fabriqueDe<TObjetCommandeTicketsRepas>});
    enregistreEdition({ReductionDesCotisations, ListeParticipation, 0, "PARTICIPATION",
                       fabriqueDe<TObjetReductionCBS>});
    registerCommand({.numero = 185,
                     .prealables = {Prealable::Societe},
                     .travaux = {Travail::Ventilation},
                     .run = BIL_E_Lance,
                     .droit = 18500});
    declareScreenSample(Statistiques, BIL_E_Lance);
}

} // namespace ravo

#include "reports/payroll/registration.h"

#include "reports/framework/report_screen.h"
#include "reports/payroll/accounting/entry_report.h"
#include "reports/payroll/items/contribution_reports.h"
#include "reports/payroll/payments/iban_assistant.h"
#include "reports/payroll/payments/savings_export.h"
#include "reports/payroll/payments/transfers.h"
#include "reports/payroll/staff/meal_vouchers.h"
#include "reports/payroll/staff/profit_sharing.h"
#include "reports/payroll/staff/social_report.h"
#include "reports/payroll/staff/staff_movements.h"
#include "reports/payroll/staff/staff_statistics.h"
#include "ui/screens/screen_audit.h"

namespace ravo {

void registerPayrollReports()
{
    using namespace GenreEdition;
    enum Ecran {
        Comptabilite = 394,
        Livre = 5400,
        Cotisations,
        Periodes,
        BordereauUnique,
        Titres,
        ListeParticipation,
        ReleveMouvements,
        Statistiques,
        Bilan,
        EcranPaiements = 5660,
        EcranCheques,
        EcranVirements,
        EcranPont,
        EcranEpargne = 5670
    };
    const std::pair<int, DescriptionEdition> reports[] = {
        {150, {LivreDePaie, Livre, 0, "LIVRE", fabriqueDe<TObjetLivreDePaie>}},
        {151, {Rubriques, Livre, 0, "ETATRUB", fabriqueDe<TObjetEditionRubriques>}},
        {153, {CotisationsSalariales, Cotisations, 0, "COTSAL", fabriqueDe<TObjetCot>}},
        {154, {CotisationsPatronales, Cotisations, 0, "COTPAT", fabriqueDe<TObjetCot>}},
        {155, {CotisationsGlobales, Cotisations, 0, "COTGLOB", fabriqueDe<TObjetCot>}},
        {156, {EtatDesCotisations, Cotisations, 0, "ETATCOT", fabriqueDe<TObjetERC>}},
        {157, {RubriquesParPeriode, Periodes, 0, "PERIODES", fabriqueDe<TObjetEditionPeriodes>}},
        {173, {Ecritures, Comptabilite, 0, "PC1", fabriqueDe<TObjetEditionEcritures>}},
        {175, {EcrituresDetaillees, Comptabilite, 0, "PC3", fabriqueDe<TObjetEditionEcritures>}},
        {134, {EtatDesPaiements, EcranPaiements, 0, "ETATPAIE", fabriqueDe<TObjetEP>}},
        {135, {Virements, EcranVirements, 0, "VD1", fabriqueDe<TObjetVir>}},
        {136, {Cheques, EcranCheques, 0, "ChqEur1", fabriqueDe<TObjetChe>}},
        {137, {PontBancaire, EcranPont, 0, "PONTCPT", fabriqueDe<TObjetLB>}},
        {143, {EtatDesAcomptes, EcranPaiements, 0, "ETATACOMPTE", fabriqueDe<TObjetEP>}},
        {145, {VirementsAcomptes, EcranVirements, 0, "VD1", fabriqueDe<TObjetVir>}},
        {146, {ChequesAcomptes, EcranCheques, 0, "ChqEur1", fabriqueDe<TObjetChe>}},
        {147, {PontBancaireAcomptes, EcranPont, 0, "PONTCPT", fabriqueDe<TObjetLB>}},
        {434, {ExportEpargne, EcranEpargne, 0, "EPARSAL2", fabriqueDe<TExportEpargneSalariale>}},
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
    registerIbanAssistant();
}

} // namespace ravo

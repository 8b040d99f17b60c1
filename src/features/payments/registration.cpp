#include "features/payments/registration.h"

#include "features/payments/accounting/entry_report.h"
#include "features/payments/iban_assistant.h"
#include "features/payments/paying_account.h"
#include "features/payments/savings_export.h"
#include "features/payments/transfers.h"
#include "toolkit/launcher/report_screen.h"

namespace ravo {

void registerPayments()
{
    using namespace GenreEdition;
    enum Ecran {
        Comptabilite = 394,
        EcranPaiements = 5660,
        EcranCheques,
        EcranVirements,
        EcranPont,
        EcranEpargne = 5670
    };
    const std::pair<int, DescriptionEdition> accounting[] = {
        {173, {Ecritures, Comptabilite, 0, "PC1", fabriqueDe<TObjetEditionEcritures>}},
        {175, {EcrituresDetaillees, Comptabilite, 0, "PC3", fabriqueDe<TObjetEditionEcritures>}},
    };
    for (const auto& [commande, description] : accounting)
        registerReport(commande, description, {Prealable::FermerTout, Prealable::Societe});
    const std::pair<int, DescriptionEdition> reports[] = {
        {134, {EtatDesPaiements, EcranPaiements, 0, "ETATPAIE", fabriqueDe<TObjetEP>}},
        {135, {Virements, EcranVirements, 0, "VD1", fabriqueDe<TObjetVir>}},
        {136, {Cheques, EcranCheques, 0, "ChqEur1", fabriqueDe<TObjetChe>}},
        {137, {PontBancaire, EcranPont, 0, "PONTCPT", fabriqueDe<TObjetLB>}},
        {143, {EtatDesAcomptes, EcranPaiements, 0, "ETATACOMPTE", fabriqueDe<TObjetEP>}},
        {145, {VirementsAcomptes, EcranVirements, 0, "VD1", fabriqueDe<TObjetVir>}},
        {146, {ChequesAcomptes, EcranCheques, 0, "ChqEur1", fabriqueDe<TObjetChe>}},
        {147, {PontBancaireAcomptes, EcranPont, 0, "PONTCPT", fabriqueDe<TObjetLB>}},
        {434, {ExportEpargne, EcranEpargne, 0, "EPARSAL2", fabriqueDe<TExportEpargneSalariale>}},
    };
    for (const auto& [commande, description] : reports)
        registerReport(commande, description);
    declarePayingAccountSample();
    registerIbanAssistant();
}

} // namespace ravo

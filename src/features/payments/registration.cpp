#include "features/payments/registration.h"

#include "features/payments/accounting/entry_report.h"
#include "features/payments/cheques.h"
#include "features/payments/iban_assistant.h"
#include "features/payments/paying_account.h"
#include "features/payments/payment_entries.h"
#include "features/payments/savings_export.h"
#include "features/payments/transfers.h"
#include "toolkit/launcher/report_screen.h"
#include "toolkit/screens/screen_audit.h"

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
        {173,
         {Ecritures,
          Comptabilite,
          0,
          "PC1",
          fabriqueDe<TObjetEditionEcritures>,
          {.ecritures = true, .sansSalarie = true}}},
        {175,
         {EcrituresDetaillees,
          Comptabilite,
          0,
          "PC3",
          fabriqueDe<TObjetEditionEcritures>,
          {.ecritures = true, .ecrituresDetaillees = true, .sansSalarie = true}}},
    };
    for (const auto& [commande, description] : accounting)
        registerReport(
            {.numero = commande, .prealables = {Prealable::FermerTout, Prealable::Societe}},
            description);

    const std::pair<MainCommand, DescriptionEdition> ofTheMonth[] = {
        {{.numero = 134, .travaux = {Travail::LectureDuPlan}},
         {EtatDesPaiements, EcranPaiements, 0, "ETATPAIE", fabriqueDe<TObjetEP>}},
        {{.numero = 135, .besoin = Besoin::SocieteSeule},
         {Virements, EcranVirements, 0, "VD1", fabriqueDe<TObjetVir>}},
        {{.numero = 136}, {Cheques, EcranCheques, 0, "ChqEur1", fabriqueDe<TObjetChe>}},
        {{.numero = 137, .besoin = Besoin::SocieteSeule},
         {PontBancaire, EcranPont, 0, "PONTCPT", fabriqueDe<TObjetLB>}},
    };
    for (const auto& [command, description] : ofTheMonth)
        registerReport(command, description);
    registerReport({.numero = 143, .travaux = {Travail::Acomptes, Travail::LectureDuPlan}},
                   {EtatDesAcomptes, EcranPaiements, 0, "ETATACOMPTE", fabriqueDe<TObjetEP>});
    const std::pair<int, DescriptionEdition> advances[] = {
        {145, {VirementsAcomptes, EcranVirements, 0, "VD1", fabriqueDe<TObjetVir>}},
        {146, {ChequesAcomptes, EcranCheques, 0, "ChqEur1", fabriqueDe<TObjetChe>}},
        {147, {PontBancaireAcomptes, EcranPont, 0, "PONTCPT", fabriqueDe<TObjetLB>}},
    };
    for (const auto& [commande, description] : advances)
        registerReport({.numero = commande, .travaux = {Travail::Acomptes}}, description);
    registerReport(
        434, {ExportEpargne, EcranEpargne, 0, "EPARSAL2", fabriqueDe<TExportEpargneSalariale>});
    declareSubScreenSample(389, EcranCheques);
    declareSubScreenSample(391, EcranVirements);
    declarePayingAccountSample();
    registerIbanAssistant();
}

} // namespace ravo

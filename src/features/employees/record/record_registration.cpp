#include "features/employees/record/record_registration.h"

#include "core/datamodel/employee/employee_access.h"
#include "core/payroll/employees/situation_change.h"
#include "core/session/commands.h"
#include "features/employees/record/employee_record.h"
#include "features/employees/record/situation_screen.h"
#include "features/employees/sample_employee.h"
#include "toolkit/screens/screen_audit.h"

namespace ravo {
namespace {

OuvertureSalarie sample()
{
    return {.record = sampleEmployee<F_SAL>().NoEnreg};
}

void showSituationSample(int ecran)
{
    FileOwner owner;
    LIRE_SAL(owner.files(), sampleEmployee<F_SAL>().SA_No_Salarie, LireSal::Fiche);
    const F_RENSSAL ancienne = *owner.files().file<F_RENSSAL>();
    F_RENSSAL nouvelle = ancienne;
    nouvelle.FP_Adr_.Rue1 = "4 place du Ralliement";
    SuiviSituation suivi(owner, ancienne, nouvelle, {}, nullptr);
    OuvreEcranChangementSituation(suivi, ecran);
}

void declareSamples()
{
    for (int page = PageSalarie::EtatCivil; page <= PageSalarie::Temps; ++page) {
        declareScreenSample(PremierEcranDePage + page, [page] {
            OuvertureSalarie ouverture = sample();
            ouverture.commande = commandeDePage(page);
            if (pagePresente(ouverture.commande))
                OuvreSalarieMulti(ouverture);
            else
                SAL_G_SaisitSalarie(ouverture, PremierEcranDePage + page);
        });
    }
    for (const int ecran : ecransDesFichesAOnglets())
        declareScreenSample(ecran, [ecran] { SAL_G_SaisitSalarie(sample(), ecran); });
    for (const DetailDeFiche& detail : detailsDeLaFiche) {
        declareScreenSample(detail.ecran,
                            [detail] { SAL_G_SaisitSalarie(sample(), detail.ecran); });
    }
    declareScreenSample(EcranAideMemoire, PremierEcranDePage + PageSalarie::EtatCivil,
                        {.number = CommandeFiche::PremiereAide});
    for (const int ecran :
         {EcranChangementSituation, EcranDeclarationChangement, EcranCommentaireHistorique})
        declareScreenSample(ecran, [ecran] { showSituationSample(ecran); });
}

} // namespace

void registerEmployeeRecord()
{
    registerCommand({.numero = DroitSalarie::Creer,
                     .prealables = {Prealable::Societe},
                     .run = [] { openFicheSalarie({.mode = ModeFiche::Creation}); },
                     .droit = DroitSalarie::Creer});
    declareSamples();
}

} // namespace ravo

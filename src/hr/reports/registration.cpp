#include "hr/reports/registration.h"

#include "datamodel/company/company.h"
#include "hr/reports/post_history.h"
#include "hr/reports/trade_reports.h"
#include "reports/framework/report_screen.h"
#include "runtime/texts.h"

namespace ravo {

void registerStaffReports()
{
    using namespace GenreEdition;
    enum Ecran { Postes = 5409, Batiment, Certificat };
    registerReport(
        407, {HistoriqueDesPostes, Postes, 0, "HisPos", fabriqueDe<TObjetHistoriqueDesPostes>});

    const std::pair<int, DescriptionEdition> trade[] = {
        {428, {CertificatBTP, Certificat, 0, "dnacp", fabriqueDe<TObjetBTPCongesPayes>}},
        {429, {EtatAnnuelBTP, Batiment, 0, "ETATBTP", fabriqueDe<TObjetBTPEtatAnnuel>}},
        {430, {HistoriqueBTP, Batiment, 0, "HISTBTP", fabriqueDe<TObjetEditionHistoriqueBTP>}},
    };
    for (const auto& [commande, description] : trade)
        registerReport(commande, description, {Prealable::Societe}, [commande] {
            return parametresPaie().PP_DossierBTP ? programText(QString("BTP%1").arg(commande))
                                                  : QString();
        });
}

} // namespace ravo

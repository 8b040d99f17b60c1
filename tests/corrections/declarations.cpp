#include "corrected_company.h"

#include "core/datamodel/company/company.h"
#include "core/payroll/documents/unemployment_certificate.h"
#include "core/payroll/documents/work_certificate.h"
#include "core/runtime/dates.h"
#include "features/dadsu/rules/annual_company.h"
#include "features/das/rules/das_preparation.h"
#include "features/ducs/rules/ducs_computation.h"

namespace ravo::test {
namespace {

void declareToFunds(GenreDUCS genre, int month, int months)
{
    const BilanDUCS bilan = DUCS_E_LanceCalcul({.plage = PlageDUCS::entiere(),
                                                .genre = genre,
                                                .periode = periodOfMonths(month, 2026, months)});
    EXPECT_EQ(bilan.issue, BilanDUCS::Calculee);
}

} // namespace

void declareTheQuarter()
{
    declareToFunds(GenreDUCS::Trimestre, 1, 3);
}

void declareTheYear(Everything& content)
{
    const BaseDADSU das{GSOC_CheminBase()};
    EXPECT_EQ(Generateur(yearToDeclare(), das).generate(), 0);
    EXPECT_EQ(DAS_X2_PrepareDeclaration({}).issue, BilanDAS::Preparee);
    declareTheQuarter();
    declareToFunds(GenreDUCS::Mois, 4, 1);

    for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
        DossierSalarie dossier(salarie);
        AttestationChomage attestation(dossier);
        attestation.propose();
        attestation.compute(true);
        EXPECT_TRUE(attestation.save());
        CertificatDeTravail certificat(dossier);
        certificat.compute(true);
        QStringList lines;
        for (const auto& periode : certificat.image.periodes)
            lines << QString("%1 %2 %3 %4")
                         .arg(salarie.SA_Matricule.text())
                         .arg(periode.debut.get())
                         .arg(periode.fin.get())
                         .arg(periode.emploi.text());
        content.add("Certificats de travail", lines);
    }
    content.readFiles();
    content.readFiles(&das.bases());
}

} // namespace ravo::test

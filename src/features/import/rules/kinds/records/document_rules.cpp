// The certificates and declarations of the employees: the program works them out, and the line
// corrects them.
#include "core/database/file_set.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/payroll/documents/final_settlement.h"
#include "core/payroll/documents/hiring_declaration.h"
#include "core/payroll/documents/salary_certificates.h"
#include "core/payroll/documents/unemployment_certificate.h"
#include "features/import/rules/kinds/records/record_rules.h"
#include "features/import/rules/report.h"

namespace ravo {

namespace {

template <typename Document>
int check(FicheLue& ligne)
{
    const auto salaries = ligne.owner.files().add<F_SAL>();
    DossierSalarie dossier(*salaries);
    const QString designation = QString::fromUtf8(decltype(Document::image)::table().title) + ' ' +
                                salaries->SA_Matricule.text().trimmed();
    return Document(dossier).load() && !ligne.remplace(designation)
               ? int(ErreurImportation::FicheConservee)
               : 0;
}

template <typename Document>
bool write(FicheLue& ligne)
{
    DossierSalarie dossier(*ligne.owner.files().add<F_SAL>());
    Document document(dossier);
    const auto corrige = [&] {
        auto lue = ligne.lue<decltype(document.image)>();
        completeVides(octetsDe(lue), lue.table(), octetsDe(document.image), ligne.donnes);
        document.image = lue;
    };
    const bool nouveau = !document.load();
    ligne.existait = !nouveau;
    if (nouveau)
        document.propose();
    corrige();
    document.compute(nouveau);
    corrige();
    // The amount is written in words too.
    if constexpr (std::is_same_v<Document, SoldeDeToutCompte>)
        document.setNet(document.image.SC_.NetAPayer);
    return document.save();
}

template <typename Document>
NatureFiche document(int numero)
{
    return {.numero = numero,
            .table = &decltype(Document::image)::table(),
            .verifie = check<Document>,
            .complete = write<Document>,
            .toujoursNouvelle = true,
            .sansFichier = true};
}

} // namespace

std::vector<NatureFiche> documentsDesSalaries()
{
    return {document<AttestationMaladie>(203), document<AttestationChomage>(204),
            document<SoldeDeToutCompte>(205), document<DeclarationEmbauche>(206)};
}

} // namespace ravo

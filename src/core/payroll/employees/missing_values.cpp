#include "core/payroll/employees/missing_values.h"

#include "core/database/company/bases.h"
#include "core/datamodel/employee/civility.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/tables/code_lookups.h"
#include "core/datamodel/tables/lookups.h"
#include "core/payroll/employees/new_employee.h"
#include "core/runtime/texts.h"

namespace ravo {
namespace {

// His payslip has to give it (article R3243-1). The labour code has no such places, nor has an
// agreement one for an apprentice.
bool manqueSaClassification(const F_RENSSAL& fiche)
{
    constexpr Byte apprenti = 0;
    constexpr QStringView codeDuTravail = u"9999";
    const auto& poste = fiche.FP_Affectation_;
    if (!poste.Niveau.isBlank() || !poste.Coefficient.isBlank() || !poste.Indice.isBlank() ||
        !poste.Qualification.isBlank() || estMandataire(fiche) ||
        categorieDEffectif(fiche) == apprenti)
        return false;
    const auto sites = openFile<F_ETA>();
    const bool hasSite = ChercheEtablissement(sites, fiche.FP_Etab_.Code);
    const auto conventions = openFile<F_COL>();
    return UTILGA_ChercheCode(conventions, codeDeConvention(fiche, hasSite ? &*sites : nullptr)) &&
           conventions->CO_CodeDADSU.text().trimmed() != codeDuTravail;
}

} // namespace

QStringList manqueALaFiche(const F_RENSSAL& fiche)
{
    constexpr int virement = 0;
    constexpr int numeroSansCle = 13;
    QStringList missing;
    if (fiche.FP_Salaire_.ModeDePayement == virement &&
        fiche.FP_Banque_.Sal_[0].Code_Banque.isBlank())
        missing << programText(u"SAIBQE");
    if (fiche.FP_Secu_.Numero.text().trimmed().size() < numeroSansCle)
        missing << programText(u"SAISEC");
    if (fiche.FP_Adr_.CodePostal.isBlank())
        missing << programText(u"SAIADR");
    if (departementDeNaissance(fiche).isEmpty())
        missing << programText(u"SAIDPT");
    if (fiche.FP_DAS_.CodeINSEE.isBlank())
        missing << programText(u"SAIPCS");
    if (manqueSaClassification(fiche))
        missing << programText(u"SAICLA");
    return missing;
}

} // namespace ravo

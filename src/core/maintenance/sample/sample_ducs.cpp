// What the declarations to the funds need of the sample companies.
#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/tables/lookups.h"
#include "core/forms/input_masks.h"
#include "core/maintenance/sample/sample_readers.h"
#include "core/maintenance/sample/sample_steps.h"

namespace ravo::sample {

namespace {

void addPayment(std::array<TPaiementCaisse, 3>& paiements, const PlanClause& clause)
{
    const auto free = std::ranges::find(paiements, 0, &TPaiementCaisse::Numero);
    if (free == paiements.end())
        clause.refuse("il y a trois paiements au plus");
    free->Numero = Byte(clause.integer(0, 1, 99));
    free->Taux = clause.integer(1, 1, 100);
    free->TypePaiement = "031";
    free->CodeDevise = "EUR";
}

void completeSite(PlanWriter& writer, const PlanEntry& entry)
{
    const auto site = writer.file<F_ETA>();
    require(ChercheEtablissement(site, inMask(NumeroMasque::Etablissement, entry.code)), entry);
    std::array<TPaiementCaisse, 3> paiements{};
    read(entry, {{"ape", into(site->ET_APE)},
                 {"paiement", std::bind_front(addPayment, std::ref(paiements))}});
    require(written(SMODIFIER(site)), entry);

    const auto organismes = writer.file<F_ETC>();
    for (F_ETC& organisme : records(organismes, 1)) {
        if (organisme.ET_Code != site->ET_Code)
            continue;
        organisme.EC_CodeEtabDeposant = site->ET_Code;
        organisme.EC_EditionVCPA = 1;
        organisme.EC_Banque_ = paiements;
        organisme.EC_Modifiee = 1; // else a change of the fund would take its payments away
        require(written(SMODIFIER(organismes)), entry);
    }
}

} // namespace

void addDucs(Build& build)
{
    if (build.moment != Moment::Parameters)
        return;
    build.writeAll("ducs/rattachements.txt", completeSite);
}

} // namespace ravo::sample

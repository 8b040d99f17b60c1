// What the payroll and staff reports need of the sample companies.
#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/fund_copies.h"
#include "core/datamodel/tables/lookups.h"
#include "core/forms/input_masks.h"
#include "core/maintenance/sample/sample_readers.h"
#include "core/maintenance/sample/sample_staff.h"
#include "core/maintenance/sample/sample_steps.h"
#include "core/payroll/employees/new_employee.h"
#include "core/payroll/loans/entered_amounts.h"
#include "core/payroll/staff/employee_edit.h"

namespace ravo::sample {

namespace {

void joinFund(PlanWriter& writer, const PlanEntry& entry, const QString& site, int code)
{
    const auto caisse = writer.file<F_KES>();
    PoseCleNumero(*caisse, code);
    require(found(SCHERCHER(caisse, 1)), entry);
    F_ETC organisme;
    PrepareCleAdresseOrganismeNumero(organisme, site, code);
    organisme.KE_CodeCaisse = code;
    CopieCaisseVersAdresseOrganisme(*caisse, organisme);
    writer.create(entry, organisme);
}

void completeEstablishment(PlanWriter& writer, const PlanEntry& entry)
{
    const auto site = writer.file<F_ETA>();
    require(ChercheEtablissement(site, inMask(NumeroMasque::Etablissement, entry.code)), entry);
    read(entry, {{"hommes", into(site->ET_EffectifHommeFinAnnee)},
                 {"femmes", into(site->ET_EffectifFemmeFinAnnee)},
                 {"client", into(site->ET_CodeClient)},
                 {"rue", into(site->ET_AdresseDDTE_.Rue1)},
                 {"code-postal", into(site->ET_AdresseDDTE_.CodePostal)},
                 {"commune", into(site->ET_AdresseDDTE_.Commune)},
                 {"caisse", [&](const PlanClause& clause) {
                      joinFund(writer, entry, site->ET_Code, clause.word(0).toInt());
                  }}});
    require(written(SMODIFIER(site)), entry);
}

void countJanuary(PlanWriter& writer, const PlanEntry& entry)
{
    const auto site = writer.file<F_ETA>();
    require(ChercheEtablissement(site, inMask(NumeroMasque::Etablissement, entry.code)), entry);
    read(entry, {{"hommes", into(site->ET_EffectifHomme)},
                 {"femmes", into(site->ET_EffectifFemme)},
                 {"sorties", into(site->ET_.SortieMois[0])}});
    for (const int month : {0, 1}) {
        site->ET_.EffectifHomme[month] = site->ET_EffectifHomme;
        site->ET_.EffectifFemme[month] = site->ET_EffectifFemme;
    }
    require(written(SMODIFIER(site)), entry);
}

void shareProfits(PlanWriter& writer, const PlanEntry& entry)
{
    readEmployee(writer, entry, LireSal::Cumuls);
    Class_CumulSalarie& cumuls = Get_PCumulSalarie(writer.files());
    auto* part = CSAL_X_Free_Cum2_Sal<F_CUMPARTSAL>(cumuls, NumeroCumul::Participation);
    require(part, entry);
    part->PB_Cumul_ = SAL_L_ChargeDefautsCumul271();
    read(entry, {{"part", into(part->PB_Cumul_.ValeurRepartition)}});
    require(CSAL_X_Ecr_Cum2_Sal(cumuls, *part) &&
                ecrire_Sal_0(writer.files(), writer.file<F_SAL>()->SA_No_Salarie, LireSal::Cumuls),
            entry);
}

void transfer(PlanWriter& writer, const PlanEntry& entry)
{
    FileOwner owner;
    SaisieSalarie saisie(owner);
    require(found(ChercheSalarie(owner.files().add<F_SAL>(),
                                 inMask(NumeroMasque::Matricule, entry.code))) &&
                saisie.load(),
            entry);
    auto& place = saisie.fiche.FP_Etab_;
    read(entry, {{"etablissement", codeInto(NumeroMasque::Etablissement, place.Code)},
                 {"le", into(place.DateDEntree)}});
    const auto site = writer.file<F_ETA>();
    require(ChercheEtablissement(site, place.Code), entry);
    saisie.fiche.FP_InfosDADSU_.SiretLieuDeTrav = siretDe(*site);
    require(!saisie.prepare() && saisie.write(), entry);
    saisie.finish();
}

} // namespace

void addReports(Build& build)
{
    if (build.moment == Moment::Parameters)
        build.writeAll("reports/etablissements.txt", completeEstablishment);
    if (build.inMonth(2)) {
        build.writeAll("reports/effectifs.txt", countJanuary);
        if (!build.annual()) {
            build.writeAll("reports/mutations.txt", transfer);
            build.writeAll("reports/participation.txt", shareProfits);
        }
    }
    if (build.inMonth(6))
        build.writeAll("reports/mutations-annee.txt", transfer);
}

} // namespace ravo::sample

// What the annual declarations need of the sample companies.
#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_BEN.h"
#include "core/datamodel/records/F_CEMET.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_HONO.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/tables/lookups.h"
#include "core/forms/input_masks.h"
#include "core/maintenance/sample/sample_readers.h"
#include "core/maintenance/sample/sample_steps.h"

namespace ravo::sample {

namespace {

void completeEstablishment(PlanWriter& writer, const PlanEntry& entry)
{
    const auto site = writer.file<F_ETA>();
    require(ChercheEtablissement(site, inMask(NumeroMasque::Etablissement, entry.code)), entry);
    TTarifAT& tarif = site->ET_.AT_[0];
    read(entry, {{"risque", into(tarif.CodeRisque)},
                 {"taux", into(tarif.Taux)},
                 {"section", into(tarif.Section)},
                 {"das", into(site->ET_TypeDas)},
                 {"urssaf", into(site->KE_URSAFF)},
                 {"insee", into(site->ET_CodeInseeCommune)}});
    site->ET_DADSUEtaADeclarer = site->ET_AssujTaxeProf = site->ET_AssujFormationProf = 1;
    require(written(SMODIFIER(site)), entry);
}

void completeItem(PlanWriter& writer, const PlanEntry& entry)
{
    const auto rubrique = writer.file<F_RUB>();
    PrepareCleRubrique(*rubrique, entry.number(LargestCode));
    require(found(SCHERCHER(rubrique, 2)), entry);
    read(entry, {{"contrat", into(rubrique->RU_ContratPrevoyance)}});
    require(written(SMODIFIER(rubrique)), entry);
}

void writeContact(PlanWriter& writer, const PlanEntry& entry)
{
    F_CEMET contact;
    contact.CEM_Numero = entry.number(LargestCode);
    contact.CEM_Emetteur = entry.title;
    read(entry, {{"civilite", into(contact.CEM_Civilite)},
                 {"telephone", into(contact.CEM_AdresseTelepho)},
                 {"courriel", into(contact.CEM_AdresseElectro)}});
    writer.create(entry, contact);
}

void writeBeneficiary(PlanWriter& writer, const PlanEntry& entry)
{
    F_BEN beneficiaire;
    beneficiaire.BN_Code = entry.code;
    read(entry,
         withAddress(beneficiaire.BN_Adr,
                     {{"personne", [&](const PlanClause&) { beneficiaire.BN_TypePersonne = 1; }},
                      {"prenom", into(beneficiaire.BN_Prenom)},
                      {"activite", into(beneficiaire.BN_Activite)},
                      {"siren", into(beneficiaire.BN_Siren)},
                      {"nic", into(beneficiaire.BN_Nic)},
                      {"modalite", into(beneficiaire.BN_Modalite)}}));
    if (beneficiaire.BN_TypePersonne)
        beneficiaire.BN_Nom = entry.title;
    else
        beneficiaire.BN_RaisonSocial = entry.title;
    writer.create(entry, beneficiaire);
}

void writeFee(PlanWriter& writer, const PlanEntry& entry)
{
    F_HONO honoraire;
    honoraire.BN_Beneficiaire = entry.code;
    read(entry,
         {{"etablissement", codeInto(NumeroMasque::Etablissement, honoraire.ET_Etablissement)},
          {"date", into(honoraire.HO_DateHonoraire)},
          {"honoraires", into(honoraire.HO_Vacations)},
          {"frais", into(honoraire.HO_Indemnite)}});
    writer.create(entry, honoraire);
}

} // namespace

void addDeclarations(Build& build)
{
    if (build.moment == Moment::Parameters) {
        build.writeAll("declarations/etablissements.txt", completeEstablishment);
        build.writeAll("declarations/rubriques.txt", completeItem);
        build.writeAll("declarations/contacts.txt", writeContact);
        build.writeAll("declarations/beneficiaires.txt", writeBeneficiary);
        build.writeAll("declarations/honoraires.txt", writeFee);
    } else if (build.moment == Moment::Month && build.annual()) {
        build.writeAll("declarations/annee.txt", [&](PlanWriter& writer, PlanEntry entry) {
            const int month = entry.clauses.front().integer(0, 1, 12);
            entry.clauses.erase(entry.clauses.begin());
            if (month == build.month)
                enterPay(writer, entry);
        });
    }
}

} // namespace ravo::sample
